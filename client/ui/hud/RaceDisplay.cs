using System.Globalization;

/// <summary>What all parts of the race's display share.</summary>
public static class RaceDisplay
{
    /// <summary>The race that is shown when there is no running game around it.</summary>
    public static IRaceView? Shown
    {
        get => Services.Current.ShownRace;
        set => Services.Current.ShownRace = value;
    }

    /// <summary>A match has its cars on the grid before its flag is told.</summary>
    public static IRaceView? Race => Shown ?? (Game.IsActive() && (Game.instance.sessionManager.isSessionActive || Game.instance.stateManager.currentState is MatchPhaseState) ? Game.instance.sessionManager.view : null);

    /// <summary>Seconds since the last frame in which the race could be watched: none while it stands still behind its menu or a lesson.</summary>
    public static float Passed => Game.IsActive() && Game.instance.stateManager.currentState is LocalSimRaceState { IsPaused: true } ? 0 : Clock.SmoothDelta;

    /// <summary>Seconds that the race has gone on since the last frame.</summary>
    public static float DeltaTime => Passed * DesignData.instance.sessionData.timeScale;

    public static IEnumerable<ICarView> PlayersCars(this IRaceView race) => race.Cars.Where(car => car.IsPlayers).OrderBy(car => car.CarOfTeam);

    /// <summary>With both own cars home, the winner is what there is to see. One that gave up is home when all before it are.</summary>
    public static ICarView? WinnerToSee(this IRaceView race) => race.Flag == RaceFlag.Chequered && race.PlayersCars().All(static car => car.HasFinished)
        && race.Standings is [{ PictureAt: not null } winner, ..] ? winner : null;

    /// <summary>One of the first races, in which somebody leads the player by the hand.</summary>
    public static bool IsTutorial => Game.IsActive() && Game.instance.tutorialManager.tutorialFirstCoreLoop;

    /// <summary>The very first one, which runs by a script.</summary>
    public static bool IsScripted => Game.IsActive() && Game.instance.tutorialManager.isRunningSessionTutorial;

    /// <summary>For who races with points, money or the honour at stake.</summary>
    public static GameModes Mode => Shown != null ? GameModes.Championship : MultiplayerClient.instance.data.mGameMode;

    /// <summary>Newcomers read levels in words where others read figures.</summary>
    public static bool SpeaksPlainly => Shown == null && Game.IsActive() && Game.instance.player.playerChampionshipData.currentSeriesID <= 0;

    /// <summary>What a place is good for, in money or points; empty in races for neither.</summary>
    public static string Worth(IRaceView race, int position) =>
        Mode == GameModes.Exhibition ? Prize(race.GetPrize(position)) : race.GetPoints(1) > 0 ? Points(race.GetPoints(position)) : "";

    /// <summary>What a place pays.</summary>
    public static string Prize(int thousands) => GameUtility.Cash(thousands, true);

    /// <summary>The same in points. At the top a place can cost some.</summary>
    public static string Points(int points) => $"{points:+0;-0;+0}";

    /// <summary>What so much is missing of still counts as a lap: a little care makes up for it.</summary>
    private const float Stretch = 1.04f;

    /// <summary>That tyres last for.</summary>
    public static int WholeLaps(float laps) => (int)Math.Max(0, laps * Stretch);

    /// <summary>How many laps tyres last: how they are driven decides the rest.</summary>
    public static string LapRange(float laps)
    {
        var most = WholeLaps(laps);
        return most < 2 ? $"{most}" : $"{LeastOf(most)} - {most}";
    }

    /// <summary>The same with its unit.</summary>
    public static string Laps(float laps) => WholeLaps(laps) == 1 ? Localisation.Localise(Texts.OneLap) : Localisation.With(Texts.LapsOf, LapRange(laps));

    /// <summary>What the set on a car still does.</summary>
    public static float LapsOfFittedSet(ICarView car) => car.Orders!.GetTyreLaps(car.Tyres) * car.TyreCondition;

    /// <summary>Rounded down. Some shares are a hair less than they say: .53 would be 52.</summary>
    public static int WholePercent(float share) => (int)(share * 100 + .001f);

    /// <summary>The low end of a range.</summary>
    public static int LeastOf(int laps) => Math.Max(1, laps - 2);

    /// <summary>Why a car doesn't race any more.</summary>
    public static void SayWhyOut(this Label label, ICarView car) =>
        label.Say(car.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated ? Texts.Eliminated : Texts.Retired, car.Driver);

    /// <summary>With the decimal separator of the player's language.</summary>
    public static string Decimal(float value, string format) => value.ToString(format, Localisation.numberFormatter);

    /// <summary>A gap or a running clock, written like the lap times beside it.</summary>
    public static string Seconds(float seconds, string format = "0.0") => seconds.ToString(format, CultureInfo.InvariantCulture);

    /// <summary>"Leader", or the gap with one place behind the point; who has been lapped is more than a lap's time behind.</summary>
    public static string Gap(IRaceView race, ICarView car) => Gap(car.Position, GapToLeader(race, car));

    /// <summary>Gaps are measured at different moments: nobody is shown nearer to the leader than the cars before him.</summary>
    public static float? GapToLeader(IRaceView race, ICarView car)
    {
        var gap = car.GapToLeader;
        foreach (var other in race.Cars) if (other.Position < car.Position && !other.IsOut && other.GapToLeader > gap) gap = other.GapToLeader;
        return gap;
    }

    /// <param name="seconds">To the leader, as they are to be shown.</param>
    /// <param name="exactly">To the thousandth.</param>
    public static string Gap(int position, float? seconds, bool exactly = false) =>
        position == 1 ? Localisation.Localise(Texts.Leader) : Gap(seconds, exactly);

    /// <summary>To any other car.</summary>
    public static string Gap(float? seconds, bool exactly = false) => seconds is { } gap ? GameUtility.GetGapTimeText(gap, !exactly) : "-";

    /// <summary>Two places behind the point, always with a sign, but for the little below nothing that rounds to it.</summary>
    public static string Signed(float laps) => laps is > -.01f and < 0 ? Decimal(0, "0.00") : Decimal(laps == 0 ? 0 : laps, "+0.00;-0.00;+0.00");
}

public sealed partial class Services
{
    public IRaceView? ShownRace { get; set; }
}

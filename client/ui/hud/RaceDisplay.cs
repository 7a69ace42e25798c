using System.Globalization;

/// <summary>What all parts of the race's display share.</summary>
public static class RaceDisplay
{
    /// <summary>The race that is shown when there is no running game around it.</summary>
    public static IRaceView? StandaloneRace
    {
        get => Services.Current.ShownRace;
        set => Services.Current.ShownRace = value;
    }

    /// <summary>The race on show; null if there is none. An online race counts as soon as its cars are on the grid, before its first flag.</summary>
    public static IRaceView? Race => StandaloneRace ?? (Game.IsActive() && (Game.instance.sessionManager.isSessionActive || Game.instance.stateManager.currentState is MatchPhaseState) ? Game.instance.sessionManager.view : null);

    /// <summary>Seconds since the last frame; 0 while the race is paused by its menu or by the tutorial.</summary>
    public static float ViewDeltaTime => Game.IsActive() && Game.instance.stateManager.currentState is LocalSimRaceState { IsPaused: true } ? 0 : Clock.SmoothDelta;

    /// <summary>Seconds that the race has gone on since the last frame.</summary>
    public static float DeltaTime => ViewDeltaTime * DesignData.instance.sessionData.timeScale;

    public static IEnumerable<ICarView> PlayersCars(this IRaceView race) => race.Cars.Where(car => car.IsPlayers).OrderBy(car => car.TeamCarIndex);

    /// <summary>
    /// The winner, whom the camera shows once the player's cars have finished; null
    /// before that. A retired car counts as finished when all cars ahead of it have.
    /// </summary>
    public static ICarView? WinnerToSee(this IRaceView race) => race.Flag == RaceFlag.Chequered && race.PlayersCars().All(static car => car.HasFinished)
        && race.Standings is [{ PictureAt: not null } winner, ..] ? winner : null;

    /// <summary>Whether this is one of the first races, in which the tutorial guides the player.</summary>
    public static bool IsTutorial => Game.IsActive() && Game.instance.tutorialManager.tutorialFirstCoreLoop;

    /// <summary>Whether this is a new player's first race, which is scripted.</summary>
    public static bool IsScripted => Game.IsActive() && Game.instance.tutorialManager.isRunningSessionTutorial;

    /// <summary>The game mode, which tells if the cars race for points, for money or for neither.</summary>
    public static GameModes Mode => StandaloneRace != null ? GameModes.Championship : MultiplayerClient.instance.data.mGameMode;

    /// <summary>Whether the player is new, and sees levels in words where others see figures.</summary>
    public static bool SpeaksPlainly => StandaloneRace == null && Game.IsActive() && Game.instance.player.playerChampionshipData.currentSeriesID <= 0;

    /// <summary>What a place is good for, in money or points; empty in races for neither.</summary>
    public static string Worth(IRaceView race, int position) =>
        Mode == GameModes.Exhibition ? Prize(race.GetPrize(position)) : race.GetPoints(1) > 0 ? Points(race.GetPoints(position)) : "";

    /// <summary>What a place pays.</summary>
    public static string Prize(int thousands) => GameUtility.Cash(thousands, true);

    /// <summary>What a place brings in points, always with a sign, because in the top tier a place can cost points.</summary>
    public static string Points(int points) => $"{points:+0;-0;+0}";

    /// <summary>How much further tyres go with a little care. If only that much is missing for another whole lap, the lap counts.</summary>
    private const float Stretch = 1.04f;

    /// <summary>How many whole laps tyres last.</summary>
    public static int WholeLaps(float laps) => (int)Math.Max(0, laps * Stretch);

    /// <summary>How many laps tyres last, as a range, because it depends on how they are driven.</summary>
    public static string LapRange(float laps)
    {
        var max = WholeLaps(laps);
        return max < 2 ? $"{max}" : $"{LeastOf(max)} - {max}";
    }

    /// <summary>How many laps tyres last, as a range with its unit.</summary>
    public static string Laps(float laps) => WholeLaps(laps) == 1 ? Localisation.Localise(Texts.OneLap) : Localisation.Format(Texts.LapsOf, LapRange(laps));

    /// <summary>How many more laps the car's current tyres last.</summary>
    public static float LapsOfFittedSet(ICarView car) => car.Orders!.GetTyreLaps(car.Tyres) * car.TyreCondition;

    /// <summary>Rounded down, but not because of a tiny rounding error: otherwise .53 would be 52.</summary>
    public static int WholePercent(float share) => (int)(share * 100 + .001f);

    /// <summary>The low end of a range.</summary>
    public static int LeastOf(int laps) => Math.Max(1, laps - 2);

    /// <summary>Why a car doesn't race any more.</summary>
    public static void SayWhyOut(this Label label, ICarView car) =>
        label.SetLocalisedText(car.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated ? Texts.Eliminated : Texts.Retired, car.Driver);

    /// <summary>With the decimal separator of the player's language.</summary>
    public static string Decimal(float value, string format) => value.ToString(format, Localisation.numberFormatter);

    /// <summary>A gap or a running clock, written like the lap times beside it.</summary>
    public static string Seconds(float seconds, string format = "0.0") => seconds.ToString(format, CultureInfo.InvariantCulture);

    /// <summary>"Leader", or the gap as a time with one decimal, even for a car that has been lapped.</summary>
    public static string Gap(IRaceView race, ICarView car) => Gap(car.Position, GapToLeader(race, car));

    /// <summary>
    /// Seconds; null if unknown. Gaps are measured at different moments, so a car never gets a smaller one than the cars ahead of it.
    /// </summary>
    public static float? GapToLeader(IRaceView race, ICarView car)
    {
        var gap = car.GapToLeader;
        foreach (var other in race.Cars) if (other.Position < car.Position && !other.IsOut && other.GapToLeader > gap) gap = other.GapToLeader;
        return gap;
    }

    /// <param name="seconds">The gap to the leader, from <see cref="GapToLeader"/>.</param>
    /// <param name="exactly">To the thousandth.</param>
    public static string Gap(int position, float? seconds, bool exactly = false) =>
        position == 1 ? Localisation.Localise(Texts.Leader) : Gap(seconds, exactly);

    /// <summary>To any other car.</summary>
    public static string Gap(float? seconds, bool exactly = false) => seconds is { } gap ? GameUtility.GetGapTimeText(gap, !exactly) : "-";

    /// <summary>With two decimals and always with a sign, except for values just below zero, which are shown as 0.00.</summary>
    public static string Signed(float laps) => laps is > -.01f and < 0 ? Decimal(0, "0.00") : Decimal(laps == 0 ? 0 : laps, "+0.00;-0.00;+0.00");
}

public sealed partial class Services
{
    public IRaceView? ShownRace { get; set; }
}

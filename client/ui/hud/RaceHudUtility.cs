using System.Globalization;

/// <summary>Values and text formats that all parts of the race display share.</summary>
public static class RaceHudUtility
{
    /// <summary>A race that is shown without a running game, as in tests and sample pages; null in the game.</summary>
    public static IReadOnlyRace? DisplayedRaceOverride
    {
        get => Services.Current.DisplayedRaceOverride;
        set => Services.Current.DisplayedRaceOverride = value;
    }

    /// <summary>
    /// Whether the race on screen belongs to no running game, as in tests and sample
    /// pages. The display then leaves out what only the game could tell.
    /// </summary>
    public static bool IsSampleRace => DisplayedRaceOverride != null || !Game.IsActive();

    /// <summary>
    /// The race on screen; null if there is none. An online race is
    /// already available while its cars are on the grid, before the start.
    /// </summary>
    public static IReadOnlyRace? Race => DisplayedRaceOverride
        ?? (Game.IsActive() && (Game.instance.sessionManager.isSessionActive
            || Game.instance.stateManager.currentState is MatchPhaseState)
            ? Game.instance.sessionManager.view
            : null);

    /// <summary>Seconds since the last frame; 0 while the race is paused by its menu or by the tutorial.</summary>
    public static float UnpausedDeltaTime =>
        Game.IsActive() && Game.instance.stateManager.currentState is LocalSimRaceState { IsPaused: true }
            ? 0
            : Clock.CappedDelta;

    /// <summary>Race time since the last frame, in seconds. It can run faster than real time.</summary>
    public static float DeltaTime => UnpausedDeltaTime * DesignData.instance.sessionData.timeScale;

    public static IEnumerable<ICarView> GetPlayersCars(this IReadOnlyRace race) =>
        race.Cars.Where(car => car.IsPlayerCar).OrderBy(car => car.TeamCarIndex);

    /// <summary>
    /// The winner of the race, whom the camera shows as soon as
    /// both of the player's cars have finished; null before that.
    /// </summary>
    public static ICarView? GetWinnerToShow(this IReadOnlyRace race) => race.Flag == RaceFlag.Chequered
        && race.GetPlayersCars().All(static car => car.HasFinished)
        && race.Standings is [{ DrawnPosition: not null } winner, ..]
            ? winner
            : null;

    /// <summary>Whether this is one of the first races, in which the tutorial guides the player.</summary>
    public static bool IsTutorialRace => Game.IsActive() && Game.instance.tutorialManager.tutorialFirstCoreLoop;

    /// <summary>Whether this is a new player's first race, which is scripted.</summary>
    public static bool IsScriptedRace => Game.IsActive() && Game.instance.tutorialManager.isRunningSessionTutorial;

    /// <summary>The game mode, which decides if the cars race for points, for money or for neither.</summary>
    public static GameModes Mode => DisplayedRaceOverride != null
        ? GameModes.Championship
        : MultiplayerClient.instance.data.mGameMode;

    /// <summary>
    /// Whether the player is new. For new players, values such as
    /// tyre wear are shown as words ("High") instead of numbers.
    /// </summary>
    public static bool ShowsValuesAsWords => !IsSampleRace
        && Game.instance.player.playerChampionshipData.currentSeriesID <= 0;

    /// <summary>The prize money or points for a place, as a text; empty in races without either.</summary>
    public static string FormatPrizeOrPoints(IReadOnlyRace race, int position)
    {
        if (Mode == GameModes.Exhibition) return Prize(race.GetPrizeMoney(position));
        return race.GetPoints(1) > 0 ? Points(race.GetPoints(position)) : "";
    }

    /// <summary>Formats the prize money for a place.</summary>
    public static string Prize(int moneyInThousands) => GameUtility.Cash(moneyInThousands, true);

    /// <summary>
    /// Formats the points for a place, always with a sign, because in the top tier a place can cost points.
    /// </summary>
    public static string Points(int points) => $"{points:+0;-0;+0}";

    /// <summary>
    /// The factor by which careful driving makes tyres last longer. With
    /// it, tyres that last almost three laps are shown as lasting three.
    /// </summary>
    private const float CarefulDrivingTyreLifeFactor = 1.04f;

    /// <summary>How many whole laps tyres last at most, if they are driven carefully.</summary>
    /// <param name="laps">How many laps they last with normal driving.</param>
    public static int EstimateMaxTyreLife(float laps) => (int)Math.Max(0, laps * CarefulDrivingTyreLifeFactor);

    /// <summary>How many laps tyres last, as a range, because it depends on how they are driven.</summary>
    public static string FormatTyreLifeRange(float laps)
    {
        var max = EstimateMaxTyreLife(laps);
        return max < 2 ? $"{max}" : $"{EstimateMinTyreLife(max)} - {max}";
    }

    /// <summary>Formats how many laps tyres last, such as "8 - 10 laps".</summary>
    public static string FormatTyreLaps(float laps) =>
        EstimateMaxTyreLife(laps) == 1
            ? Localisation.Localise(Texts.OneLap)
            : Localisation.Format(Texts.LapsOf, FormatTyreLifeRange(laps));

    /// <summary>How many more laps the car's current tyres last.</summary>
    public static float GetTyreLapsLeft(ICarView car) =>
        car.DriverOrderReceiver!.GetTyreLifeInLaps(car.Tyres) * car.TyreCondition;

    /// <summary>Converts a share to a percentage, rounded to the nearest one.</summary>
    public static int ToWholePercent(float share) => (int)MathF.Round(share * 100);

    /// <summary>How many laps tyres last at least, if they last <paramref name="laps"/> laps at most.</summary>
    public static int EstimateMinTyreLife(int laps) => Math.Max(1, laps - 2);

    /// <summary>Writes why the car is out of the race: eliminated or retired.</summary>
    public static void ShowRetirementReason(this Label label, ICarView car) =>
        label.SetLocalisedText(
            car.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated ? Texts.Eliminated : Texts.Retired,
            car.Driver);

    /// <summary>Formats a number with the decimal separator of the player's language.</summary>
    public static string FormatDecimal(float value, string format) =>
        value.ToString(format, Localisation.numberFormatter);

    /// <summary>Formats seconds with a decimal point in every language, like the lap times.</summary>
    public static string Seconds(float seconds, string format = "0.0") =>
        seconds.ToString(format, CultureInfo.InvariantCulture);

    /// <summary>"Leader", or the gap as a time with one decimal, even for a car that has been lapped.</summary>
    public static string FormatGap(IReadOnlyRace race, ICarView car) => FormatGap(car.Position, GapToLeader(race, car));

    /// <summary>
    /// The car's gap to the leader in seconds; null if unknown. The gaps of different
    /// cars are measured at different moments, so a car could seem closer to the
    /// leader than the car ahead of it. If so, it gets the gap of the car ahead.
    /// </summary>
    public static float? GapToLeader(IReadOnlyRace race, ICarView car)
    {
        var gap = car.GapToLeader;
        foreach (var other in race.Cars)
            if (other.Position < car.Position && !other.IsOutOfRace && other.GapToLeader > gap)
                gap = other.GapToLeader;
        return gap;
    }

    /// <param name="seconds">The gap to the leader, from <see cref="GapToLeader"/>.</param>
    /// <param name="showsThousandths">Whether to show thousandths of a second.</param>
    public static string FormatGap(int position, float? seconds, bool showsThousandths = false) =>
        position == 1 ? Localisation.Localise(Texts.Leader) : FormatGap(seconds, showsThousandths);

    /// <summary>Formats the gap to any other car; "-" if it is unknown.</summary>
    public static string FormatGap(float? seconds, bool showsThousandths = false) =>
        seconds is { } gap ? GameUtility.GetGapTimeText(gap, !showsThousandths) : "-";

    /// <summary>
    /// Formats a number with two decimals and always with a sign,
    /// except for values just below zero, which are shown as 0.00.
    /// </summary>
    public static string Signed(float laps) => laps is > -.01f and < 0
        ? FormatDecimal(0, "0.00")
        : FormatDecimal(laps, "+0.00;-0.00;+0.00");
}

public sealed partial class Services
{
    public IReadOnlyRace? DisplayedRaceOverride { get; set; }
}

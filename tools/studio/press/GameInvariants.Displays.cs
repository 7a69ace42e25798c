using System.Globalization;
using System.Text.RegularExpressions;
using SimRace = VLTShared.RaceManager;

/// <summary>
/// This part of the invariants checks that the race display shows the
/// cars, teams and places as they are in the simulation.
/// </summary>
public static partial class GameInvariants
{
    /// <summary>
    /// In frames: how long the game may show an old value in a match. Values such as lap times arrive up to three
    /// seconds late. If a value changes again in this time, the game may show an old one for twice as long.
    /// </summary>
    private const int MaxFramesWithOldValueInMatch = 2 * 3 * 30;

    /// <summary>
    /// Finds a display that differs from the simulation. Doesn't check a paused race, because its
    /// displays may not be up to date yet, or a race that has ended.
    /// </summary>
    private static string? FindWrongRaceDisplayValue(InvariantChecker checker)
    {
        if (UIManager.instance.currentScreen is not SessionHUD hud || RaceHudUtility.Race is not { } race
            || IsTutorialRace || Game.instance.sessionManager.hasSessionEnded || SimulatedRace is not { } simulatedRace)
            return null;
        var comparisons = Game.instance.stateManager.currentState switch
        {
            LocalSimRaceState { IsPaused: false } => CompareDisplaysWithRace(hud, race, simulatedRace)
                .Concat(CompareCarsWithSimulation(race, simulatedRace)),
            // Skips the displays in a match, because they are some seconds behind the simulation.
            MultiplayerRaceState => CompareCarsWithSimulation(race, simulatedRace),
            _ => [],
        };
        var maxFramesWithWrongValue = Game.instance.stateManager.currentState is MultiplayerRaceState
            ? MaxFramesWithOldValueInMatch
            : InvariantChecker.FramesToSettleInRace;
        return comparisons.Select(comparison =>
                checker.ReportLastingFault(comparison.What, comparison.Wrong, maxFramesWithWrongValue)).ToArray()
            .FirstOrDefault(difference => difference != null);
    }

    /// <returns>
    /// The name of each display, and what it shows wrongly; null if it is right. A
    /// display may be wrong for a moment, until it is updated.
    /// </returns>
    public static IEnumerable<(string What, string? Wrong)> CompareDisplaysWithRace(SessionHUD hud, IReadOnlyRace race,
        SimRace simulatedRace) =>
    [
        .. hud.sessionDriverWidgets.SelectMany(driverWidget =>
            CompareDriverWidgetWithRace(driverWidget, race, simulatedRace)),
        .. CompareStandingsWithRace(hud.driverStandingsWidget, race, simulatedRace),
        .. CompareRivalStandingsWithRace(hud.rivalTeamComparison, race),
        .. CompareAnnouncementsWithRace(hud, race)
    ];

    /// <returns>
    /// For each value of each car: its name, and how the game's value differs from the simulation's; null if it
    /// doesn't. In an online race, the game receives each value late, so it may differ for some seconds.
    /// </returns>
    public static IEnumerable<(string What, string? Wrong)> CompareCarsWithSimulation(IReadOnlyRace race,
        SimRace simulatedRace)
    {
        foreach (var car in race.Cars)
        {
            if (car.IsOutOfRace || simulatedRace.vehicleManager.GetVehicle(car.Number) is not { } own) continue;
            var (name, fuel) = (car.LastName, own.performance.fuel);
            yield return Compare($"{name}'s tyres", car.Tyres, own.setup.tyreSet.GetCompound());
            yield return Compare($"{name}'s engine mode", car.EngineMode, fuel.engineMode);
            yield return Compare($"{name}'s engine lock", car.IsEngineModeLocked, fuel.isEngineModeLocked);
            yield return Compare($"{name}'s driving style", car.DrivingStyle, own.performance.drivingStyleMode);
            yield return Compare($"{name}'s team order", car.IsLettingTeamMateBy,
                own.strategy.teamOrders == VLTShared.SessionStrategy.TeamOrders.AllowTeamMateThrough);
            yield return Compare($"{name}'s energy mode", car.EnergyMode, own.ERSController.mode);
            yield return Compare($"{name}'s attack mode", car.AttackMode, own.attackModeController.mode);
            yield return Compare($"{name}'s boost", car.FanBoostMode, own.fanBoostController.mode);
            // A player who has left the race and returned only knows each car's last stop until the results arrive.
            yield return Compare($"{name}'s first stop", car.PitStopCount > 0, own.timer.stops > 0);
            yield return Compare($"{name}'s laps", car.CompletedLaps, own.timer.lap);
            if (car.Laps is [.., var lap] && lap.Number <= own.timer.lap)
                yield return Compare($"time of {name}'s lap {lap.Number}", lap.Time,
                    own.timer.lapData[lap.Number - 1].time, .01f);
            yield return Compare($"{name}'s condition", car.CarCondition,
                own.performance.carCondition.carConditionNormalized, .05f);
            yield return Compare($"{name}'s tyre condition", car.TyreCondition, own.setup.tyreSet.GetCondition(), .2f);
            yield return Compare($"{name}'s fuel", car.FuelLapsLeft, fuel.GetFuelLapsRemainingFloat(), .5f);
            yield return Compare($"{name}'s energy", car.StoredEnergyFraction, own.ERSController.GetCharge01(), .1f);
        }
    }

    private static IEnumerable<(string What, string? Wrong)> CompareDriverWidgetWithRace(
        UISessionDriverWidget driverWidget, IReadOnlyRace race, SimRace simulatedRace)
    {
        if (driverWidget.vehicle is not { IsInPitLane: false, IsOutOfRace: false } car
            || simulatedRace.vehicleManager.GetVehicle(car.Number) is not { } own)
            yield break;
        if (driverWidget.outOfRaceContainer.IsSelfActive)
        {
            yield return Compare($"result of {car.LastName}", driverWidget.resultPointsLabel.Text,
                RaceHudUtility.FormatPrizeOrPoints(race, own.standingsPosition));
            yield break;
        }
        var fuel = own.performance.fuel;
        var fuelInfo = driverWidget.sessionFuelInfo;
        var lapTimeInfo = driverWidget.lapTimeInfo;
        yield return Compare($"tyres of {car.LastName}", driverWidget.sessionTyreInfo.tyreWearLabel.Text,
            100 * own.setup.tyreSet.GetCondition(), 4);
        yield return Compare($"condition of {car.LastName}",
            driverWidget.reliabilityInfo.widget.reliabilityPercentagelabel.Text,
            100 * own.performance.carCondition.carConditionNormalized, 2);
        // Skips hidden displays, because they aren't updated.
        if (fuelInfo.Node.Active)
        {
            yield return Compare($"fuel of {car.LastName}", fuelInfo.fuelLevelLabel.Text,
                fuel.GetFuelLapsRemainingFloat(), .3f);
            yield return Compare($"fuel's colour of {car.LastName}",
                fuelInfo.fuelDeltaLabel.Color == UIConstants.negativeColor,
                fuelInfo.fuelDeltaLabel.Text.StartsWith('-'));
            yield return Compare($"fuel that is saved of {car.LastName}", fuelInfo.greenFuelArrow.IsSelfActive,
                !fuel.isEngineModeLocked && fuel.GetFuelBurnRate(fuel.engineMode) < .995f);
        }
        if (lapTimeInfo.Node.Active)
        {
            yield return Compare($"gap ahead of {car.LastName}", lapTimeInfo.firstTimeLabel.Text, car.GapToCarAhead,
                GapToleranceSeconds);
            yield return Compare($"gap behind {car.LastName}", lapTimeInfo.secondTimeLabel.Text, car.GapToCarBehind,
                GapToleranceSeconds);
        }
        if (driverWidget.gapLabel.Text.Split('+') is [_, var gap])
            yield return Compare($"gap of {car.LastName}", gap, car.GapToCarAhead, GapToleranceSeconds);
    }

    private static IEnumerable<(string What, string? Wrong)> CompareStandingsWithRace(SessionHUDStandings board,
        IReadOnlyRace race, SimRace simulatedRace)
    {
        var cars = simulatedRace.vehicleManager.vehicles.ToArray().OrderBy(car => car.standingsPosition)
            .Select(car => race.Cars[car.id]).Where(car => !car.IsHidden).ToList();

        string FormatPlaces(int team) => string.Join(" / ",
            cars.Where(car => car.Team == team).Select(car => GameUtility.OrdinalString(cars.IndexOf(car) + 1)));

        var last = 0f;
        for (var i = 0; i < cars.Count && board.driversContainer.IsSelfActive; i++)
        {
            var (row, car) = (board.driverEntry[i], cars[i]);
            var name = row.driverNameLabel.Text;
            yield return Compare($"place {i + 1}", name,
                name == car.LastName || name == car.ThreeLetterName ? name : car.NameInRace);
            yield return Compare($"rival on place {i + 1}", row.highlightedBacking.Rival,
                car.Team == race.RivalTeamIndex);
            if (i + 1 == race.SponsorTargetPlace)
                yield return Compare("sponsor's place", row.sponsorObjectiveImage.Color == UIConstants.positiveColor,
                    cars.Take(i + 1).Any(other => other.IsPlayerCar));
            if (car.IsOutOfRace) continue;
            yield return Compare($"gap of place {i + 1}", row.timerLabel.Text,
                last = Math.Max(last, simulatedRace.vehicleManager.GetVehicle(car.Number)!.timer.gapToLeader),
                GapToleranceSeconds);
        }
        foreach (var row in board.teamEntry.Where(row => row.Node.Active && row.Node.IsSelfActive))
            if (cars.Find(car => car.TeamName == row.teamNameLabel.Text) is { } first)
                yield return Compare(first.TeamName, row.driverPositionsLabel.Text, FormatPlaces(first.Team));
        if (board.teamPointsLabel.Node.Active)
            yield return Compare("team's points", board.teamPointsLabel.Text,
                Localisation.Format(Texts.PointsOfMaximum,
                    cars.Where(car => car.IsPlayerCar).Sum(car => race.GetPoints(cars.IndexOf(car) + 1)),
                    $"{race.GetPoints(1) + race.GetPoints(2)}"));
        foreach (var car in race.GetPlayersCars())
            if (board.strategyEntry.driverStrategy[car.TeamCarIndex] is { Node.Active: true } strategy)
                yield return Compare($"strategy of {car.LastName}", strategy.title.Text,
                    Localisation.Localise(
                        Game.instance.player.team.GetCar(car.TeamCarIndex).strategy?.data?.trait?.name));
    }

    private static IEnumerable<(string What, string? Wrong)> CompareAnnouncementsWithRace(SessionHUD hud,
        IReadOnlyRace race)
    {
        if (hud.lastLapAnimation.IsSelfActive)
            yield return Compare("last lap", hud.fullScreenTitle.Text == Localisation.Localise(Texts.LastLap),
                race.LeaderLap == race.LapCount);
        if (Read<UISessionEndingWidget>() is { } carsStillRacingText)
            yield return Compare("cars still racing", carsStillRacingText, race.Cars.Count(IsRacing), 3);
        if (Read<UISessionFastestLapWidget>() is { } fastestLapText)
            yield return Compare("fastest lap", fastestLapText.Contains(race.FastestLapCar!.NameInRace), true);
        if (Read<UISessionWinnerWidget>() is { } best)
            yield return Compare($"best team in \"{best}\"",
                best.Contains(race.Standings.GroupBy(car => car.TeamName)
                    .MaxBy(team => team.Sum(car => race.GetPoints(car.Position)))!.Key), true);

        string? Read<T>() where T : UIElement =>
            hud.Node.GetAllBelow<T>(shouldIncludeInactive: false).FirstOrDefault() is { } banner
                ? string.Join(' ',
                    banner.Node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.Text))
                : null;
    }

    private static IEnumerable<(string What, string? Wrong)> CompareRivalStandingsWithRace(
        UIRivalStandings rivalStandings, IReadOnlyRace race)
    {
        if (!rivalStandings.isShown) yield break;
        var points = new[] { race.GetPlayersCars(), race.Cars.Where(car => car.Team == race.RivalTeamIndex) }
            .Select(cars => cars.Sum(car => race.GetPoints(car.Position))).ToArray();
        for (var side = 0; side < 2; side++)
        {
            yield return Compare($"points of rival {side}", rivalStandings.pointsLabel[side].Text, points[side], 0);
            yield return Compare($"difference of rival {side}",
                rivalStandings.pointsDifferenceLabel[side].Text.Contains('-'), points[side] < points[1 - side]);
            if (points[0] != points[1])
                yield return Compare($"lead of rival {side}", rivalStandings.leading[side].IsSelfActive,
                    points[side] > points[1 - side]);
        }
    }

    /// <summary>
    /// In seconds: how much a displayed gap may differ from the real one, because
    /// gaps are only measured at certain points of the track.
    /// </summary>
    private const float GapToleranceSeconds = 1.5f;

    private static (string What, string? Wrong) Compare<T>(string name, T displayedValue, T expectedValue) =>
        (name,
            EqualityComparer<T>.Default.Equals(displayedValue, expectedValue)
                ? null
                : $"{name}: {displayedValue}, not {expectedValue}");

    private static (string What, string? Wrong) Compare(string name, float displayedValue, float expectedValue,
        float tolerance) =>
        (name,
            MathF.Abs(displayedValue - expectedValue) > tolerance
                ? $"{name}: {displayedValue}, not {expectedValue}"
                : null);

    /// <summary>
    /// Compares the number in a displayed text with the expected value. If the
    /// expected value is null, the text must contain no number.
    /// </summary>
    private static (string What, string? Wrong) Compare(string name, string displayedValue, float? expectedValue,
        float tolerance) =>
        Number().Match(displayedValue) is { Success: true } number
        && MathF.Abs(float.Parse(number.Value.Replace(',', '.'), CultureInfo.InvariantCulture) - expectedValue
            ?? float.MaxValue) > tolerance
            ? (name, $"{name}: {displayedValue}, not {expectedValue}")
            : (name, null);

    [GeneratedRegex(@"\d+([.,]\d+)?")]
    private static partial Regex Number();
}

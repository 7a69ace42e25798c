/*
 * Compares what the race screen and the game's own car data show with the simulation, and reports
 * the first difference that has lasted. Misread picks the comparisons that suit the kind of race,
 * and the helpers yield pairs of a name and a fault, with null for a match. The pairs go through
 * the checker's IfItLasts, which times a fault under its name, so a name must stay the same from
 * one look to the next and must not be shared by two values. The overloads of Compare make these
 * pairs: for exact equality, for two numbers with a tolerance, and for a number inside a text.
 */
using System.Globalization;
using System.Text.RegularExpressions;
using SimRace = VLTShared.RaceManager;

/// <summary>Checks that the race display shows the same about cars, teams and places as the simulation knows.</summary>
public static partial class Invariants
{
    /// <summary>
    /// Finds a display that differs from the simulation. A paused race isn't checked, because its
    /// displays may not have caught up, nor one that has ended, because the cars only roll home.
    /// </summary>
    private static string? Misread(InvariantChecker checker)
    {
        // Null means that the invariant holds, so a page without a race screen or a simulation
        // passes.
        if (UIManager.instance.currentScreen is not SessionHUD hud || RaceDisplay.Race is not { } race || IsGuided || Game.instance.sessionManager.hasSessionEnded || Driven is not { } driven) return null;
        var shown = Game.instance.stateManager.currentState switch
        {
            LocalSimRaceState { IsPaused: false } => Displays(hud, race, driven).Concat(Cars(race, driven)),
            // In a match, the displays are some seconds behind.
            MultiplayerRaceState => Cars(race, driven),
            _ => [],
        };
        // ToArray makes every comparison reach IfItLasts. Without it, FirstOrDefault would stop at
        // the first lasting fault, and the later displays would neither start the time of a new
        // fault nor drop one that is over.
        return shown.Select(display => checker.IfItLasts(display.What, display.Wrong)).ToArray().FirstOrDefault(wrong => wrong != null);
    }

    /// <returns>Each display, and what it shows wrongly; null if it is right. It may be wrong for a moment, because it follows the race, and places change.</returns>
    public static IEnumerable<(string What, string? Wrong)> Displays(SessionHUD hud, IRaceView race, SimRace driven) =>
        [.. hud.sessionDriverWidgets.SelectMany(console => OnConsole(console, race, driven)), .. OnBoard(hud.driverStandingsWidget, race, driven), .. AmongRivals(hud.rivalStandings, race),
            .. OnBanners(hud, race)];

    /// <returns>Each value that the game knows of a car, and how it differs from the simulation; null if it doesn't. In a match it follows some seconds later.</returns>
    public static IEnumerable<(string What, string? Wrong)> Cars(IRaceView race, SimRace driven)
    {
        foreach (var car in race.Cars)
        {
            // Cars are matched by number. One that is out, or that the simulation doesn't have,
            // yields nothing.
            if (car.IsOut || driven.vehicleManager.GetVehicle(car.Number) is not { } own) continue;
            var (name, fuel) = (car.LastName, own.performance.fuel);
            yield return Compare($"{name}'s tyres", car.Tyres, own.setup.tyreSet.GetCompound());
            yield return Compare($"{name}'s engine mode", car.EngineMode, fuel.engineMode);
            yield return Compare($"{name}'s engine lock", car.IsFuelLocked, fuel.isEngineModeLocked);
            yield return Compare($"{name}'s driving style", car.DrivingStyle, own.performance.drivingStyleMode);
            // The game keeps a yes or no here and the simulation one of several orders, so only
            // the order to let the team mate through counts as yes.
            yield return Compare($"{name}'s team order", car.LetsTeamMateBy, own.strategy.teamOrders == VLTShared.SessionStrategy.TeamOrders.AllowTeamMateThrough);
            yield return Compare($"{name}'s energy mode", car.EnergyMode, own.ERSController.mode);
            yield return Compare($"{name}'s attack mode", car.AttackMode, own.attackModeController.mode);
            yield return Compare($"{name}'s boost", car.FanBoost, own.fanBoostController.mode);
            yield return Compare($"{name}'s stops", car.Stops, own.timer.stops);
            yield return Compare($"{name}'s laps", car.Lap, own.timer.lap);
            // Takes the last lap that the game has recorded. Lap numbers start at 1 and lapData at
            // 0, so lap 3 is compared with lapData[2]. The check on the number keeps the index
            // within the laps that the simulation has reached.
            if (car.Laps is [.., var lap] && lap.Number <= own.timer.lap) yield return Compare($"time of {name}'s lap {lap.Number}", lap.Time, own.timer.lapData[lap.Number - 1].time, .01f);
            yield return Compare($"{name}'s condition", car.CarCondition, own.performance.carCondition.carConditionNormalized, .05f);
            yield return Compare($"{name}'s tyre condition", car.TyreCondition, own.setup.tyreSet.GetCondition(), .2f);
            yield return Compare($"{name}'s fuel", car.FuelLaps, fuel.GetFuelLapsRemainingFloat(), .5f);
            yield return Compare($"{name}'s energy", car.EnergyCharge, own.ERSController.GetCharge01(), .1f);
        }
    }

    private static IEnumerable<(string What, string? Wrong)> OnConsole(UISessionDriverWidget console, IRaceView race, SimRace driven)
    {
        // Leaves out consoles without a car, and cars in the pit lane or out of the race.
        if (console.vehicle is not { IsInPitLane: false, IsOut: false } car || driven.vehicleManager.GetVehicle(car.Number) is not { } own) yield break;
        // Once this panel is up, only the points for the car's place are compared, and the live
        // values below are skipped.
        if (console.outOfRaceContainer.ActiveSelf)
        {
            yield return Compare($"result of {car.LastName}", console.resultPointsLabel.Text, RaceDisplay.Worth(race, own.standingsPosition));
            yield break;
        }
        var (fuel, tank, gaps) = (own.performance.fuel, console.sessionFuelInfo, console.lapTimeInfo);
        // The simulation's condition is a fraction and the label a percentage: at 0.63, the label
        // may say 59 to 67.
        yield return Compare($"tyres of {car.LastName}", console.sessionTyreInfo.tyreWearLabel.Text, 100 * own.setup.tyreSet.GetCondition(), 4);
        yield return Compare($"condition of {car.LastName}", console.reliabilityInfo.widget.reliabilityPercentagelabel.Text, 100 * own.performance.carCondition.carConditionNormalized, 2);
        // Displays without room, or without a meaning in this race, are hidden and not updated.
        if (tank.Node.Active)
        {
            yield return Compare($"fuel of {car.LastName}", tank.fuelLevelLabel.Text, fuel.GetFuelLapsRemainingFloat(), .3f);
            // The colour has to agree with the label's own text: the negative colour exactly when
            // it starts with a minus.
            yield return Compare($"fuel's colour of {car.LastName}", tank.fuelDeltaLabel.Color == UIConstants.negativeColor, tank.fuelDeltaLabel.Text.StartsWith('-'));
            yield return Compare($"fuel that is saved of {car.LastName}", tank.greenFuelArrow.ActiveSelf, !fuel.isEngineModeLocked && fuel.GetFuelBurnRate(fuel.engineMode) < .995f);
        }
        if (gaps.Node.Active)
        {
            yield return Compare($"gap ahead of {car.LastName}", gaps.firstTimeLabel.Text, car.GapToAhead, NearGap);
            yield return Compare($"gap behind {car.LastName}", gaps.secondTimeLabel.Text, car.GapToBehind, NearGap);
        }
        // Only a text with exactly one plus is a gap: "+1.2" splits into an empty part and "1.2".
        // Other texts are skipped.
        if (console.gapLabel.Text.Split('+') is [_, var gap]) yield return Compare($"gap of {car.LastName}", gap, car.GapToAhead, NearGap);
    }

    private static IEnumerable<(string What, string? Wrong)> OnBoard(SessionHUDStandings board, IRaceView race, SimRace driven)
    {
        // The order comes from the simulation, but the cars from the game, whose list is indexed
        // by the simulation's id. Hidden cars are dropped, so a place below is the index in this
        // list plus 1, not standingsPosition.
        var cars = driven.vehicleManager.vehicles.ToArray().OrderBy(car => car.standingsPosition).Select(car => race.Cars[car.id]).Where(car => !car.IsHidden).ToList();
        // Joins the places of a team's cars from front to back, because the text is compared
        // exactly.
        string Places(int team) => string.Join(" / ", cars.Where(car => car.Team == team).Select(car => GameUtility.OrdinalString(cars.IndexOf(car) + 1)));
        var last = 0f;
        for (var i = 0; i < cars.Count && board.driversContainer.ActiveSelf; i++)
        {
            var (row, car) = (board.driverEntry[i], cars[i]);
            var name = row.driverNameLabel.Text;
            // The last name and the three letters are accepted too, by comparing the name with
            // itself. Any other text has to equal NameInRace.
            yield return Compare($"place {i + 1}", name, name == car.LastName || name == car.ThreeLetters ? name : car.NameInRace);
            yield return Compare($"rival on place {i + 1}", row.highlightedBacking.Rival, car.Team == race.RivalTeam);
            // With a target of 8, the eighth row has to be in the positive colour exactly when one
            // of the player's cars is among the first eight.
            if (i + 1 == race.SponsorTarget) yield return Compare("sponsor's place", row.sponsorObjectiveImage.Color == UIConstants.positiveColor, cars.Take(i + 1).Any(other => other.IsPlayers));
            if (car.IsOut) continue;
            // The expected gap never shrinks down the board: gaps of 0, 2.1 and 1.9 are expected
            // as 0, 2.1 and 2.1. Cars that are out don't raise it, because they are skipped
            // before.
            yield return Compare($"gap of place {i + 1}", row.timerLabel.Text, last = Math.Max(last, driven.vehicleManager.GetVehicle(car.Number)!.timer.gapToLeader), NearGap);
        }
        foreach (var row in board.teamEntry.Where(row => row.Node.Active && row.Node.ActiveSelf))
            if (cars.Find(car => car.TeamName == row.teamNameLabel.Text) is { } first) yield return Compare(first.TeamName, row.driverPositionsLabel.Text, Places(first.Team));
        // The maximum is what the first two places earn together, and the player's points follow
        // from the places in the list above.
        if (board.teamPointsLabel.Node.Active)
            yield return Compare("team's points", board.teamPointsLabel.Text, Localisation.Format(Texts.PointsOfMaximum, cars.Where(car => car.IsPlayers).Sum(car => race.GetPoints(cars.IndexOf(car) + 1)), $"{race.GetPoints(1) + race.GetPoints(2)}"));
        foreach (var car in race.PlayersCars())
            if (board.strategyEntry.driverStrategy[car.TeamCarIndex] is { Node.Active: true } strategy)
                yield return Compare($"strategy of {car.LastName}", strategy.title.Text, Localisation.Localise(Game.instance.player.team.GetCar(car.TeamCarIndex).strategy?.data?.trait?.name));
    }

    private static IEnumerable<(string What, string? Wrong)> OnBanners(SessionHUD hud, IRaceView race)
    {
        // Works both ways: the title must not announce the last lap early, nor say something else
        // during it.
        if (hud.lastLapAnimation.ActiveSelf) yield return Compare("last lap", hud.fullScreenTitle.Text == Localisation.Localise(Texts.LastLap), race.Lap == race.LapCount);
        if (Read<UISessionEndingWidget>() is { } finish) yield return Compare("cars still racing", finish, race.Cars.Count(IsRacing), 3);
        if (Read<UISessionFastestLapWidget>() is { } fastest) yield return Compare("fastest lap", fastest.Contains(race.FastestLapCar!.NameInRace), true);
        // Adds up the points of each team's cars at their present places. The banner must contain
        // the name of the team with the highest sum.
        if (Read<UISessionWinnerWidget>() is { } best)
            yield return Compare($"best team in \"{best}\"", best.Contains(race.Standings.GroupBy(car => car.TeamName).MaxBy(team => team.Sum(car => race.GetPoints(car.Position)))!.Key), true);

        // Joins the visible labels of the first such banner, or returns null if none is shown,
        // which skips its comparison.
        string? Read<T>() where T : UIElement => hud.Node.Below<T>(alsoInactive: false).FirstOrDefault() is { } banner ? string.Join(' ', banner.Node.Below<Label>(alsoInactive: false).Select(label => label.Text)) : null;
    }

    private static IEnumerable<(string What, string? Wrong)> AmongRivals(UIRivalStandings rivals, IRaceView race)
    {
        if (!rivals.isShown) yield break;
        // Index 0 is the player's team and 1 the rival's, so points[1 - side] is always the other
        // side.
        var points = new[] { race.PlayersCars(), race.Cars.Where(car => car.Team == race.RivalTeam) }.Select(cars => cars.Sum(car => race.GetPoints(car.Position))).ToArray();
        for (var side = 0; side < 2; side++)
        {
            yield return Compare($"points of rival {side}", rivals.pointsLabel[side].Text, points[side], 0);
            yield return Compare($"difference of rival {side}", rivals.pointsDifferenceLabel[side].Text.Contains('-'), points[side] < points[1 - side]);
            // When the points are equal nobody leads, so the marker isn't checked.
            if (points[0] != points[1]) yield return Compare($"lead of rival {side}", rivals.leading[side].ActiveSelf, points[side] > points[1 - side]);
        }
    }

    /// <summary>In seconds: how far a displayed gap may be off, because gaps change from gate to gate.</summary>
    private const float NearGap = 1.5f;

    private static (string What, string? Wrong) Compare<T>(string name, T shown, T known) => (name, EqualityComparer<T>.Default.Equals(shown, known) ? null : $"{name}: {shown}, not {known}");

    /// <summary>
    /// A difference of exactly the tolerance still passes. With .05, a shown .80 passes against
    /// .84, but not against .86.
    /// </summary>
    private static (string What, string? Wrong) Compare(string name, float shown, float known, float near) => (name, MathF.Abs(shown - known) > near ? $"{name}: {shown}, not {known}" : null);

    /// <summary>Compares the number in a text with the known value. While that is null, the text must contain no number.</summary>
    private static (string What, string? Wrong) Compare(string name, string shown, float? known, float near) =>
        Number().Match(shown) is { Success: true } number && MathF.Abs(float.Parse(number.Value.Replace(',', '.'), CultureInfo.InvariantCulture) - known ?? float.MaxValue) > near ? (name, $"{name}: {shown}, not {known}") : (name, null);

    /// <summary>
    /// Takes a comma or a dot as the decimal sign, and leaves out a minus: "-1,5" gives "1,5".
    /// Compare reads only the first number in a text.
    /// </summary>
    [GeneratedRegex(@"\d+([.,]\d+)?")]
    private static partial Regex Number();
}

using System.Reflection;
using Career;

/// <summary>
/// Drives whole races, and checks whether cars and camera move naturally
/// on screen. Nothing is drawn, and frames don't wait for real time.
/// </summary>
public sealed class RaceMotionTest
{
    private const int RaceLapCount = 6;
    private static readonly DateTime StartTime = new(2027, 4, 7, 12, 0, 0, DateTimeKind.Utc);

    private sealed record MotionRaceSetup(
        bool IsOnlineMatch,
        bool IsWet,
        string FrameRateMode,
        string Circuit,
        int Seed);

    /// <summary>Frame times that vary, as on a machine that is busy with other work.</summary>
    private const string UnevenFrameRate = "uneven";

    private static readonly string[] FrameRateModes = ["60fps", "20fps", UnevenFrameRate];

    /// <param name="arguments">
    /// Selects the races to check by their kind ("alone" on this machine, or an online "match"),
    /// their weather ("dry" or "wet"), their frame rate ("60fps", "20fps" or "uneven") and the
    /// numbers of their circuits. Without a kind, weather or frame rate, all of them are checked.
    /// Without a circuit, only circuit 7 is checked. An online match chooses its circuit itself.
    /// </param>
    /// <returns>0 if no movement exceeds its limit; otherwise 1.</returns>
    public static int Run(List<string> arguments, int seed)
    {
        var raceKinds = TakeArguments("alone", "match");
        var weathers = TakeArguments("dry", "wet");
        var frameRates = TakeArguments(FrameRateModes);
        var areAllMovementsNatural = true;
        List<string> circuits = arguments.Count > 0 ? arguments : ["7"];
        foreach (var circuit in circuits)
        foreach (var (kind, weather, pace) in from kind in raceKinds
            where kind == "alone" || circuit == circuits[0]
            from weather in weathers
            from pace in frameRates
            select (kind, weather, pace))
            areAllMovementsNatural &= Race(new(kind == "match", weather == "wet", pace, circuit, seed));
        return areAllMovementsNatural ? 0 : 1;

        List<string> TakeArguments(params string[] choices) =>
            choices.Where(arguments.Remove).ToList() is { Count: > 0 } selectedChoices ? selectedChoices : [.. choices];
    }

    private static bool Race(MotionRaceSetup kind)
    {
        var profile = Directory.CreateTempSubdirectory("undercut");
        try
        {
            // Always begins at the same time, because the next match, its circuit and its rivals depend on the time.
            using var run = new RunningGame(new()
            {
                Profile = profile.FullName, RandomSeed = kind.Seed,
                ShouldNewTeamSkipFirstSeries = true, OffsetFromSystemClock = StartTime - new GameClock().UtcNow
            });
            FrameDrivenClock.Start(shouldRoundStartTime: true);
            Console.WriteLine(
                $"{(kind.IsOnlineMatch ? "match" : $"alone, circuit {kind.Circuit}")}, {(kind.IsWet ? "wet" : "dry")}, {kind.FrameRateMode}, seed {kind.Seed}");
            var motionChecker = new RaceMotionChecker();
            using var window = StartRace(run, kind, profile.FullName);
            DriveRace(kind, window, motionChecker);
            foreach (var fault in motionChecker.Faults) Console.WriteLine(fault);
            return !motionChecker.Faults.Any(fault => fault.IsOverLimit);
        }
        finally
        {
            profile.Delete(recursive: true);
        }
    }

    private static HeadlessWindow StartRace(RunningGame run, MotionRaceSetup kind, string outputFolder)
    {
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen)))
            throw new InvalidDataException("The game didn't reach the home screen.");
        var window = new HeadlessWindow(run.World);
        if (kind.IsOnlineMatch)
        {
            Services.Current.ConfigureMatchServer = options => options with
            {
                LapCount = RaceLapCount, Backend = Weather.Wrap(options.Backend, kind.IsWet)
            };
            var scriptRunner = new ClickScriptRunner(run, outputFolder);
            if ((scriptRunner.Step("alone") ?? scriptRunner.Step("race Exhibition")) is { } failure)
                throw new InvalidDataException(failure);
        }
        else
            run.StartRaceAtOnce(QuickRace.At(kind.Circuit, RaceLapCount,
                kind.IsWet ? QuickRaceWeather.Rain : QuickRaceWeather.Dry));
        for (var frame = 0; !IsRacing; frame++)
        {
            if (frame > 20_000)
                throw new InvalidDataException(
                    $"The race didn't begin. The current screen is {UIManager.instance.currentScreenName}.");
            if (frame % 60 == 59 && UIManager.instance is { isChangingScreen: false, currentScreen: not HomeScreen })
                Game.instance.stateManager.OnContinueButton();
            run.World.RunFrame();
        }
        return window;
    }

    private static bool IsRacing =>
        Game.instance.stateManager.currentState?.type is EGameState.LocalSimRaceState
            or EGameState.MultiplayerRaceState;

    private static void DriveRace(MotionRaceSetup kind, HeadlessWindow window, RaceMotionChecker motionChecker)
    {
        var race = RaceHudUtility.Race!;
        var random = new Random(kind.Seed);
        var pitStopCount = 0;
        var isSafetyCarTestOver = kind.IsOnlineMatch;
        while (IsRacing)
        {
            var seconds = kind.FrameRateMode != UnevenFrameRate
                ? 1 / float.Parse(kind.FrameRateMode[..2])
                : random.Next(12) switch { 0 => 0.05f, 1 => 0.035f, 2 => 0.06f, _ => 1 / 60f };
            window.Step(seconds);
            if (!IsRacing) break;
            motionChecker.Update(seconds);
            // Calls the player's two cars into the pits in different laps, so that both stops are checked.
            if (pitStopCount < 2 && race.LeaderLap > pitStopCount + 1)
                race.GetPlayersCars().ElementAt(pitStopCount++).DriverOrderReceiver!.Pit(
                    kind.IsWet ? Compound.Wet : Compound.Medium, shouldRepair: true, fuelLaps: null);
            if (isSafetyCarTestOver || race.LeaderLap < RaceLapCount - 2) continue;
            isSafetyCarTestOver = true;
            ClickScriptRunner.ShowFlag(RaceFlag.SafetyCar);
        }
    }

    /// <summary>Makes all online matches dry or wet, whatever the climate of their circuit.</summary>
    public class Weather : DispatchProxy
    {
        private IMatchServerBackend _backend = null!;
        private int _indexOfWeatherCurve;

        public static IMatchServerBackend Wrap(IMatchServerBackend backend, bool isWet)
        {
            var backendProxy = Create<IMatchServerBackend, Weather>();
            (((Weather)backendProxy)._backend, ((Weather)backendProxy)._indexOfWeatherCurve) =
                (backend, isWet ? new QuickRace(0).WettestWeatherCurveIndex : -1);
            return backendProxy;
        }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments)
        {
            var result = method!.Invoke(_backend, BindingFlags.DoNotWrapExceptions, null, arguments, null);
            if (result is MatchSetup match) match.WeatherCurve = _indexOfWeatherCurve;
            return result;
        }
    }
}

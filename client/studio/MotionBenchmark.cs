/*
 * Runs whole races without drawing and reports movements that exceed their limits. Run turns the
 * words into combinations of race kind, sky, pace and circuit, and calls Race for each. Race
 * creates a temporary profile and a game, lets Begin bring that game to the start of a race, and
 * then Drive steps it frame by frame while RaceMotion looks at each one. The faults that
 * RaceMotion has collected decide the result. For matches, Weather stands between the game and the
 * match backend to set the weather.
 */
using System.Reflection;
using Career;

/// <summary>Checks how cars and camera move on screen in whole races. Nothing is drawn, and frames don't wait for real time.</summary>
public sealed class MotionBenchmark
{
    /// <summary>
    /// Drive relies on this length: it orders stops once the lap exceeds 1 and 2, and calls the
    /// safety car from lap 6 - 2 = 4.
    /// </summary>
    private const int Laps = 6;

    private sealed record Kind(bool IsMatch, bool IsWet, string Pace, string Circuit, int Seed);

    /// <summary>Frame times that vary, as on a machine that is busy with other work.</summary>
    private const string Uneven = "uneven";

    /// <summary>
    /// Except for the uneven pace, Drive reads the first two characters as frames per second, so
    /// each name has to start with exactly two digits.
    /// </summary>
    private static readonly string[] Paces = ["60fps", "20fps", Uneven];

    /// <param name="words">
    /// Selects races: "alone" or "match", "dry" or "wet", a frame rate, and circuits for races alone. What isn't named isn't limited.
    /// </param>
    /// <returns>0 if no movement exceeds its limit; otherwise 1.</returns>
    public static int Run(List<string> words, int seed)
    {
        // Take removes the words it knows from the list, so that only circuits are left for the
        // loop. For "wet 20fps 3", that gives circuit 3 in the wet at 20 frames per second, once
        // alone and once as a match.
        var (kinds, skies, paces) = (Take("alone", "match"), Take("dry", "wet"), Take(Paces));
        var isGood = true;
        // The &= below doesn't short-circuit, so the remaining races still run after one has
        // failed.
        foreach (var circuit in words.Count > 0 ? words : ["7"])
            foreach (var (kind, sky, pace) in from kind in kinds from sky in skies from pace in paces select (kind, sky, pace))
                isGood &= Race(new(kind == "match", sky == "wet", pace, circuit, seed));
        return isGood ? 0 : 1;

        List<string> Take(params string[] known) => known.Where(words.Remove).ToList() is { Count: > 0 } named ? named : [.. known];
    }

    private static bool Race(Kind kind)
    {
        // The window and the game are disposed at the end of the try block, before the finally
        // block deletes the folder they were given.
        var profile = Directory.CreateTempSubdirectory("undercut");
        try
        {
            using var run = new GameRun(new() { Profile = profile.FullName, Seed = kind.Seed, IsSeasoned = true });
            FilmClock.Start();
            Console.WriteLine($"{(kind.IsMatch ? "match" : $"alone, circuit {kind.Circuit}")}, {(kind.IsWet ? "wet" : "dry")}, {kind.Pace}, seed {kind.Seed}");
            var motion = new RaceMotion();
            using var window = Begin(run, kind, profile.FullName);
            Drive(kind, window, motion);
            foreach (var fault in motion.Faults) Console.WriteLine(fault);
            return !motion.Faults.Any(fault => fault.IsOver);
        }
        finally
        {
            profile.Delete(recursive: true);
        }
    }

    private static HeadlessWindow Begin(GameRun run, Kind kind, string folder)
    {
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) throw new InvalidDataException("The game didn't reach the home screen.");
        var window = new HeadlessWindow(run.World);
        if (kind.IsMatch)
        {
            // Has to be set before the film's steps below start the match.
            Services.Current.ConfigureMatchServer = options => options with { Laps = Laps, Backend = Weather.Over(options.Backend, kind.IsWet) };
            var film = new Film(run, folder);
            if ((film.Step("alone") ?? film.Step("race Exhibition")) is { } problem) throw new InvalidDataException(problem);
        }
        else run.RaceAtOnce(QuickRace.At(kind.Circuit, Laps, kind.IsWet ? QuickRaceWeather.Rain : QuickRaceWeather.Dry));
        // Steps frames until the race state is reached, and gives up after 20,000. Continue is
        // pressed at frames 59, 119 and so on, but not on the home screen or during a change of
        // screen.
        for (var frame = 0; !IsRacing; frame++)
        {
            if (frame > 20_000) throw new InvalidDataException($"The race didn't begin. The current screen is {UIManager.instance.currentScreenName}.");
            if (frame % 60 == 59 && UIManager.instance is { isChangingScreen: false, currentScreen: not HomeScreen }) Game.instance.stateManager.OnContinueButton();
            run.World.Frame();
        }
        return window;
    }

    private static bool IsRacing => Game.instance.stateManager.currentState?.type is EGameState.LocalSimRaceState or EGameState.MultiplayerRaceState;

    private static void Drive(Kind kind, HeadlessWindow window, RaceMotion motion)
    {
        // The dice use the race's seed, so uneven frame times repeat from run to run. Matches
        // start with hasFlag set, so they get no safety car from here.
        var (race, dice, called, hasFlag) = (RaceDisplay.Race!, new Random(kind.Seed), 0, kind.IsMatch);
        while (IsRacing)
        {
            // "20fps" gives 1 / 20 = 0.05 seconds. Uneven frames are slow in 3 of 12 cases and
            // otherwise last 1/60, on average (0.145 + 9 / 60) / 12, or about 0.025 seconds.
            var seconds = kind.Pace != Uneven ? 1 / float.Parse(kind.Pace[..2]) : dice.Next(12) switch { 0 => 0.05f, 1 => 0.035f, 2 => 0.06f, _ => 1 / 60f };
            window.Step(seconds);
            // The step may have ended the race, and then there is no movement left to look at.
            if (!IsRacing) break;
            motion.Look(seconds);
            // The player's cars stop in different laps, so that both stops are checked.
            if (called < 2 && race.Lap > called + 1)
                race.PlayersCars().ElementAt(called++).Orders!.Pit(kind.IsWet ? Compound.Wet : Compound.Medium, repair: true, fuelLaps: null);
            if (hasFlag || race.Lap < Laps - 2) continue;
            hasFlag = true;
            Film.Wave(RaceFlag.SafetyCar);
        }
    }

    /// <summary>Gives online matches dry or wet weather, whatever the climate of their circuit.</summary>
    public class Weather : DispatchProxy
    {
        private IMatchBackend _backend = null!;
        private int _curve;

        public static IMatchBackend Over(IMatchBackend backend, bool isWet)
        {
            // The proxy is created without arguments and is both an IMatchBackend and a Weather,
            // so its fields are filled by casts afterwards. For this, the class can't be sealed.
            var matches = Create<IMatchBackend, Weather>();
            (((Weather)matches)._backend, ((Weather)matches)._curve) = (backend, isWet ? new QuickRace(0).WetCurve : -1);
            return matches;
        }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments)
        {
            // Each call goes on to the real backend, whose exceptions arrive unwrapped, as if it
            // had been called directly. Only an answer that is itself a MatchPlan gets the curve.
            var answer = method!.Invoke(_backend, BindingFlags.DoNotWrapExceptions, null, arguments, null);
            if (answer is MatchPlan plan) plan.WeatherCurve = _curve;
            return answer;
        }
    }
}

using System.Diagnostics;
using BackdropType = FrontendCarDisplay.BackdropType;

/// <summary>Measures frame times on all circuits, on pages with 3D graphics, and while pages open. Prints a line for each.</summary>
public sealed class FrameBenchmark : IDisposable
{
    private static readonly UIScreenType[] Pages =
    [
        UIScreenType.GarageScreen, UIScreenType.LiveryScreen, UIScreenType.PartDesignSelectionScreen, UIScreenType.PlayerScreen, UIScreenType.SponsorsScreen,
        UIScreenType.ExhibitionRaceScreen, UIScreenType.CreateLobbyScreen, UIScreenType.ChampionshipPromotionScreen, UIScreenType.HQScreen, UIScreenType.HQProjectsScreen,
    ];

    private static readonly UIScreenType[] PagesToOpen =
    [
        UIScreenType.HomeScreen, .. Pages, UIScreenType.MyTeamScreen, UIScreenType.ScoutingScreen, UIScreenType.HireStaffScreen, UIScreenType.CarScreen,
        UIScreenType.EngineSelectionScreen, UIScreenType.StoreScreen, UIScreenType.LiveryStoreScreen, UIScreenType.EditProfileScreen,
        UIScreenType.RankOverviewScreen, UIScreenType.LeaderboardScreen, UIScreenType.CalendarScreen, UIScreenType.RaceEventsScreen, UIScreenType.SeriesSelectScreen,
        UIScreenType.SeasonPassScreen, UIScreenType.GMAOverviewScreen, UIScreenType.PreferencesScreen,
    ];

    private readonly DirectoryInfo _profile = Directory.CreateTempSubdirectory("undercut");
    private readonly GameRun _run;
    private readonly GameWindow _window;

    private FrameBenchmark()
    {
        _run = new(new() { Profile = _profile.FullName, Seed = 1, HasExperiencedTeam = true });
        _window = GameWindow.Open(_run.World, "Undercut", hidden: true);
        _window.ShouldAdaptQuality = Services.Current.HasRealTimeFrames = true;
        FilmClock.Start();
    }

    /// <param name="selectedTests">
    /// What to measure: the numbers of circuits, "home" for pages with 3D graphics, or
    /// "pages" for the opening of pages. If the list is empty, measures everything.
    /// </param>
    /// <returns>0 if nearly all frames were fast enough and none took very long; otherwise 1.</returns>
    public static int Run(List<string> selectedTests)
    {
        var areFast = true;
        Console.WriteLine("ms a frame");
        var measuresAll = selectedTests.Count == 0;
        if (selectedTests.Remove("home") || measuresAll)
            using (var game = new FrameBenchmark()) areFast &= game.MeasurePages();
        if (selectedTests.Remove("pages") || measuresAll)
            using (var game = new FrameBenchmark()) areFast &= game.MeasureOpenings();
        foreach (var circuit in !measuresAll ? selectedTests : [.. Enumerable.Range(0, (int)ECircuit.Count).Select(number => $"{number}")])
            foreach (var weather in new[] { QuickRaceWeather.Dry, QuickRaceWeather.Rain })
                using (var game = new FrameBenchmark()) areFast &= game.MeasureRace(QuickRace.At(circuit, 3, weather));
        return areFast ? 0 : 1;
    }

    private bool MeasurePages()
    {
        Open(UIScreenType.HomeScreen);
        var areFast = true;
        for (var place = BackdropType.HQ; place < BackdropType.Count; place++)
        {
            CarRenderManager.instance.carDisplay!.SetBackdrop((int)place);
            areFast &= Measure($"home, {place}");
        }
        foreach (var page in Pages)
        {
            UIManager.instance.ChangeScreen(page);
            Open(page);
            areFast &= Measure($"{page}");
        }
        return areFast;

        bool Measure(string name)
        {
            var times = new FrameTimes();
            // Skips the first frames, because they also draw what a page needs only once.
            for (var i = 0; i < 5; i++) _window.Step(1 / 30f);
            for (var i = 0; i < 30; i++) times.Step(_window);
            return PrintTimes(name, times);
        }
    }

    private void Open(UIScreenType page)
    {
        RunUntil(() => IsOnScreen(page));
        Film.CloseNews(_run.World);
    }

    /// <summary>
    /// Measures how long pages take to open. Opens each page twice,
    /// because everything that it needs is already loaded the second time.
    /// </summary>
    private bool MeasureOpenings()
    {
        Open(UIScreenType.HomeScreen);
        var areFast = true;
        foreach (var time in new[] { "first", "again" })
            foreach (var page in PagesToOpen)
            {
                var times = new FrameTimes();
                times.Step(_window, () => UIManager.instance.ChangeScreen(page));
                for (var i = 0; i < 24 || UIManager.instance.isChangingScreen; i++) times.Step(_window);
                areFast &= PrintTimes($"{page}, {time}", times);
            }
        return areFast;
    }

    /// <summary>
    /// Measures frame times in a race: at the start, over a lap in short pieces, during a pit stop, and with the whole track in view.
    /// </summary>
    private bool MeasureRace(QuickRace race)
    {
        var times = new FrameTimes();
        _run.StartRaceAtOnce(race);
        RunUntil(() => RaceDisplay.Race != null && IsOnScreen(UIScreenType.SessionHUD));
        RunUntil(() => RaceDisplay.Race!.Cars[0].Speed > 3);
        Measure(45);
        var car = RaceDisplay.Race!.PlayersCars().First();
        car.Follow();
        car.Orders!.Pit(TyreSet.Compound.Medium, repair: true, fuelLaps: null);
        for (var lapPart = 1; lapPart < 7; lapPart++)
        {
            RunUntil(() => car.LapProgress > lapPart / 7f || car.IsInPitLane);
            Measure(10);
        }
        RunUntil(() => car.IsBeingServiced);
        Measure(20);
        App.instance.sessionCameraManager.cameraController.SetBehaviour(SessionCameraController.Behaviour.Static, false, 0);
        for (var i = 0; i < 10; i++) _run.World.RunFrame();
        Measure(15);
        return PrintTimes($"{(ECircuit)race.Circuit}, {race.Weather}", times);

        void Measure(int frames)
        {
            // Skips the first frames, because everything has to be drawn anew after frames that weren't drawn.
            for (var i = 0; i < 3; i++) _window.Step(1 / 30f);
            for (var i = 0; i < frames; i++) times.Step(_window);
        }
    }

    private static bool IsOnScreen(UIScreenType page) =>
        UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: { } screen } && screen.screenType == page;

    private static bool PrintTimes(string name, FrameTimes times)
    {
        Console.WriteLine($"{(times.AreFast ? ' ' : '!')} {name,-34} {times}");
        return times.AreFast;
    }

    /// <summary>
    /// Runs frames in long steps, without drawing them, until something is true. Gives up after two minutes
    /// of real time, not after a number of frames, because other threads need time to prepare things.
    /// </summary>
    private void RunUntil(Func<bool> condition)
    {
        var start = Stopwatch.GetTimestamp();
        while (!condition())
        {
            _run.World.RunFrame(.1f);
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > 120) throw new InvalidDataException("The game didn't get far enough to be measured.");
        }
    }

    public void Dispose()
    {
        _window.Dispose();
        _run.Dispose();
        _profile.Delete(recursive: true);
    }
}

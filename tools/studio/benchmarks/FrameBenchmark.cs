using System.Diagnostics;
using BackdropType = FrontendCarDisplay.BackdropType;

/// <summary>
/// Measures frame times on all circuits, on pages with 3D graphics, and while pages open. Prints a line for each.
/// </summary>
public sealed class FrameBenchmark : IDisposable
{
    private static readonly UIScreenType[] MeasuredPages =
    [
        UIScreenType.GarageScreen,
        UIScreenType.LiveryScreen,
        UIScreenType.PartDesignSelectionScreen,
        UIScreenType.PlayerScreen,
        UIScreenType.SponsorsScreen,
        UIScreenType.ExhibitionRaceScreen,
        UIScreenType.CreateLobbyScreen,
        UIScreenType.ChampionshipPromotionScreen,
        UIScreenType.HQScreen,
        UIScreenType.HQProjectsScreen,
    ];

    private static readonly UIScreenType[] PagesToOpen =
    [
        UIScreenType.HomeScreen, .. MeasuredPages, UIScreenType.MyTeamScreen, UIScreenType.ScoutingScreen,
        UIScreenType.HireStaffScreen, UIScreenType.CarScreen, UIScreenType.EngineSelectionScreen,
        UIScreenType.StoreScreen, UIScreenType.LiveryStoreScreen, UIScreenType.EditProfileScreen,
        UIScreenType.RankOverviewScreen, UIScreenType.LeaderboardScreen, UIScreenType.CalendarScreen,
        UIScreenType.RaceEventsScreen, UIScreenType.SeriesSelectScreen, UIScreenType.SeasonPassScreen,
        UIScreenType.GMAOverviewScreen, UIScreenType.PreferencesScreen,
    ];

    private readonly DirectoryInfo _playerProfileFolder = Directory.CreateTempSubdirectory("undercut");
    private readonly RunningGame _run;
    private readonly GameWindow _window;

    private FrameBenchmark()
    {
        _run = new(new()
            { Profile = _playerProfileFolder.FullName, RandomSeed = 1, ShouldNewTeamSkipFirstSeries = true });
        _window = GameWindow.Open(_run.World, "Undercut", hidden: true);
        _window.ShouldAdaptQuality = Services.Current.IsRunningInRealTime = true;
        FrameDrivenClock.Start();
    }

    /// <param name="selectedTests">
    /// What to measure: the numbers of circuits, "home" for pages with 3D graphics, or
    /// "pages" for the opening of pages. If the list is empty, measures everything.
    /// </param>
    /// <returns>0 if nearly all frames were fast enough and none took very long; otherwise 1.</returns>
    public static int Run(List<string> selectedTests)
    {
        var areFramesFast = true;
        Console.WriteLine("ms a frame");
        var shouldMeasureAll = selectedTests.Count == 0;
        if (selectedTests.Remove("home") || shouldMeasureAll)
            using (var game = new FrameBenchmark())
                areFramesFast &= game.CheckPageFrameTimes();
        if (selectedTests.Remove("pages") || shouldMeasureAll)
            using (var game = new FrameBenchmark())
                areFramesFast &= game.CheckPageOpeningTimes();
        foreach (var circuit in !shouldMeasureAll
            ? selectedTests
            : [.. Enumerable.Range(0, (int)ECircuit.Count).Select(number => $"{number}")])
        foreach (var weather in new[] { QuickRaceWeather.Dry, QuickRaceWeather.Rain })
            using (var game = new FrameBenchmark())
                areFramesFast &= game.CheckRaceFrameTimes(QuickRace.At(circuit, 3, weather));
        return areFramesFast ? 0 : 1;
    }

    private bool CheckPageFrameTimes()
    {
        Open(UIScreenType.HomeScreen);
        var areFramesFast = true;
        for (var place = BackdropType.HQ; place < BackdropType.Count; place++)
        {
            CarRenderManager.instance.carDisplay!.SetBackdrop((int)place);
            areFramesFast &= AreCurrentPageFramesFast($"home, {place}");
        }
        foreach (var page in MeasuredPages)
        {
            UIManager.instance.ChangeScreen(page);
            Open(page);
            areFramesFast &= AreCurrentPageFramesFast($"{page}");
        }
        return areFramesFast;

        bool AreCurrentPageFramesFast(string printedName)
        {
            var frameTimes = new FrameTimes();
            // Skips the first frames, because they also draw what a page needs only once.
            for (var i = 0; i < 5; i++) _window.Step(1 / 30f);
            for (var i = 0; i < 30; i++) frameTimes.Step(_window);
            return PrintAndCheckFrameTimes(printedName, frameTimes);
        }
    }

    private void Open(UIScreenType page)
    {
        RunUntil(() => IsOnScreen(page));
        ClickScriptRunner.CloseMessageDialogs(_run.World);
    }

    /// <summary>
    /// Measures how long pages take to open. Opens each page twice, because
    /// the first time takes longer: the game then also loads what the page needs.
    /// </summary>
    private bool CheckPageOpeningTimes()
    {
        Open(UIScreenType.HomeScreen);
        var areFramesFast = true;
        foreach (var time in new[] { "first", "again" })
        foreach (var page in PagesToOpen)
        {
            var frameTimes = new FrameTimes();
            frameTimes.Step(_window, () => UIManager.instance.ChangeScreen(page));
            for (var i = 0; i < 24 || UIManager.instance.isChangingScreen; i++) frameTimes.Step(_window);
            areFramesFast &= PrintAndCheckFrameTimes($"{page}, {time}", frameTimes);
        }
        return areFramesFast;
    }

    /// <summary>
    /// Measures frame times in a race: at the start, over a lap in short
    /// pieces, during a pit stop, and with the whole track in view.
    /// </summary>
    private bool CheckRaceFrameTimes(QuickRace race)
    {
        var frameTimes = new FrameTimes();
        _run.StartRaceAtOnce(race);
        RunUntil(() => RaceHudUtility.Race != null && IsOnScreen(UIScreenType.SessionHUD));
        RunUntil(() => RaceHudUtility.Race!.Cars[0].Speed > 3);
        Measure(45);
        var car = RaceHudUtility.Race!.GetPlayersCars().First();
        car.FollowWithCamera();
        car.DriverOrderReceiver!.Pit(TyreSet.Compound.Medium, shouldRepair: true, fuelLaps: null);
        for (var lapPart = 1; lapPart < 7; lapPart++)
        {
            RunUntil(() => car.LapProgress > lapPart / 7f || car.IsInPitLane);
            Measure(10);
        }
        RunUntil(() => car.IsBeingServiced);
        Measure(20);
        App.instance.sessionCameraManager.cameraController.SetBehaviour(SessionCameraController.Behaviour.Static, false,
            0);
        for (var i = 0; i < 10; i++) _run.World.RunFrame();
        Measure(15);
        return PrintAndCheckFrameTimes($"{(ECircuit)race.Circuit}, {race.Weather}", frameTimes);

        void Measure(int frameCount)
        {
            // Doesn't measure the first frames. They take longer, because the game
            // has run without drawing until now, and everything has to be drawn anew.
            for (var i = 0; i < 3; i++) _window.Step(1 / 30f);
            for (var i = 0; i < frameCount; i++) frameTimes.Step(_window);
        }
    }

    private static bool IsOnScreen(UIScreenType page) =>
        UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: { } screen }
        && screen.screenType == page;

    private static bool PrintAndCheckFrameTimes(string name, FrameTimes frameTimes)
    {
        Console.WriteLine($"{(frameTimes.AreFramesFast ? ' ' : '!')} {name,-34} {frameTimes}");
        return frameTimes.AreFramesFast;
    }

    /// <summary>
    /// Runs frames in long steps, without drawing them, until a condition is true. Gives up after two minutes of real
    /// time, not after a number of frames, because frames can pass faster than other threads load what the game needs.
    /// </summary>
    private void RunUntil(Func<bool> condition)
    {
        var start = Stopwatch.GetTimestamp();
        while (!condition())
        {
            _run.World.RunFrame(.1f);
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > 120)
                throw new InvalidDataException("The game didn't get far enough to be measured.");
        }
    }

    public void Dispose()
    {
        _window.Dispose();
        _run.Dispose();
        _playerProfileFolder.Delete(recursive: true);
    }
}

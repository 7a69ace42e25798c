/// <summary>
/// Runs the interface without the rest of the game. Every screen and dialog can be opened with sample data.
/// </summary>
public sealed class StandaloneUserInterface : IDisposable
{
    public readonly World World;
    private readonly SampleGame _game;

    /// <summary>The player's account and its backend.</summary>
    public SampleGame SampleAccount => _game;

    public StandaloneUserInterface(int width = 1280, int height = 720, string? language = null, int seed = 1,
        string? profileFolder = null, bool shouldRunInRealTime = false)
    {
        var clock = new GameClock();
        if (!shouldRunInRealTime) clock.Hold(new DateTimeOffset(2031, 6, 14, 18, 0, 0, TimeSpan.Zero));
        World = new World(new WorldOptions
        {
            Width = width, Height = height, SaveDataFolder = profileFolder, ContentFolder = ContentFolder.Root,
            Seed = seed
        });
        Services.Current = new Services(clock, seed);
        Localisation.Start();
        if (language != null) Localisation.SetCurrentLanguage(Enum.Parse<DeviceLanguage>(language, true), true);
        new AtlasManager().OnStart();
        _game = new SampleGame(SampleCareer.SetUpCareer);
        SampleGameData.Fill();
        var manager = UIManager.Create();
        manager.Load();
        new Node("Sample game").Add(new SampleGameUpdater());
        if (!shouldRunInRealTime) FrameDrivenClock.Start();
        if (!World.RunUntil(() => manager.isReady, 60))
            throw new InvalidOperationException("The interface does not start.");
        Game.instance.stateManager.SetState(EGameState.Frontend, GameStateManager.StateChangeType.NoScreenChange);
    }

    /// <summary>Opens a screen or dialog by the name of its class, and waits until its animations have ended.</summary>
    public void Open(string name)
    {
        var kind = name.IndexOf(':') is >= 0 and var colonIndex ? name[colonIndex..] : "";
        if (Enum.TryParse<UIScreenType>(name[..^kind.Length], out var type))
        {
            // Opens the home screen first, so that the back button has a
            // target, and so that a page that is already open is entered again.
            var current = UIManager.instance.currentScreen;
            if ((current == null || current.screenType == type) && type != UIScreenType.HomeScreen)
                Open(nameof(UIScreenType.HomeScreen));
            SampleStartingGrid.Prepare(World, type);
            SampleCareer.Promote(_game, type == UIScreenType.ChampionshipPromotionScreen);
            SampleRaceResults.Prepare(World, type, kind);
            SampleCareer.Prepare(type);
            if (!World.RunUntil(() => UIManager.instance.currentScreen?.screenType == type, 120))
                throw new InvalidOperationException($"{name} does not open.");
            SampleFriendsPostsAndTutorial.Fill(UIManager.instance.currentScreen!);
        }
        else if (UIScenes.DialogClassesByName.TryGetValue(name, out var dialog))
        {
            if (UIManager.instance.currentScreen == null) Open(nameof(UIScreenType.HomeScreen));
            SampleDialogs.Show(dialog);
        }
        else if (UIScenes.IsScreenWithoutEnumValue(name))
            OpenScreenByClassName(name);
        else if (name == "tutorial")
            SampleFriendsPostsAndTutorial.OpenSampleTutorialStep(this);
        else if (ComponentGallery.PageNames.Contains(name))
            ComponentGallery.Open(name);
        else
        {
            string[] names = [.. PageThumbnailSheet.PageNames];
            var similar = Array.FindAll(names, page => page.Contains(name, StringComparison.OrdinalIgnoreCase));
            throw new InvalidDataException(
                $"There is no screen or dialog {name}. Choose from {string.Join(", ", similar.Length > 0 ? similar : names)}.");
        }
        World.RunFrames(40);
    }

    /// <summary>
    /// Opens a page that can't be reached in the game, after setting up the results of a race for it.
    /// </summary>
    private void OpenScreenByClassName(string name)
    {
        Open(nameof(UIScreenType.PostRaceSessionScreen));
        Game.instance.player.playerChampionshipData.raceIndex = 0;
        if (name == nameof(DriverStrategyScreen_KRD3)) SampleRace.Show();
        UIManager.instance.Show(UIScenes.BuildScreenByClassName(name));
    }

    public static void SaveImage(SkiaSharp.SKImage picture, string file)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(file))!);
        using var data = picture.Encode(SkiaSharp.SKEncodedImageFormat.Png, 100);
        using var stream = File.Create(file);
        data.SaveTo(stream);
    }

    public void Dispose()
    {
        World.Dispose();
        _game.Dispose();
    }

    /// <summary>
    /// Delivers the backend's replies in each frame, and updates the races that can be entered, as the game does.
    /// </summary>
    private sealed class SampleGameUpdater : Component
    {
        protected override void OnFrame()
        {
            PlayFabUtils.Backend.Update();
            Game.instance.raceQueueManager.Update();
        }
    }
}

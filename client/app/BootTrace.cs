using System.Globalization;

/// <summary>
/// Logs which step each state machine of the start enters, and what it is waiting for if nothing changes.
/// The steps have no timeout, so a lost reply would otherwise only show as a loading bar that stands still.
/// </summary>
public static class BootTrace
{
    private sealed class State
    {
        public double Start, LastStep;
        public int Steps;
    }

    [ThreadStatic] private static State? _state;

    public static bool Enabled { get; set; }

    public static void Begin()
    {
        if (Enabled) _state = new() { Start = Clock.RealTime, LastStep = Clock.RealTime };
    }

    public static void Step(string machine, Enum step)
    {
        if (_state is not { } state) return;
        state.LastStep = Clock.RealTime;
        Write($"{++state.Steps,2}. {machine,-9} {step}");
    }

    public static void Frame(BootAppState boot)
    {
        if (_state is not { } state || Clock.RealTime - state.LastStep < 2 || boot.loadingProgress01 >= 1) return;
        state.LastStep = Clock.RealTime;
        Write($"    still waiting: data {boot.playfabState} for {Needs(boot.playfabState)}; bundles {boot.assetBundlesState} for {Needs(boot.assetBundlesState)}; "
            + $"interface {boot.assetsLoadState} for {Needs(boot.assetsLoadState)}");
    }

    private static void Write(string text) =>
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{Clock.RealTime - _state!.Start,6:0.00} s  {text}"));

    private static string Needs(BootAppState.PlayfabState step) => step switch
    {
        BootAppState.PlayfabState.LoginPlayerChoice => "the player's choice of a login",
        BootAppState.PlayfabState.ConnectToPlayFab => "the answer to the login",
        BootAppState.PlayfabState.VerifyClientVersion => "the update notice",
        BootAppState.PlayfabState.CheckSelectLanguage => "the choice of a language",
        BootAppState.PlayfabState.ValidateTitleDataPt1 or BootAppState.PlayfabState.ValidateTitleDataPt2 => "the backend's check of the player's data",
        BootAppState.PlayfabState.LoadPlayfabData => string.Join(", ", Missing(
            (Game.instance.titleDataManager.isReady, "title data"), (Game.instance.userDataManager.isReady, "player data"),
            (ServerTime.isReady, "the server's time"), (Game.instance.player.loginData.isReady, "the answer to the login report"))),
        BootAppState.PlayfabState.InventorySync => string.Join(", ", Missing(
            (Game.instance.playerRank.mPlayerStatisticsReady, "statistics"), (Game.instance.storeManager.isReady, "the store"))),
        BootAppState.PlayfabState.ManagerSetups => "the bundles",
        BootAppState.PlayfabState.ResourcesLoaded => string.Join(", ", Missing(
            (Game.instance.inventoryManager.mHasBeenValidated, "the check of the cards"), (Game.instance.headquarters.mIsReady, "the headquarters"))),
        BootAppState.PlayfabState.WaitLoadUI => "the screens, and for what has to be read",
        _ => "nothing",
    };

    private static string Needs(BootAppState.AssetBundlesState step) => step switch
    {
        BootAppState.AssetBundlesState.WaitLogin => "the login",
        BootAppState.AssetBundlesState.Load => "the manifest",
        BootAppState.AssetBundlesState.Downloading => AssetBundleManager.instance.Pending,
        _ => "nothing",
    };

    private static string Needs(BootAppState.AssetsLoadState step) => step switch
    {
        BootAppState.AssetsLoadState.LoadLoginScreens => "the game object and the bundles",
        BootAppState.AssetsLoadState.Done => "nothing",
        _ => "scenes",
    };

    private static IEnumerable<string> Missing(params (bool There, string Name)[] needs) => needs.Where(need => !need.There).Select(need => need.Name);
}

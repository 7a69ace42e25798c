/*
 * Prints the course of a start to the console. BootAppState calls StartTrace when a start begins,
 * Step whenever one of its machines enters a step, and LogIfStuck once per frame. They share one
 * trace object, without which Step and LogIfStuck do nothing.
 */
using System.Globalization;

/// <summary>
/// Logs which step each state machine of the start enters, and what it is waiting for if nothing changes.
/// The steps have no timeout, so a lost reply would otherwise only show as a loading bar that stands still.
/// </summary>
public static class BootTrace
{
    private sealed class State
    {
        /// <summary>
        /// Both are readings of Clock.RealTime in seconds. LastStepTime is also moved on by a
        /// waiting message, so it really marks the last printed line.
        /// </summary>
        public double Start, LastStepTime;
        public int StepCount;
    }

    /// <summary>
    /// Belongs to the thread that called StartTrace. On another thread it is null, and a step
    /// entered there isn't logged.
    /// </summary>
    [ThreadStatic] private static State? _currentTrace;

    public static bool Enabled { get; set; }

    public static void StartTrace()
    {
        // Enabled is read only here, so switching it on during a start has no effect until the
        // next one.
        if (Enabled) _currentTrace = new() { Start = Clock.RealTime, LastStepTime = Clock.RealTime };
    }

    public static void Step(string stateMachine, Enum step)
    {
        if (_currentTrace is not { } state) return;
        state.LastStepTime = Clock.RealTime;
        // The widths keep the columns aligned: "interface", the longest name, has exactly nine
        // letters. The third step could read " 3. bundles   Load".
        PrintLine($"{++state.StepCount,2}. {stateMachine,-9} {step}");
    }

    public static void LogIfStuck(BootAppState bootState)
    {
        // A step of any machine restarts the two seconds. After a last step at 5.0 s, messages
        // follow at about 7.0 s and 9.0 s, until something moves or the progress reaches 1.
        if (_currentTrace is not { } state || Clock.RealTime - state.LastStepTime < 2
            || bootState.loadingProgress01 >= 1)
            return;
        state.LastStepTime = Clock.RealTime;
        PrintLine(
            $"    still waiting: data {bootState.playfabState} for {DescribeWaitReason(bootState.playfabState)}; bundles {bootState.assetBundlesState} for {DescribeWaitReason(bootState.assetBundlesState)}; "
            + $"interface {bootState.assetsLoadState} for {DescribeWaitReason(bootState.assetsLoadState)}");
    }

    /// <summary>
    /// Call this only while a trace exists, as both callers check first. After 12.5 seconds the
    /// line starts with " 12.50 s", with a point in any language.
    /// </summary>
    private static void PrintLine(string text) =>
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{Clock.RealTime - _currentTrace!.Start,6:0.00} s  {text}"));

    /// <summary>
    /// Repeats the conditions of AdvanceLoginStateWhenReady, so change both together. Game.instance
    /// is read only in steps that follow the creation of the game. Steps that end at once fall
    /// under "nothing".
    /// </summary>
    private static string DescribeWaitReason(BootAppState.PlayfabState step) => step switch
    {
        BootAppState.PlayfabState.LoginPlayerChoice => "the player's choice of a login",
        BootAppState.PlayfabState.ConnectToPlayFab => "the answer to the login",
        BootAppState.PlayfabState.VerifyClientVersion => "the update notice",
        BootAppState.PlayfabState.CheckSelectLanguage => "the choice of a language",
        BootAppState.PlayfabState.ValidateTitleDataPt1 or BootAppState.PlayfabState.ValidateTitleDataPt2 =>
            "the backend's check of the player's data",
        BootAppState.PlayfabState.LoadPlayfabData => string.Join(", ", ListUnmetConditions(
            (Game.instance.titleDataManager.isReady, "title data"),
            (Game.instance.userDataManager.isReady, "player data"), (ServerTime.isReady, "the server's time"),
            (Game.instance.player.loginData.isReady, "the answer to the login report"))),
        BootAppState.PlayfabState.InventorySync => string.Join(", ", ListUnmetConditions(
            (Game.instance.playerRank.mPlayerStatisticsReady, "statistics"),
            (Game.instance.storeManager.isReady, "the store"))),
        BootAppState.PlayfabState.ManagerSetups => "the bundles",
        BootAppState.PlayfabState.ResourcesLoaded => string.Join(", ", ListUnmetConditions(
            (Game.instance.inventoryManager.mHasBeenValidated, "the check of the cards"),
            (Game.instance.headquarters.mIsReady, "the headquarters"))),
        BootAppState.PlayfabState.WaitLoadUI => "the screens, and for what has to be read",
        _ => "nothing",
    };

    /// <summary>
    /// VerifyIntegrity needs no text, because it passes to Downloading in the same call.
    /// </summary>
    private static string DescribeWaitReason(BootAppState.AssetBundlesState step) => step switch
    {
        BootAppState.AssetBundlesState.WaitLogin => "the login",
        BootAppState.AssetBundlesState.Load => "the manifest",
        BootAppState.AssetBundlesState.Downloading => AssetBundleManager.instance.PendingBundleNames,
        _ => "nothing",
    };

    private static string DescribeWaitReason(BootAppState.AssetsLoadState step) => step switch
    {
        BootAppState.AssetsLoadState.LoadLoginScreens => "the game object and the bundles",
        BootAppState.AssetsLoadState.Done => "nothing",
        _ => "scenes",
    };

    /// <summary>
    /// Keeps the given order. If the statistics are there but the store isn't, the message names
    /// just "the store"; if everything is there, the list is empty.
    /// </summary>
    private static IEnumerable<string> ListUnmetConditions(params (bool There, string Name)[] conditions) =>
        conditions.Where(condition => !condition.There).Select(condition => condition.Name);
}

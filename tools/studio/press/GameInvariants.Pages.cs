using System.Text.RegularExpressions;

/// <summary>
/// This part of the invariants checks that a page looks the same after a
/// refresh, and keeps what the player has typed, chosen or begun.
/// </summary>
public static partial class GameInvariants
{
    private const string SameAfterRefreshRule = "A redrawn screen looks the same";
    private const int FramesUntilPageIsOpen = 75, MaxFramesToWaitForCountdowns = 30 * 30;

    /// <summary>Checks that the current page looks the same after a refresh. Takes some seconds of game time.</summary>
    /// <returns>What differs after the refresh; null if nothing does.</returns>
    public static string? FindPageChangeAfterRefresh(World world)
    {
        var ui = UIManager.instance;
        var page = UIManager.instance.currentScreen;
        // Skips the benchmark's page, because it is running a measurement.
        if (page is BenchmarkScreen || !world.RunUntil(IsPageReadyForCheck, FramesUntilPageIsOpen)) return null;
        // Moves the pointer away, because controls under the pointer may show more.
        world.MovePointer(0, 0);
        // Waits until no race starts and no work ends within the next seconds, because that would change the page. Also
        // waits while work is about to enter its last 30 seconds, because the button that speeds it up then says so.
        var races = Game.instance.raceQueueManager;
        var notifications = App.instance.notifications;
        notifications.PlanReminders();
        world.RunUntil(() => Enum.GetValues<GameModes>().All(mode => IsFarFromZero(races.GetTimeToNextStart(mode)))
            && notifications.PlannedReminders.All(entry =>
                entry.Reminder.Due - Services.Current.Clock.UtcNow is var left && IsFarFromZero(left)
                && IsFarFromZero(left - TimeSpan.FromSeconds(30))), MaxFramesToWaitForCountdowns);
        world.RunFrames(FramesUntilPageIsOpen);
        if (!IsPageReadyForCheck()) return null;
        var contentBefore = CountTextsAndControls(page!);
        if (FindBlinkingControl(page!) is { } controlHiddenDuringRefresh)
            return
                $"{SameAfterRefreshRule}: {ui.currentScreenName} {controlHiddenDuringRefresh.Node.Name} was gone for a moment";
        world.RunFrames(FramesUntilPageIsOpen);
        if (!IsPageReadyForCheck()) return null;
        var contentAfterRefresh = CountTextsAndControls(page!);
        foreach (var (item, count) in contentBefore)
            if (contentAfterRefresh.GetValueOrDefault(item) is var now && now != count)
                return $"{SameAfterRefreshRule}: {ui.currentScreenName} {item} was there {count} times, is {now} times";
        return contentAfterRefresh.Keys.FirstOrDefault(item => !contentBefore.ContainsKey(item)) is { } newItem
            ? $"{SameAfterRefreshRule}: {ui.currentScreenName} {newItem} wasn't there"
            : null;

        bool IsPageReadyForCheck() => Game.IsLoaded
            && ui is { isChangingScreen: false, isScreenFadeActive: false }
            && ui.currentScreen == page && page != null && ui.isReady && Dialogs.Count == 0
            && !FaultyBackend.Current.IsFaulty
            // Waits while the shop's offers are out of date, because the shop is about to replace them.
            && !Game.instance.storeManager.isOutOfDate;

        static bool IsFarFromZero(TimeSpan left) => left.TotalSeconds is < -8 or > 12;
    }

    /// <summary>Refreshes a page, and checks that none of its controls are removed meanwhile.</summary>
    /// <returns>
    /// A control that was gone for a moment, and so has lost the
    /// focus or a press that had begun on it; null if there is none.
    /// </returns>
    public static Control? FindBlinkingControl(UIScreen page)
    {
        Control[] controls = [.. page.Node.GetAllBelow<Control>(shouldIncludeInactive: false)];
        foreach (var control in controls) control.VisualState.ForceState(hover: true);
        page.Refresh();
        var controlHiddenDuringRefresh = Array.Find(controls,
            control => control.IsAlive() && control.Node.Active && !control.VisualState.Hovered);
        foreach (var control in controls) control.VisualState.ForceState(focus: Input.FocusedControl == control);
        return controlHiddenDuringRefresh;
    }

    /// <summary>Call before the window's size changes.</summary>
    /// <returns>
    /// A function to call after the change. It returns a message about a control that can't be pressed any more, or
    /// null. Of the rows in a list, it only checks the chosen one, because a smaller window has room for fewer rows.
    /// </returns>
    public static Func<string?> CreateUnreachableButtonCheck(World world)
    {
        if (UIManager.instance is not
            { isReady: true, isChangingScreen: false, currentScreen: { } page, dialogBoxManager: { } dialogManager } ui)
            return static () => null;
        var openDialogs = dialogManager.openDialogs.ToArray();
        var tutorialLesson = BeginnerBot.CurrentLesson;
        var clickableControls = ScreenContentReader.GetClickableControls(world);
        return () => UIManager.instance == ui && ui is { isChangingScreen: false, isScreenFadeActive: false }
            && ui.dialogBoxManager == dialogManager && ui.currentScreen == page
            && dialogManager.openDialogs.SequenceEqual(openDialogs) && BeginnerBot.CurrentLesson == tutorialLesson
            && clickableControls.Find(control => control.IsAlive()
                    && control is { AcceptsInput: true, Node.Active: true }
                    && ScreenContentReader.IsVisible(control.Node) && !world.CanClick(control.Node)
                    && (control is Toggle { On: true } || control.Node.FindInSelfOrAncestors<ScrollView>() == null)
                    // Doesn't report a control if, in the new window size,
                    // another control on the same card covers its middle.
                    && !(world.IsMiddleVisible(control.Node) && control.Node.Parent is { } card
                        && world.CanClick(card))) is
                { } coveredControl
                ? $"Every button can be pressed in every window size: {ui.currentScreenName} {ScreenContentReader.GetPath(coveredControl.Node)} \"{ScreenContentReader.GetText(coveredControl.Node)}\""
                : null;
    }

    /// <summary>Finds a place on screen where two texts alternate from frame to frame.</summary>
    private static string? FindAlternatingText(InvariantChecker checker)
    {
        if (UIManager.instance.currentScreen is SessionHUD) return null;
        var first = ReadTexts();
        var second = Next();
        var third = Next();
        // Reports only a text that changes and changes back. Other texts
        // may change because the player types, or a number counts up.
        if (first.Count != second.Count || first.Count != third.Count) return null;
        for (var i = 0; i < first.Count; i++)
            if (first[i] == third[i] && first[i] != second[i])
                return $"{UIManager.instance.currentScreenName} {first[i]} and {second[i]}";
        return null;

        static List<string> Next()
        {
            World.Current.RunFrame();
            return ReadTexts();
        }

        static List<string> ReadTexts() =>
        [
            .. ScreenContentReader.RootNodes.SelectMany(root => root.GetAllBelow<Label>(shouldIncludeInactive: false))
                .Select(label => label.Text)
        ];
    }

    /// <summary>
    /// Finds a text that is hard to read on its background. In a race, reports it
    /// only if it stays so, because texts there fade in and out.
    /// </summary>
    private static string? FindUnreadableText(InvariantChecker checker) =>
        checker.TextLegibilityChecker.FindUnreadableText() is var text && UIManager.instance.currentScreen is SessionHUD
            ? checker.ReportLastingFault(nameof(FindUnreadableText), text)
            : text;

    /// <summary>
    /// Matches times such as "4:05" or "3 min". Comparisons of a
    /// page leave them out, because they change by themselves.
    /// </summary>
    [GeneratedRegex(@"\d+:\d\d|\b\d+ ?(d|h|m|s|min|j|g|T|д|ч|м|с)\b")]
    public static partial Regex Time();

    /// <summary>
    /// Counts how often each text and control occurs on a page, and each thing that the player has typed, scrolled
    /// or focused. Their order isn't included, because a list may be sorted again.
    /// </summary>
    public static Dictionary<string, int> CountTextsAndControls(UIScreen page)
    {
        var countByTextOrControl = new Dictionary<string, int>();
        Add(page.Node, "");
        return countByTextOrControl;

        void Add(Node node, string path)
        {
            // Skips what changes by itself: offers, chat, news, leaderboards and votes.
            if (!node.Active || node == (page as HomeScreen)?.newsButton.Node
                || node.Get<UIHomeScreenDynamicBanner>() != null
                || node.Get<StoreScreenMainOffer>() != null || node.Get<UILobbyMemberChat>() != null
                || node.Get<LeaderboardPanel>() != null
                || (page is GMAOverviewScreen { voteAmountText: var voteShareLabels }
                    && Array.Exists(voteShareLabels, share => share.Node == node)))
                return;
            if (node.Get<Label>() is { VisibleText.Length: > 0 } label && !Time().IsMatch(label.VisibleText))
                Count($"{path} \"{label.VisibleText}\"");
            if (node.Get<Control>() is { } control and not Scrollbar)
                Count(
                    $"{path} {(control.AcceptsInput ? "open" : "closed")}{(control is Toggle { On: true } ? " and on" : "")}");
            if (node.Get<ScrollView>() is { } view && view.Offset != default)
                Count($"{path} scrolled to {view.Offset:0}");
            if (node.Get<TextInput>() is { Text.Length: > 0 } input) Count($"{path} typed {input.Text}");
            if (Input.FocusedControl?.Node == node) Count($"{path} at the keyboard");
            foreach (var child in node.Children) Add(child, $"{path}/{child.Name}");
        }

        void Count(string item) => countByTextOrControl[item] = countByTextOrControl.GetValueOrDefault(item) + 1;
    }
}

using System.Text.RegularExpressions;

/// <summary>Checks that a page looks the same after a refresh, and keeps what the player has typed, chosen or begun.</summary>
public static partial class Invariants
{
    private const string Same = "A redrawn screen looks the same";
    private const int Entering = 75, Waiting = 30 * 30;

    /// <summary>Checks that the current page looks the same after a refresh. Takes some seconds of game time.</summary>
    /// <returns>What differs after the refresh; null if nothing does.</returns>
    public static string? Anew(World world)
    {
        var (ui, page) = (UIManager.instance, UIManager.instance.currentScreen);
        // Skips the benchmark's page, because it is running a measurement.
        if (page is BenchmarkScreen || !world.RunUntil(Stands, Entering)) return null;
        // A page shows more under the pointer, so that is moved away.
        world.MovePointer(0, 0);
        // Waits until no race starts and no work ends within the next seconds, because that would change the page.
        var (races, work) = (Game.instance.raceQueueManager, App.instance.notifications);
        work.Plan();
        world.RunUntil(() => Enum.GetValues<GameModes>().All(mode => IsFar(races.GetTimeTo(mode))) && work.Scheduled.All(entry => IsFar(entry.Reminder.Due - Services.Current.Clock.UtcNow)), Waiting);
        world.RunFrames(Entering);
        if (!Stands()) return null;
        var before = Look(page!);
        if (Blinks(page!) is { } gone) return $"{Same}: {ui.currentScreenName} {gone.Node.Name} was gone for a moment";
        world.RunFrames(Entering);
        if (!Stands()) return null;
        var after = Look(page!);
        foreach (var (what, count) in before)
            if (after.GetValueOrDefault(what) is var now && now != count) return $"{Same}: {ui.currentScreenName} {what} was there {count} times, is {now} times";
        return after.Keys.FirstOrDefault(what => !before.ContainsKey(what)) is { } more ? $"{Same}: {ui.currentScreenName} {more} wasn't there" : null;

        bool Stands() => Game.IsActiveAndComplete() && ui is { isChangingScreen: false, isScreenFadeActive: false } && ui.currentScreen == page && page != null && ui.isReady && Dialogs.Count == 0 && !FaultyBackend.Current.IsBad
            // While its offers are out of date, the shop is about to load them again.
            && !Game.instance.storeManager.isOutOfDate;
        static bool IsFar(TimeSpan left) => left.TotalSeconds is < -8 or > 12;
    }

    /// <summary>Refreshes a page, and checks that none of its controls are removed meanwhile.</summary>
    /// <returns>A control that was gone for a moment, and so has lost the focus or a press that had begun on it; null if there is none.</returns>
    public static Control? Blinks(UIScreen page)
    {
        Control[] controls = [.. page.Node.Below<Control>(alsoInactive: false)];
        foreach (var control in controls) control.VisualState.Force(hover: true);
        page.Refresh();
        var gone = Array.Find(controls, control => control.IsAlive() && control.Node.Active && !control.VisualState.Hovered);
        foreach (var control in controls) control.VisualState.Force(focus: Input.Focus == control);
        return gone;
    }

    /// <summary>Call before the window's size changes.</summary>
    /// <returns>A function to call after the change: it returns what can't be pressed any more, or null. Lists may have room for less, but must still show what was chosen.</returns>
    public static Func<string?> Within(World world)
    {
        if (UIManager.instance is not { isReady: true, isChangingScreen: false, currentScreen: { } page, dialogBoxManager: { } dialogs } ui) return static () => null;
        var (before, lesson, open) = (dialogs.openDialogs.ToArray(), Novice.Lesson, ScreenInspector.Controls(world));
        return () => UIManager.instance == ui && ui is { isChangingScreen: false, isScreenFadeActive: false } && ui.dialogBoxManager == dialogs && ui.currentScreen == page
            && dialogs.openDialogs.SequenceEqual(before) && Novice.Lesson == lesson
            && open.Find(control => control.IsAlive() && control is { AcceptsInput: true, Node.Active: true } && ScreenInspector.IsSeen(control.Node) && !world.CanClick(control.Node)
                && (control is Toggle { On: true } || control.Node.GetAbove<ScrollView>() == null)
                // On a card with several controls, another one may now cover the middle of this one.
                && !(world.IsInSight(control.Node) && control.Node.Parent is { } card && world.CanClick(card))) is { } lost
            ? $"Every button can be pressed in every window size: {ui.currentScreenName} {ScreenInspector.PathOf(lost.Node)} \"{ScreenInspector.TextOf(lost.Node)}\"" : null;
    }

    /// <summary>Finds a place on screen where two texts alternate from frame to frame.</summary>
    private static string? Restless(InvariantChecker checker)
    {
        if (UIManager.instance.currentScreen is SessionHUD) return null;
        var (first, second, third) = (Words(), Next(), Next());
        // Only a text that changes and changes back is a fault: others may just be typed or counted.
        if (first.Count != second.Count || first.Count != third.Count) return null;
        for (var i = 0; i < first.Count; i++)
            if (first[i] == third[i] && first[i] != second[i]) return $"{UIManager.instance.currentScreenName} {first[i]} and {second[i]}";
        return null;

        static List<string> Next()
        {
            World.Current.Frame();
            return Words();
        }
        static List<string> Words() => [.. ScreenInspector.Roots.SelectMany(root => root.Below<Label>(alsoInactive: false)).Select(label => label.Text)];
    }

    /// <summary>Finds a text that can't be read. In a race this has to last, because things that come and go there are faint for a moment.</summary>
    private static string? Illegible(InvariantChecker checker) =>
        checker.Texts.Look() is var text && UIManager.instance.currentScreen is SessionHUD ? checker.IfItLasts(nameof(Illegible), text) : text;

    /// <summary>Matches times, which may have changed by the time that a page is refreshed.</summary>
    [GeneratedRegex(@"\d+:\d\d|\b\d+ ?(d|h|m|s|min|j|g|T|д|ч|м|с)\b")]
    public static partial Regex Time();

    /// <summary>
    /// Counts the texts and controls on a page, and what the player has typed, scrolled
    /// or focused, by path. The order doesn't count, because a list may be sorted anew.
    /// </summary>
    public static Dictionary<string, int> Look(UIScreen page)
    {
        var look = new Dictionary<string, int>();
        Add(page.Node, "");
        return look;

        void Add(Node node, string path)
        {
            // Skips what changes by itself: offers, chat, news, leaderboards and votes.
            if (!node.Active || node == (page as HomeScreen)?.newsLine.Node || node.Get<UIHomeScreenDynamicBanner>() != null || node.Get<StoreScreenLead>() != null || node.Get<UILobbyMemberChat>() != null || node.Get<LeaderboardPanel>() != null
                || page is GMAOverviewScreen { voteAmountText: var shares } && Array.Exists(shares, share => share.Node == node)) return;
            if (node.Get<Label>() is { VisibleText.Length: > 0 } label && !Time().IsMatch(label.VisibleText)) Count($"{path} \"{label.VisibleText}\"");
            if (node.Get<Control>() is { } control and not Scrollbar) Count($"{path} {(control.AcceptsInput ? "open" : "closed")}{(control is Toggle { On: true } ? " and on" : "")}");
            if (node.Get<ScrollView>() is { } view && view.Offset != default) Count($"{path} scrolled to {view.Offset:0}");
            if (node.Get<TextInput>() is { Text.Length: > 0 } input) Count($"{path} typed {input.Text}");
            if (Input.Focus?.Node == node) Count($"{path} at the keyboard");
            foreach (var child in node.Children) Add(child, $"{path}/{child.Name}");
        }

        void Count(string what) => look[what] = look.GetValueOrDefault(what) + 1;
    }
}

/*
 * Plays the tutorial through the interface until the player is free, and can also test it against
 * sudden kills. Play lets a few frames pass, names the current moment, hands a new one to the
 * callback, then has Press make one move. Moment and Press both look at the dialog first, then the
 * tutorial step, the question and the page. Survive starts child processes one after another over
 * a shared profile until one ends other than by a kill; DieOnce does the killing and keeps its
 * record on disk.
 */
using System.Diagnostics;
using System.Globalization;

/// <summary>
/// Plays the first steps as somebody who does what he is told: by clicks alone, in any language, up to free play.
/// </summary>
/// <param name="look">Called at each new moment, before anything is pressed.</param>
/// <param name="settles">Lets what moves come to rest before that.</param>
public sealed class Newcomer(World world, Action<string> look, bool settles)
{
    private const string TeamName = "Tunnel Racing";
    private const int Glance = 15, Settles = 40, Patience = 1_800;

    private readonly HashSet<string> _seen = [];

    private static UIManager UI => UIManager.instance;
    private static UIDialogBox? Dialog => UI.dialogBoxManager?.openDialogs.LastOrDefault(dialog => dialog.IsActive());
    /// <summary>
    /// A step counts only while it is on and its node is active; otherwise this is null and the
    /// question or the page decides.
    /// </summary>
    private static UITutorialStep? Step => Game.instance.tutorialManager.currentTutorial is UITutorialStep { isOn: true, Node.Active: true } step ? step : null;
    private static TutorialDilemma? Question => Game.instance.tutorialManager.tutorialHolder?.GetCurrentScreen()?.openDilemma;

    /// <summary>Nobody leads him any more.</summary>
    private static bool IsFree => Game.IsActive() && UI is { isChangingScreen: false, currentScreen: HomeScreen } && Dialog == null && Step == null
        && Game.instance.tutorialManager is { isPartsLessonDue: true, tutorialFirstCoreLoop: false };

    /// <returns>What keeps him; nothing when he has got there.</returns>
    public string? Play()
    {
        // Idle counts passes of 15 frames in which nothing could be pressed, not single frames. He
        // gives up only after more than 1,800 of them and more than a minute of real time, so fast
        // frames alone don't end the run. A successful press resets both.
        var (idle, since) = (0, Stopwatch.StartNew());
        while (!IsFree)
        {
            world.Frames(Glance);
            // Passes during a screen change or fade neither press anything nor add to the idle
            // count.
            if (!Game.IsActive() || UI is not { isChangingScreen: false, isScreenFadeActive: false, currentScreen: not null }) continue;
            // An empty name means there is nothing to report, but Press still runs. The set lets
            // each moment reach the callback once, even if he stays there for many passes.
            if (Moment() is { Length: > 0 } moment && _seen.Add(moment))
            {
                if (settles) world.Frames(Settles);
                look(moment);
            }
            if (Press()) (idle, since) = (0, Stopwatch.StartNew());
            else if (++idle > Patience && since.Elapsed.TotalMinutes > 1) return $"nothing goes on at {Moment()} on {UI.currentScreenName}";
        }
        Console.WriteLine($"Free play after {TimeSpan.FromSeconds(Clock.Time):m\\:ss}.");
        return null;
    }

    /// <summary>
    /// The session tutorial ID is part of the name, so the same question or page counts as new in
    /// another session.
    /// </summary>
    private static string Moment() => Dialog is { } dialog ? dialog is TalkingToPlayfabDialogBox ? "" : dialog.GetType().Name
        : Step is { } step ? step.Node.Name
        : Question is { } question ? $"{question.dilemmaType} {Game.instance.tutorialManager.sessionTutorialId}"
        : UI.currentScreen is LoginScreen or SessionLoadingScreen or TitleLoadingScreen or HomeScreen ? ""
        : $"{UI.currentScreenName} {Game.instance.tutorialManager.sessionTutorialId}";

    private bool Press()
    {
        switch (Dialog)
        {
            case TalkingToPlayfabDialogBox: return false;
            // With no toggle on, the first one is chosen. On a later pass one is on, this case no
            // longer matches, and the general case below presses continue.
            case DilemmaDialogBox question when !Array.Exists(question.toggles, toggle => toggle.On): return Click(question.toggles[0]);
            // Array.Exists stops at the first skill whose button takes the click, so one pass
            // upgrades at most one skill.
            case DriverLevelUpDialogBox level: return Click(level.upgradeButton.button) || Array.Exists(level.driverStats, skill => Click(skill.upgradeButton));
            case { } dialog: return Click(dialog.continueButton) || Click(dialog.backButtons.FirstOrDefault());
        }
        // A step that shows neither button is passed over, so that the question or page beneath
        // can still be pressed.
        if (Step is { } step && (step.gotItButton.Node.Active || step.buttonMask.Node.Active)) return Follow(step);
        if (Question is { } driver) return Click(driver.buttonMask.fakeButton);
        if (UI.currentScreen is SessionHUD race && Array.Find(race.sessionDriverWidgets, console => console.pitWidget.IsOpen) is { } open) return Click(open.pitWidget.confirmPitButton);
        return Film.Find("continueButton")?.Get<Button>() is { } next && Click(next);
    }

    private bool Follow(UITutorialStep step)
    {
        // Typing uses up this pass. On the next the text is no longer empty, so he goes on to the
        // choice or the button.
        if (step.teamName.Node.Active && step.teamName.Text.Length == 0)
        {
            world.Type(TeamName);
            return true;
        }
        if (step.tutorialToggleHolder.Node.Active && step.optionChoiceId < 0) return Click(step.tutorialToggleHolder.dialogBoxButtons[0].toggle);
        return Click(step.gotItButton) || Click(step.buttonMask.fakeButton);
    }

    /// <summary>
    /// Returns false for a control that is missing, disabled or hidden, which lets callers chain
    /// alternatives with ||.
    /// </summary>
    private bool Click(Control? control) => control is { Interactable: true, Node.Active: true } && world.Click(control);

    // ---- Killed on the way ----

    /// <summary>Stops this process as a power cut would, once at each moment; the next start goes on behind it.</summary>
    public static void DieOnce(string folder, string moment)
    {
        var list = Path.Combine(folder, "killed.txt");
        if (File.Exists(list) && File.ReadLines(list).Contains(moment)) return;
        // The moment must be on disk before the kill, since nothing runs afterwards. The next
        // start finds it in the list and returns early instead of dying there again.
        File.AppendAllLines(list, [moment]);
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{SinceStart,5:0.0} s  {moment}"));
        Console.Out.Flush();
        Process.GetCurrentProcess().Kill();
    }

    /// <summary>Without what is meant to be read.</summary>
    private static double SinceStart => Clock.Time - App.instance.stateManager.GetState<BootAppState>()!.ShownWaits - BootAppState.LegalNoticeSeconds - BootAppState.LoadingBarSeconds;

    /// <summary>The first steps with the game killed at every moment of them, each start in a process of its own.</summary>
    public static int Survive(string folder)
    {
        Directory.CreateDirectory(folder);
        var script = Path.Combine(folder, "survive.film");
        File.WriteAllText(script, "learn killed\n");
        // On Unix a process ended by SIGKILL reports 128 + 9 = 137, which tells a planned death
        // from a crash or a proper end.
        const int killed = 137, most = 200;
        for (var start = 1; start <= most; start++)
        {
            var info = new ProcessStartInfo(Environment.ProcessPath!);
            // Under the dotnet host the process path is the host itself, so the program's own
            // assembly has to come first among the arguments.
            if (Path.GetFileNameWithoutExtension(info.FileName) == "dotnet") info.ArgumentList.Add(Environment.GetCommandLineArgs()[0]);
            // Every start gets the same profile, so it goes on from what the last one saved, but
            // its own number as seed.
            foreach (var word in new[] { "--film-game", script, folder, "--newcomer", "--profile", Path.Combine(folder, "profile"), "--seed", $"{start}" }) info.ArgumentList.Add(word);
            using var game = Process.Start(info)!;
            game.WaitForExit();
            if (game.ExitCode == killed) continue;
            Console.WriteLine(game.ExitCode == 0 ? $"Free play, with {start} starts." : $"Start {start} ends with {game.ExitCode}.");
            return game.ExitCode;
        }
        // Reached only when all 200 starts were killed, so free play never came.
        return 1;
    }
}

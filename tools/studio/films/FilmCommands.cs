/// <summary>Runs a film, a script of clicks and checks, on pages with sample data.</summary>
public sealed class RunClickScriptCommand : IStudioCommand
{
    public string Usage => "film SCRIPT DIR";
    public string Summary =>
        "Runs a script of clicks and checks on screens with sample data, and saves a picture of each step.";

    public int? Run(StudioOptions options)
    {
        if (options.Arguments is not [var script, var folder]) return null;
        using var run = options.StartInterface();
        return Report(new ClickScriptRunner(run, folder).Play(script));
    }

    public static int Report(List<string> failures)
    {
        failures.ForEach(Console.Error.WriteLine);
        return failures.Count == 0 ? 0 : 1;
    }
}

/// <summary>Runs a film, a script of clicks and checks, in the real game. Without a script, opens the game's window.</summary>
public sealed class RunClickScriptInGameCommand : IStudioCommand
{
    public string Usage => "play [SCRIPT DIR]";
    public string Summary => "Runs a script in the real game, or lets you play yourself.";

    public string Details => """
        Plays a new career, or the one in --profile. If SCRIPT is "-", type the steps; "help" lists them all.
        To see races in the pictures without a display, put xvfb-run -a in front.
        --live                     runs the script in real time, for races against other games
        --listen FILE.wav          records the sound, and prints commentary and radio messages
        """;

    public int? Run(StudioOptions options)
    {
        options.UseTemporaryCareer();
        if (options.Arguments is []) return new StartGameCommand().Run(options);
        var isLive = options.Flag("--live");
        var soundOutputFile = options.ReadSoundOutputFile();
        if (options.Arguments is not [var script, var outputFolder]) return null;
        using var run = options.StartGame(isLive);
        if (isLive)
            RealTimePacer.Start();
        else
            FrameDrivenClock.Start(shouldRoundStartTime: true);
        if (options.Race is { } race) run.StartRaceAtOnce(race, shouldSkipPages: false);
        using var window = Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 }
            ? GameWindow.Open(run.World, "Undercut", hidden: true)
            : null;
        if (window == null && script == "-")
            Console.WriteLine(
                "Without a display, races are black in the pictures. Put xvfb-run -a in front of the command to see them.");
        var listener = soundOutputFile == null ? null : Listener.Start();
        if (window != null) EndScriptOnQuitSignal(run.World, window);
        List<string> failures;
        try
        {
            failures = new ClickScriptRunner(run, outputFolder, window).Play(script);
        }
        catch (OperationCanceledException stopRequest)
        {
            // Close the game as a player would, so that it still sends the player's last changes to the backend.
            window!.Run();
            failures = script == "-" ? [] : [stopRequest.Message];
        }
        listener?.SaveSoundRecording(soundOutputFile!);
        return RunClickScriptCommand.Report(failures);
    }

    /// <summary>
    /// Ends the script of clicks when the process receives a signal to quit. Checks
    /// for the signal before every frame, because a step of the script can take minutes.
    /// </summary>
    private static void EndScriptOnQuitSignal(World world, GameWindow window)
    {
        var originalFrameLengthAdjuster = world.FrameLengthAdjuster;
        var isScriptEnding = false;
        world.FrameLengthAdjuster = seconds =>
        {
            if (isScriptEnding) return seconds;
            if (!window.HasReceivedQuitSignal) return originalFrameLengthAdjuster?.Invoke(seconds) ?? seconds;
            isScriptEnding = true;
            throw new OperationCanceledException("The script was stopped before its end.");
        };
    }
}

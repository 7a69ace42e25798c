/*
 * Handles "--until" by starting a windowless game, sending it straight into a race if the options
 * name one, and running it until the given screen opens or RunUntil gives up. The exit code is 0
 * if the screen opened and 1 if not.
 */
using System.Diagnostics;
using System.Globalization;

/// <summary>Runs the game without a window until a screen is open, and prints how long that took.</summary>
public sealed class RunUntilScreenCommand : ICommand
{
    public string Help =>
        "./play --until HomeScreen           starts without a window, quits when this screen has opened, and prints how long that took";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--until", var screen]) return null;
        using var run = options.StartGame();
        // Started after StartGame, so the printed work time excludes that call but includes
        // starting the race and saving the sound.
        var stopwatch = Stopwatch.StartNew();
        var race = options.Race;
        if (race != null) run.StartRaceAtOnce(race);
        var listener = options.SoundOutputFile == null ? null : Listener.Start();
        var hasOpened = run.RunUntil(screen, race == null ? 60 : 900);
        // Saved even when the screen didn't open.
        listener?.SaveSoundRecording(options.SoundOutputFile!);
        Console.WriteLine(hasOpened
            ? string.Create(CultureInfo.InvariantCulture,
                $"{screen} after {Clock.Time:0.0} s; {stopwatch.Elapsed.TotalSeconds:0.0} s of work")
            : $"{screen} didn't open. The current screen is {UIManager.instance.currentScreenName}.");
        return hasOpened ? 0 : 1;
    }
}

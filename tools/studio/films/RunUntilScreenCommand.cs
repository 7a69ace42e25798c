/*
 * Starts the game, starts a race at once if the options name one, and runs frames until the named
 * screen opens or RunUntil gives up. The exit code is 0 if the screen opened and 1 if it didn't;
 * Run returns null when there isn't exactly one argument.
 */
using System.Diagnostics;
using System.Globalization;

/// <summary>Runs the game without a window until a screen is open, and prints how long that took.</summary>
public sealed class RunUntilScreenCommand : IStudioCommand
{
    public string Usage => "until SCREEN";
    public string Summary =>
        "Runs the real game without a window until this screen opens, and prints how long that took.";

    public string Details => """
        --listen FILE.wav          records the sound, and prints commentary and radio messages
        """;

    public int? Run(StudioOptions options)
    {
        var soundOutputFile = options.ReadSoundOutputFile();
        if (options.Arguments is not [var screen]) return null;
        using var run = options.StartGame();
        var stopwatch = Stopwatch.StartNew();
        var race = options.Race;
        if (race != null) run.StartRaceAtOnce(race);
        var listener = soundOutputFile == null ? null : Listener.Start();
        // The second argument rises from 60 to 900 when a race is started first.
        var hasOpened = run.RunUntil(screen, race == null ? 60 : 900);
        listener?.SaveSoundRecording(soundOutputFile!);
        // The stopwatch began after StartGame returned, so the seconds of work include starting a
        // race and saving the recording.
        Console.WriteLine(hasOpened
            ? string.Create(CultureInfo.InvariantCulture,
                $"{screen} after {Clock.Time:0.0} s; {stopwatch.Elapsed.TotalSeconds:0.0} s of work")
            : $"{screen} didn't open. The current screen is {UIManager.instance.currentScreenName}.");
        return hasOpened ? 0 : 1;
    }
}

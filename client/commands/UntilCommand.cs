/*
 * Runs a windowless game until the screen named after "--until" opens, with a race started first
 * if the options contain one. It then saves any requested recording, prints the outcome and
 * returns 0 or 1.
 */
using System.Diagnostics;
using System.Globalization;

/// <summary>Runs the game without a window until a screen is open, and prints how long that took.</summary>
public sealed class UntilCommand : ICommand
{
    public string Help => "./play --until HomeScreen           starts without a window, quits when this screen has opened, and prints how long that took";

    public int? Run(Options options)
    {
        if (options.Arguments is not ["--until", var screen]) return null;
        using var run = options.StartGame();
        var watch = Stopwatch.StartNew();
        var race = options.Race;
        if (race != null) run.RaceAtOnce(race);
        var listener = options.Heard == null ? null : Listener.Start();
        // A run with a race passes 900 instead of 60 to RunUntil.
        var stands = run.RunUntil(screen, race == null ? 60 : 900);
        listener?.Save(options.Heard!);
        // The invariant culture keeps a decimal point in both times, whatever the system's
        // language.
        Console.WriteLine(stands
            ? string.Create(CultureInfo.InvariantCulture, $"{screen} after {Clock.Time:0.0} s; {watch.Elapsed.TotalSeconds:0.0} s of work")
            : $"{screen} didn't open. The current screen is {UIManager.instance.currentScreenName}.");
        return stands ? 0 : 1;
    }
}

/*
 * Holds two commands that read their numbers from the arguments and leave the work to other
 * classes: CareerCommand plays one career through CareerRun, and FieldCommand starts FieldTrial.
 * Both return 0 unless an exception ends them.
 */
namespace SimTool;

public sealed class CareerCommand : ISimCommand
{
    public string Name => "career";
    public string Summary => "Plays a career through the real server functions and races, and prints how it goes.";
    public string Usage => """
        --races N                  races to drive (200)
        --care N                   after how many of ten races the player looks after the team (5)
        --seed N                   the same number gives the same career (1)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 200);
        var care = arguments.Number("care", 5);
        var seed = arguments.Number("seed", 1);
        arguments.RequireAllRead();

        // The seed and the care are fixed for the whole career, while the number of races goes
        // only to Play. The run is disposed even if a race throws.
        using var career = new CareerRun((ulong)seed, care);
        career.Play(races);
        return 0;
    }
}

/// <summary>
/// SimCommands tries names of two words first, so "career field" gets here although "career" is a
/// command too.
/// </summary>
public sealed class FieldCommand : ISimCommand
{
    public string Name => "career field";
    public string Summary => "Races a team of the expected strength in every championship, and prints where it ends.";
    public string Usage => "--races N                  races in each championship (24)";

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 24);
        arguments.RequireAllRead();
        FieldTrial.Run(races);
        return 0;
    }
}

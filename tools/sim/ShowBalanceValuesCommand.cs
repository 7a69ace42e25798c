/*
 * Lists the balance values that apply to one race, each with the file that sets it, and ends with
 * the race's lap count. Run builds a RaceDefinition from the options, has RaceBalancingValues list
 * the values, and filters them by the search word and the changed flag.
 */
using VLTShared;

namespace SimTool;

/// <summary>
/// Prints the balancing values of a race, such as tyre wear and fuel use, combined from all files that set them.
/// </summary>
public sealed class ShowBalanceValuesCommand : ISimCommand
{
    public string Name => "data show";

    public string Summary => "Prints every balance value of a race, and the file that sets it.";

    public string Usage => """
        [WORD] [--length Short|Medium|Long|Tutorial] [--rules NAME] [--circuit NAME] [--layout N] [--changed]
        WORD        only values with this word in their path, such as Fuel or LapLimit
        --rules     a rule set from content/simulation/RuleSets.json
        --changed   only values that differ from GenericDesignData.xml
        """;

    public int Run(Arguments arguments)
    {
        var race = new RaceDefinition(arguments.Circuit(), arguments.Number("layout", 0),
            arguments.ReadEnumValue("length", RaceSessionLength.Medium))
        {
            RuleSet = arguments.Text("rules", RaceBalancingValues.StandardRuleSetName),
        };
        var shouldPrintOnlyChanged = arguments.Flag("changed");
        // Read after the options, because Next returns null while an option is first: in
        // "--changed Fuel", Fuel is only reached once the flag is removed. Without a word, the
        // empty text matches every path.
        var searchText = arguments.Next() ?? "";
        arguments.RejectUnreadArguments();

        var values = RaceBalancingValues.ListBalanceValues(race)
            .Where(value => value.Path.Contains(searchText, StringComparison.OrdinalIgnoreCase))
            .Where(value => !shouldPrintOnlyChanged || value.File != "GenericDesignData.xml")
            .ToList();
        // Also protects Max below, which throws on an empty list.
        if (values.Count == 0) throw new CommandException($"No value has '{searchText}' in its path.");

        // Each path must begin with this prefix, because its 11 characters are cut off unchecked.
        // The longest path sets the column's width: DesignData.Fuel counts as 4.
        var width = values.Max(value => value.Path.Length) - "DesignData.".Length;
        foreach (var (path, value, file) in values)
        {
            Console.WriteLine($"{path["DesignData.".Length..].PadRight(width)}  {value,8}  {file}");
        }
        Console.WriteLine(
            $"\n{race.Circuit} {race.Layout}, {race.Length}: {RaceBalancingValues.GetLapCount(race.Circuit, race.Layout, race.Length)} laps");
        return 0;
    }
}

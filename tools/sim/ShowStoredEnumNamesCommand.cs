/*
 * Prints the number and name of each value of the enums listed in EnumTypes, one enum on a line.
 * Run filters the list by an optional word, which it compares with the names from GetFullName.
 */
using VLTShared;

namespace SimTool;

/// <summary>Prints which enum name stands for each number in files, messages and saved careers.</summary>
public sealed class ShowStoredEnumNamesCommand : ISimCommand
{
    /// <summary>
    /// This list is kept by hand: an enum appears only if it is added here. Each entry must be an
    /// enum, or Enum.GetNames throws.
    /// </summary>
    private static readonly Type[] EnumTypes =
    [
        typeof(GameModes), typeof(SessionEnums), typeof(SessionDetails.SessionType), typeof(RaceSessionLength),
        typeof(TyreSet.Compound), typeof(EngineMode), typeof(DrivingStyle), typeof(SessionManager.Flag),
        typeof(AITeam.PartDistribution), typeof(IntersectionTypes), typeof(AttackModeController.Mode),
    ];

    public string Name => "data names";
    public string Summary =>
        "Prints what the numbers in files and messages mean: game modes, tyres, engine modes, flags.";
    public string Usage => """
        [WORD]
        WORD        only types with this word in their name, such as Tyre
        """;

    public int Run(Arguments arguments)
    {
        var searchText = arguments.Next() ?? "";
        arguments.RejectUnreadArguments();
        var matchingTypes = EnumTypes
            .Where(kind => GetFullName(kind).Contains(searchText, StringComparison.OrdinalIgnoreCase)).ToList();
        if (matchingTypes.Count == 0) throw new CommandException($"There is no type with '{searchText}' in its name.");
        // Goes through names instead of values, so two names for the same number are both shown.
        // ToInt64 gives the number whether the enum is stored as a byte, short or int.
        foreach (var kind in matchingTypes)
            Console.WriteLine(
                $"{GetFullName(kind),-28}{string.Join("  ", Enum.GetNames(kind).Select(name => $"{Convert.ToInt64(Enum.Parse(kind, name))} {name}"))}");
        return 0;
    }

    /// <summary>
    /// Puts the enclosing class before a nested enum, because Mode alone would say little: it
    /// becomes AttackModeController.Mode. The search therefore also finds enums by their class.
    /// </summary>
    private static string GetFullName(Type kind) =>
        kind.DeclaringType is { } owner ? $"{owner.Name}.{kind.Name}" : kind.Name;
}

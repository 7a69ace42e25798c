/*
 * Turns option texts into a RaceDefinition and describes one as a line of text. ReadRaceSetup
 * combines the options, since a mode can bring its own weather and rule set, and the helpers
 * translate names into the values that the definition holds. Unknown names end in a
 * CommandException that lists the choices.
 */
using VLTShared;

namespace SimTool;

/// <summary>
/// Reads the command-line options that describe a race. All commands that run races have the same ones.
/// </summary>
public static class RaceCommandLineOptions
{
    public const string Usage = """
        --circuit C --layout N     the circuit (name or number) and its layout (0)
        --laps N                   number of laps (10)
        --length Short|Medium|Long the number of laps that such a race has on this circuit
        --weather NAME|N           a weather curve (dry)
        --mode NAME                a rule set such as Elimination, TwoTeams or Refuelling, or a race that is certain to have
                                   AttackMode, FanBoost, Energy, SafetyCar or Rain
        """;

    /// <param name="mode">The name of the chosen rule set or <see cref="RaceMode"/>.</param>
    public static RaceDefinition ReadRaceSetup(this Arguments arguments, out string mode)
    {
        // Stays null without the option, which the next line needs to tell a missing length from a
        // chosen one.
        var length = arguments.Text("length") is { } text ? ParseRaceLength(text) : (RaceSessionLength?)null;
        // The default of 10 applies only if neither option is given. With just a length, the laps
        // stay null, and null also passes the range check below.
        var laps = arguments.Number("laps") ?? (length == null ? 10 : null);
        if (laps is < 1 or > 100) throw new CommandException("--laps must be between 1 and 100.");

        mode = arguments.Text("mode") ?? RaceBalancingValues.StandardRuleSetName;
        // Null if the mode is a plain rule set. The lookup ignores case and comes before the
        // search for a rule set, so a RaceMode wins if both have the same name.
        var raceMode = RaceMode.All.GetValueOrDefault(mode);
        // A weather option overrides the weather of the mode: "rain" alone selects the curve "Late
        // shower", but with "dry" it gives -1. The length falls back to Medium because the
        // definition needs one even if the laps are given.
        return new RaceDefinition(arguments.Circuit(), arguments.Number("layout", 0),
            length ?? RaceSessionLength.Medium)
        {
            Laps = laps,
            WeatherCurve = (arguments.Text("weather") ?? raceMode?.Weather) is { } weather
                ? FindWeatherIndex(weather)
                : -1,
            RuleSet = raceMode?.RuleSet ?? FindRuleSetName(mode),
        };
    }

    /// <summary>
    /// The caller passes the actual lap count, because the definition has none if only a length was
    /// chosen.
    /// </summary>
    public static string DescribeSetup(this RaceDefinition race, int laps)
    {
        var weather = race.WeatherCurve < 0
            ? "dry"
            : RaceBalancingValues.WeatherCurveNames[race.WeatherCurve].ToLowerInvariant();
        var layout = Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)race.Layout);
        var ruleSetText = race.RuleSet == RaceBalancingValues.StandardRuleSetName ? "" : $", {race.RuleSet}";
        return $"{race.Circuit} {layout}, {laps} laps, {weather}{ruleSetText}";
    }

    /// <summary>
    /// TryParse also accepts numbers, even those without a matching member, so IsDefined has to
    /// reject them.
    /// </summary>
    private static RaceSessionLength ParseRaceLength(string text) =>
        Enum.TryParse<RaceSessionLength>(text, true, out var length) && Enum.IsDefined(length)
            ? length
            : throw new CommandException(
                $"Unknown length '{text}'. Choose one of: {string.Join(", ", Enum.GetNames<RaceSessionLength>())}.");

    /// <summary>
    /// Returns an index into the curve names, or -1 for dry. A number outside the list is still
    /// compared with the names before it is refused.
    /// </summary>
    public static int FindWeatherIndex(string text)
    {
        var curveNames = RaceBalancingValues.WeatherCurveNames;
        if (text.Equals("dry", StringComparison.OrdinalIgnoreCase)) return -1;
        if (int.TryParse(text, out var number) && number >= 0 && number < curveNames.Count) return number;
        for (var i = 0; i < curveNames.Count; i++)
            if (curveNames[i].Equals(text, StringComparison.OrdinalIgnoreCase))
                return i;
        throw new CommandException(
            $"Unknown weather '{text}'. Choose one of: dry, {string.Join(", ", curveNames.Select((name, i) => $"{i} \"{name}\""))}.");
    }

    /// <summary>
    /// Returns the name as the table spells it, not as the user typed it, because DescribeSetup
    /// compares it with the standard name by exact case.
    /// </summary>
    public static string FindRuleSetName(string text) =>
        RaceBalancingValues.RuleSetDescriptions.Keys.FirstOrDefault(name =>
            name.Equals(text, StringComparison.OrdinalIgnoreCase))
        ?? throw new CommandException(
            $"Unknown mode '{text}'. Choose one of:\n{string.Join('\n', RaceBalancingValues.RuleSetDescriptions.Select(ruleSet => $"  {ruleSet.Key,-14}{ruleSet.Value}"))}\n{string.Join('\n', RaceMode.All.Select(raceMode => $"  {raceMode.Key,-14}{raceMode.Value.Text}"))}");
}

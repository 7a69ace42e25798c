using System.Text;

/// <summary>
/// Fills the placeholders of texts, and finds the person or thing whose gender decides the form of a text.
/// </summary>
public static class LocalisationUtility
{
    /// <summary>Writes the text for a placeholder. If that fails, writes nothing and logs a warning.</summary>
    public static void GetData(string placeholder, StringBuilder builder, StringVariableParser values)
    {
        var length = builder.Length;
        try
        {
            SpecialStringsDatabase.GetEntry(placeholder).GetData(builder, values);
        }
        catch (Exception error)
        {
            builder.Length = length;
            Debug.LogWarning($"Could not parse: {placeholder}\n{error.Message}");
        }
    }

    /// <summary>
    /// Finds the person, team, circuit or player whose gender decides the form of a text; null if the path names none.
    /// </summary>
    public static object? GetObject(string path, StringVariableParser values)
    {
        var name = path.Trim('{', '}', ' ').Split(':')[0];
        if (name.Length == 0) return null;
        try
        {
            var world = Services.Current.GameValuesForTexts;
            if (name[0] == '#')
            {
                GetHashSplitVariables(name, out var index, out var nameWithoutNumber);
                return nameWithoutNumber is "GridPlace" or "Place" ? world.Standings[index] : null;
            }
            return name switch
            {
                "Player" => world.Player,
                "PlayerDriver1" => world.PlayerDriver(0),
                "PlayerDriver2" => world.PlayerDriver(1),
                "RandomPlayerDriver" => world.PlayerDriver(RandomUtility.GetRandomInc(0, 1)),
                "RandomSessionDriver" => world.RandomDriver(),
                "RandomSessionTeam" or "RandomTeam" => world.RandomDriver().GetTeam(),
                "Subject" => values.subject,
                "TeamOrderVictim" or "OvertakeVictim" => values.subject2,
                "Circuit" or "CurrentCircuit" => values.circuit ?? world.Circuit,
                _ => null,
            };
        }
        catch (Exception error)
        {
            // Only log the error, because the text then uses its first variant.
            Debug.LogWarning($"Error with string: {path} \n {error.Message}");
            return null;
        }
    }

    /// <summary>
    /// Splits a placeholder such as #12Place into an index and the rest.
    /// The index counts from 0, the number in the placeholder from 1.
    /// </summary>
    public static void GetHashSplitVariables(string text, out int index, out string nameWithoutNumber)
    {
        var digits = 0;
        while (digits < 2 && char.IsAsciiDigit(text[digits + 1])) digits++;
        index = digits == 0 ? 0 : Math.Max(int.Parse(text.AsSpan(1, digits)) - 1, 0);
        nameWithoutNumber = digits == 0 ? text : text[(digits + 1)..];
    }
}

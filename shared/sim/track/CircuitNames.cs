using System.Globalization;

namespace VLTShared;

/// <summary>
/// Finds a circuit by what a user types: its number, its name in the code, or its name in any of the game's languages.
/// </summary>
public static class CircuitNames
{
    private const string Key = "KRD_Circuits_100001";

    /// <exception cref="InvalidDataException">There is no circuit of this name. The message lists all.</exception>
    public static Circuit.ECircuit FindCircuit(string text)
    {
        if (Enum.TryParse<Circuit.ECircuit>(text, true, out var circuit)
            && circuit is >= 0 and < Circuit.ECircuit.Count)
            return circuit;
        var namesByNumber = File.ReadLines(ContentFolder.Path("texts", "Circuits.csv"))
            .Where(line => line.StartsWith(Key, StringComparison.Ordinal))
            .Select(line => line.Split(','))
            .ToDictionary(row => int.Parse(row[0][Key.Length..], CultureInfo.InvariantCulture), row => row[2..]);
        foreach (var (number, circuitNames) in namesByNumber)
            if (circuitNames.Any(name => IsSameName(name, text)))
                return (Circuit.ECircuit)number;
        throw new InvalidDataException(
            $"There is no circuit {text}. There are {string.Join(", ", namesByNumber.Select(entry => $"{entry.Value[0]} ({entry.Key})"))}.");
    }

    /// <summary>
    /// Compares names without regard to case and accents, because not every keyboard has accented letters.
    /// </summary>
    private static bool IsSameName(string name, string text) =>
        CultureInfo.InvariantCulture.CompareInfo.Compare(name, text.Trim(),
            CompareOptions.IgnoreCase | CompareOptions.IgnoreNonSpace) == 0;
}

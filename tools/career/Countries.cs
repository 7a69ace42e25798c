using VLTShared;

namespace CareerTool;

/// <summary>
/// Gives the number that stands for a country in the data of drivers,
/// engines and circuits: its position in the list of flags.
/// </summary>
public static class Countries
{
    private static readonly string[] CountryNames =
    [
        .. File.ReadLines(ContentFolder.Path("ui", "flags.txt")).Where(line => line is not ([] or ['#', ..]))
            .Select(line => line.Split(' ')[0])
    ];

    public static int Number(string name) => Array.IndexOf(CountryNames, name) is >= 0 and var number
        ? number
        : throw new InvalidDataException($"{name} has no flag in {ContentFolder.Path("ui", "flags.txt")}.");
}

/*
 * Lets a user list, build, draw and check circuits from the command line. The commands that take
 * arguments read them in order, reject leftovers before their main work, and get a Venue through
 * CircuitArguments, which turns a name, a number or a .json file into one. Building first runs the
 * report of the check command and stops if there are faults. Drawing hands the venue and a layout
 * index to CircuitDrawing.
 */
using SkiaSharp;
using VLTShared;

namespace SimTool;

public sealed class CircuitListCommand : ISimCommand
{
    public string Name => "circuit list";
    public string Summary => "Lists all circuits with their layouts.";
    public string Usage => "";

    public int Run(Arguments arguments)
    {
        // The venues come from a lazy query, so each line is printed before the next venue is
        // loaded.
        foreach (var venue in CircuitArguments.ReadAllVenues())
            Console.WriteLine(CircuitArguments.DescribeVenue(venue));
        return 0;
    }
}

public sealed class CircuitBuildCommand : ISimCommand
{
    public string Name => "circuit make";
    public string Summary => "Generates the circuit data that races use.";
    public string Usage => "CIRCUIT [FILE]\nCIRCUIT is a name, a number or your own circuit file (new.json).";

    public int Run(Arguments arguments)
    {
        var venue = arguments.ReadVenue();
        var file = arguments.Next();
        arguments.RejectUnreadArguments();

        // Stops before anything is built or written, so a circuit with faults can't replace an
        // existing file.
        if (CircuitCheckCommand.Report(venue) > 0) return 1;
        var circuitData = Serializer.Serialize(CircuitBuilder.Build(venue));
        // Without a file, the data is still built and serialized, but only its size is shown:
        // 51200 bytes give "50 KB".
        if (file != null) File.WriteAllBytes(file, circuitData);
        Console.WriteLine($"{circuitData.Length / 1024.0:0} KB{(file == null ? "" : $" in {file}")}");
        return 0;
    }
}

public sealed class CircuitDrawCommand : ISimCommand
{
    public string Name => "circuit draw";
    public string Summary => "Draws a layout: racing line, gates, corners, grid, pit lane, garages.";
    public string Usage => """
        CIRCUIT[/LAYOUT] FILE.png     one layout, such as Ardennes/B (A)
        all FILE.png                  all of them on one sheet
        """;

    public int Run(Arguments arguments)
    {
        const int width = 1800, height = 1200;

        var name = arguments.Next("the circuit");
        var file = arguments.Next("the picture's file");
        arguments.RejectUnreadArguments();
        // Only "all" in lower case selects the sheet; other text is looked up as a circuit.
        if (name == "all")
        {
            DrawAllLayouts(file);
        }
        else
        {
            var (venue, layout) = CircuitArguments.FindLayout(name);
            CircuitDrawing.SavePng(
                file, width, height, canvas => new CircuitDrawing(venue, layout).DrawFullPage(canvas, width, height));
        }
        Console.WriteLine(file);
        return 0;
    }

    /// <summary>
    /// Creates the drawings before the sheet, because the sheet's height depends on their number.
    /// </summary>
    private static void DrawAllLayouts(string file)
    {
        const int columnCount = 6, width = 330, height = 330;

        var layouts = CircuitArguments.ReadAllVenues()
            .SelectMany(venue => venue.Layouts.Select((_, layout) => new CircuitDrawing(venue, layout))).ToArray();
        // Rounds up so that a partly filled last row gets its space: 13 layouts in 6 columns give
        // (13 + 5) / 6 = 3 rows.
        var rows = (layouts.Length + columnCount - 1) / columnCount;
        CircuitDrawing.SavePng(file, columnCount * width, rows * height, canvas =>
        {
            // Fills the sheet row by row: index 7 is in column 1 of row 1, so its cell starts at
            // (330, 330).
            for (var i = 0; i < layouts.Length; i++)
                layouts[i].DrawThumbnail(canvas,
                    SKRect.Create(i % columnCount * width, i / columnCount * height, width, height));
        });
    }
}

public sealed class CircuitCheckCommand : ISimCommand
{
    public string Name => "circuit check";
    public string Summary => "Checks circuits for faults that would spoil a race.";
    public string Usage => "[CIRCUIT ...]     the circuits to check (all)";

    public int Run(Arguments arguments)
    {
        var venues = new List<Venue>();
        while (arguments.Next() is { } name) venues.Add(CircuitArguments.FindVenue(name));
        arguments.RejectUnreadArguments();
        if (venues.Count == 0) venues.AddRange(CircuitArguments.ReadAllVenues());

        // Report prints as well as counts, so it must run just once for each venue.
        var faultCount = venues.Sum(Report);
        Console.WriteLine(faultCount == 0 ? "All good." : $"{faultCount} faults.");
        return faultCount == 0 ? 0 : 1;
    }

    /// <summary>
    /// Prints the venue with its faults below it and returns their number. CircuitBuildCommand
    /// relies on 0 meaning that no fault was found.
    /// </summary>
    internal static int Report(Venue venue)
    {
        var faults = CircuitChecker.FindFaults(venue);
        Console.WriteLine(CircuitArguments.DescribeVenue(venue));
        foreach (var fault in faults) Console.WriteLine($"   {fault}");
        return faults.Count;
    }
}

internal static class CircuitArguments
{
    public static Venue ReadVenue(this Arguments arguments) => FindVenue(arguments.Next("the circuit"));

    /// <summary>
    /// Goes through the enum in the order of its numbers and skips circuits without a file. The
    /// files are looked for again whenever a caller goes through the result, so keep a list if you
    /// need it twice.
    /// </summary>
    public static IEnumerable<Venue> ReadAllVenues() =>
        Enum.GetValues<Circuit.ECircuit>()
            .Where(circuit => File.Exists(ContentFolder.Path("circuits", $"{circuit}.json")))
            .Select(CircuitBuilder.GetVenue);

    /// <summary>
    /// A layout's position in the array is also its TrackLayout value, so reordering the array
    /// would change the names. Lengths are in metres: 5250 becomes "5.25 km".
    /// </summary>
    public static string DescribeVenue(Venue venue)
    {
        var layouts = venue.Layouts.Select((layout, i) =>
            $"{Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)i)} {new TrackShape(venue, layout).Length / 1000:0.00} km");
        return $"{(int)venue.Circuit,2} {venue.Circuit,-13} {string.Join(", ", layouts)}";
    }

    public static Venue FindVenue(string name)
    {
        if (!name.EndsWith(".json", StringComparison.OrdinalIgnoreCase))
            return CircuitBuilder.GetVenue(Arguments.ParseCircuit(name));

        // A file gets its circuit from its own name, ignoring case. If the name matches no
        // circuit, TryParse leaves the enum's zero value.
        Enum.TryParse<Circuit.ECircuit>(Path.GetFileNameWithoutExtension(name), true, out var circuit);
        return CircuitBuilder.ReadVenue(name, circuit);
    }

    public static (Venue Venue, int Layout) FindLayout(string name)
    {
        // A layout is given by a slash and one letter at the very end. In Ardennes/B the slash is
        // at index 8 of 10 characters, so B is the layout. In my/new.json it is elsewhere, so the
        // whole text is the circuit and the layout is 0.
        var slashIndex = name.LastIndexOf('/');
        if (slashIndex != name.Length - 2) return (FindVenue(name), 0);

        var venue = FindVenue(name[..slashIndex]);
        // Turns A into 0 and B into 1, also in lower case. A character before A gives a negative
        // number, which the range check rejects.
        var layout = char.ToUpperInvariant(name[^1]) - 'A';
        return layout >= 0 && layout < venue.Layouts.Length
            ? (venue, layout)
            : throw new CommandException($"{venue.Circuit} has no layout {name[^1]}, only {venue.Layouts.Length}.");
    }
}

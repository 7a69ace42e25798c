/*
 * Measures lap times by simulating a short race on each layout, prints them next to the stored
 * ones and can write them to the circuits' JSON files. Everything is measured before anything is
 * written, and the results stay in the order of the layouts, because writing matches times to
 * layouts by position alone.
 */
using System.Text.RegularExpressions;
using VLTShared;

namespace SimTool;

public sealed partial class LapTimesCommand : ISimCommand
{
    public string Name => "circuit time";
    public string Summary => "Measures the lap time of an average car in a race, on every layout.";
    public string Usage => """
        [CIRCUIT ...]     the circuits to measure (all)
        --write           saves the times to the circuits' files; they determine the number of laps
        """;

    public int Run(Arguments arguments)
    {
        var shouldWriteFiles = arguments.Flag("write");
        var circuits = new List<Circuit.ECircuit>();
        while (arguments.Next() is { } name) circuits.Add(Arguments.ParseCircuit(name));
        arguments.RejectUnreadArguments();
        if (circuits.Count == 0) circuits.AddRange(CircuitArguments.ReadAllVenues().Select(venue => venue.Circuit));

        // The races run in parallel. AsOrdered is essential: without it, a time could end up at
        // the wrong layout in WriteLapTimes.
        var laps = circuits.SelectMany(circuit =>
                CircuitBuilder.GetVenue(circuit).Layouts.Select((layout, i) => (circuit, layout, i)))
            .AsParallel().AsOrdered().Select(circuitLayout => (circuitLayout.circuit, circuitLayout.layout,
                circuitLayout.i,
                Time: MeasureMedianLapTime(circuitLayout.circuit, circuitLayout.i))).ToList();
        foreach (var (circuit, layout, i, time) in laps)
        {
            var length = new TrackShape(CircuitBuilder.GetVenue(circuit), layout).Length;
            // Metres per second times 3.6 give km/h: 5000 metres in 100 seconds are 180 km/h.
            Console.WriteLine(
                $"{circuit,-13} {Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)i)}  {length / 1000:0.00} km  {Format.Time(time),6}  {length / time * 3.6f:0} km/h  (so far {Format.Time(layout.LapTimeSeconds)})");
        }
        if (shouldWriteFiles)
            foreach (var venue in laps.GroupBy(lap => lap.circuit))
                WriteLapTimes(venue.Key, [.. venue.Select(lap => lap.Time)]);
        return 0;
    }

    /// <summary>
    /// The median time of the laps without pit stops and safety cars, in seconds; 0 if no lap was finished.
    /// </summary>
    private static float MeasureMedianLapTime(Circuit.ECircuit circuit, int layout)
    {
        var race = new HeadlessRace(new RaceDefinition(circuit, layout) { Laps = 5 }, new(), seed: 1);
        var lapTimes = new List<float>();
        race.RunToEnd();
        // Collects the laps of all cars in one list, without the first lap of each car.
        foreach (var car in race.Race.vehicleManager.vehicles)
            lapTimes.AddRange(car.timer.lapData.Skip(1).Select(lap => lap.time));
        // The index below needs sorted times. Of 90 laps, 30 count as slow, and index 30 is the
        // middle of the other 60.
        lapTimes.Sort();
        // Assumes that a third of all laps have a pit stop or a safety car. These laps are the
        // slowest, so the median of the other laps is at one third of the sorted list.
        return lapTimes.Count == 0 ? 0 : lapTimes[lapTimes.Count / 3];
    }

    /// <summary>
    /// Edits the file as text, so the rest of it keeps its formatting.
    /// </summary>
    private static void WriteLapTimes(Circuit.ECircuit circuit, float[] lapTimes)
    {
        var path = ContentFolder.Path("circuits", $"{circuit}.json");
        var layout = 0;
        // Removes the old times first, or each layout would have two.
        var text = LapTimeJsonLinePattern().Replace(File.ReadAllText(path), "");
        // Matches are replaced from top to bottom, so the counter gives each "Corners" line the
        // next time. There must be at least as many times as such lines. A time of 91.26 is
        // written as 91.3, with the indentation of the line below it.
        text = CornersJsonPropertyPattern().Replace(text,
            match => $"{match.Groups[1].Value}\"LapTimeSeconds\": {lapTimes[layout++]:0.0},\n{match.Value}");
        File.WriteAllText(path, text);
    }

    [GeneratedRegex(@"^ *""LapTimeSeconds"".*\n", RegexOptions.Multiline)]
    private static partial Regex LapTimeJsonLinePattern();

    [GeneratedRegex(@"^( *)""Corners""", RegexOptions.Multiline)]
    private static partial Regex CornersJsonPropertyPattern();
}

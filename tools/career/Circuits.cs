/*
 * Turns each circuit index below ECircuit.Count into one record per layout, and adds two lists
 * that are keyed by circuit. Build gets the venue and its drawing once for each circuit. For each
 * layout it then reads the tyres from the race settings file, and the rain chance and trait from
 * the balancing values.
 */
using System.Xml.Linq;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Collects what the game shows about each circuit, such as its length and lap
/// time, from the circuit's drawing and race settings.
/// </summary>
public static class Circuits
{
    public static CircuitDataAsset Build()
    {
        var asset = new CircuitDataAsset();
        for (var circuit = 0; circuit < (int)Circuit.ECircuit.Count; circuit++)
        {
            var venue = CircuitBuilder.GetVenue((Circuit.ECircuit)circuit);
            var data = CircuitBuilder.Build(venue);
            for (var layout = 0; layout < venue.Layouts.Length; layout++)
            {
                var race = XDocument.Load(
                    new MemoryStream(RaceBalancingValues.GetBalancingFile($"{circuit}_{layout}_DesignData.xml")));
                // Takes the first element with this name anywhere in the file. A missing element
                // or a value that isn't a whole number throws and ends the build.
                int Tyre(string option) => int.Parse(race.Descendants(option).First().Value);
                var balance = venue.GetBalancingValues(layout);
                // IDs stay unique for up to ten layouts per circuit: circuit 4 with layout 1 gets
                // 42, and circuit 5 starts at 51. The length is converted from metres to miles, so
                // 5000 becomes 3.11.
                asset.Circuits.Add(new()
                {
                    ID = 10 * circuit + layout + 1,
                    Name = Text(1),
                    Country = Countries.Number(venue.Place.Country),
                    CircuitEnum = circuit,
                    Layout = layout,
                    Length =
                        MathF.Round(CircuitChecker.Prepare(data, layout).GetTrackPath().data.length / 1609.344f, 2),
                    LapTime = venue.Layouts[layout].LapTimeSeconds,
                    NumCorners = venue.Layouts[layout].Corners.Length,
                    T1 = Tyre("FirstTyreOption"),
                    T2 = Tyre("SecondTyreOption"),
                    T3 = Tyre("ThirdTyreOption"),
                    Climate = (int)venue.Place.Climate,
                    RainChance = (int)MathF.Round(100 * balance.rainChance),
                    Trait = balance.traitID ?? "",
                    Image = $"Track_{venue.Circuit}_{layout}",
                    Outline = $"Outline_{venue.Circuit}_{layout}",
                    Scene = $"{venue.Circuit}",
                    Bio = Text(2),
                    Tip = Text(3),
                    PWFSelectable = true,
                });
            }
            asset.PWFLayoutsDictionary.Add(new()
                { id = circuit, layouts = [.. Enumerable.Range(0, venue.Layouts.Length)] });
            asset.PWFCircuits.Add(new() { circuit = circuit, selected = circuit == 4, order = [circuit] });

            // Text(1) gives circuit 4 the key KRD_Circuits_10000104. The layout isn't part of the
            // key, so the layouts of a circuit share their name, bio and tip.
            string Text(int kind) => $"KRD_Circuits_1000{kind:00}{circuit:00}";
        }
        // Circuit 4 gets a second entry here. Its order holds -1, which can't be a circuit index
        // because those start at 0.
        asset.PWFCircuits.Add(new() { circuit = 4, mysteryTrack = true, order = [-1] });
        return asset;
    }
}

using System.Text.Json.Nodes;
using System.Xml.Linq;
using Career;
using VLTShared;
using Builder = VLTShared.CircuitBuilder;

namespace CareerTool;

/// <summary>The calendar's view of the circuits: read from their drawings and from what a race on them is told.</summary>
public static class Circuits
{
    private const int Moderate = 0, Cool = 1, Warm = 2, Dry = 3, Tropical = 4, Desert = 5;

    /// <summary>In the order of <see cref="Circuit.ECircuit"/>.</summary>
    private static readonly (string Country, int Climate)[] Places =
    [
        ("Belgium", Cool), ("China", Moderate), ("Canada", Cool), ("UK", Cool), ("Portugal", Warm), ("Italy", Moderate), ("SouthAfrica", Warm), ("Germany", Moderate),
        ("UnitedStates", Dry), ("Qatar", Desert), ("Brazil", Tropical), ("RussianFederation", Cool), ("Singapore", Tropical), ("Australia", Warm),
        ("Japan", Moderate), ("UnitedArabEmirates", Desert), ("Monaco", Warm), ("Netherlands", Cool), ("Bahrain", Desert), ("Mexico", Dry),
        ("NewZealand", Cool), ("Italy", Warm), ("France", Moderate), ("Germany", Moderate),
    ];

    public static CircuitDataAsset Build()
    {
        var asset = new CircuitDataAsset();
        var rain = JsonNode.Parse(File.ReadAllText(ContentFolder.Path("simulation", "Layouts.json")), documentOptions: new()
        {
            CommentHandling = System.Text.Json.JsonCommentHandling.Skip, AllowTrailingCommas = true,
        })!;
        for (var circuit = 0; circuit < Places.Length; circuit++)
        {
            var venue = Builder.Venue((Circuit.ECircuit)circuit);
            var data = Builder.Build(venue);
            for (var layout = 0; layout < venue.Layouts.Length; layout++)
            {
                var race = XDocument.Load(new MemoryStream(SimContent.GetFile($"{circuit}_{layout}_DesignData.xml")));
                int Tyre(string option) => int.Parse(race.Descendants(option).First().Value);
                var rows = rain[$"{(Circuit.ECircuit)circuit}"]!.AsArray();
                var row = rows[Math.Min(layout, rows.Count - 1)]!;
                asset.Circuits.Add(new()
                {
                    ID = 10 * circuit + layout + 1, Name = Text(1), Country = Countries.Number(Places[circuit].Country), CircuitEnum = circuit, Layout = layout,
                    Length = MathF.Round(CircuitCheck.Prepare(data, layout).GetTrackPath().data.length / 1609.344f, 2), LapTime = venue.Layouts[layout].LapTimeSeconds,
                    NumCorners = venue.Layouts[layout].Corners.Length, T1 = Tyre("FirstTyreOption"), T2 = Tyre("SecondTyreOption"), T3 = Tyre("ThirdTyreOption"),
                    Climate = Places[circuit].Climate, RainChance = (int)Math.Round(100 * ((double?)row["rainChance"] ?? 0)), Trait = (string?)row["traitID"] ?? "",
                    Image = $"Track_{(Circuit.ECircuit)circuit}_{layout}", Outline = $"Outline_{(Circuit.ECircuit)circuit}_{layout}", Scene = $"{(Circuit.ECircuit)circuit}",
                    Bio = Text(2), Tip = Text(3), PWFSelectable = true,
                });
            }
            asset.PWFLayoutsDictionary.Add(new() { id = circuit, layouts = [.. Enumerable.Range(0, venue.Layouts.Length)] });
            asset.PWFCircuits.Add(new() { circuit = circuit, selected = circuit == 4, order = [circuit] });

            string Text(int kind) => $"KRD_Circuits_1000{kind:00}{circuit:00}";
        }
        asset.PWFCircuits.Add(new() { circuit = 4, mysteryTrack = true, order = [-1] });
        return asset;
    }
}

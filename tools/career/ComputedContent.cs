/*
 * Computes the game's content and returns it as JSON texts in a dictionary. Files first builds the
 * objects that other builders need, then passes each result to Write, which serializes it at once
 * and lays it out through Lines. One TextSheet is handed to most of the builders, so they share
 * its state, and Finish is called on it after the last text is added.
 */
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>The content files that are computed from formulas.</summary>
public static class ComputedContent
{
    /// <summary>The text of each file, by its path in the content folder.</summary>
    public static Dictionary<string, string> Files()
    {
        var files = new Dictionary<string, string>();
        var authored = Path.Combine(ContentFolder.Root, "..", "tools", "career", "authored");
        var texts = new TextSheet("Career", File.ReadAllText(ContentFolder.Path("texts", "Career.csv")));
        // The cards come first because the ladder and the title data are both built from them.
        var cards = Cards.Build(authored, texts);
        var traits = new TraitTables(texts);
        var vehicles = Vehicles.Build(texts);
        var ladder = Ladder.Build(authored, cards, texts);

        Write("bundles/cardbalancedata/BalanceData", cards);
        Write("bundles/cardbalancedata/SeriesAndChampionshipData", ladder);
        Write("bundles/cardbalancedata/TitleBalanceData", Development.TitleBalance(texts));
        Write("bundles/cardbalancedata/PartsBalanceData", Development.Parts());
        Write("bundles/cardbalancedata/EngineerBalanceData", Development.Engineers(texts));
        Write("bundles/cardbalancedata/ProjectData", Development.Projects(texts));
        Write("bundles/cardbalancedata/SponsorsData", Development.Sponsors());
        Write("bundles/cardbalancedata/CosmeticRewards", Cosmetics.Career());
        Write("bundles/cardbalancedata/statsTraitsData", traits.StatsTexts);
        Write("bundles/cardbalancedata/raceTraitsData", traits.RaceTexts);
        Write("bundles/cardbalancedata/TrackTraits", TraitTables.Tracks(texts));
        Write("bundles/simbalancedata/RaceTraitsRedisData", traits.Race);
        Write("bundles/circuitdata/CircuitData", Circuits.Build());
        Write("bundles/tournamentdata/TournamentData", Rewards.Tournament());
        Write("bundles/eventdata/EventData", EventTables.Build(texts));
        Write("bundles/vehicledata/VehicleAndLiveryData", vehicles);
        foreach (var (name, database) in Vehicles.Databases()) Write($"bundles/{name}", database);
        // The livery catalogue takes its IDs from the vehicles built above, so that both files
        // list the same liveries.
        foreach (var (name, catalogue) in Cosmetics.Catalogues(texts, vehicles.liveryData.Select(l => l.ID))) Write($"bundles/cardimages/{name}", catalogue);
        foreach (var (key, value) in TitleData.Build(traits, texts, cards)) Write($"titledata/{key}", value);
        Write("dilemmas/Dilemmas", Dilemmas.Build(authored, texts));
        Write("store/Default", Shop.Default(texts));
        Write("store/DailyDeals", Shop.DailyDeals(texts));
        Write($"store/{ShopRules.EventStore}", Shop.OfEvents(texts));
        // Each string holds seven translations separated by |, from English to Russian, so a new
        // text needs the same number in the same order. The key ends with the text form of the
        // taste.
        foreach (var (taste, words) in new[]
        {
            (DriverTaste.Pay, "Wants good pay|Veut un bon salaire|Vuole guadagnare bene|Will gute Bezahlung|Quiere un buen sueldo|Quer um bom salário|Хочет хорошую зарплату"),
            (DriverTaste.Staff, "Wants plenty of staff|Veut beaucoup de personnel|Vuole tanto personale|Will viel Personal|Quiere mucho personal|Quer bastante pessoal|Хочет много персонала"),
            (DriverTaste.Freedom, "Wants a short contract|Veut un contrat court|Vuole un contratto breve|Will einen kurzen Vertrag|Quiere un contrato corto|Quer um contrato curto|Хочет короткий контракт"),
        }) texts.AddNamed($"DriverWants{taste}", words);
        // Finish receives the filled dictionary, so it must stay behind the last Write and the
        // last added text.
        return texts.Finish(files);

        // The parameter is an object so that the serializer goes by the runtime type of each
        // value. A name that is written twice keeps only the later text.
        void Write(string name, object value)
        {
            // Copying the options leaves the shared Json.Options unchanged. Null properties are
            // left out of the file, but null entries in a list remain.
            var options = new JsonSerializerOptions(Json.Options) { DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull };
            files[$"{name}.json"] = Lines(JsonSerializer.SerializeToNode(value, options)!);
        }
    }

    /// <summary>Writes one entry per line, so that a changed card or price is one changed line in Git.</summary>
    private static string Lines(JsonNode root)
    {
        var text = new StringBuilder();
        Append(root, 0);
        return text.Append('\n').ToString();

        void Append(JsonNode? node, int depth)
        {
            // Anything below depth 1 goes on a single line, as do plain values and arrays whose
            // first entry is a plain value, such as [1,2,3]. Only the first entry is checked. An
            // empty array gets past this test and is written as [] further down.
            if (depth > 1 || node is not (JsonObject or JsonArray) || node is JsonArray { Count: > 0 } list && list[0] is not (JsonObject or JsonArray))
            {
                text.Append(node?.ToJsonString(Json.Options) ?? "null");
                return;
            }
            var entries = node is JsonObject fields
                ? fields.Select(field => ($"{JsonSerializer.Serialize(field.Key)}: ", field.Value)).ToArray()
                : [.. ((JsonArray)node).Select(entry => ("", entry))];
            text.Append(node is JsonObject ? '{' : '[');
            for (var i = 0; i < entries.Length; i++)
            {
                text.Append(i == 0 ? "\n" : ",\n").Append(' ', 2 * (depth + 1)).Append(entries[i].Item1);
                // Entries of an array jump straight to depth 2, so each takes one line even if the
                // array is the root. Fields of an object go down one level, so an object inside
                // the root still gets a line per field.
                Append(entries[i].Value, node is JsonArray ? 2 : depth + 1);
            }
            if (entries.Length > 0) text.Append('\n').Append(' ', 2 * depth);
            text.Append(node is JsonObject ? '}' : ']');
        }
    }
}

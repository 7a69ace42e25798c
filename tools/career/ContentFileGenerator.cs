/*
 * Runs the content builders in order of their dependencies and returns the resulting JSON texts by
 * path. CreateFiles reads the hand-written texts and the translation sheet, lets the builders add
 * to that sheet, and stores each result through AddFile, which uses FormatAsLines for the layout.
 * Two steps close the run and depend on everything before them: the check for unused hand-written
 * texts, and the replacement of text keys in the finished files.
 */
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>The content files that are computed from formulas.</summary>
public static class ContentFileGenerator
{
    /// <summary>The folder with the hand-written files from which the content is generated.</summary>
    public static string AuthoredFolder => Path.Combine(ContentFolder.Root, "..", "tools", "career", "authored");

    /// <summary>The text of each file, by its path in the content folder.</summary>
    /// <exception cref="InvalidDataException">A hand-written file has a mistake. The message says where.</exception>
    public static Dictionary<string, string> CreateFiles(string authoredFolder)
    {
        var files = new Dictionary<string, string>();
        var authoredTexts = AuthoredTexts.Read(Path.Combine(authoredFolder, "texts"));
        // Career.csv comes from the content folder even if the caller passes another
        // authoredFolder. The sheet also gets authoredTexts, the same object that is checked for
        // unused texts at the end.
        var texts = new TranslationSheetBuilder("Career", File.ReadAllText(ContentFolder.Path("texts", "Career.csv")),
            authoredTexts);
        // Cards.Build reads drivers.csv from this folder and throws if the number of drivers
        // doesn't match the number of cards.
        var cards = Cards.Build(authoredFolder, texts);
        var dilemmas = DilemmaFileReader.Build(authoredFolder, texts);
        var traits = new TraitGenerator(texts);
        var vehicles = CarAndLiveryGenerator.Build(texts);
        // The ladder needs the finished cards, so it can't be built before them.
        var seriesAndChampionships = Ladder.Build(authoredFolder, cards, texts);

        AddFile("bundles/cardbalancedata/BalanceData", cards);
        AddFile("bundles/cardbalancedata/SeriesAndChampionshipData", seriesAndChampionships);
        AddFile("bundles/cardbalancedata/TitleBalanceData", Development.BuildGeneralCareerBalancing(texts));
        AddFile("bundles/cardbalancedata/PartsBalanceData", Development.Parts());
        AddFile("bundles/cardbalancedata/EngineerBalanceData", Development.BuildEngineers(texts));
        AddFile("bundles/cardbalancedata/ProjectData", Development.Projects(texts));
        AddFile("bundles/cardbalancedata/SponsorsData", Development.BuildSponsors());
        AddFile("bundles/cardbalancedata/CosmeticRewards", Cosmetics.BuildAchievementRewards());
        AddFile("bundles/cardbalancedata/statsTraitsData", traits.TextsOfStatsTraits);
        AddFile("bundles/cardbalancedata/raceTraitsData", traits.TextsOfRaceTraits);
        AddFile("bundles/cardbalancedata/TrackTraits", traits.CreateCircuitTypeTexts());
        AddFile("bundles/simbalancedata/RaceTraitsRedisData", traits.TraitsWithRaceEffects);
        AddFile("bundles/circuitdata/CircuitData", Circuits.Build());
        AddFile("bundles/tournamentdata/TournamentData", Rewards.Tournament());
        AddFile("bundles/eventdata/EventData", WeeklyRacingEventGenerator.Build(texts));
        AddFile("bundles/vehicledata/VehicleAndLiveryData", vehicles);
        foreach (var (name, database) in CarAndLiveryGenerator.CreateLiveryDesignFiles())
            AddFile($"bundles/{name}", database);
        // The IDs come from the vehicles object that was built above, so a new livery there also
        // appears in the catalogue.
        foreach (var (name, catalogue) in Cosmetics.BuildCatalogues(texts, vehicles.liveryData.Select(l => l.ID)))
            AddFile($"bundles/cardimages/{name}", catalogue);
        foreach (var (key, value) in TitleData.Build(traits, texts, cards)) AddFile($"titledata/{key}", value);
        AddFile("dilemmas/Dilemmas", dilemmas);
        AddFile("store/Default", ShopOffers.Default(texts));
        AddFile("store/DailyDeals", ShopOffers.DailyDeals(texts));
        AddFile($"store/{ShopRules.EventStoreId}", ShopOffers.CreateEventShop(texts));
        texts.AddConstant("DriverWantsPay");
        texts.AddConstant("DriverWantsStaff");
        texts.AddConstant("DriverWantsShortContract");
        // This has to follow all builders and AddConstant calls, because a text that is first used
        // later would still count as unused here.
        authoredTexts.ThrowIfAnyIsUnused();
        // The files are already serialized at this point, so the keys are replaced in their text
        // and not in the objects. A file added later would be missed.
        return texts.ReplaceTemporaryTextKeys(files);

        // The value is turned into text immediately, so changes to an object after this call don't
        // reach its file. Adding the same name again replaces the earlier file without an error.
        void AddFile(string name, object value)
        {
            var options = new JsonSerializerOptions(Json.Options)
                { DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull };
            files[$"{name}.json"] = FormatAsLines(JsonSerializer.SerializeToNode(value, options)!);
        }
    }

    /// <summary>Writes one entry per line, so that a changed card or price is one changed line in Git.</summary>
    private static string FormatAsLines(JsonNode root)
    {
        var text = new StringBuilder();
        Append(root, 0);
        // Line ends are written as \n and not taken from the platform, so the layout adds the same
        // ones on each system.
        return text.Append('\n').ToString();

        void Append(JsonNode? node, int depth)
        {
            // Stops splitting at depth 2, at plain values, and at arrays that begin with a plain
            // value or null. With the root {"A":[{"x":1},{"x":2}]}, A is opened at depth 1 and its
            // two objects get one line each.
            if (depth > 1 || node is not (JsonObject or JsonArray)
                || (node is JsonArray { Count: > 0 } list && list[0] is not (JsonObject or JsonArray)))
            {
                text.Append(node?.ToJsonString(Json.Options) ?? "null");
                return;
            }
            // Array entries get an empty prefix where object fields get their quoted key, so that
            // one loop can write both.
            var entries = node is JsonObject fields
                ? fields.Select(field => ($"{JsonSerializer.Serialize(field.Key)}: ", field.Value)).ToArray()
                : [.. ((JsonArray)node).Select(entry => ("", entry))];
            text.Append(node is JsonObject ? '{' : '[');
            for (var i = 0; i < entries.Length; i++)
            {
                text.Append(i == 0 ? "\n" : ",\n").Append(' ', 2 * (depth + 1)).Append(entries[i].Item1);
                // The 2 keeps each array entry on one line, whatever the depth of the array
                // itself.
                Append(entries[i].Value, node is JsonArray ? 2 : depth + 1);
            }
            // Without entries there is no line break, so an empty object or array stays {} or [].
            if (entries.Length > 0) text.Append('\n').Append(' ', 2 * depth);
            text.Append(node is JsonObject ? '}' : ']');
        }
    }
}

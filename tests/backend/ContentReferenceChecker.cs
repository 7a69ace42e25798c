/*
 * Compares IDs, icons and text keys in a folder of JSON and CSV game content and returns each
 * mismatch as a line of text. FindAllDanglingReferences collects the existing IDs with
 * ReadDistinctJsonValues, passes each set with the places that refer to it to
 * FindDanglingReferences, and adds the results of FindMissingTexts. Both helpers call
 * ReadValuesAtJsonPath, which filters the flat list of values that Read makes of a JSON file.
 * These lists stay in _valuesByFile for the life of the instance, because many places name the
 * same file. FindUnusedTexts is independent of them and searches code and content with patterns.
 * The two public methods may be called in any order.
 */
using System.Text;
using System.Text.Json;
using System.Text.RegularExpressions;
using Career;

namespace Tests;

/// <summary>
/// Finds references in the content to things that don't exist, and texts that are never shown. A path such as
/// <c>file list[].id</c> selects all values called <c>id</c> in that list. With <c>id+type</c>, it selects pairs
/// of values from the same entry. A * stands for any property or file name.
/// </summary>
public sealed partial class ContentReferenceChecker(string root)
{
    /// <summary>
    /// Text is the value that is looked up and printed. For a pair, it holds both texts with a +
    /// between them, and Line belongs to the field that comes first in the file.
    /// </summary>
    private sealed record Value(string Text, string File, int Line);

    /// <summary>
    /// A layout in the second race of the first championship has the parent paths
    /// "Championships[0].Races[1]." and "Championships[].Races[].". The first groups the fields of
    /// one object, the second is compared with the path of a place. Both end with a dot.
    /// </summary>
    private sealed record ContentValue(
        string ParentPathWithIndices,
        string ParentPathWithoutIndices,
        string Name,
        string Text,
        int Line);

    /// <summary>
    /// The first two are folders and need a file name and a space after them. The third already
    /// contains both, so the path inside the JSON follows it directly.
    /// </summary>
    private const string Cards = "bundles/cardbalancedata/",
        Title = "titledata/",
        EventDataFilePrefix = "bundles/eventdata/EventData ";

    /// <summary>
    /// The key is the path as ReadValuesAtJsonPath found it. Later changes to a file on disk aren't
    /// seen.
    /// </summary>
    private readonly Dictionary<string, List<ContentValue>> _valuesByFile = [];

    /// <summary>One line for each reference to something that doesn't exist, with its file, line and target.</summary>
    public IEnumerable<string> FindAllDanglingReferences()
    {
        // The places are merged into one set, so a trait exists if either file defines it.
        var traits = ReadDistinctJsonValues($"{Title}StatsTraits [].ID",
            "bundles/simbalancedata/RaceTraitsRedisData [].ID");
        var strategies = ReadDistinctJsonValues($"{Cards}BalanceData Strategies[].ID");
        var drivers = ReadDistinctJsonValues($"{Cards}BalanceData Drivers[].ID");
        var engines = ReadDistinctJsonValues($"{Cards}BalanceData Engines[].ID");
        var liveries = ReadDistinctJsonValues("bundles/vehicledata/VehicleAndLiveryData liveryData[].ID");
        var vehicles = ReadDistinctJsonValues("bundles/vehicledata/VehicleAndLiveryData vehicleData[].id");
        // Places that refer to a layout call these fields circuit and layout. The different names
        // don't matter, because only the joined texts are compared, with the circuit first in both
        // cases.
        var circuitLayouts = ReadDistinctJsonValues("bundles/circuitdata/CircuitData Circuits[].CircuitEnum+Layout");
        var championships = ReadDistinctJsonValues($"{Cards}SeriesAndChampionshipData Championships[].ID");
        var racePrizeTableIds = ReadDistinctJsonValues($"{Cards}SeriesAndChampionshipData PerRacePayments[].Id");
        var points = ReadDistinctJsonValues($"{Cards}SeriesAndChampionshipData PointsDistribution[].DistributionType");
        var rulesetIds = ReadDistinctJsonValues($"{Cards}TitleBalanceData Rulesets[].id");
        var logos = ReadDistinctJsonValues("bundles/cardimages/PlayerLogos *[].ID");
        var logoBackgrounds = ReadDistinctJsonValues("bundles/cardimages/PlayerLogoBackgrounds *[].ID");
        var banners = ReadDistinctJsonValues("bundles/cardimages/PlayerBanners *[].ID");
        var mottos = ReadDistinctJsonValues("bundles/cardimages/PlayerMottos *[].ID");
        // The number of the type keeps equal IDs apart: logo 5 doesn't make banner 5 exist. The
        // result has the form of a type+value pair in the content.
        HashSet<string> eventRewards =
        [
            .. PrefixIdsWithRewardType(EventRewardType.Motto, mottos),
            .. PrefixIdsWithRewardType(EventRewardType.Banner, banners),
            .. PrefixIdsWithRewardType(EventRewardType.Logo, logos),
            .. PrefixIdsWithRewardType(EventRewardType.LogoBackground, logoBackgrounds),
            .. PrefixIdsWithRewardType(EventRewardType.Livery, liveries)
        ];
        var nodes = ReadDistinctJsonValues($"{Title}CustomEngineBonuses [].ID");
        var cosmeticOfferIds = ReadDistinctJsonValues($"{Title}CosmeticCosts [].id");
        // Allows -1 as the parent of a project without requiring a project with that ID.
        var projects = ReadDistinctJsonValues($"{Cards}ProjectData Projects[].id").Append("-1").ToHashSet();
        // The name of an icon ends at the first space of its line. GetIconName reduces sprite
        // names in the content to the same form.
        var icons = File.ReadLines(Path.Combine(root, "ui", "icons.txt")).Select(line => line.Split(' ')[0])
            .ToHashSet();

        // All checks run before the method returns, since the results are copied into a list. For
        // prizes of ladders, money and tokens are mapped to one extra name, which is added to the
        // existing ones, so they pass without an ID. Prizes of leaderboards have no such
        // exception.
        return
        [
            .. FindDanglingReferences("trait", traits, $"{Cards}BalanceData Drivers[].TraitIds[]",
                $"{Cards}BalanceData Strategies[].TraitID", $"{Cards}BalanceData Engines[].Traits[]",
                $"{Title}CustomEngineBonuses [].Trait"),
            .. FindDanglingReferences("strategy", strategies, $"{Title}GMAVotesList [].StratIds[]",
                $"{Title}TutorialSimTeams [].team.Strategies[].ItemId",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car1_Strategy",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car2_Strategy",
                $"{EventDataFilePrefix}EventsTeamsData[].strategyCar1",
                $"{EventDataFilePrefix}EventsTeamsData[].strategyCar2"),
            .. FindDanglingReferences("driver", drivers, $"{Title}TutorialSimTeams [].team.Drivers[].ItemId",
                $"{Title}RemovedDrivers [].DriverIds[]", $"{EventDataFilePrefix}EventsTeamsData[].driversCar1[]",
                $"{EventDataFilePrefix}EventsTeamsData[].driversCar2[]"),
            .. FindDanglingReferences("engine", engines, $"{Title}TutorialSimTeams [].team.Engines[].ItemId",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car1_Engine",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car2_Engine"),
            .. FindDanglingReferences("card", [.. drivers, .. strategies, .. engines],
                $"{Cards}SeriesAndChampionshipData SeriesAwards[].Items[]", $"{Title}TutorialData Data[].itemIds[]",
                $"{Title}TutorialData Data[].optionData[].itemIds[]"),
            .. FindDanglingReferences("livery", liveries, $"{Cards}SeriesAndChampionshipData Series[].Liveries[]",
                "bundles/vehicledata/VehicleAndLiveryData vehicleData[].defaultLiveryID", "store/* [].Details.B.Li[]",
                $"{EventDataFilePrefix}EventsTeamsData[].liveryID", $"{Title}TournamentShortStore [].liveryID",
                $"{Title}TournamentLongStore [].liveryID"),
            .. FindDanglingReferences("car", vehicles,
                "bundles/vehicledata/VehicleAndLiveryData liveryData[].VehicleID",
                "bundles/vehicledata/VehicleAndLiveryData championshipFilters[].vehiclesIDs[]",
                "store/* [].Details.B.Ve[]"),
            .. FindDanglingReferences("layout", circuitLayouts,
                $"{Cards}SeriesAndChampionshipData Championships[].Races[].circuit+layout",
                $"{Title}TournamentRoster [].races[].circuit+layout",
                "bundles/circuitdata/CircuitData PWFCircuits[].circuit+layout",
                $"{EventDataFilePrefix}EventsChampionshipData[].races[].circuit+layout"),
            .. FindDanglingReferences("championship", championships,
                $"{Cards}SeriesAndChampionshipData Series[].Championships[]",
                $"{Cards}SeriesAndChampionshipData Series[].PromotionChampionship",
                $"{Title}TutorialSimTeams [].championshipID"),
            .. FindDanglingReferences("payment", racePrizeTableIds,
                $"{Cards}SeriesAndChampionshipData Championships[].PerRacePaymentID",
                $"{Cards}SeriesAndChampionshipData Series[].ExPerRacePayment"),
            .. FindDanglingReferences("table of points", points,
                $"{Cards}SeriesAndChampionshipData Championships[].PointsDist",
                $"{Cards}SeriesAndChampionshipData Series[].ExPointsDist",
                $"{Title}TournamentRoster [].pointsDistribution"),
            .. FindDanglingReferences("set of rules", rulesetIds,
                $"{Cards}SeriesAndChampionshipData Championships[].Ruleset",
                $"{Cards}SeriesAndChampionshipData Series[].Ruleset", $"{Title}TournamentRoster [].ruleset",
                $"{EventDataFilePrefix}EventsChampionshipData[].ruleset"),
            .. FindDanglingReferences("car type",
                ReadDistinctJsonValues("bundles/vehicledata/VehicleAndLiveryData championshipFilters[].name"),
                $"{Cards}SeriesAndChampionshipData Championships[].CarType",
                $"{EventDataFilePrefix}EventsChampionshipData[].carType",
                $"{EventDataFilePrefix}EventsTeamsData[].carType"),
            .. FindDanglingReferences("event team",
                ReadDistinctJsonValues($"{EventDataFilePrefix}EventsTeamsData[].teamID"),
                $"{EventDataFilePrefix}EventsChampionshipData[].teamIds[]"),
            .. FindDanglingReferences("table of event prizes", GetEventRewardTables(),
                $"{EventDataFilePrefix}EventsChampionshipData[].rewardStructure+rewardID"),
            .. FindDanglingReferences("event prize", eventRewards,
                $"{EventDataFilePrefix}LeaderboardRewards[].brackets[].rewards[].type+value"),
            .. FindDanglingReferences("event prize", [.. eventRewards, ""],
                prize => IsMoneyOrTokens(prize) ? "" : prize,
                $"{EventDataFilePrefix}LadderRewards[].levels[].rewardType+value"),
            .. FindDanglingReferences("logo", logos, $"{Cards}SeriesAndChampionshipData Series[].Logos[]",
                "store/* [].Details.B.Lo[]"),
            .. FindDanglingReferences("background", logoBackgrounds,
                $"{Cards}SeriesAndChampionshipData Series[].LogoBackgrounds[]", "store/* [].Details.B.Bg[]"),
            .. FindDanglingReferences("banner", banners, $"{Cards}SeriesAndChampionshipData Series[].Banners[]",
                "store/* [].Details.B.Ba[]"),
            .. FindDanglingReferences("motto", mottos, $"{Cards}SeriesAndChampionshipData Series[].Mottos[]",
                "store/* [].Details.B.Mo[]"),
            .. FindDanglingReferences("prize", GetPossibleRewards(logos, mottos, banners),
                $"{Title}SeasonPassData [].*[][].reward.rewardType+rewardItemID",
                $"{Title}DailyLoginRewards data.*[].reward.rewardType+rewardItemID"),
            .. FindDanglingReferences("engine node", nodes, $"{Title}CustomEngineTechTree [].Cols[][].ID"),
            .. FindDanglingReferences("tournament offer", cosmeticOfferIds,
                $"{Title}TournamentShortStore [].cosmeticIDs[]", $"{Title}TournamentLongStore [].cosmeticIDs[]"),
            .. FindDanglingReferences("project", projects, $"{Cards}ProjectData Projects[].parent"),
            .. FindDanglingReferences("icon", icons, GetIconName, $"{Cards}statsTraitsData [].I",
                $"{Cards}raceTraitsData [].I", $"{Cards}TrackTraits *.I", $"{Cards}ProjectData Projects[].icon",
                $"{Cards}EngineerBalanceData bonuses[].icon", $"{EventDataFilePrefix}EventsLocalData[].logo"),
            .. FindMissingTexts(),
        ];
    }

    /// <summary>
    /// The format D gives the number of the enum member. With the number 2 and the ID 7, the result
    /// is "2+7", which matches content that stores the type as a number.
    /// </summary>
    private static IEnumerable<string> PrefixIdsWithRewardType<T>(T kind, IEnumerable<string> ids)
        where T : struct, Enum => ids.Select(id => $"{kind:D}+{id}");

    /// <summary>
    /// Expects a pair such as "4+500" and parses the part before the plus, which may be a number or
    /// a name of the enum. Without a plus, the range is invalid and throws, so both fields must be
    /// present in the entry.
    /// </summary>
    private static bool IsMoneyOrTokens(string prize) =>
        Enum.Parse<EventRewardType>(prize[..prize.IndexOf('+')]) is EventRewardType.Cash
            or EventRewardType.PaddockTokens;

    /// <summary>The reward tables of events, each as its kind and ID.</summary>
    private HashSet<string> GetEventRewardTables() =>
    [
        .. PrefixIdsWithRewardType(EventRewardStructureType.Ladder,
            ReadDistinctJsonValues($"{EventDataFilePrefix}LadderRewards[].id")),
        .. PrefixIdsWithRewardType(EventRewardStructureType.Leaderboard,
            ReadDistinctJsonValues($"{EventDataFilePrefix}LeaderboardRewards[].id")),
        .. PrefixIdsWithRewardType(EventRewardStructureType.Store,
            ReadDistinctJsonValues($"{EventDataFilePrefix}StoreRewards[].id")),
    ];

    /// <summary>
    /// The limit itself is still reserved: a key that ends in 20000000 is skipped, and one that
    /// ends in 20000001 is checked.
    /// </summary>
    private const int LastReservedTextKeyNumber = 20_000_000;

    /// <summary>
    /// One line for each text that neither the code nor the content uses. Two groups aren't
    /// checked: news and posts, because they are chosen by topic, and keys up to
    /// <see cref="LastReservedTextKeyNumber"/>, because data that is published later may use them.
    /// </summary>
    public IEnumerable<string> FindUnusedTexts()
    {
        // Expects these folders next to the content folder. The tests aren't searched, so a
        // mention there doesn't count as a use.
        var code = new[] { "backend", "client", "server", "shared", "tools" }
            .SelectMany(folder =>
                Directory.GetFiles(Path.Combine(root, "..", folder), "*.cs", SearchOption.AllDirectories));
        var contentFiles = Directory.GetFiles(root, "*.json", SearchOption.AllDirectories);
        // Content can name a text without the prefix that code uses. The word Win in a JSON file
        // is stored as Texts.Win, so that one lookup in IsUnused covers both sources. Keys stay as
        // they are.
        HashSet<string> usedNames =
        [
            .. FindMatches(code, TextKeyReferencePattern),
            .. FindMatches(contentFiles, WordPattern).Select(word => word.StartsWith("KRD_") ? word : $"Texts.{word}")
        ];
        // Deferred: sheets are read while the caller enumerates, after usedNames is complete.
        // Lines that don't start with a key are skipped. Commas inside a text do no harm, because
        // only the first two columns are used.
        return Directory.GetFiles(Path.Combine(root, "texts"), "*.csv").Where(sheet =>
                Path.GetFileNameWithoutExtension(sheet) is not ("News" or "Posts"))
            .SelectMany(sheet => File.ReadLines(sheet).Where(line => line.StartsWith("KRD_"))
                .Select(line => line.Split(',')).Where(IsUnused)
                .Select(row => $"content/texts/{Path.GetFileName(sheet)}: nothing shows {row[0]} {row[1]}"));

        // For KRD_Menu_20000005, the parsed number is 20000005. The part after the last underscore
        // must be a number that fits an int, or the call throws. A text counts as used if either
        // its key or its name is found.
        bool IsUnused(string[] row) => int.Parse(row[0][(row[0].LastIndexOf('_') + 1)..]) > LastReservedTextKeyNumber
            && !usedNames.Contains(row[0]) && !usedNames.Contains($"Texts.{row[1]}");

        static IEnumerable<string> FindMatches(IEnumerable<string> files, Regex kind) =>
            files.SelectMany(file => kind.Matches(File.ReadAllText(file)).Select(match => match.Value));
    }

    /// <summary>
    /// Finds both ways to name a text in code. The word boundary excludes longer identifiers, such
    /// as MyTexts.Win.
    /// </summary>
    [GeneratedRegex(@"\bTexts\.\w+|\bKRD_\w+")]
    private static partial Regex TextKeyReferencePattern { get; }

    /// <summary>
    /// An underscore is a word character, so a whole key is one match and can be recognized by its
    /// start.
    /// </summary>
    [GeneratedRegex(@"\w+")]
    private static partial Regex WordPattern { get; }

    /// <summary>The icon in a sprite's name: "overtake" for "Cards-Trait_overtake".</summary>
    private static string GetIconName(string sprite) => sprite[(sprite.LastIndexOfAny(['-', '_']) + 1)..];

    /// <summary>
    /// All rewards that the content may use, as "type+ID". Only
    /// cosmetics have an ID; money and materials are just "type+".
    /// </summary>
    private static HashSet<string> GetPossibleRewards(HashSet<string> logos, HashSet<string> mottos,
        HashSet<string> banners)
    {
        // Every type starts as its number and a plus, which is what a pair looks like when the
        // item is left blank. Add then replaces the entries of the cosmetic types.
        var possibleRewardKeys =
            Enum.GetValues<GlobalPlayerReward.RewardType>().Select(type => $"{(int)type}+").ToHashSet();
        Add(GlobalPlayerReward.RewardType.Logo, logos);
        Add(GlobalPlayerReward.RewardType.Motto, mottos);
        Add(GlobalPlayerReward.RewardType.Banner, banners);
        return possibleRewardKeys;

        void Add(GlobalPlayerReward.RewardType type, HashSet<string> ids)
        {
            // If this entry stayed, a logo without an ID would be accepted. With no IDs at all,
            // every reward of the type is reported.
            possibleRewardKeys.Remove($"{(int)type}+");
            possibleRewardKeys.UnionWith(PrefixIdsWithRewardType(type, ids));
        }
    }

    /// <summary>
    /// Narrower than TextKeyReferencePattern: the key must end after its digits, so KRD_Menu_12
    /// matches and KRD_Menu_12b doesn't.
    /// </summary>
    [GeneratedRegex(@"\bKRD_[A-Za-z]+_\d+\b")]
    private static partial Regex TextKeyPattern { get; }

    /// <summary>
    /// Goes through the raw text of all JSON files, not just those that a place names, and so finds
    /// keys inside longer strings too.
    /// </summary>
    private IEnumerable<string> FindMissingTexts()
    {
        // Includes the sheets of news and posts, because content may refer to their keys as well.
        var existingKeys = Directory.GetFiles(Path.Combine(root, "texts"), "*.csv").SelectMany(File.ReadLines)
            .Select(line => line.Split(',')[0]).ToHashSet();
        // Ordinal order keeps the report the same on each run, whatever order the file system
        // returns.
        foreach (var path in Directory.GetFiles(root, "*.json", SearchOption.AllDirectories)
            .Order(StringComparer.Ordinal))
        {
            var lineNumber = 0;
            foreach (var text in File.ReadLines(path))
            {
                lineNumber++;
                // Repeats are dropped within a line only, so each line that names a missing key is
                // reported.
                foreach (var key in TextKeyPattern.Matches(text).Select(match => match.Value)
                    .Where(key => !existingKeys.Contains(key)).Distinct())
                    yield return $"content/{Path.GetRelativePath(root, path)}:{lineNumber}: text {key} doesn't exist";
            }
        }
    }

    private IEnumerable<string> FindDanglingReferences(string targetKind, HashSet<string> existingNames,
        params string[] places) =>
        FindDanglingReferences(targetKind, existingNames, text => text, places);

    /// <summary>
    /// getName converts a value before the lookup, such as a sprite to its icon. The message prints
    /// the value unconverted, so that a search in the content finds it.
    /// </summary>
    private IEnumerable<string> FindDanglingReferences(string targetKind, HashSet<string> existingNames,
        Func<string, string> getName, params string[] places) =>
        places.SelectMany(ReadValuesAtJsonPath).Where(value => !existingNames.Contains(getName(value.Text)))
            .Select(value => $"content/{value.File}:{value.Line}: {targetKind} {value.Text} doesn't exist");

    /// <summary>
    /// Positions and duplicates are dropped, because the set only has to answer whether a name
    /// exists.
    /// </summary>
    private HashSet<string> ReadDistinctJsonValues(params string[] places) =>
        [.. places.SelectMany(ReadValuesAtJsonPath).Select(value => value.Text)];

    private IEnumerable<Value> ReadValuesAtJsonPath(string place)
    {
        // The first space separates the file from the path, so a file name in a place can't
        // contain spaces.
        var spaceIndex = place.IndexOf(' ');
        var file = place[..spaceIndex];
        var path = place[(spaceIndex + 1)..];
        // What follows the last dot names the fields. In "Data[].itemIds[]", the field is
        // "itemIds[]", the name that Read gives to the items of a plain list.
        var fields = path[(path.LastIndexOf('.') + 1)..].Split('+');
        // The part up to and including the last dot must match the whole parent path. A * stands
        // for one property name, as it can't match a dot or an opening bracket: "*[]." matches
        // "logos[]." but not "a.logos[].".
        var entry = new Regex($"^{Regex.Escape(path[..(path.LastIndexOf('.') + 1)]).Replace("\\*", "[^.\\[]+")}$");
        foreach (var foundFile in Directory.GetFiles(root, $"{file}.json").Order(StringComparer.Ordinal))
        {
            var name = Path.GetRelativePath(root, foundFile);
            var jsonValues = Read(foundFile).Where(jsonValue =>
                fields.Contains(jsonValue.Name) && entry.IsMatch(jsonValue.ParentPathWithoutIndices));
            // A single field gives one result per value, since the items of a plain list share a
            // parent and would otherwise be joined. Several fields are grouped by parent with
            // indices, then sorted as the place lists them. If a field is absent or null, the
            // result is just the other text, without a plus.
            foreach (var value in fields.Length == 1
                ? jsonValues.Select(jsonValue => new[] { jsonValue })
                : jsonValues.GroupBy(jsonValue => jsonValue.ParentPathWithIndices).Select(group => group.ToArray()))
                yield return new(
                    string.Join('+',
                        value.OrderBy(jsonValue => Array.IndexOf(fields, jsonValue.Name))
                            .Select(jsonValue => jsonValue.Text)), name, value[0].Line);
        }
    }

    /// <summary>
    /// Reads all values of a JSON file. For each value, stores the path of the object that
    /// contains it, the same path without list indices, and the line number.
    /// </summary>
    private List<ContentValue> Read(string file)
    {
        if (_valuesByFile.TryGetValue(file, out var jsonValues)) return jsonValues;
        jsonValues = _valuesByFile[file] = [];
        var bytes = File.ReadAllBytes(file);
        // scannedByteCount only moves forward, so line breaks are counted in one pass over the
        // file, however many values it has.
        var (lineNumber, scannedByteCount) = (1, 0);
        var reader = new Utf8JsonReader(bytes,
            new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        // The JSON objects and lists that contain the next value.
        // Count is the number of values already read from a list.
        var parents = new Stack<(string Name, bool List, int Count)>();
        // Holds the latest property name until its value or container arrives. Step returns it
        // when the parent isn't a list.
        var propertyName = "";
        while (reader.Read())
        {
            switch (reader.TokenType)
            {
                case JsonTokenType.PropertyName:
                    propertyName = reader.GetString()!;
                    break;
                case JsonTokenType.StartObject or JsonTokenType.StartArray:
                    // Step has to run before the push, because it reads and updates the parent on
                    // top of the stack.
                    parents.Push((Step(), reader.TokenType == JsonTokenType.StartArray, 0));
                    break;
                case JsonTokenType.EndObject or JsonTokenType.EndArray:
                    parents.Pop();
                    break;
                default:
                    for (; scannedByteCount < reader.TokenStartIndex; scannedByteCount++)
                        if (bytes[scannedByteCount] == '\n')
                            lineNumber++;
                    var inList = parents.TryPeek(out var container) && container.List;
                    // Also called for a null, which is dropped below, so that later items of a
                    // list keep their true index.
                    var name = Step();
                    // Numbers, true and false are taken as spelled in the file. An ID therefore
                    // matches whether it is stored as 5 or as "5".
                    var text = reader.TokenType == JsonTokenType.String
                        ? reader.GetString()!
                        : Encoding.UTF8.GetString(reader.ValueSpan);
                    // Null means no reference: it isn't stored, so no check reports it.
                    if (reader.TokenType == JsonTokenType.Null) break;
                    // Treats the values of a simple list, such as [1, 2],
                    // as values of the object that contains the list.
                    var steps = parents.Reverse().Select(step => step.Name).Skip(1).ToList();
                    // For a value in Drivers[0].TraitIds, the steps are Drivers, [0] and TraitIds.
                    // The name becomes "TraitIds[]" and the parent "Drivers[0].". A list at the
                    // root leaves no steps, so its values are named by their index.
                    if (inList && steps.Count > 0)
                    {
                        name = RemoveIndices(steps[^1]) + "[]";
                        steps.RemoveAt(steps.Count - 1);
                    }
                    // Indices are attached without a dot and properties with one. Series, [2],
                    // Races and [0] become "Series[2].Races[0].".
                    var entry = string.Concat(steps.Select(step => step.StartsWith('[') ? step : "." + step))
                        .TrimStart('.') + ".";
                    // A value directly in the root gets the path that a place without a dot is
                    // compared with.
                    jsonValues.Add(new(entry, entry == "." ? "" : RemoveIndices(entry), name, text, lineNumber));
                    break;
            }
        }
        return jsonValues;

        string Step()
        {
            // Replaces the list on the stack with a copy whose count is one higher, and returns
            // the old count as the index. The first item is [0].
            if (!parents.TryPeek(out var parent) || !parent.List) return propertyName;
            parents.Pop();
            parents.Push(parent with { Count = parent.Count + 1 });
            return $"[{parent.Count}]";
        }
    }

    /// <summary>
    /// Makes "Drivers[12]." and "Drivers[3]." the same path, so that one place selects from all
    /// items of a list.
    /// </summary>
    private static string RemoveIndices(string path) => Regex.Replace(path, @"\[\d+\]", "[]");
}

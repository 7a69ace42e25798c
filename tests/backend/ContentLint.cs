/*
 * Checks a folder of JSON and CSV game content and returns each problem as a line of text.
 * DeadReferences gathers sets of known IDs with Names, compares the values at other places with
 * them through Check, and adds the missing text keys from DeadTexts. Names and Check both get
 * their values from Values, which picks them out of the flat list that Read makes of a JSON file.
 * Read keeps these lists in _files, so a file named by many places is parsed once per instance.
 * UnseenTexts works apart from this: it searches code and content as plain text.
 */
using System.Text;
using System.Text.Json;
using System.Text.RegularExpressions;
using Career;

namespace Tests;

/// <summary>
/// Finds references in the content to things that don't exist, and texts that nothing
/// shows. Values are found by paths such as <c>file path[].to.value</c>. Several
/// fields of an entry, joined by +, make one name; * stands for any property.
/// </summary>
public sealed partial class ContentLint(string root)
{
    private sealed record Value(string Text, string File, int Line);
    /// <summary>
    /// One value of a JSON file. The second trait of the first driver has the Entry "Drivers[0].",
    /// the Path "Drivers[]." and the Name "TraitIds[]". Places are matched against Path, while
    /// Entry keeps the items of a list apart.
    /// </summary>
    private sealed record Leaf(string Entry, string Path, string Name, string Text, int Line);

    /// <summary>
    /// Cards and Title are folders, so a file name and a space must follow them. Events already
    /// ends with the space that Values splits at, so a path follows directly.
    /// </summary>
    private const string Cards = "bundles/cardbalancedata/", Title = "titledata/", Events = "bundles/eventdata/EventData ";

    /// <summary>
    /// Filled by Read, with the path of the file as the key. A file that changes after its first
    /// read isn't read again by this instance.
    /// </summary>
    private readonly Dictionary<string, List<Leaf>> _files = [];

    /// <summary>One line for each reference to something that doesn't exist, with its file, line and target.</summary>
    public IEnumerable<string> DeadReferences()
    {
        var traits = Names($"{Title}StatsTraits [].ID", "bundles/simbalancedata/RaceTraitsRedisData [].ID");
        var strategies = Names($"{Cards}BalanceData Strategies[].ID");
        var drivers = Names($"{Cards}BalanceData Drivers[].ID");
        var engines = Names($"{Cards}BalanceData Engines[].ID");
        var liveries = Names("bundles/vehicledata/VehicleAndLiveryData liveryData[].ID");
        var vehicles = Names("bundles/vehicledata/VehicleAndLiveryData vehicleData[].id");
        var venues = Names("bundles/circuitdata/CircuitData Circuits[].CircuitEnum+Layout");
        var championships = Names($"{Cards}SeriesAndChampionshipData Championships[].ID");
        var payments = Names($"{Cards}SeriesAndChampionshipData PerRacePayments[].Id");
        var points = Names($"{Cards}SeriesAndChampionshipData PointsDistribution[].DistributionType");
        var rules = Names($"{Cards}TitleBalanceData Rulesets[].id");
        var logos = Names("bundles/cardimages/PlayerLogos *[].ID");
        var grounds = Names("bundles/cardimages/PlayerLogoBackgrounds *[].ID");
        var banners = Names("bundles/cardimages/PlayerBanners *[].ID");
        var mottos = Names("bundles/cardimages/PlayerMottos *[].ID");
        // IDs of different kinds may be equal, so each carries the number of its kind. If Motto
        // had the number 3, motto 12 would be "3+12", as type+value gives it for a prize.
        HashSet<string> looks = [.. Of(EventRewardType.Motto, mottos), .. Of(EventRewardType.Banner, banners), .. Of(EventRewardType.Logo, logos),
            .. Of(EventRewardType.LogoBackground, grounds), .. Of(EventRewardType.Livery, liveries)];
        var nodes = Names($"{Title}CustomEngineBonuses [].ID");
        var offers = Names($"{Title}CosmeticCosts [].id");
        // A project with the parent -1 passes the check, although no project needs that ID.
        var projects = Names($"{Cards}ProjectData Projects[].id").Append("-1").ToHashSet();
        var icons = File.ReadLines(Path.Combine(root, "ui", "icons.txt")).Select(line => line.Split(' ')[0]).ToHashSet();

        // The list is complete before it is returned, so a file that can't be read fails here and
        // not in the caller's loop. Prizes of ladders that are sums have no item to look up, so
        // their read function maps them to one extra name that is added to the known ones.
        return
        [
            .. Check("trait", traits, $"{Cards}BalanceData Drivers[].TraitIds[]", $"{Cards}BalanceData Strategies[].TraitID",
                $"{Cards}BalanceData Engines[].Traits[]", $"{Title}CustomEngineBonuses [].Trait"),
            .. Check("strategy", strategies, $"{Title}GMAVotesList [].StratIds[]", $"{Title}TutorialSimTeams [].team.Strategies[].ItemId",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car1_Strategy", $"{Cards}TitleBalanceData ValidationDefaultCards.Car2_Strategy",
                $"{Events}EventsTeamsData[].strategyCar1", $"{Events}EventsTeamsData[].strategyCar2"),
            .. Check("driver", drivers, $"{Title}TutorialSimTeams [].team.Drivers[].ItemId", $"{Title}RemovedDrivers [].DriverIds[]",
                $"{Events}EventsTeamsData[].driversCar1[]", $"{Events}EventsTeamsData[].driversCar2[]"),
            .. Check("engine", engines, $"{Title}TutorialSimTeams [].team.Engines[].ItemId",
                $"{Cards}TitleBalanceData ValidationDefaultCards.Car1_Engine", $"{Cards}TitleBalanceData ValidationDefaultCards.Car2_Engine"),
            .. Check("card", [.. drivers, .. strategies, .. engines], $"{Cards}SeriesAndChampionshipData SeriesAwards[].Items[]",
                $"{Title}TutorialData Data[].itemIds[]", $"{Title}TutorialData Data[].optionData[].itemIds[]"),
            .. Check("livery", liveries, $"{Cards}SeriesAndChampionshipData Series[].Liveries[]",
                "bundles/vehicledata/VehicleAndLiveryData vehicleData[].defaultLiveryID", "store/* [].Details.B.Li[]", $"{Events}EventsTeamsData[].liveryID",
                $"{Title}TournamentShortStore [].liveryID", $"{Title}TournamentLongStore [].liveryID"),
            .. Check("car", vehicles, "bundles/vehicledata/VehicleAndLiveryData liveryData[].VehicleID",
                "bundles/vehicledata/VehicleAndLiveryData championshipFilters[].vehiclesIDs[]", "store/* [].Details.B.Ve[]"),
            .. Check("layout", venues, $"{Cards}SeriesAndChampionshipData Championships[].Races[].circuit+layout",
                $"{Title}TournamentRoster [].races[].circuit+layout", "bundles/circuitdata/CircuitData PWFCircuits[].circuit+layout",
                $"{Events}EventsChampionshipData[].races[].circuit+layout"),
            .. Check("championship", championships, $"{Cards}SeriesAndChampionshipData Series[].Championships[]",
                $"{Cards}SeriesAndChampionshipData Series[].PromotionChampionship", $"{Title}TutorialSimTeams [].championshipID"),
            .. Check("payment", payments, $"{Cards}SeriesAndChampionshipData Championships[].PerRacePaymentID",
                $"{Cards}SeriesAndChampionshipData Series[].ExPerRacePayment"),
            .. Check("table of points", points, $"{Cards}SeriesAndChampionshipData Championships[].PointsDist",
                $"{Cards}SeriesAndChampionshipData Series[].ExPointsDist", $"{Title}TournamentRoster [].pointsDistribution"),
            .. Check("set of rules", rules, $"{Cards}SeriesAndChampionshipData Championships[].Ruleset",
                $"{Cards}SeriesAndChampionshipData Series[].Ruleset", $"{Title}TournamentRoster [].ruleset", $"{Events}EventsChampionshipData[].ruleset"),
            .. Check("car type", Names("bundles/vehicledata/VehicleAndLiveryData championshipFilters[].name"),
                $"{Cards}SeriesAndChampionshipData Championships[].CarType", $"{Events}EventsChampionshipData[].carType", $"{Events}EventsTeamsData[].carType"),
            .. Check("event team", Names($"{Events}EventsTeamsData[].teamID"), $"{Events}EventsChampionshipData[].teamIds[]"),
            .. Check("table of event prizes", EventTables(), $"{Events}EventsChampionshipData[].rewardStructure+rewardID"),
            .. Check("event prize", looks, $"{Events}LeaderboardRewards[].brackets[].rewards[].type+value"),
            .. Check("event prize", [.. looks, ""], prize => IsSum(prize) ? "" : prize, $"{Events}LadderRewards[].levels[].rewardType+value"),
            .. Check("logo", logos, $"{Cards}SeriesAndChampionshipData Series[].Logos[]", "store/* [].Details.B.Lo[]"),
            .. Check("background", grounds, $"{Cards}SeriesAndChampionshipData Series[].LogoBackgrounds[]", "store/* [].Details.B.Bg[]"),
            .. Check("banner", banners, $"{Cards}SeriesAndChampionshipData Series[].Banners[]", "store/* [].Details.B.Ba[]"),
            .. Check("motto", mottos, $"{Cards}SeriesAndChampionshipData Series[].Mottos[]", "store/* [].Details.B.Mo[]"),
            .. Check("prize", Prizes(logos, mottos, banners), $"{Title}SeasonPassData [].*[][].reward.rewardType+rewardItemID",
                $"{Title}DailyLoginRewards data.*[].reward.rewardType+rewardItemID"),
            .. Check("engine node", nodes, $"{Title}CustomEngineTechTree [].Cols[][].ID"),
            .. Check("tournament offer", offers, $"{Title}TournamentShortStore [].cosmeticIDs[]", $"{Title}TournamentLongStore [].cosmeticIDs[]"),
            .. Check("project", projects, $"{Cards}ProjectData Projects[].parent"),
            .. Check("icon", icons, Picture, $"{Cards}statsTraitsData [].I", $"{Cards}raceTraitsData [].I", $"{Cards}TrackTraits *.I",
                $"{Cards}ProjectData Projects[].icon", $"{Cards}EngineerBalanceData bonuses[].icon", $"{Events}EventsLocalData[].logo"),
            .. DeadTexts(),
        ];
    }

    /// <summary>
    /// D writes the number of an enum member, not its name, so a kind matches only if the content
    /// stores it as a number: kind 2 with ID 7 gives "2+7".
    /// </summary>
    private static IEnumerable<string> Of<T>(T kind, IEnumerable<string> ids) where T : struct, Enum => ids.Select(id => $"{kind:D}+{id}");

    /// <summary>
    /// Takes the kind before the plus, such as 4 in "4+500". Enum.Parse accepts digits as well as
    /// names and throws on other text. The plus must be there, so the entry needs both fields.
    /// </summary>
    private static bool IsSum(string prize) => Enum.Parse<EventRewardType>(prize[..prize.IndexOf('+')]) is EventRewardType.Cash or EventRewardType.PaddockTokens;

    /// <summary>The reward tables of events, each as its kind and ID.</summary>
    private HashSet<string> EventTables() =>
    [
        .. Of(EventRewardStructureType.Ladder, Names($"{Events}LadderRewards[].id")),
        .. Of(EventRewardStructureType.Leaderboard, Names($"{Events}LeaderboardRewards[].id")),
        .. Of(EventRewardStructureType.Store, Names($"{Events}StoreRewards[].id")),
    ];

    private const int OwnTexts = 20_000_000;

    /// <summary>
    /// One line for each text that neither code nor content names. News and posts are left out, because they are chosen
    /// by their topic, and so are keys up to <see cref="OwnTexts"/>, because data that is published later may use them.
    /// </summary>
    public IEnumerable<string> UnseenTexts()
    {
        // The folders of code lie next to root. Tests aren't among them, so a text that only a
        // test names still counts as unseen.
        var code = new[] { "backend", "client", "server", "shared", "tools" }
            .SelectMany(folder => Directory.GetFiles(Path.Combine(root, "..", folder), "*.cs", SearchOption.AllDirectories));
        var content = Directory.GetFiles(root, "*.json", SearchOption.AllDirectories);
        // Brings both sources into one form. Code names a text by its key or as Texts.Win, while
        // content may hold just Win, which becomes Texts.Win here. A word in the content that
        // equals a name by chance counts as a use too.
        HashSet<string> named = [.. Words(code, NameInCode), .. Words(content, Word).Select(word => word.StartsWith("KRD_") ? word : $"Texts.{word}")];
        // The sheets are read when the caller goes through the result, but the names above are
        // collected at once.
        return Directory.GetFiles(Path.Combine(root, "texts"), "*.csv").Where(sheet => Path.GetFileNameWithoutExtension(sheet) is not ("News" or "Posts"))
            .SelectMany(sheet => File.ReadLines(sheet).Where(line => line.StartsWith("KRD_")).Select(line => line.Split(',')).Where(IsUnseen)
                .Select(row => $"content/texts/{Path.GetFileName(sheet)}: nothing shows {row[0]} {row[1]}"));

        // The number is what follows the last underscore, and it must fit an int or the parse
        // throws. KRD_Menu_20000000 is skipped, KRD_Menu_20000001 is checked.
        bool IsUnseen(string[] row) => int.Parse(row[0][(row[0].LastIndexOf('_') + 1)..]) > OwnTexts && !named.Contains(row[0]) && !named.Contains($"Texts.{row[1]}");
        static IEnumerable<string> Words(IEnumerable<string> files, Regex kind) => files.SelectMany(file => kind.Matches(File.ReadAllText(file)).Select(match => match.Value));
    }

    [GeneratedRegex(@"\bTexts\.\w+|\bKRD_\w+")]
    private static partial Regex NameInCode { get; }

    [GeneratedRegex(@"\w+")]
    private static partial Regex Word { get; }

    /// <summary>The icon in a sprite's name: "overtake" for "Cards-Trait_overtake".</summary>
    private static string Picture(string sprite) => sprite[(sprite.LastIndexOfAny(['-', '_']) + 1)..];

    /// <summary>All possible rewards, as type and item. Only cosmetics name an item; money and materials don't.</summary>
    private static HashSet<string> Prizes(HashSet<string> logos, HashSet<string> mottos, HashSet<string> banners)
    {
        // Begins with the number and a plus for each type, the form of a reward without an item.
        // Three types are then replaced by their real IDs.
        var all = Enum.GetValues<GlobalPlayerReward.RewardType>().Select(type => $"{(int)type}+").ToHashSet();
        Add(GlobalPlayerReward.RewardType.Logo, logos);
        Add(GlobalPlayerReward.RewardType.Motto, mottos);
        Add(GlobalPlayerReward.RewardType.Banner, banners);
        return all;

        void Add(GlobalPlayerReward.RewardType type, HashSet<string> ids)
        {
            // Without this, a logo that names no item would pass. If ids is empty, no reward of
            // the type is accepted.
            all.Remove($"{(int)type}+");
            all.UnionWith(Of(type, ids));
        }
    }

    [GeneratedRegex(@"\bKRD_[A-Za-z]+_\d+\b")]
    private static partial Regex TextKey { get; }

    /// <summary>
    /// Searches raw lines instead of using Read, so it also finds keys inside longer strings and in
    /// JSON files that no place names.
    /// </summary>
    private IEnumerable<string> DeadTexts()
    {
        var known = Directory.GetFiles(Path.Combine(root, "texts"), "*.csv").SelectMany(File.ReadLines)
            .Select(line => line.Split(',')[0]).ToHashSet();
        foreach (var path in Directory.GetFiles(root, "*.json", SearchOption.AllDirectories).Order(StringComparer.Ordinal))
        {
            var line = 0;
            foreach (var text in File.ReadLines(path))
            {
                line++;
                // A key that occurs twice in a line is reported once, but a key on two lines is
                // reported for both.
                foreach (var key in TextKey.Matches(text).Select(match => match.Value).Where(key => !known.Contains(key)).Distinct())
                    yield return $"content/{Path.GetRelativePath(root, path)}:{line}: text {key} doesn't exist";
            }
        }
    }

    private IEnumerable<string> Check(string what, HashSet<string> known, params string[] places) => Check(what, known, text => text, places);

    /// <summary>
    /// read turns a text into the name to look up, such as "Cards-Trait_overtake" into "overtake".
    /// The message keeps the text as it is in the content, so that it can be found there.
    /// </summary>
    private IEnumerable<string> Check(string what, HashSet<string> known, Func<string, string> read, params string[] places) =>
        places.SelectMany(Values).Where(value => !known.Contains(read(value.Text)))
            .Select(value => $"content/{value.File}:{value.Line}: {what} {value.Text} doesn't exist");

    private HashSet<string> Names(params string[] places) => [.. places.SelectMany(Values).Select(value => value.Text)];

    private IEnumerable<Value> Values(string place)
    {
        // "titledata/TournamentRoster [].races[].circuit+layout" is cut into the file, the fields
        // circuit and layout, and the entry "[].races[]." with its last dot. The file part can't
        // contain a space.
        var cut = place.IndexOf(' ');
        var (file, path) = (place[..cut], place[(cut + 1)..]);
        var fields = path[(path.LastIndexOf('.') + 1)..].Split('+');
        // Escaping makes dots and brackets literal. The escaped * then becomes a run of characters
        // without dots or opening brackets, so "*[]." matches "logos[]." but not "a.logos[].".
        var entry = new Regex($"^{Regex.Escape(path[..(path.LastIndexOf('.') + 1)]).Replace("\\*", "[^.\\[]+")}$");
        foreach (var found in Directory.GetFiles(root, $"{file}.json").Order(StringComparer.Ordinal))
        {
            var name = Path.GetRelativePath(root, found);
            var leaves = Read(found).Where(leaf => fields.Contains(leaf.Name) && entry.IsMatch(leaf.Path));
            // With one field, each leaf is a value of its own, because the items of a plain list
            // share an entry and grouping would merge them. Joined fields are grouped by the entry
            // with its indices, so two races of one list stay apart. Their texts follow the order
            // in the place, not in the file.
            foreach (var value in fields.Length == 1 ? leaves.Select(leaf => new[] { leaf }) : leaves.GroupBy(leaf => leaf.Entry).Select(group => group.ToArray()))
                yield return new(string.Join('+', value.OrderBy(leaf => Array.IndexOf(fields, leaf.Name)).Select(leaf => leaf.Text)), name, value[0].Line);
        }
    }

    /// <summary>All values of a file, each with its entry, its path without indices, and its line.</summary>
    private List<Leaf> Read(string file)
    {
        if (_files.TryGetValue(file, out var leaves)) return leaves;
        leaves = _files[file] = [];
        var bytes = File.ReadAllBytes(file);
        // Lines count from 1. counted is the number of bytes already searched for line breaks and
        // carries over between values, so no byte is searched twice.
        var (line, counted) = (1, 0);
        var reader = new Utf8JsonReader(bytes, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        // The path to the next value. For each list on it, the number of values read so far.
        var way = new Stack<(string Name, bool List, int Count)>();
        var property = "";
        while (reader.Read())
        {
            switch (reader.TokenType)
            {
                case JsonTokenType.PropertyName:
                    property = reader.GetString()!;
                    break;
                case JsonTokenType.StartObject or JsonTokenType.StartArray:
                    // Step runs before the push, while the parent is still on top, and counts this
                    // container as an item if the parent is a list.
                    way.Push((Step(), reader.TokenType == JsonTokenType.StartArray, 0));
                    break;
                case JsonTokenType.EndObject or JsonTokenType.EndArray:
                    way.Pop();
                    break;
                default:
                    for (; counted < reader.TokenStartIndex; counted++) if (bytes[counted] == '\n') line++;
                    var inList = way.TryPeek(out var top) && top.List;
                    var name = Step();
                    // Strings are unescaped, and other values keep their spelling in the file. The
                    // number 5 and the string "5" are therefore equal in a check.
                    var text = reader.TokenType == JsonTokenType.String ? reader.GetString()! : Encoding.UTF8.GetString(reader.ValueSpan);
                    // A null gives no leaf, so it is never reported. Step has already run, so a
                    // null in a list still takes up an index.
                    if (reader.TokenType == JsonTokenType.Null) break;
                    // The values of a plain list belong to the entry that contains the list.
                    var steps = way.Reverse().Select(step => step.Name).Skip(1).ToList();
                    // For a trait of the first driver, the steps are Drivers, [0] and TraitIds.
                    // The last step becomes the name "TraitIds[]", and the entry is built from the
                    // other two. In a list at the root there are no steps, so the value keeps its
                    // index as its name.
                    if (inList && steps.Count > 0)
                    {
                        name = WithoutNumbers(steps[^1]) + "[]";
                        steps.RemoveAt(steps.Count - 1);
                    }
                    // The steps Series, [2], Races and [0] give "Series[2].Races[0].", with the
                    // dot at the end that Values expects.
                    var entry = string.Concat(steps.Select(step => step.StartsWith('[') ? step : "." + step)).TrimStart('.') + ".";
                    leaves.Add(new(entry, entry == "." ? "" : WithoutNumbers(entry), name, text, line));
                    break;
            }
        }
        return leaves;

        string Step()
        {
            // The tuple on the stack can't be changed in place, so it is replaced by one with a
            // higher count. The old count is the index, so the first item is [0].
            if (!way.TryPeek(out var parent) || !parent.List) return property;
            way.Pop();
            way.Push(parent with { Count = parent.Count + 1 });
            return $"[{parent.Count}]";
        }
    }

    private static string WithoutNumbers(string path) => Regex.Replace(path, @"\[\d+\]", "[]");
}

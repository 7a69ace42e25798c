using System.Text.Json;
using System.Text.Json.Nodes;
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// The remote configuration: data that games download from the server. Most of it is read from files.
/// What depends on the date or on the server's version, such as today's offers, is generated once a day.
/// </summary>
public sealed class TitleData : IBalancingTableReader
{
    /// <summary>
    /// Keys that are shared by all versions of the game. All other keys end with a version, for example 2024.1.0.
    /// </summary>
    private static readonly HashSet<string> KeysWithoutGameVersion =
    [
        "DailyRewardIndex", "FormulaETutorialIndex", "TournamentData", "TournamentStoreData", "GMAVotesList",
        "GMAData", "GMABalanceData", "SeasonPassData", "EventData", "OnlinePlayerCount", "VersionData",
        "DownloadPage", "TitleNews",
    ];

    /// <summary>Further keys for which there is no file, because the server generates their data.</summary>
    private static readonly string[] GeneratedVersionedKeys =
        ["BotPlayFabIds", "ChampionshipsT7Races", "DevelopmentItemsStore"];

    private readonly GameServer _server;
    private const string BundleVersionsKey = "AssetBundleVersions";

    private readonly string _clientVersion, _shortVersion, _contentFolder, _assetBundlesFolder;
    private readonly Dictionary<string, int> _assetBundleVersions = [];

    /// <summary>Keys that the operator has published. Their data replaces what would be generated here.</summary>
    private readonly HashSet<string> _overriddenConfigKeys = [];
    private readonly Dictionary<string, string> _jsonByKey = [];

    /// <summary>
    /// Identifies the numbers that the operator has published, such as prices: other
    /// numbers give another text. Empty if he has only published news, events or the like.
    /// </summary>
    public string PublishedNumbersHash { get; }

    /// <summary>
    /// Identifies everything that the operator has published and that decides how a race is run and
    /// paid, such as events and prizes. Empty if he has only published news or a download page.
    /// </summary>
    public string PublishedRulesHash { get; }

    private sealed record DailyRemoteConfig(int Day, Dictionary<string, string> Data);

    private DailyRemoteConfig? _todaysRemoteConfig;

    public TitleData(GameServer server, BackendOptions options)
    {
        _server = server;
        _clientVersion = options.RequiredClientVersion;
        _shortVersion = GetShortVersion(options.RequiredClientVersion);
        _contentFolder = options.ContentFolder ?? ContentFolder.Root;
        foreach (var file in FindFiles(_contentFolder)) _jsonByKey[Path.GetFileNameWithoutExtension(file)] = Read(file);
        if (options.ConfigOverridesFolder is { } folder && Path.Combine(folder, "titledata") is var titleDataFolder
            && !Directory.Exists(titleDataFolder))
            options.Log($"The folder {titleDataFolder} doesn't exist, so no published configuration is used.");
        foreach (var file in FindFiles(options.ConfigOverridesFolder ?? Path.Combine(_contentFolder, "published"), "*"))
        {
            if (!Path.GetExtension(file).Equals(".json", StringComparison.OrdinalIgnoreCase))
            {
                options.Log($"{file} is ignored, because its name doesn't end in .json.");
                continue;
            }
            var name = Path.GetFileNameWithoutExtension(file);
            var key = name.Split('_')[0];
            if (key == BundleVersionsKey)
            {
                options.Log(
                    $"{file} is no longer used, because games get the server's own bundles. Delete it, and the bundle folders next to it.");
                continue;
            }
            if (!_jsonByKey.ContainsKey(key) && !KeysWithoutGameVersion.Contains(key)
                && !GeneratedVersionedKeys.Contains(key))
            {
                options.Log($"{file} is ignored, because the game has no data named {key}. Check the spelling.");
                continue;
            }
            // A file for another version is left out, because it would replace the newer data of this version.
            if (name != GetVersionedKey(key))
            {
                options.Log($"{file} is ignored: version {_shortVersion} reads {GetVersionedKey(key)}.json. "
                    + "Rename the file if its contents are for this version, or delete it.");
                continue;
            }
            try
            {
                _jsonByKey[key] = Read(file, key);
                _overriddenConfigKeys.Add(key);
                foreach (var expiredItem in FindExpiredItems(key, options.Clock.UtcNow))
                    options.Log($"{file}: {expiredItem} is over, so players don't see it.");
            }
            catch (InvalidDataException fileError)
            {
                // Start the service without the faulty file, so that players
                // don't have to wait until the operator has corrected it.
                options.Log($"{fileError.Message} The file is ignored. Correct it and restart the server.");
            }
        }

        PublishedNumbersHash = HashPublishedConfig(KeysWithoutGameVersion);
        PublishedRulesHash = HashPublishedConfig(["TitleNews", "DownloadPage"]);

        _assetBundlesFolder = options.AssetBundlesFolder ?? Path.Combine(AppContext.BaseDirectory, "AssetBundles");
        if (Path.Combine(_assetBundlesFolder, $"{BundleVersionsKey}.json") is var list && File.Exists(list))
            _assetBundleVersions = Json.ReadFile<AssetBundleVersionsAsset>(list).bundleVersions
                .ToDictionary(bundle => bundle.first, bundle => bundle.second);
        _jsonByKey[BundleVersionsKey] = Json.Write(_assetBundleVersions);

        string HashPublishedConfig(IEnumerable<string> ignoredKeys)
        {
            var text = string.Join('\n',
                _overriddenConfigKeys.Except(ignoredKeys).Order(StringComparer.Ordinal)
                    .Select(key => $"{key} {_jsonByKey[key]}"));
            return text.Length == 0 ? "" : $"{Dice.Hash(text):X16}";
        }

        // Leaves out hidden files, because macOS creates a .DS_Store in every folder that is opened in Finder.
        static IEnumerable<string> FindFiles(string folder, string pattern = "*.json") =>
            Path.Combine(folder, "titledata") is var data && Directory.Exists(data)
                ? Directory.EnumerateFiles(data, pattern).Where(file => !Path.GetFileName(file).StartsWith('.'))
                : [];
    }

    /// <param name="configKey">The key whose data the file replaces; null for the game's own files.</param>
    /// <exception cref="InvalidDataException">The file has an error; the message says where.</exception>
    private string Read(string file, string? configKey = null)
    {
        var text = File.ReadAllText(file);
        if (text.Contains('\uFFFD')) throw new InvalidDataException($"{file} has letters that aren't in UTF-8.");
        try
        {
            if (configKey != null)
                new RemoteConfigChecker(this).CheckPublishedConfig(configKey, text,
                    _jsonByKey.GetValueOrDefault(configKey));
            return Json.Read<JsonNode>(text).ToJsonString(Json.Options);
        }
        catch (JsonException error)
        {
            throw Json.CreateFileError(file, error);
        }
    }

    /// <summary>
    /// The version's first two numbers followed by 0, for example 2024.1.0, as it is used in requests and in most keys.
    /// </summary>
    public static string GetShortVersion(string version) => version.Split('.') is { Length: > 2 } parts
        ? $"{parts[0]}.{parts[1]}.0"
        : version;

    public string GetVersionedKey(string key) => KeysWithoutGameVersion.Contains(key) ? key : $"{key}_{_shortVersion}";

    /// <summary>
    /// The whole remote configuration. The governing body's schedule and the number
    /// of online players are read anew each time; all else changes once a day.
    /// </summary>
    public Dictionary<string, string> GetAll(IDatabaseSession session, DateTime now, string player)
    {
        var data = new Dictionary<string, string>(GetTodaysRemoteConfig(session, now));
        if (!_overriddenConfigKeys.Contains("GMAData"))
            data["GMAData"] = Json.Write(WeeklyStrategyBans.GetStrategyBanSchedule(_server, session, now, player));
        data["OnlinePlayerCount"] = $"{Math.Max(1, GameServer.CountOnlinePlayers(session, now))}";
        return data;
    }

    private Dictionary<string, string> GetTodaysRemoteConfig(IDatabaseSession session, DateTime now)
    {
        var day = DayAndWeekCalculator.DayIndex(now);
        if (_todaysRemoteConfig is { } cachedData && cachedData.Day == day) return cachedData.Data;
        UpdateConfigHistory(session, day);
        var data = _jsonByKey.ToDictionary(entry => GetVersionedKey(entry.Key), entry => entry.Value);
        foreach (var (key, value) in CreateDateDependentData(now))
            if (!_overriddenConfigKeys.Contains(key))
                data[GetVersionedKey(key)] = value is string text ? text : Json.Write(value);
        // For these keys, the files contain several events, season passes or ballots. Games get only the current one.
        data["EventData"] = Json.Write(GetEvent(now));
        data["SeasonPassData"] = Json.Write(GetSeasonPass(day));
        data[StrategyBanVoteOptionsKey] =
            GetConfigForPeriod(StrategyBanVoteOptionsKey, DayAndWeekCalculator.WeekIndex(now));
        _todaysRemoteConfig = new(day, data);
        return data;
    }

    public Dictionary<string, string> Get(IDatabaseSession session, IReadOnlyList<string>? keys, DateTime now,
        string player)
    {
        if (keys == null) return GetAll(session, now, player);
        var remoteConfig = keys.Any(key => key is "GMAData" or "OnlinePlayerCount")
            ? GetAll(session, now, player)
            : GetTodaysRemoteConfig(session, now);
        return keys.Where(remoteConfig.ContainsKey).Distinct().ToDictionary(key => key, key => remoteConfig[key]);
    }

    /// <summary>
    /// Reads a table of the game's content. If the operator has published another version
    /// of the table, that one is read, so that the server uses the same numbers as the games.
    /// </summary>
    public T Read<T>(string name) where T : class => name.Split('/') is ["titledata", var key]
        ? GetData<T>(key)
        : Json.ReadFile<T>(Path.Combine(_contentFolder, $"{name}.json"));

    /// <summary>
    /// The data under a key of the remote configuration. The key is given without the version at its end.
    /// </summary>
    /// <exception cref="InvalidDataException">The file of this key is missing, or has other data.</exception>
    public T GetData<T>(string key)
    {
        var file = Path.Combine(_contentFolder, "titledata", $"{key}.json");
        if (!_jsonByKey.TryGetValue(key, out var text)) throw new InvalidDataException($"{file} is missing.");
        try
        {
            return Json.Read<T>(text);
        }
        catch (JsonException error)
        {
            // The line isn't named, because the text no longer has the line breaks of the file.
            throw new InvalidDataException($"{file}: {Json.GetMessageWithoutLine(error)}");
        }
    }

    /// <summary>The data of a key that only the operator can publish; null if he hasn't published any.</summary>
    public T? FindPublishedConfig<T>(string key) where T : class =>
        _jsonByKey.TryGetValue(key, out var text) ? Json.Read<T>(text) : null;

    /// <summary>
    /// The file of an asset bundle that a game wants to download; null if there is no such bundle. The requested
    /// name is only compared with those of the bundles, so that nobody can read other files of the server.
    /// </summary>
    public string? FindBundleFile(string key) => _assetBundleVersions
        .Where(bundle => key == $"V{bundle.Value}/{bundle.Key}")
        .Select(bundle => Path.Combine(_assetBundlesFolder, bundle.Key)).FirstOrDefault(File.Exists);

    public string GetContentAddress(string key) => FindBundleFile(key) is { } file
        ? new Uri(file).AbsoluteUri
        : throw new BackendException(BackendErrorCode.ItemNotFound, $"There is no content \"{key}\".");

    // ---- data that depends on the calendar ----

    private Dictionary<string, object> CreateDateDependentData(DateTime now)
    {
        var content = _server.Content;
        var day = DayAndWeekCalculator.DayIndex(now);
        var week = DayAndWeekCalculator.WeekIndex(now);
        return new()
        {
            ["DailyRewardIndex"] = $"{day}",
            ["VersionData"] = new Dictionary<string, VersionData>
            {
                [_clientVersion] = new()
                {
                    UseLatestCloudScriptRevision = true, IsLive = true, PlayfabRetries = true,
                    AzureVersionPostfix = ServerRequestBuilder.Version,
                },
            },
            ["BotPlayFabIds"] = content.Ladder.Series
                .ToDictionary(series => $"{series.ID}", series => series.Championships.Select(GetBots).ToArray()),
            ["DevelopmentItemsStore"] = CreateMaterialOffers(day),
            ["ChampionshipsT7Races"] = CreateTopTierRaceCalendars(week, day),
            ["TournamentData"] = TournamentSchedule.At(now),
            ["TournamentStoreData"] = GetTournamentStores(now),
        };

        static BotsAtChampionship GetBots(int championship) => new()
        {
            championshipID = championship, minimumSkillforBots = ComputerTeams.GetWeakestTeamSkillLevel(championship),
            playfabIds = [.. ComputerTeams.Ids(championship)],
        };
    }

    /// <summary>
    /// The materials on sale on a day: up to three for each championship, as pairs of type and amount.
    /// Only materials that are unlocked there, and whose department is open there, are offered.
    /// </summary>
    public DevItemsStore CreateMaterialOffers(int day)
    {
        var content = _server.Content;
        var store = new DevItemsStore { RefreshID = day };
        foreach (var championship in content.Ladder.Championships)
        {
            var series = content.Ladder.Series.Find(s => s.Championships.Contains(championship.ID))?.ID ?? 0;
            var open = content.BalancingValues.DevelopmentItemBalance
                .Where(item => Unlocks.IsItemUnlocked(item.unlocksAtSeries, (int)item.unlocksAtClass, series,
                    (int)championship.Class))
                .Select(item => (int)item.type)
                .Where(type => PartsRules.IsOpen(content, (PartType)(type % (int)PartType.Count), series)).ToList();
            new Dice("materials", day, championship.ID).Shuffle(open);
            store.DevItems[championship.IDString] =
                [.. open.Take(3).SelectMany(type => new[] { type, GetAmount(type, series) })];
        }
        return store;

        static int GetAmount(int materialType, int series) => materialType switch
        {
            < 3 => 12 + 2 * series,
            < 6 => 5 + series,
            _ => 2,
        };
    }

    /// <summary>The login calendar of a series: the free daily rewards, and those for watching an advert.</summary>
    public List<DailyLoginRewardsData.RewardEntry> GetDailyLoginRewards(int series) =>
        GetData<DailyLoginRewardsData>("DailyLoginRewards").data.GetValueOrDefault($"{series}") ?? [];

    public int[] GetLiveriesOfDay(int day) =>
        ShopRules.GetLiveriesOfDay(GetData<LiveryStoreEntry[]>("LiveryStore"), day);

    /// <summary>
    /// The races of the end game, which are different every day. Within a week, all
    /// layouts of all venues are raced, and the layouts of one venue lie days apart.
    /// </summary>
    private ChampionshipData.Tier7ChampionshipData[] CreateTopTierRaceCalendars(int week, int day)
    {
        var circuits = _server.Matches.LobbyCircuits;
        var today = (DayAndWeekCalculator.GetDayStart(day) - DayAndWeekCalculator.GetWeekStart(week)).Days;
        return
        [
            .. _server.Content.Ladder.Series.Find(s => s.EndGame)!.Championships.Select(id =>
            {
                var venues = circuits.Select(circuit => circuit.CircuitEnum).Distinct().ToList();
                new Dice("end game", week, id).Shuffle(venues);
                var circuitOrder = circuits.OrderBy(circuit =>
                    (venues.IndexOf(circuit.CircuitEnum) + circuit.Layout * venues.Count / 2) % venues.Count).ToList();
                var races = _server.Content.Championship(id)!.Races.Count;
                return new ChampionshipData.Tier7ChampionshipData
                {
                    championshipID = id, daysRemaining = 1,
                    races =
                    [
                        .. Enumerable.Range(today * races, races)
                            .Select(race => circuitOrder[race % circuitOrder.Count])
                            .Select(race => new ChampionshipData.CircuitAndLayout
                                { circuit = race.CircuitEnum, layout = race.Layout })
                    ],
                };
            })
        ];
    }

    public static TournamentStoreData GetTournamentStores(DateTime now)
    {
        var day = DayAndWeekCalculator.DayIndex(now);
        return new()
        {
            longStoreID = day / 14 % 4, longStoreDayIndex = day % 14, longStoreLength = 14,
            shortStoreID = day / 7 % 4, shortStoreDayIndex = day % 7, shortStoreLength = 7,
        };
    }

    /// <summary>
    /// The current event: a published one in its own weeks, otherwise
    /// one of the game's own events, which follow one another.
    /// </summary>
    public EventData GetEvent(DateTime now)
    {
        var events = _server.Content.WeeklyEvents.EventsData;
        var publishedEvent = _overriddenConfigKeys.Contains("EventData")
            && GetPublishedEvent() is var own && EventSchedule.CanBeHeldThisWeek(own.data, now)
                ? own
                : null;
        var eventData = publishedEvent ?? EventSchedule.GetEventOfWeek(events, now);
        var currentEvent = EventSchedule.At(eventData,
            WeeklyEvents.FindChampionship(_server.Content, eventData.data.id)?.raceCount ?? 1, now);
        currentEvent.isInstead = publishedEvent != null
            && EventSchedule.GetEventOfWeek(events, currentEvent.data.StartTime).data.id != eventData.data.id;
        return currentEvent;
    }

    /// <summary>
    /// Published news and events that have expired. Their dates may be a mistake, for example from a copied file.
    /// </summary>
    private IEnumerable<string> FindExpiredItems(string key, DateTime now) => key switch
    {
        "TitleNews" => GetData<List<TitleNewsItem>>(key)
            .Where(item => Json.Read<TitleNewsBody>(item.Body).ParseExpiryTime() <= now)
            .Select(item => $"\"{item.NewsId}\""),
        "EventData" when GetPublishedEvent().data is { repeatable: false } entry && entry.EndTime <= now =>
            ["the event"],
        _ => [],
    };

    /// <summary>
    /// The published event. Its start is a date, which usually means midnight. A game
    /// day begins two hours later, so midnight would still belong to the day before.
    /// </summary>
    private EventData GetPublishedEvent()
    {
        var published = GetData<EventData>("EventData");
        if (published.data.startDateUTCMS >= 0)
            published.data.StartTime = published.data.StartTime.Date.AddHours(DayAndWeekCalculator.DayStartHour);
        return published;
    }

    public const int SeasonPassDays = 28;

    /// <summary>When the season pass with this number begins, and the one before it ends.</summary>
    public static DateTime GetSeasonPassStart(int number) => DayAndWeekCalculator.GetDayStart(number * SeasonPassDays);

    public SeasonPassData GetSeasonPass(int day)
    {
        var number = day / SeasonPassDays;
        var seasonPass = new SeasonPassData
            { state = SeasonPassData.State.Running, data = GetSeasonPassByNumber(number) };
        seasonPass.data.startDateUTCMS = seasonPass.data.announcementDateUTCMS =
            DayAndWeekCalculator.ToMilliseconds(GetSeasonPassStart(number));
        seasonPass.data.endDateUTCMS = DayAndWeekCalculator.ToMilliseconds(GetSeasonPassStart(number + 1));
        seasonPass.daysUntilEnd = SeasonPassDays - day % SeasonPassDays;
        return seasonPass;
    }

    /// <summary>
    /// The season pass with this number. After the last of the game's
    /// passes, the first one comes again, but with a new number.
    /// </summary>
    public SeasonPassDataEntry GetSeasonPassByNumber(int number)
    {
        var seasonPasses = GetConfigForPeriod<SeasonPassDataEntry>(SeasonPassesKey, number);
        var seasonPass = seasonPasses[number % seasonPasses.Length];
        seasonPass.id = number;
        return seasonPass;
    }

    // ---- the lists of season passes and ballots, whose entries follow one another ----

    public const string SeasonPassesKey = "SeasonPassData", StrategyBanVoteOptionsKey = "GMAVotesList";

    /// <summary>For each list, how many days an entry is current before the next one follows.</summary>
    private static readonly Dictionary<string, int> PeriodDaysByConfigKey =
        new() { [SeasonPassesKey] = SeasonPassDays, [StrategyBanVoteOptionsKey] = 7 };

    private ConfigHistory _configHistory = new(0, []);

    /// <param name="Day">The day on which the lists were last read from the storage.</param>
    private sealed record ConfigHistory(int Day, Dictionary<string, List<ConfigListVersion>> VersionsByKey);

    /// <param name="From">
    /// The number of the first season pass, or of the first week, for which this list is used.
    /// </param>
    private sealed record ConfigListVersion(int From, string List);

    private string GetConfigForPeriod(string key, int number) =>
        _configHistory.VersionsByKey.GetValueOrDefault(key)
            ?.FindLast(configVersion => configVersion.From <= number)?.List
        ?? _jsonByKey[key];

    public T[] GetConfigForPeriod<T>(string key, int number) => Json.Read<T[]>(GetConfigForPeriod(key, number));

    /// <summary>
    /// Stores the current lists of season passes and ballots. If a list has changed, the
    /// new one is used only from the next season pass or week on, because players are
    /// already using the current one. Older lists are kept for players with unpaid rewards.
    /// </summary>
    public void StoreConfigHistory(IDatabaseSession session, DateTime now)
    {
        _configHistory = new(DayAndWeekCalculator.DayIndex(now), []);
        foreach (var (key, days) in PeriodDaysByConfigKey)
        {
            var next = _configHistory.Day / days + 1;
            var currentList = _jsonByKey[key];
            var configVersions = _configHistory.VersionsByKey[key] = ReadConfigVersions(session, key);
            if (configVersions.LastOrDefault()?.List == currentList) continue;
            configVersions.RemoveAll(configVersion => configVersion.From >= next);
            if (configVersions.LastOrDefault() is { } last
                && GetEntryNames(last.List).SequenceEqual(GetEntryNames(currentList)))
                configVersions[^1] = last with { List = currentList };
            else
                configVersions.Add(new(configVersions.Count == 0 ? 0 : next, currentList));
            session.SetDatabaseMetadata(key, Json.Write(configVersions));
        }
    }

    /// <summary>
    /// Reads the lists that were still to come when they were last read. Another server on the same database may have
    /// replaced them since, and all servers must use the same season pass, so that no player loses rewards.
    /// </summary>
    private void UpdateConfigHistory(IDatabaseSession session, int day)
    {
        var (lastDay, versionsByKey) = _configHistory;
        _configHistory = new(day, versionsByKey.ToDictionary(entry => entry.Key, entry =>
        {
            var lastPeriod = lastDay / PeriodDaysByConfigKey[entry.Key];
            return entry.Value.Where(configVersion => configVersion.From <= lastPeriod)
                .Concat(ReadConfigVersions(session, entry.Key)
                    .Where(configVersion => configVersion.From > lastPeriod)).ToList();
        }));
    }

    private static List<ConfigListVersion> ReadConfigVersions(IDatabaseSession session, string key) => session
        .Query("SELECT value FROM meta WHERE key = $1", row => Json.Read<List<ConfigListVersion>>(row.GetString(0)),
            key).FirstOrDefault() ?? [];

    /// <summary>
    /// The names of a list's entries; for an entry without a name, the whole entry. If a new
    /// list has the same names as the old one, it only corrects details, such as a wrong
    /// prize, and is used at once. Otherwise, it is used from the next season pass or week on.
    /// </summary>
    private static IEnumerable<string> GetEntryNames(string list) =>
        JsonNode.Parse(list)!.AsArray().Select(entry => $"{entry!["name"] ?? entry}");
}

using System.Collections;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;
using Career;
using VLTShared;
using RewardType = Career.GlobalPlayerReward.RewardType;

namespace Backend;

/// <summary>
/// Checks the configuration that operators write by hand, so that
/// a mistake is found at the start, and not by every player.
/// </summary>
internal sealed class RemoteConfigChecker(IBalancingTableReader tableReader)
{
    private static readonly Dictionary<string, Type> TypesByKey = new()
    {
        ["DownloadPage"] = typeof(string),
        ["EventData"] = typeof(EventData),
        ["SeasonPassData"] = typeof(SeasonPassDataEntry[]),
        ["TitleNews"] = typeof(List<TitleNewsItem>),
        ["RealWorldTraits"] = typeof(Dictionary<string, List<RealWorldTemporaryTrait>>),
        ["BalanceData"] = typeof(Dictionary<string, int>),
        ["BalanceDataArray"] = typeof(Dictionary<string, int[]>),
        ["BalanceDataFloatArray"] = typeof(Dictionary<string, float[]>),
        ["StatsTraits"] = typeof(List<StatsTraitBalanceData>),
        ["PerformanceBalanceData"] = typeof(PerformanceBalanceData[]),
        ["HeadquartersBalanceData"] = typeof(HeadquartersBalanceData),
        ["LeaderboardRewards"] = typeof(Dictionary<string, List<LeaderboardRewardEntry>>),
        ["DailyLoginRewards"] = typeof(DailyLoginRewardsData),
        ["RetentionRewards"] = typeof(RetentionRewardData),
        ["VIP"] = typeof(Dictionary<string, VIPData>),
        ["FeatureToggle"] = typeof(Dictionary<string, bool>),
        ["UpsalePriority"] = typeof(Dictionary<string, List<List<int>>>),
        ["RemovedDrivers"] = typeof(DriverRemovalGroup[]),
        ["LiveryStore"] = typeof(LiveryStoreEntry[]),
        ["LiveryStoreSettings"] = typeof(LiveryStoreSettings),
        ["TutorialData"] = typeof(VersionedTutorialData),
        ["TutorialSimTeams"] = typeof(TutorialSimTeamData[]),
        ["CustomEngineBonuses"] = typeof(CustomEngineBonus[]),
        ["CustomEngineTechTree"] = typeof(CustomEngineTechTree[]),
        ["TournamentRoster"] = typeof(TournamentRosterData[]),
        ["TournamentLongStore"] = typeof(TournamentStoreEntry[]),
        ["TournamentShortStore"] = typeof(TournamentStoreEntry[]),
        ["CosmeticCosts"] = typeof(TournamentStoreEntryCosts[]),
        ["GMAVotesList"] = typeof(GMAVoteOptionData[]),
        ["GMABalanceData"] = typeof(GMABalanceData),
    };

    /// <summary>Keys whose tables may have any number of rows. In all others, the game needs certain rows.</summary>
    private static readonly HashSet<string> Free =
    [
        "DailyLoginRewards", "EventData", "FeatureToggle", "GMAVotesList", "LiveryStore",
        "RosterTimes", "SeasonPassData", "StoreSegmentOrder", "UpsalePriority"
    ];

    /// <summary>
    /// Refuses misspelt and duplicate members, which would be ignored
    /// silently, and missing values, which would stop every game.
    /// </summary>
    private static readonly JsonSerializerOptions StrictJsonOptions = new(Json.Options)
    {
        UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow,
        AllowDuplicateProperties = false,
        RespectNullableAnnotations = true,
    };

    /// <summary>Leaves out members that may be null and are.</summary>
    private static readonly JsonSerializerOptions OptionsWithoutNullMembers = new(Json.Options)
    {
        DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull,
    };

    /// <param name="defaultText">The game's own data for that key; null if it has none.</param>
    /// <exception cref="JsonException">
    /// The data has a mistake; the message says which. Readable data
    /// is refused, too, if it would stop every game or have no effect.
    /// </exception>
    public void CheckPublishedConfig(string key, string text, string? defaultText)
    {
        if (key == "ServerMaintenanceData")
            throw new JsonException("It has no effect. To keep players out, stop the server.");
        if (!TypesByKey.TryGetValue(key, out var type)) return;
        var value = ReadStrictJson(text, type);
        var data = JsonSerializer.SerializeToNode(value, Json.Options);
        var own = defaultText == null ? null : JsonNode.Parse(defaultText);
        if (value is ICollection { Count: 0 } && own is JsonArray { Count: > 0 })
            throw new JsonException("It is empty.");
        // If BC is set, a trait works only in the better car, or only in the other one. The better car
        // is the one with the higher performance, so such a trait must not change the performance.
        if (value is List<StatsTraitBalanceData> traits
            && traits.Find(trait => trait.BC != null && trait.B.ContainsKey("PERF")) is { } invalidTrait)
            throw new JsonException($"Trait {invalidTrait.ID} can't have both BC and the bonus PERF.");
        if (own != null && !Free.Contains(key)) CheckTableRows(own, data, "The file");
        CheckPrizes(data);
        if (value is string downloadAddress) CheckWebAddress(downloadAddress);
        if (value is List<TitleNewsItem> news)
        {
            news.ForEach(CheckNewsBody);
            if (news.CountBy(item => item.NewsId).FirstOrDefault(id => id.Value > 1).Key is { } repeatedId)
                throw new JsonException($"Several items have the NewsId \"{repeatedId}\".");
        }
        if (value is SeasonPassDataEntry[] seasonPasses
            && Array.Find(seasonPasses, seasonPass =>
                    seasonPass.levels
                    > Math.Min(Math.Min(seasonPass.levelupValues.Length, seasonPass.levelupTotalValues.Length),
                        Math.Min(seasonPass.freeRewards.Count, seasonPass.premiumRewards.Count))) is
                { } incompleteSeasonPass)
            throw new JsonException(
                $"\"{incompleteSeasonPass.name}\" has {incompleteSeasonPass.levels} levels, but fewer entries in levelupValues, levelupTotalValues, freeRewards or premiumRewards.");
        if (value is PerformanceBalanceData[] tiers
            && Array.FindIndex(tiers, tier => tier.PerformanceRange.Length != 2) is >= 0 and var invalidTier)
            throw new JsonException($"PerformanceRange in row {invalidTier + 1} needs two numbers.");
        if (value is EventData { data: var eventData }) CheckEvent(eventData);
        if (value is GMAVoteOptionData[] votes) CheckVoteOptions(votes);
        if (value is TournamentRosterData[] tournaments) CheckTournaments(tournaments);
        if (value is DriverRemovalGroup[] removals) CheckRemovedDrivers(removals);
    }

    private static object ReadStrictJson(string text, Type type)
    {
        var value = JsonSerializer.Deserialize(text, type, StrictJsonOptions)
            ?? throw new JsonException("It is empty.");
        CheckForNullRows(JsonSerializer.SerializeToNode(value, OptionsWithoutNullMembers), "The file");
        return value;
    }

    /// <summary>
    /// Refuses null in place of a row of a list or dictionary. The serializer only refuses it in place of a member.
    /// </summary>
    private static void CheckForNullRows(JsonNode? table, string place)
    {
        IEnumerable<(string Name, JsonNode? Value)> rows = table switch
        {
            JsonObject record => record.Select(property => (property.Key, property.Value)),
            JsonArray list => list.Select((row, i) => ($"row {i + 1}", row)),
            _ => [],
        };
        foreach (var (name, row) in rows)
        {
            if (row == null) throw new JsonException($"{place} has null in place of {name}.");
            CheckForNullRows(row, name);
        }
    }

    /// <summary>
    /// Checks the rows of a published table. Rows can be changed and added, but a missing or duplicate
    /// row is refused, because it would stop every game that needs it, sometimes only weeks later.
    /// </summary>
    private static void CheckTableRows(JsonNode? own, JsonNode? publishedTable, string place)
    {
        var rowKeys = GetTableRowKeys(publishedTable).ToList();
        if (GetTableRowKeys(own).Except(rowKeys).ToList() is { Count: > 0 } missingKeys)
            throw new JsonException($"{place} lacks {string.Join(", ", missingKeys)}, which the game needs.");
        if (rowKeys.CountBy(key => key).FirstOrDefault(key => key.Value > 1).Key is { } duplicateKey)
            throw new JsonException($"{place} contains {duplicateKey} twice.");
        foreach (var (name, table) in own as JsonObject ?? [])
            if (!Free.Contains(name))
                CheckTableRows(table, publishedTable![name], name);
    }

    /// <summary>The keys of a table's rows: their names or IDs, or otherwise their row numbers.</summary>
    private static IEnumerable<string> GetTableRowKeys(JsonNode? table) => table switch
    {
        JsonObject record => record.Select(property =>
            property.Key == "ID" ? $"the ID {property.Value}" : property.Key),
        // This case is for all lists except lists of prizes, whose rows get no keys. The caller refuses a
        // published list that lacks keys of the game's own list, but a published list of prizes may be shorter.
        JsonArray list when !list.Any(row => row is JsonObject prize
                && (prize.ContainsKey("rewardType") || prize.ContainsKey("rewards")
                    || prize.ContainsKey("positionPercEnd"))) =>
            list.Select((row, i) => FindRowId(row) is { } id ? $"the ID {id}" : $"row {i + 1}"),
        _ => [],
    };

    private static JsonNode? FindRowId(JsonNode? row) => row is JsonObject record ? record["ID"] ?? record["id"] : null;

    /// <summary>
    /// Refuses prizes that don't exist. A player who collects one
    /// gets nothing, and correcting it afterwards doesn't help him.
    /// </summary>
    private void CheckPrizes(JsonNode? data)
    {
        var nonCosmeticPrizeNames = Enum.GetValues<RewardType>().Where(type => type < RewardType.Livery)
            .Select(type => $"{type}");
        var liveryPrizeNames = tableReader.Read<VehicleAndLiveryDataAsset>("bundles/vehicledata/VehicleAndLiveryData")
            .liveryData
            .Select(livery => $"{RewardType.Livery} {livery.ID}");
        var cosmeticPrizeNames = RewardTypesByJsonProperty.Values.Where(type => type != RewardType.Livery)
            .SelectMany(type => tableReader.Read<JsonObject>($"bundles/cardimages/Player{type}s")
                .SelectMany(rarity => rarity.Value!.AsArray()).Select(cosmetic => $"{type} {cosmetic!["ID"]}"));
        if (FindPrizes(data).Except([.. nonCosmeticPrizeNames, .. liveryPrizeNames, .. cosmeticPrizeNames])
                .FirstOrDefault() is { } prize)
            throw new JsonException($"The prize \"{prize}\" doesn't exist.");
    }

    private static IEnumerable<string> FindPrizes(JsonNode? node) => node switch
    {
        JsonObject prize when prize.ContainsKey("rewardType") =>
            [GetPrizeName(Json.Read<GlobalPlayerReward>(prize.ToJsonString()))],
        JsonObject record => record.SelectMany(property =>
            RewardTypesByJsonProperty.TryGetValue(property.Key, out var type)
                ? property.Value!.AsArray().Select(id => $"{type} {id}")
                : FindPrizes(property.Value)),
        JsonArray list => list.SelectMany(FindPrizes),
        _ => [],
    };

    private static string GetPrizeName(GlobalPlayerReward prize) => prize.rewardType switch
    {
        < RewardType.Livery => $"{prize.rewardType}",
        RewardType.Livery => $"{prize.rewardType} {prize.rewardValue}",
        _ => $"{prize.rewardType} {prize.rewardItemID}",
    };

    /// <summary>The types of cosmetics that leagues give as prizes, by the names of their lists in the data.</summary>
    private static readonly Dictionary<string, RewardType> RewardTypesByJsonProperty = new()
    {
        ["liveries"] = RewardType.Livery, ["banners"] = RewardType.Banner, ["mottos"] = RewardType.Motto,
        ["logos"] = RewardType.Logo, ["logoBackgrounds"] = RewardType.LogoBackground,
    };

    private void CheckVoteOptions(GMAVoteOptionData[] votes)
    {
        var strategies = tableReader.Read<BalanceDataAsset>("bundles/cardbalancedata/BalanceData").Strategies;
        if (Array.Find(votes, vote => strategies.Count(card => vote.StratIds.Contains(card.ID)) != 2) is
            { } invalidBallot)
            throw new JsonException(
                $"A vote needs two existing strategies, not \"{string.Join(", ", invalidBallot.StratIds)}\".");
    }

    /// <summary>
    /// Refuses unknown drivers. A player is compensated once per group,
    /// so correcting the ID after his next login wouldn't help him.
    /// </summary>
    private void CheckRemovedDrivers(DriverRemovalGroup[] groups)
    {
        var drivers = tableReader.Read<BalanceDataAsset>("bundles/cardbalancedata/BalanceData").Drivers;
        if (groups.SelectMany(group => group.DriverIds).FirstOrDefault(id => !drivers.Exists(card => card.ID == id)) is
            { } unknownId)
            throw new JsonException($"Driver \"{unknownId}\" doesn't exist.");
    }

    /// <summary>
    /// Refuses tournaments with unknown rules, circuits or points, because nobody could make a pit stop in their
    /// races, or start them, or get a result. Without a race for each day, games would promise one for the next day.
    /// </summary>
    private void CheckTournaments(TournamentRosterData[] tournaments)
    {
        var rulesets = tableReader.Read<TitleBalanceDataAsset>("bundles/cardbalancedata/TitleBalanceData").Rulesets;
        var circuits = tableReader.Read<CircuitDataAsset>("bundles/circuitdata/CircuitData");
        var pointsTables = tableReader
            .Read<SeriesAndChampionshipDataAsset>("bundles/cardbalancedata/SeriesAndChampionshipData")
            .PointsDistribution;
        foreach (var tournament in tournaments)
        {
            if (!rulesets.Exists(ruleset => ruleset.id == tournament.ruleset))
                throw CreateError($"the ruleset {tournament.ruleset}, which doesn't exist");
            if (!pointsTables.Exists(table => (int)table.DistributionType == tournament.pointsDistribution))
                throw CreateError($"the pointsDistribution {tournament.pointsDistribution}, which doesn't exist");
            if (tournament.races.Find(race => circuits.Find(race.circuit, race.layout) == null) is { } race)
                throw CreateError($"a race on circuit {race.circuit}, layout {race.layout}, which doesn't exist");
            if (tournament.races.Count < TournamentSchedule.RaceDayCount)
                throw CreateError($"{tournament.races.Count} races, but needs {TournamentSchedule.RaceDayCount}");

            JsonException CreateError(string mistake) => new($"Tournament {tournament.id} has {mistake}.");
        }
    }

    private static void CheckWebAddress(string? address)
    {
        if (address is { Length: > 0 } && !Uri.TryCreate(address, UriKind.Absolute, out _))
            throw new JsonException($"\"{address}\" isn't a web address; it must begin with https://.");
    }

    private void CheckEvent(EventDataEntry eventData)
    {
        if ((eventData.enabled || eventData.id >= 0)
            && !Array.Exists(tableReader.Read<EventDataAsset>("bundles/eventdata/EventData").EventsChampionshipData,
                existingEvent => existingEvent.id == eventData.id))
            throw new JsonException($"Event {eventData.id} doesn't exist.");
        if (eventData.startDateUTCMS == -1) return; // It has no start date.
        if (eventData.startDateUTCMS is < 1_000_000_000_000 or > 10_000_000_000_000)
            throw new JsonException("startDateUTCMS must be in milliseconds since 1970.");
        if (eventData.durationDays is < 1 or > 365) throw new JsonException("durationDays must be between 1 and 365.");
    }

    /// <summary>
    /// Checks the body of a news item, which is JSON inside a string. Games silently leave out items with a wrong body.
    /// </summary>
    private static void CheckNewsBody(TitleNewsItem news)
    {
        try
        {
            var body = (TitleNewsBody)ReadStrictJson(news.Body, typeof(TitleNewsBody));
            CheckWebAddress(body.Image);
            CheckWebAddress(body.OpenUrl?.URL);
            if (body.ExpiryTime.Length > 0 && body.ParseExpiryTime() == null)
                throw new JsonException($"\"{body.ExpiryTime}\" isn't a time like 2026-12-28T00:00:00Z.");
        }
        catch (JsonException error)
        {
            throw new JsonException($"in the body of \"{news.NewsId}\": {error.Message}");
        }
    }
}

using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

/// <summary>Thrown when stored data of a player can't be read.</summary>
public sealed class UnreadableRecordException(string player, string dataName, Exception inner)
    : Exception($"{dataName} of player {player} can't be read.", inner)
{
    public string Player => player;
}

/// <summary>
/// Checks whether a player's stored data can still be read as its
/// type. The database's own check doesn't notice damaged contents.
/// </summary>
public static class PlayerRecordValidator
{
    /// <summary>
    /// The type of the data under each key. Data under keys that aren't listed must at least be valid JSON.
    /// </summary>
    private static readonly Dictionary<string, Type> TypesByKey = new()
    {
        ["ChampionshipData"] = typeof(PlayerChampionshipData),
        ["ChampionshipRaceData"] = typeof(LastEnteredRace),
        ["CosmeticSelection"] = typeof(Dictionary<string, string>),
        ["CosmeticLogos"] = typeof(List<string>),
        ["CosmeticLogoBackgrounds"] = typeof(List<string>),
        ["CosmeticBanners"] = typeof(List<string>),
        ["CosmeticMottos"] = typeof(List<string>),
        ["CurrentTutorialStep"] = typeof(int),
        ["CustomEngine"] = typeof(CustomEngine),
        ["DeveloperGifts"] = typeof(List<string>),
        ["DevelopmentCurrency"] = typeof(DevelopmentCurency),
        ["DriverContractCooldown"] = typeof(List<DriverCooldownData>),
        ["ExhibitionIndex"] = typeof(ExhbitionData),
        [WeeklyEventFunctions.PlayerEventProgressKey] = typeof(LastPlayedEvent),
        [ReferralRewardsReply.ReferredFriendsKey] = typeof(List<string>),
        ["GMAData"] = typeof(GMAPlayerData),
        ["Headquarters"] = typeof(HeadquartersData),
        ["HideTeamInfo"] = typeof(bool),
        ["HourlyReward"] = typeof(PlayerFreeRewardsData),
        ["LiveriesOwned"] = typeof(VehicleOwnership),
        ["LiveriesSelected"] = typeof(LiverySelections),
        ["LiveryID"] = typeof(int),
        ["NewUserFlag"] = typeof(bool),
        ["NotifyFriendsOnline"] = typeof(bool),
        ["Parts"] = typeof(PartsData),
        ["PlayerAchievementLevels"] = typeof(PlayerAchievementLevels),
        ["PlayerSponsorData"] = typeof(SponsorPlayerData),
        ["RaceFinished"] = typeof(bool),
        ["RankPoints"] = typeof(int),
        ["RemovedDrivers"] = typeof(int),
        ["SeasonPassData"] = typeof(PlayerSeasonPassData),
        ["ShowFacebookPicture"] = typeof(bool),
        ["SoftUpdateRewardDate"] = typeof(long),
        ["StoreData"] = typeof(StoreData),
        ["Team"] = typeof(TeamSerialized),
        ["Tooltips"] = typeof(List<int>),
        ["TournamentData"] = typeof(TournamentPlayerData),
        ["TutorialsFinished"] = typeof(bool),
        ["UserVersionData"] = typeof(UserVersionData),
        ["VIP"] = typeof(int),
        [RaceEntryFunctions.EntryFeeStorageKey] = typeof(PaidFee),
        [RaceEntryFunctions.RaceTicketStorageKey] = typeof(RaceEntryTicket),
        [RaceEntryFunctions.EarliestRaceEndStorageKey] = typeof(long),
        [RaceResultProcessor.UnprocessedRaceResultKey] = typeof(RaceOutcome),
        [RaceResultProcessor.ProcessedRaceResultKey] = typeof(PostRaceProcessingResult),
        [RaceResultProcessor.DrivenChampionshipRaceCountKey] = typeof(int),
        ["$dilemma"] = typeof(DilemmaState),
        ["$trials"] = typeof(List<int>),
        ["$league"] = typeof(League),
    };

    public static bool IsReadable(string key, string value) =>
        IsReadable(TypesByKey.GetValueOrDefault(key, typeof(JsonElement)), value);

    /// <summary>
    /// Whether a text can be read as this type. Use this method for data that
    /// isn't stored under a key: the state of a card, or a player's tags.
    /// </summary>
    public static bool IsReadable(Type type, string? value)
    {
        if (value == null) return true;
        try
        {
            Json.Read(value, type);
            return true;
        }
        catch (Exception error) when (error is JsonException or NotSupportedException or InvalidOperationException)
        {
            return false;
        }
    }
}

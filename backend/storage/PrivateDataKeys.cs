using Career;

namespace Backend;

/// <summary>
/// The parts of a player's data that stay on the server, unless the player exports his account. Their names start
/// with <see cref="PlayerRecord.PrivateDataPrefix"/>. Never change a name, because careers are stored under it.
/// </summary>
public static class PrivateDataKeys
{
    // ---- Races ----

    public static readonly PlayerDataKey<PaidFee> EntryFee = new("$fee");
    public static readonly PlayerDataKey<RaceEntryTicket> RaceTicket = new("$ticket");
    public static readonly PlayerDataKey<long> EarliestRaceEnd = new("$driven");
    public static readonly PlayerDataKey<MatchParticipation> CurrentMatch = new("$match");
    public static readonly PlayerDataKey<List<OpponentData>> OpponentTeams = new("$teams");
    public static readonly PlayerDataKey<int> InterruptedRace = new("$lostRace");
    public static readonly PlayerDataKey<RaceOutcome> UnprocessedRaceResult = new("$outcome");
    public static readonly PlayerDataKey<PostRaceProcessingResult> ProcessedRaceResult = new("$settled");
    public static readonly PlayerDataKey<bool> HasUnreadRaceResult = new("$unread");
    public static readonly PlayerDataKey<int> DrivenChampionshipRaceCount = new("$classRaces");
    public static readonly PlayerDataKey<List<int>> FinishedTutorialRaceIndices = new("$trials");
    public static readonly PlayerDataKey<List<TournamentOpponentResult>> TournamentOpponentResults =
        new("$tournamentField");

    // ---- Team ----

    public static readonly PlayerDataKey<DilemmaState> Dilemmas = new("$dilemma");

    /// <summary>The level that each driver had when he signed his contract.</summary>
    public static readonly PlayerDataKey<Dictionary<string, int>> DriverLevelsAtSigning = new("$signedLevels");

    public static readonly PlayerDataKey<List<string>> BrokenPromises = new("$brokenPromises");
    public static readonly PlayerDataKey<bool> HasImprovedParts = new("$improved");
    public static readonly PlayerDataKey<bool> HasPickedFirstCar = new("$firstCarPicked");
    public static readonly PlayerDataKey<int> CardCatalogueVersion = new("$cardsVersion");

    // ---- Shop and rewards ----

    public static readonly PlayerDataKey<List<string>> BoughtItemIds = new("$bought");
    public static readonly PlayerDataKey<RewardFunctions.DailyLogin> LoginCalendar = new("$dailyLogin");
    public static readonly PlayerDataKey<List<int>> CollectedVipRewardDays = new("$membershipPaid");
    public static readonly PlayerDataKey<AdvertFunctions.AdvertCountAndEndTime> AdvertCountAndEndTime = new("$advert");
    public static readonly PlayerDataKey<SeasonPasses.SeasonPassPayout> SeasonPassPayout = new("$settledPass");
    public static readonly PlayerDataKey<League> League = new("$league");

    /// <summary>Whether the player has received emergency money. He gets no more before he has driven a race.</summary>
    public static readonly PlayerDataKey<bool> HasReceivedEmergencyMoney = new("$rescued");

    /// <summary>The last week whose prize was paid, in careers from earlier versions.</summary>
    public static readonly PlayerDataKey<int> LastWeekWithPaidPrize = new("$seasonCollected", -1);

    /// <summary>The weeks or tournaments for which this leaderboard has paid the player his prize.</summary>
    public static PlayerDataKey<List<int>> PaidPeriods(string leaderboard) => new($"$paid{leaderboard}");

    /// <summary>The player's progress in earlier season passes or tournaments, by their numbers.</summary>
    public static PlayerDataKey<Dictionary<int, T>> Archive<T>(PlayerDataKey current) => new($"$shelf{current.Name}");

    // ---- Friends ----

    public static readonly PlayerDataKey<List<Friend>> Friends = new("$friends");
    public static readonly PlayerDataKey<List<FriendFunctions.Invitation>> RoomInvitations = new("$invitations");
    public static readonly PlayerDataKey<string> Referrer = new("$referrer");
    public static readonly PlayerDataKey<int> ReferralCount = new("$brought");
    public static readonly PlayerDataKey<string> GroupMembership = new("$memberOf");
    public static readonly PlayerDataKey<List<string>> GroupInvitations = new("$groupInvitations");

    /// <summary>A group that the player has founded.</summary>
    public static PlayerDataKey<GroupWithRoles> Group(string id) => new($"$group:{id}");

    // ---- Account ----

    /// <summary>Which running game opened the career last.</summary>
    public static readonly PlayerDataKey<string> LastClientId = new("$machine");

    /// <summary>The hash of the player's recovery key. The recovery key itself isn't stored.</summary>
    public static readonly PlayerDataKey<string> RecoveryHash = new("$recoveryKey");

    /// <summary>
    /// The same for newer recovery keys that the player may not have seen, because the game hasn't confirmed them.
    /// </summary>
    public static readonly PlayerDataKey<List<string>> UnconfirmedRecoveryHashes = new("$newRecoveryKeys");

    /// <summary>
    /// A note for the player's next login: how many hours of his career were lost, or −1 if it starts over.
    /// </summary>
    public static readonly PlayerDataKey<int> RestoredBackupAgeInHours = new("$restored");

    public static readonly PlayerDataKey<long> DeletionTime = new("$deletion");
    public static readonly PlayerDataKey<string> Language = new("$language");
    public static readonly PlayerDataKey<string> LastPlayedGameVersion = new("$playedVersion");
    public static readonly PlayerDataKey<string> NewestPlayedGameVersion = new("$newestVersion");
    public static readonly PlayerDataKey<NameChanges.NameChangeRecord> NameChangeRecord = new("$paidName");
    public static readonly PlayerDataKey<List<string>> NamesReportedByPlayer = new("$reported");
}

using Career;
using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>
/// A driver's card: the driver himself, from the balance data, and how this copy has developed. If the
/// player doesn't own the card, it is created from the driver's ID, or from the stored data of an opponent.
/// </summary>
public sealed partial class DriverInventoryItem : InventoryItem, IPerson
{
    private const int StatCount = (int)DriverStats.Count;

    private DriverBalanceData? mData;
    private DriverCardState mState = new();
    private DriverFreeAgentTraits? mFreeAgentTraits;

    public DriverInventoryItem() { }
    public DriverInventoryItem(ItemInstance item) => Set(item);
    public DriverInventoryItem(string item_id) => Set(item_id);

    public DriverInventoryItem(DriverSerialized item)
    {
        mState.Level = item.Level;
        Set(item.ItemId);
        SetStats(item.Upgrades);
    }

    public override void Set(ItemInstance item)
    {
        base.Set(item);
        LoadDriverBalanceData();
        mState = DriverCardState.Read(item.CustomData);
        mState.ContractRaceCount ??= Game.instance.titleDataManager.balanceDataTable.GetDefaultDriverContractLength();
        mFreeAgentTraits = new();
        mFreeAgentTraits.Setup(this);
        if (inHiringState)
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                .InDriverHireState);
    }

    public override void Set(string item_id)
    {
        base.Set(item_id);
        LoadDriverBalanceData();
        mState.Stats = new int[StatCount];
    }

    public void Set(string item_id, int inLevel)
    {
        mState.Level = inLevel;
        Set(item_id);
    }

    private void LoadDriverBalanceData()
    {
        mType = InventoryItemType.Driver;
        mData = Game.instance.balanceDataManager.GetDriverBalanceData(mItemId);
    }

    // ---- How this copy has developed ----

    /// <summary>
    /// Everything that the backend stores with the driver's card, such as his level and his contract.
    /// </summary>
    public DriverCardState state => mState;

    /// <summary>The driver with the rules that game and backend share.</summary>
    public CareerDriver career => new(Title.careerBalancingTables, itemId, mState);

    public int level { get => mState.Level; set => mState.Level = value; }
    public int XP => mState.XP;
    public int TraitLevel => mState.TraitLevel;
    public int version => mState.Version;
    public int contractRaceCount => mState.ContractRaceCount ?? 0;
    public bool inHiringState => mState.IsHiringPending;
    public bool isNewSigning { get; set; }

    public void SetStats(IReadOnlyList<int>? inStats) =>
        mState.Stats = inStats is { Count: StatCount } ? [.. inStats] : new int[StatCount];

    public void UpdateStats(int[]? upgrade)
    {
        if (upgrade is { Length: StatCount }) mState.Stats = [.. upgrade];
    }

    public void RefreshTraits() => mFreeAgentTraits?.UpdateTraits();

    public void UpdateTemporaryTraits(List<TemporaryTrait> inTraits)
    {
        mState.TemporaryTraits = inTraits;
        RefreshTraits();
    }

    public void UpdatePostRaceData(PostRaceDriverResult data)
    {
        mState.XP = data.XP;
        mState.IsWillingToRenewContract = data.WillRenew ?? mState.IsWillingToRenewContract;
        if (data.Traits != null) UpdateTemporaryTraits(data.Traits);
    }

    /// <summary>
    /// Updates the contract data from the backend's reply. Values that the reply doesn't contain stay as they are.
    /// </summary>
    public void UpdateContractData(DriverContractResult contract_data)
    {
        mState.Patience = contract_data.Patience ?? mState.Patience;
        mState.DealPoint = contract_data.DealPoint ?? mState.DealPoint;
        mState.DealOffer = contract_data.DealOffer ?? mState.DealOffer;
        mState.Contract = contract_data.Contract ?? mState.Contract;
        mState.ContractRaceCount = contract_data.ContractRaceCount ?? mState.ContractRaceCount;
        mState.IsWillingToRenewContract = contract_data.WillRenew ?? mState.IsWillingToRenewContract;
    }

    public void OnUpgraded(UpgradeResponse upgrade)
    {
        mState.Level++;
        UpdateStats(upgrade.Stats);
        mState.XP = upgrade.XP;
        mState.TraitLevel = upgrade.TraitLevel;
        mState.IsWillingToRenewContract = false;
        mFreeAgentTraits?.UpdateTraits();
    }

    public void OnRespecced(RespecResponse respecResponse)
    {
        UpdateStats(respecResponse.Stats);
        mState.Version = respecResponse.Version;
    }

    public void SetXP(int xp) => mState.XP = xp;
    public void SetRemainingContractRaceCount(int races) => mState.ContractRaceCount = races;
    public void DecreaseContractRaceCount() => mState.ContractRaceCount--;

    // ---- Team ----

    public Team? team { get; private set; }
    public void PutInTeam(Team inTeam) => team = inTeam;
    public void RemoveFromTeam() => team = null;

    // ---- Skills ----

    public int GetBaseStat(DriverStats stat) => mData?.GetStat(stat) ?? 0;
    public int GetUnmodifiedStat(DriverStats stat) => GetBaseStat(stat) + mState.Stats[(int)stat];

    /// <summary>
    /// The driver's skill with all bonuses that he has in his team: from
    /// his traits, his team-mate, the strategy and the headquarters.
    /// </summary>
    public int GetStat(DriverStats stat, bool filterOutRaceTraits = false) => team?.GetCarIndex(this) is { } car
        ? team.GetDriverStat(car, stat, filterOutRaceTraits)
        : GetStatWithoutTeamBonuses(stat);

    public int GetOverallStat(bool inShowTraitModification = true, bool filterOutRaceTraits = false)
    {
        if (!inShowTraitModification) return Mean(GetUnmodifiedStat);
        return team?.GetCarIndex(this) is { } car
            ? LimitRating(Mean(stat => GetStat(stat, filterOutRaceTraits))
                + team.GetRatingBonusFromTraits(car, filterOutRaceTraits))
            : GetOverallRatingWithoutTeamBonuses();
    }

    /// <summary>Limits a rating to the highest value that its bar can show. The race also uses higher values.</summary>
    private static int LimitRating(int overall) => Math.Min(overall, DriverBalanceData.MAX_DRIVER_STAT_VALUE);

    private static int Mean(Func<DriverStats, int> skill) => (int)MathF.Floor(SumSkills(skill) / (float)StatCount);

    private static int SumSkills(Func<DriverStats, int> skill) =>
        Enumerable.Range(0, StatCount).Sum(stat => skill((DriverStats)stat));

    /// <summary>
    /// The driver's skill without any bonuses from his team. Use it to compare drivers, because another
    /// driver in his place would get the same bonuses from strategy, team-mate and headquarters.
    /// </summary>
    public int GetStatWithoutTeamBonuses(DriverStats stat) =>
        GetUnmodifiedStat(stat) + (mFreeAgentTraits?.GetStatsTraitModifier(stat.ToSimStat()) ?? 0);

    public int GetOverallRatingWithoutTeamBonuses() => LimitRating(Mean(GetStatWithoutTeamBonuses)
        + (mFreeAgentTraits?.GetStatsTraitModifier(DriverStat.Overall) ?? 0));

    /// <summary>How many sixths of a point the driver has towards the next point of his rating, from 0 to 5.</summary>
    public int GetOverallStatSubLevel() => SumSkills(stat => GetStat(stat)) % StatCount;

    public int GetQuality(bool include_modifiers) =>
        DriverBalanceData.GetRarityForOverallRating(GetOverallStat(include_modifiers));

    public int quality => GetQuality(true);

    public static DriverStat GetSimStatType(DriverStats stat) => stat.ToSimStat();

    // ---- The driver himself ----

    public DriverBalanceData data => mData ?? Unknown;
    private static readonly DriverBalanceData Unknown = new() { Removed = true };

    public string name => data.FullName;
    public string firstName => data.FirstName;
    public string lastName => data.LastName;
    public string threeLetterName => data.ThreeLetterName;
    public int nationality => data.Nationality;
    public string imageName => data.Img;
    public bool hasPortrait => data.HasPortrait();
    public byte[] portrait => data.Portrait;
    public Person.Gender gender => (Person.Gender)data.Gender;
    public int unlocksAtSeries => data.UnlockSeries;
    public int unlocksAtClass => data.UnlockClass;

    public object? GetTeam() => team;
}

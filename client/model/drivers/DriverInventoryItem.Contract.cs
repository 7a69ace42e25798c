using Career;

/// <summary>A driver's card. This file contains the driver's traits, costs and contract talks.</summary>
public sealed partial class DriverInventoryItem
{
    private static TitleDataManager Title => Game.instance.titleDataManager;

    // ---- Traits ----

    /// <summary>The id of the trait that the driver always has, at his current trait level; 0 if he has none.</summary>
    public int permanentTrait =>
        data.TraitIds is { Length: > 0 } ids ? ids[Math.Clamp(TraitLevel, 0, ids.Length - 1)] : 0;

    public BaseTrait? GetPermanentTrait() => Game.instance.traitManager.GetTrait(permanentTrait);

    private IEnumerable<TemporaryTrait> GetActiveTemporaryTraits(bool includesTraitsFromConfig = true)
    {
        var now = ServerTime.GetCurrentServerTime();
        var traits = includesTraitsFromConfig
            ? mState.TemporaryTraits.Concat(Title.GetRealWorldTemporaryTraits(this) ?? [])
            : mState.TemporaryTraits;
        return traits.Where(trait => trait.IsActive(now));
    }

    public bool HasTemporaryTraitEnded(DateTime previousUpdateTime) =>
        mState.TemporaryTraits.Exists(trait =>
            trait.IsActive(previousUpdateTime) && !trait.IsActive(ServerTime.GetCurrentServerTime()));

    public void GetTemporaryTraits(List<BaseTrait> traits)
    {
        foreach (var trait in GetActiveTemporaryTraits())
            if (Game.instance.traitManager.GetTrait(trait.ID) is { } traitDefinition)
                traits.Add(traitDefinition);
    }

    public void GetTemporaryTraits(List<TemporaryTrait> traits, bool include_real_world_traits) =>
        traits.AddRange(GetActiveTemporaryTraits(include_real_world_traits));

    public void GetAllTraits(List<BaseTrait> allTraits)
    {
        GetTemporaryTraits(allTraits);
        if (GetPermanentTrait() is { } permanentTraitDefinition) allTraits.Add(permanentTraitDefinition);
    }

    public void GetAllTraitIDs(List<int> inList)
    {
        if (permanentTrait != 0) inList.Add(permanentTrait);
        inList.AddRange(GetActiveTemporaryTraits().Select(trait => trait.ID));
    }

    // ---- Costs: they depend on the driver's rating without traits ----

    private int Overall => GetOverallStat(inShowTraitModification: false);

    public int xpRequiredToLevelUp => Title.GetXPRequiredToLevelUp(level, Overall);
    public int LevelUpCost => Title.GetLevelUpCost(level, Overall);
    public int RespecCost => Title.GetRespecCost(Overall);
    public int SkipWontSignCost => Title.GetSkipWontSignCost(Overall);

    public bool isAtMaxLevel => level >= Title.GetMaxLevelForDriver(data);
    public bool canUpgradeForInventoryUpgradeCount => !isAtMaxLevel;

    /// <summary>Whether to offer an upgrade; false on screens that don't show upgrades.</summary>
    public bool canUpgrade => UIManager.InstanceExists
        && UIManager.instance.currentScreen?.navBarSettings is { showUpgrade: true } && !isAtMaxLevel;

    /// <summary>
    /// Whether the driver's skill points can be redistributed for
    /// free, because a new version of the game has changed his skills.
    /// </summary>
    public bool IsFreeRespec() => version < data.Version;

    // ---- Contract ----

    public bool contractRunOut => !mState.IsUnderContract;
    public int contractSignCost => data.SigningCost;
    public GameEnums.CarQuality contractCarQuality => mState.Contract?.CarQuality ?? GameEnums.CarQuality.Equal;
    public DriverContractDetails? contractDetails => mState.Contract;
    public int contractRenewalCost => GetContractRenewalCost();

    public int GetContractRenewalCost() => mData == null ? 0 : career.RenewalCost;

    /// <summary>
    /// The price of a renewal. A team that can't afford it, even by changing its tokens into
    /// money, pays what it has left, because without drivers it couldn't earn anything.
    /// </summary>
    private int AffordableRenewalPrice => EntryFees.GetAffordableFee(contractRenewalCost,
        Game.instance.financeManager.money, Game.instance.financeManager.tokens);

    private bool DoesDriverAcceptLowerPrice => contractRunOut && AffordableRenewalPrice < contractRenewalCost;

    public bool willRenewContract => mState.IsWillingToRenewContract || DoesDriverAcceptLowerPrice;

    /// <summary>How many races the driver's contract lasts each time that it is signed or renewed.</summary>
    public int contractLengthInRaces => contractDetails?.Length is > 0 and var signed
        ? signed
        : Title.balanceDataTable.GetDefaultDriverContractLength();

    /// <summary>
    /// What the player pays to renew the driver's contract. The price is updated until he
    /// pays, because a team that is short of money only pays what it has left.
    /// </summary>
    public Transaction renewalPurchase => new()
        { title = Texts.RenewContract, money = AffordableRenewalPrice, recalculateTransaction = () => renewalPurchase };

    /// <summary>
    /// How many more offers the driver will refuse before he breaks off the talks; 0 while he doesn't want to talk.
    /// </summary>
    public int patience => Game.instance.userDataManager.IsDriverInCooldown(this, out _)
        ? 0
        : mState.Patience + Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Extra_Patience);

    public bool WillDriverNotSign(int tier, int champ_class) => !DoesDriverAcceptLowerPrice && (data.Removed
        || (patience < 1 && !willRenewContract)
        || !Unlocks.IsItemUnlocked(data.UnlockSeries, data.UnlockClass, tier, champ_class));

    /// <summary>Whether the player can't sign this driver on any terms.</summary>
    public bool WillDriverNotSign() =>
        WillDriverNotSign(ChampionshipProgress.currentSeriesID, (int)ChampionshipProgress.highestClass);

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    /// <summary>
    /// Whether this copy of the driver's card can be removed. It can't while the
    /// player is negotiating a contract with the driver.
    /// </summary>
    public bool CanBeSafelyRemoved() => dealPoint == 0 && mState.DealOffer.Count == 0;

    /// <summary>
    /// The rating that an offer needs so that the driver accepts it; 0 if there are no contract talks.
    /// </summary>
    public int dealPoint => mState.DealPoint;

    /// <summary>
    /// The rating that an offer really needs: <see cref="dealPoint"/>,
    /// or 0 for the first signing of a career, which always succeeds.
    /// </summary>
    public int requiredOfferValue => DriverContracts.IsSigningFirstDriver ? 0 : dealPoint;

    /// <summary>
    /// Whether the driver has accepted an offer, and the player still has to choose his
    /// car. Also checks the offer, because in older careers <see cref="inHiringState"/>
    /// can still be set although the driver has refused a later offer.
    /// </summary>
    public bool isWaitingForCarAssignment =>
        inHiringState && (encodedContractOffer.Count == 0 || dealOfferValue >= requiredOfferValue);

    public IReadOnlyList<int> encodedContractOffer => mState.DealOffer;
    private OfferTerms DealOfferTerms => RatedOffer.FromList(mState.DealOffer)!.Value.Terms;
    public int dealOfferValue { get => mState.DealOffer[0]; set => mState.DealOffer[0] = value; }
    public int dealOfferCarQuality => DealOfferTerms.CarQuality;
    public int dealOfferContractCost => DealOfferTerms.Cost;
    public int dealOfferContractStaff => DealOfferTerms.Staff;
    public int dealOfferContractLength => DealOfferTerms.Length == OfferTerms.StandardLength
        ? Title.balanceDataTable.defaultDriverContractLengthIndex
        : DealOfferTerms.Length;
}

using Career;

/// <summary>Traits, costs and talks.</summary>
public sealed partial class DriverInventoryItem
{
    private static TitleDataManager Title => Game.instance.titleDataManager;

    // ---- Traits ----

    /// <summary>The trait that he always has: it grows with his trait level.</summary>
    public int permanentTrait => data.TraitIds is { Length: > 0 } ids ? ids[Math.Clamp(TraitLevel, 0, ids.Length - 1)] : 0;

    public BaseTrait? GetPermanentTrait() => Game.instance.traitManager.GetTrait(permanentTrait);

    private IEnumerable<TemporaryTrait> ActiveTemporaryTraits(bool realWorld = true)
    {
        var now = ServerTime.GetCurrentServerTime();
        var traits = realWorld ? mState.TemporaryTraits.Concat(Title.GetRealWorldTemporaryTraits(this) ?? []) : mState.TemporaryTraits;
        return traits.Where(trait => trait.IsActive(now));
    }

    public bool HasMoodEnded(DateTime since) => mState.TemporaryTraits.Exists(trait => trait.IsActive(since) && !trait.IsActive(ServerTime.GetCurrentServerTime()));

    public void GetTemporaryTraits(List<BaseTrait> traits)
    {
        foreach (var trait in ActiveTemporaryTraits())
            if (Game.instance.traitManager.GetTrait(trait.ID) is { } found) traits.Add(found);
    }

    public void GetTemporaryTraits(List<TemporaryTrait> traits, bool include_real_world_traits) =>
        traits.AddRange(ActiveTemporaryTraits(include_real_world_traits));

    public void GetAllTraits(List<BaseTrait> allTraits)
    {
        GetTemporaryTraits(allTraits);
        if (GetPermanentTrait() is { } permanent) allTraits.Add(permanent);
    }

    public void GetAllTraitIDs(List<int> inList)
    {
        if (permanentTrait != 0) inList.Add(permanentTrait);
        inList.AddRange(ActiveTemporaryTraits().Select(trait => trait.ID));
    }

    // ---- Costs: they hang on his rating without traits ----

    private int Overall => GetOverallStat(inShowTraitModification: false);

    public int xpRequiredToLevelUp => Title.GetXPRequiredToLevelUp(level, Overall);
    public int LevelUpCost => Title.GetLevelUpCost(level, Overall);
    public int RespecCost => Title.GetRespecCost(Overall);
    public int SkipWontSignCost => Title.GetSkipWontSignCost(Overall);

    public bool isAtMaxLevel => level >= Title.GetMaxLevelForDriver(data);
    public bool canUpgradeForInventoryUpgradeCount => !isAtMaxLevel;

    /// <summary>Only where the screen shows upgrades at all.</summary>
    public bool canUpgrade => UIManager.InstanceExists && UIManager.instance.currentScreen?.navBarSettings is { showUpgrade: true } && !isAtMaxLevel;

    /// <summary>His skills have changed in a new version of the game, so placing the points anew costs nothing.</summary>
    public bool IsFreeRespec() => version < data.Version;

    // ---- Contract ----

    public bool contractRunOut => !DriverRules.IsUnderContract(mState);
    public int contractSignCost => data.SigningCost;
    public GameEnums.CarQuality contractCarQuality => mState.Contract?.CarQuality ?? GameEnums.CarQuality.Equal;
    public DriverContractDetails? contractDetails => mState.Contract;
    public int contractRenewalCost => GetContractRenewalCost();
    public int GetContractRenewalCost() => mData == null ? 0 : DriverRules.GetRenewalCost(Title.career, itemId, mState);

    /// <summary>Without drivers there is no race that could pay for them, so a team that has run dry pays what is left.</summary>
    private int RenewalPrice => EntryFees.Affordable(contractRenewalCost, Game.instance.financeManager.money, Game.instance.financeManager.tokens);

    private bool GivesIn => contractRunOut && RenewalPrice < contractRenewalCost;

    public bool willRenewContract => mState.Renew || GivesIn;

    /// <summary>For how many races he signs, and signs anew.</summary>
    public int contractLength => contractDetails?.Length is > 0 and var signed ? signed : Title.balanceDataTable.GetDefaultDriverContractLength();

    /// <summary>What a team pays that has run dry hangs on what the last contract left.</summary>
    public Transaction renewal => new() { title = Texts.RenewContract, money = RenewalPrice, byNow = () => renewal };

    /// <summary>None while he will not talk at all.</summary>
    public int patience => Game.instance.userDataManager.IsDriverInCooldown(this, out _)
        ? 0 : mState.Patience + Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Extra_Patience);

    public bool WillDriverNotSign(int tier, int champ_class) => !GivesIn && (data.Removed || patience < 1 && !willRenewContract
        || !Unlocks.IsUnlocked(data.UnlockSeries, data.UnlockClass, tier, champ_class));

    /// <summary>Nor by any other terms.</summary>
    public bool WillDriverNotSign() => WillDriverNotSign(Place.currentSeriesID, (int)Place.highestClass);
    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    /// <summary>Nothing hangs on this copy.</summary>
    public bool CanBeSafelyRemoved() => dealPoint == 0 && mState.DealOffer.Count == 0;

    /// <summary>What he must be offered at least; 0 when nobody talks to him.</summary>
    public int dealPoint => mState.DealPoint;

    /// <summary>From which offer on he signs.</summary>
    public int signsFrom => DriverContracts.IsFirstSigning ? 0 : dealPoint;

    /// <summary>He has said yes and not heard yet whose car he gets. Older careers still wait for some who have refused other terms since.</summary>
    public bool waitsForCar => inHiringState && (dealOffer.Count == 0 || dealOfferValue >= signsFrom);

    public IReadOnlyList<int> dealOffer => mState.DealOffer;
    public int dealOfferValue { get => mState.DealOffer[0]; set => mState.DealOffer[0] = value; }
    public int dealOfferCarQuality => mState.DealOffer[1];
    public int dealOfferContractCost => mState.DealOffer[2];
    public int dealOfferContractStaff => mState.DealOffer[3];
    public int dealOfferContractLength => mState.DealOffer.Count > 4 ? mState.DealOffer[4] : Title.balanceDataTable.defaultDriverContractLengthIndex;
}

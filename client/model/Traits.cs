using Career;

/// <summary>
/// A named effect that a card carries. There is one object per trait, shared by all cards.
/// </summary>
public abstract class BaseTrait(TraitText text)
{
    private readonly int[] mUITyreCompounds = text.CMPS ?? [];

    public int traitID { get; } = TraitIds.GetTraitIDFromDesignString(text.ID);
    public string designID => text.ID;
    public string name => text.N;
    public string tip => text.T;
    public string iconPath => text.I;
    public bool isPositiveTrait => text.NEG != true;
    public bool? isNegativeTraitNullable => text.NEG;
    public int[]? upgradeCost => text.C;
    public int upgradeTimeRaces => text.UT ?? 0;
    public int? upgradeTimeRacesNullable => text.UT;

    /// <summary>
    /// The key of the text that describes the trait. <see cref="SetupLocalisation"/>
    /// provides the values for the text's placeholders.
    /// </summary>
    public string description => text.D;
    public string cardDescription => text.CD;

    public bool affectsUITyreSpeed => text.ATS;
    public bool affectsUITyreWear => text.ATW;
    public IReadOnlyList<int> uiTyreCompounds => mUITyreCompounds;
    public bool AffectsTyreCompound(int compound) => mUITyreCompounds.Contains(compound);

    public virtual bool IsTemporaryTrait() => false;

    /// <summary>Provides the trait's numbers for the placeholders in its texts.</summary>
    public abstract StringVariableParser SetupLocalisation();

    /// <summary>
    /// The icon's name among the icons that the game draws itself, which is the
    /// end of <see cref="iconPath"/>: "overtake" for "Cards-Trait_overtake".
    /// </summary>
    public string iconName => iconPath[(iconPath.LastIndexOf('_') + 1)..];

    public Sprite? GetIcon() =>
        App.IsActive() ? App.instance.atlasManager.GetSprite(AtlasManager.Atlas.Cards, iconPath) : null;
}

/// <summary>A trait and how much it adds to a value, for the lists that explain the value.</summary>
public sealed record TraitModifiers(BaseTrait trait, int modifier)
{
    /// <summary>Adds the trait to the list, unless it changes nothing.</summary>
    public static void Add(List<TraitModifiers> list, BaseTrait trait, int modifier)
    {
        if (modifier != 0) list.Add(new(trait, modifier));
    }
}

/// <summary>A trait of a circuit.</summary>
public sealed class TrackTrait(TrackTraitText text)
{
    public string name => text.N;
    public string description => text.D;
    public string icon => text.I;
}

/// <summary>One fixed bonus of a stats trait.</summary>
public readonly record struct StatsTraitBonus(StatsTraitBonus.BonusType bonusType, int bonusValue)
{
    public enum BonusType
    {
        Reliability, Performance, FuelEfficiency, Overall, TeamMateOverall, TeamMateOvertaking, TeamMateDefending,
        TeamMateQualifying, TeamMateSpeed, TeamMateSmoothness, TeamMateRaceStarts, Overtaking, Defending, Qualifying,
        Speed, Smoothness, RaceStarts, PrizeMoney, PrizeShards, PitTimeTenths, PitPercentage, ContractCost, XPRate,
        EngineerPerf, ContractRenewalCost, TeamMateXPRate, ExtraMaterial, NONE
    }

    /// <summary>
    /// The names of the bonuses in the content files, in the order of <see cref="BonusType"/>. Two of them are
    /// easily confused: CONTRACT_COST_PCT is <c>ContractCost</c>, CONTRACTCOST is <c>ContractRenewalCost</c>.
    /// </summary>
    private static readonly string[] BonusNamesInContent =
    [
        "REL", "PERF", "FE", "RATING", "TMRATING", "TMOV", "TMDF", "TMQLY", "TMSP", "TMSM", "TMRS", "OV", "DF", "QLY",
        "SP", "SM", "RS", "PRZMNY", "PRZSHARD", "PIT_TIME_TENTHS", "PIT_PCT", "CONTRACT_COST_PCT", "XPRATE", "ENGPERF",
        "CONTRACTCOST", "TMXPRATE", "EXTRA_MAT",
    ];

    public static BonusType Parse(string? name) => Array.IndexOf(BonusNamesInContent, name) is >= 0 and var type
        ? (BonusType)type
        : BonusType.NONE;

    public static BonusType GetBonusTypeForDriverStat(DriverStat stat) => stat switch
    {
        DriverStat.Overall => BonusType.Overall,
        >= DriverStat.Overtaking and <= DriverStat.Starts => BonusType.Overtaking + (stat - DriverStat.Overtaking),
        _ => BonusType.NONE,
    };

    /// <summary>The type of the bonus that improves this stat of the other car's driver.</summary>
    public static BonusType GetBonusTypeImprovingTeamMateStat(DriverStat stat) =>
        stat is >= DriverStat.Overall and <= DriverStat.Starts ? BonusType.TeamMateOverall + (int)stat : BonusType.NONE;

    public static BonusType GetBonusTypeForCarStat(CarStat stat) => stat switch
    {
        CarStat.FuelEfficiency => BonusType.FuelEfficiency,
        CarStat.Reliability => BonusType.Reliability,
        CarStat.Performance => BonusType.Performance,
        _ => BonusType.NONE,
    };
}

/// <summary>
/// A trait that gives fixed bonuses to drivers, cars or income while its conditions
/// hold. The end of a temporary trait is stored with the driver's card, not here.
/// </summary>
public sealed class StatsTrait : BaseTrait
{
    private readonly List<StatsTraitBonus> mBonuses = [];

    public StatsTrait(TraitText text) : base(text)
    {
        balance = Game.instance.titleDataManager.GetBalanceDataForTrait(traitID);
        if (balance == null)
        {
            Debug.Log($"Can't read trait data for trait ID {designID}, trait will do nothing!");
            return;
        }
        foreach (var (name, value) in balance.B) mBonuses.Add(new(StatsTraitBonus.Parse(name), value));
        allDriverStatsBonusUI = GetBonusSharedByAllSkills(StatsTraitBonus.GetBonusTypeForDriverStat);
        allTMDriverStatsBonusUI = GetBonusSharedByAllSkills(StatsTraitBonus.GetBonusTypeImprovingTeamMateStat);
    }

    /// <summary>
    /// The trait's bonuses from the remote configuration; null if the configuration
    /// doesn't contain the trait, which then has no effect.
    /// </summary>
    public StatsTraitBalanceData? balance { get; }

    /// <summary>The bonus for all six skills of a driver; 0 if the skills have different bonuses.</summary>
    public int allDriverStatsBonusUI { get; }
    public int allTMDriverStatsBonusUI { get; }

    public int[]? compatibleEngines => balance?.EN;
    public int? durationMinutes => balance?.DUR;
    public bool onlySameNationality => balance?.SN == true;
    public bool? betterCar => balance?.BC;
    public override bool IsTemporaryTrait() => balance?.DUR != null;

    private int GetBonusSharedByAllSkills(Func<DriverStat, StatsTraitBonus.BonusType> getBonusType)
    {
        var first = (int)GetBonusValue(getBonusType(DriverStat.Overtaking));
        for (var stat = DriverStat.Defending; stat <= DriverStat.Starts; stat++)
            if ((int)GetBonusValue(getBonusType(stat)) != first)
                return 0;
        return first;
    }

    public bool ContainsBonus(StatsTraitBonus.BonusType bonusType) =>
        mBonuses.Exists(bonus => bonus.bonusType == bonusType);

    /// <summary>The trait's bonus of this type, whether or not its conditions hold.</summary>
    public float GetBonusValue(StatsTraitBonus.BonusType bonusType) =>
        mBonuses.Sum(bonus => bonus.bonusType == bonusType ? bonus.bonusValue : 0);

    public float GetBonusFreeAgent(StatsTraitBonus.BonusType bonusType) =>
        HasConditions() ? 0 : GetBonusValue(bonusType);

    public bool HasConditions() => balance is { SN: true } or { BC: not null } or { EN: not null };

    /// <summary>Whether the trait is active in the player's car with this index.</summary>
    public bool IsTraitActive(int carIndex) =>
        Game.instance.player.team is { } team ? IsTraitActive(team, carIndex) : balance?.EN == null;

    public bool IsTraitActive(Team team, int carIndex) =>
        balance != null && (!HasConditions() || team.carsAndBonuses.IsActive(balance, carIndex));

    public float GetBonus(StatsTraitBonus.BonusType bonusType, int carIndex) =>
        IsTraitActive(carIndex) ? GetBonusValue(bonusType) : 0;

    public override StringVariableParser SetupLocalisation()
    {
        if (mBonuses is not [var first, ..]) return new();
        return new()
        {
            intValue1 = first.bonusValue, intValue2 = mBonuses[Math.Min(1, mBonuses.Count - 1)].bonusValue,
            floatValue1 = first.bonusType == StatsTraitBonus.BonusType.PitTimeTenths ? first.bonusValue * 0.1f : 0,
        };
    }

    /// <summary>
    /// Adds the stats traits among these ids to a list. Race traits are skipped; unknown ids are logged.
    /// </summary>
    public static void Collect(IEnumerable<int> ids, List<StatsTrait> collectedTraits)
    {
        var manager = Game.instance.traitManager;
        foreach (var id in ids)
        {
            if (manager.IsSimTrait(id)) continue;
            if (manager.GetTrait(id) is StatsTrait trait)
                collectedTraits.Add(trait);
            else
                Debug.Log($"Could not categorize trait id: {id}");
        }
    }
}

/// <summary>A trait that has an effect during the race, while its conditions hold.</summary>
public sealed class RaceTrait(TraitText text) : BaseTrait(text)
{
    /// <summary>The trait's effect in the simulation; null if the simulation doesn't know the trait.</summary>
    public RaceTraitSim? simTrait { get; private set; }
    public void SetSimTrait(RaceTraitSim sim) => simTrait = sim;

    public override StringVariableParser SetupLocalisation()
    {
        if (simTrait?.modifierBonuses is not [var first, ..] bonuses) return new();
        return new()
        {
            floatValue1 = first.second, intValue1 = (int)first.second,
            intValue2 = bonuses.Count > 1 ? (int)bonuses[1].second : 0
        };
    }
}

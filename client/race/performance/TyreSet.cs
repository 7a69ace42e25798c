/// <summary>The tyres of a car as the race shows them: the compound, and how much is left of it.</summary>
public sealed class TyreSet : SimTyreSet
{
    private sealed record CompoundInfo(Tread Tread, string ShortName, float Durability, float Speed);

    /// <summary>Tread, short name, durability and speed of each compound, indexed by compound.</summary>
    private static readonly CompoundInfo[] CompoundInfos =
    [
        new(Tread.Slick, "U", 0.16f, 6 / 7f),
        new(Tread.Slick, "SS", 0.36f, 5 / 7f),
        new(Tread.Slick, "S", 0.48f, 4 / 7f),
        new(Tread.Slick, "M", 0.6f, 3 / 7f),
        new(Tread.Slick, "H", 0.8f, 2 / 7f),
        new(Tread.LightTread, "I", 0.8f, 0),
        new(Tread.HeavyTread, "W", 0.8f, 0),
        new(Tread.Slick, "H", 0.6f, 1),
        new(Tread.Slick, "SH", 1, 1 / 7f),
        new(Tread.AllWeather, "M", 1, 3 / 7f),
    ];

    private static readonly CompoundInfo Unknown = new(Tread.Slick, "", 0, 0);

    public Compound mCompound = Compound.Soft;

    private static Circuit? Circuit => Game.instance.sessionManager.eventDetails?.circuit;
    private static RaceRules Rules => Game.instance.sessionManager.raceRules;

    private static CompoundInfo GetCompoundInfo(Compound compound) =>
        (uint)compound < (uint)CompoundInfos.Length ? CompoundInfos[(int)compound] : Unknown;

    // ---- What the circuit offers ----

    private static OfferedTyreCompounds OfferedCompounds => Circuit is { } circuit
        ? new(circuit.firstTyreOption, circuit.secondTyreOption, circuit.thirdTyreOption, Rules.tyreCompoundsAvailable)
        : new(Compound.Soft, Compound.Soft, Compound.Soft, 1);

    public static TyreOption GetTyreOption(Compound inCompound) =>
        OfferedCompounds.FindTyreOptionWithCompound(inCompound);

    public static Compound GetTyreCompound(TyreOption inOption)
    {
        // In races without pit stops, all cars use all-weather tyres.
        return Rules.IsRuleActive(RuleType.Pitting) ? OfferedCompounds[inOption] : Compound.AllWeather;
    }

    /// <summary>The compounds that the crew can fit in this race, dry ones first.</summary>
    public static IReadOnlyList<Compound> AvailableCompounds =>
    [
        .. new[] { TyreOption.First, TyreOption.Second, TyreOption.Third, TyreOption.Intermediates, TyreOption.Wets }
            .Select(GetTyreCompound).Distinct()
    ];

    /// <summary>The compounds for a dry track: slicks or, in races without pit stops, all-weather tyres.</summary>
    public static IEnumerable<Compound> DryCompounds =>
        AvailableCompounds.Where(static compound => GetTread(compound) is Tread.Slick or Tread.AllWeather);

    /// <summary>The tyres that suit the track at this moment, for a car for which the player has chosen none.</summary>
    public static TyreOption GetRecommendedTyreOptionRightNow() => GetRecommendedTreadRightNow() switch
    {
        Tread.HeavyTread => TyreOption.Wets,
        Tread.LightTread => TyreOption.Intermediates,
        _ => TyreOption.First,
    };

    public static Tread GetRecommendedTreadRightNow() =>
        GetRecommendedTreadForTime(Game.instance.sessionManager.mNormalizedSessionTime);

    public static Tread GetRecommendedTreadForLap(int lap) =>
        GetRecommendedTreadForTime((float)lap / Math.Max(1, Game.instance.sessionManager.lapCount));

    public static Tread GetRecommendedTreadForTime(float raceProgress01) =>
        WrongTreadTimeLosses
            .On(Game.instance.sessionManager.eventDetails.weather.GetNormalizedTrackWaterAtNormalizedTime(
                raceProgress01)).Best;

    // ---- Sets ----

    public static new TyreSet CreateTyreSet(Compound inCompound)
    {
        var set = new TyreSet { mCompound = inCompound, tyreOption = GetTyreOption(inCompound) };
        set.Start();
        UpdateTyreLife(set);
        return set;
    }

    public static TyreSet CreateTyreSet(TyreOption inOption) => CreateTyreSet(GetTyreCompound(inOption));

    public static void UpdateTyreLife(TyreSet set)
    {
        var data = DesignDataManager.GetTyrePerformanceData(set.tyreOption);
        var lap = SimGameUtility.MilesToMeters(Circuit?.Length ?? 0);
        Fill(set.highPerformanceRange, data.highPerformanceLapCount, data.highPerformanceTimeCost);
        Fill(set.mediumPerformanceRange, data.mediumPerformanceLapCount, data.mediumPerformanceTimeCost);
        Fill(set.lowPerformanceRange, data.lowPerformanceLapCount, data.lowPerformanceTimeCost);

        void Fill(TyreSetPerformanceRange range, int laps, float timeCost)
        {
            range.SetMaxDistance(laps * lap);
            range.SetTimeCost(timeCost);
        }
    }

    public static float GetTimeCost(Compound inCompound, float inCondition)
    {
        var set = CreateTyreSet(inCompound);
        set.SetCondition(inCondition);
        return set.GetTimeCost();
    }

    public void Start() => SetCondition(1);

    public override Compound GetCompound() => mCompound;
    public override Tread GetTread() => GetTread(mCompound);
    public override string GetShortName() => GetCompoundInfo(mCompound).ShortName;
    public override float GetDurabilityForUI() => GetDurabilityForUI(mCompound);
    public static Tread GetTread(Compound inCompound) => GetCompoundInfo(inCompound).Tread;
    public static float GetDurabilityForUI(Compound inCompound) => GetCompoundInfo(inCompound).Durability;

    /// <summary>The text key of the compound's name.</summary>
    public static string GetNameKey(Compound inCompound) => inCompound switch
    {
        Compound.UltraSoft => Texts.TyreUltraSoft,
        Compound.SuperSoft => Texts.TyreSuperSoft,
        Compound.Medium => Texts.TyreMedium,
        Compound.Hard => Texts.TyreHard,
        Compound.Intermediate => Texts.TyreIntermediate,
        Compound.Wet => Texts.TyreWet,
        Compound.HyperSoft => Texts.TyreHyperSoft,
        Compound.SuperHard => Texts.TyreSuperHard,
        Compound.AllWeather => Texts.TyreAllWeather,
        _ => Texts.TyreSoft,
    };

    public static float GetSpeedForUI(Compound inCompound) => GetCompoundInfo(inCompound).Speed;

    public void SetConditionText(Label? label) =>
        GameUtility.SetOptionalText(label, $"{(int)(GetCondition() * 100 + 0.5f)}%");

    // ---- How far tyres last on the player's cars ----

    public float GetMaxDistanceBase() =>
        highPerformanceRange.maxDistance + mediumPerformanceRange.maxDistance + lowPerformanceRange.maxDistance;

    /// <summary>
    /// The factor by which the tyres last longer, depending on the driver's smoothness and on traits.
    /// </summary>
    public float GetTyreWearModifier(int inCarIndex)
    {
        var team = Game.instance.player.team;
        var traits = team.GetCar(inCarIndex).traits;
        traits.SetCompoundForCar(mCompound);
        var smoothness = team.GetStat01IncludeConditionalRaceTraits(DriverStat.Smoothness, inCarIndex);
        var tyres = DesignDataManager.GetTyreData();
        var wear = SimMathf.Lerp(tyres.lowRatingDriverSmoothnessTyreWear, tyres.highRatingDriverSmoothnessTyreWear,
            smoothness);
        return 1 / wear * (1 + traits.GetTraitBonusForCar(TraitBonus.TYRE_WEAR) / 100);
    }

    /// <summary>
    /// How many seconds per lap one of the player's cars loses on
    /// these tyres. Some strategy cards reduce the loss on rain tyres.
    /// </summary>
    public static float GetTimeCost(int inCarIndex, Compound inCompound, float inCondition) =>
        GetTimeCost(inCompound, inCondition)
        * (GetTread(inCompound) == Tread.Slick
            ? 1
            : Math.Max(0,
                1 - Game.instance.player.team.GetCar(inCarIndex).traits
                    .GetTraitBonusForCar(TraitBonus.TREADED_TYRE_PERF) / 100));

    public float GetMaxDistance(int inCarIndex) => GetMaxDistanceBase() * GetTyreWearModifier(inCarIndex);
    public float GetOptimalTyreDistance(int inCarIndex) => GetMaxDistance(inCarIndex) * GetCondition();

    public static float CalculateLapRangeOfTyre(int inCarIndex, TyreSet inTyreSet, float inLapLength) =>
        inTyreSet.GetMaxDistance(inCarIndex) / inLapLength;
}

/*
 * Loads the trait files into one dictionary each for stat, race and circuit traits, and answers
 * lookups by ID. OnResourcesLoaded must run first; until then every lookup finds nothing. A race
 * trait joins two sources, its text and its simulation record, and is stored as a RaceTraitSim
 * from which GetTrait takes the version for the interface.
 */
using Career;

/// <summary>All traits, by ID. Those of circuits have IDs such as TT1 instead of numbers.</summary>
public sealed class TraitManager
{
    public const string STAT_TRAITS_DATABASE_FNAME = "statsTraitsData.json",
        RACE_TRAITS_DATABASE_FNAME = "raceTraitsData.json",
        RACE_TRAITS_SIM_DATA_FNAME = "RaceTraitsRedisData.json",
        TRACK_TRAITS_DATABASE_FNAME = "TrackTraits.json";

    private Dictionary<int, StatsTrait> mStatsTraits = [];
    private Dictionary<int, RaceTraitSim> mRaceTraits = [];
    private Dictionary<string, TrackTrait>? mTrackTraits;

    /// <exception cref="ArgumentException">The files contain a trait twice.</exception>
    public void OnResourcesLoaded()
    {
        // Starting from empty dictionaries allows loading again: Add would throw on the IDs left
        // from the previous load.
        mStatsTraits = [];
        mRaceTraits = [];
        foreach (var text in Read<List<TraitText>>(STAT_TRAITS_DATABASE_FNAME) ?? []) Add(new StatsTrait(text));

        var records =
            (Read<List<RaceTraitSharedJSON>>(RACE_TRAITS_SIM_DATA_FNAME, AssetBundleNames.SIM_BALANCE_DATA) ?? [])
            .ToDictionary(record => record.ID);
        foreach (var text in Read<List<TraitText>>(RACE_TRAITS_DATABASE_FNAME) ?? [])
        {
            var trait = new RaceTrait(text);
            // A race trait that has a text but no simulation record is left out, so GetTrait
            // returns null for it and IsSimTrait returns false.
            if (!records.TryGetValue(trait.traitID, out var record)) continue;
            var sim = new RaceTraitSim(trait, record);
            // The trait and its simulation refer to each other, so the trait is created first and
            // receives the simulation afterwards.
            trait.SetSimTrait(sim);
            mRaceTraits.Add(trait.traitID, sim);
        }

        mTrackTraits = Read<Dictionary<string, TrackTraitText>>(TRACK_TRAITS_DATABASE_FNAME)
            ?.ToDictionary(entry => entry.Key, entry => new TrackTrait(entry.Value));

        void Add(StatsTrait trait) => mStatsTraits.Add(trait.traitID, trait);
    }

    /// <summary>
    /// A missing file gives a warning and null, not an exception, so the remaining files still
    /// load.
    /// </summary>
    private static T? Read<T>(string file, string bundle = AssetBundleNames.CARD_BALANCE_DATA) where T : class
    {
        var asset = BalanceDataManager.LoadBalanceData<T>(file, bundle);
        if (asset == null) Debug.LogWarning($"The bundle {bundle} has no {file}: its traits do nothing.");
        return asset;
    }

    public BaseTrait? GetTrait(int traitId)
    {
        // Stat traits take precedence here, whereas IsTraitActive looks among the race traits
        // first. An ID should therefore occur in only one of the two dictionaries.
        if (mStatsTraits.TryGetValue(traitId, out var stats)) return stats;
        return mRaceTraits.TryGetValue(traitId, out var race) ? race.GetUITrait() : null;
    }

    public RaceTraitSim? GetSimRaceTrait(int traitId) => mRaceTraits.GetValueOrDefault(traitId);
    public bool IsSimTrait(int traitId) => mRaceTraits.ContainsKey(traitId);
    public TrackTrait? GetTrackTrait(string? textId) => textId == null ? null : mTrackTraits?.GetValueOrDefault(textId);

    /// <summary>Whether a trait is active at this moment in one of the player's cars; false without a car.</summary>
    public bool IsTraitActive(int traitId, RacingVehicle? racingVehicle)
    {
        if (racingVehicle == null) return false;
        // Race traits depend on the session of this vehicle, stat traits on the car's ID. An
        // unknown ID or a vehicle without session traits gives false.
        if (IsSimTrait(traitId)) return racingVehicle.sessionTraits?.IsTraitActive(traitId) == true;
        return mStatsTraits.GetValueOrDefault(traitId)?.IsTraitActive(racingVehicle.carID) == true;
    }

    public static int GetTraitIDFromDesignString(string text) => TraitIds.GetTraitIDFromDesignString(text);
    public static string GetDesignStringFromTraitID(int id) => TraitIds.GetDesignStringFromTraitID(id);
}

/*
 * Tracks counted goals of two kinds: daily objectives, and one training objective with the levels
 * of three facilities. The ObjectiveManager constructor turns three JSON tables into lookup data
 * and then requests the player's training state, which OnTrainingResponse stores. Daily progress
 * comes separately through OnRollDailyObjectives, which selects objectives from the table and
 * makes them current. From then on, the Increment methods change those same objects locally. The
 * two kinds load independently, and isObjectivesLoaded is true once both have arrived.
 */
using Career;

public enum TrainingFacilityType { Driver, Strategy, Engine }

public enum TrainingDifficulty { Light, Standard, Intense }

public enum TrainingObjectiveType { Race, BeatRival, WinRace, Place5thOrAbove, FinishOnPodium, StartOnPole, FastestLap }

/// <summary>An objective: something that the player has to do a number of times for a reward.</summary>
public abstract class BaseObjective
{
    public int id, maxLevelCutoff, reward, levelRequirement, max, value;
    public string name = "", nameLocID = "", descriptionLocID = "";
    public ObjectiveManager.ObjectiveTypeID type;

    public bool isCompleted => value >= max;

    /// <summary>
    /// Stops at max: with value 4 and max 5, adding 3 gives 5. There is no lower limit for a
    /// negative amount.
    /// </summary>
    public virtual void Increment(int amount) => value = Math.Min(max, value + amount);
    public virtual void Reset() => value = 0;
}

public sealed class DailyObjective : BaseObjective;

/// <summary>A training objective, which levels up one of the team's training facilities.</summary>
public sealed record TrainingData(
    int id,
    string description,
    TrainingDifficulty difficulty,
    TrainingObjectiveType objectiveType,
    int amount,
    int reward,
    int tokenReward,
    int[] rarityCosts)
{
    /// <summary>
    /// Uses the rarity as an index into the costs; a rarity outside the array costs 0.
    /// </summary>
    public int GetCost(int rarity) => rarityCosts.ElementAtOrDefault(rarity);
}

/// <param name="level">The level after the upgrade.</param>
public sealed record TrainingUpgradeCost(TrainingFacilityType facility, int level, int cost);

/// <summary>
/// Daily objectives, and objectives for training a card. No backend
/// hands these out yet: a career has its sponsors' objectives instead.
/// </summary>
public sealed class ObjectiveManager
{
    public enum ObjectiveTypeID
    {
        FinishRace, EarnCard, BeatRival, EarnEpic, EarnRare, EarnUncommon, UpgradeEngine, NewRank, EarnFastestLap,
        StartRacePole, OpenCardPack, FinishOnPodium, LevelUpDriverCard, LevelUpStrategyCard, EarnCommon,
        CompeteInDailyRace, WinRace,
    }

    public const string TRAININGDATA = "Training";

    /// <summary>
    /// The short names are the keys of the JSON rows, so renaming one breaks its mapping. The same
    /// letter differs between the tables: L becomes levelRequirement here, amount in
    /// TrainingDataJSON and level in TrainingUpgradeCostJSON.
    /// </summary>
    private sealed record DailyObjectiveJSON(
        int ID,
        string N,
        string NID,
        string DID,
        int LC,
        int MN,
        int L,
        ObjectiveTypeID T,
        int MX);

    /// <summary>
    /// Has to be public, unlike the other row types, because the public TrainingResponse exposes
    /// it.
    /// </summary>
    public sealed record TrainingDataJSON(
        int ID,
        string DS,
        TrainingDifficulty D,
        TrainingObjectiveType O,
        int L,
        int R,
        int PT,
        int[] C);

    private sealed record TrainingUpgradeCostJSON(TrainingFacilityType F, int L, int MN);

    /// <summary>The player's progress in one of his daily objectives.</summary>
    public sealed record PlayerObjectiveData(int ID, int Type, int Value, int Max, bool Completed);

    /// <summary>
    /// The player's training state as stored under TRAININGDATA. The facility levels start at 1,
    /// which is what a player without stored data gets.
    /// </summary>
    public sealed class TrainingResponse
    {
        public bool hasObjective;
        public TrainingDataJSON? objective;
        public int objectiveValue, engineLevel = 1, driverLevel = 1, strategyLevel = 1;
        public string? itemID;

        /// <summary>
        /// Without an objective this is false, whatever the value. With L = 3, it becomes true at
        /// an objectiveValue of 3.
        /// </summary>
        public bool hasCompletedObjective => objective is { } goal && objectiveValue >= goal.L;
    }

    /// <summary>
    /// Holds the only instance of each daily objective, by ID. ToDictionary throws if two rows
    /// share an ID.
    /// </summary>
    private readonly Dictionary<int, DailyObjective> dailyObjectiveData;
    private readonly List<TrainingData> mTrainingData;
    private readonly List<TrainingUpgradeCost> mTrainingUpgradeCosts;
    private bool mHasLoadedDailyObjectives, mHasLoadedTrainingObjectives;

    public ObjectiveManager()
    {
        dailyObjectiveData = Read<DailyObjectiveJSON>("dailyobjectives.json").ToDictionary(row => row.ID, row =>
            new DailyObjective
            {
                id = row.ID, name = row.N, nameLocID = row.NID, descriptionLocID = row.DID,
                maxLevelCutoff = row.LC, reward = row.MN, levelRequirement = row.L, type = row.T, max = row.MX,
            });
        mTrainingData = Read<TrainingDataJSON>("training.json").ConvertAll(row =>
            new TrainingData(row.ID, row.DS, row.D, row.O, row.L, row.R, row.PT, row.C));
        mTrainingUpgradeCosts = Read<TrainingUpgradeCostJSON>("trainingupgrades.json")
            .ConvertAll(row => new TrainingUpgradeCost(row.F, row.L, row.MN));
        // If this request fails, mHasLoadedTrainingObjectives stays false, and so does
        // isObjectivesLoaded.
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([TRAININGDATA]), reply => OnTrainingResponse(reply.Data),
            PlayFabUtils.OnErrorCallback);
    }

    private static List<T> Read<T>(string file) =>
        JsonHelper.FromJson<List<T>>(Engine.Content.Asset<string>(file, AssetBundleNames.CARD_BALANCE_DATA)!);

    /// <summary>
    /// Each callback reports its own half: onObjectivesLoaded runs after daily objectives arrive,
    /// even if training data hasn't. Check isObjectivesLoaded when both are needed.
    /// </summary>
    public Action? onTrainingLoaded, onObjectivesLoaded;

    public List<DailyObjective> currentDailyObjectives { get; } = [];
    /// <summary>
    /// Replies replace the whole object, so read it afresh instead of keeping a reference.
    /// </summary>
    public TrainingResponse trainingObjective { get; private set; } = new();
    public bool isObjectivesLoaded => mHasLoadedDailyObjectives && mHasLoadedTrainingObjectives;

    // ---- Daily objectives ----

    /// <summary>
    /// Stores the daily objectives that the backend has chosen,
    /// except those that this version of the game doesn't know.
    /// </summary>
    public void OnRollDailyObjectives(List<PlayerObjectiveData> chosenObjectives)
    {
        // Without this, a second roll would add to the old objectives instead of replacing them.
        currentDailyObjectives.Clear();
        foreach (var one in chosenObjectives)
        {
            if (GetDailyObjective(one.ID) is not { } objective) continue;
            // This writes to the shared table entry, so the backend's Max replaces the one from
            // the JSON file. The Completed flag isn't read, because isCompleted compares value
            // with max.
            objective.value = one.Value;
            objective.max = one.Max;
            currentDailyObjectives.Add(objective);
        }
        mHasLoadedDailyObjectives = true;
        onObjectivesLoaded?.Invoke();
    }

    public DailyObjective? GetDailyObjective(int id) => dailyObjectiveData.GetValueOrDefault(id);
    public int GetCompletedDailyObjectiveCount() => currentDailyObjectives.Count(objective => objective.isCompleted);

    /// <summary>
    /// Changes only the objectives in memory and sends nothing to the backend. Every current
    /// objective of this type advances, each up to its own max.
    /// </summary>
    public void IncrementLocal(ObjectiveTypeID type, int amount)
    {
        foreach (var objective in currentDailyObjectives.Where(objective => objective.type == type))
            objective.Increment(amount);
    }

    /// <summary>
    /// Counts new cards for the daily objectives. A card counts for objectives that
    /// ask for any cards, and for those that ask for cards of its rarity.
    /// </summary>
    public void IncrementCardObjectives(IEnumerable<ItemInstance>? items)
    {
        foreach (var item in items ?? [])
        {
            if (!ItemTypeAndRarityCodes.IsInventoryItemACard(item.ItemClass)) continue;
            IncrementLocal(ObjectiveTypeID.EarnCard, 1);
            // An epic card thus adds 1 to EarnCard and 1 to EarnEpic. A rarity not listed here
            // gives null and counts only for EarnCard.
            ObjectiveTypeID? kind = ItemTypeAndRarityCodes.GetInventoryItemRarity(item.ItemClass) switch
            {
                GameEnums.Rarity.Common => ObjectiveTypeID.EarnCommon,
                GameEnums.Rarity.Uncommon => ObjectiveTypeID.EarnUncommon,
                GameEnums.Rarity.Rare => ObjectiveTypeID.EarnRare,
                GameEnums.Rarity.Epic => ObjectiveTypeID.EarnEpic,
                _ => null,
            };
            if (kind is { } rarity) IncrementLocal(rarity, 1);
        }
    }

    // ---- Training ----

    private void OnTrainingResponse(Dictionary<string, string> data)
    {
        mHasLoadedTrainingObjectives = true;
        // A player with no stored training gets a blank state with all facilities at level 1, so
        // trainingObjective needs no null check in that case.
        trainingObjective = data.TryGetValue(TRAININGDATA, out var text)
            ? JsonHelper.FromJson<TrainingResponse>(text)
            : new();
        onTrainingLoaded?.Invoke();
    }

    public void UpdateTrainingObjective(TrainingResponse response) => trainingObjective = response;

    /// <summary>
    /// Clears the fields one by one instead of creating a new TrainingResponse, which would reset
    /// the facility levels to 1.
    /// </summary>
    public void ClearTrainingObjective()
    {
        trainingObjective.hasObjective = false;
        trainingObjective.objective = null;
        trainingObjective.itemID = null;
        trainingObjective.objectiveValue = 0;
    }

    public TrainingData? GetTrainingObjectiveByID(int id) =>
        mTrainingData.Find(trainingObjective => trainingObjective.id == id);

    /// <summary>
    /// Finds a training objective of each difficulty among the
    /// first three; null for a difficulty that none of them has.
    /// </summary>
    public (TrainingData? Light, TrainingData? Standard, TrainingData? Intense) GetTrainingObjectiveDifficulties()
    {
        return (Last(TrainingDifficulty.Light), Last(TrainingDifficulty.Standard), Last(TrainingDifficulty.Intense));

        // If several share a difficulty, the last one wins: for Light, Light, Intense, the second
        // is returned as Light, and Standard is null.
        TrainingData? Last(TrainingDifficulty difficulty) => mTrainingData.Take(3)
            .LastOrDefault(trainingObjective => trainingObjective.difficulty == difficulty);
    }

    /// <returns>The price of the next upgrade; -1 at the highest level.</returns>
    public int GetTrainingUpgradeCost(int currentLevel, TrainingFacilityType facility) =>
        mTrainingUpgradeCosts.Find(upgrade => upgrade.facility == facility && upgrade.level == currentLevel + 1)?.cost
        ?? -1;
}

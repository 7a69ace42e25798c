/*
 * Answers questions about parts and engines from the live game state: whether a part type is open,
 * a level unlocked, a build finished or an upgrade affordable. It keeps no state of its own, so an
 * answer holds only for the moment of the call, and Game.instance must exist. PartsWait and
 * EngineWaits combine the smaller checks into one yes or no. ShowRecycled is the exception, as it
 * opens a dialog.
 */
using Career;

/// <summary>What waits in the workshop, and how its things are called.</summary>
public static class Workshop
{
    private static Game Live => Game.instance;

    /// <summary>
    /// Any type but brakes and gearbox is treated as suspension, here and in the two methods below,
    /// so a new part type needs a case in all three.
    /// </summary>
    public static string NameOf(PartType part) => part switch { PartType.Brakes => Texts.Brakes, PartType.Gearbox => Texts.Gearbox, _ => Texts.Suspension };
    public static Machine PictureOf(PartType part) => part switch { PartType.Brakes => Machine.Brakes, PartType.Gearbox => Machine.Gearbox, _ => Machine.Suspension };
    public static string SignOf(PartType part) => part switch { PartType.Brakes => "brakes", PartType.Gearbox => "gearbox", _ => "suspension" };

    /// <summary>
    /// Reaching the tier is enough: series 2 opens a part of tier 2.
    /// </summary>
    public static bool IsOpen(PartType part) => Live.player.playerChampionshipData.currentSeriesID >= Live.titleDataManager.balanceDataTable.GetTierForPartDev(part);

    public static bool IsUnlocked(PartBalanceData level)
    {
        var place = Live.player.playerChampionshipData;
        return Unlocks.IsUnlocked(level.UnlockSeries, (int)level.UnlockClass, place.currentSeriesID, (int)place.highestClass);
    }

    /// <summary>A finished part wants to be fitted, or a department could be better.</summary>
    public static bool PartsWait() => IsFinished(PartType.Brakes) || IsFinished(PartType.Gearbox) || IsFinished(PartType.Suspension)
        || Live.partsManager.CanPlayerAffordAnyPartUpgrade();

    /// <summary>
    /// A finished part still counts as the building part, with no time left. Without one, the
    /// answer is false.
    /// </summary>
    public static bool IsFinished(PartType part) => Live.partsManager.GetBuildingPart(part) is { } building && PartsManager.GetBuildTimeRemaining(building) <= TimeSpan.Zero;

    /// <summary>One of the engines in the cars can be made better with what is in store.</summary>
    public static bool EngineWaits() => Live.player.playerChampionshipData.currentSeriesID >= Live.titleDataManager.balanceDataTable.engineDevUnlockRank
        && Enumerable.Range(0, Team.CAR_COUNT).Select(car => Live.player.team.GetCar(car).engine).OfType<EngineInventoryItem>().Any(engine =>
            !engine.isAtMaxPerformanceLevel && CanPay(engine.CalculatePerformanceUpgradeCost())
            || !engine.isAtMaxReliability && CanPay(engine.CalculateReliabilityUpgradeCost())
            || !engine.isAtMaxFuelEfficiency && CanPay(engine.CalculateFuelEfficiencyUpgradeCost()));

    /// <summary>
    /// The position in the array is the kind of material: a cost of 3 with 2 in store fails,
    /// whatever there is of other kinds. A null cost can't be paid, while one of only zeros can.
    /// </summary>
    private static bool CanPay(int[]? cost) => cost != null && !cost.Index().Any(item => Live.userDataManager.GetAmountOfDevelopmentItem(item.Index) < item.Item);

    /// <summary>What came of a part that nobody needs any more.</summary>
    public static void ShowRecycled(RecycledDevItem material, bool newPart)
    {
        if (!UIManager.InstanceExists) return;
        // The amount reaches the text through this static field, so it has to be set before
        // Localise runs.
        StringVariableParser.stringValue1 = $"{DevelopmentItem.DevIcon[material.DevItem]} {material.Amount}";
        UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()
            ?.Show(null, null, null, Texts.Ok, Localisation.Localise(Texts.RecycledInto), newPart ? Texts.NewPartRecycled : Texts.OldPartRecycled);
    }
}

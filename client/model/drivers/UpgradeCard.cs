using Career;

/// <summary>Levels drivers up, and redistributes their skill points.</summary>
public static class UpgradeCard
{
    private const int MaxSkillPoints = 100;

    /// <summary>Whether the last request to level up or retrain a driver has succeeded.</summary>
    public static bool IsReady() => Services.Current.HasLatestDriverUpgradeSucceeded;

    public static void Clear() => Services.Current.HasLatestDriverUpgradeSucceeded = false;

    public static void Upgrade(DriverInventoryItem driver, int[] stats, Action? onFailed = null)
    {
        Clear();
        BackendClient.Send(
            server => server.Driver_UpgradeDriver(new() { cardID = driver.itemInstanceId, stats = stats }), result =>
            {
                Game.instance.inventoryManager.UpgradeCard(result);
                BackendClient.Pay(CurrencyType.Money, result.Money, TallyhornManager.VCPurchaseEvent.CardUpgrade);
                Done();
            }, onFailed);
    }

    public static void RespecDriver(DriverInventoryItem driver, int[] stats, Action? on_respec)
    {
        Clear();
        BackendClient.Send(
            server => server.Driver_RespecDriver(new() { cardID = driver.itemInstanceId, stats = stats }), result =>
            {
                Game.instance.inventoryManager.RespecDriver(result);
                BackendClient.Pay(CurrencyType.Tokens, result.Tokens, TallyhornManager.VCPurchaseEvent.DriverRespec);
                Done();
                on_respec?.Invoke();
            }, on_respec, blocksInput: true);
    }

    private static void Done()
    {
        Services.Current.HasLatestDriverUpgradeSucceeded = true;
        Game.instance.player.team.RefreshTraits();
    }

    /// <summary>
    /// Asks the player to retrain a driver who has a skill above its limit,
    /// which a new version of the game can cause. Asks for one driver at a time.
    /// </summary>
    /// <returns>Whether a driver has to be retrained first.</returns>
    public static bool RespecDriverIfRequired(DriverInventoryItem? driver_1, DriverInventoryItem? driver_2,
        bool hiring) =>
        (driver_1 != null && RespecDriverIfRequired(driver_1, hiring))
        || (driver_2 != null && RespecDriverIfRequired(driver_2, hiring));

    public static bool RespecDriverIfRequired(DriverInventoryItem driver, bool hiring)
    {
        if (driver.level < 1 || !Enumerable.Range(0, (int)DriverBalanceData.DriverStats.Count).Any(stat =>
            driver.GetUnmodifiedStat((DriverBalanceData.DriverStats)stat) > MaxSkillPoints))
            return false;
        GenericConfirmationDialogBox.Confirm(Texts.RetrainNeeded,
            hiring ? Texts.RetrainBeforeHiring : Texts.RetrainOwnDriver, Texts.RetrainConfirm,
            () => UIManager.instance.dialogBoxManager.GetDialog<DriverLevelUpDialogBox>()
                ?.Show(driver, null, DriverLevelUpDialogBox.Mode.Respec));
        return true;
    }
}

public sealed partial class Services
{
    internal bool HasLatestDriverUpgradeSucceeded { get; set; }
}

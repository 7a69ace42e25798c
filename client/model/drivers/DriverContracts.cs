using Career;

/// <summary>
/// Contracts with drivers. Sends offers to the backend, which decides, and updates the driver cards
/// with its replies. If a call fails, <c>onFailed</c> is called after the error has been reported.
/// </summary>
public static class DriverContracts
{
    private static BalanceDataTable BalancingValues => Game.instance.titleDataManager.balanceDataTable;

    public static int maxDriverContractLength => BalancingValues.GetMaxDriverContractLength();
    public static int defaultDriverContractLength => BalancingValues.GetDefaultDriverContractLength();

    public static void SetContractOptions(int car_quality_option, int cost_option, int staff_option,
        int length_option) =>
        Services.Current.LastOfferTerms = new(car_quality_option, cost_option, staff_option, length_option);

    public static GameEnums.CarQuality GetCarQuality() =>
        (GameEnums.CarQuality)Services.Current.LastOfferTerms.CarQuality;

    public static int GetContractOption() => Services.Current.LastOfferTerms.Cost;
    public static int GetStaffOption() => Services.Current.LastOfferTerms.Staff;

    public static int GetContractLength() =>
        BalancingValues.GetNumberOfContractRaces(Services.Current.LastOfferTerms.Length);

    // ---- Calls ----

    /// <summary>
    /// Gives one of the two drivers with whom the team was founded his first contract, which costs nothing.
    /// </summary>
    public static void InitDriverContract(DriverInventoryItem driver, Action? onFinished, Action? onFailed = null) =>
        CallBackend(server => server.Driver_InitContract(new() { DriverID = driver.itemId }), driver,
            _ => onFinished?.Invoke(), onFailed);

    /// <summary>
    /// Begins contract talks with a driver. If they have already begun, he keeps the patience that he has left.
    /// </summary>
    public static void ResetDriverContract(DriverInventoryItem driver, Action? onFinished, Action? onFailed = null,
        bool blocksInput = false) =>
        CallBackend(server => server.Driver_ResetContract(new() { DriverID = driver.itemId }), driver,
            _ => onFinished?.Invoke(), onFailed, blocksInput);

    /// <summary>
    /// The ID of the tutorial step at which the player signs his first driver. Shortly before
    /// and during this step, drivers accept every offer; see <see cref="IsSigningFirstDriver"/>.
    /// </summary>
    public const int DriverSigningTutorialStepID = -1627436612;
    private const int TutorialStepsWithGuaranteedContract = 10;

    /// <summary>Whether this is the first contract of the career, which a driver accepts on any terms.</summary>
    public static bool IsSigningFirstDriver =>
        Game.instance.tutorialManager.IsInTutorialQueue(DriverSigningTutorialStepID,
            TutorialStepsWithGuaranteedContract) && !HasSignedDriver;

    /// <summary>
    /// Whether at least one of the team's two drivers was signed by the player, and not with the team from the start.
    /// </summary>
    public static bool HasSignedDriver => new[] { Game.instance.player.team.driver1, Game.instance.player.team.driver2 }
        .Any(driver => driver != null && !ComputerTeams.InitialDriverIDs.Contains(driver.itemId));

    public static void OfferDriverContract(DriverInventoryItem driver, int car_quality_option, int cost_option,
        int staff_option, int length_option, Action onAccepted, Action onRefused, Action? onFailed = null)
    {
        SetContractOptions(car_quality_option, cost_option, staff_option, length_option);
        var offer = new RequestOfferDriverContract
        {
            DriverID = driver.itemId, Terms = Services.Current.LastOfferTerms
        };
        var isFirstSigning = IsSigningFirstDriver;
        CallBackend(
            server => isFirstSigning ? server.Tutorials_OfferContract(offer) : server.Driver_OfferContract(offer),
            driver,
            result =>
            {
                var isAccepted = result.driverContract?.Success != false;
                driver.state.IsHiringPending = isAccepted && Game.instance.player.team.GetCarIndex(driver) == null;
                (isAccepted ? onAccepted : onRefused)();
            }, onFailed);
    }

    /// <summary>
    /// Puts a driver into a car. If the car already has a driver, he is only replaced after the backend has agreed.
    /// </summary>
    public static void HireDriver(DriverInventoryItem driver, int car_index, Action? onFinished,
        Action? onFailed = null)
    {
        // A driver who already drives for the team stays in his car.
        var team = Game.instance.player.team;
        var car = team.GetCar(team.GetCarIndex(driver) ?? car_index);
        // Once the career is loaded, both cars always have a driver. Should one have none, only the game's
        // own team changes, because the backend can't hire a driver without replacing another.
        if (car.driver is not { } replacedDriver)
        {
            car.SetDriver(driver);
            onFinished?.Invoke();
            return;
        }
        CallBackend(
            server => server.Driver_HireDriver(new()
                { DriverID = driver.itemId, DriverToReplaceID = replacedDriver.itemId }), driver, result =>
            {
                if (result.replaced_driver_traits != null)
                    replacedDriver.UpdateTemporaryTraits(result.replaced_driver_traits);
                driver.state.IsHiringPending = false;
                car.SetDriver(driver);
                Game.instance.player.team.SubmitTeamToPlayfab(false);
                onFinished?.Invoke();
            }, onFailed, blocksInput: true);
    }

    /// <summary>Rejects a driver who has already accepted the player's offer.</summary>
    public static void PissOffDriver(DriverInventoryItem driver, Action? onFinished, Action? onFailed = null) =>
        CallBackend(server => server.Driver_PissOffDriver(new() { DriverID = driver.itemId }), driver, _ =>
        {
            driver.state.IsHiringPending = false;
            onFinished?.Invoke();
        }, onFailed, blocksInput: true);

    public static void RenewDriverContract(DriverInventoryItem driver, Action? onFinished, Action? onFailed = null,
        bool blocksInput = false) =>
        BackendClient.Send(server => server.Driver_RenewContract(new() { DriverID = driver.itemId }), result =>
        {
            driver.SetRemainingContractRaceCount(driver.contractDetails?.Length is > 0 and var length
                ? length
                : defaultDriverContractLength);
            BackendClient.Pay(CurrencyType.Money, result.MN, TallyhornManager.VCPurchaseEvent.DriverRenewal);
            if (result.Cooldown != null) Game.instance.userDataManager.UpdateDriverCooldownList(result.Cooldown);
            onFinished?.Invoke();
        }, onFailed, blocksInput);

    /// <param name="skip_cost">
    /// The price that the player was shown. The backend ignores it, and calculates the price itself.
    /// </param>
    public static void SkipCooldownPeriod(DriverInventoryItem driver, Action? onFinished, int skip_cost,
        Action? onFailed = null) =>
        BackendClient.Send(
            server => server.Driver_SkipCooldown(new() { DriverID = driver.itemId, SkipCost = skip_cost }), result =>
            {
                BackendClient.Pay(CurrencyType.Tokens, result.PT, TallyhornManager.VCPurchaseEvent.DriverSkipCooldown);
                if (result.Cooldown != null) Game.instance.userDataManager.UpdateDriverCooldownList(result.Cooldown);
                onFinished?.Invoke();
            }, onFailed, blocksInput: true);

    private static void CallBackend(Func<IServerFunctions, PlayfabContractResult> function, DriverInventoryItem driver,
        Action<PlayfabContractResult> onDone, Action? onFailed, bool blocksInput = false) =>
        BackendClient.Send(function, result =>
        {
            if (result.MN is { } money)
                BackendClient.Pay(CurrencyType.Money, money, TallyhornManager.VCPurchaseEvent.DriverContract);
            if (result.driverContract is { } contract)
            {
                driver.UpdateContractData(contract);
                Game.instance.userDataManager.UpdateDriverCooldownList(contract);
            }
            if (result.traits != null) driver.UpdateTemporaryTraits(result.traits);
            if (result.Version is { } version) driver.state.Version = version;
            Game.instance.player.team.RefreshTraits();
            onDone(result);
        }, onFailed, blocksInput);
}

/// <summary>Buys experience for one of the team's drivers with tokens.</summary>
public static class DriverXP
{
    public static void PurchaseDriverXP(int car_index, Action? onFinished) =>
        BackendClient.Send(server => server.Driver_PurchaseXP(new() { DriverIndex = car_index }), result =>
        {
            BackendClient.Pay(CurrencyType.Tokens, result.PT, TallyhornManager.VCPurchaseEvent.DriverXP);
            Game.instance.player.team.GetCar(car_index).driver?.SetXP(result.XP);
            onFinished?.Invoke();
        }, blocksInput: true);
}

/// <summary>
/// Compensates players for drivers who have been removed from the game: a player who had levelled one up gets tokens.
/// </summary>
public static class RemovedDrivers
{
    public static int CompensationAmount
    {
        get => Services.Current.TokensOwedForRemovedDrivers;
        set => Services.Current.TokensOwedForRemovedDrivers = value;
    }

    /// <summary>
    /// Calculates how many tokens the player is owed, and queues the dialog in which he collects
    /// them. Groups of removed drivers up to <c>removedDriversVersion</c> have been settled
    /// before. If nothing is owed for the new groups, the backend marks them as settled.
    /// </summary>
    public static void CheckForRemovedDrivers()
    {
        var game = Game.instance;
        var title = game.titleDataManager;
        CompensationAmount = 0;
        if (title.removedDrivers is not { Count: > 0 } removedDriverBatches) return;

        CompensationAmount = DriverCareerRules.GetCompensationForRemovedDrivers(title.careerBalancingTables,
            removedDriverBatches.Where(batch => batch.GroupId > game.userDataManager.removedDriversVersion)
                .SelectMany(batch => batch.DriverIds).Select(game.inventoryManager.GetDriverCard)
                .OfType<DriverInventoryItem>().Select(driver => (driver.itemId, driver.level)),
            game.headquarters.bonuses);
        if (CompensationAmount != 0)
        {
            game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.DriversRemoved);
            return;
        }
        title.removedDrivers = [];
        if (removedDriverBatches.Max(batch => batch.GroupId) > game.userDataManager.removedDriversVersion)
            BackendClient.Send(server => server.Driver_UpdateRemovedDriverLevel(), onError: _ => { });
    }

    public static void CollectCompensation(Action? callback, Action? onFailed = null) =>
        BackendClient.Send(server => server.Driver_CollectDriverCompensation(new() { Amount = CompensationAmount }),
            result =>
            {
                Game.instance.financeManager.ParsePlayerRewardResult(result);
                Game.instance.titleDataManager.removedDrivers = [];
                callback?.Invoke();
            }, onFailed, blocksInput: true);
}

public sealed partial class Services
{
    /// <summary>The terms of the last contract offer. They are needed again when the driver is hired.</summary>
    internal OfferTerms LastOfferTerms { get; set; }
    internal int TokensOwedForRemovedDrivers { get; set; }
}

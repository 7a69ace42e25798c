using Career;

/// <summary>
/// The player's parts and the departments that build them. The backend decides everything: each of its replies
/// contains the whole state, which replaces the old one.
/// </summary>
public sealed class PartsManager
{
    public const int PERF_MIN = 190, PERF_MAX = 500;
    private CarPartsPlayer? mCarParts;
    private bool mIsRecyclingNewPart;

    /// <summary>Raised when the parts may have changed.</summary>
    public event Action? OnPartDataUpdated;

    public PartsData partsData { get; private set; } = new();
    public PartsBalanceData? balanceData { get; private set; }
    public CarPartsPlayer carParts => mCarParts ??= new(partsData.CarParts);
    public bool isReady { get; private set; }
    public bool isImprovingPart { get; private set; }

    private static FrontendBonuses Bonuses => Game.instance.headquarters.bonuses;

    // ---- Loading ----

    public void OnAssetBundlesLoaded() => balanceData =
        BalanceDataManager.LoadBalanceData<PartsBalanceData>("PartsBalanceData", AssetBundleNames.CARD_BALANCE_DATA);

    public void ProcessPlayerTitleData()
    {
        // On screens that show the effect of the engineer's work, show the part as if he had already improved it.
        Part.StatBonusFromEngineer = GetDisplayedEngineerBonus;
        if (Game.instance.userDataManager.HasCachedKey(PlayerDataKeys.PARTS))
        {
            SetPartsData(Game.instance.userDataManager.GetData(PlayerDataKeys.PARTS));
            isReady = true;
        }
        else
            CallBackend(server => server.Parts_AddBasicParts(), () => isReady = true, blocksInput: false);
    }

    private static int GetDisplayedEngineerBonus(CarStat stat)
    {
        if (!UIManager.InstanceExists || UIManager.instance.currentScreen?.navBarSettings is not
            { showImprovedPartEffect: true })
            return 0;
        var engineer = Game.IsActive() ? Game.instance.headquarters?.data?.Engineer : null;
        return stat == CarStat.Performance ? engineer?.performance ?? 0 : engineer?.reliability ?? 0;
    }

    /// <summary>Lets the backend convert parts from an older version of the game, once.</summary>
    public void OnTitleDataLoaded()
    {
        if (!isReady || partsData.Version >= Game.instance.titleDataManager.balanceDataTable.partsVersion) return;
        CallBackend(server => server.Parts_MigrateParts(),
            () => Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                .PartsMigrated), blocksInput: false);
    }

    public void SetPartsData(PartsData parts_data)
    {
        partsData = parts_data;
        mCarParts = null;
    }

    /// <param name="function">The backend function that returned the result.</param>
    public void ApplyResult(PlayfabPartsResult result, string function)
    {
        var game = Game.instance;
        if (result.DC != null) game.userDataManager.SetDevCurrency(result.DC);
        BackendClient.UpdateBalancesAfterCall(function, result.MN, result.PT);
        if (result.carParts != null) SetPartsData(result.carParts);
        if (result.recycled != null) CarPartInfo.ShowRecycledMaterials(result.recycled, mIsRecyclingNewPart);
        mIsRecyclingNewPart = false;
        game.player.team.RefreshTraits();
        OnPartDataUpdated?.Invoke();
    }

    // ---- Departments ----

    public PartManagerBuilderData? GetBuilderData(PartType part) => partsData.PartBuilder.ElementAtOrDefault((int)part);
    public BuildingPart? GetBuildingPart(PartType part) => partsData.Building.ElementAtOrDefault((int)part);

    public int GetNumberOfStaffBuildingParts() =>
        partsData.Building.Sum(partInProgress => partInProgress?.StaffAllocated ?? 0);

    public void ClearBuiltPart(PartType part_type)
    {
        if ((int)part_type < partsData.Building.Count) partsData.Building[(int)part_type] = null;
    }

    public int GetPartBuildCost(PartType part_type, int base_cost, int modifier = 0) =>
        Math.Max(0, modifier + Bonuses.GetPartCost(base_cost, (int)part_type));

    public bool CanPlayerAffordAnyPartUpgrade() => partsData.PartBuilder.Exists(department =>
        CarPartInfo.IsOpen(department.Part) && balanceData?.GetPartBalanceData(department.Part, department.Level + 1) is
            { } next
        && CarPartInfo.IsUnlocked(next) && Game.instance.userDataManager.CanAffordPartWithCurrentDevItems(next));

    /// <summary>The time until a part is finished; negative after that.</summary>
    public static TimeSpan GetBuildTimeRemaining(BuildingPart partInProgress) =>
        ServerTime.GetCorrectedLocalTimeOffset(partInProgress.EndTime) - Services.Current.Clock.UtcNow;

    /// <summary>Finished parts about which the player hasn't been notified yet.</summary>
    public List<PartType> unannouncedParts { get; } = [];

    /// <summary>
    /// Notifies the player once about each finished part, even if
    /// it was finished during a race or while the game was closed.
    /// </summary>
    public void Update()
    {
        if (!Game.IsActiveAndComplete() || !UIManager.InstanceExists) return;
        for (var i = 0; i < partsData.Building.Count; i++)
        {
            if (partsData.Building[i] is not { } partInProgress
                || GetBuildTimeRemaining(partInProgress) > TimeSpan.Zero)
                continue;
            if (unannouncedParts.Contains((PartType)i)
                || Preferences.GetText($"{PreferenceKeys.FinishedPartNoticeKeyPrefix}{i}")
                == $"{partInProgress.EndTime}")
                continue;

            // Don't notify a player who is looking at a page with his
            // parts, because he sees there that the part is finished.
            if (UIManager.instance.currentScreen is PartDesignSelectionScreen or FitPartsScreen)
                MarkFinishedPartAsSeen((PartType)i);
            else
            {
                unannouncedParts.Add((PartType)i);
                Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                    .PartBuilt);
                UIManager.instance.RefreshCurrentPage();
            }
        }
    }

    /// <summary>Remembers that the player knows about the finished part, so that he isn't notified again.</summary>
    public void MarkFinishedPartAsSeen(PartType part)
    {
        unannouncedParts.Remove(part);
        Preferences.SetText($"{PreferenceKeys.FinishedPartNoticeKeyPrefix}{(int)part}",
            $"{GetBuildingPart(part)?.EndTime}");
        Preferences.Save();
    }

    public void FinishFittingNewPart(int car_index)
    {
        carParts.FitPart(car_index);
        carParts.ClearPreviewParts();
    }

    // ---- Requests to the backend ----

    /// <summary>
    /// Call after a page has swapped the parts of this type between the player's two cars.
    /// Tells the backend about the swap. If that fails, swaps the parts back.
    /// </summary>
    public void SwapCarParts(PartType car_part)
    {
        if (car_part >= PartType.Count) return;
        CallBackend(server => server.Parts_SwapParts(new() { PartId = (int)car_part }), blocksInput: false,
            onFailed: () =>
            {
                carParts.SwapParts((int)car_part);
                Game.instance.player.team.RefreshTraits();
                OnPartDataUpdated?.Invoke();
            });
    }

    public void FitNewPart(Part? part, int car_index, bool swap_parts)
    {
        if (part == null) return;
        CallBackend(server => server.Parts_FitPart(new() { Part = part, CarIndex = car_index, SwapParts = swap_parts }),
            () =>
            {
                if (Bonuses.GetBonus(FrontendBonuses.Type.Driver_XP_Part_Built) is > 0 and var xp
                    && Game.instance.player.team.GetCar(car_index).driver is { } driver)
                    driver.SetXP(driver.XP + xp);
            });
    }

    public void RecycleNewPart(Part? part, bool swap_parts)
    {
        if (part == null) return;
        mIsRecyclingNewPart = true;
        CallBackend(server => server.Parts_RecycleNewPart(new() { Part = part, SwapParts = swap_parts }));
    }

    public void BuildPart(PartType part, Action? onDone = null) =>
        CallBackend(server => server.Parts_BuildPart(new() { PartId = (int)part }), onDone);

    public void LevelUpPart(PartType part, int number_of_levels, Action? onDone = null) =>
        CallBackend(server => server.Parts_LevelUpPart(new() { PartId = (int)part, NumberOfLevels = number_of_levels }),
            onDone);

    public void RushPart(PartType part, bool watch_ad) => CallBackend(server =>
        server.Parts_RushPart(new() { PartId = (int)part, WatchAd = watch_ad }));

    public void EngineerImprovePart(Action? onFailed = null)
    {
        var partToImprove = carParts.FindPartImprovedByEngineer();
        isImprovingPart = true;
        CallBackend(server => server.Parts_EngineerImprovePart(new()
        {
            PartId = (int)(partToImprove?.Part.partType ?? PartType.Count), CarIndex = partToImprove?.Car ?? 0,
            IsPerformance = partToImprove?.Part.engineerImprovedStat is null or CarStat.Performance,
        }), onFailed: onFailed);
    }

    private void CallBackend(Func<IServerFunctions, PlayfabPartsResult> function, Action? onDone = null,
        bool blocksInput = true, Action? onFailed = null) => BackendClient.Send(function, (result, name) =>
    {
        isImprovingPart = false;
        ApplyResult(result, name);
        onDone?.Invoke();
    }, () =>
    {
        isImprovingPart = false;
        mIsRecyclingNewPart = false;
        onFailed?.Invoke();
    }, blocksInput);
}

using Career;

namespace Backend;

/// <summary>
/// Keeps a career up to date: completes upgrades and projects that have
/// become due, corrects old data, and keeps the player from getting stuck.
/// </summary>
public static class CareerMaintenance
{
    public static void OnLogin(ServerFunctionCall call)
    {
        CorrectTimersAfterClockChange(call);
        call.Player.Remove(PrivateDataKeys.InterruptedRace);
        call.Server.Matches.RemoveFromStoppedMatch(call);
        call.Server.Matches.RemoveFromOldRoom(call);
        CareerVersions.InitializeNewestPlayedVersion(call);
        NameChanges.RevertUnpaidNameChange(call);
        ProfilePictureStore.DeletePictureIfProfileHidden(call);
        FactoryRules.CompleteDueHeadquartersWork(call);
        RemoveWearFromUnreplaceableParts(call);
        if (!call.Player.IsInTutorial)
        {
            // In the tutorial, the player chooses between the two first cars, and
            // then gets both. If he has skipped the tutorial, give him both here.
            NewAccount.GiveFirstCars(call);
            // Earlier versions left teams that skipped the tutorial without a name.
            if (call.Player.Name == "") NewAccount.GiveInitialName(call.Player);
        }
        call.GiveAchievementCosmetics();
        DilemmaBuilder.ReloadOpenDilemmas(call);
        call.Server.Shop.MergeOverlappingVipMemberships(call);
        VipMemberships.UpdatePlayerTags(call);
        SeasonPasses.GetCurrentProgress(call);
        WeeklyStrategyBans.RecordStrategiesBannedByPlayer(call);
        GiveEmergencyMoney(call);
        call.GiveUnlockedCards();
    }

    /// <summary>The longest time that a deal in the shop lasts, in days.</summary>
    private const int MaxShopDealDurationDays = 7;

    /// <summary>
    /// Shortens waiting times that would take years, because the computer's clock has
    /// been set back. No waiting time is left longer than it would be if it started now.
    /// </summary>
    private static void CorrectTimersAfterClockChange(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        headquarters.UpgradeTime = GetEarlierTime(headquarters.UpgradeTime,
            call.Content.Headquarters.levelData[headquarters.HQLevel - 1].UpgradeTime);
        headquarters.ApplicantRefreshTime = GetEarlierTime(headquarters.ApplicantRefreshTime,
            EngineerApplicants.ApplicantRefreshMinutes);
        if (headquarters.ProjectInProgress is { } running
            && call.Content.Projects.Projects.Find(project => project.id == running.ProjectID) is { } project)
            running.EndTime = GetEarlierTime(running.EndTime, project.buildTimeMins);
        foreach (var partBeingBuilt in call.Parts.Building)
            if (partBeingBuilt != null)
                partBeingBuilt.EndTime = GetEarlierTime(partBeingBuilt.EndTime,
                    call.Content.Parts.GetPartBalanceData(partBeingBuilt.Part.partType, partBeingBuilt.Level)?.BuildTime
                    ?? 0);
        // How long a sponsor's contract runs depends on the series in which
        // it was signed, so its length is taken from its own start and end.
        call.Sponsor.endTime = GetEarlierTime(call.Sponsor.endTime,
            TimeSpan.FromMilliseconds(call.Sponsor.endTime - call.Sponsor.startTime).TotalMinutes);
        if (call.Player.Has(PlayerDataKeys.FREE_REWARD_DATA))
        {
            var free = call.Player.Get(PlayerDataKeys.FREE_REWARD_DATA);
            free.nextCollectTimeUTCMS = GetEarlierTime(free.nextCollectTimeUTCMS,
                TimeSpan.FromMilliseconds(free.nextCollectTimeUTCMS - free.lastCollectTimeUTCMS).TotalMinutes);
        }
        if (call.Player.Has(PlayerDataKeys.AD_REWARD_DATA)
            && call.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards").advertCooldowns
                .TryGetValue($"{call.CareerProgress.Series}", out var cooldown))
        {
            var adverts = call.Player.Get(PlayerDataKeys.AD_REWARD_DATA);
            adverts.nextResetTimeUTCMS = GetEarlierTime(adverts.nextResetTimeUTCMS,
                TimeSpan.FromMilliseconds(cooldown.durationMS).TotalMinutes);
        }
        var store = call.Player.Store;
        store.RankEndTime = GetEarlierTime(store.RankEndTime, 48 * 60);
        foreach (var (slot, dealEndTime) in store.DealEndTimes.ToArray())
            if (dealEndTime.End > call.Now.AddDays(MaxShopDealDurationDays))
                store.DealEndTimes.Remove(slot);
        foreach (var temporaryTrait in call.CurrentDrivers.SelectMany(driver => driver.State.TemporaryTraits))
            temporaryTrait.ET = Math.Min(temporaryTrait.ET,
                call.MinutesFromNow(TemporaryTraits.GetDurationMinutes(call, temporaryTrait.ID)) / 1000);
        if (call.Player.OwnEngine?.Data is { Building: { } step } engine)
            step.EndTime = GetEarlierTime(step.EndTime,
                CustomBuiltEngines.GetUpgradeMinutes(call, engine, step));

        long GetEarlierTime(long end, double minutes) => Math.Min(end, call.MinutesFromNow(minutes));
    }

    /// <summary>
    /// Repairs parts that the player can't replace yet. Such parts only wore out in earlier versions of the game.
    /// </summary>
    private static void RemoveWearFromUnreplaceableParts(ServerFunctionCall call)
    {
        foreach (var part in call.Parts.CarParts.GetAllParts().Where(part =>
            !PartsRules.IsOpen(call.Content, part.partType, call.CareerProgress.Series)))
        {
            part.performance = part.maxPerformance;
            part.reliability = Math.Max(part.reliability,
                call.Content.Parts.GetPartBalanceData(part.partType, part.level)!.Rel);
        }
    }

    /// <summary>
    /// Keeps a player from getting stuck. If he can't afford the next entry fee and the cheapest of his drivers'
    /// contracts that have run out, he gets the missing money, and both drivers are willing to renew, even if he
    /// has offended them. He gets money only once per race, otherwise he could spend everything and get it back.
    /// </summary>
    public static void GiveEmergencyMoney(ServerFunctionCall call)
    {
        var drivers = call.CurrentDrivers;
        var neededMoney = (call.Content.Championship(call.CareerProgress.Championship)?.RaceEntryFee ?? 0)
            + drivers.Where(driver => !driver.State.IsUnderContract && driver.State.Contract != null)
                .Select(driver => driver.RenewalCost)
                .DefaultIfEmpty().Min();
        if (call.Player.Money < neededMoney && !call.Player.Has(PrivateDataKeys.HasReceivedEmergencyMoney))
        {
            call.Player.Set(PrivateDataKeys.HasReceivedEmergencyMoney, true);
            call.Player[CurrencyType.Money] = neededMoney;
            foreach (var driver in drivers) AllowContractRenewal(call, driver);
        }
        ReopenDriverNegotiations(call);
    }

    /// <summary>
    /// Keeps the team from being left without drivers. Offended drivers only
    /// negotiate again after some races, and the team can't race without drivers. So
    /// if no other driver is available, the team's own drivers negotiate at once.
    /// </summary>
    public static void ReopenDriverNegotiations(ServerFunctionCall call)
    {
        var currentDrivers = call.CurrentDrivers;
        var offendedDrivers = currentDrivers
            .Where(driver => driver.State is { ContractRaceCount: < 1, IsWillingToRenewContract: false }
                && IsOffended(driver.ID)).ToArray();
        if (offendedDrivers.Length == 0 || call.Content.Cards.Drivers.Exists(driver => !driver.Removed
            && call.CareerProgress.IsItemUnlocked(call.Content, driver)
            && !IsOffended(driver.ID) && call.FindDriver(driver.ID) is { } owned && !currentDrivers.Contains(owned)))
            return;
        foreach (var driver in offendedDrivers) AllowContractRenewal(call, driver);

        bool IsOffended(string driver) =>
            call.DriverNegotiationCooldowns.Exists(cooldown => cooldown.DriverID == driver);
    }

    private static void AllowContractRenewal(ServerFunctionCall call, CareerDriver driver)
    {
        call.DriverNegotiationCooldowns.RemoveAll(cooldown => cooldown.DriverID == driver.ID);
        driver.State.IsWillingToRenewContract = true;
    }
}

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
        CompleteDueHeadquartersWork(call);
        RemoveWearFromUnreplaceableParts(call);
        // In the tutorial, the player chooses between the two first cars, and
        // then gets both. If he has skipped the tutorial, give him both here.
        if (!call.Player.IsInTutorial) NewAccount.GiveFirstCars(call);
        call.GiveAchievementCosmetics();
        DilemmaBuilder.ReloadOpenDilemmas(call);
        call.Server.Shop.MergeOverlappingVipMemberships(call);
        call.UpdatePlayerVipTags();
        SeasonPasses.GetCurrentProgress(call);
        WeeklyStrategyBans.RecordStrategiesBannedByPlayer(call);
        GiveEmergencyMoney(call);
        call.GiveUnlockedCards();
    }

    /// <summary>The longest time that a deal in the shop lasts, in days.</summary>
    private const int MaxShopDealDurationDays = 7;

    private static int GetTemporaryTraitMinutes(ServerFunctionCall call, int trait) =>
        call.Content.StatsTraitsById.GetValueOrDefault(trait)?.DUR ?? 60;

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
                call.MinutesFromNow(GetTemporaryTraitMinutes(call, temporaryTrait.ID)) / 1000);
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

    /// <summary>Completes the headquarters' upgrade and the running project if they are due.</summary>
    /// <returns>The traits that a completed project has given the two drivers; null if there are none.</returns>
    public static ProjectBuiltData? CompleteDueHeadquartersWork(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        if (headquarters.IsUpgrading && headquarters.UpgradeTime <= call.NowMs)
        {
            headquarters.HQLevel++;
            headquarters.IsUpgrading = false;
            headquarters.UpgradeTime = -1;
            headquarters.UpgradeAd = false;
        }
        if (headquarters.ProjectInProgress is not { } running || running.EndTime > call.NowMs) return null;

        headquarters.CompletedProjects = [.. headquarters.CompletedProjects, running.ProjectID];
        headquarters.LastProject = running.ProjectID;
        headquarters.ProjectInProgress = null;
        RecalculateHeadquartersBonuses(call);
        return GiveDriversTraitFromProject(call,
            call.Content.Projects.Projects.Find(project => project.id == running.ProjectID));
    }

    private static ProjectBuiltData? GiveDriversTraitFromProject(ServerFunctionCall call, Project? project)
    {
        if (project?.bonus is not ((int)FrontendBonuses.Type.Motivated_Trait or (int)FrontendBonuses.Type.Marketing_Tour
            or (int)FrontendBonuses.Type.Intense_Training or (int)FrontendBonuses.Type.Engineer_Feedback))
            return null;
        var traits = call.CurrentTeam.Drivers
            .Select(driver => call.GiveTemporaryTraitByNumber(driver.ItemId, project.bonusVal)).ToArray();
        return new() { driver1_traits = traits[0], driver2_traits = traits[1] };
    }

    /// <summary>
    /// Gives a driver the temporary trait with this number. It replaces his previous temporary trait.
    /// </summary>
    public static List<TemporaryTrait> GiveTemporaryTraitByNumber(this ServerFunctionCall call, string driver,
        int number)
    {
        if (call.Player.Driver(driver) is not { } owned) return [];
        var id = TraitIds.GetTraitIDFromDesignString($"DS{number}");
        owned.State.TemporaryTraits =
            [new() { ID = id, ET = call.MinutesFromNow(GetTemporaryTraitMinutes(call, id)) / 1000 }];
        return owned.State.TemporaryTraits;
    }

    /// <summary>
    /// Recalculates the team's bonuses from its completed projects and its engineer, if he has a contract.
    /// </summary>
    public static void RecalculateHeadquartersBonuses(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        var bonuses = new int?[FrontendBonuses.BonusTypeCount];
        foreach (var id in headquarters.CompletedProjects)
            if (call.Content.Projects.Projects.Find(project => project.id == id) is { bonus: >= 0 } project)
                bonuses[project.bonus] = (bonuses[project.bonus] ?? 0) + project.bonusVal;
        if (headquarters.Engineer is { contractRaces: > 0 } engineer
            && call.Content.Engineers.GetBonus(engineer.bonusID) is { value: > 0 } bonus)
            bonuses[bonus.bonus] = (bonuses[bonus.bonus] ?? 0) + bonus.value;
        headquarters.FrontendBonuses = [.. bonuses];
    }

    /// <summary>
    /// Updates the tags that tell other players' games which membership the player has. They draw a gold or
    /// silver frame around his logo. Gold comes before silver, because only the first tag counts.
    /// </summary>
    public static void UpdatePlayerVipTags(this ServerFunctionCall call)
    {
        var membershipKinds = call.Server.TitleData.GetData<Dictionary<string, VIPData>>("VIP").Values;
        var tags = membershipKinds.OrderBy(kind => kind.Type == VIPType.Silver).SelectMany(kind => call.Player.Items
            .Where(token => token.ItemId == kind.ID && !(token.Expiration < call.Now))
            .Select(token => VipTagSerializer.CreateTag(kind, token.Expiration))).ToArray();
        var oldTags = call.Player.Tags.FindAll(tag => membershipKinds.Any(kind => tag.Contains(kind.PlayerTag)));
        if (oldTags.SequenceEqual(tags)) return;
        foreach (var tag in oldTags) call.Player.Tag(tag, false);
        foreach (var tag in tags) call.Player.Tag(tag, true);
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

using Backend;
using Career;
using VLTShared;

namespace SimTool;

// These methods decide what the simulated player does for his team between two races.
public sealed partial class CareerRun
{
    private void ManageTeam()
    {
        Refresh();
        var progress = ChampionshipProgress;
        if (_playerHabits.IsCollectingRewards) CollectFreeRewards();
        if (CallOrThrow(server => server.Player_LoggedIn(new() { language = "English" })).Races < 1)
        {
            CallOrThrow(server => server.Dilemmas_GetDilemma());
            CallOrThrow(server => server.Dilemmas_SelectOutcome(new()));
        }
        RenewContracts();
        if (progress.Series >= 1) Headquarters();
        if (progress.Series >= 2) ChooseSponsorOrCollectPayment();
        // The team's own engine comes first, because it gains more from
        // the same materials than the last levels of the parts do.
        if (_content.Series(progress.Series)!.EndGame) UpgradeCustomEngine();
        if (ShouldDecideWisely) Parts(progress);
        if (ShouldDecideWisely) LevelUpDrivers();
        if (ShouldDecideWisely) Engines();
        BuyLivery();
        BuyTokensWithSpareMoney(progress.Series);
    }

    /// <summary>
    /// After each race the game asks which part the engineer should repair. A player who
    /// decides wisely chooses the part that improves most. Other players skip the question.
    /// </summary>
    private void Repair()
    {
        Refresh();
        if (CurrentHeadquarters.Engineer is not { } engineer) return;
        var parts = Read<PartsData>("Parts").CarParts;
        if (!parts.GetAllParts().Any(part => part.performanceDamage != 0 || part.reliabilityDamage != 0)) return;

        // A point of performance counts for more than a point of reliability,
        // which only prevents one retirement in a hundred races.
        var possibleRepairs = parts.Car1.Select(part => (Part: part, Car: 0))
            .Concat(parts.Car2.Select(part => (Part: part, Car: 1)))
            .SelectMany(partAndCar => new[]
            {
                (partAndCar.Part, partAndCar.Car, Speed: true,
                    Gain: 3 * Math.Min(engineer.performance,
                        partAndCar.Part.maxPerformance - partAndCar.Part.performance)),
                (partAndCar.Part, partAndCar.Car, Speed: false,
                    Gain: Math.Min(engineer.reliability, Part.MAX_RELIABILITY - partAndCar.Part.reliability)),
            }).Where(repair => repair.Gain > 0).ToArray();
        if (possibleRepairs.Length == 0 || !ShouldDecideWisely) return;
        var best = possibleRepairs.MaxBy(repair => repair.Gain);
        if (TryCall(server => server.Parts_EngineerImprovePart(new()
            { PartId = (int)best.Part.partType, CarIndex = best.Car, IsPerformance = best.Speed })))
            Count("repair");
    }

    private bool ShouldDecideWisely => _random.Next() < _playerHabits.WisePurchaseShare;

    private const int Timeout = 20;

    /// <summary>
    /// Makes sure that both cars have a driver with a contract. Even players who never
    /// look after their team do this, because otherwise the game doesn't let them race.
    /// </summary>
    private void EnsureDriversUnderContract(int series)
    {
        for (var attempt = 0;; attempt++)
        {
            Refresh();
            var empty = Array.Find(CurrentTeam.Drivers,
                driverSlot => !GetDriver(driverSlot.ItemId).State.IsUnderContract)?.ItemId;
            if (empty == null) return;
            if (attempt == Timeout)
                throw new InvalidOperationException(
                    $"Nobody drives in the place of {empty} for {_currencyBalances["MN"]} and {_currencyBalances["PT"]} tokens.");
            if (TryCall(server => server.Driver_RenewContract(new() { DriverID = empty }))) continue;
            Sign(empty, empty);
            Refresh();
            if (GetDriver(empty).State.IsUnderContract) continue;
            if (attempt % 2 == 0)
                BuyMoneyForEntryFee(series);
            else if (Drivers.Where(item => CurrentTeam.Drivers.All(driverSlot => driverSlot.ItemId != item.ItemId))
                    .OrderByDescending(item => GetDriver(item.ItemId).OverallRating).ElementAtOrDefault(attempt / 2) is
                { } other)
                Sign(other.ItemId, empty);
        }
    }

    private CareerDriver GetDriver(string id) => new(_content, id,
        DriverCardState.Read(_ownedItems.Find(item => item.ItemId == id)!.CustomData));

    private void RenewContracts()
    {
        Refresh();
        foreach (var driverSlot in CurrentTeam.Drivers)
        {
            if (GetDriver(driverSlot.ItemId).State.ContractRaceCount > 1) continue;
            if (!TryCall(server => server.Driver_RenewContract(new() { DriverID = driverSlot.ItemId })))
                Sign(driverSlot.ItemId, driverSlot.ItemId);
        }

        // Signs a better driver, if there is money to spare.
        var deck = CurrentTeam.Drivers;
        var worstDriverId = deck.MinBy(driver => GetDriver(driver.ItemId).OverallRating)!.ItemId;
        var best = Drivers.Where(item => deck.All(driver => driver.ItemId != item.ItemId))
            .OrderByDescending(item => GetDriver(item.ItemId).OverallRating).FirstOrDefault();
        if (best != null && GetDriver(best.ItemId).OverallRating > GetDriver(worstDriverId).OverallRating + 1
            && _currencyBalances["MN"] > 3 * _content.Driver(best.ItemId)!.SigningCost && ShouldDecideWisely)
            Sign(best.ItemId, worstDriverId);
    }

    private void Sign(string driver, string replacedDriver)
    {
        if (!TryCall(server => server.Driver_ResetContract(new() { DriverID = driver }))) return;
        for (var pay = 2; pay <= 4; pay++)
        {
            var terms = new OfferTerms((int)Career.GameEnums.CarQuality.Equal, pay, Staff: 0, Length: pay == 4 ? 0 : 2);
            var reply = Call(server => server.Driver_OfferContract(new() { DriverID = driver, Terms = terms }));
            if (reply?.driverContract.Success != true) continue;
            if (!TryCall(server =>
                server.Driver_HireDriver(new() { DriverID = driver, DriverToReplaceID = replacedDriver })))
                return;
            Refresh();
            SubmitTeam(CurrentTeam);
            Count("signing");
            return;
        }
    }

    private void SubmitTeam(TeamSerialized deck)
    {
        deck.RefreshCachedIds();
        CallOrThrow(server => server.Team_SubmitTeam(new()
            { Drivers = deck.driverIdCache, Strategies = deck.strategyIdCache, Engines = deck.engineIdCache }));
    }

    /// <summary>
    /// Replaces strategies that are banned at the moment, because a car with a banned strategy can't enter a race.
    /// </summary>
    private void ReplaceBannedStrategies()
    {
        var bannedStrategies = _backend.Server.RunAs(_playerId,
            static call => WeeklyStrategyBans.GetBannedStrategies(call, call.CareerProgress.Series));
        var deck = CurrentTeam;
        if (!deck.Strategies.Any(card => bannedStrategies.Contains(card.ItemId))) return;
        var allowedStrategy = _ownedItems.Find(item =>
            _content.Strategy(item.ItemId) != null && !bannedStrategies.Contains(item.ItemId))!.ItemId;
        foreach (var card in deck.Strategies.Where(card => bannedStrategies.Contains(card.ItemId)))
            card.ItemId = allowedStrategy;
        SubmitTeam(deck);
    }

    private void Headquarters()
    {
        var applicantProfiles = Enumerable.Range(0, 6).Select(i => new EngineerCreationData
            { FirstName = "Kim", LastName = $"Vale {i}", Age = 40 }).ToArray();
        var headquarters = CallOrThrow(server =>
            server.HQ_CheckForHQUpdate(new() { EngineerCreationData = Json.Write(applicantProfiles) })).HQData!;
        Engineer(headquarters);
        if (CanSpend(_content.Headquarters.levelData[headquarters.HQLevel - 1].UpgradeCost) && ShouldDecideWisely)
            TryCall(server => server.HQ_UpgradeHQLevel());
        if (CanSpend(_content.Headquarters.staffData[headquarters.StaffLevel - 1].UpgradeCost) && ShouldDecideWisely)
            TryCall(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }));
        if (headquarters.ProjectInProgress == null && FindNextProject(headquarters) is { } next && CanSpend(next.cost)
            && ShouldDecideWisely
            && TryCall(server => server.Projects_StartProject(new() { ProjectID = next.id })))
            Count("project");
    }

    /// <summary>
    /// Hires a new engineer if he is clearly better than the present one, or if the present one's
    /// contract can't be renewed. The team always needs an engineer, because nothing can be built without one.
    /// </summary>
    private void Engineer(HeadquartersData headquarters)
    {
        var own = headquarters.Engineer!;
        var slots = Enumerable.Range(0, headquarters.Applicants.Length)
            .Where(slot => headquarters.Applicants[slot] != null)
            .OrderByDescending(slot => headquarters.Applicants[slot]!.ovr).ToArray();
        if (slots.Length > 0 && headquarters.Applicants[slots[0]]!.ovr > own.ovr + 4 && CanSpend(0)
            && ShouldDecideWisely
            && TryCall(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slots[0] })))
            return;
        if (own.contractRaces >= 2 || TryCall(server => server.Engineer_RenewEngineer())) return;
        foreach (var slot in slots)
            if (TryCall(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slot })))
                return;
    }

    /// <summary>
    /// Whether the player can spend this much money and still has as much left as
    /// two wins pay. He needs that for parts and drivers.
    /// </summary>
    private bool CanSpend(double price)
    {
        Refresh();
        return _currencyBalances["MN"] >= price + 2 * PrizeForWin;
    }

    private int PrizeForWin => _content.GetWinPrize(ChampionshipProgress);

    private void ChooseSponsorOrCollectPayment()
    {
        Refresh();
        var sponsor = Read<SponsorPlayerData>("PlayerSponsorData");
        if (sponsor.state == SponsorState.Choosing && TryCall(server => server.Sponsor_GetOptions()))
            TryCall(server => server.Sponsor_SelectOption(new()));
        else if (sponsor.state == SponsorState.InProgress && sponsor.raceComplete
            && sponsor.endTime <= DayAndWeekCalculator.ToMilliseconds(_clock.UtcNow))
            CallOrThrow(server => server.Sponsor_Collect(new()));
    }

    private void Parts(PlayerChampionshipData progress)
    {
        Refresh();
        var parts = Read<PartsData>("Parts");
        for (var type = 0; type < 3; type++)
        {
            if (!PartsRules.IsOpen(_content, (PartType)type, progress.Series)) continue;
            if (parts.Building[type] is { } partInProgress)
            {
                if (partInProgress.EndTime > DayAndWeekCalculator.ToMilliseconds(_clock.UtcNow)) continue;
                var indexOfCarWithWeakerPart =
                    parts.CarParts.Car1[type].performance <= parts.CarParts.Car2[type].performance ? 0 : 1;
                CallOrThrow(server =>
                    server.Parts_FitPart(new() { Part = partInProgress.Part, CarIndex = indexOfCarWithWeakerPart }));
                Count("part");
                continue;
            }
            var materials = Materials;
            var partDepartment = parts.PartBuilder[type];
            while (_content.Parts.GetPartBalanceData((PartType)type, partDepartment.Level + 1) is { } next
                && progress.IsItemUnlocked(_content, next.UnlockSeries, (int)next.UnlockClass)
                && CanBuyMissingMaterials(next.DevItemCost, materials)
                && TryCall(server => server.Parts_LevelUpPart(new() { PartId = type, NumberOfLevels = 1 })))
            {
                partDepartment.Level++;
                Refresh();
                materials = Materials;
            }
            var lowestPerformance =
                Math.Min(parts.CarParts.Car1[type].performance, parts.CarParts.Car2[type].performance);
            if (_content.Parts.GetPartBalanceData((PartType)type, partDepartment.Level)!.Perf > lowestPerformance + 1)
                TryCall(server => server.Parts_BuildPart(new() { PartId = type }));
        }
    }

    /// <summary>
    /// Whether the missing materials cost at most a third of the player's spare tokens, so that he has
    /// some left for other purchases. All tokens above 20 are spare.
    /// </summary>
    private bool CanBuyMissingMaterials(int[] price, int[] materials) =>
        PartsRules.GetMissingMaterialsPrice(_content, price, materials)
        <= Math.Max(0, (_currencyBalances["PT"] - 20) / 3);

    private void LevelUpDrivers()
    {
        Refresh();
        foreach (var driverSlot in CurrentTeam.Drivers)
        {
            var card = _ownedItems.Find(item => item.ItemId == driverSlot.ItemId)!;
            var state = DriverCardState.Read(card.CustomData);
            var points = new int[6];
            for (var left = 6; left > 0; left--)
            {
                // A player who decides wisely improves his driver's lowest skill; otherwise he improves any skill.
                var stat = _random.Next() >= _playerHabits.WisePurchaseShare
                    ? _random.Next(6)
                    : Enumerable.Range(0, 6).MinBy(i =>
                        _content.Driver(driverSlot.ItemId)!.Stats[i] + state.Stats[i] + points[i]);
                points[stat]++;
            }
            if (TryCall(server => server.Driver_UpgradeDriver(new() { cardID = card.ItemInstanceId, stats = points })))
                Count("level");
        }
    }

    private void Engines()
    {
        Refresh();
        var best = _ownedItems.Where(item => item.ItemClass[0] == 'E').MaxBy(item =>
            _content.Engine(item.ItemId)! is { IsCustom: false } engine
                ? engine.TopSpeedMax
                : GetCustomEnginePerformance())!;
        var deck = CurrentTeam;
        if (deck.Engines.Any(engine => engine.ItemId != best.ItemId))
        {
            foreach (var engine in deck.Engines) engine.ItemId = best.ItemId;
            SubmitTeam(deck);
        }
        var data = _content.Engine(best.ItemId)!;
        if (data.IsCustom || ChampionshipProgress.Series < _content.RemoteConfigInts["EngineDevUnlockRank"]) return;
        var state = EngineCardState.Read(best.CustomData);
        var materials = Materials;
        if (TryUpgrade(server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = best.ItemInstanceId }),
                state.TopSpeedLevel, data.TSCost, 1)
            || TryUpgrade(server => server.Engines_UpgradeEngineReliability(new() { CardID = best.ItemInstanceId }),
                state.ReliabilityLevel, data.RelCost, 4)
            || TryUpgrade(server => server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = best.ItemInstanceId }),
                state.FuelEfficiencyLevel, data.FECost, 4))
            Count("engine");
        else
            UpgradeTraitsAndModes(best, data, state, materials);

        // An upgrade that doesn't make the car faster is only bought if the player has several times its price in
        // materials, so that enough materials are left for parts. minMaterialsToPriceRatio says how many times.
        bool TryUpgrade(Action<IServerFunctions> function, int level, List<EngineBalanceData.DevItemCost> costs,
            int minMaterialsToPriceRatio) => level < costs.Count
            && CanBuyMissingMaterials([.. costs[level].DI.Select(amount => minMaterialsToPriceRatio * amount)],
                materials)
            && TryCall(function);
    }

    /// <summary>
    /// Upgrades one of the engine's traits. If no trait can be upgraded,
    /// unlocks a new engine mode instead, and chooses it for both cars.
    /// </summary>
    private void UpgradeTraitsAndModes(ItemInstance engine, EngineBalanceData data, EngineCardState state,
        int[] materials)
    {
        var bonuses = new FrontendBonuses(CurrentHeadquarters);
        if (bonuses.GetBonus(FrontendBonuses.Type.Engine_Traits) > 0)
            foreach (var trait in data.Traits.Where((_, slot) => !state.UpgradedTraitIndices.Contains(slot)))
                if (CanBuyMissingMaterials(GetPriceWithReserve(_content.GetTraitUpgradeMaterialAmounts(trait)),
                        materials)
                    && TryCall(server =>
                        server.Engines_UpgradeEngineTrait(new() { CardID = engine.ItemInstanceId, TraitID = trait })))
                {
                    Count("trait");
                    return;
                }
        if (bonuses.GetBonus(FrontendBonuses.Type.Engine_Modes) == 0) return;
        for (var slot = 0; slot < data.EngineModes.Length; slot++)
        {
            if (state.UnlockedModesBySlot.ElementAtOrDefault(slot)?.Contains(1) == true
                || !CanBuyMissingMaterials(GetPriceWithReserve(data.EMCost[slot].DI), materials)
                || !TryCall(server => server.Engines_UnlockEngineMode(new()
                    { ItemId = engine.ItemId, EngineModeSlot = slot, ModeIndexInSlot = 1 })))
                continue;
            Count("mode");
            var chosenModes = new int?[data.EngineModes.Length];
            chosenModes[slot] = 1;
            CallOrThrow(server => server.Engines_ChooseAllEnginesModes(new()
                { ItemId = engine.ItemId, Modes1 = chosenModes, Modes2 = chosenModes }));
            return;
        }

        static int[] GetPriceWithReserve(int[] price) => [.. price.Select(static amount => 3 * amount)];
    }

    /// <summary>Buys one of the day's liveries if the player is rich.</summary>
    private void BuyLivery()
    {
        if (!CanSpend(13 * PrizeForWin)) return;
        var owned = Read<VehicleOwnership>("LiveriesOwned");
        foreach (var id in _backend.Server.TitleData.GetLiveriesOfDay(DayAndWeekCalculator.DayIndex(_clock.UtcNow)))
            if (!owned.IsLiveryOwned(id) && owned.IsVehicleOwned(_content.Livery(id)!.VehicleID)
                && _content.Livery(id)!.CostMoney > 0
                && TryCall(server => server.Liveries_PurchaseLivery(new() { liveryID = id })))
                return;
    }

    private int GetCustomEnginePerformance() =>
        _data.ContainsKey("CustomEngine") ? Read<CustomEngine>("CustomEngine").Data.Perf : 0;

    /// <summary>
    /// Researches the next upgrade of the team's own engine: those
    /// for speed first, then any other that the player can afford.
    /// </summary>
    private void UpgradeCustomEngine()
    {
        var engine = CallOrThrow(server => server.CustomEngine_TryFinishBuild()).Engine!.Data;
        if (engine.Building != null) return;
        foreach (var (column, index, step) in GetAvailableEngineUpgrades(engine))
            if (CanSpend(step.MN ?? 0) && TryCall(server =>
                server.CustomEngine_ResearchUpgrade(new() { column = column, index = index })))
            {
                Count("own engine");
                return;
            }
    }
}

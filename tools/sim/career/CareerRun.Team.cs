using Backend;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>What the player does for his team between two races.</summary>
public sealed partial class CareerRun
{
    private void LookAfterTeam()
    {
        Refresh();
        var progress = CareerProgress;
        if (_player.Collects) CollectRewards();
        if (CallGranted(server => server.Player_LoggedIn(new() { language = "English" })).Races < 1)
        {
            CallGranted(server => server.Dilemmas_GetDilemma());
            CallGranted(server => server.Dilemmas_SelectOutcome(new()));
        }
        Contracts();
        if (progress.Series >= 1) Headquarters();
        if (progress.Series >= 2) Sponsors();
        // The team's own engine comes first, because it gains more from the same materials than the last levels of the parts do.
        if (_content.Series(progress.Series)!.EndGame) OwnEngine();
        if (IsWise) Parts(progress);
        if (IsWise) Levels();
        if (IsWise) Engines();
        Looks();
        SpareMoneyForTokens(progress.Series);
    }

    /// <summary>
    /// After each race the game asks which part the engineer should repair. A player who
    /// decides wisely names the part that gains most; otherwise he skips the question.
    /// </summary>
    private void Repair()
    {
        Refresh();
        if (Factory.Engineer is not { } engineer) return;
        var parts = Read<PartsData>("Parts").CarParts;
        if (!parts.Car1.Concat(parts.Car2).Any(part => part.performanceDamage != 0 || part.reliabilityDamage != 0)) return;

        // A point of performance counts for more than a point of reliability, which only prevents one retirement in a hundred races.
        var choices = parts.Car1.Select(part => (Part: part, Car: 0)).Concat(parts.Car2.Select(part => (Part: part, Car: 1)))
            .SelectMany(each => new[]
            {
                (each.Part, each.Car, Speed: true, Gain: 3 * Math.Min(engineer.performance, each.Part.maxPerformance - each.Part.performance)),
                (each.Part, each.Car, Speed: false, Gain: Math.Min(engineer.reliability, Part.MAX_RELIABILITY - each.Part.reliability)),
            }).Where(choice => choice.Gain > 0).ToArray();
        if (choices.Length == 0 || !IsWise) return;
        var best = choices.MaxBy(choice => choice.Gain);
        if (TryCall(server => server.Parts_EngineerImprovePart(new() { PartId = (int)best.Part.partType, CarIndex = best.Car, IsPerformance = best.Speed }))) Count("repair");
    }

    private bool IsWise => _random.Next() < _player.Wisdom;

    private const int Timeout = 20;

    /// <summary>
    /// Makes sure that both cars have a driver with a contract. Players who don't
    /// look after their team do this, too, because the game lets nobody race without.
    /// </summary>
    private void FillSeats(int series)
    {
        for (var attempt = 0; ; attempt++)
        {
            Refresh();
            var empty = Array.Find(Deck.Drivers, seat => !DriverRules.IsUnderContract(CardOf(seat.ItemId)))?.ItemId;
            if (empty == null) return;
            if (attempt == Timeout) throw new InvalidOperationException($"Nobody drives in the place of {empty} for {_balances["MN"]} and {_balances["PT"]} tokens.");
            if (TryCall(server => server.Driver_RenewContract(new() { DriverID = empty }))) continue;
            Sign(empty, empty);
            Refresh();
            if (DriverRules.IsUnderContract(CardOf(empty))) continue;
            if (attempt % 2 == 0) FindMoney(series);
            else if (Drivers.Where(item => Deck.Drivers.All(seat => seat.ItemId != item.ItemId))
                .OrderByDescending(item => Rating(item.ItemId)).ElementAtOrDefault(attempt / 2) is { } other) Sign(other.ItemId, empty);
        }
    }

    private DriverCardState CardOf(string driver) => DriverCardState.Read(_items.Find(item => item.ItemId == driver)!.CustomData);

    private void Contracts()
    {
        Refresh();
        foreach (var seat in Deck.Drivers)
        {
            if (CardOf(seat.ItemId).ContractRaceCount > 1) continue;
            if (!TryCall(server => server.Driver_RenewContract(new() { DriverID = seat.ItemId })))
                Sign(seat.ItemId, seat.ItemId);
        }

        // Signs a better driver, if there is money to spare.
        var deck = Deck.Drivers;
        var worst = deck.MinBy(driver => Rating(driver.ItemId))!.ItemId;
        var best = Drivers.Where(item => deck.All(driver => driver.ItemId != item.ItemId))
            .OrderByDescending(item => Rating(item.ItemId)).FirstOrDefault();
        if (best != null && Rating(best.ItemId) > Rating(worst) + 1
            && _balances["MN"] > 3 * _content.Driver(best.ItemId)!.SigningCost && IsWise) Sign(best.ItemId, worst);
    }

    private int Rating(string id) =>
        (_content.Driver(id)!.Stats.Sum() + DriverCardState.Read(_items.Find(item => item.ItemId == id)!.CustomData).Stats.Sum()) / 6;

    private void Sign(string driver, string leaving)
    {
        if (!TryCall(server => server.Driver_ResetContract(new() { DriverID = driver }))) return;
        for (var pay = 2; pay <= 4; pay++)
        {
            var length = pay == 4 ? 0 : 2;
            var reply = Call(server => server.Driver_OfferContract(new() { DriverID = driver, Option0 = 1, Option1 = pay, Option3 = length }));
            if (reply?.driverContract.Success != true) continue;
            if (!TryCall(server => server.Driver_HireDriver(new() { DriverID = driver, DriverToReplaceID = leaving }))) return;
            Refresh();
            Submit(Deck);
            Count("signing");
            return;
        }
    }

    private void Submit(TeamSerialized deck)
    {
        deck.RefreshCachedIds();
        CallGranted(server => server.Team_SubmitTeam(new() { Drivers = deck.driverIdCache, Strategies = deck.strategyIdCache, Engines = deck.engineIdCache }));
    }

    /// <summary>A car with a banned strategy can't enter a race.</summary>
    private void ObeyBans()
    {
        var banned = _backend.Server.RunAs(_id, static call => GoverningBody.Banned(call, call.CareerProgress.Series));
        var deck = Deck;
        if (!deck.Strategies.Any(card => banned.Contains(card.ItemId))) return;
        var allowed = _items.Find(item => _content.Strategy(item.ItemId) != null && !banned.Contains(item.ItemId))!.ItemId;
        foreach (var card in deck.Strategies.Where(card => banned.Contains(card.ItemId))) card.ItemId = allowed;
        Submit(deck);
    }

    private void Headquarters()
    {
        var profiles = Enumerable.Range(0, 6).Select(i => new EngineerCreationData { FirstName = "Kim", LastName = $"Vale {i}", Age = 40 }).ToArray();
        var headquarters = CallGranted(server => server.HQ_CheckForHQUpdate(new() { EngineerCreationData = Json.Write(profiles) })).HQData!;
        Engineer(headquarters);
        if (CanSpare(_content.Headquarters.levelData[headquarters.HQLevel - 1].UpgradeCost) && IsWise) TryCall(server => server.HQ_UpgradeHQLevel());
        if (CanSpare(_content.Headquarters.staffData[headquarters.StaffLevel - 1].UpgradeCost) && IsWise) TryCall(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }));
        if (headquarters.ProjectInProgress == null && NextProject(headquarters) is { } next && CanSpare(next.cost) && IsWise
            && TryCall(server => server.Projects_StartProject(new() { ProjectID = next.id }))) Count("project");
    }

    /// <summary>
    /// Hires an engineer if he is clearly better than the present one, or if
    /// that one's contract can't be renewed: without any, nothing can be built.
    /// </summary>
    private void Engineer(HeadquartersData headquarters)
    {
        var own = headquarters.Engineer!;
        var slots = Enumerable.Range(0, headquarters.Applicants.Length).Where(slot => headquarters.Applicants[slot] != null)
            .OrderByDescending(slot => headquarters.Applicants[slot]!.ovr).ToArray();
        if (slots.Length > 0 && headquarters.Applicants[slots[0]]!.ovr > own.ovr + 4 && CanSpare(0) && IsWise
            && TryCall(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slots[0] }))) return;
        if (own.contractRaces >= 2 || TryCall(server => server.Engineer_RenewEngineer())) return;
        foreach (var slot in slots)
            if (TryCall(server => server.Engineer_HireEngineer(new() { ApplicantSlot = slot }))) return;
    }

    /// <summary>Whether the player can spend this much money, and keep the prizes of two wins for parts and drivers.</summary>
    private bool CanSpare(double price)
    {
        Refresh();
        return _balances["MN"] >= price + 2 * Win;
    }

    private int Win => _content.WinAt(CareerProgress);

    private void Sponsors()
    {
        Refresh();
        var sponsor = Read<SponsorPlayerData>("PlayerSponsorData");
        if (sponsor.state == SponsorState.Choosing && TryCall(server => server.Sponsor_GetOptions()))
            TryCall(server => server.Sponsor_SelectOption(new()));
        else if (sponsor.state == SponsorState.InProgress && sponsor.raceComplete
            && sponsor.endTime <= Calendar.Milliseconds(_clock.UtcNow)) CallGranted(server => server.Sponsor_Collect(new()));
    }

    private void Parts(PlayerChampionshipData progress)
    {
        Refresh();
        var parts = Read<PartsData>("Parts");
        for (var type = 0; type < 3; type++)
        {
            if (!PartsRules.IsOpen(_content, (PartType)type, progress.Series)) continue;
            if (parts.Building[type] is { } building)
            {
                if (building.EndTime > Calendar.Milliseconds(_clock.UtcNow)) continue;
                var weaker = parts.CarParts.Car1[type].performance <= parts.CarParts.Car2[type].performance ? 0 : 1;
                CallGranted(server => server.Parts_FitPart(new() { Part = building.Part, CarIndex = weaker }));
                Count("part");
                continue;
            }
            var materials = Materials;
            var department = parts.PartBuilder[type];
            while (_content.Parts.GetPartBalanceData((PartType)type, department.Level + 1) is { } next
                && progress.IsUnlocked(_content, next.UnlockSeries, (int)next.UnlockClass)
                && CanBuyMissing(next.DevItemCost, materials)
                    && TryCall(server => server.Parts_LevelUpPart(new() { PartId = type, NumberOfLevels = 1 })))
            {
                department.Level++;
                Refresh();
                materials = Materials;
            }
            var weakest = Math.Min(parts.CarParts.Car1[type].performance, parts.CarParts.Car2[type].performance);
            if (_content.Parts.GetPartBalanceData((PartType)type, department.Level)!.Perf > weakest + 1)
                TryCall(server => server.Parts_BuildPart(new() { PartId = type }));
        }
    }

    /// <summary>Whether the player can buy the missing materials with a third of his spare tokens.</summary>
    private bool CanBuyMissing(int[] price, int[] materials) =>
        PartsRules.TokensForMissing(_content, price, materials) <= Math.Max(0, (_balances["PT"] - 20) / 3);

    private void Levels()
    {
        Refresh();
        foreach (var seat in Deck.Drivers)
        {
            var card = _items.Find(item => item.ItemId == seat.ItemId)!;
            var state = DriverCardState.Read(card.CustomData);
            var points = new int[6];
            for (var left = 6; left > 0; left--)
            {
                // A player who decides wisely improves his driver's lowest skill; otherwise he improves any skill.
                var stat = _random.Next() >= _player.Wisdom ? _random.Next(6) : Enumerable.Range(0, 6).MinBy(i => _content.Driver(seat.ItemId)!.Stats[i] + state.Stats[i] + points[i]);
                points[stat]++;
            }
            if (TryCall(server => server.Driver_UpgradeDriver(new() { cardID = card.ItemInstanceId, stats = points })))
                Count("level");
        }
    }

    private void Engines()
    {
        Refresh();
        var best = _items.Where(item => item.ItemClass[0] == 'E').MaxBy(item =>
            _content.Engine(item.ItemId)! is { IsCustom: false } engine ? engine.TopSpeedMax : OwnPerformance())!;
        var deck = Deck;
        if (deck.Engines.Any(engine => engine.ItemId != best.ItemId))
        {
            foreach (var engine in deck.Engines) engine.ItemId = best.ItemId;
            Submit(deck);
        }
        var data = _content.Engine(best.ItemId)!;
        if (data.IsCustom || CareerProgress.Series < _content.Numbers["EngineDevUnlockRank"]) return;
        var state = EngineCardState.Read(best.CustomData);
        var materials = Materials;
        if (Improve(server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = best.ItemInstanceId }), state.TSLevel, data.TSCost, 1)
            || Improve(server => server.Engines_UpgradeEngineReliability(new() { CardID = best.ItemInstanceId }), state.RelLevel, data.RelCost, 4)
            || Improve(server => server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = best.ItemInstanceId }), state.FELevel, data.FECost, 4)) Count("engine");
        else Refine(best, data, state, materials);

        // Upgrades that don't make the car faster need a multiple of their price in materials, so that enough is left for parts.
        bool Improve(Action<IServerFunctions> function, int level, List<EngineBalanceData.DevItemCost> costs, int plenty) => level < costs.Count
            && CanBuyMissing([.. costs[level].DI.Select(amount => plenty * amount)], materials)
            && TryCall(function);
    }

    /// <summary>Upgrades the engine's traits first, and then its modes, which both cars can use.</summary>
    private void Refine(ItemInstance engine, EngineBalanceData data, EngineCardState state, int[] materials)
    {
        var bonuses = new FrontendBonuses(Factory);
        if (bonuses.GetBonus(FrontendBonuses.Type.Engine_Traits) > 0)
            foreach (var trait in data.Traits.Where((_, slot) => !state.UpTraitIdxs.Contains(slot)))
                if (CanBuyMissing(Plenty(_content.TraitCost(trait)), materials)
                    && TryCall(server => server.Engines_UpgradeEngineTrait(new() { CardID = engine.ItemInstanceId, TraitID = trait })))
                {
                    Count("trait");
                    return;
                }
        if (bonuses.GetBonus(FrontendBonuses.Type.Engine_Modes) == 0) return;
        for (var slot = 0; slot < data.EngineModes.Length; slot++)
        {
            if (state.ModesUnlocked.ElementAtOrDefault(slot)?.Contains(1) == true || !CanBuyMissing(Plenty(data.EMCost[slot].DI), materials)
                || !TryCall(server => server.Engines_UnlockEngineMode(new() { ItemId = engine.ItemId, EngineModeSlot = slot, ModeIndexInSlot = 1 }))) continue;
            Count("mode");
            var chosen = new int?[data.EngineModes.Length];
            chosen[slot] = 1;
            CallGranted(server => server.Engines_ChooseAllEnginesModes(new() { ItemId = engine.ItemId, Modes1 = chosen, Modes2 = chosen }));
            return;
        }

        static int[] Plenty(int[] price) => [.. price.Select(static amount => 3 * amount)];
    }

    /// <summary>Buys one of the day's liveries if the player is rich.</summary>
    private void Looks()
    {
        if (!CanSpare(13 * Win)) return;
        var owned = Read<VehicleOwnership>("LiveriesOwned");
        foreach (var id in _backend.Server.TitleData.LiveriesOfDay(Calendar.DayIndex(_clock.UtcNow)))
            if (!owned.IsLiveryOwned(id) && owned.IsVehicleOwned(_content.Livery(id)!.VehicleID) && _content.Livery(id)!.CostMoney > 0
                && TryCall(server => server.Liveries_PurchaseLivery(new() { liveryID = id }))) return;
    }

    private int OwnPerformance() => _data.ContainsKey("CustomEngine") ? Read<CustomEngine>("CustomEngine").Data.Perf : 0;

    /// <summary>Researches the next upgrade of the team's own engine: those for speed first, then any other that the player can afford.</summary>
    private void OwnEngine()
    {
        var engine = CallGranted(server => server.CustomEngine_TryFinishBuild()).Engine!.Data;
        if (engine.Building != null) return;
        foreach (var (column, index, step) in OpenSteps(engine))
            if (CanSpare(step.MN ?? 0) && TryCall(server => server.CustomEngine_ResearchUpgrade(new() { column = column, index = index })))
            {
                Count("own engine");
                return;
            }
    }
}

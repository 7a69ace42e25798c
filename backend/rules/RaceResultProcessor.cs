/*
 * Turns the stored outcome of a player's last race into prizes, points and changes to his career.
 * SettleLastRace is the way in for a settlement: it runs one processor on the unsettled outcome,
 * then swaps that outcome for the finished result. The steps of Run share _raceRewards, so their
 * order matters: statistics are taken from what earlier steps wrote there, and balances are copied
 * after the payments. Races among friends and repeated trial races branch off early to
 * SettleWithoutPrizes. CountRaceForContracts is static because a forfeited race, which has no
 * outcome to settle, also uses it.
 */
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Settles a race: pays its prizes and applies points, promotion, experience, materials, wear and
/// the race counts of contracts. Each race is settled once; later calls return the same result.
/// </summary>
public sealed class RaceResultProcessor(ServerFunctionCall call, RaceOutcome race)
{
    private readonly PlayerRecord _player = call.Player;
    private readonly GameContent _gameContent = call.Content;
    private readonly FrontendBonuses _headquartersBonuses = call.HeadquartersBonuses;
    private readonly RewardsResult _raceRewards = new();

    /// <summary>
    /// Index 0 belongs to D1Pos and index 1 to D2Pos. Without stored IDs, the drivers who are in
    /// the cars at settlement are taken.
    /// </summary>
    private readonly string[] _driverIds =
        race.Drivers ?? [.. call.CurrentTeam.Drivers.Select(driver => driver.ItemId)];

    /// <summary>
    /// <c>HasResult</c> if the player's last race still has to be settled, <c>ProcessedResult</c>
    /// if it has been settled, and <c>Waiting</c> if he hasn't finished any race yet.
    /// </summary>
    public static RaceResultState GetResultProcessingState(PlayerRecord player)
    {
        // The unsettled outcome is checked first, because the result of an earlier race may still
        // be stored beside it.
        if (player.Has(PrivateDataKeys.UnprocessedRaceResult)) return RaceResultState.HasResult;
        return player.Has(PrivateDataKeys.ProcessedRaceResult)
            ? RaceResultState.ProcessedResult
            : RaceResultState.Waiting;
    }

    /// <summary>
    /// Settles the last race if that hasn't been done yet, and returns its result; otherwise returns the stored result.
    /// </summary>
    public static PostRaceProcessingResult SettleLastRace(ServerFunctionCall call)
    {
        if (RaceOutcomes.FindUnsettled(call) is { } outcome)
        {
            var settlementResult = new RaceResultProcessor(call, outcome).Run();
            call.Player.Set(PrivateDataKeys.ProcessedRaceResult, settlementResult);
            call.Player.Set(PrivateDataKeys.HasUnreadRaceResult, true);
            // Removing the outcome is what keeps a second call from paying again. It comes after
            // the result has been stored, so a call that finds no outcome can return that result.
            call.Player.Remove(PrivateDataKeys.UnprocessedRaceResult);
        }
        return call.Player.Get(PrivateDataKeys.ProcessedRaceResult);
    }

    /// <summary>
    /// Carries out the settlement step by step and returns what the game is told about it. It must
    /// run once per outcome, since nothing in here except the record of trial races notices a
    /// repetition.
    /// </summary>
    private PostRaceProcessingResult Run()
    {
        _raceRewards.D1P = race.D1Pos;
        _raceRewards.D2P = race.D2Pos;
        _raceRewards.GM = (int)race.Mode;
        // Counted from zero: with cars in places 4 and 2, Better is 2 and Pos is 1.
        _raceRewards.Pos = race.Better - 1;
        _raceRewards.FL = race.FastestLap;
        _raceRewards.P = race.Pole;
        _raceRewards.Pits = race.Pits;
        _raceRewards.RaceIndex = race.RaceIndex;
        // A race without a rival gives false here, just like a lost duel. UpdateCareerStatistics
        // therefore reads race.RivalBeaten itself, where null still tells the two apart.
        _raceRewards.R = race.RivalBeaten == true;
        _raceRewards.SponsorTarget = race.Objective;
        // Always send the time at which the shop's promotion deal ends,
        // because the game copies it even after races without a promotion.
        _raceRewards.RD = _player.Store.RankEndTime;
        if (race.Mode == GameModes.PlayWithFriends)
        {
            UpdateCareerStatistics();
            CountRaceForSponsor();
            return SettleWithoutPrizes();
        }
        // TryRecordTutorialRace also records the race, so it must stay behind the IsTrial check.
        // The first finish of a trial race goes on to the full settlement; a repetition adds
        // points but pays no prizes.
        if (race.IsTrial && !TryRecordTutorialRace())
        {
            AddChampionshipPoints();
            return SettleWithoutPrizes();
        }

        // With a lent team, the player's own drivers didn't race, so they gain no experience and
        // the list of driver results stays empty.
        var drivers = race.Lent == null ? UpdateDrivers() : [];
        PayPrizes();
        if (race.Mode == GameModes.Championship)
        {
            call.CareerProgress.RaceIndex = race.RaceIndex;
            AddChampionshipPoints();
        }
        if (race.Mode == GameModes.Tournament) AddTournamentPoints();
        if (race.Mode == GameModes.Event) WeeklyEvents.PayRewards(call, race, _raceRewards);
        GiveMaterials();
        UpdateCareerStatistics();
        var changedCareerData = Tick();
        // Comes after Tick, which removes HasReceivedEmergencyMoney, and before the balances are
        // copied below, so that the game sees any money given here.
        CareerMaintenance.GiveEmergencyMoney(call);
        // Together with emergency money, the player's drivers become willing to
        // renew their contracts. Add this to the results that his game gets.
        foreach (var driver in drivers) driver.WillRenew = _player.Driver(driver.ID)!.State.IsWillingToRenewContract;

        // Promote may already have stored the new cards in Rewards. Creating a new object
        // regardless would lose them.
        _raceRewards.Rewards ??= new();
        _raceRewards.Rewards.MN = _player.Money;
        _raceRewards.Rewards.PT = _player.Tokens;
        if (_raceRewards.RewardsDelta.EC != null) _raceRewards.Rewards.EC = _player[CurrencyType.EventCurrency];
        if (race.Mode == GameModes.Tournament) _raceRewards.Rewards.TT = _player[CurrencyType.TournamentTokens];
        changedCareerData.lastPass = SeasonPasses.GetRewardsPaidDuringCall(call);
        return new() { RewardsResult = _raceRewards, TicksResult = changedCareerData, DriverResults = drivers };
    }

    /// <summary>
    /// Returns false if this trial race was recorded before; otherwise records it and returns true.
    /// </summary>
    private bool TryRecordTutorialRace()
    {
        var finishedTutorialRaces = _player.Get(PrivateDataKeys.FinishedTutorialRaceIndices);
        if (finishedTutorialRaces.Contains(race.RaceIndex)) return false;
        finishedTutorialRaces.Add(race.RaceIndex);
        return true;
    }

    /// <summary>
    /// Settles a race among friends, or a trial race that the player has already finished once. He
    /// gets no prizes, his parts don't wear, and the race isn't taken off the drivers' contracts.
    /// </summary>
    private PostRaceProcessingResult SettleWithoutPrizes()
    {
        _raceRewards.Rewards = new() { MN = _player.Money, PT = _player.Tokens };
        _raceRewards.RewardsDelta.MN = 0;
        // Drivers without a state in the player's record are dropped, so there may be fewer than
        // two results. The null-forgiving operator below relies on this filter.
        var drivers = _driverIds.Select(id => (Id: id, _player.Driver(id)?.State)).Where(driver => driver.State != null)
            .ToArray();
        return new()
        {
            RewardsResult = _raceRewards,
            DriverResults =
            [
                .. drivers.Select(driver => new PostRaceDriverResult
                {
                    ID = driver.Id,
                    XP = driver.State!.XP,
                    WillRenew = driver.State.IsWillingToRenewContract,
                    Traits = driver.State.TemporaryTraits,
                })
            ],
            TicksResult = CreateResultForUncountedRace(call),
        };
    }

    // ---- money and points ----

    private void PayPrizes()
    {
        // Chooses the prize table by mode: championships have their own, exhibitions take that of
        // their series. There is no default arm, so a mode that is added to the enum needs an arm
        // here, or the switch throws.
        var prizes = race.Mode switch
        {
            GameModes.Championship => _gameContent.FindRacePrizeTable(_gameContent.Championship(race.Championship)!
                .PerRacePaymentID),
            GameModes.Exhibition => _gameContent.FindRacePrizeTable(_gameContent.Series(race.Series)!.ExPerRacePayment),
            GameModes.Event => WeeklyEvents.GetPrizes(_gameContent, race),
            GameModes.Tournament or GameModes.PlayWithFriends or GameModes.WMC or GameModes.NotSet => null,
        };
        // Both cars earn prize money. Without a table, each counts as 0.
        var money = (prizes?.GetPrizeMoney(race.D1Pos) ?? 0) + (prizes?.GetPrizeMoney(race.D2Pos) ?? 0);
        var team = RaceTeamBuilder.BuildPlayerTeam(call, _player, race.Lent, race.Drivers);
        // These bonuses are amounts of money, not percentages, so they are paid even if the mode
        // has no prize table.
        var traits = team.TraitBonus(0, "PRZMNY") + team.TraitBonus(1, "PRZMNY");
        // One good car is enough: with an objective of 8 and cars in places 7 and 15, Better is 7
        // and the bonus is paid once. The series is that of the race, because the player may have
        // moved up since.
        var sponsorMoney = race.ReachedTarget ? _gameContent.Series(race.Series)!.SponsorBonus : 0;
        money += traits + sponsorMoney;

        _raceRewards.RewardsDelta.MN = money;
        _raceRewards.RewardsDelta.TraitMoney = traits;
        _raceRewards.RewardsDelta.SponsorMoney = sponsorMoney;
        _player.Earn(CurrencyType.Money, money);
        if (race.IsTrial) return;
        _player.Statistics.Add("PrizeMoney", money);
        // Counts the same money once more under the player's tier, for example as
        // PrizeMoneyBronze.
        _player.Statistics.Add($"PrizeMoney{_player.Get(PrivateDataKeys.League, () => new League()).Tier}", money);
    }

    /// <summary>
    /// Adds the points of both cars to the championship, then lets them count either for the rank,
    /// in an end-game series, or towards promotion.
    /// </summary>
    private void AddChampionshipPoints()
    {
        var championship = _gameContent.Championship(race.Championship)!;
        var table = _gameContent.Points(championship.PointsDist)!;
        _raceRewards.Pts = table.GetPoints(race.D1Pos) + table.GetPoints(race.D2Pos);

        var progress = call.CareerProgress;
        var results = progress.Results.TryGetValue(championship.IDString, out var storedResults)
            ? storedResults
            : progress.Results[championship.IDString] = [];
        // A repeated race keeps its better score. With three stored results, a second 14 points
        // for index 1 replace an earlier 10, while index 3 is appended.
        if (race.RaceIndex < results.Count)
            results[race.RaceIndex] = Math.Max(results[race.RaceIndex], _raceRewards.Pts);
        else
            results.Add(_raceRewards.Pts);
        // The total grows by the full points even for a repeated race: in a race that improves
        // from 10 to 14, it rises by 14, not by 4. It is therefore not always the sum of Results.
        _raceRewards.TotalPoints = progress.ChampionshipPoints[championship.IDString] =
            progress.ChampionshipPoints.GetValueOrDefault(championship.IDString) + _raceRewards.Pts;
        _player.Set(PrivateDataKeys.DrivenChampionshipRaceCount,
            _player.Get(PrivateDataKeys.DrivenChampionshipRaceCount) + 1);

        if (_gameContent.Series(race.Series)!.EndGame)
            AddRankPoints();
        // The player may have joined the next championship before this
        // race was settled. The race then no longer promotes the team.
        else if (progress.Championship == championship.ID && !progress.Promoted
            && _raceRewards.TotalPoints >= championship.PointsForPromotion)
            Promote(championship);
    }

    /// <summary>
    /// Pays the promotion bonuses and marks the team as promoted. That mark also stops later races
    /// in the same championship from paying them again.
    /// </summary>
    private void Promote(ChampionshipData championship)
    {
        var progress = call.CareerProgress;
        _raceRewards.Promoted = progress.Promoted = true;
        _player.Earn(CurrencyType.Money, championship.PromotionBonus);
        _player.Earn(CurrencyType.Tokens, championship.PromotionBonusTokens);
        // Winning promotion from class A opens the next series, unless this is the final one. In
        // other classes the series stays as it is, and the shop's promotion deal isn't renewed.
        if (championship.Class == ChampionshipData.ChampionshipClass.A && progress.Series < _gameContent.FinalSeriesID)
        {
            progress.Series++;
            progress.HasJoinedSeries = false;
            // Compared after the increase, so the referrer is credited on the step into this
            // series, not on later ones.
            if (progress.Series == EventSchedule.FirstSeriesWithEvents) Referrals.CreditReferrer(call);
            // Replaces the older end time that Run has put into RD.
            _raceRewards.RD = _player.Store.RankEndTime = call.FromNow(TimeSpan.FromHours(48));
        }
        _raceRewards.Rewards = new() { Items = call.GiveUnlockedCards() };
    }

    private void AddRankPoints()
    {
        // The stored rank is capped, but HoFPoints below isn't: if the maximum were 5000, a player
        // with 4990 who scores 25 would end at 5000, while HoFPoints would still grow by 25.
        var points = Math.Clamp(_player.Get(PlayerDataKeys.RANK_POINTS) + _raceRewards.Pts, 0,
            call.Number("MaxRankPoints"));
        _player.Set(PlayerDataKeys.RANK_POINTS, points);
        _raceRewards.RankPoints = points;
        _player.Statistics.Add("HoFPoints", Math.Max(0, _raceRewards.Pts));

        var championship = EndGame.GetChampionshipId(call);
        if (championship == call.CareerProgress.Championship) return;
        var next = _gameContent.Championship(championship)!;
        // The bonus depends on both the old and the new championship, so it must be worked out
        // before the career's championship is overwritten below.
        _player.Earn(CurrencyType.Money,
            PlayerRankRules.GetPromotionBonus(call.CareerProgress,
                _gameContent.Championship(call.CareerProgress.Championship)!, next));
        call.CareerProgress.Championship = championship;
        // At its next start, the game asks for a press interview unless ChampInterview is the current championship.
        // If there is no interview about the new championship, set ChampInterview now, so that the game doesn't ask.
        if (DilemmaBuilder.StartInterview(call) == null) call.CareerProgress.ChampInterview = championship;
        // Clears the race results of all championships, including the one just added by
        // AddChampionshipPoints. The totals in ChampionshipPoints stay.
        call.CareerProgress.Results = [];
        _raceRewards.ChampID = championship;
    }

    private void AddTournamentPoints()
    {
        // RaceOutcomes.Store doesn't fill in this score, so whoever creates the outcome of a
        // tournament race must set it beforehand.
        var tournament = race.Tournament!;
        Tournaments.AddResult(call, tournament, race.Better);
        // One token for five points, rounded to the nearest: 12 points give 2.4 and so 2 tokens,
        // 13 give 2.6 and so 3.
        var tokens = (int)Math.Round(tournament.Points / 5.0, MidpointRounding.ToEven);
        _player.Earn(CurrencyType.TournamentTokens, tokens);
        _raceRewards.RewardsDelta.TT = tokens;
        _raceRewards.TournamentID = tournament.Tournament;
        _raceRewards.TournamentPts = tournament.Points;
        _raceRewards.TournamentPos = race.Better - 1;
        _raceRewards.TournamentDayIndex = tournament.Day;
    }

    // ---- drivers ----

    private List<PostRaceDriverResult> UpdateDrivers()
    {
        var team = RaceTeamBuilder.BuildPlayerTeam(call, _player, drivers: race.Drivers);
        var experienceFactor = VipMemberships.GetExperienceFactor(call);
        var results = new List<PostRaceDriverResult>();
        for (var car = 0; car < 2; car++)
        {
            // A driver who can't be found any more is skipped and gets no entry in the results.
            if (call.FindDriver(_driverIds[car]) is not { } driver) continue;
            var place = car == 0 ? race.D1Pos : race.D2Pos;
            // XPRATE works for the driver who has the trait, TMXPRATE for his team-mate. That is
            // why the second one is read from the other car.
            var experienceBonusPercent = team.TraitBonus(car, "XPRATE") + team.TraitBonus(1 - car, "TMXPRATE");
            // Without bonuses, first place gives 90 + 5 * 19 = 185 and place 20 gives 90. With a
            // bonus of 10 percent, first place gives 203.5, cut to 203. The headquarters bonus is
            // added afterwards, so no factor raises it.
            var gainedExperience =
                (int)((90 + 5 * (20 - place)) * (1 + experienceBonusPercent / 100.0) * experienceFactor)
                + _headquartersBonuses.GetDriverXPPerRaceBonus();
            driver.State.XP += gainedExperience;

            // The IDs are copied before the list changes, for the comparison below.
            var previousTemporaryTraitIds = driver.State.TemporaryTraits.ConvertAll(trait => trait.ID);
            // Expired traits must go before ChangeMood, which gives a random trait only to a
            // driver who has none.
            driver.State.TemporaryTraits.RemoveAll(trait => !trait.IsActive(call.Now));
            if (!race.IsTrial) ChangeMood(driver, team.GetPerformance(car) < team.GetPerformance(1 - car));
            // A driver whose team has reached its sponsor's target is willing to renew his
            // contract, unless he has risen by more than two levels since he signed it.
            if (race.ReachedTarget
                && driver.State.Level - DriverLevelsAtSigning.GetValueOrDefault(_driverIds[car]) <= 2)
                driver.State.IsWillingToRenewContract = true;

            // A trait that has expired and is given again in the same race is in both lists of
            // IDs, so it is reported neither as added nor as removed.
            var temporaryTraitIds = driver.State.TemporaryTraits.ConvertAll(trait => trait.ID);
            results.Add(new()
            {
                ID = _driverIds[car],
                XP = driver.State.XP,
                GainedXP = gainedExperience,
                WillRenew = driver.State.IsWillingToRenewContract,
                Traits = driver.State.TemporaryTraits,
                AddedTraits = [.. temporaryTraitIds.Except(previousTemporaryTraitIds)],
                RemovedTraits = [.. previousTemporaryTraitIds.Except(temporaryTraitIds)],
            });
        }
        return results;
    }

    /// <summary>
    /// A driver without an entry counts as signed at level 0, so reaching the sponsor's target
    /// makes him willing to renew only up to level 2.
    /// </summary>
    private Dictionary<string, int> DriverLevelsAtSigning =>
        _player.Get(PrivateDataKeys.DriverLevelsAtSigning);

    /// <summary>
    /// Gives the driver trait 20 if he was promised the best car but his team-mate's is better;
    /// cars of equal performance break no promise. Otherwise, a driver without temporary traits may
    /// get one by chance, which depends on whether the target was reached.
    /// </summary>
    private void ChangeMood(CareerDriver driver, bool isTeamMatesCarBetter)
    {
        var brokenPromises = _player.Get(PrivateDataKeys.BrokenPromises);
        if (driver.State.Contract?.CarQuality == GameEnums.CarQuality.Best && isTeamMatesCarBetter
            && !brokenPromises.Contains(driver.ID))
        {
            // Remembered so that the same broken promise isn't punished after each race.
            brokenPromises.Add(driver.ID);
            TemporaryTraits.Give(call, driver.ID, 20);
        }
        else if (driver.State.TemporaryTraits.Count == 0 && call.Random.Chance(6))
            TemporaryTraits.Give(call, driver.ID,
                race.ReachedTarget ? call.Random.Pick([19, 21, 26]) : 27);
    }

    // ---- materials ----

    private void GiveMaterials()
    {
        if (race.Mode == GameModes.Event) return;
        var items = _gameContent.BalancingValues.DevelopmentItemBalance;
        // The position in this array is the type of the material. A weight of 0 keeps materials
        // that aren't unlocked yet out of the draw.
        var open = items.Select(item =>
            call.CareerProgress.IsItemUnlocked(_gameContent, item.unlocksAtSeries, (int)item.unlocksAtClass)
                ? item.forcedWeight
                : 0).ToArray();
        var step = Math.Clamp(race.Championship, 0, 21);
        // Amounts grow with the championship, in whole steps: championship 12 gives 3, 3 and 1,
        // and from 21 on they stay at 5, 4 and 2.
        int[] amountsByRarity = [2 + step / 7, 1 + step / 6, 1 + step / 16];

        // A win gives 6 draws, places 2 and 3 give 5, places 4 to 12 give 4, and anything worse
        // gives 3.
        var prizeCount = 4 + (race.Better <= 3 ? 1 : 0) + (race.Better == 1 ? 1 : 0) - (race.Better > 12 ? 1 : 0);
        // Whole-number division: 6, 5, 4 and 3 draws become 3, 2, 2 and 1.
        if (race.Mode == GameModes.Exhibition) prizeCount /= 2;
        var award = new AwardDevelopmentCurrencyData();
        for (var prizeIndex = 0; prizeIndex < prizeCount; prizeIndex++)
        {
            // The draw itself already credits the material to the player; Delta just reports it.
            // Materials from traits and membership are reported in fields of their own and not
            // added to Delta.
            var wonMaterial = GiveRandomMaterial(open);
            award.Delta[wonMaterial.DevItem] += wonMaterial.Amount;
        }

        var team = RaceTeamBuilder.BuildPlayerTeam(call, _player, drivers: race.Drivers);
        for (var car = 0; car < 2; car++)
            foreach (var id in team.Cars[car].DriverTraitIds)
                if (_gameContent.StatsTraitsById.TryGetValue(id, out var trait)
                    && trait.B.TryGetValue("EXTRA_MAT", out var extra))
                    award.TraitDeltas.Add(new()
                    {
                        TraitId = id, Items = [.. Enumerable.Range(0, extra).Select(_ => GiveRandomCommonMaterial())]
                    });
        if (_player.Membership != VIPStatus.NotVIP)
        {
            var memberMaterial = GiveRandomMaterial(open);
            (award.DevItem, award.Amount) = (memberMaterial.DevItem, memberMaterial.Amount);
        }

        // Set after all draws, so that the stock sent to the game includes them.
        award.DevCurrency = call.Materials;
        _raceRewards.DC = award;

        // Keeps the weights of the first three types, which share the lowest rarity, and excludes
        // the other six.
        ShortDevItem GiveRandomCommonMaterial() => GiveRandomMaterial([open[0], open[1], open[2], 0, 0, 0, 0, 0, 0]);

        ShortDevItem GiveRandomMaterial(int[] weights)
        {
            var type = call.Random.PickWeightedIndex(weights);
            // Three types in a row share a rarity: type 4 gives 4 / 3 = 1, the second amount.
            var amount = amountsByRarity[type / 3];
            call.Materials.DevItems[type] += amount;
            return new() { DevItem = type, Amount = amount };
        }
    }

    // ---- counters ----

    private void UpdateCareerStatistics()
    {
        if (race.Mode == GameModes.Event) return;
        _raceRewards.StoredResults = true;
        // The increases are derived from _raceRewards, so points and prizes must have been entered
        // there before.
        foreach (var (statistic, amount) in CareerStatisticsCalculator.GetIncreases(_raceRewards, race.IsTrial))
            _player.Statistics.Add(statistic, amount);
        if (race.RivalBeaten is { } isRivalBeaten)
            _player.Statistics.Add(isRivalBeaten ? "RivalBeaten" : "RivalLost", 1);
        call.Dilemmas.Stops = race.Pits;
    }

    /// <summary>
    /// Counts this race for contracts, cool-downs, dilemmas and everything else that lasts for a number of races.
    /// </summary>
    private PostRaceTicksResult Tick()
    {
        var changedCareerData = CountRaceForContracts(call, race.Lent != null, race.Drivers);
        // The order of the conditions matters: the engineer's contract is counted down only if it
        // is still running and the race wasn't in series 0. The bonuses are recalculated once,
        // when the count goes from 1 to 0.
        if (call.Headquarters.Engineer is { contractRaces: > 0 } engineer && race.Series > 0
            && --engineer.contractRaces == 0)
            FactoryRules.RecalculateHeadquartersBonuses(call);

        CountRaceForSponsor();
        SeasonPasses.GetCurrentProgress(call).totalValue++;
        _player.Set(PlayerDataKeys.RACE_FINISHED_KEY, true);
        _player.Remove(PrivateDataKeys.HasReceivedEmergencyMoney);
        ApplyPartWear();
        _player.Set(PrivateDataKeys.HasImprovedParts, false);

        changedCareerData.headquarters = call.Headquarters;
        changedCareerData.carParts = call.Parts;
        changedCareerData.sponsor = call.Sponsor;
        changedCareerData.seasonPass = SeasonPasses.GetCurrentProgress(call);
        return changedCareerData;
    }

    /// <summary>
    /// Marks the race as complete for a running sponsor deal, or opens the first tier if the
    /// sponsor is still locked. In other states nothing changes. Races among friends count here as
    /// well, though they skip Tick.
    /// </summary>
    private void CountRaceForSponsor()
    {
        var sponsor = call.Sponsor;
        if (sponsor.state == SponsorState.InProgress)
            sponsor.raceComplete = true;
        else if (sponsor.state == SponsorState.Locked) sponsor.OpenTier(0);
    }

    /// <summary>
    /// The current state of contracts, cool-downs and everything else that
    /// lasts for a number of races. Sent after a race that doesn't count.
    /// </summary>
    public static PostRaceTicksResult CreateResultForUncountedRace(ServerFunctionCall call) => new()
    {
        driverContracts =
        [
            .. call.CurrentDrivers.Select(driver => new DriverContractData
                { ID = driver.ID, contract = driver.State.ContractRaceCount ?? 0 })
        ],
        DriverContractCooldown = call.DriverNegotiationCooldowns, DilemmaRaces = call.Dilemmas.Races,
        headquarters = call.Headquarters, carParts = call.Parts,
        sponsor = call.Sponsor, seasonPass = SeasonPasses.GetCurrentProgress(call),
        lastPass = SeasonPasses.GetRewardsPaidDuringCall(call),
    };

    /// <summary>
    /// Counts a race for contracts, cool-downs and dilemmas. Some races that were given up count, too.
    /// </summary>
    /// <param name="isTeamLentByEvent">
    /// Whether an event lent the team, so that the player's own drivers didn't race.
    /// </param>
    /// <param name="drivers">The drivers who raced; null for those who are in the cars now.</param>
    public static PostRaceTicksResult CountRaceForContracts(ServerFunctionCall call, bool isTeamLentByEvent,
        string[]? drivers)
    {
        var changedCareerData = new PostRaceTicksResult();
        foreach (var id in isTeamLentByEvent
            ? []
            : drivers ?? call.CurrentTeam.Drivers.Select(driverInCar => driverInCar.ItemId))
        {
            // A driver may have left the player since the race; there is then no contract to
            // count.
            if (call.Player.Driver(id) is not { } driver) continue;
            // A missing count is treated as 0, and the count never falls below 0.
            driver.State.ContractRaceCount = Math.Max(0, (driver.State.ContractRaceCount ?? 0) - 1);
            changedCareerData.driverContracts.Add(new() { ID = id, contract = driver.State.ContractRaceCount.Value });
        }
        // Cool-downs and dilemmas advance even if the team was lent; just the drivers' contracts
        // are spared.
        foreach (var cooldown in call.DriverNegotiationCooldowns) cooldown.RacesRemaining--;
        // A cool-down with one race left drops to 0 and is removed here, so the list sent to the
        // game holds no finished ones.
        call.DriverNegotiationCooldowns.RemoveAll(cooldown => cooldown.RacesRemaining < 1);
        changedCareerData.DriverContractCooldown = call.DriverNegotiationCooldowns;

        var dilemma = call.Dilemmas;
        dilemma.Races = Math.Max(0, dilemma.Races - 1);
        changedCareerData.DilemmaRaces = dilemma.Races;
        return changedCareerData;
    }

    /// <summary>
    /// Lets one part of each car wear, and stores how much the part has lost, so that the game can show it.
    /// </summary>
    private void ApplyPartWear()
    {
        foreach (var car in new[] { call.Parts.CarParts.Car1, call.Parts.CarParts.Car2 })
        {
            foreach (var part in car)
            {
                // Reset on all parts, because at most one per car gets a new loss below. Otherwise
                // the game would show the loss of an earlier race again.
                part.performanceDamage = 0;
                part.reliabilityDamage = 0;
                part.isNew = false;
            }
            // Drawn once per car: if the part turns out not to be open yet, nothing on this car
            // wears in this race.
            var wornPart = call.Random.Pick(car);
            // Parts that the player can't replace yet don't wear.
            if (!PartsRules.IsOpen(_gameContent, wornPart.partType, call.CareerProgress.Series)) continue;
            var factor = PartsRules.GetWearFactor(_gameContent, wornPart.partType, _headquartersBonuses);
            // A part loses either reliability or performance in one race, not both.
            if (call.Random.Chance(60))
            {
                // A factor of 0.9 turns 60 into 54, a loss of 6. Small values can escape through
                // rounding: 4 becomes 3.6 and so 4 again. The loss must be computed before the old
                // value is overwritten.
                var left = (int)MathF.Round(wornPart.reliability * factor, MidpointRounding.ToEven);
                wornPart.reliabilityDamage = wornPart.reliability - left;
                wornPart.reliability = left;
            }
            else
            {
                var left = (int)MathF.Round(wornPart.performance * factor, MidpointRounding.ToEven);
                wornPart.performanceDamage = wornPart.performance - left;
                wornPart.performance = left;
            }
        }
    }
}

/// <summary>The league in which the player races for prize money this week.</summary>
public sealed class League
{
    /// <summary>
    /// PayPrizes creates a League with this default for a player who has none stored, so his prize
    /// money then counts under Bronze.
    /// </summary>
    public LeaderboardTier Tier = LeaderboardTier.Bronze;
}

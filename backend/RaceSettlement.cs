using Career;
using VLTShared;

namespace Backend;

/// <summary>A team's result in a race, stored until it is settled.</summary>
public sealed class RaceOutcome
{
    public GameModes Mode;
    public int Championship, Series, RaceIndex, D1Pos, D2Pos, Objective, Pits;
    public bool FastestLap, Pole;
    /// <summary>Whether the rival's better car was behind the team's; null without a rival.</summary>
    public bool? RivalBeaten;
    public TournamentRace? Tournament;

    /// <summary>The event that the race belongs to. It may have ended before the race is settled.</summary>
    public int Event, EventNumber;

    /// <summary>
    /// The points from this race that were already added to the event's leaderboard. Null
    /// in results from earlier versions, which added them only when the race was settled.
    /// </summary>
    public int? EventPoints;

    /// <summary>The team that an event lent for the race; null if the player raced with his own.</summary>
    public TeamSerialized? Lent;

    /// <inheritdoc cref="RaceTicket.Drivers"/>
    public string[]? Drivers;

    /// <summary>The day on which the race started; null in results from versions that didn't note it.</summary>
    public int? Day;

    /// <summary>
    /// Whether this is a trial race of the tutorial. Trial races pay prize money
    /// and count in the career, but their prize money counts on no leaderboard.
    /// </summary>
    public bool IsTrial => Mode == GameModes.Championship && Championship == ChampionshipData.TutorialChampionship;

    public int Better => Math.Min(D1Pos, D2Pos);
    public bool ReachedTarget => Objective > 0 && Better <= Objective;
}

/// <summary>
/// Settles a race: pays its prizes and applies points, promotion, experience, materials, wear and
/// the race counts of contracts. Each race is settled once; later calls return the same result.
/// </summary>
public sealed class RaceSettlement(ServerCall call, RaceOutcome race)
{
    public const string OutcomeKey = "$outcome", SettledKey = "$settled", UnreadKey = "$unread",
        ClassRacesKey = "$classRaces", TrialsKey = "$trials";

    private readonly PlayerRecord _player = call.Player;
    private readonly CareerContent _content = call.Content;
    private readonly FrontendBonuses _bonuses = call.Bonuses;
    private readonly RewardsResult _result = new();

    private readonly string[] _drivers = race.Drivers ?? [.. call.Deck.Drivers.Select(driver => driver.ItemId)];

    /// <summary>The outcome that hasn't been settled yet; null if there is none.</summary>
    public static RaceOutcome? Waiting(ServerCall call) => call.Player.Has(OutcomeKey) ? call.Player.Get<RaceOutcome>(OutcomeKey) : null;

    /// <summary>The state of the last result: still to be settled, or settled. <c>Waiting</c> if there has been none.</summary>
    public static RaceResultState StateOf(PlayerRecord player) =>
        player.Has(OutcomeKey) ? RaceResultState.HasResult : player.Has(SettledKey) ? RaceResultState.ProcessedResult : RaceResultState.Waiting;

    /// <summary>Settles the last race if that hasn't been done yet, and returns its result; otherwise returns the stored result.</summary>
    public static PostRaceProcessingResult Settle(ServerCall call)
    {
        if (Waiting(call) is { } outcome)
        {
            var settled = new RaceSettlement(call, outcome).Run();
            call.Player.Set(SettledKey, settled);
            call.Player.Set(UnreadKey, true);
            call.Player.Remove(OutcomeKey);
        }
        return call.Player.Get<PostRaceProcessingResult>(SettledKey);
    }

    private PostRaceProcessingResult Run()
    {
        (_result.D1P, _result.D2P, _result.GM, _result.Pos) = (race.D1Pos, race.D2Pos, (int)race.Mode, race.Better - 1);
        (_result.FL, _result.P, _result.Pits) = (race.FastestLap, race.Pole, race.Pits);
        (_result.RaceIndex, _result.R, _result.SponsorTarget) = (race.RaceIndex, race.RivalBeaten == true, race.Objective);
        // The end of the promotion deal is always sent, because the game copies it even after races that promote nobody.
        _result.RD = _player.Store.RankEndTime;
        if (race.Mode == GameModes.PlayWithFriends)
        {
            CountCareer();
            CountForSponsor();
            return SettleForNothing();
        }
        if (race.IsTrial && !IsFirstTry())
        {
            ScorePoints();
            return SettleForNothing();
        }

        var drivers = race.Lent == null ? SettleDrivers() : [];
        PayPrizes();
        if (race.Mode == GameModes.Championship)
        {
            call.CareerProgress.RaceIndex = race.RaceIndex;
            ScorePoints();
        }
        if (race.Mode == GameModes.Tournament) ScoreTournament();
        if (race.Mode == GameModes.Event) EventFunctions.Score(call, race, _result);
        WinMaterials();
        CountCareer();
        var ticks = Tick();
        CareerUpkeep.Rescue(call);
        // The rescue of a team without money may have made drivers willing to renew their contracts.
        foreach (var driver in drivers) driver.WillRenew = _player.Driver(driver.ID)!.State.Renew;

        _result.Rewards ??= new();
        (_result.Rewards.MN, _result.Rewards.PT) = (_player.Money, _player.Tokens);
        if (_result.RewardsDelta.EC != null) _result.Rewards.EC = _player[CurrencyType.EventCurrency];
        if (race.Mode == GameModes.Tournament) _result.Rewards.TT = _player[CurrencyType.TournamentTokens];
        ticks.lastPass = SeasonPassFunctions.SettledNow(call);
        return new() { RewardsResult = _result, TicksResult = ticks, DriverResults = drivers };
    }

    private bool IsFirstTry()
    {
        var driven = _player.Get<List<int>>(TrialsKey);
        if (driven.Contains(race.RaceIndex)) return false;
        driven.Add(race.RaceIndex);
        return true;
    }

    /// <summary>
    /// The result of a race among friends, or of a trial race that was driven
    /// before: no prizes, no wear, and no race is taken off the drivers' contracts.
    /// </summary>
    private PostRaceProcessingResult SettleForNothing()
    {
        (_result.Rewards, _result.RewardsDelta.MN) = (new() { MN = _player.Money, PT = _player.Tokens }, 0);
        var drivers = _drivers.Select(id => (Id: id, _player.Driver(id)?.State)).Where(driver => driver.State != null).ToArray();
        return new()
        {
            RewardsResult = _result,
            DriverResults = [.. drivers.Select(driver => new PostRaceDriverResult
            {
                ID = driver.Id, XP = driver.State!.XP, WillRenew = driver.State.Renew, Traits = driver.State.TemporaryTraits,
            })],
            TicksResult = Unmoved(call),
        };
    }

    // ---- money and points ----

    private void PayPrizes()
    {
        var prizes = race.Mode switch
        {
            GameModes.Championship => _content.Payment(_content.Championship(race.Championship)!.PerRacePaymentID),
            GameModes.Exhibition => _content.Payment(_content.Series(race.Series)!.ExPerRacePayment),
            GameModes.Event => EventFunctions.Prizes(_content, race),
            GameModes.Tournament or GameModes.PlayWithFriends or GameModes.WMC or GameModes.NotSet => null,
        };
        var money = (prizes?.PayFor(race.D1Pos) ?? 0) + (prizes?.PayFor(race.D2Pos) ?? 0);
        var team = Teams.OfPlayer(call, _player, race.Lent, race.Drivers);
        var (traits, sponsor) = (team.TraitBonus(0, "PRZMNY") + team.TraitBonus(1, "PRZMNY"), race.ReachedTarget ? _content.Series(race.Series)!.SponsorBonus : 0);
        money += traits + sponsor;

        (_result.RewardsDelta.MN, _result.RewardsDelta.TraitMoney, _result.RewardsDelta.SponsorMoney) = (money, traits, sponsor);
        _player.Earn(CurrencyType.Money, money);
        if (race.IsTrial) return;
        _player.Statistics.Add("PrizeMoney", money);
        _player.Statistics.Add($"PrizeMoney{_player.Get("$league", () => new League()).Tier}", money);
    }

    private void ScorePoints()
    {
        var championship = _content.Championship(race.Championship)!;
        var table = _content.Points(championship.PointsDist)!;
        _result.Pts = table.PointsFor(race.D1Pos) + table.PointsFor(race.D2Pos);

        var progress = call.CareerProgress;
        var results = progress.Results.TryGetValue(championship.IDString, out var known)
            ? known : progress.Results[championship.IDString] = [];
        if (race.RaceIndex < results.Count) results[race.RaceIndex] = Math.Max(results[race.RaceIndex], _result.Pts);
        else results.Add(_result.Pts);
        _result.TotalPoints = progress.ChampionshipPoints[championship.IDString] =
            progress.ChampionshipPoints.GetValueOrDefault(championship.IDString) + _result.Pts;
        _player.Set(ClassRacesKey, _player.GetNumber(ClassRacesKey) + 1);

        if (_content.Series(race.Series)!.EndGame) ScoreRank();
        // The player may have joined the next championship before this race was settled. It then no longer promotes the team.
        else if (progress.Championship == championship.ID && !progress.Promoted && _result.TotalPoints >= championship.PointsForPromotion) Promote(championship);
    }

    private void Promote(ChampionshipData championship)
    {
        var progress = call.CareerProgress;
        _result.Promoted = progress.Promoted = true;
        _player.Earn(CurrencyType.Money, championship.PromotionBonus);
        _player.Earn(CurrencyType.Tokens, championship.PromotionBonusTokens);
        if (championship.Class == ChampionshipData.ChampionshipClass.A && progress.Series < _content.FinalSeries)
        {
            progress.Series++;
            progress.HasJoinedSeries = false;
            if (progress.Series == EventClock.FirstSeries) FriendFunctions.TellReferrer(call);
            _result.RD = _player.Store.RankEndTime = call.In(TimeSpan.FromHours(48));
        }
        _result.Rewards = new() { Items = call.GiveOpenCards() };
    }

    private void ScoreRank()
    {
        var points = Math.Clamp(_player.GetNumber("RankPoints") + _result.Pts, 0, call.Number("MaxRankPoints"));
        _player.Set("RankPoints", points);
        _result.RankPoints = points;
        _player.Statistics.Add("HoFPoints", Math.Max(0, _result.Pts));

        var championship = EndGame.ChampionshipFor(call);
        if (championship == call.CareerProgress.Championship) return;
        var next = _content.Championship(championship)!;
        _player.Earn(CurrencyType.Money, RankRules.Bonus(call.CareerProgress, _content.Championship(call.CareerProgress.Championship)!, next));
        call.CareerProgress.Championship = championship;
        // After a promotion, the press interviews the player at the next start of the
        // game. If there is no interview for the new championship, it counts as done.
        if (DilemmaFunctions.Interview(call) == null) call.CareerProgress.ChampInterview = championship;
        call.CareerProgress.Results = [];
        _result.ChampID = championship;
    }

    private void ScoreTournament()
    {
        var tournament = race.Tournament!;
        TournamentFunctions.Note(call, tournament, race.Better);
        var tokens = (int)Math.Round(tournament.Points / 5.0, MidpointRounding.ToEven);
        _player.Earn(CurrencyType.TournamentTokens, tokens);
        (_result.RewardsDelta.TT, _result.TournamentID, _result.TournamentPts, _result.TournamentPos, _result.TournamentDayIndex) =
            (tokens, tournament.Tournament, tournament.Points, race.Better - 1, tournament.Day);
    }

    // ---- drivers ----

    private List<PostRaceDriverResult> SettleDrivers()
    {
        var team = Teams.OfPlayer(call, _player, drivers: race.Drivers);
        var membership = RewardFunctions.LearningRate(call);
        var results = new List<PostRaceDriverResult>();
        for (var car = 0; car < 2; car++)
        {
            if (_player.Driver(_drivers[car]) is not { } driver) continue;
            var place = car == 0 ? race.D1Pos : race.D2Pos;
            var rate = team.TraitBonus(car, "XPRATE") + team.TraitBonus(1 - car, "TMXPRATE");
            var learnt = (int)((90 + 5 * (20 - place)) * (1 + rate / 100.0) * membership) + _bonuses.GetDriverXPPerRaceBonus();
            driver.State.XP += learnt;

            var before = driver.State.TemporaryTraits.ConvertAll(trait => trait.ID);
            driver.State.TemporaryTraits.RemoveAll(trait => !trait.IsActive(call.Now));
            if (!race.IsTrial) ChangeMood(driver, team.GetPerformance(car) < team.GetPerformance(1 - car));
            // A driver whose team has reached its sponsor's target is willing to renew his
            // contract, unless he has risen by more than two levels since he signed it.
            if (race.ReachedTarget && driver.State.Level - SignedLevels.GetValueOrDefault(_drivers[car]) <= 2)
                driver.State.Renew = true;

            var after = driver.State.TemporaryTraits.ConvertAll(trait => trait.ID);
            results.Add(new()
            {
                ID = _drivers[car], XP = driver.State.XP, GainedXP = learnt, WillRenew = driver.State.Renew, Traits = driver.State.TemporaryTraits,
                AddedTraits = [.. after.Except(before)], RemovedTraits = [.. before.Except(after)],
            });
        }
        return results;
    }

    private Dictionary<string, int> SignedLevels => _player.Get<Dictionary<string, int>>(DriverFunctions.SignedKey);

    private void ChangeMood(Owned<DriverCardState> driver, bool hadWorseCar)
    {
        var brokenPromises = _player.Get<List<string>>("$brokenPromises");
        if (driver.State.Contract?.CarQuality == GameEnums.CarQuality.Best && hadWorseCar && !brokenPromises.Contains(driver.Item.ItemId))
        {
            brokenPromises.Add(driver.Item.ItemId);
            call.GiveTrait(driver.Item.ItemId, 20);
        }
        else if (driver.State.TemporaryTraits.Count == 0 && call.Random.Chance(6))
            call.GiveTrait(driver.Item.ItemId, race.ReachedTarget ? call.Random.Pick([19, 21, 26]) : 27);
    }

    // ---- materials ----

    private void WinMaterials()
    {
        if (race.Mode == GameModes.Event) return;
        var items = _content.Balance.DevelopmentItemBalance;
        var open = items.Select(item => call.CareerProgress.IsUnlocked(_content, item.unlocksAtSeries, (int)item.unlocksAtClass)
            ? item.forcedWeight : 0).ToArray();
        var step = Math.Clamp(race.Championship, 0, 21);
        int[] amounts = [2 + step / 7, 1 + step / 6, 1 + step / 16];

        var draws = 4 + (race.Better <= 3 ? 1 : 0) + (race.Better == 1 ? 1 : 0) - (race.Better > 12 ? 1 : 0);
        if (race.Mode == GameModes.Exhibition) draws /= 2;
        var award = new AwardDevelopmentCurrencyData();
        for (var draw = 0; draw < draws; draw++)
        {
            var won = Draw(open);
            award.Delta[won.DevItem] += won.Amount;
        }

        var team = Teams.OfPlayer(call, _player, drivers: race.Drivers);
        for (var car = 0; car < 2; car++)
            foreach (var id in team.Cars[car].DriverTraits)
                if (_content.StatsTraits.TryGetValue(id, out var trait) && trait.B.TryGetValue("EXTRA_MAT", out var extra))
                    award.TraitDeltas.Add(new() { TraitId = id, Items = [.. Enumerable.Range(0, extra).Select(_ => Extra())] });
        if (_player.Membership != VIPStatus.NotVIP)
            (award.DevItem, award.Amount) = Draw(open) is var item ? (item.DevItem, item.Amount) : default;

        award.DevCurrency = call.Materials;
        _result.DC = award;

        ShortDevItem Extra() => Draw([open[0], open[1], open[2], 0, 0, 0, 0, 0, 0]);

        ShortDevItem Draw(int[] weights)
        {
            var type = call.Random.Weighted(weights);
            var amount = amounts[type / 3];
            call.Materials.DevItems[type] += amount;
            return new() { DevItem = type, Amount = amount };
        }
    }

    // ---- counters ----

    private void CountCareer()
    {
        if (race.Mode == GameModes.Event) return;
        _result.StoredResults = true;
        foreach (var (statistic, amount) in RaceCounts.Of(_result, race.IsTrial)) _player.Statistics.Add(statistic, amount);
        if (race.RivalBeaten is { } beaten) _player.Statistics.Add(beaten ? "RivalBeaten" : "RivalLost", 1);
        call.Dilemmas.Stops = race.Pits;
    }

    /// <summary>Counts this race for contracts, cool-downs, dilemmas and everything else that lasts for a number of races.</summary>
    private PostRaceTicksResult Tick()
    {
        var ticks = CountContracts(call, race.Lent != null, race.Drivers);
        if (call.Headquarters.Engineer is { contractRaces: > 0 } engineer && race.Series > 0 && --engineer.contractRaces == 0)
            CareerUpkeep.RefreshBonuses(call);

        CountForSponsor();
        SeasonPassFunctions.Current(call).totalValue++;
        _player.Set("RaceFinished", true);
        _player.Remove(CareerUpkeep.RescuedKey);
        WearParts();
        _player.Set(PartsFunctions.ImprovedKey, false);

        (ticks.headquarters, ticks.carParts, ticks.sponsor, ticks.seasonPass) = (call.Headquarters, call.Parts, call.Sponsor, SeasonPassFunctions.Current(call));
        return ticks;
    }

    private void CountForSponsor()
    {
        var sponsor = call.Sponsor;
        if (sponsor.state == SponsorState.InProgress) sponsor.raceComplete = true;
        else if (sponsor.state == SponsorState.Locked) SponsorFunctions.Open(sponsor, 0);
    }

    /// <summary>
    /// The current state of contracts, cool-downs and everything else that lasts for a number of races, for a race that doesn't count.
    /// </summary>
    public static PostRaceTicksResult Unmoved(ServerCall call) => new()
    {
        driverContracts = [.. call.Deck.Drivers.Select(seat => call.Player.Driver(seat.ItemId)).OfType<Owned<DriverCardState>>()
            .Select(driver => new DriverContractData { ID = driver.Item.ItemId, contract = driver.State.ContractRaceCount ?? 0 })],
        DriverContractCooldown = call.Cooldowns, DilemmaRaces = call.Dilemmas.Races, headquarters = call.Headquarters, carParts = call.Parts,
        sponsor = call.Sponsor, seasonPass = SeasonPassFunctions.Current(call), lastPass = SeasonPassFunctions.SettledNow(call),
    };

    /// <summary>Counts a race for contracts, cool-downs and dilemmas. Some races that were given up count, too.</summary>
    /// <param name="isLent">Whether an event lent the team, so that the player's own drivers didn't race.</param>
    /// <param name="drivers">The drivers who raced; null for those who are in the cars now.</param>
    public static PostRaceTicksResult CountContracts(ServerCall call, bool isLent, string[]? drivers)
    {
        var ticks = new PostRaceTicksResult();
        foreach (var id in isLent ? [] : drivers ?? call.Deck.Drivers.Select(seat => seat.ItemId))
        {
            if (call.Player.Driver(id) is not { } driver) continue;
            driver.State.ContractRaceCount = Math.Max(0, (driver.State.ContractRaceCount ?? 0) - 1);
            ticks.driverContracts.Add(new() { ID = id, contract = driver.State.ContractRaceCount.Value });
        }
        foreach (var cooldown in call.Cooldowns) cooldown.RacesRemaining--;
        call.Cooldowns.RemoveAll(cooldown => cooldown.RacesRemaining < 1);
        ticks.DriverContractCooldown = call.Cooldowns;

        var dilemma = call.Dilemmas;
        dilemma.Races = Math.Max(0, dilemma.Races - 1);
        ticks.DilemmaRaces = dilemma.Races;
        return ticks;
    }

    /// <summary>Wears one part of each car, and notes on each part what it lost in this race, for the game to show.</summary>
    private void WearParts()
    {
        foreach (var car in new[] { call.Parts.CarParts.Car1, call.Parts.CarParts.Car2 })
        {
            foreach (var part in car) (part.performanceDamage, part.reliabilityDamage, part.isNew) = (0, 0, false);
            var worn = call.Random.Pick(car);
            // Parts that the player can't replace yet don't wear.
            if (!PartsRules.IsOpen(_content, worn.partType, call.CareerProgress.Series)) continue;
            var factor = PartsRules.WearFactor(_content, worn.partType, _bonuses);
            if (call.Random.Chance(60))
            {
                var left = (int)MathF.Round(worn.reliability * factor, MidpointRounding.ToEven);
                (worn.reliabilityDamage, worn.reliability) = (worn.reliability - left, left);
            }
            else
            {
                var left = (int)MathF.Round(worn.performance * factor, MidpointRounding.ToEven);
                (worn.performanceDamage, worn.performance) = (worn.performance - left, left);
            }
        }
    }
}

/// <summary>The league in which the player races for prize money this week.</summary>
public sealed class League { public LeaderboardTier Tier = LeaderboardTier.Bronze; }

using Backend;
using Career;
using VLTShared;

namespace SimTool;

public enum PlayerType { Good, Average, Weak }

/// <summary>How somebody plays.</summary>
/// <param name="Craft">What his calls from the pit wall are worth, as a share of the range from the worst car to the best.</param>
/// <param name="Care">After which share of the races he looks after the team.</param>
/// <param name="Wisdom">Which share of the things that he should buy he does buy.</param>
public sealed record PlayerHabits(float Craft, double Care, double Wisdom)
{
    public static PlayerHabits Of(PlayerType type) => type switch
    {
        PlayerType.Good => new(0.08f, 0.95, 1), PlayerType.Weak => new(-0.1f, 0.22, 0.5), _ => new(0, 0.5, 0.8),
    };
}

/// <summary>What a career came to: the figures that the economy is tuned towards.</summary>
public sealed class CareerPace
{
    public int FirstPromotion, LowestMoney = int.MaxValue, TimesBroke;
    /// <summary>After how many races each series was reached; 0 for those that weren't.</summary>
    public readonly int[] Arrivals = new int[7];
    /// <summary>Places of the better car in the first twenty races.</summary>
    public readonly List<int> FirstPlaces = [];
}

/// <summary>
/// Plays a whole career through the real server functions, with a player who looks after his team and the real
/// simulation, and prints how it goes. It shows at once where the economy bites or a function refuses what it should grant.
/// </summary>
public sealed class CareerRun : IDisposable
{
    private readonly string _folder = Directory.CreateTempSubdirectory("career-run-").FullName;
    private readonly GameClock _clock = new();
    private readonly EmbeddedBackend _backend;
    private readonly CareerContent _content;
    private readonly Dice _luck;
    private readonly PlayerHabits _player;
    private readonly TextWriter _output;
    private readonly string _id;
    private readonly Dictionary<string, int> _done = [], _refusals = [];

    private sealed class Account { public (long In, long Out) Money, Materials; }

    /// <summary>Where money and materials came from and where they went, by function.</summary>
    private readonly Dictionary<string, Account> _ledger = [];
    private int _money, _materials;

    private Dictionary<string, int> _balances = [];
    private Dictionary<string, string> _data = [];
    private List<ItemInstance> _items = [];

    public CareerPace Pace { get; } = new();

    public CareerRun(ulong seed, PlayerHabits player, TextWriter output)
    {
        (_player, _output) = (player, output);
        _luck = new(seed);
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        _backend = new(new BackendOptions(_folder) { Clock = _clock, Seed = seed, Dilemmas = true, Log = output.WriteLine });
        _content = _backend.Server.Content;
        _id = Ask(new LoginRequest("career-run")).PlayerId;
    }

    public void Play(int races)
    {
        _output.WriteLine("race  place            money  tokens  points/race  cars       car and drivers against the field  levels  parts  spare materials");
        int points = 0, better = 0, worse = 0;
        for (var race = 1; race <= races; race++)
        {
            var result = Race();
            points += result.Pts;
            better += Math.Min(result.D1P, result.D2P);
            worse += Math.Max(result.D1P, result.D2P);
            if (race <= 20) Pace.FirstPlaces.Add(Math.Min(result.D1P, result.D2P));
            if (result.Promoted && Pace.FirstPromotion == 0) Pace.FirstPromotion = race;
            if (_luck.Next() < _player.Care) LookAfterTeam();
            _clock.Move(TimeSpan.FromMinutes(2.5));
            // An evening is over after forty races.
            if (race % 40 == 0) _clock.Move(TimeSpan.FromHours(20));
            Refresh();
            Pace.LowestMoney = Math.Min(Pace.LowestMoney, _balances["MN"]);
            var place = Read<PlayerChampionshipData>("ChampionshipData");
            if (place.Series > 0 && Pace.Arrivals[place.Series] == 0) Pace.Arrivals[place.Series] = race;
            if (race % 10 != 0) continue;

            var series = _content.Ladder.Series.Find(entry => entry.Championships.Contains(place.Championship))!.ID;
            var name = $"{series + 1}{ChampionshipData.ChampionshipClassLetter[(int)_content.Championship(place.Championship)!.Class]} ({place.Championship})";
            _output.WriteLine($"{race,4}  {name,-12} {_balances["MN"],9:#,0}  {_balances["PT"],6}  {points / 10.0,11:0.0}  {better / 10.0,4:0.0} {worse / 10.0,4:0.0}  {AgainstField(place),33}  {Take("level"),6}  {Take("part"),5}  {string.Join(' ', Read<DevelopmentCurency>("DevelopmentCurrency").DevItems)}");
            (points, better, worse) = (0, 0, 0);
        }
        _output.WriteLine(string.Join(", ", _done.Select(entry => $"{entry.Key} {entry.Value}")));
        _output.WriteLine("    money in          out   materials in     out");
        foreach (var (function, account) in _ledger.OrderByDescending(entry => entry.Value.Money.In + entry.Value.Money.Out))
            if (account.Money != default || account.Materials != default)
                _output.WriteLine($"{account.Money.In,12:#,0} {account.Money.Out,12:#,0}   {account.Materials.In,12:#,0} {account.Materials.Out,7:#,0}   {function}");
        foreach (var (refusal, count) in _refusals.OrderByDescending(entry => entry.Value)) _output.WriteLine($"{count,5} × {refusal}");
    }

    /// <summary>How far the better car and the drivers are above the middle of the field.</summary>
    private string AgainstField(PlayerChampionshipData place)
    {
        var championship = _content.Championship(place.Championship)!;
        var own = Must<List<PlayFabTeamStats.JsonEntry>>("Servers_GetAllMatchPlayersSimStats",
            new RequestGetAllMatchPlayersSimStats { players = [new() { id = _id }] });
        var stats = Json.Read<TeamRaceStats>(own[0].RaceDeck);
        var car = (stats.Car1Stats!.PERF + stats.Car2Stats!.PERF - championship.PerformanceMin - championship.PerformanceMax) / 2.0;
        var drivers = (stats.Driver1Stats!.OR + stats.Driver2Stats!.OR - championship.DriverOVRMin - championship.DriverOVRMax) / 2.0;
        return $"{car:+0;-0} {drivers:+0;-0}";
    }

    private int Take(string what) => _done.Remove(what, out var count) ? count : 0;

    // ---- a race ----

    private RewardsResult Race()
    {
        Refresh();
        var place = Read<PlayerChampionshipData>("ChampionshipData");
        if (!place.HasJoinedSeries || place.Promoted) Join(place);
        place = Read<PlayerChampionshipData>("ChampionshipData");

        if (_balances["MN"] < _content.Championship(place.Championship)!.RaceEntryFee) FindMoney(place.Series);
        Must<PayForRaceResult>("Championship_PayForRace", new RequestPayForRace { GameMode = 1 });
        var race = _luck.Next(_content.Championship(place.Championship)!.Races.Count);
        Must<object>("Championship_GoRacing", new RequestGoRacing { GameMode = 1, RaceIndex = race });
        string[] teams = [_id, .. ComputerTeams.Ids(place.Championship)];
        Must<List<PrepareTeamData>>("Servers_GetAllMatchPlayerQualifyingStats",
            new RequestGetAllMatchPlayerQualifyingStats { players = [.. teams] });
        var decks = Must<List<PlayFabTeamStats.JsonEntry>>("Servers_GetAllMatchPlayersSimStats",
            new RequestGetAllMatchPlayersSimStats { players = [.. teams.Select(id => new SimStatsPlayerEntry { id = id })] });
        Drive(decks);
        var grid = Must<List<PlayfabQualifyingPlayerResult>>("Qualifying_GetQualifyingResults",
            new PlayfabQualifyingRequest { players = [.. teams
                .Select(id => new PlayfabQualifyingPlayerData { playfabID = id })] });

        var result = SimulatedRace.Run(_content, _content.Championship(place.Championship)!, race, decks, grid,
            _luck.Next(1 << 30));
        Must<object>("PostRace_LocalSimPlayerResult", new RequestPostRaceResults { message = Json.Write(result) });
        return Must<PostRaceProcessingResult>("PostRace_ProcessResults").RewardsResult;
    }

    /// <summary>Who has spent the last coin sells tokens, or waits for the next free reward.</summary>
    private void FindMoney(int series)
    {
        var pack = Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", "Default.json"))
            .Where(item => item.Details.B?.MN > 0 && item.Prices.ContainsKey("PT") && item.Details.IsAvailableForRank(series))
            .MinBy(item => item.Prices["PT"])!;
        if (_balances["PT"] >= pack.Prices["PT"])
        {
            Ask(new PurchaseItemRequest(pack.ItemId, "PT", pack.Prices["PT"]));
            return;
        }
        Pace.TimesBroke++;
        _clock.Move(TimeSpan.FromMinutes(30));
        Must<RetentionFreeClaimResponse>("Retention_ClaimFreeReward");
    }

    /// <summary>The game drives for everybody; what the player is worth at the pit wall shows in the pace of his cars.</summary>
    private void Drive(List<PlayFabTeamStats.JsonEntry> decks)
    {
        var own = decks.Find(deck => deck.id == _id)!;
        var stats = Json.Read<TeamRaceStats>(own.RaceDeck);
        stats.Car1Stats!.PERF01 += _player.Craft;
        stats.Car2Stats!.PERF01 += _player.Craft;
        own.RaceDeck = Json.Write(stats);
    }

    private void Join(PlayerChampionshipData place)
    {
        var open = _content.Series(place.Series)!.Championships
            .Select(id => _content.Championship(id)!).First(championship => place.CanJoin(_content, championship));
        var reply = Must<PlayfabPlayerChampionshipResult>("Championship_JoinChampionship",
            new RequestJoinChampionship { ChampionshipID = open.ID });
        if (reply.Interview != null) Must<SelectOutcomeData>("Dilemmas_InterviewOutcome", new RequestDilemmaOutcome());
        Refresh();
    }

    // ---- between races ----

    private void LookAfterTeam()
    {
        Refresh();
        var place = Read<PlayerChampionshipData>("ChampionshipData");
        Try("Retention_ClaimFreeReward");
        if (Must<DailyLoginCheckStatusResult>("DailyLogin_CheckStatus") is { readyToClaim: true } daily)
            Try("DailyLogin_Claim", new DailyLoginDataClaimRequest { dayIndex = daily.currentDailyIndex });
        if (Must<LoginResponse>("Player_LoggedIn", new SetLanguageRequest { language = "English" }).Races < 1)
        {
            Must<DilemmaToRun>("Dilemmas_GetDilemma");
            Must<SelectOutcomeData>("Dilemmas_SelectOutcome", new RequestDilemmaOutcome());
        }
        Contracts();
        if (place.Series >= 1) Headquarters();
        if (place.Series >= 2) Sponsors();
        if (IsWise) Parts(place);
        if (IsWise) Levels();
        if (IsWise) Engines();
        if (_content.Series(place.Series)!.EndGame) OwnEngine();
        Looks();
    }

    private bool IsWise => _luck.Next() < _player.Wisdom;

    private void Contracts()
    {
        Refresh();
        foreach (var seat in Read<TeamSerialized>("Team").Drivers)
        {
            var card = DriverCardState.Read(_items.Find(item => item.ItemId == seat.ItemId)!.CustomData);
            if (card.ContractRaceCount > 1) continue;
            if (!Try("Driver_RenewContract", new RequestDriverContract { DriverID = seat.ItemId }))
                Sign(seat.ItemId, seat.ItemId);
        }

        // Somebody better, when there is money to spare.
        var deck = Read<TeamSerialized>("Team").Drivers;
        var worst = deck.MinBy(driver => Rating(driver.ItemId))!.ItemId;
        var best = _items.Where(item => item.ItemClass[0] == 'D' && deck.All(driver => driver.ItemId != item.ItemId))
            .OrderByDescending(item => Rating(item.ItemId)).FirstOrDefault();
        if (best != null && Rating(best.ItemId) > Rating(worst) + 1
            && _balances["MN"] > 3 * _content.Driver(best.ItemId)!.SigningCost) Sign(best.ItemId, worst);
    }

    private int Rating(string id) =>
        (_content.Driver(id)!.Stats.Sum() + DriverCardState.Read(_items.Find(item => item.ItemId == id)!.CustomData).Stats.Sum()) / 6;

    private void Sign(string driver, string leaving)
    {
        if (!Try("Driver_ResetContract", new RequestDriverContract { DriverID = driver })) return;
        for (var pay = 2; pay <= 4; pay++)
        {
            var length = pay == 4 ? 0 : 2;
            var reply = Call<PlayfabContractResult>("Driver_OfferContract",
                new RequestOfferDriverContract { DriverID = driver, Option0 = 1, Option1 = pay, Option3 = length });
            if (reply?.driverContract.Success != true) continue;
            if (!Try("Driver_HireDriver", new RequestHireDriver { DriverID = driver, DriverToReplaceID = leaving })) return;
            Refresh();
            var deck = Read<TeamSerialized>("Team");
            deck.RefreshCachedIds();
            Must<object>("Team_SubmitTeam", new RequestSubmitTeam { Drivers = deck.driverIdCache,
                Strategies = deck.strategyIdCache, Engines = deck.engineIdCache });
            Count("signing");
            return;
        }
    }

    private void Headquarters()
    {
        var profiles = Enumerable.Range(0, 6).Select(i => new EngineerCreationData { FirstName = "Kim",
            LastName = $"Vale {i}", Age = 40 }).ToArray();
        var headquarters = Must<HeadquartersResponse>("HQ_CheckForHQUpdate",
            new RequestCheckForHQUpdate { EngineerCreationData = Json.Write(profiles) }).HQData!;
        Engineer(headquarters);
        if (Spare(0.2)) Try("HQ_UpgradeHQLevel");
        if (Spare(0.1)) Try("HQ_UpgradeStaffLevel", new RequestUpgradeStaff { staffMultiplier = 1 });
        if (headquarters.ProjectInProgress == null && Spare(0.15)
            && _content.Projects.Projects.Find(project => !headquarters.CompletedProjects.Contains(project.id)
                && project.hqLvl <= headquarters.HQLevel) is { } next)
            if (Try("Projects_StartProject", new RequestStartProject { ProjectID = next.id })) Count("project");
    }

    /// <summary>A better one is worth his fee; without any nothing can be built.</summary>
    private void Engineer(HeadquartersData headquarters)
    {
        var own = headquarters.Engineer!;
        var slots = Enumerable.Range(0, headquarters.Applicants.Length).Where(slot => headquarters.Applicants[slot] != null)
            .OrderByDescending(slot => headquarters.Applicants[slot]!.ovr).ToArray();
        if (slots.Length > 0 && headquarters.Applicants[slots[0]]!.ovr > own.ovr + 4 && Spare(0.2)
            && Try("Engineer_HireEngineer", new RequestHireEngineer { ApplicantSlot = slots[0] })) return;
        if (own.contractRaces >= 2 || Try("Engineer_RenewEngineer")) return;
        foreach (var slot in slots)
            if (Try("Engineer_HireEngineer", new RequestHireEngineer { ApplicantSlot = slot })) return;
    }

    /// <summary>Whether a purchase of that share of the last ten wins can be spared.</summary>
    private bool Spare(double share)
    {
        Refresh();
        return _balances["MN"] > 10 * share * _content.WinAt(Read<PlayerChampionshipData>("ChampionshipData"));
    }

    private void Sponsors()
    {
        Refresh();
        var sponsor = Read<SponsorPlayerData>("PlayerSponsorData");
        if (sponsor.state == SponsorState.Choosing && Try("Sponsor_GetOptions"))
            Try("Sponsor_SelectOption", new RequestSponsorSelectOption());
        else if (sponsor.state == SponsorState.InProgress && sponsor.raceComplete
            && sponsor.endTime <= Calendar.Milliseconds(_clock.UtcNow)) Must<SponsorCollectionResponse>("Sponsor_Collect",
            new RequestRushProject());
    }

    private void Parts(PlayerChampionshipData place)
    {
        Refresh();
        var parts = Read<PartsData>("Parts");
        for (var type = 0; type < 3; type++)
        {
            if (parts.Building[type] is { } building)
            {
                if (building.EndTime > Calendar.Milliseconds(_clock.UtcNow)) continue;
                var weaker = parts.CarParts.Car1[type].performance <= parts.CarParts.Car2[type].performance ? 0 : 1;
                Must<PlayfabPartsResult>("Parts_FitPart", new RequestFitPart { Part = building.Part, CarIndex = weaker });
                Count("part");
                continue;
            }
            var materials = Read<DevelopmentCurency>("DevelopmentCurrency").DevItems;
            var department = parts.PartBuilder[type];
            while (_content.Parts.GetPartBalanceData((PartType)type, department.Level + 1) is { } next
                && place.IsUnlocked(_content, next.UnlockSeries, (int)next.UnlockClass)
                && CanBuyMissing(next.DevItemCost, materials)
                    && Try("Parts_LevelUpPart", new RequestLevelUpPart { PartId = type, NumberOfLevels = 1 }))
            {
                department.Level++;
                Refresh();
                materials = Read<DevelopmentCurency>("DevelopmentCurrency").DevItems;
            }
            var weakest = Math.Min(parts.CarParts.Car1[type].performance, parts.CarParts.Car2[type].performance);
            if (_content.Parts.GetPartBalanceData((PartType)type, department.Level)!.Perf > weakest + 1)
                Try("Parts_BuildPart", new RequestBuildPart { PartId = type });
        }
    }

    /// <summary>Tokens are there to be spent, but not all at once.</summary>
    private bool CanBuyMissing(int[] price, int[] materials) =>
        PartsRules.TokensForMissing(_content, price, materials) <= Math.Max(0, (_balances["PT"] - 20) / 3);

    private void Levels()
    {
        Refresh();
        foreach (var seat in Read<TeamSerialized>("Team").Drivers)
        {
            var card = _items.Find(item => item.ItemId == seat.ItemId)!;
            var state = DriverCardState.Read(card.CustomData);
            var points = new int[6];
            for (var left = 6; left > 0; left--)
            {
                // The lowest figure first, as far as it may rise.
                var stat = Enumerable.Range(0, 6).MinBy(i => _content.Driver(seat.ItemId)!.Stats[i] + state.Stats[i] + points[i]);
                points[stat]++;
            }
            if (Try("Driver_UpgradeDriver", new RequestUpgradeDriver { cardID = card.ItemInstanceId, stats = points }))
                Count("level");
        }
    }

    private void Engines()
    {
        Refresh();
        var best = _items.Where(item => item.ItemClass[0] == 'E').MaxBy(item =>
            _content.Engine(item.ItemId)! is { IsCustom: false } engine ? engine.TopSpeedMax : OwnPerformance())!;
        var deck = Read<TeamSerialized>("Team");
        deck.RefreshCachedIds();
        if (deck.engineIdCache.Exists(engine => engine != best.ItemId))
            Must<object>("Team_SubmitTeam", new RequestSubmitTeam { Drivers = deck.driverIdCache,
                Strategies = deck.strategyIdCache, Engines = [best.ItemId, best.ItemId] });
        var data = _content.Engine(best.ItemId)!;
        if (data.IsCustom) return;
        var state = EngineCardState.Read(best.CustomData);
        var materials = Read<DevelopmentCurency>("DevelopmentCurrency").DevItems;
        if (Improve("TopSpeed", state.TSLevel, data.TSCost, 1) || Improve("Reliability", state.RelLevel, data.RelCost, 4)
            || Improve("FuelEfficiency", state.FELevel, data.FECost, 4)) Count("engine");

        // What doesn't make the car faster waits until there is plenty for the departments.
        bool Improve(string what, int level, List<EngineBalanceData.DevItemCost> costs, int plenty) => level < costs.Count
            && CanBuyMissing([.. costs[level].DI.Select(amount => plenty * amount)], materials)
            && Try($"Engines_UpgradeEngine{what}", new RequestStartEngineTopSpeedUpgrade { CardID = best.ItemInstanceId });
    }

    /// <summary>Who is rich likes to show it.</summary>
    private void Looks()
    {
        if (!Spare(1.5)) return;
        var owned = Read<VehicleOwnership>("LiveriesOwned");
        foreach (var id in _backend.Server.TitleData.LiveryOffers(Calendar.DayIndex(_clock.UtcNow)).SelectMany(offer => offer.Liveries))
            if (!owned.IsLiveryOwned(id) && owned.IsVehicleOwned(_content.Livery(id)!.VehicleID) && _content.Livery(id)!.CostMoney > 0
                && Try("Liveries_PurchaseLivery", new RequestPurchaseLivery { liveryID = id })) return;
    }

    private int OwnPerformance() => _data.ContainsKey("CustomEngine") ? Read<CustomEngine>("CustomEngine").Data.Perf : 0;

    /// <summary>Speed first, as far as money and materials go.</summary>
    private void OwnEngine()
    {
        var engine = Must<CustomEngineResponse>("CustomEngine_TryFinishBuild").Engine!.Data;
        if (engine.Building != null) return;
        for (var node = 0; node < 2; node++)
            for (var column = 0; column < 9; column++)
            {
                if (engine.Completed.Exists(done => done.Col == column && done.Idx == node)) continue;
                if (Spare(0.2) && Try("CustomEngine_ResearchUpgrade", new CustomEngineUpgradeRequest { column = column, index = node }))
                    Count("own engine");
                return;
            }
    }

    // ---- talking to the server ----

    private void Count(string what) => _done[what] = _done.GetValueOrDefault(what) + 1;

    private void Refresh()
    {
        var inventory = Ask(new GetInventoryRequest());
        (_balances, _items) = (inventory.VirtualCurrency, inventory.Inventory);
        _data = Ask(new GetReadOnlyDataRequest()).Data;
    }

    private T Read<T>(string key) => Json.Read<T>(_data[key]);

    private TReply Ask<TReply>(BackendRequest<TReply> request) where TReply : class
    {
        TReply? answer = null;
        _backend.Send(request, reply => answer = reply, error => throw new InvalidOperationException(error.ToString()));
        _backend.Update();
        return answer!;
    }

    private T? Call<T>(string function, object? argument = null) where T : class
    {
        var reply = Ask(new ExecuteFunctionRequest(function + ServerFunctionAttribute.Suffix,
            Json.Write(argument ?? new RequestBase())));
        if (reply.Error != null) throw new InvalidOperationException($"{function} broke: {reply.Error.Message}");
        Book(function);
        _refusal = reply.FunctionResult!.StartsWith('{') ? Json.Read<ErrorDetails>(reply.FunctionResult).errorDetails : null;
        return _refusal == null ? Json.Read<T>(reply.FunctionResult) : null;
    }

    private void Book(string function)
    {
        var player = _backend.Server.Find(_id);
        if (!_ledger.TryGetValue(function, out var account)) _ledger[function] = account = new();
        account.Money = Add(account.Money, player.Money - _money);
        var materials = player.Get<DevelopmentCurency>("DevelopmentCurrency").DevItems.Sum();
        account.Materials = Add(account.Materials, materials - _materials);
        (_money, _materials) = (player.Money, materials);

        static (long, long) Add((long In, long Out) sum, int change) => (sum.In + Math.Max(change, 0), sum.Out + Math.Max(-change, 0));
    }

    private string? _refusal;

    private bool Try(string function, object? argument = null)
    {
        if (Call<object>(function, argument) != null) return true;
        var refusal = $"{function}: {(_refusal!.StartsWith("That costs") ? "That costs too much." : _refusal)}";
        _refusals[refusal] = _refusals.GetValueOrDefault(refusal) + 1;
        return false;
    }

    private T Must<T>(string function, object? argument = null) where T : class =>
        Call<T>(function, argument) ?? throw new InvalidOperationException($"{function} refused: {_refusal}");

    public void Dispose()
    {
        _backend.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}

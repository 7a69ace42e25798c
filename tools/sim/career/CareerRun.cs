/*
 * Plays a career race by race against an embedded backend whose clock it holds and moves itself.
 * The constructor logs the player in; Play then starts a new day when one is due, drives a race,
 * repairs, perhaps manages the team, and updates the statistics and the printed table. Player data
 * is read from a snapshot that Refresh replaces, so code that has changed something on the server
 * must call Refresh before it reads again. Server functions go through Send, which throws if one
 * breaks and books the change in money and materials; Call, TryCall and CallOrThrow differ in how
 * they treat a refusal.
 */
using Backend;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// Simulates a player's whole career with the real server functions and real races, and prints how it
/// goes. Shows whether the player runs out of money, and whether a function refuses what it should allow.
/// </summary>
public sealed partial class CareerRun : IDisposable
{
    public const string Login = "5EED0000CAFE0000CAFE0000CAFE0000";

    public const int UsualRacesPerDay = 20;

    private static readonly DateTimeOffset FirstDay = new(2026, 3, 4, 18, 0, 0, TimeSpan.Zero);

    private readonly string _careerFolder;
    private readonly bool _shouldKeepCareerFolder;
    private readonly int _racesPerDay;
    private readonly GameClock _clock = new();
    private readonly EmbeddedBackend _backend;
    private readonly GameContent _content;
    private readonly Dice _random;
    private readonly PlayerHabits _playerHabits;
    private readonly TextWriter _output;
    private readonly string _playerId;
    /// <summary>
    /// RemoveActivityCount takes "level" and "part" out for every tenth race's line, so the totals
    /// at the end of Play hold only what came after the last line.
    /// </summary>
    private readonly Dictionary<string, int> _activityCounts = [], _serverRefusalCounts = [];

    /// <summary>
    /// A class rather than a struct, so that RecordBalanceChangesAfterCall can change the totals in
    /// place after it has looked them up.
    /// </summary>
    private sealed class PaymentTotals
    {
        public (long In, long Out) Money, Materials;
    }

    /// <summary>The money and materials that the player has gained and spent, by server function.</summary>
    private readonly Dictionary<string, PaymentTotals> _paymentsByServerFunction = [];
    /// <summary>
    /// The balances after the last recorded server function. They start at 0, so the first recorded
    /// call also takes in whatever the player owns by then.
    /// </summary>
    private int _previousMoney, _previousMaterials;

    /// <summary>
    /// The snapshot that Refresh fills. It is empty until the first Refresh, and looking up a
    /// balance or a data key before that throws.
    /// </summary>
    private Dictionary<string, int> _currencyBalances = [];
    private Dictionary<string, string> _data = [];
    private List<ItemInstance> _ownedItems = [];

    public SimulatedCareerStatistics Statistics { get; } = new();

    /// <param name="profile">
    /// The game folder in which the career is stored, so that it can be played on; null to delete it at the end.
    /// </param>
    public CareerRun(ulong seed, PlayerHabits player, TextWriter output, int racesPerDay = UsualRacesPerDay,
        string? profile = null)
    {
        _racesPerDay = racesPerDay;
        _shouldKeepCareerFolder = profile != null;
        _careerFolder = profile == null
            ? Directory.CreateTempSubdirectory("career-run-").FullName
            : Path.Combine(profile, "career");
        if (profile != null)
        {
            // Checked before anything is written, so a career that is already there stays
            // untouched.
            if (Directory.Exists(_careerFolder)) throw new CommandException($"{profile} already contains a career.");
            // Creates the profile folder too if it is missing, which has to exist before
            // account.key is written into it.
            Directory.CreateDirectory(_careerFolder);
            File.WriteAllText(Path.Combine(profile, "account.key"), Login);
        }
        _playerHabits = player;
        _output = output;
        _random = new(seed);
        // The clock is set before the backend gets it and before the login, so the account starts
        // on the simulated first day.
        _clock.Hold(FirstDay);
        // The player's dice and the server get the same seed, so that a career can be repeated.
        _backend = new(new BackendOptions(_careerFolder) { Clock = _clock, Seed = seed, Log = output.WriteLine });
        _content = _backend.Server.Content;
        _playerId = SendRequest(new LoginRequest(Login)).PlayerId;
    }

    public void Play(int races)
    {
        _output.WriteLine(
            "race  place            money  wins  next purchase           tokens  points/race  cars       car and drivers against the field  levels  parts  spare materials");
        int points = 0, teamBestPlaceSum = 0, teamWorstPlaceSum = 0;
        for (var race = 1; race <= races; race++)
        {
            // Races count from 1, days from 0. With 20 races a day, race 20 gives day 0 and
            // remainder 19, and race 21 gives day 1 and remainder 0, which starts the new day.
            var (day, today) = Math.DivRem(race - 1, _racesPerDay);
            if (today == 0) StartDay(day);
            // The first races of the day go to the tournament if the player collects rewards. If
            // RaceInTournament returns null, a championship race takes its place, so the loop gets
            // one result either way.
            var result =
                (_playerHabits.IsCollectingRewards && today < TournamentRacesPerDay ? RaceInTournament() : null)
                ?? Race();
            points += result.Pts;
            teamBestPlaceSum += Math.Min(result.D1P, result.D2P);
            teamWorstPlaceSum += Math.Max(result.D1P, result.D2P);
            // This 20 is the length of the opening phase that the statistics look at. It doesn't
            // depend on the number of races per day.
            if (race <= 20) Statistics.PlacesInFirstRaces.Add(Math.Min(result.D1P, result.D2P));
            if (result.Promoted && Statistics.RacesUntilFirstPromotion == 0) Statistics.RacesUntilFirstPromotion = race;
            Repair();
            // A player with plenty of money checks after every race what he can buy.
            if (_random.Next() < _playerHabits.ChanceToManageTeamAfterRace
                || Statistics.UnspentWinPrizesAfterEachRace.LastOrDefault() > UnspentWinPrizesBeforeShopping)
                ManageTeam();
            // Twenty races move the clock by 50 minutes in these steps, well within a day.
            // StartDay then sets it anew.
            _clock.ShiftTime(TimeSpan.FromMinutes(2.5));
            // The repair and the purchases came after the last snapshot, so without this the
            // statistics below would use old balances.
            Refresh();
            Statistics.LowestMoney = Math.Min(Statistics.LowestMoney, _currencyBalances["MN"]);
            Statistics.FewestIdleStaff = Math.Min(Statistics.FewestIdleStaff,
                _backend.Server.RunAs(_playerId, FactoryRules.GetUnassignedStaffCount));
            var progress = ChampionshipProgress;
            // 0 means "not reached yet", so only the first race in a series is stored. The first
            // series, 0, is where a career begins and keeps its 0.
            if (progress.Series > 0 && Statistics.RacesBeforeReachingSeries[progress.Series] == 0)
                Statistics.RacesBeforeReachingSeries[progress.Series] = race;
            UpdateWealthStatistics(progress, result.RewardsDelta.MN ?? 0);
            // The rest prints a line for every tenth race, which is why the sums below are divided
            // by 10 and then reset. After 25 races, the last five appear in no line.
            if (race % 10 != 0) continue;

            var series = _content.Ladder.Series.Find(entry => entry.Championships.Contains(progress.Championship))!.ID;
            // Series IDs start at 0 but are shown from 1: series 2, class B and championship 7
            // become "3B (7)".
            var name =
                $"{series + 1}{ChampionshipData.ChampionshipClassLetter[(int)_content.Championship(progress.Championship)!.Class]} ({progress.Championship})";
            _output.WriteLine(
                $"{race,4}  {name,-12} {_currencyBalances["MN"],9:#,0}  {Statistics.UnspentWinPrizesAfterEachRace[^1],4:0.0}  {(FindNextPurchase(progress) is { } next ? $"{next.What} {next.Price:#,0}" : "-"),-22}  {_currencyBalances["PT"],6}  {points / 10.0,11:0.0}  {teamBestPlaceSum / 10.0,4:0.0} {teamWorstPlaceSum / 10.0,4:0.0}  {DescribeLeadOverOpponents(progress),33}  {RemoveActivityCount("level"),6}  {RemoveActivityCount("part"),5}  {string.Join(' ', Materials)}");
            points = 0;
            teamBestPlaceSum = 0;
            teamWorstPlaceSum = 0;
        }
        _output.WriteLine(
            $"from tier 4 on: held more than {MaxUnspentWinPrizes} wins' worth for {Statistics.LongestRaceStreakWithTooMuchMoney} races in a row, and could afford nothing soon for {Statistics.LongestRaceStreakWithoutAffordablePurchase}");
        _output.WriteLine(
            $"points in events: {string.Join(", ", Statistics.PointsWonByEvent.Select(entry => $"{entry.Key.Name} {entry.Value}"))}");
        _output.WriteLine(string.Join(", ", _activityCounts.Select(entry => $"{entry.Key} {entry.Value}")));
        _output.WriteLine("    money in          out   materials in     out");
        // Sorted by turnover, money in plus money out, so that the functions that matter most to
        // the economy come first.
        foreach (var (function, paymentTotals) in _paymentsByServerFunction.OrderByDescending(entry =>
            entry.Value.Money.In + entry.Value.Money.Out))
            if (paymentTotals.Money != default || paymentTotals.Materials != default)
                _output.WriteLine(
                    $"{paymentTotals.Money.In,12:#,0} {paymentTotals.Money.Out,12:#,0}   {paymentTotals.Materials.In,12:#,0} {paymentTotals.Materials.Out,7:#,0}   {function}");
        foreach (var (refusal, count) in _serverRefusalCounts.OrderByDescending(entry => entry.Value))
            _output.WriteLine($"{count,5} × {refusal}");
    }

    /// <summary>
    /// Describes how much better the team is than the middle of the championship's field:
    /// its cars in points of performance, and its drivers in points of rating.
    /// </summary>
    private string DescribeLeadOverOpponents(PlayerChampionshipData progress)
    {
        var championship = _content.Championship(progress.Championship)!;
        var own = CallOrThrow(server =>
            server.Servers_GetAllMatchPlayersSimStats(new() { players = [new() { id = _playerId }] }));
        var stats = Json.Read<TeamRaceStats>(own[0].RaceDeck);
        // This is the average of both cars minus the middle of the championship's range. Cars with
        // 60 and 64 in a range from 50 to 70 give (124 - 120) / 2, printed as "+2". The drivers
        // are compared in the same way.
        var car = (stats.Car1Stats!.PERF + stats.Car2Stats!.PERF - championship.PerformanceMin
            - championship.PerformanceMax) / 2.0;
        var drivers = (stats.Driver1Stats!.OR + stats.Driver2Stats!.OR - championship.DriverOVRMin
            - championship.DriverOVRMax) / 2.0;
        return $"{car:+0;-0} {drivers:+0;-0}";
    }

    private void StartDay(int day)
    {
        // Counts from the first day instead of adding to the current time, so the minutes that
        // passed during races don't pile up from day to day.
        _clock.Hold(FirstDay.AddDays(day));
        // Like the game, loads today's races of the last series, because they change every day.
        var races = _backend.Server.TitleData.GetVersionedKey("ChampionshipsT7Races");
        foreach (var today in Json.Read<ChampionshipData.Tier7ChampionshipData[]>(
            SendRequest(new GetTitleDataRequest([races])).Data[races]))
            _content.Championship(today.championshipID)!.Races = today.races;
        if (_playerHabits.IsCollectingRewards)
        {
            CollectDailyPrizes();
            // These races come on top of the number passed to Play, and their results don't enter
            // its averages.
            for (var race = 0; race < EventRacesPerDay; race++) RaceInEvent();
        }
        if (!_playerHabits.IsUsingShop) return;
        // The prizes and events above may have changed what the player owns, and the shop visit
        // starts from the snapshot.
        Refresh();
        VisitShop(ChampionshipProgress);
    }

    /// <summary>
    /// Returns the count and resets it to 0, so that the next line of the table starts afresh.
    /// </summary>
    private int RemoveActivityCount(string activity) => _activityCounts.Remove(activity, out var count) ? count : 0;

    // ---- a race ----

    private RewardsResult Race()
    {
        Refresh();
        var progress = ChampionshipProgress;
        if (!progress.HasJoinedSeries || progress.Promoted) JoinChampionship(progress);
        // The property parses the stored data anew at each access, so the object read before
        // joining still describes the old championship.
        progress = ChampionshipProgress;

        EnsureDriversUnderContract(progress.Series);
        if (_currencyBalances["MN"] < _content.Championship(progress.Championship)!.RaceEntryFee)
            BuyMoneyForEntryFee(progress.Series);
        ReplaceBannedStrategies();
        CallOrThrow(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        // Chooses the championship's races in order. Once the player
        // has driven all of them, chooses any race at random.
        var championship = _content.Championship(progress.Championship)!;
        var count = _content.Championship(progress.Championship)!.Races.Count;
        // The number of driven races doubles as the index of the next one: after 3 of 8 races,
        // index 3 is the fourth race. After all 8, the dice choose.
        var race = progress.GetDrivenRaceCount(championship) is var next && next < count ? next : _random.Next(count);
        CallOrThrow(server => server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = race }));
        string[] teams = [_playerId, .. ComputerTeams.Ids(progress.Championship)];
        var order = CallOrThrow(server =>
            server.Servers_GetAllMatchPlayerQualifyingStats(new() { players = [.. teams] }));
        var target = SponsorTargetRules.GetTargetPlace(order, _playerId,
            _content.Championship(progress.Championship)!.SponsorObjectiveOffset);
        var teamStats = CallOrThrow(server =>
            server.Servers_GetAllMatchPlayersSimStats(new()
                { players = [.. teams.Select(id => new SimStatsPlayerEntry { id = id })] }));
        // Only this local copy is changed. The grid below is requested from the server by team ID
        // alone, so the player's skill affects the race but not his qualifying.
        teamStats = AdjustCarPerformanceToPlayerSkill(teamStats);
        var grid = CallOrThrow(server => server.Qualifying_GetQualifyingResults(new()
            { players = [.. teams.Select(id => new PlayfabQualifyingPlayerData { playfabID = id })] }));

        var result = CareerRaceSimulator.Run(_content, _content.Championship(progress.Championship)!, race, teamStats,
            grid, _random.Next(1 << 30));
        // The result has to be posted first, because the call that processes it takes no arguments
        // and gets nothing else from here.
        CallOrThrow(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(result) }));
        var rewards = CallOrThrow(server => server.PostRace_ProcessResults()).RewardsResult;
        if (Math.Min(rewards.D1P, rewards.D2P) <= target) Statistics.MetSponsorTargetCount++;
        return rewards;
    }

    /// <summary>
    /// Buys money for the entry fee with tokens. A player without enough tokens races with the money that he has left.
    /// </summary>
    private void BuyMoneyForEntryFee(int series)
    {
        // Takes the pack with the lowest price in tokens among those that contain money and are
        // open to this series. The store must offer at least one such pack.
        var moneyPack = Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", "Default.json"))
            .Where(item => item.Details.B?.MN > 0 && item.Prices.ContainsKey("PT")
                && item.Details.IsAvailableForRank(series))
            .MinBy(item => item.Prices["PT"])!;
        if (_currencyBalances["PT"] >= moneyPack.Prices["PT"])
            SendRequest(new PurchaseItemRequest(moneyPack.ItemId, "PT", moneyPack.Prices["PT"]));
        else
            Statistics.OutOfMoneyCount++;
    }

    /// <summary>
    /// Makes the player's cars faster or slower, depending on how well he decides during races. The
    /// simulation can't show this itself, because the computer gives the orders for all teams.
    /// </summary>
    private List<PlayFabTeamStats.JsonEntry> AdjustCarPerformanceToPlayerSkill(
        List<PlayFabTeamStats.JsonEntry> teamStats)
    {
        var own = teamStats.Find(deck => deck.id == _playerId)!;
        // The statistics are stored as JSON text, so they must be parsed, changed and written
        // back. A skill of -0.1 turns a normalised performance of 0.5 into 0.4.
        var stats = Json.Read<TeamRaceStats>(own.RaceDeck);
        stats.Car1Stats!.PERF01 += _playerHabits.RaceDecisionSkill;
        stats.Car2Stats!.PERF01 += _playerHabits.RaceDecisionSkill;
        own.RaceDeck = Json.Write(stats);
        return teamStats;
    }

    private void JoinChampionship(PlayerChampionshipData progress)
    {
        // First throws if no championship of the series is open to the player, which ends the run.
        var open = _content.Series(progress.Series)!.Championships
            .Select(id => _content.Championship(id)!).First(championship => progress.CanJoin(_content, championship));
        var reply = CallOrThrow(server => server.Championship_JoinChampionship(new() { ChampionshipID = open.ID }));
        if (reply.Interview != null) CallOrThrow(server => server.Dilemmas_InterviewOutcome(new()));
        // Race reads the progress again right after this method and needs the championship that
        // was just joined.
        Refresh();
    }

    // ---- talking to the server ----

    private void Count(string activity) => _activityCounts[activity] = _activityCounts.GetValueOrDefault(activity) + 1;

    private void Refresh()
    {
        var inventory = SendRequest(new GetInventoryRequest());
        _currencyBalances = inventory.VirtualCurrency;
        _ownedItems = inventory.Inventory;
        _data = SendRequest(new GetReadOnlyDataRequest()).Data;
    }

    // The following properties return the player's data as of the last call of Refresh.
    private PlayerChampionshipData ChampionshipProgress => Read<PlayerChampionshipData>("ChampionshipData");
    private TeamSerialized CurrentTeam => Read<TeamSerialized>("Team");
    private HeadquartersData CurrentHeadquarters => Read<HeadquartersData>("Headquarters");
    private int[] Materials => Read<DevelopmentCurency>("DevelopmentCurrency").DevItems;
    private IEnumerable<ItemInstance> Drivers => _ownedItems.Where(static item => item.ItemClass[0] == 'D');

    private T Read<T>(string key) => Json.Read<T>(_data[key]);

    /// <summary>
    /// Turns the backend's callbacks into a plain return value. This relies on the reply having
    /// arrived by the time Update returns; an error becomes an exception.
    /// </summary>
    private TReply SendRequest<TReply>(BackendRequest<TReply> request) where TReply : class
    {
        TReply? result = null;
        _backend.Send(request, reply => result = reply, error => throw new InvalidOperationException(error.ToString()));
        _backend.Update();
        return result!;
    }

    private FunctionReply Send(Action<IServerFunctions> function)
    {
        var reply = SendRequest(ServerRequestBuilder.FromCall(function).ToRequest());
        // A function that broke ends the simulation. A refusal is a normal reply, which the
        // callers of Send judge themselves.
        if (reply.Error != null)
            throw new InvalidOperationException($"{reply.FunctionName} broke: {reply.Error.Message}");
        RecordBalanceChangesAfterCall(reply.FunctionName);
        return reply;
    }

    /// <summary>
    /// Returns null if the server refuses, without counting the refusal as TryCall does. The "is
    /// var" pattern always matches and only gives the reply a name.
    /// </summary>
    private T? Call<T>(Func<IServerFunctions, T> function) where T : class =>
        Send(server => function(server)) is var reply && reply.GetRefusalReason() == null
            ? Json.Read<T>(reply.FunctionResult!)
            : null;

    private void RecordBalanceChangesAfterCall(string function)
    {
        // Reads the balances directly on the server, because the snapshot may be older than the
        // call. Only the net change is booked: from 1,000 to 400 adds 600 to Out and nothing to
        // In.
        var (money, materials) =
            _backend.Server.RunAs(_playerId, call => (call.Player.Money, call.Materials.DevItems.Sum()));
        if (!_paymentsByServerFunction.TryGetValue(function, out var paymentTotals))
            _paymentsByServerFunction[function] = paymentTotals = new();
        paymentTotals.Money = Add(paymentTotals.Money, money - _previousMoney);
        paymentTotals.Materials = Add(paymentTotals.Materials, materials - _previousMaterials);
        _previousMoney = money;
        _previousMaterials = materials;

        static (long, long) Add((long In, long Out) sum, int change) =>
            (sum.In + Math.Max(change, 0), sum.Out + Math.Max(-change, 0));
    }

    private bool TryCall(Action<IServerFunctions> function)
    {
        var reply = Send(function);
        if (reply.GetRefusalReason() is not { } reason) return true;
        // Refusals that begin with "That costs" are merged into one text, so that they are counted
        // together whatever follows.
        var refusal = $"{reply.FunctionName}: {(reason.StartsWith("That costs") ? "That costs too much." : reason)}";
        _serverRefusalCounts[refusal] = _serverRefusalCounts.GetValueOrDefault(refusal) + 1;
        return false;
    }

    /// <summary>
    /// The lambda drops the function's return value, because the result comes from the JSON in the
    /// server's reply.
    /// </summary>
    private T CallOrThrow<T>(Func<IServerFunctions, T> function) =>
        Json.Read<T>(CallAndGetResult(server => function(server)));

    private void CallOrThrow(Action<IServerFunctions> function) => CallAndGetResult(function);

    private string CallAndGetResult(Action<IServerFunctions> function)
    {
        var reply = Send(function);
        return reply.GetRefusalReason() is { } reason
            ? throw new InvalidOperationException($"{reply.FunctionName} refused: {reason}")
            : reply.FunctionResult!;
    }

    public void Dispose()
    {
        // The backend works in this folder, so it is closed before the folder is deleted. A career
        // stored in a profile is kept.
        _backend.Dispose();
        if (!_shouldKeepCareerFolder) Directory.Delete(_careerFolder, recursive: true);
    }
}

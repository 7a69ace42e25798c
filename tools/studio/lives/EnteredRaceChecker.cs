using Backend;
using Career;

/// <summary>
/// Checks that each race that a career has paid for ends properly: it counts once and the player sees the result,
/// or he gives it up, or he gets the fee back. Compares the stored career with what the game shows.
/// </summary>
public sealed class EnteredRaceChecker
{
    public enum End { None, ResultStored, GivenUp, Refunded }

    public sealed class EnteredRace
    {
        public GameModes Mode;
        public string Match = "";

        /// <summary>
        /// The ID of the tournament of the week in which the race began, whatever kind of race it is.
        /// </summary>
        public int Tournament;

        /// <summary>The places of both cars; empty while the race has no result.</summary>
        public int[] FinishingPlaces = [];
        public End End;

        /// <summary>Whether the player has given up the race, and whether he has seen the home screen since.</summary>
        public bool HasPlayerGivenUp, HasPlayerReturnedHome;

        /// <summary>Whether the player has left the race to the computer because he had no connection.</summary>
        public bool HasPlayerLeft;

        /// <summary>
        /// Whether the game, its login or the server has ended during
        /// the race. Data that wasn't stored by then may be lost.
        /// </summary>
        public bool IsInterrupted;
        public bool IsResultShown;

        public override string ToString() =>
            $"{Mode} {End}{(HasPlayerGivenUp ? " retired" : "")}{(IsResultShown ? " told" : "")}";
    }

    /// <param name="Balance">
    /// The player's money, tokens and stars, including an entry fee that he may
    /// still get back. So paying a fee doesn't change this sum.
    /// </param>
    private sealed record CareerSnapshot(
        string? EntryFeeJson,
        string? MatchJson,
        string? RaceOutcomeJson,
        bool HasRaceOutcome,
        bool IsRaceOutcomeUnread,
        (int Money, int Tokens, int Stars) Balance);

    /// <summary>The server functions that take and return an entry fee, with their names in a request.</summary>
    private const string PayForRace =
            nameof(IRaceEntryFunctions.Championship_PayForRace) + ServerRequestBuilder.Version,
        RefundRaceFees = nameof(IRaceEntryFunctions.Championship_RefundRaceFees) + ServerRequestBuilder.Version;

    private const string CareerDataQuery =
        "SELECT key, value FROM data WHERE player = $1 AND key IN ('$fee', '$match', '$outcome', '$unread')";

    private readonly SimulatedServers _servers;
    private readonly HashSet<string> _entryFeeRequestIds = [];
    private CareerSnapshot _lastSnapshot = new(null, null, null, false, false, default);
    private bool _isResultOnScreen;

    /// <param name="careerId">The career to check. A player can open several careers, one after the other.</param>
    public EnteredRaceChecker(SimulatedServers servers, SimulatedPlayerConnections connections, string careerId)
    {
        _servers = servers;
        CareerId = careerId;
        connections.CareerMayHaveChanged += OnCareerMayHaveChanged;
    }

    public string CareerId { get; }

    public List<EnteredRace> Races { get; } = [];

    /// <summary>What went wrong first; null if nothing has.</summary>
    public string? Fault { get; private set; }

    /// <summary>
    /// The player's latest race that hasn't ended; null if there is none. An earlier race may not have ended either:
    /// a cancelled race only ends when its fee is refunded, and the player can race among friends before that.
    /// </summary>
    public EnteredRace? UnfinishedRace => Races.FindLast(race => race.End == End.None);
    public bool IsInMatch => _lastSnapshot.MatchJson != null;

    private void ReportFault(string message) => Fault ??= $"{message}: {string.Join(", ", Races)}";

    private CareerSnapshot? Read() => _servers.CareerServer is not { } careerServer
        ? null
        : careerServer.Storage.Transaction(session =>
        {
            var data = session.Query(CareerDataQuery, row => (row.GetString(0), row.GetString(1)), CareerId)
                .ToDictionary(row => row.Item1, row => row.Item2);
            // Ignores the fee of a race among friends, which is always zero. If such a race is
            // cancelled, this fee stays stored, and would look like the fee for another race.
            var entryFeeJson =
                data.GetValueOrDefault(PrivateDataKeys.EntryFee.Name) is { } paid
                && Json.Read<PaidFee>(paid).Mode != GameModes.PlayWithFriends
                    ? paid
                    : null;
            return new CareerSnapshot(entryFeeJson, data.GetValueOrDefault(PrivateDataKeys.CurrentMatch.Name),
                data.GetValueOrDefault(PrivateDataKeys.UnprocessedRaceResult.Name),
                data.ContainsKey(PrivateDataKeys.UnprocessedRaceResult.Name),
                data.GetValueOrDefault(PrivateDataKeys.HasUnreadRaceResult.Name) == "true",
                GetMoneyTokensAndStars(PlayerRecord.Find(session, CareerId, _servers.Now.UtcDateTime)!));
        });

    private static (int, int, int) GetMoneyTokensAndStars(PlayerRecord player)
    {
        var fee = RaceEntries.FindPaidFee(player) ?? new();
        return (player.Money + fee.MN, player.Tokens + fee.PT, player[CurrencyType.EventCurrency] + fee.EC);
    }

    private void OnCareerMayHaveChanged(string? careerId, object? request, object? reply)
    {
        if (request != null && careerId != CareerId) return;
        // Skips the check if neither a call nor a match can have changed the career.
        if (request == null && _lastSnapshot.MatchJson == null && _servers.MatchServerHub?.Matches.Count is not > 0)
            return;
        if (Read() is not { } now) return;
        var previousSnapshot = _lastSnapshot;
        _lastSnapshot = now;
        var call = request as ExecuteFunctionRequest;
        if (call?.Function is PayForRace or RefundRaceFees && now.Balance != previousSnapshot.Balance)
            ReportFault(
                $"{call.Function} changes what the player owns from {previousSnapshot.Balance} to {now.Balance}");
        if (call?.Function == PayForRace && now.EntryFeeJson != null && HasTakenEntryFee(reply)
            && _entryFeeRequestIds.Add(call.CallId!))
        {
            AddPaidRace(now.EntryFeeJson);
            return;
        }
        if (now.MatchJson != null && now.MatchJson != previousSnapshot.MatchJson)
            BeginRace(Json.Read<MatchParticipation>(now.MatchJson), now.HasRaceOutcome);
        foreach (var race in Races.Where(race => race.End == End.None && !IsStored(race, now)))
            EndRace(race, previousSnapshot, now, call?.Function);
    }

    private static bool HasTakenEntryFee(object? reply) => reply is FunctionReply { FunctionResult: { } result }
        && Json.Read<PayForRaceResult>(result).Fee != null;

    private static bool IsStored(EnteredRace race, CareerSnapshot career) =>
        (race.Mode != GameModes.PlayWithFriends && career.EntryFeeJson != null)
        || (race.Match.Length > 0 && career.MatchJson?.Contains(race.Match) == true);

    private void AddPaidRace(string entryFeeJson)
    {
        foreach (var previousRace in Races.Where(race => race.End == End.None)) previousRace.End = End.Refunded;
        if (Races.Find(race => race is { End: End.ResultStored, IsResultShown: false }) != null)
            ReportFault("A race is paid for before the last one was told");
        Races.Add(new()
        {
            Mode = Json.Read<PaidFee>(entryFeeJson).Mode,
            Tournament = TournamentSchedule.At(_servers.Now.UtcDateTime).ID
        });
    }

    /// <summary>Notes the match of the race that has been paid for. Races among friends only begin here.</summary>
    private void BeginRace(MatchParticipation match, bool hasRaceOutcome)
    {
        if (Races.FindLast(race => race.End == End.None && race.Mode == match.Ticket.Mode) is not { } begunRace)
            Races.Add(begunRace = new() { Mode = match.Ticket.Mode });
        // A race among friends can begin before the game has received the last
        // result. That result still counts, but the new one replaces it unseen.
        if (begunRace.Mode == GameModes.PlayWithFriends && hasRaceOutcome
            && Races.FindLast(race => race.End == End.ResultStored) is { } previousRace)
            previousRace.IsResultShown = true;
        begunRace.Match = match.Id;
        begunRace.Tournament = TournamentSchedule.At(match.Ticket.StartTime).ID;
    }

    /// <param name="function">The server function that ended the race; null if the match server ended it.</param>
    private void EndRace(EnteredRace race, CareerSnapshot previousSnapshot, CareerSnapshot now, string? function)
    {
        if (now.HasRaceOutcome && now.RaceOutcomeJson != previousSnapshot.RaceOutcomeJson)
        {
            var outcome = Json.Read<RaceOutcome>(now.RaceOutcomeJson!);
            race.End = End.ResultStored;
            race.FinishingPlaces = [outcome.D1Pos, outcome.D2Pos];
        }
        else if (function == RefundRaceFees)
        {
            race.End = End.Refunded;
            if (race is { IsResultShown: true, IsInterrupted: false })
                ReportFault("The fee of a race that was driven to its end came back");
            if (race is { HasPlayerGivenUp: true, IsInterrupted: false })
                ReportFault("The fee of a race that was given up came back");
        }
        else
        {
            race.End = End.GivenUp;
            // Allows a race among friends to end early, because the player has paid nothing for it.
            if (!race.HasPlayerGivenUp && race.Mode != GameModes.PlayWithFriends)
                ReportFault($"A race that nobody gave up has gone with {function ?? "the match server"}");
        }
    }

    /// <summary>Call when the player confirms that he gives up the race.</summary>
    public void MarkRaceAsGivenUp()
    {
        if (UnfinishedRace is { } race) race.HasPlayerGivenUp = true;
    }

    /// <summary>Call when the player doesn't want to wait until he is connected to his race again.</summary>
    public void MarkRaceAsLeft()
    {
        if (UnfinishedRace is { } race) race.HasPlayerLeft = true;
    }

    public void MarkRaceAsInterrupted()
    {
        if (UnfinishedRace is { } race) race.IsInterrupted = true;
    }

    /// <summary>Call after each frame: notes which results the game has shown.</summary>
    public void RecordShownResults()
    {
        if (!Game.IsActive() || UIManager.instance is not { isReady: true, currentScreen: { } page } ui
            || Races.Count == 0)
            return;
        if (page is HomeScreen)
            foreach (var race in Races)
                race.HasPlayerReturnedHome |= race.HasPlayerGivenUp;
        if (page is RacePodiumScreen) Races[^1].IsResultShown = true;
        var isResultOnScreen = page is PostRaceRewardsScreen
            || ui.dialogBoxManager?.openDialogs.OfType<GenericConfirmationDialogBox>()
                .Any(notice => notice.title.Text == Localisation.Localise(Texts.RaceResultsTitle)) == true;
        if (isResultOnScreen && Races.FindLast(race => race.End == End.ResultStored) is { } raceWithStoredResult)
        {
            if (!_isResultOnScreen && raceWithStoredResult.IsResultShown
                && _lastSnapshot is { IsRaceOutcomeUnread: false, HasRaceOutcome: false } && _servers.IsRunning)
                ReportFault("A result is told again that was read");
            raceWithStoredResult.IsResultShown = true;
        }
        _isResultOnScreen = isResultOnScreen;
    }

    /// <summary>
    /// Checks that this week's tournament has a result for each race that the player has driven or given up.
    /// </summary>
    private void CheckTournamentResultCount()
    {
        var week = TournamentSchedule.At(_servers.Now.UtcDateTime).ID;
        var results = _servers.CareerServer!.Storage.Transaction(session =>
            Tournaments.GetResults(PlayerRecord.Find(session, CareerId, _servers.Now.UtcDateTime)!, week).Values
                .Sum(day => day.Count));
        var races = Races.Count(race =>
            race is { Mode: GameModes.Tournament, End: End.ResultStored or End.GivenUp } && race.Tournament == week);
        if (results != races) ReportFault($"The tournament has {results} results of {races} races");
    }

    /// <summary>
    /// Checks that every race has ended properly. Call when the player
    /// is on the home screen and his last match has ended.
    /// </summary>
    public void CheckAllRaces()
    {
        if (_lastSnapshot.EntryFeeJson != null) ReportFault($"A fee is left: {_lastSnapshot.EntryFeeJson}");
        if (_lastSnapshot.MatchJson != null) ReportFault("A match has no end");
        if (Races.Exists(race => race.End == End.None)) ReportFault("A race has come to nothing");
        if (Races.Exists(race => race is { End: End.ResultStored, IsResultShown: false }))
            ReportFault("A result was never told");
        CheckTournamentResultCount();
        CheckRaceCount();
    }

    /// <summary>Checks that every result counts in the career's statistics. Events have their own.</summary>
    private void CheckRaceCount()
    {
        var count = _servers.CareerServer!.Storage.Transaction(session =>
            PlayerRecord.Find(session, CareerId, _servers.Now.UtcDateTime)!.Statistics["Races"]);
        var results = Races.Count(race => race.End == End.ResultStored && race.Mode != GameModes.Event);
        if (count != results) ReportFault($"The career has {count} races, and {results} had a result");
    }
}

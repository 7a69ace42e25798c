using Backend;
using Career;

/// <summary>
/// Checks that each race that the player has paid for ends properly: it counts once and he sees the result,
/// or he gives it up, or he gets the fee back. Compares the stored career with what the game shows.
/// </summary>
public sealed class RaceLedger
{
    public enum End { None, Counted, GivenUp, CameBack }

    public sealed class Entry
    {
        public GameModes Mode;
        public string Match = "";
        public End End;

        /// <summary>Whether the player has given up the race, and whether he has seen the home screen since.</summary>
        public bool IsRetired, HasLeft;

        /// <summary>Whether the game, its login or the server has ended during the race. What only they knew of the race may be lost.</summary>
        public bool IsCutOff;
        public bool IsTold;

        public override string ToString() => $"{Mode} {End}{(IsRetired ? " retired" : "")}{(IsTold ? " told" : "")}";
    }

    private sealed record Record(string? Fee, string? Match, string? Outcome, bool HasResult, bool IsUnread, int Money);

    private const string Player = "SELECT key, value FROM data WHERE player = $1 AND key IN ('$fee', '$match', '$outcome', '$unread')";

    private readonly StagedService _service;
    private readonly HashSet<string> _paid = [];
    private Record _last = new(null, null, null, false, false, 0);
    private Entry? _open;
    private bool _isNoticed;

    public RaceLedger(StagedService service, Line line)
    {
        _service = service;
        line.Happened += Look;
    }

    public List<Entry> Races { get; } = [];

    /// <summary>What went wrong first; null if nothing has.</summary>
    public string? Fault { get; private set; }

    /// <summary>The player's id; empty until his first login.</summary>
    public string Id { get; set; } = "";

    public Entry? Open => _open;
    public bool IsInMatch => _last.Match != null;

    private void ReportFault(string message) => Fault ??= $"{message}: {string.Join(", ", Races)}";

    private Record? Read() => Id.Length == 0 || _service.Careers is not { } careers ? null : careers.Storage.Transaction(session =>
    {
        var data = session.Query(Player, row => (row.GetString(0), row.GetString(1)), Id).ToDictionary(row => row.Item1, row => row.Item2);
        // A cancelled race of friends leaves an empty fee, which doesn't count.
        var fee = data.GetValueOrDefault("$fee") is { } paid && Json.Read<PaidFee>(paid).Mode != GameModes.PlayWithFriends ? paid : null;
        return new Record(fee, data.GetValueOrDefault("$match"), data.GetValueOrDefault("$outcome"), data.ContainsKey("$outcome"),
            data.GetValueOrDefault("$unread") == "true", PlayerRecord.Find(session, Id, _service.Now.UtcDateTime)!.Money);
    });

    private void Look(object? request, object? reply)
    {
        // Between two calls, only a match can change the career.
        if (request == null && _last.Match == null && _service.Matches?.Matches.Count is not > 0) return;
        if (Read() is not { } now) return;
        var (before, call) = (_last, request as ExecuteFunctionRequest);
        _last = now;
        var name = call?.Function ?? "";
        if (name.StartsWith(nameof(IRaceEntryFunctions.Championship_PayForRace)) && now.Fee != null && reply is FunctionReply { FunctionResult: { } said } && Json.Read<PayForRaceResult>(said).Fee != null && _paid.Add(call!.CallId!))
        {
            if (_open is { } old) old.End = End.CameBack;
            if (Races.Find(race => race is { End: End.Counted, IsTold: false }) != null) ReportFault("A race is paid for before the last one was told");
            Races.Add(_open = new() { Mode = Json.Read<PaidFee>(now.Fee).Mode });
            return;
        }
        var (had, has) = (before.Fee != null || before.Match != null, now.Fee != null || now.Match != null);
        if (now.Match != null && now.Match != before.Match)
        {
            var match = Json.Read<PlayerMatch>(now.Match);
            if (_open == null || match.Ticket.Mode == GameModes.PlayWithFriends && _open.Mode != GameModes.PlayWithFriends) Races.Add(_open = new() { Mode = match.Ticket.Mode });
            _open.Match = match.Id;
        }
        if (!had || has || _open is not { } race) return;
        _open = null;
        if (now.HasResult && now.Outcome != before.Outcome) race.End = End.Counted;
        else if (name.StartsWith(nameof(IRaceEntryFunctions.Championship_RefundRaceFees)))
        {
            race.End = End.CameBack;
            if (race is { IsTold: true, IsCutOff: false }) ReportFault("The fee of a race that was driven to its end came back");
            if (race is { IsRetired: true, IsCutOff: false }) ReportFault("The fee of a race that was given up came back");
        }
        else
        {
            race.End = End.GivenUp;
            // Races among friends cost nothing, so nothing is lost if one ends early.
            if (!race.IsRetired && race.Mode != GameModes.PlayWithFriends) ReportFault($"A race that nobody gave up has gone with {(name.Length > 0 ? name : "the match server")}");
        }
    }

    /// <summary>Call when the player confirms that he gives up the race.</summary>
    public void Retire()
    {
        if (_open is { } race) race.IsRetired = true;
    }

    public void CutOff()
    {
        if (_open is { } race) race.IsCutOff = true;
    }

    /// <summary>Call after each frame: notes which results the game has shown.</summary>
    public void See()
    {
        if (!Game.IsActive() || UIManager.instance is not { isReady: true, currentScreen: { } page } ui || Races.Count == 0) return;
        if (page is HomeScreen)
            foreach (var race in Races) race.HasLeft |= race.IsRetired;
        if (page is RacePodiumScreen) Races[^1].IsTold = true;
        var isNoticed = page is PostRaceRewardsScreen || ui.dialogBoxManager?.openDialogs.OfType<GenericConfirmationDialogBox>().Any(notice => notice.title.Text == Localisation.Localise(Texts.RaceResultsTitle)) == true;
        if (isNoticed && Races.FindLast(race => race.End == End.Counted) is { } told)
        {
            if (!_isNoticed && told.IsTold && _last is { IsUnread: false, HasResult: false } && _service.IsUp) ReportFault("A result is told again that was read");
            told.IsTold = true;
        }
        _isNoticed = isNoticed;
    }

    /// <summary>Checks that every race has ended properly. Call when the player is at home and no match is left.</summary>
    public void Settle()
    {
        if (_last.Fee != null) ReportFault($"A fee is left: {_last.Fee}");
        if (_last.Match != null) ReportFault("A match has no end");
        if (Races.Exists(race => race.End == End.None)) ReportFault("A race has come to nothing");
        if (Races.Exists(race => race is { End: End.Counted, IsTold: false })) ReportFault("A result was never told");
    }
}

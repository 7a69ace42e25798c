using Backend;
using Career;

/// <summary>
/// Checks that a player pays prices that he has seen, once for each press, and nothing if the server refuses.
/// </summary>
public sealed class PaymentChecker
{
    private const int MaxRememberedPages = 6;

    /// <summary>The texts on screen before each of the last presses.</summary>
    private readonly Queue<string> _shownTexts = new();

    /// <summary>By the IDs of calls: the number of the press that caused the call, and what the player had seen.</summary>
    private readonly Dictionary<string, (int PressNumber, string ShownTexts)> _sentCalls = [];
    private readonly HashSet<string> _effectiveCalls = [];
    private readonly HashSet<(object Call, int PressNumber)> _payments = [];
    private int _pressNumber;

    /// <summary>What went wrong first; null if nothing has.</summary>
    public string? Fault { get; private set; }

    /// <summary>Call before the player presses something.</summary>
    public void RecordPress()
    {
        _pressNumber++;
        _shownTexts.Enqueue(ReadScreen());
        if (_shownTexts.Count > MaxRememberedPages) _shownTexts.Dequeue();
    }

    private static string ReadScreen() =>
        string.Join('\n', ScreenContentReader.VisibleLabels.Select(label => label.Text));

    /// <summary>Returns the call's ID, and the call without it; null if the call can't cost anything.</summary>
    private static (string Id, object Call)? Read(object request) => request switch
    {
        // A player who starts a new career loses all that he had.
        ExecuteFunctionRequest { CallId: { } id } call
            when !call.Function.StartsWith(nameof(IAccountFunctions.ResetProgress)) =>
            (id, call with { CallId = null }),
        PurchaseItemRequest { CallId: { } id } purchase => (id, purchase with { CallId = null }),
        _ => null
    };

    /// <summary>Call whenever a game sends a call. Ignores repeated calls.</summary>
    /// <returns>Whether the call can cost something, and is sent for the first time.</returns>
    public bool RecordSentCall(object request) => Read(request) is var (id, _)
        && _sentCalls.TryAdd(id, (_pressNumber, string.Join('\n', _shownTexts.Append(ReadScreen()))));

    /// <summary>Lets the server handle a call, and compares what the player owns before and afterwards.</summary>
    public (object? Reply, BackendError? Error) HandleRequest(GameServer server, object request, ref string? ticket)
    {
        if (Read(request) is not var (id, call) || server.FindLoginTicketOwner(ticket) is not { } careerId)
            return server.HandleRequest(request, ref ticket);
        var balances = server.RunAs(careerId, GameInvariants.GetBalances);
        var result = server.HandleRequest(request, ref ticket);
        var changes = server.RunAs(careerId, GameInvariants.GetBalances)
            .Select(balance => (Icon: balance.Key, Amount: balance.Value - balances[balance.Key]))
            .Where(change => change.Amount != 0).ToList();
        if (changes.Count == 0) return result;
        var (pressNumber, shownTexts) = _sentCalls[id];
        if (result.Error != null || (result.Reply as FunctionReply)?.GetRefusalReason() != null)
            ReportFault("A refused call has changed what the player owns");
        if (!_effectiveCalls.Add(id)) ReportFault("A repeated call has changed what the player owns again");
        var prices = changes.FindAll(change => change.Amount < 0);
        if (prices.Count > 0 && !_payments.Add((call, pressNumber)))
            ReportFault("The player has paid twice for one press");
        // Speeding up work gets cheaper while the call is under way, because less time is left.
        var maxPriceDrop = call is ExecuteFunctionRequest { Function: var function } && function.Contains("_Rush")
            ? 2
            : 0;
        if (prices.Exists(price => !Enumerable.Range(-price.Amount, maxPriceDrop + 1)
            .Any(amount => GameInvariants.Amount(price.Icon, amount).IsMatch(shownTexts))))
            ReportFault("The player has paid a price that he hasn't seen");
        return result;

        void ReportFault(string message) => Fault ??= $"{message}: {string.Join(", ", changes)} for {call}";
    }
}

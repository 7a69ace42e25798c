using Career;

/// <summary>Several questions about boards that are answered as one.</summary>
public sealed class BoardRequests
{
    private int _openRequests;
    private bool _hasFailed;
    private Action<bool>? _onAnswered;

    public bool isRunning => _openRequests > 0;

    /// <param name="onAnswered">Called once, after the last answer, with whether all of them came.</param>
    public void Begin(Action<bool>? onAnswered) => (_onAnswered, _hasFailed) = (onAnswered, false);

    /// <summary>
    /// Sends a request, and repeats it once if it fails, so that one lost answer leaves no
    /// board empty. After a longer outage, the page that shows the board has to begin again.
    /// </summary>
    public void Ask(BackendRequest<LeaderboardReply> request, Action<LeaderboardReply> take, bool again = true)
    {
        _openRequests++;
        PlayFabUtils.SendRequest(request, reply =>
        {
            take(reply);
            Close();
        }, _ =>
        {
            if (again) Ask(request, take, again: false);
            else _hasFailed = true;
            Close();
        });
    }

    private void Close()
    {
        if (--_openRequests > 0) return;
        (var onAnswered, _onAnswered) = (_onAnswered, null);
        onAnswered?.Invoke(!_hasFailed);
    }
}

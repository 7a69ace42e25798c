using Career;

/// <summary>Several leaderboard requests with a single callback, after the last reply.</summary>
public sealed class BoardRequests
{
    private int _openRequests;
    private bool _hasFailed;
    private Action<bool>? _onAnswered;

    public bool isRunning => _openRequests > 0;

    /// <param name="onAnswered">Called once, after the last reply, with whether all requests succeeded.</param>
    public void Begin(Action<bool>? onAnswered) => (_onAnswered, _hasFailed) = (onAnswered, false);

    /// <summary>
    /// Sends a request, and repeats it once if it fails, so that one lost reply leaves no leaderboard
    /// empty. After a longer outage, the page that shows the leaderboard has to request it again.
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

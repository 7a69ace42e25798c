using Career;

/// <summary>Several leaderboard requests with a single callback, after the last reply.</summary>
public sealed class LeaderboardRequests
{
    private int _openRequestCount;
    private bool _hasFailed;
    private Action<bool>? _onCompleted;

    public bool isRunning => _openRequestCount > 0;

    /// <param name="onCompleted">Called once, after the last reply, with whether all requests succeeded.</param>
    public void StartBatch(Action<bool>? onCompleted)
    {
        _onCompleted = onCompleted;
        _hasFailed = false;
    }

    /// <summary>
    /// Sends a request, and repeats it once if it fails, so that one lost reply leaves no leaderboard
    /// empty. After a longer outage, the page that shows the leaderboard has to request it again.
    /// </summary>
    public void SendWithRetry(BackendRequest<LeaderboardReply> request, Action<LeaderboardReply> onReply,
        bool again = true)
    {
        _openRequestCount++;
        PlayFabUtils.SendRequest(request, reply =>
        {
            onReply(reply);
            Close();
        }, _ =>
        {
            if (again)
                SendWithRetry(request, onReply, again: false);
            else
                _hasFailed = true;
            Close();
        });
    }

    private void Close()
    {
        if (--_openRequestCount > 0) return;
        (var onCompleted, _onCompleted) = (_onCompleted, null);
        onCompleted?.Invoke(!_hasFailed);
    }
}

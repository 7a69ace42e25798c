using Career;
using Engine;

namespace Tests;

/// <summary>
/// How the game calls the backend: in order, not too often, and
/// without handling replies that were meant for an earlier game.
/// </summary>
public sealed class BackendCallTests : IDisposable
{
    private readonly World _world = new();
    private readonly RecordingBackend _backend = new();

    public BackendCallTests()
    {
        Services.Current = new Services(new(), 1) { Backend = _backend };
        Localisation.Start();
    }

    public void Dispose() => _world.Dispose();

    private void RunSeconds(float seconds)
    {
        for (var i = 0; i < seconds * 10; i++)
        {
            _world.RunFrame(.1f);
            _backend.Update();
            PlayFabUtils.ProcessQueuedCloudScriptRequests();
        }
    }

    private static void CallFunction(string name, PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal,
        Action<FunctionReply>? onDone = null) =>
        PlayFabUtils.ExecuteCloudScript(name, null, onDone, priority: priority);

    [Fact]
    public void At_most_seven_calls_are_sent_in_fifteen_seconds_but_urgent_ones_are_sent_at_once()
    {
        for (var i = 1; i <= 7; i++) CallFunction($"{i}");
        CallFunction("low", PlayFabUtils.Priority.Low);
        CallFunction("8");
        CallFunction("high", PlayFabUtils.Priority.High);
        // The game sends a call only after the reply to the previous
        // one, because a later call could otherwise overtake it.
        Assert.Equal(["1"], _backend.ReceivedCalls);
        _backend.Update();
        Assert.Equal(["1", "2", "3", "4", "5", "6", "7", "high"], _backend.ReceivedCalls);
        RunSeconds(14.5f);
        Assert.Equal(8, _backend.ReceivedCalls.Count);
        RunSeconds(1);
        Assert.Equal(["8", "low"], _backend.ReceivedCalls.Skip(8));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void When_the_game_ends_all_waiting_calls_except_those_of_low_priority_are_sent(bool isBackendResponding)
    {
        for (var i = 1; i <= 9; i++) CallFunction($"{i}");
        CallFunction("low", PlayFabUtils.Priority.Low);
        // When the game ends, it sends all remaining calls except
        // those of low priority, in the order in which they were made.
        _world.Quit();
        PlayFabUtils.FlushQueuedRequests();
        Assert.Equal(["1"], _backend.ReceivedCalls);
        if (isBackendResponding)
            _backend.Update();
        // If no reply comes within a second, the game sends the remaining calls without waiting for it.
        else
            _world.RunFrame(1.1f);
        for (var frame = 0; frame < 9; frame++) Assert.Equal(isBackendResponding, PlayFabUtils.SendRemainingRequests());
        Assert.Equal(Enumerable.Range(1, 9).Select(i => $"{i}"), _backend.ReceivedCalls);
    }

    /// <summary>
    /// The changes from before a restart are sent one after the other, and the new login waits for them.
    /// This also holds for a sign-out: if it came later, the game would show a career that it can't open again.
    /// </summary>
    [Fact]
    public void A_restarted_game_first_sends_the_earlier_changes_in_order_and_then_logs_in()
    {
        var replyCount = 0;
        for (var i = 1; i <= 9; i++) CallFunction($"{i}", onDone: _ => replyCount++);
        PlayFabUtils.FlushQueuedRequests();
        PlayFabUtils.SendRequest(new UnlinkIdentityRequest("sign-out"), _ => replyCount++);
        PlayFabUtils.SendRequest(new LoginRequest("another-career"), _ => replyCount++);
        PlayFabUtils.DetachRequestsFromGame();
        PlayFabUtils.SendRequest(new LoginRequest("this-machine"), _ => replyCount++);
        Assert.Equal(["1"], _backend.ReceivedCalls);
        RunSeconds(.3f);
        Assert.Equal([.. Enumerable.Range(1, 9).Select(i => $"{i}"), "sign-out", "this-machine"],
            _backend.ReceivedCalls);
        Assert.Equal(1, replyCount);
    }

    [Fact]
    public void Changes_that_wait_behind_a_login_are_not_made_to_the_career_that_it_opens()
    {
        PlayFabUtils.SendRequest(new LoginRequest("another-career"), _ => { });
        CallFunction("change to the previous career");
        RunSeconds(.3f);
        Assert.Equal(["another-career"], _backend.ReceivedCalls);
    }

    [Theory]
    [InlineData("""{"errorDetails":"No money"}""", "No money")]
    [InlineData("""{"PT":5}""", null)]
    [InlineData("true", null)]
    [InlineData("[1,2]", null)]
    [InlineData(null, "No Function Result")]
    public void Refusals_are_distinguished_from_results(string? result, string? message) =>
        Assert.Equal(message, PlayFabUtils.GetErrorMessage(new() { FunctionResult = result }));

    [Theory]
    [InlineData("2024.1.0", false, false)]
    [InlineData("2024.2.0", true, false)]
    [InlineData("2023.9.0", false, true)]
    [InlineData("1.5", false, true)]
    public void Versions_are_compared_by_year_and_number(string version, bool isNewerThanGame, bool isOlderThanGame)
    {
        Services.Current.BackendCallTracker.mStoredAppFullVersion = "2024.1.7";
        Assert.Equal((isNewerThanGame, isOlderThanGame),
            (PlayFabUtils.IsVersionYounger(version), PlayFabUtils.IsVersionOlder(version)));
    }

    /// <summary>A backend that records each call and grants it.</summary>
    private sealed class RecordingBackend : IGameBackend
    {
        private readonly Queue<Action> _pendingReplies = [];
        public readonly List<string> ReceivedCalls = [];

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
            var (name, reply) = request switch
            {
                LoginRequest login => (login.DeviceId, (object)new LoginReply()),
                UnlinkIdentityRequest signOut => (signOut.Identity, new EmptyReply()),
                _ => (((ExecuteFunctionRequest)(object)request).Function, new FunctionReply { FunctionResult = "{}" }),
            };
            ReceivedCalls.Add(name);
            _pendingReplies.Enqueue(() => onReply((TReply)reply));
        }

        public void Update()
        {
            while (_pendingReplies.TryDequeue(out var sendReply)) sendReply();
        }

        public void EndLoginSession() => _pendingReplies.Clear();
        public void Dispose() { }
    }
}

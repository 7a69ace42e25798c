using Career;
using Engine;

namespace Tests;

/// <summary>
/// How the game calls the backend: in order, not too often, and
/// without handling replies that were meant for an earlier game.
/// </summary>
public sealed class CallTests : IDisposable
{
    private readonly World _world = new();
    private readonly RecordingBackend _backend = new();

    public CallTests()
    {
        Services.Current = new Services(new(), 1) { Backend = _backend };
        Localisation.Start();
    }

    public void Dispose() => _world.Dispose();

    private void RunSeconds(float seconds)
    {
        for (var i = 0; i < seconds * 10; i++)
        {
            _world.Frame(.1f);
            _backend.Update();
            PlayFabUtils.ProcessQueuedCloudScriptRequests();
        }
    }

    private static void Call(string name, PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, Action<FunctionReply>? onDone = null) =>
        PlayFabUtils.ExecuteCloudScript(name, null, onDone, priority: priority);

    [Fact]
    public void Seven_calls_leave_in_fifteen_seconds_and_urgent_ones_at_once()
    {
        for (var i = 1; i <= 7; i++) Call($"{i}");
        Call("low", PlayFabUtils.Priority.Low);
        Call("8");
        Call("high", PlayFabUtils.Priority.High);
        // The game sends a call only after the reply to the previous
        // one, because a later call could otherwise overtake it.
        Assert.Equal(["1"], _backend.Heard);
        _backend.Update();
        Assert.Equal(["1", "2", "3", "4", "5", "6", "7", "high"], _backend.Heard);
        RunSeconds(14.5f);
        Assert.Equal(8, _backend.Heard.Count);
        RunSeconds(1);
        Assert.Equal(["8", "low"], _backend.Heard.Skip(8));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_game_that_ends_sends_what_matters_and_drops_the_rest(bool isAnswered)
    {
        for (var i = 1; i <= 9; i++) Call($"{i}");
        Call("low", PlayFabUtils.Priority.Low);
        // When the game ends, it sends all remaining calls but those of low priority. They stay in order, because the last choice counts.
        _world.Quit();
        PlayFabUtils.FlushQueuedRequests();
        Assert.Equal(["1"], _backend.Heard);
        if (isAnswered) _backend.Update();
        // A reply may never come.
        else _world.Frame(1.1f);
        Assert.Equal(isAnswered, PlayFabUtils.Finish());
        Assert.Equal(Enumerable.Range(1, 9).Select(i => $"{i}"), _backend.Heard);
    }

    [Fact]
    public void Answers_to_an_earlier_game_are_dropped()
    {
        var answers = 0;
        Call("old", onDone: _ => answers++);
        PlayFabUtils.ClearQueuedRequests();
        Call("new", onDone: _ => answers++);
        RunSeconds(.3f);
        Assert.Equal(1, answers);
    }

    [Theory]
    [InlineData("""{"errorDetails":"No money"}""", "No money")]
    [InlineData("""{"PT":5}""", null)]
    [InlineData("true", null)]
    [InlineData("[1,2]", null)]
    [InlineData(null, "No Function Result")]
    public void A_refusal_is_told_from_a_result(string? result, string? message) =>
        Assert.Equal(message, PlayFabUtils.GetErrorMessage(new() { FunctionResult = result }));

    [Theory]
    [InlineData("2024.1.0", false, false)]
    [InlineData("2024.2.0", true, false)]
    [InlineData("2023.9.0", false, true)]
    [InlineData("1.5", false, true)]
    public void Versions_are_compared_by_year_and_number(string version, bool younger, bool older)
    {
        Services.Current.BackendCalls.mStoredAppFullVersion = "2024.1.7";
        Assert.Equal((younger, older), (PlayFabUtils.IsVersionYounger(version), PlayFabUtils.IsVersionOlder(version)));
    }

    /// <summary>A backend that records each call and grants it.</summary>
    private sealed class RecordingBackend : IGameBackend
    {
        private readonly Queue<Action> _answers = [];
        public readonly List<string> Heard = [];

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class
        {
            Heard.Add(((ExecuteFunctionRequest)(object)request).Function);
            _answers.Enqueue(() => onReply((TReply)(object)new FunctionReply { FunctionResult = "{}" }));
        }

        public void Update()
        {
            while (_answers.TryDequeue(out var answer)) answer();
        }

        public void ForgetSession() => _answers.Clear();
        public void Dispose() { }
    }
}

using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>Thrown when a server function refuses a call. The message gives the reason.</summary>
public sealed class CallRefusedException(string function, string? reason) : Exception($"{function}: {reason}");

public static class ReplyExtensions
{
    /// <summary>Returns the result of a server function. Throws an exception if the function refused.</summary>
    public static string GetResultOrThrow(this FunctionReply reply) =>
        reply.FunctionResult is { } result && reply.GetRefusalReason() is not { }
            ? result
            : throw new CallRefusedException(reply.FunctionName, reply.GetRefusalReason() ?? reply.Error?.StackTrace);
}

/// <summary>
/// Plays on a service without starting a game. Like the game, repeats an unanswered call with the same ID until
/// there is a reply. If several services share a database, sends its calls to each of them in turn.
/// </summary>
public sealed class HeadlessPlayer(string deviceId, params BackendServiceClient[] services)
{
    /// <summary>
    /// The number of attempts after which a call fails. They take at least eight
    /// minutes, so that a test doesn't fail just because the machine is busy.
    /// </summary>
    public const int MaxCallAttempts = 10_000;

    private string? _loginTicket;
    private int _callCount;
    private string[] _driversWithoutContract = [];

    public string PlayerId { get; private set; } = "";

    public int RepeatedCallCount { get; private set; }

    public async Task<LoginReply> LogIn()
    {
        var reply = await SendRequest(new LoginRequest(deviceId));
        PlayerId = reply.PlayerId;
        return reply;
    }

    public async Task<TReply> SendRequest<TReply>(BackendRequest<TReply> request) where TReply : class
    {
        for (var attempt = 0;; attempt++)
        {
            var result = await services[_callCount++ % services.Length]
                .Send(request, request is LoginRequest ? null : _loginTicket);
            if (request is LoginRequest && result.LoginTicket != null) _loginTicket = result.LoginTicket;
            if (result.Reply != null) return result.Reply;
            if (!BackendErrorCode.IsTransient(result.Error!.Code) || attempt > MaxCallAttempts)
                throw new CallRefusedException(request.GetType().Name, result.Error.ToString());
            RepeatedCallCount++;
            await Task.Delay(50);
        }
    }

    public async Task<T> Call<T>(Func<IServerFunctions, T> function) =>
        Json.Read<T>(await CallAndGetResult(server => function(server)));

    public Task Call(Action<IServerFunctions> function) => CallAndGetResult(function);

    private async Task<string> CallAndGetResult(Action<IServerFunctions> function)
    {
        var reply = await SendRequest(ServerRequestBuilder.FromCall(function).ToRequest(Guid.NewGuid().ToString("N")));
        return reply.GetResultOrThrow();
    }

    /// <summary>Plays a whole race: pays the entry fee, sends the result and collects the prizes.</summary>
    public async Task<PostRaceProcessingResult> Race(int first = 5, int second = 9)
    {
        foreach (var driver in _driversWithoutContract)
            await Call(server => server.Driver_RenewContract(new() { DriverID = driver }));
        while ((await Call(server => server.Championship_PayForRace(new() { GameMode = 1 }))).RaceStillOn > 0)
            await Task.Delay(20);
        await Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        await Call(server =>
            server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(Result(PlayerId, first, second)) }));
        var postRaceResult = await Call(server => server.PostRace_ProcessResults());
        _driversWithoutContract =
        [
            .. postRaceResult.TicksResult.driverContracts.Where(driver => driver.contract < 1)
                .Select(driver => driver.ID)
        ];
        return postRaceResult;
    }

    /// <summary>
    /// Creates the result of a race of ten teams. The player's cars finish in the
    /// given places, all other cars in the order of their teams.
    /// </summary>
    public static PlayfabPlayerResults Result(string player, int first, int second)
    {
        var free = new Queue<int>(Enumerable.Range(1, 20).Except([first, second]));
        return new()
        {
            GM = 1, Results =
            [
                .. Enumerable.Range(0, 10).Select(team => new PlayfabPlayerResults.TeamResults
                {
                    ID = team == 0 ? player : ComputerTeams.Id(0, team),
                    D1Pos = team == 0 ? first : free.Dequeue(),
                    D2Pos = team == 0 ? second : free.Dequeue(),
                    Q1 = (short)(2 * team + 1),
                    Q2 = (short)(2 * team + 2),
                    R = ComputerTeams.Id(0, 1),
                })
            ],
        };
    }
}

public static class CareerServerTestExtensions
{
    /// <summary>Gives a player enough money, and long enough contracts, for the whole test.</summary>
    public static void MakeRich(this GameServer server, string player) => server.RunAs(player, call =>
    {
        call.Player[CurrencyType.Money] = call.Player[CurrencyType.Tokens] = 1_000_000;
        foreach (var driverSlot in call.CurrentTeam.Drivers)
            call.Driver(driverSlot.ItemId).State.ContractRaceCount = 1_000_000;
    });
}

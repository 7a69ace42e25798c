using System.Reflection;

namespace Career;

/// <summary>
/// All server functions. Each is declared once, in the interface of its subject. The backend implements it in a class
/// of the same name, and the game calls it with <c>BackendClient.Send</c>. Add interfaces for new subjects here.
/// </summary>
public interface IServerFunctions : IAccountFunctions, IAdvertFunctions, ILeaderboardFunctions, ICarFunctions,
    IChampionshipFunctions, ICosmeticItemFunctions,
    ICustomBuiltEngineFunctions, IDilemmaFunctions, IDriverFunctions, IEngineUpgradeFunctions, IWeeklyEventFunctions,
    IFactoryFunctions, IFriendFunctions,
    IGoverningBodyFunctions, IFriendGroupFunctions, ICarPartFunctions, IPostRaceFunctions, IRaceEntryFunctions,
    IRaceFunctions, IRewardFunctions,
    ISeasonPassFunctions, IShopFunctions, ISponsorFunctions, IEngineerHiringFunctions, ITeamFunctions,
    ITournamentFunctions, ITutorialFunctions;

/// <summary>Sets the name of a server function in requests, if it differs from the method's name.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class WireNameAttribute(string name) : Attribute
{
    public string Name => name;
}

/// <summary>Records a call of a server function, so that it can be sent to the backend.</summary>
public class ServerRequestBuilder : DispatchProxy
{
    public const string Version = "_2024.1.0";

    /// <summary>The function's name in the request.</summary>
    public string FunctionName { get; private set; } = "";
    public RequestBase Request { get; private set; } = null!;

    /// <param name="call">
    /// Calls one server function, as in <c>server => server.Driver_RenewContract(new() { DriverID = id })</c>.
    /// </param>
    public static ServerRequestBuilder FromCall(Action<IServerFunctions> call)
    {
        var recorder = Create<IServerFunctions, ServerRequestBuilder>();
        call(recorder);
        return (ServerRequestBuilder)(object)recorder;
    }

    public static string GetWireName(MethodInfo function) =>
        (function.GetCustomAttribute<WireNameAttribute>()?.Name ?? function.Name) + Version;

    protected override object? Invoke(MethodInfo? function, object?[]? arguments)
    {
        FunctionName = GetWireName(function!);
        Request = arguments is [RequestBase request] ? request : new();
        return function!.ReturnType is { IsValueType: true } type && type != typeof(void)
            ? Activator.CreateInstance(type)
            : null;
    }

    public ExecuteFunctionRequest ToRequest(string? callId = null) =>
        new(FunctionName, VLTShared.Json.Write<object>(Request), callId);
}

using System.Reflection;
using Career;

namespace Backend;

/// <summary>All server functions by their names on the wire, each with the class that carries it out.</summary>
public static class FunctionTable
{
    public sealed record Entry(string Name, Type? Request, Func<ServerCall, object?[], object?> Run)
    {
        public object? Execute(ServerCall call, string argumentJson) =>
            Run(call, Request == null ? [] : [Wish.Read(argumentJson is "" or "null" ? "{}" : argumentJson, Request)]);
    }

    public static readonly IReadOnlyDictionary<string, Entry> All = typeof(IServerFunctions).GetInterfaces().SelectMany(Find).ToDictionary(entry => entry.Name);

    private static Type[] Classes =>
    [
        typeof(AccountFunctions), typeof(AdvertFunctions), typeof(BoardFunctions), typeof(CarFunctions), typeof(ChampionshipFunctions), typeof(CosmeticFunctions),
        typeof(CustomEngineFunctions), typeof(DilemmaFunctions), typeof(DriverFunctions), typeof(EngineFunctions), typeof(EventFunctions), typeof(FactoryFunctions),
        typeof(FriendFunctions), typeof(GoverningBodyFunctions), typeof(GroupFunctions), typeof(PartsFunctions), typeof(PostRaceFunctions), typeof(RaceEntryFunctions),
        typeof(RaceFunctions), typeof(RewardFunctions), typeof(SeasonPassFunctions), typeof(ShopFunctions), typeof(SponsorFunctions), typeof(StaffFunctions),
        typeof(TeamFunctions), typeof(TournamentFunctions), typeof(TutorialFunctions),
    ];

    private static IEnumerable<Entry> Find(Type subject)
    {
        var handler = Array.Find(Classes, subject.IsAssignableFrom) ?? throw new NotImplementedException($"No class in {nameof(FunctionTable)} carries out {subject.Name}.");
        return subject.GetMethods().Select(function => new Entry(FunctionCall.NameOf(function), function.GetParameters().FirstOrDefault()?.ParameterType,
            (call, request) => function.Invoke(Activator.CreateInstance(handler, call), BindingFlags.DoNotWrapExceptions, null, request, null)));
    }
}

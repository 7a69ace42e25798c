using Career;

namespace Backend;

/// <summary>The types of all requests by their names, which are also their paths on the service.</summary>
public static class RequestTypes
{
    public static readonly IReadOnlyDictionary<string, Type> ByName = typeof(IGameBackend).Assembly.GetTypes()
        .Where(type => !type.IsAbstract && type.BaseType is { IsGenericType: true } parent
            && parent.GetGenericTypeDefinition() == typeof(BackendRequest<>))
        .ToDictionary(type => type.Name);
}

using Career;

namespace Backend;

/// <summary>All requests by the name under which they travel.</summary>
public static class BackendWire
{
    public static readonly IReadOnlyDictionary<string, Type> Requests = typeof(IGameBackend).Assembly.GetTypes()
        .Where(type => !type.IsAbstract && type.BaseType is { IsGenericType: true } parent
            && parent.GetGenericTypeDefinition() == typeof(BackendRequest<>))
        .ToDictionary(type => type.Name);
}

using Career;

namespace Backend;

/// <summary>The types of all requests by their names, which are also their paths on the service.</summary>
public static class RequestTypes
{
    public static readonly IReadOnlyDictionary<string, Type> ByName = typeof(IGameBackend).Assembly.GetTypes()
        .Where(type => !type.IsAbstract && IsRequest(type))
        .ToDictionary(type => type.Name);

    private static bool IsRequest(Type type) =>
        type.BaseType is { } parent && (IsRequest(parent)
            || (parent.IsGenericType && parent.GetGenericTypeDefinition() == typeof(BackendRequest<>)));
}

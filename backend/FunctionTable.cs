using System.Reflection;
using Career;
using VLTShared;

namespace Backend;

/// <summary>All server functions by name, found by their attribute.</summary>
public static class FunctionTable
{
    public sealed record Entry(string Name, Type? Request, Func<ServerCall, object?, object?> Run)
    {
        public object? Execute(ServerCall call, string argumentJson) =>
            Run(call, Request == null ? null : Wish.Read(argumentJson is "" or "null" ? "{}" : argumentJson, Request));
    }

    public static readonly IReadOnlyDictionary<string, Entry> All = Find().ToDictionary(entry => entry.Name);

    private static IEnumerable<Entry> Find()
    {
        foreach (var type in typeof(FunctionTable).Assembly.GetTypes())
            foreach (var method in type.GetMethods(BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic))
                foreach (var function in method.GetCustomAttributes<ServerFunctionAttribute>())
                    yield return new(function.Name, method.GetParameters().ElementAtOrDefault(1)?.ParameterType, Caller(method));
    }

    private static Func<ServerCall, object?, object?> Caller(MethodInfo method)
    {
        var takesRequest = method.GetParameters().Length > 1;
        return (call, request) =>
        {
            try
            {
                return method.Invoke(null, takesRequest ? [call, request] : [call]);
            }
            catch (TargetInvocationException error) when (error.InnerException != null)
            {
                System.Runtime.ExceptionServices.ExceptionDispatchInfo.Throw(error.InnerException);
                throw;
            }
        };
    }
}

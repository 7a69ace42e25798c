/*
 * Builds a table by reflection, with one entry for each method of the interfaces that
 * IServerFunctions inherits. Execute parses the JSON argument, then invokes the method on a
 * handler created for that call alone.
 */
using System.Reflection;
using Career;

namespace Backend;

/// <summary>
/// All server functions by the names that requests use. The class that implements them is named like their interface, without the I.
/// </summary>
public static class FunctionTable
{
    public sealed record Entry(string Name, Type? Request, Func<ServerCall, object?[], object?> Run)
    {
        public object? Execute(ServerCall call, string argumentJson)
        {
            // Without an argument, an empty object is read, so that race can be taken from it even
            // for functions without a parameter.
            var request = (RequestBase)RequestReader.Read(argumentJson is "" or "null" ? "{}" : argumentJson, Request ?? typeof(RequestBase));
            call.Race = request.race;
            return Run(call, Request == null ? [] : [request]);
        }
    }

    /// <summary>
    /// Two functions with the same name make ToDictionary throw.
    /// </summary>
    public static readonly IReadOnlyDictionary<string, Entry> All = typeof(IServerFunctions).GetInterfaces().SelectMany(Find).ToDictionary(entry => entry.Name);

    private static IEnumerable<Entry> Find(Type subject)
    {
        var handler = typeof(FunctionTable).Assembly.GetType($"{nameof(Backend)}.{subject.Name[1..]}") ?? throw new NotImplementedException($"There is no class {subject.Name[1..]}.");
        // DoNotWrapExceptions lets a RefusedException reach its own catch instead of arriving as a
        // TargetInvocationException.
        return subject.GetMethods().Select(function => new Entry(FunctionCall.NameOf(function), function.GetParameters().FirstOrDefault()?.ParameterType,
            (call, request) => function.Invoke(Activator.CreateInstance(handler, call), BindingFlags.DoNotWrapExceptions, null, request, null)));
    }
}

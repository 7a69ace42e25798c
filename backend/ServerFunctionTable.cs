using System.Reflection;
using Career;

namespace Backend;

/// <summary>
/// All server functions, by the names that requests use. The functions of an interface are
/// implemented by the class of the same name without the I: those of IShopFunctions by ShopFunctions.
/// </summary>
public static class ServerFunctionTable
{
    public sealed record ServerFunction(string Name, Type? Request, Func<ServerFunctionCall, object?[], object?> Run)
    {
        public object? Execute(ServerFunctionCall call, string argumentJson)
        {
            var request = (RequestBase)RequestReader.Read(argumentJson is "" or "null" ? "{}" : argumentJson,
                Request ?? typeof(RequestBase));
            call.Race = request.race;
            return Run(call, Request == null ? [] : [request]);
        }
    }

    public static readonly IReadOnlyDictionary<string, ServerFunction> All = typeof(IServerFunctions).GetInterfaces()
        .SelectMany(FindFunctions).ToDictionary(entry => entry.Name);

    private static IEnumerable<ServerFunction> FindFunctions(Type subject)
    {
        var handler = typeof(ServerFunctionTable).Assembly.GetType($"{nameof(Backend)}.{subject.Name[1..]}")
            ?? throw new NotImplementedException($"There is no class {subject.Name[1..]}.");
        return subject.GetMethods().Select(function => new ServerFunction(ServerRequestBuilder.GetWireName(function),
            function.GetParameters().FirstOrDefault()?.ParameterType,
            (call, request) => function.Invoke(Activator.CreateInstance(handler, call),
                BindingFlags.DoNotWrapExceptions, null, request, null)));
    }
}

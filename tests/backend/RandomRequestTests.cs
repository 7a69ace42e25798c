/*
 * Sends 2000 randomly chosen server functions with randomly built arguments to a well-equipped
 * test career and collects the answers that count as faults. CreateRandomValue builds each
 * argument by reflection from the function's request type, mixing plausible values with nulls,
 * limits and negative numbers. Faults are gathered during the loop and reported together at the
 * end. Afterwards the balances must be in range, and a restarted server must still be able to use
 * the team.
 */
using System.Reflection;
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// Sends any request in any order, as a changed game could. The server must grant or refuse each one.
/// </summary>
public class RandomRequestTests
{
    [Theory]
    [InlineData(1)]
    [InlineData(6)]
    public void Random_requests_break_neither_the_server_nor_the_team(int series)
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            var championship = account.Content.Series(series)!.Championships[0];
            // The account starts in the first championship of the given series with money,
            // materials, cards and experience, so that many requests can be granted and change the
            // team, rather than being refused for want of means.
            account.CareerProgress.Series = series;
            account.CareerProgress.Championship = championship;
            account.CareerProgress.ChampInterview = championship;
            account.Player[CurrencyType.Money] = account.Player[CurrencyType.Tokens] = 100_000;
            for (var i = 0; i < 9; i++) account.Materials.DevItems[i] = 1000;
            account.GiveUnlockedCards();
            foreach (var driver in NewAccount.Drivers) account.Driver(driver).State.XP = 5000;
        });
        var random = new Dice("wishes", series);
        // Identifiers that exist are mixed with texts that don't fit, such as an empty one. EC0
        // stands twice and so has two places in the draw. The last entries are up to seven items
        // which the player really owns.
        string[] possibleTexts =
        [
            "DC18", "DC40", "DC25", "MC4", "MC20", "EC0", "EC0", career.Login.PlayerId, ComputerTeams.Id(series, 1),
            "money_0_small", "1", "x", "", "[]",
            .. career.SendRequest(new GetInventoryRequest()).Inventory.Take(7).Select(item => item.ItemInstanceId)
        ];
        // Resetting the progress would throw away the prepared account in the middle of the run.
        // The name is taken from a typed call, so the compiler notices if the function is renamed.
        var functions = ServerFunctionTable.All.Values.Where(function =>
            function.Name != ServerRequestBuilder.FromCall(server => server.ResetProgress()).FunctionName).ToArray();

        // Keyed by function name, so the report holds the first fault of each function and not
        // hundreds of repetitions.
        var faults = new Dictionary<string, string>();
        for (var requestNumber = 0; requestNumber < 2000; requestNumber++)
        {
            var function = functions[random.Next(functions.Length)];
            // A function without a request type gets an empty object. Depth 0 rules out the random
            // null for the request itself.
            var argument = function.Request == null ? "{}" : Json.Write(CreateRandomValue(function.Request, 0)!);
            FunctionReply? reply = null;
            BackendError? failure = null;
            // The result arrives through one of the two callbacks. Both variables are new in each
            // round, so an earlier answer can't be mistaken for this one.
            career.Backend.Send(new ExecuteFunctionRequest(function.Name, argument),
                functionReply => reply = functionReply, error => failure = error);
            career.Backend.Update();
            // Malformed arguments, unknown players and invalid names may
            // cause errors. Any other error is a fault of the server.
            if (reply?.Error is { Error: not "BadArgument" } || failure is
                {
                    Code: not (BackendErrorCode.AccountNotFound or BackendErrorCode.InvalidName
                    or BackendErrorCode.NameMixesAlphabets)
                })
                faults.TryAdd(function.Name, $"{function.Name} {argument}\n{failure}{career.Log[^1]}");
            // Clearing the log after each request ties the last entry quoted in a fault to the
            // request that caused it.
            career.Log.Clear();
            // Every fiftieth request, beginning with the first, moves the clock forward by 0 to
            // 599 minutes, so that things which depend on time run out or fall due between
            // requests.
            if (requestNumber % 50 == 0) career.Clock.ShiftTime(TimeSpan.FromMinutes(random.Next(600)));
        }

        Assert.True(faults.Count == 0, string.Join("\n\n", faults.Values));
        Assert.All(career.Balances.Values, balance => Assert.InRange(balance, 0, int.MaxValue));
        // The restart makes the server work from what it has stored. Paying for a race and reading
        // the team's statistics then show that the random requests left it usable.
        career.RestartServer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        Assert.Single(career.Call(server =>
            server.Servers_GetAllMatchPlayersSimStats(new() { players = [new() { id = career.Login.PlayerId }] })));

        object? CreateRandomValue(Type type, int depth)
        {
            // Nullable types are unwrapped first: 30 percent become null and the others are built
            // like the type inside.
            if (Nullable.GetUnderlyingType(type) is { } underlyingType)
                return random.Chance(30) ? null : CreateRandomValue(underlyingType, depth);
            if (!type.IsValueType && depth > 0 && random.Chance(4)) return null;
            if (type == typeof(string)) return random.Pick(possibleTexts);
            if (type == typeof(bool)) return random.Chance(50);
            // Values from 0 to 7 are taken whether or not the enum defines them, because
            // Enum.ToObject doesn't check.
            if (type.IsEnum) return Enum.ToObject(type, random.Next(8));
            if (type.IsPrimitive)
            {
                // Limits such as int.MaxValue bring out overflows in sums and prices. Bool is a
                // primitive too, but has no such fields, so it must be handled before this block.
                if (random.Chance(8)) return type.GetField(random.Pick(["MinValue", "MaxValue"]))!.GetValue(null);
                // Byte is left out because converting -1 to it throws an OverflowException.
                if (random.Chance(8) && type != typeof(byte)) return Convert.ChangeType(-1, type);
                // Numbers from 0 to 3 are preferred, since they often hit a real index or level.
                // The others reach up to 69.
                return Convert.ChangeType(random.Next(random.Chance(70) ? 4 : 70), type);
            }
            if (type.IsArray || (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>)))
            {
                var element = type.GetElementType() ?? type.GetGenericArguments()[0];
                // The list is filled as an array first, because List<T> can be constructed from
                // one. Length 2 stands twice in the choice, and 0 tests empty lists.
                var items = Array.CreateInstance(element, random.Pick([0, 1, 2, 2, 6, 9]));
                for (var i = 0; i < items.Length; i++) items.SetValue(CreateRandomValue(element, depth + 1), i);
                return type.IsArray ? items : Activator.CreateInstance(type, items);
            }
            // The limit on depth ends types that contain themselves. Simple values are handled
            // above, so the fields of an object at depth 3 still get numbers and texts at depth 4.
            if (depth > 3 || type.GetConstructor([]) == null) return null;
            var createdObject = Activator.CreateInstance(type)!;
            foreach (var field in type.GetFields(BindingFlags.Public | BindingFlags.Instance))
                field.SetValue(createdObject, CreateRandomValue(field.FieldType, depth + 1));
            return createdObject;
        }
    }
}

using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

/// <summary>Thrown when stored data of a player can't be read.</summary>
public sealed class UnreadableRecordException(string player, string dataName, Exception inner)
    : Exception($"{dataName} of player {player} can't be read.", inner)
{
    public string Player => player;
}

/// <summary>
/// Checks whether a player's stored data can still be read as its
/// type. The database's own check doesn't notice damaged contents.
/// </summary>
public static class PlayerRecordValidator
{
    /// <summary>The type of the data under each key. Data under any other key must at least be valid JSON.</summary>
    private static readonly Dictionary<string, Type> TypesByKey =
        ((Type[])[typeof(PlayerDataKeys), typeof(PrivateDataKeys)])
        .SelectMany(list => list.GetFields())
        .Select(field => (PlayerDataKey)field.GetValue(null)!).ToDictionary(key => key.Name, key => key.Type);

    public static bool IsReadable(string key, string value) =>
        IsReadable(TypesByKey.GetValueOrDefault(key, typeof(JsonElement)), value);

    /// <summary>
    /// Whether a text can be read as this type. Use this method for data that
    /// isn't stored under a key: the state of a card, or a player's tags.
    /// </summary>
    public static bool IsReadable(Type type, string? value)
    {
        if (value == null) return true;
        try
        {
            Json.Read(value, type);
            return true;
        }
        catch (Exception error) when (error is JsonException or NotSupportedException or InvalidOperationException)
        {
            return false;
        }
    }
}

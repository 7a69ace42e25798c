using System.Text.Json;
using System.Text.Json.Nodes;

public enum TransmitResponseError
{
    None, FailedToParseResponseFromServer, FailedToTransmit, SenderNotReady, FailedToCreateEventBeforeTransmitting
}

/// <summary>The result of sending a package of events.</summary>
public sealed record TransmitResponse(TransmitResponseError error, ServerResponse? response = null);

/// <summary>A property that the event collector has stored about this player.</summary>
public sealed record UserProperty(string name, string value);

/// <summary>The event collector's reply to a package of events.</summary>
public sealed record ServerResponse(
    string userId,
    IReadOnlyList<UserProperty> contents,
    IReadOnlySet<string> originClientEvents)
{
    public const string EventDispatcherEventName = "tallyhorn_server_response";

    /// <returns>The reply; null if the text isn't a valid reply. Invalid properties are left out.</returns>
    public static ServerResponse? Read(string text, string userId, IReadOnlySet<string> events, TallyhornLogger logger)
    {
        try
        {
            if (JsonNode.Parse(text) is not JsonObject reply) return null;
            var contents = new List<UserProperty>();
            foreach (var item in reply["content"] as JsonArray ?? [])
            {
                if (item is JsonObject one && ReadText(one["type"]) == "user_property"
                    && ReadText(one["name"]) is { Length: > 0 } name && ReadText(one["value"]) is { } value)
                    contents.Add(new(name, value));
                else
                    logger.Warning($"Invalid content format {item}");
            }
            return new(userId, contents, events);
        }
        catch (JsonException)
        {
            return null;
        }

        static string? ReadText(JsonNode? node) =>
            node is JsonValue value && value.TryGetValue(out string? textValue) ? textValue : null;
    }
}

/// <summary>
/// The server that collects usage events replies with facts about the player, such as the day of his first
/// event. This class stores these facts, and passes them on to the listeners of <see cref="EventDispatcher"/>.
/// </summary>
public sealed class ServerContentPersistence(string? folder, TallyhornLogger logger)
{
    private const int MaxFileBytes = 100_000;

    private readonly Dictionary<string, Dictionary<string, string>> _analyticsPropertiesByUser = Load(folder, logger);

    public static string? GetFilePath(string? folder) => folder == null ? null : Path.Combine(folder, "SCP.data");

    public IReadOnlyDictionary<string, string> GetAnalyticsProperties(string userId) =>
        _analyticsPropertiesByUser.GetValueOrDefault(userId) ?? [];

    public void StoreAndNotifySubscribers(ServerResponse response)
    {
        // At the start of a session, the collector sends all properties again, so remove the old ones.
        var hasRemovedOldProperties = response.originClientEvents.Contains("client_init")
            && _analyticsPropertiesByUser.Remove(response.userId);
        if (response.contents.Count == 0 && !hasRemovedOldProperties) return;
        if (!_analyticsPropertiesByUser.TryGetValue(response.userId, out var userProperties))
            _analyticsPropertiesByUser[response.userId] = userProperties = [];
        foreach (var userProperty in response.contents) userProperties[userProperty.name] = userProperty.value;
        Save();
        foreach (var userProperty in response.contents)
            EventDispatcher.GlobalInstance.Publish(ServerResponse.EventDispatcherEventName, userProperty);
    }

    private void Save()
    {
        if (GetFilePath(folder) is not { } file) return;
        try
        {
            File.WriteAllText(file, JsonSerializer.Serialize(_analyticsPropertiesByUser));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            logger.Warning($"Server content list serialization failed: {error.Message}");
        }
    }

    private static Dictionary<string, Dictionary<string, string>> Load(string? folder, TallyhornLogger logger)
    {
        if (GetFilePath(folder) is not { } file || new FileInfo(file) is not { Exists: true, Length: < MaxFileBytes })
            return [];
        try
        {
            return JsonSerializer.Deserialize<Dictionary<string, Dictionary<string, string>>>(File.ReadAllText(file))
                ?? [];
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or JsonException)
        {
            logger.Warning($"Error deserializing Tallyhorn server contents: {error.Message}");
            return [];
        }
    }
}

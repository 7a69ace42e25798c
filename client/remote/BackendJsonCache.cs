/// <summary>A cache of the backend's texts by key, most of them JSON, with typed access.</summary>
public class BackendJsonCache(string name)
{
    private readonly Dictionary<string, string> _texts = new(StringComparer.Ordinal);

    public bool Merge(IReadOnlyDictionary<string, string>? texts)
    {
        if (texts is not { Count: > 0 }) return false;
        foreach (var (key, text) in texts) _texts[key] = text;
        return true;
    }

    /// <summary>
    /// The key that is tried next if the cache doesn't have the given one, for example the same
    /// key with the game's version. By default, this is the given key, so nothing else is tried.
    /// </summary>
    protected virtual string GetFallbackKey(string key) => key;

    private bool TryFindText(string key, out string text) =>
        _texts.TryGetValue(key, out text!) || _texts.TryGetValue(GetFallbackKey(key), out text!);

    public bool HasCachedKey(string inKey) => TryFindText(inKey, out _);

    public string GetCachedKey(string inKey)
    {
        if (TryFindText(inKey, out var text)) return text;
        Debug.Log($"[{name}] GetCachedKey - Key not found - {inKey}");
        return "";
    }

    /// <exception cref="KeyNotFoundException">The key doesn't exist.</exception>
    /// <exception cref="System.Text.Json.JsonException">The value can't be read as this type.</exception>
    public T GetData<T>(string inKey)
    {
        if (!TryFindText(inKey, out var text))
            throw new KeyNotFoundException($"[{name}] GetData - key - {inKey} not found ");
        try
        {
            return Json.Read<T>(text);
        }
        catch (System.Text.Json.JsonException)
        {
            Debug.Log($"[{name}] GetData - Wrong data format - key - {inKey} - data - {text}");
            throw;
        }
    }

    public T GetDataOrDefault<T>(string inKey, T inDefaultValue)
    {
        if (!TryFindText(inKey, out var text))
        {
            Debug.Log($"[{name}] GetDataOrDefault - Key not found - {inKey}");
            return inDefaultValue;
        }
        if (text == "null") return inDefaultValue;
        try
        {
            return Json.Read<T>(text);
        }
        catch (System.Text.Json.JsonException error)
        {
            Debug.Log($"[{name}] GetDataOrDefault - Wrong data format - key - {inKey} - data - {text}");
            OnUnreadableValue(error);
            return inDefaultValue;
        }
    }

    protected virtual void OnUnreadableValue(Exception error) => Debug.Log(error.Message);
}

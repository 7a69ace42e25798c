using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Small settings that are saved between runs. Their file is always replaced
/// as a whole, so that a game that is killed loses only the latest changes.
/// </summary>
public static class Preferences
{
    private static PreferenceStore Store => World.Current.Preferences;

    public static bool Has(string key) => Store.Values.ContainsKey(key);
    public static void Delete(string key) => Store.Remove(key);

    public static int GetInt(string key, int fallback = 0) =>
        int.TryParse(Store.Values.GetValueOrDefault(key), CultureInfo.InvariantCulture, out var value)
            ? value
            : fallback;

    public static string GetText(string key, string fallback = "") => Store.Values.GetValueOrDefault(key, fallback);

    public static void SetInt(string key, int value) => Store.Set(key, value.ToString(CultureInfo.InvariantCulture));
    public static void SetText(string key, string value) => Store.Set(key, value);

    /// <summary>Saves the settings now. Otherwise they are saved shortly after each change and at the end.</summary>
    public static void Save() => Store.Save();

    /// <summary>
    /// Call after deleting private data. Saves twice, so that the data is
    /// also gone from the backup, which is the previous version of the file.
    /// </summary>
    public static void SaveToFileAndBackup()
    {
        Store.Save();
        Store.MarkChanged();
        Store.Save();
    }
}

/// <summary>
/// A setting, declared with the name under which it is stored and its default. Its type is bool or an enum.
/// </summary>
public sealed class Preference<T>(string name, T defaultValue) where T : struct
{
    /// <summary>Saved at once when it changes.</summary>
    public T Value
    {
        get
        {
            var number = Preferences.GetInt(name, Convert.ToInt32(defaultValue));
            return typeof(T) == typeof(bool) ? (T)(object)(number == 1) : (T)(object)number;
        }
        set
        {
            Preferences.SetInt(name, Convert.ToInt32(value));
            Preferences.Save();
        }
    }
}

internal sealed class PreferenceStore
{
    private readonly string? _preferencesFile;
    private double _firstUnsavedChangeTime = -1;

    public readonly Dictionary<string, string> Values = new(StringComparer.Ordinal);

    /// <summary>The settings that this game has changed or removed since it last saved them.</summary>
    private readonly HashSet<string> _changedKeys = new(StringComparer.Ordinal);

    public PreferenceStore(string? folder)
    {
        if (folder == null) return;
        _preferencesFile = Path.Combine(folder, "preferences.json");
        if (!TryRead(_preferencesFile, Values) && !TryRead(_preferencesFile + ".old", Values)
            && File.Exists(_preferencesFile))
            Log.Warning($"{_preferencesFile} can't be read. All settings are reset.");
    }

    private static bool TryRead(string file, Dictionary<string, string> values)
    {
        try
        {
            var savedValues = JsonSerializer.Deserialize<Dictionary<string, string?>>(File.ReadAllText(file));
            if (savedValues == null) return false;
            foreach (var (key, value) in savedValues)
                if (value != null)
                    values[key] = value;
            return true;
        }
        catch (Exception error) when (error is IOException or JsonException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    public void Set(string key, string value)
    {
        if (Values.TryGetValue(key, out var previousValue) && previousValue == value) return;
        Values[key] = value;
        _changedKeys.Add(key);
        MarkChanged();
    }

    public void Remove(string key)
    {
        if (!Values.Remove(key)) return;
        _changedKeys.Add(key);
        MarkChanged();
    }

    public void MarkChanged()
    {
        if (_firstUnsavedChangeTime < 0) _firstUnsavedChangeTime = World.Exists ? Clock.RealTime : 0;
    }

    private static FileStreamOptions CreatePrivateFileOptions()
    {
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        return options;
    }

    public void SaveIfDue(double now)
    {
        if (_firstUnsavedChangeTime >= 0 && now - _firstUnsavedChangeTime > 1) Save();
    }

    public void Save()
    {
        if (_firstUnsavedChangeTime < 0) return;
        _firstUnsavedChangeTime = -1;
        if (_preferencesFile == null) return;
        try
        {
            Directory.CreateDirectory(Path.GetDirectoryName(_preferencesFile)!);
            var next = _preferencesFile + ".new";
            using (var stream = new FileStream(next, CreatePrivateFileOptions()))
            {
                JsonSerializer.Serialize(stream, GetValuesToSave(_preferencesFile));
                stream.Flush(flushToDisk: true);
            }
            if (File.Exists(_preferencesFile))
                File.Replace(next, _preferencesFile, _preferencesFile + ".old");
            else
                File.Move(next, _preferencesFile);
            _changedKeys.Clear();
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.WarningOnce($"The settings cannot be saved: {error.Message}");
            // If saving has failed, try again in a second. There may be no other change that would save the settings.
            MarkChanged();
        }
    }

    /// <summary>
    /// The file's current settings with this game's changes. Another game may have saved settings in the
    /// meantime, because a game on a server can run beside the player's own career, with the same file.
    /// </summary>
    private Dictionary<string, string> GetValuesToSave(string file)
    {
        var values = new Dictionary<string, string>(StringComparer.Ordinal);
        if (!TryRead(file, values)) return Values;
        foreach (var key in _changedKeys)
            if (Values.TryGetValue(key, out var value))
                values[key] = value;
            else
                values.Remove(key);
        return values;
    }
}

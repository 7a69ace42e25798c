using System.Globalization;
using System.Text;

/// <summary>
/// The languages that a device can be set to. Their names are saved in the preferences, so don't rename them.
/// </summary>
public enum DeviceLanguage
{
    Afrikaans, Arabic, Basque, Belarusian, Bulgarian, Catalan, Chinese, Czech, Danish, Dutch, English, Estonian,
    Faroese, Finnish, French, German, Greek, Hebrew, Hungarian, Icelandic, Indonesian, Italian, Japanese, Korean,
    Latvian, Lithuanian, Norwegian, Polish, Portuguese, Romanian, Russian, SerboCroatian, Slovak, Slovenian, Spanish,
    Swedish, Thai, Turkish, Ukrainian, Vietnamese, ChineseSimplified, ChineseTraditional, Unknown,
}

/// <summary>The text key of an enumeration member.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class LocalisationIDAttribute(string id) : Attribute
{
    public readonly string ID = id;
}

/// <summary>
/// The player's language and its texts, and the labels that have to change when he chooses another language.
/// </summary>
public sealed class LocalisationState
{
    public DeviceLanguage Language = DeviceLanguage.English;
    public Dictionary<string, ParsedLocalisationEntry>? TextsByKey;
    public SpecialStringsGenderTable WordGenderTable = new();
    public Action? OnLanguageChange;
    public readonly HashSet<UILocaliseLabel> ActiveLabels = [];
}

public sealed partial class Services
{
    public LocalisationState Localisation { get; } = new();
}

/// <summary>
/// Turns keys into texts in the player's language, for a label, a builder or a string. The texts have been
/// prepared by the build, one file per language. A label shows an unknown key itself, so that it is noticed.
/// </summary>
public static class Localisation
{
    public enum LapTimeFormatting { English, Spanish, Other }

    public const string LapTimeFormatEnglishShort = "0.000", LapTimeFormatEnglishLong = "0:00.000";
    public const string LapTimeFormatSpanishShort = "0,000", LapTimeFormatSpanishLong = "0:00:000";
    public const string LapTimeFormatOtherShort = "0,000", LapTimeFormatOtherLong = "0:00,000";

    /// <summary>The separator between thousands in the player's language.</summary>
    public static char NumberGroupSeparator => numberFormatter.NumberGroupSeparator[0];

    private const string NotTranslatedFormat =
        "<color=#008080ff><b>String in database not yet translated, {0}</b></color>";

    /// <summary>The languages that the player can choose, in the order of the menu.</summary>
    public static readonly IReadOnlyList<DeviceLanguage> supportedLanguages =
    [
        DeviceLanguage.English, DeviceLanguage.French, DeviceLanguage.Italian, DeviceLanguage.German,
        DeviceLanguage.Spanish, DeviceLanguage.Portuguese, DeviceLanguage.Russian,
    ];

    private sealed record LanguageInfo(string ColumnName, string Locale, int Index, string Name);

    private static readonly Dictionary<DeviceLanguage, LanguageInfo> LanguageInfos = new()
    {
        [DeviceLanguage.English] = new("English", "en-gb", 0, "English"),
        [DeviceLanguage.French] = new("French", "fr", 1, "Français"),
        [DeviceLanguage.Italian] = new("Italian", "it", 2, "Italiano"),
        [DeviceLanguage.German] = new("German", "de", 3, "Deutsch"),
        [DeviceLanguage.Spanish] = new("Spanish", "es", 4, "Español"),
        [DeviceLanguage.Catalan] = new("Spanish", "es", 4, "Español"),
        [DeviceLanguage.Portuguese] = new("Brasilian", "pt-br", 5, "Português"),
        [DeviceLanguage.Russian] = new("Russian", "ru", 6, "Русский"),
        [DeviceLanguage.Arabic] = new("English", "en-gb", 0, "عربي"),
        [DeviceLanguage.Japanese] = new("English", "en-gb", 0, "日本語"),
        [DeviceLanguage.Korean] = new("English", "en-gb", 0, "한국어"),
        [DeviceLanguage.Polish] = new("English", "en-gb", 0, "Polski"),
        [DeviceLanguage.Turkish] = new("English", "en-gb", 0, "Türkçe"),
        [DeviceLanguage.ChineseSimplified] = new("English", "en-gb", 0, "简体中文"),
    };

    private static readonly Dictionary<Enum, string> EnumTextKeys = [];

    private static LocalisationState State => Services.Current.Localisation;

    public static DeviceLanguage currentLanguage => State.Language;
    public static SpecialStringsGenderTable genderTable => State.WordGenderTable;
    public static NumberFormatInfo numberFormatter => NumberFormats.ForLanguage(Info(State.Language).ColumnName);
    public static bool UseCommaDecimalSeperator => numberFormatter.NumberDecimalSeparator == ",";

    /// <summary>Raised after the language was changed and its texts were loaded.</summary>
    public static event Action? OnLanguageChange
    {
        add => State.OnLanguageChange += value;
        remove => State.OnLanguageChange -= value;
    }

    /// <summary>
    /// Chooses the language at the start: the one that the player
    /// chose last, otherwise the device's, if the game supports it.
    /// </summary>
    public static void Start()
    {
        if (IsValidLanguage(DeviceLanguages.Current)) State.Language = DeviceLanguages.Current;

        if (Preferences.GetText(PreferenceKeys.Language) is { Length: > 0 } storedLanguage)
        {
            if (Enum.TryParse<DeviceLanguage>(storedLanguage, out var language) && Enum.IsDefined(language))
                State.Language = language;
            else
                Debug.LogWarning($"The stored language \"{storedLanguage}\" is unknown; using {State.Language}.");
        }
        LoadData();
    }

    public static bool IsValidLanguage(DeviceLanguage language) => supportedLanguages.Contains(language);

    public static void LoadData()
    {
        SetDefaultNumberFormat();
        State.WordGenderTable.LoadGenderTableDatabase();
        var column = GetCurrentLanguageColumnName();
        State.TextsByKey = (LoadDownloadedLanguageTexts(column) ?? LoadBuiltInLanguageTexts(column)).entries;
        ProfaneUtility.Load();
    }

    /// <summary>
    /// Makes the number format of the player's language the default. Code that
    /// writes files or data must therefore pass the invariant culture.
    /// </summary>
    private static void SetDefaultNumberFormat()
    {
        var culture = (CultureInfo)CultureInfo.InvariantCulture.Clone();
        culture.NumberFormat = numberFormatter;
        CultureInfo.CurrentCulture = culture;
    }

    /// <summary>
    /// Saves the chosen language on this device and in the player's account.
    /// If <paramref name="load"/> is true, the texts change at once.
    /// </summary>
    public static void SetCurrentLanguage(DeviceLanguage language, bool load)
    {
        Preferences.SetText(PreferenceKeys.Language, language.ToString());
        var isNewLanguage = language != State.Language;
        State.Language = language;
        if (isNewLanguage && load)
        {
            LoadData();
            foreach (var label in State.ActiveLabels) label.RefreshText();
            State.OnLanguageChange?.Invoke();
        }
        SaveLanguageDataOnPlayfab();
    }

    /// <summary>
    /// Saves the language in the player's account. Before the login
    /// this isn't needed, because the login itself sends the language.
    /// </summary>
    public static void SaveLanguageDataOnPlayfab()
    {
        if (Game.IsActive() && Game.instance.userDataManager is { isReady: true })
            BackendClient.Send(server => server.Language_SetPlayerLanguage(new() { language = $"{State.Language}" }));
    }

    public static string GetCurrentLanguageColumnName() => GetLanguageColumnName(currentLanguage);
    public static string GetLanguageColumnName(DeviceLanguage language) => Info(language).ColumnName;
    public static string GetLanguageLocale(DeviceLanguage language) => Info(language).Locale;
    public static int GetLanguageIndex(DeviceLanguage language) => Info(language).Index;
    public static string GetLanguageLocalisation(DeviceLanguage language) => Info(language).Name;

    /// <summary>
    /// The format for lap times and gaps. It is the same in all languages, as on real timing screens.
    /// </summary>
    public static string GetLapTimeFormatting(bool isShort) =>
        isShort ? LapTimeFormatEnglishShort : LapTimeFormatEnglishLong;

    public static bool HasID(string? key) => key != null && State.TextsByKey is { } entries && entries.ContainsKey(key);

    /// <summary>The text of a key. If there is no such key, returns the key itself.</summary>
    public static string GetTextOrKey(string key, object? placeholderSource = null) =>
        HasID(key) ? Localise(key, placeholderSource) : key;

    /// <summary>
    /// Joins a name and its value with a colon, as the player's language writes it: "Level 30: Glasswork".
    /// </summary>
    public static string Pair(string name, string value) => Format(Texts.NameAndValue, name, value);

    /// <summary>Writes the text of a key. If the key is unknown, the key itself is written.</summary>
    public static void Localise(string? key, Label? field, object? placeholderSource = null)
    {
        if (!field.IsAlive() || string.IsNullOrEmpty(key)) return;
        using var wrapper = GameUtility.GlobalStringBuilderPool.GetBuilderSafe();
        if (HasID(key))
            Localise(wrapper.stringBuilder, key, placeholderSource);
        else
            wrapper.stringBuilder.Append(key);
        field.SetText(wrapper.stringBuilder);
    }

    /// <summary>The text of a key; empty for an unknown one.</summary>
    /// <param name="placeholderSource">
    /// A <see cref="StringVariableParser"/> for the placeholders,
    /// or the person or word with whose gender the text agrees.
    /// </param>
    public static string Localise(string? key, object? placeholderSource = null)
    {
        using var wrapper = GameUtility.GlobalStringBuilderPool.GetBuilderSafe();
        Localise(wrapper.stringBuilder, key, placeholderSource);
        return wrapper.stringBuilder.ToString();
    }

    /// <summary>The text of a key, with a number and perhaps a name in its placeholders.</summary>
    public static string Format(string key, int number, string name = "") => Localise(key,
        new StringVariableParser { intValue1 = number, stringValue1 = name });

    public static string Format(string key, int number, int second) =>
        Localise(key, new StringVariableParser { intValue1 = number, intValue2 = second });

    /// <summary>The text of a key, with one or two names in its placeholders.</summary>
    public static string Format(string key, string name, string otherName = "") => Localise(key,
        new StringVariableParser { stringValue1 = name, stringValue2 = otherName });

    /// <summary>Appends the text of a key; nothing for an unknown one.</summary>
    public static void Localise(StringBuilder builder, string? key, object? placeholderSource = null)
    {
        if (string.IsNullOrEmpty(key) || State.TextsByKey is not { } entries
            || !entries.TryGetValue(key, out var entry))
            return;
        var values = placeholderSource as StringVariableParser ?? new() { subject = placeholderSource };
        var genderSource = placeholderSource is null or StringVariableParser
            ? LocalisationUtility.GetObject(entry.genderTarget, values)
            : placeholderSource;
        GetSpecialStringsData(key, SpecialStringsGenderTable.GetGenderText(entry, genderSource), builder, values);
    }

    public static void Localise(Enum value, Label? field, object? placeholderSource = null) =>
        Localise(GetEnumLocalisationID(value), field, placeholderSource);

    public static string Localise(Enum value, object? placeholderSource = null) =>
        Localise(GetEnumLocalisationID(value), placeholderSource);

    public static void Localise(StringBuilder builder, Enum value, object? placeholderSource = null) =>
        Localise(builder, GetEnumLocalisationID(value), placeholderSource);

    public static string GetEnumLocalisationID(Enum value)
    {
        lock (EnumTextKeys)
        {
            if (EnumTextKeys.TryGetValue(value, out var key)) return key;
            key = GameUtility.GetAttribute<LocalisationIDAttribute>(value)?.ID
                ?? $"{value}<size=10> enum not localised </size>";
            EnumTextKeys.Add(value, key);
            return key;
        }
    }

    /// <summary>
    /// Writes a variant of a text and fills in its placeholders. A
    /// placeholder without a value is shown by its name, in teal.
    /// </summary>
    public static void GetSpecialStringsData(string key, ParsedLocText variant, StringBuilder builder,
        StringVariableParser placeholderValues)
    {
        var copiedLength = 0;
        // Work on a copy of the values: inserting a number changes
        // them, but the caller may use them for another text as well.
        placeholderValues = placeholderValues with { };
        foreach (var placeholder in variant.spStrings)
        {
            builder.Append(variant.text, copiedLength, placeholder.index - copiedLength);
            copiedLength = placeholder.index;

            var length = builder.Length;
            LocalisationUtility.GetData(placeholder.spString, builder, placeholderValues);
            if (builder.Length == length)
                builder.Append("<color=#008080ff><b>{").Append(placeholder.spString).Append("}</b></color>");
            else if (currentLanguage == DeviceLanguage.French) ElideFrenchVowel(builder, length);
        }
        builder.Append(variant.text, copiedLength, variant.text.Length - copiedLength);

        if (builder.Length == 0) builder.AppendFormat(CultureInfo.InvariantCulture, NotTranslatedFormat, key);
    }

    /// <summary>
    /// Shortens "de" and "que" before a French name that begins with a vowel: "d’Okembe", "qu’Arrowden".
    /// </summary>
    private static void ElideFrenchVowel(StringBuilder builder, int nameStartIndex)
    {
        if (nameStartIndex < 3 || !"AEIOUÉÈÊÎ".Contains(char.ToUpperInvariant(builder[nameStartIndex]))
            || builder[nameStartIndex - 1] != ' ' || builder[nameStartIndex - 2] != 'e')
            return;
        var previousCharacter = nameStartIndex > 3 ? builder[nameStartIndex - 4] : ' ';
        if (builder[nameStartIndex - 3] is 'd' or 'D'
            ? !char.IsLetter(previousCharacter)
            : builder[nameStartIndex - 3] == 'u' && previousCharacter is 'q' or 'Q')
            builder.Remove(nameStartIndex - 2, 2).Insert(nameStartIndex - 2, '’');
    }

    private static LanguageInfo Info(DeviceLanguage language) =>
        LanguageInfos.GetValueOrDefault(language) ?? LanguageInfos[DeviceLanguage.English];

    /// <summary>
    /// Loads the downloaded texts of a language, which replace those that came with the game; null if there are none.
    /// </summary>
    private static LocalisedLanguageAsset? LoadDownloadedLanguageTexts(string column)
    {
        if (Services.Current.AssetBundles is not { state: AssetBundleManager.State.Finished } bundleManager
            || bundleManager.GetAsset<byte[]>(column, AssetBundleNames.LOCALISATION_DATA) is not { } texts)
            return null;
        try
        {
            using var stream = new MemoryStream(texts);
            return LocalisedLanguageAsset.Read(stream);
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException)
        {
            Debug.LogWarning($"The published texts of {column} cannot be used: {error.Message}");
            return null;
        }
    }

    public static LocalisedLanguageAsset LoadBuiltInLanguageTexts(string column)
    {
        using var stream = typeof(Localisation).Assembly.GetManifestResourceStream($"texts/{column}")
            ?? throw new FileNotFoundException($"The game was built without the texts of {column}.");
        return LocalisedLanguageAsset.Read(stream);
    }
}

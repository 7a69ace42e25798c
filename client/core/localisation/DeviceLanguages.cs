using System.Globalization;

/// <summary>Reads the device's language from the environment variables that desktop programs follow.</summary>
public static class DeviceLanguages
{
    private static readonly string[] EnvironmentVariableNames = ["LC_ALL", "LC_MESSAGES", "LANG"];

    private static readonly Dictionary<string, DeviceLanguage> LanguageCodes = new()
    {
        ["af"] = DeviceLanguage.Afrikaans,
        ["ar"] = DeviceLanguage.Arabic,
        ["eu"] = DeviceLanguage.Basque,
        ["be"] = DeviceLanguage.Belarusian,
        ["bg"] = DeviceLanguage.Bulgarian,
        ["ca"] = DeviceLanguage.Catalan,
        ["zh"] = DeviceLanguage.ChineseSimplified,
        ["cs"] = DeviceLanguage.Czech,
        ["da"] = DeviceLanguage.Danish,
        ["nl"] = DeviceLanguage.Dutch,
        ["en"] = DeviceLanguage.English,
        ["et"] = DeviceLanguage.Estonian,
        ["fo"] = DeviceLanguage.Faroese,
        ["fi"] = DeviceLanguage.Finnish,
        ["fr"] = DeviceLanguage.French,
        ["de"] = DeviceLanguage.German,
        ["el"] = DeviceLanguage.Greek,
        ["he"] = DeviceLanguage.Hebrew,
        ["hu"] = DeviceLanguage.Hungarian,
        ["is"] = DeviceLanguage.Icelandic,
        ["id"] = DeviceLanguage.Indonesian,
        ["it"] = DeviceLanguage.Italian,
        ["ja"] = DeviceLanguage.Japanese,
        ["ko"] = DeviceLanguage.Korean,
        ["lv"] = DeviceLanguage.Latvian,
        ["lt"] = DeviceLanguage.Lithuanian,
        ["nb"] = DeviceLanguage.Norwegian,
        ["nn"] = DeviceLanguage.Norwegian,
        ["no"] = DeviceLanguage.Norwegian,
        ["pl"] = DeviceLanguage.Polish,
        ["pt"] = DeviceLanguage.Portuguese,
        ["ro"] = DeviceLanguage.Romanian,
        ["ru"] = DeviceLanguage.Russian,
        ["hr"] = DeviceLanguage.SerboCroatian,
        ["bs"] = DeviceLanguage.SerboCroatian,
        ["sr"] = DeviceLanguage.SerboCroatian,
        ["sk"] = DeviceLanguage.Slovak,
        ["sl"] = DeviceLanguage.Slovenian,
        ["es"] = DeviceLanguage.Spanish,
        ["sv"] = DeviceLanguage.Swedish,
        ["th"] = DeviceLanguage.Thai,
        ["tr"] = DeviceLanguage.Turkish,
        ["uk"] = DeviceLanguage.Ukrainian,
        ["vi"] = DeviceLanguage.Vietnamese,
    };

    /// <summary>
    /// The code of a language, as in the environment variables; "--" for an unknown
    /// language. If a language has several codes, like Norwegian, this is the last one.
    /// </summary>
    public static string GetLanguageCode(DeviceLanguage language) => language == DeviceLanguage.ChineseTraditional
        ? "zh"
        : LanguageCodes.LastOrDefault(entry => entry.Value == language).Key ?? "--";

    public static DeviceLanguage Current => Read(Environment.GetEnvironmentVariable);

    /// <summary>
    /// Reads the language from the first variable that isn't empty or, if all are empty,
    /// from the system. It is English if that value names no language or is "C".
    /// </summary>
    public static DeviceLanguage Read(Func<string, string?> getEnvironmentVariable)
    {
        var locale = EnvironmentVariableNames.Select(getEnvironmentVariable)
            .FirstOrDefault(value => !string.IsNullOrEmpty(value));
        locale ??= CultureInfo.CurrentUICulture.Name;

        if (locale.StartsWith("zh_TW", StringComparison.Ordinal)
            || locale.StartsWith("zh_HK", StringComparison.Ordinal))
            return DeviceLanguage.ChineseTraditional;
        var code = locale.Split('_', '-', '.', '@')[0].ToLowerInvariant();
        return code is "" or "c" or "posix"
            ? DeviceLanguage.English
            : LanguageCodes.GetValueOrDefault(code, DeviceLanguage.Unknown);
    }
}

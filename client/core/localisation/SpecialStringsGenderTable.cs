/// <summary>
/// The grammatical gender of words that texts must agree with, such as circuits, in the current language.
/// </summary>
public sealed class SpecialStringsGenderTable
{
    public sealed record Data(string key, string languageGender, string specialString);

    public const string path = "Data/LocalisationDontMove/Special Gender Cases";

    /// <summary>
    /// Marks texts whose grammatical gender depends on a word, such as a circuit's
    /// name, and not on a person. Without a word, the text's first variant is shown.
    /// </summary>
    private const string GrammaticalGenderTag = "Word";

    /// <summary>
    /// The beginning of the warning in the log if a text that depends on a person's
    /// gender is shown without a person. The gender is then wrong half of the time.
    /// </summary>
    public const string TextAboutNobodyWarning = "Said of nobody: ";

    public Dictionary<string, Data> table = new(StringComparer.Ordinal);

    public void LoadGenderTableDatabase()
    {
        table = new(StringComparer.Ordinal);
        LocalisationReader.LoadGenderTable(path, table);
    }

    public string GetGender(string key)
    {
        if (table.TryGetValue(key, out var data)) return data.languageGender;
        Debug.LogWarning($"{key} is not present in the gender table dictionary!");
        return "Error";
    }

    /// <summary>The gender of a word, such as the name of a circuit; empty for anything else.</summary>
    public string GetWordGender(object? target) => target is IGenderedWord word ? GetGender(word.GenderTableKey) : "";

    /// <summary>
    /// The first variant of a text that agrees with the target's gender. If there is none, the text's first variant.
    /// </summary>
    public static ParsedLocText GetGenderText(ParsedLocalisationEntry entry, object? target)
    {
        if (entry.genderTarget.Length == 0 || (target == null && entry.genderTarget == GrammaticalGenderTag))
            return entry.text[0];

        // Warn even in languages without gender variants, so that the mistake is noticed in any language.
        if (target == null)
            Log.WarningOnce(TextAboutNobodyWarning + entry.id);
        else if (entry.text.Count > 1)
        {
            foreach (var variant in entry.text)
                if (CheckPersonGender(entry.genderTarget, variant.gender, target))
                    return variant;
        }
        return entry.text[0];
    }

    public static bool CheckPersonGender(string targetPlaceholder, string code, object? target)
    {
        var wantedGender = code == "M" ? Person.Gender.Male : Person.Gender.Female;
        if (target is IPerson person) return person.gender == wantedGender;

        var gender = Localisation.genderTable.GetWordGender(target);
        if (gender.Length > 0) return gender == code || gender == wantedGender.ToString();
        Log.WarningOnce($"Gender Issue: Could not find {targetPlaceholder} case reference");
        return false;
    }
}

/// <summary>Something whose name has a grammatical gender in the gender sheet.</summary>
public interface IGenderedWord
{
    string GenderTableKey { get; }
}

/// <summary>
/// A word whose grammatical gender decides the form of another word, given by its text
/// key. In "Power: High", the translation of "High" depends on the gender of "Power".
/// </summary>
public sealed record GenderedWord(string GenderTableKey) : IGenderedWord;

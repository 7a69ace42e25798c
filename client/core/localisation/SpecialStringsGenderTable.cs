/// <summary>The grammatical gender of words that texts must agree with, such as circuits, in the current language.</summary>
public sealed class SpecialStringsGenderTable
{
    public sealed record Data(string key, string languageGender, string specialString);

    public const string path = "Data/LocalisationDontMove/Special Gender Cases";

    /// <summary>A text with this target agrees with the word that it is said of, and stands in its first variant alone.</summary>
    private const string Word = "Word";

    /// <summary>What the log says of a text that speaks of a person and is shown without. It is wrong for half of them.</summary>
    public const string SaidOfNobody = "Said of nobody: ";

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

    /// <summary>The gender of a circuit's name; empty for anything that is no word.</summary>
    public string GetWordGender(object? target) => target is IGenderedWord word ? GetGender(word.GenderKey) : "";

    /// <summary>The first variant that agrees with the target, else the first of all.</summary>
    public static ParsedLocText GetGenderText(ParsedLocalisationEntry entry, object? target)
    {
        if (entry.genderTarget.Length == 0 || (target == null && entry.genderTarget == Word)) return entry.text[0];

        // The languages without variants notice it too, so that it's noticed in any.
        if (target == null) Log.WarningOnce(SaidOfNobody + entry.id);
        else if (entry.text.Count > 1)
        {
            foreach (var variant in entry.text)
                if (CheckPersonGender(entry.genderTarget, variant.gender, target)) return variant;
        }
        return entry.text[0];
    }

    public static bool CheckPersonGender(string targetPath, string code, object? target)
    {
        var wanted = code == "M" ? Person.Gender.Male : Person.Gender.Female;
        if (target is IPerson person) return person.gender == wanted;

        var gender = Localisation.genderTable.GetWordGender(target);
        if (gender.Length > 0) return gender == code || gender == wanted.ToString();
        Log.WarningOnce($"Gender Issue: Could not find {targetPath} case reference");
        return false;
    }
}

/// <summary>Something whose name has a grammatical gender in the gender sheet.</summary>
public interface IGenderedWord
{
    string GenderKey { get; }
}

/// <summary>A text that others are said of, by its key: "Power" of "High".</summary>
public sealed record GenderedWord(string GenderKey) : IGenderedWord;

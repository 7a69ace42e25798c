/*
 * Reads a country's name lists from text resources and picks random names from them. Load creates
 * the object and fills it through Read, which calls itself for each included file and adds to the
 * same lists. GenerateName then picks a first name and a surname by gender, both through GetName.
 * A name that is listed twice is twice as likely.
 */
using Career;

/// <summary>
/// Names for people from one country. In its file, each line begins with the name of a list.
/// <c>include</c> adds the lists of other files. <c>femaleSurnameRules</c> lists surname
/// endings that differ for women, such as <c>ov=ova</c>; the first one that fits is used.
/// </summary>
public sealed class CountryNamesObject
{
    /// <summary>
    /// Read adds one female form for each surname, in the same order, so equal indexes belong
    /// together.
    /// </summary>
    public readonly List<string> m_Surnames = [], m_FemaleSurnames = [], m_Male = [], m_Female = [];

    /// <summary>Loads the names of a country; null if there is no file for it.</summary>
    public static CountryNamesObject? Load(string name)
    {
        var countryNames = new CountryNamesObject();
        return countryNames.Read(name) ? countryNames : null;
    }

    /// <summary>
    /// Returns false before changing a list if there is no text. Load turns that into null, but for
    /// an included file the result is ignored and the file is skipped.
    /// </summary>
    private bool Read(string name)
    {
        if (!Content.HasResource($"Data/Names/{name}")
            || Content.LoadResource<string>($"Data/Names/{name}") is not { } text)
            return false;

        // These are local to one call, so a file's rules don't affect the surnames of files it
        // includes.
        var femaleSurnameRules = Array.Empty<string>();
        var surnames = new List<string>();
        var nameFilesToInclude = Array.Empty<string>();
        foreach (var line in text.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
        {
            var words = line.Split(' ');
            switch (words[0])
            {
                case "male":
                    m_Male.AddRange(words[1..].Select(ReplaceUnderscores));
                    break;
                case "female":
                    m_Female.AddRange(words[1..].Select(ReplaceUnderscores));
                    break;
                case "surnames":
                    surnames.AddRange(words[1..].Select(ReplaceUnderscores));
                    break;
                // Unlike the name lists, a second line of this kind replaces the first.
                case "women":
                    femaleSurnameRules = words[1..];
                    break;
                case "include":
                    nameFilesToInclude = words[1..];
                    break;
            }
        }
        // Done after the loop so that the ending rules may stand below the surnames.
        m_Surnames.AddRange(surnames);
        m_FemaleSurnames.AddRange(surnames.Select(surname => GetFemaleSurname(surname, femaleSurnameRules)));
        // Files must not include each other in a circle, because nothing records which were read.
        foreach (var other in nameFilesToInclude) Read(other);
        return true;
    }

    private static string ReplaceUnderscores(string word) => word.Replace('_', ' ');

    /// <summary>
    /// With ov=ova, Ivanov loses its last two letters and becomes Ivanova. Longer endings must come
    /// before shorter ones that they contain.
    /// </summary>
    private static string GetFemaleSurname(string surname, string[] endingRules)
    {
        foreach (var rule in endingRules)
        {
            var from = rule[..rule.IndexOf('=')];
            var to = rule[(rule.IndexOf('=') + 1)..];
            if (surname.EndsWith(from, StringComparison.Ordinal)) return surname[..^from.Length] + to;
        }
        return surname;
    }

    /// <summary>
    /// The upper bound is exclusive, so Count never becomes an index.
    /// </summary>
    public static string GetName(List<string> list) =>
        list.Count == 0 ? "NO NAME" : list[RandomUtility.GetRandom(0, list.Count)];

    public string GetFirstName(Person.Gender gender) => GetName(gender == Person.Gender.Female ? m_Female : m_Male);

    public string GetSurname(Person.Gender gender) =>
        GetName(gender == Person.Gender.Female && m_FemaleSurnames.Count > 0 ? m_FemaleSurnames : m_Surnames);

    public void GenerateName(EngineerCreationData? engineer)
    {
        if (engineer == null) return;
        engineer.FirstName = GetFirstName((Person.Gender)engineer.Gender);
        engineer.LastName = GetSurname((Person.Gender)engineer.Gender);
    }
}

using Career;

/// <summary>
/// Names for people from one country. In its file, each line begins with the name of a list. <c>include</c> adds the lists of
/// other files. <c>women</c> lists surname endings that differ for women, such as <c>ov=ova</c>; the first one that fits is used.
/// </summary>
public sealed class CountryNamesObject
{
    public readonly List<string> m_Surnames = [], m_FemaleSurnames = [], m_Male = [], m_Female = [];

    /// <summary>Loads the names of a country; null if there is no file for it.</summary>
    public static CountryNamesObject? Load(string name)
    {
        var names = new CountryNamesObject();
        return names.Read(name) ? names : null;
    }

    private bool Read(string name)
    {
        if (!Content.HasResource($"Data/Names/{name}") || Content.Resource<string>($"Data/Names/{name}") is not { } text) return false;

        var women = Array.Empty<string>();
        var surnames = new List<string>();
        var others = Array.Empty<string>();
        foreach (var line in text.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
        {
            var words = line.Split(' ');
            switch (words[0])
            {
                case "male": m_Male.AddRange(words[1..].Select(Spell)); break;
                case "female": m_Female.AddRange(words[1..].Select(Spell)); break;
                case "surnames": surnames.AddRange(words[1..].Select(Spell)); break;
                case "women": women = words[1..]; break;
                case "include": others = words[1..]; break;
            }
        }
        m_Surnames.AddRange(surnames);
        m_FemaleSurnames.AddRange(surnames.Select(surname => Daughters(surname, women)));
        foreach (var other in others) Read(other);
        return true;
    }

    private static string Spell(string word) => word.Replace('_', ' ');

    private static string Daughters(string surname, string[] endings)
    {
        foreach (var rule in endings)
        {
            var (from, to) = (rule[..rule.IndexOf('=')], rule[(rule.IndexOf('=') + 1)..]);
            if (surname.EndsWith(from, StringComparison.Ordinal)) return surname[..^from.Length] + to;
        }
        return surname;
    }

    public static string GetName(List<string> list) => list.Count == 0 ? "NO NAME" : list[RandomUtility.GetRandom(0, list.Count)];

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

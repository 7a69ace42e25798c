/// <summary>A person whose name can appear in texts, such as a driver, an engineer or a fan.</summary>
public interface IPerson
{
    string name { get; }
    string firstName { get; }
    string lastName { get; }
    Person.Gender gender { get; }

    /// <summary>The team that this person belongs to; null for none.</summary>
    object? GetTeam();
}

/// <summary>A person with a name. Two persons with the same name are equal.</summary>
public class Person : IPerson, IEquatable<Person>, IComparable<Person>
{
    public enum Gender { Male, Female }

    public string mName = "", mFirstName = "", mLastName = "", mThreeLetterName = "";
    public Gender mGender;

    public string name => mName;
    public string firstName => mFirstName;
    public string lastName => mLastName;
    public string threeLetterLastName => mThreeLetterName;
    public Gender gender => mGender;

    public virtual object? GetTeam() => null;

    public bool Equals(Person? other) => other != null && other.mName == mName;
    public override bool Equals(object? other) => Equals(other as Person);
    public override int GetHashCode() => mName.GetHashCode(StringComparison.Ordinal);

    public int CompareTo(Person? other) =>
        other == null ? 1 : string.Compare(mName, other.mName, StringComparison.InvariantCulture);

    public void SetName(string firstName, string lastName, string threeLetterName)
    {
        mFirstName = firstName;
        mLastName = lastName;
        mThreeLetterName = threeLetterName;
        mName = $"{firstName} {lastName}";
    }

    public static void SortByName<T>(List<T> persons, bool ascending) where T : Person =>
        persons.Sort((a, b) => ascending ? a.CompareTo(b) : b.CompareTo(a));

    /// <summary>Whether the family name comes first in a country.</summary>
    public static bool UseEasternNamingConvention(Nationality.Country country) =>
        country is Nationality.Country.Cambodia
            or Nationality.Country.China or Nationality.Country.Hungary or Nationality.Country.Japan
            or Nationality.Country.NorthKorea or Nationality.Country.SouthKorea or Nationality.Country.Vietnam;
}

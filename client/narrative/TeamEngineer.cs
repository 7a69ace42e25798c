using Career;

/// <summary>The team's lead engineer, as somebody who speaks and is spoken of.</summary>
public sealed class TeamEngineer : Person
{
    public EngineerCreationData profile { get; }

    public TeamEngineer(Engineer engineer)
    {
        profile = engineer.profileData;
        SetName(profile.FirstName, profile.LastName, "");
        mName = NameOf(profile);
        mGender = (Gender)profile.Gender;
    }

    /// <summary>In some countries the family's name comes first.</summary>
    public static string NameOf(EngineerCreationData person) =>
        Services.Current.Database.nationalitiesDatabase.GetNationalityByID(person.Nationality)?.GetName() is { } home && UseEasternNamingConvention((SimNationality.Country)home)
            ? $"{person.LastName} {person.FirstName}" : $"{person.FirstName} {person.LastName}";
}

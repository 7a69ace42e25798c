using Career;

/// <summary>The team's lead engineer, as somebody who speaks and is spoken of.</summary>
public sealed class TeamEngineer : Person
{
    public EngineerCreationData profile { get; }

    public TeamEngineer(Engineer engineer)
    {
        profile = engineer.profileData;
        SetName(profile.FirstName, profile.LastName, "");
        mName = profile.FullName();
        mGender = (Gender)profile.Gender;
    }
}

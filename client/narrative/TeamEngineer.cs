using Career;

/// <summary>The team's lead engineer, as somebody who speaks and is spoken of.</summary>
public sealed class TeamEngineer : Person
{
    public EngineerCreationData profile { get; }

    /// <summary>Whoever has the place now.</summary>
    public static TeamEngineer? Lead => Game.instance.headquarters.engineerManager.engineer is { } engineer ? new(engineer) : null;

    public TeamEngineer(Engineer engineer)
    {
        profile = engineer.profileData;
        SetName(profile.FirstName, profile.LastName, "");
        mName = profile.FullName();
        mGender = (Gender)profile.Gender;
    }
}

using Career;

/// <summary>The team's lead engineer, who can write posts and be mentioned in texts.</summary>
public sealed class TeamEngineer : Person
{
    public EngineerCreationData profile { get; }

    /// <summary>The current lead engineer; null if there is none.</summary>
    public static TeamEngineer? CurrentLeadEngineer =>
        Game.instance.headquarters.engineerManager.engineer is { } engineer ? new(engineer) : null;

    public TeamEngineer(Engineer engineer)
    {
        profile = engineer.profileData;
        SetName(profile.FirstName, profile.LastName, "");
        mName = profile.FullName();
        mGender = (Gender)profile.Gender;
    }
}

using Career;

/// <summary>Somebody from the stands: made up when needed, and forgotten with what they said.</summary>
public sealed class Fan : Person, IHasBirthYear
{
    private readonly EngineerCreationData mProfileData = new EngineerCreationData().RollData();
    private PortraitData? mPortrait;

    public Fan()
    {
        SetName(mProfileData.FirstName, mProfileData.LastName, "");
        mName = mProfileData.FullName();
        mGender = (Gender)mProfileData.Gender;
    }

    /// <summary>The same face for as long as this person is remembered.</summary>
    public PortraitData GetPortrait()
    {
        if (mPortrait != null) return mPortrait;
        mPortrait = new();
        mPortrait.RandomizeFanPortrait(mGender);
        return mPortrait;
    }

    public int GetDateOfBirthYear() => Services.Current.Clock.GetLocalNow().Year - mProfileData.Age;
}

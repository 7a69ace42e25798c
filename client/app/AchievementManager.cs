/// <summary>
/// Keeps the achievements that the player has reached, but only until the
/// game closes, because there is no service that stores or shows them.
/// </summary>
public sealed class AchievementManager : Component
{
    public enum Achievement
    {
        ChampagneTime, OneTwo, FromTheFront, MakingTheGrade, FutureChampion, ILikeToBuildIt, TimeToRetire,
        OffTheRoadAgain, MovingOnUp, DriversTakeAllTheFame, SellOut, CollectingAirMiles, PinnacleOfRacing,
        YoungDriversOnlyChallenge, SetupChallenge, BackMarkerChallenge, UltimateChallenge, Count,
    }

    private readonly bool[] mHasAchievement = new bool[(int)Achievement.Count];

    public static AchievementManager instance =>
        Services.Current.Achievements ??= new Node("AchievementManager").Add<AchievementManager>();

    public bool isPlayerAuthenticated { get; private set; }

    public bool HasAchievement(Achievement achievement) => mHasAchievement[(int)achievement];
    public void Authenticate() => isPlayerAuthenticated = true;

    public void AwardAchievement(Achievement achievement)
    {
        if (achievement != Achievement.Count) mHasAchievement[(int)achievement] = true;
    }
}

public sealed partial class Services
{
    internal AchievementManager? Achievements { get; set; }
}

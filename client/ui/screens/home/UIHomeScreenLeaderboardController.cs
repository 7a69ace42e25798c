/// <summary>
/// The home screen's line about the leaderboards. It shows in turn the
/// team's place in its league, in the world and among its friends.
/// </summary>
public class UIHomeScreenLeaderboardController : Component
{
    public enum ContainerType { FriendsLeaderboard, GlobalLeaderboard, WMCLeaderboard, Count }

    public float displayTime = 10;
    public Label place = null!;
    public ContainerType currentLeaderboardKind { get; private set; }
    private float mInternalDisplayTimer;

    private static Leaderboards AllLeaderboards => Game.instance.leaderboards;

    public void OnEnter()
    {
        currentLeaderboardKind = ContainerType.GlobalLeaderboard;
        mInternalDisplayTimer = displayTime;
        Show(LeaderboardType.League);
        AllLeaderboards.GetLeaderboardsAsync(hasLoaded =>
        {
            if (hasLoaded && UIManager.instance.currentScreen is HomeScreen) Show(LeaderboardType.League);
        });
    }

    public void OnUpdate()
    {
        mInternalDisplayTimer -= Clock.CappedDelta;
        if (mInternalDisplayTimer > 0) return;
        mInternalDisplayTimer = displayTime;
        SetNextContainer();
    }

    private static bool HasFriends => SignInMethod.Current.IsLoggedInToExternalAccount
        || Game.instance.facebookFriendsManager.GetFriendsCount() > 0;

    /// <summary>
    /// Shows the team's place on the next leaderboard. Skips the friends' leaderboard if the player has no friends. If
    /// the team has no place on a leaderboard, the text doesn't change.
    /// </summary>
    public void SetNextContainer()
    {
        currentLeaderboardKind = (ContainerType)(((int)currentLeaderboardKind + 1) % (int)ContainerType.Count);
        if (currentLeaderboardKind == ContainerType.FriendsLeaderboard && !HasFriends) currentLeaderboardKind++;
        Show(currentLeaderboardKind switch
        {
            ContainerType.FriendsLeaderboard => LeaderboardType.Friends,
            ContainerType.GlobalLeaderboard => LeaderboardType.League,
            _ => LeaderboardType.Global,
        });
    }

    private void Show(LeaderboardType board)
    {
        if (AllLeaderboards.GetPlayerPlace(board) is { } own)
            place.Text = Localisation.Pair(Localisation.Localise(Leaderboards.GetName(board)),
                GameUtility.OrdinalString(own + 1));
        else if (AllLeaderboards.GetPlayerPlace(LeaderboardType.League) == null)
            place.SetLocalisedText(Texts.BestTeamsOfWeek);
    }
}

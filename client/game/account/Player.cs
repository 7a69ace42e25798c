/// <summary>The player of this game: his login, team, championship progress and profile picture.</summary>
public sealed class Player
{
    public PlayerCareerRewards careerRewards = null!;
    public PlayerCosmetics cosmetics = null!;
    public PlayerLoginData loginData = null!;
    public PlayerTeam team = null!;

    private PlayerChampionship mPlayerChampionship = null!;

    public string teamName => MultiplayerClient.instance.data.mPlayerName;
    public PlayerChampionship playerChampionshipData => mPlayerChampionship;
    /// <summary>
    /// The catalogues of cosmetics, which <see cref="App"/> has
    /// loaded. If there is no App object, they are loaded here.
    /// </summary>
    public PlayerProfileManager? profileManager => App.IsActive()
        ? App.instance.playerProfileManager
        : mOwnProfileManager ??= PlayerProfileManager.Load();
    private PlayerProfileManager? mOwnProfileManager;

    private Sprite? mProfilePicture;

    /// <summary>The profile picture that other players see; null if the player shows his team's badge.</summary>
    public Sprite? GetFacebookPicture() => mProfilePicture;

    public void FetchProfileImage() => mProfilePicture = FacebookHelper.Read(OsUserPictureReader.Read());
    public void OnFacebookDisconnected() => mProfilePicture = null;

    public void Start()
    {
        careerRewards = new();
        cosmetics = new();
        loginData = new();
        team = new();
        mPlayerChampionship = new();
    }

    public void OnAssetBundlesLoaded() => careerRewards.OnAssetBundlesLoaded();
}

using Career;
using Engine;

/// <summary>The person at the screen: login, team, place on the ladder and looks.</summary>
public sealed class Player
{
    public PlayerCareerRewards careerRewards = null!;
    public PlayerCosmetics cosmetics = null!;
    public PlayerLoginData loginData = null!;
    public PlayerTeam team = null!;

    private PlayerChampionship mPlayerChampionship = null!;

    public string teamName => MultiplayerClient.instance.data.mPlayerName;
    public PlayerChampionship playerChampionshipData => mPlayerChampionship;
    /// <summary>Belongs to the app; a game that runs without one reads the catalogues itself.</summary>
    public PlayerProfileManager? profileManager => App.IsActive() ? App.instance.playerProfileManager : mCatalogues ??= PlayerProfileManager.Load();
    private PlayerProfileManager? mCatalogues;

    /// <summary>A picture from a social network; none as long as the game knows no such network.</summary>
    public Sprite? GetFacebookPicture() => null;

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

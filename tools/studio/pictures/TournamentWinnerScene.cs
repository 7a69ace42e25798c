using Career;
using Entry = Career.LeaderboardEntry;

/// <summary>
/// Saves an image of the winner of the last tournament, or of each winner if several teams
/// had equal points. It shows the team's profile card, drivers, car and number of tournaments
/// won. The images are saved in the career's folder. Started by <c>./studio winners</c>.
/// </summary>
public sealed class TournamentWinnerScene : UIElement
{
    private const string ImageFolderName = "TournamentWinners";
    private const int MaxWinners = 5;
    private const float PauseSecondsAfterSavingImage = .2f, SecondsUntilCarIsDrawn = 2;

    public UIPlayerProfileCard profile = null!;
    public CarViewImage carImage = null!;
    public Label tournamentsWonLabel = null!;
    private UIOpponentDriver[] mDrivers = [];
    private List<Entry> mEntries = [];
    private int mIndex = -1;

    public bool isClosed { get; private set; }

    public static string ImageFolder => Path.Combine(World.Current.Options.SaveDataFolder!, ImageFolderName);

    /// <summary>
    /// Opens the scene in front of everything else. It stays open until the images of all winners are saved.
    /// </summary>
    public static TournamentWinnerScene Open()
    {
        var root = UIScenes.CreateCanvas(nameof(TournamentWinnerScene), null, UIScenes.FadeLayer);
        var scene = root.Add(new TournamentWinnerScene());
        scene.RunLayout(new UIBuilder(root));
        root.SetActive(true);
        return scene;
    }

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<PanelGradientBackground>("Sky", out var sky).Fill();
        sky.Kind = PanelGradientKind.Reward;
        ui.Add(out carImage).Fill(140, 230, 140, 90);
        ui.Add(out profile).At(64, 48, 584, 208);
        ui.Row(driverRow =>
        {
            mDrivers = driverRow.AddMany<UIOpponentDriver>(Team.CAR_COUNT);
            foreach (var driver in mDrivers) new PlacedElement(driver.Node).Grow();
        }, 16).AlongTop(208, 48, 664, 64);
        carImage.presetAngle = SideCamera.Angles.RivalB;
        ui.Title(out tournamentsWonLabel).BottomLeft(64, 48, 800, 44);
    }

    protected override void OnActivate()
    {
        Debug.Log("Getting current leaderboard");
        PlayFabUtils.SendRequest(
            new GetLeaderboardRequest(TournamentLeaderboards.GLOBAL_LEADERBOARD, MaxResultsCount: 1), current =>
            {
                Debug.Log("Getting previous leaderboard");
                PlayFabUtils.SendRequest(
                    new GetLeaderboardRequest(TournamentLeaderboards.GLOBAL_LEADERBOARD, MaxResultsCount: MaxWinners,
                        Version: current.Version - 1), last =>
                    {
                        mEntries = last.Leaderboard;
                        Next();
                    }, Fail);
            }, Fail);
    }

    private void Fail(BackendError error)
    {
        Debug.LogWarning($"Error {error.Message}");
        Close();
    }

    private void Close()
    {
        isClosed = true;
        Node.Destroy();
    }

    /// <summary>Shows the next winner. Every player with as many points as the first one is a winner.</summary>
    private void Next()
    {
        if (++mIndex >= mEntries.Count || mEntries[mIndex].StatValue != mEntries[0].StatValue)
        {
            Debug.Log("Finished");
            Close();
            return;
        }
        BackendClient.Send(server => server.Leaderboards_GetPlayerInfo(new()
        {
            playfabID = mEntries[mIndex].PlayerId,
            isTournament = true,
            tournamentID = Game.instance.tournamentManager.TournamentID,
        }), Show, Close);
    }

    private void Show(LeaderboardPlayerInfo winner)
    {
        var card = Leaderboards.CreateRow(mEntries[mIndex]).Card;
        profile.Setup(card);
        foreach (var (place, id) in mDrivers.Zip([winner.Driver1, winner.Driver2]))
            place.Setup(card.Logo, Game.instance.balanceDataManager.GetDriverBalanceData(id));
        carImage.Setup(CarRenderManager.instance.GetLivery(winner.LiveryID));
        tournamentsWonLabel.Text =
            Localisation.Pair(Localisation.Localise(Texts.TournamentsWon), $"{winner.TournamentsWon}");
        Run(SaveImage(winner.PlayfabID));
    }

    private IEnumerator<Wait> SaveImage(string player)
    {
        yield return Wait.Seconds(SecondsUntilCarIsDrawn);
        Directory.CreateDirectory(ImageFolder);
        World.Current.SavePng(
            Path.Combine(ImageFolder, $"{player}_{Services.Current.Clock.GetLocalNow():yyyyMMdd}.png"));
        yield return Wait.Seconds(PauseSecondsAfterSavingImage);
        Next();
    }
}

/// <summary>Shows the player's car while the game looks for opponents.</summary>
public class MatchmakingScreen : UIScreen
{
    public Button cancelButton;
    public MatchmakingSearchingList searchingList;
    public Label teamsFoundLabel;
    private MatchMakingError mError;
    private double mTimeOnEnter;
    private int mShownTeamCount;

    protected override void Layout(UIBuilder ui)
    {
        backgroundType = UIBackground.Type.Scene;
        ui.LayoutLargePicturePage(page =>
        {
            screenName = Texts.FindingField;
            navBarSettings = PreRace.GetNavigationBarSettings();
            navBarSettings.showRaceInfo = false;
            page.Ui.Row(row =>
            {
                row.Name(out teamsFoundLabel).Width(260);
                row.Add(out searchingList).Height(44).Grow();
                row.Button(out cancelButton, Texts.Cancel).Width(160);
            }, 24).Pad(24, 0, 16, 0).AlongBottom(80, 24, 24, 24).On(Surface.Panel);
        });
    }

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancelQueueButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        UIManager.instance.dialogBoxManager.TryGetCachedDialog<RaceStartDialogBox>()?.Hide();
        mError = MatchMakingError.None;
        mTimeOnEnter = Clock.Time;
        mShownTeamCount = -1;
        // The list doesn't show who was really found, it only fills up. For a race on this machine, that takes a fixed
        // time. How long the match server takes isn't known, so the list imitates a search until a match is found.
        searchingList.Setup(Game.instance.stateManager.currentState is LocalSimMatchmakingState
            ? LocalSimMatchmakingState.Seconds
            : null);
        cancelButton.Interactable = true;
        // Hides the button to cancel before a race of the tutorial,
        // because the tutorial can't continue without this race.
        cancelButton.SetActive(!Game.instance.localSimManager.isTutorialRace);
        var carRenderManager = CarRenderManager.instance;
        carRenderManager.Enable();
        carRenderManager.carDisplay?.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true,
            Game.instance.player.team.GetLiveryData(), null, false);
        carRenderManager.carDisplay?.SetWeather(0);
        carRenderManager.carDisplay?.SetBackdrop(
            (int)FrontendCarDisplay.GetBackdropOfSeries(Game.instance.player.playerChampionshipData.currentSeriesID));
        carRenderManager.carDisplay?.ApplySignUITextures(GetGarageLogo());
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.FindingPlayers);
    }

    /// <summary>
    /// The logo for the walls of the player's garage: that of the event, the
    /// tournament or the race with friends, otherwise that of the championship.
    /// </summary>
    private static Sprite? GetGarageLogo()
    {
        var name = MultiplayerClient.instance.data.mGameMode switch
        {
            GameModes.Event => Game.instance.eventManager.GetEventLocalData()?.logo,
            GameModes.PlayWithFriends => ChampionshipEmblemArt.Friends,
            GameModes.Tournament => ChampionshipEmblemArt.Tournament,
            _ => null,
        };
        return (string.IsNullOrEmpty(name) ? null : App.instance.atlasManager.GetSprite(AtlasManager.Atlas.Logos, name))
            ?? Game.instance.player.playerChampionshipData.currentChampionship?.GetLogoSprite();
    }

    public override void OnExit()
    {
        base.OnExit();
        CarRenderManager.instance.carDisplay?.ApplySignUITextures(null);
        CarRenderManager.instance.Disable();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (searchingList.FoundTeamCount == mShownTeamCount) return;
        mShownTeamCount = searchingList.FoundTeamCount;
        teamsFoundLabel.SetLocalisedText(Texts.TeamsFound, mShownTeamCount, MatchmakingSearchingList.Count);
    }

    /// <summary>Shows the first error. Later ones are ignored, because they only follow from the first.</summary>
    public void OnMatchMakingError(MatchMakingError inError)
    {
        if (mError != MatchMakingError.None || inError == MatchMakingError.None) return;
        mError = inError;
        Debug.LogWarning($"No match after {Clock.Time - mTimeOnEnter:0} s: {inError}");
        UIManager.instance.dialogBoxManager.GetDialog<ServerMaintenanceDialogBox>()
            ?.Show(inError, ServerMaintenanceDialogBox.ButtonMode.Reboot);
    }

    /// <summary>
    /// Called when the match server has found a match. The player can't cancel any more. The free places
    /// in the list of teams fill up one after the other, within the given number of seconds.
    /// </summary>
    public void RevealOpponentsGradually(float inSeconds)
    {
        cancelButton.Interactable = false;
        searchingList.Complete(inSeconds);
    }

    /// <summary>Shows a dialog while the match server is full and the player waits for his turn.</summary>
    public static void OnQueueUpdate(bool inQueue, int position)
    {
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<HighActivityDialogBox>();
        if (inQueue)
            dialog?.Show();
        else
            dialog?.Hide();
    }

    /// <summary>Stops the search. The player returns to the home screen and gets his entry fee back.</summary>
    public void OnCancelQueueButton()
    {
        cancelButton.Interactable = false;
        var searchState = Game.instance.stateManager.currentState;
        (searchState as MultiplayerMatchmakingState)?.Cancel();
        (searchState as LocalSimMatchmakingState)?.Cancel();
    }

    public override NavigationButtonEvent OnBackButton() => NavigationButtonEvent.HandledByScreen;
}

using Notification = PopupNotificationQueue.NotificationType;

/// <summary>
/// The home screen's button for one kind of race. It counts down while the player
/// waits for such a race, and shows the room while he is in one with friends.
/// </summary>
public class UIHomeScreenRaceButton : UIElement
{
    private const float FADE_IN_DURATION = .5f, FadeToLobbyScreenSeconds = 1.5f;

    public Button raceButton, viewLobby, leaveLobby;
    [IntentionallyNull("The large entry leads out of every queue.")]
    public Button? cancelButton;
    public GameModes raceMode = GameModes.Championship;
    public Node raceCountdownObject, lobbyContainer;
    [IntentionallyNull("The large entry has the clock.")]
    public Label? raceCountdown;
    public Label lobbyFriendsCounter;
    protected bool mIsInQueue, mIsInLooby;
    protected int mLastSecond = -1;

    protected static RaceQueueManager Queue => Game.instance.raceQueueManager;
    protected static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;
    private static UIDialogBoxManager DialogManager => UIManager.instance.dialogBoxManager;

    /// <summary>
    /// Lays out the name of a kind of race, and a flag that is shown while the player waits for a race of this kind.
    /// </summary>
    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out raceButton, row => row.Row(contentRow =>
        {
            contentRow.Icon(out var icon, "", 26);
            contentRow.Space(10);
            Label name = null!, text = null!;
            contentRow.Column(texts =>
            {
                texts.Name(out name);
                texts.Small(out text);
            }, -2).Grow();
            Node.Add<RaceButtonContent>().Set(raceButton.Node.Get<ButtonGraphic>()!, icon, name, text);
            contentRow.Row(flagIconRow => flagIconRow.Icon("flag", 18, TextColour.Good))
                .GetNode(out raceCountdownObject);
        }, 6).Fill()).Fill();
        raceButton.Node.Get<ButtonGraphic>()!.SideMargin = 12;
        Lobby(ui);
    }

    protected void Lobby(UIBuilder ui) => ui.Row(lobbyRow =>
    {
        lobbyRow.TextLine(out lobbyFriendsCounter, "", TextColour.Bone).Grow().ShrinkToFit(10);
        lobbyRow.Button(out viewLobby, Texts.ViewLobby);
        lobbyRow.Button(out leaveLobby, Texts.LeaveLobby);
    }).AlongBottom(56, 16, 16, 16).Hidden().GetNode(out lobbyContainer);

    protected override void OnCreate()
    {
        raceButton.Clicked.AddPermanent(OnRaceButton);
        cancelButton?.Clicked.AddPermanent(OnCancelButton);
        viewLobby.Clicked.AddPermanent(OnViewLobbyButton);
        leaveLobby.Clicked.AddPermanent(OnLeaveLobbyButton);
    }

    public virtual void Refresh()
    {
        (mIsInQueue, mIsInLooby, mLastSecond) = (Queue.isInQueue, PlayWithFriends.IsPlayerInLobby(), -1);
        if (raceMode == GameModes.Championship) raceButton.SetActive(!mIsInQueue && !mIsInLooby);
        raceCountdownObject.SetActive(mIsInQueue);
        // Only the large button shows the room with friends, because it has space for it.
        lobbyContainer.SetActive(mIsInLooby && !mIsInQueue && raceMode == GameModes.Championship);
        ShowFriendCount();
    }

    protected void ShowFriendCount()
    {
        if (mIsInLooby && !mIsInQueue)
            lobbyFriendsCounter.SetLocalisedText(Texts.FriendsInLobby,
                PlayWithFriends.instance.lobbyManager.groupManager.GetPlayersCount() - 1);
    }

    // ---- Entering a race ----

    public void OnRaceButton()
    {
        if (HasPendingStrategyBanChoice()) return;
        switch (raceMode)
        {
            case GameModes.Exhibition or GameModes.Event or GameModes.Tournament:
                Open(UIScreenType.RaceEventsScreen);
                return;
            case GameModes.PlayWithFriends:
                OpenRaceWithFriends();
                return;
        }
        OpenCalendar();
    }

    /// <summary>
    /// Opens the page for races with friends. If the player still has to ban
    /// a strategy or to retrain a driver, opens the dialog for that instead.
    /// </summary>
    public static void OpenRaceWithFriends()
    {
        if (!HasPendingStrategyBanChoice() && !UIManager.instance.isChangingScreen && !IsRespecNeeded())
            Open(UIScreenType.CreateLobbyScreen);
    }

    private static bool HasPendingStrategyBanChoice()
    {
        if (Game.instance.gmaManager.PlayerHasUnassignedStrat) GmaManager.ShowSelectT7StratPopup();
        return Game.instance.gmaManager.PlayerHasUnassignedStrat;
    }

    /// <summary>
    /// Opens the calendar. If the player has to do something else first, such as signing a second driver, opens the
    /// dialog for that instead.
    /// </summary>
    private static void OpenCalendar()
    {
        if (HasPendingStrategyBanChoice()) return;
        if (Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.RaceRefund))
            Game.instance.popupNotificationQueue.ShowSpecificNotification(Notification.RaceRefund);
        else if (Game.instance.tutorialManager.tutorialsActive && ChampionshipProgress.currentChampionshipID == -1) { }
        else if (Game.instance.userDataManager.dilemmaManager.ShouldShowDilemma())
            Game.instance.userDataManager.dilemmaManager.ShowDilemma(OpenCalendar);
        else if (IsTeamReady() && !IsRespecNeeded())
            UIManager.instance.GetScreen<RaceEventsScreen>()?.TryAndGoRacing(GameModes.Championship);
    }

    private static void Open(UIScreenType screen)
    {
        if (UIManager.instance is { isChangingScreen: false, canChangeScreen: true } ui)
            ui.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, FADE_IN_DURATION);
    }

    /// <summary>Whether the team can race now. If it can't, a dialog says why.</summary>
    public static bool IsTeamReady()
    {
        if (HasExpiredContract())
            DialogManager.GetDialog<MyDriversDialogBox>()?.ShowDriversOutOfContract();
        else if (!Game.instance.gmaManager.AreEquippedStratsValid())
            GmaManager.ShowBannedStratEquippedPopup();
        else
            return true;
        return false;
    }

    public static bool HasExpiredContract() =>
        Game.instance.player.team is { driver1: null or { contractRunOut: true } } or
            { driver2: null or { contractRunOut: true } };

    /// <summary>
    /// Checks whether a driver has a skill above the limit and must be retrained
    /// before the next race. If so, opens the dialog for the retraining.
    /// </summary>
    public static bool IsRespecNeeded() => UpgradeCard.RespecDriverIfRequired(Game.instance.player.team.driver1,
        Game.instance.player.team.driver2, false);

    // ---- Leaving the queue or the room ----

    public void OnCancelButton()
    {
        if (mIsInQueue) Queue.RemoveFromQueue(false);
    }

    public void OnViewLobbyButton()
    {
        if (!UIManager.instance.isChangingScreen)
            UIManager.instance.ChangeScreenFull(UIScreenType.LobbyScreen, UIManager.ScreenTransition.Fade,
                FadeToLobbyScreenSeconds);
    }

    public void OnLeaveLobbyButton() => PlayWithFriends.instance.lobbyManager.AskToConfirmLeaving();
}

/// <summary>The icon, name and description on the button for a kind of race.</summary>
public sealed class RaceButtonContent : Component
{
    private ButtonGraphic mButtonGraphic = null!;
    private Icon mIcon = null!;
    private Label mNameLabel = null!, mDescriptionLabel = null!;

    internal void Set(ButtonGraphic buttonFace, Icon icon, Label name, Label text)
    {
        mButtonGraphic = buttonFace;
        mIcon = icon;
        mNameLabel = name;
        mDescriptionLabel = text;
        // While the button is disabled, its name is paler.
        buttonFace.AddTintedGraphic(name, Theme.Bone);
    }

    public void ShowRaceKind(string iconName, SkiaSharp.SKColor colour, string name, string text)
    {
        mIcon.Name = iconName;
        mButtonGraphic.AddTintedGraphic(mIcon, colour);
        mNameLabel.SetLocalisedText(name);
        mDescriptionLabel.SetLocalisedText(text);
    }
}

/// <summary>
/// The large button for the next race: where it is, when it starts and what it
/// pays. If the player has entered a race of another kind, that one is shown.
/// </summary>
public class UIHomeScreenCareerButton : UIHomeScreenRaceButton
{
    public Label trackName, details, prizeMoney, startTimeLabel;
    public Flag flag;
    public CircuitOutlineGraphic circuit;
    public Button calendarButton;
    private Label mFirst = null!;
    private Icon mExhibitionIcon = null!;
    private bool mHasChampionshipRaces;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(place =>
        {
            place.Flag(out flag, 24);
            place.TextLine(out details);
        }).AlongTop(23, 15, 24, 24);
        ui.Title(out trackName).AlongTop(40, 42, 24, 24).ShrinkToFit(24);
        ui.Put("Circuit", out circuit).Fill(60, 86, 60, 146);
        circuit.Next = true;
        ui.Icon(out mExhibitionIcon, "cash", 96).Fill(60, 86, 60, 146);
        ui.Small(out startTimeLabel, Texts.StartsIn).BottomLeft(24, 127, 140, 18);
        ui.Countdown(out raceCountdown).BottomLeft(24, 88, 200, 40);
        ui.Small(out mFirst, Texts.FirstPlace).BottomRight(24, 127, 140, 18);
        mFirst.Horizontal = Align.End;
        ui.Value(out prizeMoney).BottomRight(24, 97, 180, 22);
        ui.MainButton(out raceButton, Texts.Race).AlongBottom(56, 16, 16, 7);
        ui.Row(queueButtonsRow =>
        {
            queueButtonsRow.Button(out cancelButton, Texts.LeaveQueue).Grow();
            queueButtonsRow.Button(out calendarButton, Texts.Calendar).Grow();
        }, 12, hasFullHeightChildren: true).AlongBottom(56, 16, 16, 16).GetNode(out raceCountdownObject);
        Lobby(ui);
        calendarButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.CalendarScreen));
    }

    public override void Refresh()
    {
        base.Refresh();
        LayoutTrackNameAndOutline();
        mHasChampionshipRaces = ChampionshipProgress.currentChampionship is { Races.Count: > 0 };
        if (!mHasChampionshipRaces) return;
        var championship = ChampionshipProgress.currentChampionship!;
        var mode = Queue.queuedMode ?? GameModes.Championship;
        var place = mIsInQueue ? Queue.GetCircuitOfEnteredRace() : Queue.GetCircuitOfNextEnterableRace();
        flag.SetActive(place != null);
        circuit.SetActive(place != null);
        mExhibitionIcon.SetActive(place == null);
        if (place == null)
            trackName.SetLocalisedText(Texts.ExhibitionRace);
        else
        {
            trackName.SetLocalisedText(place.Name);
            flag.SetNationality(place.Country);
            circuit.Outline = CircuitDetailsLookup.GetOutline(place);
        }
        if (mode == GameModes.Championship && place != null)
            details.SetLocalisedText(mIsInQueue ? Texts.YourRaceLaps : Texts.NextRaceLaps,
                CircuitDetailsLookup.GetLapCount(place, championship.RaceLength));
        else
            details.SetLocalisedText(Texts.YourRaceStarts);
        prizeMoney.Text = ChampionshipTexts.GetRaceWinnerPrize(mode);
        mFirst.SetActive(prizeMoney.Text.Length > 0);
        // Hides the countdown in the tutorial championship, because its races start when the player enters them.
        startTimeLabel.SetActive(!championship.IsTutorialChampionship());
        raceCountdown!.SetActive(!championship.IsTutorialChampionship());
        OnFrame();
    }

    /// <summary>
    /// Shows the circuit's outline below its name or, if the window isn't tall enough for that, beside the name.
    /// </summary>
    private void LayoutTrackNameAndOutline()
    {
        var low = Node.Rect.Height < 330;
        foreach (var picture in new[] { circuit.Node.Rect, mExhibitionIcon.Node.Rect })
            if (low)
                picture.PlaceTopRight(20, 44, 124, 92);
            else
                picture.Fill(60, 86, 60, 146);
        trackName.Node.Rect.PlaceAlongTop(40, 42, 24, low ? 144 : 24);
    }

    /// <summary>
    /// Updates the countdown, which runs to the next start even if the player hasn't entered the race.
    /// </summary>
    protected override void OnFrame()
    {
        if (!mHasChampionshipRaces || !Game.IsActive()) return;
        var left = mIsInQueue ? Queue.GetTimeToRace() : Queue.GetTimeToNextEnterableRace();
        if (!left.HasSecondChanged(ref mLastSecond)) return;
        // If the player has entered the race, shows the time as a clock with seconds, as on the calendar page.
        raceCountdown!.Style = mIsInQueue ? TextStyles.Clock : TextStyles.Title;
        raceCountdown.Text = mIsInQueue ? RaceCountdownTexts.Text(left) : GameUtility.FormatTimeSpan(left);
        // Updates the number of friends in the room, because friends can join or leave at any time.
        ShowFriendCount();
        // If the team has joined or left the queue for a race, refreshes
        // the whole page, because other races can be entered now.
        if (mIsInQueue != Queue.isInQueue) UIManager.instance.RefreshCurrentPage();
    }
}

/// <summary>Plays the entrance animation of the race buttons in two parts, one after the other.</summary>
public class UIHomeScreenRaceButtonAnimEventHandler : Component
{
    public Animator[] part1Animators = [], part2Animators = [];

    public void StartPart1() => Start(part1Animators, part2Animators);
    public void StartPart2() => Start(part2Animators, part1Animators);

    private static void Start(Animator[] now, Animator[] then)
    {
        foreach (var animator in now) animator.SetTrigger("Play");
        foreach (var animator in then) animator.ResetTrigger("Play");
    }
}

/// <summary>The button to the page with all kinds of races.</summary>
public class UIHomeScreenExhibitionButton : UIElement
{
    public Button button;

    protected override void Layout(UIBuilder ui)
    {
        ui.Button(out button, Texts.RaceEvents).Fill();
        button.Clicked.AddPermanent(OnButton);
    }

    public static void OnButton() => UIManager.instance.ChangeScreen(UIScreenType.RaceEventsScreen);
}

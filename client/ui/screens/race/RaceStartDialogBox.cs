/// <summary>
/// Counts down the last seconds before the race that the player has entered, and shows where it is held. The dialog
/// stays open until the race's first page has opened; otherwise the page below would offer the next race for a moment.
/// </summary>
public class RaceStartDialogBox : UIDialogBox
{
    public Label countdown, trackName, pwfTrackName;
    public Flag flag, pwfFlag;
    public CircuitOutlineGraphic trackImage, pwfTrackImage, mastersTournamentTrackImage;
    public Node calendarRaceObject,
        exhibitionRaceObject,
        eventObject,
        playWithFriendsObject,
        mastersTournamentObject,
        pwfTimerContainer,
        pwfRaceStartContainer;
    /// <summary>
    /// Takes up the same area as pwfTrackImage. ShowLobbyRace makes just one of the two active.
    /// </summary>
    private Icon mMysteryCircuitIcon = null!;
    /// <summary>
    /// The number that the countdown showed last. -1 means that nothing has been shown since Show,
    /// so that UpdateCountdown accepts any first reading.
    /// </summary>
    private int mLastSecond = -1;

    /// <summary>
    /// Read afresh from the client's data at each use, not stored when the dialog opens.
    /// </summary>
    private static GameModes Mode => MultiplayerClient.instance.data.mGameMode;

    /// <summary>
    /// The five mode panels lie on top of each other, and the two countdown texts share one box in
    /// the same way. The dialog is therefore only readable after ShowPanel has chosen which of them
    /// are active.
    /// </summary>
    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Node.Rect.Height = 436;
        LayoutCircuit(dialog, Texts.ToTheGrid, out trackName, out flag, out trackImage).GetNode(out calendarRaceObject);
        LayoutCircuit(dialog, Texts.RaceWithFriends, out pwfTrackName, out pwfFlag, out pwfTrackImage)
            .GetNode(out playWithFriendsObject);
        new UIBuilder(playWithFriendsObject).Icon(out mMysteryCircuitIcon, "help", 120, TextColour.Bone)
            .Fill(72, 56, 72, 204);
        LayoutCircuit(dialog, Texts.Tournament, out _, out var tournamentCountryFlag, out mastersTournamentTrackImage)
            .GetNode(out mastersTournamentObject);
        // Show sets only the outline for a tournament, so this flag would never get a nationality.
        tournamentCountryFlag.SetActive(false);
        Sign(dialog, "cash", Texts.ExhibitionRace).GetNode(out exhibitionRaceObject);
        Sign(dialog, "star", Texts.Event).GetNode(out eventObject);
        dialog.Panel.Box(countdownBox =>
        {
            countdownBox
                .Text(out countdown, "", TextStyles.HugeName with { Slant = Theme.SlantPerHeight },
                    alignment: Align.Centre).Fill().GetNode(out pwfTimerContainer);
            countdownBox.Text(out _, Texts.RaceStartsNow, TextStyles.SlantedNameLarge, TextColour.Amber, Align.Centre)
                .Fill().GetNode(out pwfRaceStartContainer);
        }).AlongBottom(84, 20, 24, 24).IgnoreLayout();
    });

    private static PlacedElement LayoutCircuit(DialogFrame dialog, string mode, out Label name, out Flag flag,
        out CircuitOutlineGraphic circuit)
    {
        var place = dialog.Panel.Box().Fill().IgnoreLayout();
        var ui = new UIBuilder(place.Node);
        ui.Put("Circuit", out circuit).Fill(72, 56, 72, 204);
        circuit.Next = true;
        ui.Flag(out flag, 40).At(24, 24, 40, 28);
        ui.Text(out _, mode, TextStyles.Text, alignment: Align.Centre).AlongBottom(23, 170, 24, 24);
        ui.Text(out name, "", TextStyles.Title, alignment: Align.Centre).AlongBottom(44, 124, 24, 24);
        return place;
    }

    private static PlacedElement Sign(DialogFrame dialog, string iconName, string mode) => dialog.Panel.Box(place =>
    {
        place.Icon(iconName, 96).AlongTop(96, 96);
        place.Text(out _, mode, TextStyles.Title, alignment: Align.Centre).AlongBottom(44, 124, 24, 24);
    }).Fill().IgnoreLayout();

    /// <summary>
    /// Fills the panel of the current mode once, from the data at the time of the call. After that,
    /// OnFrame refreshes only the number, so a change of circuit needs another call.
    /// </summary>
    public void Show()
    {
        // Without this, a countdown that had ended at 0 would block the next one: a first reading
        // of 10 is not below 0, and UpdateCountdown would return early.
        mLastSecond = -1;
        // WMC and NotSet have no panel: null hides all five and leaves the countdown alone. A mode
        // without an arm throws here, so a new mode needs one. This call must also come before
        // UpdateCountdown, which does nothing while the timer container is inactive.
        ShowPanel(Mode switch
        {
            GameModes.Championship => calendarRaceObject,
            GameModes.Exhibition => exhibitionRaceObject,
            GameModes.Event => eventObject,
            GameModes.PlayWithFriends => playWithFriendsObject,
            GameModes.Tournament => mastersTournamentObject,
            GameModes.WMC or GameModes.NotSet => null,
        }, starts: false);
        if (Mode == GameModes.Championship && Game.instance.player.playerChampionshipData.GetCurrentRace() is
            { } circuit)
        {
            trackName.SetLocalisedText(circuit.Name);
            flag.SetNationality(circuit.Country);
            trackImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
        }
        // The pattern also fails for a null manager, so the outline is only looked up during an
        // active tournament.
        if (Mode == GameModes.Tournament && Game.instance.tournamentManager is { TournamentActive: true } tournament)
            mastersTournamentTrackImage.Outline =
                CircuitDetailsLookup.GetOutline(tournament.GetCircuit(tournament.DayIndex)!);
        if (Mode == GameModes.PlayWithFriends) ShowLobbyRace();
        if (Mode == GameModes.Event) Game.instance.eventManager.ShowEventName(eventObject);
        Open();
        // Fills in the number at once; otherwise the label would keep its old text until the next
        // OnFrame.
        UpdateCountdown();
    }

    /// <summary>
    /// Serves both the countdown and the race start. The circuit is null for a mystery track, and a
    /// lookup that yields null is shown in the same way: question icon and substitute name, without
    /// flag or outline.
    /// </summary>
    private void ShowLobbyRace()
    {
        var race = PlayWithFriends.instance.lobbyManager.GetRaceDetails();
        var circuit = race.mysteryTrack
            ? null
            : Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuitName, race.circuitLayout);
        pwfTrackName.SetLocalisedText(circuit?.Name ?? Texts.MysteryCircuit);
        pwfFlag.SetActive(circuit != null);
        pwfTrackImage.SetActive(circuit != null);
        mMysteryCircuitIcon.SetActive(circuit == null);
        // The flag and outline may still hold an earlier circuit here, but both have just been
        // hidden.
        if (circuit == null) return;
        pwfFlag.SetNationality(circuit.Country);
        pwfTrackImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
    }

    /// <summary>Call when the countdown in a private room with friends has ended and the race is loading.</summary>
    public void ShowPlayWithFriendsRaceStart()
    {
        // Hiding the timer container also stops UpdateCountdown, so no number changes and no tone
        // sounds while the start text is shown.
        ShowPanel(playWithFriendsObject, starts: true);
        ShowLobbyRace();
        Open();
    }

    /// <summary>
    /// Activates the given panel and hides the other four; null matches none of them. Exactly one
    /// of the two countdown containers is active afterwards.
    /// </summary>
    private void ShowPanel(Node? panel, bool starts)
    {
        foreach (var panelNode in new[]
            { calendarRaceObject, exhibitionRaceObject, eventObject, playWithFriendsObject, mastersTournamentObject })
            panelNode.SetActive(panelNode == panel);
        pwfTimerContainer.SetActive(!starts);
        pwfRaceStartContainer.SetActive(starts);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        UpdateCountdown();
    }

    private void UpdateCountdown()
    {
        if (!pwfTimerContainer.IsSelfActive || !Game.IsActive()) return;
        // The casts drop the fraction, so 3.9 seconds left shows 3, and the last second shows 0. A
        // time that has already passed is held at 0.
        var seconds = Math.Max(0, Mode == GameModes.PlayWithFriends
            ? (int)PlayWithFriends.instance.lobbyManager.GetRaceStartTimeRemainingSec()
            : (int)Game.instance.raceQueueManager.GetTimeToRace().TotalSeconds);
        // Stops at the start of the race, because the clock then begins to count down to the next race.
        if (mLastSecond >= 0 && seconds >= mLastSecond) return;
        // Reached only by the first reading or a lower one, so the tone sounds once per new number
        // and not on each frame. If a slow frame jumps from 5 to 3, it sounds once.
        mLastSecond = seconds;
        GameUtility.SetOptionalTextIntValue(countdown, seconds);
        AudioManager.instance.tone.Play();
    }
}

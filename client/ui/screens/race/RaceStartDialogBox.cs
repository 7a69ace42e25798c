using GameModes = VLTShared.GameModes;

/// <summary>The last seconds before a race that the player waits for: where it goes, and a clock that ticks.</summary>
public class RaceStartDialogBox : UIDialogBox
{
    public Label countdown, trackName, modeName;
    public Flag flag;
    public CircuitSign trackImage;
    public Node calendarRaceObject, exhibitionRaceObject, pwfTimerContainer, pwfRaceStartContainer;
    private int mLastSecond = -1;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        dialog.Panel.Node.Rect.Height = 436;
        dialog.Panel.Box(place =>
        {
            place.Put("Circuit", out trackImage).Fill(72, 56, 72, 204);
            trackImage.Next = true;
            place.Flag(out flag, 40).At(24, 24, 40, 28);
        }).Fill().Loose().As(out calendarRaceObject);
        dialog.Panel.Icon("flag", 96).Along(96, 110).Loose().As(out exhibitionRaceObject);
        dialog.Panel.Column(words =>
        {
            words.Text(out modeName, "", Cut.Text, Ink.Soft, Align.Centre);
            words.Text(out trackName, "", Cut.Title, align: Align.Centre);
            words.Space(8);
            words.Row(clock => clock.Text(out countdown, "", Cut.Board with { Lean = Theme.Lean }, align: Align.Centre).Grow()).Tall(84).As(out pwfTimerContainer);
            words.Text(out _, Texts.RaceStartsNow, Cut.LiveL, Ink.Amber, Align.Centre).As(out pwfRaceStartContainer);
        }, 0).AlongFoot(190, 20, 24, 24).Loose();
    });

    public void Show()
    {
        mLastSecond = -1;
        var mode = MultiplayerClient.instance.data.mGameMode;
        var circuit = mode switch
        {
            GameModes.Championship => Game.instance.player.playerChampionshipData.GetCurrentRace(),
            GameModes.Event => Game.instance.eventManager.GetCircuit(),
            _ => null,
        };
        Show(circuit, mode switch { GameModes.Exhibition => Texts.ExhibitionRace, GameModes.Event => Texts.Event, _ => Texts.ToTheGrid }, false);
        UpdateCountdown();
    }

    /// <summary>A room of friends has counted down: the race loads.</summary>
    public void ShowPlayWithFriendsRaceStart() => Show(null, Texts.ToTheGrid, true);

    private void Show(Circuit? circuit, string mode, bool starts)
    {
        Open();
        calendarRaceObject.SetActive(circuit != null);
        exhibitionRaceObject.SetActive(circuit == null);
        pwfTimerContainer.SetActive(!starts);
        pwfRaceStartContainer.SetActive(starts);
        modeName.Say(circuit == null ? "" : mode);
        trackName.Say(circuit?.Name ?? mode);
        if (circuit == null) return;
        flag.SetNationality(Countries.ByIndex(circuit.Country));
        trackImage.Outline = CircuitLooks.OutlineOf(circuit);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        UpdateCountdown();
    }

    private void UpdateCountdown()
    {
        if (!pwfTimerContainer.ActiveSelf || !Game.IsActive()) return;
        var seconds = Math.Max(0, (int)Game.instance.raceQueueManager.GetTimeToRace().TotalSeconds);
        if (seconds == mLastSecond) return;
        mLastSecond = seconds;
        GameUtility.SetOptionalTextIntValue(countdown, seconds);
        AudioManager.instance.tone.Play();
    }
}

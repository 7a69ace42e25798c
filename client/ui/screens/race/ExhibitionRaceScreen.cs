/// <summary>The card that leads to exhibition races, in which the player only races for money.</summary>
public class UIExhibitionRace : RaceKindCard
{
    public Label nextRaceTimer => countdownText;
    public Button raceButton => button;

    protected override (string For, TimeSpan Left) Countdown => (Texts.StartsIn, Queue.GetExhibitionCountdownSeconds());

    protected override void OnCreate() => button.Clicked.AddPermanent(OnRaceButton);

    public void Refresh()
    {
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        var unlockTier = Game.instance.titleDataManager.balanceDataTable.exhibitionUnlockTier;
        Setup("cash", Texts.ExhibitionRace, Texts.ExhibitionInfo, null, series >= unlockTier,
            ExhibitionRaceScreen.GetBestResultPrizeText());
        prizeTitle.SetLocalisedText(Texts.BestResult);
        // Replaces the description that Setup has just written, so it must come after it. Tiers
        // count from 0: an unlockTier of 2 is shown to the player as tier 3.
        if (series < unlockTier) text.SetLocalisedText(Texts.HomeOpensInTier, unlockTier + 1);
    }

    public static void OnRaceButton()
    {
        // The checks run from left to right and stop at the first that fails, so the readiness of
        // the cars is looked at last.
        if (UIHomeScreenRaceButton.IsTeamReady() && !UIHomeScreenRaceButton.IsRespecNeeded()
            && RaceEventsScreen.AreBothCarsReadyToRace())
            UIManager.instance.ChangeScreen(UIScreenType.ExhibitionRaceScreen);
    }
}

/// <summary>Shows the player's car and the prizes of an exhibition race, which he can enter here.</summary>
public class ExhibitionRaceScreen : UIScreen
{
    /// <summary>
    /// Used for the entry panel and for the panel that replaces it after entering, so both cover
    /// the same width.
    /// </summary>
    private const float PanelWidth = 480;

    /// <summary>The places whose prizes are shown, counted from 0.</summary>
    private static readonly int[] PrizeTablePlaces = [0, 1, 5, 10, 15];

    public CarShowcase stage;
    public UIPrimaryPurchaseButton raceButton;
    public Label enterRaceTimer, maxReward;
    public Label[] brackets;
    public CalendarScreenEnteredRace enteredRace;
    public Button cancelButton;
    /// <summary>
    /// Takes its length from PrizeTablePlaces, as brackets does. A place added to that table gets
    /// its row, labels and prize without further changes.
    /// </summary>
    private readonly Label[] mPlaceLabels = new Label[PrizeTablePlaces.Length];
    private Node mEntry = null!;
    /// <summary>
    /// The second that was last written to the timer. SetupRace sets it to int.MinValue to force a
    /// new text.
    /// </summary>
    private int mLastSecond;

    private static RaceQueueManager Queue => Game.instance.raceQueueManager;
    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    public override bool hasNextRaceCountdown => Queue.queuedMode == GameModes.Exhibition;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.ExhibitionRace;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Box(panel =>
        {
            panel.Title(out maxReward).AlongTop(44, 20, 24, 24);
            panel.TextLine(Texts.BestResult).AlongTop(23, 66, 24, 24);
            panel.Column(list =>
            {
                brackets = new Label[PrizeTablePlaces.Length];
                // The row's callback captures i, which all passes of a for loop share. The labels
                // land in the right places only because the callback runs within its own pass;
                // after the loop, i would be past the end.
                for (var i = 0; i < PrizeTablePlaces.Length; i++)
                    list.Row(row =>
                    {
                        row.Name(out mPlaceLabels[i]).Grow();
                        row.Value(out brackets[i]);
                    }).Height(38);
            }, 0).Fill(24, 106, 24, 168);
            panel.Small(Texts.StartsIn).BottomLeft(24, 132, 150, 18);
            panel.Title(out enterRaceTimer).BottomLeft(24, 93, 200, 40);
            panel.Add(out raceButton).AlongBottom(56, 16, 16, 6);
        }).BottomRight(24, 24, PanelWidth, 472).On(Surface.Panel).GetNode(out mEntry);
        page.Add(out EnteredExhibitionRacePanel entry).BottomRight(24, 24, PanelWidth, 436).Hidden();
        enteredRace = entry;
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        cancelButton.Clicked.Add(OnCancelRaceButton);
        enteredRace.Left = SetupRace;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        EmbeddedMatchServer.Open();
        stage.Open(CarRenderManager.instance.GetPlayerLiveryData());
    }

    public override void Refresh()
    {
        base.Refresh();
        SetupRace();
        SetupRewards();
    }

    public override void OnExit()
    {
        stage.Close();
        base.OnExit();
    }

    /// <summary>
    /// Shows either the panel for entering or the one for waiting, depending on the queue. It runs
    /// at each refresh and is also the callback for leaving the waiting panel, so it has to undo
    /// everything that ShowTravelArrangements sets.
    /// </summary>
    public void SetupRace()
    {
        if (Queue.queuedMode == GameModes.Exhibition)
        {
            ShowTravelArrangements();
            return;
        }
        enteredRace.SetActive(false);
        mEntry.SetActive(true);
        backButtonInteractable = true;
        // Without a current series there is no price to show, so the button is not set up.
        if (ChampionshipProgress.currentSeries is not { } series) return;
        raceButton.Setup(new() { title = Texts.EnterRace, money = series.ExCost, tokens = series.ExCostTokens },
            OnEnterRace, true);
        raceButton.OverrideShowFinanceDialogBox(false);
        // Resetting the second and calling OnUpdate directly writes the timer and the state of the
        // button at once, rather than when the next second begins. The button must have been set
        // up before this.
        mLastSecond = int.MinValue;
        OnUpdate();
    }

    /// <summary>
    /// The prize money by place, with first place at index 0. The list is empty and never null if
    /// there is no series or it has no payments, so the methods that read it show an amount of 0.
    /// </summary>
    private static List<int> PaymentsByPlace => ChampionshipProgress.currentSeries is { } series
        ? Game.instance.seriesManager.GetPerRacePayments(series) ?? []
        : [];

    public static string GetFirstPrizeText() => GameUtility.Cash(PaymentsByPlace.FirstOrDefault(), true);

    /// <summary>The prize money if the team's cars finish first and second.</summary>
    public static string GetBestResultPrizeText() => GameUtility.Cash(PaymentsByPlace.Take(2).Sum(), true);

    public void SetupRewards()
    {
        var pay = PaymentsByPlace;
        for (var i = 0; i < brackets.Length; i++)
        {
            // The table's places count from 0 like the list, so 15 reads the sixteenth payment,
            // and the label adds 1 to show 16th. A place beyond the end of the list pays 0.
            brackets[i].Text = GameUtility.Cash(pay.ElementAtOrDefault(PrizeTablePlaces[i]), true);
            mPlaceLabels[i].Text = GameUtility.OrdinalString(PrizeTablePlaces[i] + 1);
        }
        maxReward.Text = GetBestResultPrizeText();
    }

    public void ShowTravelArrangements()
    {
        // Going back is blocked while the player waits. SetupRace allows it again when he is no
        // longer in the queue.
        backButtonInteractable = false;
        mEntry.SetActive(false);
        enteredRace.SetActive(true);
        // No circuit is passed here, unlike on the event page, which hands over the circuit of the
        // day.
        enteredRace.Setup(null, (int)GameModes.Exhibition);
    }

    /// <summary>
    /// The race is paid for only if both cars are ready, and OnPaidForRace joins the queue once the
    /// payment has gone through.
    /// </summary>
    public void OnEnterRace()
    {
        if (RaceEventsScreen.AreBothCarsReadyToRace()) Queue.PayForRace(GameModes.Exhibition, OnPaidForRace);
    }

    public static void OnPaidForRace() => Queue.EnterRaceQueue(GameModes.Exhibition);

    public override void OnUpdate()
    {
        base.OnUpdate();
        var left = Queue.GetExhibitionCountdownSeconds();
        // Writes the labels only when the visible second has changed, not at each update.
        if (!left.HasSecondChanged(ref mLastSecond)) return;
        GameUtility.FormatTimeSpan(left, enterRaceTimer);
        raceButton.ShowRaceEntryState(GameModes.Exhibition);
    }

    public void OnCancelRaceButton()
    {
        // Removes the player only if the queue holds an exhibition race, because the other game
        // modes use the same queue.
        if (Queue.queuedMode == GameModes.Exhibition) Queue.RemoveFromQueue(false);
    }
}

/// <summary>
/// The entered exhibition race. It has no image of its own, because the page already shows the player's car.
/// </summary>
public sealed class EnteredExhibitionRacePanel : CalendarScreenEnteredRace
{
    protected override float ImageWidth => 0;
}

using Career;

/// <summary>The way to a race that is only about money: when the next one starts and what it can pay.</summary>
public class UIExhibitionRace : RaceKind
{
    public Label maxReward, nextRaceTimer;
    private int mLastSecond;
    private bool mUpdate;

    public Button raceButton => button;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        ui.Row(row =>
        {
            row.Icon("clock", 16, Ink.Soft);
            row.Name(out nextRaceTimer).Grow();
            row.Heading(out maxReward);
        }).Along(26, 20, 24, 24);
    }

    protected override void OnCreate() => button.Clicked.Wire(OnRaceButton);

    protected override void OnActivate()
    {
        if (!Game.IsActive() || !Game.IsActiveAndComplete()) return;
        (mLastSecond, mUpdate) = (-1, nextRaceTimer != null);
        Setup("cash", Texts.ExhibitionRace, Texts.ExhibitionInfo, null, true);
        GameUtility.SetOptionalText(maxReward, ExhibitionRaceScreen.BestResult());
    }

    protected override void OnFrame()
    {
        if (!mUpdate) return;
        var left = Game.instance.raceQueueManager.GetExhibitionCountdownSeconds();
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        GameUtility.FormatTimeSpan(left, nextRaceTimer);
    }

    public static void OnRaceButton()
    {
        if (UIHomeScreenRaceButton.IsTeamReady() && !UIHomeScreenRaceButton.IsRespecNeeded() && RaceEventsScreen.HasTeam()) UIManager.instance.ChangeScreen(UIScreenType.ExhibitionRaceScreen);
    }

    public static void OnRespec() => UIHomeScreenRaceButton.OnRespec();
}

/// <summary>What an exhibition race pays, and the way onto its grid.</summary>
public class ExhibitionRaceScreen : UIScreen
{
    /// <summary>The places whose prizes are shown, counted from 0.</summary>
    private static readonly int[] Shown = [0, 1, 5, 10, 15];

    public UIMainPurchaseButton raceButton;
    public Label enterRaceTimer, maxReward;
    public Label[] brackets;
    public CalendarScreenEnteredRace enteredRace;
    public Button cancelButton;
    private Node mEntry = null!;
    private RaceScene mScene = null!;
    private int mLastSecond, mDisableSeconds;

    private static RaceQueueManager Queue => Game.instance.raceQueueManager;
    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    protected override void Layout(Ui ui) => ui.ListAndDetail(page =>
    {
        screenName = Texts.ExhibitionRace;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(entry =>
        {
            entry.Box(prize =>
            {
                prize.Put("Race", out mScene).Fill();
                prize.Text(out maxReward, "", Cut.Title).AlongFoot(44, 44, 24, 24);
                prize.Text(out _, Texts.BestResult, Cut.Text, Ink.Soft).AlongFoot(23, 20, 24, 24);
            }).Fill(0, 0, 448, 0).On(Surface.Panel);
            entry.Box(panel =>
            {
                panel.Column(list =>
                {
                    brackets = new Label[Shown.Length];
                    for (var i = 0; i < Shown.Length; i++)
                    {
                        if (i > 0) list.Line();
                        list.Row(row =>
                        {
                            row.Heading(out var place).Grow();
                            place.Text = GameUtility.OrdinalString(Shown[i] + 1);
                            row.Value(out brackets[i]);
                        }).Grow();
                    }
                }, 0).Fill(24, 12, 24, 168);
                panel.Small(Texts.StartsIn).Foot(24, 132, 150, 18);
                panel.Clock(out enterRaceTimer).Foot(24, 93, 200, 40);
                panel.Add(out raceButton).AlongFoot(56, 16, 16, 6);
            }).AlongRight(432).On(Surface.Panel);
        }).Fill(24, 88, 24, 24).As(out mEntry);
        page.Add(out enteredRace).Fill(24, 88, 24, 24).Hidden();
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancelRaceButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        OwnMatchServer.Open();
        (mDisableSeconds, mLastSecond) = (Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds, int.MinValue);
        mScene.Show(Game.instance.player.team.GetLiveryData());
        SetupRace();
        SetupRewards();
    }

    public void SetupRace()
    {
        if (Queue.isInQueue)
        {
            ShowTravelArrangements();
            return;
        }
        enteredRace.SetActive(false);
        mEntry.SetActive(true);
        backButtonInteractable = true;
        if (Place.currentSeries is not { } series) return;
        raceButton.Setup(new() { title = Texts.EnterRace, money = series.ExCost, tokens = series.ExCostTokens, transactionType = Transaction.Type.Debit }, OnEnterRace, true);
        raceButton.SetInteractable(true);
        raceButton.OverrideShowFinanceDialogBox(false);
    }

    private static List<int> Payments => Place.currentSeries is { } series ? Game.instance.seriesManager.GetPerRacePayments(series) ?? [] : [];

    public static string FirstPrize() => ChampionshipLooks.Money(Payments.FirstOrDefault(), true);

    /// <summary>First and second place together.</summary>
    public static string BestResult() => ChampionshipLooks.Money(Payments.Take(2).Sum(), true);

    public void SetupRewards()
    {
        var pay = Payments;
        for (var i = 0; i < brackets.Length; i++) brackets[i].Text = ChampionshipLooks.Money(pay.ElementAtOrDefault(Shown[i]), true);
        maxReward.Text = BestResult();
    }

    public void ShowTravelArrangements()
    {
        backButtonInteractable = false;
        mEntry.SetActive(false);
        enteredRace.SetActive(true);
        enteredRace.Setup(null, (int)GameModes.Exhibition);
    }

    public void OnEnterRace()
    {
        if (RaceEventsScreen.HasTeam()) Queue.PayForRace(GameModes.Exhibition, OnPaidForRace);
    }

    public void OnPaidForRace()
    {
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        Place.GoRacing();
        Game.instance.teamManager.ClearTeams();
        Queue.AddToQueue();
        ShowTravelArrangements();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        var left = Queue.GetExhibitionCountdownSeconds();
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        enterRaceTimer.Text = RaceClock.Text(left);
        raceButton.SetOpenForEntries(left.TotalSeconds > mDisableSeconds);
    }

    public void OnCancelRaceButton()
    {
        if (!Queue.isInQueue) return;
        Queue.RemoveFromQueue(false);
        enteredRace.SetActive(false);
        SetupRace();
    }
}

/// <summary>
/// Shows the races of the championship, beginning with the next one, which the player can enter here.
/// </summary>
public class CalendarScreen : UIScreen
{
    public ChampionshipStanding standing;
    public UIChampionship championshipWidget;
    public UISeries seriesWidget;
    public Button prizesButton, cancelButton;
    public CalendarScreenRace[] races;
    public CalendarScreenEnteredRace enteredRace;

    /// <summary>
    /// Looked up again at each use, so the page doesn't hold on to the data of a player or game
    /// that has been replaced.
    /// </summary>
    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    public override bool hasNextRaceCountdown => true;

    protected override void Layout(UIBuilder ui) => ui.LayoutStaggeredGridPage(page =>
    {
        screenName = Texts.Calendar;
        navBarSettings = new() { showContinueButton = false };
        page.LayoutProgressRow(row =>
        {
            row.Add(out standing).Grow();
            row.Button(out prizesButton, Texts.RulesAndPrizes, "info");
        });
        championshipWidget = standing.championship;
        seriesWidget = standing.series;
        // Slot 0 is the large one for the next race, and slots 1 to 7 lie in the grid. SetupRaces
        // relies on this order.
        races = new CalendarScreenRace[8];
        page.LayoutFeaturedItem(panel =>
        {
            // An out argument must have exactly the declared type, so the widget goes through a
            // local variable before it enters the array.
            panel.Add(out CalendarNextRace nextRaceWidget).Fill();
            races[0] = nextRaceWidget;
        });
        page.LayoutStaggeredGrid(out _, slots =>
        {
            for (var i = 1; i < races.Length; i++) slots.Add(out races[i]);
        });
        // Lies over the slots and stays hidden until Refresh finds that the player is queued.
        page.Add(out enteredRace).Fill(24, 176, 24, 24).Hidden();
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        prizesButton.Clicked.Add(OnPrizes);
        cancelButton.Clicked.Add(OnCancelRaceButton);
        // The entered race notices by itself that the queue was left, and Refresh then brings the
        // slots back.
        enteredRace.Left = Refresh;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // OnExit removes this handler again. Without that, the queue would go on calling a closed
        // page, and a second visit would refresh it twice.
        Queue.OnNextRaceUpdated += Refresh;
    }

    public override void OnExit()
    {
        base.OnExit();
        Queue.OnNextRaceUpdated -= Refresh;
    }

    public override void Refresh()
    {
        base.Refresh();
        championshipWidget.Setup(ChampionshipProgress.currentChampionship);
        seriesWidget.Setup(ChampionshipProgress.currentSeries);
        var queuedMode = Queue.queuedMode;
        // While queued, the player can't go back from here and has to use the cancel button first.
        backButtonInteractable = queuedMode == null;
        enteredRace.SetActive(queuedMode != null);
        if (queuedMode is { } mode)
        {
            enteredRace.Setup(Queue.GetCircuitOfEnteredRace(), (int)mode);
            foreach (var race in races) race.SetActive(false);
        }
        else
            SetupRaces();
    }

    /// <summary>
    /// Fills the slots with the races in their order, beginning with the next race. If there is a slot left, the next
    /// race appears again at the end.
    /// </summary>
    private void SetupRaces()
    {
        // Also keeps the remainders below from dividing by zero.
        if (ChampionshipProgress.currentChampionship is not { Races.Count: > 0 } championship) return;
        var count = championship.Races.Count;
        var max = Game.instance.seriesManager.GetMaxAvailablePointsForChampionship(championship);
        var tutorial = championship.IsTutorialChampionship();
        for (var k = 0; k < races.Length; k++)
        {
            // With 5 races and nextRaceIndex 3, slots 0 to 5 show races 3, 4, 0, 1, 2, 3, and
            // slots 6 and 7 are hidden. From 8 races on, the slots are full before the next race
            // could appear again.
            var isRaceShown = tutorial ? k < 2 : k <= count;
            races[k].SetActive(isRaceShown);
            if (!isRaceShown) continue;

            // In the tutorial, the first slot shows the championship's
            // second race, and the second slot shows its first race.
            var (raceIndex, shownCircuitIndex) = tutorial
                ? (k, 1 - k)
                : ((Queue.nextRaceIndex + k) % count, (Queue.nextRaceIndex + k) % count);
            races[k].Setup(championship.Races[shownCircuitIndex], (int)GameModes.Championship,
                ChampionshipProgress.entryFee, championship.RaceEntryFeeTokens, raceIndex, max, k == 0,
                tutorial ? 1 - k : k);
        }
    }

    public void OnCancelRaceButton()
    {
        // Doesn't refresh the page itself. Once isInQueue is false, the entered race calls Left on
        // its next frame.
        if (Queue.isInQueue) Queue.RemoveFromQueue(false);
    }

    private static void OnPrizes()
    {
        if (ChampionshipProgress.currentChampionship is { } championship)
            UIManager.instance.dialogBoxManager.GetDialog<ConfirmChampionshipDialogBox>()?.Show(championship, false);
    }
}

/// <summary>
/// The button to the tournament, with today's circuit and the leaders.
/// Between two tournaments, it leads to the tournament's shop.
/// </summary>
public class UIMastersTournamentRace : RaceKindCard
{
    /// <summary>
    /// Layout creates this many rows once, and RefreshPanel only refills them, so a change here
    /// affects the height that the column needs at the bottom of the card.
    /// </summary>
    private const int MaxLeaders = 3;

    public Button leaderboardButton;
    public Label trackName;
    public Flag flag;
    public NarrowLeaderboardEntry[] leaders;
    private Node _circuitRow = null!;

    private static TournamentManager Tournament => Game.instance.tournamentManager;

    /// <summary>
    /// Compares the ID of the player's series with the unlock tier. Both count from 0, which is why
    /// RefreshPanel adds 1 before it shows the tier. With an unlock tier of 2, a player in series 2
    /// can enter, and one in series 1 reads that the tournament opens in tier 3.
    /// </summary>
    public static bool IsUnlocked => Game.instance.player.playerChampionshipData.currentSeriesID
        >= Game.instance.titleDataManager.balanceDataTable.tournamentUnlockTier;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.IconButton(out leaderboardButton, "podium", 40).Right(16, 14, 40, 40);
        // The flag and the name share one row whose node is kept, so that RefreshPanel can hide
        // both with a single call on days without a circuit.
        ui.Row(place =>
        {
            place.Flag(out flag);
            place.Name(out trackName).Grow();
        }).AlongTop(40, 14, 24, 64).GetNode(out _circuitRow);
        ui.Column(rows => leaders = rows.AddMany<NarrowLeaderboardEntry>(MaxLeaders), 4).AlongBottom(152, 212, 12, 12);
    }

    protected override void OnCreate()
    {
        button.Clicked.AddPermanent(OnRaceButton);
        leaderboardButton.Clicked.AddPermanent(() =>
            UIManager.instance.ChangeScreen(UIScreenType.MastersLeaderboardScreen));
    }

    /// <summary>
    /// Reads the state anew from the managers at each call and keeps nothing between calls. There
    /// are three cases to cover: the player's tier is too low, the tier is high enough but no
    /// tournament is running, or a tournament is running.
    /// </summary>
    public void RefreshPanel()
    {
        var open = IsUnlocked;
        var active = Tournament.TournamentActive;
        // Null stands for "no circuit to show", both for a locked tournament and between two
        // tournaments. The check further down hides the row in that case, so the country and name
        // are read only from a real circuit.
        var today = open && active ? Tournament.GetCircuit(Tournament.DayIndex) : null;
        Setup("tournament", Texts.Tournament, Texts.NextTournament, today, open, GetFirstPrizeText());
        // The races themselves pay no money.
        prizeTitle.SetLocalisedText(Texts.WinsTournament);
        icon.Color = CurrencyColours.GetCurrencyColour(Career.CurrencyType.TournamentTokens);
        // If the tier is high enough but no tournament is running, neither branch applies and the
        // text stays as it is after Setup. The day index counts from 0, so index 0 of a tournament
        // of 5 days is passed on as day 1 of 5.
        if (!open)
            text.SetLocalisedText(Texts.TournamentOpensInTier,
                Game.instance.titleDataManager.balanceDataTable.tournamentUnlockTier + 1);
        else if (active) text.SetLocalisedText(Texts.DayOfDays, Tournament.DayIndex + 1, Tournament.TournamentLength);
        _circuitRow.SetActive(today != null);
        if (today != null)
        {
            flag.SetNationality(today.Country);
            trackName.SetLocalisedText(today.Name);
        }
        leaderboardButton.SetActive(open);
        // The leaderboard is read only while the tournament is open to the player and running.
        // Otherwise the list is empty, so that no leader of an earlier tournament is handed to a
        // row.
        var rows = open && active
            ? TournamentLeaderboards.GetRows(Game.instance.tournamentLeaderboards.NewestLeaderboard)
            : [];
        UIBuilder.Fill(leaders, rows, (row, leader) => row.Setup(leader, LeaderboardType.Masters));
    }

    /// <summary>
    /// Takes the cash from the first entry of the reward list. The types and values are parallel
    /// arrays: if Cash is at index 1 of the types, the amount is at index 1 of the values. An empty
    /// list fails the list pattern, and a prize without cash gives the index -1, so both end in an
    /// empty text.
    /// </summary>
    private static string GetFirstPrizeText() => Tournament.GetTournamentLeaderboardRewards() is
            [{ rewards: var first }, ..]
        && Array.IndexOf(first.types, Career.TournamentRewardType.Cash) is >= 0 and var cash
            ? GameUtility.Cash(first.values[cash], true)
            : "";

    /// <summary>What the clock counts down to: the next start, the next day, the end, or the next tournament.</summary>
    protected override (string For, TimeSpan Left) Countdown =>
        !Tournament.TournamentActive ? (Texts.StartsIn, Tournament.GetTournamentStartCountdown())
        : Tournament.HasRaceLeftToday ? (Texts.StartsIn, Queue.GetMastersTournamentCountdownSeconds())
        : (Tournament.DayEndCountdownText, Tournament.TimeTillNextTick);

    /// <summary>
    /// A locked card ignores the click. Otherwise the second check runs only if both cars are
    /// ready, and the last step shares its choice of page with the button on the home screen, which
    /// opens the shop between two tournaments.
    /// </summary>
    private static void OnRaceButton()
    {
        if (!IsUnlocked) return;
        App.instance.carRenderManager?.CleanupTextureCache(null);
        if (RaceEventsScreen.AreBothCarsReadyToRace() && !RaceEventsScreen.IsRespecNeeded())
            UIHomeScreenTournamentButton.Open();
    }
}

/// <summary>The button on the home screen that leads to the tournament, or to its shop while there is none.</summary>
public class UIHomeScreenTournamentButton : UIElement
{
    public Button button;
    public Label text;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Button(out button, Texts.Tournament, "tournament").Pad(12, 0, 14, 0).Height(32);
        // This is the button's own label, so whatever Refresh writes replaces the caption. That is
        // why Refresh has to put the word for the tournament back in front.
        text = button.Label;
        text.Style = TextStyles.Small;
        button.Clicked.AddPermanent(Open);
    }

    public void Refresh()
    {
        // A hidden button isn't updated, so code that shows it has to call Refresh after that, not
        // before.
        if (!Node.IsSelfActive) return;
        var tournament = Game.instance.tournamentManager;
        // The label serves as a scratch space: this step writes only the day or the remaining
        // time, and the next one reads it back and wraps it in title and colour. Their order
        // matters, and because this step overwrites the whole text, repeated calls don't pile up
        // titles.
        if (tournament.TournamentActive)
            text.SetLocalisedText(Texts.DayOfDays, tournament.DayIndex + 1, tournament.TournamentLength);
        else
            GameUtility.FormatTimeSpan(tournament.GetTournamentStartCountdown(), text);
        text.Text =
            $"{Localisation.Localise(Texts.Tournament)}   <color=#BFBAC6>{(tournament.TournamentActive ? "" : Localisation.Localise(Texts.StartsIn) + " ")}{text.Text}</color>";
    }

    public static void Open() =>
        UIManager.instance.ChangeScreen(Game.instance.tournamentManager.TournamentActive
            ? UIScreenType.MastersEventScreen
            : UIScreenType.MastersStoreScreen);
}

/// <summary>The way to the tournament: today's circuit and who leads; between two tournaments the way to its shop.</summary>
public class UIMastersTournamentRace : RaceKind
{
    private const int Leaders = 3;

    public Button leaderboardButton;
    public UITournamentLeader[] leaders;

    public Label timer => clock;

    private static Game Now => Game.instance;
    private static TournamentManager Tournament => Now.tournamentManager;

    public static bool IsUnlocked => Now.player.playerChampionshipData.currentSeriesID >= Now.titleDataManager.balanceDataTable.tournamentUnlockTier;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        ui.IconButton(out leaderboardButton, "podium", 40).Right(16, 14, 40, 40);
        ui.Column(rows => leaders = rows.Many<UITournamentLeader>(Leaders), 4).AlongFoot(100, 250, 24, 24);
    }

    protected override void OnCreate()
    {
        button.Clicked.Wire(OnRaceButton);
        leaderboardButton.Clicked.Wire(() => UIManager.instance.ChangeScreen(UIScreenType.MastersLeaderboardScreen));
    }

    public void RefreshPanel()
    {
        var (open, active) = (IsUnlocked, Tournament.TournamentActive);
        Setup("tournament", Texts.Tournament, Texts.NextTournament, open && active ? Tournament.GetCircuit(Tournament.DayIndex) : null, open, BestPrize());
        icon.Color = CurrencyColours.Of(Career.CurrencyType.TournamentTokens);
        if (!open) text.Say(Texts.TournamentOpensInTier, Now.titleDataManager.balanceDataTable.tournamentUnlockTier + 1);
        else if (active) text.Say(Texts.DayOfDays, Tournament.DayIndex + 1, Tournament.TournamentLength);
        leaderboardButton.SetActive(open);
        var rows = open && active ? TournamentLeaderboards.GetRows(Now.tournamentLeaderboards.Current) : [];
        Ui.Fill(leaders, rows, (row, leader) => row.Setup(leader));
    }

    private static string BestPrize() => Tournament.GetTournamentLeaderboardRewards() is [{ rewards: var first }, ..]
        && Array.IndexOf(first.types, Career.TournamentRewardType.Cash) is >= 0 and var cash ? GameUtility.Cash(first.values[cash], true) : "";

    /// <summary>Towards the next start, the next day, the end, or the next tournament.</summary>
    protected override (string For, TimeSpan Left) Waits => !Tournament.TournamentActive ? (Texts.StartsIn, Tournament.GetTournamentStartCountdown())
        : Tournament.HasStartLeft ? (Texts.StartsIn, Queue.GetMastersTournamentCountdownSeconds()) : (Tournament.AfterToday, Tournament.TimeTillNextTick);

    private static void OnRaceButton()
    {
        if (!IsUnlocked) return;
        App.instance.carRenderManager?.CleanupTextureCache(null);
        if (RaceEventsScreen.HasTeam() && !RaceEventsScreen.IsRespecNeeded()) UIHomeScreenTournamentButton.Open();
    }
}

/// <summary>One of those who lead: place, team and points in a line.</summary>
public class UITournamentLeader : UIElement
{
    public Label place, team, points;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 30;
        ui.Text(out place, "", Cut.LiveM).Fill(0, 0, 0, 0);
        ui.Name(out team).Fill(34, 0, 60);
        ui.Value(out points, "", Ink.Soft).Fill(200, 0, 0);
        team.Plain = true;
    }

    public void Setup(LeaderboardTableEntry row) => (place.Text, team.Text, points.Text) = ($"{row.Position + 1}", row.Team, $"{row.Value}");
}

/// <summary>Home's line about the tournament, and its own way there, or to its shop while none runs.</summary>
public class UIHomeScreenTournamentButton : UIElement
{
    public Button button;
    public Label text;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Button(out button, Texts.Tournament, "tournament").Pad(12, 0, 14, 0).Tall(32);
        text = button.Node.FirstBelow<Label>()!;
        text.Style = Cut.Small;
        button.Clicked.Wire(Open);
    }

    public void Refresh()
    {
        if (!Node.ActiveSelf) return;
        var tournament = Game.instance.tournamentManager;
        if (tournament.TournamentActive) text.Say(Texts.DayOfDays, tournament.DayIndex + 1, tournament.TournamentLength);
        else GameUtility.FormatTimeSpan(tournament.GetTournamentStartCountdown(), text);
        text.Text = $"{Localisation.Localise(Texts.Tournament)}   <color=#BFBAC6>{(tournament.TournamentActive ? "" : Localisation.Localise(Texts.StartsIn) + " ")}{text.Text}</color>";
    }

    public static void Open() =>
        UIManager.instance.ChangeScreen(Game.instance.tournamentManager.TournamentActive ? UIScreenType.MastersEventScreen : UIScreenType.MastersStoreScreen);
}

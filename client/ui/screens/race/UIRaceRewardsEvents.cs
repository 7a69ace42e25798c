using Career;

/// <summary>The results of today's races in a tournament.</summary>
public class UIRaceRewardsMastersTournament : UIElement
{
    public UIDayResult[] results;
    public Label total;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.Heading(Texts.RacesOfToday).AlongTop(26, 16, 24, 240);
        ui.Row(sum =>
        {
            sum.TextLine(Texts.YourPoints);
            sum.Text(out total, "", TextStyles.NameL);
        }, 10, Align.End).Right(24, 16, 320, 26);
        ui.Row(row =>
        {
            results = row.Many<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY);
            foreach (var day in results) new Placed(day.Node).Grow();
        }, 16, stretch: true).Fill(24, 58, 24, 24);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        var tournament = Game.instance.tournamentManager;
        // A tournament may be over when its last race ends. Its earlier results are no longer known then.
        var runs = rewards?.TournamentID == tournament.TournamentID;
        List<TournamentRaceResult> today = runs ? [.. tournament.GetResults(rewards!.TournamentDayIndex)] : [];
        if (rewards != null) today.Add(new() { points = rewards.TournamentPts, position = rewards.TournamentPos + 1 });
        total.Node.Parent!.SetActive(runs);
        if (runs) total.Text = $"{tournament.PointsOfRaces + rewards!.TournamentPts}";
        for (var i = 0; i < results.Length; i++) results[i].SetResult(i, today.ElementAtOrDefault(i));
    }
}

/// <summary>The player's points in an event, and the prize that they lead to next.</summary>
public class UIRaceRewardsEvents : UIElement
{
    public Label pointsAmount, nextPointsAmount;
    public Bar pointsSlider;
    public Icon logo;
    public Node ladderProgress;
    private Label _name = null!, _reached = null!;
    private Node _won = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.Icon(out logo, "star", 44).At(24, 20, 44, 44);
        logo.Color = UIColors.instance.currencyColour[(int)CurrencyType.EventCurrency];
        ui.Heading(out _name).At(84, 29, 300, 26).ShrinkToFit(16);
        ui.Row(won =>
        {
            won.Icon("medal", 28, TextColour.Amber);
            won.Text(out _reached, "", TextStyles.NameL, TextColour.Amber).ShrinkToFit(16);
        }, 12, Align.End).BottomRight(24, 14, 420, 34).With<Animator>(pop => pop.DefaultState = "Pop").Hidden().As(out _won);
        _won.Get<Animator>()!.Add("Pop", Motions.Pop);
        ui.Text(out pointsAmount, "", TextStyles.Clock, align: Align.End).Right(24, 22, 280, 40);
        ui.Box(progress =>
        {
            progress.Bar(out pointsSlider).Share(0, .5f, 1, .5f, 16, -12, 24, 24);
            pointsSlider.JustGained = true;
        }).As(out ladderProgress);
        ui.TextLine(out nextPointsAmount, "", TextColour.Bone).AlongBottom(23, 20, 24, 24);
    }

    public void Setup(RewardsResult? results)
    {
        var (events, won) = (Game.instance.eventManager, results?.EventPts ?? 0);
        var total = results?.TotalPoints ?? 0;
        _name.SetLocalisedText(events.GetEventLocalData(results?.EventID ?? 0)?.eventName ?? Texts.Event);
        pointsAmount.SetLocalisedText(Texts.EventPointsWon, won);
        var steps = events.GetEventLadder(results?.EventID ?? 0)?.levels ?? [];
        var next = steps.Where(level => level.pointsRequired > total).MinBy(level => level.pointsRequired);
        var reached = string.Join("   ", steps.Where(level => level.pointsRequired > total - won && level.pointsRequired <= total).Select(Paid));
        _reached.Text = reached.Length > 0 ? Localisation.Pair(Localisation.Localise(Texts.TournamentPrizes), reached) : "";
        if (events.GetEventBrackets(results?.EventID ?? 0) is { } brackets) events.TryRefreshLeaderboardsAsync(_ => ShowPlace(brackets, total), true);
        _won.SetActive(false);
        if (_reached.Text.Length > 0) Run(ShowWon());
        ladderProgress.SetActive(next != null);
        nextPointsAmount.SetLocalisedText(next == null ? Texts.PointsOfEvent : Texts.PointsToNextReward, total, next?.pointsRequired ?? 0);
        if (next != null) (pointsSlider.Value, pointsSlider.Change) = (total / (float)next.pointsRequired, won / (float)next.pointsRequired);
        if (results?.Rewards?.EC is { } stars && events.GetPrize() is { } prize && EventManager.PriceOf(prize) is { } price) ShowStars(stars, won, price, prize.NameCVNID);

        // If the player already had the cosmetic item, he got tokens instead.
        string Paid(EventLadderLevel step) =>
            results?.Rewards?.CosmeticItems.Find(item => item.IsDuplicate && (item.ItemType, item.ItemID) == ($"{EventRewardItem.LookOf(step.rewardType)}", step.value)) is { Currency: { } tokens }
                ? EventPrizesDialogBox.Say(EventRewardType.PaddockTokens, tokens) : EventPrizesDialogBox.Say(step.rewardType, step.value);
    }

    /// <summary>Shows the player's place on the leaderboard, for events whose prizes depend on it.</summary>
    private void ShowPlace(EventLeaderboardBracket[] brackets, int total)
    {
        var events = Game.instance.eventManager;
        if (!Node.Active || events.leaderboardPlayer is not { } ownEntry || ownEntry.StatValue != total || BoardPlaces.BracketOf(brackets, ownEntry.Position, events.leaderboardTeams) is not { } bracket) return;
        nextPointsAmount.SetLocalisedText(Texts.PointsOfEvent, total);
        var points = nextPointsAmount.Text;
        nextPointsAmount.SetLocalisedText(Texts.TournamentResult, ownEntry.Position + 1, EventManager.NameOf(bracket.bracketType));
        nextPointsAmount.Text = $"{nextPointsAmount.Text}   {points}";
    }

    private IEnumerator<Wait> ShowWon()
    {
        yield return Wait.Seconds(1);
        _won.SetActive(true);
        AudioManager.instance.rewardingJingle.Play();
    }

    /// <summary>Shows how many stars the player needs for the livery in the event's shop, for events whose prizes are stars.</summary>
    private void ShowStars(int stars, int won, int price, string livery)
    {
        ladderProgress.SetActive(true);
        pointsSlider.Value = Math.Min(1, stars / (float)price);
        pointsSlider.Change = Math.Min(pointsSlider.Value, won / (float)price);
        nextPointsAmount.Text = $"{UIConstants.EVENT_CURRENCY_ICON} {stars:N0} / {price:N0}   {Localisation.Localise(livery)}";
    }
}

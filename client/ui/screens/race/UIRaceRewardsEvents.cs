/*
 * Builds two panels of the rewards page after a race: one slot for each of the day's tournament
 * races, and the player's event points with the next prize on the ladder. Both create their
 * widgets in Layout and get their contents later. The tournament panel reads the rewards itself
 * whenever it is activated, while the event panel waits for a caller to pass them to Setup. Setup
 * first writes the ladder progress, and then the star price of a livery or the player's
 * leaderboard place may replace what the same label shows.
 */
using Career;

/// <summary>The results of today's races in a tournament.</summary>
public class UIRaceRewardsMastersTournament : UIElement
{
    public UIDayResult[] results;
    public Label total;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Heading(Texts.RacesOfToday).AlongTop(26, 16, 24, 240);
        ui.Row(sum =>
        {
            sum.TextLine(Texts.YourPoints);
            sum.Text(out total, "", TextStyles.NameLarge);
        }, 10, Align.End).Right(24, 16, 320, 26);
        ui.Row(row =>
        {
            // The number of slots is fixed here, not by the races driven so far, so OnActivate has
            // to fill slots that have no result yet.
            results = row.AddMany<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY);
            foreach (var day in results) new PlacedElement(day.Node).Grow();
        }, 16, hasFullHeightChildren: true).Fill(24, 58, 24, 24);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        var tournament = Game.instance.tournamentManager;
        // If the tournament ended during the race, the game no longer
        // knows the day's earlier results, so it only shows this race.
        var isRunning = rewards?.TournamentID == tournament.TournamentID;
        // The spread copies the results into a new list, so adding the race below leaves the
        // manager's own collection as it is.
        List<TournamentRaceResult> today = isRunning ? [.. tournament.GetResults(rewards!.TournamentDayIndex)] : [];
        // The race just finished goes last, after the earlier ones. TournamentPos counts from
        // zero, so 0 becomes position 1.
        if (rewards != null) today.Add(new() { points = rewards.TournamentPts, position = rewards.TournamentPos + 1 });
        // The label's parent is the row that also holds the caption, so both disappear together
        // when no day total is known.
        total.Node.Parent!.SetActive(isRunning);
        if (isRunning) total.Text = $"{tournament.RacePoints + rewards!.TournamentPts}";
        // Slots past the end of the list receive the default value, which is how races still to
        // come reach SetResult.
        for (var i = 0; i < results.Length; i++) results[i].SetResult(i, today.ElementAtOrDefault(i));
    }
}

/// <summary>The player's points in an event, and the prize that they lead to next.</summary>
public class UIRaceRewardsEvents : UIElement
{
    /// <summary>
    /// Setup, ShowStarsSavedForLivery and ShowLeaderboardPlace all write nextPointsAmount, and the
    /// last one to run decides what the player reads.
    /// </summary>
    public Label pointsAmount, nextPointsAmount;
    public ValueBar pointsSlider;
    public Icon logo;
    public Node ladderProgress;
    private Label _eventName = null!, _prizesLabel = null!;
    private Node _wonPrizesRow = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Icon(out logo, "star", 44).At(24, 20, 44, 44);
        // The enum value serves as an index, so the colours must stay in the order of
        // CurrencyType.
        logo.Color = UIColors.instance.currencyColour[(int)CurrencyType.EventCurrency];
        ui.Heading(out _eventName).At(84, 29, 300, 26).ShrinkToFit(16);
        ui.Row(wonPrizesRow =>
            {
                wonPrizesRow.Icon("medal", 28, TextColour.Amber);
                wonPrizesRow.Text(out _prizesLabel, "", TextStyles.NameLarge, TextColour.Amber).ShrinkToFit(16);
            }, 12, Align.End).BottomRight(24, 14, 420, 34).With<Animator>(animator => animator.DefaultState = "Pop")
            .Hidden().GetNode(out _wonPrizesRow);
        // This name has to match the animator's DefaultState above.
        _wonPrizesRow.Get<Animator>()!.Add("Pop", CommonNodeAnimations.Pop);
        ui.Text(out pointsAmount, "", TextStyles.Clock, alignment: Align.End).Right(24, 22, 280, 40);
        ui.Box(progress =>
        {
            progress.Bar(out pointsSlider).Anchor(0, .5f, 1, .5f, 16, -12, 24, 24);
            pointsSlider.ShowsGainInAmber = true;
        }).GetNode(out ladderProgress);
        ui.TextLine(out nextPointsAmount, "", TextColour.Bone).AlongBottom(23, 20, 24, 24);
    }

    /// <summary>
    /// Accepts null: points count as 0 and the event ID as 0, and the lookups below fall back to a
    /// general name and an empty ladder.
    /// </summary>
    public void Setup(RewardsResult? results)
    {
        var events = Game.instance.eventManager;
        var pointsWon = results?.EventPts ?? 0;
        var total = results?.TotalPoints ?? 0;
        _eventName.SetLocalisedText(events.GetEventLocalData(results?.EventID ?? 0)?.eventName ?? Texts.Event);
        pointsAmount.SetLocalisedText(Texts.EventPointsWon, pointsWon);
        var steps = events.GetRewardLadder(results?.EventID ?? 0)?.levels ?? [];
        // Takes the lowest step strictly above the total, whatever order the ladder is in. The
        // result is null once all steps are reached or when there is no ladder.
        var next = steps.Where(level => level.pointsRequired > total).MinBy(level => level.pointsRequired);
        // Picks the steps that this race has crossed. With a total of 120 and 30 points won, the
        // score before was 90, so a step at 90 is left out because it was reached earlier, and a
        // step at 120 is included.
        var reachedPrizesText = string.Join("   ",
            steps.Where(level => level.pointsRequired > total - pointsWon && level.pointsRequired <= total)
                .Select(GetPrizeText));
        _prizesLabel.Text = reachedPrizesText.Length > 0
            ? Localisation.Pair(Localisation.Localise(Texts.TournamentPrizes), reachedPrizesText)
            : "";
        // The total goes along with the callback, so that ShowLeaderboardPlace can tell whether
        // the leaderboard already counts this race.
        if (events.GetLeaderboardRewardTiers(results?.EventID ?? 0) is { } brackets)
            events.TryRefreshLeaderboardsAsync(_ => ShowLeaderboardPlace(brackets, total), true);
        // Hides the row first, because an earlier call may have left it visible. ShowWonPrizes
        // brings it back after its delay.
        _wonPrizesRow.SetActive(false);
        if (_prizesLabel.Text.Length > 0) Run(ShowWonPrizes());
        ladderProgress.SetActive(next != null);
        nextPointsAmount.SetLocalisedText(next == null ? Texts.PointsOfEvent : Texts.PointsToNextReward, total,
            next?.pointsRequired ?? 0);
        if (next != null)
        {
            // The step lies above the total, so this stays below 1: 120 points of 200 give 0.6,
            // and 30 points won give a recent change of 0.15.
            pointsSlider.Value = total / (float)next.pointsRequired;
            pointsSlider.RecentChange = pointsWon / (float)next.pointsRequired;
        }
        // Has to come after the ladder progress, because it reuses the same bar and label for the
        // livery. It is skipped if the player owns the livery or if it has no price in stars.
        if (results?.Rewards?.EC is { } stars && events.GetMainPrize() is { } prize
            && !InventoryManager.IsLiveryOwned(prize.ID) && EventManager.GetPriceInStars(prize) is { } price)
            ShowStarsSavedForLivery(stars, pointsWon, price, prize.NameCVNID);

        // Returns a prize as text. If the player already had the cosmetic item, returns the tokens that he got instead.
        string GetPrizeText(EventLadderLevel step) =>
            results?.Rewards?.CosmeticItems
                    .Find(item => item.IsDuplicate && (item.ItemType, item.ItemID)
                        == ($"{EventRewardItem.GetCosmeticType(step.rewardType)}", step.value))
                is { Currency: { } tokens }
                ? EventPrizesDialogBox.FormatReward(EventRewardType.PaddockTokens, tokens)
                : EventPrizesDialogBox.FormatReward(step.rewardType, step.value);
    }

    /// <summary>Shows the player's place on the leaderboard, for events whose prizes depend on it.</summary>
    private void ShowLeaderboardPlace(EventLeaderboardBracket[] brackets, int total)
    {
        var events = Game.instance.eventManager;
        // By the time the callback runs, the panel may be closed or the entry may hold an older
        // score. In these cases, or without a matching bracket, the text from Setup stays.
        if (!Node.Active || events.leaderboardPlayer is not { } ownEntry || ownEntry.StatValue != total
            || LeaderboardPrizeBrackets.GetBracket(brackets, ownEntry.Position, events.leaderboardTeamCount) is not
                { } bracket)
            return;
        // Uses the label to format two texts in turn. The first must be read back before the
        // second call overwrites it, and then both are joined. Position counts from zero, so 0 is
        // shown as place 1.
        nextPointsAmount.SetLocalisedText(Texts.PointsOfEvent, total);
        var points = nextPointsAmount.Text;
        nextPointsAmount.SetLocalisedText(Texts.TournamentResult, ownEntry.Position + 1,
            EventManager.GetPlaceRangeName(bracket.bracketType));
        nextPointsAmount.Text = $"{nextPointsAmount.Text}   {points}";
    }

    private IEnumerator<Wait> ShowWonPrizes()
    {
        yield return Wait.Seconds(1);
        _wonPrizesRow.SetActive(true);
        AudioManager.instance.rewardingJingle.Play();
    }

    /// <summary>
    /// In events that pay stars: shows how many stars the player
    /// has, and how many the livery in the event's shop costs.
    /// </summary>
    private void ShowStarsSavedForLivery(int stars, int starsWon, int price, string livery)
    {
        // Setup hides the bar when no ladder step is left, so it is switched on again here.
        ladderProgress.SetActive(true);
        pointsSlider.Value = Math.Min(1, stars / (float)price);
        // Keeps the highlighted gain within the filled part: with 30 stars, 50 won and a price of
        // 100, both values are 0.3.
        pointsSlider.RecentChange = Math.Min(pointsSlider.Value, starsWon / (float)price);
        nextPointsAmount.Text =
            $"{UIConstants.EVENT_CURRENCY_ICON} {stars:N0} / {price:N0}   {Localisation.Localise(livery)}";
    }
}

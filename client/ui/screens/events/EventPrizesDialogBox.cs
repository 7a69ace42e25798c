/*
 * Fills ten rows, made once in Layout, with two kinds of prizes each time Show runs. Show first
 * gathers the event's own prizes, from the leaderboard tiers and then the reward ladder, and gives
 * the rows that are left to the places of a single race. The race header is moved to the border
 * between the two groups. FormatReward and GetRewardTypeName turn reward types into localised text
 * and are public, so other code can use the same wording.
 */
using Career;

/// <summary>Lists the prizes for the whole event, and the prize money for each place in one of its races.</summary>
public class EventPrizesDialogBox : UIDialogBox
{
    private const int RowCount = 10;

    public PrizeEntry[] prizes;
    public Label maxReward, eventPrizesTitle;
    private Node _raceHeader = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(480, 588, dialog =>
    {
        closesWithPage = true;
        dialog.Title(Texts.TournamentPrizes);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Column(list =>
        {
            list.TextLine(out eventPrizesTitle);
            prizes = list.AddMany<PrizeEntry>(RowCount);
            list.Row(race =>
            {
                race.TextLine(Texts.EventPrizesRace).Grow();
                race.Small(Texts.BestResult);
                race.Name(out maxReward);
            }, 8).Height(30).GetNode(out _raceHeader);
        }, 4).Grow();
    });

    /// <summary>
    /// Lists the prizes of the event, and then those for the first places in a race until all rows are used.
    /// </summary>
    public void Show()
    {
        var events = Game.instance.eventManager;
        // Without event data the id is -1. Both lookups by id may return null, which counts as no
        // event prizes, so the rows then show only the race.
        var id = events.GetEventData()?.data.id ?? -1;
        var pay = events.GetPrizeMoney();
        // Leaderboard tiers come first, highest bracket type on top, and the ladder levels follow
        // in their own order. A tier's rewards and currency are joined in one row, but each ladder
        // level takes a row of its own.
        List<(string Name, string Prize)> prizeRows =
        [
            .. (events.GetLeaderboardRewardTiers(id) ?? []).OrderByDescending(bracket => bracket.bracketType)
            .Select(bracket =>
                (EventManager.GetPlaceRangeName(bracket.bracketType),
                    string.Join("   ",
                    [
                        .. bracket.rewards.Select(item => GetRewardTypeName(item.type)),
                        .. FormatCurrencyPrizes(bracket)
                    ]))),
            .. (events.GetRewardLadder(id)?.levels ?? []).Select(level =>
                (Localisation.Format(Texts.PointsTotal, level.pointsRequired),
                    FormatReward(level.rewardType, level.value))),
        ];
        eventPrizesTitle.SetLocalisedText(events.GetRewardLadder(id) != null
            ? Texts.EventPrizesPoints
            : Texts.EventPrizesPlace);
        eventPrizesTitle.SetActive(prizeRows.Count > 0);
        // The title is child 0 of the list, so three event rows put the header at index 4, just
        // below the third. Without event rows it moves to index 1, above all the prizes.
        _raceHeader.MoveTo(_raceHeader.Parent, prizeRows.Count + 1);
        // Places count from the start of the race, not from the row number: after four event rows,
        // the other six show places 1 to 6. Places beyond the end of the pay list show the default
        // amount.
        for (var place = 0; prizeRows.Count < RowCount; place++)
            prizeRows.Add((GameUtility.OrdinalString(place + 1),
                GameUtility.Cash(pay.ElementAtOrDefault(place), true)));
        for (var i = 0; i < RowCount; i++) prizes[i].Setup(prizeRows[i].Name, prizeRows[i].Prize);
        // Adds the first two payments, so 500 and 300 would show 800. Take also accepts a shorter
        // list.
        maxReward.Text = GameUtility.Cash(pay.Take(2).Sum(), true);
        Open();
    }

    /// <summary>
    /// Yields nothing for an amount of zero or less, so a tier without currency gets no empty
    /// entry.
    /// </summary>
    private static IEnumerable<string> FormatCurrencyPrizes(EventLeaderboardBracket bracket)
    {
        if (bracket.money > 0) yield return FormatReward(EventRewardType.Cash, $"{bracket.money}");
        if (bracket.tokens > 0) yield return FormatReward(EventRewardType.PaddockTokens, $"{bracket.tokens}");
    }

    /// <summary>
    /// Cash must be a whole number in text form, because int.Parse throws on anything else. Types
    /// that reach the last case show their name and ignore the value.
    /// </summary>
    public static string FormatReward(EventRewardType type, string value) => type switch
    {
        EventRewardType.Cash => GameUtility.Cash(int.Parse(value), true),
        EventRewardType.PaddockTokens => $"{UIConstants.TOKEN_ICON} {value}",
        EventRewardType.Livery or EventRewardType.Motto => Localisation.Pair(GetRewardTypeName(type),
            RewardLooks.Name(EventRewardItem.GetCosmeticType(type)!.Value, value)),
        _ => GetRewardTypeName(type),
    };

    /// <summary>
    /// Types without a case of their own get the team badge text, so a new reward type needs a case
    /// here.
    /// </summary>
    public static string GetRewardTypeName(EventRewardType type) => Localisation.Localise(type switch
    {
        EventRewardType.Livery => Texts.Livery,
        EventRewardType.Motto => Texts.Motto,
        EventRewardType.Banner => Texts.Banner,
        _ => Texts.TeamBadge,
    });
}

public class PrizeEntry : UIElement
{
    public Label placeLabel, prizeLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 38;
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Name(out placeLabel).Fill(16, 0, 200);
        ui.Value(out prizeLabel).Fill(120, 0, 16).ShrinkToFit(13);
    }

    public void Setup(string place, string prize)
    {
        placeLabel.Text = place;
        prizeLabel.Text = prize;
    }
}

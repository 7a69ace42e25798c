/*
 * Lays out the list of earnings after a race and fills it from the post-race rewards on
 * activation. OnActivate works out the share for places from the total, decides which optional
 * lines are visible, and then writes the bottom line of the sum into the header. For tournaments
 * it hands over to ShowTournamentRewards, which puts tokens in front of the money already written.
 * NeededHeight counts the visible optional lines, so read it after OnActivate has set them.
 */
using Career;

/// <summary>The money that the team has won in the race: a line for each source, and the total.</summary>
public class UIRaceRewardsPrizeMoney : UIElement
{
    public Label racePositionRewardLabel,
        payDriverLabel,
        bonusTargetLabel,
        bonusRewardLabel,
        eventPriceTotal,
        totalEarningsLabel;
    public Node bonusWidget, bonusAchievedTick, bonusNotHit, eventPrize;
    /// <summary>
    /// NeededHeight combines these with two fixed lines and up to two optional ones. With one
    /// optional line active, it is 88 + 70 * 3 = 298.
    /// </summary>
    private const float HeaderHeight = 88, LineHeight = 70;

    /// <summary>The height that this panel needs for the lines that it shows after the current race.</summary>
    public float NeededHeight =>
        HeaderHeight + LineHeight * (2 + new[] { bonusWidget, eventPrize }.Count(line => line.IsSelfActive));

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Column(earningsList =>
        {
            earningsList.Row(total =>
            {
                total.Heading(Texts.PrizeMoney).Grow();
                total.Countdown(out totalEarningsLabel);
            }, 16).Height(56);
            earningsList.Line();
            earningsList.Row(line =>
            {
                line.TextLine(Texts.PlacesInRace).Grow();
                line.Value(out racePositionRewardLabel);
            }).Grow();
            earningsList.Row(line =>
            {
                line.TextLine(Texts.SponsorTarget);
                line.Name(out bonusTargetLabel);
                line.Icon("check", 20, TextColour.Good).GetNode(out bonusAchievedTick);
                line.Icon("close", 18, TextColour.Faint).GetNode(out bonusNotHit);
                line.Space();
                line.Value(out bonusRewardLabel);
            }).Grow().GetNode(out bonusWidget);
            earningsList.Row(line =>
            {
                line.TextLine(Texts.DriverTraits).Grow();
                line.Value(out payDriverLabel);
            }).Grow();
            earningsList.Row(line =>
            {
                line.TextLine(Texts.EventPrize).Grow();
                line.Value(out eventPriceTotal);
            }).Grow().Hidden().GetNode(out eventPrize);
        }, 0).Fill(24, 16, 24, 16);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var rewards = PostRaceRewards.GetPostRaceRewards();
        // Without rewards, the places and the sponsor show zero money and the target is formatted
        // for position 1. The return keeps the code below from reading a missing object.
        if (rewards == null)
        {
            racePositionRewardLabel.Text = bonusRewardLabel.Text = GameUtility.Cash(0);
            GameUtility.FormatForPositionOrAbove(1, bonusTargetLabel);
            return;
        }
        var target = rewards.SponsorTarget;
        var drivers = rewards.RewardsDelta.TraitMoney;
        var sponsorMoney = rewards.RewardsDelta.SponsorMoney;
        // One driver at or above the target place is enough, since a lower number is a better
        // place.
        var hit = rewards.D1P <= target || rewards.D2P <= target;
        // Stays 0 if the rewards contain no money, which makes ShowTournamentRewards show the
        // tokens alone.
        var places = 0;
        if (rewards.RewardsDelta.MN is { } money)
        {
            // The share for places is what remains of the whole: 1,000 in total with 100 from
            // drivers and 300 from the sponsor leaves 600. A new source of money must be
            // subtracted here too, or it would be counted as money for places.
            places = money - drivers - sponsorMoney;
            racePositionRewardLabel.Text = GameUtility.Cash(places, true);
            payDriverLabel.Text = drivers >= 1 ? GameUtility.Cash(drivers, true) : $"{UIConstants.CASH_ICON} -";
            bonusNotHit.SetActive(!hit);
            bonusAchievedTick.SetActive(hit);
            GameUtility.FormatForPositionOrAbove(target, bonusTargetLabel);
            bonusRewardLabel.Text = GameUtility.Cash(sponsorMoney, true);
        }

        // Hides the sponsor line if there is no target, and also while tutorials are active with a
        // session ID of 2 or less.
        bonusWidget.SetActive(target > 0 && !(Game.instance.tutorialManager is
            { tutorialsActive: true, sessionTutorialId: <= 2 }));
        eventPrize.SetActive(rewards.GM == (int)GameModes.Event && rewards.Rewards?.EC != null);
        GameUtility.SetOptionalTextIntValue(eventPriceTotal, rewards.Rewards?.EC ?? 0, UIConstants.EVENT_CURRENCY_ICON);
        if (rewards.GM == (int)GameModes.Tournament && rewards.Rewards?.TT != null)
            ShowTournamentRewards(rewards.RewardsDelta, places);
        else
            totalEarningsLabel.Text = GameUtility.Cash(rewards.RewardsDelta.MN ?? 0, true);
    }

    /// <summary>
    /// Expects racePositionRewardLabel to hold the money text already, because it puts the tokens
    /// in front of it. A positive moneyForPlaces ensures this, as OnActivate computes it right
    /// before writing the label.
    /// </summary>
    private void ShowTournamentRewards(RewardsDelta delta, int moneyForPlaces)
    {
        var tokens = delta.TT ?? 0;
        racePositionRewardLabel.Text = $"{UIConstants.TOURNAMENT_TOKEN_ICON} +{tokens}"
            + (moneyForPlaces <= 0 ? "" : $"     {racePositionRewardLabel.Text}");
        // Missing, zero or negative money falls through to the second branch, which shows tokens
        // alone in a shortened form.
        if (delta.MN is > 0 and var money)
            totalEarningsLabel.Text =
                $"{UIConstants.TOURNAMENT_TOKEN_ICON} +{tokens}     {GameUtility.Cash(money, true)}";
        else
            GameUtility.SetOptionalTextIntValueWithSign(totalEarningsLabel, tokens, UIConstants.TOURNAMENT_TOKEN_ICON,
                true, GameUtility.NumberMode.Abbreviation);
    }
}

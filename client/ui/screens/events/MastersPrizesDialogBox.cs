/*
 * Fills a dialog with one row for each range of places and, inside each row, one item per prize.
 * Layout creates a fixed set of rows and items, so it has to run before Show, which only fills
 * them. Show reads the current data from the tournament manager and hands each entry to a row's
 * Setup, which in turn hands each prize to an item's Setup.
 */
using Career;

/// <summary>The prizes for each range of places in the tournament.</summary>
public class MastersPrizesDialogBox : UIDialogBox
{
    public UITournamentRewardsWidget[] rewards;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(640, 588, dialog =>
    {
        dialog.Title(Texts.TournamentPrizes);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        // The enum's Count member sets the number of rows, so it has to stay behind the last real
        // range.
        dialog.Content
            .Column(list => rewards = list.AddMany<UITournamentRewardsWidget>((int)TournamentBracketPercentage.Count),
                4).Grow();
    });

    public void Show()
    {
        var brackets = Game.instance.tournamentManager.GetTournamentLeaderboardRewards();
        var playersPlaceRange = Game.instance.tournamentManager.PlayerPosition;
        UIBuilder.Fill(rewards, brackets,
            (row, entry) => row.Setup(entry.bracket, entry.rewards, entry == playersPlaceRange));
        Open();
    }
}

/// <summary>A range of places and all its prizes. The range that the player is in is highlighted.</summary>
public class UITournamentRewardsWidget : UIElement
{
    private const int Max = 5;

    public Label placeRangeLabel;
    public UITournamentRewardItem[] items;
    public Toggle playerHighlight;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 40;
        ui.SelectableItem(out playerHighlight, SelectableItemGraphic.ControlKind.Option, row =>
        {
            row.Name(out placeRangeLabel).Fill(16, 0, 440);
            row.Row(prizeRow => items = prizeRow.AddMany<UITournamentRewardItem>(Max), 8).Fill(176, 0, 16);
        }).Fill().With<CanvasGroup>(static group => group.CatchesTouches = false);
    }

    public void Setup(TournamentBracketPercentage bracket, TournamentLeaderboardRewardEntry entry,
        bool isPlayerPosition)
    {
        placeRangeLabel.SetLocalisedText(TournamentManager.GetPlaceRangeName(bracket));
        // Types and values are matched by position, and pairs without a positive value are
        // dropped. Types Cash and PaddockTokens with values 500 and 0 leave only the cash prize.
        var receivedRewards = entry.types.Zip(entry.values).Where(static reward => reward.Second > 0).ToArray();
        UIBuilder.Fill(items, receivedRewards, (item, reward) => item.Setup(reward.First, reward.Second));
        playerHighlight.SetWithoutEvent(isPlayerPosition);
        playerHighlight.VisualState.FinishTransitions();
    }
}

public class UITournamentRewardItem : UIElement
{
    public Label label;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(74, 40);
        ui.Text(out label, "", TextStyles.NameSmall).Fill();
    }

    public void Setup(TournamentRewardType type, int value)
    {
        // Both widths are written on each call, because an item that showed cash before may now
        // show tokens.
        Node.Rect.Width = type == TournamentRewardType.Cash ? 120 : 74;
        label.Text = FormatReward(type, value);
    }

    /// <summary>
    /// The types from C1 up to Count take their icon by distance from C1: C1 uses DevIcon[0], the
    /// next type DevIcon[1]. The order of that table therefore has to follow the enum.
    /// </summary>
    public static string FormatReward(TournamentRewardType type, int value) => type switch
    {
        TournamentRewardType.Cash => GameUtility.Cash(value),
        TournamentRewardType.PaddockTokens => $"{UIConstants.TOKEN_ICON} {value:N0}",
        TournamentRewardType.TournamentTokens => $"{UIConstants.TOURNAMENT_TOKEN_ICON} {value:N0}",
        TournamentRewardType.InstantResearchTokens => $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} {value:N0}",
        >= TournamentRewardType.C1 and < TournamentRewardType.Count =>
            $"{DevelopmentItem.DevIcon[type - TournamentRewardType.C1]} {value:N0}",
        _ => $"{value:N0}",
    };
}

/*
 * Announces a new ban in one dialog that has two alternative areas: a strategy card with the
 * winning vote share for a public ban, and a scrollable list of strategies for a T7 ban. Layout
 * builds both areas. Show checks with the GMA manager that the ban is valid, fills the area for
 * the given kind, hides the other and opens the dialog. The kind is remembered until the continue
 * button is pressed, because only then is the manager told that the ban has been observed.
 */
using BanType = GmaManager.BanType;

/// <summary>
/// Tells the player which strategies are banned from today, and how many votes or which teams decided this.
/// </summary>
public class GmaNewBanDialogBox : UIDialogBox
{
    public Label titleText, descriptionText;
    public UIStrategyBanCard strategy;

    /// <summary>For each option of the vote, its share of the votes in the option's colour.</summary>
    public Node[] voteOption;
    public UITier7BannedStrategy[] t7BannedStrategy;
    public Node publicBanObject, t7BanObject;
    /// <summary>
    /// Uses the same index as voteOption. The array must exist before Layout runs, because
    /// LayoutVotePercentageRow writes each label straight into its element.
    /// </summary>
    private readonly Label[] mVoteShareLabels = new Label[2];
    private BanType mBanType;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(out titleText);
        dialog.Body(out descriptionText);
        dialog.Content.Box(vote =>
        {
            vote.Add(out strategy).Fill(0, 0, 0, 36);
            // Both rows occupy the same place below the card, so Show must leave just one of them
            // active.
            voteOption = [LayoutVotePercentageRow(vote, 0), LayoutVotePercentageRow(vote, 1)];
        }).Height(340).GetNode(out publicBanObject);
        dialog.Content.ScrollableColumn(out _,
                strategyList =>
                    t7BannedStrategy =
                        strategyList.AddMany<UITier7BannedStrategy>(GMAOverviewScreen.MaxStrategiesBannedByTeams), 8)
            .GetNode(out t7BanObject);
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.Continue).GetFirstButton());
    });

    private Node LayoutVotePercentageRow(UIBuilder vote, int option)
    {
        vote.Row(row =>
        {
            row.Name(out mVoteShareLabels[option]);
            mVoteShareLabels[option].Color = GMAOverviewScreen.VoteOptionColours[option];
            row.TextLine(Texts.OfTheVotes);
        }, 6).AlongBottom(26).GetNode(out var share);
        return share;
    }

    public bool Show(BanType kind)
    {
        var body = Game.instance.gmaManager;
        // Leaves before anything is changed, so false means that the dialog wasn't opened by this
        // call.
        if (!body.IsCurrentBanValid(kind)) return false;
        mBanType = kind;
        titleText.SetLocalisedText(Texts.NewBan);
        descriptionText.SetLocalisedText(kind == BanType.T7 ? Texts.NewTopTierBanInfo : Texts.NewPublicBanInfo);
        if (kind == BanType.T7)
        {
            UITier7BannedStrategy.Show(t7BannedStrategy, body.Tier7BannedStrats);
            // Each ban takes 74, less the gap of 8 after the last one: 3 bans need 3 * 74 - 8 =
            // 214. From 5 bans on (362), the height stays at 340 and the list scrolls.
            new PlacedElement(t7BanObject).Height(Math.Min(340, body.Tier7BannedStrats.Length * 74 - 8));
        }
        else if (Game.instance.balanceDataManager.GetStrategyBalanceData(body.PublicBannedStrat) is { } bannedStrategy)
        {
            strategy.Setup(bannedStrategy, false);
            for (var i = 0; i < voteOption.Length; i++)
            {
                // Only the option that won is shown. With index 1, row 0 is hidden, so it doesn't
                // matter that both labels get the same percentage.
                voteOption[i].SetActive(i == body.PublicBannedStratOptionIndex);
                mVoteShareLabels[i].SetLocalisedText(Texts.Percent, body.PublicBannedStratPercent);
            }
        }
        publicBanObject.SetActive(kind == BanType.Public);
        t7BanObject.SetActive(kind == BanType.T7);
        Open();
        return true;
    }

    public override void OnContinueButton()
    {
        Hide();
        Game.instance.gmaManager.SetBanObserved(mBanType);
    }
}

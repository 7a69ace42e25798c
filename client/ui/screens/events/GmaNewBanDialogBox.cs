using BanType = GmaManager.BanType;

/// <summary>Tells the player which strategy is banned from today, and who had it banned.</summary>
public class GmaNewBanDialogBox : UIDialogBox
{
    public Label titleText, descriptionText;
    public UIGMAStrategyCard strategy;

    /// <summary>The share of the votes, in the colour that the option had in the vote.</summary>
    public Node[] voteOption;
    public UITier7BannedStrategy[] t7BannedStrategy;
    public Node publicBanObject, t7BanObject;
    private readonly Label[] mShares = new Label[2];
    private BanType mBanType;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(out titleText);
        dialog.Body(out descriptionText);
        dialog.Content.Box(vote =>
        {
            vote.Add(out strategy).Fill(0, 0, 0, 36);
            voteOption = [Share(vote, 0), Share(vote, 1)];
        }).Tall(340).As(out publicBanObject);
        dialog.Content.Scroll(out _, picks => t7BannedStrategy = picks.Many<UITier7BannedStrategy>(GMAOverviewScreen.MaxPicks), 8).As(out t7BanObject);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
    });

    private Node Share(Ui vote, int option)
    {
        vote.Row(row =>
        {
            row.Name(out mShares[option]);
            mShares[option].Color = GMAOverviewScreen.OptionColours[option];
            row.TextLine(Texts.OfTheVotes);
        }, 6).AlongBottom(26).As(out var share);
        return share;
    }

    public bool Show(BanType kind)
    {
        var body = Game.instance.gmaManager;
        if (!body.IsCurrentBanValid(kind)) return false;
        mBanType = kind;
        titleText.SetLocalisedText(Texts.NewBan);
        descriptionText.SetLocalisedText(kind == BanType.T7 ? Texts.NewTopTierBanInfo : Texts.NewPublicBanInfo);
        if (kind == BanType.T7)
        {
            UITier7BannedStrategy.Show(t7BannedStrategy, body.Tier7BannedStrats);
            new Placed(t7BanObject).Tall(Math.Min(340, body.Tier7BannedStrats.Length * 74 - 8));
        }
        else if (Game.instance.balanceDataManager.GetStrategyBalanceData(body.PublicBannedStrat) is { } banned)
        {
            strategy.Setup(banned, false);
            for (var i = 0; i < voteOption.Length; i++)
            {
                voteOption[i].SetActive(i == body.PublicBannedStratOptionIndex);
                mShares[i].SetLocalisedText(Texts.Percent, body.PublicBannedStratPercent);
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

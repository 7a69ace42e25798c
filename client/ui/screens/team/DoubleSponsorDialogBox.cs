/*
 * Puts two offers side by side, each with a cash amount, a token amount and a button. Layout
 * builds both columns with one local helper, Show fills them from the reward and then opens the
 * dialog, and OnCollect passes the standard widgets to SponsorObjectiveWidget.Collect together
 * with Hide and a callback that enables the collect button again.
 */
using Career;

/// <summary>
/// Offers a sponsor's payment, or twice as much if the player watches an advert. The
/// game never opens this dialog, because it has no adverts that double a payment.
/// </summary>
public class DoubleSponsorDialogBox : UIDialogBox
{
    public UICurrencyPopWidget standardCash, standardTokens, doubleCash, doubleTokens;
    public Button collectStandardReward, watchAd;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Sign("contract", TextColour.Good);
        dialog.Title(Texts.Sponsors);
        dialog.Content.Row(choicesRow =>
        {
            LayoutOffer(choicesRow, out standardCash, out standardTokens, out collectStandardReward, Texts.Collect);
            LayoutOffer(choicesRow, out doubleCash, out doubleTokens, out watchAd, "× 2");
        }, 16, hasFullHeightChildren: true).Height(170);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];

        static void LayoutOffer(UIBuilder row, out UICurrencyPopWidget cash, out UICurrencyPopWidget tokens,
            out Button button, string text)
        {
            // The column gets an empty lambda and is filled through a second builder on its node,
            // because a C# lambda can't assign the out parameters of the method around it.
            var column = new UIBuilder(row.Column(_ => { }, 8).Pad(16, 12, 16, 12).Grow().On(Surface.SunkenArea).Node);
            column.Add(out cash).Height(40);
            column.Add(out tokens).Height(40);
            column.Space();
            column.Button(out button, text).Height(48);
        }
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        collectStandardReward.Clicked.AddPermanent(OnCollect);
    }

    public void Show(SponsorSeriesData reward)
    {
        collectStandardReward.Interactable = true;
        watchAd.Interactable = SponsorObjectiveWidget.CanWatchAd;
        // The raw reward decides which widgets are visible, while SponsorPaymentCalculator
        // supplies the amounts. With money 0 and tokens 5, both cash widgets are hidden and both
        // token widgets stay.
        GameUtility.SetActive([standardCash, doubleCash], reward.money > 0);
        GameUtility.SetActive([standardTokens, doubleTokens], reward.tokens > 0);
        standardCash.Setup(CurrencyType.Money, SponsorPaymentCalculator.GetMoney(reward));
        doubleCash.Setup(CurrencyType.Money, SponsorPaymentCalculator.GetMoney(reward) * 2);
        standardTokens.Setup(CurrencyType.Tokens, SponsorPaymentCalculator.GetTokens(reward));
        doubleTokens.Setup(CurrencyType.Tokens, SponsorPaymentCalculator.GetTokens(reward) * 2);
        Open();
    }

    private void OnCollect()
    {
        // Disabled before the collection starts, so that a second click can't start another one.
        collectStandardReward.Interactable = watchAd.Interactable = false;
        SponsorObjectiveWidget.Collect(standardCash, standardTokens, Hide,
            () => collectStandardReward.Interactable = true);
    }
}

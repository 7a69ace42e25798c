/// <summary>One offer of the shop by itself, with its car, its contents and its price.</summary>
public abstract class OfferDialogBox : UIDialogBox
{
    public StoreScreenLead bundleItem;

    protected override void Layout(Ui ui) => ui.WideDialog(512, 556, dialog =>
    {
        showFinanceTopBar = closesWithPage = true;
        dialog.Panel.Add(out bundleItem).Fill();
        // The button for a closer look is beside the one that closes the dialog.
        new Placed(bundleItem.viewButton.Node).Right(64, 8, 48, 48);
        new Placed(bundleItem.title.Node).AlongTop(40, 20, 24, 120);
        dialog.Close(out var close);
        backButtons = [close];
    });

    private StoreOffer mShown = new();
    private Func<StoreOffer> mOffer = static () => new();

    /// <param name="offer">Returns the offer as it is now. Called again when a sale ends.</param>
    public void Show(Func<StoreOffer> offer)
    {
        mOffer = offer;
        Fill();
        Open();
    }

    /// <summary>Shows the offer. The dialog closes when the player buys it or opens a page to look at it.</summary>
    private void Fill()
    {
        mShown = mOffer();
        mShown.Press = Leave(mShown.Press);
        if (mShown.Look is { } look) mShown.Look = Leave(look);
        bundleItem.Setup(mShown);

        Action Leave(Action go) => () =>
        {
            base.Hide();
            go();
        };
    }

    /// <summary>Closes the dialog when the offer has ended. If only a sale has ended, the usual price is shown.</summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if (mShown.IsOver) Hide();
        else if (mShown.IsSaleOver) Fill();
    }

    public override void OnBackButton() => Hide();
}

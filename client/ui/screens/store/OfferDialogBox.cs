/// <summary>One offer of the shop by itself, with its car, its contents and its price.</summary>
public abstract class OfferDialogBox : UIDialogBox
{
    public StoreScreenLead bundleItem;

    protected override void Layout(Ui ui) => ui.WideDialog(512, 556, dialog =>
    {
        showFinanceTopBar = goesWithPage = true;
        dialog.Panel.Add(out bundleItem).Fill();
        // Beside the way out.
        new Placed(bundleItem.viewButton.Node).Right(64, 8, 48, 48);
        new Placed(bundleItem.title.Node).Along(40, 20, 24, 120);
        dialog.Close(out var close);
        backButtons = [close];
    });

    private StoreOffer mShown = new();
    private Func<StoreOffer> mOffer = static () => new();

    /// <param name="offer">What there is to be said of it now.</param>
    public void Show(Func<StoreOffer> offer)
    {
        mOffer = offer;
        Fill();
        Open();
    }

    /// <summary>What is bought or looked at here ends the offer.</summary>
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

    /// <summary>Nobody is offered what he can't have any more. Behind a sale the thing costs as much as ever.</summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if (mShown.IsOver) Hide();
        else if (mShown.IsSaleOver) Fill();
    }

    public override void OnBackButton() => Hide();
}

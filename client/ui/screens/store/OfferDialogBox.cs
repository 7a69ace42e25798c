/// <summary>A dialog that shows a single offer of the shop, with its car, its contents and its price.</summary>
public abstract class OfferDialogBox : UIDialogBox
{
    public StoreScreenMainOffer bundleItem;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(512, 556, dialog =>
    {
        showFinanceTopBar = closesWithPage = true;
        dialog.Panel.Add(out bundleItem).Fill();
        // Puts the button that previews the offer next to the one that closes the dialog.
        new PlacedElement(bundleItem.viewButton.Node).Right(64, 8, 48, 48);
        new PlacedElement(bundleItem.title.Node).AlongTop(40, 20, 24, 120);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    private StoreOffer _shownOffer = new();
    private Func<StoreOffer> _getOffer = static () => new();

    /// <param name="offer">Returns the offer as it is now. Called again when a sale ends.</param>
    public void Show(Func<StoreOffer> offer)
    {
        _getOffer = offer;
        Fill();
        Open();
    }

    /// <summary>
    /// Shows the offer. From now on, the dialog closes when the player buys the offer or opens its preview.
    /// </summary>
    private void Fill()
    {
        _shownOffer = _getOffer();
        _shownOffer.OnPress = CreateHideAndRunAction(_shownOffer.OnPress);
        if (_shownOffer.OnPreview is { } openPreview) _shownOffer.OnPreview = CreateHideAndRunAction(openPreview);
        bundleItem.Setup(_shownOffer);

        Action CreateHideAndRunAction(Action go) => () =>
        {
            base.Hide();
            go();
        };
    }

    /// <summary>
    /// Closes the dialog when the offer has ended. If only a sale has ended, the usual price is shown.
    /// </summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if (_shownOffer.IsOver)
            Hide();
        else if (_shownOffer.IsSaleOver) Fill();
    }
}

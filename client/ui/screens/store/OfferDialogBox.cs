/// <summary>One offer of the shop by itself, with its car, its contents and its price.</summary>
public abstract class OfferDialogBox : UIDialogBox
{
    public StoreScreenLead bundleItem;

    protected override void Layout(Ui ui) => ui.WideDialog(512, 556, dialog =>
    {
        showFinanceTopBar = goesWithPage = true;
        dialog.Panel.Add(out bundleItem).Fill();
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <summary>What is bought or looked at here ends the offer.</summary>
    public void Show(StoreOffer offer)
    {
        var press = offer.Press;
        offer.Look = null;
        offer.Press = () =>
        {
            base.Hide();
            press();
        };
        bundleItem.Setup(offer);
        Open();
    }

    /// <summary>Nobody is offered what he can't have any more.</summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if (bundleItem.timerObject.Active && bundleItem.timer.isFinished) Hide();
    }

    public override void OnBackButton() => Hide();
}

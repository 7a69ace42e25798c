/// <summary>A sponsor and his target for the next race; an empty slot if there is no sponsor.</summary>
public class UISponsorObjectiveEntry : UIElement
{
    public Label sponsorObjective;
    public AdvertisingBoard sponsorLogo;
    public Node emptySlot, filledSlot;

    /// <summary>
    /// Keeps the position as the session manager gives it, even if it is zero or negative; only the
    /// text is limited.
    /// </summary>
    public int target { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(slot =>
        {
            slot.Put("Board", out sponsorLogo).AlongLeft(240);
            slot.TextLine(Texts.SponsorsTarget).At(264, 28, 280, 23);
            slot.Text(out sponsorObjective, "", TextStyles.Title).At(264, 56, 280, 44);
        }, "Filled").Fill().On(Surface.Panel).GetNode(out filledSlot);
        ui.TextLine(Texts.SponsorsTarget, TextColour.Faint).Centre(300, 24).GetNode(out emptySlot);
    }

    public void Setup()
    {
        target = Game.instance.sessionManager.target.position;
        // A target of zero or less means an empty slot, so exactly one of the two slots is
        // visible.
        emptySlot.SetActive(target <= 0);
        filledSlot.SetActive(target > 0);
        // Falls back to index 0 if there is no sponsor data or the ID is negative.
        sponsorLogo.SponsorIndex = Game.instance.userDataManager.sponsorData is { sponsorID: >= 0 and var id } ? id : 0;
        sponsorObjective.Text = GameUtility.OrdinalString(Math.Max(1, target));
    }
}

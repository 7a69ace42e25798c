/*
 * Draws one cell of the grids in EditProfileScreen. Layout creates the graphics for all kinds of
 * item once, SetData then shows the one that fits the item, and SetState marks the selected and
 * the new ones. A click passes the item's id and kind to the callback from SetData. The screen
 * reuses cells for other items, so SetData has to set everything that depends on the item.
 */
using Career;

/// <summary>
/// A badge, background, banner or motto in the list. Those that the player doesn't have yet carry a lock.
/// </summary>
public class GenericCosmeticEntry : UIElement
{
    public Button button;
    public LogoGraphic logo;
    public UIPlayerProfileBacking banner;
    public Label motto;
    public Node notOwnedOverlay;
    public UnlockHelpPopup unlockPopup;
    public NotificationBadge isNew;
    private Graphic _selectionRing = null!;
    private bool _isSelected;
    /// <summary>
    /// Does nothing at first, so a click before SetData needs no null check.
    /// </summary>
    private Action<string, CosmeticType> _onSelected = (_, _) => { };

    public CosmeticType Type { get; private set; }
    public string Id { get; private set; } = "";

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out button, cell =>
        {
            cell.Put("Banner", out banner).Fill();
            cell.Put("Logo", out logo).Fill(14, 14, 14, 14);
            cell.Name(out motto).Fill(16, 0, 44).ShrinkToFit(13);
            cell.Put("Ring", out _selectionRing).Fill();
        }).Fill();
        button.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        // Lies over the whole cell, so that a click on an item the player doesn't have goes to the
        // unlock help and doesn't select the item.
        ui.ClickableBox(out var unlockHelpButton, cell => cell
            .Box(lockBox => lockBox.Icon("lock", 16, TextColour.Soft).Fill(4, 4, 4, 4))
            .On(Surface.SunkenArea).Right(4, 4, 24, 24)).Fill().GetNode(out notOwnedOverlay);
        // The callback below assigns this. It has to run within the Box call, because the label is
        // used right after it.
        Label unlockHelpText = null!;
        ui.Box(bubble => bubble.Small(out unlockHelpText, "", TextColour.Bone).Fill(6, 4, 6, 4).ShrinkToFit(11), "Help")
            .On(Surface.Dialog).GetNode(out var unlockHelpBubble).Hidden();
        unlockHelpText.Wrap = true;
        unlockHelpText.Horizontal = Align.Centre;
        unlockHelpText.Vertical = Align.Centre;
        unlockPopup = unlockHelpBubble.Add<UnlockHelpPopup>();
        unlockPopup.openButton = unlockHelpButton;
        unlockPopup.unlockText = unlockHelpText;
        ui.Badge(out isNew).Right(-4, -4, 20, 20);
        // The ring fills the cell and would otherwise catch the clicks meant for the button.
        _selectionRing.CatchesTouches = false;
        // The painter reads _isSelected when it draws, so a change of that field shows only after
        // a Repaint, as in SetState.
        _selectionRing.Painter = (canvas, rect) =>
        {
            if (_isSelected) canvas.Outline(rect, Theme.Bone, 3, Theme.PanelCornerRadius);
        };
        // Reads the fields at the time of the click, so a reused cell reports its current item
        // without a new handler.
        button.Clicked.Add(() => _onSelected(Id, Type));
    }

    public void SetData(CosmeticType type, CosmeticContainer item, bool owned, Action<string, CosmeticType> onSelected)
    {
        Type = type;
        Id = item.ID;
        _onSelected = onSelected;
        logo.SetActive(type is CosmeticType.logo or CosmeticType.logobackground);
        banner.SetActive(type == CosmeticType.banner);
        motto.SetActive(type == CosmeticType.motto);
        if (type == CosmeticType.banner)
            banner.Banner = CosmeticLooks.Banner(item.ID, UICharacterPortraitBody.GetPlayersLogo());
        else if (type == CosmeticType.motto)
            motto.SetLocalisedText(item.data);
        else
            logo.Look = CosmeticLooks.Logo(type, item.ID);
        notOwnedOverlay.SetActive(!owned);
        unlockPopup.Setup(type, item.ID);
        // Only the button's node fades. The lock and the new mark are built beside it, not inside
        // it, and keep their full strength.
        button.Node.Rect.Opacity = owned ? 1 : .55f;
    }

    public void SetState(bool isSelected, bool isNewItem)
    {
        _isSelected = isSelected;
        isNew.Waiting = isNewItem;
        _selectionRing.Repaint();
    }
}

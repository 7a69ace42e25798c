using Career;

/// <summary>A badge, background, banner or motto in the list. Those that the player doesn't have yet carry a lock.</summary>
public class GenericCosmeticEntry : UIElement
{
    public Button button;
    public LogoSign logo;
    public UIPlayerProfileBacking banner;
    public Label motto;
    public Node notOwned;
    public UnlockHelpPopup unlockPopup;
    public Badge isNew;
    private Graphic _ring = null!;
    private bool _chosen;
    private Action<string, CosmeticType> _onPick = (_, _) => { };

    public CosmeticType Type { get; private set; }
    public string Id { get; private set; } = "";

    protected override void Layout(Ui ui)
    {
        ui.ClickableBox(out button, cell =>
        {
            cell.Put("Banner", out banner).Fill();
            cell.Put("Logo", out logo).Fill(14, 14, 14, 14);
            cell.Name(out motto).Fill(16, 0, 44).ShrinkToFit(13);
            cell.Put("Ring", out _ring).Fill();
        }).Fill();
        button.Node.Add<SurfaceGraphic>().Kind = Surface.Well;
        ui.ClickableBox(out var ask, cell => cell.Box(plate => plate.Icon("lock", 16, TextColour.Soft).Fill(4, 4, 4, 4)).On(Surface.Well).Right(4, 4, 24, 24)).Fill().As(out notOwned);
        Label way = null!;
        ui.Box(bubble => bubble.Small(out way, "", TextColour.Bone).Fill(6, 4, 6, 4).ShrinkToFit(11), "Help").On(Surface.Dialog).As(out var help).Hidden();
        (way.Wrap, way.Horizontal, way.Vertical) = (true, Align.Centre, Align.Centre);
        unlockPopup = help.Add<UnlockHelpPopup>();
        (unlockPopup.openButton, unlockPopup.unlockText) = (ask, way);
        ui.Badge(out isNew).Right(-4, -4, 20, 20);
        _ring.CatchesTouches = false;
        _ring.Painter = (canvas, rect) =>
        {
            if (_chosen) canvas.Outline(rect, Theme.Bone, 3, Theme.PanelCorner);
        };
        button.Clicked.Add(() => _onPick(Id, Type));
    }

    public void SetData(CosmeticType type, CosmeticContainer item, bool owned, Action<string, CosmeticType> onPick)
    {
        (Type, Id, _onPick) = (type, item.ID, onPick);
        logo.SetActive(type is CosmeticType.logo or CosmeticType.logobackground);
        banner.SetActive(type == CosmeticType.banner);
        motto.SetActive(type == CosmeticType.motto);
        if (type == CosmeticType.banner) banner.Look = CosmeticLooks.Banner(item.ID, UICharacterPortraitBody.PlayersLogo());
        else if (type == CosmeticType.motto) motto.SetLocalisedText(item.data);
        else logo.Look = CosmeticLooks.Logo(type, item.ID);
        notOwned.SetActive(!owned);
        unlockPopup.Setup(type, item.ID);
        button.Node.Rect.Fade = owned ? 1 : .55f;
    }

    public void SetState(bool chosen, bool waits)
    {
        (_chosen, isNew.Waiting) = (chosen, waits);
        _ring.Repaint();
    }
}

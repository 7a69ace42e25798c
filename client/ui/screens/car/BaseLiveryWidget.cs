using Career;

/// <summary>
/// A livery in a list. A press selects the livery if the player owns it; otherwise it only shows a preview.
/// </summary>
public abstract class BaseLiveryWidget : UIElement
{
    public Toggle toggle;
    public CarViewImage carRender;
    public Icon ownedIcon;

    private Action<BaseLiveryWidget>? mOnSelected, mOnPreview;

    protected bool isOwned { get; private set; }
    protected LiveryPropertiesEntry? liveryData { get; set; }

    public LiveryPropertiesEntry? GetLivery() => liveryData;

    /// <summary>
    /// Lays out what all livery widgets share: the car in its livery, and an icon that says whether the player owns it.
    /// </summary>
    protected void LayoutCard(UIBuilder ui, Action<UIBuilder> addContent)
    {
        ui.Node.Rect.Size = new(188, 132);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Picture, card =>
        {
            card.Add(out carRender).Fill(8, 10, 8, 50);
            card.Icon(out ownedIcon, "lock", 14, TextColour.Soft).BottomLeft(12, 12, 14, 14);
            addContent(card);
        }).Fill();
        toggle.Changed.AddPermanent(OnToggled);
    }

    public void Setup(Action<BaseLiveryWidget>? inOnSelect, Action<BaseLiveryWidget>? inOnPreview)
    {
        mOnSelected = inOnSelect;
        mOnPreview = inOnPreview;
    }

    protected void Unlock(bool enabled)
    {
        isOwned = enabled;
        carRender.Color = SkiaSharp.SKColors.White.Alpha(enabled ? 1 : .5f);
        (ownedIcon.Name, ownedIcon.Color) = enabled ? ("check", Theme.Good) : ("lock", Theme.SoftTextColour);
    }

    private void OnToggled(bool enable)
    {
        if (enable) (isOwned ? mOnSelected : mOnPreview)?.Invoke(this);
    }
}

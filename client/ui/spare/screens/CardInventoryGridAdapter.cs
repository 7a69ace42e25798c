/// <summary>All cards of a collection side by side, however many there are.</summary>
public class CardInventoryGridAdapter : UIListView<InventoryItem, InventoryItemCell>
{
    protected override float RowHeight => 40;
    protected override int ColumnCount => 3;

    protected override void Show(InventoryItemCell row, InventoryItem item, int index) => row.Setup(item);
}

public class InventoryItemCell : UIElement
{
    public Icon typeIcon;
    public Label title;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        // In a row 40 high, a top of 11 centres the icon, which is 18 high: (40 - 18) / 2. The
        // icon ends at 8 + 18 = 26, and the title starts 8 further on, at 34.
        ui.Icon(out typeIcon, "", 18, TextColour.Soft).At(8, 11, 18, 18);
        ui.Small(out title, "", TextColour.Bone).Fill(34, 0, 4).ShrinkToFit(11);
    }

    public void Setup(InventoryItem item)
    {
        // Strategies have no case of their own and get the last icon.
        typeIcon.Name = item switch { DriverInventoryItem => "helmet", EngineInventoryItem => "engine", _ => "target" };
        GameUtility.SetOptionalCardNameText(title, item);
    }
}

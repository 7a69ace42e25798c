/// <summary>One stint: the tyres that were on the car, for how long, and the lap time.</summary>
public class UIStintDataEntry : UIElement
{
    public UITyreIcon tyreIcon;
    public Label timeLabel, lapsLabel;
    public Node fastestStintContainer;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Add(out tyreIcon).At(0, 4, 24, 24);
        ui.Text(out lapsLabel, "", TextStyles.NameSmall, TextColour.Soft).AlongLeft(80, 34);
        ui.Icon(out var fastestStintIcon, "stopwatch", 14).AlongRight(14, 84).GetNode(out fastestStintContainer);
        fastestStintIcon.Color = Theme.ColoursByRarity[3].Light;
        ui.Text(out timeLabel, "", TextStyles.SlantedNameSmall, alignment: Align.End).AlongRight(80);
    }
}

/// <summary>
/// Lists the stints in which a car has set times. Nothing fills the list, so it always says that there is no time yet.
/// </summary>
public class UIStintDataWidget : UIElement
{
    public UIGridList list;
    public Node noTimeSetContainer;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out list).Fill();
        ui.Small(Texts.NoTimeYet, TextColour.Faint).AlongTop(32).GetNode(out noTimeSetContainer);
    }

    public void Setup()
    {
        SetActive(true);
        list.HideListItems();
        noTimeSetContainer.SetActive(true);
    }
}

using Career;

/// <summary>A livery in a list, with the car that it is made for.</summary>
public class LiveryWidget : BaseLiveryWidget
{
    public Label nameText, liveryName;

    protected override void Layout(UIBuilder ui) => LayoutCard(ui, card =>
    {
        card.Name(out liveryName).AlongBottom(22, 28, 12, 8);
        card.Small(out nameText).AlongBottom(18, 10, 32, 8);
    });

    public void Populate(string inLiveryName, LiveryPropertiesEntry inEntry, bool isOwned)
    {
        liveryData = inEntry;
        liveryName.Text = inLiveryName;
        carRender.Setup(inEntry);
        nameText.SetLocalisedText(inEntry.GroupCVNID);
        Unlock(isOwned);
    }
}

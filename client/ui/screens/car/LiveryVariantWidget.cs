/*
 * Fills one card of the livery list with a car picture, a name, an origin note and a price.
 * LiveryScreen reuses its cards, so Populate sets every text again, even to empty.
 */
using Career;

/// <summary>A livery in the list: on the car, owned, or locked with a note on where it comes from.</summary>
public class LiveryVariantWidget : BaseLiveryWidget
{
    public Label nameText, source, price;

    protected override void Layout(UIBuilder ui) => LayoutCard(ui, card =>
    {
        card.Text(out price, "", TextStyles.NameSmall).AlongTop(18, 10, 12, 8);
        card.Name(out nameText).AlongBottom(22, 28, 12, 8);
        card.Small(out source).AlongBottom(18, 10, 32, 8);
    });

    public void Populate(LiveryPropertiesEntry inLiveryData, bool isInUse, bool isSelectedInList)
    {
        liveryData = inLiveryData;
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        Unlock(InventoryManager.IsLiveryOwned(inLiveryData.ID));
        carRender.Setup(inLiveryData);
        nameText.SetLocalisedText(inLiveryData.NameCVNID);
        nameText.Color = isOwned ? Theme.Bone : Theme.SoftTextColour;
        // The note for a livery in use needs ownership too; one in use but not owned shows where
        // it comes from.
        source.SetLocalisedText(isInUse && isOwned ? Texts.OnYourCar
            : isOwned ? Texts.OwnedAlready
            : LiveryScreen.GetLiverySourceTextKey(inLiveryData));
        price.Text = !isOwned && StoreItemAvailability.GetTodaysLiveries().Contains(inLiveryData)
            ? LiveryStoreWidget.GetPriceText(inLiveryData)
            : "";
        // Selects without an event, so that refreshing the list doesn't count as a choice by the
        // player, and then skips the animation.
        toggle.SetWithoutEvent(isSelectedInList);
        toggle.VisualState.FinishTransitions();
    }
}

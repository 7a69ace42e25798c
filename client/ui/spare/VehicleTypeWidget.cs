/*
 * Fills a livery card with a car's name, its two counts, its lock state and its picture. Layout
 * passes the content to LayoutCard of the base class, and Setup writes the values afterwards.
 */
using Career;

/// <summary>A kind of car, with the number of its liveries and variants.</summary>
public class VehicleTypeWidget : BaseLiveryWidget
{
    public Label nameText, liveryCountText, variationCountText;

    protected override void Layout(UIBuilder ui) => LayoutCard(ui, card =>
    {
        card.Name(out nameText).AlongBottom(22, 28, 12, 8);
        card.Row(liveryCountsRow =>
        {
            liveryCountsRow.Icon("paint", 14, TextColour.Soft);
            liveryCountsRow.Small(out liveryCountText);
            liveryCountsRow.Icon("swap", 14, TextColour.Soft);
            liveryCountsRow.Small(out variationCountText);
        }, 6).AlongBottom(18, 10, 32, 8);
    });

    /// <summary>
    /// The name comes from inVehicleData, but ownership and picture come from inLiveryData, so both
    /// have to belong to the same car.
    /// </summary>
    public void Setup(VehicleData inVehicleData, int vehicleLiveryCount, int variantCount,
        LiveryPropertiesEntry inLiveryData)
    {
        liveryData = inLiveryData;
        nameText.SetLocalisedText(inVehicleData.nameCVNID);
        liveryCountText.Text = $"{vehicleLiveryCount}";
        variationCountText.Text = $"{variantCount}";
        Unlock(InventoryManager.IsVehicleOwned(inLiveryData.VehicleID));
        carRender.Setup(inLiveryData);
    }
}

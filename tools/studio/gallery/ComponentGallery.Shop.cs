/*
 * Fills one page with shop cards, liveries, a vehicle type, scenery pictures and a chart of card
 * colours. The sample game state and the token balance are set first, because the widgets and the
 * lookups after them read shared managers such as the render and inventory managers. Purchase
 * callbacks do nothing, so a press on a card buys nothing here. Places are worked out from indexes
 * by plain arithmetic, so a new item in a row can run into its neighbours.
 */
using Career;

public static partial class ComponentGallery
{
    /// <summary>Shows the cards of the shops, and those for cars and liveries, side by side.</summary>
    private static void LayoutShopSamples(UIBuilder ui)
    {
        SampleStartingGrid.Prepare(World.Current, UIScreenType.GridScreen);
        Game.instance.financeManager.SetTournamentTokens(900);

        // Cards are 176 wide and 196 apart. The sixth, at place 5, covers 1004 to 1180.
        CosmeticWidget Card(int place)
        {
            ui.Add(out CosmeticWidget card).At(24 + place * 196, 24, 176, 216);
            return card;
        }

        Card(0).Setup(CosmeticType.logo, 12, 400, () => { });
        Card(1).Setup(CosmeticType.motto, 5, 250, () => { });
        Card(2).SetupAsCustomEngineColor(3, 4, 300, () => { });
        // The 1,400 is more than the 900 tokens set above, unlike the amounts of the other cards.
        Card(3).Setup(CosmeticType.logo, 7, 1_400, () => { });
        Card(4).Setup(CosmeticType.motto, 1, 250, () => { });
        var cardAwaitingNewOffer = Card(5);
        var liveries = CarRenderManager.instance.liveryData!;
        cardAwaitingNewOffer.Setup(CosmeticType.motto, 6, 250, () => { });
        // Follows Setup, so that the card has its content before it changes to the refreshing
        // state.
        cardAwaitingNewOffer.SetRefreshingState();
        for (var i = 0; i < 3; i++)
        {
            ui.Add(out LiveryStoreWidget livery).At(24 + i * 320, 264, 300, 236);
            // The first livery belongs to a car the player owns, the other two to one not owned.
            // Those two searches are the same and find the same livery, which then appears once as
            // normal and once as refreshing. First throws if the data has no match.
            livery.SetupForTournamentShop(
                liveries.First(one =>
                    one.TournamentTokens > 0 && InventoryManager.IsVehicleOwned(one.VehicleID) == (i == 0)), () => { });
            if (i == 2) livery.SetRefreshingState();
        }
        ui.Add(out LiveryWidget liveryWidget).At(984, 264, 188, 132);
        liveryWidget.Populate(Localisation.Localise(liveries[2].NameCVNID), liveries[2], true);
        ui.Add(out VehicleTypeWidget kind).At(984, 404, 188, 104);
        var vehicle = CarRenderManager.instance.vehicleData![1];
        CarRenderManager.instance.CountVehicleLiveries(vehicle, out _, out _, out var liveryCount,
            out var variantCount);
        kind.Setup(vehicle, liveryCount, variantCount, CarRenderManager.instance.GetLivery(vehicle.defaultLiveryID)!);
        for (var place = ShopBundleScenery.Storeroom; place <= ShopBundleScenery.Storm; place++)
        {
            // The number of the scenery less one gives its slot, eight to a row. Slot 9 is column
            // 1, row 1, at 178, 616.
            var pictureIndex = (int)place - 1;
            ui.Put<PrizePicture>("Place", out var picture)
                .At(24 + pictureIndex % 8 * 154, 516 + pictureIndex / 8 * 100, 146, 94);
            picture.Scenery = place;
        }

        // This is where slot 15 of the scenery pictures would be, so they have to end at slot 14
        // to leave it free.
        ui.Put("Packs", out Graphic cardPackColourChart).At(1102, 616, 146, 94);
        cardPackColourChart.Painter = static (canvas, rect) =>
        {
            // Six strips of 21 with gaps of 4 fill the width of 146 exactly. The first four show
            // packs 0 to 3, the last two card variants 0 and 1. A variant that is missing leaves
            // its strip blank.
            for (var i = 0; i < 6; i++)
            {
                var box = ShapeUtility.At(rect.Left + i * 25, rect.Top, 21, rect.Height);
                if (i < 4)
                    canvas.Fill(box,
                        ShapeUtility.Down(box, UIPackColorsAsset.instance.GetColorsForPackID(i).screenUnlockColour,
                            UIPackColorsAsset.instance.GetColorsForPackID(i).baseColor));
                else if (UICardColorsAsset.instance.GetCardVariant(i - 4) is { } cardVariant)
                {
                    canvas.Fill(box, cardVariant.gradientColour);
                    // Painted after the full strip, so that the tab colour covers its top 24.
                    canvas.Fill(box with { Bottom = box.Top + 24 }, cardVariant.tabColour);
                }
            }
        };
    }
}

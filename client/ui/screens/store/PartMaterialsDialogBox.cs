/*
 * Lays out a grid with one cell per material kind and fills it from the inventory each time the
 * dialog is shown. The cells are created once in the layout; a cell's index in the array is also
 * its material kind, so their order matters. The main button leaves for the materials segment of
 * the store.
 */
using Career;

/// <summary>Shows how much of each of the nine materials the player has, with a button to buy more.</summary>
public class PartMaterialsDialogBox : UIDialogBox
{
    public UIOwnedMaterial[] devItems;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        closesWithPage = true;
        dialog.Title(Texts.Materials);
        dialog.Content.Grid(grid => devItems = grid.AddMany<UIOwnedMaterial>(TransactionColumns.MaterialTypeCount), 160,
            112, 3, 12, true).Height(360);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Store).GetFirstButton();
        });
    });

    public void Show()
    {
        Open();
        // The position is passed on as the material kind: the cell at index 0 shows kind 0, and so
        // on.
        for (var kind = 0; kind < devItems.Length; kind++) devItems[kind].SetupUsingInventory(kind);
    }

    public override void OnContinueButton()
    {
        // Dialogs are closed before the store opens, so that none is left over the new page.
        UIManager.instance.dialogBoxManager.CloseAll();
        StoreScreen.OpenSegment(StoreScreen.StoreSegment.Materials);
    }
}

/// <summary>One of the nine materials in the dialog, with the amount that the player has.</summary>
public sealed class UIOwnedMaterial : UIDevItem
{
    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Edge", out SlantedStripe edge).AlongTop(4, 0, 4, 4);
        // The stripe is the only element registered here to take the rarity colour.
        rarityColour = [edge];
        ui.Text(out devItemName, "", TextStyles.NameSmall, alignment: Align.Centre).AlongTop(18, 13, 8, 8)
            .ShrinkToFit(11);
        ui.Text(out devItemAmout, "", TextStyles.NameLarge, alignment: Align.Centre).AlongTop(26, 33, 8, 8);
        ui.Text(out rarityText, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(18, 61, 8, 8);
        LayoutUnlockTier(ui, Align.Centre).AlongTop(18, 83, 8, 8);
    }
}

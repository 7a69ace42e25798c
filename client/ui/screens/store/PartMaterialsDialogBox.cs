/// <summary>All nine materials with what the player has of each.</summary>
public class PartMaterialsDialogBox : UIDialogBox
{
    public UIDevItem[] devItems;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.Materials);
        dialog.Content.Grid(grid => devItems = grid.Many<UIDevItem>(TransactionColumns.Kinds), 160, 72, 3, 12, true).Tall(240);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show()
    {
        Open();
        for (var kind = 0; kind < devItems.Length; kind++) devItems[kind].SetupUsingInventory(kind);
    }

    public override void OnBackButton() => Hide();
}

using Career;

/// <summary>All nine materials with what the player has of each, and the way to more of them.</summary>
public class PartMaterialsDialogBox : UIDialogBox
{
    public UIHeldMaterial[] devItems;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        goesWithPage = true;
        dialog.Title(Texts.Materials);
        dialog.Content.Grid(grid => devItems = grid.Many<UIHeldMaterial>(TransactionColumns.Kinds), 160, 92, 3, 12, true).Tall(300);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).Button()];
            continueButton = buttons.Main(Texts.Store).Button();
        });
    });

    public void Show()
    {
        Open();
        for (var kind = 0; kind < devItems.Length; kind++) devItems[kind].Setup(kind);
    }

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        UIManager.instance.dialogBoxManager.CloseAll();
        StoreScreen.GoTo(StoreScreen.StoreSegment.Materials);
    }

    public override void OnBackButton() => Hide();
}

/// <summary>A material by its name. Of one that isn't found yet it says from where on it is.</summary>
public sealed class UIHeldMaterial : UIDevItem
{
    private Label mOpensAt = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Text(out devItemName, "", Cut.NameS, align: Align.Centre).Along(18, 12, 8, 8).Shrinks(11);
        ui.Text(out devItemAmout, "", Cut.NameL, align: Align.Centre).Along(26, 33, 8, 8);
        ui.Text(out rarityText, "", Cut.Small, Ink.Soft, Align.Centre).Along(18, 62, 8, 8);
        ui.Text(out mOpensAt, "", Cut.Small, Ink.Faint, Align.Centre).Along(18, 62, 8, 8).Shrinks(10);
    }

    public void Setup(int material)
    {
        SetupUsingInventory(material);
        var (from, place) = (Game.instance.titleDataManager.GetDevelopmentItem(material), Game.instance.player.playerChampionshipData);
        var locked = from != null && !Unlocks.IsUnlocked(from.unlocksAtSeries, (int)from.unlocksAtClass, place.currentSeriesID, (int)place.highestClass);
        rarityText.SetActive(!locked);
        mOpensAt.SetActive(locked);
        if (locked) mOpensAt.Say(Texts.TierAndClass, from!.unlocksAtSeries + 1, ChampionshipLooks.Letter(from.unlocksAtClass));
    }
}

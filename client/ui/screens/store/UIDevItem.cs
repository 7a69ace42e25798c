using Career;
using SkiaSharp;

/// <summary>One material: its sign, how rare it is, and an amount of it.</summary>
public class UIDevItem : UIElement
{
    internal static readonly string[] Signs = ["titanium", "sheet", "cog", "aluminium", "circuit", "carbon", "silicone", "chip", "foil"];

    public Label devItemAmout, rarityText;
    [NotBuilt("Only large cards have it.")] public Label devItemName;
    [NotBuilt("Only large cards have it.")] public Graphic[] rarityColour;
    [NotBuilt("Only large cards have it.")] public PrizePicture icon;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Column(cell =>
        {
            cell.Text(out devItemAmout, "", Cut.NameL, align: Align.Centre);
            cell.Text(out rarityText, "", Cut.Small, Ink.Soft, Align.Centre);
        }, 0, Align.Centre).Fill(4, 4, 4, 4);
    }

    public void SetupUsingInventory(int inDevItem)
    {
        var held = Game.instance.userDataManager.GetAmountOfDevelopmentItem(inDevItem);
        if (held == 0) NoDevItem(devItemAmout, inDevItem);
        else GameUtility.SetOptionalTextIntValue(devItemAmout, held, DevelopmentItem.DevIcon[inDevItem], GameUtility.NumberMode.Abbreviation);
        Show(inDevItem);
    }

    public void SetupUsingValue(int inDevItem, int inValue)
    {
        if (inValue == 0) NoDevItem(devItemAmout, inDevItem);
        else GameUtility.SetOptionalTextIntValueWithSign(devItemAmout, inValue, DevelopmentItem.DevIcon[inDevItem], false, GameUtility.NumberMode.Abbreviation);
        if (icon != null) (icon.Icon, icon.Colour) = (Signs[inDevItem], Theme.Mix(DevelopmentItem.GetDevItemRarityColour(inDevItem), SKColors.White, .25f));
        Show(inDevItem);
    }

    private void Show(int inDevItem)
    {
        GameUtility.SetOptionalTextLocalise(devItemName, Game.instance.titleDataManager.GetDevelopmentItemName(inDevItem));
        rarityText.Say(DevelopmentItem.GetDevItemRarity(inDevItem));
        GameUtility.SetImageColour(rarityColour, DevelopmentItem.GetDevItemRarityColour(inDevItem));
    }

    public static void NoDevItem(Label? label, int inDevItem) => GameUtility.SetOptionalText(label, $"{DevelopmentItem.DevIcon[inDevItem]} -");
}

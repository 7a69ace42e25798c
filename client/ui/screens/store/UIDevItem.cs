/*
 * Shows one material, with either the amount that the player owns or an amount that the caller
 * passes. The layout has to create the widgets first; a setup method then writes the amount and
 * leaves the name, rarity and unlock tier to Show. Widgets marked as intentionally null may be
 * missing. The material's number is an index into both IconNames and DevelopmentItem.DevIcon.
 */
using Career;
using SkiaSharp;

/// <summary>One material: its icon, how rare it is, and an amount of it.</summary>
public class UIDevItem : UIElement
{
    /// <summary>
    /// The position in this array is the material's number, so reordering the names would give
    /// materials the wrong pictures.
    /// </summary>
    internal static readonly string[] IconNames =
        ["titanium", "sheet", "cog", "aluminium", "circuit", "carbon", "silicone", "chip", "foil"];

    public Label devItemName, devItemAmout, rarityText;
    [IntentionallyNull("A line has no room for it.")]
    public Graphic[] rarityColour;
    [IntentionallyNull("A list shows its sign beside the amount.")]
    public PrizePicture icon;

    /// <summary>The glow around the card of the rarest materials; null in lists that only count materials.</summary>
    [IntentionallyNull("What is only counted doesn't shine.")]
    public Graphic epicGlow;

    /// <summary>
    /// The label with the first tier in which the player can find the material; null if the
    /// widget has no room for it. The badge next to the label shows the championship class.
    /// </summary>
    [IntentionallyNull("A line has no room for it.")]
    public Label lockedUntilSeries;
    [IntentionallyNull("A line has no room for it.")]
    public ChampionshipClassBadge lockedUntilClass;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Picture", out icon).AlongLeft(96);
        ui.Put("Edge", out SlantedStripe edge).BottomLeft(0, 0, 96, 4);
        // Show colours the whole array by rarity, so a graphic added here changes colour with the
        // stripe.
        rarityColour = [edge];
        ui.Name(out devItemName).AlongTop(22, 5, 112, 92).ShrinkToFit(13);
        ui.Small(out rarityText).AlongTop(18, 26, 112, 12);
        LayoutUnlockTier(ui).AlongTop(18, 45, 112, 12);
        ui.Heading(out devItemAmout).Right(12, 6, 60, 24);
        devItemAmout.Horizontal = Align.End;
        Glow(ui);
    }

    protected void Glow(UIBuilder ui)
    {
        ui.Put("Glow", out epicGlow).Fill();
        // The glow fills the whole card and would otherwise catch touches meant for what lies
        // beneath it.
        epicGlow.CatchesTouches = false;
        epicGlow.Painter = static (canvas, rect) => canvas.Outline(rect,
            DevelopmentItem.GetDevItemRarityColour((int)DevelopmentItem.Type.Legendary1), 2, Theme.CornerRadius);
    }

    protected PlacedElement LayoutUnlockTier(UIBuilder ui, Align align = Align.Start) => ui.Row(row =>
    {
        row.Small(out lockedUntilSeries);
        row.Put("Class", out lockedUntilClass).Size(26, 16);
    }, 6, align);

    public void SetupUsingInventory(int inDevItem)
    {
        var owned = Game.instance.userDataManager.GetAmountOfDevelopmentItem(inDevItem);
        if (owned == 0)
            NoDevItem(devItemAmout, inDevItem);
        else
            GameUtility.SetOptionalTextIntValue(devItemAmout, owned, DevelopmentItem.DevIcon[inDevItem],
                GameUtility.NumberMode.Abbreviation);
        Show(inDevItem);
    }

    public void SetupUsingValue(int inDevItem, int inValue)
    {
        // Only zero becomes a dash; a negative amount takes the other branch, which formats it
        // with its sign.
        if (inValue == 0)
            NoDevItem(devItemAmout, inDevItem);
        else
            GameUtility.SetOptionalTextIntValueWithSign(devItemAmout, inValue, DevelopmentItem.DevIcon[inDevItem],
                false, GameUtility.NumberMode.Abbreviation);
        if (icon != null)
        {
            icon.Icon = IconNames[inDevItem];
            icon.Colour = Theme.Mix(DevelopmentItem.GetDevItemRarityColour(inDevItem), SKColors.White, .25f);
        }
        // Switches the glow off as well as on, so a widget reused for a plainer material doesn't
        // keep it.
        epicGlow?.SetActive(DevelopmentItem.GetDevItemRarityValue(inDevItem) == 2);
        Show(inDevItem);
    }

    private void Show(int inDevItem)
    {
        GameUtility.SetOptionalTextLocalise(devItemName,
            Game.instance.titleDataManager.GetDevelopmentItemName(inDevItem));
        rarityText.SetLocalisedText(DevelopmentItem.GetDevItemRarity(inDevItem));
        GameUtility.SetImageColour(rarityColour, DevelopmentItem.GetDevItemRarityColour(inDevItem));
        // Only the label is checked for null, so a layout that creates it must create the class
        // badge too, as LayoutUnlockTier does.
        if (lockedUntilSeries == null || Game.instance.titleDataManager.GetDevelopmentItem(inDevItem) is not
            { } material)
            return;
        // Series count from zero but tiers from one: unlocksAtSeries 0 appears as tier 1.
        lockedUntilSeries.SetLocalisedText(Texts.Tier, material.unlocksAtSeries + 1);
        lockedUntilClass.Show((int)material.unlocksAtClass);
    }

    /// <summary>
    /// Writes the material's icon and a dash, where the setup methods would otherwise show a zero.
    /// </summary>
    public static void NoDevItem(Label? label, int inDevItem) =>
        GameUtility.SetOptionalText(label, $"{DevelopmentItem.DevIcon[inDevItem]} -");
}

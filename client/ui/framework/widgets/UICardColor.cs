/// <summary>Colours parts of a card by its rarity or quality.</summary>
public class UICardColor : Component
{
    public Graphic?[] primaryColorImages = [];
    public Label?[] primaryColorText = [];

    public void Setup(GameEnums.Rarity rarity) => Setup(UICardColorsAsset.instance.GetColoursForRarity(rarity));
    public void Setup(int quality) => Setup(UICardColorsAsset.instance.GetColoursForQuality(quality));

    /// <summary>
    /// Both overloads above end here with what the asset found for their rarity or quality. Null
    /// leaves texts and pictures in the colours they had, so a reused card keeps its previous ones.
    /// </summary>
    public void Setup(UICardColorDetails? colours)
    {
        if (colours == null) return;
        GameUtility.SetImageColour(primaryColorImages, colours.primaryColour);
        GameUtility.SetTextColour(primaryColorText, colours.primaryColour);
    }
}

using Career;

/// <summary>A badge, banner or motto from a bundle, with a glow in the colour of its rarity.</summary>
public class CosmeticDetailsItem : UIElement
{
    public LogoSign profile;
    public UIPlayerProfileBacking banner;
    public Label motto;
    public Graphic rarityImageToColour;

    protected override void Layout(Ui ui)
    {
        ui.Put("Rarity", out rarityImageToColour).Fill();
        ui.Put("Logo", out profile).Centre(96, 96);
        ui.Put("Banner", out banner).Centre(168, 78);
        ui.Text(out motto, "", TextStyles.NameL, align: Align.Centre).Fill(14, 12, 14, 12);
        (motto.Wrap, motto.MaxLines) = (true, 3);
    }

    public void Setup(string id, CosmeticType cosmeticType)
    {
        var profiles = Game.instance.player.profileManager;
        var glow = profiles == null ? null : UICardColorsAsset.instance.GetColoursForRarity(profiles.GetRarity(cosmeticType, id));
        rarityImageToColour.Painter = (canvas, rect) =>
        {
            if (glow != null) canvas.Fill(rect, SkiaSharp.SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), rect.Height * .62f, [glow.primaryColour.Alpha(.6f), glow.primaryColour.Alpha(0)], null, SkiaSharp.SKShaderTileMode.Clamp));
        };
        rarityImageToColour.Repaint();
        profile.SetActive(cosmeticType == CosmeticType.logo);
        banner.SetActive(cosmeticType == CosmeticType.banner);
        motto.SetActive(cosmeticType == CosmeticType.motto);
        if (cosmeticType == CosmeticType.logo) profile.Look = CosmeticLooks.Logo(cosmeticType, id);
        else if (cosmeticType == CosmeticType.banner) banner.Look = CosmeticLooks.Banner(id, UICharacterPortraitBody.PlayersLogo());
        else motto.SetLocalisedText(profiles?.GetDataForItem(cosmeticType, id) ?? "");
    }
}

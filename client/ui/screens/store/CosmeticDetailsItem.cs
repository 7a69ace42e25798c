/*
 * Shows one cosmetic item by stacking a logo, a banner and a motto over a glow and making only the
 * one that fits the item's type visible. Layout creates these controls, so it must have run before
 * Setup fills them.
 */
using Career;

/// <summary>A badge, banner or motto from a bundle, with a glow in the colour of its rarity.</summary>
public class CosmeticDetailsItem : UIElement
{
    public LogoGraphic profile;
    public UIPlayerProfileBacking banner;
    public Label motto;
    public Graphic rarityImageToColour;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Rarity", out rarityImageToColour).Fill();
        ui.Put("Logo", out profile).Centre(96, 96);
        ui.Put("Banner", out banner).Centre(168, 78);
        ui.Text(out motto, "", TextStyles.NameLarge, alignment: Align.Centre).Fill(14, 12, 14, 12);
        motto.Wrap = true;
        motto.MaxLines = 3;
    }

    public void Setup(string id, CosmeticType cosmeticType)
    {
        // Without a profile manager, the item has no glow, and a motto stays empty.
        var profileManager = Game.instance.player.profileManager;
        var glowColours = profileManager == null
            ? null
            : UICardColorsAsset.instance.GetColoursForRarity(profileManager.GetRarity(cosmeticType, id));
        // The painter keeps the colours of this call, so each Setup replaces it and then asks for
        // a repaint.
        rarityImageToColour.Painter = (canvas, rect) =>
        {
            // The radius exceeds half the height, so the glow is cut off before it fades out: at a
            // height of 100, about .12 opacity remains at the top and bottom edges.
            if (glowColours != null)
                canvas.Fill(rect,
                    SkiaSharp.SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), rect.Height * .62f,
                        [glowColours.primaryColour.Alpha(.6f), glowColours.primaryColour.Alpha(0)], null,
                        SkiaSharp.SKShaderTileMode.Clamp));
        };
        rarityImageToColour.Repaint();
        profile.SetActive(cosmeticType == CosmeticType.logo);
        banner.SetActive(cosmeticType == CosmeticType.banner);
        motto.SetActive(cosmeticType == CosmeticType.motto);
        if (cosmeticType == CosmeticType.logo)
            profile.Look = CosmeticLooks.Logo(cosmeticType, id);
        else if (cosmeticType == CosmeticType.banner)
            banner.Banner = CosmeticLooks.Banner(id, UICharacterPortraitBody.GetPlayersLogo());
        else
            motto.SetLocalisedText(profileManager?.GetDataForItem(cosmeticType, id) ?? "");
    }
}

using Career;
using SkiaSharp;

/// <summary>A team's card, as other players see it: its banner, badge, name and motto.</summary>
public class UIPlayerProfileCard : UIElement
{
    public UIPlayerProfileBacking profileBacking;
    public UITeamLogo teamLogo;
    public Label userName, motto;

    /// <summary>
    /// A small team badge in the corner of the profile picture. Only shown if the player has a profile picture, because
    /// the picture then takes the place of the large badge.
    /// </summary>
    public LogoGraphic logo;

    /// <summary>Outlines of the card's parts, to mark the one that is being edited.</summary>
    public readonly Dictionary<CosmeticType, Node> highlightCosmeticContainers = [];

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Banner", out profileBacking).Fill();
        ui.Add(out teamLogo).Anchor(0, .5f, 1, .5f, 144, 0, 24, 416);
        new UIBuilder(teamLogo.Node).Put("Logo", out logo).BottomRight(-14, -14, 60, 60);
        ui.LargeText(out userName).Anchor(0, .5f, 1, .5f, 84, 12, 188, 112);
        ui.Text(out motto, "", TextStyles.Large).Anchor(0, .5f, 1, .5f, 26, -45, 190, 70);
        new PlacedElement(userName.Node).ShrinkToFit(32);
        userName.IsPlainText = userName.ShouldAvoidAbbreviations =
            motto.IsPlainText = motto.ShouldAvoidAbbreviations = true;
        Line(CosmeticType.banner, outline => outline.Fill());
        foreach (var badge in new[] { CosmeticType.logo, CosmeticType.logobackground })
            Line(badge, outline => outline.Anchor(0, .5f, 1, .5f, 160, 0, 16, 408));
        Line(CosmeticType.motto, outline => outline.Anchor(0, .5f, 1, .5f, 38, -45, 178, 60));

        void Line(CosmeticType type, Action<PlacedElement> place)
        {
            var placedOutline = ui.Put($"{type}", out Graphic outline);
            place(placedOutline);
            highlightCosmeticContainers[type] = placedOutline.Hidden().Node;
            outline.CatchesTouches = false;
            outline.Painter = static (canvas, rect) => canvas.Outline(rect, Theme.Bone, 2, Theme.PanelCornerRadius);
        }
    }

    /// <summary>Shows the small badge together with the profile picture, which may take some time to load.</summary>
    protected override void OnFrame() => logo.SetActive(!teamLogo.badge.Node.IsSelfActive);

    /// <param name="type">
    /// What the player is editing, such as the badge. Only this part of the card gets an outline.
    /// </param>
    public void EnableHighlights(CosmeticType type)
    {
        foreach (var (kind, outline) in highlightCosmeticContainers) outline.SetActive(kind == type);
    }

    public void Setup(TeamProfileCard card)
    {
        profileBacking.Banner = card.Banner;
        teamLogo.Setup(card);
        logo.Look = card.Logo;
        userName.Text = card.Name;
        motto.Text = card.Motto;
        motto.SetActive(card.Motto.Length > 0);
        userName.Color = motto.Color = card.Banner.mottoTextColor;
    }
}

/// <summary>A small version of a team's card, for lists and dialogs that show other things, too.</summary>
public class UIPlayerProfileStrip : UIPlayerProfileCard
{
    public const float Height = 64;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = Height;
        ui.Put("Banner", out profileBacking).Fill();
        // Keeps the texts away from the bottom and the right side, because that is where the banner's pattern is.
        ui.Row(row =>
        {
            row.Add(out teamLogo).Size(36, 36);
            new UIBuilder(teamLogo.Node).Put("Logo", out logo).BottomRight(-6, -6, 20, 20);
            row.Column(texts =>
            {
                texts.Heading(out userName).ShrinkToFit(15);
                // The font is narrow, so that long mottos are still large enough to be read.
                texts.Text(out motto, "", TextStyles.Small with { Width = 75, Weight = 600 }, TextColour.Soft)
                    .With<FontSizeFitter>(text =>
                    {
                        text.MinFontSize = 12;
                        text.ShouldHideIfTooLong = true;
                    });
            }, 0, Align.Centre).Grow();
        }, 12).Fill(12, 0, 44, 6);
        userName.IsPlainText = userName.ShouldAvoidAbbreviations =
            motto.IsPlainText = motto.ShouldAvoidAbbreviations = true;
    }
}

/// <summary>A player's banner: a coloured pattern, with a warm glow in the lower right corner.</summary>
public sealed class UIPlayerProfileBacking : CachedGraphic
{
    public const int PatternCount = 6;

    public PlayerBannerData Banner { get; set => SetAndInvalidate(ref field, value); }

    protected override float OuterMargin => 40;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        Shadow.Panel.Draw(canvas, box);
        canvas.Save();
        using (var corners = new SKRoundRect(box, Theme.PanelCornerRadius))
            canvas.ClipRoundRect(corners, antialias: true);
        // Darkens the banner behind the texts, but a light banner only a little, because its texts are dark.
        var darkness = Banner.backgroundGradient.IsLight() ? .12f : .45f;
        canvas.Fill(box,
            ShapeUtility.HorizontalGradient(box,
                Array.ConvertAll([1, .9f, .68f, 0],
                    share => Theme.Mix(Banner.backgroundGradient, Theme.DarkestNavy, darkness * share)),
                [0, .52f, .78f, 1]));
        DrawPattern(canvas, box);
        canvas.Fill(box,
            SKShader.CreateRadialGradient(new(box.Right, box.Bottom), box.Width * .65f,
                [Theme.SunCore.Alpha(.4f), Theme.SunRim.Alpha(.1f), Theme.SunRim.Alpha(0)], [0, .5f, 1],
                SKShaderTileMode.Clamp));
        canvas.Restore();
        UIElementBackground.DrawEdgeLight(canvas, box);
    }

    private void DrawPattern(SKCanvas canvas, SKRect box)
    {
        var slantOffset = box.Height * Theme.SlantPerHeight / 2;
        // Scales the shapes, so that small banners in a list look like the large card.
        var scale = box.Height / 236;
        switch (Banner.TiledTextureData)
        {
            case 0:
                DrawStripe(box.Width - 44 * scale, 200 * scale, Banner.GradientColourData);
                DrawStripe(box.Width - 64 * scale, 10 * scale, Banner.SlideColourData);
                for (var i = 0; i < 4; i++)
                    DrawStripe(box.Width - (88 + i * 22) * scale, (10 - i * 2) * scale,
                        Banner.SlideColourData.Alpha(.2f - i * .04f));
                break;
            case 1:
                for (var i = 0; i < 3; i++)
                {
                    var tip = box.Width - (30 + i * 46) * scale;
                    var halfHeight = box.Height / 2;
                    using var arrow = ShapeUtility.Polygon((tip - halfHeight, 0, 0),
                        (tip - halfHeight + 26 * scale, 0, 0), (tip + 26 * scale, halfHeight, 0),
                        (tip - halfHeight + 26 * scale, box.Height, 0), (tip - halfHeight, box.Height, 0),
                        (tip, halfHeight, 0));
                    canvas.Fill(arrow,
                        (i == 0 ? Banner.GradientColourData : Banner.SlideColourData).Alpha(1 - i * .35f));
                }
                break;
            case 2:
                // Draws the stripes close to the bottom edge, because
                // they would touch the texts of a small card otherwise.
                canvas.Fill(ShapeUtility.At(0, box.Height - 18 * scale, box.Width, 18 * scale),
                    Banner.GradientColourData);
                canvas.Fill(ShapeUtility.At(0, box.Height - 26 * scale, box.Width, 4 * scale), Banner.SlideColourData);
                break;
            case 3:
                SkyArt.DrawRays(canvas, box, new(box.Right - 60 * scale, box.Bottom),
                    Banner.GradientColourData.Alpha(.3f), 21);
                canvas.DrawCircle(box.Right - 60 * scale, box.Bottom, 74 * scale,
                    new SKPaint { Color = Banner.GradientColourData, IsAntialias = true });
                break;
            case 4:
                for (var row = 0; row < 8; row++)
                for (var column = 0; column < 5; column++)
                    if ((row + column) % 2 == 0)
                        canvas.Fill(
                            ShapeUtility.At(box.Width - (column + 1) * box.Height / 8, row * box.Height / 8,
                                box.Height / 8, box.Height / 8), Banner.SlideColourData.Alpha(.9f - column * .17f));
                break;
            default:
                DrawStripe(box.Width - 136 * scale, 66 * scale, Banner.GradientColourData);
                DrawStripe(box.Width - 62 * scale, 16 * scale, Banner.SlideColourData);
                DrawStripe(box.Width - 38 * scale, 7 * scale, Banner.SlideColourData.Alpha(.6f));
                break;
        }

        void DrawStripe(float leftX, float width, SKColor colour)
        {
            using var stripe = ShapeUtility.Polygon((leftX + slantOffset, 0, 0), (leftX + width + slantOffset, 0, 0),
                (leftX + width - slantOffset, box.Height, 0), (leftX - slantOffset, box.Height, 0));
            canvas.Fill(stripe, colour);
        }
    }
}

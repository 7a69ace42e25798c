using Career;
using SkiaSharp;

/// <summary>The data that a driver's card shows.</summary>
public sealed record DriverCardData(
    string First,
    string Last,
    string Country,
    int Rating,
    int Quality,
    int Level,
    int[] Stats,
    PortraitLook Portrait)
{
    /// <param name="isPlayersDriver">
    /// Whether the driver wears the colours of the player's team. If null, he does if he is
    /// one of the player's drivers. Set it to false for another team that has the same driver.
    /// </param>
    public static DriverCardData FromDriver(DriverBalanceData driver, int level = 1, bool? isPlayersDriver = null)
    {
        var team = driver.Portrait is { Length: > 7 } code ? code[7] : 0;
        var colours = ((isPlayersDriver ?? UICharacterPortrait.IsPlayersDriver(driver))
                ? UICharacterPortraitBody.PlayersStaffColours
                : UICharacterPortraitBody.FindStaffColours(team))
            ?? new(Theme.Bone, Theme.SoftTextColour, Theme.FaintTextColour);
        return new(driver.FirstName, driver.LastName, CountryList.GetName(driver.Nationality), driver.GetOverallStat(),
            driver.GetQuality(), level, driver.Stats, colours.On(PortraitLookCodec.Decode(driver.Portrait)));
    }
}

/// <summary>
/// The names of the drivers' qualities. A quality says how rare a
/// driver's card is, not how good he is, so training doesn't change it.
/// </summary>
public static class RarityNames
{
    public static readonly string[] Keys =
    [
        Texts.RarityCommon, Texts.RarityUncommon, Texts.RarityScarce, Texts.RarityRare, Texts.RarityEpic,
        Texts.RarityLegendary
    ];
    public static string GetName(int quality) => Localisation.GetTextOrKey(Keys[Math.Clamp(quality, 0, 5)]);
}

/// <summary>
/// A strip in the colour of a driver's quality, which fades out to
/// the right of his face in a row. Hidden while the row is selected.
/// </summary>
public sealed class DriverRarityStrip : Graphic
{
    private Control? _containingControl;

    public DriverRarityStrip() => CatchesTouches = false;

    public int Quality { get; set => SetAndRepaint(ref field, value); }
    public float PortraitWidth { get; set; } = 92;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        _containingControl ??= Node.FindInSelfOrAncestors<Control>();
        var opacity = 1 - (_containingControl?.VisualState.ToggleAnimationProgress ?? 0);
        if (opacity <= 0) return;
        var colour = Theme.GetRarityColours(Quality).Dark;
        var run = new SKRect(PortraitWidth, 0, PortraitWidth + (rect.Width - PortraitWidth) * .5f, rect.Height);
        canvas.Fill(run, ShapeUtility.HorizontalGradient(run, [colour.Alpha(.85f * opacity), colour.Alpha(0)]));
    }
}

/// <summary>A person's head in front of a sky, for the left end of a row.</summary>
public sealed class HeadPortrait : CachedGraphic
{
    public PortraitLook Look { get; set => SetAndInvalidate(ref field, value); }
    public int Quality { get; set => SetAndInvalidate(ref field, value); }

    /// <summary>The team's colour, shown behind the head instead of the sky; null for the sky.</summary>
    public SKColor? Team { get; set => SetAndInvalidate(ref field, value); }
    public float Corner
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    } = Theme.CornerRadius;

    /// <summary>
    /// Whether the portrait is above its text instead of to the
    /// left of it. Only the corners away from the text are round.
    /// </summary>
    public bool HasTextBelow
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Look.Head == 0) return;
        using (var clippingShape = new SKRoundRect())
        {
            SKPoint cornerRadius = new(Corner, Corner);
            clippingShape.SetRectRadii(box,
                HasTextBelow
                    ? [cornerRadius, cornerRadius, default, default]
                    : [cornerRadius, default, default, cornerRadius]);
            canvas.ClipRoundRect(clippingShape, antialias: true);
        }
        if (Team is { } team)
            canvas.Fill(box, ShapeUtility.Down(box, Theme.Mix(team, Theme.DarkestNavy, .42f), team));
        else
            SkyArt.Field(canvas, box, Theme.GetRarityColours(Quality));

        // The picture is as high as the row, so the shoulders may be cut off at both sides.
        var size = Math.Min(box.Width, box.Height * 1.06f);
        PortraitArt.DrawHead(canvas, Look, ShapeUtility.At(box.MidX - size / 2, box.Bottom - size, size, size));
    }
}

/// <summary>
/// The top of a driver's panel, 224 high: his rating, names and
/// portrait in front of a sky in the colour of his quality.
/// </summary>
public sealed class DriverPanelHeader : UIElement
{
    private static readonly SKColor PanelColour = Theme.FromHex("1C1D2C");

    public PanelGradientBackground background;
    public Portrait portrait;
    public Label rating, quality, firstName, lastName;
    public Flag flag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Sky", out background).Fill();
        background.Head = true;
        background.FadeHeight = 0;
        background.SunX = .71f;
        background.SunY = .57f;
        ui.Box(frame => frame.Put("Portrait", out portrait).Right(15, 3, 224, 224)).Clipped();
        portrait.Crop = Crop.FullWidthBust;
        ui.Put<Graphic>("Fade", out var fade).AlongBottom(56);
        fade.CatchesTouches = false;
        fade.Painter = static (canvas, rect) =>
            canvas.Fill(rect, ShapeUtility.Down(rect, PanelColour.WithAlpha(0), PanelColour));
        ui.LargeText(out rating).At(24, 14, 200, 84);
        ui.Flag(out flag, 26).At(24, 110, 26, 18.2f);
        ui.Name(out quality).At(58, 108, 160, 22);
        ui.TextLine(out firstName, "", TextColour.Bone).At(24, 161, 260, 23);
        ui.Title(out lastName).At(24, 181, 290, 40);
        lastName.IsPlainText = firstName.IsPlainText = true;
    }

    public void Setup(DriverCardData driver)
    {
        background.Quality = driver.Quality;
        portrait.Look = driver.Portrait;
        GameUtility.SetOptionalTextIntValue(rating, driver.Rating);
        quality.Text = RarityNames.GetName(driver.Quality);
        flag.SetNationality(driver.Country);
        firstName.Text = driver.First;
        lastName.Text = driver.Last;
    }
}

/// <summary>The card of a driver: his portrait, name, level and stats.</summary>
public sealed class DriverCard : UIElement
{
    public PanelGradientBackground background;
    public Portrait portrait;
    public Label rating, lastName, quality, level;
    public Flag flag;
    public Label[] stats;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(224, 312);
        ui.Put<Graphic>("Card", out var card).Fill();
        card.Painter = static (canvas, rect) =>
        {
            Shadow.Panel.Draw(canvas, rect);
            canvas.Fill(rect, Theme.FromHex("161927"), Theme.PanelCornerRadius);
        };
        ui.Box(upperPart =>
        {
            upperPart.Put("Sky", out background).Fill();
            background.Head = true;
            background.SunY = .62f;
            upperPart.Box(frame =>
            {
                frame.Put("Portrait", out portrait);
                portrait.Node.Rect.PlaceAlongBottom(208, -4, 8, 8);
            }).Clipped();
            upperPart.Put<Graphic>("Fade", out var fade).AlongBottom(46);
            fade.Painter = static (canvas, rect) => canvas.Fill(rect,
                ShapeUtility.Down(rect, Theme.FromHex("161927").WithAlpha(0), Theme.FromHex("161927")));
        }).Anchor(0, .35f, 1, 1);
        portrait.Crop = Crop.FullWidthBust;
        ui.Title(out rating).At(12, 10, 90, 40);
        ui.Flag(out flag, 26).Right(12, 14, 26, 18.2f);
        ui.Heading(out lastName).Anchor(0, .35f, 1, .35f, 26, 1, 12, 12);
        lastName.IsPlainText = true;
        ui.Row(row =>
        {
            row.Small(out quality).Grow();
            row.Small(out level);
        }).Anchor(0, .35f, 1, .35f, 18, -21, 12, 12);
        stats = new Label[6];
        ui.Grid(grid =>
        {
            for (var i = 0; i < 6; i++)
            {
                var index = i;
                grid.Row(stat =>
                {
                    stat.Icon(UIEditDeckDriverStatBar.Icons[index], 14, TextColour.Faint);
                    stat.Text(out stats[index], "", TextStyles.NameSmall);
                }, 6);
            }
        }, 60, 24, 3, 0, true).AlongBottom(48, 9, 12, 6);
        ui.Put<Graphic>("Edge", out var cardEdge).Fill();
        cardEdge.CatchesTouches = false;
        cardEdge.Painter = (canvas, rect) => canvas.Outline(rect,
            Theme.GetRarityColours(background.Quality).Light.Alpha(.16f), 1, Theme.PanelCornerRadius);
        // The cards of the rarest drivers shimmer while they move.
        ui.Put("Shine", out _shineGraphic).Fill(1, 1, 1, 1);
        _shineGraphic.CatchesTouches = false;
        _shineGraphic.Node.Add<CardVisualEffects>().holographicElements = [_shineGraphic];
        _shineGraphic.SetActive(false);
    }

    private const int MinQualityForShine = 4;
    private Graphic _shineGraphic = null!;

    public void Setup(DriverCardData driver)
    {
        _shineGraphic.SetActive(driver.Quality >= MinQualityForShine);
        background.Quality = driver.Quality;
        portrait.Look = driver.Portrait;
        GameUtility.SetOptionalTextIntValue(rating, driver.Rating);
        flag.SetNationality(driver.Country);
        lastName.Text = driver.Last;
        quality.Text = RarityNames.GetName(driver.Quality);
        quality.Color = Theme.GetRarityColours(driver.Quality).Light;
        level.SetLocalisedText(Texts.Level, driver.Level);
        for (var i = 0; i < 6; i++) GameUtility.SetOptionalTextIntValue(stats[i], driver.Stats[i]);
    }
}

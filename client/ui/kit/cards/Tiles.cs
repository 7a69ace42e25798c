using SkiaSharp;

/// <summary>A tile on the home page that leads to a part of the game, 120 high.</summary>
public sealed class Tile : UIElement
{
    private static readonly SKColor BottomColour = Theme.DarkNavy;

    public Button button;
    public Label name, text;
    public Icon icon;
    public NotificationBadge badge;

    /// <summary>The node for a picture that replaces the icon.</summary>
    public Node picture;
    private ButtonGraphic _buttonGraphic = null!;
    private SKColor _iconColour;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(140, 120);
        ui.Node.Add<UIElementBackground>().Kind = Surface.Tile;
        ui.ClickableBox(out button, tile =>
        {
            tile.Box(name: "Picture").Fill().GetNode(out picture);
            tile.Put<Graphic>("Fade", out var fade).AlongBottom(64);
            fade.CatchesTouches = false;
            fade.Painter = static (canvas, rect) =>
            {
                var fadeEndY = rect.Top + 32;
                canvas.Fill(new SKRect(rect.Left, rect.Top, rect.Right, fadeEndY),
                    ShapeUtility.Down(new SKRect(0, rect.Top, 1, fadeEndY), BottomColour.Alpha(0), BottomColour));
                canvas.Fill(new SKRect(rect.Left, fadeEndY, rect.Right, rect.Bottom - 6), BottomColour);
                canvas.Fill(new SKRect(rect.Left, fadeEndY, rect.Right, rect.Bottom), BottomColour,
                    Theme.PanelCornerRadius);
            };
            tile.Icon(out icon, "", 44).At(14, 12, 44, 44);
            tile.Name(out name).AlongBottom(22, 28, 14, 8);
            tile.Small(out text).AlongBottom(18, 10, 14, 8).ShrinkToFit(10);
        }).Fill();
        // Let the button set the colour of the tile's name, so that the name fades while the button is disabled.
        _buttonGraphic = button.Node.Get<ButtonGraphic>()!;
        _buttonGraphic.AddTintedGraphic(name, Theme.Bone);
        ui.Badge(out badge).Right(-6, -8, 28, 28);
    }

    /// <summary>
    /// Lays out the tile for half its height, with the icon beside
    /// the texts, so that two tiles fit into the room of one.
    /// </summary>
    public void LayoutForHalfHeight()
    {
        button.Node.Find("Fade")!.SetActive(false);
        icon.Node.Rect.PlaceTopLeft(12, 14, 28, 28);
        name.Node.Rect.PlaceAlongTop(22, 7, 52, 8);
        text.Node.Rect.PlaceAlongTop(18, 30, 52, 8);
    }

    public void Setup(string iconName, SKColor colour, string title, string description, int count = 0)
    {
        icon.Name = iconName;
        if (_iconColour != colour) _buttonGraphic.AddTintedGraphic(icon, _iconColour = colour);
        name.SetLocalisedText(title);
        text.SetLocalisedText(description);
        badge.Count = count;
    }
}

/// <summary>The card of an item in the shop, 224 by 270.</summary>
public sealed class ShopItemCard : UIElement
{
    public PrizePicture picture;
    public Label title, text, discountLabel, price;
    public Node discountBadge;
    public Button button;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(224, 270);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out picture).Fill(0, 0, 0, 116);
        ui.Tag(out discountLabel).FitToContent(true, false).At(8, 10, 80, 24).GetNode(out discountBadge);
        ui.Name(out title).AlongBottom(22, 82, 16, 12).ShrinkToFit(14);
        ui.Small(out text).AlongBottom(18, 64, 16, 12);
        ui.Pay(out button).AlongBottom(44, 12, 12, 12).GetComponent(out price, "Price");
    }

    public void Setup(string name, string description, string cost, string? discountText = null)
    {
        title.SetLocalisedText(name);
        text.SetLocalisedText(description);
        price.SetLocalisedText(cost);
        discountBadge.SetActive(discountText != null);
        discountLabel.SetLocalisedText(discountText ?? "");
    }
}

/// <summary>
/// The card of a tyre compound in the row below the cars, 148 by 176: its wheel, its name, and how fast it is.
/// </summary>
public sealed class TyreCard : UIElement
{
    public Toggle toggle;
    public TyreIcon tyreIcon;
    public Label name, text, qualifying, water, recommendedLabel, warning;
    public SegmentedBar speed;
    private Node _fasterTyreIcon = null!;
    private UIControlGraphic _toggleGraphic = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(148, 176);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Card, card =>
        {
            card.Put("Wheel", out tyreIcon).AlongTop(58, 8, 0, 0);
            tyreIcon.ShowsWholeWheel = true;
            card.Icon("upgrade", 16, TextColour.Good).Right(8, 8, 16, 16).GetNode(out _fasterTyreIcon);
            card.Text(out name, "", TextStyles.NameMedium, alignment: Align.Centre).AlongTop(22, 68, 4, 4);
            card.Text(out text, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(18, 90, 4, 4);
            card.Text(out qualifying, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(18, 108, 4, 4)
                .ShrinkToFit(10);
            card.Box(speedBox => speedBox.Segments(out speed, 7).Centre(84, 7)).AlongTop(7, 133);
            card.Text(out water, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(18, 126, 4, 4);
            card.Text(out recommendedLabel, Texts.Recommended, TextStyles.NameSmall, TextColour.Good, Align.Centre)
                .AlongTop(18, 148, 4, 4);
            card.Text(out warning, Texts.WrongWeatherTyre, TextStyles.NameSmall, TextColour.Bad, Align.Centre)
                .AlongTop(18, 148, 4, 4).ShrinkToFit(10);
        }).Fill().GetComponent(out _toggleGraphic).With<SelectedCardLifter>();
        speed.GrooveColour = Theme.FaintTextColour.Alpha(.3f);
    }

    /// <param name="speedRating">
    /// How many of the seven segments for speed are filled; 0 for tyres that are made for water.
    /// </param>
    public void Setup(int compound, string title, string description, string qualifyingText, int speedRating,
        string waterText)
    {
        tyreIcon.Compound = compound;
        name.SetLocalisedText(title);
        text.Text = description;
        qualifying.Text = qualifyingText;
        speed.FilledCount = speedRating;
        water.Text = waterText;
        _toggleGraphic.AddTintedGraphic(speed, Theme.Tyres[compound], Theme.TextOnLight);
        speed.SetActive(speedRating > 0);
    }

    public void ShowAdvantages(bool isFaster, bool lastsLonger)
    {
        _fasterTyreIcon.SetActive(isFaster);
        if (lastsLonger)
            _toggleGraphic.AddTintedGraphic(text, UIColors.instance.tyreStatBoostColor, Theme.GreenTextOnLight);
        else
            _toggleGraphic.AddTintedGraphic(text, Theme.SoftTextColour, Theme.SoftTextOnLight);
    }
}

/// <summary>Moves a selected card 8 units higher than the others.</summary>
public sealed class SelectedCardLifter : Component
{
    private Control _control = null!;

    protected override void OnCreate() => _control = Get<Control>()!;

    protected override void OnLateFrame()
    {
        var up = new System.Numerics.Vector2(0, _control.VisualState.ToggleAnimationProgress * 8);
        if (Node.Rect.Shift != up) Node.Rect.Shift = up;
    }
}

/// <summary>Head and shoulders of a person, in front of a sun in the colour of the person's quality.</summary>
public sealed class PersonInFrontOfSun : CachedGraphic
{
    public PortraitLook Look { get; set => SetAndInvalidate(ref field, value); }
    public int Quality { get; set => SetAndInvalidate(ref field, value); }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Look.Head == 0) return;
        canvas.SaveLayer();
        canvas.Scale(box.Width / 200);
        var colours = Theme.GetRarityColours(Quality);
        var sunBounds = ShapeUtility.At(96 - 57, 80 - 57, 114, 114);
        canvas.Fill(sunBounds,
            ShapeUtility.Down(sunBounds, Theme.Mix(colours.Light, colours.Medium, .55f),
                Theme.Mix(colours.Light, colours.Medium, .2f)), 57);
        PortraitArt.DrawPersonInGarageLight(canvas, Look);

        // Darkens the lower part of the person only, so that the name in front of it can be read.
        var bottomArea = new SKRect(-20, 112, 220, 200);
        using var shadePaint = new SKPaint
        {
            Shader = ShapeUtility.Down(bottomArea, Theme.DarkerNavy.Alpha(0), Theme.DarkerNavy.Alpha(.92f)),
            BlendMode = SKBlendMode.SrcATop
        };
        canvas.DrawRect(bottomArea, shadePaint);
        canvas.Restore();
    }
}

using SkiaSharp;

public sealed partial class UIBuilder
{
    /// <summary>
    /// A button. Each screen has one main button, in amber. Its text
    /// and icon can be reached with <c>TypedTextLabel</c> and <c>Icon</c>.
    /// </summary>
    public PlacedElement Button(out Button button, string text = "", string icon = "",
        ButtonKind kind = ButtonKind.Normal, string trailingIcon = "")
    {
        var element = Put("Button", out button);
        var buttonGraphic = element.Node.Add<ButtonGraphic>();
        buttonGraphic.Kind = kind;
        var row = element.Node.Add<HorizontalGroup>();
        row.Spacing = 12;
        row.MainAxisAlignment = Align.Centre;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        var isMain = kind == ButtonKind.Main;
        if (isMain) button.EnterKeyRole = EnterKeyRole.Main;
        var colour = isMain ? Theme.TextOnAmber : Theme.Bone;
        var buttonUi = new UIBuilder(element.Node);
        if (icon.Length > 0)
            buttonUi.Icon(out _, icon, isMain ? 20 : 18).GetComponent<Icon>(out var leadingIcon)
                .GetComponent<Graphic>(out _).WithTint(buttonGraphic, leadingIcon, colour);
        buttonUi.Text(out var label, text, isMain ? TextStyles.NameLarge : TextStyles.Button, alignment: Align.Centre)
            .WithTint(buttonGraphic, label, colour).ShrinkInNarrowRow();
        if (trailingIcon.Length > 0)
            buttonUi.Icon(out var next, trailingIcon, isMain ? 20 : 18).WithTint(buttonGraphic, next, colour);

        // A main button is slanted at the right, so its text is a little left of the middle.
        var padding = kind == ButtonKind.Borderless ? 8 : 20;
        element.Pad(padding, 0, isMain ? padding + 8 : padding, 0);
        return element.Height(isMain ? 56 : 48);
    }

    /// <summary>The main button of a screen, in amber.</summary>
    public PlacedElement MainButton(out Button button, string text = "", string trailingIcon = "forward") =>
        Button(out button, text, "", ButtonKind.Main, trailingIcon);

    public PlacedElement DangerButton(out Button button, string text = "") =>
        Button(out button, text, "", ButtonKind.Danger);

    public PlacedElement OutlinedButton(out Button button, string text = "", string icon = "") =>
        Button(out button, text, icon, ButtonKind.Outlined);

    public PlacedElement IconButton(out Button button, string icon, float size = 48, ButtonKind kind = ButtonKind.Icon)
    {
        var element = Put("IconButton", out button);
        var buttonGraphic = element.Node.Add<ButtonGraphic>();
        buttonGraphic.Kind = kind;
        new UIBuilder(element.Node).Icon(out var iconWidget, icon, size > 40 ? 22 : 20).Centre(24, 24)
            .WithTint(buttonGraphic, iconWidget,
                kind == ButtonKind.Borderless || size < 48 ? Theme.SoftTextColour : Theme.Bone);
        return element.Size(size, size);
    }

    /// <summary>A button for an order to a driver: an icon above its name, 64 by 96.</summary>
    public PlacedElement Order(out Button button, string text, string icon)
    {
        var element = Put("Order", out button);
        var buttonGraphic = element.Node.Add<ButtonGraphic>();
        buttonGraphic.Kind = ButtonKind.Normal;
        var buttonUi = new UIBuilder(element.Node);
        buttonUi.Icon(out var iconWidget, icon, 24).AlongTop(24, 24, 0, 0)
            .WithTint(buttonGraphic, iconWidget, Theme.Bone);
        buttonUi.Text(out var label, text, TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(36, 11, 2, 2)
            .WithTint(buttonGraphic, label, Theme.Bone).ShrinkToFit(10);
        label.Wrap = true;
        label.Vertical = Align.Centre;
        return element.Size(64, 96);
    }

    /// <summary>
    /// A button that buys something, with its text at the left and the price (the node "Price") at the right.
    /// </summary>
    public PlacedElement Pay(out Button button, string text = "", bool isMain = false)
    {
        var element = Put("Pay", out button);
        button.EnterKeyRole = EnterKeyRole.Ignored;
        var buttonGraphic = element.Node.Add<ButtonGraphic>();
        buttonGraphic.Kind = isMain ? ButtonKind.Main : ButtonKind.Normal;
        var row = element.Node.Add<HorizontalGroup>();
        row.Spacing = Theme.Gap;
        row.MainAxisAlignment = Align.Centre;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        element.Pad(24, 0, isMain ? 36 : 24, 0);
        var colour = isMain ? Theme.TextOnAmber : Theme.Bone;
        var buttonUi = new UIBuilder(element.Node);
        if (text.Length > 0)
            buttonUi.Text(out var label, text, isMain ? TextStyles.NameLarge : TextStyles.Button)
                .WithTint(buttonGraphic, label, colour).Grow();
        buttonUi.Text(out var price, "", TextStyles.Button).WithTint(buttonGraphic, price, colour).Named("Price");
        return element.Height(isMain ? 56 : 48);
    }

    /// <summary>
    /// A whole area that acts as a button; the caller adds its content. Usually leads to another page.
    /// </summary>
    public PlacedElement ClickableBox(out Button button, Action<UIBuilder> layoutContent,
        ButtonKind kind = ButtonKind.Borderless)
    {
        var element = Put("Press", out button);
        element.Node.Add<ButtonGraphic>().Kind = kind;
        layoutContent(new UIBuilder(element.Node));
        return element;
    }

    /// <summary>
    /// Shows whether a control is hovered or has the keyboard focus, if its background doesn't show that.
    /// </summary>
    public void ControlHighlight()
    {
        Put<ButtonGraphic>("Highlight", out var highlight).Fill(5, 5, 5, 5).IgnoreLayout();
        highlight.Kind = ButtonKind.Borderless;
    }

    // ---- Tabs and other choices ----

    /// <summary>A row of tabs. Exactly one of them is selected.</summary>
    public PlacedElement Tabs(Action<UIBuilder> layoutContent, float gap = 4)
    {
        var element = Row(layoutContent, gap, name: "Tabs");
        element.Node.Add<ToggleGroup>();
        JoinGroup(element.Node);
        return element;
    }

    /// <summary>
    /// Puts all toggles below a node into one group, in which only one can be on. If none is on, switches on the first.
    /// </summary>
    public static void JoinGroup(Node node)
    {
        var group = node.GetOrAdd<ToggleGroup>();
        foreach (var toggle in node.GetAllBelow<Toggle>()) toggle.Group ??= group;
        if (group.SelectedToggle == null && group.Toggles.Count > 0 && !group.CanAllBeOff)
            group.Toggles[0].SetWithoutEvent(true);
    }

    public PlacedElement Tab(out Toggle toggle, string text = "", string icon = "")
    {
        var element = Put("Tab", out toggle);
        var tabGraphic = element.Node.Add<SelectableItemGraphic>();
        tabGraphic.Kind = SelectableItemGraphic.ControlKind.Tab;
        var row = element.Node.Add<HorizontalGroup>();
        row.Spacing = 9;
        row.MainAxisAlignment = Align.Centre;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        element.Pad(18, 0, 18, 0);
        var tabUi = new UIBuilder(element.Node);
        if (icon.Length > 0)
            tabUi.Icon(out var iconWidget, icon, 16)
                .WithTint(tabGraphic, iconWidget, Theme.SoftTextColour, Theme.TextOnLight);
        tabUi.Text(out var label, text, TextStyles.Button)
            .WithTint(tabGraphic, label, Theme.SoftTextColour, Theme.TextOnLight);
        return element.Height(40);
    }

    /// <summary>A tab with a number after its name (the node "Count").</summary>
    public PlacedElement Tab(out Toggle toggle, string text, out Label count)
    {
        var element = Tab(out toggle, text);
        new UIBuilder(element.Node).Text(out count, "", TextStyles.Button).Named("Count")
            .WithTint(element.Node.Get<SelectableItemGraphic>()!, count, Theme.FaintTextColour, Theme.SoftTextOnLight);
        return element;
    }

    /// <summary>
    /// A row, card or picture that can be selected. Its texts and
    /// icons turn dark while it is selected, except on a picture.
    /// </summary>
    public PlacedElement SelectableItem(out Toggle toggle, SelectableItemGraphic.ControlKind controlKind,
        Action<UIBuilder> layoutContent)
    {
        var element = Put("Choice", out toggle);
        var itemGraphic = element.Node.Add<SelectableItemGraphic>();
        itemGraphic.Kind = controlKind;
        layoutContent(new UIBuilder(element.Node));
        if (controlKind == SelectableItemGraphic.ControlKind.Picture) return element;

        // A selected row or card has a light background, so its texts and icons turn dark.
        foreach (var label in element.Node.GetAllBelow<Label>())
            itemGraphic.AddTintedGraphic(label, label.Color, GetColourOnLightBackground(label.Color));
        foreach (var icon in element.Node.GetAllBelow<Icon>())
            itemGraphic.AddTintedGraphic(icon, icon.Color, GetColourOnLightBackground(icon.Color));
        return element;
    }

    internal static SKColor GetColourOnLightBackground(SKColor colour)
    {
        if (colour == Theme.Bone) return Theme.TextOnLight;
        if (colour == Theme.SoftTextColour || colour == Theme.FaintTextColour) return Theme.SoftTextOnLight;
        if (colour == Theme.Good) return Theme.GreenTextOnLight;
        return colour == Theme.Bad ? Theme.RedTextOnLight : colour;
    }

    public PlacedElement Switch(out Toggle toggle)
    {
        var element = Put("Switch", out toggle);
        element.Node.Add<SwitchGraphic>();
        return element.Size(64, 40);
    }

    // ---- Sliders, steppers and text fields ----

    public PlacedElement Slider(out Slider slider)
    {
        var element = Put("Slider", out slider);
        slider.EndMargin = SliderGraphic.KnobWidth / 2 + 4;
        element.Node.Add<SliderGraphic>();
        return element.Height(40);
    }

    /// <summary>Lets the player choose one of a few values, with an arrow at each side.</summary>
    public PlacedElement Stepper(out UIArrowSelection selection) => Add(out selection).Size(240, 48);

    /// <param name="limit">
    /// The maximum number of characters, by default enough for an e-mail address.
    /// Without a limit, a whole page pasted by mistake would take minutes to measure.
    /// </param>
    public PlacedElement Input(out TextInput input, string placeholder = "", int limit = 254)
    {
        var element = Put("Input", out input);
        element.Node.Add<TextInputGraphic>();
        var textFieldUi = new UIBuilder(element.Node);
        textFieldUi.TextLine(out var placeholderLabel, placeholder, TextColour.Faint).Fill(14, 0, 14)
            .Named("Placeholder");
        textFieldUi.TextLine(out var label, "", TextColour.Bone).Fill(14, 0, 14);
        input.TypedTextLabel = label;
        input.Placeholder = placeholderLabel.Node;
        input.MaxLength = limit;
        input.CaretColor = Theme.Amber;
        return element.Height(48);
    }

    // ---- Bars, plates and rows that show values ----

    public PlacedElement Bar(out ValueBar bar, float height = 6) => Put("Bar", out bar).Height(height);

    public PlacedElement Segments(out SegmentedBar segments, int count, bool pips = false)
    {
        var element = Put("Segments", out segments);
        segments.Count = count;
        segments.HasSmallSegments = pips;
        return pips ? element.Size(count * 13, 16) : element.Height(10);
    }

    /// <summary>
    /// A short text on a slanted, coloured background, such as a place in the race, a car's number or a discount.
    /// </summary>
    public PlacedElement Tag(out Label label, string text = "", SKColor? colour = null, bool hasSlantedText = false)
    {
        var element = Put<SlantedBackground>("Plate", out var tagBackground);
        tagBackground.Color = colour ?? Theme.Bone;
        var row = element.Node.Add<HorizontalGroup>();
        row.MainAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = true;
        element.Pad(12, 0, 12, 0);
        new UIBuilder(element.Node).Text(out label, text,
            hasSlantedText ? TextStyles.SlantedNameMedium : TextStyles.NameSmall, alignment: Align.Centre);
        label.Color = Theme.GetTextColourOn(tagBackground.Color);
        return element.Height(26);
    }

    public PlacedElement Badge(out NotificationBadge badge) => Put("Badge", out badge).Size(28, 28);

    private PlacedElement Value() => Value(out _);

    /// <summary>A line of a panel, with a name at the left and its value at the right.</summary>
    public PlacedElement ValueRow(out Label value, string name, string icon = "") => Row(row =>
    {
        if (icon.Length > 0) row.Icon(icon, 18, TextColour.Faint);
        row.TextLine(name).Grow();
        row.Value().Named("Value");
    }).Height(26).GetComponent(out value, "Value");
}

internal static class ControlStyleExtensions
{
    internal static PlacedElement WithTint(this PlacedElement element, UIControlGraphic controlGraphic, Graphic graphic,
        SKColor normalColour, SKColor? on = null)
    {
        controlGraphic.AddTintedGraphic(graphic, normalColour, on);
        return element;
    }

    /// <summary>Lets a text shrink if its row is too narrow, so that it never widens the row.</summary>
    internal static PlacedElement ShrinkInNarrowRow(this PlacedElement element)
    {
        element.Node.GetOrAdd<LayoutElement>().MinWidth = 8;
        return element.ShrinkToFit(11).With<FontSizeFitter>(static text => text.ShouldKeepLabelWidth = true);
    }
}

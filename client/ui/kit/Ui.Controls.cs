using SkiaSharp;

public sealed partial class Ui
{
    /// <summary>
    /// A button. Each screen has one main button, in amber. Its text
    /// and icon can be reached with <c>Label</c> and <c>Icon</c>.
    /// </summary>
    public Placed Button(out Button button, string text = "", string icon = "", ButtonKind kind = ButtonKind.Normal, string after = "")
    {
        var placed = Put("Button", out button);
        var face = placed.Node.Add<ButtonFace>();
        face.Kind = kind;
        var row = placed.Node.Add<HorizontalGroup>();
        (row.Spacing, row.Along, row.Across, row.Stretch) = (12, Align.Centre, Align.Centre, false);
        var main = kind == ButtonKind.Main;
        var colour = main ? Theme.OnAmber : Theme.Bone;
        var inside = new Ui(placed.Node);
        if (icon.Length > 0) inside.Icon(out _, icon, main ? 20 : 18).Part<Icon>(out var before).Part<Graphic>(out _).Tinted(face, before, colour);
        inside.Text(out var label, text, main ? TextStyles.NameL : TextStyles.Button, align: Align.Centre).Tinted(face, label, colour).Giving();
        if (after.Length > 0) inside.Icon(out var next, after, main ? 20 : 18).Tinted(face, next, colour);

        // A main button is slanted at the right, so its text is a little left of the middle.
        var padding = kind == ButtonKind.Bare ? 8 : 20;
        placed.Pad(padding, 0, main ? padding + 8 : padding, 0);
        return placed.Tall(main ? 56 : 48);
    }

    /// <summary>The main button of a screen, in amber.</summary>
    public Placed Main(out Button button, string text = "", string after = "forward") => Button(out button, text, "", ButtonKind.Main, after);
    public Placed Danger(out Button button, string text = "") => Button(out button, text, "", ButtonKind.Danger);
    public Placed Quiet(out Button button, string text = "", string icon = "") => Button(out button, text, icon, ButtonKind.Quiet);

    public Placed IconButton(out Button button, string icon, float size = 48, ButtonKind kind = ButtonKind.Icon)
    {
        var placed = Put("IconButton", out button);
        var face = placed.Node.Add<ButtonFace>();
        face.Kind = kind;
        new Ui(placed.Node).Icon(out var iconWidget, icon, size > 40 ? 22 : 20).Centre(24, 24).Tinted(face, iconWidget, kind == ButtonKind.Bare || size < 48 ? Theme.Bone2 : Theme.Bone);
        return placed.Size(size, size);
    }

    /// <summary>A button for an order to a driver: an icon above its name, 64 by 96.</summary>
    public Placed Order(out Button button, string text, string icon)
    {
        var placed = Put("Order", out button);
        var face = placed.Node.Add<ButtonFace>();
        face.Kind = ButtonKind.Normal;
        var inside = new Ui(placed.Node);
        inside.Icon(out var iconWidget, icon, 24).AlongTop(24, 24, 0, 0).Tinted(face, iconWidget, Theme.Bone);
        inside.Text(out var label, text, TextStyles.NameS, align: Align.Centre).AlongBottom(36, 11, 2, 2).Tinted(face, label, Theme.Bone).ShrinkToFit(10);
        (label.Wrap, label.Vertical) = (true, Align.Centre);
        return placed.Size(64, 96);
    }

    /// <summary>A button that buys something, with its text at the left and the price (the node "Price") at the right.</summary>
    public Placed Pay(out Button button, string text = "", bool main = false)
    {
        var placed = Put("Pay", out button);
        var face = placed.Node.Add<ButtonFace>();
        face.Kind = main ? ButtonKind.Main : ButtonKind.Normal;
        var row = placed.Node.Add<HorizontalGroup>();
        (row.Spacing, row.Along, row.Across, row.Stretch) = (Theme.Gap, Align.Centre, Align.Centre, false);
        placed.Pad(24, 0, main ? 36 : 24, 0);
        var colour = main ? Theme.OnAmber : Theme.Bone;
        var inside = new Ui(placed.Node);
        if (text.Length > 0) inside.Text(out var label, text, main ? TextStyles.NameL : TextStyles.Button).Tinted(face, label, colour).Grow();
        inside.Text(out var price, "", TextStyles.Button).Tinted(face, price, colour).Named("Price");
        return placed.Tall(main ? 56 : 48);
    }

    /// <summary>A whole area that acts as a button; the caller adds its content. Usually leads to another page.</summary>
    public Placed ClickableBox(out Button button, Action<Ui> content, ButtonKind kind = ButtonKind.Bare)
    {
        var placed = Put("Press", out button);
        placed.Node.Add<ButtonFace>().Kind = kind;
        content(new Ui(placed.Node));
        return placed;
    }

    // ---- Choosing ----

    /// <summary>A row of tabs, of which one is on.</summary>
    public Placed Tabs(Action<Ui> content, float gap = 4)
    {
        var placed = Row(content, gap, name: "Tabs");
        placed.Node.Add<ToggleGroup>();
        JoinGroup(placed.Node);
        return placed;
    }

    /// <summary>Puts all toggles below a node into its group; the first one is on.</summary>
    public static void JoinGroup(Node node)
    {
        var group = node.GetOrAdd<ToggleGroup>();
        foreach (var toggle in node.Below<Toggle>()) toggle.Group ??= group;
        if (group.Current == null && group.Toggles.Count > 0 && !group.AllowOff) group.Toggles[0].SetQuietly(true);
    }

    public Placed Tab(out Toggle toggle, string text = "", string icon = "")
    {
        var placed = Put("Tab", out toggle);
        var face = placed.Node.Add<ChoiceFace>();
        face.Shape = ChoiceFace.Form.Tab;
        var row = placed.Node.Add<HorizontalGroup>();
        (row.Spacing, row.Along, row.Across, row.Stretch) = (9, Align.Centre, Align.Centre, false);
        placed.Pad(18, 0, 18, 0);
        var inside = new Ui(placed.Node);
        if (icon.Length > 0) inside.Icon(out var iconWidget, icon, 16).Tinted(face, iconWidget, Theme.Bone2, Theme.OnBone);
        inside.Text(out var label, text, TextStyles.Button).Tinted(face, label, Theme.Bone2, Theme.OnBone);
        return placed.Tall(40);
    }

    /// <summary>A tab with a number after its name (the node "Count").</summary>
    public Placed Tab(out Toggle toggle, string text, out Label count)
    {
        var placed = Tab(out toggle, text);
        new Ui(placed.Node).Text(out count, "", TextStyles.Button).Named("Count")
            .Tinted(placed.Node.Get<ChoiceFace>()!, count, Theme.Bone3, Theme.OnBone2);
        return placed;
    }

    /// <summary>A row, card or picture that can be selected. Its texts and icons turn dark while it is selected, except on a picture.</summary>
    public Placed Choice(out Toggle toggle, ChoiceFace.Form form, Action<Ui> content)
    {
        var placed = Put("Choice", out toggle);
        var face = placed.Node.Add<ChoiceFace>();
        face.Shape = form;
        content(new Ui(placed.Node));
        if (form == ChoiceFace.Form.Picture) return placed;

        // A selected row or card has a light background, so its texts and icons turn dark.
        foreach (var label in placed.Node.Below<Label>()) face.AddTinted(label, label.Color, OnBone(label.Color));
        foreach (var icon in placed.Node.Below<Icon>()) face.AddTinted(icon, icon.Color, OnBone(icon.Color));
        return placed;
    }

    internal static SKColor OnBone(SKColor colour)
    {
        if (colour == Theme.Bone) return Theme.OnBone;
        if (colour == Theme.Bone2 || colour == Theme.Bone3) return Theme.OnBone2;
        if (colour == Theme.Good) return Theme.GoodOnBone;
        return colour == Theme.Bad ? Theme.BadOnBone : colour;
    }

    public Placed Switch(out Toggle toggle)
    {
        var placed = Put("Switch", out toggle);
        placed.Node.Add<SwitchFace>();
        return placed.Size(64, 40);
    }

    // ---- Setting values ----

    public Placed Slider(out Slider slider)
    {
        var placed = Put("Slider", out slider);
        slider.Inset = SliderFace.KnobWidth / 2 + 4;
        placed.Node.Add<SliderFace>();
        return placed.Tall(40);
    }

    /// <summary>Lets the player choose one of a few values, with an arrow at each side.</summary>
    public Placed Stepper(out UIArrowSelection selection) => Add(out selection).Size(240, 48);

    /// <param name="limit">The maximum number of characters, by default enough for an e-mail address. Without a limit, a whole page pasted by mistake would take minutes to measure.</param>
    public Placed Input(out TextInput input, string placeholder = "", int limit = 254)
    {
        var placed = Put("Input", out input);
        placed.Node.Add<InputFace>();
        var inside = new Ui(placed.Node);
        inside.TextLine(out var hint, placeholder, TextColour.Faint).Fill(14, 0, 14).Named("Placeholder");
        inside.TextLine(out var label, "", TextColour.Bone).Fill(14, 0, 14);
        input.Label = label;
        input.Placeholder = hint.Node;
        input.Limit = limit;
        input.CaretColor = Theme.Amber;
        return placed.Tall(48);
    }

    // ---- Showing values ----

    public Placed Bar(out Bar bar, float height = 6) => Put("Bar", out bar).Tall(height);

    public Placed Segments(out Segments segments, int count, bool pips = false)
    {
        var placed = Put("Segments", out segments);
        segments.Count = count;
        segments.Pips = pips;
        return pips ? placed.Size(count * 13, 16) : placed.Tall(10);
    }

    /// <summary>A short text on a slanted plate, such as a position, a car's number or a discount.</summary>
    public Placed Plate(out Label label, string text = "", SKColor? colour = null, bool live = false)
    {
        var placed = Put<PlateGraphic>("Plate", out var plate);
        plate.Color = colour ?? Theme.Bone;
        var row = placed.Node.Add<HorizontalGroup>();
        (row.Along, row.Stretch) = (Align.Centre, true);
        placed.Pad(12, 0, 12, 0);
        new Ui(placed.Node).Text(out label, text, live ? TextStyles.LiveM : TextStyles.NameS, align: Align.Centre);
        label.Color = Theme.TextOn(plate.Color);
        return placed.Tall(26);
    }

    public Placed Badge(out Badge badge) => Put("Badge", out badge).Size(28, 28);

    private Placed Value() => Value(out _);

    /// <summary>A line of a panel, with a name at the left and its value at the right.</summary>
    public Placed Fact(out Label value, string name, string icon = "") => Row(row =>
    {
        if (icon.Length > 0) row.Icon(icon, 18, TextColour.Faint);
        row.TextLine(name).Grow();
        row.Value().Named("Value");
    }).Tall(26).Part(out value, "Value");
}

internal static class FaceExtensions
{
    internal static Placed Tinted(this Placed placed, ControlFace face, Graphic graphic, SKColor rest, SKColor? on = null)
    {
        face.AddTinted(graphic, rest, on);
        return placed;
    }

    /// <summary>Lets a text shrink if its row is too narrow, so that it never widens the row.</summary>
    internal static Placed Giving(this Placed placed)
    {
        placed.Node.GetOrAdd<LayoutElement>().MinWidth = 8;
        return placed.ShrinkToFit(11).With<ShrinkingText>(static text => text.KeepsRoom = true);
    }
}

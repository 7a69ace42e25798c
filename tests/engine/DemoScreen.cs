/*
 * Builds a complete interface with text, tabs, a scrolling list, a button, a text field and a
 * slider, for tests that need a realistic screen. Build grows the tree under an inactive root,
 * activates it at the end and returns the parts that a test may want to change. The painters run
 * when the canvas draws, so those of the controls read the state of their control at that moment.
 * The tabs and the button share DrawControlBackground.
 */
using Engine;
using SkiaSharp;

namespace Tests;

/// <summary>A small interface with controls of several kinds.</summary>
internal static class DemoScreen
{
    public static (Node Root, Button Button, Toggle[] Tabs, ScrollView List, TextInput Field, Slider Slider) Build()
    {
        // Has to be in place before the body text below asks for its CashIcon sprite; any other
        // name gives null.
        Content.InlineTextSpriteFinder = name => name == "CashIcon"
            ? new DrawnSprite(24, 24, static (canvas, rect, tint) =>
            {
                using var paint = new SKPaint { IsAntialias = true, Color = new SKColor(0xFF8FD66B) };
                canvas.DrawOval(rect, paint);
            })
            : null;

        // The root stays inactive while the tree grows, so that components are created and
        // activated by SetActive below, once their children, sizes and colours are set.
        var root = new Node("Screen", null, active: false);
        root.Add<Canvas>();
        var background = new Node("Ground", root).Add<Image>();
        background.Node.Rect.Fill();
        background.Color = new SKColor(0xFF11131E);

        var panel = new Node("Panel", root).Add<Graphic>();
        panel.Node.Rect.PlaceTopLeft(24, 88, 520, 560);
        panel.Painter = static (canvas, rect) =>
        {
            using var paint = new SKPaint { IsAntialias = true, Color = new SKColor(0xFF181B29) };
            canvas.DrawRoundRect(rect, 8, 8, paint);
        };
        var column = panel.Node.Add<VerticalGroup>();
        column.Padding = 24;
        column.Spacing = 16;

        Text(panel.Node, "Title", "Undercut <color=#FFB22E>engine</color>", new(40, 40, 800, 75));
        Text(panel.Node, "Body",
            "Costs <sprite name=\"CashIcon\"> <b>1,250,000</b> a season, <size=24>all</size> included, and a line that is "
            + "long enough to wrap over <link=\"more\">several lines</link> of the panel.", new(17, 23)).Wrap = true;

        var row = new Node("Tabs", panel.Node).Add<HorizontalGroup>();
        row.Spacing = 8;
        row.Node.Add<LayoutElement>().PreferredHeight = 40;
        var group = row.Node.Add<ToggleGroup>();
        var tabs = new Toggle[3];
        for (var i = 0; i < tabs.Length; i++)
        {
            // Declared inside the loop, so that each painter captures its own toggle.
            var toggle = tabs[i] = new Node($"Tab{i}", row.Node).Add<Toggle>();
            toggle.Node.Add<LayoutElement>().FlexibleWidth = 1;
            var graphic = toggle.Node.Add<Graphic>();
            graphic.Painter = (canvas, rect) => DrawControlBackground(canvas, rect, toggle.VisualState);
            var label = Text(toggle.Node, "Label", $"Tab {i + 1}", new(20, 22, 800, 75));
            label.Horizontal = Align.Centre;
            label.Node.Rect.Fill();
            // Tab 0 is switched on below, which gives it a light background of 220, so its text is
            // black; the others stay at 60 and get white.
            label.Color = i == 0 ? SKColors.Black : SKColors.White;
            toggle.Group = group;
        }
        tabs[0].On = true;

        var view = new Node("List", panel.Node).Add<ScrollView>();
        view.Node.Add<ClippingArea>();
        view.Node.Add<LayoutElement>().FlexibleHeight = 1;
        var content = view.Content.Add<VerticalGroup>();
        // The content becomes as high as its rows: 30 * 48 + 29 * 4 = 1556 units, far more than
        // the panel's 560, so the list can scroll.
        content.ShouldFitContentHeight = true;
        content.Spacing = 4;
        for (var i = 0; i < 30; i++)
        {
            var entry = new Node($"Row{i}", view.Content).Add<Image>();
            entry.Color = new SKColor(0xFF2C3148);
            entry.Node.Rect.Height = 48;
            var name = Text(entry.Node, "Name", $"Row number {i}", new(20, 22, 700, 75));
            name.Node.Rect.Fill(16, 0, 16);
        }

        var button = new Node("Button", root).Add<Button>();
        button.Node.Rect.PlaceBottomRight(24, 16, 220, 56);
        button.Node.Add<Graphic>().Painter = (canvas, rect) => DrawControlBackground(canvas, rect, button.VisualState);
        var caption = Text(button.Node, "Label", "Enter race", new(24, 26, 800, 75));
        caption.Horizontal = Align.Centre;
        caption.Node.Rect.Fill();

        var field = new Node("Field", root).Add<TextInput>();
        field.Node.Rect.PlaceTopLeft(600, 88, 300, 48);
        field.Node.Add<Image>().Color = new SKColor(0xFF2C3148);
        field.TypedTextLabel = Text(field.Node, "Text", "", new(17, 23));
        field.TypedTextLabel.Node.Rect.Fill(16, 0, 16);

        var slider = new Node("Slider", root).Add<Slider>();
        slider.Node.Rect.PlaceTopLeft(600, 160, 300, 28);
        slider.Node.Add<Graphic>().Painter = (canvas, rect) =>
        {
            using var paint = new SKPaint { IsAntialias = true, Color = SKColors.Gray };
            canvas.DrawRect(rect.Left, rect.MidY - 3, rect.Width, 6, paint);
            paint.Color = SKColors.White;
            // The thumb is 16 wide, so its left edge travels over the width less 16: at 300 units
            // a value of 0.5 puts it at 142, and 1 at 284, flush with the right end.
            canvas.DrawRect(rect.Left + slider.NormalizedValue * (rect.Width - 16), rect.Top, 16, rect.Height, paint);
        };
        root.SetActive(true);
        return (root, button, tabs, view, field, slider);
    }

    private static void DrawControlBackground(SKCanvas canvas, SKRect rect, ControlVisualState state)
    {
        using var paint = new SKPaint { IsAntialias = true };
        // With amounts from 0 to 1 the result lies between 40 (off, pressed) and 240 (on,
        // hovered), which fits a byte. Blue is 20 higher and would reach 260, hence the cap at
        // 255.
        var brightness =
            (byte)(60 + 160 * state.ToggleAnimationProgress + 20 * state.HoverAmount - 20 * state.PressAmount);
        paint.Color = new SKColor(brightness, brightness, (byte)Math.Min(255, brightness + 20));
        canvas.DrawRoundRect(rect, 4, 4, paint);
    }

    public static Label Text(Node parent, string name, string text, TextStyle style)
    {
        var label = new Node(name, parent).Add<Label>();
        label.Style = style;
        label.Text = text;
        return label;
    }
}

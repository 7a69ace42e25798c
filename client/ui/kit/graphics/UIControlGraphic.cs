/*
 * Draws the interactive controls from animated amounts for hover, press, toggle, focus and
 * disabling, so a look blends between states instead of jumping. Each subclass's Draw reads State,
 * which finds the control on its own node or an ancestor, mixes its colours by those amounts and
 * paints from back to front. The base class supplies the shared steps: press movement, recolouring
 * of registered labels and icons, focus line and light top edge. A Draw has to call
 * TransformWhilePressed before it paints, and Colour if registered graphics are to follow the
 * state.
 */
using SkiaSharp;

/// <summary>
/// Draws a control in its current state. Its transformations also apply to the
/// control's children, so that labels and icons sink with a pressed button.
/// </summary>
public abstract class UIControlGraphic : Graphic
{
    /// <summary>
    /// Holds at most one entry per graphic, because AddTintedGraphic removes an older one first.
    /// </summary>
    private readonly List<TintedGraphic> _tintedGraphics = [];
    /// <summary>
    /// Found at the first read of State and then kept, so a graphic moved below another control
    /// would still follow the first one.
    /// </summary>
    private Control? _control;

    private struct TintedGraphic
    {
        public Graphic Graphic;
        /// <summary>
        /// Last is the colour this class itself gave the graphic. Colour compares it with the
        /// present colour to notice that other code has changed it.
        /// </summary>
        public SKColor NormalColour, On, Last;
    }

    /// <summary>
    /// Throws if neither this node nor an ancestor has a control, so it can only be read once the
    /// graphic is in place below one.
    /// </summary>
    protected ControlVisualState State => (_control ??= Node.FindInSelfOrAncestors<Control>()
        ?? throw new InvalidOperationException($"{GetType().Name} on {Node.Path} stands on no control.")).VisualState;

    /// <summary>
    /// Lets a label or icon change its colour with the control's state.
    /// If other code gives it another colour later, that colour stays.
    /// </summary>
    public void AddTintedGraphic(Graphic graphic, SKColor normalColour, SKColor? on = null)
    {
        // Lets a graphic be registered again with new colours, as SetIsMainButton does. With two
        // entries, each would take the other's colour for one set by outside code.
        _tintedGraphics.RemoveAll(tintedGraphic => tintedGraphic.Graphic == graphic);
        // Reads the field and not State, so that registering works before a control can be found.
        // Progress then counts as 0 and the graphic starts in its normal colour. Without an "on"
        // colour both ends of the mix are equal, and toggling changes nothing.
        var now = Theme.Mix(normalColour, on ?? normalColour, _control?.VisualState.ToggleAnimationProgress ?? 0);
        graphic.Color = now;
        _tintedGraphics.Add(new TintedGraphic
            { Graphic = graphic, NormalColour = normalColour, On = on ?? normalColour, Last = now });
    }

    /// <summary>
    /// Brings the registered graphics up to date with the control's state. Darkening runs from 0 to
    /// 1 and moves the colour towards dark navy, for buttons whose text dims while pressed.
    /// </summary>
    protected void Colour(float darkening = 0)
    {
        var state = State;
        for (var i = 0; i < _tintedGraphics.Count; i++)
        {
            // This is a copy of a struct, so changes to it reach the list only through the
            // assignment at the end of the loop.
            var tintedGraphic = _tintedGraphics[i];
            // A colour other than Last came from outside, and the entry is passed over while the
            // control is enabled. A disabled control recolours the graphic all the same.
            if (tintedGraphic.Graphic.Color != tintedGraphic.Last && !state.IsDisabled) continue;
            // Give icons inside a text the colour of the text while the row is selected,
            // because coloured icons would be hard to see on its light background.
            if (tintedGraphic.Graphic is Label label && tintedGraphic.On != tintedGraphic.NormalColour)
                label.ShouldTintSprites = state.ToggleAnimationProgress > .5f;
            // The order of the mixes sets their priority: toggle first, then darkening, then
            // disabling. At a DisabledAmount of 1 the result is the faint text colour, whatever
            // the first two gave.
            var colour = Theme.Mix(tintedGraphic.NormalColour, tintedGraphic.On, state.ToggleAnimationProgress);
            if (darkening > 0) colour = Theme.Mix(colour, Theme.DarkNavy, darkening);
            colour = Theme.Mix(colour, Theme.FaintTextColour, state.DisabledAmount);
            if (tintedGraphic.Graphic.Color == colour) continue;
            tintedGraphic.Graphic.Color = tintedGraphic.Last = colour;
            // Without storing the copy, Last would keep its old value, and the next call would
            // take this class's own colour for a foreign one and stop updating it.
            _tintedGraphics[i] = tintedGraphic;
        }
    }

    /// <summary>Moves a pressed control down a little and makes it smaller.</summary>
    protected void TransformWhilePressed(SKCanvas canvas, SKRect rect)
    {
        // At full press the drawing moves down by 1 and shrinks to .975 around its centre, so a
        // button 200 wide appears 195 wide. Only what is drawn afterwards is affected.
        var press = State.PressAmount;
        if (press <= 0) return;
        canvas.Translate(0, press);
        canvas.Scale(1 - .025f * press, 1 - .025f * press, rect.MidX, rect.MidY);
    }

    protected void DrawFocusLine(SKCanvas canvas, SKRect rect, float radius = Theme.CornerRadius)
    {
        var focusAmount = State.FocusAmount;
        if (focusAmount <= 0) return;
        // The line stands 4 outside the control, and its radius grows by the same 4 so that the
        // corners stay parallel. The rectangle is a copy, so the caller's stays as it was.
        rect.Inflate(4, 4);
        canvas.Outline(rect, Theme.Bone.Alpha(focusAmount), 2, radius + 4);
    }

    /// <summary>Draws the light top edge of raised controls.</summary>
    protected static void DrawTopEdge(SKCanvas canvas, SKRect rect, float opacity)
    {
        // Callers pass 1 minus the disabled amount, so the edge fades out as a control is
        // disabled. It starts 2 in from each side to keep clear of the round corners.
        if (opacity > 0)
            canvas.Fill(new SKRect(rect.Left + 2, rect.Top, rect.Right - 2, rect.Top + 1),
                SKColors.White.Alpha(.12f * opacity));
    }
}

/// <summary>
/// Main comes first and is therefore the kind of a button whose Kind is never set.
/// </summary>
public enum ButtonKind { Main, Normal, Danger, Outlined, Icon, Borderless }

public sealed class ButtonGraphic : UIControlGraphic
{
    /// <summary>
    /// These pairs are the ends of vertical gradients, which BlendColours mixes by state. The
    /// resting colours of the main, danger and icon buttons come from Theme.
    /// </summary>
    private static readonly SKColor NormalTopColour = Theme.FromHex("333954"),
        NormalBottomColour = Theme.FromHex("2A2F47");
    private static readonly SKColor HoverTopColour = Theme.FromHex("444B6C"),
        HoverBottomColour = Theme.FromHex("383E5B");
    private static readonly SKColor PressedTopColour = Theme.FromHex("20243A"),
        PressedBottomColour = Theme.FromHex("282D45");
    private static readonly SKColor DangerHoverTopColour = Theme.FromHex("D94F4B"),
        DangerHoverBottomColour = Theme.FromHex("B93B38");
    private static readonly SKColor DangerPressedTopColour = Theme.FromHex("973634"),
        DangerPressedBottomColour = Theme.FromHex("802A27");

    /// <summary>
    /// Changes the background only. Labels keep their registered colours, so switching between main
    /// and normal goes through SetIsMainButton, which changes both.
    /// </summary>
    public ButtonKind Kind
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    /// <summary>Makes the button the main one among several similar ones, or a normal one again.</summary>
    public void SetIsMainButton(bool isMain)
    {
        // Passing false gives a normal button whatever its kind was before, so a danger or
        // outlined button would lose its look here.
        Kind = isMain ? ButtonKind.Main : ButtonKind.Normal;
        foreach (var label in Node.GetAllBelow<Label>())
        {
            // This value lasts, because the labels are registered without an "on" colour and
            // Colour changes ShouldTintSprites only where the two colours differ.
            label.ShouldTintSprites = isMain;
            AddTintedGraphic(label, isMain ? Theme.TextOnAmber : Theme.Bone);
        }
    }

    /// <summary>
    /// How far the highlight of a button without a background reaches beyond its left
    /// and right side, so that the button's icons don't touch the edge of the highlight.
    /// </summary>
    public float SideMargin { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        TransformWhilePressed(canvas, rect);
        // Danger and outlined buttons darken their text by up to 18 percent while pressed.
        Colour(Kind is ButtonKind.Danger or ButtonKind.Outlined ? .18f * state.PressAmount : 0);
        // Falls from 1 to 0 as the button is disabled, which takes away its shadow and light edge.
        var opacity = 1 - state.DisabledAmount;
        switch (Kind)
        {
            case ButtonKind.Main:
                var amberColours = BlendColours(state, Theme.AmberGradientTop, Theme.AmberGradientBottom,
                    Theme.HoveredAmberGradientTop, Theme.HoveredAmberGradientBottom, Theme.PressedAmberGradientTop,
                    Theme.PressedAmberGradientBottom);
                // The slant grows with the height, so a button taller than wide gets the upright
                // rounded box instead of the slanted shape.
                if (rect.Height > rect.Width)
                {
                    DrawRaisedBackground(canvas, rect, opacity, amberColours);
                    break;
                }
                using (var shape = ShapeUtility.Forward(rect))
                {
                    // The shadow is rectangular, so it ends before the right side by .6 of the
                    // slant to follow the slanted shape more closely.
                    if (opacity > 0)
                        Shadow.RaisedControl.Draw(canvas,
                            new SKRect(rect.Left, rect.Top, rect.Right - rect.Height * Theme.SlantPerHeight * .6f,
                                rect.Bottom));
                    canvas.Fill(shape, ShapeUtility.Down(rect, amberColours.Item1, amberColours.Item2));
                }
                break;
            case ButtonKind.Normal:
                DrawRaisedBackground(canvas, rect, opacity, BlendColours(state, NormalTopColour, NormalBottomColour,
                    HoverTopColour, HoverBottomColour, PressedTopColour, PressedBottomColour));
                break;
            case ButtonKind.Danger:
                DrawRaisedBackground(canvas, rect, opacity,
                    BlendColours(state, Theme.DangerTopColour, Theme.DangerBottomColour, DangerHoverTopColour,
                        DangerHoverBottomColour, DangerPressedTopColour, DangerPressedBottomColour));
                break;
            case ButtonKind.Icon:
                // Both hover colours are the same, so the gradient flattens into one colour at
                // full hover.
                var (iconTopColour, iconBottomColour) = BlendColours(state, Theme.DarkControlTopColour,
                    Theme.DarkControlBottomColour, HoverTopColour, HoverTopColour, Theme.FromHex("23273B"),
                    Theme.FromHex("1F2338"));
                // BlendColours has already mixed in the general disabled colour. This second mix
                // replaces it entirely at a DisabledAmount of 1, so that colour shows only during
                // the transition.
                canvas.Fill(rect, ShapeUtility.Down(rect,
                    Theme.Mix(iconTopColour, Theme.FromHex("1C1F31"), state.DisabledAmount),
                    Theme.Mix(iconBottomColour, Theme.FromHex("191C2E"), state.DisabledAmount)), Theme.CornerRadius);
                DrawTopEdge(canvas, rect, opacity);
                break;
            case ButtonKind.Outlined:
                // The highlight fades as the press grows: at full hover and full press its opacity
                // is .08 * 1 * 0 = 0.
                if (state.HoverAmount > 0)
                    canvas.Fill(rect, Theme.Bone.Alpha(.08f * state.HoverAmount * (1 - state.PressAmount)),
                        Theme.CornerRadius);
                canvas.Outline(rect, Theme.Bone.Alpha(.24f - .12f * state.DisabledAmount), 1.5f, Theme.CornerRadius);
                break;
            case ButtonKind.Borderless:
                // Widens the rectangle for the rest of the method, so the focus line below also
                // surrounds the wider highlight.
                rect.Inflate(SideMargin, 0);
                if (state.HoverAmount > 0)
                    canvas.Fill(rect, Theme.Bone.Alpha(.07f * state.HoverAmount), Theme.CornerRadius);
                break;
        }
        DrawFocusLine(canvas, rect);
    }

    private static void DrawRaisedBackground(SKCanvas canvas, SKRect rect, float opacity,
        (SKColor Top, SKColor Foot) fill)
    {
        if (opacity > 0) Shadow.RaisedControl.Draw(canvas, rect);
        canvas.Fill(rect, ShapeUtility.Down(rect, fill.Top, fill.Foot), Theme.CornerRadius);
        DrawTopEdge(canvas, rect, opacity);
    }

    /// <summary>
    /// Returns the top colour, then the bottom one. Later mixes win: full press hides hover, and
    /// full disabling hides both. With hover 1 and press .5, the colour lies halfway between the
    /// hover and pressed ones.
    /// </summary>
    private static (SKColor, SKColor) BlendColours(
        ControlVisualState state, SKColor topColour, SKColor bottomColour, SKColor hoverTopColour,
        SKColor hoverBottomColour, SKColor pressedTopColour, SKColor pressedBottomColour)
    {
        SKColor One(SKColor normal, SKColor hover, SKColor press) =>
            Theme.Mix(Theme.Mix(Theme.Mix(normal, hover, state.HoverAmount), press, state.PressAmount), Theme.Disabled,
                state.DisabledAmount);

        return (One(topColour, hoverTopColour, pressedTopColour),
            One(bottomColour, hoverBottomColour, pressedBottomColour));
    }
}

/// <summary>
/// The look of tabs, rows, cards and pictures that can be selected. The selected one has a light background.
/// </summary>
public sealed class SelectableItemGraphic : UIControlGraphic
{
    public enum ControlKind { Tab, Row, Card, Picture, Option }

    public ControlKind Kind
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        Colour();
        switch (Kind)
        {
            case ControlKind.Tab:
                TransformWhilePressed(canvas, rect);
                // Selection takes precedence over hover: the hover fill disappears as soon as the
                // toggle animation leaves 0.
                if (state.ToggleAnimationProgress > 0)
                    using (var slantedBox = ShapeUtility.SlantedBox(rect))
                        canvas.Fill(slantedBox, ShapeUtility.Down(rect,
                            Theme.SelectedControlTopColour.Alpha(state.ToggleAnimationProgress),
                            Theme.SelectedControlBottomColour.Alpha(state.ToggleAnimationProgress)));
                else if (state.HoverAmount > 0)
                    using (var slantedBox = ShapeUtility.SlantedBox(rect))
                        canvas.Fill(slantedBox, Theme.Bone.Alpha(.07f * state.HoverAmount));
                break;
            case ControlKind.Row:
            case ControlKind.Option:
                // The layers build up from base to hover to selection, so the selected gradient
                // lies over the others. Rows and options don't move when pressed.
                canvas.Fill(rect, Kind == ControlKind.Option ? Theme.SunkenBackground : Theme.DarkNavy.Alpha(.94f),
                    Theme.CornerRadius);
                if (state.HoverAmount > 0)
                    canvas.Fill(rect, Theme.Bone.Alpha(.06f * state.HoverAmount), Theme.CornerRadius);
                if (state.ToggleAnimationProgress > 0)
                    canvas.Fill(rect, ShapeUtility.Down(rect,
                        Theme.SelectedControlTopColour.Alpha(state.ToggleAnimationProgress),
                        Theme.SelectedControlBottomColour.Alpha(state.ToggleAnimationProgress)), Theme.CornerRadius);
                break;
            case ControlKind.Card:
                TransformWhilePressed(canvas, rect);
                UIElementBackground.Paint(canvas, rect, Surface.Panel);
                if (state.HoverAmount > 0)
                    canvas.Fill(rect, Theme.Bone.Alpha(.05f * state.HoverAmount), Theme.PanelCornerRadius);
                if (state.ToggleAnimationProgress > 0)
                    canvas.Fill(rect,
                        ShapeUtility.Down(rect, Theme.SelectedControlTopColour.Alpha(state.ToggleAnimationProgress),
                            Theme.SelectedControlBottomColour.Alpha(state.ToggleAnimationProgress)),
                        Theme.PanelCornerRadius);
                break;
            case ControlKind.Picture:
                TransformWhilePressed(canvas, rect);
                UIElementBackground.Paint(canvas, rect, Surface.Panel);
                if (state.HoverAmount > 0)
                    canvas.Fill(rect, Theme.Bone.Alpha(.05f * state.HoverAmount), Theme.PanelCornerRadius);
                // An outline just outside the picture marks the selection, where a card gets a
                // light fill over its whole area.
                if (state.ToggleAnimationProgress > 0)
                    canvas.Outline(new SKRect(rect.Left - 2, rect.Top - 2, rect.Right + 2, rect.Bottom + 2),
                        Theme.Bone.Alpha(state.ToggleAnimationProgress), 2, Theme.PanelCornerRadius + 1);
                break;
        }
        DrawFocusLine(canvas, rect,
            Kind is ControlKind.Card or ControlKind.Picture ? Theme.PanelCornerRadius : Theme.CornerRadius);
    }
}

/// <summary>The look of an on/off switch: a slanted groove with a slanted knob.</summary>
public sealed class SwitchGraphic : UIControlGraphic
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        // The switch has a fixed size of 56 by 32 in the middle of its rectangle, however large
        // that is.
        var box = ShapeUtility.At(rect.MidX - 28, rect.MidY - 16, 56, 32);
        using (var groove = ShapeUtility.SlantedBox(box, 4))
        {
            canvas.Fill(groove,
                Theme.Mix(Theme.BarGroove, Theme.Mix(Theme.Bone, Theme.Disabled, state.DisabledAmount),
                    state.ToggleAnimationProgress));
            // The outline fades out while the switch turns on, as the groove itself becomes light.
            if (state.ToggleAnimationProgress < 1)
                canvas.Stroke(groove,
                    Theme.Bone.Alpha((.2f + .16f * state.HoverAmount) * (1 - state.ToggleAnimationProgress)), 1.5f);
        }
        // The knob's left side travels from 5 to 31. As it is 20 wide in a box of 56, it keeps a
        // margin of 5 at both ends.
        var knob = ShapeUtility.At(box.Left + 5 + state.ToggleAnimationProgress * 26, box.Top + 4, 20, 24);
        using var shape = ShapeUtility.SlantedBox(knob);
        canvas.Fill(shape,
            Theme.Mix(Theme.Mix(Theme.FromHex("6C7399"), Theme.FromHex("8E95BC"), state.HoverAmount), Theme.TextOnLight,
                state.ToggleAnimationProgress));
        DrawFocusLine(canvas, box, 8);
    }
}

public sealed class SliderGraphic : UIControlGraphic
{
    public const float KnobWidth = 16, KnobHeight = 28;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var slider = Get<Slider>()!;
        var state = State;
        // The knob's centre stays EndMargin away from both ends. With a width of 200, a margin of
        // 10 and a value of .5, x is 10 + .5 * 180 = 100.
        var x = slider.EndMargin + slider.NormalizedValue * (rect.Width - slider.EndMargin * 2);
        var grooveBounds = new SKRect(0, rect.MidY - 3, rect.Width, rect.MidY + 3);
        // Passes the knob's position and not the slider's value, so that the bar ends below the
        // knob's centre. The lower limit of 1 prevents a division by zero at zero width.
        ValueBarArt.Paint(canvas, grooveBounds, x / Math.Max(1, rect.Width),
            Theme.Mix(Theme.Bone, Theme.FaintTextColour, state.DisabledAmount));
        var knob = ShapeUtility.At(x - KnobWidth / 2, rect.MidY - KnobHeight / 2, KnobWidth, KnobHeight);
        Shadow.RaisedControl.Draw(canvas, knob);
        using var shape = ShapeUtility.SlantedBox(knob);
        canvas.Fill(shape,
            Theme.Mix(Theme.Mix(Theme.Bone, SKColors.White, state.HoverAmount), Theme.FaintTextColour,
                state.DisabledAmount));
        DrawFocusLine(canvas, knob);
    }
}

public sealed class ScrollbarGraphic : UIControlGraphic
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var scrollbar = Get<Scrollbar>()!;
        // A handle as long as the whole bar leaves nothing to scroll, so nothing is drawn.
        if (scrollbar.RelativeHandleLength >= 1) return;
        var isVertical = scrollbar.Axis == Axis.Vertical;
        var length = isVertical ? rect.Height : rect.Width;
        // Keeps the handle at least 40 long for long content. On a bar of 300 with a relative
        // length of .1, it is 40 instead of 30, and its start can move over 260.
        var handleLength = Math.Max(40, length * scrollbar.RelativeHandleLength);
        // A vertical bar counts from the bottom, so a value of 1 puts the handle at the top, where
        // y is 0.
        var handleStart = (isVertical ? 1 - scrollbar.Value : scrollbar.Value) * (length - handleLength);
        var groove = isVertical
            ? new SKRect(rect.MidX - 2, 0, rect.MidX + 2, length)
            : new SKRect(0, rect.MidY - 2, length, rect.MidY + 2);
        canvas.Fill(groove, Theme.Bone.Alpha(.1f), 2);
        var colour = Theme.Mix(Theme.SoftTextColour, Theme.Bone, State.HoverAmount);
        canvas.Fill(isVertical
            ? new SKRect(groove.Left, handleStart, groove.Right, handleStart + handleLength)
            : new SKRect(handleStart, groove.Top, handleStart + handleLength, groove.Bottom), colour, 2);
    }
}

public sealed class TextInputGraphic : UIControlGraphic
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        canvas.Fill(rect, Theme.DarkestNavy.Alpha(.6f), Theme.CornerRadius);
        // Focus shows as a stronger outline instead of a separate focus line. The opacity rises
        // from .24 to .84 with both hover and focus.
        canvas.Outline(rect, Theme.Bone.Alpha(.24f + .2f * state.HoverAmount + .4f * state.FocusAmount), 1.5f,
            Theme.CornerRadius);
    }
}

/// <summary>
/// The look of a column heading: only text, which is brighter while it is
/// selected, and has a short line below it while the pointer is over it.
/// </summary>
public sealed class ColumnHeaderGraphic : UIControlGraphic
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        // The brighter text of a selected heading comes from the label's registered "on" colour,
        // which this call applies.
        Colour();
        // The line is at most 60 long and disappears once the heading is fully selected.
        if (State.HoverAmount > 0 && State.ToggleAnimationProgress < 1)
            canvas.Fill(new SKRect(0, rect.Bottom - 3, Math.Min(rect.Width, 60), rect.Bottom - 2),
                Theme.Bone.Alpha(.4f * State.HoverAmount));
        DrawFocusLine(canvas, rect);
    }
}

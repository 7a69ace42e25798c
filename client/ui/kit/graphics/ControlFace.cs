/*
 * Draws buttons, selectable items, switches, sliders, scrollbars, input boxes and column headings
 * in the state of their control. Each subclass overrides Draw and uses the values of State, such
 * as Hover, Press, On and Disabled, as amounts for mixing colours, so that one state can blend
 * into another. ControlFace supplies the shared steps: Sink transforms the canvas and so has to
 * run before the shapes are painted, Colour updates the labels and icons registered with
 * AddTinted, and FocusLine goes on top at the end. Registered graphics follow the state only in
 * faces whose Draw calls Colour.
 */
using SkiaSharp;

/// <summary>
/// Draws a control in its current state. Its transformations also apply to the
/// control's children, so that labels and icons sink with a pressed button.
/// </summary>
public abstract class ControlFace : Graphic
{
    private readonly List<Tinted> _tinted = [];
    /// <summary>
    /// Found on the first use of State and kept from then on; null until then.
    /// </summary>
    private Control? _control;

    private struct Tinted
    {
        public Graphic Graphic;
        /// <summary>
        /// Rest and On are the colours at both ends of the control's On value. Last is the colour
        /// that this class wrote most recently, by which Colour notices that other code has changed
        /// it.
        /// </summary>
        public SKColor Rest, On, Last;
    }

    /// <summary>
    /// The control is looked up once, but its visual state is read anew on each access. A face
    /// without a control above it throws here, at its first use, with the path of its node.
    /// </summary>
    protected ControlVisualState State => (_control ??= Node.GetAbove<Control>()
        ?? throw new InvalidOperationException($"{GetType().Name} on {Node.Path} stands on no control.")).VisualState;

    /// <summary>
    /// Lets a label or icon change its colour with the control's state. If other code gives it another colour later, that colour
    /// stays.
    /// </summary>
    public void AddTinted(Graphic graphic, SKColor rest, SKColor? on = null)
    {
        // Keeps one entry per graphic, so that a second call replaces the colours instead of
        // leaving two entries that compete.
        _tinted.RemoveAll(written => written.Graphic == graphic);
        // Uses the field and not State, so that a label can be registered before the face stands
        // on a control. On then counts as 0, and the next call of Colour catches up. Without an
        // "on" colour, the graphic keeps its rest colour when the control is chosen.
        var now = Theme.Mix(rest, on ?? rest, _control?.VisualState.On ?? 0);
        graphic.Color = now;
        _tinted.Add(new Tinted { Graphic = graphic, Rest = rest, On = on ?? rest, Last = now });
    }

    /// <summary>
    /// Brings the registered graphics in line with the state. The order of mixing matters: first
    /// rest to on, then the dimming, then the disabled colour, which at full strength hides the
    /// other two.
    /// </summary>
    protected void Colour(float dim = 0)
    {
        var state = State;
        for (var i = 0; i < _tinted.Count; i++)
        {
            var written = _tinted[i];
            // A colour that differs from Last comes from other code and is left alone while the
            // control is enabled.
            if (written.Graphic.Color != written.Last && !state.IsDisabled) continue;
            // On the light background of a chosen row, coloured icons in the text would be hard to see, so they take its colour.
            if (written.Graphic is Label label && written.On != written.Rest) label.TintSprites = state.On > .5f;
            var colour = Theme.Mix(written.Rest, written.On, state.On);
            if (dim > 0) colour = Theme.Mix(colour, Theme.Dark2, dim);
            colour = Theme.Mix(colour, Theme.Bone3, state.Disabled);
            if (written.Graphic.Color == colour) continue;
            written.Graphic.Color = written.Last = colour;
            // Tinted is a struct, so "written" is a copy and has to be stored again. Otherwise
            // Last would stay old, and the next call would take this class's own colour for a
            // foreign one and stop updating it.
            _tinted[i] = written;
        }
    }

    /// <summary>Moves a pressed control down a little and makes it smaller.</summary>
    protected void Sink(SKCanvas canvas, SKRect rect)
    {
        // At full press everything moves down by 1 unit and shrinks by 2.5 % around the middle, so
        // that a button 200 wide appears 195 wide. The canvas isn't restored here, which is what
        // lets later drawing sink along.
        var press = State.Press;
        if (press <= 0) return;
        canvas.Translate(0, press);
        canvas.Scale(1 - .025f * press, 1 - .025f * press, rect.MidX, rect.MidY);
    }

    protected void FocusLine(SKCanvas canvas, SKRect rect, float radius = Theme.Corner)
    {
        var focus = State.Focus;
        if (focus <= 0) return;
        // Changes only this method's copy of the rectangle. The radius grows by the same 4 units,
        // so that the line runs parallel to the control's rounded corners.
        rect.Inflate(4, 4);
        canvas.Outline(rect, Theme.Bone.Alpha(focus), 2, radius + 4);
    }

    /// <summary>Draws the light top edge of raised controls.</summary>
    protected static void TopEdge(SKCanvas canvas, SKRect rect, float strength)
    {
        // The line is 1 unit high and stops 2 units short of each side. Callers pass a strength
        // that falls to 0 as the control becomes disabled, so that it no longer looks raised.
        if (strength > 0)
            canvas.Fill(new SKRect(rect.Left + 2, rect.Top, rect.Right - 2, rect.Top + 1), SKColors.White.Alpha(.12f * strength));
    }
}

/// <summary>
/// Main comes first and is therefore the kind of a ButtonFace on which none has been set.
/// </summary>
public enum ButtonKind { Main, Normal, Danger, Quiet, Icon, Bare }

public sealed class ButtonFace : ControlFace
{
    private static readonly SKColor RestTop = Theme.Hex("333954"), RestFoot = Theme.Hex("2A2F47");
    private static readonly SKColor HoverTop = Theme.Hex("444B6C"), HoverFoot = Theme.Hex("383E5B");
    private static readonly SKColor PressTop = Theme.Hex("20243A"), PressFoot = Theme.Hex("282D45");
    private static readonly SKColor DangerHoverTop = Theme.Hex("D94F4B"), DangerHoverFoot = Theme.Hex("B93B38");
    private static readonly SKColor DangerPressTop = Theme.Hex("973634"), DangerPressFoot = Theme.Hex("802A27");

    public ButtonKind Kind { get; set { field = value; Repaint(); } }

    /// <summary>Makes the button the main one among several similar ones, or a normal one again.</summary>
    public void Stress(bool main)
    {
        // Only switches between Main and Normal; any other kind the button had is not brought
        // back.
        Kind = main ? ButtonKind.Main : ButtonKind.Normal;
        foreach (var label in Node.Below<Label>())
        {
            // This setting lasts, because AddTinted gets no "on" colour below and Colour changes
            // TintSprites only for labels whose two colours differ. Labels added under the button
            // later are not included.
            label.TintSprites = main;
            AddTinted(label, main ? Theme.OnAmber : Theme.Bone);
        }
    }

    /// <summary>
    /// How far the highlight behind a bare button reaches beyond its sides, so that the button's icons don't touch the edge of
    /// the highlight.
    /// </summary>
    public float Bleed { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        Sink(canvas, rect);
        // Danger and quiet buttons also darken their labels while pressed, by up to 18 % at full
        // press.
        Colour(Kind is ButtonKind.Danger or ButtonKind.Quiet ? .18f * state.Press : 0);
        var solid = 1 - state.Disabled;
        switch (Kind)
        {
            case ButtonKind.Main:
                var amber = Blend(state, Theme.AmberTop, Theme.AmberFoot, Theme.AmberHoverTop, Theme.AmberHoverFoot, Theme.AmberPressTop, Theme.AmberPressFoot);
                // A button taller than it is wide gets the plain box instead of the slanted shape.
                if (rect.Height > rect.Width)
                {
                    Box(canvas, rect, solid, amber);
                    break;
                }
                using (var shape = Shapes.Forward(rect))
                {
                    // The shadow is an upright rectangle, so it is made narrower on the right, in
                    // proportion to the height, to allow for the slanted side of the button.
                    if (solid > 0) Shadow.Raised.Draw(canvas, new SKRect(rect.Left, rect.Top, rect.Right - rect.Height * Theme.Lean * .6f, rect.Bottom));
                    canvas.Fill(shape, Shapes.Down(rect, amber.Item1, amber.Item2));
                }
                break;
            case ButtonKind.Normal: Box(canvas, rect, solid, Blend(state, RestTop, RestFoot, HoverTop, HoverFoot, PressTop, PressFoot)); break;
            case ButtonKind.Danger:
                Box(canvas, rect, solid, Blend(state, Theme.DangerTop, Theme.DangerFoot, DangerHoverTop, DangerHoverFoot, DangerPressTop, DangerPressFoot));
                break;
            case ButtonKind.Icon:
                // HoverTop is passed for both ends, so the gradient turns into one flat colour at
                // full hover. The extra mixing below replaces the general disabled colour with
                // this kind's own two: at Disabled = 1 only those remain.
                var (iconTop, iconBottom) = Blend(state, Theme.Dark3Top, Theme.Dark3Bottom, HoverTop, HoverTop, Theme.Hex("23273B"), Theme.Hex("1F2338"));
                canvas.Fill(rect, Shapes.Down(rect, Theme.Mix(iconTop, Theme.Hex("1C1F31"), state.Disabled), Theme.Mix(iconBottom, Theme.Hex("191C2E"), state.Disabled)), Theme.Corner);
                TopEdge(canvas, rect, solid);
                break;
            case ButtonKind.Quiet:
                // The highlight fades as the press grows and is gone at full press, where the
                // sinking and the darker label show the state.
                if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.08f * state.Hover * (1 - state.Press)), Theme.Corner);
                canvas.Outline(rect, Theme.Bone.Alpha(.24f - .12f * state.Disabled), 1.5f, Theme.Corner);
                break;
            case ButtonKind.Bare:
                // Also widens the focus line drawn after the switch, so that it surrounds the
                // whole highlight.
                rect.Inflate(Bleed, 0);
                if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.07f * state.Hover), Theme.Corner);
                break;
        }
        FocusLine(canvas, rect);
    }

    private static void Box(SKCanvas canvas, SKRect rect, float solid, (SKColor Top, SKColor Foot) fill)
    {
        if (solid > 0) Shadow.Raised.Draw(canvas, rect);
        canvas.Fill(rect, Shapes.Down(rect, fill.Top, fill.Foot), Theme.Corner);
        TopEdge(canvas, rect, solid);
    }

    private static (SKColor, SKColor) Blend(
        ControlVisualState state, SKColor top, SKColor bottom, SKColor hoverTop, SKColor hoverBottom, SKColor pressTop, SKColor pressBottom)
    {
        // Later mixes win over earlier ones: a full press hides the hover colour, and a fully
        // disabled button has the same colour at the top and foot, whatever else its state is.
        SKColor One(SKColor rest, SKColor hover, SKColor press) =>
            Theme.Mix(Theme.Mix(Theme.Mix(rest, hover, state.Hover), press, state.Press), Theme.Disabled, state.Disabled);
        return (One(top, hoverTop, pressTop), One(bottom, hoverBottom, pressBottom));
    }
}

/// <summary>The look of tabs, rows, cards and pictures that can be selected. The selected one has a light background.</summary>
public sealed class ChoiceFace : ControlFace
{
    public enum Form { Tab, Row, Card, Picture, Option }

    public Form Shape { get; set { field = value; Repaint(); } }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        Colour();
        switch (Shape)
        {
            case Form.Tab:
                Sink(canvas, rect);
                // A tab that is chosen, even partly, shows no hover highlight. The other forms
                // paint the highlight first and the chosen look over it.
                if (state.On > 0)
                    using (var plate = Shapes.LeanBox(rect))
                        canvas.Fill(plate, Shapes.Down(rect, Theme.ChosenTop.Alpha(state.On), Theme.ChosenFoot.Alpha(state.On)));
                else if (state.Hover > 0)
                    using (var plate = Shapes.LeanBox(rect))
                        canvas.Fill(plate, Theme.Bone.Alpha(.07f * state.Hover));
                break;
            case Form.Row:
            case Form.Option:
                // Rows and options differ only in this ground colour. Neither calls Sink, so they
                // stay in place when pressed.
                canvas.Fill(rect, Shape == Form.Option ? Theme.Well : Theme.Dark2.Alpha(.94f), Theme.Corner);
                if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.06f * state.Hover), Theme.Corner);
                if (state.On > 0) canvas.Fill(rect, Shapes.Down(rect, Theme.ChosenTop.Alpha(state.On), Theme.ChosenFoot.Alpha(state.On)), Theme.Corner);
                break;
            case Form.Card:
                Sink(canvas, rect);
                SurfaceGraphic.Paint(canvas, rect, Surface.Panel);
                if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.05f * state.Hover), Theme.PanelCorner);
                if (state.On > 0) canvas.Fill(rect, Shapes.Down(rect, Theme.ChosenTop.Alpha(state.On), Theme.ChosenFoot.Alpha(state.On)), Theme.PanelCorner);
                break;
            case Form.Picture:
                Sink(canvas, rect);
                SurfaceGraphic.Paint(canvas, rect, Surface.Panel);
                if (state.Hover > 0) canvas.Fill(rect, Theme.Bone.Alpha(.05f * state.Hover), Theme.PanelCorner);
                // A chosen picture gets a frame 2 units outside its edge instead of the light fill
                // that cards get, which would lie over its surface.
                if (state.On > 0) canvas.Outline(new SKRect(rect.Left - 2, rect.Top - 2, rect.Right + 2, rect.Bottom + 2), Theme.Bone.Alpha(state.On), 2, Theme.PanelCorner + 1);
                break;
        }
        FocusLine(canvas, rect, Shape is Form.Card or Form.Picture ? Theme.PanelCorner : Theme.Corner);
    }
}

/// <summary>The look of an on/off switch: a slanted groove with a slanted knob.</summary>
public sealed class SwitchFace : ControlFace
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        // The switch has a fixed size of 56 by 32 and is centred in the element, however large
        // that is. The focus line follows this box and not the element.
        var box = Shapes.At(rect.MidX - 28, rect.MidY - 16, 56, 32);
        using (var groove = Shapes.LeanBox(box, 4))
        {
            canvas.Fill(groove, Theme.Mix(Theme.Groove, Theme.Mix(Theme.Bone, Theme.Disabled, state.Disabled), state.On));
            if (state.On < 1) canvas.Stroke(groove, Theme.Bone.Alpha((.2f + .16f * state.Hover) * (1 - state.On)), 1.5f);
        }
        // The knob is 20 wide and travels 26 units: from 5 to 25 when off, and from 31 to 51 when
        // on, which leaves 5 units free at either end.
        var knob = Shapes.At(box.Left + 5 + state.On * 26, box.Top + 4, 20, 24);
        using var shape = Shapes.LeanBox(knob);
        canvas.Fill(shape, Theme.Mix(Theme.Mix(Theme.Hex("6C7399"), Theme.Hex("8E95BC"), state.Hover), Theme.OnBone, state.On));
        FocusLine(canvas, box, 8);
    }
}

public sealed class SliderFace : ControlFace
{
    public const float KnobWidth = 16, KnobHeight = 28;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var slider = Get<Slider>()!;
        var state = State;
        // Inset keeps the knob's middle away from both ends. With a width of 200, an inset of 10
        // and a value of .25, x is 10 + .25 * 180 = 55, so the bar gets 55 / 200 = .275 and its
        // filled part ends under the knob. Math.Max avoids dividing by a width of 0.
        var x = slider.Inset + slider.Normalized * (rect.Width - slider.Inset * 2);
        var line = new SKRect(0, rect.MidY - 3, rect.Width, rect.MidY + 3);
        BarArt.Paint(canvas, line, x / Math.Max(1, rect.Width), Theme.Mix(Theme.Bone, Theme.Bone3, state.Disabled));
        var knob = Shapes.At(x - KnobWidth / 2, rect.MidY - KnobHeight / 2, KnobWidth, KnobHeight);
        Shadow.Raised.Draw(canvas, knob);
        using var shape = Shapes.LeanBox(knob);
        canvas.Fill(shape, Theme.Mix(Theme.Mix(Theme.Bone, SKColors.White, state.Hover), Theme.Bone3, state.Disabled));
        FocusLine(canvas, knob);
    }
}

public sealed class ScrollbarFace : ControlFace
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var bar = Get<Scrollbar>()!;
        // A size of 1 or more means that everything fits, so there is nothing to scroll and
        // nothing is drawn.
        if (bar.Size >= 1) return;
        var upright = bar.Axis == Axis.Vertical;
        var length = upright ? rect.Height : rect.Width;
        // The handle is at least 40 long, so that it can still be grabbed in long lists. An
        // upright bar counts from the bottom: with a length of 400 and a size of .25 the handle is
        // 100 long and starts at 300 for value 0 and at 0 for value 1.
        var handle = Math.Max(40, length * bar.Size);
        var at = (upright ? 1 - bar.Value : bar.Value) * (length - handle);
        var line = upright ? new SKRect(rect.MidX - 2, 0, rect.MidX + 2, length) : new SKRect(0, rect.MidY - 2, length, rect.MidY + 2);
        canvas.Fill(line, Theme.Bone.Alpha(.1f), 2);
        var colour = Theme.Mix(Theme.Bone2, Theme.Bone, State.Hover);
        canvas.Fill(upright ? new SKRect(line.Left, at, line.Right, at + handle) : new SKRect(at, line.Top, at + handle, line.Bottom), colour, 2);
    }
}

public sealed class InputFace : ControlFace
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var state = State;
        canvas.Fill(rect, Theme.Dark0.Alpha(.6f), Theme.Corner);
        // Focus brightens this outline instead of adding a focus line. With full hover and focus
        // the alpha adds up to .84 and so stays below 1.
        canvas.Outline(rect, Theme.Bone.Alpha(.24f + .2f * state.Hover + .4f * state.Focus), 1.5f, Theme.Corner);
    }
}

/// <summary>
/// The look of a column heading: only text, which is brighter while it is
/// selected, and has a short line below it while the pointer is over it.
/// </summary>
public sealed class HeadFace : ControlFace
{
    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        Colour();
        // The line is 1 unit high and at most 60 wide, and disappears once the heading is fully
        // selected.
        if (State.Hover > 0 && State.On < 1) canvas.Fill(new SKRect(0, rect.Bottom - 3, Math.Min(rect.Width, 60), rect.Bottom - 2), Theme.Bone.Alpha(.4f * State.Hover));
        FocusLine(canvas, rect);
    }
}

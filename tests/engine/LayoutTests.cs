/*
 * Tests how the engine places, measures and paints nodes: rows and columns, the scaled canvas,
 * recycled list rows, text and incremental drawing. xUnit makes a new instance for each test case,
 * so each has its own World and a Screen node with a canvas. A test changes nodes, runs a frame or
 * rebuilds the layout where places have to settle, and then checks places, text or pixels. Tests
 * on the demo interface destroy the Screen node first, so that the demo stands alone.
 */
using System.Numerics;
using Engine;
using SkiaSharp;

namespace Tests;

public class LayoutTests : IDisposable
{
    private readonly World _world = new();
    private readonly Node _screen;

    public LayoutTests()
    {
        _screen = new Node("Screen", null);
        _screen.Add<Canvas>();
    }

    public void Dispose() => _world.Dispose();

    private static Node Box(Node parent, float width, float height)
    {
        var box = new Node("Box", parent);
        box.Rect.Size = new(width, height);
        return box;
    }

    [Fact]
    public void A_row_shares_what_is_left_and_hidden_children_give_their_place_away()
    {
        var row = Box(_screen, 400, 50);
        row.Add<HorizontalGroup>().Spacing = 10;
        var boxes = new[] { Box(row, 50, 20), Box(row, 50, 20), Box(row, 50, 20) };
        boxes[1].Add<LayoutElement>().FlexibleWidth = 1;
        // The flexible box gets what the fixed ones and the gaps leave: 400 - 50 - 50 - 2 * 10 =
        // 280.
        Assert.Equal("0+50 60+280 350+50", Places());
        boxes[0].SetActive(false);
        // One gap goes with the hidden box: 400 - 50 - 10 = 340.
        Assert.Equal("0+340 350+50", Places());
        boxes[2].Add<LayoutElement>().IgnoreLayout = true;
        // An ignored child keeps the place it is given here, and the one box left in the layout
        // fills all 400 units.
        boxes[2].Rect.TopLeft(5, 5, 7, 7);
        Assert.Equal("0+400 5+7", Places());

        // If no child is flexible, a child with a minimum width shrinks.
        boxes[1].GetOrAdd<LayoutElement>().FlexibleWidth = 0;
        boxes[1].GetOrAdd<LayoutElement>().MinWidth = 20;
        // The box may shrink down to 20, but stops at the 30 that the row has.
        row.Rect.Width = 30;
        Assert.Equal("0+30 5+7", Places());

        string Places()
        {
            // Rebuild lays the row out at once, without a frame. Hidden boxes are left out, and
            // the others are written as left+width in whole units.
            row.Rect.Rebuild();
            return string.Join(" ", boxes.Where(box => box.Active)
                .Select(box => $"{box.Rect.PlaceInParent.Left:0}+{box.Rect.PlaceInParent.Width:0}"));
        }
    }

    private sealed class Neighbour : Component
    {
        public Node Of = null!;
        /// <summary>
        /// Reads the other node's place in the late phase, so it is right only if the layout
        /// already includes this frame's changes by then.
        /// </summary>
        protected internal override void OnLateFrame() => Node.Rect.TopLeft(Of.Rect.PlaceInParent.Right, 0, 10, 10);
    }

    [Fact]
    public void What_stands_beside_something_moves_with_it_in_the_same_frame()
    {
        var row = Box(_screen, 400, 50);
        row.Add<HorizontalGroup>();
        var (first, last) = (Box(row, 50, 20), Box(row, 50, 20));
        var neighbour = Box(_screen, 10, 10);
        neighbour.Add<Neighbour>().Of = last;
        _world.Frame();
        first.Rect.Width = 80;
        _world.Frame();
        // 80 + 50, where the first frame gave 50 + 50: a single frame after the change is enough.
        Assert.Equal(130, neighbour.Rect.PlaceInParent.Left);
    }

    [Fact]
    public void A_column_grows_with_the_text_in_it()
    {
        var column = new Node("Column", _screen);
        column.Rect.TopLeft(0, 0, 200, 0);
        var group = column.Add<VerticalGroup>();
        group.FitHeight = true;
        group.Padding = 10;
        var label = new Node("Text", column).Add<Label>();
        label.Wrap = true;
        label.Style = new TextStyle(17, 20);
        label.Text = "short";
        _world.Frame();
        // One line of 20 plus the padding of 10 above and below.
        Assert.Equal(40, column.Rect.Height);
        label.Text = "a text that certainly needs more than one line in so narrow a column";
        _world.Frame();
        // Three to five lines of 20 plus the padding; a range, because the number of lines depends
        // on the widths in the font.
        Assert.InRange(column.Rect.Height, 80, 120);
        Assert.False(label.Truncated);
    }

    /// <summary>Whatever the window's shape, the canvas has room for 1280 by 720 units.</summary>
    [Theory]
    [InlineData(1920, 1080, 1280, 720)]
    [InlineData(2560, 1080, 1707, 720)]
    [InlineData(1024, 768, 1280, 960)]
    [InlineData(960, 540, 1280, 720)]
    public void The_canvas_stretches_with_the_window(int width, int height, float unitsWide, float unitsHigh)
    {
        // The scale is the smaller of width / 1280 and height / 720, and the other side gets more
        // units. For 2560 by 1080 it is min(2, 1.5) = 1.5, which gives 1707 by 720; for 1024 by
        // 768 it is 0.8, which gives 1280 by 960.
        _world.Resize(width, height);
        var size = _screen.Get<Canvas>()!.Size;
        Assert.Equal((unitsWide, unitsHigh), (MathF.Round(size.X), MathF.Round(size.Y)));
        var corner = new Node("Corner", _screen);
        corner.Rect.TopRight(0, 0, 10, 10);
        Span<Vector2> corners = stackalloc Vector2[4];
        corner.Rect.GetCorners(corners);
        // Corners come in window pixels with y growing upwards, so the top right one, at index 2,
        // is at (width, height).
        Assert.Equal(new Vector2(width, height), corners[2], (a, b) => Vector2.Distance(a, b) < 0.01f);
    }

    [Fact]
    public void A_long_list_has_only_the_rows_that_are_seen()
    {
        var view = new Node("View", _screen).Add<ScrollView>();
        view.Node.Rect.TopLeft(0, 0, 300, 400);
        var made = 0;
        var template = new Template<Label>(parent =>
        {
            made++;
            return new Node("Row", parent).Add<Label>();
        });
        var list = new RecyclingList<int, Label>(view, template, 32, (row, item, _) => row.Text = $"{item}");
        list.SetItems(Enumerable.Range(0, 500));
        _world.Frame();
        // A view of 400 holds 12.5 rows of 32, so 13 are in sight at the start and at most 14 at
        // any offset.
        Assert.InRange(made, 10, 14);
        for (var i = 0; i < 200; i++)
        {
            // 200 steps of 90 make 18000 units, more than the 16000 of the whole list, so the end
            // is reached too. As hardly any new labels may be made, the rows have to be recycled.
            view.Offset += new Vector2(0, 90);
            _world.Frame();
        }
        Assert.InRange(made, 10, 16);
        // The nodes are in the order of the rows, because keyboard navigation follows the order of nodes.
        Assert.Equal(list.Rows.Keys.Order(), list.Rows.OrderBy(row => row.Value.Node.Index).Select(row => row.Key));
        list.ScrollTo(499);
        // No frame runs between ScrollTo and this check, so the row has to be there when the call
        // returns.
        Assert.Equal("499", list.Rows[499].Text);
        list.RemoveItemsFrom(10, 490);
        Assert.Equal(Enumerable.Range(0, 10), list.Rows.Keys.Order());
        // Item 0 moves to row 1, so rows that are already on show have to be filled again.
        list.AddItemsAt(0, [77]);
        Assert.Equal("77", list.Rows[0].Text);
        Assert.Equal("0", list.Rows[1].Text);
    }

    [Theory]
    [InlineData("-5", "−5")]
    [InlineData("<b>-$5</b> (-0.5%)", "<b>−$5</b> (−0.5%)")]
    [InlineData("- 2026-12-24, K-9", "- 2026-12-24, K-9")]
    public void A_number_below_nothing_has_a_minus_sign(string text, string shown)
    {
        // The width tells a hyphen from a minus sign wherever the font gives them different
        // widths. Hyphens before a space, in dates and in codes such as K-9 have to stay.
        Assert.Equal(Wide(shown), Wide(text));

        float Wide(string of)
        {
            var label = new Node("Number", _screen).Add<Label>();
            label.Text = of;
            return label.PreferredWidth;
        }
    }

    [Fact]
    public void Text_that_players_typed_is_never_read_as_markup()
    {
        var label = new Node("Name", _screen).Add<Label>();
        label.Text = "<size=99>x</size>";
        Assert.Equal("x", label.VisibleText);
        // Switching to plain must discard what was worked out from the markup: all 17 characters
        // now count for the text and the width.
        label.Plain = true;
        Assert.Equal("<size=99>x</size>", label.VisibleText);
        Assert.True(label.PreferredWidth > 100);
    }

    [Theory]
    [InlineData("A name", false)]
    [InlineData("A name a bit too long", false)]
    [InlineData("A name that is much too long for its box", true)]
    public void Long_text_narrows_before_it_is_cut(string text, bool cut)
    {
        var label = new Node("Name", _screen).Add<Label>();
        label.Node.Rect.TopLeft(0, 0, 150, 24);
        label.Text = text;
        Assert.Equal(cut, label.Truncated);
    }

    [Theory]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", true, false, false)]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", true, true, true)]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", false, false, true)]
    [InlineData("Charlotte Li", "C. Li", true, false, false)]
    [InlineData("Granite GP", "G. GP", true, false, true)]
    public void The_first_words_of_a_name_become_initials_before_it_is_cut(string name, string room, bool plain, bool keepsWords, bool cut)
    {
        var label = new Node("Name", _screen).Add<Label>();
        // The short form is set just to measure it, so the box is exactly as wide as the name with
        // initials. The full name then fits only if the label shortens it, which is expected for
        // plain text without KeepsWords, but not for Granite GP.
        label.Text = room;
        label.Node.Rect.TopLeft(0, 0, label.PreferredWidth, 24);
        (label.Text, label.Plain, label.KeepsWords) = (name, plain, keepsWords);
        Assert.Equal(cut, label.Truncated);
        Assert.Equal(name, label.Text);
    }

    [Theory]
    [InlineData(.95f, false)]
    [InlineData(.5f, true)]
    public void A_word_is_set_narrower_before_it_is_broken(float room, bool broken)
    {
        var label = new Node("Order", _screen).Add<Label>();
        label.Text = "Overtaking";
        // Measured before wrapping is on. At 95 percent the word is squeezed into one line, at 50
        // percent it is broken, and the height of 80 leaves room for further lines, so nothing is
        // cut.
        label.Node.Rect.TopLeft(0, 0, label.PreferredWidth * room, 80);
        label.Wrap = true;
        Assert.Equal(broken, label.BreaksWords);
        Assert.False(label.Truncated);
    }

    [Fact]
    public void Links_are_found_under_the_pointer()
    {
        var label = new Node("Text", _screen).Add<Label>();
        label.Node.Rect.TopLeft(0, 0, 400, 23);
        label.Text = "Read the <link=\"terms\">terms</link> first";
        // The link starts where the words before it end, so 5 units to either side tell the two
        // apart. Y counts from the bottom of the canvas, which is 720 high: the label covers 697
        // to 720.
        var before = Fonts.Measure("Read the ", label.Style);
        Assert.Null(label.LinkAt(new(before - 5, 710)));
        Assert.Equal("terms", label.LinkAt(new(before + 5, 710)));
    }

    [Fact]
    public void A_unit_stays_on_the_line_of_its_number()
    {
        var label = new Node("Text", _screen).Add<Label>();
        label.Node.Rect.TopLeft(0, 0, Fonts.Measure("Pit stops 0.2", label.Style) + 2, 46);
        label.Wrap = true;
        label.Text = "Pit stops <link=\"time\">0.2 s</link>";
        // The first line has room for the number but not for its unit. Breaking at the last space
        // would leave 0.2 here; instead the whole link has to move to the second line, which
        // covers 674 to 697.
        Assert.Null(label.LinkAt(new(Fonts.Measure("Pit stops ", label.Style) + 5, 710)));
        Assert.Equal("time", label.LinkAt(new(5, 687)));
    }

    [Fact]
    public void An_unchanged_interface_costs_no_memory_and_no_repaint()
    {
        _screen.Destroy();
        var demo = Demo.Build();
        _world.MovePointer(1100, 690);
        _world.RunFrames(100);
        var picture = _world.Canvases.Picture;
        // The .NET runtime may allocate some memory while it optimises code, so it is enough if one of five runs allocates none.
        Assert.Contains(0, Enumerable.Range(0, 5).Select(_ => CostOfFrames()));
        Assert.Equal(picture, _world.Canvases.Picture);

        long CostOfFrames()
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            for (var i = 0; i < 1000; i++)
            {
                // These repeat values that are already set, which must not mark anything as
                // changed.
                demo.Tabs[0].On = true;
                demo.Slider.Value = 0;
                demo.Root.Rect.Position = default;
                _world.Frame();
            }
            return GC.GetAllocatedBytesForCurrentThread() - before;
        }
    }

    [Fact]
    public void The_same_interface_gives_the_same_picture()
    {
        _screen.Destroy();
        Demo.Build();
        _world.RunFrames(10);
        using var one = _world.Picture();
        using var two = _world.Picture();
        using var first = SKBitmap.FromImage(one);
        using var second = SKBitmap.FromImage(two);
        Assert.True(first.Bytes.AsSpan().SequenceEqual(second.Bytes));
        // Two empty pictures would be equal too, so this looks for the panel's colour. The point
        // lies below the panel's top at 88 and above its content, which starts at 112 after the
        // padding of 24.
        Assert.Equal(new SKColor(0xFF181B29), first.GetPixel(100, 100));
    }

    [Fact]
    public void Drawing_only_what_changed_gives_the_same_picture()
    {
        _screen.Destroy();
        var demo = Demo.Build();
        var info = new SKImageInfo(1280, 720, SKColorType.Rgba8888, SKAlphaType.Premul);
        // One surface receives just the updates, the other is cleared and drawn in full after each
        // change. Both have the same format, so their bytes can be compared in pairs.
        using var kept = SKSurface.Create(info);
        using var whole = SKSurface.Create(info);
        var damage = new Damage();
        var shown = new Node("Shown", demo.Root).Add<Image>();
        shown.Node.Rect.TopLeft(700, 300, 80, 80);
        var group = shown.Node.Add<CanvasGroup>();
        // The changes build on each other, so their order counts: the panel is hidden before it is
        // shown again, and the image is destroyed after its last use.
        Action[] changes =
        [
            () => demo.Button.Node.Rect.Shift = new(-40, 12), () => group.Alpha = 0.5f, () => shown.Node.MoveToBack(),
            () => shown.Node.MoveToFront(), () => demo.List.Offset = new(0, 130), () => demo.Tabs[1].On = true,
            () => shown.Node.Rect.Rotation = 30, () => demo.Root.Find("Panel")!.SetActive(false), () => shown.Color = SKColors.Red,
            () => demo.Root.Find("Panel")!.SetActive(true), () => shown.Node.Destroy(), () => _world.MovePointer(1100, 690),
        ];
        _world.Frame();
        _world.Update(kept.Canvas, damage);
        foreach (var change in changes)
        {
            change();
            for (var i = 0; i < 6; i++)
            {
                _world.Frame();
                _world.Update(kept.Canvas, damage);
            }
            whole.Canvas.Clear();
            _world.Draw(whole.Canvas);
            using var a = kept.PeekPixels();
            using var b = whole.PeekPixels();
            var now = a.GetPixelSpan();
            var right = b.GetPixelSpan();
            var worst = 0;
            // Finds the largest difference in a colour byte; the check below lets small ones pass.
            for (var i = 0; i < now.Length; i++) worst = Math.Max(worst, Math.Abs(now[i] - right[i]));
            Assert.True(worst < 40, $"change {Array.IndexOf(changes, change)} leaves {worst} behind");
        }
        Assert.False(_world.Update(kept.Canvas, damage));
    }

    [Fact]
    public void A_held_picture_stands_still_but_a_window_of_another_size_gets_one()
    {
        using var surface = SKSurface.Create(new SKImageInfo(1280, 720, SKColorType.Rgba8888, SKAlphaType.Premul));
        var damage = new Damage();
        var image = new Node("Image", _screen).Add<Image>();
        image.Node.Rect.TopLeft(0, 0, 80, 80);
        _world.Frame();
        Assert.True(_world.Update(surface.Canvas, damage));

        _world.HoldPicture();
        image.Color = SKColors.Red;
        _world.Frame();
        Assert.False(_world.Update(surface.Canvas, damage));

        // After a reset the damage is like that of a window without content, which has to be drawn
        // even while the picture is held.
        damage.Reset();
        Assert.True(_world.Update(surface.Canvas, damage));
    }
}

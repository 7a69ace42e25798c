/*
 * Checks the UI engine by building small node trees and asking them for positions, sizes, hit
 * links or pixels. The test framework creates a new instance for each test case, so each has its
 * own world and screen. The world's field initialiser runs before the constructor body, so the
 * world exists when the first node is created, although nodes are never handed a reference to it.
 * Some tests ask a label or rectangle directly, others first call RunFrame so that layout and
 * component callbacks run. The drawing tests at the end mostly replace the empty screen with the
 * demo screen.
 */
using System.Numerics;
using Engine;
using SkiaSharp;

namespace Tests;

public class UILayoutTests : IDisposable
{
    private readonly World _world = new();
    private readonly Node _screen;

    public UILayoutTests()
    {
        _screen = new Node("Screen", null);
        _screen.Add<Canvas>();
    }

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// Sets only the size. The position is left to the parent's layout group or to a later
    /// PlaceTopLeft.
    /// </summary>
    private static Node CreateBox(Node parent, float width, float height)
    {
        var box = new Node("Box", parent);
        box.Rect.Size = new(width, height);
        return box;
    }

    [Fact]
    public void Visible_children_share_the_free_space_of_a_row_and_hidden_ones_take_none()
    {
        var row = CreateBox(_screen, 400, 50);
        row.Add<HorizontalGroup>().Spacing = 10;
        var boxes = new[] { CreateBox(row, 50, 20), CreateBox(row, 50, 20), CreateBox(row, 50, 20) };
        boxes[1].Add<LayoutElement>().FlexibleWidth = 1;
        // The two fixed boxes take 100 of the 400 units and the two gaps 20, so the flexible box
        // in the middle gets 280 and the last one starts at 60 + 280 + 10 = 350.
        Assert.Equal("0+50 60+280 350+50", GetPositions());
        boxes[0].SetActive(false);
        // Without the first box one gap goes as well: 400 - 50 - 10 = 340.
        Assert.Equal("0+340 350+50", GetPositions());
        boxes[2].Add<LayoutElement>().ShouldIgnoreLayout = true;
        // A box that ignores the layout keeps the place it is given here. The row then has a
        // single child, which gets all 400 units without any gap.
        boxes[2].Rect.PlaceTopLeft(5, 5, 7, 7);
        Assert.Equal("0+400 5+7", GetPositions());

        // If the row is too narrow and has no flexible child, children
        // with a minimum width shrink, but not below that width.
        boxes[1].GetOrAdd<LayoutElement>().FlexibleWidth = 0;
        boxes[1].GetOrAdd<LayoutElement>().MinWidth = 20;
        // 30 lies between the minimum width of 20 and the 50 the box was created with, so the box
        // has to end at exactly the row's width.
        row.Rect.Width = 30;
        Assert.Equal("0+30 5+7", GetPositions());

        string GetPositions()
        {
            // Updates the layout of the row directly, so this test needs no frame. Hidden boxes
            // are left out of the text below, because their old areas say nothing about the
            // layout.
            row.Rect.UpdateLayout();
            return string.Join(" ", boxes.Where(box => box.Active)
                .Select(box => $"{box.Rect.AreaInParent.Left:0}+{box.Rect.AreaInParent.Width:0}"));
        }
    }

    private sealed class NodeFollower : Component
    {
        /// <summary>
        /// Has to be set before the first frame, because OnLateFrame uses it without a check.
        /// </summary>
        public Node Target = null!;

        protected internal override void OnLateFrame() =>
            Node.Rect.PlaceTopLeft(Target.Rect.AreaInParent.Right, 0, 10, 10);
    }

    [Fact]
    public void An_element_beside_another_one_moves_with_it_in_the_same_frame()
    {
        var row = CreateBox(_screen, 400, 50);
        row.Add<HorizontalGroup>();
        var first = CreateBox(row, 50, 20);
        var last = CreateBox(row, 50, 20);
        var boxBesideTarget = CreateBox(_screen, 10, 10);
        boxBesideTarget.Add<NodeFollower>().Target = last;
        // The first frame settles the follower at 50 + 50 = 100. Only then does the change below
        // show whether one single frame is enough to move it.
        _world.RunFrame();
        first.Rect.Width = 80;
        _world.RunFrame();
        // 80 + 50 = 130. A follower that read the row before its new layout would still be at 100.
        Assert.Equal(130, boxBesideTarget.Rect.AreaInParent.Left);
    }

    [Fact]
    public void A_column_grows_with_the_text_in_it()
    {
        var column = new Node("Column", _screen);
        // The height starts at zero, so whatever is measured later comes from the group fitting
        // itself to its content.
        column.Rect.PlaceTopLeft(0, 0, 200, 0);
        var group = column.Add<VerticalGroup>();
        group.ShouldFitContentHeight = true;
        group.Padding = 10;
        var label = new Node("Text", column).Add<Label>();
        label.Wrap = true;
        label.Style = new TextStyle(17, 20);
        label.Text = "short";
        _world.RunFrame();
        // The padding of 10 above and below leaves 20 units for the single line.
        Assert.Equal(40, column.Rect.Height);
        label.Text = "a text that certainly needs more than one line in so narrow a column";
        _world.RunFrame();
        // Less the padding, this allows 60 to 100 units, which is three to five lines of 20. The
        // exact number depends on where the measured text wraps.
        Assert.InRange(column.Rect.Height, 80, 120);
        Assert.False(label.IsTruncated);
    }

    /// <summary>Whatever the window's shape, the canvas has room for 1280 by 720 units.</summary>
    [Theory]
    [InlineData(1920, 1080, 1280, 720)]
    [InlineData(2560, 1080, 1707, 720)]
    [InlineData(1024, 768, 1280, 960)]
    [InlineData(960, 540, 1280, 720)]
    public void The_canvas_has_room_for_1280_by_720_units_in_any_window(int width, int height, float canvasWidth,
        float canvasHeight)
    {
        _world.Resize(width, height);
        var size = _screen.Get<Canvas>()!.Size;
        // The smaller of the two ratios decides the scale. For 2560 by 1080 these are 2 and 1.5,
        // so the canvas is 2560 / 1.5 = 1706.67 wide, hence the rounding, and 720 high. For 1024
        // by 768 the ratio 0.8 gives 1280 by 960.
        Assert.Equal((canvasWidth, canvasHeight), (MathF.Round(size.X), MathF.Round(size.Y)));
        var corner = new Node("Corner", _screen);
        corner.Rect.PlaceTopRight(0, 0, 10, 10);
        Span<Vector2> corners = stackalloc Vector2[4];
        corner.Rect.GetCorners(corners);
        // GetCorners answers in window pixels with y growing upwards, so the outer corner of a box
        // at the top right is the window's full width and height. The tolerance absorbs the
        // rounding of the scale.
        Assert.Equal(new Vector2(width, height), corners[2], (a, b) => Vector2.Distance(a, b) < 0.01f);
    }

    [Fact]
    public void A_long_list_creates_only_the_rows_that_are_visible()
    {
        var view = new Node("View", _screen).Add<ScrollView>();
        view.Node.Rect.PlaceTopLeft(0, 0, 300, 400);
        var createdRowCount = 0;
        var template = new ComponentFactory<Label>(parent =>
        {
            // Counts created rows only. A row that is reused for another item doesn't come through
            // here.
            createdRowCount++;
            return new Node("Row", parent).Add<Label>();
        });
        var list = new RecyclingList<int, Label>(view, template, 32, (row, item, _) => row.Text = $"{item}");
        list.SetItems(Enumerable.Range(0, 500));
        _world.RunFrame();
        // 400 / 32 = 12.5 rows fit into the view, far fewer than the 500 items.
        Assert.InRange(createdRowCount, 10, 14);
        for (var i = 0; i < 200; i++)
        {
            // 200 steps of 90 are 18000 units, more than the 500 rows of 32 take up (16000), so
            // the scrolling covers the whole list. Each step skips almost three rows, which have
            // to be reused within one frame.
            view.Offset += new Vector2(0, 90);
            _world.RunFrame();
        }
        Assert.InRange(createdRowCount, 10, 16);
        // The nodes are in the order of the rows, because keyboard navigation follows the order of nodes.
        Assert.Equal(list.Rows.Keys.Order(), list.Rows.OrderBy(row => row.Value.Node.Index).Select(row => row.Key));
        list.ScrollTo(499);
        // Read without running a frame, so ScrollTo and the edits below must bring the rows up to
        // date by themselves.
        Assert.Equal("499", list.Rows[499].Text);
        list.RemoveItemsFrom(10, 490);
        // The ten remaining rows need 320 of 400 units, so all of them are visible, even though
        // the list had been scrolled to its end.
        Assert.Equal(Enumerable.Range(0, 10), list.Rows.Keys.Order());
        list.AddItemsAt(0, [77]);
        // The keys of Rows are positions and not items: the new item 77 is at 0, and item 0 has
        // moved to 1.
        Assert.Equal("77", list.Rows[0].Text);
        Assert.Equal("0", list.Rows[1].Text);
    }

    [Theory]
    [InlineData("-5", "−5")]
    [InlineData("<b>-$5</b> (-0.5%)", "<b>−$5</b> (−0.5%)")]
    [InlineData("- 2026-12-24, K-9", "- 2026-12-24, K-9")]
    public void Negative_numbers_are_shown_with_a_real_minus_sign(string text, string expectedText)
    {
        // Compares widths, because the label's text itself doesn't tell which sign is drawn. A
        // hyphen that was left in place would measure differently from the minus sign in the
        // expected text.
        Assert.Equal(MeasureWidth(expectedText), MeasureWidth(text));

        float MeasureWidth(string of)
        {
            var label = new Node("Number", _screen).Add<Label>();
            label.Text = of;
            return label.PreferredWidth;
        }
    }

    [Fact]
    public void Text_typed_by_players_is_never_read_as_markup()
    {
        var label = new Node("Name", _screen).Add<Label>();
        label.Text = "<size=99>x</size>";
        Assert.Equal("x", label.VisibleText);
        // Switched after the text was set, so the label has to interpret the same text anew. All
        // 17 characters are then visible, which makes it much wider than the single x.
        label.IsPlainText = true;
        Assert.Equal("<size=99>x</size>", label.VisibleText);
        Assert.True(label.PreferredWidth > 100);
    }

    [Theory]
    [InlineData("A name", false)]
    [InlineData("A name a bit too long", false)]
    [InlineData("A name that is much too long for its box", true)]
    public void A_long_text_becomes_narrower_before_it_is_cut_off(string text, bool isCutOff)
    {
        var label = new Node("Name", _screen).Add<Label>();
        label.Node.Rect.PlaceTopLeft(0, 0, 150, 24);
        label.Text = text;
        Assert.Equal(isCutOff, label.IsTruncated);
    }

    /// <summary>
    /// The box is only as wide as the abbreviated name, so a name that stays whole is cut off. That
    /// is expected if abbreviations are to be avoided, if the text may contain markup, and for
    /// "Granite GP", which isn't shortened although "Charlotte Li" is.
    /// </summary>
    [Theory]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", true, false, false)]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", true, true, true)]
    [InlineData("Secondarily de la Breakfast", "S. de la Breakfast", false, false, true)]
    [InlineData("Charlotte Li", "C. Li", true, false, false)]
    [InlineData("Granite GP", "G. GP", true, false, true)]
    public void The_first_words_of_a_long_name_become_initials_before_the_name_is_cut_off(string name,
        string fittingText, bool isPlainText, bool shouldKeepWords, bool isCutOff)
    {
        var label = new Node("Name", _screen).Add<Label>();
        // The label measures the short form itself, so the width suits its own font and style.
        label.Text = fittingText;
        label.Node.Rect.PlaceTopLeft(0, 0, label.PreferredWidth, 24);
        label.Text = name;
        label.IsPlainText = isPlainText;
        label.ShouldAvoidAbbreviations = shouldKeepWords;
        Assert.Equal(isCutOff, label.IsTruncated);
        // Shortening affects only what is shown; the text that was set stays complete.
        Assert.Equal(name, label.Text);
    }

    [Theory]
    [InlineData(.95f, false)]
    [InlineData(.5f, true)]
    public void A_long_word_becomes_narrower_before_it_is_broken(float availableWidthShare, bool isBroken)
    {
        var label = new Node("Order", _screen).Add<Label>();
        label.Text = "Overtaking";
        // At 95 % of its width the word can still be squeezed into one line; at 50 % it has to be
        // split. The height of 80 leaves room for further lines, so nothing is truncated in either
        // case.
        label.Node.Rect.PlaceTopLeft(0, 0, label.PreferredWidth * availableWidthShare, 80);
        label.Wrap = true;
        Assert.Equal(isBroken, label.HasSplitWord);
        Assert.False(label.IsTruncated);
    }

    [Fact]
    public void Each_line_that_is_too_long_is_truncated_separately()
    {
        var label = new Node("Text", _screen).Add<Label>();
        label.Node.Rect.PlaceTopLeft(0, 0, 100, 46);
        label.Text =
            "<b>A first line that is</b> <b>much too</b> <b>long</b>\n<link=\"terms\">A link that is much too long</link>";
        // The y coordinate counts from the bottom: in a height of 720, 687 is 33 below the top and
        // so in the second line of a label with two lines of 23. If the text were cut as a whole,
        // the end of the first line would take the link with it.
        Assert.Equal("terms", label.FindLinkAt(new(10, 687)));
    }

    [Fact]
    public void Links_are_found_under_the_pointer()
    {
        var label = new Node("Text", _screen).Add<Label>();
        label.Node.Rect.PlaceTopLeft(0, 0, 400, 23);
        label.Text = "Read the <link=\"terms\">terms</link> first";
        // Measured in the label's own style, so the points 5 units before and after the link's
        // start hold for any font.
        var linkStart = Fonts.MeasureWidth("Read the ", label.Style);
        Assert.Null(label.FindLinkAt(new(linkStart - 5, 710)));
        Assert.Equal("terms", label.FindLinkAt(new(linkStart + 5, 710)));
    }

    [Fact]
    public void A_unit_stays_on_the_same_line_as_its_number()
    {
        var label = new Node("Text", _screen).Add<Label>();
        // Wide enough for the number but not for its unit. Wrapping at any space would leave "0.2"
        // in the first line, where the next check looks for it in vain.
        label.Node.Rect.PlaceTopLeft(0, 0, Fonts.MeasureWidth("Pit stops 0.2", label.Style) + 2, 46);
        label.Wrap = true;
        label.Text = "Pit stops <link=\"time\">0.2 s</link>";
        Assert.Null(label.FindLinkAt(new(Fonts.MeasureWidth("Pit stops ", label.Style) + 5, 710)));
        Assert.Equal("time", label.FindLinkAt(new(5, 687)));
    }

    [Fact]
    public void An_unchanged_interface_allocates_no_memory_and_is_not_redrawn()
    {
        _screen.Destroy();
        var demoScreen = DemoScreen.Build();
        _world.MovePointer(1100, 690);
        // Gives the new screen time to settle, so that the count taken next belongs to a finished
        // picture.
        _world.RunFrames(100);
        var picture = _world.Canvases.VisibleChangeCount;
        // The .NET runtime may allocate some memory while it optimises
        // code, so it is enough if one of five runs allocates none.
        Assert.Contains(0, Enumerable.Range(0, 5).Select(_ => MeasureAllocatedBytes()));
        Assert.Equal(picture, _world.Canvases.VisibleChangeCount);

        long MeasureAllocatedBytes()
        {
            var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
            for (var i = 0; i < 1000; i++)
            {
                // These assignments repeat the values that are already there. They must not count
                // as changes, or the picture count at the end would differ.
                demoScreen.Tabs[0].On = true;
                demoScreen.Slider.Value = 0;
                demoScreen.Root.Rect.Position = default;
                _world.RunFrame();
            }
            return GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore;
        }
    }

    [Fact]
    public void The_same_interface_always_gives_the_same_image()
    {
        _screen.Destroy();
        DemoScreen.Build();
        _world.RunFrames(10);
        using var one = _world.CaptureImage();
        using var two = _world.CaptureImage();
        using var first = SKBitmap.FromImage(one);
        using var second = SKBitmap.FromImage(two);
        Assert.True(first.Bytes.AsSpan().SequenceEqual(second.Bytes));
        // Two empty images would be equal too, so one pixel must have the expected colour.
        Assert.Equal(new SKColor(0xFF181B29), first.GetPixel(100, 100));
    }

    [Fact]
    public void Redrawing_only_the_changed_areas_gives_the_same_image_as_redrawing_everything()
    {
        _screen.Destroy();
        var demoScreen = DemoScreen.Build();
        var info = new SKImageInfo(1280, 720, SKColorType.Rgba8888, SKAlphaType.Premul);
        using var updatedSurface = SKSurface.Create(info);
        using var whole = SKSurface.Create(info);
        // Remembers between calls what was drawn, so it belongs to the one surface that is updated
        // and has to be kept for the whole test.
        var changedAreaFinder = new ChangedAreaFinder();
        var changedImage = new Node("Shown", demoScreen.Root).Add<Image>();
        changedImage.Node.Rect.PlaceTopLeft(700, 300, 80, 80);
        var group = changedImage.Node.Add<CanvasGroup>();
        // The order matters: the steps build on each other, and none may use the image once it has
        // been destroyed. The last one only moves the pointer.
        Action[] changes =
        [
            () => demoScreen.Button.Node.Rect.Shift = new(-40, 12),
            () => group.Alpha = 0.5f,
            () => changedImage.Node.MoveToBack(),
            () => changedImage.Node.MoveToFront(),
            () => demoScreen.List.Offset = new(0, 130),
            () => demoScreen.Tabs[1].On = true,
            () => changedImage.Node.Rect.Rotation = 30,
            () => demoScreen.Root.Find("Panel")!.SetActive(false),
            () => changedImage.Color = SKColors.Red,
            () => demoScreen.Root.Find("Panel")!.SetActive(true),
            () => changedImage.Node.Destroy(),
            () => _world.MovePointer(1100, 690),
        ];
        _world.RunFrame();
        _world.Update(updatedSurface.Canvas, changedAreaFinder);
        foreach (var change in changes)
        {
            change();
            // Some changes may take several frames to play out, and the surface is updated after
            // each frame as it would be in a window.
            for (var i = 0; i < 6; i++)
            {
                _world.RunFrame();
                _world.Update(updatedSurface.Canvas, changedAreaFinder);
            }
            // This surface is drawn from scratch for each comparison, while the other one is never
            // cleared here, so anything an update forgets stays visible on it.
            whole.Canvas.Clear();
            _world.Draw(whole.Canvas);
            using var a = updatedSurface.PeekPixels();
            using var b = whole.PeekPixels();
            var now = a.GetPixelSpan();
            var right = b.GetPixelSpan();
            var maxDifference = 0;
            // Compares each colour byte, from 0 to 255. Small deviations pass, but remains of a
            // moved or hidden element would exceed the limit.
            for (var i = 0; i < now.Length; i++) maxDifference = Math.Max(maxDifference, Math.Abs(now[i] - right[i]));
            Assert.True(maxDifference < 40, $"change {Array.IndexOf(changes, change)} leaves {maxDifference} behind");
        }
        // No frame has run since the last update, so there is nothing left to draw.
        Assert.False(_world.Update(updatedSurface.Canvas, changedAreaFinder));
    }

    [Fact]
    public void A_frame_that_is_kept_on_screen_is_not_redrawn_until_the_window_needs_a_new_one()
    {
        using var surface = SKSurface.Create(new SKImageInfo(1280, 720, SKColorType.Rgba8888, SKAlphaType.Premul));
        var changedAreaFinder = new ChangedAreaFinder();
        var image = new Node("Image", _screen).Add<Image>();
        image.Node.Rect.PlaceTopLeft(0, 0, 80, 80);
        _world.RunFrame();
        Assert.True(_world.Update(surface.Canvas, changedAreaFinder));

        _world.FreezeDisplay();
        image.Color = SKColors.Red;
        _world.RunFrame();
        // The red colour is a real change, but the frozen display keeps the old picture.
        Assert.False(_world.Update(surface.Canvas, changedAreaFinder));

        // Makes the finder forget what it has drawn, so the next update has to draw again even
        // though the display is still frozen.
        changedAreaFinder.Reset();
        Assert.True(_world.Update(surface.Canvas, changedAreaFinder));
    }
}

/*
 * Builds small trees of nodes and checks what the GameUtility helpers leave behind in labels,
 * sliders, images, toggles and scroll views, and what a camera's search for an object returns. A
 * test creates its own nodes, calls the code in question and reads the result back from the nodes
 * or from the logged Lines. Where something scrolls, World also has to run frames before the last
 * check, because part of the effect only comes about later.
 */
using Engine;

namespace Tests;

public class WidgetTests : TestRun
{
    [Fact]
    public void Setters_skip_what_is_missing_or_destroyed()
    {
        var label = NewLabel();
        label.Node.Destroy();
        GameUtility.SetOptionalText(label, "gone");
        GameUtility.SetActive(label, false);
        GameUtility.SetActive((Node?)null, true);
        GameUtility.SetInteractable((Control?)null, true);
        GameUtility.SetSliderAmountIfDifferent(null, 1);
        Assert.Empty(Lines);
    }

    [Fact]
    public void One_entry_of_a_list_differs_from_all_others()
    {
        Node[] nodes = [new("a"), new("b"), new("c")];
        GameUtility.SetActive(nodes, true, 2);
        Assert.Equal([false, false, true], nodes.Select(node => node.ActiveSelf));
        // Index 9 lies outside the three entries, so no entry counts as the chosen one. All get
        // the opposite value, and "c", switched on by the call before, goes off again.
        GameUtility.SetActive(nodes, true, 9);
        Assert.DoesNotContain(nodes, node => node.ActiveSelf);
    }

    [Fact]
    public void Small_changes_are_not_written()
    {
        var slider = new Node("Slider").Add<Slider>();
        slider.Max = 100;
        // With a maximum of 100, a step of 0.1 from 0 is too small to be written, while the step
        // of 0.2 below is large enough.
        GameUtility.SetSliderAmountIfDifferent(slider, 0.1f);
        Assert.Equal(0, slider.Value);
        GameUtility.SetSliderAmountIfDifferent(slider, 0.2f);
        Assert.Equal(0.2f, slider.Value);

        var image = new Node("Image").Add<Image>();
        GameUtility.SetImageFillAmountIfDifferent(image, 1.7f);
        Assert.Equal(1, image.FillAmount);
        // Comparisons with NaN are false, so it slips past an ordinary range check. The image must
        // end at 0 rather than keep its 1, and an error must be logged.
        GameUtility.SetImageFillAmountIfDifferent(image, float.NaN);
        Assert.Equal(0, image.FillAmount);
        Assert.Contains(Lines, line => line.Level == LogLevel.Error);
    }

    [Fact]
    public void A_toggle_changes_without_telling_one_listener()
    {
        var toggle = new Node("Toggle").Add<Toggle>();
        var heard = new List<string>();
        // This listener has a name because SetValue must get a delegate equal to the added one:
        // the same method on the same target.
        void Skipped(bool on) => heard.Add("skipped");
        toggle.Changed.Add(Skipped);
        toggle.Changed.Add(_ => heard.Add("other"));
        GameUtility.SetValue(toggle, true, Skipped);
        Assert.Equal(["other"], heard);
    }

    [Fact]
    public void An_unchanged_refresh_creates_no_texts()
    {
        var (label, time, money) = (NewLabel(), NewLabel(), NewLabel());
        void Refresh()
        {
            GameUtility.SetSessionTimeText(125, time);
            GameUtility.SetOptionalTextCurrency(money, 12480);
            GameUtility.SetOptionalTextIntValue(label, 1234567);
            GameUtility.SetActive(label, true);
        }

        for (var i = 0; i < 50; i++) Refresh();
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < 1000; i++) Refresh();
        // The .NET runtime may allocate some bytes meanwhile. If the texts were created anew, a thousand refreshes would take at least 30,000.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 10_000);
    }

    [Fact]
    public void A_list_jumps_to_a_row_and_springs_again_a_frame_later()
    {
        var screen = new Node("Screen");
        screen.Add<Canvas>();
        var view = new Node("List", screen).Add<ScrollView>();
        view.Node.Rect.TopLeft(0, 0, 300, 200);
        // The view can scroll 5000 - 200 = 4800 far, so the row at 37 * 50 = 1850 can reach the
        // top edge without being stopped by the end of the list.
        view.Content.Rect.Height = 5000;
        var row = new Node("Row 37", view.Content);
        row.Rect.TopLeft(0, 37 * 50, 300, 50);
        World.Frame();

        GameUtility.SnapScrollRectTo(row, view, GameUtility.AnchorType.Y, GameUtility.AnchorLocation.Top);
        Assert.Equal(0, view.Elasticity);
        Assert.Equal(37 * 50, view.Offset.Y, 0.5f);
        World.RunFrames(2);
        Assert.Equal(0.1f, view.Elasticity);
        Assert.Equal(37 * 50, view.Offset.Y, 0.5f);
    }

    [Fact]
    public void An_introduction_that_was_left_while_it_scrolled_on_begins_at_its_head()
    {
        var screen = new Node("Screen");
        screen.Add<Canvas>();
        var view = new Node("List", screen).Add<ScrollView>();
        view.Node.Rect.TopLeft(0, 0, 300, 200);
        view.Content.Rect.Height = 400;
        var second = new Node("Second stage", view.Content);
        second.Rect.TopLeft(0, 200, 300, 200);
        var stages = view.Node.Add(new TutorialStagedScroll { scrollRect = view, stages = [view.Content, second] });
        World.Frame();

        stages.GoToNextStage();
        // The screen is switched off after ten frames, during the scroll to the second stage.
        // Reopened, the list must be at offset 0 with its elasticity restored, not left as the
        // broken-off scroll had it.
        World.RunFrames(10);
        Assert.True(view.Offset.Y > 0);
        screen.SetActive(false);
        World.RunFrames(2);
        screen.SetActive(true);
        World.RunFrames(40);
        Assert.Equal((0, .1f), (view.Offset.Y, view.Elasticity));
    }

    [Fact]
    public void A_touch_finds_the_nearest_thing_under_it()
    {
        var camera = new Node("Camera").Add<Camera>();
        static Node Box(string name, float z, int layer)
        {
            var box = new Node(name) { Layer = layer };
            box.Transform.Position = new(0, 0, z);
            var shape = new MeshBuilder();
            shape.Box(default, new(2, 2, 2));
            box.Add<MeshRenderer>().Mesh = shape.Build(name);
            return box;
        }
        Box("Far", 30, 11);
        var near = Box("Near", 20, 11);
        // This box is the closest to the camera, but it is on layer 0, so the one at 20 on layer
        // 11 must win.
        Box("Not for tapping", 10, 0);

        Assert.True(GameUtility.IsClickOnTapDetectObject(camera, new(640, 360), out var hit));
        Assert.Same(near, hit);
        Assert.False(GameUtility.IsClickOnTapDetectObject(camera, new(20, 360), out _));
    }
}

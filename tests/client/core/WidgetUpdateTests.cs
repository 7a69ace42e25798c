/*
 * Covers the GameUtility helpers that widgets are updated with: setters must leave missing or
 * destroyed widgets alone, skip needless writes and keep values in range. It also covers jumps and
 * staged scrolling in a ScrollView, and the search for the object under a click. The tests act on
 * nodes they build themselves, and check their properties or the collected LogLines.
 * World.RunFrame and World.RunFrames move time on where a result takes more than one frame to
 * settle.
 */
using Engine;

namespace Tests;

public class WidgetUpdateTests : GameTestContext
{
    [Fact]
    public void Setters_ignore_missing_and_destroyed_widgets()
    {
        var label = CreateLabel();
        label.Node.Destroy();
        GameUtility.SetOptionalText(label, "gone");
        GameUtility.SetActive(label, false);
        // The cast gives the null a type, which the compiler needs to choose between the overloads
        // of SetActive.
        GameUtility.SetActive((Node?)null, true);
        GameUtility.SetInteractable((Control?)null, true);
        GameUtility.SetSliderAmountIfDifferent(null, 1);
        // An exception would end the test by itself. The empty log shows that the setters didn't
        // report the missing widgets either.
        Assert.Empty(LogLines);
    }

    [Fact]
    public void One_entry_of_a_list_can_be_activated_while_all_others_are_deactivated()
    {
        Node[] nodes = [new("a"), new("b"), new("c")];
        // The number is the index of the entry that gets the value; the others get its opposite.
        // Index 9 below matches none of the three, so even "c" is switched off.
        GameUtility.SetActive(nodes, true, 2);
        Assert.Equal([false, false, true], nodes.Select(node => node.IsSelfActive));
        GameUtility.SetActive(nodes, true, 9);
        Assert.DoesNotContain(nodes, node => node.IsSelfActive);
    }

    [Fact]
    public void Sliders_ignore_tiny_changes_and_images_limit_their_fill_amount()
    {
        var slider = new Node("Slider").Add<Slider>();
        slider.Max = 100;
        GameUtility.SetSliderAmountIfDifferent(slider, 0.1f);
        Assert.Equal(0, slider.Value);
        // The slider still stands at 0, as 0.1 was not written, so this is a step of 0.2 and not
        // of 0.1.
        GameUtility.SetSliderAmountIfDifferent(slider, 0.2f);
        Assert.Equal(0.2f, slider.Value);

        var image = new Node("Image").Add<Image>();
        GameUtility.SetImageFillAmountIfDifferent(image, 1.7f);
        Assert.Equal(1, image.FillAmount);
        GameUtility.SetImageFillAmountIfDifferent(image, float.NaN);
        Assert.Equal(0, image.FillAmount);
        Assert.Contains(LogLines, line => line.Level == LogLevel.Error);
    }

    [Fact]
    public void A_toggle_can_change_without_notifying_one_of_its_listeners()
    {
        var toggle = new Node("Toggle").Add<Toggle>();
        var notifiedListeners = new List<string>();
        void SkippedListener(bool on) => notifiedListeners.Add("skipped");
        toggle.Changed.Add(SkippedListener);
        toggle.Changed.Add(_ => notifiedListeners.Add("other"));
        // The listener to skip is passed as the very method that was added above. A second lambda
        // with the same body would not be equal to it.
        GameUtility.SetValue(toggle, true, SkippedListener);
        Assert.Equal(["other"], notifiedListeners);
    }

    [Fact]
    public void Refreshing_labels_with_unchanged_values_allocates_no_strings()
    {
        var label = CreateLabel();
        var time = CreateLabel();
        var money = CreateLabel();

        void Refresh()
        {
            GameUtility.SetSessionTimeText(125, time);
            GameUtility.SetOptionalTextCurrency(money, 12480);
            GameUtility.SetOptionalTextIntValue(label, 1234567);
            GameUtility.SetActive(label, true);
        }

        // Fifty rounds beforehand leave the labels with their final texts, so that only
        // repetitions are measured.
        for (var i = 0; i < 50; i++) Refresh();
        var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < 1000; i++) Refresh();
        // A thousand refreshes that create new texts would allocate at least 30,000 bytes. The
        // limit is lower, but not 0, because the .NET runtime itself may allocate a few bytes.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore, 0, 10_000);
    }

    [Fact]
    public void A_list_jumps_to_a_row_without_springing_back()
    {
        var screen = new Node("Screen");
        screen.Add<Canvas>();
        var view = new Node("List", screen).Add<ScrollView>();
        view.Node.Rect.PlaceTopLeft(0, 0, 300, 200);
        view.Content.Rect.Height = 5000;
        var row = new Node("Row 37", view.Content);
        row.Rect.PlaceTopLeft(0, 37 * 50, 300, 50);
        World.RunFrame();

        // Right after the jump the spring time is 0. Two frames later it must be 0.1 again, and
        // the row at 37 * 50 = 1850 must still be at the top.
        GameUtility.SnapScrollRectTo(row, view, GameUtility.AnchorType.Y, GameUtility.AnchorLocation.Top);
        Assert.Equal(0, view.SpringBackSeconds);
        Assert.Equal(37 * 50, view.Offset.Y, 0.5f);
        World.RunFrames(2);
        Assert.Equal(0.1f, view.SpringBackSeconds);
        Assert.Equal(37 * 50, view.Offset.Y, 0.5f);
    }

    [Fact]
    public void A_page_introduction_that_was_left_while_scrolling_starts_at_the_top_again()
    {
        var screen = new Node("Screen");
        screen.Add<Canvas>();
        var view = new Node("List", screen).Add<ScrollView>();
        view.Node.Rect.PlaceTopLeft(0, 0, 300, 200);
        // The content is 400 high in a view of 200, so the second stage, which starts at 200, is
        // just within reach.
        view.Content.Rect.Height = 400;
        var second = new Node("Second stage", view.Content);
        second.Rect.PlaceTopLeft(0, 200, 300, 200);
        var stages = view.Node.Add(new TutorialStagedScroll { scrollRect = view, stages = [view.Content, second] });
        World.RunFrame();

        stages.GoToNextStage();
        World.RunFrames(10);
        Assert.True(view.Offset.Y > 0);
        screen.SetActive(false);
        World.RunFrames(2);
        screen.SetActive(true);
        World.RunFrames(40);
        Assert.Equal((0, .1f), (view.Offset.Y, view.SpringBackSeconds));
    }

    [Fact]
    public void A_click_finds_the_nearest_object_that_can_be_clicked()
    {
        var camera = new Node("Camera").Add<Camera>();

        static Node CreateBox(string name, float z, int clickLayer)
        {
            var box = new Node(name) { Layer = clickLayer };
            box.Transform.Position = new(0, 0, z);
            var meshBuilder = new MeshBuilder();
            meshBuilder.AddBox(default, new(2, 2, 2));
            box.Add<MeshRenderer>().Mesh = meshBuilder.Build(name);
            return box;
        }

        CreateBox("Far", 30, 11);
        var nearBox = CreateBox("Near", 20, 11);
        CreateBox("Not for tapping", 10, 0);

        Assert.True(GameUtility.IsClickOnTapDetectObject(camera, new(640, 360), out var hit));
        Assert.Same(nearBox, hit);
        // Only x differs from the click above: at 20 instead of 640, the click passes beside the
        // boxes.
        Assert.False(GameUtility.IsClickOnTapDetectObject(camera, new(20, 360), out _));
    }
}

/*
 * Drives the interface controls through a simulated world and checks what their listeners hear and
 * what state they end up in. Screen makes a root node with a canvas, and Place puts a control at a
 * rectangle below a given node; a test then sends pointer or key input and steps frames. Where a
 * test calls Frame between an input and its assertion, the number of frames is part of what is
 * being checked. Each test case has its own world, which Dispose ends.
 */
using System.Numerics;
using Engine;

namespace Tests;

public class ControlTests : IDisposable
{
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// A canvas with a higher order lies in front, so Screen(1) covers Screen() in the tests below.
    /// </summary>
    private static Node Screen(int order = 0)
    {
        var canvas = new Node($"Screen{order}", null).Add<Canvas>();
        canvas.SortingOrder = order;
        return canvas.Node;
    }

    private static T Place<T>(Node parent, float x, float y, float width = 100, float height = 40) where T : Component, new()
    {
        var made = new Node(typeof(T).Name, parent).Add<T>();
        made.Node.Rect.TopLeft(x, y, width, height);
        return made;
    }

    [Fact]
    public void Toggles_that_go_off_report_before_the_one_that_goes_on()
    {
        var group = Screen().Add<ToggleGroup>();
        var calls = new List<string>();
        var toggles = new Toggle[3];
        for (var i = 0; i < 3; i++)
        {
            // The name is copied per iteration because the listener runs later, when a captured i
            // would already be 3.
            var name = $"{i}";
            toggles[i] = Place<Toggle>(group.Node, i * 100, 0);
            toggles[i].Group = group;
            // Each entry also records which toggle is on during the call. "0 False, first on is 2"
            // therefore proves that the whole group has its new state before the first listener
            // runs.
            toggles[i].Changed.Add(on => calls.Add($"{name} {on}, first on is {Array.FindIndex(toggles, t => t.On)}"));
        }
        toggles[0].On = true;
        toggles[2].On = true;
        // Setting the value it already has must add no entry.
        toggles[2].On = true;
        Assert.Equal(["0 True, first on is 0", "0 False, first on is 2", "2 True, first on is 2"], calls);

        // The click is taken, but without AllowOff the group keeps its last toggle on.
        Assert.True(_world.Click(toggles[2]));
        Assert.True(toggles[2].On);
        group.AllowOff = true;
        _world.Click(toggles[2]);
        Assert.Null(group.Current);
    }

    [Fact]
    public void What_is_refused_as_it_comes_up_is_grey_in_its_first_picture()
    {
        var button = Place<Button>(Screen(), 0, 0);
        button.Interactable = false;
        // No frame has run yet, so the disabled look must be complete at once. After the first
        // frame, a change fades in over several frames instead.
        Assert.Equal(1, button.VisualState.Disabled);

        _world.Frame();
        button.Interactable = true;
        Assert.Equal(1, button.VisualState.Disabled);
        _world.Frame();
        Assert.InRange(button.VisualState.Disabled, .01f, .99f);
    }

    [Fact]
    public void Removing_all_listeners_leaves_what_the_layout_wired()
    {
        var button = Place<Button>(Screen(), 0, 0);
        int wired = 0, added = 0;
        button.Clicked.AddPermanent(() => wired++);
        button.Clicked.Add(() => added++);
        _world.Click(button);
        button.Clicked.RemoveAll();
        _world.Click(button);
        // The permanent listener hears both clicks, the ordinary one only the click before
        // RemoveAll.
        Assert.Equal((2, 1), (wired, added));
    }

    [Fact]
    public void Values_set_in_code_are_reported_when_they_change()
    {
        var slider = Place<Slider>(Screen(), 0, 0);
        var told = new List<float>();
        slider.Max = 10;
        slider.Whole = true;
        slider.Changed.Add(told.Add);
        // Whole turns 3.2 into 3, so assigning 3 next changes nothing and stays silent. Normalized
        // 1 gives Max, which is 10, and SetQuietly reports nothing, which leaves 3 and 10.
        slider.Value = 3.2f;
        slider.Value = 3;
        slider.Normalized = 1;
        slider.SetQuietly(0);
        Assert.Equal([3, 10], told);
    }

    /// <summary>Objects between the pointer and a button, and whether the button still gets the click.</summary>
    [Theory]
    [InlineData("nothing", true)]
    [InlineData("panel in front", false)]
    [InlineData("panel in front that lets touches through", true)]
    [InlineData("group that is not interactable", false)]
    [InlineData("screen switched off", false)]
    [InlineData("faded away", false)]
    [InlineData("panel in front that has faded away", true)]
    [InlineData("outside the clip", false)]
    [InlineData("disabled", false)]
    public void A_button_hears_only_what_reaches_it(string what, bool hears)
    {
        var screen = Screen();
        var area = new Node("Area", screen);
        area.Rect.TopLeft(0, 0, 400, 300);
        // The button spans x 300 to 500 while its area ends at 400. The click at 450 is thus on
        // the button but outside the area, which matters only once the area has a Clip.
        var button = Place<Button>(area, 300, 200, 200, 40);
        var clicks = 0;
        button.Clicked.Add(() => clicks++);
        switch (what)
        {
            case "panel in front": Place<Image>(Screen(1), 0, 0, 1280, 720); break;
            case "panel in front that lets touches through":
                Place<Image>(Screen(1), 0, 0, 1280, 720).Node.Add<CanvasGroup>().CatchesTouches = false;
                break;
            case "group that is not interactable": area.Add<CanvasGroup>().Interactable = false; break;
            case "faded away": area.Rect.Fade = 0; break;
            case "panel in front that has faded away": Place<Image>(Screen(1), 0, 0, 1280, 720).Node.Add<CanvasGroup>().Alpha = 0; break;
            case "screen switched off": screen.Get<Canvas>()!.Enabled = false; break;
            case "outside the clip": area.Add<Clip>(); break;
            case "disabled": button.Interactable = false; break;
        }
        _world.Click(450, 220);
        Assert.Equal(hears ? 1 : 0, clicks);
    }

    [Fact]
    public void A_drag_scrolls_the_list_and_does_not_click_its_rows()
    {
        var view = Place<ScrollView>(Screen(), 0, 0, 300, 200);
        // Without inertia the list stops where the drag leaves it, so the offset can be compared
        // with the drag distance.
        view.Inertia = false;
        view.Content.Rect.Height = 1000;
        var row = Place<Button>(view.Content, 0, 100, 300, 50);
        var clicks = 0;
        row.Clicked.Add(() => clicks++);
        // A normalized position of 1 is the top of the list and 0 is the bottom.
        Assert.Equal(1, view.NormalizedPosition.Y);
        // The press lands on the row, which spans y 100 to 150, but the pointer then moves up by
        // 100, so it scrolls the list by 100 instead of clicking.
        _world.DragPointer(150, 120, 150, 20);
        Assert.Equal(0, clicks);
        Assert.Equal(100, view.Offset.Y, 1f);
        view.NormalizedPosition = Vector2.Zero;
        // The content is 1000 high and the view 200, so the largest offset is 800.
        Assert.Equal(800, view.Offset.Y, 1f);
        // This pulls 100 further although the list is at its end; after 40 frames it must rest at
        // the bottom.
        _world.DragPointer(150, 150, 150, 50);
        _world.RunFrames(40);
        Assert.Equal(0, view.NormalizedPosition.Y, 0.001f);
    }

    /// <summary>
    /// When a list becomes lower, it scrolls so that the selected entry
    /// stays visible, unless the player had scrolled that out of sight.
    /// </summary>
    [Theory]
    [InlineData(0, 200)]
    [InlineData(500, 500)]
    public void What_was_chosen_in_sight_stays_there_when_the_list_becomes_lower(float offset, float after)
    {
        var view = Place<ScrollView>(Screen(), 0, 0, 300, 400);
        view.Content.Rect.Height = 1000;
        // The entry spans 334 to 384. At offset 0 the 400 high view shows it, and at height 200
        // the offset must become 200 to show 200 to 400. At offset 500 it was already out of
        // sight, so the offset stays.
        Place<Toggle>(view.Content, 0, 334, 300, 50).On = true;
        view.Offset = new(0, offset);
        // A frame at the old height comes first, so that the entry counts as in sight or not
        // before the view shrinks.
        _world.Frame();
        view.Node.Rect.Height = 200;
        _world.Frame();
        Assert.Equal(after, view.Offset.Y, 1f);
    }

    [Fact]
    public void The_pointer_counts_as_over_the_interface_until_it_is_lifted()
    {
        Place<Image>(Screen(), 0, 0, 100, 100);
        _world.MovePointer(50, 50);
        _world.PressPointer();
        _world.Frame();
        Assert.True(Input.PointerOverUI);
        _world.MovePointer(500, 500);
        _world.Frame();
        Assert.True(Input.PointerOverUI);
        // The press began on the image, so moving off it gives the game no drag until the pointer
        // is lifted.
        Assert.Equal(Vector2.Zero, Input.Drag);
        _world.ReleasePointer();
        _world.RunFrames(2);
        _world.PressPointer();
        _world.Frame();
        Assert.False(Input.PointerOverUI);
        _world.MovePointer(510, 490);
        _world.Frame();
        // The pointer goes from 500, 500 to 510, 490. Drag counts upwards as positive, so Y is 10
        // and not -10.
        Assert.Equal(new Vector2(10, 10), Input.Drag);
    }

    [Fact]
    public void The_back_key_lasts_one_frame_and_can_be_used_once()
    {
        _world.PressKey(Key.Escape);
        _world.Frame();
        // Back comes with the release of the key, not with the press.
        Assert.False(Input.Back);
        _world.ReleaseKey(Key.Escape);
        _world.Frame();
        Assert.True(Input.Back);
        Assert.True(Input.UseBack());
        Assert.False(Input.UseBack());
        _world.TapKey(Key.Escape);
        _world.Frame();
        // The frame after the tap is already too late, even though nobody used the key.
        Assert.False(Input.Back);
    }

    [Fact]
    public void What_is_not_seen_yet_takes_no_press()
    {
        var clicks = 0;
        Place<Button>(Screen(), 0, 0, 100, 100).Clicked.Add(() => clicks++);
        _world.HoldPicture();
        _world.Click(50, 50);
        _world.TapKey(Key.Escape);
        // Input during the held picture is dropped, not queued: after ShowPicture only the new
        // click counts.
        Assert.Equal((0, false), (clicks, Input.Back));
        _world.ShowPicture();
        _world.Click(50, 50);
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void A_double_click_answers_no_question_that_its_first_press_has_brought()
    {
        var (screen, paid) = (Screen(), 0);
        // The first button's listener places a second button at the same spot, so a quick second
        // click would land on the new one.
        Place<Button>(screen, 0, 0, 100, 100).Clicked.Add(() => Place<Button>(screen, 0, 0, 100, 100).Clicked.Add(() => paid++));
        _world.Click(50, 50);
        // Creating the dialog took a second, during which the player couldn't see it.
        _world.Frame(1);
        _world.Click(50, 50);
        Assert.Equal(0, paid);
        // The long frame before did not make the new button clickable, but ten further frames do,
        // so one long frame must not count as time to see it.
        _world.RunFrames(10);
        _world.Click(50, 50);
        Assert.Equal(1, paid);
    }

    [Fact]
    public void Typing_goes_to_the_chosen_field_within_its_limits()
    {
        var field = Place<TextInput>(Screen(), 0, 0, 200, 48);
        field.Label = Place<Label>(field.Node, 8, 0, 184, 48);
        field.Limit = 6;
        // Returning '\0' rejects a character. Of "a1b2cdefgh" the digits are refused, the letters
        // become capitals, and the limit of 6 cuts off g and h.
        field.Accept = (_, _, typed) => char.IsLetter(typed) ? char.ToUpperInvariant(typed) : '\0';
        var submitted = "";
        field.Submitted.Add(text => submitted = text);
        var other = Place<TextInput>(Screen(), 0, 100, 200, 48);
        // Two fields are in view and neither is chosen, so this text must reach neither.
        _world.Type("lost");
        Assert.True(_world.Click(field));
        _world.Type("a1b2cdefgh");
        _world.Frame();
        Assert.Equal("ABCDEF", field.Text);
        _world.TapKey(Key.Home);
        // After Home, Delete removes the A in front; Enter then submits the rest and gives up the
        // focus.
        _world.TapKey(Key.Delete);
        _world.TapKey(Key.Enter);
        Assert.Equal("BCDEF", submitted);
        Assert.Null(Input.Focus);

        // If a page has a single text field, the player can type into it without a click.
        other.Node.SetActive(false);
        _world.Type("g");
        _world.Frame();
        Assert.Equal("BCDEFG", field.Text);

        // Typing replaces the selected text. Ctrl+A is tried with two keys, because French keyboards have A where others have Q.
        foreach (var all in new[] { Key.Q, Key.A })
        {
            _world.PressKey(Key.Control);
            _world.TapKey(all);
            _world.ReleaseKey(Key.Control);
            // Control is already up here, so C is a plain key, and the character typed next must
            // still replace the whole text.
            _world.TapKey(Key.C);
            _world.Type($"{all}");
            _world.Frame();
            Assert.Equal($"{all}", field.Text);
        }

        // The text field ignores typed characters that the font doesn't have.
        other.Node.SetActive(true);
        _world.Click(other);
        // The u and its combining mark become one ü. The emoji with its variation selector, the
        // Chinese character and the noncharacter U+FFFE are left out, while the Cyrillic letter
        // stays.
        _world.Type("Mu\u0308ller \U0001F3CE\uFE0F\u4E2D\uFFFEЙ");
        _world.Frame();
        Assert.Equal("Müller Й", other.Text);
        other.Text = "Й\U0001F3CEa";
        _world.TapKey(Key.End);
        _world.TapKey(Key.Backspace);
        _world.Frame();
        // One Backspace removes the a. The emoji, two UTF-16 units in the assigned string, must be
        // gone as well, with neither half left behind.
        Assert.Equal("Й", other.Text);
    }

    [Fact]
    public void Tab_and_enter_reach_what_a_pointer_could()
    {
        var (page, bars) = (Screen(), Screen(10));
        var clicked = "";
        foreach (var (name, place) in new[] { ("a", bars), ("b", bars), ("c", page) })
        {
            var button = Place<Button>(place, 100 * (name[0] - 'a'), 0);
            button.Interactable = name != "b";
            button.Clicked.Add(() => clicked += name);
        }
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        // Tab goes from a on the front screen to c on the page behind it, passing over b because
        // it is not interactable.
        Assert.Equal("ac", clicked);

        // An image over everything blocks the keys as it would the pointer: Enter no longer
        // presses c, which had the focus, and Tab finds nothing to press.
        Place<Image>(Screen(20), 0, 0, 1280, 720);
        _world.TapKey(Key.Enter);
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        Assert.Equal("ac", clicked);
    }
}

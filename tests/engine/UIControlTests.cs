/*
 * Plays the part of the user: the tests build small screens, send pointer and key events through a
 * World and check how the controls react. CreateScreen makes a root canvas, AddControl places a
 * control on it, and the World's methods deliver the input and let frames pass. Focus, drags and
 * the back key are read from the static Input. Many tests call RunFrames(15) before a click or key
 * press, because input soon after a control has appeared or been clicked can be ignored on
 * purpose.
 */
using System.Numerics;
using Engine;

namespace Tests;

public class UIControlTests : IDisposable
{
    /// <summary>
    /// xUnit creates an instance of the class for each test and disposes it afterwards, so tests
    /// don't share a World. It exists before a test adds its first node.
    /// </summary>
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// A screen is a root node with its own canvas. The one with the higher order lies in front and
    /// takes the pointer first, so tests use order 1 or 20 for panels and dialogs that cover order
    /// 0.
    /// </summary>
    private static Node CreateScreen(int order = 0)
    {
        var canvas = new Node($"Screen{order}", null).Add<Canvas>();
        canvas.SortingOrder = order;
        return canvas.Node;
    }

    /// <summary>
    /// The position counts from the parent's top left corner, so a control inside a scroll view
    /// moves with the content.
    /// </summary>
    private static T AddControl<T>(Node parent, float x, float y, float width = 100, float height = 40)
        where T : Component, new()
    {
        var control = new Node(typeof(T).Name, parent).Add<T>();
        control.Node.Rect.PlaceTopLeft(x, y, width, height);
        return control;
    }

    [Fact]
    public void In_a_toggle_group_switching_off_is_reported_before_switching_on()
    {
        var group = CreateScreen().Add<ToggleGroup>();
        var reports = new List<string>();
        var toggles = new Toggle[3];
        for (var i = 0; i < 3; i++)
        {
            // The lambda needs its own copy, because the loop variable is shared by all passes and
            // would be 3 by the time a toggle reports.
            var name = $"{i}";
            toggles[i] = AddControl<Toggle>(group.Node, i * 100, 0);
            toggles[i].Group = group;
            // Each report also records which toggle is on at that moment. This shows that the
            // group has already switched both toggles when the first listener runs.
            toggles[i].Changed.Add(on =>
                reports.Add($"{name} {on}, first on is {Array.FindIndex(toggles, t => t.On)}"));
        }
        toggles[0].On = true;
        toggles[2].On = true;
        // Setting the value it already has must not add a report.
        toggles[2].On = true;
        Assert.Equal(["0 True, first on is 0", "0 False, first on is 2", "2 True, first on is 2"], reports);

        // The click arrives but changes nothing, because the group must keep one toggle on until
        // CanAllBeOff is set.
        Assert.True(_world.Click(toggles[2]));
        Assert.True(toggles[2].On);
        group.CanAllBeOff = true;
        _world.Click(toggles[2]);
        Assert.Null(group.SelectedToggle);
    }

    [Fact]
    public void A_control_that_is_disabled_when_it_appears_is_grey_in_its_first_frame()
    {
        var button = AddControl<Button>(CreateScreen(), 0, 0);
        // Before the first frame the change takes effect at once. After a frame has been shown,
        // the look changes gradually, so enabling the button leaves the amount at 1 until the next
        // frame moves it part of the way.
        button.Interactable = false;
        Assert.Equal(1, button.VisualState.DisabledAmount);

        _world.RunFrame();
        button.Interactable = true;
        Assert.Equal(1, button.VisualState.DisabledAmount);
        _world.RunFrame();
        Assert.InRange(button.VisualState.DisabledAmount, .01f, .99f);
    }

    [Fact]
    public void Removing_all_listeners_keeps_the_permanent_ones()
    {
        var button = AddControl<Button>(CreateScreen(), 0, 0);
        int permanentListenerCallCount = 0, temporaryListenerCallCount = 0;
        button.Clicked.AddPermanent(() => permanentListenerCallCount++);
        button.Clicked.Add(() => temporaryListenerCallCount++);
        _world.Click(button);
        button.Clicked.RemoveTemporaryListeners();
        _world.Click(button);
        // The permanent listener hears both clicks, the temporary one only the click before the
        // removal.
        Assert.Equal((2, 1), (permanentListenerCallCount, temporaryListenerCallCount));
    }

    [Fact]
    public void Values_set_in_code_are_reported_when_they_change()
    {
        var slider = AddControl<Slider>(CreateScreen(), 0, 0);
        var reportedValues = new List<float>();
        slider.Max = 10;
        slider.HasWholeNumbersOnly = true;
        // Listening starts after the range is set, so only the changes of value below can be
        // reported.
        slider.Changed.Add(reportedValues.Add);
        // 3.2 is rounded to 3 and reported. Setting 3 again is no change, the normalized value 1
        // means the maximum of 10, and SetWithoutEvent stays silent, which leaves 3 and 10.
        slider.Value = 3.2f;
        slider.Value = 3;
        slider.NormalizedValue = 1;
        slider.SetWithoutEvent(0);
        Assert.Equal([3, 10], reportedValues);
    }

    /// <summary>
    /// Each case names an obstacle between the pointer and a button, and says whether the button still gets the click.
    /// </summary>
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
    public void A_button_is_clicked_only_if_nothing_keeps_the_pointer_from_it(string obstacle, bool isClickable)
    {
        var screen = CreateScreen();
        var area = new Node("Area", screen);
        area.Rect.PlaceTopLeft(0, 0, 400, 300);
        // The button reaches from x = 300 to 500, but the area ends at 400. The click at x = 450
        // therefore hits the button outside its parent, which matters only in the case that adds a
        // ClippingArea.
        var button = AddControl<Button>(area, 300, 200, 200, 40);
        var clickCount = 0;
        button.Clicked.Add(() => clickCount++);
        // The case "nothing" has no branch here: it shows that the click arrives when the scene is
        // left as it is.
        switch (obstacle)
        {
            case "panel in front":
                AddControl<Image>(CreateScreen(1), 0, 0, 1280, 720);
                break;
            case "panel in front that lets touches through":
                AddControl<Image>(CreateScreen(1), 0, 0, 1280, 720).Node.Add<CanvasGroup>().CatchesTouches = false;
                break;
            case "group that is not interactable":
                // The group sits on the button's parent, so the button has to take the setting
                // from above. The same holds for the opacity below.
                area.Add<CanvasGroup>().Interactable = false;
                break;
            case "faded away":
                area.Rect.Opacity = 0;
                break;
            case "panel in front that has faded away":
                AddControl<Image>(CreateScreen(1), 0, 0, 1280, 720).Node.Add<CanvasGroup>().Alpha = 0;
                break;
            case "screen switched off":
                screen.Get<Canvas>()!.Enabled = false;
                break;
            case "outside the clip":
                area.Add<ClippingArea>();
                break;
            case "disabled":
                button.Interactable = false;
                break;
        }
        _world.Click(450, 220);
        Assert.Equal(isClickable ? 1 : 0, clickCount);
    }

    [Fact]
    public void Dragging_a_list_scrolls_it_without_clicking_its_rows()
    {
        var view = AddControl<ScrollView>(CreateScreen(), 0, 0, 300, 200);
        // Without inertia the list stops where the drag ends, so the offset equals the dragged
        // distance.
        view.HasInertia = false;
        view.Content.Rect.Height = 1000;
        var row = AddControl<Button>(view.Content, 0, 100, 300, 50);
        var clickCount = 0;
        row.Clicked.Add(() => clickCount++);
        // The normalized position is 1 at the top and 0 at the bottom, while Offset.Y grows
        // downwards from 0.
        Assert.Equal(1, view.NormalizedPosition.Y);
        // The press lands on the row, which covers y = 100 to 150, and moves up by 100. It must
        // scroll the list by 100 and not count as a click.
        _world.DragPointer(150, 120, 150, 20);
        Assert.Equal(0, clickCount);
        Assert.Equal(100, view.Offset.Y, 1f);
        view.NormalizedPosition = Vector2.Zero;
        // The content is 1000 high and the view 200, so the largest offset is 800.
        Assert.Equal(800, view.Offset.Y, 1f);
        // This drag pulls the list beyond its end. The frames that follow give it time to return
        // to the end.
        _world.DragPointer(150, 150, 150, 50);
        _world.RunFrames(40);
        Assert.Equal(0, view.NormalizedPosition.Y, 0.001f);
    }

    [Fact]
    public void The_page_keys_scroll_the_list_in_view()
    {
        var view = AddControl<ScrollView>(CreateScreen(), 0, 0, 300, 200);
        view.Content.Rect.Height = 1000;
        AddControl<Image>(view.Content, 0, 0, 300, 1000);
        // A page is nine tenths of the view's height, 180 of 200. The cases build on each other:
        // Page Up starts from the end, so it arrives at 800 - 180 = 620.
        foreach (var (key, offset) in new[] { (Key.PageDown, 180), (Key.End, 800), (Key.PageUp, 620), (Key.Home, 0) })
        {
            _world.TapKey(key);
            // Scrolling by key takes some frames, so the offset is compared only after it has
            // settled.
            _world.RunFrames(40);
            Assert.Equal(offset, view.Offset.Y, 1f);
        }
    }

    /// <summary>
    /// When the height of a list shrinks, the list scrolls so that the selected entry stays
    /// visible, unless the player had scrolled the selected entry out of sight.
    /// </summary>
    [Theory]
    [InlineData(0, 200)]
    [InlineData(500, 500)]
    public void A_visible_selected_entry_stays_visible_when_the_height_of_the_list_shrinks(float offset,
        float expectedOffset)
    {
        var view = AddControl<ScrollView>(CreateScreen(), 0, 0, 300, 400);
        view.Content.Rect.Height = 1000;
        AddControl<Toggle>(view.Content, 0, 334, 300, 50).On = true;
        // The selected entry covers y = 334 to 384. At offset 0 it is visible in the view of 400,
        // and at offset 500 it lies above the visible part.
        view.Offset = new(0, offset);
        _world.RunFrame();
        view.Node.Rect.Height = 200;
        _world.RunFrame();
        // At a height of 200 the entry's lower edge needs an offset of at least 384 - 200 = 184.
        // The expected 200 leaves a margin of 16 below it.
        Assert.Equal(expectedOffset, view.Offset.Y, 1f);
    }

    [Fact]
    public void A_drag_that_begins_on_the_interface_belongs_to_it_until_the_button_is_released()
    {
        AddControl<Image>(CreateScreen(), 0, 0, 100, 100);
        _world.MovePointer(50, 50);
        _world.PressPointer();
        _world.RunFrame();
        Assert.True(Input.IsPressOnInterface);
        // The pointer leaves the image with the button still down. The press stays with the
        // interface, so the world behind it sees no drag.
        _world.MovePointer(500, 500);
        _world.RunFrame();
        Assert.True(Input.IsPressOnInterface);
        Assert.Equal(Vector2.Zero, Input.DragDistance);
        _world.ReleasePointer();
        _world.RunFrames(2);
        // This press starts at (500, 500), where there is no control, so it counts as a drag
        // outside the interface.
        _world.PressPointer();
        _world.RunFrame();
        Assert.False(Input.IsPressOnInterface);
        _world.MovePointer(510, 490);
        _world.RunFrame();
        // The pointer went from y = 500 to 490, and the drag distance is +10: its y axis points
        // up, unlike that of the pointer.
        Assert.Equal(new Vector2(10, 10), Input.DragDistance);
    }

    [Fact]
    public void A_press_of_the_back_key_lasts_one_frame_and_can_be_used_only_once()
    {
        _world.PressKey(Key.Escape);
        _world.RunFrame();
        // The back key counts when it is released, not when it goes down.
        Assert.False(Input.Back);
        _world.ReleaseKey(Key.Escape);
        _world.RunFrame();
        Assert.True(Input.Back);
        // The first caller that uses up the press gets true and a later one false, so one press
        // can't close two things.
        Assert.True(Input.ConsumeBackKeyPress());
        Assert.False(Input.ConsumeBackKeyPress());
        _world.TapKey(Key.Escape);
        // One more frame after the tap, the press is over even though nothing has consumed it.
        _world.RunFrame();
        Assert.False(Input.Back);
    }

    [Fact]
    public void A_control_that_is_not_visible_yet_cannot_be_clicked()
    {
        var clickCount = 0;
        AddControl<Button>(CreateScreen(), 0, 0, 100, 100).Clicked.Add(() => clickCount++);
        // While the display is frozen, the player still sees the old picture. Clicks and the back
        // key are dropped, not saved for later, so only the click after unfreezing counts.
        _world.FreezeDisplay();
        _world.Click(50, 50);
        _world.TapKey(Key.Escape);
        Assert.Equal((0, false), (clickCount, Input.Back));
        _world.UnfreezeDisplay();
        _world.Click(50, 50);
        Assert.Equal(1, clickCount);
    }

    [Fact]
    public void The_second_click_of_a_double_click_does_not_answer_a_dialog_that_the_first_one_has_opened()
    {
        var (screen, paid) = (CreateScreen(), 0);
        // The new button lies on the same screen at the same place but is added later, so it
        // covers the first one and receives the next click.
        AddControl<Button>(screen, 0, 0, 100, 100).Clicked
            .Add(() => AddControl<Button>(screen, 0, 0, 100, 100).Clicked.Add(() => paid++));
        _world.Click(50, 50);
        // Creating the dialog takes a second. The player can't see the dialog
        // during that time, so his second click must not answer it.
        _world.RunFrame(1);
        _world.Click(50, 50);
        Assert.Equal(0, paid);
        _world.RunFrames(15);
        _world.Click(50, 50);
        Assert.Equal(1, paid);
    }

    [Theory]
    // A slow reply to the first click opens a dialog, or closes the one that has covered the button.
    [InlineData(false, 10, 0)]
    [InlineData(true, 10, 0)]
    // The player double-clicks slowly.
    [InlineData(false, 0, 10)]
    public void A_second_click_does_not_press_what_has_only_just_come_under_the_pointer(bool isDialogClosing,
        int framesUntilReply, int framesUntilSecondClick)
    {
        var paid = 0;
        var first = AddControl<Button>(CreateScreen(20), 0, 0, 100, 100);
        var pay = AddControl<Button>(CreateScreen(), 0, 0, 100, 100);
        // If the dialog is closing, the pay button has been active below it from the beginning.
        // How long a control has existed is then not enough to tell whether the player meant it.
        pay.Node.SetActive(isDialogClosing);
        pay.Clicked.Add(() => paid++);
        _world.RunFrames(20);
        _world.Click(50, 50);
        _world.RunFrames(framesUntilReply);
        first.Node.SetActive(false);
        pay.Node.SetActive(true);
        if (isDialogClosing) _world.FreezeDisplay();
        _world.UnfreezeDisplay();
        _world.RunFrames(framesUntilSecondClick);
        _world.Click(50, 50);
        Assert.Equal(0, paid);
        _world.RunFrames(20);
        // The protection concerns what has just come under the pointer. Quick repeated clicks on a
        // button that was already there must all count.
        for (var i = 0; i < 10; i++) _world.Click(50, 50);
        Assert.Equal(10, paid);
    }

    [Fact]
    public void A_double_click_on_a_notice_does_not_also_close_the_next_one_in_the_same_dialog()
    {
        var closedNoticeCount = 0;
        var okay = AddControl<Button>(CreateScreen(), 0, 0, 100, 100);
        okay.Clicked.Add(() =>
        {
            closedNoticeCount++;
            // Hiding and showing the node makes the same button count as newly appeared, just as
            // when a dialog is reused for its next notice.
            okay.Node.SetActive(false);
            okay.Node.SetActive(true);
        });
        _world.Click(50, 50);
        _world.Click(50, 50);
        Assert.Equal(1, closedNoticeCount);
        _world.RunFrames(15);
        _world.Click(50, 50);
        Assert.Equal(2, closedNoticeCount);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_double_click_on_an_answer_or_switch_does_not_take_it_back(bool isAnswer)
    {
        var answer = AddControl<Toggle>(CreateScreen(), 0, 0, 100, 100);
        // An answer belongs to a group, a switch doesn't. The group must allow that all are off,
        // or the last click of the test couldn't switch the answer off.
        if (isAnswer) answer.Group = answer.Node.Add<ToggleGroup>();
        answer.Group?.CanAllBeOff = true;
        _world.Click(50, 50);
        // Eight frames are still short enough for a double click, so the second click is ignored.
        // After 15 more frames a click switches the toggle off.
        _world.RunFrames(8);
        _world.Click(50, 50);
        Assert.True(answer.On);
        _world.RunFrames(15);
        _world.Click(50, 50);
        Assert.False(answer.On);
    }

    [Fact]
    public void A_click_does_not_answer_a_question_that_has_just_appeared_under_the_pointer()
    {
        _world.MovePointer(50, 50);
        _world.RunFrame();
        var answerCount = 0;
        var answer = AddControl<Button>(CreateScreen(), 0, 0, 100, 100);
        // No click came before the question, so the button has to declare that it appears without
        // the player's doing. A click is then ignored until it has been visible for a while.
        answer.AppearsByItself = true;
        answer.Clicked.Add(() => answerCount++);
        _world.Click(50, 50);
        Assert.Equal(0, answerCount);
        _world.RunFrames(15);
        _world.Click(50, 50);
        Assert.Equal(1, answerCount);
    }

    [Fact]
    public void Typed_text_goes_into_the_focused_field_within_its_limits()
    {
        var field = AddControl<TextInput>(CreateScreen(), 0, 0, 200, 48);
        field.TypedTextLabel = AddControl<Label>(field.Node, 8, 0, 184, 48);
        field.MaxLength = 6;
        // The filter returns the character to insert, or '\0' to reject it. Rejected digits don't
        // use up the limit: of "a1b2cdefgh" the first six letters remain, in upper case.
        field.FilterCharacter = (_, _, character) => char.IsLetter(character) ? char.ToUpperInvariant(character) : '\0';
        var submittedText = "";
        field.Submitted.Add(text => submittedText = text);
        var other = AddControl<TextInput>(CreateScreen(), 0, 100, 200, 48);
        // There are two fields and neither has the focus, so this text must go nowhere.
        _world.Type("lost");
        _world.RunFrames(15);
        Assert.True(_world.Click(field));
        _world.Type("a1b2cdefgh");
        _world.RunFrame();
        Assert.Equal("ABCDEF", field.Text);
        _world.TapKey(Key.Home);
        _world.TapKey(Key.Delete);
        // Enter submits the text and gives up the focus. Home and Delete have removed the A
        // before.
        _world.TapKey(Key.Enter);
        Assert.Equal("BCDEF", submittedText);
        Assert.Null(Input.FocusedControl);

        // If a page has a single text field, the player can type into it, or correct it, without a click.
        other.Node.SetActive(false);
        _world.Type("g");
        _world.RunFrame();
        Assert.Equal("BCDEFG", field.Text);
        _world.TapKey(Key.Enter);
        // Backspace reaches the field although Enter has just taken its focus away, and removes
        // the G again.
        _world.TapKey(Key.Backspace);
        _world.RunFrame();
        Assert.Equal("BCDEF", field.Text);

        // Typing replaces the selected text. Ctrl+A is tried with two
        // keys, because French keyboards have A where others have Q.
        foreach (var selectAllKey in new[] { Key.Q, Key.A })
        {
            _world.PressKey(Key.Control);
            _world.TapKey(selectAllKey);
            _world.ReleaseKey(Key.Control);
            // With Control released, the C key alone must leave the selection as it is, so that
            // the typed letter replaces the whole text.
            _world.TapKey(Key.C);
            _world.Type($"{selectAllKey}");
            _world.RunFrame();
            Assert.Equal($"{selectAllKey}", field.Text);
        }

        // The text field ignores typed characters that the font doesn't have.
        other.Node.SetActive(true);
        _world.Click(other);
        // The letter u and the combining mark after it become a single ü. The other escaped
        // characters are dropped, and the Cyrillic letter stays.
        _world.Type("Mu\u0308ller \U0001F3CE\uFE0F\u4E2D\uFFFEЙ");
        _world.RunFrame();
        Assert.Equal("Müller Й", other.Text);
        other.Text = "Й\U0001F3CEa";
        _world.TapKey(Key.End);
        // A single Backspace leaves only the first letter: the character that the font lacks
        // disappears together with the a.
        _world.TapKey(Key.Backspace);
        _world.RunFrame();
        Assert.Equal("Й", other.Text);
    }

    [Fact]
    public void Text_is_selected_with_keys_or_the_pointer_and_then_cut_or_replaced()
    {
        var field = AddControl<TextInput>(CreateScreen(), 0, 0, 400, 48);
        field.TypedTextLabel = AddControl<Label>(field.Node, 8, 0, 384, 48);
        field.Text = "one two three";
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.End);
        // Control and Left moves the caret to the start of "three". Shift and Home then selects
        // "one two " from there, which Control and X moves to the clipboard.
        TapKeyWith(Key.Control, Key.Left);
        TapKeyWith(Key.Shift, Key.Home);
        TapKeyWith(Key.Control, Key.X);
        Assert.Equal(("three", "one two "), (field.Text, Clipboard.Text));
        _world.TapKey(Key.End);
        TapKeyWith(Key.Control, Key.V);
        // After pasting, the text is "threeone two ". The shortcut deletes the last word together
        // with the space behind it.
        TapKeyWith(Key.Control, Key.Backspace);
        Assert.Equal("threeone ", field.Text);

        // A double click selects the word under the pointer, even at the edge of its first letter.
        field.Text = "one WWW";
        using var font = Fonts.CreateFont(field.TypedTextLabel.Style);
        // The label begins at x = 8, so 9 plus the width of "one " is one unit inside the first W.
        for (var i = 0; i < 2; i++) _world.Click(9 + font.MeasureText("one "), 24);
        _world.Type("two");
        _world.RunFrame();
        Assert.Equal("one two", field.Text);
        _world.RunFrames(15);
        _world.DragPointer(380, 24, 8, 24);
        _world.Type("four");
        _world.RunFrame();
        Assert.Equal("four", field.Text);

        // A drag beyond the left edge also selects text that is scrolled out of view.
        field.Text = new string('W', 50);
        _world.TapKey(Key.End);
        // The text is wider than the field, and End has scrolled to its last letters. The 80
        // frames give the field time to scroll back to the beginning while the pointer is beyond
        // its left edge.
        _world.DragPointer(395, 24, -380, 24, frameCount: 80);
        _world.Type("four");
        _world.RunFrame();
        Assert.Equal("four", field.Text);

        // With a fixed caret, the click at the left edge doesn't move it, so the text is added at
        // the end.
        field.HasFixedCaret = true;
        _world.Click(8, 24);
        _world.Type("teen");
        _world.RunFrame();
        Assert.Equal("fourteen", field.Text);

        // The held key goes down before the other one is tapped and is released afterwards, so
        // that it doesn't affect later keys.
        void TapKeyWith(Key heldKey, Key key)
        {
            _world.PressKey(heldKey);
            _world.TapKey(key);
            _world.ReleaseKey(heldKey);
        }
    }

    [Fact]
    public void Enter_presses_the_main_button_unless_there_is_another_one_to_choose()
    {
        var (screen, clickCount) = (CreateScreen(), 0);
        var main = AddControl<Button>(screen, 0, 0);
        main.EnterKeyRole = EnterKeyRole.Main;
        main.Clicked.Add(() => clickCount++);
        // A button with the role Ignored is not a choice, so Enter still belongs to the main
        // button.
        AddControl<Button>(screen, 100, 0).EnterKeyRole = EnterKeyRole.Ignored;
        // The player can't have seen the button yet.
        _world.TapKey(Key.Enter);
        // The focus doesn't lift the protection: Enter stays without effect on a button that has
        // only just appeared.
        Input.FocusedControl = main;
        _world.TapKey(Key.Enter);
        Assert.Equal(0, clickCount);
        Input.FocusedControl = null;
        _world.RunFrames(15);
        _world.TapKey(Key.Enter);
        Assert.Equal(1, clickCount);
        // This button has no special role and is a real alternative, so Enter no longer decides
        // for the player.
        AddControl<Button>(screen, 200, 0);
        _world.TapKey(Key.Enter);
        Assert.Equal(1, clickCount);
    }

    [Fact]
    public void Enter_confirms_an_answer_that_is_already_chosen()
    {
        var (screen, isConfirmed) = (CreateScreen(), false);
        var answer = AddControl<Toggle>(screen, 0, 0);
        answer.Group = screen.Add<ToggleGroup>();
        answer.Group.CanAllBeOff = true;
        var confirm = AddControl<Button>(screen, 100, 0);
        confirm.EnterKeyRole = EnterKeyRole.Main;
        confirm.Clicked.Add(() => isConfirmed = true);
        Input.FocusedControl = answer;
        // In the first pass, Enter chooses the focused answer. In the second the answer is already
        // on, so Enter goes to the main button instead of switching the answer off, which the
        // group would allow.
        for (var i = 0; i < 2; i++)
        {
            _world.RunFrames(15);
            Assert.False(isConfirmed);
            _world.TapKey(Key.Enter);
            Assert.True(answer.On);
        }
        Assert.True(isConfirmed);
    }

    [Fact]
    public void Pressing_Enter_twice_does_not_also_press_the_button_below_a_dialog()
    {
        var clickCount = 0;
        var button = AddControl<Button>(CreateScreen(), 0, 0);
        button.Clicked.Add(() => clickCount++);
        // The focus stays on the button below the dialog. Enter must nevertheless go to the
        // dialog's main button.
        Input.FocusedControl = button;
        var dialog = AddControl<Image>(CreateScreen(20), 0, 0, 1280, 720);
        var okay = AddControl<Button>(dialog.Node, 0, 0);
        okay.EnterKeyRole = EnterKeyRole.Main;
        okay.Clicked.Add(() => dialog.Node.SetActive(false));
        _world.RunFrames(15);
        _world.TapKey(Key.Enter);
        // The first Enter has closed the dialog and uncovered the focused button. A press that
        // follows at once is ignored, and after 15 frames it counts again.
        _world.TapKey(Key.Enter);
        Assert.Equal((false, 0), (dialog.Node.Active, clickCount));
        _world.RunFrames(15);
        _world.TapKey(Key.Enter);
        Assert.Equal(1, clickCount);
    }

    [Fact]
    public void Pressing_Enter_twice_in_a_field_of_a_dialog_does_not_also_press_the_button_below()
    {
        var clickCount = 0;
        var button = AddControl<Button>(CreateScreen(), 0, 0);
        // Here the button below would get Enter through its role, without having the focus.
        button.EnterKeyRole = EnterKeyRole.Main;
        button.Clicked.Add(() => clickCount++);
        var dialog = AddControl<Image>(CreateScreen(20), 0, 0, 1280, 720);
        var field = AddControl<TextInput>(dialog.Node, 0, 0);
        // Enter in the field submits it, which closes the dialog and leaves the second Enter
        // without a target.
        field.Submitted.Add(_ => dialog.Node.SetActive(false));
        _world.RunFrames(15);
        Input.FocusedControl = field;
        _world.TapKey(Key.Enter);
        _world.TapKey(Key.Enter);
        Assert.Equal((false, 0), (dialog.Node.Active, clickCount));
    }

    [Fact]
    public void Tab_begins_with_the_first_answer_of_a_dialog_that_has_opened_over_the_focus()
    {
        var button = AddControl<Button>(CreateScreen(), 0, 0);
        Input.FocusedControl = button;
        var dialog = AddControl<Image>(CreateScreen(20), 0, 0, 1280, 720);
        // This button was added first, but its flag puts it behind the answer in the order of the
        // Tab key.
        AddControl<Button>(dialog.Node, 0, 0).IsLastInTabOrder = true;
        var answer = AddControl<Button>(dialog.Node, 200, 0);
        _world.TapKey(Key.Tab);
        Assert.Equal(answer, Input.FocusedControl);
    }

    [Fact]
    public void Tab_moves_on_while_held_and_from_a_button_that_was_disabled_or_hidden()
    {
        var screen = CreateScreen();
        var buttons = Enumerable.Range(0, 4).Select(i => AddControl<Button>(screen, 100 * i, 0)).ToArray();
        // The order for Tab is now 1, 2, 3, 0.
        buttons[0].IsLastInTabOrder = true;
        _world.PressKey(Key.Tab);
        // A second press without a release stands for the repetition of a held key. The two
        // presses move the focus to button 1 and then to button 2.
        _world.PressKey(Key.Tab);
        _world.RunFrame();
        Assert.Equal(buttons[2], Input.FocusedControl);
        // The focused button drops out, but Tab continues from its place in the order and doesn't
        // start again at button 1.
        buttons[2].Interactable = false;
        _world.TapKey(Key.Tab);
        Assert.Equal(buttons[3], Input.FocusedControl);
        buttons[3].Node.SetActive(false);
        _world.TapKey(Key.Tab);
        Assert.Equal(buttons[0], Input.FocusedControl);

        // When another page opens, Tab begins with the first control.
        buttons[2].Interactable = true;
        Input.FocusedControl = buttons[2];
        buttons[2].Node.SetActive(false);
        // Freezing and unfreezing the display marks a change of page. Without it, Tab would
        // continue behind the hidden button 2, as it did above.
        _world.FreezeDisplay();
        _world.UnfreezeDisplay();
        _world.TapKey(Key.Tab);
        Assert.Equal(buttons[1], Input.FocusedControl);
    }

    [Fact]
    public void Tab_and_Enter_reach_only_controls_that_the_pointer_could_click()
    {
        var page = CreateScreen();
        var navigationBarScreen = CreateScreen(10);
        var clickedButtonNames = "";
        foreach (var (name, place) in new[] { ("a", navigationBarScreen), ("b", navigationBarScreen), ("c", page) })
        {
            // The letters give the places: a is at x = 0, b at 100 and c at 200.
            var button = AddControl<Button>(place, 100 * (name[0] - 'a'), 0);
            button.Interactable = name != "b";
            button.Clicked.Add(() => clickedButtonNames += name);
        }
        // Enter has no effect on buttons that have only just appeared, so they must first be
        // visible for a while.
        _world.RunFrames(15);
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        // Tab skips b, which is disabled, and goes on from the screen in front to the page behind
        // it.
        Assert.Equal("ac", clickedButtonNames);

        // The image covers both screens and offers no control itself. Button c still has the
        // focus, but neither Enter nor Tab may reach anything below the dialog.
        var dialog = AddControl<Image>(CreateScreen(20), 0, 0, 1280, 720);
        _world.TapKey(Key.Enter);
        _world.TapKey(Key.Tab);
        _world.TapKey(Key.Enter);
        Assert.Equal("ac", clickedButtonNames);

        // The focus is still below the dialog, but what the player types is meant for the dialog.
        var field = AddControl<TextInput>(dialog.Node, 0, 0);
        _world.Type("d");
        _world.RunFrame();
        Assert.Equal("d", field.Text);
    }
}

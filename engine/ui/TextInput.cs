using SkiaSharp;

namespace Engine;

/// <summary>
/// A text field with one line. It shows its text in a label, which it sets to <see cref="Label.IsPlainText"/>.
/// </summary>
public sealed class TextInput : Control
{
    private const float DoubleClickSeconds = .4f;

    private string _text = "";
    private int _caretIndex, _firstVisibleIndex;

    /// <summary>The end of the selected text that isn't at the caret. If both are equal, nothing is selected.</summary>
    private int _selectionAnchorIndex;

    private float _lastFieldWidth;
    private Label? _typedTextLabel;
    private Image? _caretImage, _selectionImage;
    private float _secondsSinceBlinkRestart;
    private double _lastPressTime = -DoubleClickSeconds;

    /// <summary>A drag over the text selects it.</summary>
    public override bool AcceptsDrags => true;

    public SubscribableEvent<string> Changed { get; } = new();

    /// <summary>Raised when Enter is pressed.</summary>
    public SubscribableEvent<string> Submitted { get; } = new();

    /// <summary>Raised when the field loses the focus, for example by Enter, Escape or a click elsewhere.</summary>
    public SubscribableEvent<string> EditingEnded { get; } = new();

    /// <summary>The maximum number of characters; 0 for no limit.</summary>
    public int MaxLength { get; set; }

    /// <summary>
    /// Whether the caret always stays at the end. For fields that draw
    /// each character in a box of its own, where no caret is visible.
    /// </summary>
    public bool HasFixedCaret { get; set; }

    /// <summary>
    /// Checks each character that is typed or pasted. Receives the text so far, the
    /// position and the character; returns the character to insert, or '\0' for none.
    /// </summary>
    public Func<string, int, char, char>? FilterCharacter { get; set; }

    /// <summary>
    /// Extracts the value for this field from a pasted text, such as the code
    /// from an invitation. The result replaces the whole text of the field.
    /// </summary>
    public Func<string, string>? ExtractValueFromPastedText { get; set; }

    /// <summary>A node that is shown while the field is empty.</summary>
    public Node? Placeholder
    {
        get;
        set
        {
            field = value;
            Show();
        }
    }

    public SKColor CaretColor { get; set; } = SKColors.White;

    public Label? TypedTextLabel
    {
        get => _typedTextLabel;
        set
        {
            _typedTextLabel = value;
            if (value == null) return;
            value.IsPlainText = value.ShouldAvoidAbbreviations = true;
            Show();
        }
    }

    public string Text
    {
        get => _text;
        set
        {
            // Remove characters that the typeface doesn't have: names from older versions
            // may contain such letters, and half of a surrogate pair can't be drawn at all.
            value = string.Concat((value ?? "").Where(Fonts.HasCharacter));
            if (MaxLength > 0 && value.Length > MaxLength) value = value[..MaxLength];
            if (_text == value) return;
            _text = value;
            MoveCaret(Input.FocusedControl == this ? Math.Min(_caretIndex, value.Length) : value.Length);
            Show();
            Changed.Raise(value);
        }
    }

    protected internal override void OnPointerDown(PointerEvent pointer)
    {
        base.OnPointerDown(pointer);
        if (!AcceptsInput || _typedTextLabel == null) return;
        var previousCaretIndex = _caretIndex;
        MoveCaret(FindIndexAt(pointer), Input.IsHeld(Engine.Key.Shift) && Input.FocusedControl == this);
        Input.FocusedControl = this;
        var isDoubleClick = Clock.RealTime - _lastPressTime < DoubleClickSeconds && _caretIndex == previousCaretIndex;
        _lastPressTime = Clock.RealTime;
        if (isDoubleClick)
        {
            MoveCaret(Skip(_caretIndex, -1, isInWord: true));
            MoveCaret(Skip(_caretIndex, 1, isInWord: true), isSelecting: true);
        }
        Show();
    }

    protected internal override void OnDrag(PointerEvent pointer)
    {
        if (Input.FocusedControl != this) return;
        MoveCaret(FindIndexAt(pointer), isSelecting: true);
        Show();
    }

    private int FindIndexAt(PointerEvent pointer)
    {
        var x = _typedTextLabel!.Node.Rect.ToLocal(pointer.Position).X;
        // Left of the field, a drag reaches the text that is scrolled out of view.
        if (x < 0 && _firstVisibleIndex > 0) return _firstVisibleIndex - 1;
        using var font = Fonts.CreateFont(_typedTextLabel.Style);
        return _firstVisibleIndex + font.BreakText(_text.AsSpan(_firstVisibleIndex),
            Math.Max(0, x + _typedTextLabel.Style.Size / 4));
    }

    protected override void OnPress() => Input.FocusedControl = this;

    internal void OnFocusChanged(bool on)
    {
        _secondsSinceBlinkRestart = 0;
        _selectionAnchorIndex = _caretIndex;
        if (!on) _firstVisibleIndex = 0;
        Show();
        if (!on) EditingEnded.Raise(_text);
    }

    internal override void Type(string text)
    {
        var (start, end) = Selection;
        var now = _text.Remove(start, end - start);
        var caretIndex = start;
        // Pasted text may contain a letter and its accent as two characters. Normalize()
        // combines them into one, because the typeface only has accented letters. Remove
        // halves of surrogate pairs first, because Normalize() would throw an exception.
        foreach (var typedCharacter in string
            .Concat(text.Where(letter => letter != '\uFFFE' && !char.IsSurrogate(letter))).Normalize())
        {
            if ((MaxLength > 0 && now.Length >= MaxLength) || char.IsControl(typedCharacter)
                || !Fonts.HasCharacter(typedCharacter))
                continue;
            var accepted = FilterCharacter?.Invoke(now, caretIndex, typedCharacter) ?? typedCharacter;
            if (accepted == '\0') continue;
            now = now.Insert(caretIndex, accepted.ToString());
            caretIndex++;
        }
        // If the field accepts none of the characters, the selected text stays.
        if (caretIndex > start) SetText(now, caretIndex);
    }

    public void Paste()
    {
        var pastedText = ExtractValueFromPastedText?.Invoke(Clipboard.Text) ?? Clipboard.Text;
        if (ExtractValueFromPastedText != null && pastedText.Length > 0) SelectAll();
        Type(pastedText);
    }

    private void SetText(string text, int caretIndex)
    {
        _caretIndex = caretIndex;
        Text = text;
        MoveCaret(_caretIndex);
        Show();
    }

    // ---- Caret and selection ----

    private (int Start, int End) Selection =>
        (Math.Min(_caretIndex, _selectionAnchorIndex), Math.Max(_caretIndex, _selectionAnchorIndex));

    internal void SelectAll()
    {
        _selectionAnchorIndex = 0;
        MoveCaret(_text.Length, isSelecting: true);
        Show();
    }

    internal void MoveCaretToEnd()
    {
        MoveCaret(_text.Length);
        Show();
    }

    private void MoveCaret(int index, bool isSelecting = false)
    {
        _caretIndex = HasFixedCaret ? _text.Length : index;
        if (!isSelecting) _selectionAnchorIndex = _caretIndex;
    }

    /// <summary>Finds the end of the next word, or for a negative direction the start of the previous one.</summary>
    private int FindWordEnd(int index, int direction) =>
        Skip(Skip(index, direction, isInWord: false), direction, isInWord: true);

    /// <summary>Skips characters as long as they are in a word, or as long as they are between words.</summary>
    private int Skip(int index, int direction, bool isInWord)
    {
        for (;; index += direction)
        {
            var next = direction < 0 ? index - 1 : index;
            if (next < 0 || next == _text.Length || char.IsLetterOrDigit(_text[next]) != isInWord) return index;
        }
    }

    internal override void Key(Key key)
    {
        _secondsSinceBlinkRestart = 0;
        var (start, end) = Selection;
        var isControlHeld = Input.IsHeld(Engine.Key.Control);
        var isShiftHeld = Input.IsHeld(Engine.Key.Shift);
        switch (key)
        {
            case Engine.Key.Left or Engine.Key.Right:
                var direction = key == Engine.Key.Left ? -1 : 1;
                if (isControlHeld)
                    MoveCaret(FindWordEnd(_caretIndex, direction), isShiftHeld);
                else if (end > start && !isShiftHeld)
                    MoveCaret(direction < 0 ? start : end);
                else
                    MoveCaret(Math.Clamp(_caretIndex + direction, 0, _text.Length), isShiftHeld);
                break;
            case Engine.Key.Home:
                MoveCaret(0, isShiftHeld);
                break;
            case Engine.Key.End:
                MoveCaret(_text.Length, isShiftHeld);
                break;
            case Engine.Key.Backspace or Engine.Key.Delete:
                if (end == start)
                {
                    // Without a selection, these keys delete a character, or with Ctrl a word.
                    var step = key == Engine.Key.Backspace ? -1 : 1;
                    var other = isControlHeld
                        ? FindWordEnd(_caretIndex, step)
                        : Math.Clamp(_caretIndex + step, 0, _text.Length);
                    (start, end) = (Math.Min(_caretIndex, other), Math.Max(_caretIndex, other));
                }
                SetText(_text.Remove(start, end - start), start);
                return;
            // Ctrl+Q selects everything, too: keys are named by their position on an
            // English keyboard, and French ones have the A where others have the Q.
            case Engine.Key.A or Engine.Key.Q when isControlHeld:
                SelectAll();
                return;
            case Engine.Key.V when isControlHeld:
                Paste();
                return;
            case Engine.Key.C or Engine.Key.X when isControlHeld && end > start:
                Clipboard.Text = _text[start..end];
                if (key == Engine.Key.X) SetText(_text.Remove(start, end - start), start);
                return;
            case Engine.Key.Enter:
                Submitted.Raise(_text);
                if (Input.FocusedControl == this) Input.FocusedControl = null;
                return;
            // Other keys leave the text selected, so that what they type replaces it.
            default:
                return;
        }
        Show();
    }

    private void Show()
    {
        if (Node == null) return;
        Placeholder?.SetActive(_text.Length == 0);
        if (_typedTextLabel == null) return;
        var isFocused = Input.FocusedControl == this;
        using var font = Fonts.CreateFont(_typedTextLabel.Style);
        _lastFieldWidth = _typedTextLabel.Node.Rect.Width;
        var availableWidth = _lastFieldWidth - 4;

        // If the text is too long for the field, show the part round the caret.
        _firstVisibleIndex = isFocused ? Math.Min(_firstVisibleIndex, _caretIndex) : 0;
        while (isFocused && _firstVisibleIndex < _caretIndex
            && font.MeasureText(_text.AsSpan(_firstVisibleIndex, _caretIndex - _firstVisibleIndex)) > availableWidth)
            _firstVisibleIndex++;
        var visibleText = _text[_firstVisibleIndex..];
        if (isFocused) visibleText = visibleText[..font.BreakText(visibleText, Math.Max(availableWidth, 0) + 4)];
        _typedTextLabel.Text = visibleText;

        _caretImage?.Node.SetActive(isFocused);
        _selectionImage?.Node.SetActive(isFocused);
        if (!isFocused) return;
        _selectionImage ??= AddImage("Selection");
        _caretImage ??= AddImage("Caret");
        _selectionImage.Color = CaretColor.WithAlpha(90);
        _caretImage.Color = CaretColor;
        var (start, end) = Selection;
        var selectionX = MeasureUpTo(start);
        var height = _typedTextLabel.Style.Size * 1.2f;
        _selectionImage.Node.Rect.PlaceLeftCentre(selectionX, MeasureUpTo(end) - selectionX, height);
        _caretImage.Node.Rect.PlaceLeftCentre(MeasureUpTo(_caretIndex) - 1, 2, height);

        Image AddImage(string name)
        {
            var image = new Node(name, _typedTextLabel.Node).Add<Image>();
            image.CatchesTouches = false;
            return image;
        }

        float MeasureUpTo(int index) =>
            font.MeasureText(visibleText.AsSpan(0, Math.Clamp(index - _firstVisibleIndex, 0, visibleText.Length)));
    }

    protected internal override void OnFrame()
    {
        if (_caretImage == null || Input.FocusedControl != this) return;
        if (_lastFieldWidth != _typedTextLabel!.Node.Rect.Width) Show();
        _secondsSinceBlinkRestart += Clock.RealDelta;
        _caretImage.Enabled = _secondsSinceBlinkRestart % 1 < 0.6f;
    }
}

/// <summary>The system's clipboard. Without a window, the game uses a clipboard of its own.</summary>
public static class Clipboard
{
    public static string Text
    {
        get => World.Current.Input.Device?.Clipboard ?? World.Current.Input.LocalClipboard;
        set
        {
            World.Current.Input.LocalClipboard = value;
            if (World.Current.Input.Device is { } device) device.Clipboard = value;
        }
    }
}

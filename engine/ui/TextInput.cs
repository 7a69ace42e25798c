using SkiaSharp;

namespace Engine;

/// <summary>
/// A text field with one line. It shows its text in a label, which it sets to <see cref="Label.IsPlainText"/>.
/// </summary>
public sealed class TextInput : Control
{
    private string _text = "";
    private int _caretIndex, _firstVisibleIndex;
    private float _lastFieldWidth;
    private Label? _typedTextLabel;
    private Image? _caretImage;
    private bool _isAllTextSelected;
    private float _secondsSinceBlinkRestart;

    public SubscribableEvent<string> Changed { get; } = new();

    /// <summary>Raised when Enter is pressed.</summary>
    public SubscribableEvent<string> Submitted { get; } = new();

    /// <summary>Raised when the field loses the focus, for example by Enter, Escape or a click elsewhere.</summary>
    public SubscribableEvent<string> EditingEnded { get; } = new();

    /// <summary>The maximum number of characters; 0 for no limit.</summary>
    public int MaxLength { get; set; }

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
            _caretIndex = Math.Min(_caretIndex, value.Length);
            if (Input.FocusedControl != this) _caretIndex = value.Length;
            Show();
            Changed.Raise(value);
        }
    }

    protected internal override void OnPointerClick(PointerEvent pointer)
    {
        base.OnPointerClick(pointer);
        if (!AcceptsInput || _typedTextLabel == null) return;
        var x = _typedTextLabel.Node.Rect.ToLocal(pointer.Position).X;
        using var font = Fonts.CreateFont(_typedTextLabel.Style);
        _caretIndex = _firstVisibleIndex + font.BreakText(_text.AsSpan(_firstVisibleIndex),
            Math.Max(0, x + _typedTextLabel.Style.Size / 4));
        Show();
    }

    protected override void OnPress() => Input.FocusedControl = this;

    internal void OnFocusChanged(bool on)
    {
        _secondsSinceBlinkRestart = 0;
        _isAllTextSelected = false;
        if (!on) _firstVisibleIndex = 0;
        Show();
        if (!on) EditingEnded.Raise(_text);
    }

    internal override void Type(string text)
    {
        if (_isAllTextSelected) Clear();
        var now = _text;
        // Pasted text may contain a letter and its accent as two characters. Normalize()
        // combines them into one, because the typeface only has accented letters. Remove
        // halves of surrogate pairs first, because Normalize() would throw an exception.
        foreach (var typedCharacter in string
            .Concat(text.Where(letter => letter != '\uFFFE' && !char.IsSurrogate(letter))).Normalize())
        {
            if ((MaxLength > 0 && now.Length >= MaxLength) || char.IsControl(typedCharacter)
                || !Fonts.HasCharacter(typedCharacter))
                continue;
            var accepted = FilterCharacter?.Invoke(now, _caretIndex, typedCharacter) ?? typedCharacter;
            if (accepted == '\0') continue;
            now = now.Insert(_caretIndex, accepted.ToString());
            _caretIndex++;
        }
        Text = now;
        Show();
    }

    public void Paste()
    {
        var pastedText = ExtractValueFromPastedText?.Invoke(Clipboard.Text) ?? Clipboard.Text;
        if (ExtractValueFromPastedText != null && pastedText.Length > 0) Clear();
        Type(pastedText);
    }

    private void Clear()
    {
        _isAllTextSelected = false;
        _caretIndex = 0;
        Text = "";
    }

    internal override void Key(Key key)
    {
        _secondsSinceBlinkRestart = 0;
        switch (key)
        {
            case Engine.Key.Left:
                _caretIndex = Math.Max(0, _caretIndex - 1);
                break;
            case Engine.Key.Right:
                _caretIndex = Math.Min(_text.Length, _caretIndex + 1);
                break;
            case Engine.Key.Home:
                _caretIndex = 0;
                break;
            case Engine.Key.End:
                _caretIndex = _text.Length;
                break;
            case Engine.Key.Backspace when _isAllTextSelected:
                Clear();
                return;
            case Engine.Key.Backspace when _caretIndex > 0:
                _caretIndex--;
                Text = _text.Remove(_caretIndex, 1);
                break;
            case Engine.Key.Delete when _isAllTextSelected:
                Clear();
                return;
            case Engine.Key.Delete when _caretIndex < _text.Length:
                Text = _text.Remove(_caretIndex, 1);
                break;
            // Ctrl+Q selects everything, too: keys are named by their position on an
            // English keyboard, and French ones have the A where others have the Q.
            case Engine.Key.A or Engine.Key.Q when Input.IsHeld(Engine.Key.Control):
                _isAllTextSelected = _text.Length > 0;
                return;
            case Engine.Key.V when Input.IsHeld(Engine.Key.Control):
                Paste();
                return;
            case Engine.Key.C when Input.IsHeld(Engine.Key.Control):
                Clipboard.Text = _text;
                return;
            case Engine.Key.Enter:
                Submitted.Raise(_text);
                if (Input.FocusedControl == this) Input.FocusedControl = null;
                return;
            // Other keys leave the text selected, so that what they type replaces it.
            default:
                return;
        }
        _isAllTextSelected = false;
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

        if (!isFocused)
        {
            _caretImage?.Node.SetActive(false);
            return;
        }
        if (_caretImage == null)
        {
            _caretImage = new Node("Caret", _typedTextLabel.Node).Add<Image>();
            _caretImage.CatchesTouches = false;
        }
        _caretImage.Color = CaretColor;
        _caretImage.Node.Rect.PlaceLeftCentre(
            font.MeasureText(_text.AsSpan(_firstVisibleIndex, _caretIndex - _firstVisibleIndex)) - 1, 2,
            _typedTextLabel.Style.Size * 1.2f);
        _caretImage.Node.SetActive(true);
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

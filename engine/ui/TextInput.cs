using SkiaSharp;

namespace Engine;

/// <summary>A text field with one line. It shows its text in a label, which it sets to <see cref="Label.Plain"/>.</summary>
public sealed class TextInput : Control
{
    private string _text = "";
    private int _caret, _firstVisible;
    private float _room;
    private Label? _label;
    private Image? _caretImage;
    private bool _selected;
    private float _blink;

    public Signal<string> Changed { get; } = new();

    /// <summary>Raised when Enter is pressed.</summary>
    public Signal<string> Submitted { get; } = new();

    /// <summary>Raised when the field loses the focus, for example by Enter, Escape or a click elsewhere.</summary>
    public Signal<string> Ended { get; } = new();

    /// <summary>The maximum number of characters; 0 for no limit.</summary>
    public int Limit { get; set; }

    /// <summary>
    /// Checks each character that is typed or pasted. Receives the text so far, the
    /// position and the character; returns the character to insert, or '\0' for none.
    /// </summary>
    public Func<string, int, char, char>? Accept { get; set; }

    /// <summary>
    /// Extracts the value for this field from a pasted text, such as the code
    /// from an invitation. The result replaces the whole text of the field.
    /// </summary>
    public Func<string, string>? Find { get; set; }

    /// <summary>A node that is shown while the field is empty.</summary>
    public Node? Placeholder { get; set { field = value; Show(); } }

    public SKColor CaretColor { get; set; } = SKColors.White;

    public Label? Label
    {
        get => _label;
        set
        {
            _label = value;
            if (value == null) return;
            value.Plain = value.KeepsWords = true;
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
            value = string.Concat((value ?? "").Where(Fonts.Has));
            if (Limit > 0 && value.Length > Limit) value = value[..Limit];
            if (_text == value) return;
            _text = value;
            _caret = Math.Min(_caret, value.Length);
            if (Input.Focus != this) _caret = value.Length;
            Show();
            Changed.Raise(value);
        }
    }

    protected internal override void OnPointerClick(PointerEvent pointer)
    {
        base.OnPointerClick(pointer);
        if (!AcceptsInput || _label == null) return;
        var x = _label.Node.Rect.ToLocal(pointer.Position).X;
        using var font = Fonts.Font(_label.Style);
        _caret = _firstVisible + font.BreakText(_text.AsSpan(_firstVisible), Math.Max(0, x + _label.Style.Size / 4));
        Show();
    }

    protected override void Press() => Input.Focus = this;

    internal void FocusChanged(bool on)
    {
        _blink = 0;
        _selected = false;
        if (!on) _firstVisible = 0;
        Show();
        if (!on) Ended.Raise(_text);
    }

    internal override void Type(string text)
    {
        if (_selected) Clear();
        var now = _text;
        // Combine letters with accents that were pasted as separate characters, because the typeface only
        // has them combined. Remove halves of surrogate pairs first: damaged text can't be normalised.
        foreach (var typed in string.Concat(text.Where(sign => sign != '\uFFFE' && !char.IsSurrogate(sign))).Normalize())
        {
            if ((Limit > 0 && now.Length >= Limit) || char.IsControl(typed) || !Fonts.Has(typed)) continue;
            var accepted = Accept?.Invoke(now, _caret, typed) ?? typed;
            if (accepted == '\0') continue;
            now = now.Insert(_caret, accepted.ToString());
            _caret++;
        }
        Text = now;
        Show();
    }

    public void Paste()
    {
        var pasted = Find?.Invoke(Clipboard.Text) ?? Clipboard.Text;
        if (Find != null && pasted.Length > 0) Clear();
        Type(pasted);
    }

    private void Clear()
    {
        _selected = false;
        _caret = 0;
        Text = "";
    }

    internal override void Key(Key key)
    {
        _blink = 0;
        switch (key)
        {
            case Engine.Key.Left: _caret = Math.Max(0, _caret - 1); break;
            case Engine.Key.Right: _caret = Math.Min(_text.Length, _caret + 1); break;
            case Engine.Key.Home: _caret = 0; break;
            case Engine.Key.End: _caret = _text.Length; break;
            case Engine.Key.Backspace when _selected: Clear(); return;
            case Engine.Key.Backspace when _caret > 0:
                _caret--;
                Text = _text.Remove(_caret, 1);
                break;
            case Engine.Key.Delete when _selected: Clear(); return;
            case Engine.Key.Delete when _caret < _text.Length: Text = _text.Remove(_caret, 1); break;
            // Keys are named by their position on an English keyboard: on French ones, A is where others have Q.
            case Engine.Key.A or Engine.Key.Q when Input.Held(Engine.Key.Control): _selected = _text.Length > 0; return;
            case Engine.Key.V when Input.Held(Engine.Key.Control): Paste(); return;
            case Engine.Key.C when Input.Held(Engine.Key.Control): Clipboard.Text = _text; return;
            case Engine.Key.Enter:
                Submitted.Raise(_text);
                if (Input.Focus == this) Input.Focus = null;
                return;
            // Other keys leave the text selected, so that what they type replaces it.
            default: return;
        }
        _selected = false;
        Show();
    }

    private void Show()
    {
        if (Node == null) return;
        Placeholder?.SetActive(_text.Length == 0);
        if (_label == null) return;
        var focused = Input.Focus == this;
        using var font = Fonts.Font(_label.Style);
        _room = _label.Node.Rect.Width;
        var room = _room - 4;

        // If the text is too long for the field, show the part round the caret.
        _firstVisible = focused ? Math.Min(_firstVisible, _caret) : 0;
        while (focused && _firstVisible < _caret && font.MeasureText(_text.AsSpan(_firstVisible, _caret - _firstVisible)) > room) _firstVisible++;
        var shown = _text[_firstVisible..];
        if (focused) shown = shown[..font.BreakText(shown, Math.Max(room, 0) + 4)];
        _label.Text = shown;

        if (!focused)
        {
            _caretImage?.Node.SetActive(false);
            return;
        }
        if (_caretImage == null)
        {
            _caretImage = new Node("Caret", _label.Node).Add<Image>();
            _caretImage.CatchesTouches = false;
        }
        _caretImage.Color = CaretColor;
        _caretImage.Node.Rect.LeftCentre(font.MeasureText(_text.AsSpan(_firstVisible, _caret - _firstVisible)) - 1, 2, _label.Style.Size * 1.2f);
        _caretImage.Node.SetActive(true);
    }

    protected internal override void OnFrame()
    {
        if (_caretImage == null || Input.Focus != this) return;
        if (_room != _label!.Node.Rect.Width) Show();
        _blink += Clock.RealDelta;
        _caretImage.Enabled = _blink % 1 < 0.6f;
    }
}

/// <summary>The system's clipboard. Without a window, the game uses one of its own.</summary>
public static class Clipboard
{
    public static string Text
    {
        get => World.Current.Input.Device?.Clipboard ?? World.Current.Input.OwnClipboard;
        set
        {
            World.Current.Input.OwnClipboard = value;
            if (World.Current.Input.Device is { } device) device.Clipboard = value;
        }
    }
}

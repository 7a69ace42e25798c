using System.Globalization;
using System.Numerics;
using System.Text;
using System.Text.RegularExpressions;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Shows text in a box. Understands the tags b, color, size, link and sprite, unless it is <see cref="Plain"/>. Text that
/// is too long is first condensed to 85 % of its width, then cut off with "…". Setting the same text again costs nothing.
/// </summary>
public partial class Label : Graphic, IMeasured
{
    private const float Narrowest = 0.85f;

    private string _text = "";
    private TextStyle _style = new(17, 23);
    private TextBlock? _block;
    private float _blockWidth = -1, _blockHeight = -1, _wide = -1;

    public Label() => CatchesTouches = false;

    public string Text
    {
        get => _text;
        set
        {
            value ??= "";
            if (_text == value) return;
            _text = value;
            Changed();
        }
    }

    /// <summary>Sets the text from a string builder. Allocates a string only if the text has changed.</summary>
    public void SetText(StringBuilder text)
    {
        if (!text.Equals(_text.AsSpan())) Text = text.ToString();
    }

    public void SetText(ReadOnlySpan<char> text)
    {
        if (!text.SequenceEqual(_text)) Text = text.ToString();
    }

    public TextStyle Style
    {
        get => _style;
        set
        {
            if (_style == value) return;
            _style = value;
            Changed();
        }
    }

    /// <summary>
    /// Whether tags are shown as plain text and line breaks are removed. Use it for names and everything else that
    /// players typed. A name that is too long has its first words shortened to initials before it is cut off.
    /// </summary>
    public bool Plain { get; set { if (field != value) { field = value; Changed(); } } }

    /// <summary>
    /// Whether a plain text that is too long is cut off without being shortened
    /// to initials. For sentences, and for text that a player is typing.
    /// </summary>
    public bool KeepsWords { get; set; }

    public bool Wrap { get; set { if (field != value) { field = value; Changed(); } } }

    /// <summary>The maximum number of lines; 0 allows as many as fit into the box.</summary>
    public int MaxLines { get; set { if (field != value) { field = value; Changed(); } } }

    /// <summary>Whether inline sprites are drawn in the colour of the text.</summary>
    public bool TintSprites { get; set { if (field != value) { field = value; Repaint(); } } }

    public Align Horizontal { get; set { if (field != value) { field = value; Repaint(); } } }
    public Align Vertical { get; set { if (field != value) { field = value; Repaint(); } } } = Align.Centre;

    /// <summary>Whether the text was cut off because it doesn't fit into the box.</summary>
    public bool Truncated => Block(Node.Rect.Size).Truncated;

    /// <summary>Whether a word had to be split between two lines because it is wider than the box.</summary>
    public bool BreaksWords => Block(Node.Rect.Size).BreaksWords;

    /// <summary>The text without its tags.</summary>
    public string VisibleText => Plain ? _text : TextBlock.Strip(_text);

    public float PreferredWidth
    {
        get
        {
            if (_wide >= 0) return _wide;
            using var block = new TextBlock(_text, _style, Plain, float.PositiveInfinity, 0, false);
            return _wide = MathF.Ceiling(block.Width);
        }
    }

    public float PreferredHeight(float width)
    {
        if (!Wrap && !_text.Contains('\n')) return _style.LineHeight;
        using var block = new TextBlock(_text, _style, Plain, Wrap ? width + 0.5f : float.PositiveInfinity, MaxLines, Wrap);
        return block.Height;
    }

    /// <summary>The link under a screen point (pixels, y up), or null.</summary>
    public string? LinkAt(Vector2 screenPoint)
    {
        var size = Node.Rect.Size;
        var at = Node.Rect.ToLocal(screenPoint);
        return Block(size).LinkAt(at.X, at.Y - Top(size.Y), size.X, Horizontal);
    }

    protected internal override float Spread => _style.Size * 0.4f;

    private void Changed()
    {
        _block?.Dispose();
        _block = null;
        _wide = -1;
        if (Node == null) return;
        Repaint();
        if (Node.Parent?.Layout == null && Node.Layout == null) return;
        Rect.LayoutChanged(Node.Parent);
        World.Current.Canvases.Touch();
    }

    private TextBlock Block(Vector2 size)
    {
        if (_block != null && _blockWidth == size.X && _blockHeight == size.Y) return _block;
        _block?.Dispose();
        _blockWidth = size.X;
        _blockHeight = size.Y;
        var lines = MaxLines;
        if (Wrap)
        {
            var room = Math.Max(1, (int)((size.Y + _style.Between + _style.LineHeight * 0.3f) / _style.Step));
            lines = lines == 0 ? room : Math.Min(lines, room);
        }
        _block = new TextBlock(_text, _style, Plain, size.X + 0.5f, lines, Wrap);
        if (!Plain || KeepsWords || Wrap || !_block.Truncated || Initials(_text) is not { } name) return _block;
        _block.Dispose();
        return _block = new TextBlock(name, _style, true, size.X + 0.5f, lines, false);
    }

    /// <summary>The width of the text when it is laid out in at most this width.</summary>
    public float WidthIn(float maxWidth) => Math.Min(maxWidth, MathF.Ceiling(Block(new(maxWidth, Node.Rect.Height)).Width));

    /// <summary>
    /// Shortens a name to initials: "Second Breakfast" becomes "S. Breakfast", and the short words in "Ana de la
    /// Torre" stay. Null if that doesn't make the name shorter, or would make it unrecognisable, as with "Granite GP".
    /// </summary>
    private static string? Initials(string name)
    {
        const int shortest = 4;
        var words = name.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        if (words.Length == 0 || words[^1].Length < shortest && !words[^1].Any(char.IsLower)) return null;
        var isShorter = false;
        for (var i = 0; i + 1 < words.Length; i++)
        {
            if (words[i].Length < shortest) continue;
            words[i] = $"{StringInfo.GetNextTextElement(words[i])}.";
            isShorter = true;
        }
        return isShorter ? string.Join(' ', words) : null;
    }

    private float Top(float height) => Vertical switch
    {
        Align.Centre => (height - _block!.Height) / 2,
        Align.End => height - _block!.Height,
        _ => 0,
    };

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (_text.Length == 0) return;
        var block = Block(new(rect.Width, rect.Height));
        block.Draw(canvas, rect.Width, Top(rect.Height), Horizontal, Color, TintSprites);
    }

    protected internal override void OnRemove()
    {
        _block?.Dispose();
        _block = null;
    }

    /// <summary>Text broken into lines, ready to draw.</summary>
    internal sealed partial class TextBlock : IDisposable
    {
        private readonly List<Piece> _pieces = [];
        private readonly List<float> _lineWidths = [];
        private readonly TextStyle _style;
        private float _squeeze = 1;

        private struct Piece
        {
            public int Line;
            public float X, Width, Size;
            public SKTextBlob? Blob;
            public Sprite? Sprite;
            public SKColor? Color;
            public string? Link;
        }

        private record struct Run(string Text, bool Bold, float Scale, SKColor? Color, string? Link, Sprite? Sprite);

        public float Width { get; private set; }
        public float Height => _style.LineHeight + Math.Max(0, _lineWidths.Count - 1) * _style.Step;
        public bool Truncated { get; private set; }
        public bool BreaksWords { get; private set; }

        public TextBlock(string text, TextStyle style, bool plain, float width, int maxLines, bool wrap)
        {
            _style = style;
            var runs = plain ? [new Run(OneLine(text), false, 1, null, null, null)] : Read(text);
            if (!plain && text.Contains('-')) runs = runs.ConvertAll(run => run with { Text = HyphenOfNumber().Replace(run.Text, "−") });
            Break(runs, width, maxLines, wrap);
            foreach (var line in _lineWidths) Width = Math.Max(Width, line);
        }

        private static string OneLine(string text) => text.AsSpan().ContainsAny('\n', '\r') ? text.ReplaceLineEndings(" ") : text;

        /// <summary>
        /// Matches the hyphen that .NET writes before negative numbers, so that it can be replaced by a
        /// minus sign, which is as wide as the plus sign. Hyphens that stand alone or in dates don't match.
        /// </summary>
        [GeneratedRegex(@"(?<![\w\-.])-(?=[\d\p{Sc}])")]
        private static partial Regex HyphenOfNumber();

        // ---- Tags ----

        private static readonly List<Run> None = [];

        private static List<Run> Read(string text)
        {
            if (text.Length == 0) return None;
            if (!text.Contains('<')) return [new Run(text, false, 1, null, null, null)];
            var runs = new List<Run>();
            var bold = 0;
            var scales = new Stack<float>();
            var colors = new Stack<SKColor?>();
            string? link = null;
            var from = 0;
            for (var i = 0; i < text.Length; i++)
            {
                if (text[i] != '<') continue;
                var end = text.IndexOf('>', i);
                if (end < 0) break;
                var tag = text.AsSpan(i + 1, end - i - 1);
                if (!IsTag(tag)) continue;
                Flush(i);
                from = end + 1;
                var value = Value(tag);
                if (tag is "b") bold++;
                else if (tag is "/b") bold = Math.Max(0, bold - 1);
                else if (tag is "/color") colors.TryPop(out _);
                else if (tag is "/size") scales.TryPop(out _);
                else if (tag is "/link") link = null;
                else if (tag.StartsWith("color")) colors.Push(SKColor.TryParse(Html(value), out var color) ? color : null);
                else if (tag.StartsWith("size")) scales.Push(Scale(value));
                else if (tag.StartsWith("link")) link = value.ToString();
                else if (tag.StartsWith("sprite"))
                    runs.Add(new Run("", false, CurrentScale(), CurrentColor(), link, Content.InlineSprite(value.ToString())));
                i = end;
            }
            Flush(text.Length);
            return runs;

            void Flush(int to)
            {
                if (to > from) runs.Add(new Run(text[from..to], bold > 0, CurrentScale(), CurrentColor(), link, null));
            }

            float CurrentScale() => scales.TryPeek(out var scale) ? scale : 1;
            SKColor? CurrentColor() => colors.TryPeek(out var color) ? color : null;
        }

        public static string Strip(string text)
        {
            if (!text.Contains('<')) return text;
            var read = new StringBuilder();
            foreach (var run in Read(text)) read.Append(run.Text);
            return read.ToString();
        }

        private static bool IsTag(ReadOnlySpan<char> tag) =>
            tag is "b" or "/b" or "/color" or "/size" or "/link" || tag.StartsWith("color=") || tag.StartsWith("size=")
            || tag.StartsWith("link=") || tag.StartsWith("sprite ") || tag.StartsWith("sprite=");

        private static ReadOnlySpan<char> Value(ReadOnlySpan<char> tag)
        {
            var at = tag.IndexOf('=');
            if (at < 0) return default;
            var value = tag[(at + 1)..].Trim();
            if (value.Length == 0 || value[0] != '"') return value;
            value = value[1..];
            var end = value.IndexOf('"');
            return end < 0 ? value : value[..end];
        }

        // Colour tags end with the opacity, but Skia expects it first.
        private static string Html(ReadOnlySpan<char> value) =>
            value.Length == 9 ? $"#{value[7..]}{value[1..7]}" : value.ToString();

        private static float Scale(ReadOnlySpan<char> value)
        {
            var percent = value.EndsWith("%");
            if (!float.TryParse(percent ? value[..^1] : value, CultureInfo.InvariantCulture, out var size)) return 1;
            return Math.Clamp(percent ? size / 100 : size / 17, 0.25f, 4);
        }

        // ---- Lines ----

        private int Weight(in Run run) => run.Bold ? Math.Max(700, _style.Weight) : _style.Weight;

        private void Break(List<Run> runs, float width, int maxLines, bool wrap)
        {
            var x = 0f;
            var line = 0;
            _lineWidths.Add(0);
            foreach (var run in runs)
            {
                if (run.Sprite != null)
                {
                    var height = _style.Size * run.Scale * 1.1f;
                    var wide = height * run.Sprite.Width / Math.Max(1, run.Sprite.Height);
                    if (wrap && x > 0 && x + wide > width) NewLine();
                    var gap = _style.Size * 0.12f;
                    _pieces.Add(new Piece { Line = line, X = x, Width = wide, Size = height, Sprite = run.Sprite, Color = run.Color, Link = run.Link });
                    x += wide + gap;
                    _lineWidths[line] = x;
                    continue;
                }
                using var font = Fonts.Font(_style, run.Scale, Weight(run));
                var kerning = Kerning.Of(Weight(run), _style.Width);
                foreach (var range in run.Text.AsSpan().Split('\n'))
                {
                    if (range.Start.Value > 0) NewLine();
                    Add(run.Text.AsSpan(range), font, kerning, run);
                }
            }

            if (maxLines > 0 && _lineWidths.Count > maxLines)
            {
                Truncated = true;
                Drop(maxLines);
                Ellipsis(maxLines - 1, width, always: true);
            }
            if (float.IsInfinity(width)) return;
            var widest = 0f;
            foreach (var own in _lineWidths) widest = Math.Max(widest, own);
            if (widest <= width) return;
            _squeeze = Math.Max(Narrowest, width / widest);
            for (var i = 0; i < _lineWidths.Count; i++)
                if (_lineWidths[i] * _squeeze > width + 0.01f) Ellipsis(i, width / _squeeze, always: false);
            for (var i = 0; i < _lineWidths.Count; i++) _lineWidths[i] *= _squeeze;

            void NewLine()
            {
                line++;
                x = 0;
                _lineWidths.Add(0);
            }

            void Add(ReadOnlySpan<char> text, SKFont font, Kerning kerning, Run run)
            {
                while (text.Length > 0)
                {
                    var fits = wrap ? Fitting(text, font, kerning, width - x, atStart: x == 0) : text.Length;
                    if (fits == 0)
                    {
                        NewLine();
                        text = text.TrimStart(' ');
                        continue;
                    }
                    BreaksWords |= fits < text.Length && text[fits] != ' ' && text[fits - 1] != ' ';
                    var part = text[..fits];
                    text = text[fits..];
                    if (text.Length > 0) part = part.TrimEnd(' ');
                    Put(part.ToString(), font, kerning, run);
                    if (text.Length == 0) return;
                    NewLine();
                    text = text.TrimStart(' ');
                }
            }

            void Put(string part, SKFont font, Kerning kerning, Run run)
            {
                if (part.Length == 0) return;
                var wide = font.MeasureText(part) + kerning.Of(part, font.Size);
                _pieces.Add(new Piece
                {
                    Line = line, X = x, Width = wide, Size = font.Size, Color = run.Color, Link = run.Link,
                    Blob = kerning.Set(part, font),
                });
                _texts[_pieces.Count - 1] = (part, run);
                x += wide;
                _lineWidths[line] = x;
            }
        }

        private readonly Dictionary<int, (string Text, Run Run)> _texts = [];

        /// <summary>
        /// How many characters fit into a line, up to the last space. A word that is wider than a whole line is condensed or split.
        /// </summary>
        private static int Fitting(ReadOnlySpan<char> text, SKFont font, Kerning kerning, float width, bool atStart)
        {
            if (font.MeasureText(text) + kerning.Of(text, font.Size) <= width) return text.Length;
            var best = 0;
            for (var i = 1; i <= text.Length; i++)
            {
                if (i < text.Length && (text[i] != ' ' || IsBeforeUnit(text, i))) continue;
                if (font.MeasureText(text[..i]) + kerning.Of(text[..i], font.Size) > width) break;
                best = i;
            }
            if (best > 0 || !atStart) return best;
            var word = text.IndexOf(' ') is > 0 and var end ? end : text.Length;
            if ((font.MeasureText(text[..word]) + kerning.Of(text[..word], font.Size)) * Narrowest <= width) return word;
            return Math.Clamp(font.BreakText(text, width), 1, text.Length);
        }

        /// <summary>Whether a space stands between a number and its unit, as in "0.2 s", where no line may break.</summary>
        private static bool IsBeforeUnit(ReadOnlySpan<char> text, int space) => char.IsAsciiDigit(text[space - 1])
            && space + 1 < text.Length && (char.IsLetter(text[space + 1]) || text[space + 1] == '%') && (space + 2 == text.Length || !char.IsLetterOrDigit(text[space + 2]));

        private void Drop(int from)
        {
            for (var i = _pieces.Count - 1; i >= 0 && _pieces[i].Line >= from; i--)
            {
                _pieces[i].Blob?.Dispose();
                _pieces.RemoveAt(i);
            }
            _lineWidths.RemoveRange(from, _lineWidths.Count - from);
        }

        /// <summary>Removes characters from the end of a line until "…" fits.</summary>
        private void Ellipsis(int line, float width, bool always)
        {
            Truncated = true;
            for (var i = _pieces.Count - 1; i >= 0; i--)
            {
                var piece = _pieces[i];
                if (piece.Line != line) continue;
                if (_texts.TryGetValue(i, out var source))
                {
                    using var font = Fonts.Font(_style, source.Run.Scale, Weight(source.Run));
                    var kerning = Kerning.Of(Weight(source.Run), _style.Width);
                    var dots = font.MeasureText("…");
                    if (piece.X + dots <= width)
                    {
                        var room = width - piece.X - dots;
                        var count = piece.Width <= room && always ? source.Text.Length : font.BreakText(source.Text, room);
                        var shown = source.Text.AsSpan(0, count).TrimEnd(" .,").ToString() + "…";
                        piece.Blob?.Dispose();
                        piece.Blob = kerning.Set(shown, font);
                        piece.Width = font.MeasureText(shown) + kerning.Of(shown, font.Size);
                        _pieces[i] = piece;
                        _lineWidths[line] = piece.X + piece.Width;
                        return;
                    }
                }
                else if (piece.X + piece.Width <= width)
                {
                    _lineWidths[line] = piece.X + piece.Width;
                    return;
                }
                piece.Blob?.Dispose();
                _pieces.RemoveAt(i);
                _texts.Remove(i);
            }
            _lineWidths[line] = 0;
        }

        // ---- Drawing ----

        private static float Start(Align align, float room, float own) =>
            align == Align.Centre ? (room - own) / 2 : align == Align.End ? room - own : 0;

        public void Draw(SKCanvas canvas, float width, float top, Align align, SKColor color, bool tintSprites)
        {
            using var paint = new SKPaint { IsAntialias = true };
            if (_squeeze < 1) canvas.Scale(_squeeze, 1);
            foreach (var piece in _pieces)
            {
                var x = Start(align, width, _lineWidths[piece.Line]) / _squeeze + piece.X;

                // Capital letters of this typeface are 0.711 of the font size high. This centres them in the line.
                var baseline = top + piece.Line * _style.Step + _style.LineHeight / 2 + _style.Size * 0.3555f - _style.Lift;
                var tint = piece.Color is { } own ? own.WithAlpha((byte)(own.Alpha * color.Alpha / 255)) : color;
                if (piece.Sprite is { } sprite)
                {
                    var above = baseline - _style.Size * 0.3555f - piece.Size / 2;
                    sprite.Draw(canvas, SKRect.Create(x, above, piece.Width, piece.Size),
                        piece.Color == null && !tintSprites ? SKColors.White.WithAlpha(color.Alpha) : tint);
                    continue;
                }
                paint.Color = tint;
                canvas.DrawText(piece.Blob!, x, baseline, paint);
            }
        }

        public string? LinkAt(float x, float y, float width, Align align)
        {
            var line = (int)MathF.Floor(y / _style.Step);
            foreach (var piece in _pieces)
            {
                if (piece.Line != line || piece.Link == null) continue;
                var start = Start(align, width, _lineWidths[line]) + piece.X * _squeeze;
                if (x >= start && x <= start + piece.Width * _squeeze) return piece.Link;
            }
            return null;
        }

        public void Dispose()
        {
            foreach (var piece in _pieces) piece.Blob?.Dispose();
            _pieces.Clear();
        }
    }
}

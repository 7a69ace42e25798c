/*
 * Lays out and draws text in a UI box, with inline tags, sprites, links, wrapping, condensing and
 * cutting off. The label holds the settings and one cached text block, which it rebuilds when the
 * box size differs and drops when a setter changes the text or its layout. The block reads the
 * text into runs of equal formatting, breaks these into positioned pieces on lines, then makes the
 * lines fit the box. Drawing and link lookup only place the finished pieces. Blocks own native
 * text blobs, so whoever replaces or drops a block has to dispose of it.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using System.Text.RegularExpressions;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Shows text in a box. Understands the tags b, color, size, link and sprite, unless
/// <see cref="IsPlainText"/> is set. Text that is too long is first condensed to 85
/// % of its width, then cut off with "…". Setting the same text again costs nothing.
/// </summary>
public partial class Label : Graphic, IHasPreferredSize
{
    /// <summary>
    /// Both the line breaking and the final fitting use this limit. They have to agree: an overlong
    /// word is left whole only because the fitting step can still condense it this far.
    /// </summary>
    private const float MinCondensedWidthFactor = 0.85f;

    private string _text = "";
    private TextStyle _style = new(17, 23);
    /// <summary>
    /// The layout for the size in the two fields below, or null if it has to be built again.
    /// </summary>
    private TextBlock? _textBlock;
    /// <summary>
    /// Negative values mean "not known yet".
    /// </summary>
    private float _textBlockWidth = -1, _textBlockHeight = -1, _preferredWidth = -1;

    public Label() => CatchesTouches = false;

    public string Text
    {
        get => _text;
        set
        {
            // Null becomes an empty text, so the rest of the class can rely on a string being
            // there.
            value ??= "";
            if (_text == value) return;
            _text = value;
            InvalidateText();
        }
    }

    /// <summary>Sets the text from a string builder. Allocates a string only if the text has changed.</summary>
    public void SetText(StringBuilder text)
    {
        if (!text.Equals(_text.AsSpan())) Text = text.ToString();
    }

    public void SetText(ReadOnlySpan<char> text)
    {
        // Compares before converting, so a text that is set again each frame allocates nothing
        // while it stays the same.
        if (!text.SequenceEqual(_text)) Text = text.ToString();
    }

    public TextStyle Style
    {
        get => _style;
        set
        {
            if (_style == value) return;
            _style = value;
            InvalidateText();
        }
    }

    /// <summary>
    /// Whether tags are shown as plain text and line breaks are removed. Use it for names and everything else that
    /// players typed. A name that is too long has its first words shortened to initials before it is cut off.
    /// </summary>
    public bool IsPlainText { get; set => SetAndInvalidateText(ref field, value); }

    /// <summary>
    /// Whether a plain text that is too long is cut off at its end, without shortening
    /// any words. Set this for sentences, and for text that a player is typing. Other
    /// plain texts, such as names, have their first words shortened to initials.
    /// </summary>
    public bool ShouldAvoidAbbreviations { get; set; }

    /// <summary>
    /// Whether lines break at spaces to fit the width. Without it, only line breaks in a tagged
    /// text start new lines, and the height of the box doesn't limit their number.
    /// </summary>
    public bool Wrap { get; set => SetAndInvalidateText(ref field, value); }

    /// <summary>The maximum number of lines; 0 allows as many as fit into the box.</summary>
    public int MaxLines { get; set => SetAndInvalidateText(ref field, value); }

    /// <summary>Whether inline sprites are drawn in the colour of the text.</summary>
    public bool ShouldTintSprites { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// Alignment is applied while drawing and isn't part of the cached layout, so a change needs
    /// only a repaint.
    /// </summary>
    public Align Horizontal { get; set => SetAndRepaint(ref field, value); }
    public Align Vertical { get; set => SetAndRepaint(ref field, value); } = Align.Centre;

    /// <summary>Whether the text was cut off because it doesn't fit into the box.</summary>
    public bool IsTruncated => GetTextBlock(Node.Rect.Size).IsTruncated;

    /// <summary>Whether a word had to be split between two lines because it is wider than the box.</summary>
    public bool HasSplitWord => GetTextBlock(Node.Rect.Size).HasSplitWord;

    /// <summary>The text without its tags.</summary>
    public string VisibleText => IsPlainText ? _text : TextBlock.RemoveTags(_text);

    /// <summary>
    /// The width of the widest line when nothing limits it, rounded up. It is measured with a
    /// temporary block, so the cached layout stays, and is remembered until the text is
    /// invalidated.
    /// </summary>
    public float PreferredWidth
    {
        get
        {
            if (_preferredWidth >= 0) return _preferredWidth;
            using var block = new TextBlock(_text, _style, IsPlainText, float.PositiveInfinity, 0, false);
            return _preferredWidth = MathF.Ceiling(block.Width);
        }
    }

    public float GetPreferredHeight(float width)
    {
        // Without wrapping and line breaks there is exactly one line, so nothing has to be
        // measured.
        if (!Wrap && !_text.Contains('\n')) return _style.LineHeight;
        // Adds the same 0.5 to the width as GetTextBlock does, so that both break the lines at the
        // same places.
        using var block = new TextBlock(_text, _style, IsPlainText, Wrap ? width + 0.5f : float.PositiveInfinity,
            MaxLines, Wrap);
        return block.Height;
    }

    /// <summary>The link under a screen point (pixels, y up), or null.</summary>
    public string? FindLinkAt(Vector2 screenPoint)
    {
        var size = Node.Rect.Size;
        var localPoint = Node.Rect.ToLocal(screenPoint);
        // GetTextBlock runs before the arguments are evaluated, and Top depends on that because it
        // reads the cached block.
        return GetTextBlock(size).FindLinkAt(localPoint.X, localPoint.Y - Top(size.Y), size.X, Horizontal);
    }

    protected internal override float DrawMargin => _style.Size * 0.4f;

    private void SetAndInvalidateText<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        InvalidateText();
    }

    /// <summary>
    /// Drops everything derived from the text. The caches are cleared even without a node, because
    /// properties can be set before the label has one; repainting and layout need the node.
    /// </summary>
    private void InvalidateText()
    {
        _textBlock?.Dispose();
        _textBlock = null;
        _preferredWidth = -1;
        if (Node == null) return;
        Repaint();
        // The size of the text matters to others only if this node or its parent has a layout.
        // Otherwise a repaint is enough.
        if (Node.Parent?.Layout == null && Node.Layout == null) return;
        Rect.MarkLayoutGroupsChanged(Node.Parent);
        World.Current.Canvases.MarkLayoutChanged();
    }

    /// <summary>
    /// Returns the cached block or builds one for this size. There is only one block at a time: a
    /// call with another size, which GetTextWidth can make, disposes of the previous one, so
    /// callers must not keep the result.
    /// </summary>
    private TextBlock GetTextBlock(Vector2 size)
    {
        if (_textBlock != null && _textBlockWidth == size.X && _textBlockHeight == size.Y) return _textBlock;
        _textBlock?.Dispose();
        _textBlockWidth = size.X;
        _textBlockHeight = size.Y;
        var maxLines = MaxLines;
        if (Wrap)
        {
            // Counts the lines that fit into the height. The extra 0.3 of a line height keeps a
            // last line for which the box is slightly too low, and even a box without height gets
            // one line.
            var fittingLineCount =
                Math.Max(1, (int)((size.Y + _style.LineGap + _style.LineHeight * 0.3f) / _style.Step));
            maxLines = maxLines == 0 ? fittingLineCount : Math.Min(maxLines, fittingLineCount);
        }
        // The extra 0.5 keeps small differences in measuring from condensing or cutting a text
        // whose box is just wide enough.
        _textBlock = new TextBlock(_text, _style, IsPlainText, size.X + 0.5f, maxLines, Wrap);
        // Initials are tried only after the full name has turned out too long on a single line. If
        // even the shortened name is too long, the second block cuts it off.
        if (!IsPlainText || ShouldAvoidAbbreviations || Wrap || !_textBlock.IsTruncated
            || ShortenToInitials(_text) is not { } name)
            return _textBlock;
        _textBlock.Dispose();
        return _textBlock = new TextBlock(name, _style, true, size.X + 0.5f, maxLines, false);
    }

    /// <summary>The width that the text takes up in a box whose width is <paramref name="maxWidth"/>.</summary>
    public float GetTextWidth(float maxWidth) =>
        Math.Min(maxWidth, MathF.Ceiling(GetTextBlock(new(maxWidth, Node.Rect.Height)).Width));

    /// <summary>
    /// Shortens a name to initials: "Second Breakfast" becomes "S. Breakfast", and the short words in "Ana de la
    /// Torre" stay. Null if that doesn't make the name shorter, or would make it unrecognisable, as with "Granite GP".
    /// </summary>
    private static string? ShortenToInitials(string name)
    {
        const int minWordLength = 4;
        var words = name.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        // A short last word without lower-case letters, such as "GP", says too little by itself,
        // so the words before it must stay whole.
        if (words.Length == 0 || (words[^1].Length < minWordLength && !words[^1].Any(char.IsLower))) return null;
        var hasShortenedWord = false;
        // Leaves out the last word, so a name of one word is never shortened.
        for (var i = 0; i + 1 < words.Length; i++)
        {
            if (words[i].Length < minWordLength) continue;
            // Takes a whole text element rather than one char, so that a letter with combining
            // accents or a surrogate pair isn't torn apart.
            words[i] = $"{StringInfo.GetNextTextElement(words[i])}.";
            hasShortenedWord = true;
        }
        return hasShortenedWord ? string.Join(' ', words) : null;
    }

    /// <summary>
    /// The distance from the top of the box to the first line. GetTextBlock must have been called
    /// before, since this reads the cached block. It is negative for centred text that is higher
    /// than the box, which then sticks out equally above and below.
    /// </summary>
    private float Top(float height) => Vertical switch
    {
        Align.Centre => (height - _textBlock!.Height) / 2,
        Align.End => height - _textBlock!.Height,
        _ => 0,
    };

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (_text.Length == 0) return;
        var block = GetTextBlock(new(rect.Width, rect.Height));
        block.Draw(canvas, rect.Width, Top(rect.Height), Horizontal, Color, ShouldTintSprites);
    }

    /// <summary>Draws only this text, at its place on screen, as if nothing covered it.</summary>
    public void DrawAlone(SKCanvas canvas)
    {
        var size = Node.Rect.Size;
        canvas.Save();
        canvas.Concat(CanvasManager.ToSkia(Node.Rect.MatrixToScreen));
        Draw(canvas, new(0, 0, size.X, size.Y));
        canvas.Restore();
    }

    protected internal override void OnRemove()
    {
        // Frees the blobs. With the field set to null, a later request builds a new block instead
        // of using the disposed one.
        _textBlock?.Dispose();
        _textBlock = null;
    }

    /// <summary>Text broken into lines, ready to draw.</summary>
    internal sealed partial class TextBlock : IDisposable
    {
        /// <summary>
        /// In the order of their lines, and from left to right within a line. RemoveLinesFrom and
        /// AddEllipsis rely on this order. The block owns the blobs in the pieces.
        /// </summary>
        private readonly List<TextPiece> _pieces = [];
        /// <summary>
        /// One entry for each line, even an empty one. Uncondensed while Break works, and condensed
        /// once it has finished.
        /// </summary>
        private readonly List<float> _lineWidths = [];
        private readonly TextStyle _style;
        /// <summary>
        /// Horizontal scale of the whole block, from 0.85 to 1, so that all lines look alike.
        /// Positions and widths of pieces stay uncondensed; Draw and FindLinkAt apply the factor.
        /// </summary>
        private float _condensedWidthFactor = 1;

        private struct TextPiece
        {
            public int Line;
            public float X, Width, FontSizeOrSpriteHeight;
            public SKTextBlob? Blob;
            public Sprite? Sprite;
            public SKColor? Color;
            public string? Link;

            /// <summary>The text and its formatting; null if this piece is an image.</summary>
            public (string Text, Run Run)? Source;
        }

        /// <summary>
        /// A stretch of text with the same formatting, or a sprite, whose text is then empty. A
        /// null colour stands for the colour of the label.
        /// </summary>
        private record struct Run(string Text, bool IsBold, float Scale, SKColor? Color, string? Link, Sprite? Sprite);

        public float Width { get; private set; }
        /// <summary>
        /// The gap between lines counts only between them. With a line height of 23 and a step of
        /// 28, three lines take 23 + 2 * 28 = 79.
        /// </summary>
        public float Height => _style.LineHeight + Math.Max(0, _lineWidths.Count - 1) * _style.Step;
        public bool IsTruncated { get; private set; }
        public bool HasSplitWord { get; private set; }

        /// <summary>
        /// Pass an infinite width to measure without condensing or cutting, and 0 for any number of
        /// lines.
        /// </summary>
        public TextBlock(string text, TextStyle style, bool isPlainText, float width, int maxLines, bool canWrap)
        {
            _style = style;
            var runs = isPlainText ? [new Run(RemoveLineBreaks(text), false, 1, null, null, null)] : Read(text);
            // Replaces hyphens only after the tags have been read, so that links and sprite names
            // keep theirs. The pattern sees one run at a time, so "-5" directly after a tag
            // matches whatever stands before the tag.
            if (!isPlainText && text.Contains('-'))
                runs = runs.ConvertAll(run => run with { Text = NegativeNumberHyphen().Replace(run.Text, "−") });
            Break(runs, width, maxLines, canWrap);
            foreach (var lineWidth in _lineWidths) Width = Math.Max(Width, lineWidth);
        }

        /// <summary>
        /// Turns a line break into one space, also "\r\n", so a plain text has no forced line
        /// breaks.
        /// </summary>
        private static string RemoveLineBreaks(string text) =>
            text.AsSpan().ContainsAny('\n', '\r') ? text.ReplaceLineEndings(" ") : text;

        /// <summary>
        /// Matches the hyphen that .NET writes before negative numbers, so that it can be replaced by a
        /// minus sign, which is as wide as the plus sign. Hyphens that stand alone or in dates don't match.
        /// </summary>
        [GeneratedRegex(@"(?<![\w\-.])-(?=[\d\p{Sc}])")]
        private static partial Regex NegativeNumberHyphen();

        /// <summary>
        /// Shared by all empty texts, so the result of Read must not be modified.
        /// </summary>
        private static readonly List<Run> None = [];

        /// <summary>
        /// Splits a tagged text into runs in one pass. Bold tags are counted and sizes and colours
        /// stacked, so they can be nested; links can't, and a closing link tag ends whichever is
        /// open. Closing tags without an opening one do nothing, and tags left open apply up to the
        /// end.
        /// </summary>
        private static List<Run> Read(string text)
        {
            if (text.Length == 0) return None;
            if (!text.Contains('<')) return [new Run(text, false, 1, null, null, null)];
            var runs = new List<Run>();
            var openBoldTagCount = 0;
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
                // Anything else in angle brackets stays visible. The search goes on at the next
                // character, not after the ">", so in "1 < 2 <b>x</b>" the bold tag is still
                // found.
                if (!IsTag(tag)) continue;
                // Has to come before the tag takes effect, because the text in front of it gets
                // the formatting that is current now.
                AddRunUntil(i);
                from = end + 1;
                var value = Value(tag);
                // IsTag has already limited what can arrive here, so checking the beginnings is
                // enough. A colour that can't be read is pushed as null, so that its closing tag
                // doesn't remove an outer colour.
                if (tag is "b")
                    openBoldTagCount++;
                else if (tag is "/b")
                    openBoldTagCount = Math.Max(0, openBoldTagCount - 1);
                else if (tag is "/color")
                    colors.TryPop(out _);
                else if (tag is "/size")
                    scales.TryPop(out _);
                else if (tag is "/link")
                    link = null;
                else if (tag.StartsWith("color"))
                    colors.Push(SKColor.TryParse(ToSkiaColour(value), out var color) ? color : null);
                else if (tag.StartsWith("size"))
                    scales.Push(Scale(value));
                else if (tag.StartsWith("link"))
                    link = value.ToString();
                else if (tag.StartsWith("sprite"))
                    runs.Add(new Run("", false, GetCurrentScale(), GetCurrentColor(), link,
                        Content.GetInlineTextSprite(value.ToString())));
                i = end;
            }
            AddRunUntil(text.Length);
            return runs;

            void AddRunUntil(int to)
            {
                // Tags that follow each other directly leave no text between them, and so no run.
                if (to > from)
                    runs.Add(new Run(text[from..to], openBoldTagCount > 0, GetCurrentScale(), GetCurrentColor(), link,
                        null));
            }

            // The innermost size counts by itself and isn't multiplied with outer ones: 50% inside
            // 200% gives 0.5.
            float GetCurrentScale() => scales.TryPeek(out var scale) ? scale : 1;
            SKColor? GetCurrentColor() => colors.TryPeek(out var color) ? color : null;
        }

        /// <summary>
        /// Uses the same parser as the layout, so both agree on what is a tag. Sprites leave
        /// nothing behind.
        /// </summary>
        public static string RemoveTags(string text)
        {
            if (!text.Contains('<')) return text;
            var visibleText = new StringBuilder();
            foreach (var run in Read(text)) visibleText.Append(run.Text);
            return visibleText.ToString();
        }

        private static bool IsTag(ReadOnlySpan<char> tag) =>
            tag is "b" or "/b" or "/color" or "/size" or "/link" || tag.StartsWith("color=") || tag.StartsWith("size=")
            || tag.StartsWith("link=") || tag.StartsWith("sprite ") || tag.StartsWith("sprite=");

        /// <summary>
        /// The part after the first "=", up to the closing quote if it is quoted: both size=20 and
        /// size="20" give 20. Empty if there is no "=".
        /// </summary>
        private static ReadOnlySpan<char> Value(ReadOnlySpan<char> tag)
        {
            var equalsIndex = tag.IndexOf('=');
            if (equalsIndex < 0) return default;
            var value = tag[(equalsIndex + 1)..].Trim();
            if (value.Length == 0 || value[0] != '"') return value;
            value = value[1..];
            var end = value.IndexOf('"');
            return end < 0 ? value : value[..end];
        }

        // Moves the opacity from the end of a colour tag's value to its beginning, where Skia expects it.
        private static string ToSkiaColour(ReadOnlySpan<char> value) =>
            value.Length == 9 ? $"#{value[7..]}{value[1..7]}" : value.ToString();

        /// <summary>
        /// Converts "150%" to 1.5 and "34" to 34 / 17 = 2, then limits the result to 0.25 to 4. A
        /// value that isn't a number leaves the size unchanged.
        /// </summary>
        private static float Scale(ReadOnlySpan<char> value)
        {
            var isPercentage = value.EndsWith("%");
            if (!float.TryParse(isPercentage ? value[..^1] : value, CultureInfo.InvariantCulture, out var size))
                return 1;
            return Math.Clamp(isPercentage ? size / 100 : size / 17, 0.25f, 4);
        }

        /// <summary>
        /// Bold never makes a text lighter: a style with a weight of 800 stays at 800.
        /// </summary>
        private int GetWeight(in Run run) => run.IsBold ? Math.Max(700, _style.Weight) : _style.Weight;

        /// <summary>
        /// Places all runs first, then drops surplus lines, then condenses, and cuts only what is
        /// still too wide. Dropping comes before condensing so that a line nobody sees can't make
        /// the others narrower.
        /// </summary>
        private void Break(List<Run> runs, float width, int maxLines, bool canWrap)
        {
            var x = 0f;
            var lineIndex = 0;
            _lineWidths.Add(0);
            foreach (var run in runs)
            {
                if (run.Sprite != null)
                {
                    // Sprites are 1.1 times as high as the scaled font size and keep their
                    // proportions. At a size of 20, a sprite of 60 by 30 pixels becomes 44 by 22.
                    var height = _style.Size * run.Scale * 1.1f;
                    var pieceWidth = height * run.Sprite.Width / Math.Max(1, run.Sprite.Height);
                    // A sprite at the start of a line stays there even if it is too wide, since a
                    // new line would give it no more room.
                    if (canWrap && x > 0 && x + pieceWidth > width) StartNewLine();
                    var gap = _style.Size * 0.12f;
                    _pieces.Add(new TextPiece
                    {
                        Line = lineIndex, X = x, Width = pieceWidth, FontSizeOrSpriteHeight = height,
                        Sprite = run.Sprite, Color = run.Color, Link = run.Link
                    });
                    x += pieceWidth + gap;
                    _lineWidths[lineIndex] = x;
                    continue;
                }
                using var font = Fonts.CreateFont(_style, run.Scale, GetWeight(run));
                var kerning = Kerning.GetKerning(GetWeight(run), _style.Width);
                foreach (var range in run.Text.AsSpan().Split('\n'))
                {
                    // Each part but the first follows a line break. An empty part adds no piece,
                    // so two breaks in a row leave an empty line.
                    if (range.Start.Value > 0) StartNewLine();
                    Add(run.Text.AsSpan(range), font, kerning, run);
                }
            }

            if (maxLines > 0 && _lineWidths.Count > maxLines)
            {
                IsTruncated = true;
                RemoveLinesFrom(maxLines);
                // Forced, because the lines after this one are gone and the "…" has to show it
                // even if this line fits completely.
                AddEllipsis(maxLines - 1, width, isForced: true);
            }
            if (float.IsInfinity(width)) return;
            var maxLineWidth = 0f;
            foreach (var own in _lineWidths) maxLineWidth = Math.Max(maxLineWidth, own);
            if (maxLineWidth <= width) return;
            // If the widest line is 100 and the box 90, the factor is 0.9 and nothing is cut. If
            // it is 150, the factor stops at 0.85, and lines wider than 90 / 0.85 = 105.9 are cut.
            _condensedWidthFactor = Math.Max(MinCondensedWidthFactor, width / maxLineWidth);
            // The 0.01 absorbs rounding, as the widest line would otherwise be cut although the
            // factor was computed to make it fit. AddEllipsis works with uncondensed positions, so
            // it gets the width divided by the factor.
            for (var i = 0; i < _lineWidths.Count; i++)
                if (_lineWidths[i] * _condensedWidthFactor > width + 0.01f)
                    AddEllipsis(i, width / _condensedWidthFactor, isForced: false);
            // Must come last, because AddEllipsis stores uncondensed widths.
            for (var i = 0; i < _lineWidths.Count; i++) _lineWidths[i] *= _condensedWidthFactor;

            void StartNewLine()
            {
                lineIndex++;
                x = 0;
                _lineWidths.Add(0);
            }

            void Add(ReadOnlySpan<char> text, SKFont font, Kerning kerning, Run run)
            {
                while (text.Length > 0)
                {
                    var fittingLength = canWrap
                        ? CountFittingCharacters(text, font, kerning, width - x, isLineStart: x == 0)
                        : text.Length;
                    // Happens only if the line already holds something, since at the start of a
                    // line at least one character is taken. This guarantees that the loop ends.
                    if (fittingLength == 0)
                    {
                        StartNewLine();
                        text = text.TrimStart(' ');
                        continue;
                    }
                    HasSplitWord |= fittingLength < text.Length && text[fittingLength] != ' '
                        && text[fittingLength - 1] != ' ';
                    var part = text[..fittingLength];
                    text = text[fittingLength..];
                    // Spaces at a line break would shift centred and right-aligned lines. At the
                    // end of a run they stay, because the next run may continue on this line.
                    if (text.Length > 0) part = part.TrimEnd(' ');
                    AddPiece(part.ToString(), font, kerning, run);
                    if (text.Length == 0) return;
                    StartNewLine();
                    text = text.TrimStart(' ');
                }
            }

            void AddPiece(string part, SKFont font, Kerning kerning, Run run)
            {
                if (part.Length == 0) return;
                // Has to include the kerning, as the blob from Set is drawn with it.
                var pieceWidth = font.MeasureText(part) + kerning.GetKerning(part, font.Size);
                _pieces.Add(new TextPiece
                {
                    Line = lineIndex, X = x, Width = pieceWidth, FontSizeOrSpriteHeight = font.Size, Color = run.Color,
                    Link = run.Link, Blob = kerning.Set(part, font), Source = (part, run),
                });
                x += pieceWidth;
                _lineWidths[lineIndex] = x;
            }
        }

        /// <summary>
        /// How many characters fit into a line, up to the last space. A
        /// word that is wider than a whole line is condensed or split.
        /// </summary>
        private static int CountFittingCharacters(ReadOnlySpan<char> text, SKFont font, Kerning kerning, float width,
            bool isLineStart)
        {
            // The whole rest fits, which also spares the search below.
            if (font.MeasureText(text) + kerning.GetKerning(text, font.Size) <= width) return text.Length;
            var best = 0;
            for (var i = 1; i <= text.Length; i++)
            {
                // Lines may end only before a space or at the end of the text, and not between a
                // number and its unit. Starting at 1 lets IsBeforeUnit look at the character
                // before the space.
                if (i < text.Length && (text[i] != ' ' || IsBeforeUnit(text, i))) continue;
                if (font.MeasureText(text[..i]) + kerning.GetKerning(text[..i], font.Size) > width) break;
                best = i;
            }
            // Zero tells the caller to try again on a new line.
            if (best > 0 || !isLineStart) return best;
            var wordEnd = text.IndexOf(' ') is > 0 and var end ? end : text.Length;
            // In a box 100 wide, a word of 115 stays whole, because 115 * 0.85 = 97.75 fits once
            // condensed. A word of 120 would still need 102 and is split.
            if ((font.MeasureText(text[..wordEnd]) + kerning.GetKerning(text[..wordEnd], font.Size))
                * MinCondensedWidthFactor <= width)
                return wordEnd;
            // Takes at least one character even if the box has no width, so that the caller makes
            // progress.
            return Math.Clamp(font.BreakText(text, width), 1, text.Length);
        }

        /// <summary>
        /// Whether a space stands between a number and its unit, as in "0.2 s", where no line may break.
        /// </summary>
        private static bool IsBeforeUnit(ReadOnlySpan<char> text, int spaceIndex) =>
            char.IsAsciiDigit(text[spaceIndex - 1])
            && spaceIndex + 1 < text.Length && (char.IsLetter(text[spaceIndex + 1]) || text[spaceIndex + 1] == '%')
            && (spaceIndex + 2 == text.Length || !char.IsLetterOrDigit(text[spaceIndex + 2]));

        private void RemoveLinesFrom(int from)
        {
            // Goes backwards, so removing a piece doesn't move those still to be checked, and can
            // stop at the first piece of an earlier line.
            for (var i = _pieces.Count - 1; i >= 0 && _pieces[i].Line >= from; i--)
            {
                _pieces[i].Blob?.Dispose();
                _pieces.RemoveAt(i);
            }
            _lineWidths.RemoveRange(from, _lineWidths.Count - from);
        }

        /// <summary>Removes characters from the end of a line until "…" fits.</summary>
        private void AddEllipsis(int lineIndex, float width, bool isForced)
        {
            IsTruncated = true;
            for (var i = _pieces.Count - 1; i >= 0; i--)
            {
                var piece = _pieces[i];
                if (piece.Line != lineIndex) continue;
                if (piece.Source is { } source)
                {
                    using var font = Fonts.CreateFont(_style, source.Run.Scale, GetWeight(source.Run));
                    var kerning = Kerning.GetKerning(GetWeight(source.Run), _style.Width);
                    var ellipsisWidth = font.MeasureText("…");
                    // If not even the "…" fits behind the start of this piece, the piece is
                    // removed below and the one before it is tried.
                    if (piece.X + ellipsisWidth <= width)
                    {
                        var availableWidth = width - piece.X - ellipsisWidth;
                        // A forced cut keeps a piece that fits completely and only appends the
                        // "…".
                        var count = piece.Width <= availableWidth && isForced
                            ? source.Text.Length
                            : font.BreakText(source.Text, availableWidth);
                        // Avoids a space, full stop or comma before the "…": "Hello, " becomes
                        // "Hello…".
                        var shortenedText = source.Text.AsSpan(0, count).TrimEnd(" .,").ToString() + "…";
                        piece.Blob?.Dispose();
                        piece.Blob = kerning.Set(shortenedText, font);
                        piece.Width = font.MeasureText(shortenedText) + kerning.GetKerning(shortenedText, font.Size);
                        // The piece is a copy of a struct, so the changes have to be written back.
                        _pieces[i] = piece;
                        _lineWidths[lineIndex] = piece.X + piece.Width;
                        return;
                    }
                }
                else if (piece.X + piece.Width <= width)
                {
                    // A sprite can't be shortened. If it fits, the line ends with it, without the
                    // gap that normally follows.
                    _lineWidths[lineIndex] = piece.X + piece.Width;
                    return;
                }
                piece.Blob?.Dispose();
                _pieces.RemoveAt(i);
            }
            // Nothing fitted. The line stays as an empty one, so the indices and the height of the
            // block don't change.
            _lineWidths[lineIndex] = 0;
        }

        private static float Start(Align align, float availableWidth, float own) =>
            LinearGroup.GetOffsetInFreeSpace(align, availableWidth - own);

        public void Draw(SKCanvas canvas, float width, float top, Align align, SKColor color, bool shouldTintSprites)
        {
            using var paint = new SKPaint { IsAntialias = true };
            // The scale remains on the canvas after this method; DrawAlone undoes it by restoring
            // the canvas.
            if (_condensedWidthFactor < 1) canvas.Scale(_condensedWidthFactor, 1);
            foreach (var piece in _pieces)
            {
                // The start of the line is in condensed units, but the canvas scales every
                // position. At a factor of 0.9, an offset of 9 is passed as 10 and ends up at 9
                // again.
                var x = Start(align, width, _lineWidths[piece.Line]) / _condensedWidthFactor + piece.X;

                // Centre capital letters in the line. In this typeface, their height is 0.711 times the
                // font size, so the baseline is half of that (0.3555) below the middle.
                var baseline = top + piece.Line * _style.Step + _style.LineHeight / 2 + _style.Size * 0.3555f
                    - _style.UpwardOffset;
                // A colour from a tag is multiplied by the opacity of the label, so that it fades
                // along with it: 128 and 128 give 64.
                var tint = piece.Color is { } own ? own.WithAlpha((byte)(own.Alpha * color.Alpha / 255)) : color;
                if (piece.Sprite is { } sprite)
                {
                    var spriteTop = baseline - _style.Size * 0.3555f - piece.FontSizeOrSpriteHeight / 2;
                    // Sprites keep their own colours, apart from the label's opacity, unless a
                    // colour tag or the label asks for a tint.
                    sprite.Draw(canvas, SKRect.Create(x, spriteTop, piece.Width, piece.FontSizeOrSpriteHeight),
                        piece.Color == null && !shouldTintSprites ? SKColors.White.WithAlpha(color.Alpha) : tint);
                    continue;
                }
                paint.Color = tint;
                // Text pieces always have a blob: AddPiece skips empty parts, and a shortened text
                // contains at least the "…".
                canvas.DrawText(piece.Blob!, x, baseline, paint);
            }
        }

        public string? FindLinkAt(float x, float y, float width, Align align)
        {
            // Takes y from the top of the first line. Rounding down gives -1 above the text, which
            // matches no piece, whereas a plain cast would give 0 just above it.
            var lineIndex = (int)MathF.Floor(y / _style.Step);
            foreach (var piece in _pieces)
            {
                if (piece.Line != lineIndex || piece.Link == null) continue;
                // Mirrors the placement in Draw, but in screen proportions: the line width is
                // already condensed, while the position and width of the piece still need the
                // factor.
                var start = Start(align, width, _lineWidths[lineIndex]) + piece.X * _condensedWidthFactor;
                if (x >= start && x <= start + piece.Width * _condensedWidthFactor) return piece.Link;
            }
            return null;
        }

        public void Dispose()
        {
            foreach (var piece in _pieces) piece.Blob?.Dispose();
            // Clearing the list makes a second call harmless.
            _pieces.Clear();
        }
    }
}

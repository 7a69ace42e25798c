/*
 * Turns game values into colours, label texts, scroll positions and parsed results, and changes
 * interface widgets behind checks for missing ones. Most label methods hand a value, or a tuple of
 * values, and a static writer to SetText; the writer fills a StringBuilder through the shared
 * number and time methods, so formatting rules live there and not here. Methods that take a list
 * mostly repeat the call for a single item. The two scrolling methods share one measurement,
 * GetScrollOffsetToNode, and the time methods peel units off a shrinking remainder. The fields are
 * constants and one regular expression, so the order of calls matters mainly inside methods that
 * change a node, toggle or scroll view.
 */
using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Numerics;
using System.Text;
using System.Text.RegularExpressions;
using SkiaSharp;

/// <summary>
/// Helpers that the game doesn't need at present. They are kept apart, so that those
/// in use are easier to find. If you need one, move it to the file of its subject.
/// </summary>
public static partial class GameUtility
{
    /// <summary>The axes along which a scroll view's content moves.</summary>
    public enum AnchorType { X, Y, Both }

    /// <summary>The place in the scroll view to which the target node is brought.</summary>
    public enum AnchorLocation { Top, CenterVertical, Bottom, Left, CenterHorizontal, Right }

    /// <summary>
    /// About 0.002. The new fill is compared with the one the image has, not with the last one
    /// requested, so a slow progress bar still moves once its small steps have added up to more
    /// than this.
    /// </summary>
    public const float defaultImageFillAmountIfDifferentTolerance = 1 / 512f;

    /// <summary>
    /// Compared with GetLumaValue, where green weighs most and blue least. Pure green gives 3/6 =
    /// 0.5 and counts as dark, while yellow gives 5/6 = 0.83 and counts as light.
    /// </summary>
    private const float MinLumaOfLightColour = 0.6f;
    /// <summary>
    /// GenerateRating applies the change on both sides of the guide rating and then clamps to the
    /// two limits. IsClickOnTapDetectObject skips renderers whose node is on another layer than
    /// TappableLayer.
    /// </summary>
    private const int MaxRandomPersonRatingChange = 3, MinPersonRating = 40, MaxPersonRating = 99, TappableLayer = 11;
    private const string PassIcon = UIConstants.TOKEN_ICON;

    /// <summary>
    /// The end is marked by \z rather than $, which would also accept a line break after the
    /// address. NonBacktracking keeps the matching time proportional to the text's length, but it
    /// forbids lookarounds and backreferences: adding one throws when this field is initialised,
    /// which makes the whole class unusable. CultureInvariant keeps the letter "i" matching under
    /// Turkish casing rules.
    /// </summary>
    private static readonly Regex EmailPattern = new(
        """
        ^(?:"(?:\\["\r\\]|[^"\\\r])+"|(?:[-a-z0-9!#$%&'*+/=?^_`{|}~]+(?:\.[-a-z0-9!#$%&'*+/=?^_`{|}~]+)*)?)@[a-z0-9](?:[-a-z0-9_.]*[a-z0-9])\.[a-z](?:[a-z.]*[a-z])\z
        """, RegexOptions.IgnoreCase | RegexOptions.CultureInvariant | RegexOptions.NonBacktracking);

    // ---- Colours ----

    public static SKColor ColorFromInts(int red, int green, int blue, int alpha = 255) =>
        new((byte)red, (byte)green, (byte)blue, (byte)alpha);

    /// <summary>
    /// Channels are expected from 0 to 255, as in ColorFromInts, and are passed on without scaling.
    /// </summary>
    public static SKColor GetNormalisedColor(int red, int green, int blue, int alpha = 255) =>
        ColorFromInts(red, green, blue, alpha);

    /// <summary>
    /// Red, green and blue come from the first colour and the opacity from the second, whose own
    /// red, green and blue play no part.
    /// </summary>
    public static SKColor GetColorIgnoringAlpha(SKColor colour, SKColor alpha) => colour.WithAlpha(alpha.Alpha);

    /// <summary>How bright a colour looks, 0 to 1.</summary>
    public static float GetLumaValue(SKColor colour) => (2 * colour.Red + 3 * colour.Green + colour.Blue) / (6 * 255f);

    /// <summary>
    /// The last two parameters are named after the background they suit. A white background has
    /// luma 1 and gets colourOnLight; a mid grey of 128 has about 0.5 and gets colourOnDark, as
    /// does a luma of exactly the threshold.
    /// </summary>
    public static SKColor SetColorAccordingToTheLuma(SKColor background, SKColor colourOnDark, SKColor colourOnLight) =>
        GetLumaValue(background) > MinLumaOfLightColour ? colourOnLight : colourOnDark;

    /// <summary>
    /// The choice hangs on the level that GetColourForStat finds, not on the luma of a background.
    /// Pass the same stat, maximum and level colours as for the backing, or text and backing can
    /// come from different levels.
    /// </summary>
    public static SKColor GetFrontEndStatColorRelatedText(float stat, float maximum,
        IReadOnlyList<ColourWithText>? levelColours = null) =>
        GetColourForStat(stat, maximum, levelColours).useLightText
            ? UIColors.instance.lightText
            : UIColors.instance.darkText;

    /// <summary>
    /// Zero has a colour of its own here, unlike in GetCurrencyBackingColor, which knows two cases.
    /// </summary>
    public static SKColor GetCurrencyColor(long amount) => amount switch
    {
        > 0 => UIConstants.positiveColor,
        0 => UIConstants.whiteColor,
        _ => UIConstants.negativeColor,
    };

    /// <summary>
    /// The cast drops the fraction before the sign is looked at, so 0.9 and -0.9 both count as 0,
    /// and 1.5 counts as a gain.
    /// </summary>
    public static SKColor GetCurrencyColor(float amount) => GetCurrencyColor((long)amount);

    public static SKColor GetCurrencyColorOnWhite(long amount) => amount switch
    {
        > 0 => UIConstants.positiveColorOnWhite,
        0 => UIConstants.neutralColorOnWhite,
        _ => UIConstants.negativeColorOnWhite,
    };

    /// <summary>
    /// Zero shares the backing of negative amounts, because the test is for more than 0.
    /// </summary>
    public static SKColor GetCurrencyBackingColor(long amount) =>
        amount > 0 ? UIConstants.financeBackingPositiveColor : UIConstants.financeBackingNegativeColor;

    /// <summary>
    /// Writes six digits without "#", the form that HexToColor reads: red 255, green 128, blue 0
    /// becomes "FF8000". The opacity is dropped, so a translucent colour comes back opaque.
    /// </summary>
    public static string ColorToHex(SKColor colour) => $"{colour.Red:X2}{colour.Green:X2}{colour.Blue:X2}";
    /// <summary>
    /// Reads the first six characters, so "FF800080" gives the same opaque colour as "FF8000". A
    /// text with fewer than six characters throws, as do characters that aren't hexadecimal digits.
    /// </summary>
    public static SKColor HexToColor(string hex) => SKColor.Parse(hex[..6]);

    // ---- Dates ----

    public static string GetLocalisedDay(DateTime date) => GetLocalisedDay(date.DayOfWeek);
    /// <summary>
    /// The cast goes by number, so the members of Day must be numbered like DayOfWeek, from Sunday
    /// = 0 to Saturday = 6. The result is a localisation key, not yet a translated text.
    /// </summary>
    public static string GetLocalisedDay(DayOfWeek day) => Localisation.GetEnumLocalisationID((Day)day);
    /// <summary>
    /// DateTime counts months from 1 and the overload below from 0, so a date in March passes 2.
    /// </summary>
    public static string GetLocalisedMonth(DateTime date) => GetLocalisedMonth(date.Month - 1);
    /// <summary>
    /// Expects 0 for January to 11 for December, matched by number with the members of Month. Like
    /// GetLocalisedDay, it returns a key that still has to be translated.
    /// </summary>
    public static string GetLocalisedMonth(int month_num) => Localisation.GetEnumLocalisationID((Month)month_num);

    // ---- Labels ----

    public static void SetOptionalTextLocalise(Label? field, Enum value, object? genderTarget = null) =>
        Localisation.Localise(value, field, genderTarget);

    /// <summary>
    /// Translates once and gives the same text to all labels, whereas SetAllTextFieldsLocalise
    /// translates again for each label.
    /// </summary>
    public static void SetOptionalTextLocalise(IReadOnlyList<Label?>? fields, string? key, object? genderTarget = null)
    {
        // Leaves before a builder is taken from the pool and a translation is made that nobody
        // would show.
        if (fields == null) return;
        // The wrapper is disposed when the method ends, so nothing may hold on to its builder
        // after that.
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        Localisation.Localise(wrapper.stringBuilder, key, genderTarget);
        SetAllTextFields(fields, wrapper.stringBuilder);
    }

    public static void
        SetOptionalTextLocalise(IReadOnlyList<Label?>? fields, Enum value, object? genderTarget = null) =>
        SetOptionalTextLocalise(fields, Localisation.GetEnumLocalisationID(value), genderTarget);

    /// <summary>
    /// The list itself must not be null here, though its entries may be: they go on to the overload
    /// for a single label, which accepts null.
    /// </summary>
    public static void SetAllTextFieldsLocalise(IReadOnlyList<Label?> fields, string? key)
    {
        for (var i = 0; i < fields.Count; i++) SetOptionalTextLocalise(fields[i], key);
    }

    public static void SetAllTextFieldsLocalise(IReadOnlyList<Label?> fields, Enum value) =>
        SetAllTextFieldsLocalise(fields, Localisation.GetEnumLocalisationID(value));

    /// <summary>
    /// The colon belongs to the translated text, so each combination of the two flags has its own
    /// key and nothing is appended afterwards.
    /// </summary>
    public static void SetPerRaceLabel(Label? field, bool isIncome, bool inShouldAddColon) =>
        SetOptionalTextLocalise(field, (isIncome, inShouldAddColon) switch
        {
            (true, true) => Texts.IncomePerRaceWithColon,
            (true, false) => Texts.IncomePerRace,
            (false, true) => Texts.CostPerRaceWithColon,
            (false, false) => Texts.CostPerRace,
        });

    /// <summary>
    /// The value is in thousands, because GetCurrencyString multiplies it on the way to the
    /// abbreviation: 1500 is shown as the icon and "1.5M".
    /// </summary>
    public static void SetOptionalTextCurrency(Label? field, long value) => SetText(field, value, GetCurrencyString);

    /// <summary>
    /// The tuple carries everything the writer needs. The lambda is static, so it can't capture
    /// variables and no closure is allocated per call; a new parameter has to be added to the tuple
    /// as well. With NumberMode.Money the value counts as thousands, in the other modes as it
    /// stands.
    /// </summary>
    public static void SetOptionalTextIntValue(
        IReadOnlyList<Label?>? fields, long value, string icon, NumberMode mode = NumberMode.None) =>
        SetText(fields, (value, icon, mode),
            static (text, of) => AppendNumber(text.Append(of.icon).Append(' '), of.value, of.mode));

    /// <summary>
    /// The line break takes the place of the space in SetOptionalTextIntValue, which puts the
    /// number below the icon.
    /// </summary>
    public static void SetOptionalTextIntValueWithLineBreak(Label? field, long value, string icon,
        NumberMode mode = NumberMode.None) =>
        SetText(field, (value, icon, mode),
            static (text, of) => AppendNumber(text.Append(of.icon).Append('\n'), of.value, of.mode));

    public static void SetOptionalTextIntValueWithSign(
        IReadOnlyList<Label?>? fields, long value, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        SetText(fields, (value, signOnZero, mode), static (text, of) =>
        {
            // AppendSign writes nothing but a plus; the minus of a negative value comes from
            // AppendNumber. So 5 becomes "+5", -5 becomes "-5", and 0 becomes "0", or "+0" if
            // signOnZero is set.
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    /// <summary>
    /// Writes the same text as the version for several labels, so a change to one writer belongs in
    /// the other too.
    /// </summary>
    public static void SetOptionalTextIntValueWithSign(
        Label? field, long value, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        SetText(field, (value, signOnZero, mode), static (text, of) =>
        {
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    /// <summary>
    /// The value is already a percentage and isn't multiplied, unlike the share that
    /// FormatForPercentage takes. With min_digits 2, a 5 becomes "05%"; with 0, a value of 0 leaves
    /// just the percent sign.
    /// </summary>
    public static void SetOptionalTextIntValuePercentage(Label? field, long value, int min_digits = 1) =>
        SetText(field, (value, min_digits), static (text, of) =>
        {
            Append(text, of.value, of.min_digits);
            text.Append('%');
        });

    public static void SetOptionalTextIntValuePercentage(IReadOnlyList<Label?>? fields, long value) =>
        SetText(fields, value, static (text, of) =>
        {
            Append(text, of);
            text.Append('%');
        });

    public static void SetOptionalTextIntValueWithSignPercentage(IReadOnlyList<Label?>? fields, long value) =>
        SetText(fields, value, AppendSignedPercentage);

    /// <summary>Writes a multiplier: "x3", or "3x" if <paramref name="xFirst"/> is false.</summary>
    public static void SetOptionalTextIntValueTimes(Label? field, long value, bool xFirst = true) =>
        SetText(field, (value, xFirst),
            static (text, of) => AppendMultiplier(text, of.value, of.xFirst, NumberMode.None));

    /// <summary>
    /// The icon and a space come first, whichever side the "x" is on. With NumberMode.Abbreviation,
    /// 1500 becomes "x1.5K" after the icon.
    /// </summary>
    public static void SetOptionalTextIntValueTimes(
        Label? field, long value, string icon, bool xFirst = true, NumberMode mode = NumberMode.None) =>
        SetText(field, (value, icon, xFirst, mode), static (text, of) =>
            AppendMultiplier(text.Append(of.icon).Append(' '), of.value, of.xFirst, of.mode));

    public static void SetOptionalTextFraction(Label? field, long value, long max) =>
        SetOptionalTextFraction(field, "", value, max);

    /// <summary>
    /// The prefix is written without a space after it, so it has to bring its own. The value isn't
    /// limited to the maximum: 12 of 10 is shown as "12/10".
    /// </summary>
    public static void SetOptionalTextFraction(Label? field, string prefix, long value, long max) =>
        SetText(field, (prefix, value, max), static (text, of) =>
        {
            Append(text.Append(of.prefix), of.value);
            Append(text.Append('/'), of.max);
        });

    /// <summary>
    /// The number follows the translated text in every language, so this suits keys whose
    /// translation can stand before a number.
    /// </summary>
    public static void SetOptionalTextLocalizedIntValue(Label? field, string key, long value) =>
        SetText(field, (key, value), static (text, of) =>
        {
            Localisation.Localise(text, of.key);
            Append(text.Append(' '), of.value);
        });

    /// <summary>
    /// Writes a reward on one line: its tokens and money, or else its
    /// card packs. If the reward is empty, the label stays as it is.
    /// </summary>
    /// <param name="money">In thousands.</param>
    public static void SetOptionalTextReward(Label? field, int money, int tokens, string? cardPackGrade = null,
        int packCount = 0)
    {
        // Both amounts must go into one text, so this case comes before those for a single amount.
        // Card packs are looked at when both are 0, and the grade must match one of the four names
        // exactly, including its capital. Money 270 with 5 tokens gives the token icon with "+5",
        // two spaces, and the cash icon with "+270K".
        if (money != 0 && tokens != 0)
            SetText(field, (money, tokens), static (text, of) =>
            {
                // The icon is appended while the arguments are evaluated, before AppendSign runs,
                // which is why it stands in front of the sign.
                AppendSign(text.Append(PassIcon).Append(' '), of.tokens, hasPlusOnZero: false);
                Append(text, of.tokens);
                AppendSign(text.Append("  ").Append(CashIcon).Append(' '), of.money, hasPlusOnZero: false);
                AppendMoney(text, of.money);
            });
        else if (money != 0)
            SetOptionalTextIntValueWithSign(field, money, CashIcon, mode: NumberMode.Money);
        else if (tokens != 0)
            SetOptionalTextIntValueWithSign(field, tokens, PassIcon);
        else if (cardPackGrade is "Bronze" or "Silver" or "Gold" or "Platinum")
            SetOptionalTextIntValue(field, packCount, UIConstants.GetCardPackIcon(cardPackGrade));
    }

    /// <summary>
    /// Expects the handle without "@", which is added here.
    /// </summary>
    public static void SetOptionalTweetHandle(Label? field, string handle) =>
        SetText(field, handle, static (text, of) => text.Append('@').Append(of));

    /// <summary>For debugging: highlights amounts that are shown but haven't been paid.</summary>
    public static void DebugColourMoney(Label? field, bool shouldHighlight)
    {
        // With false the label keeps its present colour, so a highlight from an earlier call stays
        // until other code sets the colour again.
        if (shouldHighlight) SetTextColour(field, SKColors.Magenta);
    }

    public static void DebugColourMoney(IReadOnlyList<Label?>? fields, bool shouldHighlight)
    {
        if (shouldHighlight) SetTextColour(fields, SKColors.Magenta);
    }

    /// <summary>
    /// The type of the second argument selects the overload: labels lead here, a StringBuilder to
    /// the method that the lambda calls.
    /// </summary>
    public static void FormatTimeSpan(TimeSpan duration, IReadOnlyList<Label?>? fields) =>
        SetText(fields, duration, static (text, of) => FormatTimeSpan(of, text));

    public static void SetOptionalTextTimeSpan(IReadOnlyList<Label?>? fields, TimeSpan duration) =>
        FormatTimeSpan(duration, fields);

    public static void SetGapTimeText(float inTimeGap, Label? field, bool trimTo1DecimalPlace = false) =>
        SetText(field, (inTimeGap, trimTo1DecimalPlace),
            static (text, of) => GetGapTimeText(text, of.inTimeGap, of.trimTo1DecimalPlace));

    /// <summary>
    /// The ends of the grid are fixed at 1 and 10. Other numbers, also those outside that range,
    /// get the text with an ordinal.
    /// </summary>
    public static void FormatForBestOnGrid(int inPosition, Label? field)
    {
        if (inPosition == 1)
            SetOptionalTextLocalise(field, Texts.BestOnGrid);
        else if (inPosition == 10)
            SetOptionalTextLocalise(field, Texts.WorstOnGrid);
        else
            ShowTextWithOrdinal(field, Texts.PositionOnGrid, inPosition);
    }

    /// <summary>Writes month and year: "Mar 2024".</summary>
    public static void SetOptionalLocalisedShortDateText(DateTime date, Label? field) =>
        SetText(field, date, AppendMonthAndYear);

    /// <summary>
    /// Exactly one of the two tests writes the "x". The minus of a negative number stays with its
    /// digits, so -3 gives "x-3" or "-3x".
    /// </summary>
    private static void AppendMultiplier(StringBuilder text, long value, bool isXBeforeNumber, NumberMode mode)
    {
        if (isXBeforeNumber) text.Append('x');
        AppendNumber(text, value, mode);
        if (!isXBeforeNumber) text.Append('x');
    }

    // ---- Layout ----

    /// <summary>The scroll position that brings a target node to a place in the view. Doesn't scroll there.</summary>
    public static Vector2 GetScrollRectTargetPosition(Node target, ScrollView view, AnchorType axes,
        AnchorLocation location)
    {
        // The offset leads from the middle of the target to the pivot of the content. It is the
        // starting point that the cases below shift by parts of the view's and the target's size.
        var x = GetScrollOffsetToNode(target, view).X;
        var y = GetScrollOffsetToNode(target, view).Y;
        var size = target.Rect.Size;
        var viewSize = view.Node.Rect.Size;
        // Each case shifts one axis. If the axes argument excludes that axis, the shift is lost at
        // the return, so the location has to suit the axes.
        switch (location)
        {
            // For a view 600 high and a target 100 high, the three vertical cases take off 50, 300
            // and 550: the distance from one edge of the view to the middle of the target when it
            // lies at the top, in the centre or at the bottom.
            case AnchorLocation.Top:
                y -= size.Y / 2;
                break;
            case AnchorLocation.CenterVertical:
                y -= viewSize.Y / 2;
                break;
            case AnchorLocation.Bottom:
                y -= viewSize.Y - size.Y / 2;
                break;
            case AnchorLocation.Left:
                x -= viewSize.X - size.X / 2;
                break;
            case AnchorLocation.CenterHorizontal:
                x -= viewSize.X / 2;
                break;
            case AnchorLocation.Right:
                x -= size.X / 2;
                break;
        }
        // An axis that shouldn't scroll keeps the content's present coordinate.
        var now = view.Content.Rect.Position;
        return new(axes == AnchorType.Y ? now.X : x, axes == AnchorType.X ? now.Y : y);
    }

    /// <summary>
    /// Scrolls to a target node at once, without springing back.
    /// <paramref name="location"/> has an effect only in vertical lists.
    /// </summary>
    public static void SnapScrollRectTo(
        Node target, ScrollView? view, AnchorType axes, AnchorLocation location, Node? viewport = null)
    {
        if (!view.IsAlive()) return;
        // This has to come before the next line: the iterator reads the present value in its first
        // step, and would otherwise remember and restore 0.
        view.Run(ResetElasticity(view, 1));
        view.SpringBackSeconds = 0;
        // Brings sizes and positions up to date before they are measured; content that was just
        // added or resized would otherwise be measured by its old layout.
        view.Content.Rect.UpdateLayout();

        var position = GetScrollOffsetToNode(target, view);
        var now = view.Content.Rect.Position;
        // With Y, the shift follows the same sums as in GetScrollRectTargetPosition, but a
        // horizontal location shifts nothing. With X or Both, the plain offset is used.
        if (axes == AnchorType.Y)
        {
            // Pass a viewport if the visible area differs in height from the view's own node.
            var viewHeight = (viewport ?? view.Node).Rect.Size.Y;
            var size = target.Rect.Size.Y;
            position.X = now.X;
            position.Y -= location switch
            {
                AnchorLocation.Top => size / 2,
                AnchorLocation.CenterVertical => viewHeight / 2,
                AnchorLocation.Bottom => viewHeight - size / 2,
                _ => 0,
            };
        }
        else if (axes == AnchorType.X) position.Y = now.Y;
        view.Content.Rect.Position = position;
    }

    /// <summary>Restores a view's elasticity after some frames, or as soon as the view is switched off.</summary>
    public static IEnumerator<Wait> ResetElasticity(ScrollView? view, int inFrameWait)
    {
        // As in any iterator, nothing here runs until the first step is taken, so the value to
        // restore is read then and not at the call.
        if (!view.IsAlive()) yield break;
        var springBackSeconds = view.SpringBackSeconds;
        try
        {
            while (inFrameWait-- > 0) yield return Wait.NextFrame;
        }
        finally
        {
            // Stands in a finally block because stopping the iterator early disposes it at its
            // yield, and code placed after the loop would then be skipped. A wait of 0 frames or
            // fewer gets here in the first step.
            view.SpringBackSeconds = springBackSeconds;
        }
    }

    /// <summary>
    /// Moves the destination node over the source node. If their sizes differ, the
    /// destination is also resized: 5 units smaller than the source, plus the offsets.
    /// </summary>
    public static void CopyTransform(Node? source, Node? destination, float widthOffset = 0, float heightOffset = 0)
    {
        if (!source.IsAlive() || !destination.IsAlive()) return;
        var (from, to) = (source.Rect, destination.Rect);
        // With equal sizes the offsets are ignored and the node is merely moved. Otherwise a
        // source of 200 by 80 without offsets gives 195 by 75, and an offset of 5 makes up for the
        // margin.
        if (from.Size != to.Size)
        {
            var size = from.Size;
            to.AnchorMin = from.AnchorMin;
            to.AnchorMax = from.AnchorMax;
            to.Pivot = from.Pivot;
            to.Position = from.Position;
            to.SizeBeyondAnchors = from.SizeBeyondAnchors;
            // Width and Height come after the anchors and SizeBeyondAnchors, which also determine
            // the size and would overwrite them.
            to.Width = size.X - 5 + widthOffset;
            to.Height = size.Y - 5 + heightOffset;
        }
        // Done last and in both cases: the copied Position is relative to a parent, and the two
        // nodes may have different parents, whereas the screen position is common to both.
        to.ScreenPosition = from.ScreenPosition;
    }

    /// <summary>Sets a camera's viewport to the rectangle of an interface node.</summary>
    public static void FitCameraViewRectToRefSize(Camera camera, Node reference)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        reference.Rect.GetCorners(corners);
        var screen = new Vector2(World.Current.Width, World.Current.Height);
        // Corners 0 and 2 lie diagonally opposite. Dividing by the screen's size turns pixels into
        // shares: a node from 480 to 1440 on a screen 1920 wide starts at 0.25 and is 0.5 wide.
        var from = corners[0] / screen;
        var size = (corners[2] - corners[0]) / screen;
        camera.Viewport = new(from.X, from.Y, size.X, size.Y);
    }

    /// <summary>
    /// Finds the nearest 3D object under a touch that can be tapped, by the bounding box of its mesh.
    /// </summary>
    public static bool IsClickOnTapDetectObject(Camera camera, Vector2 touch, [NotNullWhen(true)] out Node? hit)
    {
        var (from, direction) = camera.GetScreenRay(touch);
        (hit, var nearestDistance) = (null, float.PositiveInfinity);
        foreach (var root in SceneLoader.LoadedScenes.SelectMany(scene => scene.Roots))
        {
            foreach (var renderer in root.GetAllBelow<MeshRenderer>(shouldIncludeInactive: false))
            {
                // A matrix without an inverse, such as that of a node scaled to 0, leaves no way
                // to bring the ray into the mesh's space, so the node can't be hit.
                if (renderer.Node.Layer != TappableLayer || renderer.Mesh is not { } mesh
                    || !Matrix4x4.Invert(renderer.Node.Transform.WorldMatrix, out var worldToMesh))
                    continue;
                // The ray is moved into the space of the mesh, where the box is parallel to the
                // axes even if the node is turned. TransformNormal leaves out the translation,
                // which must not affect a direction. The direction isn't normalised again, so
                // distances remain multiples of the world ray and can be compared between nodes of
                // different scale.
                var distance = DistanceToBoundingBox(Vector3.Transform(from, worldToMesh),
                    Vector3.TransformNormal(direction, worldToMesh), mesh.Min, mesh.Max);
                // A miss is infinite and so never passes, not even against the initial value,
                // which leaves the hit null if nothing is found. Of two equally near nodes, the
                // first one stays.
                if (distance >= nearestDistance) continue;
                hit = renderer.Node;
                nearestDistance = distance;
            }
        }
        return hit != null;
    }

    /// <summary>
    /// The distance along a ray to a box, in multiples of the direction's length; infinite if the ray misses the box.
    /// </summary>
    private static float DistanceToBoundingBox(Vector3 from, Vector3 direction, Vector3 min, Vector3 max)
    {
        // For each axis, these are the distances at which the ray crosses the two planes of the
        // box. A component of 0 gives infinities instead of an exception, so an axis along which
        // the ray doesn't move sets no limit while the start lies between its planes.
        var a = (min - from) / direction;
        var b = (max - from) / direction;
        var (first, last) = (Vector3.Min(a, b), Vector3.Max(a, b));
        // The ray is inside the box once it has entered on all axes and until it leaves on the
        // first. From z = -5 towards +z, a box from -1 to 1 is entered at 4 and left at 6, which
        // gives 4. The 0 makes a start inside the box count as distance 0 and rules out boxes
        // behind the start.
        var entryDistance = Math.Max(Math.Max(first.X, first.Y), Math.Max(first.Z, 0));
        return entryDistance <= Math.Min(last.X, Math.Min(last.Y, last.Z)) ? entryDistance : float.PositiveInfinity;
    }

    /// <summary>
    /// The node itself doesn't count as its own parent, although IsAtOrBelow would accept it.
    /// </summary>
    public static bool IsParentInHierarchy(Node? node, Node parent) =>
        node.IsAlive() && node != parent && node.IsAtOrBelow(parent);

    /// <summary>
    /// The same test with the arguments the other way round: here the upper node comes first.
    /// </summary>
    public static bool IsChildInHierarchy(Node node, Node? child) => IsParentInHierarchy(child, node);
    public static string GetPath(Node node) => node.Path;

    /// <summary>
    /// The vector from the middle of the target node to the pivot of the scroll view's content, in canvas units.
    /// </summary>
    private static Vector2 GetScrollOffsetToNode(Node target, ScrollView view)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        target.Rect.GetCorners(corners);
        // Corners and ScreenPosition are in screen units, while the content's Position is in
        // canvas units. At a scale of 2, a distance of 300 on the screen is 150 here. Without a
        // canvas the two are taken as equal.
        var scale = view.Node.FindInSelfOrAncestors<Canvas>()?.Scale ?? 1;
        return (view.Content.Rect.ScreenPosition - (corners[0] + corners[2]) / 2) / scale;
    }

    // ---- Numbers ----

    public static void AppendWithSign(StringBuilder builder, int value, int min_digits = 1)
    {
        // Zero gets no sign, and the minus of negative numbers comes from Append.
        if (value > 0) builder.Append('+');
        Append(builder, value, min_digits);
    }

    /// <summary>Formats a share as a percentage: 0.125 becomes "12.5%" with one decimal place.</summary>
    public static string FormatForPercentage(float inNormValue, float inDecimalPlaces, bool inSign,
        bool inForceDecimalPlaces)
    {
        // A fraction of a place is rounded up, so 0.5 asks for one place, and negative numbers
        // count as 0.
        var places = (int)Math.Ceiling(Math.Max(inDecimalPlaces, 0));
        // In a number pattern, "0" writes a digit in any case and "#" drops trailing zeros: with
        // two places, 12.5 becomes "12.50" or "12.5".
        var decimalDigit = inForceDecimalPlaces ? '0' : '#';
        var pattern = places == 0 ? "0" : "0." + new string(decimalDigit, places);
        var value = MathsUtility.RoundToDecimal(inNormValue * 100);
        // The plus depends on the share before rounding and is also written for 0. The minus of a
        // negative share comes from ToString.
        return (inSign && inNormValue >= 0 ? "+" : "") + value.ToString(pattern, CultureInfo.CurrentCulture) + "%";
    }

    /// <summary>
    /// For values from 0 up: adding half a step before the integer division makes halves round up,
    /// so 1499 becomes 1000 and 1500 becomes 2000.
    /// </summary>
    public static int RoundToNearestThousand(int inValue) => (inValue + 500) / 1000 * 1000;
    public static int RoundToNearestHundredThousand(int inValue) => (inValue + 50_000) / 100_000 * 100_000;

    public static string GetOptionalTextIntValueWithSign(int value, bool shouldWritePlusForZero = false)
    {
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        AppendSign(wrapper.stringBuilder, value, shouldWritePlusForZero);
        Append(wrapper.stringBuilder, value, 1);
        return wrapper.stringBuilder.ToString();
    }

    // ---- Times ----

    public static void HoursMinutesSeconds(float inSeconds, out int hours) =>
        hours = ExtractTimeUnits(ref inSeconds, 3600);

    /// <summary>
    /// Each call takes whole units out of inSeconds and leaves the rest for the next, so the units
    /// must go from large to small. 3725 seconds give 1 hour and 2 minutes; the 5 seconds left over
    /// are dropped.
    /// </summary>
    public static void HoursMinutesSeconds(float inSeconds, out int hours, out int minutes)
    {
        hours = ExtractTimeUnits(ref inSeconds, 3600);
        minutes = ExtractTimeUnits(ref inSeconds, 60);
    }

    /// <summary>
    /// Hours are taken out here, and the remainder passes through MinutesSeconds and Seconds:
    /// 3725.5 gives 1, 2, 5 and 500.
    /// </summary>
    public static void HoursMinutesSeconds(float inSeconds, out int hours, out int minutes, out int seconds,
        out int milliseconds)
    {
        hours = ExtractTimeUnits(ref inSeconds, 3600);
        MinutesSeconds(inSeconds, out minutes, out seconds, out milliseconds);
    }

    /// <summary>
    /// Without hours to take them up, the minutes can exceed 59: 3725.5 gives 62, 5 and 500.
    /// </summary>
    public static void MinutesSeconds(float inSeconds, out int minutes, out int seconds, out int milliseconds)
    {
        minutes = ExtractTimeUnits(ref inSeconds, 60);
        Seconds(inSeconds, out seconds, out milliseconds);
    }

    public static void Seconds(float inSeconds, out int seconds, out int milliseconds)
    {
        seconds = ExtractTimeUnits(ref inSeconds, 1);
        // By now inSeconds holds just the fraction. It is cut off and not rounded, so 0.9996 gives
        // 999 and no carry into the seconds is needed.
        milliseconds = GetMilliseconds(inSeconds);
    }

    public static float MinutesToSeconds(float minutes) => minutes * 60;
    public static float SecondsToMinutes(float seconds) => seconds / 60;
    public static float SecondsToHours(float seconds) => seconds / 60 / 60;
    public static float HoursToSeconds(float hours) => hours * 60 * 60;

    // ---- Tools ----

    public static float GetRandom01() => RandomUtility.GetRandom01();

    /// <summary>A random rating for a person, close to the guide rating.</summary>
    public static int GenerateRating(int inGuideRating) => Math.Clamp(
        GetRandomInc(inGuideRating - MaxRandomPersonRatingChange, inGuideRating + MaxRandomPersonRatingChange),
        MinPersonRating, MaxPersonRating);

    /// <summary>Wraps a value round: below the minimum it becomes the maximum, above the maximum the minimum.</summary>
    public static int Wrap(int inValue, int inMin, int inMax) =>
        inValue < inMin ? inMax : inValue > inMax ? inMin : inValue;

    public static float ConvertValueToNewRange(float value, float old_min, float old_max, float new_min, float new_max)
    {
        // Avoids a division by 0 when the old range is a single point. Below, values outside the
        // old range are clamped to it, which requires old_min not to exceed old_max, or Math.Clamp
        // throws. The new range may run backwards: 25 from 0..100 becomes 7.5 in 10..0.
        if (old_max - old_min == 0) return new_min;
        return new_min + (new_max - new_min) * (Math.Clamp(value, old_min, old_max) - old_min) / (old_max - old_min);
    }

    /// <summary>The y value at x of the line through a point with slope m.</summary>
    public static float GetY(float x, Vector2 point, float m) => m * x + (point.Y - point.X * m);

    /// <summary>
    /// Solves the line of GetY for x. Through (2, 3) with slope 2, y = 7 gives x = 4. A slope of 0
    /// gives infinity or NaN, not an exception.
    /// </summary>
    public static float GetX(float y, Vector2 point, float m) => (y - (point.Y - point.X * m)) / m;

    /// <summary>The y value at x of the line through two points; NaN if the line is vertical.</summary>
    public static float GetY(float x, Vector2 point1, Vector2 point2) =>
        point1.X == point2.X ? float.NaN : GetY(x, point1, (point2.Y - point1.Y) / (point2.X - point1.X));

    /// <summary>Turns an opinion from 0 (very poor) to 1 (perfect) into its level.</summary>
    public static Opinion GetOpinion(float inOpinion01) => inOpinion01 switch
    {
        < 0.2f => Opinion.VeryPoor,
        < 0.4f => Opinion.Poor,
        < 0.6f => Opinion.OK,
        < 0.8f => Opinion.Good,
        < 1 => Opinion.Great,
        _ => Opinion.Perfect,
    };

    public static float MetersToMiles(float metres) => metres * 0.0006213712f;
    public static float MilesPerHourToMetersPerSecond(float speed) => speed * 0.44704f;
    public static float MetersPerSecondToMilesPerHour(float speed) => speed * 2.2369363f;
    public static float MetersPerSecondToKilometersPerHour(float speed) => speed * 3600 / 1000;
    /// <summary>
    /// Counts 1024 times 1024 bytes as a megabyte, so 1,572,864 bytes are 1.5. The division runs in
    /// float precision and is widened to double at the end.
    /// </summary>
    public static double ConvertBytesToMegabytes(long bytes) => bytes / 1024f / 1024f;

    /// <summary>
    /// Parses an enum member from its name or number. Anything else gives the member with the value 0.
    /// </summary>
    public static T GetEnumFromValue<T>(string inValue) where T : struct, Enum
    {
        // Names must match in upper and lower case. A number is accepted if it fits the underlying
        // type, even if no member has that value, so success doesn't prove that the result is a
        // defined member.
        if (Enum.TryParse<T>(inValue, out var value)) return value;
        Debug.LogError($"Could not parse {inValue}.");
        return default;
    }

    /// <summary>
    /// Taken by reference, so that the caller's own variable is emptied, with all the methods
    /// combined in it.
    /// </summary>
    public static void NullAnAction<T>(ref T? callback) where T : Delegate => callback = null;

    /// <summary>
    /// The rest of the text stays as it is. The player's culture decides on the capital, so a
    /// Turkish "i" becomes a dotted one. An empty text is returned early, as it has no first
    /// character.
    /// </summary>
    public static string ChangeFirstCharToUpperCase(string text) =>
        text.Length == 0 ? text : char.ToUpper(text[0], CultureInfo.CurrentCulture) + text[1..];

    /// <summary>The text without its tags.</summary>
    public static string StripLinksFromString(string text)
    {
        // Works from the last tag to the first, so a removal doesn't move the brackets still to be
        // visited: "a<b>c</b>" becomes "a<b>c" and then "ac". At index 0 the loop ends by itself,
        // because there is nothing to the left to search.
        for (var openingBracketIndex = text.LastIndexOf('<');
            openingBracketIndex >= 0;
            openingBracketIndex = openingBracketIndex == 0 ? -1 : text.LastIndexOf('<', openingBracketIndex - 1))
        {
            // A "<" without a ">" after it stays in the text, as in "3 < 4".
            var closingBracketIndex = text.IndexOf('>', openingBracketIndex);
            if (closingBracketIndex >= 0)
                text = text.Remove(openingBracketIndex, closingBracketIndex + 1 - openingBracketIndex);
        }
        return text;
    }

    /// <summary>
    /// Looks nothing up: the text passed in is the result. The overloads likewise treat inKey as
    /// the finished text and fill in its placeholders.
    /// </summary>
    public static string GetTranslation(string inKey) => inKey;

    public static string GetTranslation(string inKey, string placeholder, string placeholderValue) =>
        inKey.Replace(placeholder, placeholderValue);

    /// <summary>
    /// The second replacement runs over the result of the first, so a first value that contains the
    /// second placeholder is changed as well.
    /// </summary>
    public static string GetTranslation(
        string inKey, string placeholder, string placeholderValue, string secondPlaceholder,
        string secondPlaceholderValue) =>
        inKey.Replace(placeholder, placeholderValue).Replace(secondPlaceholder, secondPlaceholderValue);

    public static bool IsValidEmail(string? text) => !string.IsNullOrEmpty(text) && EmailPattern.IsMatch(text);

    /// <summary>Splits a sentence over several labels, with about the same number of words in each.</summary>
    public static void SplitLocalistionString(string text, IReadOnlyList<Label?> fields)
    {
        // There must be at least one label, since the number of words is divided by their count.
        // Seven words over three labels are split 3, 3 and 1; four words are split 2 and 2, and
        // the third label is given null.
        var parts = EvenlySplitString(text, fields.Count);
        for (var i = 0; i < parts.Length; i++) SetOptionalText(fields[i], parts[i]);
    }

    public static void SplitLocalistionString(string text, IReadOnlyList<IReadOnlyList<Label?>> fields)
    {
        // Here each part goes to a whole group of labels, which all show the same words.
        var parts = EvenlySplitString(text, fields.Count);
        for (var i = 0; i < parts.Length; i++) SetOptionalText(fields[i], parts[i]);
    }

    public static T? LoadJsonAsset<T>(string filename, string bundle) where T : class =>
        LoadTextAsset(filename, bundle) is { } text ? JsonHelper.FromJson<T>(text) : null;

    /// <summary>
    /// A null list of lists makes the comparison with its count false, so it gives null just like
    /// an index out of range. The result is the stored list itself, so changes to it show up in the
    /// lists passed in.
    /// </summary>
    public static void GetSubList<T>(IReadOnlyList<List<T>?>? lists, int inIndex, out List<T>? list) =>
        list = inIndex >= 0 && inIndex < lists?.Count ? lists[inIndex] : null;

    public static T? FindInParents<T>(Node? node) where T : class =>
        node.IsAlive() ? node.FindInSelfOrAncestors<T>() : null;

    public static T GetOrAddComponent<T>(Node node) where T : Engine.Component, new() => node.GetOrAdd<T>();
    public static Material CloneMaterial(Material material) => material.Copy();
    public static bool HasParameterOfType(Animator animator, string name) => animator.CanTrigger(name);
    public static bool HasStateWithName(Animator animator, string name) => animator.HasState(name);

    // ---- Widgets ----

    public static void SetActive(UICanvasAlphaAsActive? target, bool active)
    {
        if (target.IsAlive()) target.SetActive(active);
    }

    public static void SetActive(UICanvasAlphaAsActive?[]? targets, bool active)
    {
        foreach (var target in targets ?? []) SetActive(target, active);
    }

    /// <summary>
    /// Switches the node of the component at the index on or off,
    /// and the nodes of all other components the opposite way.
    /// </summary>
    public static void SetActive(IReadOnlyList<Component?> components, bool inIsActive, int index)
    {
        // The two comparisons combine to "on" when they agree. With index 2, true switches on just
        // the third and false switches off just the third. An index outside the list, such as -1,
        // switches all off with true and all on with false.
        for (var i = 0; i < components.Count; i++) SetActive(components[i], inIsActive == (i == index));
    }

    /// <summary>
    /// Affects the component alone and leaves its node active, unlike SetActive. The component must
    /// not be null.
    /// </summary>
    public static void SetComponentActive(Component component, bool inIsActive) => component.Enabled = inIsActive;

    public static void SetInteractable(CanvasGroup? group, bool inIsInteractable)
    {
        // Assigns just on a real change, so repeated calls with the same value don't run the
        // setter. The similar methods below follow the same rule.
        if (group.IsAlive() && group.Interactable != inIsInteractable) group.Interactable = inIsInteractable;
    }

    public static void SetCanvasGroupAlpha(IReadOnlyList<CanvasGroup?>? groups, float alpha)
    {
        // With a null list, the count is null and the comparison false, so the loop doesn't start.
        // The other loops over optional lists rely on this too.
        for (var i = 0; i < groups?.Count; i++) SetCanvasGroupAlpha(groups[i], alpha);
    }

    /// <summary>Sets whether the nodes below a canvas group catch touches.</summary>
    public static void SetCanvasGroupBlocksRaycasts(CanvasGroup? group, bool shouldCatchTouches)
    {
        if (group.IsAlive() && group.CatchesTouches != shouldCatchTouches) group.CatchesTouches = shouldCatchTouches;
    }

    public static void SetImageRaycastTarget(Image? image, bool shouldCatchTouches)
    {
        if (image.IsAlive() && image.CatchesTouches != shouldCatchTouches) image.CatchesTouches = shouldCatchTouches;
    }

    public static void SetImageFillAmountIfDifferent(
        Image? image, float fill, float tolerance = defaultImageFillAmountIfDifferentTolerance)
    {
        if (!image.IsAlive())
        {
            Debug.LogWarning("Tried to set image fill on a null image!");
            return;
        }
        // Has to come before the clamp, which passes NaN through unchanged. Infinity also becomes
        // 0 here, not a full image.
        if (!float.IsFinite(fill))
        {
            Debug.LogError($"Cannot set {image.Node.Name} fill to equal NAN or Inf!");
            fill = 0;
        }
        fill = Math.Clamp(fill, 0, 1);
        if (!MathsUtility.Approximately(image.FillAmount, fill, tolerance)) image.FillAmount = fill;
    }

    /// <summary>Switches a toggle without telling one of its listeners.</summary>
    public static void SetValue(Toggle? toggle, bool isOn, Action<bool> listenerToSkip)
    {
        // If the toggle already has the wanted state, the listener is left untouched.
        if (!toggle.IsAlive() || toggle.On == isOn) return;
        // Taken out before the change and put back after it, so the other listeners still hear of
        // it. Pass the same delegate that was registered; one that wasn't registered before will
        // be afterwards.
        toggle.Changed.Remove(listenerToSkip);
        toggle.On = isOn;
        toggle.Changed.Add(listenerToSkip);
    }

    /// <returns>Whether the node's index has changed.</returns>
    public static bool SetSiblingIndex(Node node, int index)
    {
        if (node.Index == index) return false;
        node.MoveTo(node.Parent, index);
        return true;
    }

    /// <returns>Whether the parent changed.</returns>
    public static bool SetParent(Node node, Node? parent, bool shouldKeepWorldPosition = true)
    {
        if (node.Parent == parent) return false;
        // Must be read before the move, because the position on the screen can change with the
        // parent. It is written back afterwards if the caller wants the node to stay in place.
        var position = node.Rect.ScreenPosition;
        node.MoveTo(parent);
        if (shouldKeepWorldPosition) node.Rect.ScreenPosition = position;
        return true;
    }

    public static void SetSprite(Image? image, Sprite? sprite)
    {
        // A null sprite leaves the present picture in place and doesn't clear it.
        if (image.IsAlive() && sprite != null) image.Sprite = sprite;
    }

    public static void SetSprite(IReadOnlyList<Image?>? images, Sprite? sprite)
    {
        for (var i = 0; i < images?.Count; i++) SetSprite(images[i], sprite);
    }

    public static void SetTextColour(Label? field, SKColor colour) => SetImageColour(field, colour);

    /// <summary>
    /// Calls an action with a value when the button is clicked.
    /// This listener can only be removed together with all others.
    /// </summary>
    public static void AddOnClickListener<T>(Button? button, Action<T>? action, T value)
    {
        // The lambda keeps the value passed in this call, so later changes to the caller's
        // variable don't reach it.
        if (button.IsAlive() && action != null) button.Clicked.Add(() => action(value));
    }

    public static void AddOnClickListener(IReadOnlyList<Button?>? buttons, Action? action)
    {
        for (var i = 0; i < buttons?.Count; i++) AddOnClickListener(buttons[i], action);
    }

    public static void RemoveOnClickListener(Button? button, Action? action)
    {
        // The action must equal the one that was added. A lambda written out a second time is
        // another delegate and won't be found.
        if (button.IsAlive() && action != null) button.Clicked.Remove(action);
    }

    public static void RemoveOnClickListener(IReadOnlyList<Button?>? buttons, Action? action)
    {
        for (var i = 0; i < buttons?.Count; i++) RemoveOnClickListener(buttons[i], action);
    }

    public static void RemoveAllOnClickListeners(IReadOnlyList<Button?>? buttons)
    {
        for (var i = 0; i < buttons?.Count; i++) RemoveAllOnClickListeners(buttons[i]);
    }

    public static void AddToggleOnValueChangedListener(Toggle? toggle, Action<bool>? action)
    {
        if (toggle.IsAlive() && action != null) toggle.Changed.Add(action);
    }

    public static void RemoveToggleOnValueChangedListener(Toggle? toggle, Action<bool>? action)
    {
        if (toggle.IsAlive() && action != null) toggle.Changed.Remove(action);
    }

    public static void RemoveAllToggleOnValueChangedListeners(Toggle? toggle)
    {
        if (toggle.IsAlive()) toggle.Changed.RemoveTemporaryListeners();
    }

    /// <summary>Does nothing, because controls play their click sounds themselves.</summary>
    public static void AddClickSounds(Node node) { }

    /// <summary>
    /// The check for a living button comes first, since the other two conditions read its members.
    /// </summary>
    public static bool ButtonIsClickable(Button? button) =>
        button.IsAlive() && button.Interactable && button.Node.Active;
}

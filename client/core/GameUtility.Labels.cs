using System.Text;

/// <summary>
/// Writes texts and numbers into labels. "Optional" means that the label may be missing; then nothing happens. Labels
/// ignore a text that they already show, so calling these methods in every frame costs little.
/// </summary>
public static partial class GameUtility
{
    public static void SetOptionalText(Label? field, string? text)
    {
        if (field.IsAlive()) field.Text = text ?? "";
    }

    public static void SetOptionalText(Label? field, StringBuilder text)
    {
        if (field.IsAlive()) field.SetText(text);
    }

    public static void SetOptionalText(IReadOnlyList<Label?>? fields, string? text)
    {
        for (var i = 0; i < fields?.Count; i++) SetOptionalText(fields[i], text);
    }

    public static void SetOptionalCardNameText(Label? field, InventoryItem? card)
    {
        if (card != null)
            SetOptionalText(field, card switch
            {
                DriverInventoryItem driver => driver.name,
                StrategyInventoryItem strategy => Localisation.Localise(strategy.name),
                EngineInventoryItem engine => EngineLooks.GetName(engine),
                _ => "",
            });
    }

    public static void SetAllTextFields(IReadOnlyList<Label?>? fields, string? text) => SetOptionalText(fields, text);

    public static void SetAllTextFields(IReadOnlyList<Label?>? fields, StringBuilder text)
    {
        for (var i = 0; i < fields?.Count; i++) SetOptionalText(fields[i], text);
    }

    /// <summary>
    /// Shows the text of a key. If the key is unknown, the key itself
    /// is shown. If it is null or empty, the label keeps its text.
    /// </summary>
    public static void SetOptionalTextLocalise(Label? field, string? key, object? placeholderSource = null) =>
        Localisation.Localise(key, field, placeholderSource);

    // Labels that show numbers

    public static void SetOptionalTextIntValue(Label? field, long value, NumberMode mode = NumberMode.None,
        int min_digits = 1) =>
        SetText(field, (value, mode, min_digits),
            static (text, of) => AppendNumber(text, of.value, of.mode, of.min_digits));

    public static void SetOptionalTextIntValue(IReadOnlyList<Label?>? fields, long value,
        NumberMode mode = NumberMode.None) =>
        SetText(fields, (value, mode), static (text, of) => AppendNumber(text, of.value, of.mode));

    /// <param name="icon">
    /// The tag of the picture before the number, such as <see cref="UIConstants.STAFF_ICON"/>.
    /// </param>
    public static void SetOptionalTextIntValue(
        Label? field, long value, string icon, NumberMode mode = NumberMode.None, bool addSpace = true) =>
        SetText(field, (value, icon, mode, addSpace), static (text, of) =>
        {
            text.Append(of.icon);
            if (of.addSpace) text.Append(' ');
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValueWithSign(
        Label? field, long value, string icon, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        SetText(field, (value, icon, signOnZero, mode), static (text, of) =>
        {
            text.Append(of.icon).Append(' ');
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValueWithSignPercentage(Label? field, long value) =>
        SetText(field, value, AppendSignedPercentage);

    // Labels that show times, positions and dates

    public static void FormatTimeSpan(TimeSpan duration, Label? field) =>
        SetText(field, duration, static (text, of) => FormatTimeSpan(of, text));

    public static void SetOptionalTextTimeSpan(Label? field, TimeSpan duration) => FormatTimeSpan(duration, field);

    public static void SetSessionTimeText(float inTime, Label? field) => SetText(field, inTime, GetSessionTimeText);

    /// <summary>Shows a position such as "3rd"; "-" for 0, which means that there is none yet.</summary>
    public static void OrdinalStringSetRichText(int inNumber, Label? field)
    {
        if (inNumber == 0)
            SetOptionalText(field, "-");
        else
            SetOptionalTextLocalise(field, OrdinalLocalisationID(inNumber));
    }

    public static void FormatForPositionOrAbove(int inPosition, Label? field)
    {
        if (inPosition < 2)
            OrdinalStringSetRichText(inPosition, field);
        else
            ShowTextWithOrdinal(field, Texts.PositionOrAbove, inPosition);
    }

    /// <summary>Shows date and time: "05 Mar 2024,  14:07".</summary>
    public static void SetOptionalLocalisedDateTimeText(DateTime date, Label? field) =>
        SetText(field, date, AppendDateTime);

    /// <summary>Shows a date: "5th Mar 2024".</summary>
    public static void SetOptionalLocalisedLongDateText(DateTime date, Label? field) =>
        SetText(field, date, AppendLongDate);

    private static void ShowTextWithOrdinal(Label? field, string key, int position) =>
        SetOptionalTextLocalise(field, key, new StringVariableParser { ordinalNumberString = OrdinalString(position) });

    private static void AppendSignedPercentage(StringBuilder text, long value)
    {
        AppendSign(text, value, hasPlusOnZero: true);
        Append(text, value);
        text.Append('%');
    }

    // Passes the value to "append" as an argument, so that callers can use static lambdas, which allocate no memory.
    private static void SetText<T>(Label? field, T value, Action<StringBuilder, T> append)
    {
        if (!field.IsAlive()) return;
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        append(wrapper.stringBuilder, value);
        field.SetText(wrapper.stringBuilder);
    }

    private static void SetText<T>(IReadOnlyList<Label?>? fields, T value, Action<StringBuilder, T> append)
    {
        if (fields == null) return;
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        append(wrapper.stringBuilder, value);
        SetAllTextFields(fields, wrapper.stringBuilder);
    }
}

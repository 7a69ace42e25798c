using System.Text;
using SkiaSharp;

/// <summary>Writes texts and numbers into labels. Labels compare, so an unchanged refresh writes nothing.</summary>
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
        if (card != null) SetOptionalText(field, card switch
        {
            DriverInventoryItem driver => driver.name,
            StrategyInventoryItem strategy => Localisation.Localise(strategy.name),
            EngineInventoryItem engine => EngineLooks.NameOf(engine),
            _ => "",
        });
    }

    public static void SetAllTextFields(IReadOnlyList<Label?>? fields, string? text) => SetOptionalText(fields, text);

    public static void SetAllTextFields(IReadOnlyList<Label?>? fields, StringBuilder text)
    {
        for (var i = 0; i < fields?.Count; i++) SetOptionalText(fields[i], text);
    }

    /// <summary>An unknown key shows itself.</summary>
    public static void SetOptionalTextLocalise(Label? field, string? key, object? genderTarget = null) =>
        Localisation.Localise(key, field, genderTarget);

    public static void SetOptionalTextLocalise(Label? field, Enum value, object? genderTarget = null) =>
        Localisation.Localise(value, field, genderTarget);

    public static void SetOptionalTextLocalise(IReadOnlyList<Label?>? fields, string? key, object? genderTarget = null)
    {
        if (fields == null) return;
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        Localisation.Localise(wrapper.stringBuilder, key, genderTarget);
        SetAllTextFields(fields, wrapper.stringBuilder);
    }

    public static void SetOptionalTextLocalise(IReadOnlyList<Label?>? fields, Enum value, object? genderTarget = null) =>
        SetOptionalTextLocalise(fields, Localisation.GetEnumLocalisationID(value), genderTarget);

    public static void SetAllTextFieldsLocalise(IReadOnlyList<Label?> fields, string? key)
    {
        for (var i = 0; i < fields.Count; i++) SetOptionalTextLocalise(fields[i], key);
    }

    public static void SetAllTextFieldsLocalise(IReadOnlyList<Label?> fields, Enum value) =>
        SetAllTextFieldsLocalise(fields, Localisation.GetEnumLocalisationID(value));

    public static void SetPerRaceLabel(Label? field, bool isPositive, bool inWithSemiColon) =>
        SetOptionalTextLocalise(field, (isPositive, inWithSemiColon) switch
        {
            (true, true) => Texts.IncomePerRaceWithColon,
            (true, false) => Texts.IncomePerRace,
            (false, true) => Texts.CostPerRaceWithColon,
            (false, false) => Texts.CostPerRace,
        });

    // Numbers

    public static void SetOptionalTextIntValue(Label? field, long value, NumberMode mode = NumberMode.None, int min_digits = 1) =>
        Write(field, (value, mode, min_digits), static (text, of) => AppendNumber(text, of.value, of.mode, of.min_digits));

    public static void SetOptionalTextIntValue(IReadOnlyList<Label?>? fields, long value, NumberMode mode = NumberMode.None) =>
        Write(fields, (value, mode), static (text, of) => AppendNumber(text, of.value, of.mode));

    public static void SetOptionalTextIntValue(
        Label? field, long value, string icon, NumberMode mode = NumberMode.None, bool addSpace = true) =>
        Write(field, (value, icon, mode, addSpace), static (text, of) =>
        {
            text.Append(of.icon);
            if (of.addSpace) text.Append(' ');
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValue(
        IReadOnlyList<Label?>? fields, long value, string icon, NumberMode mode = NumberMode.None) =>
        Write(fields, (value, icon, mode), static (text, of) => AppendNumber(text.Append(of.icon).Append(' '), of.value, of.mode));

    public static void SetOptionalTextIntValueWithLineBreak(Label? field, long value, string icon, NumberMode mode = NumberMode.None) =>
        Write(field, (value, icon, mode), static (text, of) => AppendNumber(text.Append(of.icon).Append('\n'), of.value, of.mode));

    public static void SetOptionalTextIntValueWithSign(
        IReadOnlyList<Label?>? fields, long value, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        Write(fields, (value, signOnZero, mode), static (text, of) =>
        {
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValueWithSign(
        Label? field, long value, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        Write(field, (value, signOnZero, mode), static (text, of) =>
        {
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValueWithSign(
        Label? field, long value, string icon, bool signOnZero = false, NumberMode mode = NumberMode.None) =>
        Write(field, (value, icon, signOnZero, mode), static (text, of) =>
        {
            text.Append(of.icon).Append(' ');
            AppendSign(text, of.value, of.signOnZero);
            AppendNumber(text, of.value, of.mode);
        });

    public static void SetOptionalTextIntValuePercentage(Label? field, long value, int min_digits = 1) =>
        Write(field, (value, min_digits), static (text, of) =>
        {
            Append(text, of.value, of.min_digits);
            text.Append('%');
        });

    public static void SetOptionalTextIntValuePercentage(IReadOnlyList<Label?>? fields, long value) =>
        Write(fields, value, static (text, of) =>
        {
            Append(text, of);
            text.Append('%');
        });

    public static void SetOptionalTextIntValueWithSignPercentage(Label? field, long value) =>
        Write(field, value, AppendSignedPercentage);

    public static void SetOptionalTextIntValueWithSignPercentage(IReadOnlyList<Label?>? fields, long value) =>
        Write(fields, value, AppendSignedPercentage);

    /// <summary>x3 or 3x.</summary>
    public static void SetOptionalTextIntValueTimes(Label? field, long value, bool xFirst = true) =>
        Write(field, (value, xFirst), static (text, of) => AppendTimes(text, of.value, of.xFirst, NumberMode.None));

    public static void SetOptionalTextIntValueTimes(
        Label? field, long value, string icon, bool xFirst = true, NumberMode mode = NumberMode.None) =>
        Write(field, (value, icon, xFirst, mode), static (text, of) =>
            AppendTimes(text.Append(of.icon).Append(' '), of.value, of.xFirst, of.mode));

    public static void SetOptionalTextFraction(Label? field, long value, long max) => SetOptionalTextFraction(field, "", value, max);

    public static void SetOptionalTextFraction(Label? field, string prefix, long value, long max) =>
        Write(field, (prefix, value, max), static (text, of) =>
        {
            Append(text.Append(of.prefix), of.value);
            Append(text.Append('/'), of.max);
        });

    public static void SetOptionalTextLocalizedIntValue(Label? field, string key, long value) =>
        Write(field, (key, value), static (text, of) =>
        {
            Localisation.Localise(text, of.key);
            Append(text.Append(' '), of.value);
        });

    public static void SetOptionalTextCurrency(Label? field, long value) => Write(field, value, GetCurrencyString);

    /// <summary>A reward on one line: tokens and money, or else its card packs. An empty one leaves the field as it is.</summary>
    /// <param name="money">In thousands.</param>
    public static void SetOptionalTextReward(Label? field, int money, int tokens, string? cardPack = null, int packs = 0)
    {
        if (money != 0 && tokens != 0) Write(field, (money, tokens), static (text, of) =>
        {
            AppendSign(text.Append(PassIcon).Append(' '), of.tokens, signOnZero: false);
            Append(text, of.tokens);
            AppendSign(text.Append("  ").Append(CashIcon).Append(' '), of.money, signOnZero: false);
            AppendMoney(text, of.money);
        });
        else if (money != 0) SetOptionalTextIntValueWithSign(field, money, CashIcon, mode: NumberMode.Money);
        else if (tokens != 0) SetOptionalTextIntValueWithSign(field, tokens, PassIcon);
        else if (cardPack is "Bronze" or "Silver" or "Gold" or "Platinum")
            SetOptionalTextIntValue(field, packs, UIConstants.GetCardPackIcon(cardPack));
    }

    public static void SetOptionalTweetHandle(Label? field, string handle) =>
        Write(field, handle, static (text, of) => text.Append('@').Append(of));

    /// <summary>Marks money that is shown without having been paid for.</summary>
    public static void DebugColourMoney(Label? field, bool changeColour)
    {
        if (changeColour) SetTextColour(field, SKColors.Magenta);
    }

    public static void DebugColourMoney(IReadOnlyList<Label?>? fields, bool changeColour)
    {
        if (changeColour) SetTextColour(fields, SKColors.Magenta);
    }

    // Times, positions and dates

    public static void FormatTimeSpan(TimeSpan duration, Label? field) => Write(field, duration, static (text, of) => FormatTimeSpan(of, text));
    public static void FormatTimeSpan(TimeSpan duration, IReadOnlyList<Label?>? fields) => Write(fields, duration, static (text, of) => FormatTimeSpan(of, text));
    public static void SetOptionalTextTimeSpan(Label? field, TimeSpan duration) => FormatTimeSpan(duration, field);
    public static void SetOptionalTextTimeSpan(IReadOnlyList<Label?>? fields, TimeSpan duration) => FormatTimeSpan(duration, fields);

    public static void SetGapTimeText(float inTimeGap, Label? field, bool trimTo1DecimalPlace = false) =>
        Write(field, (inTimeGap, trimTo1DecimalPlace), static (text, of) => GetGapTimeText(text, of.inTimeGap, of.trimTo1DecimalPlace));

    public static void SetSessionTimeText(float inTime, Label? field) => Write(field, inTime, GetSessionTimeText);

    /// <summary>A position of 0 is none yet.</summary>
    public static void OrdinalStringSetRichText(int inNumber, Label? field)
    {
        if (inNumber == 0) SetOptionalText(field, "-");
        else SetOptionalTextLocalise(field, OrdinalLocalisationID(inNumber));
    }

    public static void FormatForPositionOrAbove(int inPosition, Label? field)
    {
        if (inPosition < 2) OrdinalStringSetRichText(inPosition, field);
        else LocaliseWithOrdinal(field, Texts.PositionOrAbove, inPosition);
    }

    public static void FormatForBestOnGrid(int inPosition, Label? field)
    {
        if (inPosition == 1) SetOptionalTextLocalise(field, Texts.BestOnGrid);
        else if (inPosition == 10) SetOptionalTextLocalise(field, Texts.WorstOnGrid);
        else LocaliseWithOrdinal(field, Texts.PositionOnGrid, inPosition);
    }

    /// <summary>05 Mar 2024,  14:07</summary>
    public static void SetOptionalLocalisedDateTimeText(DateTime date, Label? field) => Write(field, date, AppendDateTime);

    /// <summary>Mar 2024</summary>
    public static void SetOptionalLocalisedShortDateText(DateTime date, Label? field) => Write(field, date, AppendMonthAndYear);

    /// <summary>5th Mar 2024</summary>
    public static void SetOptionalLocalisedLongDateText(DateTime date, Label? field) => Write(field, date, AppendLongDate);

    private static void LocaliseWithOrdinal(Label? field, string key, int position)
    {
        StringVariableParser.ordinalNumberString = OrdinalString(position);
        SetOptionalTextLocalise(field, key);
    }

    private static void AppendSignedPercentage(StringBuilder text, long value)
    {
        AppendSign(text, value, signOnZero: true);
        Append(text, value);
        text.Append('%');
    }

    private static void AppendTimes(StringBuilder text, long value, bool xFirst, NumberMode mode)
    {
        if (xFirst) text.Append('x');
        AppendNumber(text, value, mode);
        if (!xFirst) text.Append('x');
    }

    // The values travel as an argument, so that a refresh makes no closure.
    private static void Write<T>(Label? field, T of, Action<StringBuilder, T> append)
    {
        if (!field.IsAlive()) return;
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        append(wrapper.stringBuilder, of);
        field.SetText(wrapper.stringBuilder);
    }

    private static void Write<T>(IReadOnlyList<Label?>? fields, T of, Action<StringBuilder, T> append)
    {
        if (fields == null) return;
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        append(wrapper.stringBuilder, of);
        SetAllTextFields(fields, wrapper.stringBuilder);
    }
}

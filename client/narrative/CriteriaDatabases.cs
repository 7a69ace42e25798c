using System.Collections.Concurrent;

/// <summary>Holds the parsed placeholders of texts, so that each one is parsed only once.</summary>
public static class SpecialStringsDatabase
{
    private static readonly ConcurrentDictionary<string, CriteriaData> TextPlaceholderCache =
        new(StringComparer.Ordinal);

    /// <exception cref="KeyNotFoundException">
    /// The placeholder contains a name that isn't in <see cref="CriteriaEnum.Criteria"/>.
    /// For example, PlayerTeam_Name contains the names PlayerTeam and Name.
    /// </exception>
    public static CriteriaData GetEntry(string text) => TextPlaceholderCache.GetOrAdd(text, static text =>
        text.Replace(" ", "").Split(CriteriaEnum.splitChar)
            .All(step => Enum.IsDefined(typeof(CriteriaEnum.Criteria), step))
            ? CriteriaData.GetCriteriaData(text)
            : throw new KeyNotFoundException($"No data found for special string: {text}"));
}

/// <summary>Holds the conditions of posts and dilemmas, so that each one is parsed only once.</summary>
public static class CriteriaExpressionDatabase
{
    private static readonly ConcurrentDictionary<string, LogicExpressionData> ParsedConditions =
        new(StringComparer.Ordinal);

    /// <exception cref="KeyNotFoundException">The text isn't a condition.</exception>
    public static LogicExpressionData GetDataForExpression(string text)
    {
        var data = ParsedConditions.GetOrAdd(text, static text => new LogicExpressionData(text));
        return data.IsValid ? data : throw new KeyNotFoundException($"No data found for dynamic expression: {text}");
    }

    public static bool HasDataForExpression(string text) =>
        ParsedConditions.GetOrAdd(text, static text => new LogicExpressionData(text)).IsValid;
}

/// <summary>Evaluates the conditions in the game's content.</summary>
public sealed class CriteriaManager
{
    public bool Evaluate(LogicExpressionData expression, StringVariableParser? values = null) =>
        expression.EvaluateExpression(values);

    public bool Evaluate(string text, StringVariableParser? values = null) =>
        GetExpressionData(text).EvaluateExpression(values);

    public LogicExpressionData GetExpressionData(string text) => CriteriaExpressionDatabase.GetDataForExpression(text);
}

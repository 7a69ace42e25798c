/*
 * Turns the text of a condition into nested delegates, which are run later against the values of a
 * game. The parser descends from || through && to comparisons, and from there through sums and
 * products to single operands, so the operators that bind most tightly are read last. All its
 * methods advance one shared position in the text and report errors as FormatException, which
 * ParseExpression logs. Evaluation then calls the delegates, which read the game values afresh
 * each time and pass both sides to Compare. Problems with the values themselves only show at that
 * point, as exceptions for the caller.
 */
using System.Globalization;

/// <summary>
/// A condition about the state of the game, such as <c>Tier >= 2 &amp;&amp; CurrentCircuit_Enum != "Tondela"</c>.
/// Words without quotes are paths to game values; quoted words and numbers are constants. The text is parsed
/// once, and can then be evaluated any number of times.
/// </summary>
public sealed class LogicExpressionData
{
    /// <summary>
    /// The values are indexes into logicalOperatorsStrings, so both must change together. None is
    /// -1 because Array.FindIndex returns that if no operator fits.
    /// </summary>
    public enum LogicalOperators { None = -1, GreaterOrEqual, Greater, Equal, NotEqual, SmallerOrEqual, Smaller }

    /// <summary>
    /// A constant, a game value or a calculation that is worked out only when the condition is
    /// evaluated. The result can be null or a QuotedWord, so users have to go through Number or
    /// Compare.
    /// </summary>
    private delegate object? Value(StringVariableParser values);

    /// <summary>
    /// One comparison, with the paths to the game values that each side
    /// reads. A side that only consists of constants has no paths.
    /// </summary>
    public sealed record LogicStatement(
        string expression,
        CriteriaData[] firstParameter,
        CriteriaData[] secondParameter,
        LogicalOperators logicOperator,
        Predicate<StringVariableParser> GetResult)
    {
        /// <summary>The type of the values that are compared.</summary>
        public Type GetDataType() => (firstParameter.Length > 0 ? firstParameter : secondParameter)[0].GetDataType();
    }

    /// <summary>
    /// The operators, in the order of <see cref="LogicalOperators"/>. The parser takes the
    /// first one that fits, so the longer one of two similar operators has to come first.
    /// </summary>
    private static readonly string[] logicalOperatorsStrings = [">=", ">", "==", "!=", "<=", "<"];

    private Predicate<StringVariableParser>? _condition;

    /// <summary>
    /// Leaves the condition invalid until ParseExpression succeeds.
    /// </summary>
    public LogicExpressionData() { }
    public LogicExpressionData(string text) => ParseExpression(text);

    public string originalExpression { get; private set; } = "";

    /// <summary>The comparisons in this condition, in the order in which the text contains them.</summary>
    public LogicStatement[] logicStatements { get; private set; } = [];

    /// <summary>
    /// Whether the text could be parsed. If not, the reason was logged,
    /// and <see cref="EvaluateExpression"/> throws an exception.
    /// </summary>
    public bool IsValid => _condition != null;

    /// <summary>
    /// Drops the earlier result before parsing, so that after a failure neither the old condition
    /// nor its statements remain. Can be called again with another text.
    /// </summary>
    public void ParseExpression(string text)
    {
        originalExpression = text;
        _condition = null;
        logicStatements = [];
        try
        {
            var parser = new Parser(text);
            _condition = parser.Parse();
            logicStatements = [.. parser.Statements];
        }
        catch (FormatException error)
        {
            Debug.LogWarning($"Could not parse logic expression: {text}\n{error.Message}");
        }
    }

    /// <exception cref="InvalidOperationException">
    /// The text couldn't be parsed, or one of its values can't be calculated or compared.
    /// </exception>
    public bool EvaluateExpression(StringVariableParser? values = null) =>
        (_condition ?? throw new InvalidOperationException(
            $"No criteria data for logic expression: {originalExpression}"))(values ?? new());

    /// <summary>
    /// Serves for one text only, because the position and the collected statements are never reset
    /// as a whole.
    /// </summary>
    private sealed class Parser(string text)
    {
        public readonly List<LogicStatement> Statements = [];
        /// <summary>
        /// The paths found on the side of the comparison that is being parsed.
        /// ParseSideOfComparison empties it for each side.
        /// </summary>
        private readonly List<CriteriaData> _parsedCriteria = [];
        private int _textIndex;

        public Predicate<StringVariableParser> Parse()
        {
            // Text left over after a complete condition is an error. Without this check, "Tier > 1
            // Tier" would pass as "Tier > 1".
            var condition = ParseDisjunction();
            SkipSpaces();
            return _textIndex == text.Length ? condition : throw CreateSyntaxError("an end");
        }

        /// <summary>
        /// Handles ||, which binds most loosely: "a || b &amp;&amp; c" means "a || (b &amp;&amp;
        /// c)", because each part is read by ParseConjunction.
        /// </summary>
        private Predicate<StringVariableParser> ParseDisjunction()
        {
            var left = ParseConjunction();
            while (TryConsume("||"))
            {
                // The copy in first is needed because a lambda captures the variable and not its
                // value. If it used left, it would call itself without end after the assignment
                // below.
                var (first, second) = (left, ParseConjunction());
                left = values => first(values) || second(values);
            }
            return left;
        }

        /// <summary>
        /// The right part isn't evaluated if the left one is false, so its values aren't read then
        /// either.
        /// </summary>
        private Predicate<StringVariableParser> ParseConjunction()
        {
            var left = ParseComparisonOrBrackets();
            while (TryConsume("&&"))
            {
                var (first, second) = (left, ParseComparisonOrBrackets());
                left = values => first(values) && second(values);
            }
            return left;
        }

        /// <summary>
        /// Parses a comparison, or a condition in brackets. An opening bracket can
        /// also begin a calculation: then an operator follows the closing bracket.
        /// </summary>
        private Predicate<StringVariableParser> ParseComparisonOrBrackets()
        {
            var start = _textIndex;
            var previousStatementCount = Statements.Count;
            if (TryConsume("("))
            {
                // Tries the bracket as a condition first. In "(Tier + 1) * 2 > 4" this fails at
                // the closing bracket, where a comparison operator is expected, and the text is
                // then read again as a calculation.
                try
                {
                    var innerCondition = ParseDisjunction();
                    if (TryConsume(")") && !IsFollowedByOperator()) return innerCondition;
                }
                catch (FormatException) { }
                // Undoes the whole attempt: the position goes back to before the bracket, and the
                // comparisons recorded since then are removed, so that Statements only lists those
                // in use.
                _textIndex = start;
                Statements.RemoveRange(previousStatementCount, Statements.Count - previousStatementCount);
            }
            return ParseComparison();
        }

        private bool IsFollowedByOperator()
        {
            SkipSpaces();
            // The exclamation mark stands for the start of "!=". The signs & and | are left out,
            // because they may follow a complete condition.
            return _textIndex < text.Length && "+-*/<>=!".Contains(text[_textIndex]);
        }

        private Predicate<StringVariableParser> ParseComparison()
        {
            SkipSpaces();
            var start = _textIndex;
            var (leftSide, leftSidePlaceholderPaths) = ParseSideOfComparison();
            // TryConsume moves past the operator that fits, so this one call both finds and skips
            // it. For ">= 2" the index is 0, which is GreaterOrEqual.
            var comparison = (LogicalOperators)Array.FindIndex(logicalOperatorsStrings, TryConsume);
            if (comparison == LogicalOperators.None) throw CreateSyntaxError("a comparison");
            var (rightSide, rightSidePlaceholderPaths) = ParseSideOfComparison();
            // A comparison of two constants, such as "1 < 2", is refused. GetDataType relies on
            // this, because it takes the first path of one of the sides.
            if (leftSidePlaceholderPaths.Length + rightSidePlaceholderPaths.Length == 0)
                throw new FormatException($"No criteria data for logic expression: {text[start.._textIndex]}");

            var statement = new LogicStatement(text[start.._textIndex].TrimEnd(), leftSidePlaceholderPaths,
                rightSidePlaceholderPaths, comparison,
                values => Compare(comparison, leftSide(values), rightSide(values)));
            Statements.Add(statement);
            return statement.GetResult;
        }

        private (Value Value, CriteriaData[] Paths) ParseSideOfComparison()
        {
            _parsedCriteria.Clear();
            // ParseSum has to run before the list is copied, because it fills the list. The
            // elements of a tuple are evaluated from left to right, which guarantees this.
            return (ParseSum(), [.. _parsedCriteria]);
        }

        /// <summary>
        /// Calculates from left to right, so 7 - 2 - 1 is 4. A value without a sign after it is
        /// returned unchanged and needn't be a number.
        /// </summary>
        private Value ParseSum()
        {
            var left = ParseProduct();
            while (true)
            {
                var sign = TryConsume("+") ? 1 : TryConsume("-") ? -1 : 0;
                var first = left;
                if (sign == 0) return left;
                var second = ParseProduct();
                left = values => Number(first(values)) + sign * Number(second(values));
            }
        }

        /// <summary>
        /// Works with doubles, so 3 / 2 is 1.5, and a division by zero gives infinity or NaN
        /// instead of an exception.
        /// </summary>
        private Value ParseProduct()
        {
            var left = ParseOperand();
            while (true)
            {
                var (isMultiplication, first) = (TryConsume("*"), left);
                if (!isMultiplication && !TryConsume("/")) return left;
                var second = ParseOperand();
                left = values =>
                    isMultiplication
                        ? Number(first(values)) * Number(second(values))
                        : Number(first(values)) / Number(second(values));
            }
        }

        private Value ParseOperand()
        {
            SkipSpaces();
            if (TryConsume("("))
            {
                var innerValue = ParseSum();
                return TryConsume(")") ? innerValue : throw CreateSyntaxError("a closing bracket");
            }
            // The minus applies to the next operand only and can be repeated: "--2" is 2.
            if (TryConsume("-"))
            {
                var of = ParseOperand();
                return values => -Number(of(values));
            }
            if (_textIndex < text.Length && text[_textIndex] is '"' or '\'')
            {
                // Only the same kind of quote ends the word, so a word in double quotes may
                // contain an apostrophe. There is no escape character.
                var end = text.IndexOf(text[_textIndex], _textIndex + 1);
                if (end < 0) throw CreateSyntaxError("a closing quote");
                var literal = new QuotedWord(text[(_textIndex + 1)..end]);
                _textIndex = end + 1;
                return _ => literal;
            }

            var start = _textIndex;
            while (_textIndex < text.Length
                && (char.IsAsciiLetterOrDigit(text[_textIndex]) || text[_textIndex] is '_' or '.'))
                _textIndex++;
            if (_textIndex == start) throw CreateSyntaxError("a value");
            var token = text[start.._textIndex];

            // Numbers are tried before paths. The invariant culture makes "2.5" mean the same in
            // every language setting.
            if (double.TryParse(token, CultureInfo.InvariantCulture, out var number)) return _ => number;
            if (bool.TryParse(token, out var flag)) return _ => flag;
            // Each step must match a member of Criteria exactly, including its case. An unknown
            // step already fails here, so the mistake is logged when the text is parsed and not at
            // some later evaluation.
            if (token.Split(CriteriaEnum.splitChar)
                    .FirstOrDefault(step => !Enum.IsDefined(typeof(CriteriaEnum.Criteria), step)) is { } unknownStep)
                throw new FormatException($"Nothing is called {unknownStep}.");

            var path = CriteriaData.GetCriteriaData(token);
            // Recorded for the LogicStatement. The value itself is read in the delegate below, at
            // each evaluation.
            _parsedCriteria.Add(path);
            return values => path.GetData(null, values);
        }

        /// <summary>
        /// Skips spaces even if the symbol doesn't follow. At the end of the text it returns false,
        /// because CompareOrdinal accepts an index equal to the length.
        /// </summary>
        private bool TryConsume(string expectedSymbol)
        {
            SkipSpaces();
            if (string.CompareOrdinal(text, _textIndex, expectedSymbol, 0, expectedSymbol.Length) != 0) return false;
            _textIndex += expectedSymbol.Length;
            return true;
        }

        private void SkipSpaces()
        {
            while (_textIndex < text.Length && text[_textIndex] == ' ') _textIndex++;
        }

        private FormatException CreateSyntaxError(string expectedPart) =>
            new($"Expected {expectedPart} at \"{text[_textIndex..]}\".");
    }

    /// <summary>
    /// A quoted word in a condition. It is converted to the type of the value on the other side of the comparison.
    /// </summary>
    private sealed record QuotedWord(string Text)
    {
        /// <summary>
        /// Without a value to go by, the word stays a string. A word that names no member of the
        /// enum becomes null, which equals no enum value.
        /// </summary>
        public object? ConvertToTypeOf(object? other) => other switch
        {
            null or string => Text,
            Enum value => Enum.TryParse(value.GetType(), Text, out var enumMember) ? enumMember : null,
            _ => GameUtility.ConvertStringToObject(Text, other.GetType()),
        };
    }

    private static bool Compare(LogicalOperators comparison, object? first, object? second)
    {
        // Converts at most one side, which then has the type of the other.
        if (first is QuotedWord left)
            first = left.ConvertToTypeOf(second);
        else if (second is QuotedWord right) second = right.ConvertToTypeOf(first);

        switch (comparison)
        {
            // Null on the left never equals anything, not even null. With null on both sides,
            // neither == nor != holds; with null on the left only, != holds.
            case LogicalOperators.Equal:
                return first != null && AreEqual(first, second);
            case LogicalOperators.NotEqual:
                return first == null ? second != null : !AreEqual(first, second);
        }
        // The sides differ here: if the left one is no number, the result is false, but if the
        // right one is none, Number throws.
        if (!IsNumber(first)) return false;
        var order = Number(first).CompareTo(Number(second));
        return comparison switch
        {
            LogicalOperators.GreaterOrEqual => order >= 0,
            LogicalOperators.Greater => order > 0,
            LogicalOperators.SmallerOrEqual => order <= 0,
            _ => order < 0,
        };
    }

    /// <summary>
    /// Numbers are compared as doubles, because the int 2 and the double 2.0 would be unequal for
    /// Equals, which also compares the type.
    /// </summary>
    private static bool AreEqual(object first, object? second) =>
        IsNumber(first) && IsNumber(second) ? Number(first) == Number(second) : first.Equals(second);

    private static bool IsNumber(object? value) => value is int or float or double;

    /// <summary>
    /// Compare has already converted a quoted word that is a whole side. The case for QuotedWord
    /// serves words inside a calculation, such as "3" + 1.
    /// </summary>
    private static double Number(object? value) => value switch
    {
        int number => number,
        float number => number,
        double number => number,
        QuotedWord quotedWord when double.TryParse(quotedWord.Text, CultureInfo.InvariantCulture, out var number) =>
            number,
        _ => throw new InvalidOperationException($"{value ?? "nothing"} is no number."),
    };
}

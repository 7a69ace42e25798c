/// <summary>Reads and writes JSON, with the same settings for the whole game.</summary>
public static class JsonHelper
{
    public const string INDENT_STRING = "    ";

    public static string ToJson(object value, bool format = false)
    {
        var text = Json.Write(value);
        return format ? FormatJson(text) : text;
    }

    public static object FromJson(string text, Type type) => Json.Read(text, type);
    public static T FromJson<T>(string text) => Json.Read<T>(text);

    /// <summary>Formats JSON with line breaks and indentation. Quoted text isn't changed.</summary>
    public static string FormatJson(string text)
    {
        // The wrapper is disposed when the method ends, so ToString copies the text out before
        // that.
        using var wrapper = GameUtility.GlobalStringBuilderPool.GetBuilderSafe();
        var result = wrapper.stringBuilder;
        var depth = 0;
        // Length of the run of backslashes directly before the current character.
        var backslashCount = 0;
        var isInsideQuotes = false;

        foreach (var character in text)
        {
            // After an odd run of backslashes the quote is escaped and belongs to the text, as in
            // \". After an even run, as in \\", the backslashes escape each other and the quote
            // ends the text.
            if (character == '"' && backslashCount % 2 == 0) isInsideQuotes = !isInsideQuotes;
            backslashCount = character == '\\' ? backslashCount + 1 : 0;

            // The depth drops before the break, so a closing bracket lines up with the line that
            // opened it. An empty {} still gets two breaks.
            if (!isInsideQuotes && character is ('}' or ']')) AppendNewLine(--depth);
            result.Append(character);
            if (isInsideQuotes) continue;
            if (character is '{' or '[')
                AppendNewLine(++depth);
            else if (character == ',')
                AppendNewLine(depth);
            else if (character == ':') result.Append(' ');
        }
        return result.ToString();

        void AppendNewLine(int indent)
        {
            result.Append('\n');
            for (var i = 0; i < indent; i++) result.Append(INDENT_STRING);
        }
    }
}

/*
 * Writes members in the order in which they are enumerated, so the same values in another order
 * give a different text and checksum. Value calls itself for the elements of a list.
 */
using System.Collections;
using System.Globalization;
using System.Text;

/// <summary>
/// Writes JSON without spaces and in ASCII, because both sender and receiver compute a checksum of it.
/// </summary>
public static class EventJson
{
    public static string WriteObject(IEnumerable<KeyValuePair<string, object>> members) =>
        $"{{{WriteMembers(members)}}}";

    public static string WriteMembers(IEnumerable<KeyValuePair<string, object>> members) =>
        string.Join(',', members.Select(member => $"{Quote(member.Key)}:{Value(member.Value)}"));

    /// <summary>
    /// The order of the cases matters: a string is also an IEnumerable and would otherwise be
    /// written as a list of characters. The invariant culture keeps a decimal comma out of numbers.
    /// </summary>
    private static string Value(object value) => value switch
    {
        string text => Quote(text),
        bool on => on ? "true" : "false",
        double number => number.ToString("R", CultureInfo.InvariantCulture),
        IEnumerable list => $"[{string.Join(',', list.Cast<object>().Select(Value))}]",
        IFormattable number => number.ToString(null, CultureInfo.InvariantCulture),
        _ => Quote($"{value}"),
    };

    public static string Quote(string text)
    {
        var quotedText = new StringBuilder("\"", text.Length + 2);
        foreach (var character in text)
            quotedText.Append(character switch
            {
                '"' => "\\\"",
                '\\' => "\\\\",
                '\b' => "\\b",
                '\f' => "\\f",
                '\n' => "\\n",
                '\r' => "\\r",
                '\t' => "\\t",
                >= ' ' and <= '~' => character.ToString(),
                _ => $"\\u{(int)character:x4}",
            });
        return quotedText.Append('"').ToString();
    }
}

using System.Text;

/// <summary>
/// Parses the texts of the sheets. <c>{Subject:FirstName}</c> is a placeholder; <c>&lt;gender^Subject=M>his
/// car&lt;/gender>&lt;gender^Subject=F>her car&lt;/gender></c> are gender variants.
/// </summary>
public static class TextMarkupParser
{
    public const string GenderEndTag = "</gender>";

    /// <summary>A gender variant of a text, with the condition for using it.</summary>
    public sealed record GenderVariation(string target, string gender, string text);

    /// <summary>Converts a text from a sheet into the form that the game uses.</summary>
    /// <exception cref="FormatException">The gender variants have a syntax error.</exception>
    public static ParsedLocalisationEntry Prepare(string id, string markedUpText)
    {
        if (!markedUpText.Contains(GenderEndTag, StringComparison.Ordinal))
            return new(id, "", [ParseGenderVariant("", markedUpText)]);

        var variants = ParseGenderVariations(markedUpText);
        if (variants.Count == 0)
            throw new FormatException($"{id} has no gender variant that can be read: {markedUpText}");
        return new(id, variants[0].target,
            [.. variants.Select(variant => ParseGenderVariant(variant.gender, variant.text))]);
    }

    /// <summary>
    /// The gender variants of a text in their order, one per condition. The list ends before a variant
    /// that has no condition or no text. A condition that isn't like "Subject=M" throws an exception.
    /// </summary>
    /// <exception cref="FormatException">A condition has no "=".</exception>
    public static List<GenderVariation> ParseGenderVariations(string markedUpText)
    {
        var variations = new List<GenderVariation>();
        foreach (var part in markedUpText.Split(GenderEndTag)[..^1])
        {
            var caretIndex = part.IndexOf('^');
            var closingBracketIndex = caretIndex < 0 ? -1 : part.IndexOf('>', caretIndex);
            if (closingBracketIndex < 0) break;

            var conditions = part[(caretIndex + 1)..closingBracketIndex];
            var text = part[(closingBracketIndex + 1)..].Trim();
            if (conditions.Length == 0 || text.Length == 0) break;

            foreach (var condition in conditions.Split(','))
            {
                if (condition.Split('=') is not [var target, var gender])
                    throw new FormatException($"Invalid gender tag format: {markedUpText} ");
                variations.Add(new(target.Trim(), gender.Trim(), text));
            }
        }
        return variations;
    }

    /// <summary>
    /// Converts a placeholder of the sheets into its name in the
    /// game: "#1Place:FirstName" becomes "Number1Place_FirstName".
    /// </summary>
    public static string CleanupSpecialString(string name)
    {
        name = name.Replace(':', '_').Replace("#", "Number", StringComparison.Ordinal);
        if (name.Length > 0 && !char.IsLetter(name[0])) name = name[1..];
        return name.Length > 0 ? char.ToUpperInvariant(name[0]) + name[1..] : name;
    }

    /// <summary>
    /// Whether no line may break at a space. French has spaces before some punctuation marks, and
    /// all languages may have one before percent signs and dashes, none of which may begin a line.
    /// </summary>
    private static bool IsNonBreakingSpace(string text, int spaceIndex) => text[spaceIndex] == ' '
        && ((spaceIndex + 1 < text.Length && text[spaceIndex + 1] is '?' or '!' or ':' or ';' or '%' or '»' or '—')
            || (spaceIndex > 0 && text[spaceIndex - 1] == '«'));

    private static ParsedLocText ParseGenderVariant(string gender, string markedUpText)
    {
        var text = new StringBuilder(markedUpText.Length);
        var placeholders = new List<SpecialStringLocation>();

        for (var i = 0; i < markedUpText.Length; i++)
        {
            var end = markedUpText[i] == '{' ? markedUpText.IndexOf('}', i) : -1;
            if (end < 0)
            {
                text.Append(IsNonBreakingSpace(markedUpText, i) ? '\u00A0' : markedUpText[i]);
                continue;
            }
            placeholders.Add(new(text.Length, CleanupSpecialString(markedUpText[(i + 1)..end])));
            i = end;
        }
        return new(gender, text.ToString(), placeholders);
    }
}

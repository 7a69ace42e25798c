using System.Globalization;
using System.Text;
using Career;

namespace Backend;

/// <summary>The rules for the names of teams and engines, which other players read.</summary>
public static class Names
{
    private static readonly string[] Unwelcome = ["fuck", "cunt", "nigg", "faggot", "hitler", "whore", "bullshit", "shithead"];

    /// <summary>
    /// Offensive words that are refused only as whole words, because they also occur
    /// inside harmless ones or across two ("Drapeau", "Ignazio", "Super Apex").
    /// </summary>
    private static readonly string[] UnwelcomeWords = ["shit", "nazi", "nazis", "rape"];

    /// <summary>Invisible characters that Unicode doesn't list as such.</summary>
    private const string Blanks = "\u034F\u115F\u1160\u17B4\u17B5\u2800\u3164\uFFA0";

    private const int MarksPerLetter = 2;

    /// <exception cref="BackendException">The name is too short, too long or not allowed.</exception>
    public static string Check(string? name, int shortest = 3, int longest = BoardTeams.LongestName)
    {
        if (name is not { Length: <= 200 } || !IsText(name)) throw Bad("That name holds signs that can't be shown.");
        name = string.Join(' ', name.Normalize().Split(' ', StringSplitOptions.RemoveEmptyEntries));
        if (name.Length < shortest || name.Length > longest) throw Bad($"A name has {shortest} to {longest} letters.");
        if (!IsVisible(name)) throw Bad("That name holds signs that can't be shown.");
        var words = new string([.. Key(name).Select(sign => char.IsLetter(sign) ? sign : ' ')]).Split(' ');
        if (words.Any(word => word.Any(char.IsAsciiLetter) && word.Any(IsLookAlike))) throw Bad("That name mixes two alphabets in one word.");
        var plain = string.Concat(words);
        if (Unwelcome.Any(plain.Contains) || UnwelcomeWords.Any(word => plain == word || words.Contains(word))) throw Bad("Please choose another name.");
        return name;
    }

    /// <summary>The key by which names are compared: without case, accents and character width.</summary>
    public static string Key(string name) => new([.. name.Normalize(NormalizationForm.FormKD)
        .Where(letter => char.GetUnicodeCategory(letter) != UnicodeCategory.NonSpacingMark)
        .Select(char.ToUpperInvariant).Select(char.ToLowerInvariant)]);

    /// <summary>Whether no other player has this name.</summary>
    public static bool IsFree(ISession session, string name, string player) =>
        session.Query("SELECT id FROM players WHERE name_key = $1 AND id <> $2", row => row.GetString(0), Key(name), player).Count == 0;

    /// <summary>
    /// A name for a team that its player hasn't named yet. Names of the computer teams
    /// in tournaments and events are avoided if possible. Null if all names are taken.
    /// </summary>
    public static string? ForTeam(ISession session, string player)
    {
        var rivals = Enumerable.Range(0, TournamentTeams.Count).Select(TournamentTeams.Name).Concat(Boards.EventNames).ToHashSet();
        return BoardTeams.Founded(player).OrderBy(rivals.Contains).FirstOrDefault(name => IsFree(session, name, player));
    }

    /// <summary>
    /// Whether a letter is Greek or Cyrillic. Some of these look like Latin
    /// letters, so a name with one could be mistaken for another player's.
    /// </summary>
    private static bool IsLookAlike(char letter) => letter is >= '\u0370' and <= '\u052F';

    private static bool IsText(string name) => name.EnumerateRunes().All(rune => rune != Rune.ReplacementChar);

    /// <summary>Whether a name has no characters that are invisible, turn the direction of the text, or pile up on a letter.</summary>
    private static bool IsVisible(string name)
    {
        var marks = 0;
        foreach (var rune in name.EnumerateRunes())
        {
            var category = Rune.GetUnicodeCategory(rune);
            marks = category is UnicodeCategory.NonSpacingMark or UnicodeCategory.EnclosingMark ? marks + 1 : 0;
            if (marks > MarksPerLetter || rune.Value is '<' or '>' or >= 0xFE00 and <= 0xFE0F or >= 0xE0100 and <= 0xE01EF
                || rune.IsBmp && Blanks.Contains((char)rune.Value)
                || category is UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.Surrogate or UnicodeCategory.PrivateUse
                    or UnicodeCategory.OtherNotAssigned or UnicodeCategory.LineSeparator or UnicodeCategory.ParagraphSeparator
                || category == UnicodeCategory.SpaceSeparator && rune.Value != ' ') return false;
        }
        return true;
    }

    private static BackendException Bad(string reason) => new(BackendErrorCode.InvalidName, reason);
}

using System.Globalization;
using System.Text;
using Career;

namespace Backend;

/// <summary>The rules for the names of teams and engines, which other players read.</summary>
public static class PlayerChosenNameRules
{
    private static readonly string[] OffensiveWordParts =
        ["fuck", "cunt", "nigg", "faggot", "hitler", "whore", "bullshit", "shithead"];

    /// <summary>
    /// Offensive words that are refused only as whole words, because they also occur
    /// inside harmless ones or across two ("Drapeau", "Ignazio", "Super Apex").
    /// </summary>
    private static readonly string[] OffensiveWords = ["shit", "nazi", "nazis", "rape"];

    /// <summary>Characters that can't be seen, although Unicode doesn't classify them as invisible.</summary>
    private const string InvisibleCharacters = "\u034F\u115F\u1160\u17B4\u17B5\u2800\u3164\uFFA0";

    /// <summary>
    /// The usual space and the two non-breaking ones, which some keyboards
    /// type when a modifier key is held. In a name, they all look alike.
    /// </summary>
    private static readonly char[] Spaces = [' ', '\u00A0', '\u202F'];

    private const int MaxAccentsPerLetter = 2;

    /// <exception cref="BackendException">The name is too short, too long or not allowed.</exception>
    public static string ValidateAndNormalizeName(string? name, int minLength = 3,
        int maxLength = TeamNameGenerator.MaxNameLength)
    {
        if (name is not { Length: <= 200 } || !HasOnlyValidCharacters(name))
            throw CreateInvalidNameError("That name holds signs that can't be shown.");
        name = string.Join(' ', name.Normalize().Split(Spaces, StringSplitOptions.RemoveEmptyEntries));
        if (name.Length < minLength || name.Length > maxLength)
            throw CreateInvalidNameError($"A name has {minLength} to {maxLength} letters.");
        if (!IsVisible(name)) throw CreateInvalidNameError("That name holds signs that can't be shown.");
        var words =
            new string([.. GetComparisonKey(name).Select(character => char.IsLetter(character) ? character : ' ')])
                .Split(' ');
        if (words.Any(word => word.Any(char.IsAsciiLetter) && word.Any(IsGreekOrCyrillic)))
            throw new BackendException(BackendErrorCode.NameMixesAlphabets,
                "That name mixes two alphabets in one word.");
        var joinedWords = string.Concat(words);
        if (OffensiveWordParts.Any(joinedWords.Contains)
            || OffensiveWords.Any(word => joinedWords == word || words.Contains(word)))
            throw CreateInvalidNameError("Please choose another name.");
        return name;
    }

    /// <summary>The key by which names are compared: without case, accents and character width.</summary>
    public static string GetComparisonKey(string name) => new([
        .. name.Normalize(NormalizationForm.FormKD)
            .Where(letter => char.GetUnicodeCategory(letter) != UnicodeCategory.NonSpacingMark)
            .Select(char.ToUpperInvariant).Select(char.ToLowerInvariant)
    ]);

    /// <summary>Whether no other player has this name.</summary>
    public static bool IsNameAvailable(IDatabaseSession session, string name, string player) =>
        session.Query("SELECT id FROM players WHERE name_key = $1 AND id <> $2", row => row.GetString(0),
            GetComparisonKey(name),
            player).Count == 0;

    /// <summary>
    /// A name for a team that its player hasn't named yet. Names of the computer teams
    /// in tournaments and events are avoided if possible. Null if all names are taken.
    /// </summary>
    public static string? GenerateInitialTeamName(IDatabaseSession session, string player)
    {
        var computerTeamNames = Enumerable.Range(0, TournamentTeams.Count).Select(TournamentTeams.GetName)
            .Concat(LeaderboardComputerTeams.EventTeamNames).ToHashSet();
        return TeamNameGenerator.GetDefaultTeamNames(player).OrderBy(computerTeamNames.Contains)
            .FirstOrDefault(name => IsNameAvailable(session, name, player));
    }

    /// <summary>
    /// Whether a letter is Greek or Cyrillic. Some of these look like Latin
    /// letters, so a name with one could be mistaken for another player's.
    /// </summary>
    private static bool IsGreekOrCyrillic(char letter) => letter is >= '\u0370' and <= '\u052F';

    private static bool HasOnlyValidCharacters(string name) =>
        name.EnumerateRunes().All(rune => rune != Rune.ReplacementChar);

    /// <summary>
    /// Whether a name is easy to read: without invisible characters, changes
    /// of the writing direction, or piles of accents on one letter.
    /// </summary>
    private static bool IsVisible(string name)
    {
        var accentCount = 0;
        foreach (var rune in name.EnumerateRunes())
        {
            var category = Rune.GetUnicodeCategory(rune);
            accentCount = category is UnicodeCategory.NonSpacingMark or UnicodeCategory.EnclosingMark
                ? accentCount + 1
                : 0;
            if (accentCount > MaxAccentsPerLetter
                || rune.Value is '<' or '>' or >= 0xFE00 and <= 0xFE0F or >= 0xE0100 and <= 0xE01EF
                || (rune.IsBmp && InvisibleCharacters.Contains((char)rune.Value))
                || category is UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.Surrogate
                    or UnicodeCategory.PrivateUse
                    or UnicodeCategory.OtherNotAssigned or UnicodeCategory.LineSeparator
                    or UnicodeCategory.ParagraphSeparator
                || (category == UnicodeCategory.SpaceSeparator && rune.Value != ' '))
                return false;
        }
        return true;
    }

    private static BackendException CreateInvalidNameError(string reason) => new(BackendErrorCode.InvalidName, reason);
}

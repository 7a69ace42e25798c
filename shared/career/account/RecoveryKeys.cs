using System.Security.Cryptography;

namespace Career;

/// <summary>A key that opens a career on a machine that has never seen it: long enough never to be guessed, and easy to copy by hand.</summary>
public static class RecoveryKeys
{
    /// <summary>No letter that could be taken for a digit.</summary>
    private const string Signs = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
    private const int Length = 20, Group = 5;

    public static string Make() => Write(RandomNumberGenerator.GetString(Signs, Length));

    /// <summary>
    /// The key that a player has typed: in upper or lower case, with or
    /// without hyphens, with an O for a zero. Null if it isn't a complete key.
    /// </summary>
    public static string? Read(string? typed)
    {
        if (typed is not { Length: <= 100 }) return null;
        var signs = string.Concat(typed.ToUpperInvariant().Where(char.IsAsciiLetterOrDigit).Select(sign => sign switch { 'O' => '0', 'I' or 'L' => '1', _ => sign }));
        return signs.Length == Length && signs.All(Signs.Contains) ? Write(signs) : null;
    }

    private static string Write(string signs) => string.Join('-', signs.Chunk(Group).Select(group => new string(group)));

    /// <summary>The identity under which a player logs in with a key.</summary>
    public static string Identity(string key) => $"recovery-key {key}";

    public static bool IsKey(string? identity) => identity?.StartsWith("recovery-key ") == true;
}

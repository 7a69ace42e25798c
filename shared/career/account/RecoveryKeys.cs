using System.Security.Cryptography;

namespace Career;

/// <summary>
/// Creates and reads recovery keys, with which a player can open his career
/// on another machine. They are too long to guess, but easy to copy by hand.
/// </summary>
public static class RecoveryKeys
{
    /// <summary>The characters of a key, without letters that look like digits.</summary>
    private const string Signs = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
    private const int Length = 20, Group = 5;

    public static string Make() => Write(RandomNumberGenerator.GetString(Signs, Length));

    /// <summary>
    /// Reads a key that a player has typed: in upper or lower case, with or without
    /// hyphens, and with the letter O for zero. Null if it isn't a complete key.
    /// </summary>
    public static string? Read(string? typed)
    {
        if (typed is not { Length: <= 100 }) return null;
        var signs = string.Concat(typed.ToUpperInvariant().Where(char.IsAsciiLetterOrDigit).Select(sign => sign switch { 'O' => '0', 'I' or 'L' => '1', _ => sign }));
        return signs.Length == Length && signs.All(Signs.Contains) ? Write(signs) : null;
    }

    private static string Write(string signs) => string.Join('-', signs.Chunk(Group).Select(group => new string(group)));

    /// <summary>The identity with which a player logs in by recovery key.</summary>
    public static string Identity(string key) => $"recovery-key {key}";

    public static bool IsKey(string? identity) => identity?.StartsWith("recovery-key ") == true;
}

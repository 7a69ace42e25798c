using System.Security.Cryptography;

namespace Career;

/// <summary>
/// Creates and reads recovery keys, with which a player can open his career
/// on another machine. They are too long to guess, but easy to copy by hand.
/// </summary>
public static class RecoveryKeys
{
    /// <summary>The characters of a key, without letters that look like digits.</summary>
    private const string KeyCharacters = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
    private const int Length = 20, Group = 5;

    public static string CreateKey() => AddHyphens(RandomNumberGenerator.GetString(KeyCharacters, Length));

    /// <summary>
    /// Reads a key that a player has typed: in upper or lower case, with or without
    /// hyphens, and with similar letters, such as O for zero. Null if it isn't a complete key.
    /// </summary>
    public static string? Read(string? typedKey)
    {
        if (typedKey is not { Length: <= 100 }) return null;
        var characters = string.Concat(typedKey.ToUpperInvariant().Where(char.IsAsciiLetterOrDigit)
            .Select(character => character switch
            {
                'O' => '0',
                'I' or 'L' => '1',
                'U' => 'V', // A handwritten V often looks like a U, which no key contains.
                _ => character
            }));
        return characters.Length == Length && characters.All(KeyCharacters.Contains) ? AddHyphens(characters) : null;
    }

    private static string AddHyphens(string characters) =>
        string.Join('-', characters.Chunk(Group).Select(group => new string(group)));

    /// <summary>The identity with which a player logs in by recovery key.</summary>
    public static string GetLoginIdentity(string key) => $"recovery-key {key}";

    public static bool IsRecoveryKeyIdentity(string? identity) => identity?.StartsWith("recovery-key ") == true;
}

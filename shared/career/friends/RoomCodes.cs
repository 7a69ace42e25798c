namespace Career;

/// <summary>
/// Creates and checks the codes of rooms for races with friends. A code
/// consists of the room's own letters and those of its match server.
/// </summary>
public static class RoomCodes
{
    /// <summary>The characters of room codes, without letters and digits that look alike.</summary>
    public const string Alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

    public const int RoomLetterCount = 6, ServerLetterCount = 2;

    /// <summary>
    /// Whether this has the form of a room code. Only the match server knows whether the room exists.
    /// </summary>
    public static bool IsValid(string? code) => code is { Length: RoomLetterCount + ServerLetterCount };
}

namespace Career;

/// <summary>The codes by which friends find a room: its own letters, then those of the server that holds it.</summary>
public static class RoomCodes
{
    /// <summary>Letters and digits that nobody mixes up.</summary>
    public const string Alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

    public const int OfRoom = 6, OfServer = 2;

    /// <summary>Whether it could be one; its server knows which of them are.</summary>
    public static bool IsValid(string? code) => code is { Length: OfRoom + OfServer };
}

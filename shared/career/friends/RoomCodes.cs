namespace Career;

/// <summary>The codes by which friends find a room: its own letters, then those of the server that holds it.</summary>
public static class RoomCodes
{
    /// <summary>Letters and digits that nobody mixes up.</summary>
    public const string Alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

    public const int OfRoom = 6, OfServer = 2;

    /// <summary>Whether this could be a room's code. Only its server knows if there is such a room.</summary>
    public static bool IsValid(string? code) => code is { Length: OfRoom + OfServer };
}

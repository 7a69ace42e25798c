using System.Buffers.Binary;
using Career;

namespace Backend;

/// <summary>The players' profile pictures: one small picture for each player who has linked his profile.</summary>
public static class Pictures
{
    public const string LinkedKey = "FriendsLinked";
    private static ReadOnlySpan<byte> PngHead => [0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A];

    public static DoneReply Link(ServerCall call, LinkProfileRequest request)
    {
        var (player, session) = (call.Player, call.Session);
        session.Execute("DELETE FROM pictures WHERE player = $1", player.Id);
        player.SetAvatar("");
        player.Set(LinkedKey, request.Linked);
        if (!request.Linked || request.Picture is not { Length: > 0 } picture) return new();
        if (!IsPicture(picture)) throw new BackendException(BackendErrorCode.InvalidRequest, "This isn't a picture of the right size.");
        session.Execute("INSERT INTO pictures VALUES ($1, $2)", player.Id, picture);
        // The picture's address contains its hash, so that games with an older picture notice the change.
        player.SetAvatar($"{ProfilePictures.Scheme}{Dice.Hash(picture):x}");
        return new();
    }

    /// <summary>
    /// Hides the picture of a player whose profile isn't linked any more. In earlier versions, a new career removed the link
    /// but kept the picture, and a repair of damaged data can still do so. Without the link, the player's consent is missing.
    /// </summary>
    public static void HideForgotten(ServerCall call)
    {
        if (!IsLinked(call.Player) && call.Player.AvatarUrl.StartsWith(ProfilePictures.Scheme, StringComparison.Ordinal)) Link(call, new(false));
    }

    public static bool IsLinked(PlayerRecord player) => player.GetFlag(LinkedKey);

    public static PictureReply Get(ISession session, string? player) => new()
    {
        Picture = session.Query("SELECT png FROM pictures WHERE player = $1", row => row.GetString(0), player ?? "").FirstOrDefault(),
    };

    /// <summary>Whether this is a PNG picture of the right size. Games unpack it, so a small file mustn't hold a huge picture.</summary>
    private static bool IsPicture(string text)
    {
        if (text.Length > ProfilePictures.LargestText) return false;
        var bytes = new byte[text.Length];
        return Convert.TryFromBase64String(text, bytes, out var length) && length > 24 && bytes.AsSpan().StartsWith(PngHead)
            && BinaryPrimitives.ReadInt32BigEndian(bytes.AsSpan(16)) == ProfilePictures.Side && BinaryPrimitives.ReadInt32BigEndian(bytes.AsSpan(20)) == ProfilePictures.Side;
    }
}

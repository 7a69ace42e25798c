using System.Buffers.Binary;
using Career;

namespace Backend;

/// <summary>
/// The players' profile pictures. A player has one if he has linked his career to
/// his desktop account: other players then see the picture of that account.
/// </summary>
public static class ProfilePictureStore
{
    private static ReadOnlySpan<byte> PngHeader => [0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A];

    public static EmptyReply SetProfileVisibility(ServerFunctionCall call, LinkProfileRequest request)
    {
        var (player, session) = (call.Player, call.Session);
        session.Execute("DELETE FROM pictures WHERE player = $1", player.Id);
        player.SetAvatar("");
        player.Set(PlayerDataKeys.SHOW_PROFILE_TO_OTHERS, request.Linked);
        if (!request.Linked || request.Picture is not { Length: > 0 } picture) return new();
        if (!IsValidPicture(picture))
            throw new BackendException(BackendErrorCode.InvalidRequest, "This isn't a picture of the right size.");
        session.Execute("INSERT INTO pictures VALUES ($1, $2)", player.Id, picture);
        // The picture's address contains its hash, so that games with an older picture notice the change.
        player.SetAvatar($"{ProfilePictures.AddressPrefix}{Dice.Hash(picture):x}");
        return new();
    }

    /// <summary>
    /// Deletes the profile picture of a player whose career isn't linked to his desktop
    /// account any more, because he no longer agrees to show it. Unlinking normally deletes
    /// the picture, but earlier versions and repairs of damaged data left some behind.
    /// </summary>
    public static void DeletePictureIfProfileHidden(ServerFunctionCall call)
    {
        if (!IsProfileShownToOthers(call.Player)
            && call.Player.AvatarUrl.StartsWith(ProfilePictures.AddressPrefix, StringComparison.Ordinal))
            SetProfileVisibility(call, new(false));
    }

    public static bool IsProfileShownToOthers(PlayerRecord player) => player.Get(PlayerDataKeys.SHOW_PROFILE_TO_OTHERS);

    public static PictureReply Get(IDatabaseSession session, string? player) => new()
    {
        Picture = session.Query("SELECT png FROM pictures WHERE player = $1", row => row.GetString(0), player ?? "")
            .FirstOrDefault(),
    };

    /// <summary>
    /// Whether this is a PNG picture of the right size. Games unpack it, so a small file mustn't hold a huge picture.
    /// </summary>
    private static bool IsValidPicture(string text)
    {
        if (text.Length > ProfilePictures.MaxBase64Length) return false;
        var bytes = new byte[text.Length];
        return Convert.TryFromBase64String(text, bytes, out var length) && length > 24
            && bytes.AsSpan().StartsWith(PngHeader)
            && BinaryPrimitives.ReadInt32BigEndian(bytes.AsSpan(16)) == ProfilePictures.SideLength
            && BinaryPrimitives.ReadInt32BigEndian(bytes.AsSpan(20)) == ProfilePictures.SideLength;
    }
}

using Career;
using SkiaSharp;

/// <summary>
/// Reads the profile picture of the player's desktop account,
/// and makes it small enough to be sent to other players.
/// </summary>
public static class OsUserPictureReader
{
    private const long MaxFileBytes = 8_000_000;
    private const int MaxSidePixels = 4096;

    private static IEnumerable<string> PictureFiles
    {
        get
        {
            var homeFolder = Environment.GetFolderPath(Environment.SpecialFolder.UserProfile);
            yield return Path.Combine(homeFolder, ".face");
            yield return Path.Combine(homeFolder, ".face.icon");
            yield return Path.Combine("/var/lib/AccountsService/icons", Environment.UserName);
        }
    }

    /// <returns>A PNG as base64; null if there is no picture or it can't be read.</returns>
    public static string? Read() => PictureFiles.Select(Read).FirstOrDefault(picture => picture != null);

    /// <summary>Reads a picture from a file, and cuts it to a square around its centre.</summary>
    public static string? Read(string file)
    {
        try
        {
            if (new FileInfo(file) is not { Exists: true, Length: < MaxFileBytes }) return null;
            using var codec = SKCodec.Create(file);
            if (codec is not { Info: { Width: > 0 and <= MaxSidePixels, Height: > 0 and <= MaxSidePixels } })
                return null;
            using var bitmap = SKBitmap.Decode(codec);
            if (bitmap == null) return null;
            using var whole = SKImage.FromBitmap(bitmap);
            using var surface =
                SKSurface.Create(new SKImageInfo(ProfilePictures.SideLength, ProfilePictures.SideLength));
            var side = Math.Min(whole.Width, whole.Height);
            var left = (whole.Width - side) / 2f;
            var top = (whole.Height - side) / 2f;
            surface.Canvas.DrawImage(whole, new SKRect(left, top, left + side, top + side),
                new SKRect(0, 0, ProfilePictures.SideLength, ProfilePictures.SideLength),
                new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
            using var small = surface.Snapshot();
            using var data = small.Encode(SKEncodedImageFormat.Png, 100);
            return Convert.ToBase64String(data.Span) is { Length: <= ProfilePictures.MaxBase64Length } text
                ? text
                : null;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }
}

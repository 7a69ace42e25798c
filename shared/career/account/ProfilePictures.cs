namespace Career;

/// <summary>The limits for players' profile pictures.</summary>
public static class ProfilePictures
{
    /// <summary>
    /// The start of a profile picture's address if the picture is stored in the backend and not on a website.
    /// </summary>
    public const string AddressPrefix = "picture:";

    /// <summary>The width and height of a picture in pixels.</summary>
    public const int SideLength = 128;

    /// <summary>The maximum length of a picture in a request. Pictures are sent as Base64 text.</summary>
    public const int MaxBase64Length = 90_000;
}

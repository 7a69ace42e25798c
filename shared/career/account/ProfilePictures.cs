namespace Career;

/// <summary>The limits for players' profile pictures.</summary>
public static class ProfilePictures
{
    /// <summary>The prefix of profile-picture addresses. The pictures are only stored in the backend that holds the career.</summary>
    public const string AddressPrefix = "picture:";

    /// <summary>The width and height of a picture in pixels.</summary>
    public const int SideLength = 128;

    /// <summary>The largest size of a picture in a request, in characters.</summary>
    public const int MaxTextLength = 90_000;
}

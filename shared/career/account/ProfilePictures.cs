namespace Career;

/// <summary>The limits for players' profile pictures.</summary>
public static class ProfilePictures
{
    /// <summary>The prefix of profile-picture addresses. The pictures are only stored in the backend that holds the career.</summary>
    public const string Scheme = "picture:";

    /// <summary>The width and height of a picture in pixels.</summary>
    public const int Side = 128;

    /// <summary>The largest size of a picture in a request, in characters.</summary>
    public const int LargestText = 90_000;
}

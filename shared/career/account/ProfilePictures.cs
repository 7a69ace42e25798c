namespace Career;

/// <summary>The limits for pictures that players show each other.</summary>
public static class ProfilePictures
{
    /// <summary>How the addresses of these pictures begin. They are stored in the backend that keeps the career, and nowhere else.</summary>
    public const string Scheme = "picture:";

    /// <summary>In pixels, both ways.</summary>
    public const int Side = 128;

    /// <summary>How many characters a picture may have as text in a request.</summary>
    public const int LargestText = 90_000;
}

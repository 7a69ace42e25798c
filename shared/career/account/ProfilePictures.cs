namespace Career;

/// <summary>What a picture that players show each other may be.</summary>
public static class ProfilePictures
{
    /// <summary>Their addresses begin so: they lie at the backend that keeps the career, and nowhere else.</summary>
    public const string Scheme = "picture:";

    /// <summary>In pixels, both ways.</summary>
    public const int Side = 128;

    /// <summary>As text in a request.</summary>
    public const int LargestText = 90_000;
}

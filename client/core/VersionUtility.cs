/// <summary>The version of the game, and whether this is a run for players or for developers.</summary>
public static class VersionUtility
{
    public enum Version { Development, Staging, Production }

    public const string versionFilePathRead = "VLTVersion";

    public static string GetVersion() => Content.HasResource(versionFilePathRead)
        ? Content.LoadResource<string>(versionFilePathRead)!.Trim()
        : "file not found";

    /// <summary>
    /// The version, followed by a checksum of everything that the game and the
    /// service have in common. They can only play together if it is the same.
    /// </summary>
    public static string GetFullVersion() => File.ReadAllText(ShippedBundles.GetPath("Version.txt"));

    /// <summary>The deployment that a title ID belongs to.</summary>
    /// <exception cref="InvalidOperationException">The title ID belongs to no deployment.</exception>
    public static Version GetVersionEnum(string titleId, IReadOnlyList<string> deployments)
    {
        for (var i = 0; i < deployments.Count; i++)
            if (deployments[i] == titleId) return (Version)i;
        throw new InvalidOperationException($"Title ID is not valid - {titleId}");
    }
}

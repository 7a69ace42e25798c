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
    /// service have in common. A game can only connect to a service with the same version.
    /// </summary>
    public static string GetFullVersion() => File.ReadAllText(ShippedBundles.GetPath("Version.txt"));

    /// <summary>Finds out to which backend a title ID belongs: development, staging or production.</summary>
    /// <param name="deploymentTitleIds">The title IDs of these three backends, in this order.</param>
    /// <exception cref="InvalidOperationException">The title ID is unknown.</exception>
    public static Version GetVersionEnum(string titleId, IReadOnlyList<string> deploymentTitleIds)
    {
        for (var i = 0; i < deploymentTitleIds.Count; i++)
            if (deploymentTitleIds[i] == titleId)
                return (Version)i;
        throw new InvalidOperationException($"Title ID is not valid - {titleId}");
    }
}

namespace Career;

/// <summary>The asset bundles that were shipped with the game, each with its version and checksum.</summary>
public sealed class AssetBundleVersionsAsset
{
    public sealed class StringIntUintTuple
    {
        public string first = "";
        public int second;
        public uint third;
    }

    public List<StringIntUintTuple> bundleVersions = [];

    public StringIntUintTuple? GetEntryForBundle(string name) => bundleVersions.Find(entry => entry.first == name);
}

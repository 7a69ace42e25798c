namespace Career;

/// <summary>Which bundles shipped with the game, each with its version and a sum over its content.</summary>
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

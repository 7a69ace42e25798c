namespace Career;

public class UserVersionData { public string userClientVersion = ""; }

public class VersionData
{
    public int CloudScriptRevision;
    public bool UseLatestCloudScriptRevision;
    public string AzureVersionPostfix = "";
    public bool IsLive;
    public int MinClientVersion;
    public bool ForceClientVersion;
    /// <summary>Where the player finds the match server, and by which certificate he knows it.</summary>
    public string ServerDns = "", ServerCertificate = "";
    public bool ForceUpdate, SoftUpdate, PlayfabRetries;
    public string FallbackClusterName = "", FallbackClusterIpv4 = "", FallbackClusterIpv6 = "";
}

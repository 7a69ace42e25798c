namespace Career;

public class UserVersionData
{
    public string userClientVersion = "";
}

public class VersionData
{
    public int CloudScriptRevision;
    public bool UseLatestCloudScriptRevision;
    public string AzureVersionPostfix = "";
    public bool IsLive;
    public int MinClientVersion;
    public bool ForceClientVersion;
    /// <summary>The match server's address and certificate.</summary>
    public string ServerDns = "", ServerCertificate = "";
    /// <summary>Whether the match server runs on the machine of the backend that sends this record.</summary>
    public bool IsOnBackendMachine;
    public bool ForceUpdate, SoftUpdate, PlayfabRetries;
    public string FallbackClusterName = "", FallbackClusterIpv4 = "", FallbackClusterIpv6 = "";
}

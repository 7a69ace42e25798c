namespace Career;

/// <summary>The player's base ("Headquarters"), whole in every reply of its functions.</summary>
public class HeadquartersData
{
    public int HQLevel = 1, StaffLevel = 1;
    public Engineer? Engineer;
    public Engineer?[] Applicants = [];
    public bool IsUpgrading;
    public long UpgradeTime = -1;
    public bool UpgradeAd;
    public long ApplicantRefreshTime = -1;
    public int[] CompletedProjects = [];
    /// <summary>The value of each bonus by its number, null where the player has none.</summary>
    public List<int?> FrontendBonuses = [];
    public ProjectInProgress? ProjectInProgress;
    public int? LastProject;
}

public class ProjectInProgress { public int ProjectID; public long EndTime; public int StaffAllocated; public bool Ad; }

/// <summary>A race engineer's figures and contract. Stats run from 0 to 20.</summary>
public class Engineer
{
    public enum Stat { PartPerformance, PartReliability, PitstopTime }

    public const float MAX_STAT = 20;

    public EngineerCreationData profileData = new();
    public int ovr, performance, reliability, pitstop, signOnFee, bonusID, contractRaces;
}

/// <summary>Who a person is, as the device invented them.</summary>
public class EngineerCreationData
{
    public string FirstName = "", LastName = "", TweetHandle = "";
    public int Age, Gender;
    public byte[] PortraitData = [];
    public int Nationality;
}

public class ProjectBuiltData { public List<TemporaryTrait>? driver1_traits, driver2_traits; }

/// <summary>The answer of every headquarters function.</summary>
public class HeadquartersResponse
{
    public HeadquartersData? HQData;
    public int? MN, PT;
    public ProjectBuiltData? ProjectBuiltData;
}

/*
 * Describes people by name and race drivers by their skills, and creates the two drivers of a
 * team. DriversDatabase turns each stats record into a Driver and then hands both to the team. A
 * driver's race-wide ID is derived from his team's ID and his index in it, so SetTeam needs a team
 * that can already tell this index. People are compared and sorted by their full name alone.
 */
namespace VLTShared;

public class Person : IComparable<Person>
{
    public enum Gender
    {
        Male,
        Female,
    }

    public enum Reputation
    {
        Bad,
        Average,
        Good,
        Great,
        WorldClass,
    }

    public string name = "";

    private string mFirstName = "", mLastName = "", mShortName = "", mThreeLetterName = "", mTweetHandle = "";
    private bool mIsTweetHandleCustom;

    public string firstName => mFirstName;
    public string lastName => mLastName;
    public string shortName => mShortName;
    public string threeLetterLastName => mThreeLetterName;
    public string tweetHandle => mTweetHandle;

    public void SetName(string inFirstName, string inLastName)
    {
        mFirstName = inFirstName;
        if (inLastName != "") mLastName = GameUtility.ChangeFirstCharToUpperCase(inLastName);
        // The check for an empty first name protects the index [0], which would throw. "Ann" and
        // "lee" give "A. Lee".
        mShortName = inFirstName == "" ? "." : $"{inFirstName[0]}. {mLastName}";
        // Spaces are skipped before three letters are taken, so "De Vos" gives "DeV". Shorter
        // names give fewer letters.
        mThreeLetterName = string.Concat(mLastName.Where(letter => letter != ' ').Take(3));
        name = $"{inFirstName} {inLastName}";
    }

    public void SetTwitterHandle(string inHandle, bool inCustomHandle)
    {
        mTweetHandle = inHandle;
        mIsTweetHandleCustom = inCustomHandle;
    }

    public virtual bool Equals(Person? inPerson) => inPerson != null && name == inPerson.name;

    public virtual int CompareTo(Person? inPerson) =>
        inPerson == null ? 1 : string.Compare(name, inPerson.name, StringComparison.CurrentCulture);

    public virtual Team? GetTeam() => null;

    /// <summary>
    /// Sorts the given list itself. Swapping the operands reverses the order for a descending sort.
    /// </summary>
    public static void SortByName<T>(List<T> inPersonList, bool inASC) where T : Person =>
        inPersonList.Sort((a, b) => inASC ? a.CompareTo(b) : b.CompareTo(a));

    public void GenerateCareerHistory()
    {
    }
}

public class Driver : Person
{
    internal int mDriverID;
    internal readonly DriverStats mStats = new();
    internal Team? mTeam;

    /// <summary>The driver's ID among all drivers of the race, two per team.</summary>
    public int driverID => mDriverID;

    public DriverStats stats => mStats;

    /// <summary>The driver's index in his team, 0 or 1.</summary>
    public int teamDriverID => mTeam?.GetDriverID(this) ?? 0;

    /// <summary>
    /// Numbers the drivers team by team: with two drivers per team, index 1 in team 3 gives 1 + 3 *
    /// 2 = 7. A later call replaces an ID set through SetDriverID.
    /// </summary>
    public void SetTeam(Team inTeam)
    {
        mTeam = inTeam;
        mDriverID = inTeam.GetDriverID(this) + inTeam.teamID * Team.mainDriverCount;
    }

    public void SetDriverID(int id) => mDriverID = id;

    public override Team GetTeam() => mTeam!;

    public Driver? GetTeammate() => mTeam?.GetTeammate(this);
}

public class DriverContract
{
    public enum Status
    {
        One,
        Equal,
        Two,
        YoungDriver,
        Count,
    }

    public enum ContractLength
    {
        Short,
        Medium,
        Long,
    }

    public enum CooldownType
    {
        SignedContract,
        PlayerOffended,
        None,
    }
}

public class DriversDatabase
{
    public void CreateDriversForTeam(
        Team team, TeamRaceStats.DriverRaceStats? inDriver1, TeamRaceStats.DriverRaceStats? inDriver2)
    {
        // Both drivers are created before either is added, so a missing record throws while the
        // team is still unchanged.
        if (CreateDriver(inDriver1) is not { } first || CreateDriver(inDriver2) is not { } second)
        {
            throw new ArgumentException($"The race deck of team {team.playfabID} lacks a driver.");
        }
        team.AddDriver(first, Team.firstCar);
        team.AddDriver(second, Team.secondCar);
    }

    /// <summary>
    /// Fills in only the skills; name and team stay unset. Null data gives null, which
    /// CreateDriversForTeam turns into an exception.
    /// </summary>
    public Driver? CreateDriver(TeamRaceStats.DriverRaceStats? data)
    {
        if (data == null) return null;
        var driver = new Driver();
        driver.stats.SetStats(data);
        return driver;
    }
}

/*
 * Links the drivers, the player and the race stats that belong to one team. The setup code must
 * assign teamSimData and call SetPlayer and AddDriver before the matching properties are read, as
 * these start out null. The car stats, traits and starting tyres are read from teamSimData at each
 * access, so replacing that object changes them all at once.
 */
namespace VLTShared;

/// <summary>A team in a race: two drivers with a car each, and the player whose team it is.</summary>
public class Team : IComparable<Team>
{
    /// <summary>How many strategy mistakes a computer team makes.</summary>
    public enum StrategyType
    {
        NoMistakes,
        SomeMistakes,
        LotsOfMistakes,
        /// <summary>
        /// Not a strategy but the number of those above, 3, so it must stay last.
        /// </summary>
        Count,
    }

    public const int firstCar = 0;
    public const int secondCar = 1;
    public const int mainDriverCount = 2;

    public string name = "", playfabID = "";
    public bool isBot;
    public short skillLevel;
    public PlayFabTeamStats.TeamSetupPlayer teamSimData = null!;
    public float aggression;
    public StrategyType strategyType;

    internal int mTeamID;
    /// <summary>
    /// The index is the car's number in the team, firstCar or secondCar.
    /// </summary>
    internal readonly Driver?[] mDrivers = new Driver?[mainDriverCount];
    internal Player mPlayer = null!;
    internal TeamModeTeam? mTeamModeTeam;

    public int teamID
    {
        get => mTeamID;
        set => mTeamID = value;
    }

    public Player player => mPlayer;

    public TeamModeTeam? teamModeTeam => mTeamModeTeam;

    public TeamRaceStats.CarRaceStats car1Stats => teamSimData.RaceDeck.Car1Stats;

    public TeamRaceStats.CarRaceStats car2Stats => teamSimData.RaceDeck.Car2Stats;

    public int[] car1Traits => teamSimData.RaceDeck.Car1Traits;

    public int[] car2Traits => teamSimData.RaceDeck.Car2Traits;

    public float fieldSpreadInSeconds => teamSimData.RaceDeck.FieldSpreadInSeconds;

    public Championship championship => RaceManager.instance.gameData.championship;

    /// <summary>
    /// Sets the link in both directions, so that the driver knows his team too. The index must be 0
    /// or 1, and a driver already in that place is replaced.
    /// </summary>
    public void AddDriver(Driver inDriver, int inIndex)
    {
        mDrivers[inIndex] = inDriver;
        inDriver.SetTeam(this);
    }

    /// <summary>
    /// The place must have been filled by AddDriver; an empty one gives null in spite of the return
    /// type.
    /// </summary>
    public Driver GetDriver(int inDriverIndex) => mDrivers[inDriverIndex]!;

    /// <summary>
    /// Gives -1 for a driver who is not in this team, which makes GetTeammate return null.
    /// </summary>
    public int GetDriverID(Driver inDriver) => Array.IndexOf(mDrivers, inDriver);

    public Driver? GetTeammate(Driver inDriver) => GetDriverID(inDriver) switch
    {
        firstCar => mDrivers[secondCar],
        secondCar => mDrivers[firstCar],
        _ => null,
    };

    /// <summary>
    /// Any ID other than firstCar selects the second car's tyre. The number is cast without a range
    /// check.
    /// </summary>
    public SessionStrategy.TyreOption GetStartingOptionForCarId(int inCarId) => (SessionStrategy.TyreOption)
        (inCarId == firstCar ? teamSimData.car1Tyre : teamSimData.car2Tyre);

    public void SetPlayer(Player inPlayer) => mPlayer = inPlayer;

    public void SetTeamModeTeam(TeamModeTeam? inTeamModeTeam) => mTeamModeTeam = inTeamModeTeam;

    public virtual int CompareTo(Team? other) => 0;

    public bool IsPlayersTeam() => false;
}

public class AITeam
{
    public enum PartDistribution
    {
        Equal,
        BestDriver,
        WorseCar,
        Random,
    }
}

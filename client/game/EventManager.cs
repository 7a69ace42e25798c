using Career;

/// <summary>How an event is raced: rules, fee, circuits, and the teams that it lends.</summary>
public class EventChampionshipData
{
    public int id;
    public string name = "", carType = "";
    public GameEnums.PointsDistribution pointDist;
    public int feeMoney, feeTokens, rewardID, ruleset, waitTime;
    public string perRacePayment = "";
    public bool isEventCurrencyPayment, hasTeamSelect;
    public List<ChampionshipData.CircuitAndLayout> races = [];
    public int[] teamIds = [];

    public int raceCount => races.Count;
}

/// <summary>A team that players may pick in an event.</summary>
public class EventSelectTeamData
{
    public int teamID, liveryID;
    public string teamName = "", descriptionID = "", carType = "";
    public string[] driversCar1 = [], driversCar2 = [], strategyCar1 = [], strategyCar2 = [];
}

/// <summary>What players read about an event.</summary>
public class EventLocalDataEntry { public string eventName = "", description_LocID = ""; }

/// <summary>Races that are held for some days only. None is.</summary>
[NotYet("Events")]
public sealed class EventManager
{
    public int selectedRaceIndex { get; set; }

    /// <summary>Below 0 while none is chosen.</summary>
    public int selectedTeamID { get; set; } = -1;

    public bool IsEventRunning() => false;
    public EventChampionshipData? GetEventChampionshipData() => null;
    public List<EventSelectTeamData> GetEventTeams() => [];
    public EventLocalDataEntry? GetEventLocalData() => null;
    public Circuit? GetCircuit(int raceIndex = 0) => null;
}

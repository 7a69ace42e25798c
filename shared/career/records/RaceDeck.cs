/*
 * Holds a team's two cars, two drivers and qualifying numbers as plain data, plus TeamStatsEntry,
 * which carries a deck as text.
 */
namespace Career;

/// <summary>What the race simulation is told about a team: the text inside its teams JSON.</summary>
public class TeamRaceStats
{
    public CarRaceStats Car1Stats = new(), Car2Stats = new();
    public int[] Car1Traits = [], Car2Traits = [];
    public DriverRaceStats Driver1Stats = new(), Driver2Stats = new();
    public int Q1, Q2;
    public float FieldSpreadInSeconds;

    public class CarRaceStats
    {
        public int REL;
        public float PERF01, PIT;
        public int FE;
        public int[] EM = [];
        public string EngineId = "", DriverId = "";
        public int PERF;
        public float PITPCTSAVING;
    }

    public class DriverRaceStats { public int N, OR, OV, DF, SM, SP, QL, RS; }
}

/// <summary>
/// RaceDeck is a string, so a TeamRaceStats has to be turned into text before it fits in here.
/// </summary>
public class TeamStatsEntry { public string id = ""; public bool B; public string RaceDeck = ""; }

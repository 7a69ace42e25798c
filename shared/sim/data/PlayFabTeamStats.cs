using System.Text.Json;

namespace VLTShared;

/// <summary>The race stats of a team's two cars. The short names are the keys of the teams JSON.</summary>
public class TeamRaceStats
{
    public class CarRaceStats
    {
        /// <summary>Reliability, 0 to 100.</summary>
        public int REL;
        /// <summary>The car's performance, from 0 for the slowest of its tier to 1 for the fastest.</summary>
        public float PERF01;
        /// <summary>How long a pit stop takes, in seconds.</summary>
        public float PIT;
        /// <summary>Fuel efficiency, 0 to 100.</summary>
        public int FE;
        /// <summary>The numbers of the engine modes that the car can use.</summary>
        public int[] EM = [];
        public string EngineId = "", DriverId = "";
        public int PERF;
        public float PITPCTSAVING;
    }

    public class DriverRaceStats
    {
        public int N;
        /// <summary>The driver's overall rating, and his skills in overtaking, defending and smooth driving.</summary>
        public int OR, OV, DF, SM;
        /// <summary>The driver's skills in race pace, qualifying and race starts.</summary>
        public int SP, QL, RS;
    }

    public CarRaceStats Car1Stats = new(), Car2Stats = new();
    public int[] Car1Traits = [], Car2Traits = [];
    public DriverRaceStats? Driver1Stats, Driver2Stats;
    public int Q1, Q2;
    public float FieldSpreadInSeconds;
}

/// <summary>Creates the teams of a race from the teams JSON.</summary>
public static class PlayFabTeamStats
{
    /// <summary>One team in the JSON list of teams. Its index in the list is the team's ID.</summary>
    public class JsonEntry
    {
        public string id = "";
        /// <summary>Whether the computer plays this team.</summary>
        public bool B;
        /// <summary>The stats of the team's cars and drivers: a <see cref="TeamRaceStats"/> as JSON text.</summary>
        public string RaceDeck = "";
    }

    public class TeamsSetupConfig
    {
        public List<TeamSetupPlayer> players = [];
    }

    public class TeamSetupPlayer
    {
        public short ID;
        public string playFabID = "";
        public bool isBot;
        public TeamRaceStats RaceDeck = new();
        public RSPPlayerData playerData = new();

        public short car1Tyre => playerData.car1TyreOption;

        public short car2Tyre => playerData.car2TyreOption;
    }

    public static TeamsSetupConfig Convert(MSG_Wrapper_SetupTeamsConfig inConfig)
    {
        try
        {
            var entries = Json.Read<List<JsonEntry>>(inConfig.playersJsonData);
            var config = new TeamsSetupConfig();
            for (var i = 0; i < entries.Count; i++)
            {
                foreach (var record in inConfig.playerData)
                {
                    if (record.playerPlayfabID != entries[i].id) continue;
                    config.players.Add(new TeamSetupPlayer
                    {
                        ID = (short)i,
                        playFabID = entries[i].id,
                        isBot = entries[i].B,
                        RaceDeck = Json.Read<TeamRaceStats>(entries[i].RaceDeck),
                        playerData = record,
                    });
                }
            }
            return config;
        }
        catch (Exception error) when (error is JsonException or NullReferenceException)
        {
            Debug.LogError($"Teams Config Error - {inConfig.playersJsonData}");
            throw;
        }
    }
}

namespace Career;

/// <summary>The player's progress in series and championships, stored under the key "ChampionshipData".</summary>
public class PlayerChampionshipData
{
    public const int NoChampionship = int.MinValue;

    public int Series, Championship = NoChampionship;
    public bool HasJoinedSeries, Promoted;
    public int RaceIndex, ChampInterview = NoChampionship;
    public Dictionary<string, List<int>> Results = [];
    public Dictionary<string, int> ChampionshipPoints = [];

    /// <summary>Whether a race of the championship is open: each one opens after the race before it.</summary>
    public bool IsOpen(ChampionshipData championship, int race) => race <= GetDrivenRaceCount(championship);

    public int GetDrivenRaceCount(ChampionshipData championship) =>
        Results.GetValueOrDefault(championship.IDString)?.Count ?? 0;
}

/// <summary>The race that the player entered last, stored under the key "ChampionshipRaceData".</summary>
public class LastEnteredRace
{
    public short Championship, RaceIndex;

    /// <summary>The game mode of the race; negative if unknown.</summary>
    public short GameMode = -1;
}

public class ExhbitionData
{
    public int Index = -1, Reward;
}

/// <summary>
/// The running match to which the player's game returns when it is restarted: its game mode and its server's address.
/// </summary>
public sealed class PlayerReconnectNormalData
{
    public bool raceFlag;
    public int gameMode;
    public string clusterIPAddress = "";
}

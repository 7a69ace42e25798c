namespace Career;

/// <summary>The player's place on the ladder ("ChampionshipData").</summary>
public class PlayerChampionshipData
{
    public const int NoChampionship = int.MinValue;

    public int Series, Championship = NoChampionship;
    public bool HasJoinedSeries, Promoted;
    public int RaceIndex, ChampInterview = NoChampionship;
    public Dictionary<string, List<int>> Results = [];
    public Dictionary<string, int> ChampionshipPoints = [];

    /// <summary>Races open one after the other: those that were driven, and the next one.</summary>
    public bool IsOpen(ChampionshipData championship, int race) => race <= Driven(championship);
    public int Driven(ChampionshipData championship) => Results.GetValueOrDefault(championship.IDString)?.Count ?? 0;
}

/// <summary>The race last entered ("ChampionshipRaceData").</summary>
public class ChampionshipRaceData
{
    public short Championship, RaceIndex;

    /// <summary>Below 0 if unknown.</summary>
    public short GameMode = -1;
}

public class ExhbitionData { public int Index = -1, Reward; }

/// <summary>Where a match runs that the player may come back to.</summary>
public class PlayerInRace { public bool raceFlag; public int gameMode; public string clusterIPAddress = ""; }

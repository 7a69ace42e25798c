namespace VLTShared;

/// <summary>The set-up of one race, passed in by its host: circuit, weather and balancing values.</summary>
public class MSG_Wrapper_SetupDesignDataConfig
{
    /// <summary>The circuit, as the number of a <see cref="Circuit.ECircuit"/>.</summary>
    public short circuit;
    /// <summary>The layout, as the number of a <see cref="Circuit.TrackLayout"/>.</summary>
    public short layout;
    /// <summary>The index of the weather curve; -1 for a dry race.</summary>
    public short weatherCurve;
    /// <summary>The length of the race, as the number of a <see cref="RaceSessionLength"/>.</summary>
    public short raceLengthType;
    /// <summary>The numbers of the active race rules, as a JSON array.</summary>
    public string rulesetJSON = "";
    public SimulationDesignData simulationDesignData = new();
    /// <summary>The options of a race with friends, written by the byte serializer; empty in other races.</summary>
    public byte[] matchOptions = [];
}

/// <summary>The teams of one race, passed in by its host.</summary>
public class MSG_Wrapper_SetupTeamsConfig
{
    /// <summary>One <see cref="PlayFabTeamStats.JsonEntry"/> per team, in team order.</summary>
    public string playersJsonData = "";
    /// <summary>The skill levels of the players, one per team, in team order.</summary>
    public short[] playersSkillLevel = [];
    public RSPPlayerData[] playerData = [];
    public RSPPlayerQualifyingData[] qualifyingResults = [];
    public short gameModeID, tier, championshipID, eventID;
}

public class RSPPlayerData
{
    public string playerPlayfabID = "";
    public bool isBot;
    public short rivalTeamIndex, sponsorObjective, playerTeamIndex;
    /// <summary>The tyres of each car, as the number of a <see cref="SessionStrategy.TyreOption"/>.</summary>
    public short car1TyreOption, car2TyreOption;
}

public class RSPPlayerQualifyingData
{
    public string playerPlayfabID = "";
    public short playerTeamIndex;
    public short car1SelectionTyre, car2SelectionTyre;
    public short car1QualifyingPower, car2QualifyingPower;
    /// <summary>The cars' places on the grid, from 1.</summary>
    public short car1QualifyingPosition, car2QualifyingPosition;
}

/// <summary>The result of a race, as it is sent to the backend.</summary>
public class PlayfabPlayerResults
{
    public class TeamResults
    {
        public string ID = "";
        public int D1Pos, D2Pos;
        public short Q1, Q2;
        public string R = "";
        public short SP, FL, P;
        public bool C;
        public short PS;
        public bool B;
        public short S, Pits;
    }

    /// <summary>The race's game mode, championship, tier and event.</summary>
    public short GM, Ch, T, E;
    public TeamResults[] Results = [];
}

/// <summary>Circuit, length and weather of a race with friends.</summary>
public class PWFRaceDetails
{
    /// <summary>Whether the circuit is chosen at random and kept secret until the race.</summary>
    public bool mysteryTrack;
    public short circuitName, circuitLayout;

    /// <summary>The weather setting: wet, dry or random.</summary>
    public short weatherSetup;

    /// <summary>The length of the race, as the number of a <see cref="RaceSessionLength"/>.</summary>
    public short raceLength;

    public PWFRaceDetails Setup(bool inMysteryTrack, int inCircuitNumber, int inCircuitLayout, int inWeatherOption,
        int inRaceLengthOption)
    {
        mysteryTrack = inMysteryTrack;
        circuitName = (short)inCircuitNumber;
        circuitLayout = (short)inCircuitLayout;
        weatherSetup = (short)inWeatherOption;
        raceLength = (short)inRaceLengthOption;
        return this;
    }
}

/// <summary>The options of a race with friends.</summary>
public class PWFLobbyOptions : IEquatable<PWFLobbyOptions>
{
    public const float performanceMinRange = 0;
    public const float performanceMaxRange = 6;

    public bool friendsOnly = true;
    public bool performanceEnabled = true;
    public float performanceNormalized;
    public bool virtualSafetyCarEnabled = true;

    public PWFLobbyOptions Clone() => (PWFLobbyOptions)MemberwiseClone();

    public bool Equals(PWFLobbyOptions? other) =>
        other != null && friendsOnly == other.friendsOnly && performanceEnabled == other.performanceEnabled
        && performanceNormalized == other.performanceNormalized
        && virtualSafetyCarEnabled == other.virtualSafetyCarEnabled;

    public override bool Equals(object? other) => Equals(other as PWFLobbyOptions);

    public override int GetHashCode() =>
        HashCode.Combine(friendsOnly, performanceEnabled, performanceNormalized, virtualSafetyCarEnabled);
}

/// <summary>Debug settings for matches during development.</summary>
public static class MultiplayerDebug
{
    public enum Speed
    {
        Paused,
        Slow,
        Normal,
        Fast,
        VeryFast,
    }

    public static void SetSpeed(Speed speed)
    {
        RaceManager.instance.time.DebugSetSpeed(speed);
        Debug.Log($"Current Speed set to - {speed}");
    }

    public static void EndSimulationSession()
    {
        RaceManager.instance.sessionManager.SetSessionEnding();
        Debug.Log($"Set Session to Ending - Flag is: {RaceManager.instance.sessionManager.flag}");
    }
}

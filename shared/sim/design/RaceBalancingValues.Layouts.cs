namespace VLTShared;

// Generates the documents with the balancing values of circuit layouts.
public static partial class RaceBalancingValues
{
    private static readonly Lazy<Dictionary<string, TyreWearProfile>> Tyres =
        new(() => Read<Dictionary<string, TyreWearProfile>>("Tyres.json"));
    private static readonly Lazy<DesignData[]> RaceLengthBalancingValues =
        new(() => [.. BalancingFilesByRaceLength.Select(ReadRaceLengthBalancingValues)]);

    /// <summary>The number of laps of a race of this length on a circuit layout.</summary>
    public static int GetLapCount(Circuit.ECircuit circuit, int layout, RaceSessionLength length)
    {
        var session = GetRaceLengthBalancingValues(length).sessionData;
        var laps = MathF.Ceiling(session.durationSeconds * session.timeScale / GetAverageLapTime(circuit, layout));
        return Math.Min(session.lapLimit, (int)laps);
    }

    private static DesignData GetRaceLengthBalancingValues(RaceSessionLength length) =>
        RaceLengthBalancingValues.Value[(int)length];

    private static DesignData ReadRaceLengthBalancingValues(string file)
    {
        var session = new DesignData();
        DesignData.LoadBytes(
            DesignData.MergeGenericDesignData(GetBalancingFile("GenericDesignData.xml"), GetBalancingFile(file)),
            ref session);
        return session;
    }

    private static float GetAverageLapTime(Circuit.ECircuit circuit, int layout)
    {
        var lapTime = CircuitBuilder.GetVenue(circuit).Layouts[layout].LapTimeSeconds;
        return lapTime > 0 ? lapTime : 90;
    }

    /// <summary>Returns the balancing values of a circuit layout as an XML document.</summary>
    internal static byte[] WriteLayoutBalancingXml(Circuit.ECircuit circuit, int layout)
    {
        var balance = CircuitBuilder.GetVenue(circuit).GetBalancingValues(layout);
        var track = balance.ToTrackData();
        track.lapTimeSeconds = GetAverageLapTime(circuit, layout);
        track.trackTyreCompoundOptions = new()
        {
            firstTyreOption = (int)balance.softestTyre,
            secondTyreOption = (int)TyreSet.Compound.Medium,
            thirdTyreOption = (int)TyreSet.Compound.Hard,
            fourthTyreOption = (int)TyreSet.Compound.SuperHard,
            fifthTyreOption = (int)TyreSet.Compound.SuperSoft,
            sixthTyreOption = (int)TyreSet.Compound.UltraSoft,
            seventhTyreOption = (int)TyreSet.Compound.HyperSoft,
        };
        return DesignData.ToBytes(new TrackLayoutDesignData { TrackData = track });
    }

    private static byte[] GetTyreLifeXml(Circuit.ECircuit circuit, int layout, int laps) =>
        CachedFiles.GetOrAdd($"{circuit} {layout} tyres {laps} laps", _ => WriteTyreLifeXml(circuit, layout, laps));

    /// <summary>
    /// Writes the document that says how long tyres last on a circuit layout. It contains a table for each
    /// race length. If <paramref name="laps"/> is given, all tables are calculated for that number of laps.
    /// </summary>
    private static byte[] WriteTyreLifeXml(Circuit.ECircuit circuit, int layout, int? laps)
    {
        return DesignData.ToBytes(new TrackLayoutTyresDesignData
        {
            trackTyreData = CreateTyreTable(RaceSessionLength.Tutorial),
            shortRaceTyreData = CreateTyreTable(RaceSessionLength.Short),
            mediumRaceTyreData = CreateTyreTable(RaceSessionLength.Medium),
            longRaceTyreData = CreateTyreTable(RaceSessionLength.Long),
        });

        TrackTyreData CreateTyreTable(RaceSessionLength length)
        {
            var raceLapCount = laps ?? GetLapCount(circuit, layout, length);
            var tyreLifeFactor = CircuitBuilder.GetVenue(circuit).GetBalancingValues(layout).tyreLife;
            return new()
            {
                softTyres = Tyre(nameof(TrackTyreData.softTyres), raceLapCount, tyreLifeFactor),
                mediumTyres = Tyre(nameof(TrackTyreData.mediumTyres), raceLapCount, tyreLifeFactor),
                hardTyres = Tyre(nameof(TrackTyreData.hardTyres), raceLapCount, tyreLifeFactor),
                intermediatesTyres = Tyre(nameof(TrackTyreData.intermediatesTyres), raceLapCount, tyreLifeFactor),
                wetTyres = Tyre(nameof(TrackTyreData.wetTyres), raceLapCount, tyreLifeFactor),
                allWeatherTyres = Tyre(nameof(TrackTyreData.allWeatherTyres), raceLapCount, tyreLifeFactor),
            };
        }
    }

    /// <summary>
    /// Calculates how many laps a tyre lasts. No tyre lasts the whole race, so that every player has to plan a stop.
    /// </summary>
    private static TyrePerformanceDesignData Tyre(string name, int raceLapCount, float tyreLifeFactor)
    {
        var tyre = Tyres.Value[name];
        var laps = Math.Max(1,
            Math.Min(raceLapCount - 1, SimMathf.RoundToInt(tyre.Life * tyreLifeFactor * raceLapCount)));
        var high = Math.Max(1, SimMathf.RoundToInt(tyre.Phases[0] * laps));
        var medium = Math.Min(laps - high, SimMathf.RoundToInt(tyre.Phases[1] * laps));
        return new()
        {
            highPerformanceLapCount = high,
            mediumPerformanceLapCount = medium,
            lowPerformanceLapCount = laps - high - medium,
            highPerformanceTimeCost = tyre.TimeCosts[0],
            mediumPerformanceTimeCost = tyre.TimeCosts[1],
            lowPerformanceTimeCost = tyre.TimeCosts[2],
        };
    }

    /// <param name="Life">How long the tyres last, as a share of the race distance.</param>
    /// <param name="Phases">
    /// How long the first and the second of three phases of wear last, as shares of the tyres' life.
    /// </param>
    /// <param name="TimeCosts">How many seconds per lap the tyres lose in each of the three phases.</param>
    private sealed record TyreWearProfile(float Life, float[] Phases, float[] TimeCosts);
}

namespace VLTShared;

// Generates the balance documents of circuit layouts.
public static partial class SimContent
{
    private static readonly Lazy<Dictionary<string, TyreLife>> Tyres =
        new(() => Read<Dictionary<string, TyreLife>>("Tyres.json"));
    private static readonly Lazy<DesignData[]> Sessions = new(() => [.. SessionLengthFiles.Select(ReadSession)]);

    /// <summary>The number of laps of a race of this length on a circuit layout.</summary>
    public static int GetLapCount(Circuit.ECircuit circuit, int layout, RaceSessionLength length)
    {
        var session = GetSession(length).sessionData;
        var laps = MathF.Ceiling(session.durationSeconds * session.timeScale / GetLapTime(circuit, layout));
        return Math.Min(session.lapLimit, (int)laps);
    }

    private static DesignData GetSession(RaceSessionLength length) => Sessions.Value[(int)length];

    private static DesignData ReadSession(string file)
    {
        var session = new DesignData();
        DesignData.LoadBytes(DesignData.MergeGenericDesignData(GetFile("GenericDesignData.xml"), GetFile(file)), ref session);
        return session;
    }

    private static float GetLapTime(Circuit.ECircuit circuit, int layout)
    {
        var lapTime = CircuitBuilder.Venue(circuit).Layouts[layout].LapTimeSeconds;
        return lapTime > 0 ? lapTime : 90;
    }

    /// <summary>
    /// Writes the balance document of a layout. It changes a copy of the
    /// balance, because layouts can share one and are written in parallel.
    /// </summary>
    internal static byte[] WriteLayout(Circuit.ECircuit circuit, int layout)
    {
        var balance = CircuitBuilder.Venue(circuit).BalanceOf(layout);
        var track = balance.ToTrackData();
        track.lapTimeSeconds = GetLapTime(circuit, layout);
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

    private static byte[] GetTyres(Circuit.ECircuit circuit, int layout, int laps) =>
        Files.GetOrAdd($"{circuit} {layout} tyres {laps} laps", _ => WriteTyres(circuit, layout, laps));

    /// <summary>
    /// Writes the tyre document of a circuit: a table for each race length,
    /// or the same one for all if <paramref name="laps"/> is given.
    /// </summary>
    private static byte[] WriteTyres(Circuit.ECircuit circuit, int layout, int? laps)
    {
        return DesignData.ToBytes(new TrackLayoutTyresDesignData
        {
            trackTyreData = Table(RaceSessionLength.Tutorial),
            shortRaceTyreData = Table(RaceSessionLength.Short),
            mediumRaceTyreData = Table(RaceSessionLength.Medium),
            longRaceTyreData = Table(RaceSessionLength.Long),
        });

        TrackTyreData Table(RaceSessionLength length)
        {
            var raceLaps = laps ?? GetLapCount(circuit, layout, length);
            var lasting = CircuitBuilder.Venue(circuit).BalanceOf(layout).tyreLife;
            return new()
            {
                softTyres = Tyre(nameof(TrackTyreData.softTyres), raceLaps, lasting),
                mediumTyres = Tyre(nameof(TrackTyreData.mediumTyres), raceLaps, lasting),
                hardTyres = Tyre(nameof(TrackTyreData.hardTyres), raceLaps, lasting),
                intermediatesTyres = Tyre(nameof(TrackTyreData.intermediatesTyres), raceLaps, lasting),
                wetTyres = Tyre(nameof(TrackTyreData.wetTyres), raceLaps, lasting),
                allWeatherTyres = Tyre(nameof(TrackTyreData.allWeatherTyres), raceLaps, lasting),
            };
        }
    }

    /// <summary>Calculates how many laps a tyre lasts. No tyre lasts the whole race, so that every player has to plan a stop.</summary>
    private static TyrePerformanceDesignData Tyre(string name, int raceLaps, float lasting)
    {
        var tyre = Tyres.Value[name];
        var laps = Math.Max(1, Math.Min(raceLaps - 1, SimMathf.RoundToInt(tyre.Life * lasting * raceLaps)));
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

    private sealed record TyreLife(float Life, float[] Phases, float[] TimeCosts);
}

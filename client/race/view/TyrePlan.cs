/// <summary>
/// Finds the tyres with which a race, or the rest of it, takes the least time. Considers
/// the place on the grid, wear, water and stops, but not traffic, fuel and the other
/// cars: those are left to the player. All recommendations in the game come from here.
/// </summary>
public sealed class TyrePlan
{
    /// <summary>
    /// At how many points of a lap the time lost to wear and water is calculated, because both change within a lap.
    /// </summary>
    private const int TimeLossSamplesPerLap = 4;

    /// <summary>
    /// The time that tyres and water really cost a car, as a share of the
    /// seconds in the balancing values. Measured in test races.
    /// </summary>
    private const float TyreTimeLossCorrectionFactor = .95f;

    /// <summary>
    /// The time that worn-out tyres really cost a car, as a multiple of the seconds in the balancing
    /// values: drivers also slow down to be careful. Measured in test races.
    /// </summary>
    private const float WornTyreTimeLossFactor = 1.7f;

    /// <summary>
    /// A stop is only recommended if it gains more than this many seconds,
    /// because in rain or traffic a stop takes about one second longer than calculated.
    /// </summary>
    public const float MinSecondsGainedByStop = 1;

    /// <summary>
    /// Additional seconds that a stop has to gain if it changes tyres that are only one lap
    /// old: players wouldn't trust a team that calls a car back right after its stop.
    /// </summary>
    public const float EarlyStopCostSeconds = 3;

    /// <summary>
    /// Seconds that one point of qualifying power gains in the race: .19 because the
    /// car starts further ahead on the grid, the rest because fewer cars are in its way.
    /// </summary>
    private const float SecondsGainedPerQualifyingPowerPoint = .3f;

    private readonly IReadOnlyList<Compound> _availableTyres;
    private readonly Func<Compound, float, float> _getTyreTimeCostPerLap;
    private readonly PitLaneTimeLoss _pitLaneTimeLoss;
    private readonly float _pitStopLossSeconds;

    /// <summary>
    /// How many seconds each kind of tread loses to water on the track, by lap. A lap that
    /// ends in the pits counts in full, too: the time lost in the pits is measured against a
    /// car that stays on the track, and the water slows that car until the end of the lap.
    /// </summary>
    private readonly WrongTreadTimeLosses[] _wetTrackTimeLossByLap;

    /// <summary>
    /// What happens if the car begins a lap on a new set of tyres, by lap and compound:
    /// how many seconds it needs from there to the finish, and for how many laps it keeps the set.
    /// </summary>
    private readonly (float Seconds, int Laps)[,] _stintsByLapAndCompound;

    /// <summary>The best compound to begin each lap on, as an index into the available tyres.</summary>
    private readonly int[] _bestCompoundIndexesByLap;

    /// <param name="availableTyres">
    /// The compounds to choose from. If two are equally good, the first of them is chosen.
    /// </param>
    /// <param name="getTyreLifeInLaps">Returns how many laps a new set of a compound lasts.</param>
    /// <param name="getLapTimeLossAtCondition">
    /// Returns how many seconds per lap a compound loses in a condition from 0 (worn out) to 1 (new).
    /// </param>
    /// <param name="laps">How many laps there are to drive.</param>
    /// <param name="getTrackWater">Returns how much water is on the track after a number of laps.</param>
    /// <param name="crewWorkSeconds">Seconds that the crew needs for new tyres.</param>
    /// <param name="getQualifyingPower">
    /// Returns how much a compound helps the car to a good place on the grid, in points of qualifying
    /// power. Null if the plan begins with a pit stop and not with the start of the race.
    /// </param>
    public TyrePlan(IReadOnlyList<Compound> availableTyres, Func<Compound, float> getTyreLifeInLaps,
        Func<Compound, float, float> getLapTimeLossAtCondition, int laps, Func<float, float> getTrackWater,
        PitLaneTimeLoss pitLaneTimeLoss, float crewWorkSeconds, Func<Compound, int>? getQualifyingPower = null)
    {
        _availableTyres = availableTyres;
        _getTyreTimeCostPerLap = getLapTimeLossAtCondition;
        _pitLaneTimeLoss = pitLaneTimeLoss;
        _pitStopLossSeconds = pitLaneTimeLoss.UsualLossSeconds + crewWorkSeconds + MinSecondsGainedByStop;
        _wetTrackTimeLossByLap = new WrongTreadTimeLosses[laps];
        _stintsByLapAndCompound = new (float, int)[laps, availableTyres.Count];
        _bestCompoundIndexesByLap = new int[laps];
        for (var lap = 0; lap < laps; lap++)
            _wetTrackTimeLossByLap[lap] = SumTimeLossOverLaps(GetTreadTimeCosts, lap, lap + 1);

        var wear = availableTyres.Select(set =>
            BuildWearTimeLossTable(set, getTyreLifeInLaps(set), 0, pitLaneTimeLoss.LapProgressAtExit)).ToArray();
        for (var first = laps - 1; first >= 0; first--)
        {
            for (var set = 0; set < availableTyres.Count; set++)
            {
                _stintsByLapAndCompound[first, set] =
                    FindBestStint(availableTyres[set], wear[set], first, EarlyStopCostSeconds);
                if (first == 0 && getQualifyingPower != null)
                {
                    _stintsByLapAndCompound[0, set] =
                        FindBestStint(availableTyres[set],
                            BuildWearTimeLossTable(availableTyres[set], getTyreLifeInLaps(availableTyres[set]), 0, 0),
                            0, 0);
                    _stintsByLapAndCompound[0, set].Seconds -= getQualifyingPower(availableTyres[set])
                        * SecondsGainedPerQualifyingPowerPoint;
                }
                if (_stintsByLapAndCompound[first, set].Seconds < GetSecondsToFinishFrom(first))
                    _bestCompoundIndexesByLap[first] = set;
            }
        }

        // On the first lap, the water at the start counts more than the water later on. A car that starts slowly
        // on the wrong tyres is stuck behind others for most of the lap, even if the tyres soon suit the track.
        WrongTreadTimeLosses GetTreadTimeCosts(float lap) => getQualifyingPower != null && lap < 1
            ? WrongTreadTimeLosses.On(getTrackWater(lap)) * lap + WrongTreadTimeLosses.On(getTrackWater(0)) * (1 - lap)
            : WrongTreadTimeLosses.On(getTrackWater(lap));
    }

    /// <summary>The compound to begin with.</summary>
    public Compound First => GetBestCompoundFrom(0);

    /// <summary>For how many laps the first set stays on.</summary>
    public int FirstTyreSetLaps => _stintsByLapAndCompound[0, _bestCompoundIndexesByLap[0]].Laps;

    public bool IsFirstTyreSetForAllLaps => FirstTyreSetLaps == _bestCompoundIndexesByLap.Length;

    /// <summary>How many seconds each kind of tread loses to water on the track on the first lap.</summary>
    public WrongTreadTimeLosses WetTrackTimeLossOnFirstLap => _wetTrackTimeLossByLap[0];

    public Compound GetBestCompoundFrom(int lap) => _availableTyres[_bestCompoundIndexesByLap[lap]];

    public float GetSecondsToFinishFrom(int lap) =>
        _stintsByLapAndCompound[lap, _bestCompoundIndexesByLap[lap]].Seconds;

    /// <summary>Seconds lost by beginning with this set instead of the best one.</summary>
    public float GetSecondsLostIfStartingOn(Compound first)
    {
        for (var set = 0; set < _availableTyres.Count; set++)
            if (_availableTyres[set] == first)
                return _stintsByLapAndCompound[0, set].Seconds - GetSecondsToFinishFrom(0);
        throw new ArgumentException($"{first} is not offered.", nameof(first));
    }

    /// <summary>
    /// For a car that doesn't stop on the current lap: how many seconds it loses from the pit entry to the
    /// finish, by worn tyres, water and later stops, and for how many more laps it should keep its fitted tyres.
    /// </summary>
    /// <param name="tyreLifeInLaps">How many laps the fitted tyres last when they are new.</param>
    /// <param name="tyreLapsLeft">
    /// How many more laps the fitted tyres last, counted from the end of the current lap.
    /// </param>
    public (float Seconds, int Laps) ComputeStintWithFittedTyres(Compound fittedCompound, float tyreLifeInLaps,
        float tyreLapsLeft)
    {
        var stint = FindBestStint(fittedCompound,
            BuildWearTimeLossTable(fittedCompound, tyreLifeInLaps, tyreLifeInLaps - tyreLapsLeft, 0), 0, 0);
        var laps = 1 - _pitLaneTimeLoss.LapProgressAtEntry;
        return (
            stint.Seconds + GetWornOutLossSeconds(fittedCompound, tyreLifeInLaps, tyreLifeInLaps - tyreLapsLeft - laps,
                laps), stint.Laps);
    }

    /// <summary>
    /// Finds for how many laps a set should stay on the car, and how many seconds the rest of the race then costs.
    /// </summary>
    /// <param name="earlyStopCostSeconds">The extra cost of a stop after only one lap.</param>
    private (float Seconds, int Laps) FindBestStint(Compound compound, float[,] wearTimeLossByLapAndPitStops, int first,
        float earlyStopCostSeconds)
    {
        var best = (Seconds: float.MaxValue, Laps: 0);
        var stint = 0f;
        var tread = TyreSet.GetTread(compound);
        var laps = _bestCompoundIndexesByLap.Length;
        for (var lap = first; lap < laps; lap++)
        {
            float secondsFromLap;
            if (lap + 1 < laps)
                secondsFromLap = GetSecondsLostInLap(pitStopsOnLap: 1) + _pitStopLossSeconds
                    + (lap == first ? earlyStopCostSeconds : 0) + GetSecondsToFinishFrom(lap + 1);
            else
                secondsFromLap = GetSecondsLostInLap(pitStopsOnLap: 0);
            var seconds = stint + secondsFromLap;
            if (seconds < best.Seconds) best = (seconds, lap + 1 - first);
            stint += GetSecondsLostInLap(pitStopsOnLap: 0);

            float GetSecondsLostInLap(int pitStopsOnLap) =>
                wearTimeLossByLapAndPitStops[lap - first, pitStopsOnLap]
                + TyreTimeLossCorrectionFactor * _wetTrackTimeLossByLap[lap][tread];
        }
        return best;
    }

    /// <summary>
    /// Calculates how many seconds a car loses to tyre wear in each lap on a set. The first index of the
    /// result is the age of the set in laps; the second is 1 if the lap ends in the pits, otherwise 0.
    /// </summary>
    /// <param name="from">How much of the first lap is already over when the set is fitted, from 0 to 1.</param>
    private float[,] BuildWearTimeLossTable(Compound compound, float tyreLifeInLaps, float tyreAgeInLaps, float from)
    {
        var lossSeconds = new float[_bestCompoundIndexesByLap.Length, 2];
        for (var ageInLaps = 0; ageInLaps < _bestCompoundIndexesByLap.Length; ageInLaps++)
        {
            lossSeconds[ageInLaps, 0] = GetWearLossSeconds(compound, tyreLifeInLaps, tyreAgeInLaps, 1 - from);
            lossSeconds[ageInLaps, 1] = GetWearLossSeconds(compound, tyreLifeInLaps, tyreAgeInLaps,
                _pitLaneTimeLoss.LapProgressAtEntry - from);
            tyreAgeInLaps = tyreAgeInLaps + 1 - from;
            from = 0;
        }
        return lossSeconds;
    }

    /// <summary>The seconds that a car loses to tyre wear on a part of a lap.</summary>
    private float GetWearLossSeconds(Compound compound, float tyreLifeInLaps, float tyreAgeInLaps, float laps)
    {
        var sum = 0f;
        for (var i = 0; i < TimeLossSamplesPerLap; i++)
            sum += _getTyreTimeCostPerLap(compound,
                Math.Clamp(1 - (tyreAgeInLaps + (i + .5f) / TimeLossSamplesPerLap * laps) / tyreLifeInLaps, 0, 1));
        return TyreTimeLossCorrectionFactor * sum / TimeLossSamplesPerLap
            + GetWornOutLossSeconds(compound, tyreLifeInLaps, tyreAgeInLaps, laps);
    }

    /// <summary>
    /// The additional seconds that a car loses on a part of a lap
    /// once its tyres are completely worn out; 0 if they last.
    /// </summary>
    private static float GetWornOutLossSeconds(Compound compound, float tyreLifeInLaps, float tyreAgeInLaps,
        float laps) =>
        WornTyreTimeLossFactor * Math.Clamp(tyreAgeInLaps + laps - tyreLifeInLaps, 0, laps)
        * SimDesignDataManager.GetCompoundData(compound).cliffConditionTimeCost;

    /// <summary>
    /// How many seconds each kind of tread loses to water on the track
    /// between two points of the race, which are given in laps.
    /// </summary>
    public static WrongTreadTimeLosses SumTimeLossOverLaps(Func<float, WrongTreadTimeLosses> getTreadTimeCosts,
        float from, float to)
    {
        var timeCosts = default(WrongTreadTimeLosses);
        for (var i = 0; i < TimeLossSamplesPerLap; i++)
            timeCosts += getTreadTimeCosts(from + (i + .5f) / TimeLossSamplesPerLap * (to - from));
        return timeCosts * ((to - from) / TimeLossSamplesPerLap);
    }
}

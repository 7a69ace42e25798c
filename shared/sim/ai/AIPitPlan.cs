using Tread = VLTShared.TyreSet.Tread;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace VLTShared;

/// <summary>
/// A computer-driven car's plan of its pit stops: on which tyres
/// it starts, on which laps it stops and which tyres it fits.
/// </summary>
public class AIPitPlan
{
    /// <summary>One stint: a set of tyres, and the lap at whose end the car stops.</summary>
    public sealed class Stint
    {
        public required TyreSet tyre;
        public int lapToPitOn;
    }

    /// <summary>
    /// The forecast for one lap: the water on the track, the time that each tread loses, and the best tread.
    /// </summary>
    public struct LapTyreData
    {
        public Tread tread;
        public float slickTimeCost;
        public float lightTimeCost;
        public float heavyTimeCost;
        public float waterLevel;
        public bool isWetLap;

        internal readonly WrongTreadTimeLosses treadLapTimeLosses => new(slickTimeCost, lightTimeCost, heavyTimeCost);
    }

    public const int kLapNeverReached = int.MaxValue;
    private const int mLapsToLookAhead = 3;

    internal RacingVehicle mVehicle = null!;
    internal readonly List<Stint> mStints = [];
    internal readonly List<LapTyreData> mLapTyreData = [];
    internal TyreDesignData mTyreDesignData = null!;
    internal int mCurrentStintID;
    internal int mCurrentLap;
    internal float mTrackLength;
    internal bool mCanReactToSafetyCar;
    private bool mIsPlannedWithGuessedWeather;

    public List<Stint> stints => mStints;
    public int currentStintID => mCurrentStintID;

    private RaceRules rules => mVehicle.race.sessionManager.raceRules;
    private int lapCount => mVehicle.race.sessionManager.lapCount;

    public void Start(RacingVehicle car)
    {
        mVehicle = car;
        mTyreDesignData = DesignData.instance.tyreData;
        mCurrentLap = 0;
        mCurrentStintID = 0;
        mStints.Clear();
        mTrackLength = car.race.circuitScene.GetTrackPath().data.length;

        if (rules.IsRuleActive(RaceRules.RuleType.Pitting))
        {
            var habits = TeamWeatherHabits.GetForCar(car);
            CalculateLapTyreData(habits);
            CalculateStints();
            // From now on, use the true weather. Only the first plan is based on the weather that the team expects.
            CalculateLapTyreData();
            mIsPlannedWithGuessedWeather =
                habits != TeamWeatherHabits.None && mLapTyreData.Exists(lap => lap.waterLevel > 0);
        }
        else
        {
            mStints.Add(new Stint { tyre = CreateNewTyreSet(TyreOption.First), lapToPitOn = kLapNeverReached });
        }

        if (lapCount < mStints[^1].lapToPitOn) mCanReactToSafetyCar = true;
    }

    public TyreSet GetStartingStintTyres() => mStints[0].tyre;

    public TyreSet? GetNextTyreSet() => GetStint(mCurrentStintID + 1)?.tyre;

    public void MoveToNextStint() => mCurrentStintID++;

    public int GetLapsUntilNextStop() =>
        GetStint(mCurrentStintID) is { } stint ? stint.lapToPitOn - mCurrentLap - 1 : 0;

    /// <summary>
    /// Whether the car should stop at the end of this lap. Call once a
    /// lap, shortly before the pit entry, because each call counts a lap.
    /// </summary>
    public bool IsReadyToPit()
    {
        mCurrentLap++;
        if (mVehicle.timer.lap >= mCurrentLap || (mVehicle.player.isPlayerControlled
            && GetStint(mCurrentStintID)?.tyre != mVehicle.setup.tyreSet))
        {
            // Plan the stops anew, because a player has driven this car for some laps or chosen other tyres.
            mCurrentLap = Math.Max(mCurrentLap, mVehicle.timer.lap + 1);
            PlanFromCurrentTyres();
        }
        var flag = mVehicle.race.sessionManager.flag;
        if (flag == SessionManager.Flag.Chequered || mCurrentLap == lapCount) return false;
        if (GetStint(mCurrentStintID) is not { } stint) return false;
        if (mIsPlannedWithGuessedWeather) CorrectPlanForWeather(stint);
        if (mCurrentLap >= stint.lapToPitOn) return true;

        // Under the virtual safety car, a stop costs less time, so a car that should stop on the next lap stops now.
        // A stop for rain isn't brought forward, because the track isn't wet yet.
        if (!mCanReactToSafetyCar || flag != SessionManager.Flag.VirtualSafetyCar || mCurrentLap + 1 < stint.lapToPitOn
            || (GetNextTyreSet()?.GetTread() is { } tread
                && tread != GetBestTreadForLaps(mCurrentLap, mLapsToLookAhead)))
            return false;
        for (var i = mCurrentStintID; i < mStints.Count; i++) mStints[i].lapToPitOn--;
        mCanReactToSafetyCar = false;
        // Because of the earlier stop, the next tyres may no longer last to the
        // end. In that case choose other tyres instead of stopping once more.
        if (mStints.FindIndex(mCurrentStintID + 1, laterStint => laterStint.lapToPitOn == lapCount - 1) >= 0)
            BringPitStopForward(stint, mCurrentLap);
        return true;
    }

    /// <summary>
    /// Brings the next stop forward to the car's next chance to enter the pits, and plans the later stops anew.
    /// </summary>
    /// <returns>False if no stop is left, or if it would come too late to save time.</returns>
    public bool TryPlanEarlierPitStop()
    {
        var lap = mCurrentLap + 1;
        if (GetStint(mCurrentStintID) is not { } stint || GetStint(mCurrentStintID + 1) == null || lap > lapCount - 2)
            return false;
        BringPitStopForward(stint, Math.Min(stint.lapToPitOn, lap));
        return true;
    }

    /// <summary>
    /// Moves a stint's pit stop to an earlier lap, and plans the
    /// later stints anew because the next tyres have to last longer.
    /// </summary>
    private void BringPitStopForward(Stint stint, int lap)
    {
        stint.lapToPitOn = lap;
        mStints.RemoveRange(mCurrentStintID + 1, mStints.Count - mCurrentStintID - 1);
        PlanStintsFrom(lap);
    }

    /// <summary>
    /// Corrects a plan that was made with a wrong guess of the weather. After a lap on the
    /// wrong tread, the car stops at once if that saves time. At a planned stop, it gets the
    /// tread that suits the track, or stays out if its current tyres are still the right ones.
    /// </summary>
    private void CorrectPlanForWeather(Stint stint)
    {
        var tread = stint.tyre.GetTread();
        if (mCurrentLap < stint.lapToPitOn)
        {
            if (!IsWrongTreadForWater(tread, mLapTyreData[mCurrentLap - 1].waterLevel)
                || GetBestTreadForNowIncludingPitstop(mCurrentLap, mLapsToLookAhead, stint.tyre) == tread)
                return;
            stint.lapToPitOn = mCurrentLap;
        }
        else
        {
            var best = GetBestTreadForLaps(mCurrentLap, mLapsToLookAhead);
            if (GetStint(mCurrentStintID + 1) is not { } next || next.tyre.GetTread() == best) return;
            if (best == tread && GetLapsUntilTyreCliff(0, stint.tyre) > 1)
                stint.lapToPitOn = AddLaps(mCurrentLap, GetStintLapCount(mCurrentLap, stint.tyre));
        }
        mStints.RemoveRange(mCurrentStintID + 1, mStints.Count - mCurrentStintID - 1);
        PlanStintsFrom(stint.lapToPitOn);
    }

    /// <summary>
    /// Plans the remaining pit stops anew, starting from the car's current tyres. This is necessary when the computer
    /// takes over a player's car, because the player may have chosen other tyres than the plan, or worn them more.
    /// </summary>
    private void PlanFromCurrentTyres()
    {
        var tyre = mVehicle.setup.tyreSet;
        // This lap is nearly over, so the tyres' remaining laps are counted from the next one.
        var lap = AddLaps(mCurrentLap,
            Math.Min(GetLapsUntilTreadChange(mCurrentLap, tyre), GetLapsUntilTyreCliff(0, tyre)));
        mStints.RemoveRange(Math.Min(mCurrentStintID, mStints.Count), Math.Max(0, mStints.Count - mCurrentStintID));
        while (mStints.Count < mCurrentStintID) mStints.Add(new Stint { tyre = tyre });
        mStints.Add(new Stint { tyre = tyre, lapToPitOn = lap });
        PlanStintsFrom(lap);
    }

    private void PlanStintsFrom(int lap)
    {
        AddStintsFrom(lap);
        AvoidStopOnSecondToLastLap(lapCount);
    }

    public void CalculateLapTyreData() => CalculateLapTyreData(TeamWeatherHabits.None);

    private void CalculateLapTyreData(TeamWeatherHabits habits)
    {
        mLapTyreData.Clear();
        var weather = mVehicle.race.sessionManager.currentSessionWeather;
        var laps = lapCount;

        for (var lap = 0; lap < laps; lap++)
        {
            var time = laps > 1 ? SimMathf.Clamp01((lap + habits.ForecastTimingErrorLaps) / (laps - 1)) : 0f;
            var water = SimMathf.Clamp01(weather.GetNormalizedTrackWaterAtNormalizedTime(time)
                * habits.ForecastWaterMultiplier);
            var treadTimeCosts = WrongTreadTimeLosses.On(water);
            mLapTyreData.Add(new LapTyreData
            {
                tread = treadTimeCosts.Best,
                slickTimeCost = treadTimeCosts.Slick,
                lightTimeCost = treadTimeCosts.Light,
                heavyTimeCost = treadTimeCosts.Heavy,
                waterLevel = water,
                isWetLap = water >= mTyreDesignData.lightTreadSurfaceWaterRangeCurvePoint2,
            });
        }
    }

    public Tread GetBestTreadForLaps(int lap, int laps)
    {
        var treadTimeCosts = default(WrongTreadTimeLosses);
        for (var i = Math.Max(lap, 0); i < lap + laps && i < mLapTyreData.Count; i++)
            treadTimeCosts += mLapTyreData[i].treadLapTimeLosses;
        return treadTimeCosts.Best;
    }

    /// <summary>
    /// The best tread for the next laps; the tread of the given
    /// tyres if changing them would cost more time than it saves.
    /// </summary>
    public Tread GetBestTreadForNowIncludingPitstop(int lap, int laps, TyreSet tyre)
    {
        var tread = tyre.GetTread();
        var lostSeconds = 0f;
        for (var i = Math.Max(lap, 0); i < mLapTyreData.Count; i++)
        {
            lostSeconds += mLapTyreData[i].treadLapTimeLosses[tread];
            if (lostSeconds > GameStatsConstants.pitStopAverageTimeLossBase) return GetBestTreadForLaps(lap, laps);
        }
        return tread;
    }

    public int GetLapsUntilTreadChange(int lap, TyreSet tyre)
    {
        var tread = tyre.GetTread();
        for (var i = 0; lap + i < mLapTyreData.Count; i++)
        {
            if (IsWrongTreadForWater(tread, mLapTyreData[lap + i].waterLevel)
                && GetBestTreadForNowIncludingPitstop(lap + i, mLapsToLookAhead, tyre) != tread)
                return i;
        }
        return kLapNeverReached;
    }

    public int GetLapsUntilTyreCliff(int lap, TyreSet tyre) =>
        SimMathf.FloorToInt(tyre.GetTyreDistanceIncludingEstimatedWearRate() / mTrackLength);

    /// <summary>The softest tyres that last to the end of the race.</summary>
    public TyreOption GetTyreToFinishRace(int lapCount, int lap)
    {
        var distance = mTrackLength * (lapCount - lap - 0.5f);
        if (distance < mTrackLength * GetLapsUntilCliffOfNewTyres(TyreOption.First)) return TyreOption.First;
        if (rules.IsRuleActive(RaceRules.RuleType.Tyres_ThreeCompounds)
            && distance >= mTrackLength * GetLapsUntilCliffOfNewTyres(TyreOption.Second))
            return TyreOption.Third;
        return TyreOption.Second;
    }

    public TyreOption GetTyresForRaceStart()
    {
        switch (GetBestTreadForLaps(0, mLapsToLookAhead))
        {
            case Tread.HeavyTread:
                return TyreOption.Wets;
            case Tread.LightTread:
                return TyreOption.Intermediates;
        }

        var areThreeCompoundsAvailable = rules.IsRuleActive(RaceRules.RuleType.Tyres_ThreeCompounds);
        if (ShouldWaitForRain())
            return areThreeCompoundsAvailable && TeamWeatherHabits.GetForCar(mVehicle).ForecastWaterMultiplier < 1f
                ? TyreOption.Third
                : TyreOption.Second;
        if (rules.IsRuleActive(RaceRules.RuleType.Qualifying_Random))
        {
            var randomFraction = SimRandomUtility.GetRandom01();
            if (randomFraction < 0.5f) return TyreOption.First;
            return !areThreeCompoundsAvailable || randomFraction < 0.75f ? TyreOption.Second : TyreOption.Third;
        }

        var position = mVehicle.standingsPosition;
        if (position < 10) return TyreOption.First;

        var randomNumber = SimRandomUtility.GetRandom01();
        if (position < 16) return randomNumber < 0.5f ? TyreOption.First : TyreOption.Second;
        if (!areThreeCompoundsAvailable) return randomNumber < 0.3f ? TyreOption.First : TyreOption.Second;
        return randomNumber < 0.2f ? TyreOption.First : randomNumber < 0.4f ? TyreOption.Second : TyreOption.Third;
    }

    /// <summary>
    /// Whether the car starts on harder tyres, so that it doesn't have to stop
    /// before the rain comes. Only cars of patient teams that start behind third
    /// place do so, and only if the softest tyres would be worn out before the rain.
    /// </summary>
    private bool ShouldWaitForRain()
    {
        if (mVehicle.standingsPosition <= 3 || TeamWeatherHabits.GetForCar(mVehicle).Patience <= 0) return false;
        var change = GetLapsUntilTreadChange(0, CreateNewTyreSet(TyreOption.First));
        return change != kLapNeverReached && change > GetLapsUntilCliffOfNewTyres(TyreOption.First);
    }

    public void CalculateStints()
    {
        var laps = lapCount;
        var tyre = CreateNewTyreSet(GetTyresForRaceStart());
        var lap = GetStintLapCount(0, tyre);
        mStints.Add(new Stint { tyre = tyre, lapToPitOn = lap });
        AddStintsFrom(lap);
        SplitWetRaceEvenly(laps);
        AvoidStopOnSecondToLastLap(laps);
    }

    private void AddStintsFrom(int lap)
    {
        var laps = lapCount;
        var maxLapsOnFirstOption = GetLapsUntilCliffOfNewTyres(TyreOption.First);
        while (laps >= lap)
        {
            var tyre = CreateNewTyreSet(PickNextTyres(laps, lap, maxLapsOnFirstOption));
            lap = AddLaps(lap, GetStintLapCount(lap, tyre));
            mStints.Add(new Stint { tyre = tyre, lapToPitOn = lap });
        }
    }

    private TyreOption PickNextTyres(int laps, int lap, int maxLapsOnFirstOption)
    {
        switch (GetBestTreadForLaps(lap, mLapsToLookAhead))
        {
            case Tread.LightTread:
                return TyreOption.Intermediates;
            case Tread.HeavyTread:
                return TyreOption.Wets;
        }

        var option = GetTyreToFinishRace(laps, lap);
        if (maxLapsOnFirstOption < laps - lap && mStints.Count == 1 && SimRandomUtility.GetRandom01() < 0.4f)
            option = SimRandomUtility.GetCoinFlip() ? TyreOption.First : TyreOption.Second;
        return option;
    }

    private void SplitWetRaceEvenly(int laps)
    {
        if (mStints.Count != 2 || mStints[0].tyre.GetTread() == Tread.Slick
            || mStints[1].tyre.GetTread() == Tread.Slick)
            return;
        if (SimRandomUtility.GetRandom01() >= 0.7f) return;

        var pitStopLap = laps / 2 + 1 + TeamWeatherHabits.GetForCar(mVehicle).Patience;
        if (pitStopLap >= mStints[0].lapToPitOn || GetLapsUntilTreadChange(pitStopLap, mStints[1].tyre) <= 3) return;
        if (mStints[1].lapToPitOn != kLapNeverReached) mStints[1].lapToPitOn += pitStopLap - mStints[0].lapToPitOn;
        mStints[0].lapToPitOn = pitStopLap;
    }

    private void AvoidStopOnSecondToLastLap(int laps)
    {
        for (var i = 0; i < mStints.Count; i++)
        {
            if (laps - mStints[i].lapToPitOn != 1) continue;
            if (i > 0 && mStints[i].lapToPitOn - mStints[i - 1].lapToPitOn < 3) continue;
            mStints[i].lapToPitOn--;
        }
    }

    // Every stint is at least one lap long, otherwise tyres that don't last a lap would make the plan endless.
    private int GetStintLapCount(int lap, TyreSet tyre) =>
        Math.Max(Math.Min(GetLapsUntilTreadChange(lap, tyre), GetLapsUntilTyreCliff(0, tyre)), 1);

    private static int AddLaps(int lap, int laps) => laps >= kLapNeverReached - lap ? kLapNeverReached : lap + laps;

    private int GetLapsUntilCliffOfNewTyres(TyreOption option) => GetLapsUntilTyreCliff(0, CreateNewTyreSet(option));

    private TyreSet CreateNewTyreSet(TyreOption option) => mVehicle.strategy.GetNewTyre(option, mVehicle.driver);

    private Stint? GetStint(int index) => index >= 0 && index < mStints.Count ? mStints[index] : null;

    private bool IsWrongTreadForWater(Tread tread, float water) => tread switch
    {
        Tread.Slick => water > mTyreDesignData.slickTreadSurfaceWaterRangeCurvePoint3,
        Tread.LightTread => water > mTyreDesignData.lightTreadSurfaceWaterRangeCurvePoint3
            || water < mTyreDesignData.lightTreadSurfaceWaterRangeCurvePoint2,
        _ => water < mTyreDesignData.heavyTreadSurfaceWaterRangeCurvePoint2,
    };
}

/*
 * Stores a driver's skills within a common range and keeps the 0-to-1 share of each in a field of
 * its own. SimStat does the clamping and conversion for one skill, and DriverStats owns one
 * SimStat per Type. Its methods that change a SimStat call Refresh afterwards to update the
 * matching field. A new method that skips this step would leave the properties showing the old
 * value.
 */
namespace VLTShared;

/// <summary>
/// A driver's skills. Each is also stored as a share of its range, because every step reads it in that form.
/// </summary>
public class DriverStats
{
    public enum Type
    {
        Overall,
        Overtaking,
        Defending,
        Qualifying,
        Race,
        Smoothness,
        Starts,
        Count,
    }

    /// <summary>
    /// Relies on Count being the last entry of Type. A new skill goes above it and needs a field
    /// and a case in Refresh.
    /// </summary>
    public const int statCount = (int)Type.Count;

    private readonly SimStat[] mStats = new SimStat[statCount];
    private float mOverall01, mOvertaking01, mDefending01, mQualifying01, mRace01, mSmoothness01, mStarts01;

    /// <summary>
    /// Copies the range into each SimStat, so the design data has to be in place before a driver is
    /// created, and later changes to it don't reach existing drivers.
    /// </summary>
    public DriverStats()
    {
        var range = DesignData.instance.driverStatsData;
        for (var i = 0; i < statCount; i++) mStats[i] = new SimStat(range.minStat, range.maxStat);
    }

    public float overall => mOverall01;
    public float overtaking => mOvertaking01;
    public float defending => mDefending01;
    public float qualifying => mQualifying01;
    public float race => mRace01;
    public float smoothness => mSmoothness01;
    public float starts => mStarts01;

    /// <summary>
    /// Reads the current track's bonuses, so the track data must be set before. A bonus is added
    /// before clamping and can't lift a skill above the range: with a maximum of 100, 97 + 5 is
    /// stored as 100.
    /// </summary>
    public void SetStats(TeamRaceStats.DriverRaceStats inDriverStatsEntry)
    {
        var track = DesignData.instance.trackLayoutDesignData.TrackData;
        SetStat(Type.Overall, inDriverStatsEntry.OR);
        SetStat(Type.Overtaking, inDriverStatsEntry.OV + track.driverOvertakingStatBonus);
        SetStat(Type.Defending, inDriverStatsEntry.DF + track.driverDefendingStatBonus);
        SetStat(Type.Qualifying, inDriverStatsEntry.QL);
        SetStat(Type.Race, inDriverStatsEntry.SP);
        SetStat(Type.Smoothness, inDriverStatsEntry.SM);
        SetStat(Type.Starts, inDriverStatsEntry.RS + track.driverRaceStartStatBonus);
    }

    public void SetStat(Type inType, float inValue)
    {
        mStats[(int)inType].SetStat(inValue);
        Refresh(inType);
    }

    /// <summary>
    /// Turns a share back into a value of the range: with a range of 50 to 100, 0.5 is stored as 50
    /// + 50 * 0.5 = 75.
    /// </summary>
    public void SetStat01(int inIndex, float inValue)
    {
        var stat = mStats[inIndex];
        stat.SetStat(stat.GetMin() + stat.GetRange() * inValue);
        Refresh((Type)inIndex);
    }

    public float GetStat01(Type inType) => mStats[(int)inType].GetValue01();

    /// <summary>
    /// Modifiers add up over several calls and leave the base value alone, so ResetStatModifiers
    /// can restore it.
    /// </summary>
    public void AddStatTraitModifier(Type inStat, float inModifier)
    {
        mStats[(int)inStat].AddModifier(inModifier);
        Refresh(inStat);
    }

    public void ResetStatModifiers()
    {
        for (var i = 0; i < statCount; i++)
        {
            mStats[i].SetModifier(0);
            Refresh((Type)i);
        }
    }

    /// <summary>
    /// Weighs all skills equally, Overall included, and counts the current modifiers.
    /// </summary>
    public float GetAverageRating()
    {
        var sum = 0f;
        foreach (var stat in mStats) sum += stat.GetValue01();
        return sum / statCount;
    }

    private void Refresh(Type type)
    {
        var value = mStats[(int)type].GetValue01();
        switch (type)
        {
            case Type.Overall:
                mOverall01 = value;
                break;
            case Type.Overtaking:
                mOvertaking01 = value;
                break;
            case Type.Defending:
                mDefending01 = value;
                break;
            case Type.Qualifying:
                mQualifying01 = value;
                break;
            case Type.Race:
                mRace01 = value;
                break;
            case Type.Smoothness:
                mSmoothness01 = value;
                break;
            case Type.Starts:
                mStarts01 = value;
                break;
        }
    }
}

/// <summary>A value within a fixed range, with a temporary modifier.</summary>
public class SimStat(int min, int max)
{
    private float mStat, mModifier;
    private readonly int mMinStat = min, mMaxStat = max;

    public SimStat Clone() => (SimStat)MemberwiseClone();

    public void SetStat(float inStat)
    {
        mStat = SimMathf.Clamp(inStat, mMinStat, mMaxStat);
        // Written as a negated range check because each comparison with NaN is false: a NaN that
        // gets through the clamping is reported here, where a plain test for too low or too high
        // would miss it.
        if (!(mStat >= mMinStat && mStat <= mMaxStat))
        {
            Debug.LogErrorFormat(
                "Tried to set stat to {0} when the min ={1}, and max ={2}", inStat, mMinStat, mMaxStat);
        }
    }

    public void SetModifier(float inValue) => mModifier = inValue;

    public void AddModifier(float inValue) => mModifier += inValue;

    public float GetValue() => SimMathf.Clamp(mStat + mModifier, mMinStat, mMaxStat);

    /// <summary>
    /// The modifier is added before the conversion: in a range of 50 to 100, 70 with a modifier of
    /// 10 gives 30 / 50 = 0.6. The maximum must be above the minimum, or this divides by zero.
    /// </summary>
    public float GetValue01() => SimMathf.Clamp01((mStat + mModifier - mMinStat) / (mMaxStat - mMinStat));

    public int GetMin() => mMinStat;

    public int GetMax() => mMaxStat;

    public int GetRange() => mMaxStat - mMinStat;
}

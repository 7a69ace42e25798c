/*
 * Holds a car's reliability, tyre wear and fuel efficiency for a race. The constructor takes the
 * figures of the team's first or second car and stores them through SetStat, and GetStat reads
 * them back by the same enum.
 */
namespace VLTShared;

/// <summary>A car's permanent stats, each from 0 to 1.</summary>
public class Car
{
    public enum Stat
    {
        Reliability,
        TyreWearEfficiency,
        FuelEfficiency,
    }

    private readonly Team mTeam;
    private float mReliability, mTyreWearEfficiency, mFuelEfficiency;

    public Car(Team team, int carID)
    {
        mTeam = team;
        // An ID other than Team.firstCar selects the second car's figures, without an error.
        var stats = carID == Team.firstCar ? team.car1Stats : team.car2Stats;

        // REL and FE count in hundredths: 85 becomes 0.85, and 120 is cut to 1. Tyre wear comes
        // from the shared chassis data instead, so both cars get the same value.
        SetStat(Stat.Reliability, SimMathf.Clamp01(stats.REL / 100f));
        Debug.Log($"Set Team {team.playfabID}, car {carID}, reliability to be {stats.REL}");
        SetStat(Stat.TyreWearEfficiency, DesignData.instance.carChassis.chassisTyreWearStat);
        SetStat(Stat.FuelEfficiency, SimMathf.Clamp01(stats.FE / 100f));
        Debug.Log($"Set Team {team.playfabID}, car {carID}, Fuel efficiency to be {stats.FE}");
    }

    public Team team => mTeam;

    public void SetStat(Stat inStat, float inValue)
    {
        switch (inStat)
        {
            case Stat.Reliability:
                mReliability = inValue;
                break;
            case Stat.TyreWearEfficiency:
                mTyreWearEfficiency = inValue;
                break;
            case Stat.FuelEfficiency:
                mFuelEfficiency = inValue;
                break;
        }
    }

    public float GetStat(Stat inStat) => inStat switch
    {
        Stat.Reliability => mReliability,
        Stat.TyreWearEfficiency => mTyreWearEfficiency,
        Stat.FuelEfficiency => mFuelEfficiency,
        _ => 0,
    };
}

using Compound = VLTShared.TyreSet.Compound;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace VLTShared;

/// <summary>Converts a team's tyre choice to a compound, on a circuit that offers up to three dry compounds.</summary>
/// <param name="DryCompoundCount">How many dry compounds are offered. If two, they are the first and the third.</param>
public readonly record struct OfferedTyreCompounds(
    Compound First,
    Compound Second,
    Compound Third,
    int DryCompoundCount)
{
    public static OfferedTyreCompounds GetForCurrentCircuit(int dryCompoundCount)
    {
        var compoundOptions = DesignData.instance.trackLayoutDesignData.TrackData.trackTyreCompoundOptions;
        return new((Compound)compoundOptions.firstTyreOption, (Compound)compoundOptions.secondTyreOption,
            (Compound)compoundOptions.thirdTyreOption, dryCompoundCount);
    }

    public Compound this[TyreOption option] => option switch
    {
        TyreOption.Second => DryCompoundCount == 2 ? Third : Second,
        TyreOption.Third => Third,
        TyreOption.Intermediates => Compound.Intermediate,
        TyreOption.Wets => Compound.Wet,
        _ => First,
    };

    public TyreOption FindTyreOptionWithCompound(Compound compound) => compound switch
    {
        Compound.Intermediate => TyreOption.Intermediates,
        Compound.Wet => TyreOption.Wets,
        _ when compound == First => TyreOption.First,
        _ when compound == Second => TyreOption.Second,
        _ when compound == Third => TyreOption.Third,
        _ => TyreOption.First,
    };
}

using Compound = VLTShared.TyreSet.Compound;
using TyreOption = VLTShared.SessionStrategy.TyreOption;

namespace VLTShared;

/// <summary>Converts a team's tyre choice to a compound, on a circuit that offers up to three dry compounds.</summary>
/// <param name="Offered">How many dry compounds are offered. If two, they are the first and the third.</param>
public readonly record struct TyreChoice(Compound First, Compound Second, Compound Third, int Offered)
{
    public static TyreChoice Here(int offered)
    {
        var offer = DesignData.instance.trackLayoutDesignData.TrackData.trackTyreCompoundOptions;
        return new((Compound)offer.firstTyreOption, (Compound)offer.secondTyreOption, (Compound)offer.thirdTyreOption, offered);
    }

    public Compound this[TyreOption option] => option switch
    {
        TyreOption.Second => Offered == 2 ? Third : Second,
        TyreOption.Third => Third,
        TyreOption.Intermediates => Compound.Intermediate,
        TyreOption.Wets => Compound.Wet,
        _ => First,
    };

    public TyreOption OptionOf(Compound compound) => compound switch
    {
        Compound.Intermediate => TyreOption.Intermediates,
        Compound.Wet => TyreOption.Wets,
        _ when compound == First => TyreOption.First,
        _ when compound == Second => TyreOption.Second,
        _ when compound == Third => TyreOption.Third,
        _ => TyreOption.First,
    };
}

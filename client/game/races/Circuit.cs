/*
 * Describes circuits and keeps the loaded catalogue of them. Circuit adds typed and renamed views
 * to the raw values of CircuitEntry, and works out texts and further tyre compounds from them.
 * CircuitManager gets its data in OnAssetBundlesLoaded, which has to run before anything reads the
 * list properties. The two lookup methods can be called earlier and then return null.
 */
using Career;

/// <summary>A circuit, in one of its layouts.</summary>
public class Circuit : CircuitEntry, ICircuitValuesForTexts
{
    /// <summary>
    /// Two sets of names for the same numbers: A = 0 restarts the count, so TrackC and C are both
    /// 2. Layout holds such a number.
    /// </summary>
    public enum TrackLayout { TrackA, TrackB, TrackC, TrackD, TrackE, TrackF, A = 0, B, C, D, E, F }

    /// <summary>
    /// The cast doesn't check the number, so T1, T2 and T3 have to follow the numbering of
    /// Compound.
    /// </summary>
    public Compound firstTyreOption => (Compound)T1;
    public Compound secondTyreOption => (Compound)T2;
    public Compound thirdTyreOption => (Compound)T3;

    // The additional tyre compounds of this circuit, besides the usual three. Traits unlock them.

    public Compound fourthTyreOption => (ECircuit)CircuitEnum switch
    {
        ECircuit.Ardennes => Compound.SuperSoft,
        ECircuit.Vancouver or ECircuit.Guildford => Compound.HyperSoft,
        _ => Compound.SuperHard,
    };

    /// <summary>
    /// The fourth to seventh options hand out the same four compounds in an order that depends on
    /// the circuit. Ardennes gets SuperSoft, HyperSoft, UltraSoft, SuperHard. Whoever changes one
    /// option must change another to match, or a compound appears twice.
    /// </summary>
    public Compound fifthTyreOption => (ECircuit)CircuitEnum switch
    {
        ECircuit.Ardennes => Compound.HyperSoft,
        ECircuit.Vancouver or ECircuit.Guildford => Compound.UltraSoft,
        _ => Compound.SuperSoft,
    };

    public Compound sixthTyreOption => (ECircuit)CircuitEnum is ECircuit.Vancouver or ECircuit.Guildford
        ? Compound.SuperSoft
        : Compound.UltraSoft;

    public Compound seventhTyreOption =>
        (ECircuit)CircuitEnum is ECircuit.Ardennes or ECircuit.Vancouver or ECircuit.Guildford
            ? Compound.SuperHard
            : Compound.HyperSoft;

    public string trackImage => Image;
    public string trackOutline => Outline;
    public string scene => Scene;
    public string traitID => Trait;
    public string bioID => Bio;
    public string tipID => Tip;
    public bool pwfTrackSelectable => PWFSelectable;

    string ICircuitValuesForTexts.Name => Name;
    Enum ICircuitValuesForTexts.CircuitEnum => (ECircuit)CircuitEnum;
    string IGenderedWord.GenderTableKey => Name;

    /// <summary>
    /// Copies all data from another circuit, except its reference lap time and whether players can choose that circuit.
    /// </summary>
    public void Copy(Circuit circuit)
    {
        // The properties are copied one by one, so a new one in CircuitEntry has to be added here
        // too. Otherwise the target keeps its old value.
        ID = circuit.ID;
        Name = circuit.Name;
        Country = circuit.Country;
        CircuitEnum = circuit.CircuitEnum;
        Layout = circuit.Layout;
        Length = circuit.Length;
        NumCorners = circuit.NumCorners;
        T1 = circuit.T1;
        T2 = circuit.T2;
        T3 = circuit.T3;
        Climate = circuit.Climate;
        RainChance = circuit.RainChance;
        Image = circuit.Image;
        Outline = circuit.Outline;
        Scene = circuit.Scene;
        Trait = circuit.Trait;
        Bio = circuit.Bio;
        Tip = circuit.Tip;
    }

    public string GetLocationName() => Localisation.Localise(Name);
    public void GetLocationName(System.Text.StringBuilder builder) => builder.Append(GetLocationName());
    /// <summary>
    /// Layout 2 gives "C". The range check keeps the index within the six letters; 0 and numbers
    /// outside the range give "A".
    /// </summary>
    public string GetTrackVariation() => Layout is >= 1 and <= 5 ? "ABCDEF"[Layout].ToString() : "A";
}

/// <summary>The catalogue of circuits.</summary>
public sealed class CircuitManager
{
    /// <summary>The content of the asset "CircuitData", with the client's own class for circuits.</summary>
    public class CircuitDataAsset
    {
        public List<Circuit> Circuits = [];
        public List<PWFLayout> PWFLayoutsDictionary = [];
        public List<CircuitDataListAdapter> PWFCircuits = [];
    }

    private CircuitDataAsset? mCircuitData;

    public void OnAssetBundlesLoaded() =>
        mCircuitData =
            BalanceDataManager.LoadBalanceData<CircuitDataAsset>("CircuitData", AssetBundleNames.CIRCUIT_DATA);

    /// <summary>
    /// Null if the catalogue isn't loaded yet or has no such ID.
    /// </summary>
    public Circuit? GetCircuitByID(int circuitID) => mCircuitData?.Circuits.Find(circuit => circuit.ID == circuitID);

    /// <summary>
    /// Despite its name, inName is a number, which is compared with CircuitEnum.
    /// </summary>
    public Circuit? GetCircuitByLocationNameLayout(int inName, int inLayout) =>
        mCircuitData?.Circuits.Find(circuit => circuit.CircuitEnum == inName && circuit.Layout == inLayout);

    public int circuitCount => circuits.Count;
    /// <summary>
    /// This is the catalogue's own list, so changes to it affect every later lookup. Unlike the
    /// lookups, it throws if the catalogue isn't loaded.
    /// </summary>
    public List<Circuit> circuits => mCircuitData!.Circuits;
    public List<PWFLayout> pwfLayoutsDictionary => mCircuitData!.PWFLayoutsDictionary;
    public List<CircuitDataListAdapter> pwfCircuits => mCircuitData!.PWFCircuits;
}

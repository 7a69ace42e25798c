/// <summary>What the game shows of an engine mode.</summary>
/// <param name="Name">The text key of the mode's name. All texts here are keys.</param>
/// <param name="Icon">The name of a drawing in <c>content/ui/icons.txt</c>.</param>
public sealed record EngineModeLook(
    EngineMode Mode,
    string Colour,
    string Icon,
    string Name,
    string Info,
    string Power,
    string FuelBurn,
    string CarWear)
{
    /// <summary>All engine modes in the order of their buttons, from the most careful to the hardest.</summary>
    public static readonly EngineModeLook[] InButtonOrder =
    [
        new(EngineMode.EcoMode, "7FE08A", "smooth", Texts.EngineEco, Texts.EngineEcoInfo,
            Power: Texts.VeryLow, FuelBurn: Texts.VeryLow, CarWear: Texts.VeryHigh),
        new(EngineMode.SuperCharge, "2FB9E8", "mode-supercharge", Texts.EngineSuperCharge, Texts.EngineSuperChargeInfo,
            Power: Texts.VeryLow, FuelBurn: Texts.Medium, CarWear: Texts.High),
        new(EngineMode.SuperLow, "6FC7A0", "mode-superlow", Texts.EngineSuperLow, Texts.EngineSuperLowInfo,
            Power: Texts.VeryLow, FuelBurn: Texts.VeryLow, CarWear: Texts.None),
        new(EngineMode.ERSDiverterLow, "C9B46A", "mode-diverterlow", Texts.EngineHybridSave, Texts.EngineHybridSaveInfo,
            Power: Texts.VeryLow, FuelBurn: Texts.VeryLow, CarWear: Texts.VeryLow),
        new(EngineMode.Low, "9BD36A", "mode-low", Texts.Low, Texts.EngineLowInfo,
            Power: Texts.Low, FuelBurn: Texts.Low, CarWear: Texts.None),
        new(EngineMode.Durable, "6CB6FF", "mode-durable", Texts.EngineDurable, Texts.EngineDurableInfo,
            Power: Texts.Medium, FuelBurn: Texts.Medium, CarWear: Texts.None),
        new(EngineMode.Charge, "54D6D0", "mode-charge", Texts.EngineCharge, Texts.EngineChargeInfo,
            Power: Texts.Low, FuelBurn: Texts.Medium, CarWear: Texts.Medium),
        new(EngineMode.Medium, "FFC95A", "mode-medium", Texts.Medium, Texts.EngineMediumInfo,
            Power: Texts.Medium, FuelBurn: Texts.Medium, CarWear: Texts.Low),
        new(EngineMode.High, "FF9A4D", "mode-high", Texts.EngineHigh, Texts.EngineHighInfo,
            Power: Texts.High, FuelBurn: Texts.Medium, CarWear: Texts.Medium),
        new(EngineMode.SuperDurable, "4F8DF0", "mode-superdurable", Texts.EngineSuperDurable,
            Texts.EngineSuperDurableInfo, Power: Texts.High, FuelBurn: Texts.Medium, CarWear: Texts.VeryHigh),
        new(EngineMode.DurableOvertake, "B48CFF", "mode-durableovertake", Texts.EngineDurableOvertake,
            Texts.EngineDurableOvertakeInfo, Power: Texts.High, FuelBurn: Texts.High, CarWear: Texts.VeryLow),
        new(EngineMode.Overtake, "FF6A5A", "mode-overtake", Texts.EngineOvertake, Texts.EngineOvertakeInfo,
            Power: Texts.High, FuelBurn: Texts.High, CarWear: Texts.High),
        new(EngineMode.ERSDiverter, "F2D16B", "mode-diverter", Texts.EngineHybridBoost, Texts.EngineHybridBoostInfo,
            Power: Texts.VeryHigh, FuelBurn: Texts.VeryHigh, CarWear: Texts.Medium),
        new(EngineMode.SuperOvertake, "FF3F6E", "mode-superovertake", Texts.EngineSuperOvertake,
            Texts.EngineSuperOvertakeInfo, Power: Texts.VeryHigh, FuelBurn: Texts.VeryHigh, CarWear: Texts.VeryHigh),
        new(EngineMode.Overcharge, "C77BFF", "mode-overcharge", Texts.EngineOvercharge, Texts.EngineOverchargeInfo,
            Power: Texts.VeryHigh, FuelBurn: Texts.VeryHigh, CarWear: Texts.VeryHigh),
    ];

    /// <summary>
    /// Must stay below InButtonOrder: static fields are initialised in the order of the text, so
    /// further up it would read a null array and the type would fail to load. ToDictionary throws
    /// if two entries have the same mode, so each mode may be listed only once. The dictionary
    /// holds the same objects as the array, so Find(EngineMode.Low) returns the fifth button's
    /// entry. It is filled just once, and a mode added to the enum without an entry above makes
    /// Find return null, which callers have to handle.
    /// </summary>
    private static readonly Dictionary<EngineMode, EngineModeLook> ByMode =
        InButtonOrder.ToDictionary(look => look.Mode);

    /// <summary>The look of an engine mode; null for an invalid one.</summary>
    public static EngineModeLook? Find(EngineMode mode) => ByMode.GetValueOrDefault(mode);
}

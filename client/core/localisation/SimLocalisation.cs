/// <summary>The texts of driving styles and engine modes, which the simulation knows only as numbers.</summary>
public static class SimLocalisation
{
    private readonly record struct EngineModeTexts(
        string Name,
        string Info,
        string Power = "",
        string FuelBurn = "",
        string CarWear = "");

    private static readonly Dictionary<EngineMode, EngineModeTexts> Modes = new()
    {
        [EngineMode.SuperOvertake] = new(Texts.EngineSuperOvertake, Texts.EngineSuperOvertakeInfo, Texts.VeryHigh,
            Texts.VeryHigh, Texts.VeryHigh),
        [EngineMode.Overtake] = new(Texts.EngineOvertake, Texts.EngineOvertakeInfo, Texts.High, Texts.High, Texts.High),
        [EngineMode.Medium] = new(Texts.Medium, Texts.EngineMediumInfo, Texts.Medium, Texts.Medium, Texts.Low),
        [EngineMode.Low] = new(Texts.Low, Texts.EngineLowInfo, Texts.Low, Texts.Low, Texts.None),
        [EngineMode.SuperLow] = new(Texts.EngineSuperLow, Texts.EngineSuperLowInfo, Texts.VeryLow, Texts.VeryLow,
            Texts.None),
        [EngineMode.High] = new(Texts.EngineHigh, Texts.EngineHighInfo, Texts.High, Texts.Medium, Texts.Medium),
        [EngineMode.Durable] =
            new(Texts.EngineDurable, Texts.EngineDurableInfo, Texts.Medium, Texts.Medium, Texts.None),
        [EngineMode.SuperDurable] = new(Texts.EngineSuperDurable, Texts.EngineSuperDurableInfo, Texts.High,
            Texts.Medium, Texts.VeryHigh),
        [EngineMode.Overcharge] = new(Texts.EngineOvercharge, Texts.EngineOverchargeInfo, Texts.VeryHigh,
            Texts.VeryHigh, Texts.VeryHigh),
        [EngineMode.EcoMode] = new(Texts.EngineEco, Texts.EngineEcoInfo, Texts.VeryLow, Texts.VeryLow, Texts.VeryHigh),
        [EngineMode.Charge] = new(Texts.EngineCharge, Texts.EngineChargeInfo, Texts.Low, Texts.Medium, Texts.Medium),
        [EngineMode.SuperCharge] = new(Texts.EngineSuperCharge, Texts.EngineSuperChargeInfo, Texts.VeryLow,
            Texts.Medium, Texts.High),
        [EngineMode.DurableOvertake] = new(Texts.EngineDurableOvertake, Texts.EngineDurableOvertakeInfo, Texts.High,
            Texts.High, Texts.VeryLow),
        [EngineMode.ERSDiverter] = new(Texts.EngineHybridBoost, Texts.EngineHybridBoostInfo, Texts.VeryHigh,
            Texts.VeryHigh, Texts.Medium),
        [EngineMode.ERSDiverterLow] = new(Texts.EngineHybridSave, Texts.EngineHybridSaveInfo, Texts.VeryLow,
            Texts.VeryLow, Texts.VeryLow),
        [EngineMode.Count] = new(Texts.EngineModeSlotEmpty, Texts.EngineModeSlotEmptyInfo),
    };

    private static readonly string[] LowToHighTextKeys =
        [Texts.VeryLow, Texts.Low, Texts.Medium, Texts.High, Texts.VeryHigh];

    public static string GetHighOrLowTextKey(int level) =>
        LowToHighTextKeys[Math.Clamp(level, 0, LowToHighTextKeys.Length - 1)];

    public static string GetDrivingStyleID(DrivingStyle style) => style switch
    {
        DrivingStyle.Attack or DrivingStyle.SuperAttack => Texts.StyleAttack,
        DrivingStyle.Neutral => Texts.StyleNeutral,
        DrivingStyle.Conserve => Texts.StyleConserve,
        DrivingStyle.SuperConserve => Texts.StyleSuperConserve,
        _ => Unknown(style),
    };

    public static string GetEningeModeID(EngineMode mode) => FindTextKey(mode, static texts => texts.Name);
    public static string GetEningeModeDescriptionID(EngineMode mode) => FindTextKey(mode, static texts => texts.Info);
    public static string GetEningeModePowerID(EngineMode mode) => FindTextKey(mode, static texts => texts.Power);
    public static string GetEningeModeFuelBurnID(EngineMode mode) => FindTextKey(mode, static texts => texts.FuelBurn);
    public static string GetEningeModeCarWearID(EngineMode mode) => FindTextKey(mode, static texts => texts.CarWear);

    private static string FindTextKey(EngineMode mode, Func<EngineModeTexts, string> selectTextKey) =>
        Modes.TryGetValue(mode, out var texts) && selectTextKey(texts) is { Length: > 0 } key ? key : Unknown(mode);

    /// <summary>The text for an unknown value. It isn't a text key, so labels show it unchanged.</summary>
    private static string Unknown(Enum value) => $"{value}_UnLoc";
}

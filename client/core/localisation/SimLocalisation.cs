/// <summary>The texts of driving styles and engine modes, which the simulation knows only as numbers.</summary>
public static class SimLocalisation
{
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

    public static string GetEningeModeID(EngineMode mode) =>
        mode == EngineMode.Count ? Texts.EngineModeSlotEmpty : EngineModeLook.Find(mode)?.Name ?? Unknown(mode);

    public static string GetEningeModeDescriptionID(EngineMode mode) =>
        mode == EngineMode.Count ? Texts.EngineModeSlotEmptyInfo : EngineModeLook.Find(mode)?.Info ?? Unknown(mode);

    public static string GetEningeModePowerID(EngineMode mode) => EngineModeLook.Find(mode)?.Power ?? Unknown(mode);

    public static string GetEningeModeFuelBurnID(EngineMode mode) =>
        EngineModeLook.Find(mode)?.FuelBurn ?? Unknown(mode);

    public static string GetEningeModeCarWearID(EngineMode mode) => EngineModeLook.Find(mode)?.CarWear ?? Unknown(mode);

    /// <summary>The text for an unknown value. It isn't a text key, so labels show it unchanged.</summary>
    private static string Unknown(Enum value) => $"{value}_UnLoc";
}

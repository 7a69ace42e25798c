using SkiaSharp;

/// <summary>The icon of an engine mode, the same on every page.</summary>
public class UIEngineModeIcon : UIElement
{
    public Icon engineModeIcon;

    protected override void Layout(UIBuilder ui) => ui.Icon(out engineModeIcon, "engine", 24).Fill();

    public static string GetIconName(EngineMode mode) => EngineModeLook.Find(mode)?.Icon ?? "mode-empty";

    public void SetupIcon(ICarView vehicle) => SetupIconSmallHUD(vehicle.EngineMode);

    /// <summary>Shows the mode's icon in its colour. Does nothing for <c>Count</c>, which isn't a mode.</summary>
    public void SetupIconSmallHUD(EngineMode mode)
    {
        if (mode < EngineMode.Count)
        {
            engineModeIcon.Name = GetIconName(mode);
            engineModeIcon.Color = UIColors.instance.GetEngineModeColor(mode);
        }
    }

    public void SetupIconSmallFrontEnd(EngineMode mode) => SetupIconSmallFrontEnd(engineModeIcon, mode);

    /// <summary>
    /// Shows the large icon of an engine mode. Modes that charge the battery share an icon, and differ only in colour.
    /// </summary>
    public static void SetupIconLarge(Icon engineModeIcon, EngineMode mode)
    {
        engineModeIcon.Name =
            GetIconName(mode is EngineMode.SuperCharge or EngineMode.Overcharge ? EngineMode.Charge : mode);
        engineModeIcon.Color = UIColors.instance.GetEngineModeColor(mode);
    }

    /// <summary>
    /// Shows the small icon of an engine mode for the menus.
    /// <c>Count</c> shows the icon for an engine without any mode.
    /// </summary>
    public static void SetupIconSmallFrontEnd(Icon engineModeIcon, EngineMode mode)
    {
        if (mode is >= 0 and <= EngineMode.Count) engineModeIcon.Name = GetIconName(mode);
    }
}

/// <summary>The icon of a driving style, the same on every page.</summary>
public class UIDrivingStyleIcon : UIElement
{
    public Icon drivingStyleIcon;

    protected override void Layout(UIBuilder ui) => ui.Icon(out drivingStyleIcon, "neutral", 24).Fill();

    public void SetupIcon(ICarView vehicle) => SetupIcon(vehicle.DrivingStyle);

    public void SetupIcon(DrivingStyle style)
    {
        SetupIcon(drivingStyleIcon, style);
        drivingStyleIcon.Color = GetModeColor(style);
    }

    public static void SetupIcon(Icon drivingStyleIcon, DrivingStyle style) => drivingStyleIcon.Name = style switch
    {
        DrivingStyle.Attack => "attack",
        DrivingStyle.SuperAttack => "superattack",
        DrivingStyle.Neutral => "neutral",
        DrivingStyle.Conserve => "conserve",
        DrivingStyle.SuperConserve => "superconserve",
        _ => drivingStyleIcon.Name,
    };

    public static SKColor GetModeColor(DrivingStyle style) =>
        style is >= DrivingStyle.Attack and <= DrivingStyle.SuperConserve
            ? UIColors.instance.GetDrivingStyleColor(style)
            : SKColors.White;
}

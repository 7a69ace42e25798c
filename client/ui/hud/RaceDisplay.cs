using SkiaSharp;
using VLTShared;

/// <summary>What all parts of the race's display share.</summary>
public static class RaceDisplay
{
    /// <summary>The race that is shown when there is no running game around it.</summary>
    public static IRaceView? Shown
    {
        get => Services.Current.ShownRace;
        set => Services.Current.ShownRace = value;
    }

    public static IRaceView? Race => Shown ?? (Game.IsActive() && Game.instance.sessionManager.isSessionActive ? Game.instance.sessionManager.view : null);

    public static IEnumerable<ICarView> PlayersCars(this IRaceView race) => race.Cars.Where(car => car.IsPlayers).OrderBy(car => car.CarOfTeam);

    public static bool IsTutorial => Game.IsActive() && Game.instance.tutorialManager.isInFirstCoreLoop;

    /// <summary>For who races with points, money or the honour at stake.</summary>
    public static GameModes Mode => Shown != null ? GameModes.Championship : MultiplayerClient.instance.data.mGameMode;

    public static SKColor ConditionInk(float condition, bool onTeamColour = false)
    {
        var colours = onTeamColour ? UIColors.instance.playerTyreConditionColors : UIColors.instance.tyreConditionColors;
        return colours[condition > .2f ? 0 : condition > .1f ? 1 : 2];
    }

    /// <summary>"Leader", the gap with one place behind the point, or laps behind.</summary>
    public static string Gap(ICarView car)
    {
        if (car.Position == 1) return Localisation.Localise(Texts.Leader);
        if (car.LapsBehindLeader == 1) return Localisation.Localise(Texts.OneLapBehind);
        if (car.LapsBehindLeader > 1)
        {
            StringVariableParser.intValue1 = car.LapsBehindLeader;
            return Localisation.Localise(Texts.LapCount);
        }
        return car.GapToLeader == 0 ? "-" : GameUtility.GetGapTimeText(car.GapToLeader, true);
    }

    /// <summary>Two places behind the point, always with a sign; what rounds to nothing has none.</summary>
    public static string Signed(float laps)
    {
        var text = laps switch
        {
            <= -.01f => laps.ToString("0.00", Localisation.numberFormatter),
            < 0 => "0.00",
            _ => laps.ToString("+0.00", Localisation.numberFormatter),
        };
        return Localisation.GetLapTimeFormatting(true).Contains(',') ? text.Replace('.', ',') : text;
    }

    public static string StyleIcon(DrivingStyle style) => style switch
    {
        DrivingStyle.Attack or DrivingStyle.SuperAttack => "attack",
        DrivingStyle.Neutral => "neutral",
        _ => "conserve",
    };

    public static SKColor StyleColour(DrivingStyle style) => UIColors.instance.drivingStyleColors[(int)style];
    public static SKColor EngineColour(EngineMode mode) => UIColors.instance.engineModeColors[(int)mode];
}

public sealed partial class Services
{
    public IRaceView? ShownRace { get; set; }
}

/// <summary>Gives texts and conditions the values of the running career and of the current race.</summary>
public sealed class LiveGameValuesForTexts : GameValuesForTexts
{
    private sealed record NamedChampionship(string Name) : IChampionshipValuesForTexts;

    /// <summary>
    /// Holds no data and reads the name and team on each access, so the one shared instance stays
    /// current when the player or career changes.
    /// </summary>
    private sealed class CurrentPlayer : IPlayerValuesForTexts
    {
        public string name => MultiplayerClient.instance.data.mPlayerName;
        public ITeamValuesForTexts? team => ActiveGame?.player?.team;
    }

    private static readonly CurrentPlayer CurrentPlayerValues = new();

    private static Game? ActiveGame => Game.IsActive() ? Game.instance : null;
    /// <summary>
    /// A session counts only once its standings have an entry. Until then the race values below
    /// fall back to samples, so Standings isn't empty just because a race is still loading.
    /// </summary>
    private static SessionManager? Session =>
        ActiveGame?.sessionManager is { mStandings.Count: > 0 } session ? session : null;

    public override IPlayerValuesForTexts? Player => ActiveGame == null ? base.Player : CurrentPlayerValues;
    /// <summary>
    /// In an active game a missing team gives null, not the sample team, so no invented name
    /// appears in a career. SeriesID and Championship do fall back.
    /// </summary>
    public override ITeamValuesForTexts? Team => ActiveGame == null ? base.Team : ActiveGame.player?.team;
    /// <summary>
    /// There are three cases: the sample without a game, a new wrapper on each read if there is an
    /// engineer, and otherwise null.
    /// </summary>
    public override IPerson? Engineer => ActiveGame == null ? base.Engineer
        : ActiveGame.headquarters?.engineerManager.engineer is { } engineer ? new TeamEngineer(engineer)
        : null;
    public override int SeriesID => ActiveGame?.player?.playerChampionshipData?.currentSeriesID ?? base.SeriesID;

    public override IChampionshipValuesForTexts? Championship =>
        ActiveGame?.player?.playerChampionshipData?.currentChampionship is { } championship
            ? new NamedChampionship(Localisation.Localise(championship.Name))
            : base.Championship;

    /// <summary>
    /// Doesn't go through Session, so the circuit is known even before the standings are filled.
    /// </summary>
    public override ICircuitValuesForTexts? Circuit =>
        ActiveGame?.sessionManager?.mEventDetails?.circuit ?? base.Circuit;
    /// <summary>
    /// Builds a new list on each read, in the order of mStandings. Keep the result in a local
    /// variable if you need several entries from the same moment.
    /// </summary>
    public override IReadOnlyList<IPerson> Standings =>
        Session is { } session ? [.. session.mStandings.Select(car => car.driver)] : base.Standings;

    /// <summary>
    /// In a race, the driver who drives this car now. Otherwise, the driver whose contract is for this car.
    /// </summary>
    public override IPerson? PlayerDriver(int car) => ActiveGame == null ? base.PlayerDriver(car)
        : Session != null ? ActiveGame.vehicleManager.GetPlayerVehicles().ElementAtOrDefault(car)?.driver
        : ActiveGame.player?.team?.GetCar(car)?.driver;

    public override int SponsorTargetPlace => Session?.target.position ?? base.SponsorTargetPlace;
    public override int CurrentLap => Session?.mLap ?? base.CurrentLap;
    public override int LapsRemaining => Session?.GetLapsRemaining() ?? base.LapsRemaining;
    public override float ElapsedRaceSeconds => Session?.time ?? base.ElapsedRaceSeconds;

    public override (Enum? cloud, Enum? rain) AverageWeather
    {
        get
        {
            // Needs only the weather of the event, not filled standings. Otherwise both sample
            // values are null.
            if (ActiveGame?.sessionManager?.mEventDetails?.weather is not { } weather) return base.AverageWeather;
            weather.GetAverageWeatherFrontEnd(out var cloud, out var rain);
            return (cloud, rain);
        }
    }

    /// <summary>
    /// The pattern rejects null as well as an empty name, so both lead to the sample name.
    /// </summary>
    public override string TutorialTeamPrincipalName =>
        ActiveGame?.titleDataManager.GetFormulaETeamPrincipal() is { Length: > 0 } name
            ? name
            : base.TutorialTeamPrincipalName;
    public override string TutorialTeamName => ActiveGame?.titleDataManager.GetFormulaETeam() is { Length: > 0 } name
        ? name
        : base.TutorialTeamName;
}

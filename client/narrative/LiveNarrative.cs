/// <summary>Gives texts and conditions the values of the running career and of the current race.</summary>
public sealed class LiveNarrative : NarrativeWorld
{
    private sealed record NamedChampionship(string Name) : IChampionshipSubject;

    private sealed class ThePlayer : IPlayerSubject
    {
        public string name => MultiplayerClient.instance.data.mPlayerName;
        public ITeamSubject? team => Live?.player?.team;
    }

    /// <summary>
    /// One instance is enough, because it stores nothing itself and reads the game whenever a
    /// property is asked for.
    /// </summary>
    private static readonly ThePlayer TheOne = new();

    /// <summary>
    /// Null unless a career is running. It is checked anew at each access, so the overrides fall
    /// back to the base class as soon as the career is no longer active.
    /// </summary>
    private static Game? Live => Game.IsActive() ? Game.instance : null;
    /// <summary>
    /// Null until the standings hold at least one car, even if a session manager exists already.
    /// Whoever gets a session here can therefore rely on a first place.
    /// </summary>
    private static SessionManager? Session => Live?.sessionManager is { mStandings.Count: > 0 } session ? session : null;

    public override IPlayerSubject? Player => Live == null ? base.Player : TheOne;
    /// <summary>
    /// A player without a team gives null here. The base value is used only when no career is
    /// running.
    /// </summary>
    public override ITeamSubject? Team => Live == null ? base.Team : Live.player?.team;
    public override IPerson? Engineer => Live == null ? base.Engineer : Live.headquarters?.engineerManager.engineer is { } engineer ? new TeamEngineer(engineer) : null;
    public override int SeriesID => Live?.player?.playerChampionshipData?.currentSeriesID ?? base.SeriesID;

    public override IChampionshipSubject? Championship => Live?.player?.playerChampionshipData?.currentChampionship is { } championship
        ? new NamedChampionship(Localisation.Localise(championship.Name)) : base.Championship;

    /// <summary>
    /// Reads the session manager directly instead of Session, so the circuit is known even while
    /// the standings are empty.
    /// </summary>
    public override ICircuitSubject? Circuit => Live?.sessionManager?.mEventDetails?.circuit ?? base.Circuit;
    public override IReadOnlyList<IPerson> Standings => Session is { } session ? [.. session.mStandings.Select(car => car.driver)] : base.Standings;

    /// <summary>In a race, the driver of this car; otherwise the driver under contract for it.</summary>
    public override IPerson? PlayerDriver(int car) => Live == null ? base.PlayerDriver(car)
        : Session != null ? Live.vehicleManager.GetPlayerVehicles().ElementAtOrDefault(car)?.driver : Live.player?.team?.GetCar(car)?.driver;

    public override int TargetPosition => Session?.target.position ?? base.TargetPosition;
    public override int Lap => Session?.mLap ?? base.Lap;
    public override int LapsRemaining => Session?.GetLapsRemaining() ?? base.LapsRemaining;
    public override float SessionSeconds => Session?.time ?? base.SessionSeconds;

    public override (Enum? cloud, Enum? rain) AverageWeather
    {
        get
        {
            // A missing link anywhere on the way to the weather leads to the base value. Empty
            // standings don't matter here.
            if (Live?.sessionManager?.mEventDetails?.weather is not { } weather) return base.AverageWeather;
            weather.GetAverageWeatherFrontEnd(out var cloud, out var rain);
            return (cloud, rain);
        }
    }

    /// <summary>
    /// An empty name counts as missing, just like null, so the base value takes over.
    /// </summary>
    public override string GuestTeamPrincipal => Live?.titleDataManager.GetFormulaETeamPrincipal() is { Length: > 0 } name ? name : base.GuestTeamPrincipal;
    public override string GuestTeam => Live?.titleDataManager.GetFormulaETeam() is { Length: > 0 } name ? name : base.GuestTeam;
}

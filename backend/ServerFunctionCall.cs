using Career;

namespace Backend;

/// <summary>Refuses a call: all its changes are undone, and the player reads the reason.</summary>
public sealed class RefusedException(string reason) : Exception(reason);

/// <summary>
/// One call of a server function, with the player who made it, its time, and the data that most functions need.
/// </summary>
public sealed class ServerFunctionCall(GameServer server, PlayerRecord player)
{
    public GameServer Server => server;
    public PlayerRecord Player => player;
    public IDatabaseSession Session => player.Session;
    public GameContent Content => server.Content;
    public Dice Random { get; } = server.CreateRandom();

    /// <summary>The time of the call. It stays the same until the call ends.</summary>
    public DateTime Now { get; } = server.Clock.UtcNow;
    public long NowMs => DayAndWeekCalculator.ToMilliseconds(Now);
    public int Day => DayAndWeekCalculator.DayIndex(Now);
    public int Week => DayAndWeekCalculator.WeekIndex(Now);

    /// <summary>
    /// The number of the latest entry fee that the player had paid when
    /// his game made this call. It shows to which race the call belongs.
    /// </summary>
    public long? Race { get; set; }

    public int Number(string name) => Content.RemoteConfigInts[name];

    /// <summary>The time after this span, in milliseconds since 1970.</summary>
    public long FromNow(TimeSpan span) => DayAndWeekCalculator.ToMilliseconds(Now + span);

    public long MinutesFromNow(double minutes) => FromNow(TimeSpan.FromMinutes(minutes));

    /// <summary>
    /// Whether a time in milliseconds has been reached. Fractions of a second are ignored,
    /// because games ignore them, too, and may therefore call up to a second too early.
    /// </summary>
    public bool IsDue(long timeMs) => timeMs / 1000 <= NowMs / 1000;

    private readonly Dictionary<string, PlayerRecord> _otherPlayers = [];

    /// <summary>Another player's record, for reading only: changes aren't saved.</summary>
    public PlayerRecord FindPlayer(string id) => _otherPlayers.TryGetValue(id, out var loadedPlayer)
        ? loadedPlayer
        : _otherPlayers[id] = server.FindPlayer(Session, id);

    private readonly Dictionary<int, HashSet<string>> _bannedStrategiesBySeries = [];

    /// <summary>
    /// The strategies that teams in this series may not use this week. They are looked up
    /// only once in each call, because a call can build many computer teams.
    /// </summary>
    public HashSet<string> GetBannedStrategies(int series) =>
        _bannedStrategiesBySeries.TryGetValue(series, out var bannedStrategies)
            ? bannedStrategies
            : _bannedStrategiesBySeries[series] = WeeklyStrategyBans.GetBannedStrategies(this, series);

    /// <summary>A leaderboard of one week, tournament or event, as the player sees it.</summary>
    public Leaderboard OpenLeaderboard(string name, int version) => new(server, Session, name, version, player.Id);

    // The player's data that most functions use.
    public PlayerChampionshipData CareerProgress => player.CareerProgress;
    public PartsData Parts => player.Parts;
    public HeadquartersData Headquarters => player.Headquarters;
    public DevelopmentCurency Materials => player.Materials;
    public TeamSerialized CurrentTeam => player.CurrentTeam;
    public SponsorPlayerData Sponsor => player.Sponsor;
    public VehicleOwnership Garage => player.Garage;
    public List<DriverCooldownData> DriverNegotiationCooldowns => player.DriverNegotiationCooldowns;
    public DilemmaState Dilemmas => player.Dilemmas;
    public FrontendBonuses HeadquartersBonuses => new(Headquarters);
    public SeriesData Series => Content.Series(CareerProgress.Series)!;

    /// <summary>The player's card of this driver. If he has none, the call is refused.</summary>
    public CareerDriver Driver(string id) =>
        FindDriver(id) ?? throw new RefusedException("This driver isn't in your list of drivers.");

    /// <summary>The player's card of this driver; null if he has none.</summary>
    public CareerDriver? FindDriver(string id) => player.Driver(id) is { } driver
        ? new CareerDriver(Content, driver.Item.ItemId, driver.State)
        : null;

    /// <summary>The drivers of the player's two cars.</summary>
    public CareerDriver[] CurrentDrivers =>
        [.. CurrentTeam.Drivers.Select(driver => FindDriver(driver.ItemId)).OfType<CareerDriver>()];

    public Owned<EngineCardState> Engine(string id) =>
        player.Engine(id) ?? throw new RefusedException("You don't own this engine.");
}

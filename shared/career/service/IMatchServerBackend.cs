using VLTShared;

namespace Career;

/// <summary>The race that a player has paid for. Players with equal criteria race each other.</summary>
/// <param name="Race">The race's number in the championship; -1 in modes without a choice of races.</param>
public sealed record MatchCriteria(GameModes Mode, int Series, int Championship, int Race)
{
    /// <summary>The race that friends have set up in their room; null for other races.</summary>
    public LobbyRace? Lobby { get; init; }
}

public sealed record LobbyRace(PWFRaceDetails Details, PWFLobbyOptions Options);

/// <summary>A player's permissions in a room for races with friends.</summary>
/// <param name="CanRaceAlone">
/// Whether the player may start a race without any friends, against computer teams only.
/// </param>
public sealed record EnterLobbyReply(int Series, bool CanRaceAlone, ulong CircuitChoiceSeed);

/// <summary>
/// Thrown when a match can't be opened because none of its players may race any
/// more: they have taken their entry fees back, or the day of the race has ended.
/// </summary>
public sealed class NoEligiblePlayersException() : InvalidOperationException("Nobody has paid for that race.");

/// <summary>
/// A match's circuit, weather and teams, chosen when the match
/// is opened. Nothing that a player does later changes them.
/// </summary>
public sealed class MatchSetup
{
    public string Id = "";
    public MatchCriteria Criteria = new(GameModes.NotSet, 0, 0, -1);
    public int Circuit, Layout, Length, Ruleset;

    /// <summary>The index of the weather curve; -1 for a dry race.</summary>
    public int WeatherCurve = -1;
    public ulong Seed;

    /// <summary>The ten teams, indexed by team number.</summary>
    public RSPPlayerData[] Teams = [];
    public short[] ComputerTeamSkillLevels = [];

    /// <summary>The qualifying performance of each team's two cars, before tyres and luck.</summary>
    public int[][] QualifyingPowerByTeamAndCar = [];

    /// <summary>The teams' cars and drivers, as JSON for the simulation.</summary>
    public string TeamsJson = "";
    public RaceRules.RuleType[] Rules = [];

    /// <summary>
    /// The name of the file with the simulation's balancing values for
    /// these rules, without its extension; empty if the rules change none.
    /// </summary>
    public string SimulationBalancingFileName = "";

    /// <summary>The options that friends have chosen for the race, serialised for the simulation.</summary>
    public byte[] LobbyOptions = [];

    /// <summary>The simulation's configuration for this match, without the teams.</summary>
    /// <param name="laps">The number of laps; null to derive it from the race length.</param>
    public MSG_Wrapper_SetupDesignDataConfig CreateSimulationConfig(int? laps = null)
    {
        var config = RaceBalancingValues.CreateSimulationConfig(
            new((VLTShared.Circuit.ECircuit)Circuit, Layout, (RaceSessionLength)Length)
                { WeatherCurve = WeatherCurve, Laps = laps });
        config.rulesetJSON = Json.Write(Rules);
        config.matchOptions = LobbyOptions;
        if (SimulationBalancingFileName.Length > 0)
            config.simulationDesignData.eventDesignData =
                RaceBalancingValues.GetBalancingFile($"{SimulationBalancingFileName}.xml");
        return config;
    }
}

/// <summary>
/// A match server's report about its address, load and version.
/// The backend uses these reports to choose a server for players.
/// </summary>
/// <param name="Instance">
/// An ID that is new with every start of the server, so that no player waits for matches from before a restart.
/// </param>
/// <param name="Certificate">The server's certificate in PEM format, without the private key.</param>
/// <param name="Host">The player in whose game the server runs; null for a dedicated server.</param>
/// <param name="Version">The game version that the server accepts; the same as the backend's own.</param>
/// <param name="RulesHash">Identifies the published configuration by which the server's races are run and paid.</param>
public sealed record MatchServerReport(
    string Instance,
    string Address,
    string Certificate,
    int Players,
    int Capacity,
    string? Host = null,
    string Version = "",
    string RulesHash = "");

/// <summary>
/// The backend's methods for match servers. They are called from the match
/// server's own threads and may block. They can't be called over the network.
/// </summary>
public interface IMatchServerBackend
{
    /// <summary>Whether the session ticket belongs to this player.</summary>
    bool IsLoginTicketOfPlayer(string id, string ticket);

    /// <returns>Null if the player has paid for no such race.</returns>
    MatchCriteria? GetMatchCriteria(string player, GameModes mode);

    /// <summary>Whether another player is online who might still join the race of these players.</summary>
    bool IsAnyPlayerOnlineExcept(IReadOnlyCollection<string> players);

    /// <summary>
    /// Opens a match: chooses circuit, weather and opponents, and copies the players'
    /// teams and entry fees into the match. Players who haven't paid are left out.
    /// </summary>
    /// <param name="id">
    /// The match ID, chosen by the match server so that it can cancel the match even if no answer arrives.
    /// </param>
    /// <exception cref="NoEligiblePlayersException">None of the players has paid for this race.</exception>
    /// <exception cref="InvalidOperationException">No match can be opened with these criteria.</exception>
    MatchSetup Open(string server, string id, MatchCriteria criteria, IReadOnlyList<string> players);

    /// <summary>Runs qualifying and returns the grid. Picks tyres for teams that haven't chosen any.</summary>
    /// <param name="tyres">Two tyre choices for each team, in the order of <see cref="MatchSetup.Teams"/>.</param>
    /// <param name="tread">The best tread for the first laps.</param>
    RSPPlayerQualifyingData[] Qualify(MatchSetup match, short[][] tyres, TyreSet.Tread tread);

    /// <summary>Stores the result of a match. Storing it again changes nothing.</summary>
    void Store(MatchSetup match, PlayfabPlayerResults results);

    /// <summary>Ends a match without a result, and returns the entry fees to the players who are still in it.</summary>
    void Cancel(MatchSetup match);

    /// <summary>
    /// Whether the player is still in the match. When a player gives up, his game
    /// may reach only the backend, so the match server has to ask the backend.
    /// </summary>
    bool IsPlayerInMatch(MatchSetup match, string player);

    /// <summary>Removes a player who gives up the race. He loses his entry fee.</summary>
    void RemovePlayer(MatchSetup match, string player);

    /// <summary>
    /// Reports the match server's state. Call every few seconds, otherwise players are sent to other servers.
    /// </summary>
    /// <returns>The two letters that end the codes of this server's rooms. No other server has the same.</returns>
    string Report(MatchServerReport server);

    /// <summary>The circuits that can be chosen for races with friends.</summary>
    IReadOnlyList<CircuitEntry> LobbyCircuits { get; }

    /// <summary>Call when a player enters a room, so that his game can return to it.</summary>
    /// <returns>Null for a player who may not race with friends yet, or is in a race elsewhere.</returns>
    EnterLobbyReply? EnterLobby(string player, string code);

    /// <summary>Call when a player leaves a room. Does nothing if he is in another one by now.</summary>
    void LeaveLobby(string player, string code);

    /// <summary>Call when a match server stops. Its matches count as over from then on.</summary>
    void Close(string server);
}

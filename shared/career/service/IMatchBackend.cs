using VLTShared;

namespace Career;

/// <summary>Which race a player has paid for. Players with equal criteria race each other.</summary>
/// <param name="Race">Its number in the championship; -1 where nobody chooses one.</param>
public sealed record MatchCriteria(GameModes Mode, int Series, int Championship, int Race)
{
    /// <summary>What friends have settled in their room; null for other races.</summary>
    public LobbyRace? Lobby { get; init; }
}

public sealed record LobbyRace(PWFRaceDetails Details, PWFLobbyOptions Options);

/// <summary>What a player may do in a room of friends.</summary>
/// <param name="MayRaceAlone">Whether he may race against computer teams only.</param>
public sealed record LobbyPass(int Series, bool MayRaceAlone, ulong Luck);

/// <summary>A match as it was drawn when it was opened. Nothing that a player does afterwards changes it.</summary>
public sealed class MatchPlan
{
    public string Id = "";
    public MatchCriteria Wish = new(GameModes.NotSet, 0, 0, -1);
    public int Circuit, Layout, Length, Ruleset;

    /// <summary>-1 for a dry race.</summary>
    public int WeatherCurve = -1;
    public ulong Seed;

    /// <summary>The ten teams at their places.</summary>
    public RSPPlayerData[] Teams = [];
    public short[] Skills = [];

    /// <summary>How good the two cars of each team are in qualifying, before tyres and luck.</summary>
    public int[][] Powers = [];

    /// <summary>The cars and drivers of the teams, as the simulation reads them.</summary>
    public string Decks = "";
    public RaceRules.RuleType[] Rules = [];

    /// <summary>The file that changes the balance for these rules; empty for most.</summary>
    public string Design = "";

    /// <summary>What friends have settled, as the simulation reads it.</summary>
    public byte[] Options = [];

    /// <summary>All that the simulation has to know before the teams come.</summary>
    /// <param name="laps">Null for as many as the length asks for.</param>
    public MSG_Wrapper_SetupDesignDataConfig CreateConfig(int? laps = null)
    {
        var config = SimContent.CreateConfig(new((VLTShared.Circuit.ECircuit)Circuit, Layout, (RaceSessionLength)Length) { WeatherCurve = WeatherCurve, Laps = laps });
        (config.rulesetJSON, config.matchOptions) = (Json.Write(Rules), Options);
        if (Design.Length > 0) config.simulationDesignData.eventDesignData = SimContent.GetFile($"{Design}.xml");
        return config;
    }
}

/// <summary>A match server as players find it.</summary>
/// <param name="Instance">New with every start, so that nobody waits for matches that went down with the last one.</param>
/// <param name="Certificate">PEM, without the key.</param>
/// <param name="Host">The player in whose game it runs; null if it runs by itself.</param>
/// <param name="Version">The version of the games that it lets in, which is the backend's own.</param>
public sealed record MatchServerReport(string Instance, string Address, string Certificate, int Players, int Capacity, string? Host = null, string Version = "");

/// <summary>
/// What only a match server may ask of the backend. It is called from threads of its own and may take its time. There is no
/// way to it over the network.
/// </summary>
public interface IMatchBackend
{
    /// <summary>Whether the session with this ticket is that player's.</summary>
    bool IsPlayer(string id, string ticket);

    /// <returns>Null if the player has paid for no such race.</returns>
    MatchCriteria? GetCriteria(string player, GameModes mode);

    /// <summary>Whether any other player is online who could join these.</summary>
    bool IsAnybodyElseAbout(IReadOnlyCollection<string> players);

    /// <summary>Draws circuit, weather and opponents, freezes the teams and moves the fees into the match. Whoever hasn't paid is left out.</summary>
    /// <param name="id">Chosen by the server: where no answer comes, it can still cancel what may have been opened.</param>
    /// <exception cref="InvalidOperationException">There can be no such match.</exception>
    MatchPlan Open(string server, string id, MatchCriteria criteria, IReadOnlyList<string> players);

    /// <summary>The grid. Tyres that nobody chose are picked.</summary>
    /// <param name="tyres">Two for each team, in the order of the places.</param>
    /// <param name="tread">The tread that suits the first laps.</param>
    RSPPlayerQualifyingData[] Qualify(MatchPlan match, short[][] tyres, TyreSet.Tread tread);

    /// <summary>The result counts once, however often it comes.</summary>
    void Store(MatchPlan match, PlayfabPlayerResults results);

    /// <summary>Ends a match without a result: the fees go back to those who are still in it.</summary>
    void Cancel(MatchPlan match);

    /// <summary>
    /// Whether the player is still in the match. When he gives it up, his game also
    /// tells the backend, and the match server may not hear of it in any other way.
    /// </summary>
    bool IsIn(MatchPlan match, string player);

    /// <summary>The player gives the race up, and with it the fee.</summary>
    void Leave(MatchPlan match, string player);

    /// <summary>Call every few seconds, otherwise players are sent to other servers.</summary>
    /// <returns>The two letters by which games find rooms on this server; no other has them.</returns>
    string Report(MatchServerReport server);

    /// <summary>Where friends can race.</summary>
    IReadOnlyList<CircuitEntry> LobbyCircuits { get; }

    /// <summary>The player is in the room with this code from now on, so that his game finds back there.</summary>
    /// <returns>Null for a player who may not race with friends yet, or is in a race elsewhere.</returns>
    LobbyPass? EnterLobby(string player, string code);

    /// <summary>Nothing happens when he is in another room by now.</summary>
    void LeaveLobby(string player, string code);

    /// <summary>The server stops; its matches are over.</summary>
    void Close(string server);
}

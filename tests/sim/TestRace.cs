using System.Text;
using VLTShared;

namespace Tests;

/// <summary>
/// A simulated race at the moment of its start. Until it is disposed,
/// the current thread belongs to the race's simulation context.
/// </summary>
internal sealed class TestRace : IDisposable
{
    private readonly SimContext.Scope _contextScope;

    public HeadlessRace Race { get; }

    /// <param name="players">
    /// The number of teams, counted from the first, that are controlled
    /// by players and wait for orders. The computer controls the others.
    /// </param>
    /// <param name="traits">Race traits as JSON. They replace those of the game's content.</param>
    /// <param name="editTeam">
    /// Called with the number and the race statistics of each team, so that a test can change them.
    /// </param>
    /// <param name="lobbyOptions">The options of the lobby, if friends race each other.</param>
    public TestRace(
        RaceDefinition? setup = null, int players = 0, int seed = 1, string? traits = null,
        Action<int, TeamRaceStats>? editTeam = null, PWFLobbyOptions? lobbyOptions = null)
    {
        setup ??= new RaceDefinition(Circuit.ECircuit.Tondela);
        var design = RaceBalancingValues.CreateSimulationConfig(setup);
        if (traits != null) design.simulationDesignData.raceTraitsDesignData = Encoding.UTF8.GetBytes(traits);
        if (lobbyOptions != null) design.matchOptions = Serializer.Serialize(lobbyOptions);
        var teams = new TeamGenerator(seed).Create(new TeamGeneratorOptions
        {
            PlayerCount = players,
            GameMode = (short)(lobbyOptions == null ? GameModes.Championship : GameModes.PlayWithFriends)
        });
        if (editTeam != null || traits != null)
        {
            var entries = Json.Read<PlayFabTeamStats.JsonEntry[]>(teams.playersJsonData);
            for (var i = 0; i < entries.Length; i++)
            {
                var deck = Json.Read<TeamRaceStats>(entries[i].RaceDeck);
                if (traits != null) deck.Car1Traits = deck.Car2Traits = [];
                editTeam?.Invoke(i, deck);
                entries[i].RaceDeck = Json.Write(deck);
            }
            teams.playersJsonData = Json.Write(entries);
        }
        Race = new HeadlessRace(design, teams, seed);
        _contextScope = Race.Context.Enter();
    }

    public SessionManager Session => Race.Session;

    public ReadOnlySpan<RacingVehicle> Cars => Race.Race.vehicleManager.vehicles;

    public RacingVehicle Car(int id) => Cars[id];

    public void RunUntil(Func<bool> condition)
    {
        while (!condition())
        {
            Assert.False(Race.HasEnded, "The race ended without it.");
            Race.RunFrame();
        }
    }

    public void RunToEnd() => Race.RunToEnd();

    public void Dispose() => _contextScope.Dispose();
}

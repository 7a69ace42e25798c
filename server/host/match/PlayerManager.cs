using VLTShared;

namespace SimulationLibrary;

/// <summary>
/// The players of a match, one for each of its ten teams. The
/// computer decides for the cars of players who are away.
/// </summary>
public sealed class PlayerManager
{
    public const int maxPlayers = 10;

    private readonly List<Player> mPlayers = [];

    public IReadOnlyList<Player> players => mPlayers;

    public void OnStart()
    {
        for (var i = 0; i < maxPlayers; i++) mPlayers.Add(new(i));
    }

    public Player? GetPlayerByTeamIndex(int inIndex) => mPlayers.Find(player => player.teamIndex == inIndex);

    /// <summary>The player with this id; null if there is none. Computer teams don't count.</summary>
    public Player? GetPlayerByPlayfabID(string inID) =>
        mPlayers.Find(player => player.isPlayerControlled && player.playerID == inID);

    public Player? AddPlayer(string inID, string inName, int inTeamIndex)
    {
        if (GetPlayerByPlayfabID(inID) is { } existingPlayer) return existingPlayer;
        if (GetPlayerByTeamIndex(inTeamIndex) is not { } player) return null;
        Debug.Log($"Added New Player - ID - {inID} - Name - {inName}");
        player.SetAsPlayer(inID, inName);
        return player;
    }

    /// <param name="inRequestingPlayer">
    /// The player who sent the message. Nothing changes unless the id is his own.
    /// </param>
    /// <returns>Whether there is such a player.</returns>
    public bool DisconnectPlayer(string inID, Player inRequestingPlayer) =>
        FindPlayerAndSetConnectionState(inID, inRequestingPlayer, Player.State.Disconnected);

    /// <param name="inRequestingPlayer">
    /// The player who sent the message. Nothing changes unless the id is his own.
    /// </param>
    /// <returns>Whether there is such a player.</returns>
    public bool ReconnectPlayer(string inID, Player inRequestingPlayer) =>
        FindPlayerAndSetConnectionState(inID, inRequestingPlayer, Player.State.Connected);

    private bool FindPlayerAndSetConnectionState(string inID, Player inRequestingPlayer, Player.State inState)
    {
        var player = GetPlayerByPlayfabID(inID);
        if (player != null && player == inRequestingPlayer)
        {
            // A late packet must not bring back a player who has left for good.
            if (player.state != Player.State.QuitGame && player.state != inState)
            {
                player.state = inState;
                foreach (var car in RaceManager.instance.vehicleManager.vehicles)
                {
                    if (car.player != player) continue;
                    if (inState == Player.State.Connected)
                        car.strategy.OnPlayerReconnected();
                    else
                        car.strategy.OnPlayerDisconnected();
                }
            }
            Debug.Log($"Player {inState} - ID - {player.playerID} - Name - {player.name}");
        }
        else
            Debug.Log($"Cannot find player with ID: {inID}");
        return player != null;
    }

    public bool QuitPlayer(Player inPlayer)
    {
        if (!mPlayers.Contains(inPlayer)) return false;
        inPlayer.state = Player.State.QuitGame;
        return true;
    }

    public int GetPlayersNumberControlledByAI() => mPlayers.Count(player => player.LetAIDecisionMaking());
}

/// <summary>Creates the teams of a race, and connects each one to its player in the match.</summary>
public sealed class MultiplayerGameDatabase(PlayerManager players) : GameDatabase
{
    public override Team CreateTeam(PlayFabTeamStats.TeamSetupPlayer inTeamSetupEntry, short inTeamSkillLevel,
        Championship inChampionship)
    {
        var team = base.CreateTeam(inTeamSetupEntry, inTeamSkillLevel, inChampionship);
        var place = players.GetPlayerByTeamIndex(team.teamID)
            ?? throw new InvalidDataException($"There is no place for team {team.teamID}.");
        if (team.isBot)
            place.SetAsBot(team.playfabID, team.name);
        else
            players.AddPlayer(team.playfabID, team.name, team.teamID);
        team.SetPlayer(place);
        return team;
    }
}

/// <summary>
/// The states of the game: in the menus, or in one of the steps of a race. The order counts: a race on this
/// machine goes on to the next state, and a tutorial race has the same steps as any other.
/// </summary>
public enum EGameState
{
    None, Null, Frontend, MultiplayerJoinLobbyState, MultiplayerMatchmaking, MultiplayerResources,
    MultiplayerSetupState, MultiplayerPostQualifyingState, MultiplayerPreRaceState, MultiplayerRaceState,
    MultiplayerRaceEndState, MultiplayerPostRaceState, MultiplayerQuitGameState, TutorialStartState,
    TutorialSessionState, TutorialLocalSimMatchmakingState, TutorialLocalSimResourcesState, TutorialLocalSimSetupState,
    TutorialLocalSimPostQualifyingState, TutorialLocalSimPreRaceState, TutorialLocalSimRaceState,
    TutorialLocalSimRaceEndState, TutorialLocalSimPostRaceState, TutorialLocalSimQuitGameState,
    LocalSimMatchmakingState, LocalSimResourcesState, LocalSimSetupState, LocalSimPostQualifyingState,
    LocalSimPreRaceState, LocalSimRaceState, LocalSimRaceEndState, LocalSimPostRaceState, LocalSimQuitGameState,
}

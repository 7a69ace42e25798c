namespace VLTShared;

public sealed partial class SimContext
{
    internal TutorialSimulation? simulation;
    internal RaceManager? raceManager;
    internal float timeToNextStandingsUpdate = 1f;
}

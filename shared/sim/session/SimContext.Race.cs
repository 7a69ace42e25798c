namespace VLTShared;

public sealed partial class SimContext
{
    internal TutorialSimulation? simulation;
    internal RaceManager? raceManager;
    internal float secondsToNextStandingsUpdate = 1f;
}

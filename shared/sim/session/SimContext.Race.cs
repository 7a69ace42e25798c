/*
 * Adds mutable race state, whose two references start as null.
 */
namespace VLTShared;

public sealed partial class SimContext
{
    internal TutorialSimulation? tutorialSimulation;
    internal RaceManager? raceManager;
    internal float secondsToNextStandingsUpdate = 1f;
}

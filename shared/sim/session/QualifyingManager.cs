/*
 * Keeps the starting grid as an array in which index 0 is pole position. One of the two generating
 * methods replaces the whole array, either from the players' records or with shuffled test
 * entries, and GetPositionForCar turns an index back into a position that starts at 1. The race
 * manager has the grid filled through a RunQualifyingFunc during set-up, before
 * SessionManager.SetStandings asks for the position of each car.
 */
namespace VLTShared;

/// <summary>
/// A function that fills the grid of the <see cref="IQualifyingManager"/> from the teams of the race.
/// </summary>
public delegate void RunQualifyingFunc(MSG_Wrapper_SetupTeamsConfig teamsConfig);

public interface IQualifyingManager
{
    void GenerateQualifyingResults(RSPPlayerQualifyingData[] playerData);
    void DebugGenerateQualifyingResults();
    SimQualifyingResultsEntry[] GetQualifyingResults();
    int GetPositionForCar(int teamID, int teamDriverID);
}

/// <summary>Stores the qualifying results, pole position first.</summary>
public class QualifyingManager : IQualifyingManager
{
    /// <summary>
    /// A slot is null until a car is placed in it, so readers must skip empty places as
    /// GetPositionForCar does.
    /// </summary>
    internal SimQualifyingResultsEntry?[] mQualifyingResults = [];

    public virtual void GenerateQualifyingResults(RSPPlayerQualifyingData[] playerData)
    {
        Debug.Log($"Generating qualifying results... {playerData.Length} players");
        mQualifyingResults = new SimQualifyingResultsEntry?[VehicleManager.maxVehicleCount];
        foreach (var player in playerData)
        {
            if (RaceManager.instance.gameData.GetTeamByPlayFabId(player.playerPlayfabID) is not { } team)
            {
                Debug.Log($"[Generating Qualifying Results] Team is null for player ID {player.playerPlayfabID}");
                // Skipping the record instead would leave cars without a place, which SetStandings
                // would only report later and without naming the player.
                throw new InvalidDataException(
                    $"No team of this race belongs to the qualifying record of player '{player.playerPlayfabID}'.");
            }
            SetQualifyingPlace(team, 0, player.car1QualifyingPosition);
            SetQualifyingPlace(team, 1, player.car2QualifyingPosition);
        }
    }

    public virtual void DebugGenerateQualifyingResults()
    {
        Debug.Log("Generating qualifying results...");
        mQualifyingResults = new SimQualifyingResultsEntry?[VehicleManager.maxVehicleCount];
        // Spreads the slots over ten teams: index 3 becomes team 3, driver 0, and index 13 becomes
        // team 3, driver 1.
        for (var i = 0; i < mQualifyingResults.Length; i++)
            mQualifyingResults[i] = new SimQualifyingResultsEntry
                { teamID = (short)(i % 10), teamDriverID = (short)(i / 10) };
        SimRandomUtility.Shuffle(mQualifyingResults);
    }

    /// <summary>
    /// Returns the live array, so a caller's change to it changes the grid.
    /// </summary>
    public virtual SimQualifyingResultsEntry[] GetQualifyingResults() => mQualifyingResults!;

    public virtual int GetPositionForCar(int teamID, int teamDriverID)
    {
        for (var i = 0; i < mQualifyingResults.Length; i++)
            if (mQualifyingResults[i] is { } entry && entry.teamID == teamID && entry.teamDriverID == teamDriverID)
                return i + 1;
        // SetStandings rejects any position below 1, so a car without a slot stops the set-up
        // there.
        return -1;
    }

    private void SetQualifyingPlace(Team team, int driver, int position)
    {
        if (position < 1 || position > mQualifyingResults.Length)
            throw new InvalidDataException(
                $"Grid position {position} of player '{team.playfabID}' is not on the grid.");
        // Position 1 goes to index 0. A second car with the same position replaces the first,
        // which then has no place.
        mQualifyingResults[position - 1] = new SimQualifyingResultsEntry
            { teamID = (short)team.teamID, teamDriverID = (short)driver };
    }
}

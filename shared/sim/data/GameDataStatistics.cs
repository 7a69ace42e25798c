/*
 * Numbers the drivers of a race by their average skill, from the weakest up. Start stores the race
 * data and builds the list, and GetPosition looks a driver up in it by team ID and index.
 */
namespace VLTShared;

public class GameDataStatisticsPerformanceEntry
{
    /// <summary>The driver's rank by his skills, from 1 for the weakest driver.</summary>
    public int position;
    public int teamID, carIndex;
    public float performanceTotal;
}

/// <summary>Ranks the drivers of a race by their skills, starting with the lowest.</summary>
public class GameDataStatistics
{
    private List<GameDataStatisticsPerformanceEntry>? mPerformanceList;
    private GameData mGameData = null!;

    public void Start(GameData inGameData)
    {
        mGameData = inGameData;
        GenerateStatitics();
    }

    /// <summary>
    /// Rebuilds the list from the teams and skills of this moment; later changes to either show
    /// only after another call.
    /// </summary>
    public void GenerateStatitics()
    {
        mPerformanceList = [];
        foreach (var team in mGameData.teams)
        {
            for (var car = 0; car < Team.mainDriverCount; car++)
            {
                mPerformanceList.Add(new()
                {
                    teamID = team.teamID,
                    carIndex = car,
                    performanceTotal = team.GetDriver(car).stats.GetAverageRating(),
                });
            }
        }
        mPerformanceList.Sort((a, b) => a.performanceTotal.CompareTo(b.performanceTotal));
        // Averages of 0.4, 0.6 and 0.5 get positions 1, 3 and 2. Equal averages still get
        // different positions, in no defined order.
        for (var i = 0; i < mPerformanceList.Count; i++) mPerformanceList[i].position = i + 1;
    }

    /// <summary>
    /// Returns -1 for a driver without a team or without an entry.
    /// </summary>
    public int GetPosition(Driver driver)
    {
        if (driver.mTeam is not { } team) return -1;
        return mPerformanceList?.Find(entry => entry.teamID == team.teamID && entry.carIndex == driver.teamDriverID)
            ?.position ?? -1;
    }
}

/*
 * Works out how many points and how much exhibition prize money each finishing position brings,
 * and keeps the results for the rest of the race. The getters fill the tables on first use: points
 * and the lowest scoring position come together from CacheRacePoints, while prize money is copied
 * separately from the player's championship data. ClearReferences drops the tables through
 * ClearPointsAndPrizeTables, so the next race works out its own.
 */
using Career;

// The points and the prize money for each finishing position.
public sealed partial class SessionManager
{
    private const int FinishingPlaceCount = 20;

    /// <summary>
    /// Index 0 holds position 1. Null means not worked out yet, which is what makes the getters
    /// fill the table.
    /// </summary>
    private int[]? mPointsForPosition, mPrizeMoneyForPosition;
    private int? mLowestPointsPosition;

    private void ClearPointsAndPrizeTables()
    {
        mPointsForPosition = null;
        mPrizeMoneyForPosition = null;
        mLowestPointsPosition = null;
    }

    /// <summary>
    /// The points for a finishing position. The first call works out the points of all positions for the given kind of
    /// race. Until the player leaves the race, later calls use the same points, and ignore the other two arguments.
    /// </summary>
    public int GetPointsForPosition(int position, GameModes game_mode, EventChampionshipData? event_data)
    {
        if (mPointsForPosition == null) CacheRacePoints(game_mode, event_data);
        // The cast folds both range checks into one: position 0 gives -1, which becomes 4294967295
        // as uint, and position 21 gives 20, so both return 0.
        return (uint)(position - 1) < FinishingPlaceCount ? mPointsForPosition![position - 1] : 0;
    }

    /// <summary>The lowest finishing position that still earns points.</summary>
    public int GetLowestPointsPosition(GameModes game_mode, EventChampionshipData? event_data)
    {
        if (mLowestPointsPosition == null) CacheRacePoints(game_mode, event_data);
        return mLowestPointsPosition!.Value;
    }

    public int GetExhibitionPrizeMoneyForPosition(int position, GameModes game_mode)
    {
        if (game_mode != GameModes.Exhibition) return 0;
        if (mPrizeMoneyForPosition == null)
        {
            mPrizeMoneyForPosition = new int[FinishingPlaceCount];
            var payments = Game.instance.player.playerChampionshipData.exhibitionRacePayment ?? [];
            // A shorter payment list leaves the remaining positions at 0, and entries past the
            // 20th are ignored.
            for (var i = 0; i < Math.Min(FinishingPlaceCount, payments.Count); i++)
                mPrizeMoneyForPosition[i] = payments[i];
        }
        return (uint)(position - 1) < FinishingPlaceCount ? mPrizeMoneyForPosition[position - 1] : 0;
    }

    public void CacheRacePoints(GameModes game_mode, EventChampionshipData? event_data)
    {
        var game = Game.instance;
        var points = new int[FinishingPlaceCount];
        // Stays in force when no case below applies, for example in an exhibition without a
        // current series. All points are then 0, and that result is cached too.
        var lowestScoringPlace = FinishingPlaceCount;
        switch (game_mode)
        {
            case GameModes.Championship:
                Fill(game.player.playerChampionshipData.GetPointsForPosition,
                    game.player.playerChampionshipData.GetLowestPointsPosition());
                break;
            case GameModes.Exhibition when game.player.playerChampionshipData.currentSeries is { } series
                && game.seriesManager.GetPointsDistribution(series.ExPointsDist) is { } distribution:
                Fill(distribution.GetPoints, distribution.Points.Count);
                break;
            case GameModes.PlayWithFriends:
                Fill(game.titleDataManager.balanceDataTable.GetPWFPointsForPosition,
                    game.titleDataManager.balanceDataTable.GetLowestPWFPointsPosition());
                break;
            case GameModes.Event when (event_data ?? game.eventManager.GetEventChampionshipData()) is { } data
                && game.seriesManager.GetPointsDistribution(data.pointDist) is { } distribution:
                Fill(distribution.GetPoints, distribution.Points.Count);
                break;
            case GameModes.Tournament:
                Fill(game.tournamentManager.GetPointsForPosition, game.tournamentManager.GetLowestPointsPosition());
                break;
        }
        // Both fields are set only after the lookups, so an exception in one of them leaves the
        // old values in place.
        mPointsForPosition = points;
        mLowestPointsPosition = lowestScoringPlace;

        // Asks the source for positions 1 to 20, even those beyond the last scoring one, so the
        // source must accept them.
        void Fill(Func<int, int> of, int last)
        {
            for (var i = 0; i < FinishingPlaceCount; i++) points[i] = of(i + 1);
            lowestScoringPlace = last;
        }
    }
}

using Backend;
using Career;
using VLTShared;

namespace SimTool;

// These methods let the simulated player collect daily rewards and prizes of leaderboards
// and the season pass, and drive races in the tournament and the weekly event.
public sealed partial class CareerRun
{
    private const int TournamentRacesPerDay = 2, EventRacesPerDay = 2;

    private void CollectFreeRewards()
    {
        TryCall(server => server.Retention_ClaimFreeReward());
        if (CallOrThrow(server => server.DailyLogin_CheckStatus()) is { readyToClaim: true } dailyReward)
            TryCall(server => server.DailyLogin_Claim(new() { dayIndex = dailyReward.currentDailyIndex }));
    }

    /// <summary>Collects the prizes of leaderboards and the levels of the season pass, once a day.</summary>
    private void CollectDailyPrizes()
    {
        if (CallOrThrow(server => server.Season_GetResults(new())).RewardsToCollect == EndSeasonRewardsStatus.Available)
            CallOrThrow(server => server.Season_CollectRewards(new()));
        if (CallOrThrow(server => server.Tournament_GetResults()) is
            { RewardsToCollect: EndSeasonRewardsStatus.Available } tournament)
        {
            Statistics.TournamentPlacePercentiles.Add(
                LeaderboardPrizeBrackets.Percentage(tournament.PlayerTournamentPosition,
                    tournament.TournamentPlayerCount));
            CallOrThrow(server => server.Tournament_CollectRewards(new()));
        }

        TryCall(server => server.Event_CollectRewards());
        Refresh();
        SpendEventStars();
        var seasonPass = _backend.Server.TitleData.GetSeasonPass(DayAndWeekCalculator.DayIndex(_clock.UtcNow)).data;
        if (!_data.ContainsKey("SeasonPassData") || Read<PlayerSeasonPassData>("SeasonPassData") is not { } progress
            || progress.seasonPassID != seasonPass.id)
            return;
        var isVipMember = _ownedItems.Exists(item => item.ItemId.StartsWith("viptoken"));
        for (var level = 0; SeasonPassRules.IsLevelReached(seasonPass, progress.totalValue, level); level++)
        {
            Claim(progress.freeClaims, 0);
            if (isVipMember) Claim(progress.premiumClaims, 1);

            void Claim(List<PlayerSeasonPassClaim> claimedRewards, int path)
            {
                if (!claimedRewards.Exists(claim => claim.level == level)
                    && Call(server =>
                            server.SeasonPass_Claim(new() { seasonPassID = seasonPass.id, level = level, path = path }))
                        ?.response
                    == SeasonPassClaimResult.ClaimResponse.Success)
                    Count("pass");
            }
        }
    }

    /// <returns>The race's rewards; null if the player can't enter a tournament race now.</returns>
    private RewardsResult? RaceInTournament() =>
        ChampionshipProgress.Series < _content.RemoteConfigInts["TournamentUnlockTier"]
        || !TournamentSchedule.At(_clock.UtcNow).Active
            ? null
            : RaceInServerMatch(GameModes.Tournament);

    /// <summary>Drives a race of the weekly event, in addition to the day's usual number of races.</summary>
    private void RaceInEvent()
    {
        if (WeeklyEvents.GetRunningEvent(_backend.Server) is not { } eventData
            || ChampionshipProgress.Series < EventSchedule.FirstSeriesWithEvents)
            return;
        if (eventData.hasTeamSelect)
            CallOrThrow(server =>
                server.Event_SelectTeam(new() { teamIndex = _random.Next(eventData.teamIds.Length) }));
        if (RaceInServerMatch(GameModes.Event) is { } result)
            Statistics.PointsWonByEvent[(result.EventNumber, eventData.name)] = result.TotalPoints;
        _clock.ShiftTime(TimeSpan.FromMinutes(5));
    }

    /// <summary>
    /// Buys the most expensive items that the player can afford with the stars that he has won in events.
    /// </summary>
    private void SpendEventStars()
    {
        foreach (var item in SendRequest(new GetStoreItemsRequest(ShopRules.EventStoreId)).Store
            .OrderByDescending(item => item.VirtualCurrencyPrices["EC"]))
            while (Buy(item, ShopRules.EventStoreId)) { }
    }

    private RewardsResult? RaceInServerMatch(GameModes mode)
    {
        Refresh();
        ReplaceBannedStrategies();
        var entry = new RequestPayForRace { GameMode = (int)mode };
        if (!TryCall(server => server.Championship_PayForRace(entry))) return null;
        CallOrThrow(server => server.Championship_GoRacing(new() { GameMode = entry.GameMode }));
        var matchBackend = _backend.Server.Matches;
        var match = matchBackend.Open("sim", $"{Guid.NewGuid():N}", matchBackend.GetMatchCriteria(_playerId, mode)!,
            [_playerId]);
        var teamStats = AdjustCarPerformanceToPlayerSkill(Json.Read<List<PlayFabTeamStats.JsonEntry>>(match.TeamsJson));
        // Lets the computer give the orders for all teams, because there is no player who could order pit stops.
        foreach (var deck in teamStats) deck.B = true;
        match.TeamsJson = Json.Write(teamStats);
        matchBackend.Store(match, CareerRaceSimulator.Run(matchBackend, match));
        Count($"{mode} race");
        return CallOrThrow(server => server.PostRace_ProcessResults()).RewardsResult;
    }
}

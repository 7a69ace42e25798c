using Backend;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>Rewards and races beside the championship: daily rewards, leaderboards, the season pass, the tournament and the weekly event.</summary>
public sealed partial class CareerRun
{
    private const int TournamentRaces = 2, EventRacesADay = 2;

    private void CollectRewards()
    {
        TryCall(server => server.Retention_ClaimFreeReward());
        if (CallGranted(server => server.DailyLogin_CheckStatus()) is { readyToClaim: true } daily)
            TryCall(server => server.DailyLogin_Claim(new() { dayIndex = daily.currentDailyIndex }));
    }

    /// <summary>Collects the prizes of leaderboards and the levels of the season pass, once a day.</summary>
    private void CollectPrizes()
    {
        if (CallGranted(server => server.Season_GetResults(new())).RewardsToCollect == EndSeasonRewardsStatus.Available)
            CallGranted(server => server.Season_CollectRewards(new()));
        if (CallGranted(server => server.Tournament_GetResults()) is { RewardsToCollect: EndSeasonRewardsStatus.Available } tournament)
        {
            Pace.Tournaments.Add(BoardPlaces.Percentage(tournament.PlayerTournamentPosition, tournament.TournamentPlayerCount));
            CallGranted(server => server.Tournament_CollectRewards(new()));
        }

        TryCall(server => server.Event_CollectRewards());
        Refresh();
        SpendStars();
        var pass = _backend.Server.TitleData.SeasonPass(Calendar.DayIndex(_clock.UtcNow)).data;
        if (!_data.ContainsKey("SeasonPassData") || Read<PlayerSeasonPassData>("SeasonPassData") is not { } progress || progress.seasonPassID != pass.id) return;
        var isMember = _items.Exists(item => item.ItemId.StartsWith("viptoken"));
        for (var level = 0; SeasonPassRules.IsReached(pass, progress.totalValue, level); level++)
        {
            Claim(progress.freeClaims, 0);
            if (isMember) Claim(progress.premiumClaims, 1);

            void Claim(List<PlayerSeasonPassClaim> claims, int path)
            {
                if (!claims.Exists(claim => claim.level == level) && Call(server => server.SeasonPass_Claim(new() { seasonPassID = pass.id, level = level, path = path }))?.response == SeasonPassClaimResult.ClaimResponse.Success) Count("pass");
            }
        }
    }

    /// <returns>The race's rewards; null if the player can't enter a tournament race now.</returns>
    private RewardsResult? RaceInTournament() =>
        CareerProgress.Series < _content.Numbers["TournamentUnlockTier"] || !TournamentClock.At(_clock.UtcNow).Active
            ? null : RaceInMatch(GameModes.Tournament);

    /// <summary>Drives a race of the weekly event, in addition to the day's usual number of races.</summary>
    private void RaceInEvent()
    {
        if (EventFunctions.Running(_backend.Server) is not { } eventData || CareerProgress.Series < EventClock.FirstSeries) return;
        if (eventData.hasTeamSelect) CallGranted(server => server.Event_SelectTeam(new() { teamIndex = _random.Next(eventData.teamIds.Length) }));
        if (RaceInMatch(GameModes.Event) is { } result) Pace.Events[(result.EventNumber, eventData.name)] = result.TotalPoints;
        _clock.Move(TimeSpan.FromMinutes(5));
    }

    /// <summary>Buys the most expensive items that the player can afford with the stars that he has won in events.</summary>
    private void SpendStars()
    {
        foreach (var item in SendRequest(new GetStoreItemsRequest(ShopRules.EventStore)).Store.OrderByDescending(item => item.VirtualCurrencyPrices["EC"]))
            while (Buy(item, ShopRules.EventStore)) { }
    }

    private RewardsResult? RaceInMatch(GameModes mode)
    {
        Refresh();
        ObeyBans();
        var entry = new RequestPayForRace { GameMode = (int)mode };
        if (!TryCall(server => server.Championship_PayForRace(entry))) return null;
        CallGranted(server => server.Championship_GoRacing(new() { GameMode = entry.GameMode }));
        var matches = _backend.Server.Matches;
        var match = matches.Open("sim", $"{Guid.NewGuid():N}", matches.GetCriteria(_id, mode)!, [_id]);
        var decks = Drive(Json.Read<List<PlayFabTeamStats.JsonEntry>>(match.Decks));
        // Lets the computer drive for all teams, because there is no player who could call the cars in.
        foreach (var deck in decks) deck.B = true;
        match.Decks = Json.Write(decks);
        matches.Store(match, SimulatedRace.Run(match, matches.Qualify(match, Array.ConvertAll(match.Teams, _ => new short[2]), TyreSet.Tread.Slick)));
        Count($"{mode} race");
        return CallGranted(server => server.PostRace_ProcessResults()).RewardsResult;
    }
}

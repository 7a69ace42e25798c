using Career;
using VLTShared;

namespace SimTool;

/// <summary>What there is to win beside the championship: presents, boards, the season pass and the tournament.</summary>
public sealed partial class CareerRun
{
    private const int TournamentRaces = 2;

    private void TakePresents()
    {
        Try(server => server.Retention_ClaimFreeReward());
        if (Must(server => server.DailyLogin_CheckStatus()) is { readyToClaim: true } daily)
            Try(server => server.DailyLogin_Claim(new() { dayIndex = daily.currentDailyIndex }));
    }

    /// <summary>Once a day: what the boards pay, and the levels of the pass.</summary>
    private void CollectPrizes()
    {
        if (Must(server => server.Season_GetResults(new())).RewardsToCollect == EndSeasonRewardsStatus.Available)
            Must(server => server.Season_CollectRewards(new()));
        if (Must(server => server.Tournament_GetResults()) is { RewardsToCollect: EndSeasonRewardsStatus.Available } tournament)
        {
            Pace.Tournaments.Add(BoardPlaces.Percentage(tournament.PlayerTournamentPosition, tournament.TournamentPlayerCount));
            Must(server => server.Tournament_CollectRewards(new()));
        }

        Refresh();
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

    /// <returns>None while there is no race for this player.</returns>
    private RewardsResult? RaceInTournament()
    {
        var entry = new RequestPayForRace { GameMode = (int)GameModes.Tournament };
        if (Read<PlayerChampionshipData>("ChampionshipData").Series < _content.Numbers["TournamentUnlockTier"] || !TournamentClock.At(_clock.UtcNow).Active
            || !Try(server => server.Championship_PayForRace(entry))) return null;
        Must(server => server.Championship_GoRacing(new() { GameMode = entry.GameMode }));
        var desk = _backend.Server.Matches;
        var match = desk.Open("sim", $"{Guid.NewGuid():N}", desk.GetWish(_id, GameModes.Tournament)!, [_id]);
        var decks = Drive(Json.Read<List<PlayFabTeamStats.JsonEntry>>(match.Decks));
        // Nobody sits at the pit wall who could call the cars in.
        foreach (var deck in decks) deck.B = true;
        match.Decks = Json.Write(decks);
        desk.Store(match, SimulatedRace.Run(match, desk.Qualify(match, Array.ConvertAll(match.Teams, _ => new short[2]))));
        Count("tournament race");
        return Must(server => server.PostRace_ProcessResults()).RewardsResult;
    }
}

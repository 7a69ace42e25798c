/*
 * Plays season passes through a test career by moving its clock in steps of
 * TitleData.SeasonPassDays. The tests set a player's points with EditAccount, claim levels through
 * the Claim helper or let the pass run out, and compare what was paid. Others publish changed
 * lists of passes and check that the running one keeps its place across restarts. The last ones
 * follow the unclaimed rewards of an ended pass, which must reach the player once, by login, race
 * or claim.
 */
using Backend;
using Career;
using VLTShared;
using ClaimResponse = Career.SeasonPassClaimResult.ClaimResponse;

namespace Tests;

public class SeasonPassTests
{
    private const int MaxSeasonPassPoints = 1000, LevelCount = 30;

    /// <summary>
    /// The id of the pass is asked from the server at each claim, so the claim goes to the pass
    /// that runs at the career's present time, even after the clock has moved.
    /// </summary>
    private static SeasonPassClaimResult Claim(TestCareer career, int level, int path) => career.Call(server =>
        server.SeasonPass_Claim(new()
        {
            seasonPassID =
                Json.Read<SeasonPassData>(career.SendRequest(new GetTitleDataRequest(["SeasonPassData"]))
                    .Data["SeasonPassData"]).data.id,
            level = level,
            path = path,
        }));

    [Fact]
    public void Each_level_of_a_season_pass_pays_once_and_each_pass_has_its_own_cosmetics()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.Player.Grant("viptoken_infinite", "V", account.Now));
        List<int> cosmeticCounts = [];
        for (var passNumber = 0; passNumber < 5; passNumber++)
        {
            // Progress belongs to a single pass, so the points have to be set again after each
            // change of pass.
            career.EditAccount(account =>
                SeasonPasses.GetCurrentProgress(account).totalValue = MaxSeasonPassPoints);
            cosmeticCounts.Add(0);
            for (var level = 0; level < LevelCount; level++)
            for (var path = 0; path < 2; path++)
            {
                var paid = Assert.Single(Claim(career, level, path).rewardsClaimed);
                Assert.True(paid.rewardValue > 0, $"Pass {passNumber}, level {level}, path {path}");
                // This relies on the order of the enum: Livery and the values after it are counted
                // as cosmetics.
                if (paid.rewardType >= GlobalPlayerReward.RewardType.Livery) cosmeticCounts[^1]++;
            }
            // Level 4 was claimed in the loop above, so a second claim must be refused.
            Assert.Equal(ClaimResponse.Failed_RewardAlreadyClaimed, Claim(career, 4, 0).response);
            career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));
        }
        // The first four passes bring 14 cosmetics each. The fifth brings none, yet each of its 60
        // claims still had to pay something above zero.
        Assert.Equal([14, 14, 14, 14, 0], cosmeticCounts);
    }

    [Fact]
    public void Season_pass_rewards_depend_on_the_highest_series_reached()
    {
        using var career = new TestCareer();
        // Each list holds the alternatives for one level, of which a player gets one. Free and
        // premium rewards follow the same rule.
        foreach (var rewards in career.Server.TitleData.GetData<SeasonPassDataEntry[]>(TitleData.SeasonPassesKey)
            .SelectMany(seasonPass => seasonPass.freeRewards.Concat(seasonPass.premiumRewards)))
            for (var series = 0; series < 7; series++)
                Assert.Equal(
                    rewards.Where(reward => !reward.hasRequirements || reward.minSeries <= series)
                        .Max(reward => reward.minSeries), SeasonPassRules.FindReward(rewards, series, 9)!.minSeries);
    }

    [Fact]
    public void A_running_season_pass_continues_after_other_passes_are_published()
    {
        using var career = new TestCareer();
        var passes = career.Server.TitleData.GetData<SeasonPassDataEntry[]>(TitleData.SeasonPassesKey);
        var previousPassName = GetCurrentPassName();
        // An operator may correct the details of a season pass while it runs. The correction takes effect at once.
        foreach (var seasonPass in passes) seasonPass.levels = 7;
        career.Publish(TitleData.SeasonPassesKey, passes);
        Assert.Equal(7,
            career.Server.TitleData.GetSeasonPass(DayAndWeekCalculator.DayIndex(career.Clock.UtcNow)).data.levels);
        // The number of passes grows with each round. A choice that depended on the length of the
        // list would now land on another pass.
        for (var addedPassCount = 1; addedPassCount < 4; addedPassCount++)
        {
            // Writing and reading as JSON makes a separate copy, so the new name doesn't change
            // the first pass as well.
            passes = [.. passes, Json.Read<SeasonPassDataEntry>(Json.Write(passes[0]))];
            passes[^1].name = $"New {addedPassCount}";
            career.Publish(TitleData.SeasonPassesKey, passes);
            Assert.Equal(previousPassName, GetCurrentPassName());
        }
        // Now the published list no longer contains the running pass at all, and it must continue
        // all the same.
        career.Publish(TitleData.SeasonPassesKey, passes[^2..]);
        Assert.Equal(previousPassName, GetCurrentPassName());
        // Only when the next period begins may the choice fall on the published list, in which
        // both names start with "New ".
        career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));
        career.RestartServer();
        Assert.StartsWith("New ", GetCurrentPassName());
        // The server must keep the previous season pass, because players who come back may still get rewards from it.
        Assert.Equal(previousPassName,
            career.Server.TitleData
                .GetSeasonPassByNumber(
                    DayAndWeekCalculator.DayIndex(career.Clock.UtcNow) / TitleData.SeasonPassDays - 1).name);

        string GetCurrentPassName() => career.Server.TitleData
            .GetSeasonPass(DayAndWeekCalculator.DayIndex(career.Clock.UtcNow)).data.name;
    }

    [Fact]
    public void A_running_season_pass_continues_although_another_server_has_published_none()
    {
        Assert.SkipUnless(TestCareer.IsOnPostgres, "Only servers on PostgreSQL can share careers.");
        using var career = new TestCareer();
        var passes = career.Server.TitleData.GetData<SeasonPassDataEntry[]>(TitleData.SeasonPassesKey);
        foreach (var seasonPass in passes) seasonPass.name += " (published)";
        career.Publish(TitleData.SeasonPassesKey, passes);
        // The second server shares the stored careers but knows nothing of the published list.
        // Opening and closing it must not replace what the first has stored.
        career.OpenServer(usesPublishedConfig: false).Dispose();
        // A new period has to begin so that the next pass is chosen after the other server's
        // visit. The restart then shows whether the stored choice is the same.
        career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));
        var runningPassName = GetCurrentPassName();
        career.RestartServer();
        Assert.Equal(runningPassName, GetCurrentPassName());

        string GetCurrentPassName() => Json.Read<SeasonPassData>(
            career.SendRequest(new GetTitleDataRequest([TitleData.SeasonPassesKey]))
                .Data[TitleData.SeasonPassesKey]).data.name;
    }

    [Fact]
    public void Unclaimed_season_pass_rewards_are_paid_once_at_the_first_login_after_its_end()
    {
        using var career = new TestCareer();
        // These points are enough for the first five levels.
        career.EditAccount(account => SeasonPasses.GetCurrentProgress(account).totalValue = 13);
        // One level is claimed by hand, so the payment at login has to leave it out.
        Claim(career, 0, 0);
        var tokens = career.Tokens;
        var logos = career.Data(PlayerDataKeys.COSMETIC_LOGO).Count;
        // Two periods pass, so the player returns when the pass after his own has ended as well.
        career.Clock.ShiftTime(TimeSpan.FromDays(2 * TitleData.SeasonPassDays));
        // The first restart pays the remaining rewards. The second must find nothing left, so the
        // same totals are expected both times.
        for (var loginNumber = 0; loginNumber < 2; loginNumber++)
        {
            career.RestartServer();
            Assert.Equal((tokens + 3, logos + 1), (career.Tokens, career.Data(PlayerDataKeys.COSMETIC_LOGO).Count));
        }
        // The news tells players in the first series, too, although it hides other items from them.
        Assert.Contains(career.SendRequest(new GetTitleNewsRequest()).News,
            item => item.Title == NewsTexts.Title(NewsTopic.SeasonPassRewardsPaid)
                && !Json.Read<TitleNewsBody>(item.Body).HomeScreen);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_gets_the_same_season_pass_rewards_whether_or_not_he_claims_them_himself(bool isMember)
    {
        using TestCareer claimed = new(), careerWithoutClaims = new();
        for (var seasonPassNumber = 0; seasonPassNumber < 5; seasonPassNumber++)
        {
            foreach (var career in new[] { claimed, careerWithoutClaims })
                career.EditAccount(account =>
                {
                    // Membership is granted once and without end, so it holds for all five passes.
                    // Without it, only path 0 is claimed below.
                    if (isMember && seasonPassNumber == 0) account.Player.Grant("viptoken_infinite", "V", account.Now);
                    SeasonPasses.GetCurrentProgress(account).totalValue = MaxSeasonPassPoints;
                });
            for (var level = 0; level < LevelCount; level++)
            for (var path = 0; path < (isMember ? 2 : 1); path++)
                Claim(claimed, level, path);
            // Both careers go through the same change of pass and restart, at which the second
            // receives what it never claimed. Comparing them after each pass shows the first one
            // that differs.
            foreach (var career in new[] { claimed, careerWithoutClaims })
            {
                career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));
                career.RestartServer();
            }
            Assert.Equal(GetBelongings(claimed), GetBelongings(careerWithoutClaims));
        }

        // Items are compared by kind, because the ids of single items differ between careers. They
        // are sorted, since claims and the payment at the end may hand them out in a different
        // order.
        static IEnumerable<string> GetBelongings(TestCareer career) =>
        [
            .. career.Balances.Select(balance => $"{balance}"),
            .. career.SendRequest(new GetInventoryRequest()).Inventory.Select(item => item.ItemId).Order(),
            .. career.SendRequest(new GetReadOnlyDataRequest(null)).Data
                .Where(record => record.Key.StartsWith("Cosmetic")).Select(record => $"{record}").Order(),
        ];
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_game_that_stays_open_receives_the_remaining_rewards_of_an_ended_season_pass(bool races)
    {
        using var career = new TestCareer();
        career.EditAccount(account => SeasonPasses.GetCurrentProgress(account).totalValue = 13);
        var logos = career.Data(PlayerDataKeys.COSMETIC_LOGO);
        career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));

        // Nothing restarts here, so the rewards can't come from a login. They must arrive with the
        // next answer the game receives, be it the result of a race or a claim in the new pass.
        List<GlobalPlayerResult> GetRemainingSeasonPassRewards() =>
            races ? career.Race(3, 4).TicksResult.lastPass : Claim(career, 0, 0).lastPass;

        var logo = Assert.Single(GetRemainingSeasonPassRewards(),
            paid => paid.rewardType == GlobalPlayerReward.RewardType.Logo);
        // The new logo is added at the end and the earlier ones keep their order.
        Assert.Equal([.. logos, logo.rewardItemID], career.Data(PlayerDataKeys.COSMETIC_LOGO));
        // A second race must bring nothing more, as the rewards were handed over with the first.
        if (races) Assert.Empty(GetRemainingSeasonPassRewards());
    }

    /// <summary>
    /// The remaining rewards of the last season pass are paid when the player's game
    /// asks, not when a match server reports, because only the game can show them.
    /// </summary>
    [Fact]
    public void Rewards_of_an_ended_season_pass_are_paid_when_the_game_asks_not_when_a_match_server_reports()
    {
        using var career = new TestCareer(series: 1);
        career.EditAccount(account => SeasonPasses.GetCurrentProgress(account).totalValue = 13);
        career.Clock.ShiftTime(TimeSpan.FromDays(TitleData.SeasonPassDays));
        // The race is paid for and started after the pass has ended, so its rewards are already
        // due when the match server reports.
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var matchBackend = career.Server.Matches;
        var player = career.Login.PlayerId;
        // Opens a match with this player and takes him out again, which is the report from the
        // match server's side.
        matchBackend.RemovePlayer(
            matchBackend.Open("server", "match", matchBackend.GetMatchCriteria(player, GameModes.Exhibition)!,
                [player]), player);
        career.Clock.ShiftTime(TimeSpan.FromSeconds(1));
        // The rewards are still there when the game itself gives up the race, so the report before
        // it did not use them up unseen.
        Assert.NotEmpty(career.Call(server => server.PostRace_ForfeitRace()).lastPass);
    }
}

using Backend;
using Career;
using VLTShared;
using ClaimResponse = Career.SeasonPassClaimResult.ClaimResponse;

namespace Tests;

public class SeasonPassTests
{
    private const int AllRaces = 1000, Levels = 30;

    private static SeasonPassClaimResult Claim(TestCareer career, int level, int path) => career.Call(server => server.SeasonPass_Claim(new()
    {
        seasonPassID = Json.Read<SeasonPassData>(career.SendRequest(new GetTitleDataRequest(["SeasonPassData"])).Data["SeasonPassData"]).data.id, level = level, path = path,
    }));

    [Fact]
    public void Every_level_of_every_pass_pays_once_and_each_pass_has_looks_of_its_own()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => call.Player.Grant("viptoken_infinite", "V", call.Now));
        List<int> looks = [];
        for (var pass = 0; pass < 5; pass++)
        {
            career.ChangeRecord(call => SeasonPassFunctions.Current(call).totalValue = AllRaces);
            looks.Add(0);
            for (var level = 0; level < Levels; level++)
                for (var path = 0; path < 2; path++)
                {
                    var paid = Assert.Single(Claim(career, level, path).rewardsClaimed);
                    Assert.True(paid.rewardValue > 0, $"Pass {pass}, level {level}, path {path}");
                    if (paid.rewardType >= GlobalPlayerReward.RewardType.Livery) looks[^1]++;
                }
            Assert.Equal(ClaimResponse.Failed_RewardAlreadyClaimed, Claim(career, 4, 0).response);
            career.Clock.Move(TimeSpan.FromDays(TitleData.PassDays));
        }
        Assert.Equal([14, 14, 14, 14, 0], looks);
    }

    [Fact]
    public void A_pass_pays_by_the_highest_tier_that_was_reached()
    {
        using var career = new TestCareer();
        foreach (var rewards in career.Server.TitleData.Authored<SeasonPassDataEntry[]>(TitleData.Passes).SelectMany(pass => pass.freeRewards.Concat(pass.premiumRewards)))
            for (var series = 0; series < 7; series++)
                Assert.Equal(rewards.Where(reward => !reward.hasRequirements || reward.minSeries <= series).Max(reward => reward.minSeries), SeasonPassRules.For(rewards, series, 9)!.minSeries);
    }

    [Fact]
    public void A_pass_that_runs_goes_on_when_others_are_published()
    {
        using var career = new TestCareer();
        var (passes, before) = (career.Server.TitleData.Authored<SeasonPassDataEntry[]>(TitleData.Passes), Runs());
        // If the published list has the same season passes, it only corrects them, and takes effect at once.
        foreach (var pass in passes) pass.levels = 7;
        career.Publish(TitleData.Passes, passes);
        Assert.Equal(7, career.Server.TitleData.SeasonPass(Calendar.DayIndex(career.Clock.UtcNow)).data.levels);
        for (var more = 1; more < 4; more++)
        {
            passes = [.. passes, Json.Read<SeasonPassDataEntry>(Json.Write(passes[0]))];
            passes[^1].name = $"New {more}";
            career.Publish(TitleData.Passes, passes);
            Assert.Equal(before, Runs());
        }
        career.Publish(TitleData.Passes, passes[^2..]);
        Assert.Equal(before, Runs());
        career.Clock.Move(TimeSpan.FromDays(TitleData.PassDays));
        career.Restart();
        Assert.StartsWith("New ", Runs());
        // The server still knows the last season pass, because players who come back may have rewards left from it.
        Assert.Equal(before, career.Server.TitleData.PassOf(Calendar.DayIndex(career.Clock.UtcNow) / TitleData.PassDays - 1).name);

        string Runs() => career.Server.TitleData.SeasonPass(Calendar.DayIndex(career.Clock.UtcNow)).data.name;
    }

    [Fact]
    public void Levels_that_were_reached_are_paid_at_the_first_login_after_the_end()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => SeasonPassFunctions.Current(call).totalValue = 13);    // enough points for the first five levels
        Claim(career, 0, 0);
        var (tokens, logos) = (career.Tokens, career.Data<List<string>>("CosmeticLogos").Count);
        career.Clock.Move(TimeSpan.FromDays(2 * TitleData.PassDays));
        for (var login = 0; login < 2; login++)
        {
            career.Restart();
            Assert.Equal((tokens + 3, logos + 1), (career.Tokens, career.Data<List<string>>("CosmeticLogos").Count));
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Whoever_claims_nothing_of_a_pass_has_at_its_end_what_others_have_claimed(bool member)
    {
        using TestCareer claimed = new(), waited = new();
        for (var pass = 0; pass < 5; pass++)
        {
            foreach (var career in new[] { claimed, waited })
                career.ChangeRecord(call =>
                {
                    if (member && pass == 0) call.Player.Grant("viptoken_infinite", "V", call.Now);
                    SeasonPassFunctions.Current(call).totalValue = AllRaces;
                });
            for (var level = 0; level < Levels; level++)
                for (var path = 0; path < (member ? 2 : 1); path++) Claim(claimed, level, path);
            foreach (var career in new[] { claimed, waited })
            {
                career.Clock.Move(TimeSpan.FromDays(TitleData.PassDays));
                career.Restart();
            }
            Assert.Equal(Belongings(claimed), Belongings(waited));
        }

        static IEnumerable<string> Belongings(TestCareer career) =>
        [
            .. career.Balances.Select(balance => $"{balance}"), .. career.SendRequest(new GetInventoryRequest()).Inventory.Select(item => item.ItemId).Order(),
            .. career.SendRequest(new GetReadOnlyDataRequest(null)).Data.Where(record => record.Key.StartsWith("Cosmetic")).Select(record => $"{record}").Order(),
        ];
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_game_that_is_open_at_the_end_hears_what_the_pass_has_paid(bool races)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => SeasonPassFunctions.Current(call).totalValue = 13);
        var logos = career.Data<List<string>>("CosmeticLogos");
        career.Clock.Move(TimeSpan.FromDays(TitleData.PassDays));
        List<GlobalPlayerResult> Hear() => races ? career.Race(3, 4).TicksResult.lastPass : Claim(career, 0, 0).lastPass;
        var logo = Assert.Single(Hear(), paid => paid.rewardType == GlobalPlayerReward.RewardType.Logo);
        Assert.Equal([.. logos, logo.rewardItemID], career.Data<List<string>>("CosmeticLogos"));
        if (races) Assert.Empty(Hear());
    }

    /// <summary>
    /// The remaining rewards of the last season pass are paid when the player's game
    /// asks, not when a match server reports, because only the game can show them.
    /// </summary>
    [Fact]
    public void A_match_server_that_lets_a_player_go_leaves_the_last_pass_to_his_game()
    {
        using var career = new TestCareer(series: 1);
        career.ChangeRecord(call => SeasonPassFunctions.Current(call).totalValue = 13);
        career.Clock.Move(TimeSpan.FromDays(TitleData.PassDays));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var (matches, player) = (career.Server.Matches, career.Login.PlayerId);
        matches.Leave(matches.Open("server", "match", matches.GetCriteria(player, GameModes.Exhibition)!, [player]), player);
        career.Clock.Move(TimeSpan.FromSeconds(1));
        Assert.NotEmpty(career.Call(server => server.PostRace_ForfeitRace()).lastPass);
    }
}

/*
 * Collects several kinds of reward, restarts the game after a given number of frames, and compares
 * the balance stored in the backend with the one that the game shows. The stored account is first
 * edited so that the rewards are due, and the game is restarted to load it. The rewards are then
 * collected one after the other on the same account, so each starts from the balance that the
 * previous one left.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>
/// Rewards are paid exactly once, even if the game is killed just after the player has pressed Collect.
/// </summary>
public class RewardCollectionTests
{
    /// <summary>
    /// Looked up at each use, so the lambdas below reach the current game even after a restart.
    /// </summary>
    private static global::Game Game => RaceTestFixture.Game;

    /// <summary>
    /// The managers' callbacks take different arguments. Each lambda drops them, so the test can
    /// treat all rewards alike.
    /// </summary>
    private static readonly (string Name, Action<Action> Collect)[] CollectibleRewards =
    [
        ("present of the day", onDone => Game.dailyLoginManager.Claim(_ => onDone())),
        ("free reward", onDone => Game.retentionRewards.freeRewards.ClaimFreeReward(_ => onDone())),
        ("week's prizes", onDone => Game.seasonRewardsManager.CollectSeasonEndAwards((_, _) => onDone())),
        ("tournament's prizes", onDone => Game.tournamentRewardsManager.CollectTournamentEndAwards(_ => onDone())),
        ("pass level", onDone => Game.seasonPassManager.ClaimRewards(0, SeasonPassClaimPath.Free, (_, _) => onDone())),
    ];

    /// <summary>
    /// With 0 the game restarts before a single frame has run after the request; 1 and 10 let it
    /// get further.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(10)]
    public void A_reward_is_paid_once_even_if_the_game_is_killed_while_it_is_being_collected(int frameCount)
    {
        using var run = new RaceTestFixture();
        // Moves the clock to a Monday, when the results of the last week and tournament are final.
        var now = Services.Current.Clock.UtcNow;
        // From a Wednesday in week 100, for example, this moves to three hours after the start of
        // week 101.
        run.AdvanceClock(DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(now) + 1).AddHours(3) - now);
        RunOnStoredAccount(account =>
        {
            // Scores go to the week and the tournament before the current ones, since only
            // finished ones pay prizes.
            var week = DayAndWeekCalculator.GetLeaderboardWeekIndex(account.Now) - 1;
            account.CareerProgress.Series = account.Number("TournamentUnlockTier");
            account.CareerProgress.Championship = account.Series.Championships[0];
            account.CareerProgress.HasJoinedSeries = true;
            foreach (var board in new[] { "PrizeMoney", "PrizeMoneyBronze" })
                account.Player.Statistics.Set(board, 9_000, week);
            account.Player.Statistics.Set(Tournaments.LeaderboardName, 90,
                TournamentSchedule.At(account.Now).ID - 1);
        });
        run.RestartGame();
        foreach (var (name, collectAndCallBack) in CollectibleRewards)
        {
            var balanceBeforeCollecting = GetStoredBalance();
            // The callback does nothing because the game may be gone before it is called.
            collectAndCallBack(() => { });
            for (var i = 0; i < frameCount; i++) run.RunFrame();
            run.RestartGame();
            var balanceAfterRestart = GetStoredBalance();
            Assert.Equal(balanceAfterRestart, GetShownBalance());
            // If the game was killed before the backend received the request, the reward can still be collected.
            if (balanceAfterRestart == balanceBeforeCollecting) Collect(collectAndCallBack);
            var paid = GetStoredBalance();
            // Neither currency may fall and at least one must change: from 100 money and 5 tokens,
            // 100 and 7 passes, but 90 and 7 fails.
            Assert.True(
                paid.Money >= balanceBeforeCollecting.Money && paid.Tokens >= balanceBeforeCollecting.Tokens
                && paid != balanceBeforeCollecting, name);
            // Another attempt on a reward already paid must still call back, and must leave the
            // balance as it is.
            Collect(collectAndCallBack);
            // The name is compared with itself only so that a failure shows which reward it
            // concerns.
            Assert.Equal((name, paid), (name, GetStoredBalance()));
            Assert.Equal(paid, GetShownBalance());
        }

        void Collect(Action<Action> collectAndCallBack)
        {
            var done = false;
            collectAndCallBack(() => done = true);
            run.RunUntil(() => done);
        }
    }

    private static T RunOnStoredAccount<T>(Func<ServerFunctionCall, T> change) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            change);

    private static void RunOnStoredAccount(Action<ServerFunctionCall> change) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            change);

    /// <summary>
    /// Reads the account in the backend, whereas GetShownBalance reads the game's own copy.
    /// </summary>
    private static (int Money, int Tokens) GetStoredBalance() =>
        RunOnStoredAccount(account => (account.Player.Money, account.Player.Tokens));

    private static (int Money, int Tokens) GetShownBalance() => (Game.financeManager.money, Game.financeManager.tokens);
}

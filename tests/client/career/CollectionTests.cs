/*
 * Runs several kinds of reward through a kill and restart, and compares the balances held by the
 * backend with those the game shows. The set-up gives the player results in last week's boards and
 * the previous tournament, so that there are prizes to collect. A reward is collected without
 * waiting for the answer, the game is restarted after the given number of frames, and the reward
 * is collected again. All rewards share one run, so each is measured against the balance left by
 * the one before.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>Rewards are paid exactly once, even if the game is killed just after the player has pressed Collect.</summary>
public class CollectionTests
{
    private static global::Game Game => RaceRun.Game;

    /// <summary>
    /// The callbacks drop their results and just signal onDone, so success is judged by the
    /// balances and not by what a claim reports.
    /// </summary>
    private static readonly (string Name, Action<Action> Collect)[] Collections =
    [
        ("present of the day", onDone => Game.dailyLoginManager.Claim(_ => onDone())),
        ("free reward", onDone => Game.retentionRewards.freeRewards.ClaimFreeReward(_ => onDone())),
        ("week's prizes", onDone => Game.endSeasonRewards.CollectSeasonEndAwards((_, _) => onDone())),
        ("tournament's prizes", onDone => Game.endTournamentRewards.CollectTournamentEndAwards(_ => onDone())),
        ("pass level", onDone => Game.seasonPassManager.ClaimRewards(0, SeasonPassClaimPath.Free, (_, _) => onDone())),
    ];

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(10)]
    public void Whatever_is_collected_is_paid_once_and_the_wallet_shows_what_the_backend_has(int frames)
    {
        using var run = new RaceRun();
        // Moves the clock to a Monday, when the results of the last week and tournament are final.
        var now = Services.Current.Clock.UtcNow;
        run.MoveClock(Calendar.WeekStart(Calendar.WeekIndex(now) + 1).AddHours(3) - now);
        Change(call =>
        {
            // The scores go into the week and the tournament just ended, hence the - 1 on both
            // numbers.
            var week = Calendar.BoardWeek(call.Now) - 1;
            call.CareerProgress.Series = call.Number("TournamentUnlockTier");
            call.CareerProgress.Championship = call.Series.Championships[0];
            call.CareerProgress.HasJoinedSeries = true;
            foreach (var board in new[] { "PrizeMoney", "PrizeMoneyBronze" }) call.Player.Statistics.Set(board, 9_000, week);
            call.Player.Statistics.Set(TournamentFunctions.Board, 90, TournamentClock.At(call.Now).ID - 1);
        });
        run.Restart();
        foreach (var (name, collect) in Collections)
        {
            var before = Record();
            collect(() => { });
            // With 0 frames the restart follows the call at once; with 1 or 10 the claim has had
            // that much time to proceed.
            for (var i = 0; i < frames; i++) run.Frame();
            run.Restart();
            var after = Record();
            Assert.Equal(after, Wallet());
            // If the game was killed before the backend received the request, the reward can still be collected.
            if (after == before) Collect(collect);
            var paid = Record();
            // A reward may raise money, tokens or both, but must lower neither.
            Assert.True(paid.Money >= before.Money && paid.Tokens >= before.Tokens && paid != before, name);
            Collect(collect);
            Assert.Equal((name, paid), (name, Record()));
            Assert.Equal(paid, Wallet());
        }

        void Collect(Action<Action> collect)
        {
            var done = false;
            collect(() => done = true);
            run.RunUntil(() => done);
        }
    }

    private static T Change<T>(Func<ServerCall, T> change) => ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, change);
    private static void Change(Action<ServerCall> change) => ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, change);
    private static (int Money, int Tokens) Record() => Change(call => (call.Player.Money, call.Player.Tokens));
    private static (int Money, int Tokens) Wallet() => (Game.financeManager.money, Game.financeManager.tokens);
}

/*
 * Plays the real game in a temporary folder and checks when watching an advert pays out. One test
 * first plays without published rewards, then writes an override file and clicks through the
 * offers, comparing the token balance after each. The other counts callbacks across restarts of
 * the game. Both advance the game with RunUntil or RunFrames and read its state from global
 * instances, so a StartedGame must be alive while they do.
 */
using System.Text.Json.Nodes;

namespace Tests;

/// <summary>
/// Sponsors' advertising cards, which the game only shows if the operator has published rewards for them.
/// </summary>
public sealed class AdvertTests : IDisposable
{
    private readonly string _testFolder = Directory.CreateTempSubdirectory("undercut-adverts-").FullName;

    public void Dispose() => Directory.Delete(_testFolder, recursive: true);

    [Fact]
    public void Only_adverts_that_were_watched_to_the_end_are_rewarded()
    {
        string key;
        using (var gameWithoutAdverts = new StartedGame(Path.Combine(_testFolder, "plain")).WaitForHomeScreen())
        {
            // Null means that the callback hasn't come yet, so a refusal (false) can be told from
            // no answer at all.
            bool? isRewarded = null;
            App.instance.adverts.WatchAdvert(AdvertisementManager.AdPlacementType.RewardVideo,
                wasWatched => isRewarded = wasWatched);
            Assert.True(gameWithoutAdverts.World.RunUntil(() => isRewarded != null));
            Assert.False(isRewarded);
            key = PlayFabUtils.SanitizeTitleDataKey("RetentionRewards");
        }

        var configOverridesFolder = Path.Combine(_testFolder, "published");
        Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata"));
        // The shipped file is the starting point, so only entry "0" of the advert rewards differs
        // from it.
        var rewards =
            JsonNode.Parse(File.ReadAllText(Path.Combine(VLTShared.ContentFolder.Root, "titledata",
                "RetentionRewards.json")))!;
        rewards["advertRewards"]!["0"] =
            JsonNode.Parse(
                """[{ "type": 2, "index": 0, "rewards": [{ "rewardType": 1, "rewardValue": 7 }] }, { "type": 2, "index": 1, "rewards": [{ "rewardType": 1, "rewardValue": 9 }] }]""");
        File.WriteAllText(Path.Combine(configOverridesFolder, "titledata", $"{key}.json"), rewards.ToJsonString());
        using var game =
            new StartedGame(Path.Combine(_testFolder, "career"),
                new() { ConfigOverridesFolder = configOverridesFolder }).WaitForHomeScreen();
        UIManager.instance.dialogBoxManager.HideAll(false);
        var offersDialog = Dialog<RetentionRewardsDialogBox>();
        var card = Dialog<AdvertDialogBox>();
        var tokens = Game.instance.financeManager.Get(Career.CurrencyType.Tokens);
        offersDialog.Show();
        // The gains are totals since before the loop: 0 after the cancelled advert, 7 after the
        // first offer, then 7 + 9 = 16. The first offer appears twice because cancelling must
        // leave it available.
        foreach (var (isWatchedToEnd, offerIndex, tokensGained) in new[] { (false, 0, 0), (true, 0, 7), (true, 1, 16) })
        {
            var offer = offersDialog.adEntries[offerIndex].button;
            Assert.True(game.World.RunUntil(() => offer is { Interactable: true, Node.Active: true }, 600));
            game.World.RunFrames(20);
            game.World.Click(offer);
            Assert.True(game.World.RunUntil(card.IsActive, 300));
            game.World.RunFrames(20);
            // The back button ends the advert early. Otherwise the clock jumps 15 seconds, after
            // which the card must close without a click.
            if (!isWatchedToEnd)
                game.World.Click(card.backButtons[0]);
            else
                Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(15));
            Assert.True(game.World.RunUntil(() => !card.IsActive(), 600));
            // These extra frames give a reward time to arrive, including one that a cancelled
            // advert shouldn't pay.
            game.World.RunFrames(150);
            Assert.Equal(tokens + tokensGained, Game.instance.financeManager.Get(Career.CurrencyType.Tokens));
        }
        Assert.DoesNotContain(offersDialog.adEntries,
            static offer => offer.button is { Interactable: true, Node.Active: true });
    }

    [Fact]
    public void After_a_restart_of_the_game_the_next_advert_is_shown_at_once()
    {
        using var game = new StartedGame(_testFolder).WaitForHomeScreen();
        // Fetched once and asked again after both restarts, so the test relies on this provider
        // outliving them.
        var cards = Services.Current.Adverts.Provider;
        var callbackCount = 0;
        WatchAdvert();
        Assert.True(game.World.RunUntil(() => callbackCount == 1));
        RestartGame();
        // The game restarts before this card closes, so its callback is never called.
        WatchAdvert();
        Assert.True(game.World.RunUntil(() => cards.IsShowing, 30));
        RestartGame();
        WatchAdvert();
        Assert.True(game.World.RunUntil(() => cards.IsShowing, 30));
        // Only the first advert has called back: the second was cut off by the restart, and the
        // third is still showing.
        Assert.Equal(1, callbackCount);

        void WatchAdvert() =>
            App.instance.adverts.WatchAdvert(AdvertisementManager.AdPlacementType.RewardVideo, _ => callbackCount++);

        void RestartGame()
        {
            App.instance.RestartGame(false, true);
            // Waiting for the boot state first keeps the old home screen from being taken for the
            // new one.
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300));
            game.WaitForHomeScreen();
        }
    }

    private static TDialog Dialog<TDialog>() where TDialog : UIDialogBox =>
        UIManager.instance.dialogBoxManager.GetDialog<TDialog>()!;
}

using System.Text.Json.Nodes;

namespace Tests;

/// <summary>Sponsors' advertising cards, which the game only shows if the operator has published rewards for them.</summary>
public sealed class AdvertTests : IDisposable
{
    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-adverts-").FullName;

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    [Fact]
    public void Only_a_card_that_was_watched_to_its_end_pays_and_only_where_there_are_cards()
    {
        string key;
        using (var plain = new StartedGame(Path.Combine(_folder, "plain")).WaitForHome())
        {
            bool? answer = null;
            App.instance.adverts.WatchAdvert(AdvertisementManager.AdPlacementType.RewardVideo, watched => answer = watched);
            Assert.True(plain.World.RunUntil(() => answer != null));
            Assert.False(answer);
            key = PlayFabUtils.SanitizeTitleDataKey("RetentionRewards");
        }

        var published = Path.Combine(_folder, "published");
        Directory.CreateDirectory(Path.Combine(published, "titledata"));
        var rewards = JsonNode.Parse(File.ReadAllText(Path.Combine(VLTShared.ContentFolder.Root, "titledata", "RetentionRewards.json")))!;
        rewards["advertRewards"]!["0"] = JsonNode.Parse("""[{ "type": 2, "index": 0, "rewards": [{ "rewardType": 1, "rewardValue": 7 }] }, { "type": 2, "index": 1, "rewards": [{ "rewardType": 1, "rewardValue": 9 }] }]""");
        File.WriteAllText(Path.Combine(published, "titledata", $"{key}.json"), rewards.ToJsonString());
        using var game = new StartedGame(Path.Combine(_folder, "career"), new() { Published = published }).WaitForHome();
        UIManager.instance.dialogBoxManager.HideAll(false);
        var (offers, card) = (Dialog<RetentionRewardsDialogBox>(), Dialog<SponsorCardDialogBox>());
        var tokens = UIGame.Current.Balance(Career.CurrencyType.Tokens);
        offers.Show();
        foreach (var (stays, at, gained) in new[] { (false, 0, 0), (true, 0, 7), (true, 1, 16) })
        {
            var offer = offers.adEntries[at].button;
            Assert.True(game.World.RunUntil(() => offer is { Interactable: true, Node.Active: true }, 600));
            game.World.RunFrames(20);
            game.World.Click(offer);
            Assert.True(game.World.RunUntil(card.IsActive, 300));
            game.World.RunFrames(20);
            if (!stays) game.World.Click(card.backButtons[0]);
            else Services.Current.Clock.Move(TimeSpan.FromSeconds(15));
            Assert.True(game.World.RunUntil(() => !card.IsActive(), 600));
            game.World.RunFrames(150);
            Assert.Equal(tokens + gained, UIGame.Current.Balance(Career.CurrencyType.Tokens));
        }
        Assert.DoesNotContain(offers.adEntries, static offer => offer.button is { Interactable: true, Node.Active: true });
    }

    [Fact]
    public void A_game_that_starts_again_shows_its_next_card_at_once()
    {
        using var game = new StartedGame(_folder).WaitForHome();
        var cards = Services.Current.Adverts.Provider;
        var answers = 0;
        Watch();
        Assert.True(game.World.RunUntil(() => answers == 1));
        Restart();
        // The game restarts before this card closes, so its callback is never called.
        Watch();
        Assert.True(game.World.RunUntil(() => cards.IsShowing, 30));
        Restart();
        Watch();
        Assert.True(game.World.RunUntil(() => cards.IsShowing, 30));
        Assert.Equal(1, answers);

        void Watch() => App.instance.adverts.WatchAdvert(AdvertisementManager.AdPlacementType.RewardVideo, _ => answers++);
        void Restart()
        {
            App.instance.RestartGame(false, true);
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300));
            game.WaitForHome();
        }
    }

    private static TDialog Dialog<TDialog>() where TDialog : UIDialogBox => UIManager.instance.dialogBoxManager.GetDialog<TDialog>()!;
}

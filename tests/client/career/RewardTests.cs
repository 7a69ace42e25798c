/*
 * Follows a reward from the backend's answer or an edited account into the client's balances and
 * owned cosmetics, and on to the dialogs that announce it. Some tests hand results to
 * Payout.Apply, which books them and returns the payout that a dialog shows. The event tests
 * instead change the stored account, load it into the client and let the event manager notice that
 * the event is over. Client state is reached through Game.instance, and replies and dialogs arrive
 * over time, so the tests wait with RunUntil before they check anything.
 */
using Backend;
using Career;
using Tests.Interface;
using Reward = Career.GlobalPlayerReward.RewardType;

namespace Tests.CareerPages;

public class RewardTests : InterfaceTest
{
    [Fact]
    public void Every_kind_of_reward_is_added_to_the_players_account()
    {
        var game = Game.instance;
        var userData = Game.instance.userDataManager;
        OpenScreen(UIScreenType.HomeScreen);
        // The result below reports a gain of 100 and a total of 250. Adding the gain to this 90
        // would give 190, so the expected 250 proves that the reported total is taken over.
        game.financeManager.SetMoney(90, true); // the game's balance doesn't include the last race's prize yet
        var livery = CarRenderManager.instance.liveryData!
            .First(entry => !userData.vehicleOwnership.IsLiveryOwned(entry.ID)).ID;
        // The same livery comes twice and must be owned and announced once. The tokens have
        // rewardAcquired set to false, so neither the balance nor the payout may contain them.
        List<GlobalPlayerResult> granted =
        [
            new() { rewardType = Reward.Money, rewardValue = 100, rewardTotalValue = 250 },
            new() { rewardType = Reward.Material_Rare2, rewardValue = 4, rewardTotalValue = 11 },
            new() { rewardType = Reward.Livery, rewardValue = livery },
            new() { rewardType = Reward.Livery, rewardValue = livery },
            new() { rewardType = Reward.Motto, rewardItemID = "74" },
            new() { rewardType = Reward.PaddockTokens, rewardValue = 999, rewardAcquired = false },
        ];
        // Read before the payout is applied, because the refused 999 tokens must leave exactly
        // this amount.
        var tokens = game.financeManager.tokens;

        var payout = Payout.Apply(granted, TallyhornManager.VCEarningEvent.FreeRewards);

        Assert.Equal((250, tokens, 11),
            (game.financeManager.money, game.financeManager.tokens, userData.GetAmountOfDevelopmentItem(4)));
        // Single with an expected value demands exactly one match: a second copy of the livery's
        // ID would fail, while other liveries may be in the list.
        Assert.Single(userData.vehicleOwnership.liveries, livery);
        Assert.True(userData.IsCosmeticOwned(CosmeticType.motto, "74"));
        Assert.Equal([(CosmeticType.livery, $"{livery}"), (CosmeticType.motto, "74")], payout.Cosmetics);

        var closedDialogCount = 0;
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(payout, then: () => closedDialogCount++);
        var rewardDialog = Dialogs.GetDialog<PurchaseCompleteDialogBox>()!;
        // Two presses in a row imitate an impatient player. The callback must still run only once.
        rewardDialog.OnContinueButton();
        rewardDialog.OnContinueButton();
        Assert.True(RunUntil(() => closedDialogCount > 0));
        // The wait above ends at the first callback. These extra seconds give a late second one
        // the time to show up in the count.
        RunSeconds(3);
        Assert.Equal(1, closedDialogCount);
    }

    [Fact]
    public void When_a_reward_is_collected_its_amount_counts_down_but_its_title_does_not_change()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var rewardDialog = Dialogs.GetDialog<PurchaseCompleteDialogBox>()!;
        rewardDialog.Show(
            Payout.Apply(new GlobalPlayerResult
                { rewardType = Reward.PaddockTokens, rewardValue = 700, rewardTotalValue = 900 }), "+700");

        rewardDialog.OnContinueButton();

        // The amount differs from "+700" as soon as the countdown has begun. Only then does the
        // check of the title mean anything, since both start with the same text.
        Assert.True(RunUntil(() => rewardDialog.mainItem.cell.value.Text != "+700"));
        Assert.Equal("+700", rewardDialog.itemName.Text);
    }

    [Fact]
    public void When_an_event_ends_the_player_gets_the_cosmetics_for_his_leaderboard_place()
    {
        var game = Game.instance;
        var eventContent = Run.SampleAccount.Backend.Server.Content.WeeklyEvents;
        OpenScreen(UIScreenType.HomeScreen);
        var eventData = eventContent.EventsChampionshipData[0];
        // The client holds its own copy of the championship, so the chained assignment gives both
        // copies the same reward structure.
        eventData.rewardStructure = game.eventManager.GetEventChampionshipData(eventData.id)!.rewardStructure =
            EventRewardStructureType.Leaderboard;
        eventContent.LeaderboardRewards =
        [
            new()
            {
                // The ID has to equal the event's rewardID, since that is the link between an
                // event and its table of prizes.
                id = eventData.rewardID,
                brackets = [new() { money = 70, rewards = [new() { type = EventRewardType.Motto, value = "74" }] }]
            }
        ];
        // Both fields get the event's ID, which makes this event the last one that the player took
        // part in. Without that there would be no result to announce.
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA).lastPlayedEventID
                = account.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA)
                    .lastPlayedLeaderboardVersion = eventData.id);
        var isLoaded = false;
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([PlayerDataKeys.PLAYER_EVENT_DATA.Name]),
            reply =>
            {
                game.userDataManager.LoadUserData(reply.Data, 0, true);
                isLoaded = true;
            });
        // The update is requested only when the edited account has been loaded and no earlier
        // update is still running.
        Assert.True(RunUntil(() => isLoaded && !game.eventManager.IsUpdating));
        game.eventManager.TryUpdateData(true);

        var eventEndedDialog = Dialogs.GetDialog<EventEndedDialogBox>()!;
        var cosmeticsDialog = Dialogs.GetDialog<CosmeticAwardedDialogBox>()!;
        Assert.True(RunUntil(() => eventEndedDialog.IsActive()));
        eventEndedDialog.OnContinueButton();
        Assert.True(RunUntil(() => cosmeticsDialog.IsActive()));
        Assert.True(game.userDataManager.IsCosmeticOwned(CosmeticType.motto, "74"));
        Assert.EndsWith(Localisation.Localise(Texts.Bottom25), cosmeticsDialog.rewards[0].bracket.Text);
        Assert.False(game.userDataManager.IsWaitingOnEventReward());
    }

    /// <summary>The events take turns, so a player may win the same cosmetic items again. He then gets tokens.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_winner_of_an_event_gets_exactly_the_tokens_that_are_shown(bool hasWonBefore)
    {
        var game = Game.instance;
        var content = Run.SampleAccount.Backend.Server.Content.WeeklyEvents;
        var eventData = content.EventsChampionshipData.First(championship =>
            championship.rewardStructure == EventRewardStructureType.Leaderboard);
        // Single throws unless the content has exactly one bracket for the top percent.
        var prizes = content.LeaderboardRewards.First(rewards => rewards.id == eventData.rewardID).brackets
            .Single(bracket => bracket.bracketType == EventBracketPercentage.Top1).rewards;
        OpenScreen(UIScreenType.HomeScreen);
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            const int eventNumber = 1;
            var lastPlayedEvent = account.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA);
            lastPlayedEvent.lastPlayedEventID = eventData.id;
            lastPlayedEvent.lastPlayedLeaderboardVersion = eventNumber;
            // The score is stored under the same number as lastPlayedLeaderboardVersion, so it
            // counts for the event that the player took part in. It is meant to be high enough for
            // the top bracket.
            account.Player.Statistics.Set(WeeklyEvents.LeaderboardName, 1_000_000, eventNumber);
            if (!hasWonBefore) return;
            // Owning the prizes beforehand turns the later win into a duplicate. Each prize must
            // map to a cosmetic type, or reading Value throws.
            foreach (var prize in prizes)
                account.GiveCosmeticOrTokens(EventRewardItem.GetCosmeticType(prize.type)!.Value, prize.value);
        });
        var isLoaded = false;
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest(), reply =>
        {
            game.userDataManager.LoadUserData(reply.Data, 0, true);
            isLoaded = true;
        });
        Assert.True(RunUntil(() => isLoaded && !game.eventManager.IsUpdating));
        game.eventManager.TryUpdateData(true);

        var dialog = Dialogs.GetDialog<EventEndedDialogBox>()!;
        Assert.True(RunUntil(() => dialog.IsActive()));
        // Taken while the dialog is open but before it is confirmed, so the difference below
        // covers just what the confirmation brings.
        var ownedTokens = game.financeManager.Get(CurrencyType.Tokens);
        // Single requires exactly one visible reward cell. Its text must be a plain whole number,
        // because int.Parse rejects group separators by default.
        var shownTokens = int.Parse(dialog.rewards.Single(cell => cell.Node.IsSelfActive).value.Text);
        dialog.OnContinueButton();
        Assert.True(RunUntil(() => !dialog.IsActive()));
        Assert.Equal(shownTokens, game.financeManager.Get(CurrencyType.Tokens) - ownedTokens);
    }

    [Fact]
    public void A_livery_won_in_an_event_is_announced_on_the_home_screen_and_can_be_used_at_once()
    {
        var game = Game.instance;
        var cosmeticsDialog = Dialogs.GetDialog<CosmeticAwardedDialogBox>()!;
        OpenScreen(UIScreenType.HomeScreen);
        // The livery must not be owned yet, or the ownership check below would pass without the
        // award.
        var livery = CarRenderManager.instance.liveryData!.First(entry => !InventoryManager.IsLiveryOwned(entry.ID));
        game.userDataManager.ParseNewCosmeticItems([new() { ItemType = "livery", ItemID = $"{livery.ID}" }], true);
        game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.EventReward);

        Assert.True(RunUntil(() => cosmeticsDialog.IsActive()));
        Assert.True(InventoryManager.IsLiveryOwned(livery.ID));
        cosmeticsDialog.OnShowMe();
        Assert.True(RunUntil(() => UIManager.instance.currentScreen is LiveryScreen));
    }

    [Fact]
    public void Winning_a_duplicate_reward_during_an_event_does_not_open_the_event_ended_dialog()
    {
        var game = Game.instance;
        OpenScreen(UIScreenType.HomeScreen);
        game.eventManager.SetSchedule(new() { state = EventData.State.Running, data = new() { id = 3 } });
        // The player has taken part in event 3 while it is still running, so there is no final
        // result to show yet.
        game.userDataManager.MarkEventAsPlayed(3, 3, 0);
        game.userDataManager.ParseNewCosmeticItems([new() { ItemType = "motto", ItemID = "74", IsDuplicate = true }],
            true);
        game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.EventReward);

        // Once the notification has left the queue, it has been handled. Checking earlier would
        // pass merely because nothing had happened yet.
        Assert.True(RunUntil(() =>
            !game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.EventReward)));
        RunSeconds(1);
        Assert.False(Dialogs.GetDialog<EventEndedDialogBox>()!.IsActive());
    }
}

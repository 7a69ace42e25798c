using Career;
using Tests.Interface;
using Reward = Career.GlobalPlayerReward.RewardType;

namespace Tests.CareerPages;

public class RewardTests : InterfaceTest
{
    [Fact]
    public void A_reward_of_any_kind_arrives_where_it_belongs_with_the_balance_of_the_answer()
    {
        var (game, user) = (Game.instance, Game.instance.userDataManager);
        OpenScreen(UIScreenType.HomeScreen);
        game.financeManager.SetMoney(90, true);    // the game's balance doesn't include the last race's prize yet
        var livery = CarRenderManager.instance.liveryData!.First(entry => !user.vehicleOwnership.IsLiveryOwned(entry.ID)).ID;
        List<GlobalPlayerResult> granted =
        [
            new() { rewardType = Reward.Money, rewardValue = 100, rewardTotalValue = 250 },
            new() { rewardType = Reward.Material_Rare2, rewardValue = 4, rewardTotalValue = 11 },
            new() { rewardType = Reward.Livery, rewardValue = livery }, new() { rewardType = Reward.Livery, rewardValue = livery },
            new() { rewardType = Reward.Motto, rewardItemID = "74" },
            new() { rewardType = Reward.PaddockTokens, rewardValue = 999, rewardAcquired = false },
        ];
        var tokens = game.financeManager.tokens;

        var payout = Payout.Apply(granted, TallyhornManager.VCEarningEvent.FreeRewards);

        Assert.Equal((250, tokens, 11), (game.financeManager.money, game.financeManager.tokens, user.GetAmountOfDevelopmentItem(4)));
        Assert.Single(user.vehicleOwnership.liveries, livery);
        Assert.True(user.IsCosmeticOwned(CosmeticType.motto, "74"));
        Assert.Equal([(CosmeticType.livery, $"{livery}"), (CosmeticType.motto, "74")], payout.Looks);

        var arrived = 0;
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(payout, then: () => arrived++);
        var yours = Dialogs.GetDialog<PurchaseCompleteDialogBox>()!;
        yours.OnContinueButton();
        yours.OnContinueButton();
        Assert.True(RunUntil(() => arrived > 0));
        RunSeconds(3);
        Assert.Equal(1, arrived);
    }

    [Fact]
    public void Only_the_amount_won_runs_out_while_it_flies_into_the_wallet()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var yours = Dialogs.GetDialog<PurchaseCompleteDialogBox>()!;
        yours.Show(Payout.Apply(new GlobalPlayerResult { rewardType = Reward.PaddockTokens, rewardValue = 700, rewardTotalValue = 900 }), "+700");

        yours.OnContinueButton();

        Assert.True(RunUntil(() => yours.main.cell.value.Text != "+700"));
        Assert.Equal("+700", yours.itemName.Text);
    }

    [Fact]
    public void An_event_that_is_over_pays_for_the_place_on_its_board_and_shows_the_looks_won()
    {
        var (game, content) = (Game.instance, Run.Account.Backend.Server.Content.Events);
        OpenScreen(UIScreenType.HomeScreen);
        var eventData = content.EventsChampionshipData[0];
        eventData.rewardStructure = game.eventManager.GetEventChampionshipData(eventData.id)!.rewardStructure = EventRewardStructureType.Leaderboard;
        content.LeaderboardRewards = [new() { id = eventData.rewardID, brackets = [new() { money = 70, rewards = [new() { type = EventRewardType.Motto, value = "74" }] }] }];
        Run.Account.Arrange(call => call.Player.Get<PlayerEventData>(Backend.EventFunctions.PlayedKey).lastPlayedEventID
            = call.Player.Get<PlayerEventData>(Backend.EventFunctions.PlayedKey).lastPlayedLeaderboardVersion = eventData.id);
        var read = false;
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([Backend.EventFunctions.PlayedKey]), reply =>
        {
            game.userDataManager.LoadUserData(reply.Data, 0, true);
            read = true;
        });
        Assert.True(RunUntil(() => read && !game.eventManager.IsUpdating));
        game.eventManager.TryUpdateData(true);

        var (ended, looks) = (Dialogs.GetDialog<EventEndedDialogBox>()!, Dialogs.GetDialog<CosmeticAwardedDialogBox>()!);
        Assert.True(RunUntil(() => ended.IsActive()));
        ended.OnContinueButton();
        Assert.True(RunUntil(() => looks.IsActive()));
        Assert.True(game.userDataManager.IsCosmeticOwned(CosmeticType.motto, "74"));
        Assert.EndsWith(Localisation.Localise(Texts.Bottom25), looks.rewards[0].bracket.Text);
        Assert.False(game.userDataManager.IsWaitingOnEventReward());
    }

    [Fact]
    public void A_livery_that_the_points_of_an_event_have_won_is_shown_at_home_and_can_be_put_on_at_once()
    {
        var (game, looks) = (Game.instance, Dialogs.GetDialog<CosmeticAwardedDialogBox>()!);
        OpenScreen(UIScreenType.HomeScreen);
        var livery = CarRenderManager.instance.liveryData!.First(entry => !InventoryManager.IsLiveryOwned(entry.ID));
        game.userDataManager.ParseNewCosmeticItems([new() { ItemType = "livery", ItemID = $"{livery.ID}" }], true);
        game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.EventReward);

        Assert.True(RunUntil(() => looks.IsActive()));
        Assert.True(InventoryManager.IsLiveryOwned(livery.ID));
        looks.OnShowMe();
        Assert.True(RunUntil(() => UIManager.instance.currentScreen is LiveryScreen));
    }

    [Fact]
    public void A_look_that_an_event_brings_a_second_time_doesnt_end_it()
    {
        var game = Game.instance;
        OpenScreen(UIScreenType.HomeScreen);
        game.eventManager.Take(new() { state = EventData.State.Running, data = new() { id = 3 } });
        game.userDataManager.SetEventPlayed(3, 3, 0);
        game.userDataManager.ParseNewCosmeticItems([new() { ItemType = "motto", ItemID = "74", IsDuplicate = true }], true);
        game.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.EventReward);

        Assert.True(RunUntil(() => !game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.EventReward)));
        RunSeconds(1);
        Assert.False(Dialogs.GetDialog<EventEndedDialogBox>()!.IsActive());
    }
}

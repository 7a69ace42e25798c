using Career;
using Engine;
using Tests.Interface;
using Reward = Career.GlobalPlayerReward.RewardType;

namespace Tests.CareerPages;

public class RewardTests : InterfaceTest
{
    [Fact]
    public void A_reward_of_any_kind_arrives_where_it_belongs_with_the_balance_of_the_answer()
    {
        var (game, user) = (Game.instance, Game.instance.userDataManager);
        Go(UIScreenType.HomeScreen);
        game.financeManager.SetMoney(90, true);    // one race behind the backend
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

        var payout = Payout.Take(granted, TallyhornManager.VCEarningEvent.FreeRewards);

        Assert.Equal((250, tokens, 11), (game.financeManager.money, game.financeManager.tokens, user.GetAmountOfDevelopmentItem(4)));
        Assert.Single(user.vehicleOwnership.liveries, livery);
        Assert.True(user.IsCosmeticOwned(CosmeticType.motto, "74"));
        Assert.Equal([(CosmeticType.livery, $"{livery}"), (CosmeticType.motto, "74")], payout.Looks);

        var arrived = 0;
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(payout, then: () => arrived++);
        var yours = Dialogs.GetDialog<PurchaseCompleteDialogBox>()!;
        yours.OnContinueButton();
        yours.OnContinueButton();
        Assert.True(Until(() => arrived > 0));
        Seconds(3);
        Assert.Equal(1, arrived);
    }
}

using Career;

/// <summary>The membership as the game knows it: a token among the player's items, rewards into the player's wallet.</summary>
public sealed class PlayerMembershipAccount : IMembershipAccount
{
    public ItemInstance? Token => Game.instance.inventoryManager.GetVIPToken();

    public void ApplyRewards(PlayerRewardResult rewards)
    {
        var pay = Payout.Take(rewards);
        if (UIManager.InstanceExists && UIManager.instance.currentScreen is StoreScreen shop) pay.Fly(shop.Membership);
    }

    public void CollectReward(Action<MembershipReward> onReply, Action onFailure) => BackendCalls.Send(server => server.VIP_CollectReward(), onReply, onFailure, waits: true);
}

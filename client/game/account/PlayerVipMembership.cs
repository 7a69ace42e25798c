using Career;

/// <summary>
/// Finds the player's VIP membership among his items, and adds the rewards for members to his balances.
/// </summary>
public sealed class PlayerVipMembership : IVipMembership
{
    public ItemInstance? MembershipItem => Game.instance.inventoryManager.GetVIPToken();

    public void ApplyRewards(PlayerRewardResult rewards)
    {
        var pay = Payout.Apply(rewards);
        if (UIManager.InstanceExists && UIManager.instance.currentScreen is StoreScreen shop)
            pay.FlyToWallet(shop.MembershipCard);
    }

    public void CollectReward(Action<MembershipReward> onReply, Action onFailure) =>
        BackendClient.Send(server => server.VIP_CollectReward(), onReply, onFailure, blocksInput: true);
}

using Career;

/// <summary>Connects the VIP membership to the game: its token is one of the player's items, and its rewards are added to his balances.</summary>
public sealed class PlayerMembershipAccount : IMembershipAccount
{
    public ItemInstance? MembershipToken => Game.instance.inventoryManager.GetVIPToken();

    public void ApplyRewards(PlayerRewardResult rewards)
    {
        var pay = Payout.Apply(rewards);
        if (UIManager.InstanceExists && UIManager.instance.currentScreen is StoreScreen shop) pay.FlyToBalances(shop.MembershipCard);
    }

    public void CollectReward(Action<MembershipReward> onReply, Action onFailure) => BackendCalls.Send(server => server.VIP_CollectReward(), onReply, onFailure, blocksInput: true);
}

using Career;

namespace Backend;

/// <summary>Credits players for the friends whom they have brought to the game.</summary>
public static class Referrals
{
    private const int MaxReferrals = 100;

    /// <summary>
    /// Credits the friend who brought this player to the game, once the new team has reached the second
    /// series. The number of credited players is limited, otherwise one could found teams just for the reward.
    /// </summary>
    public static void CreditReferrer(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.Referrer)) return;
        var id = call.Player.Get(PrivateDataKeys.Referrer, () => "");
        if (id == "") return;
        call.Player.Set(PrivateDataKeys.Referrer, "");
        call.Session.LockPlayerRecord(id);
        if (PlayerRecord.Find(call.Session, id, call.Now) is not { } friend
            || (friend.Get(PrivateDataKeys.ReferralCount) is var referralCount && referralCount >= MaxReferrals))
            return;
        friend.Set(PrivateDataKeys.ReferralCount, referralCount + 1);
        friend.Get(PlayerDataKeys.REFERRED_FRIENDS).Add(call.Player.NameForOthers);
        friend.Save();
    }
}

using Career;

namespace Backend;

/// <summary>
/// What players get for watching adverts, which are sponsor's cards: some rewards, but nothing that costs tokens.
/// </summary>
public static class AdvertRules
{
    /// <summary>
    /// Uses up the advert (a sponsor's card) that the player has watched to its end, so that each advert
    /// counts only once. Returns false if there is none.
    /// </summary>
    public static bool TryRedeemWatchedAdvert(ServerFunctionCall call)
    {
        var advertViewingState = call.Player.Get(PrivateDataKeys.AdvertCountAndEndTime);
        if (advertViewingState.EndsAt < 0 || advertViewingState.EndsAt > call.NowMs) return false;
        advertViewingState.EndsAt = -1;
        return true;
    }

    /// <summary>
    /// Refuses requests that offer a watched advert instead of tokens, because the game has no adverts for that.
    /// </summary>
    public static void RefuseAdvertAsPayment(bool isPaidByAdvert)
    {
        if (isPaidByAdvert) throw new RefusedException("This game has no adverts.");
    }
}

/*
 * Stores one number per currency in an array indexed by CurrencyType and tells listeners about
 * changes through an event. New balances usually go through Set, which also updates the displayed
 * balance; amounts are added to the array directly, and the display is left alone. Methods that
 * write several currencies hold the event back until all are stored, or send none.
 */
using Career;

/// <summary>
/// The game's copy of the player's balances. The backend decides the real balances, and the
/// game updates this copy when a reply from the backend contains a new balance or a reward.
/// </summary>
public sealed class FinanceManager
{
    public event Action? OnFinanceManagerUpdated;

    /// <summary>
    /// CurrencyType.Count sets the length, and CurrencyID must list its IDs in the order of the
    /// enum, because both are read with the same index.
    /// </summary>
    private readonly int[] mCurrency = new int[(int)CurrencyType.Count];

    public static string[] CurrencyID => Currencies.CurrencyID;

    public int money => Get(CurrencyType.Money);
    public int tokens => Get(CurrencyType.Tokens);
    public int eventCurrency => Get(CurrencyType.EventCurrency);
    public int tournamentTokens => Get(CurrencyType.TournamentTokens);
    public int instantResearchTokens => Get(CurrencyType.InstantResearchTokens);

    /// <summary>
    /// The cast turns a negative type into a huge number, so one comparison rejects both ends;
    /// Count itself gives 0.
    /// </summary>
    public int Get(CurrencyType type) => (uint)type < (uint)mCurrency.Length ? mCurrency[(int)type] : 0;

    public void SetMoney(int amount, bool shouldShowGainsAtOnce = false) =>
        Set(CurrencyType.Money, amount, shouldShowGainsAtOnce, true);

    public void SetTokens(int amount, bool shouldShowGainsAtOnce = false) =>
        Set(CurrencyType.Tokens, amount, shouldShowGainsAtOnce, true);

    public void SetEventCurrency(int amount, bool shouldShowGainsAtOnce = false) =>
        Set(CurrencyType.EventCurrency, amount, shouldShowGainsAtOnce, true);

    public void SetTournamentTokens(int amount, bool shouldShowGainsAtOnce = false) =>
        Set(CurrencyType.TournamentTokens, amount, shouldShowGainsAtOnce, true);

    public void SetInstantResearchTokens(int amount, bool shouldShowGainsAtOnce = false) =>
        Set(CurrencyType.InstantResearchTokens, amount, shouldShowGainsAtOnce, true);

    public void Set(CurrencyType type, int amount, bool shouldShowGainsAtOnce, bool shouldNotifyBalanceListeners)
    {
        if ((uint)type >= (uint)mCurrency.Length) return;
        mCurrency[(int)type] = amount;
        // UpdateToBalance is given no amount, so the array is written first. Without permission to
        // increase, a gain is left for an animation such as FlyToWallet to count up.
        DisplayedBalance.OfCurrency(type).UpdateToBalance(canIncreaseAmount: shouldShowGainsAtOnce);
        if (shouldNotifyBalanceListeners) SendCurrencyValuesUpdatedEvent();
    }

    public void ModifyCurrency(int delta, CurrencyType type)
    {
        if ((uint)type >= (uint)mCurrency.Length) return;
        mCurrency[(int)type] += delta;
        SendCurrencyValuesUpdatedEvent();
    }

    public void SendCurrencyValuesUpdatedEvent() => OnFinanceManagerUpdated?.Invoke();

    /// <summary>
    /// A null map or a missing ID leaves the balance as it was. No event is sent.
    /// </summary>
    public void ParseVirturalCurrencyInventorySetup(Dictionary<string, int>? map)
    {
        for (var i = 0; i < mCurrency.Length; i++)
            if (map != null && map.TryGetValue(CurrencyID[i], out var balance))
                Set((CurrencyType)i, balance, shouldShowGainsAtOnce: true, shouldNotifyBalanceListeners: false);
    }

    public void ParseVirturalCurrencyDeltas(Dictionary<string, int> map)
    {
        // A missing ID adds 0.
        for (var i = 0; i < mCurrency.Length; i++) mCurrency[i] += map.GetValueOrDefault(CurrencyID[i]);
        SendCurrencyValuesUpdatedEvent();
    }

    /// <summary>Applies a result whose numbers are the new balances, not the amounts that were added.</summary>
    public void ParsePlayerRewardResult(PlayerRewardResult? result)
    {
        if (result == null) return;
        // A null balance means no change, so only the others are stored; the single event below
        // comes after the last of them.
        foreach (var (type, balance) in new[]
            {
                (CurrencyType.Money, result.MN),
                (CurrencyType.Tokens, result.PT),
                (CurrencyType.EventCurrency, result.EC),
                (CurrencyType.TournamentTokens, result.TT),
                (CurrencyType.InstantResearchTokens, result.IR),
            })
            if (balance is { } value)
                Set(type, value, false, false);
        SendCurrencyValuesUpdatedEvent();
    }

    /// <summary>
    /// Adds a reward if it is a currency; otherwise returns false. If the
    /// reward contains the new balance, that is used instead of the amount.
    /// </summary>
    public bool TryAddRewardResult_Finances(GlobalPlayerResult? result, TallyhornManager.VCEarningEvent? reason = null)
    {
        // A type outside the array isn't a currency, and false lets the caller handle it in
        // another way.
        if (result == null || (uint)result.rewardType >= (uint)mCurrency.Length) return false;
        var type = (CurrencyType)result.rewardType;
        // With a balance of 100, a total of 150 adds 50, whatever rewardValue says. A total of 0
        // counts as absent, so rewardValue is added.
        ModifyCurrency(result.rewardTotalValue > 0 ? result.rewardTotalValue - Get(type) : result.rewardValue, type);
        if (reason is { } kind) TallyhornManager.OnVirtualCurrencyEarningEvent(kind, type, result.rewardValue);
        return true;
    }

    /// <summary>
    /// An unknown ID gives Count, for which Get returns 0 and Set does nothing.
    /// </summary>
    public static CurrencyType GetCurrencyType(string id) =>
        Array.IndexOf(CurrencyID, id) is >= 0 and var index ? (CurrencyType)index : CurrencyType.Count;

    public static bool IsCurrencyType(string id, CurrencyType type) =>
        (uint)type < (uint)CurrencyID.Length && CurrencyID[(int)type] == id;
}

using VLTShared;

namespace Career;

/// <summary>
/// Calculates the entry fees for races. A player who can't afford
/// the fee, and has too few tokens to buy money, pays what he has.
/// </summary>
public static class EntryFees
{
    /// <summary>
    /// How many tokens the smallest pack of money costs. A player
    /// with at least that many tokens can always pay his entry fee.
    /// </summary>
    public const int MoneyPackPriceInTokens = 10;

    public static int GetAffordableFee(int price, int money, int tokens) =>
        tokens < MoneyPackPriceInTokens ? Math.Min(price, money) : price;

    public static int Money(ChampionshipData championship, int money, int tokens) =>
        GetAffordableFee(championship.RaceEntryFee, money, tokens);
}

/// <summary>An entry fee for a race that hasn't taken place yet.</summary>
public sealed class PaidFee
{
    public GameModes Mode;
    /// <summary>How much of the fee was paid in money, in tokens and in event currency.</summary>
    public int MN, PT, EC;

    /// <summary>
    /// A random number that identifies the fee. Null for races with friends,
    /// and for fees that an older version of the game stored without it.
    /// </summary>
    public long? Number;

    /// <summary>
    /// The ID of the championship in which the player raced when he paid. Null
    /// for fees that an older version of the game stored without it.
    /// </summary>
    public int? Championship;

    /// <summary>The number of the event for which the fee was paid; null outside events.</summary>
    public int? Event;

    public bool IsFree() => MN + PT + EC == 0;
}

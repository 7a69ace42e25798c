using VLTShared;

namespace Career;

/// <summary>What a team pays to go on racing. A player who can't buy money with tokens any more pays what he has.</summary>
public static class EntryFees
{
    /// <summary>The price in tokens of the smallest pack of money. A player who has that many can always raise a fee.</summary>
    public const int TokensForMoney = 10;

    public static int Affordable(int price, int money, int tokens) => tokens < TokensForMoney ? Math.Min(price, money) : price;

    public static int Money(ChampionshipData championship, int money, int tokens) => Affordable(championship.RaceEntryFee, money, tokens);
}

/// <summary>A fee that was paid for a race that hasn't been run.</summary>
public sealed class PaidFee
{
    public GameModes Mode;
    public int MN, PT, EC;

    /// <summary>Identifies the fee. Null for races with friends, and for fees that were paid before games stored this number.</summary>
    public long? Number;

    /// <summary>Null for fees that were paid before games stored this.</summary>
    public int? Championship;

    /// <summary>The number of the event that it was paid for.</summary>
    public int? Event;

    public bool WasFree() => MN + PT + EC == 0;
}

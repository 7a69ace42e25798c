using VLTShared;

namespace Career;

/// <summary>What a team pays to go on racing. Whoever has nothing left to sell pays what he has.</summary>
public static class EntryFees
{
    /// <summary>The price in tokens of the smallest pack of money. Who has as many can always raise a fee.</summary>
    public const int TokensForMoney = 10;

    public static int Affordable(int price, int money, int tokens) => tokens < TokensForMoney ? Math.Min(price, money) : price;

    public static int Money(ChampionshipData championship, int money, int tokens) => Affordable(championship.RaceEntryFee, money, tokens);
}

/// <summary>A fee that was paid for a race that hasn't been run.</summary>
public sealed class PaidFee
{
    public GameModes Mode;
    public int MN, PT, EC;

    /// <summary>No other has it. Friends' races have none, nor does what was paid before games noted it.</summary>
    public long? Number;

    /// <summary>Unknown of what was paid before games noted it.</summary>
    public int? Championship;

    /// <summary>The number of the event that it was paid for.</summary>
    public int? Event;

    public bool WasFree() => MN + PT + EC == 0;
}

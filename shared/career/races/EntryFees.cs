namespace Career;

/// <summary>What a team pays to go on racing. Whoever has nothing left to sell pays what he has.</summary>
public static class EntryFees
{
    /// <summary>The price in tokens of the smallest pack of money. Who has as many can always raise a fee.</summary>
    public const int TokensForMoney = 10;

    public static int Affordable(int price, int money, int tokens) => tokens < TokensForMoney ? Math.Min(price, money) : price;

    public static int Money(ChampionshipData championship, int money, int tokens) => Affordable(championship.RaceEntryFee, money, tokens);
}

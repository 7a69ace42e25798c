namespace Career;

/// <summary>What teams pay to race.</summary>
public static class EntryFees
{
    /// <summary>The price in tokens of the smallest pack of money. Who has as many can always raise a fee.</summary>
    public const int TokensForMoney = 10;

    /// <summary>The fee of a championship. A team with neither money nor tokens to sell races for what it has.</summary>
    public static int Money(ChampionshipData championship, int money, int tokens) =>
        tokens < TokensForMoney ? Math.Min(championship.RaceEntryFee, money) : championship.RaceEntryFee;
}

using Career;

namespace Backend;

/// <summary>What drivers ask and how they judge an offer.</summary>
public static class ContractRules
{
    /// <summary>How much pay, crew, freedom and the better car weigh, by what the driver is like.</summary>
    private static readonly (int Pay, int Staff, int Freedom, int Car)[] Tastes = [(45, 20, 25, 10), (30, 35, 25, 10), (30, 15, 45, 10)];

    public static int Taste(string driver) => int.Parse(driver.AsSpan(2)) % Tastes.Length;

    /// <summary>An offer's worth to him, 0 to 100. He signs from his deal point on.</summary>
    public static int Rate(string driver, int carQuality, int pay, int staff, int length)
    {
        var taste = Tastes[Taste(driver)];
        return (int)Math.Round(taste.Pay * pay / 4.0 + taste.Staff * staff / 3.0 + taste.Freedom * (1 - length / 4.0) + taste.Car * carQuality / 2.0,
            MidpointRounding.ToEven);
    }

    public static int SigningCost(CareerContent content, Owned<DriverCardState> driver, int cost) =>
        Discounted(cost, FirstBonus(content, driver, "CONTRACT_COST_PCT"));

    public static int RenewalCost(CareerContent content, Owned<DriverCardState> driver, DriverContractDetails contract) =>
        Discounted(contract.Cost, FirstBonus(content, driver, "CONTRACTCOST"));

    private static int Discounted(int cost, int percent) => (int)Math.Round(cost * (1 - percent / 100.0), MidpointRounding.ToEven);

    /// <summary>His permanent trait speaks first, then the moods in their order.</summary>
    private static int FirstBonus(CareerContent content, Owned<DriverCardState> driver, string bonus)
    {
        var permanent = content.Driver(driver.Item.ItemId)!.TraitIds[driver.State.TraitLevel];
        foreach (var id in driver.State.TemporaryTraits.Select(trait => trait.ID).Prepend(permanent))
            if (content.StatsTraits.TryGetValue(id, out var trait) && trait.B.TryGetValue(bonus, out var value) && value != 0) return value;
        return 0;
    }

    public static int Overall(CareerContent content, Owned<DriverCardState> driver) =>
        (int)MathF.Floor(content.Driver(driver.Item.ItemId)!.Stats.Zip(driver.State.Stats, (stat, delta) => stat + delta).Sum() / 6f);
}

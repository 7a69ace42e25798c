/*
 * Describes a reward as amounts read from JSON under short names, with inventory items as a list
 * of IDs and counts. Rewards can be merged into a total, checked against a server result before it
 * is applied, or written as text. The small classes at the end attach a reward to a position, a
 * level or a season.
 */
using System.Text;
using System.Text.Json.Serialization;
using Career;

/// <summary>The reward for a place, a level or a season, as the remote configuration contains it.</summary>
public sealed class RewardDefinition
{
    /// <summary>
    /// System.Text.Json skips fields by default, so the options that read this class must include
    /// them.
    /// </summary>
    [JsonPropertyName("MN")] public int money;
    [JsonPropertyName("PT")] public int tokens;
    [JsonPropertyName("TT")] public int tournamentTokens;
    [JsonPropertyName("IR")] public int instantResearchTokens;
    [JsonPropertyName("DC")] public int dailyRaceTickets;
    [JsonPropertyName("CS")] public int cardShards;
    [JsonPropertyName("P0")] public int pack0;
    [JsonPropertyName("P1")] public int pack1;
    [JsonPropertyName("P2")] public int pack2;
    [JsonPropertyName("SC")] public List<string> specificCosmetics = [];
    [JsonPropertyName("CP")] public string cosmeticPack = "";
    /// <summary>
    /// Stays empty when the JSON lacks it, so the methods below need no null check.
    /// </summary>
    [JsonPropertyName("II")] public List<InventoryItemRewardDefinition> inventoryItems = [];

    public int GetNumberOfCardPacks() => inventoryItems.Sum(item => item.amount);
    public string? GetCardPackItemId() => inventoryItems.FirstOrDefault()?.itemID;

    public void AddReward(RewardDefinition other)
    {
        money += other.money;
        tokens += other.tokens;
        tournamentTokens += other.tournamentTokens;
        instantResearchTokens += other.instantResearchTokens;
        dailyRaceTickets += other.dailyRaceTickets;
        foreach (var item in other.inventoryItems)
        {
            // Entries are merged by ID: 2 and 3 of the same ID become 5. A new ID gets its own
            // copy, so later additions here don't change the other reward.
            if (inventoryItems.Find(own => own.itemID == item.itemID) is { } own)
                own.amount += item.amount;
            else
                inventoryItems.Add(new() { itemID = item.itemID, amount = item.amount });
        }
    }

    /// <summary>
    /// Whether a result from the server pays exactly this reward. The result
    /// contains new balances, so they are compared with the current ones.
    /// </summary>
    public bool IsEquivalentTo(PlayerRewardResult result)
    {
        // The result must not have been applied to these balances yet, or the differences below
        // would be 0.
        var finances = Game.instance.financeManager;

        // With 200 now, an amount of 50 needs a new balance of 250. A missing balance makes the
        // difference null, which fails a positive amount, while an amount of 0 passes unchecked.
        static bool IsAmountCredited(int amount, int? newBalance, int currentBalance) =>
            amount <= 0 || newBalance - currentBalance == amount;

        return IsAmountCredited(money, result.MN, finances.money)
            && IsAmountCredited(tokens, result.PT, finances.tokens)
            && IsAmountCredited(tournamentTokens, result.TT, finances.tournamentTokens)
            && IsAmountCredited(instantResearchTokens, result.IR, finances.instantResearchTokens)
            && (inventoryItems.Count == 0 || (result.Items.Count == inventoryItems.Count
                && inventoryItems.TrueForAll(item =>
                    result.Items.Exists(receivedItem => receivedItem.ItemId == item.itemID))));
    }

    /// <summary>Writes the reward as one line of icons and amounts.</summary>
    public void AppendTo(StringBuilder text)
    {
        void Amount(string icon, int amount, GameUtility.NumberMode mode)
        {
            text.Append($"<sprite name=\"{icon}\"> ");
            if (amount > 0) text.Append('+');
            GameUtility.AppendNumber(text, amount, mode);
        }

        if (tokens != 0) Amount("PassIcon", tokens, GameUtility.NumberMode.None);
        if (tokens != 0 && money != 0) text.Append("  ");
        if (money != 0) Amount("CashIcon", money, GameUtility.NumberMode.Money);
        // The pattern covers all four IDs, so both zero checks apply to each of them. Packs appear
        // only without money and tokens, and the number is the sum of all entries, shown with the
        // first entry's ID.
        if (money == 0 && tokens == 0 && GetCardPackItemId() is "Bronze" or "Silver" or "Gold" or "Platinum")
            text.Append($"<sprite name=\"Pack{GetCardPackItemId()}Icon\"> {GetNumberOfCardPacks()}");
    }
}

public sealed class InventoryItemRewardDefinition
{
    [JsonPropertyName("ID")] public string itemID = "";
    [JsonPropertyName("N")] public int amount;
}

public sealed class LeaderboardRewards
{
    [JsonPropertyName("Pos")] public int pos;
    [JsonPropertyName("R")] public RewardDefinition reward = new();
}

public sealed class LevelRewards
{
    public int XP;
    [JsonPropertyName("TX")] public int totalXP;
    [JsonPropertyName("R")] public RewardDefinition reward = new();
}

public sealed class SeasonRewards
{
    /// <summary>
    /// Null means that the JSON gave no rank, which differs from rank 0.
    /// </summary>
    [JsonPropertyName("RK")] public int? rank;
    [JsonPropertyName("LB")] public int? leadboard;
    [JsonPropertyName("R")] public RewardDefinition reward = new();
}

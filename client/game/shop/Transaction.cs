/// <summary>
/// A price or a payment. Amounts are never negative:
/// <see cref="transactionType"/> says whether the player pays or receives them.
/// </summary>
public sealed class Transaction
{
    public enum Type { Credit, Debit }

    /// <summary>
    /// The title of the dialog in which the player confirms the purchase: a text key, or a text that is shown as it is.
    /// </summary>
    public string title = "";

    /// <summary>
    /// The item's name. Dialogs show it instead of <see cref="title"/>; empty if the title already names the item.
    /// </summary>
    public string itemName = "";

    /// <summary>The amount of each currency; money in thousands.</summary>
    public int money, tokens, tournamentTokens, instantResearchTokens, staff, eventCurrency;

    /// <summary>
    /// The amounts of the development materials, in the order of <c>DevelopmentItem.Type</c>; null if there are none.
    /// </summary>
    public int[]? developmentItems;

    public Type transactionType = Type.Debit;

    /// <summary>
    /// A function that returns the current costs. Null if the costs can't change while the player looks at them.
    /// </summary>
    public Func<Transaction>? recalculateTransaction;

    public Transaction() { }

    public Transaction(Transaction source, bool shouldCopyDevelopmentMaterials)
    {
        title = source.title;
        itemName = source.itemName;
        money = source.money;
        tokens = source.tokens;
        tournamentTokens = source.tournamentTokens;
        instantResearchTokens = source.instantResearchTokens;
        staff = source.staff;
        eventCurrency = source.eventCurrency;
        transactionType = source.transactionType;
        if (shouldCopyDevelopmentMaterials) developmentItems = source.developmentItems?.ToArray();
    }

    public bool HasDevItems() => developmentItems != null && Array.Exists(developmentItems, count => count != 0);

    public bool HasCost() => HasDevItems() || money != 0 || tokens != 0 || tournamentTokens != 0
        || instantResearchTokens != 0 || staff != 0 || eventCurrency != 0;
}

/// <summary>What something costs, or brings. Amounts are never below nought; the type says which way they go.</summary>
public sealed class Transaction
{
    public enum Type { Credit, Debit }

    /// <summary>A text key; other words stand as they are.</summary>
    public string title = "";

    /// <summary>The thing itself, where the title only says what the button does.</summary>
    public string itemName = "";

    /// <summary>Money counts in thousands.</summary>
    public int money, tokens, tournamentTokens, instantResearchTokens, staff, eventCurrency;

    /// <summary>One count per kind.</summary>
    public int[]? developmentItems;

    public Type transactionType = Type.Debit;

    /// <summary>Returns the current costs, if they change while the player looks at them; otherwise null.</summary>
    public Func<Transaction>? byNow;

    public Transaction() { }

    public Transaction(Transaction source, bool copyDevelopmentItems)
    {
        (title, itemName, money, tokens, tournamentTokens) = (source.title, source.itemName, source.money, source.tokens, source.tournamentTokens);
        (instantResearchTokens, staff, eventCurrency, transactionType) = (source.instantResearchTokens, source.staff, source.eventCurrency, source.transactionType);
        if (copyDevelopmentItems) developmentItems = source.developmentItems?.ToArray();
    }

    public bool HasDevItems() => developmentItems != null && Array.Exists(developmentItems, count => count != 0);

    public bool HasCost() => HasDevItems() || money != 0 || tokens != 0 || tournamentTokens != 0 || instantResearchTokens != 0 || staff != 0 || eventCurrency != 0;
}

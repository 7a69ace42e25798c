using Career;

/// <summary>What something costs, or brings. Amounts are never below nought; the type says which way they go.</summary>
public sealed class Transaction
{
    public enum Type { Credit, Debit }

    /// <summary>A text key; other words stand as they are.</summary>
    public string title = "";

    /// <summary>Money counts in thousands.</summary>
    public int money, tokens, tournamentTokens, instantResearchTokens, staff, eventCurrency;

    /// <summary>One count per kind.</summary>
    public int[]? developmentItems;

    public Type transactionType;

    public Transaction() { }

    public Transaction(Transaction source, bool copyDevelopmentItems)
    {
        (title, money, tokens, tournamentTokens) = (source.title, source.money, source.tokens, source.tournamentTokens);
        (instantResearchTokens, staff, eventCurrency, transactionType) = (source.instantResearchTokens, source.staff, source.eventCurrency, source.transactionType);
        if (copyDevelopmentItems) developmentItems = source.developmentItems?.ToArray();
    }

    public bool HasDevItems() => developmentItems != null && Array.Exists(developmentItems, count => count != 0);

    public bool HasCost() => HasDevItems() || money != 0 || tokens != 0 || tournamentTokens != 0 || instantResearchTokens != 0 || staff != 0 || eventCurrency != 0;

    /// <summary>All amounts with their signs, the dearest currency first.</summary>
    public IEnumerable<(CurrencyType Currency, int Amount, string Text)> Amounts()
    {
        if (tokens > 0) yield return (CurrencyType.Tokens, tokens, $"{UIConstants.TOKEN_ICON} {tokens:N0}");
        if (money > 0) yield return (CurrencyType.Money, money, $"{UIConstants.CASH_ICON} {money * 1000L:N0}");
        if (instantResearchTokens > 0) yield return (CurrencyType.InstantResearchTokens, instantResearchTokens, $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} {instantResearchTokens:N0}");
        if (tournamentTokens > 0) yield return (CurrencyType.TournamentTokens, tournamentTokens, $"{UIConstants.TOURNAMENT_TOKEN_ICON} {tournamentTokens:N0}");
        if (eventCurrency > 0) yield return (CurrencyType.EventCurrency, eventCurrency, $"{UIConstants.EVENT_CURRENCY_ICON} {eventCurrency:N0}");
    }
}

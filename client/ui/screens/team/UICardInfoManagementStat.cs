using Career;

/// <summary>Shows a strategy in the same way as a driver's skill. Strategies can't be improved, so there is neither a value nor a button.</summary>
public class UICardInfoManagementStat : UICardInfoDriverStat
{
    public void Setup(StrategyInventoryItem card)
    {
        if (card.data is { } data) Setup(data);
    }

    public void Setup(StrategyBalanceData card)
    {
        if (card.trait is not { } trait) return;
        icon.Name = trait.iconName;
        title.SetLocalisedText(trait.name);
        description.SetLocalisedText(trait.cardDescription, trait.SetupLocalisation());
        SetDelta(0, false);
        SetUpgradeObjects(false);
        upgradeFill.SetActive(false);
    }
}

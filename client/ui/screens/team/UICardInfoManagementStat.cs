using Career;

/// <summary>A strategy in the row of a driver's skill. It doesn't grow, so it has neither a figure nor a button for more.</summary>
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
        title.Say(trait.name);
        description.Say(trait.cardDescription, trait.SetupLocalisation());
        SetDelta(0, false);
        SetUpgradeObjects(false);
        upgradeFill.SetActive(false);
    }
}

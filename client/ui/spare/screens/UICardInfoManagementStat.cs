using Career;

/// <summary>
/// Shows a strategy in the same layout as a driver's skill, but
/// without a value or a button, because strategies can't be improved.
/// </summary>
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

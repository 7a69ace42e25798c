/*
 * Opens the inherited currency dialog for money, passing the required sum only for
 * InsufficientFunds and 0 for Overview.
 */
using Career;

public class MoneyDialogBox() : CurrencyDialog(CurrencyType.Money, "cash", Texts.Money, Texts.MoneyShortTitle,
    Texts.MoneyInfo, Texts.MoneyInfoBeforeSponsors, Texts.MoneyMissing)
{
    public enum Mode { Overview, InsufficientFunds }

    public void Show(Mode mode, int requiredMoney) => Open(mode == Mode.InsufficientFunds ? requiredMoney : 0);
}

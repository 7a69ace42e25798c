/*
 * Supplies the shared currency dialog with token texts; Show passes the shortfall to Open.
 */
using Career;

public class TokensDialogBox() : CurrencyDialog(CurrencyType.Tokens, "token", Texts.Tokens, Texts.TokensShortTitle,
    Texts.TokensInfo, Texts.TokensInfoBeforeSponsors, Texts.TokensMissing)
{
    public void Show(int missingTokens = 0) => Open(missingTokens);
}

using Career;

public class TokensDialogBox() : CurrencyDialog(CurrencyType.Tokens, "token", Texts.Tokens, Texts.TokensShortTitle, Texts.TokensInfo, Texts.TokensMissing)
{
    public void Show(int requiredTokens = 0) => Open(requiredTokens);
}

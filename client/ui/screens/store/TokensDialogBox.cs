using Career;

public class TokensDialogBox() : CurrencyDialog(CurrencyType.Tokens, "token", Texts.Tokens, Texts.TokensShortTitle,
    Texts.TokensInfo, Texts.TokensMissing)
{
    public void Show(int missingTokens = 0) => Open(missingTokens);
}

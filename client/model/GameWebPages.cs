public enum GameWebPage { Privacy, Terms, Support, News, Friends, Update }

/// <summary>
/// Web pages about the game, such as its privacy policy. The distributor enters their addresses in
/// <c>resources/Data/Links.json</c>; without an address, privacy, terms and support open a dialog instead.
/// </summary>
public static class GameWebPages
{
    private static string GetWebAddress(GameWebPage page) =>
        Content.LoadResource<string>("Data/Links") is { } linksJson
        && Json.Read<Dictionary<string, string>>(linksJson).GetValueOrDefault(page.ToString()) is { } address
            ? address
            : "";

    private static (string Title, string Text)? GetDialogTexts(GameWebPage page) => page switch
    {
        GameWebPage.Privacy => (Texts.Privacy, Texts.PrivacyPage),
        GameWebPage.Terms => (Texts.TermsOfService, Texts.TermsPage),
        GameWebPage.Support => (Texts.GetInTouch, Texts.SupportPage),
        _ => null,
    };

    public static bool Exists(GameWebPage page) => GetDialogTexts(page) != null || GetWebAddress(page).Length > 0;

    public static void Open(GameWebPage page)
    {
        if (GetWebAddress(page) is { Length: > 0 } address)
        {
            // The address of the help page ends with the player's language, so that it can answer in that language.
            Platform.OpenWebPage(page == GameWebPage.Support
                ? address + Localisation.GetLanguageLocale(Localisation.currentLanguage)
                : address);
            return;
        }
        if (GetDialogTexts(page) is not var (title, text)) return;
        GenericConfirmationDialogBox.ShowMessage(title,
            Localisation.Format(text, CrashReport.FilePath ?? CrashReport.FileName), Texts.Ok);
    }
}

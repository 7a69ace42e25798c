/// <summary>
/// Web pages about the game, such as its privacy policy. The distributor enters their addresses in
/// <c>resources/Data/Links.json</c>; without an address, privacy, terms and support open a dialog instead.
/// </summary>
public static class InfoPages
{
    private static string GetWebAddress(InfoPage page) =>
        Content.LoadResource<string>("Data/Links") is { } linksJson && Json.Read<Dictionary<string, string>>(linksJson).GetValueOrDefault(page.ToString()) is { } address ? address : "";

    private static (string Title, string Text)? GetDialogTexts(InfoPage page) => page switch
    {
        InfoPage.Privacy => (Texts.Privacy, Texts.PrivacyPage),
        InfoPage.Terms => (Texts.TermsOfService, Texts.TermsPage),
        InfoPage.Support => (Texts.GetInTouch, Texts.SupportPage),
        _ => null,
    };

    public static bool Exists(InfoPage page) => GetDialogTexts(page) != null || GetWebAddress(page).Length > 0;

    public static void Open(InfoPage page)
    {
        if (GetWebAddress(page) is { Length: > 0 } address)
        {
            // The address of the help page ends with the player's language, so that it can answer in that language.
            Platform.OpenWebPage(page == InfoPage.Support ? address + Localisation.GetLanguageLocale(Localisation.currentLanguage) : address);
            return;
        }
        if (GetDialogTexts(page) is not var (title, text)) return;
        GenericConfirmationDialogBox.ShowMessage(title, Localisation.Format(text, CrashReport.FilePath ?? CrashReport.FileName), Texts.Ok);
    }
}

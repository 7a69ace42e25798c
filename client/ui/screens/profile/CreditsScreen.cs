/// <summary>The credits: who made the game, and which libraries it uses.</summary>
public class CreditsScreen : UIScreen
{
    /// <summary>
    /// Layout turns each pair into one row, in this order, so a library that is added here appears
    /// on the page without any other change.
    /// </summary>
    private static readonly (string Name, string Licence)[] Libraries =
    [
        (".NET", "MIT"), ("raylib, Raylib-cs", "zlib"), ("SkiaSharp, HarfBuzz", "MIT"), ("SQLite", "Public domain"),
        ("SQLitePCLRaw", "Apache 2.0"), ("Npgsql", "PostgreSQL"), ("Tmds.DBus", "MIT"), ("Roboto", "SIL OFL 1.1"),
    ];

    protected override void Layout(UIBuilder ui) => ui.LayoutFormPage(page =>
    {
        screenName = Texts.Credits;
        navBarSettings = new()
            { showMoney = false, showTokens = false, showCalendarButton = false, showContinueButton = false };
        page.Section("Undercut", "flag", rows =>
        {
            // The callback adds nothing, so this row has only its own text, unlike the library
            // rows below, which carry the licence.
            rows.Row(Texts.CreditsTeam, _ => { });
            rows.Column.Name(Texts.CreditsLibraries).Height(48);
            foreach (var (name, licence) in Libraries) rows.Row(name, row => row.TextLine(licence));
        });
    });
}

/// <summary>Explains how a tournament works when the player first visits its page.</summary>
public sealed class TournamentIntroduction : PageIntroduction
{
    public const int Number = 1_910_401;

    protected override void Layout(UIBuilder ui) => LayoutIntroduction(ui, Number, static iconArea =>
        {
            iconArea.Icon(out var icon, "tournament", 40);
            icon.Color = CurrencyColours.GetCurrencyColour(Career.CurrencyType.TournamentTokens);
        }, Texts.Tournament, ("calendar", Texts.TournamentIntroDays), ("podium", Texts.TournamentIntroField),
        ("trophy", Texts.TournamentIntroPrizes));
}

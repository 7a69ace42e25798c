/// <summary>Explains the teams' votes on strategies when the player first visits the governing body's page.</summary>
public sealed class StrategyBanVoteIntroduction : PageIntroduction
{
    public const int Number = 1_911_701;

    protected override void Layout(UIBuilder ui) => LayoutIntroduction(ui, Number,
        static iconArea => iconArea.Icon("contract", 40), Texts.RulesVote, ("check", Texts.OneVoteAWeek),
        ("calendar", Texts.VoteIsCounted), ("warning", Texts.BannedCarsStayOut));
}

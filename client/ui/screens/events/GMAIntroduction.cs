/// <summary>Says at the first visit what the teams vote on, and what comes of it.</summary>
public sealed class GMAIntroduction : PageIntroduction
{
    public const int Number = 1_911_701;

    protected override void Layout(Ui ui) => Say(ui, Number, static sign => sign.Icon("contract", 40), Texts.RulesVote,
        ("check", Texts.OneVoteAWeek), ("calendar", Texts.VoteIsCounted), ("warning", Texts.BannedCarsStayOut));
}

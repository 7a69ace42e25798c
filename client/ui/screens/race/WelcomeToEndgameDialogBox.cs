/*
 * Welcomes the player to the ranked top tier and offers to join the championship. Show fills in
 * the names of the first three ranks, remembers the championship for the join button and marks the
 * dialog as seen. Joining itself is left to ConfirmChampionshipDialogBox, which also handles the
 * end of the wait.
 */
using Career;

/// <summary>Tells a player who has reached the top tier that his rank counts from now on.</summary>
public class WelcomeToEndgameDialogBox : UIDialogBox
{
    public Label info, copper1, bronze3, bronze2;
    /// <summary>
    /// Set by Show and cleared on deactivation, so it is available just while the dialog is in use.
    /// </summary>
    private ChampionshipData? mChampionship;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Sign("crown", TextColour.Amber);
        dialog.Title(Texts.EndGameTitle);
        dialog.Body(out info);
        dialog.Content.Row(ranksRow =>
        {
            // The badges follow the order of the first three entries in endGameRankData, which
            // Show assigns by position.
            copper1 = Rank(ranksRow, GameEnums.RankGroup.Copper, 3);
            bronze3 = Rank(ranksRow, GameEnums.RankGroup.Bronze, 1);
            bronze2 = Rank(ranksRow, GameEnums.RankGroup.Bronze, 2);
        }, 8, hasFullHeightChildren: true).Height(148);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Join).GetFirstButton();
        });

        // The label is created inside the callback, so returning it relies on Box running that
        // callback at once.
        static Label Rank(UIBuilder row, GameEnums.RankGroup group, int steps)
        {
            Label name = null!;
            row.Box(slot =>
            {
                slot.Put<RankBadge>("Badge", out var badge).Fill(4, 8, 4, 34);
                badge.MetalColour = PlayerRankFormatter.GetRankGroupColour(group);
                badge.BarCount = steps;
                slot.Text(out name, "", TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(20, 10, 4, 4)
                    .ShrinkToFit(11);
            }).Grow().On(Surface.SunkenArea);
            return name;
        }
    });

    public void Show(ChampionshipData championship)
    {
        Open();
        mChampionship = championship;
        // Matches if there are at least three ranks. With fewer, the labels keep their text.
        if (Game.instance.playerRank.endGameRankData is [var first, var second, var third, ..])
        {
            copper1.Text = PlayerRankFormatter.Name(first);
            bronze3.Text = PlayerRankFormatter.Name(second);
            bronze2.Text = PlayerRankFormatter.Name(third);
        }
        // Reads the names back from the labels, so it must come after they are filled.
        info.Text = Localisation.Format(Texts.EndGameInfo, copper1.Text, bronze3.Text);
        EndGameDialogBox.MarkAsSeen();
    }

    protected override void OnDeactivate() => mChampionship = null;

    public override void OnContinueButton() => ConfirmChampionshipDialogBox.JoinChampionship(mChampionship, this);

    public static void OnWaitComplete() => ConfirmChampionshipDialogBox.OnWaitComplete();
}

/// <summary>Explains once what changes in the top tier: from now on, the player's rank counts.</summary>
public class EndGameDialogBox : UIDialogBox
{
    public Label info;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Icon("crown", 120).AlongTop(120, 72).IgnoreLayout();
        dialog.Content.Space(276);
        dialog.Title(Texts.EndGameTitle, isCentred: true);
        dialog.Body(out info);
        dialog.Action(out continueButton, Texts.Continue);
    });

    /// <summary>
    /// Makes the dialog open the next time the player is on the home screen, unless he has already seen it.
    /// </summary>
    public static void ScheduleIfNotSeen()
    {
        if (Preferences.GetInt(PlayerChampionship.HAS_SHOWN_END_GAME) != 1)
            Preferences.SetInt(PlayerChampionship.NEED_TO_SHOW_END_GAME, 1);
    }

    public static bool ShouldOpenOnHomeScreen => Preferences.GetInt(PlayerChampionship.NEED_TO_SHOW_END_GAME) == 1;

    /// <summary>
    /// Remembers that the player has seen this explanation. <see
    /// cref="WelcomeToEndgameDialogBox"/> also calls this, because it shows the same text.
    /// </summary>
    public static void MarkAsSeen()
    {
        Preferences.SetInt(PlayerChampionship.NEED_TO_SHOW_END_GAME, 0);
        Preferences.SetInt(PlayerChampionship.HAS_SHOWN_END_GAME, 1);
        Preferences.Save();
    }

    public void Show()
    {
        MarkAsSeen();
        var playerRank = Game.instance.playerRank;
        var own = playerRank.GetCurrentEndGameRank();
        var next = playerRank.GetNextEndGameRank();
        info.Text = Localisation.Format(Texts.EndGameInfo, own == null ? "" : PlayerRankFormatter.Name(own),
            next == null ? "" : PlayerRankFormatter.Name(next));
        Open();
    }
}

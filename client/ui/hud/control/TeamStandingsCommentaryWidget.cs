/// <summary>
/// A short notice that a team has moved up in the team standings: to which place, and past which other team.
/// </summary>
public class TeamStandingsCommentaryWidget : UIElement
{
    private const float SecondsOnScreen = 3;

    public UITeamLogo teamLogo;
    public Label positionLabel, teamLabel, overtakenTeamLabel;
    public Graphic positionSlashImage;
    public Animator panelAnimator;
    private Node mPanel = null!;
    private double mNextUpdateTick, mNextNonCriticalUpdate;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 44;
        ui.Box(panel =>
        {
            panel.Text(out positionLabel, "", TextStyles.SlantedNameLarge, alignment: Align.Centre).AlongLeft(38, 4)
                .ShrinkToFit(16);
            panel.Put("Colour", out positionSlashImage).At(44, 10, 4, 24);
            positionSlashImage.CatchesTouches = false;
            panel.Add(out teamLogo).At(56, 8, 28, 28);
            panel.Text(out teamLabel, "", TextStyles.NameSmall).AlongTop(18, 4, 92, 8);
            panel.Small(out overtakenTeamLabel, "", TextColour.Soft).AlongTop(18, 22, 92, 8).ShrinkToFit(11);
        }).On(Surface.Row).GetNode(out mPanel);
        panelAnimator = mPanel.Add<Animator>();
        teamLabel.IsPlainText = overtakenTeamLabel.IsPlainText = overtakenTeamLabel.ShouldAvoidAbbreviations = true;
        // Hides the inner panel, not the widget's own node, whose OnFrame looks for the next
        // change.
        mPanel.SetActive(false);
    }

    /// <summary>
    /// While this holds, OnFrame leaves the teams' flags alone, so a change stays pending and is
    /// judged by its displayTimeOut afterwards.
    /// </summary>
    private static bool AreNoticesPaused(IReadOnlyRace race) => RaceHudUtility.IsSampleRace
        || RaceHudUtility.IsTutorialRace
        || race.Flag == RaceFlag.Chequered || race.GetPoints(1) == 0
        || UIManager.instance.currentScreen is SessionHUD { driverStandingsWidget.strategyToggle.On: true };

    protected override void OnFrame()
    {
        if (Clock.Time < mNextUpdateTick || RaceHudUtility.Race is not { } race || AreNoticesPaused(race)) return;
        // Set only once the checks above have passed, so the first frame after a pause looks at
        // the teams without delay.
        mNextUpdateTick = Clock.Time + 1;

        // Always show when the player's team moves up or a team takes the lead. Show other
        // teams only now and then, because otherwise there would be too many notices.
        var now = Clock.Time;
        // Read once before the loop, so that one rule applies to all teams in this pass.
        var isLimitedToImportantChanges = now < mNextNonCriticalUpdate;
        foreach (var team in Game.instance.teamManager.teams)
        {
            if (team?.simTeamData is not { } data || data.GetTeamStandingsChangeData() is not
                { hasMovedUp: true } change)
                continue;
            // The flag is not reset here, so a skipped change is looked at again each second until
            // it may be shown or has expired.
            if (isLimitedToImportantChanges && change.standingsPosition != 1 && !team.isPlayersTeam) continue;
            if (change.displayTimeOut > now)
                Show(data, change);
            else
                data.ResetTeamStandingsFlag();
        }
        // With a random value of 0.4 the next open pass comes after 21 seconds. The wait restarts
        // even if this pass had nothing to show.
        if (!isLimitedToImportantChanges) mNextNonCriticalUpdate = now + 15 + 15 * RandomUtility.GetRandom01();
    }

    public void Show(SimulationTeamData team, SimulationTeamData.TeamStandingsChangeData change)
    {
        // Marks the change as handled. Otherwise the next check, a second later, could show it
        // again.
        team.ResetTeamStandingsFlag();
        GameUtility.OrdinalStringSetRichText(change.standingsPosition, positionLabel);
        teamLabel.Text = team.name;
        positionSlashImage.Color = team.GetTeamColor().carColor;
        teamLogo.Setup(Game.instance.teamManager.GetTeamFromSimData(team)!);
        // An empty rival name leaves the second line blank.
        overtakenTeamLabel.Text = change.rivalTeamName.Length > 0
            ? Localisation.Format(Texts.AheadOfTeam, change.rivalTeamName)
            : "";
        mPanel.SetActive(true);
        panelAnimator.Play("Show");
        // A countdown still running from the previous notice would hide this one too early: if it
        // began two seconds ago, after just one second.
        StopCoroutines();
        Run(PlayAnimation());
    }

    private IEnumerator<Wait> PlayAnimation()
    {
        // The chequered flag ends the notice at once. If there is no race any more, the comparison
        // with null still holds and the time simply runs out.
        for (float elapsedSeconds = 0;
            elapsedSeconds < SecondsOnScreen && RaceHudUtility.Race?.Flag != RaceFlag.Chequered;
            elapsedSeconds += Clock.Delta)
            yield return Wait.NextFrame;
        mPanel.SetActive(false);
    }
}

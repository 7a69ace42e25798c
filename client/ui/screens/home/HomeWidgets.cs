/*
 * Builds home screen widgets for the player's team, his championship and the season pass, plus the
 * dot that marks a reward. Layout creates the controls and stores them in fields, so it must run
 * before SetupPlayer, Refresh or Setup, which copy the current state from the game into those
 * controls. The widgets keep no copy of that state and don't watch it, so a caller has to repeat
 * these calls after a change. Clicks lead out of the widgets, to the championship dialog or the
 * season pass screen.
 */
using Career;

/// <summary>The player's profile picture or his team's badge, with the team's name.</summary>
public class UIPlayerProfileWidget : UIElement
{
    public UITeamLogo teamLogo;
    public Label teamName;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out teamLogo).AlongLeft(56);
        ui.Title(out teamName).Fill(72);
        teamName.IsPlainText = true;
    }

    public void SetupPlayer()
    {
        var card = CosmeticLooks.GetPlayersTeamProfileCard();
        teamLogo.Setup(card);
        teamName.Text = card.Name;
    }
}

/// <summary>The player's championship, and how far he is from promotion. A click opens the details.</summary>
public class UIHomeScreenChampionshipWidget : UIElement
{
    public UIChampionship championshipWidget;
    public Button viewChampionshipButton;
    public Label tierLabel;
    public UIHomeScreenSeasonReward weeklyRaceProgress;

    protected override void Layout(UIBuilder ui)
    {
        // Must exist before the row is built, because the builder below stores the logo, class
        // background, slider and points label in this component's own fields. Its Setup then has
        // controls to fill.
        championshipWidget = ui.Node.Add<UIChampionship>();
        ui.ClickableBox(out viewChampionshipButton, row => row.Row(place =>
        {
            place.ChampionshipLogo(out championshipWidget.championshipLogo).Size(22, 22);
            place.TextLine(out tierLabel);
            place.Put("Class", out championshipWidget.classBackground).Size(28, 18);
            place.Bar(out championshipWidget.pointsSlider).Width(96);
            championshipWidget.pointsSlider.GrooveColour = Theme.Bone.Alpha(.2f);
            place.Text(out championshipWidget.pointsLabel, "", TextStyles.NameSmall, TextColour.Soft);
            place.Add(out weeklyRaceProgress);
        }).Fill()).Fill();
        viewChampionshipButton.Clicked.AddPermanent(OnViewChampionship);
    }

    public void Refresh()
    {
        var progress = Game.instance.player.playerChampionshipData;
        championshipWidget.Setup(progress.currentChampionship);
        // Series IDs count from 0 but tiers are shown from 1, so ID 0 reads as tier 1. Without a
        // current series, the label keeps its previous text.
        if (progress.currentSeries != null) tierLabel.SetLocalisedText(Texts.Tier, progress.currentSeriesID + 1);
        weeklyRaceProgress.Setup();
    }

    public static void OnViewChampionship() => UIManager.instance.dialogBoxManager
        .GetDialog<ChampionshipOverviewDialogBox>()?.Show(GameModes.Championship);
}

/// <summary>The player's progress in the season pass.</summary>
public class UIHomeScreenSeasonPassWidget : UIElement
{
    public Label valueLabel, timerLabel, nextLevelLabel;
    public ValueBar valueSlider;
    public Button button;
    public Node announcement, running, claimReward, disabled;

    private static SeasonPassManager Pass => Game.instance.seasonPassManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Width = 192;
        ui.ClickableBox(out button, seasonPassBox =>
        {
            seasonPassBox.Icon("star", 22, TextColour.Soft).At(12, 13, 22, 22);
            seasonPassBox.Text(out _, Texts.SeasonPassTitle, TextStyles.Button).At(48, 5, 130, 22).ShrinkToFit(13);
            seasonPassBox.Box(level =>
            {
                level.Small(out nextLevelLabel).At(48, 25, 84, 16);
                level.Text(out valueLabel, "", TextStyles.Small, TextColour.Soft, Align.End).At(132, 25, 46, 16);
                level.Bar(out valueSlider, 3).At(48, 43, 130, 3);
            }).GetNode(out running);
            // This node holds only timerLabel, which shows either the countdown or the call to
            // collect. It overlaps the level row above, so Setup must not activate both.
            seasonPassBox.Small(out timerLabel).At(48, 28, 130, 18).GetNode(out announcement);
            seasonPassBox.Put<AttentionDot>("Waits", out _).Right(-5, -5, 12, 12).GetNode(out claimReward);
            seasonPassBox.Icon("lock", 16, TextColour.Faint).Right(12, 16, 16, 16).GetNode(out disabled);
        }, ButtonKind.Normal).Fill();
    }

    public void Setup()
    {
        var seasonPass = Pass.mSeasonPassData;
        var player = Pass.playerData;
        // Missing season pass data counts as None, which hides the whole widget and ends Setup
        // before anything else is read from it.
        var state = seasonPass?.state ?? SeasonPassData.State.None;
        Node.SetActive(state != SeasonPassData.State.None);
        if (state == SeasonPassData.State.None) return;
        var hasSeasonPassStarted = state is SeasonPassData.State.Running or SeasonPassData.State.Finished;
        var hasReward = Pass.HasUnclaimedReward;
        // An unclaimed reward also needs this node, for its text. While the pass is running, a
        // reward turns on announcement and claimReward and turns off running; without a reward,
        // only running is on.
        announcement.SetActive(state == SeasonPassData.State.Announcement || hasReward);
        running.SetActive(hasSeasonPassStarted && !hasReward);
        claimReward.SetActive(hasSeasonPassStarted && hasReward);
        disabled.SetActive(state == SeasonPassData.State.Disabled);
        // Setup can run repeatedly. Removing the handler first prevents a second subscription,
        // which would change the screen twice, and leaves the button without this handler in
        // states where the pass hasn't started.
        button.Clicked.Remove(OnButton);
        if (hasSeasonPassStarted) button.Clicked.Add(OnButton);
        if (hasReward)
            timerLabel.SetLocalisedText(Texts.Collect);
        else if (hasSeasonPassStarted && player != null) ShowProgress();
        // Runs after the reward text is set, so during an announcement the countdown is what
        // timerLabel finally shows.
        if (state == SeasonPassData.State.Announcement)
            GameUtility.FormatTimeSpan(Pass.GetSeasonPassStartTimeSpan(), timerLabel);
    }

    private void ShowProgress()
    {
        var (_, progress, requiredPoints) = Pass.LevelProgress;
        valueLabel.Text = $"{progress}/{requiredPoints}";
        // The check avoids dividing by zero, and the cast keeps the fraction: 30 of 120 points
        // gives 0.25, where integer division would give 0. Points beyond the requirement fill the
        // bar only to 1, while the label shows the actual numbers.
        valueSlider.Value = requiredPoints < 1 ? 0 : Math.Clamp(progress / (float)requiredPoints, 0, 1);
        nextLevelLabel.SetLocalisedText(Texts.Level, Pass.Level);
    }

    public static void OnButton() => UIManager.instance.ChangeScreen(UIScreenType.SeasonPassScreen);
}

/// <summary>An amber dot that marks something to collect.</summary>
public sealed class AttentionDot : Graphic
{
    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        using var dotPaint = new SkiaSharp.SKPaint { Color = Theme.Amber, IsAntialias = true };
        // Half the width is the radius, so the 12 by 12 box in the season pass widget gets a dot
        // of radius 6.
        canvas.DrawCircle(rect.MidX, rect.MidY, rect.Width / 2, dotPaint);
    }
}

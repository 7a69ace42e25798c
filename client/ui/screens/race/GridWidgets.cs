/*
 * Provides small building blocks for race pages: the sponsor's target, a team's badge with its
 * name, a team's row in a list, and a card for one car. Each creates its controls in Layout and
 * gets its contents later. The sponsor's box reads them itself from the session when it is
 * activated, while the others wait for a caller to pass them to Setup. The car card contains the
 * badge block and fills it through that block's own Setup. Selection and readiness of a list row
 * are changed after Setup, which resets both.
 */
using Career;

/// <summary>What the sponsor asks for in this race, and what he pays for it.</summary>
public class UIGridScreenBonusObjective : UIElement
{
    public Label targetPositionLabel, targetRewardLabel;
    public Node orAboveText;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Row(row =>
        {
            row.Icon("contract", 24, TextColour.Amber);
            row.TextLine(Texts.SponsorsTarget).Grow();
            row.Heading(out targetPositionLabel);
            row.TextLine(Texts.OrAbove, TextColour.Bone).GetNode(out orAboveText);
            row.Space(12);
            row.Heading(out targetRewardLabel);
        }).Fill(20, 0, 20);
    }

    /// <summary>
    /// Fills the labels from the session's target on each activation. Without an active game or
    /// with a target position of 0 it returns early, and the labels keep what they had.
    /// </summary>
    protected override void OnActivate()
    {
        // In races among friends, the sponsor has no target, so there is nothing to show.
        if (!Game.IsActive() || Game.instance.sessionManager.target is not { position: > 0 } target) return;
        // Nothing is above first place, so the addition appears only from a target of 2 on, as in
        // 3rd or above.
        orAboveText.SetActive(target.position > 1);
        targetPositionLabel.Text = GameUtility.OrdinalString(target.position);
        targetRewardLabel.Text = GameUtility.Cash(target.reward, true);
    }
}

/// <summary>A team's badge and name.</summary>
public class UISessionTeamInfo : UIElement
{
    public UITeamLogo teamLogo;
    public Label teamName;

    protected override void Layout(UIBuilder ui)
    {
        // The badge takes the left 32, and the name starts at 44, which leaves 12 between them.
        ui.Node.Rect.Height = 32;
        ui.Add(out teamLogo).AlongLeft(32);
        ui.Name(out teamName).Fill(44);
        teamName.IsPlainText = true;
    }

    public void Setup(Team team)
    {
        teamName.Text = team.teamName;
        teamLogo.Setup(team);
    }
}

/// <summary>
/// A team in a list, with marks for the player's own team, his rival, the selected team, and teams that are ready.
/// </summary>
public class UIGridScreenTeamEntry : UIElement
{
    public Label teamName;
    public Button viewButton;
    public Node playerHightlight, rivalHighlight, selectedHighlight, readyObject;

    /// <summary>
    /// The index the caller gave to Setup. The row only stores it and makes no use of it itself.
    /// </summary>
    public int mIndex { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 48;
        ui.ClickableBox(out viewButton, row =>
        {
            // Both tints are translucent, so a row that is the player's own and also selected
            // shows them together.
            row.Put("Own", out SlantedBackground own).Fill().GetNode(out playerHightlight);
            own.Color = Theme.Bone.Alpha(.2f);
            row.Put("Selected", out SlantedBackground selected).Fill().GetNode(out selectedHighlight);
            selected.Color = Theme.Bone.Alpha(.14f);
            row.Name(out teamName).Fill(16, 0, 80);
            // Measured from the right edge, the ready mark covers 16 to 36 and this one 48 to 68.
            // The name stops at 80, so a long one stays clear of both marks.
            row.Icon("attack", 20, TextColour.Bad).Right(48, 14, 20, 20).GetNode(out rivalHighlight);
            row.Icon("check", 20, TextColour.Good).Right(16, 14, 20, 20).GetNode(out readyObject);
        }).Fill();
        teamName.IsPlainText = true;
    }

    /// <summary>
    /// Takes only the team from the result. Call it before SetSelected and SetReady, because it
    /// overwrites both marks.
    /// </summary>
    public void Setup(GridScreen.TeamQualifyingResult result, int index)
    {
        mIndex = index;
        teamName.Text = result.Team.teamName;
        // The player's own team starts out marked as ready, the others unmarked, until SetReady
        // changes it.
        readyObject.SetActive(result.Team.isPlayersTeam);
        playerHightlight.SetActive(result.Team.isPlayersTeam);
        rivalHighlight.SetActive(result.Team.isRival);
        selectedHighlight.SetActive(false);
    }

    public void SetSelected(bool selected) => selectedHighlight.SetActive(selected);
    public void SetReady(bool ready) => readyObject.SetActive(ready);
}

/// <summary>
/// A card for a car on the grid: its team, place and driver, the driver's qualifying skill, and the car's performance.
/// </summary>
public class RaceGridCarWidget : UIElement
{
    public UISessionTeamInfo team;
    public CarPicture carRender;
    public Label positionText, timeText, teamNameText, qualifyingStat, engineTopSpeed, driverName;
    public Node playerTag, rivalTag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(300, 220);
        ui.Node.Add<UIElementBackground>();
        ui.Add(out team).AlongTop(32, 12, 16, 70);
        ui.Text(out positionText, "", TextStyles.SlantedNameLarge, alignment: Align.End).Right(16, 14, 60, 26);
        // Fills what the text leaves free. The header ends at 12 + 32 = 44 and the driver's name
        // reaches 54 + 22 = 76 up from the bottom, so margins of 52 and 84 keep 8 clear on both
        // sides.
        ui.Put("Car", out carRender).Fill(16, 52, 16, 84);
        ui.Name(out driverName).AlongBottom(22, 54, 16, 90);
        ui.Small(out teamNameText).AlongBottom(18, 34, 16, 90);
        ui.Value(out timeText).BottomRight(16, 54, 80, 22);
        ui.Row(row =>
        {
            row.Icon("stopwatch", 16, TextColour.Soft);
            row.Name(out qualifyingStat).Grow();
            row.Icon("speed", 16, TextColour.Soft);
            row.Name(out engineTopSpeed).Grow();
            row.Icon("check", 16, TextColour.Good).GetNode(out playerTag);
            row.Icon("attack", 16, TextColour.Bad).GetNode(out rivalTag);
        }, 6).AlongBottom(22, 8, 16, 16);
        driverName.IsPlainText = teamNameText.IsPlainText = true;
    }

    public void Setup(QualifyingResultsEntry entry, int position, float gap)
    {
        var owner = entry.team;
        // The driver decides which car is meant; the entry's car ID is used only if the team has
        // no index for him. The picture and both stats use this same zero-based index, and the
        // picture gets it plus 1.
        var car = entry.team.GetCarIndex(entry.driver) ?? entry.carID;
        team.Setup(owner);
        carRender.Show(owner, car + 1);
        teamNameText.Text = owner.teamName;
        positionText.Text = GameUtility.OrdinalString(position);
        timeText.Text = GameUtility.GetGapTimeText(gap);
        // A missing name counts as empty, and Trim removes the space left over: without a driver
        // the label is empty, not a single space.
        driverName.Text = $"{entry.driver?.firstName} {entry.driver?.lastName}".Trim();
        qualifyingStat.Text = $"{owner.GetStat(DriverStat.Qualifying, car)}";
        // Shows the car's performance with its short unit, despite the name of the label.
        engineTopSpeed.Text =
            $"{owner.GetStat(CarStat.Performance, car)} {Localisation.Localise(Texts.PerformanceShort)}";
        playerTag.SetActive(owner.isPlayersTeam);
        // The player's own team takes precedence, so at most one of the two tags is visible.
        rivalTag.SetActive(!owner.isPlayersTeam && owner.isRival);
    }

    /// <summary>Hides the image of the car. Call when the card is no longer needed.</summary>
    public void Release() => carRender.SetActive(false);
}

using Shown = UIDriverInformationHelper.ComponentType;

/// <summary>Shows details of another team's car while the camera follows it, as the consoles do for the player's cars.</summary>
public class UIFollowedCarWidget : UIElement
{
    private const float Refresh = .25f;

    public UIDriverInformationHelper helper;
    private float _left;

    protected override void Layout(Ui card)
    {
        card.Node.Add<SurfaceGraphic>().Kind = Surface.Panel;
        helper = card.Node.Add<UIDriverInformationHelper>();
        card.Add(out helper.teamProfilePic).At(10, 9, 30, 30);
        card.Row(head =>
        {
            head.Text(out helper.driverNameLabel, "", TextStyles.NameM).AtLeast(40);
            Sign(head, Shown.ChequeredFlagIcon, "chequered");
            Sign(head, Shown.AttackModeIcon, "attack").Color = Theme.Qualities[3].Light;
            helper.ERSIcon = Sign(head, Shown.ERSPowerIcon, "instant");
        }, 6).AlongTop(22, 8, 48, 74);
        card.Text(out helper.gapToLeader, "", TextStyles.LiveS, TextColour.Soft, Align.End).Right(12, 9, 62, 20);
        card.Small(out helper.teamNameLabel, "", TextColour.Soft).AlongTop(18, 29, 48, 84);
        card.Text(out helper.teamDriverPointsText, "", TextStyles.Small, TextColour.Faint, Align.End).Right(12, 29, 76, 18);
        card.Row(row =>
        {
            row.Add(out helper.tyreIcon).Size(22, 22);
            row.Text(out helper.tyreConditionLabel, "", TextStyles.LiveS);
            row.Add(out helper.engineModeImage).Size(20, 20);
            row.Add(out helper.drivingStyleImage).Size(20, 20);
            row.Space();
            row.Text(out helper.outOfRaceLabel, "", TextStyles.LiveS, TextColour.Bad).As(out var outOfRace);
            row.Text(out helper.lapTimeLabel, "", TextStyles.LiveS);
            helper.Show(Shown.OutOfRace, outOfRace);
        }, 10).AlongBottom(28, 6, 14, 12);
        helper.driverNameLabel.Plain = helper.teamNameLabel.Plain = true;
        foreach (var type in new[] { Shown.TeamProfilePic, Shown.DriverName, Shown.TeamName, Shown.GapToLeader, Shown.PredictedTeamPoints, Shown.TyreIcon, Shown.EngineMode,
            Shown.DrivingStyle, Shown.LapTime }) helper.Show(type);
    }

    private Icon Sign(Ui row, Shown type, string name)
    {
        row.Icon(out var icon, name, 14).As(out var sign).Hidden();
        helper.Show(type, sign);
        return icon;
    }

    /// <param name="below">The distance from the top edge of the screen at which the widget is placed.</param>
    public void OnUpdate(float below)
    {
        if ((_left -= Clock.RealDelta) > 0 || RaceDisplay.Race is not { } race) return;
        _left = Refresh;
        var followed = race.Cars.FirstOrDefault(car => car.IsFollowed && !car.IsPlayers);
        SetActive(followed != null);
        if (followed == null) return;
        Node.Rect.TopRight(16, below, 244, 88);
        helper.UpdateData(followed);
        // Hide the lap time of a car that is out, because the reason is shown in its place.
        helper.lapTimeLabel.SetActive(!followed.IsOut);
    }
}

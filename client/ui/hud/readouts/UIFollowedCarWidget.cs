using Shown = UIDriverInformationHelper.ComponentType;

/// <summary>Shows the driver, the tyres, the modes and the times of another team's car while the camera follows it.</summary>
public class UIFollowedCarWidget : UIElement
{
    private const float Refresh = .25f;

    public UIDriverInformationHelper helper;
    private float _secondsUntilUpdate;

    protected override void Layout(Ui card)
    {
        card.Node.Add<SurfaceGraphic>().Kind = Surface.Panel;
        helper = card.Node.Add<UIDriverInformationHelper>();
        card.Add(out helper.teamProfilePic).At(10, 9, 30, 30);
        card.Row(head =>
        {
            head.Text(out helper.driverNameLabel, "", TextStyles.NameMedium).MinSize(40);
            Sign(head, Shown.ChequeredFlagIcon, "chequered");
            Sign(head, Shown.AttackModeIcon, "attack").Color = Theme.Qualities[3].Light;
            helper.ERSIcon = Sign(head, Shown.ERSPowerIcon, "instant");
        }, 6).AlongTop(22, 8, 48, 74);
        card.Text(out helper.gapToLeader, "", TextStyles.LiveSmall, TextColour.Soft, Align.End).Right(12, 9, 62, 20);
        card.Small(out helper.teamNameLabel, "", TextColour.Soft).AlongTop(18, 29, 48, 84);
        card.Text(out helper.teamDriverPointsText, "", TextStyles.Small, TextColour.Faint, Align.End).Right(12, 29, 76, 18);
        card.Row(row =>
        {
            row.Add(out helper.tyreIcon).Size(22, 22);
            row.Text(out helper.tyreConditionLabel, "", TextStyles.LiveSmall);
            row.Add(out helper.engineModeImage).Size(20, 20);
            row.Add(out helper.drivingStyleImage).Size(20, 20);
            row.Space();
            row.Text(out helper.outOfRaceLabel, "", TextStyles.LiveSmall, TextColour.Bad).As(out var outOfRaceNode);
            row.Text(out helper.lapTimeLabel, "", TextStyles.LiveSmall);
            helper.Show(Shown.OutOfRace, outOfRaceNode);
        }, 10).AlongBottom(28, 6, 14, 12);
        helper.driverNameLabel.IsPlainText = helper.teamNameLabel.IsPlainText = true;
        foreach (var type in new[] { Shown.TeamProfilePic, Shown.DriverName, Shown.TeamName, Shown.GapToLeader, Shown.PredictedTeamPoints, Shown.TyreIcon, Shown.EngineMode,
            Shown.DrivingStyle, Shown.LapTime }) helper.Show(type);
    }

    private Icon Sign(Ui row, Shown type, string name)
    {
        row.Icon(out var icon, name, 14).As(out var iconNode).Hidden();
        helper.Show(type, iconNode);
        return icon;
    }

    /// <param name="top">The distance from the top edge of the screen at which the widget is placed.</param>
    public void OnUpdate(float top)
    {
        if ((_secondsUntilUpdate -= Clock.RealDelta) > 0 || RaceDisplay.Race is not { } race) return;
        _secondsUntilUpdate = Refresh;
        var followedCar = race.Cars.FirstOrDefault(car => car.IsFollowedByCamera && !car.IsPlayerCar);
        SetActive(followedCar != null);
        if (followedCar == null) return;
        Node.Rect.PlaceTopRight(16, top, 244, 88);
        helper.UpdateData(followedCar);
        // If the car is out of the race, hide its lap time, because the reason for the retirement is shown in the same place.
        helper.lapTimeLabel.SetActive(!followedCar.IsOutOfRace);
    }
}

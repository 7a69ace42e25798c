/*
 * Builds a card for a rival's car and fills it through a UIDriverInformationHelper on the same
 * node. Layout creates the labels and icons, stores them in the helper's fields and registers with
 * Show which values to update. OnUpdate then looks for the followed car a few times per second,
 * shows or hides the card and hands the car to the helper. The owner has to keep calling OnUpdate
 * while the card is hidden, because only that brings it back.
 */
using Shown = UIDriverInformationHelper.ComponentType;

/// <summary>
/// Shows the driver, the tyres, the modes and the times of another team's car while the camera follows it.
/// </summary>
public class UIFollowedCarWidget : UIElement
{
    private const float Refresh = .25f;

    public UIDriverInformationHelper carDataLabels;
    /// <summary>
    /// Starts at zero, so the first call of OnUpdate with a race updates at once.
    /// </summary>
    private float _secondsUntilUpdate;

    protected override void Layout(UIBuilder card)
    {
        card.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        // Has to exist before the rows are built, because they write their labels straight into
        // its fields.
        carDataLabels = card.Node.Add<UIDriverInformationHelper>();
        card.Add(out carDataLabels.teamProfilePic).At(10, 9, 30, 30);
        card.Row(head =>
        {
            head.Text(out carDataLabels.driverNameLabel, "", TextStyles.NameMedium).MinSize(40);
            Sign(head, Shown.ChequeredFlagIcon, "chequered");
            Sign(head, Shown.AttackModeIcon, "attack").Color = Theme.ColoursByRarity[3].Light;
            carDataLabels.ERSIcon = Sign(head, Shown.ERSPowerIcon, "instant");
        }, 6).AlongTop(22, 8, 48, 74);
        card.Text(out carDataLabels.gapToLeader, "", TextStyles.SlantedNameSmall, TextColour.Soft, Align.End)
            .Right(12, 9, 62, 20);
        card.Small(out carDataLabels.teamNameLabel, "", TextColour.Soft).AlongTop(18, 29, 48, 84);
        card.Text(out carDataLabels.teamDriverPointsText, "", TextStyles.Small, TextColour.Faint, Align.End)
            .Right(12, 29, 76, 18);
        card.Row(row =>
        {
            row.Add(out carDataLabels.tyreIcon).Size(22, 22);
            row.Text(out carDataLabels.tyreConditionLabel, "", TextStyles.SlantedNameSmall);
            row.Add(out carDataLabels.engineModeImage).Size(20, 20);
            row.Add(out carDataLabels.drivingStyleImage).Size(20, 20);
            row.Space();
            row.Text(out carDataLabels.outOfRaceLabel, "", TextStyles.SlantedNameSmall, TextColour.Bad)
                .GetNode(out var outOfRaceNode);
            row.Text(out carDataLabels.lapTimeLabel, "", TextStyles.SlantedNameSmall);
            carDataLabels.Show(Shown.OutOfRace, outOfRaceNode);
        }, 10).AlongBottom(28, 6, 14, 12);
        carDataLabels.driverNameLabel.IsPlainText = carDataLabels.teamNameLabel.IsPlainText = true;
        // Registered without a container, so the helper never hides these; they vanish only with
        // the whole card.
        foreach (var type in new[]
            {
                Shown.TeamProfilePic, Shown.DriverName, Shown.TeamName, Shown.GapToLeader, Shown.PredictedTeamPoints,
                Shown.TyreIcon, Shown.EngineMode,
                Shown.DrivingStyle, Shown.LapTime
            })
            carDataLabels.Show(type);
    }

    private Icon Sign(UIBuilder row, Shown type, string name)
    {
        // Starts hidden, and the helper shows the node once the car's state calls for it.
        row.Icon(out var icon, name, 14).GetNode(out var iconNode).Hidden();
        carDataLabels.Show(type, iconNode);
        return icon;
    }

    /// <param name="widgetTopY">The distance from the top edge of the screen at which the widget is placed.</param>
    public void OnUpdate(float widgetTopY)
    {
        // The time is subtracted first, in every call, even without a race. With frames of .1 s,
        // the rest goes from .25 to .15, .05 and -.05, so the third call updates.
        if ((_secondsUntilUpdate -= Clock.RealDelta) > 0 || RaceHudUtility.Race is not { } race) return;
        _secondsUntilUpdate = Refresh;
        // Null if the camera follows a player's car or none, which hides the card.
        var followedCar = race.Cars.FirstOrDefault(car => car.IsFollowedByCamera && !car.IsPlayerCar);
        SetActive(followedCar != null);
        if (followedCar == null) return;
        // Runs only on a refresh, so a new widgetTopY can take up to Refresh seconds to show.
        Node.Rect.PlaceTopRight(16, widgetTopY, 244, 88);
        carDataLabels.UpdateData(followedCar);
        // If the car is out of the race, hide its lap time, because
        // the reason for the retirement is shown in the same place.
        carDataLabels.lapTimeLabel.SetActive(!followedCar.IsOutOfRace);
    }
}

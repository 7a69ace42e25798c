using SkiaSharp;

/// <summary>The background of a row on the standings board. Highlighted rows have the colour of their team.</summary>
public sealed class StandingsRowBackground : Graphic
{
    public StandingsRowBackground() => CatchesTouches = true;

    public SKColor Team { get; set => SetAndRepaint(ref field, value); }
    public bool IsHighlighted { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Whether the row belongs to the player's rival.</summary>
    public bool Rival { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Whether the row has an icon in place of the stripe in the team's colour.</summary>
    public bool HasIcon { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Whether this is the last place that scores points. It has a clearer line below it.</summary>
    public bool IsLastWithPoints { get; set => SetAndRepaint(ref field, value); }

    /// <summary>The colour of the line under the place that the sponsor asks for; null for other places.</summary>
    public SKColor? SponsorTargetLineColour { get; set => SetAndRepaint(ref field, value); }

    /// <summary>The text colour for places without points or prize money, and for cars that are out.</summary>
    public SKColor FaintTextColour => IsHighlighted ? Theme.SoftTextColour : Theme.FaintTextColour;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (IsHighlighted)
            canvas.Fill(rect,
                ShapeUtility.HorizontalGradient(rect,
                    [Theme.Mix(Theme.DarkestNavy, Team, .74f), Theme.Mix(Theme.DarkestNavy, Team, .46f)], [0, 1]));
        if (Rival) PaintRivalBackground(canvas, rect);
        if (!HasIcon)
        {
            using var teamStripe = ShapeUtility.Polygon((rect.Left + 34.5f, rect.MidY - 8, 1),
                (rect.Left + 38.5f, rect.MidY - 8, 1), (rect.Left + 34.5f, rect.MidY + 8, 1),
                (rect.Left + 30.5f, rect.MidY + 8, 1));
            canvas.Fill(teamStripe, IsHighlighted ? Theme.Bone : Team);
        }
        canvas.Fill(new SKRect(rect.Left, rect.Bottom - 1, rect.Right, rect.Bottom),
            Theme.LineColour.Alpha(IsLastWithPoints ? .4f : .05f));
        if (SponsorTargetLineColour is { } colour)
            canvas.Fill(new SKRect(rect.Left, rect.Bottom - 2, rect.Right, rect.Bottom), colour);
    }

    /// <summary>
    /// Paints the background for the rival, both behind his cars on the
    /// board and behind his team in <see cref="UIRivalStandings"/>.
    /// </summary>
    public static void PaintRivalBackground(SKCanvas canvas, SKRect rect)
    {
        var colour = TeamColours.instance.rivalColour.carColor;
        canvas.Fill(rect, ShapeUtility.HorizontalGradient(rect, [colour.Alpha(.3f), colour.Alpha(0)], [0, .8f]));
    }
}

/// <summary>
/// The row of one car on the standings board. A press on it makes
/// the camera follow the car. Derived classes show other details.
/// </summary>
public class SessionHUDStandingsEntry : UIElement
{
    public enum HighlightMode { PlayerDrivers, CameraTarget }

    public enum TimerDetail { Low, High }

    public enum DriverNameType { LastName, Abbreviated }

    public enum TyreIconType { Regular, WithWear }

    protected HighlightMode highlightMode = HighlightMode.PlayerDrivers;
    protected TimerDetail timerDetail = TimerDetail.Low;
    protected DriverNameType driverNameType = DriverNameType.LastName;
    protected TyreIconType tyreIconType = TyreIconType.WithWear;
    protected bool showsBattery;

    public StandingsRowBackground highlightedBacking;
    public Button followButton;
    public Label positionLabel, driverNameLabel, teamNameLabel, timerLabel, pointsLabel, exhibitionLabel, retiredLabel;
    public Icon cameraIcon,
        ownCarIcon,
        pitIcon,
        chequeredFlag,
        sponsorObjectiveImage,
        attackMode,
        fanBoost,
        eliminationDanger;
    public ValueBar attackModeCharge;
    public Node pointsObject, attackModeNode;

    private const string ReasonForNullWidgets = "Each row has those that its board asks for.";
    [IntentionallyNull(ReasonForNullWidgets)]
    public UITyreIcon? tyreIcon;
    [IntentionallyNull(ReasonForNullWidgets)]
    public UITyreWearIcon? tyreWearIcon;
    [IntentionallyNull(ReasonForNullWidgets)]
    public Label? tyreWearLabel, batteryChargeLabel;

    private const float GapLabelWidth = 54;

    private Node mNames = null!, mColumns = null!;
    private float mRightColumnsWidth, mGapLabelWidth = GapLabelWidth;
    private ICarView? mLastVehicle;
    private int mPosition = -1;
    private string mPoints = "";
    private bool mIsOutOfRace;

    public ICarView? vehicle => mLastVehicle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Backing", out highlightedBacking).Fill();
        ui.ControlHighlight();
        followButton = ui.Node.Add<Button>();
        // Otherwise, the player would have to press Tab twenty times before he could give an order.
        followButton.IsLastInTabOrder = true;
        followButton.Clicked.Add(() =>
        {
            mLastVehicle?.FollowWithCamera();
            AudioManager.instance.cameraTransition.Play();
        });
        ui.Icon(out sponsorObjectiveImage, "target", 10).At(1, 2, 10, 10).Hidden();
        ui.Text(out positionLabel, "", TextStyles.SlantedNameSmall, alignment: Align.End).AlongLeft(24, 1);
        ui.Box(icon => icon.Icon(out ownCarIcon, "camera", 13).Centre(13, 13)).AlongLeft(13, 29);

        ui.Box(LayoutColumns, "Columns").GetNode(out mColumns);
        ui.Text(out retiredLabel, "", TextStyles.SlantedNameSmall, TextColour.Faint, Align.End).AlongRight(80, 8)
            .Hidden();
        ui.Row(row =>
        {
            row.Text(out driverNameLabel, "", TextStyles.NameSmall).MinSize(28).ShrinkToFit(11)
                .With<FontSizeFitter>(static text => text.ShouldKeepLabelWidth = true);
            Sign(row, out cameraIcon, "camera");
            Sign(row, out pitIcon, "pit");
            row.Column(mode =>
            {
                mode.Icon(out attackMode, "attack", 14);
                mode.Bar(out attackModeCharge, 3);
            }, 0).Size(14, 17).GetNode(out attackModeNode).Hidden();
            Sign(row, out fanBoost, "star");
            Sign(row, out eliminationDanger, "warning");
            Sign(row, out chequeredFlag, "chequered");
            row.Tag(out pointsLabel, "", hasSlantedText: true).Height(18).Pad(4, 0, 4, 0).GetNode(out pointsObject)
                .Hidden();
            // Show prize money without a background, unlike points. It
            // is a long text, and the driver's name needs the room.
            row.Text(out exhibitionLabel, "", TextStyles.SlantedNameSmall).Hidden();
        }, showsBattery ? 4 : 6).Fill(46, 0, mRightColumnsWidth).GetNode(out mNames);
        ui.Small(out teamNameLabel, "", TextColour.Soft).AlongBottom(18, 4, 46, mRightColumnsWidth).Hidden();
        teamNameLabel.IsPlainText = true;
        pointsLabel.Style = TextStyles.SlantedNameSmall;
        driverNameLabel.IsPlainText = true;
        attackMode.Color = attackModeCharge.Color = fanBoost.Color = Theme.ColoursByRarity[3].Light;
        eliminationDanger.Color = Theme.Bad;
    }

    /// <summary>
    /// Lays out the values at the right edge, from there inwards. They are hidden when the car is out of the race.
    /// </summary>
    private void LayoutColumns(UIBuilder columns)
    {
        var right = 4f;
        if (tyreIconType == TyreIconType.WithWear)
        {
            columns.Add(out UITyreWearIcon wearRing).AlongRight(18, right, 4, 4);
            tyreWearIcon = wearRing;
            right += 22;
        }
        else
        {
            columns.Text(out tyreWearLabel, "", TextStyles.SlantedNameSmall, alignment: Align.End)
                .AlongRight(36, right);
            columns.Add(out UITyreIcon icon).AlongRight(20, right + 38, 4, 4);
            tyreIcon = icon;
            right += 64;
        }
        if (showsBattery)
        {
            columns.Text(out batteryChargeLabel, "", TextStyles.SlantedNameSmall, alignment: Align.End)
                .AlongRight(36, right);
            right += 38;
        }
        columns.Text(out timerLabel, "", TextStyles.SlantedNameSmall, TextColour.Soft, Align.End)
            .AlongRight(GapLabelWidth, right);
        mRightColumnsWidth = right + GapLabelWidth;
    }

    /// <summary>Shows or hides the team's name under the driver's. Rows need to be high enough for two lines.</summary>
    public void ShowTeamName(bool isShown)
    {
        teamNameLabel.SetActive(isShown);
        mNames.Rect.Fill(46, isShown ? 3 : 0, mRightColumnsWidth, isShown ? 20 : 0);
    }

    /// <summary>
    /// If the text of the gap is short, gives the free room to the driver's name and to the points or prize money.
    /// </summary>
    protected override void OnLateFrame()
    {
        var width = mPoints.Length > 0
            ? Math.Min(GapLabelWidth, MathF.Ceiling(timerLabel.PreferredWidth) + 4)
            : GapLabelWidth;
        if (width == mGapLabelWidth) return;
        mRightColumnsWidth += width - mGapLabelWidth;
        mGapLabelWidth = width;
        ShowTeamName(teamNameLabel.Node.IsSelfActive);
    }

    private static void Sign(UIBuilder row, out Icon icon, string name) => row.Icon(out icon, name, 14).Hidden();

    /// <param name="gap">Seconds to the leader.</param>
    public void UpdateData(IReadOnlyRace race, ICarView vehicle, int position, int lastPlaceWithPoints, float? gap)
    {
        highlightedBacking.IsHighlighted = highlightMode == HighlightMode.PlayerDrivers
            ? vehicle.IsPlayerCar
            : vehicle.IsFollowedByCamera;
        if (vehicle != mLastVehicle || position != mPosition)
        {
            positionLabel.Text = position.ToString(Localisation.numberFormatter);
            highlightedBacking.Team = vehicle.TeamColour;
            highlightedBacking.IsLastWithPoints = position == lastPlaceWithPoints;
            highlightedBacking.Rival = vehicle.Team == race.RivalTeamIndex;
            driverNameLabel.Text = driverNameType == DriverNameType.Abbreviated ? vehicle.ThreeLetterName
                : teamNameLabel.Node.IsSelfActive ? vehicle.LastName
                : vehicle.NameInRace;
            teamNameLabel.Text = vehicle.TeamName;
            ShowPointsOrPrize(race, vehicle, position);
            mLastVehicle = vehicle;
            mPosition = position;
            ShowRetirement(vehicle, lastPlaceWithPoints);
        }
        if (position == race.SponsorTargetPlace || sponsorObjectiveImage.Node.IsSelfActive)
            ShowSponsorTarget(race, position);
        DataOnlyUpdate(vehicle, lastPlaceWithPoints, gap);
    }

    /// <summary>Shows the points or prize money for the place of one of the player's cars.</summary>
    private void ShowPointsOrPrize(IReadOnlyRace race, ICarView vehicle, int position)
    {
        // Show neither points nor prize money in rows with exact times, because there is no room for them.
        var valueText = vehicle.IsPlayerCar && timerDetail == TimerDetail.Low
            ? RaceHudUtility.FormatPrizeOrPoints(race, position)
            : "";
        if (valueText == mPoints) return;
        mPoints = valueText;
        var isMoney = RaceHudUtility.Mode == GameModes.Exhibition;
        pointsObject.SetActive(valueText.Length > 0 && !isMoney);
        exhibitionLabel.SetActive(valueText.Length > 0 && isMoney);
        pointsLabel.Text = exhibitionLabel.Text = valueText;
    }

    private void ShowSponsorTarget(IReadOnlyRace race, int position)
    {
        sponsorObjectiveImage.SetActive(position == race.SponsorTargetPlace);
        sponsorObjectiveImage.Color = race.GetPlayersCars().Any(car => car.Position <= position)
            ? UIConstants.positiveColor
            : UIConstants.negativeColor;
        highlightedBacking.SponsorTargetLineColour =
            position == race.SponsorTargetPlace ? sponsorObjectiveImage.Color : null;
    }

    public void DataOnlyUpdate(ICarView vehicle, int lastPlaceWithPoints, float? gap)
    {
        var races = !vehicle.IsOutOfRace && !vehicle.HasFinished;
        attackModeNode.SetActive(races && vehicle.AttackMode == AttackModeController.Mode.Active);
        attackModeCharge.Value = vehicle.AttackModeTimeLeftFraction;
        var isFanBoostActive = races && vehicle.FanBoostMode == FanBoostController.Mode.Active;
        fanBoost.SetActive(isFanBoostActive && !vehicle.IsPlayerCar);
        eliminationDanger.SetActive(races && vehicle.IsInEliminationDanger);

        // Each row has a stripe in the team's colour before the driver's name, and icons after it. In the rows
        // of the player's cars, the points take up the room for the icons, so an icon replaces the stripe there.
        var isFollowed = vehicle.IsFollowedByCamera && highlightMode != HighlightMode.CameraTarget;
        ownCarIcon.Name = vehicle.HasFinished ? "chequered" : isFanBoostActive ? "star" : "camera";
        ownCarIcon.SetActive(highlightedBacking.HasIcon = vehicle.IsPlayerCar && !vehicle.IsOutOfRace
            && (vehicle.HasFinished || isFanBoostActive || isFollowed));
        cameraIcon.SetActive(isFollowed && !vehicle.IsPlayerCar);
        pitIcon.SetActive(races && vehicle.IsInPitLane && !vehicle.IsPlayerCar);
        chequeredFlag.SetActive(vehicle.HasFinished && !vehicle.IsOutOfRace && !vehicle.IsPlayerCar);
        if (vehicle.IsOutOfRace != mIsOutOfRace) ShowRetirement(vehicle, lastPlaceWithPoints);
        if (mIsOutOfRace) return;

        timerLabel.Text = RaceHudUtility.FormatGap(mPosition, gap, timerDetail == TimerDetail.High);
        tyreWearIcon?.SetTyre(UITyreWearIcon.Mode.IconOnly, (int)vehicle.Tyres, vehicle.TyreCondition);
        tyreIcon?.SetTyre((int)vehicle.Tyres);
        if (tyreWearLabel != null)
        {
            tyreWearLabel.Text = $"{(int)(vehicle.TyreCondition * 100 + .5f)}%";
            UIDriverInformationHelper.SetColorToCondition(tyreWearLabel, vehicle.TyreCondition,
                isOnTeamColour: highlightedBacking.IsHighlighted);
        }
        if (batteryChargeLabel == null) return;
        batteryChargeLabel.Text = $"{(int)(vehicle.FuelLevel * 100 + .5f)}%";
        batteryChargeLabel.Color = UISessionBatteryInfoWidget.GetChargeColour(vehicle.FuelDelta);
    }

    private void ShowRetirement(ICarView vehicle, int lastPlaceWithPoints)
    {
        mIsOutOfRace = vehicle.IsOutOfRace;
        retiredLabel.SetActive(mIsOutOfRace);
        mColumns.SetActive(!mIsOutOfRace);
        driverNameLabel.Color = mIsOutOfRace ? highlightedBacking.FaintTextColour : Theme.Bone;
        timerLabel.Color = vehicle.IsPlayerCar ? Theme.Bone : Theme.SoftTextColour;
        positionLabel.Color = mIsOutOfRace || (lastPlaceWithPoints > 0 && mPosition > lastPlaceWithPoints)
            ? highlightedBacking.FaintTextColour
            : Theme.Bone;
        retiredLabel.ShowRetirementReason(vehicle);
    }
}

/// <summary>The row of an electric car, with the charge of its battery.</summary>
public sealed class SessionHUDElectricCarEntry : SessionHUDStandingsEntry
{
    public SessionHUDElectricCarEntry() => (driverNameType, showsBattery) = (DriverNameType.Abbreviated, true);
}

/// <summary>The row of one of the player's cars on the orders page, where there is room for exact times.</summary>
public sealed class SessionHUDOwnEntry : SessionHUDStandingsEntry
{
    public SessionHUDOwnEntry()
    {
        highlightMode = HighlightMode.CameraTarget;
        timerDetail = TimerDetail.High;
        driverNameType = DriverNameType.Abbreviated;
        tyreIconType = TyreIconType.Regular;
    }
}

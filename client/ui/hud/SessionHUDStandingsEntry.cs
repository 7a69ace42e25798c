using SkiaSharp;

/// <summary>The background of a row on the board. Highlighted rows have the colour of their team.</summary>
public sealed class BoardRowLook : Graphic
{
    public BoardRowLook() => CatchesTouches = true;

    public SKColor Team { get; set { if (field != value) { field = value; Repaint(); } } }
    public bool Highlighted { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>Whether the row belongs to the player's rival.</summary>
    public bool Rival { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>Whether the row has an icon in place of the stripe in the team's colour.</summary>
    public bool HasSign { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>Whether this is the last place that scores points. It has a clearer line below it.</summary>
    public bool PointsDivider { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>The colour of the line under the place that the sponsor asks for; null for other places.</summary>
    public SKColor? TargetLine { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>The text colour for places without points or prize money, and for cars that are out.</summary>
    public SKColor Faint => Highlighted ? Theme.Bone2 : Theme.Bone3;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Highlighted) canvas.Fill(rect, Shapes.Across(rect, [Theme.Mix(Theme.Dark0, Team, .74f), Theme.Mix(Theme.Dark0, Team, .46f)], [0, 1]));
        if (Rival) MarkRival(canvas, rect);
        if (!HasSign)
        {
            using var slash = Shapes.Polygon((rect.Left + 34.5f, rect.MidY - 8, 1), (rect.Left + 38.5f, rect.MidY - 8, 1), (rect.Left + 34.5f, rect.MidY + 8, 1), (rect.Left + 30.5f, rect.MidY + 8, 1));
            canvas.Fill(slash, Highlighted ? Theme.Bone : Team);
        }
        canvas.Fill(new SKRect(rect.Left, rect.Bottom - 1, rect.Right, rect.Bottom), Theme.Line.Alpha(PointsDivider ? .4f : .05f));
        if (TargetLine is { } colour) canvas.Fill(new SKRect(rect.Left, rect.Bottom - 2, rect.Right, rect.Bottom), colour);
    }

    /// <summary>
    /// Paints the background for the rival, both behind his cars on the board and behind his team in <see cref="UIRivalStandings"/>.
    /// </summary>
    public static void MarkRival(SKCanvas canvas, SKRect rect)
    {
        var colour = TeamColours.instance.rivalColour.carColor;
        canvas.Fill(rect, Shapes.Across(rect, [colour.Alpha(.3f), colour.Alpha(0)], [0, .8f]));
    }
}

/// <summary>The row of one car on the standings board. A press on it makes the camera follow the car. Derived classes show other details.</summary>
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

    public BoardRowLook highlightedBacking;
    public Button followButton;
    public Label positionLabel, driverNameLabel, teamNameLabel, timerLabel, pointsLabel, exhibitionLabel, retiredLabel;
    public Icon cameraIcon, ownSign, pitIcon, chequeredFlag, sponsorObjectiveImage, attackMode, fanBoost, eliminationDanger;
    public Bar attackModeCharge;
    public Node pointsObject, attackModeObject;

    private const string AsAsked = "Each row has those that its board asks for.";
    [NotBuilt(AsAsked)] public UITyreIcon? tyreIcon;
    [NotBuilt(AsAsked)] public UITyreWearIcon? tyreWearIcon;
    [NotBuilt(AsAsked)] public Label? tyreWearLabel, batteryChargeLabel;

    private const float Gap = 54;

    private Node mNames = null!;
    private float mFigures, mGapWidth = Gap;
    private Node[] retiredTurnOn = [], retiredTurnOff = [];
    private ICarView? mLastVehicle;
    private int mPosition = -1;
    private string mPoints = "";
    private bool mIsOut;

    public ICarView? vehicle => mLastVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Put("Backing", out highlightedBacking).Fill();
        followButton = ui.Node.Add<Button>();
        followButton.Clicked.Add(() =>
        {
            mLastVehicle?.Follow();
            UIGame.Current.PlaySound("cameraTransition");
        });
        ui.Icon(out sponsorObjectiveImage, "target", 10).At(1, 2, 10, 10).Hidden();
        ui.Text(out positionLabel, "", TextStyles.LiveS, align: Align.End).AlongLeft(24, 1);
        ui.Box(sign => sign.Icon(out ownSign, "camera", 13).Centre(13, 13)).AlongLeft(13, 29);

        // Place the values from the right edge inwards.
        var right = 4f;
        if (tyreIconType == TyreIconType.WithWear)
        {
            ui.Add(out UITyreWearIcon ring).AlongRight(18, right, 4, 4);
            tyreWearIcon = ring;
            right += 22;
        }
        else
        {
            ui.Text(out tyreWearLabel, "", TextStyles.LiveS, align: Align.End).AlongRight(36, right);
            ui.Add(out UITyreIcon sign).AlongRight(20, right + 38, 4, 4);
            tyreIcon = sign;
            right += 64;
        }
        if (showsBattery)
        {
            ui.Text(out batteryChargeLabel, "", TextStyles.LiveS, align: Align.End).AlongRight(36, right);
            right += 38;
        }
        ui.Text(out timerLabel, "", TextStyles.LiveS, TextColour.Soft, Align.End).AlongRight(Gap, right);
        ui.Text(out retiredLabel, "", TextStyles.LiveS, TextColour.Faint, Align.End).AlongRight(80, 8).Hidden();
        ui.Row(row =>
        {
            row.Text(out driverNameLabel, "", TextStyles.NameS).AtLeast(28).ShrinkToFit(11).With<ShrinkingText>(static text => text.KeepsRoom = true);
            Sign(row, out cameraIcon, "camera");
            Sign(row, out pitIcon, "pit");
            row.Column(mode =>
            {
                mode.Icon(out attackMode, "attack", 14);
                mode.Bar(out attackModeCharge, 3);
            }, 0).Size(14, 17).As(out attackModeObject).Hidden();
            Sign(row, out fanBoost, "star");
            Sign(row, out eliminationDanger, "warning");
            Sign(row, out chequeredFlag, "chequered");
            row.Plate(out pointsLabel, "", live: true).Tall(18).Pad(4, 0, 4, 0).As(out pointsObject).Hidden();
            // Prize money has no plate round it, because it is long, and the driver's name needs the room.
            row.Text(out exhibitionLabel, "", TextStyles.LiveS).Hidden();
        }, showsBattery ? 4 : 6).Fill(46, 0, mFigures = right + Gap).As(out mNames);
        ui.Small(out teamNameLabel, "", TextColour.Soft).AlongBottom(18, 4, 46, mFigures).Hidden();
        teamNameLabel.Plain = true;
        pointsLabel.Style = TextStyles.LiveS;
        driverNameLabel.Plain = true;
        attackMode.Color = attackModeCharge.Color = fanBoost.Color = Theme.Qualities[3].Light;
        eliminationDanger.Color = Theme.Bad;
        retiredTurnOn = [retiredLabel.Node];
        retiredTurnOff = [.. new Component?[] { timerLabel, tyreIcon, tyreWearIcon, tyreWearLabel, batteryChargeLabel }.OfType<Component>().Select(part => part.Node)];
    }

    /// <summary>Shows or hides the team's name under the driver's. Rows need to be high enough for two lines.</summary>
    public void ShowTeamName(bool shown)
    {
        teamNameLabel.SetActive(shown);
        mNames.Rect.Fill(46, shown ? 3 : 0, mFigures, shown ? 20 : 0);
    }

    /// <summary>If the text of the gap is short, gives the free room to the driver's name and to the points or prize money.</summary>
    protected override void OnLateFrame()
    {
        var width = mPoints.Length > 0 ? Math.Min(Gap, MathF.Ceiling(timerLabel.PreferredWidth) + 4) : Gap;
        if (width == mGapWidth) return;
        mFigures += width - mGapWidth;
        mGapWidth = width;
        ShowTeamName(teamNameLabel.Node.ActiveSelf);
    }

    private static void Sign(Ui row, out Icon icon, string name) => row.Icon(out icon, name, 14).Hidden();

    /// <param name="gap">Seconds to the leader.</param>
    public void UpdateData(IRaceView race, ICarView vehicle, int position, int lowestPoints, float? gap)
    {
        if (vehicle != mLastVehicle || position != mPosition)
        {
            positionLabel.Text = position.ToString(Localisation.numberFormatter);
            (highlightedBacking.Team, highlightedBacking.PointsDivider) = (vehicle.TeamColour, position == lowestPoints);
            highlightedBacking.Rival = vehicle.Team == race.RivalTeam;
            driverNameLabel.Text = driverNameType == DriverNameType.Abbreviated ? vehicle.ThreeLetters : teamNameLabel.Node.ActiveSelf ? vehicle.LastName : vehicle.NameInRace;
            teamNameLabel.Text = vehicle.TeamName;
            ShowWorth(race, vehicle, position);
            (mLastVehicle, mPosition) = (vehicle, position);
            mIsOut = !vehicle.IsOut;
        }
        highlightedBacking.Highlighted = highlightMode == HighlightMode.PlayerDrivers ? vehicle.IsPlayers : vehicle.IsFollowed;
        if (position == race.SponsorTarget || sponsorObjectiveImage.Node.ActiveSelf) ShowSponsorTarget(race, position);
        DataOnlyUpdate(vehicle, lowestPoints, gap);
    }

    /// <summary>Shows the points or prize money for the place of one of the player's cars.</summary>
    private void ShowWorth(IRaceView race, ICarView vehicle, int position)
    {
        // Show neither in rows with exact times, because there is no room.
        var worth = vehicle.IsPlayers && timerDetail == TimerDetail.Low ? RaceDisplay.Worth(race, position) : "";
        if (worth == mPoints) return;
        mPoints = worth;
        var isMoney = RaceDisplay.Mode == GameModes.Exhibition;
        pointsObject.SetActive(worth.Length > 0 && !isMoney);
        exhibitionLabel.SetActive(worth.Length > 0 && isMoney);
        pointsLabel.Text = exhibitionLabel.Text = worth;
    }

    private void ShowSponsorTarget(IRaceView race, int position)
    {
        sponsorObjectiveImage.SetActive(position == race.SponsorTarget);
        sponsorObjectiveImage.Color = race.PlayersCars().Any(car => car.Position <= position) ? UIConstants.positiveColor : UIConstants.negativeColor;
        highlightedBacking.TargetLine = position == race.SponsorTarget ? sponsorObjectiveImage.Color : null;
    }

    public void DataOnlyUpdate(ICarView vehicle, int lowestPoints, float? gap)
    {
        var races = !vehicle.IsOut && !vehicle.HasFinished;
        attackModeObject.SetActive(races && vehicle.AttackMode == AttackModeController.Mode.Active);
        attackModeCharge.Value = vehicle.AttackModeCharge;
        var isBoosted = races && vehicle.FanBoost == FanBoostController.Mode.Active;
        fanBoost.SetActive(isBoosted && !vehicle.IsPlayers);
        eliminationDanger.SetActive(races && vehicle.IsInEliminationDanger);

        // In the rows of the player's cars, the icon takes the place of the stripe in the team's colour, because they also show
        // points.
        var isFollowed = vehicle.IsFollowed && highlightMode != HighlightMode.CameraTarget;
        ownSign.Name = vehicle.HasFinished ? "chequered" : isBoosted ? "star" : "camera";
        ownSign.SetActive(highlightedBacking.HasSign = vehicle.IsPlayers && !vehicle.IsOut && (vehicle.HasFinished || isBoosted || isFollowed));
        cameraIcon.SetActive(isFollowed && !vehicle.IsPlayers);
        pitIcon.SetActive(races && vehicle.IsInPitLane && !vehicle.IsPlayers);
        chequeredFlag.SetActive(vehicle.HasFinished && !vehicle.IsOut && !vehicle.IsPlayers);
        if (vehicle.IsOut != mIsOut) ShowWhetherOut(vehicle, lowestPoints);
        if (mIsOut) return;

        timerLabel.Text = RaceDisplay.Gap(mPosition, gap, timerDetail == TimerDetail.High);
        tyreWearIcon?.SetTyre(UITyreWearIcon.Mode.IconOnly, (int)vehicle.Tyres, vehicle.TyreCondition);
        tyreIcon?.SetTyre((int)vehicle.Tyres);
        if (tyreWearLabel != null)
        {
            tyreWearLabel.Text = $"{(int)(vehicle.TyreCondition * 100 + .5f)}%";
            UIDriverInformationHelper.SetColorToCondition(tyreWearLabel, vehicle.TyreCondition, onTeamColour: highlightedBacking.Highlighted);
        }
        if (batteryChargeLabel == null) return;
        batteryChargeLabel.Text = $"{(int)(vehicle.FuelLevel * 100 + .5f)}%";
        batteryChargeLabel.Color = UISessionBatteryInfoWidget.ColourOf(vehicle.FuelDelta);
    }

    private void ShowWhetherOut(ICarView vehicle, int lowestPoints)
    {
        mIsOut = vehicle.IsOut;
        foreach (var part in retiredTurnOn) part.SetActive(mIsOut);
        foreach (var part in retiredTurnOff) part.SetActive(!mIsOut);
        driverNameLabel.Color = mIsOut ? highlightedBacking.Faint : Theme.Bone;
        timerLabel.Color = vehicle.IsPlayers ? Theme.Bone : Theme.Bone2;
        positionLabel.Color = mIsOut || lowestPoints > 0 && mPosition > lowestPoints ? highlightedBacking.Faint : Theme.Bone;
        retiredLabel.SayWhyOut(vehicle);
    }
}

/// <summary>The row of an electric car, with the charge of its battery.</summary>
public sealed class SessionHUDElectricEntry : SessionHUDStandingsEntry
{
    public SessionHUDElectricEntry() => (driverNameType, showsBattery) = (DriverNameType.Abbreviated, true);
}

/// <summary>The row of one of the player's cars on the orders page, where there is room for exact times.</summary>
public sealed class SessionHUDOwnEntry : SessionHUDStandingsEntry
{
    public SessionHUDOwnEntry() =>
        (highlightMode, timerDetail, driverNameType, tyreIconType) = (HighlightMode.CameraTarget, TimerDetail.High, DriverNameType.Abbreviated, TyreIconType.Regular);
}

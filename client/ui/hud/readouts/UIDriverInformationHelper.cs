/// <summary>
/// Updates the values of one car in a row, such as its place or its lap time. The row enables
/// the values that it has room for, and sets their labels and icons; all others stay hidden.
/// </summary>
public class UIDriverInformationHelper : Component
{
    /// <summary>
    /// The members serve as indices into the two arrays below, and Count gives their length and
    /// ends the loop in UpdateData. New members therefore go before Count.
    /// </summary>
    public enum ComponentType
    {
        IsPlayerDriver, Position, TeamColourSlash, ThreeLetterName, DriverName, TeamName, TyreIcon, SectorDots, LapTime,
        GapToLeader, CurrentDriverPoints, PredictedDriverPoints, CurrentTeamPoints, PredictedTeamPoints, OutOfRace,
        EngineMode, DrivingStyle, VehicleStatusIcon, ChequeredFlagIcon, ERSPowerIcon, ERSHybridIcon,
        DriveTroughtPenaltyIcon, CarID, BodyWorkIcon, EliminationDanger, EliminationDangerBacking, AttackModeIcon,
        TeamProfilePic, Count,
    }

    /// <summary>
    /// A null entry means that there is nothing to hide, and SetDataActive then does nothing.
    /// </summary>
    public readonly Node?[] componentContainers = new Node?[(int)ComponentType.Count];
    /// <summary>
    /// Clearing an entry hides its container at the next UpdateData, if it has one.
    /// </summary>
    public readonly bool[] dataToUpdate = new bool[(int)ComponentType.Count];

    // The widget that owns this component sets these fields, but
    // only those for the values that it shows. The others stay null.
    public Label positionLabel,
        threeLetterDriverNameLabel,
        driverNameLabel,
        teamNameLabel,
        tyreConditionLabel,
        lapTimeLabel,
        gapToLeader,
        predictedDriverPoints,
        predictedTeamPoints,
        teamDriverPointsText,
        outOfRaceLabel;
    public Graphic teamSlashImage;
    public UITyreIcon tyreIcon;
    public UITeamLogo teamProfilePic;
    public UIEngineModeIcon engineModeImage;
    public UIDrivingStyleIcon drivingStyleImage;
    public Icon ERSIcon;
    public ValueBar attackModeIconFill;
    /// <summary>
    /// The condition that the label shows now. It starts at -1, outside the range from 0 to 1, so
    /// that the first real value gets written.
    /// </summary>
    private float mCondition = -1;
    /// <summary>
    /// The place and the team on display, kept to skip needless writes. They belong to the display
    /// and not to a car, so the row can change to another car without a reset.
    /// </summary>
    private int mPosition = -1, mTeam = -1;

    /// <summary>Makes the row show a value.</summary>
    /// <param name="container">
    /// The node to hide while the value doesn't apply; null if the value is always visible.
    /// </param>
    public void Show(ComponentType type, Node? container = null)
    {
        // Only records the choice. Visibility and content follow at the next UpdateData.
        dataToUpdate[(int)type] = true;
        componentContainers[(int)type] = container;
    }

    /// <summary>
    /// Goes through all types below Count, so that a container whose type is switched off gets
    /// hidden too.
    /// </summary>
    public void UpdateData(ICarView vehicle)
    {
        for (var type = ComponentType.IsPlayerDriver; type < ComponentType.Count; type++)
        {
            if (dataToUpdate[(int)type])
                UpdateData(type, vehicle, vehicle.Position);
            else
                SetDataActive(type, false);
        }
    }

    public void SetDataActive(ComponentType type, bool active) => componentContainers[(int)type]?.SetActive(active);

    /// <summary>
    /// Updates one value without looking at dataToUpdate. The given position is used for the place
    /// and the gap to the leader only; the team's points and places come from the standings.
    /// </summary>
    public void UpdateData(ComponentType type, ICarView vehicle, int position)
    {
        switch (type)
        {
            case ComponentType.IsPlayerDriver:
                SetDataActive(type, vehicle.IsPlayerCar);
                break;
            // If the place is unchanged, the guard fails, no other case matches and the label
            // stays as it is.
            case ComponentType.Position when position != mPosition:
                mPosition = position;
                SetText(positionLabel, position.ToString(Localisation.numberFormatter));
                break;
            case ComponentType.TeamColourSlash:
                if (teamSlashImage != null) teamSlashImage.Color = vehicle.TeamColour;
                break;
            case ComponentType.ThreeLetterName:
                SetText(threeLetterDriverNameLabel, vehicle.ThreeLetterName);
                break;
            case ComponentType.DriverName:
                SetText(driverNameLabel, vehicle.LastName);
                break;
            case ComponentType.TeamName:
                SetText(teamNameLabel, vehicle.TeamName);
                break;
            case ComponentType.TyreIcon:
                ShowTyres(vehicle);
                break;
            case ComponentType.LapTime:
                // A last lap time of zero or less counts as no lap yet and gives a dash.
                SetText(lapTimeLabel, vehicle.LastLapTime > 0 ? GameUtility.GetLapTimeText(vehicle.LastLapTime) : "-");
                break;
            case ComponentType.GapToLeader:
                // The exclamation mark checks nothing, so the caller has to make sure that there
                // is a race, as UIFollowedCarWidget does before it updates.
                SetText(gapToLeader,
                    RaceHudUtility.FormatGap(position, RaceHudUtility.GapToLeader(RaceHudUtility.Race!, vehicle),
                        showsThousandths: true));
                break;
            case ComponentType.PredictedDriverPoints:
                SetText(predictedDriverPoints, "-");
                break;
            case ComponentType.PredictedTeamPoints:
                ShowTeamPoints(vehicle);
                break;
            case ComponentType.OutOfRace:
                SetDataActive(type, vehicle.IsOutOfRace);
                // The reason is written only for a retired car; for others the container, if there
                // is one, has just been hidden.
                if (vehicle.IsOutOfRace) outOfRaceLabel?.ShowRetirementReason(vehicle);
                break;
            case ComponentType.EngineMode:
                engineModeImage?.SetupIconSmallFrontEnd(vehicle.EngineMode);
                break;
            case ComponentType.DrivingStyle:
                drivingStyleImage?.SetupIcon(vehicle.DrivingStyle);
                break;
            case ComponentType.ChequeredFlagIcon:
                SetDataActive(type, vehicle.HasFinished);
                break;
            case ComponentType.ERSPowerIcon:
                // Hidden while energy is harvested or switched off, and visible in every other
                // mode.
                SetDataActive(type, vehicle.EnergyMode is not (ERSController.Mode.Harvest or ERSController.Mode.Off));
                if (ERSIcon != null)
                {
                    ERSIcon.Name = UISessionERSWidget.GetIconName(vehicle.EnergyMode);
                    ERSIcon.Color = UISessionERSWidget.GetColour(vehicle.EnergyMode);
                }
                break;
            case ComponentType.AttackModeIcon:
                SetDataActive(type, vehicle.AttackMode == AttackModeController.Mode.Active);
                // Set even while the mode is inactive, so the fill already matches the car when
                // the icon appears.
                if (attackModeIconFill != null) attackModeIconFill.Value = vehicle.AttackModeTimeLeftFraction;
                break;
            // The logo is set up again only when the team differs, so a change to a team-mate's
            // car leaves it alone.
            case ComponentType.TeamProfilePic when vehicle.Team != mTeam:
                mTeam = vehicle.Team;
                teamProfilePic?.Setup(vehicle);
                break;
            // These are hidden at each update, even if Show has enabled them.
            case ComponentType.ERSHybridIcon or ComponentType.DriveTroughtPenaltyIcon
                or ComponentType.BodyWorkIcon or ComponentType.EliminationDanger
                or ComponentType.EliminationDangerBacking
                or ComponentType.VehicleStatusIcon:
                SetDataActive(type, false);
                break;
            // Reached only by numbers outside the enum or by Count itself, which the loop in
            // UpdateData never passes.
            case < 0 or >= ComponentType.Count:
                Log.Warning($"{Node.Path} has no display {type}.");
                break;
        }
    }

    /// <summary>
    /// Accepts null because a widget sets only the labels that it has.
    /// </summary>
    private static void SetText(Label? label, string text)
    {
        if (label != null) label.Text = text;
    }

    private void ShowTyres(ICarView vehicle)
    {
        tyreIcon?.SetTyre(vehicle.Tyres);
        // Without a label, mCondition stays unchanged, so a label that is assigned later still
        // gets its text at the next update.
        if (vehicle.TyreCondition == mCondition || tyreConditionLabel == null) return;
        mCondition = vehicle.TyreCondition;
        // Adding .5 before the cast cuts off the decimals rounds to the nearest per cent: .876
        // gives 88.1 and shows 88%, while .874 gives 87.9 and shows 87%.
        tyreConditionLabel.Text = $"{(int)(mCondition * 100 + .5f)}%";
        SetColorToCondition(tyreConditionLabel, mCondition);
    }

    private void ShowTeamPoints(ICarView vehicle)
    {
        // Keeps the order of the standings, which is also the order in which the places are listed
        // below.
        var cars = RaceHudUtility.Race!.Standings.Where(car => car.Team == vehicle.Team).ToArray();
        var points = cars.Sum(car => RaceHudUtility.Race!.GetPoints(car.Position));
        // A sum of zero shows a dash instead of a number.
        SetText(predictedTeamPoints, points < 1 ? "-" : $"{points} {Localisation.Localise(Texts.PointsShort)}");
        SetText(teamDriverPointsText, string.Join(" / ", cars.Select(car => GameUtility.OrdinalString(car.Position))));
    }

    /// <summary>Colours a label by the condition of the tyres, from 0 to 1.</summary>
    public static void SetColorToCondition(Label label, float condition, bool isOnTeamColour = false)
    {
        var colours = isOnTeamColour
            ? UIColors.instance.playerTyreConditionColors
            : UIColors.instance.tyreConditionColors;
        // Picks one of three colours, so each palette needs at least three. The limits belong to
        // the worse side: .21 gives index 0, .2 and .15 give 1, and .1 gives 2.
        label.Color = colours[condition > .2f ? 0 : condition > .1f ? 1 : 2];
    }

    /// <summary>Writes the time that a lap was faster or slower, always with a sign.</summary>
    public static void SetLabelTime(float seconds, Label label) => label.Text = GameUtility.GetGapTimeText(seconds);
}

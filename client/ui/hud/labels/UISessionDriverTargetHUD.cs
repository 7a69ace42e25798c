using System.Numerics;
using SkiaSharp;

/// <summary>
/// Name labels over the cars on screen: over the player's cars, the safety car, the leader, and the cars right
/// ahead of and behind the one that the camera follows. An icon above a label shows what is happening to that car.
/// </summary>
public class UISessionDriverTargetHUD : UIElement
{
    /// <summary>
    /// How many seconds the car nearest to the followed one keeps its label, even if another one comes nearer.
    /// </summary>
    private const float SecondsToKeepNearestCarLabel = 10;

    public UISessionDriverTargetInfo[] playerDriversInfo = [], otherAvoiders = [];
    public UISessionSafetyCarTargetInfo safetyCarInfo;
    public UISessionDriverTargetInfo leaderDriverInfo, onlineDriverInfo;
    public UIAttackZoneIndicator attackModeZone;

    /// <summary>The event icons, one for each name label.</summary>
    public UISessionVehicleEventInfo[] vehicleEventsList = [];

    /// <summary>All labels. Each label moves out of the way of those before it, so the first one never moves.</summary>
    private readonly List<UISessionInfoAvoidance> mSessionInfoAvoidances = [];
    private UISessionDriverTargetInfo[] mNames = [];
    private ICarView? mFollowedCar;
    private float mVehicleEventTimer;
    private double mOnlinePlayerHighlightTimer;

    public IReadOnlyList<UISessionInfoAvoidance> sessionInfoAvoidances => mSessionInfoAvoidances;

    /// <summary>
    /// The widgets that can cover the cars. While one of them is visible, the name labels behind it are hidden.
    /// </summary>
    public Node[] NodesInFrontOfLabels { get; set; } = [];

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out attackModeZone).Hidden();
        playerDriversInfo = ui.AddMany<UISessionDriverTargetInfo>(2);
        ui.Add(out safetyCarInfo);
        ui.Add(out leaderDriverInfo);
        ui.Add(out onlineDriverInfo);
        otherAvoiders = ui.AddMany<UISessionDriverTargetInfo>(2);
        mNames = [.. playerDriversInfo, leaderDriverInfo, onlineDriverInfo, .. otherAvoiders];
        vehicleEventsList = ui.AddMany<UISessionVehicleEventInfo>(mNames.Length);
        mSessionInfoAvoidances.AddRange([
            .. playerDriversInfo, safetyCarInfo, leaderDriverInfo, onlineDriverInfo, .. otherAvoiders,
            .. vehicleEventsList
        ]);
        foreach (var label in mSessionInfoAvoidances)
        {
            label.widget = this;
            label.Hide();
        }
    }

    protected override void OnActivate() => mVehicleEventTimer = 0;

    public void ShowPlayerTargetDriversInfo(IReadOnlyRace race)
    {
        var i = 0;
        foreach (var car in race.GetPlayersCars().Take(playerDriversInfo.Length))
        {
            playerDriversInfo[i].Show(car);

            // Update the icon even if the car has no name label: a car that is
            // out of the race still has an icon that shows what has happened.
            vehicleEventsList[i++].ShouldEnableForVehicle(car);
        }
    }

    public void UpdateLeader(IReadOnlyRace race) =>
        leaderDriverInfo.Show(race.Standings is [{ IsPlayerCar: false } leader, ..] ? leader : null);

    public void UpdateSafetyCarInfo(IReadOnlyRace race)
    {
        if (race.Flag == RaceFlag.SafetyCar)
            safetyCarInfo.Show(race.SafetyCarPosition);
        else
            safetyCarInfo.Hide();
    }

    /// <summary>
    /// Labels the cars round the one that the camera follows: first the nearer
    /// of its two neighbours, then the other one, then one more car ahead.
    /// </summary>
    public void UpdateOnlineDriverHighlight(IReadOnlyRace race)
    {
        var standings = race.Standings;
        var place = -1;
        for (var i = 0; i < standings.Count; i++)
            if (standings[i].IsFollowedByCamera)
                place = i;
        var followedCar = place < 0 ? null : standings[place];
        var carAhead = FindNeighbour(place - 1);
        var carBehind = FindNeighbour(place + 1);
        var nearestCar =
            carAhead == null || (carBehind != null && followedCar!.GapToCarAhead > followedCar.GapToCarBehind)
                ? carBehind
                : carAhead;
        var hasBeenShownLongEnough = Clock.Time - mOnlinePlayerHighlightTimer > SecondsToKeepNearestCarLabel;
        if (nearestCar != onlineDriverInfo.vehicle
            && (hasBeenShownLongEnough || followedCar != mFollowedCar
                || onlineDriverInfo.vehicle is null or { IsOutOfRace: true }
                || onlineDriverInfo.vehicle == leaderDriverInfo.vehicle))
        {
            mOnlinePlayerHighlightTimer = Clock.Time;
            mFollowedCar = followedCar;
            onlineDriverInfo.Show(nearestCar);
        }
        else
            onlineDriverInfo.Show(onlineDriverInfo.vehicle);
        ShowNameLabels(carAhead, carBehind, FindNeighbour(place - 2));

        ICarView? FindNeighbour(int index) => place >= 0 && index > 0 && index < standings.Count
            && standings[index] is { IsPlayerCar: false, IsOutOfRace: false } car
                ? car
                : null;
    }

    /// <summary>
    /// Shows name labels for these cars, and hides those of all others. A car that already has a label
    /// keeps it: if its name moved to another label, it would look like the name of another car.
    /// </summary>
    private void ShowNameLabels(params ReadOnlySpan<ICarView?> cars)
    {
        foreach (var label in otherAvoiders)
            label.Show(
                label.vehicle == onlineDriverInfo.vehicle || !cars.Contains(label.vehicle) ? null : label.vehicle);
        foreach (var car in cars)
            if (car != null && car != onlineDriverInfo.vehicle
                && !Array.Exists(otherAvoiders, label => label.vehicle == car))
                Array.Find(otherAvoiders, label => label.vehicle == null)?.Show(car);
    }

    protected override void OnLateFrame()
    {
        if (RaceHudUtility.Race is not { } race || RaceHudUtility.DisplayedRaceOverride != null || !App.IsActive()
            || App.instance.sessionCameraManager?.target == null)
            return;
        // Update the labels twice a second. But if a car gains or loses a
        // place, show the new place at once, as everywhere else on the screen.
        if ((mVehicleEventTimer -= Clock.CappedDelta) <= 0 || Array.Exists(mNames, static name => name.HasNewPlace))
        {
            mVehicleEventTimer = .5f;
            var namedCars = Array.ConvertAll(mNames, static name => name.isShowing ? name.vehicle : null);
            ShowPlayerTargetDriversInfo(race);
            UpdateLeader(race);
            UpdateOnlineDriverHighlight(race);
            // If a car gets another label, because it now leads or is the
            // nearest, show its name at once instead of fading it in again.
            for (var i = 0; i < mNames.Length; i++)
                if (mNames[i].vehicle is { } car && car != namedCars[i] && namedCars.Contains(car))
                    mNames[i].ShowAtOnce();
            for (var i = playerDriversInfo.Length; i < mNames.Length; i++)
                vehicleEventsList[i].ShouldEnableForVehicle(mNames[i].vehicle);
            attackModeZone.SetActive(race.AttackZonePosition != null, race.AttackZonePosition ?? default);
        }
        UpdateSafetyCarInfo(race);
        var camera = App.instance.sessionCameraManager.cameraController.GetCamera();
        UpdateAreasCoveredByWidgets();
        foreach (var label in mSessionInfoAvoidances) label.UpdatePosition(camera, Node.Rect.Size);
        foreach (var label in mSessionInfoAvoidances) label.AvoidAnyOverlapping();
    }

    private readonly List<SKRect> mAreasCoveredByWidgets = [];

    private void UpdateAreasCoveredByWidgets()
    {
        mAreasCoveredByWidgets.Clear();
        foreach (var coveringNode in NodesInFrontOfLabels)
            if (coveringNode.Active)
                mAreasCoveredByWidgets.Add(Node.Rect.ConvertToLocalArea(coveringNode.Rect));
    }

    internal bool IsCoveredByWidget(SKRect label)
    {
        foreach (var coveredArea in mAreasCoveredByWidgets)
            if (coveredArea.IntersectsWith(label))
                return true;
        return false;
    }
}

/// <summary>
/// A label that moves down towards its car, in steps of a fifth
/// of its height, until it covers none of the labels before it.
/// </summary>
public abstract class UISessionInfoAvoidance : UIElement
{
    protected const float Height = 22;
    private const float borderSafe = 10,
        checkInterval = Height / 5,
        HideFadeSeconds = .2f,
        LabelReturnDelaySeconds = .7f;
    private const int LabelPositionsToTry = 5;

    public UISessionDriverTargetHUD widget = null!;
    protected Vector2 CarPositionOnCanvas;

    /// <summary>
    /// The usual height of the label above its car, in canvas
    /// units. If other labels are in the way, the label is lower.
    /// </summary>
    protected float mDefaultAnchorPosition = 46;
    protected float Width = 100, Alpha = 1;
    private float mTargetAnchorPosition, mOffset, mVisibility, mSecondsUntilLabelReturns;

    public bool isShowing => Node.IsSelfActive && mSecondsUntilLabelReturns <= 0;

    /// <summary>How far below its usual position the label has to be, so that it covers no other label.</summary>
    public float targetAnchorPosition => mTargetAnchorPosition;

    public void Hide()
    {
        SetActive(false);
        mVisibility = 0;
    }

    /// <summary>Shows the label at once instead of fading it in.</summary>
    public void ShowAtOnce() => Alpha = mVisibility = 1;

    private SKRect At(float offset) => ShapeUtility.At(CarPositionOnCanvas.X - Width / 2,
        CarPositionOnCanvas.Y - mDefaultAnchorPosition + offset, Width, Height);

    /// <summary>
    /// Moves the label to a free position, or fades it out if there is none, because
    /// names on top of each other can't be read. It only comes back when there has
    /// been a free position for a moment: otherwise names would flicker in a crowd.
    /// </summary>
    public void AvoidAnyOverlapping()
    {
        if (!Node.IsSelfActive) return;
        var hasFreePosition = AvoidOverlapping();
        mOffset = float.Lerp(mOffset, mTargetAnchorPosition, Math.Min(1, 7 * Clock.CappedDelta));
        var bounds = At(mOffset);
        mSecondsUntilLabelReturns = hasFreePosition && !widget.IsCoveredByWidget(bounds)
            ? mSecondsUntilLabelReturns - Clock.CappedDelta
            : LabelReturnDelaySeconds;
        mVisibility = Math.Clamp(mVisibility + (isShowing ? 1 : -1) * Clock.CappedDelta / HideFadeSeconds, 0, 1);
        Node.Rect.Opacity = mVisibility * Alpha;
        LayoutLabel(bounds, CarPositionOnCanvas.Y);
    }

    /// <summary>
    /// Finds the highest position in which the label covers no other one. Returns false if there is none.
    /// </summary>
    public bool AvoidOverlapping()
    {
        for (var step = 0; step < LabelPositionsToTry; step++)
        {
            if (OverlapsAnyInfo(At(step * checkInterval))) continue;
            mTargetAnchorPosition = step * checkInterval;
            return true;
        }
        return false;
    }

    public bool OverlapsAnyInfo(SKRect bounds)
    {
        foreach (var other in widget.sessionInfoAvoidances)
        {
            if (other == this) return false;
            if (!other.isShowing) continue;
            var occupiedArea = other.At(other.mTargetAnchorPosition);
            occupiedArea.Inflate(borderSafe / 2, borderSafe / 2);
            if (occupiedArea.IntersectsWith(bounds)) return true;
        }
        return false;
    }

    public void ResetInstant() => mOffset = mTargetAnchorPosition = 0;

    protected virtual void LayoutLabel(SKRect label, float carY) =>
        Node.Rect.PlaceTopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Height);

    public abstract void UpdatePosition(Engine.Camera camera, Vector2 canvas);

    /// <summary>
    /// Puts the label over its car. At the edge of the screen, the label disappears only
    /// after the car. Otherwise the label of a car that drives along the edge would flicker.
    /// </summary>
    protected void FollowCar(Vector3? car, Engine.Camera camera, Vector2 canvas)
    {
        if (car is { } position && Project(camera, position + new Vector3(0, 1.4f, 0), canvas, out CarPositionOnCanvas,
            Node.IsSelfActive ? Width / 2 : 0))
            SetActive(true);
        else
            Hide();
    }

    /// <summary>Converts a position in the world to one on the canvas. Returns false if it is off screen.</summary>
    /// <param name="margin">How far beyond the canvas's edge a position still counts as on screen.</param>
    internal static bool Project(Engine.Camera camera, Vector3 position, Vector2 canvas, out Vector2 canvasPosition,
        float margin = 0)
    {
        var point = camera.ToViewport(position);
        canvasPosition = new(point.X * canvas.X, (1 - point.Y) * canvas.Y);
        return point.Z > 0 && canvasPosition.X > -margin && canvasPosition.X < canvas.X + margin
            && canvasPosition.Y > -margin && canvasPosition.Y < canvas.Y + margin;
    }
}

public class UISessionDriverTargetInfo : UISessionInfoAvoidance
{
    private const float FadeSeconds = 1,
        PlaceNumberWidth = 26,
        TyreSize = 16,
        LogoSize = 18,
        NameX = 54,
        MaxNameWidth = 120;

    public Graphic backing;
    public Label positionLabel, driverNameLabel, gapLabel;
    public UITyreWearIcon tyres;
    public UITeamLogo teamLogo;
    private ICarView? mVehicle;
    private int mPosition = -1;
    private float mNameRightEdge;

    public ICarView? vehicle => mVehicle;
    public bool HasNewPlace => mVehicle != null && mVehicle.Position != mPosition;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.PlaceTopLeft(0, 0, 130, 42);
        ui.Node.Rect.IsInterpolatedBetweenFrames = true;
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = PaintBackground;
        ui.Text(out positionLabel, "", TextStyles.SlantedNameSmall, alignment: Align.Centre)
            .At(0, 0, PlaceNumberWidth, Height);
        ui.Add(out teamLogo).At(PlaceNumberWidth + 5, (Height - LogoSize) / 2, LogoSize, LogoSize);
        teamLogo.Node.GetOrAdd<CanvasGroup>().CatchesTouches = false;
        ui.Text(out driverNameLabel, "", TextStyles.NameSmall).At(NameX, 0, MaxNameWidth, Height);
        ui.Text(out gapLabel, "", TextStyles.SlantedNameSmall, TextColour.Soft).At(0, 0, 60, Height);
        ui.Add(out tyres).At(0, (Height - TyreSize) / 2, TyreSize, TyreSize);
        driverNameLabel.IsPlainText = true;
    }

    private void PaintBackground(SKCanvas canvas, SKRect rect)
    {
        if (mVehicle == null) return;
        canvas.Fill(ShapeUtility.At(0, 0, Width, Height), Theme.DarkerNavy.Alpha(.9f), 2);
        if (mVehicle.IsPlayerCar) canvas.Fill(ShapeUtility.At(0, 0, mNameRightEdge, Height), Theme.Bone, 2);
        canvas.Fill(ShapeUtility.At(0, 0, PlaceNumberWidth, Height), mVehicle.TeamColour, 2);
        canvas.Fill(ShapeUtility.At(Width / 2 - .75f, Height, 1.5f, Math.Max(0, rect.Height - Height)), Theme.Bone);
    }

    public void HideAndClearVehicle()
    {
        mVehicle = null;
        Hide();
    }

    /// <summary>Shows the car's name. If the label showed another car before, it fades in.</summary>
    public void Show(ICarView? car)
    {
        if (car is null or { IsOutOfRace: true } or { IsBeingServiced: true })
        {
            HideAndClearVehicle();
            return;
        }
        if (car != mVehicle)
        {
            Alpha = 0;
            mPosition = -1;
            mVehicle = car;
            teamLogo.Setup(car);
            ResetInstant();
        }
        tyres.SetTyre(UITyreWearIcon.Mode.IconOnly, (int)car.Tyres, car.TyreCondition);
        var gap = car.GapToLeader == null ? "" : RaceHudUtility.FormatGap(RaceHudUtility.Race!, car);
        if (car.Position == mPosition && gap == gapLabel.Text) return;
        mPosition = car.Position;
        positionLabel.Text = mPosition.ToString(Localisation.numberFormatter);
        positionLabel.Color = Theme.GetTextColourOn(car.TeamColour);
        driverNameLabel.Text = car.NameInRace;
        driverNameLabel.Color = car.IsPlayerCar ? Theme.TextOnLight : Theme.Bone;
        gapLabel.Text = gap;
        Width = mNameRightEdge = NameX + driverNameLabel.GetTextWidth(MaxNameWidth) + 8;
        if (car.IsPlayerCar) Width += 6;
        if (gap.Length > 0)
        {
            gapLabel.Node.Rect.PlaceTopLeft(Width, 0, 60, Height);
            Width += gapLabel.PreferredWidth + 8;
        }
        tyres.Node.Rect.PlaceTopLeft(Width, (Height - TyreSize) / 2, TyreSize, TyreSize);
        Width += TyreSize + 6;
        backing.Repaint();
    }

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        FollowCar(mVehicle?.DrawnPosition, camera, canvas);
        Alpha = Math.Min(1, Alpha + Clock.Delta / FadeSeconds);
    }

    protected override void LayoutLabel(SKRect label, float carY) =>
        Node.Rect.PlaceTopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width,
            Math.Max(Height, carY - label.Top));
}

public class UISessionSafetyCarTargetInfo : UISessionInfoAvoidance
{
    private Vector3 mVehicleWorldPosition;
    private bool mHasVehicleWorldPosition;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.PlaceTopLeft(0, 0, 44, Height);
        ui.Node.Rect.IsInterpolatedBetweenFrames = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Yellow, 2);
        ui.Icon("safetycar", 18, TextColour.OnLightBackground).Centre(18, 18);
        Width = 44;
    }

    public void Show(Vector3? position)
    {
        mHasVehicleWorldPosition = position != null;
        mVehicleWorldPosition = position ?? default;
    }

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        FollowCar(mHasVehicleWorldPosition ? mVehicleWorldPosition : null, camera, canvas);
        mHasVehicleWorldPosition = false;
    }
}

/// <summary>The icon above a car's name that shows what is happening to the car.</summary>
public class UISessionVehicleEventInfo : UISessionInfoAvoidance
{
    public enum VehicleEventsEnum { None, PitlaneDriveTrough, ERSInHybridMode, ERSInPowerMode }

    /// <param name="behaviour">
    /// If <paramref name="vehicleEvent"/> is <c>None</c>: what the car must be doing for the icon to appear.
    /// </param>
    public sealed record VehicleEvents(
        VehicleEventsEnum vehicleEvent,
        Behaviour behaviour,
        SKColor backingColor,
        string icon)
    {
        public bool AppliesTo(ICarView car) => vehicleEvent switch
        {
            VehicleEventsEnum.PitlaneDriveTrough => car.IsPenalised,
            VehicleEventsEnum.ERSInHybridMode => car.EnergyMode is EnergyMode.Hybrid or EnergyMode.ExperimentalHybrid,
            VehicleEventsEnum.ERSInPowerMode => car.EnergyMode is EnergyMode.Power or EnergyMode.BootstrapPower
                or EnergyMode.PushToPass,
            _ => car.Behaviour == behaviour,
        };
    }

    /// <summary>
    /// All events that have an icon, the most important first. The first one that applies to the car is shown.
    /// </summary>
    public static readonly VehicleEvents[] vehicleEvents =
    [
        new(VehicleEventsEnum.None, Behaviour.Retired, Theme.Bad, "close"),
        new(VehicleEventsEnum.None, Behaviour.CriticalIssue, Theme.Bad, "warning"),
        new(VehicleEventsEnum.PitlaneDriveTrough, default, Theme.Bad, "flag"),
        new(VehicleEventsEnum.None, Behaviour.BlueFlag, Theme.Tyres[(int)Compound.Wet], "flag"),
        new(VehicleEventsEnum.None, Behaviour.TeamOrder, Theme.Bone, "swap"),
        new(VehicleEventsEnum.ERSInPowerMode, default, UISessionERSWidget.GetColour(EnergyMode.Power), "instant"),
        new(VehicleEventsEnum.ERSInHybridMode, default, UISessionERSWidget.GetColour(EnergyMode.Hybrid), "battery"),
    ];

    public Graphic backing;
    public Icon icon;
    private ICarView? mVehicle;

    protected override void Layout(UIBuilder ui)
    {
        Width = 26;
        mDefaultAnchorPosition = 74;
        ui.Node.Rect.PlaceTopLeft(0, 0, Width, Height);
        ui.Node.Rect.IsInterpolatedBetweenFrames = true;
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = (canvas, rect) => canvas.Fill(rect, backing.Color, 2);
        ui.Icon(out icon, "warning", 16).Centre(16, 16);
    }

    public void ShouldEnableForVehicle(ICarView? car)
    {
        var currentEvent = car == null ? null : Array.Find(vehicleEvents, candidate => candidate.AppliesTo(car));
        mVehicle = currentEvent == null ? null : car;
        if (currentEvent != null) SetupForVehicleEvent(currentEvent);
    }

    public void SetupForVehicleEvent(VehicleEvents record)
    {
        icon.Name = record.icon;
        icon.Color = Theme.GetTextColourOn(record.backingColor);
        backing.Color = record.backingColor;
    }

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas) =>
        FollowCar(mVehicle?.DrawnPosition, camera, canvas);
}

/// <summary>A marker over the zone of the track in which cars arm their attack mode.</summary>
public class UIAttackZoneIndicator : UIElement
{
    private Vector3 mTargetPosition;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.PlaceTopLeft(0, 0, 30, 30);
        ui.Node.Rect.IsInterpolatedBetweenFrames = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) =>
            canvas.DrawDisc(rect.MidX, rect.MidY, 14, Theme.DarkerNavy.Alpha(.85f));
        ui.Icon(out var icon, "attack", 20).Centre(20, 20);
        icon.Color = Theme.ColoursByRarity[3].Light;
    }

    /// <summary>Shows or hides the marker at a position in the world.</summary>
    public void SetActive(bool visible, Vector3 position)
    {
        mTargetPosition = position;
        SetActive(visible);
    }

    protected override void OnLateFrame()
    {
        if (!App.IsActive() || App.instance.sessionCameraManager?.cameraController is not { } controller
            || Node.Parent is not { } parent)
            return;
        // Keep a visible marker until it is a little beyond the edge. Otherwise it would flicker there.
        var isOnScreen = UISessionInfoAvoidance.Project(controller.GetCamera(), mTargetPosition + new Vector3(0, 3, 0),
            parent.Rect.Size, out var position, Node.Rect.Opacity > 0 ? 15 : 0);
        Node.Rect.Opacity = isOnScreen ? 1 : 0;
        if (isOnScreen) Node.Rect.PlaceTopLeft(MathF.Round(position.X - 15), MathF.Round(position.Y - 15), 30, 30);
    }
}

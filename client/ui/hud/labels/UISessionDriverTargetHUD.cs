using System.Numerics;
using SkiaSharp;

/// <summary>
/// Name labels over the cars on screen: over the player's cars, the safety car, the leader, and the cars right
/// ahead of and behind the one that the camera follows. An icon above a label shows what is happening to that car.
/// </summary>
public class UISessionDriverTargetHUD : UIElement
{
    /// <summary>How many seconds the car nearest to the followed one keeps its label, even if another one comes nearer.</summary>
    private const float HighlightSeconds = 10;

    public UISessionDriverTargetInfo[] playerDriversInfo = [], otherAvoiders = [];
    public UISessionSafetyCarTargetInfo safetyCarInfo;
    public UISessionDriverTargetInfo leaderDriverInfo, onlineDriverInfo;
    public UIAttackZoneIndicator attackModeZone;

    /// <summary>The event icons, one for each name label.</summary>
    public UISessionVehicleEventInfo[] vehicleEventsList = [];

    /// <summary>All labels. Each label moves out of the way of those before it, so the first one never moves.</summary>
    private readonly List<UISessionInfoAvoidance> mSessionInfoAvoidances = [];
    private UISessionDriverTargetInfo[] mNames = [];
    private ICarView? mFollowed;
    private float mVehicleEventTimer;
    private double mOnlinePlayerHighlightTimer;

    public IReadOnlyList<UISessionInfoAvoidance> sessionInfoAvoidances => mSessionInfoAvoidances;

    /// <summary>Everything that covers the cars. Labels under it aren't shown.</summary>
    public Node[] Covers { get; set; } = [];

    protected override void Layout(Ui ui)
    {
        ui.Add(out attackModeZone).Hidden();
        playerDriversInfo = ui.Many<UISessionDriverTargetInfo>(2);
        ui.Add(out safetyCarInfo);
        ui.Add(out leaderDriverInfo);
        ui.Add(out onlineDriverInfo);
        otherAvoiders = ui.Many<UISessionDriverTargetInfo>(2);
        mNames = [.. playerDriversInfo, leaderDriverInfo, onlineDriverInfo, .. otherAvoiders];
        vehicleEventsList = ui.Many<UISessionVehicleEventInfo>(mNames.Length);
        mSessionInfoAvoidances.AddRange([.. playerDriversInfo, safetyCarInfo, leaderDriverInfo, onlineDriverInfo, .. otherAvoiders, .. vehicleEventsList]);
        foreach (var label in mSessionInfoAvoidances)
        {
            label.widget = this;
            label.Hide();
        }
    }

    protected override void OnActivate() => mVehicleEventTimer = 0;

    public void ShowPlayerTargetDriversInfo(IRaceView race)
    {
        var i = 0;
        foreach (var car in race.PlayersCars().Take(playerDriversInfo.Length))
        {
            playerDriversInfo[i].Show(car);

            // Update the icon in any case: a car that is out of the race has no name label any more, but an icon for what has
            // happened to it.
            vehicleEventsList[i++].ShouldEnableForVehicle(car);
        }
    }

    public void UpdateLeader(IRaceView race) =>
        leaderDriverInfo.Show(race.Standings is [{ IsPlayers: false } leader, ..] ? leader : null);

    public void UpdateSafetyCarInfo(IRaceView race)
    {
        if (race.Flag == RaceFlag.SafetyCar) safetyCarInfo.Show(race.SafetyCarAt);
        else safetyCarInfo.Hide();
    }

    /// <summary>
    /// Labels the cars round the one that the camera follows: first the nearer
    /// of its two neighbours, then the other one, then one more car ahead.
    /// </summary>
    public void UpdateOnlineDriverHighlight(IRaceView race)
    {
        var standings = race.Standings;
        var place = -1;
        for (var i = 0; i < standings.Count; i++) if (standings[i].IsFollowed) place = i;
        var followed = place < 0 ? null : standings[place];
        var (carAhead, carBehind) = (Neighbour(place - 1), Neighbour(place + 1));
        var nearer = carAhead == null || carBehind != null && followed!.GapToAhead > followed.GapToBehind ? carBehind : carAhead;
        var isRead = Clock.Time - mOnlinePlayerHighlightTimer > HighlightSeconds;
        if (nearer != onlineDriverInfo.vehicle && (isRead || followed != mFollowed || onlineDriverInfo.vehicle is null or { IsOut: true } || onlineDriverInfo.vehicle == leaderDriverInfo.vehicle))
        {
            (mOnlinePlayerHighlightTimer, mFollowed) = (Clock.Time, followed);
            onlineDriverInfo.Show(nearer);
        }
        else onlineDriverInfo.Show(onlineDriverInfo.vehicle);
        ShowOthers(carAhead, carBehind, Neighbour(place - 2));

        ICarView? Neighbour(int at) => place >= 0 && at > 0 && at < standings.Count && standings[at] is { IsPlayers: false, IsOut: false } car ? car : null;
    }

    /// <summary>
    /// Shows name labels for these cars. Each car keeps its label as long as it is
    /// shown, because a name that moves to another label would look like another car.
    /// </summary>
    private void ShowOthers(params ReadOnlySpan<ICarView?> cars)
    {
        foreach (var label in otherAvoiders)
            label.Show(label.vehicle == onlineDriverInfo.vehicle || !cars.Contains(label.vehicle) ? null : label.vehicle);
        foreach (var car in cars)
            if (car != null && car != onlineDriverInfo.vehicle && !Array.Exists(otherAvoiders, label => label.vehicle == car))
                Array.Find(otherAvoiders, label => label.vehicle == null)?.Show(car);
    }

    protected override void OnLateFrame()
    {
        if (RaceDisplay.Race is not { } race || RaceDisplay.StandaloneRace != null || !App.IsActive() || App.instance.sessionCameraManager?.target == null) return;
        // Update the labels twice a second, but show a new place at once, as on the consoles and on the board.
        if ((mVehicleEventTimer -= Clock.SmoothDelta) <= 0 || Array.Exists(mNames, static name => name.HasNewPlace))
        {
            mVehicleEventTimer = .5f;
            var named = Array.ConvertAll(mNames, static name => name.isShowing ? name.vehicle : null);
            ShowPlayerTargetDriversInfo(race);
            UpdateLeader(race);
            UpdateOnlineDriverHighlight(race);
            // If a car gets another label, because it now leads or is the nearest, show its name at once instead of fading it in
            // again.
            for (var i = 0; i < mNames.Length; i++)
                if (mNames[i].vehicle is { } car && car != named[i] && named.Contains(car)) mNames[i].Appear();
            for (var i = playerDriversInfo.Length; i < mNames.Length; i++) vehicleEventsList[i].ShouldEnableForVehicle(mNames[i].vehicle);
            attackModeZone.SetActive(race.AttackZone != null, race.AttackZone ?? default);
        }
        UpdateSafetyCarInfo(race);
        var camera = App.instance.sessionCameraManager.cameraController.GetCamera();
        FindCovers();
        foreach (var label in mSessionInfoAvoidances) label.UpdatePosition(camera, Node.Rect.Size);
        foreach (var label in mSessionInfoAvoidances) label.AvoidAnyOverlapping();
    }

    private readonly List<SKRect> mCovered = [];

    private void FindCovers()
    {
        mCovered.Clear();
        foreach (var cover in Covers) if (cover.Active) mCovered.Add(Node.Rect.PlaceOf(cover.Rect));
    }

    internal bool IsCovered(SKRect label)
    {
        foreach (var cover in mCovered) if (cover.IntersectsWith(label)) return true;
        return false;
    }
}

/// <summary>A label that moves down towards its car, in steps of a fifth of its height, until it covers none of the labels before it.</summary>
public abstract class UISessionInfoAvoidance : UIElement
{
    protected const float Height = 22;
    private const float borderSafe = 10, checkInterval = Height / 5, GiveWaySeconds = .2f, ComeBackSeconds = .7f;
    private const int Candidates = 5;

    public UISessionDriverTargetHUD widget = null!;
    protected Vector2 Anchor;

    /// <summary>How high above its car the label is if there is room.</summary>
    protected float mDefaultAnchorPosition = 46;
    protected float Width = 100, Alpha = 1;
    private float mTargetAnchorPosition, mOffset, mShown, mGivesWayFor;

    public bool isShowing => Node.ActiveSelf && mGivesWayFor <= 0;

    /// <summary>How far the label has to move down from its usual position.</summary>
    public float targetAnchorPosition => mTargetAnchorPosition;

    public void Hide()
    {
        SetActive(false);
        mShown = 0;
    }

    /// <summary>Shows the label at once instead of fading it in.</summary>
    public void Appear() => Alpha = mShown = 1;

    private SKRect At(float offset) => Shapes.At(Anchor.X - Width / 2, Anchor.Y - mDefaultAnchorPosition + offset, Width, Height);

    /// <summary>
    /// Moves the label to a free position, or fades it out if there is none, because names on top of each other can't be
    /// read. It only comes back when there has been a free position for a moment: otherwise names would flicker in a crowd.
    /// </summary>
    public void AvoidAnyOverlapping()
    {
        if (!Node.ActiveSelf) return;
        var isFree = AvoidOverlapping();
        mOffset = float.Lerp(mOffset, mTargetAnchorPosition, Math.Min(1, 7 * Clock.SmoothDelta));
        var bounds = At(mOffset);
        mGivesWayFor = isFree && !widget.IsCovered(bounds) ? mGivesWayFor - Clock.SmoothDelta : ComeBackSeconds;
        mShown = Math.Clamp(mShown + (isShowing ? 1 : -1) * Clock.SmoothDelta / GiveWaySeconds, 0, 1);
        Node.Rect.Fade = mShown * Alpha;
        Place(bounds, Anchor.Y);
    }

    /// <returns>False if there is no free position.</returns>
    public bool AvoidOverlapping()
    {
        for (var step = 0; step < Candidates; step++)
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
            var taken = other.At(other.mTargetAnchorPosition);
            taken.Inflate(borderSafe / 2, borderSafe / 2);
            if (taken.IntersectsWith(bounds)) return true;
        }
        return false;
    }

    public void ResetInstant() => mOffset = mTargetAnchorPosition = 0;

    protected virtual void Place(SKRect label, float carAt) => Node.Rect.TopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Height);
    public abstract void UpdatePosition(Engine.Camera camera, Vector2 canvas);

    /// <summary>
    /// Puts the label over its car. At the edge of the screen, the label disappears only after the car. Otherwise the label of a
    /// car that drives along the edge would flicker.
    /// </summary>
    protected void Follow(Vector3? car, Engine.Camera camera, Vector2 canvas)
    {
        if (car is { } position && Project(camera, position + new Vector3(0, 1.4f, 0), canvas, out Anchor, Node.ActiveSelf ? Width / 2 : 0)) SetActive(true);
        else Hide();
    }

    /// <summary>Converts a position in the world to one on the canvas. Returns false if it is off screen.</summary>
    /// <param name="beyond">How far beyond the canvas's edge a position still counts as on screen.</param>
    internal static bool Project(Engine.Camera camera, Vector3 position, Vector2 canvas, out Vector2 at, float beyond = 0)
    {
        var point = camera.ToViewport(position);
        at = new(point.X * canvas.X, (1 - point.Y) * canvas.Y);
        return point.Z > 0 && at.X > -beyond && at.X < canvas.X + beyond && at.Y > -beyond && at.Y < canvas.Y + beyond;
    }
}

public class UISessionDriverTargetInfo : UISessionInfoAvoidance
{
    private const float FadeSeconds = 1, PlaceWidth = 26, TyreSize = 16, LogoSize = 18, NameAt = 54, LongestName = 120;

    public Graphic backing;
    public Label positionLabel, driverNameLabel, gapLabel;
    public UITyreWearIcon tyres;
    public UITeamLogo teamLogo;
    private ICarView? mVehicle;
    private int mPosition = -1;
    private float mNameEnd;

    public ICarView? vehicle => mVehicle;
    public bool HasNewPlace => mVehicle != null && mVehicle.Position != mPosition;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 130, 42);
        ui.Node.Rect.Smooth = true;
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = Paint;
        ui.Text(out positionLabel, "", TextStyles.LiveS, align: Align.Centre).At(0, 0, PlaceWidth, Height);
        ui.Add(out teamLogo).At(PlaceWidth + 5, (Height - LogoSize) / 2, LogoSize, LogoSize);
        teamLogo.Node.GetOrAdd<CanvasGroup>().CatchesTouches = false;
        ui.Text(out driverNameLabel, "", TextStyles.NameS).At(NameAt, 0, LongestName, Height);
        ui.Text(out gapLabel, "", TextStyles.LiveS, TextColour.Soft).At(0, 0, 60, Height);
        ui.Add(out tyres).At(0, (Height - TyreSize) / 2, TyreSize, TyreSize);
        driverNameLabel.Plain = true;
    }

    private void Paint(SKCanvas canvas, SKRect rect)
    {
        if (mVehicle == null) return;
        canvas.Fill(Shapes.At(0, 0, Width, Height), Theme.Dark1.Alpha(.9f), 2);
        if (mVehicle.IsPlayers) canvas.Fill(Shapes.At(0, 0, mNameEnd, Height), Theme.Bone, 2);
        canvas.Fill(Shapes.At(0, 0, PlaceWidth, Height), mVehicle.TeamColour, 2);
        canvas.Fill(Shapes.At(Width / 2 - .75f, Height, 1.5f, Math.Max(0, rect.Height - Height)), Theme.Bone);
    }

    public void HideAndClearVehicle()
    {
        mVehicle = null;
        Hide();
    }

    /// <summary>Shows the car's name. If the label showed another car before, it fades in.</summary>
    public void Show(ICarView? car)
    {
        if (car is null or { IsOut: true } or { IsBeingServiced: true })
        {
            HideAndClearVehicle();
            return;
        }
        if (car != mVehicle)
        {
            (Alpha, mPosition, mVehicle) = (0, -1, car);
            teamLogo.Setup(car);
            ResetInstant();
        }
        tyres.SetTyre(UITyreWearIcon.Mode.IconOnly, (int)car.Tyres, car.TyreCondition);
        var gap = car.GapToLeader == null ? "" : RaceDisplay.Gap(RaceDisplay.Race!, car);
        if (car.Position == mPosition && gap == gapLabel.Text) return;
        mPosition = car.Position;
        positionLabel.Text = mPosition.ToString(Localisation.numberFormatter);
        positionLabel.Color = Theme.TextOn(car.TeamColour);
        driverNameLabel.Text = car.NameInRace;
        driverNameLabel.Color = car.IsPlayers ? Theme.OnBone : Theme.Bone;
        gapLabel.Text = gap;
        Width = mNameEnd = NameAt + driverNameLabel.WidthIn(LongestName) + 8;
        if (car.IsPlayers) Width += 6;
        if (gap.Length > 0)
        {
            gapLabel.Node.Rect.TopLeft(Width, 0, 60, Height);
            Width += gapLabel.PreferredWidth + 8;
        }
        tyres.Node.Rect.TopLeft(Width, (Height - TyreSize) / 2, TyreSize, TyreSize);
        Width += TyreSize + 6;
        backing.Repaint();
    }

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        Follow(mVehicle?.PictureAt, camera, canvas);
        Alpha = Math.Min(1, Alpha + Clock.Delta / FadeSeconds);
    }

    protected override void Place(SKRect label, float carAt) => Node.Rect.TopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Math.Max(Height, carAt - label.Top));
}

public class UISessionSafetyCarTargetInfo : UISessionInfoAvoidance
{
    private Vector3 mVehicleWorldPosition;
    private bool mKnown;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 44, Height);
        ui.Node.Rect.Smooth = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Caution, 2);
        ui.Icon("safetycar", 18, TextColour.OnBone).Centre(18, 18);
        Width = 44;
    }

    public void Show(Vector3? at) => (mKnown, mVehicleWorldPosition) = (at != null, at ?? default);

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        Follow(mKnown ? mVehicleWorldPosition : null, camera, canvas);
        mKnown = false;
    }
}

/// <summary>The icon above a car's name that shows what is happening to the car.</summary>
public class UISessionVehicleEventInfo : UISessionInfoAvoidance
{
    public enum VehicleEventsEnum { None, PitlaneDriveTrough, ERSInHybridMode, ERSInPowerMode }

    /// <param name="behaviour">What the car has to be doing, if <paramref name="vehicleEvent"/> is <c>None</c>.</param>
    public sealed record VehicleEvents(VehicleEventsEnum vehicleEvent, Behaviour behaviour, SKColor backingColor, string icon)
    {
        public bool IsTrueOf(ICarView car) => vehicleEvent switch
        {
            VehicleEventsEnum.PitlaneDriveTrough => car.IsPenalised,
            VehicleEventsEnum.ERSInHybridMode => car.EnergyMode is EnergyMode.Hybrid or EnergyMode.ExperimentalHybrid,
            VehicleEventsEnum.ERSInPowerMode => car.EnergyMode is EnergyMode.Power or EnergyMode.BootstrapPower or EnergyMode.PushToPass,
            _ => car.Behaviour == behaviour,
        };
    }

    /// <summary>All events that have an icon, the most important first. The first one that applies to the car is shown.</summary>
    public static readonly VehicleEvents[] vehicleEvents =
    [
        new(VehicleEventsEnum.None, Behaviour.Retired, Theme.Bad, "close"),
        new(VehicleEventsEnum.None, Behaviour.CriticalIssue, Theme.Bad, "warning"),
        new(VehicleEventsEnum.PitlaneDriveTrough, default, Theme.Bad, "flag"),
        new(VehicleEventsEnum.None, Behaviour.BlueFlag, Theme.Tyres[(int)Compound.Wet], "flag"),
        new(VehicleEventsEnum.None, Behaviour.TeamOrder, Theme.Bone, "swap"),
        new(VehicleEventsEnum.ERSInPowerMode, default, UISessionERSWidget.ColourOf(EnergyMode.Power), "instant"),
        new(VehicleEventsEnum.ERSInHybridMode, default, UISessionERSWidget.ColourOf(EnergyMode.Hybrid), "battery"),
    ];

    public Graphic backing;
    public Icon icon;
    private ICarView? mVehicle;

    protected override void Layout(Ui ui)
    {
        (Width, mDefaultAnchorPosition) = (26, 74);
        ui.Node.Rect.TopLeft(0, 0, Width, Height);
        ui.Node.Rect.Smooth = true;
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = (canvas, rect) => canvas.Fill(rect, backing.Color, 2);
        ui.Icon(out icon, "warning", 16).Centre(16, 16);
    }

    public void ShouldEnableForVehicle(ICarView? car)
    {
        var found = car == null ? null : Array.Find(vehicleEvents, each => each.IsTrueOf(car));
        mVehicle = found == null ? null : car;
        if (found != null) SetupForVehicleEvent(found);
    }

    public void SetupForVehicleEvent(VehicleEvents record) =>
        (icon.Name, icon.Color, backing.Color) = (record.icon, Theme.TextOn(record.backingColor), record.backingColor);

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas) => Follow(mVehicle?.PictureAt, camera, canvas);
}

/// <summary>A marker over the zone of the track in which cars arm their attack mode.</summary>
public class UIAttackZoneIndicator : UIElement
{
    private Vector3 mTargetPosition;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 30, 30);
        ui.Node.Rect.Smooth = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Disc(rect.MidX, rect.MidY, 14, Theme.Dark1.Alpha(.85f));
        ui.Icon(out var icon, "attack", 20).Centre(20, 20);
        icon.Color = Theme.Qualities[3].Light;
    }

    /// <summary>Shows or hides the marker at a position in the world.</summary>
    public void SetActive(bool visible, Vector3 position)
    {
        mTargetPosition = position;
        SetActive(visible);
    }

    protected override void OnLateFrame()
    {
        if (!App.IsActive() || App.instance.sessionCameraManager?.cameraController is not { } controller || Node.Parent is not { } parent) return;
        // Keep a visible marker until it is a little beyond the edge. Otherwise it would flicker there.
        var seen = UISessionInfoAvoidance.Project(controller.GetCamera(), mTargetPosition + new Vector3(0, 3, 0), parent.Rect.Size, out var at, Node.Rect.Fade > 0 ? 15 : 0);
        Node.Rect.Fade = seen ? 1 : 0;
        if (seen) Node.Rect.TopLeft(MathF.Round(at.X - 15), MathF.Round(at.Y - 15), 30, 30);
    }
}

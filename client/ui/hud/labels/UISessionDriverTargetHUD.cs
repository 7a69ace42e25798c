using System.Numerics;
using SkiaSharp;
using RaceFlag = VLTShared.SessionManager.Flag;

/// <summary>
/// Names over the cars in the picture: both own cars, the safety car, the leader, and who races right before and behind the
/// car that the camera follows.
/// </summary>
public class UISessionDriverTargetHUD : UIElement
{
    public UISessionDriverTargetInfo[] playerDriversInfo = [], otherAvoiders = [];
    public UISessionSafetyCarTargetInfo safetyCarInfo;
    public UISessionDriverTargetInfo leaderDriverInfo, onlineDriverInfo;
    public UIAttackZoneIndicator attackModeZone;

    /// <summary>Who comes first never gives way.</summary>
    private readonly List<UISessionInfoAvoidance> mSessionInfoAvoidances = [];
    private float mVehicleEventTimer, mOnlinePlayerHighlightTimer;

    public IReadOnlyList<UISessionInfoAvoidance> sessionInfoAvoidances => mSessionInfoAvoidances;

    /// <summary>What lies over the picture: a name under it is not shown.</summary>
    public Node[] Covers { get; set; } = [];

    protected override void Layout(Ui ui)
    {
        ui.Add(out attackModeZone).Hidden();
        playerDriversInfo = ui.Many<UISessionDriverTargetInfo>(2);
        ui.Add(out safetyCarInfo);
        ui.Add(out leaderDriverInfo);
        ui.Add(out onlineDriverInfo);
        otherAvoiders = ui.Many<UISessionDriverTargetInfo>(2);
        mSessionInfoAvoidances.AddRange([.. playerDriversInfo, safetyCarInfo, leaderDriverInfo, onlineDriverInfo, .. otherAvoiders]);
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
        foreach (var car in race.PlayersCars().Take(playerDriversInfo.Length)) playerDriversInfo[i++].Show(car);
    }

    public void UpdateLeader(IRaceView race) =>
        leaderDriverInfo.Show(race.Standings is [{ IsPlayers: false } leader, ..] ? leader : null);

    public void UpdateSafetyCarInfo(IRaceView race)
    {
        if (race.Flag == RaceFlag.SafetyCar) safetyCarInfo.Show(race.SafetyCarAt);
        else safetyCarInfo.Hide();
    }

    /// <summary>The nearer of the two cars round the one that the camera follows. A new one has to wait until the last was read.</summary>
    public void UpdateOnlineDriverHighlight(IRaceView race)
    {
        var standings = race.Standings;
        var followed = -1;
        for (var i = 0; i < standings.Count; i++) if (standings[i].IsFollowed) followed = i;
        var (ahead, behind) = (Neighbour(followed - 1), Neighbour(followed + 1));
        var nearer = ahead == null || behind != null && standings[followed].GapToAhead > standings[followed].GapToBehind ? behind : ahead;
        otherAvoiders[0].Show(nearer == ahead ? behind : ahead);
        if (nearer == onlineDriverInfo.vehicle) return;
        if (nearer != null && onlineDriverInfo.vehicle is { IsOut: false } && Clock.Time - mOnlinePlayerHighlightTimer < 2) return;
        mOnlinePlayerHighlightTimer = (float)Clock.Time;
        onlineDriverInfo.Show(nearer);

        ICarView? Neighbour(int place) => followed >= 0 && place > 0 && place < standings.Count && standings[place] is { IsPlayers: false, IsOut: false } car ? car : null;
    }

    protected override void OnLateFrame()
    {
        if (RaceDisplay.Race is not { } race || RaceDisplay.Shown != null || !App.IsActive() || App.instance.sessionCameraManager?.target == null) return;
        if ((mVehicleEventTimer -= Clock.SmoothDelta) <= 0)
        {
            mVehicleEventTimer = .5f;
            ShowPlayerTargetDriversInfo(race);
            UpdateLeader(race);
            UpdateOnlineDriverHighlight(race);
            attackModeZone.SetActive(race.AttackZone != null, race.AttackZone ?? default);
        }
        UpdateSafetyCarInfo(race);
        var camera = App.instance.sessionCameraManager.cameraController.GetCamera();
        FindCovers();
        foreach (var label in mSessionInfoAvoidances) label.UpdatePosition(camera, Node.Rect.Size);
        foreach (var label in mSessionInfoAvoidances) label.AvoidAnyOverlapping();
    }

    private readonly List<SKRect> _covered = [];

    private void FindCovers()
    {
        _covered.Clear();
        Span<Vector2> corners = stackalloc Vector2[4];
        foreach (var cover in Covers)
        {
            if (!cover.Active) continue;
            cover.Rect.GetCorners(corners);
            var (from, to) = (Node.Rect.ToLocal(corners[1]), Node.Rect.ToLocal(corners[3]));
            _covered.Add(new(from.X, from.Y, to.X, to.Y));
        }
    }

    internal bool IsCovered(SKRect label)
    {
        foreach (var cover in _covered) if (cover.IntersectsWith(label)) return true;
        return false;
    }
}

/// <summary>Slides down in fifths of its height, towards its car, until it covers none of those before it.</summary>
public abstract class UISessionInfoAvoidance : UIElement
{
    protected const float Height = 22, Lift = 46;
    private const float borderSafe = 10, checkInterval = Height / 5;
    private const int Candidates = 5;

    public UISessionDriverTargetHUD widget = null!;
    protected Vector2 Anchor;
    protected float Width = 100;
    private float mTargetAnchorPosition, _offset;

    public bool isShowing => Node.ActiveSelf;

    /// <summary>How far down from its own place it has to go.</summary>
    public float targetAnchorPosition => mTargetAnchorPosition;

    public void Hide() => SetActive(false);

    private SKRect At(float offset) => Shapes.At(Anchor.X - Width / 2, Anchor.Y - Lift + offset, Width, Height);

    public void AvoidAnyOverlapping()
    {
        if (!isShowing) return;
        if (!AvoidOverlapping())
        {
            Hide();
            return;
        }
        _offset = float.Lerp(_offset, mTargetAnchorPosition, Math.Min(1, 7 * Clock.SmoothDelta));
        var place = At(_offset);
        if (widget.IsCovered(place)) Hide();
        else Place(place, Anchor.Y);
    }

    /// <returns>False where there is no free place: one name on top of another can't be read.</returns>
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

    public bool OverlapsAnyInfo(SKRect place)
    {
        foreach (var other in widget.sessionInfoAvoidances)
        {
            if (other == this) return false;
            if (!other.isShowing) continue;
            var taken = other.At(other.mTargetAnchorPosition);
            taken.Inflate(borderSafe / 2, borderSafe / 2);
            if (taken.IntersectsWith(place)) return true;
        }
        return false;
    }

    public void ResetInstant() => _offset = mTargetAnchorPosition = 0;

    protected abstract void Place(SKRect label, float carAt);
    public abstract void UpdatePosition(Engine.Camera camera, Vector2 canvas);

    /// <summary>A place in the world on the canvas; false when it is not in the picture.</summary>
    internal static bool Project(Engine.Camera camera, Vector3 place, Vector2 canvas, out Vector2 at)
    {
        var point = camera.ToViewport(place);
        at = new(point.X * canvas.X, (1 - point.Y) * canvas.Y);
        return point.Z > 0 && point.X is > 0 and < 1 && point.Y is > 0 and < 1;
    }
}

public class UISessionDriverTargetInfo : UISessionInfoAvoidance
{
    private const float FadeSeconds = 1, PlaceWidth = 26;

    public Graphic backing;
    public Label positionLabel, driverNameLabel;
    private ICarView? mVehicle;
    private int _position = -1;
    private float _alpha;

    public ICarView? vehicle => mVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 130, 42);
        ui.Node.Rect.Smooth = true;
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = Paint;
        ui.Text(out positionLabel, "", Cut.LiveS, align: Align.Centre).At(0, 0, PlaceWidth, Height);
        ui.Text(out driverNameLabel, "", Cut.NameS).At(34, 0, 140, Height);
        driverNameLabel.Plain = true;
    }

    private void Paint(SKCanvas canvas, SKRect rect)
    {
        if (mVehicle == null) return;
        canvas.Fill(Shapes.At(0, 0, Width, Height), mVehicle.IsPlayers ? Theme.Bone : Theme.Ink1.Alpha(.9f), 2);
        canvas.Fill(Shapes.At(0, 0, PlaceWidth, Height), mVehicle.TeamColour, 2);
        canvas.Fill(Shapes.At(Width / 2 - .75f, Height, 1.5f, Math.Max(0, rect.Height - Height)), Theme.Bone);
    }

    public void HideAndClearVehicle()
    {
        mVehicle = null;
        Hide();
    }

    /// <summary>Fades in over a car that it did not show before.</summary>
    public void Show(ICarView? car)
    {
        if (car is null or { IsOut: true } or { IsServed: true })
        {
            HideAndClearVehicle();
            return;
        }
        if (car != mVehicle)
        {
            (_alpha, _position, mVehicle) = (0, -1, car);
            ResetInstant();
        }
        if (car.Position == _position) return;
        _position = car.Position;
        positionLabel.Text = _position.ToString(Localisation.numberFormatter);
        positionLabel.Color = Theme.TextOn(car.TeamColour);
        driverNameLabel.Text = car.LastName;
        driverNameLabel.Color = car.IsPlayers ? Theme.OnBone : Theme.Bone;
        Width = 34 + driverNameLabel.PreferredWidth + 8;
        backing.Repaint();
    }

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        var seen = mVehicle?.PictureAt is { } place && Project(camera, place + new Vector3(0, 1.4f, 0), canvas, out Anchor);
        SetActive(seen);
        if (!seen) return;
        _alpha = Math.Min(1, _alpha + Clock.Delta / FadeSeconds);
        Node.Rect.Fade = _alpha;
    }

    protected override void Place(SKRect label, float carAt) => Node.Rect.TopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Math.Max(Height, carAt - label.Top));
}

public class UISessionSafetyCarTargetInfo : UISessionInfoAvoidance
{
    private Vector3 mVehicleWorldPosition;
    private bool _known;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 44, Height);
        ui.Node.Rect.Smooth = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Caution, 2);
        ui.Icon("safetycar", 18, Ink.OnBone).Middle(18, 18);
        Width = 44;
    }

    public void Show(Vector3? at) => (_known, mVehicleWorldPosition) = (at != null, at ?? default);

    public override void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        SetActive(_known && Project(camera, mVehicleWorldPosition + new Vector3(0, 1.4f, 0), canvas, out Anchor));
        _known = false;
    }

    protected override void Place(SKRect label, float carAt) => Node.Rect.TopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Height);
}

/// <summary>Marks on the picture where attack mode is armed.</summary>
public class UIAttackZoneIndicator : UIElement
{
    private Vector3 mTargetPosition;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.TopLeft(0, 0, 30, 30);
        ui.Node.Rect.Smooth = true;
        ui.Put<Graphic>("Backing", out var backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = static (canvas, rect) => canvas.Disc(rect.MidX, rect.MidY, 14, Theme.Ink1.Alpha(.85f));
        ui.Icon(out var icon, "attack", 20).Middle(20, 20);
        icon.Color = Theme.Qualities[3].Light;
    }

    /// <summary>While it is hidden it is not moved.</summary>
    public void SetActive(bool visible, Vector3 position)
    {
        mTargetPosition = position;
        SetActive(visible);
    }

    protected override void OnLateFrame()
    {
        if (!App.IsActive() || App.instance.sessionCameraManager?.cameraController is not { } controller || Node.Parent is not { } parent) return;
        var seen = UISessionInfoAvoidance.Project(controller.GetCamera(), mTargetPosition + new Vector3(0, 3, 0), parent.Rect.Size, out var at);
        Node.Rect.Fade = seen ? 1 : 0;
        if (seen) Node.Rect.TopLeft(MathF.Round(at.X - 15), MathF.Round(at.Y - 15), 30, 30);
    }
}

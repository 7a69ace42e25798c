/*
 * Labels up to six cars in the race picture with place and name, each joined to its car by a thin
 * line. UISessionDriverTargetHUD drives this in late frames: every half second it hands cars to
 * the labels, and in between it just moves them. The order of the labels is their rank, as a label
 * gives way only to those before it. UISessionInfoAvoidance does that placing from an anchor and a
 * width, which UISessionDriverTargetInfo supplies along with the texts and the drawing.
 */
using System.Numerics;
using SkiaSharp;
using RaceFlag = VLTShared.SessionManager.Flag;

/// <summary>
/// Names over the cars in the picture. The player's come first; who comes later in the list gives way downwards, towards
/// his car, until nothing overlaps.
/// </summary>
public class UISessionDriverTargetHUD : UIElement
{
    public UISessionDriverTargetInfo[] labels = [];
    private readonly List<UISessionInfoAvoidance> mSessionInfoAvoidances = [];
    private float mVehicleEventTimer;

    protected override void Layout(Ui ui)
    {
        labels = ui.Many<UISessionDriverTargetInfo>(6);
        foreach (var label in labels) label.Node.Rect.TopLeft(0, 0, 130, 42);
        mSessionInfoAvoidances.AddRange(labels);
    }

    /// <summary>Both own cars, the leader, and who races right before and behind the car that the camera follows.</summary>
    private void ChooseCars(IRaceView race)
    {
        var standings = race.Standings;
        var shown = race.PlayersCars().Concat(standings.Take(1)).ToList();
        // Position counts from 1 and the list from 0: for a followed car in 4th place, indices 2,
        // 4 and 1 give the cars in 3rd, 5th and 2nd. For the leader, just index 1 passes the range
        // check.
        if (standings.FirstOrDefault(car => car.IsFollowed) is { } followed)
            shown.AddRange(new[] { followed.Position - 2, followed.Position, followed.Position - 3 }.Where(i => i >= 0 && i < standings.Count).Select(i => standings[i]));
        // Distinct keeps the first occurrence, so a player's car that also leads keeps its early
        // rank and uses one label.
        shown = [.. shown.Where(car => !car.IsOut && !car.IsServed).Distinct()];
        // Past the end of the list this passes null, which hides the label.
        for (var i = 0; i < labels.Length; i++) labels[i].Show(shown.ElementAtOrDefault(i));
    }

    protected override void OnLateFrame()
    {
        if (RaceDisplay.Race is not { } race || RaceDisplay.Shown != null || !App.IsActive() || App.instance.sessionCameraManager?.target == null) return;
        mVehicleEventTimer -= Clock.RealDelta;
        if (mVehicleEventTimer <= 0)
        {
            mVehicleEventTimer = .5f;
            ChooseCars(race);
        }
        var camera = App.instance.sessionCameraManager.cameraController.GetCamera();
        // All anchors must be updated before the first overlap test, because a label is compared
        // with rectangles computed from the others' anchors.
        foreach (var label in labels) label.UpdatePosition(camera, Node.Rect.Size);
        for (var i = 0; i < mSessionInfoAvoidances.Count; i++) mSessionInfoAvoidances[i].AvoidAnyOverlapping(mSessionInfoAvoidances, i);
    }
}

/// <summary>Slides down in fifths of its height until it covers none of those before it.</summary>
public abstract class UISessionInfoAvoidance : UIElement
{
    private const float borderSafe = 10, height = 22, lift = 46;
    private const int steps = 5;

    protected Vector2 Anchor;
    protected float Width = 100;
    private float _offset, _target;

    public bool isShowing => Node.ActiveSelf;

    /// <summary>Where it stands when it has its way, and how far down from there it has gone.</summary>
    private SKRect At(float offset) => Shapes.At(Anchor.X - Width / 2, Anchor.Y - lift + offset, Width, height);

    public void AvoidAnyOverlapping(List<UISessionInfoAvoidance> labels, int own)
    {
        if (!isShowing) return;
        // Tries the offsets 0, 4.4, 8.8, 13.2 and 17.6 and takes the first free one. If none is
        // free, _target keeps its last value.
        for (var step = 0; step < steps; step++)
        {
            var mine = At(step * height / steps);
            var free = true;
            for (var i = 0; i < own && free; i++)
            {
                if (!labels[i].isShowing) continue;
                // Tests against the place the other label is heading for, not where it is drawn,
                // so the choice does not depend on a slide in progress. Earlier labels have
                // already chosen in this frame.
                var other = labels[i].At(labels[i]._target);
                other.Inflate(borderSafe / 2, borderSafe / 2);
                free = !other.IntersectsWith(mine);
            }
            if (!free) continue;
            _target = step * height / steps;
            break;
        }
        // Covers about 12% of the remaining way in a frame of 1/60 s. The cap at 1 prevents
        // overshooting after a long frame.
        _offset = float.Lerp(_offset, _target, Math.Min(1, 7 * Clock.RealDelta));
        Place(At(_offset), Anchor.Y);
    }

    protected abstract void Place(SKRect label, float carAt);
}

public class UISessionDriverTargetInfo : UISessionInfoAvoidance
{
    public Graphic backing;
    public Label positionLabel, driverNameLabel;
    private ICarView? mVehicle;
    private int _position = -1;
    private float _alpha;

    protected override void Layout(Ui ui)
    {
        ui.Put("Backing", out backing).Fill();
        backing.CatchesTouches = false;
        backing.Painter = Paint;
        ui.Text(out positionLabel, "", Cut.LiveS, align: Align.Centre).At(0, 0, 26, 22);
        ui.Text(out driverNameLabel, "", Cut.NameS).At(34, 0, 140, 22);
        driverNameLabel.Plain = true;
        ui.Node.SetActive(false);
    }

    private void Paint(SKCanvas canvas, SKRect rect)
    {
        if (mVehicle == null) return;
        var own = mVehicle.IsPlayers;
        canvas.Fill(Shapes.At(0, 0, Width, 22), own ? Theme.Bone : Theme.Ink1.Alpha(.9f), 2);
        canvas.Fill(Shapes.At(0, 0, 26, 22), mVehicle.TeamColour, 2);
        // Width / 2 is the car's horizontal position, since At centres the label on the anchor.
        canvas.Fill(Shapes.At(Width / 2 - .75f, 22, 1.5f, Math.Max(0, rect.Height - 22)), Theme.Bone);
    }

    public void Show(ICarView? car)
    {
        // Must run before mVehicle is overwritten. The -1 matches no place, so the texts are
        // rewritten even if the new car holds the same place as the old one.
        if (car != mVehicle) (_alpha, _position) = (0, -1);
        mVehicle = car;
        if (car == null)
        {
            SetActive(false);
            return;
        }
        // Texts, width and drawing change only with the place. Showing the label is left to
        // UpdatePosition.
        if (car.Position == _position) return;
        _position = car.Position;
        positionLabel.Text = _position.ToString(Localisation.numberFormatter);
        positionLabel.Color = Theme.TextOn(car.TeamColour);
        driverNameLabel.Text = car.LastName;
        driverNameLabel.Color = car.IsPlayers ? Theme.OnBone : Theme.Bone;
        Width = 34 + driverNameLabel.PreferredWidth + 8;
        backing.Repaint();
    }

    public void UpdatePosition(Engine.Camera camera, Vector2 canvas)
    {
        if (mVehicle?.PictureAt is not { } place)
        {
            SetActive(false);
            return;
        }
        var point = camera.ToViewport(place + new Vector3(0, 1.4f, 0));
        var seen = point.Z > 0 && point.X is > 0 and < 1 && point.Y is > 0 and < 1;
        SetActive(seen);
        if (!seen) return;
        // Viewport Y grows upwards and the canvas downwards: 0.75 on a canvas 1000 high becomes
        // 250.
        Anchor = new(point.X * canvas.X, (1 - point.Y) * canvas.Y);
        // Fades in over one second of visible time. Leaving the picture does not restart the fade,
        // but a change of car does.
        _alpha = Math.Min(1, _alpha + Clock.RealDelta);
        Node.Rect.Fade = _alpha;
    }

    /// <summary>
    /// Stretches the node down to the car, for the line: 46 high at offset 0, of which 22 are the
    /// label.
    /// </summary>
    protected override void Place(SKRect label, float carAt) => Node.Rect.TopLeft(MathF.Round(label.Left), MathF.Round(label.Top), Width, Math.Max(22, carAt - label.Top));
}

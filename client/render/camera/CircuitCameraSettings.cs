using System.Numerics;

/// <summary>
/// The views that a circuit offers: the whole track, the diorama, the qualifying view, and a flight round it.
/// </summary>
public sealed class CircuitCameraSettings : Component
{
    public Node?[] trackOriginsPerLayout = [];
    public Camera?[] staticCamerasPerLayout = [];
    public Node? worldGizmoObject;
    public Camera? dioramaCamera;
    public TrackTour? animatedCamera;
    public Node qualifyCameraPosition = null!;
    public float minCarScale = 1, maxCarScale = 1.5f, minZoomScale = 500, maxZoomScale = 1000;

    public bool hasStaticCamera => staticCamerasPerLayout.Length > 0;
    public bool hasDiorammaCamera => dioramaCamera != null;

    /// <summary>
    /// Creates the cameras of all views, and places them so that they show the track well, whatever its shape.
    /// </summary>
    public void CreateViews(TrackGeometry track, int layout = 0)
    {
        foreach (var view in Node.Children.ToArray())
            if (view.Name is "WorldGizmo" or "DioramaCamera" or "QualifyCamera" or "TrackTour")
                view.Destroy();
        var (low, high) = (track.Low, track.High);
        var centre = new Vector3((low.X + high.X) / 2, 0, (low.Y + high.Y) / 2);
        var size = Math.Max((high.X - low.X) / 1.6f, high.Y - low.Y) + 120;
        var (middle, ahead, distance) = FindWholeTrackView(track);
        if (layout >= trackOriginsPerLayout.Length)
        {
            Array.Resize(ref trackOriginsPerLayout, layout + 1);
            Array.Resize(ref staticCamerasPerLayout, layout + 1);
        }
        var whole = CreateCamera("StaticCamera", middle,
            middle + (Vector3.UnitY * MathF.Sin(mapTiltRadians) - ahead * MathF.Cos(mapTiltRadians)) * distance);
        whole.FieldOfView = mapFieldOfView;
        whole.Shift = trackCentreInMapView;
        trackOriginsPerLayout[layout] = AddNode("WorldOrigin", middle);
        staticCamerasPerLayout[layout] = whole;

        // Place this node 600 m above the ground, because the diorama camera looks at a point 600 m below the node.
        worldGizmoObject = AddNode("WorldGizmo",
            centre - new Vector3(0, DefaultCameraSettings.worldGizmoPositionBias, 0));
        dioramaCamera = CreateCamera("DioramaCamera", centre,
            centre + new Vector3(-size * 0.35f, size * 0.5f, -size * 0.75f));
        var (lookAtPoint, from) = FindQualifyingView(track, centre, size);
        qualifyCameraPosition = AddNode("QualifyCamera", from);
        qualifyCameraPosition.Transform.LookAt(lookAtPoint);
        animatedCamera = new Node("TrackTour", Node).Add<TrackTour>();
        animatedCamera.Track = track;
    }

    // The whole track is seen almost straight from above, in the part of the screen that the race display leaves free.
    private const float mapTiltRadians = 1.2f, mapFieldOfView = 24;
    private static readonly Vector2 trackCentreInMapView = new(.194f, .035f), trackSizeInMapView = new(.68f, .54f);

    /// <summary>Finds the direction in which the track fills the free part of the screen best.</summary>
    private static (Vector3 Middle, Vector3 Ahead, float Distance) FindWholeTrackView(TrackGeometry track)
    {
        const float aspectRatio = 16 / 9f, steps = 36;
        (Vector3, Vector3, float Distance) best = (default, default, float.MaxValue);
        for (var i = 0; i < steps; i++)
        {
            var (x, z) = MathF.SinCos(i * MathF.PI / steps - MathF.PI / 2);
            var (ahead, right) = (new Vector2(x, z), new Vector2(z, -x));
            var low = new Vector2(float.MaxValue);
            var high = new Vector2(float.MinValue);
            foreach (var point in track.RoadMiddle)
            {
                var position = new Vector2(Vector2.Dot(point, right), Vector2.Dot(point, ahead));
                low = Vector2.Min(low, position);
                high = Vector2.Max(high, position);
            }
            var halfSize = (high - low) / 2 * new Vector2(1, MathF.Sin(mapTiltRadians))
                / (trackSizeInMapView * new Vector2(aspectRatio, 1));
            var distance = Math.Max(halfSize.X, halfSize.Y) / MathF.Tan(mapFieldOfView * MathF.PI / 360);
            if (distance >= best.Distance) continue;
            var middle = right * ((low.X + high.X) / 2) + ahead * ((low.Y + high.Y) / 2);
            best = (new(middle.X, 0, middle.Y), new(ahead.X, 0, ahead.Y), distance);
        }
        return best;
    }

    /// <summary>
    /// The middle of the space that the qualifying page leaves free: above its footer, left of the teams.
    /// </summary>
    public static readonly Vector2 TrackCentreInQualifyingView = new(-.19f, .03f);
    private static readonly Vector2 trackSizeInQualifyingView = new(.66f, .6f);

    /// <summary>
    /// Finds the view for qualifying: from the side, as near as possible with the whole track in view.
    /// </summary>
    private static (Vector3 Aim, Vector3 From) FindQualifyingView(TrackGeometry track, Vector3 centre, float size)
    {
        const float aspectRatio = 16 / 9f;
        var halfViewTangent = MathF.Tan(CameraBehaviour.DefaultFieldOfView * MathF.PI / 360);
        var back = Vector3.Normalize(new(.5f, .5f, -.5f));
        var right = Vector3.Normalize(Vector3.Cross(-back, Vector3.UnitY));
        var up = Vector3.Cross(right, -back);
        var ahead = Vector3.Normalize(new(-back.X, 0, -back.Z));
        var (lookAtPoint, distance) = (centre, size);

        // Find the point that the camera looks at, and the camera's distance from it, step by step. Near parts
        // of the track look larger, so the point depends on the distance, and the distance on the point.
        for (var i = 0; i < 12; i++)
        {
            var low = new Vector2(float.MaxValue);
            var high = new Vector2(float.MinValue);
            foreach (var point in track.RoadMiddle)
            {
                var offset = new Vector3(point.X, 0, point.Y) - lookAtPoint;
                var screenPosition = new Vector2(Vector3.Dot(offset, right) / aspectRatio, Vector3.Dot(offset, up))
                    / (halfViewTangent * Math.Max(distance * .1f, distance - Vector3.Dot(offset, back)));
                low = Vector2.Min(low, screenPosition);
                high = Vector2.Max(high, screenPosition);
            }
            var trackOffsetFromViewCentre = (low + high) / 2 * halfViewTangent * distance;
            var trackToViewSizeRatio = (high - low) / 2 / trackSizeInQualifyingView;
            lookAtPoint += right * (trackOffsetFromViewCentre.X * aspectRatio)
                + ahead * (trackOffsetFromViewCentre.Y / back.Y);
            distance *= Math.Max(trackToViewSizeRatio.X, trackToViewSizeRatio.Y);
        }
        return (lookAtPoint, lookAtPoint + back * distance);
    }

    private Node AddNode(string name, Vector3 position)
    {
        var node = new Node(name, Node);
        node.Transform.Position = position;
        return node;
    }

    /// <summary>
    /// Creates a camera that only stores a view. It never draws
    /// anything: the race camera moves to its position instead.
    /// </summary>
    private Camera CreateCamera(string name, Vector3 lookAtPoint, Vector3 from)
    {
        var node = new Node(name, Node, active: false);
        node.Transform.Position = from;
        node.Transform.LookAt(lookAtPoint);
        var camera = node.Add<Camera>();
        camera.FieldOfView = 48;
        return camera;
    }

    public Vector3 GetWorldOriginStaticCameraPosition(int layout)
    {
        var origin = trackOriginsPerLayout.ElementAtOrDefault(layout);
        if (origin == null && layout != 0 && (origin = trackOriginsPerLayout.ElementAtOrDefault(0)) != null)
            Log.Info($"No World Origin Found for Layout {layout}, Defaulting to Layout A");
        if (origin != null) return origin.Transform.Position;
        Debug.LogError("No World Origins Were Provided, defaulting to 0,0,0");
        return default;
    }

    public Camera? GetStaticCamera(int layout)
    {
        var camera = staticCamerasPerLayout.ElementAtOrDefault(layout) ?? staticCamerasPerLayout.ElementAtOrDefault(0);
        if (camera == null) Debug.LogError($"No Static Camera Found for Layout {layout}");
        return camera;
    }

    public Camera? GetDioramaCamera()
    {
        if (dioramaCamera == null) Debug.LogError("No Diorama Camera Found");
        return dioramaCamera;
    }

    public Vector3 GetWorldOriginDiorammaCameraPosition() =>
        (worldGizmoObject?.Transform.Position ?? default)
        + new Vector3(0, DefaultCameraSettings.worldGizmoPositionBias, 0);

    public Transform GetAnimatedCameraPosition() => (animatedCamera?.Node ?? Node).Transform;

    public void GetCarScalingParameters(out SessionCameraController.CarScalingParameters outParameters) =>
        outParameters = new()
        {
            minScale = minCarScale, maxScale = maxCarScale, minZoomToScale = minZoomScale,
            maxZoomToScale = maxZoomScale,
        };
}

/// <summary>
/// Flies round the track again and again, at varying height. When it is shown again, it continues from where it was.
/// </summary>
public sealed class TrackTour : Component
{
    /// <summary>How fast the camera flies round the track, in metres per second.</summary>
    private const float Speed = 75;

    public TrackGeometry Track = null!;
    private float _distanceAlongTrack;

    protected override void OnBegin() => MoveAlongTrack();

    protected override void OnFrame()
    {
        _distanceAlongTrack += Speed * Clock.CappedDelta;
        MoveAlongTrack();
    }

    private void MoveAlongTrack()
    {
        var height = 34 + 16 * MathF.Sin(_distanceAlongTrack / 310);
        var sideOffset = 26 * MathF.Sin(_distanceAlongTrack / 470);
        var from = Track.GetPositionAlongLap(_distanceAlongTrack - 90, sideOffset, height);
        var to = Track.GetPositionAlongLap(_distanceAlongTrack + 110, 0, 0);
        Node.Transform.Position = from;
        var targetRotation = Angles.GetLookRotation(to - from);
        Node.Transform.Rotation = _distanceAlongTrack == 0
            ? targetRotation
            : Quaternion.Slerp(Node.Transform.Rotation, targetRotation, CameraBehaviour.GetSmoothingFactor(0.06f));
    }
}

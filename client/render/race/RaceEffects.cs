using System.Numerics;

/// <summary>
/// The effects around racing cars: spray on a wet road, dust beside
/// the road, smoke when cars brake hard, and the light of their lamps.
/// </summary>
public sealed class RaceEffects : Component
{
    private const float Reach = 230;

    private SpotRenderer _spray = null!, _glows = null!, _pools = null!;

    /// <summary>
    /// The cars on screen, with their speed in metres per second
    /// and their distance from the middle of the road in metres.
    /// </summary>
    public List<(Transform Place, float Speed, float Aside, bool Headlamps)> Cars { get; } = [];
    public Camera? Camera { get; set; }

    /// <summary>The speed, smoke and position of each car in the previous frame.</summary>
    private readonly Dictionary<Transform, (float Speed, float Smoke, Vector3 At)> _last = [];

    /// <summary>
    /// The movement, since the previous frame, of the car whose effects are being
    /// added. The effects move along with the car between two logic frames.
    /// </summary>
    private Vector3 _carMovement;

    /// <summary>Whether cars of this class have headlamps. The others only have a lamp at the back, and race under floodlights.</summary>
    public static bool HasHeadlamps(string body) => body is "Endurance" or "GT" or "Stock";

    protected override void OnCreate()
    {
        _spray = new Node("Spray", Node).Add<SpotRenderer>();
        _glows = new Node("Glows", Node).Add<SpotRenderer>();
        _pools = new Node("LightPools", Node).Add<SpotRenderer>();
        (_glows.Glows, _pools.Glows, _pools.Flat) = (true, true, true);
    }

    /// <summary>Removes all cars and their effects.</summary>
    public void Forget()
    {
        Cars.Clear();
        _last.Clear();
    }

    protected override void OnLateFrame()
    {
        _spray.Clear();
        _glows.Clear();
        _pools.Clear();
        var atmosphere = Scenes.Active.Atmosphere;
        var eye = Camera.IsAlive() ? Camera.Node.Transform.Position : default;
        foreach (var (place, speed, aside, headlamps) in Cars)
        {
            var (at, back) = (place.Position, -place.Forward);
            var distance = Vector3.Distance(at, eye);
            var smoke = SmokeOf(place, at, speed);
            if (distance > Reach) continue;
            if (smoke > 0.05f && atmosphere.Wetness < 0.2f && distance < 130)
                foreach (var side in new[] { -0.8f, 0.8f }) Trail(at - back * 3.2f + place.Right * side, back, 3, new(0.86f, 0.87f, 0.9f, 0.42f * smoke), 0.42f);
            if (atmosphere.Wetness > 0.25f && speed > 12) Trail(at, back, distance < 45 ? 7 : distance < 120 ? 4 : 2, new(0.62f, 0.67f, 0.72f, 0.62f * Math.Min(1, speed / 60) * atmosphere.Wetness), 1.15f, lit: atmosphere.Lamps);
            else if (MathF.Abs(aside) > 8.4f && speed > 8) Trail(at, back, 3, new(0.62f, 0.52f, 0.38f, 0.25f), 0.7f);
            if (atmosphere.Lamps < 0.5f) continue;
            var right = place.Right;
            foreach (var side in new[] { -0.68f, 0.68f })
            {
                if (headlamps) _glows.Add(at - back * 2.3f + right * side + new Vector3(0, 0.42f, 0), 0.9f, new(1, 0.95f, 0.82f, 0.75f * atmosphere.Lamps), _carMovement);
                if (headlamps || side > 0) _glows.Add(at + back * 2.45f + right * (headlamps ? side : 0) + new Vector3(0, headlamps ? 0.64f : 0.34f, 0), 0.6f, new(1, 0.06f, 0.03f, 0.6f * atmosphere.Lamps), _carMovement);
            }
            if (headlamps) _pools.Add(at - back * 8 + new Vector3(0, 0.04f, 0), 10, new(1, 0.82f, 0.55f, 0.22f * atmosphere.Lamps), _carMovement);
        }

        // How much tyre smoke the car makes, from 0 to 1: the harder it brakes, the more, and it fades away a moment later.
        float SmokeOf(Transform place, Vector3 at, float speed)
        {
            const float hard = 2.3f, fading = 0.86f, settles = 0.3f;
            var frames = Clock.SmoothDelta * 30;
            var (before, smoke, from) = _last.GetValueOrDefault(place, (speed, 0, at));
            // A car that has moved by more than 30 m was placed there, so it has neither driven nor braked.
            if (Vector3.DistanceSquared(from, at) >= 900) (before, smoke, from) = (speed, 0, at);
            _carMovement = at - from;
            // Uneven frames make speeds uneven, too. They are smoothed, so that this doesn't look like braking.
            speed = float.Lerp(before, speed, 1 - MathF.Pow(1 - settles, frames));
            smoke = Math.Max(smoke * MathF.Pow(fading, frames), speed > 14 ? Math.Clamp(((before - speed) / frames - hard) / hard, 0, 1) : 0);
            _last[place] = (speed, smoke, at);
            return smoke;
        }

        void Trail(Vector3 from, Vector3 back, int puffs, Vector4 colour, float size, float lit = 0)
        {
            for (var i = 0; i < puffs; i++)
            {
                var way = 2.6f + i * (17.4f / puffs);
                var wave = MathF.Sin((float)(Clock.Time % 1000) * 7 + i * 2.1f + from.X) * 0.25f;
                // The rear lamp turns the nearest puffs red.
                var red = lit < 0.5f ? 0 : lit * Math.Max(0, 1 - i * 0.4f);
                var puffColour = new Vector4(colour.X + 1.5f * red, colour.Y * (1 - 0.55f * red), colour.Z * (1 - 0.6f * red), colour.W * (1 - i / (float)puffs * 0.75f));
                _spray.Add(from + back * way + new Vector3(wave, 0.35f + i * 0.22f * size, 0), (2 + i * (6f / puffs)) * size, puffColour, _carMovement);
            }
        }
    }
}

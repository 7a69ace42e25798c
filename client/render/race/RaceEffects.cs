using System.Numerics;

/// <summary>
/// The effects around racing cars: spray on a wet road, dust beside
/// the road, smoke when cars brake hard, and the light of their lamps.
/// </summary>
public sealed class RaceEffects : Component
{
    private const float MaxEffectDistance = 230;

    private SoftParticleRenderer _spray = null!, _lampGlows = null!, _litRoadPatches = null!;

    /// <summary>
    /// The cars on screen, with their speed in metres per second
    /// and their distance from the middle of the road in metres.
    /// </summary>
    public List<(Transform Place, float Speed, float Aside, bool Headlamps)> Cars { get; } = [];
    public Camera? Camera { get; set; }

    /// <summary>The speed, smoke and position of each car in the previous frame.</summary>
    private readonly Dictionary<Transform, (float Speed, float Smoke, Vector3 At)> _previousCarStates = [];

    /// <summary>
    /// How far a car has moved since the previous frame. Its smoke, its
    /// spray and the light of its lamps are moved along with it by this much.
    /// </summary>
    private Vector3 _carMovementSinceLastFrame;

    /// <summary>
    /// Whether cars of this class have headlamps. The others only have a lamp at the back, and race under floodlights.
    /// </summary>
    public static bool HasHeadlamps(string body) => body is "Endurance" or "Concept" or "GT" or "Stock";

    protected override void OnCreate()
    {
        _spray = new Node("Spray", Node).Add<SoftParticleRenderer>();
        _lampGlows = new Node("Glows", Node).Add<SoftParticleRenderer>();
        _litRoadPatches = new Node("LightPools", Node).Add<SoftParticleRenderer>();
        _lampGlows.IsGlowing = true;
        _litRoadPatches.IsGlowing = true;
        _litRoadPatches.IsFlatOnGround = true;
    }

    /// <summary>Removes all cars and their effects.</summary>
    public void RemoveCarEffects()
    {
        Cars.Clear();
        _previousCarStates.Clear();
    }

    protected override void OnLateFrame()
    {
        _spray.Clear();
        _lampGlows.Clear();
        _litRoadPatches.Clear();
        var atmosphere = SceneLoader.Active.Atmosphere;
        var cameraPosition = Camera.IsAlive() ? Camera.Node.Transform.Position : default;
        foreach (var (place, speed, distanceFromRoadMiddle, hasHeadlamps) in Cars)
        {
            var (position, back) = (place.Position, -place.Forward);
            var distance = Vector3.Distance(position, cameraPosition);
            var smokeAmount = UpdateSmokeAmount(place, position, speed);
            if (distance > MaxEffectDistance) continue;
            if (smokeAmount > 0.05f && atmosphere.RoadWetness < 0.2f && distance < 130)
                foreach (var side in new[] { -0.8f, 0.8f })
                    AddTrail(position - back * 3.2f + place.Right * side, back, 3,
                        new(0.86f, 0.87f, 0.9f, 0.42f * smokeAmount), 0.42f);
            if (atmosphere.RoadWetness > 0.25f && speed > 12)
                AddTrail(position, back, distance < 45 ? 7 : distance < 120 ? 4 : 2,
                    new(0.62f, 0.67f, 0.72f, 0.62f * Math.Min(1, speed / 60) * atmosphere.RoadWetness),
                    1.15f, rearLightBrightness: atmosphere.LampBrightness);
            else if (MathF.Abs(distanceFromRoadMiddle) > 8.4f && speed > 8)
                AddTrail(position, back, 3, new(0.62f, 0.52f, 0.38f, 0.25f), 0.7f);
            if (atmosphere.LampBrightness >= 0.5f) AddLamps(place, hasHeadlamps, atmosphere.LampBrightness);
        }
    }

    private void AddLamps(Transform place, bool hasHeadlamps, float brightness)
    {
        var (position, back, right) = (place.Position, -place.Forward, place.Right);
        foreach (var side in new[] { -0.68f, 0.68f })
        {
            if (hasHeadlamps)
                _lampGlows.Add(position - back * 2.3f + right * side + new Vector3(0, 0.42f, 0),
                    0.9f, new(1, 0.95f, 0.82f, 0.75f * brightness), _carMovementSinceLastFrame);
            if (hasHeadlamps || side > 0)
                _lampGlows.Add(
                    position + back * 2.45f + right * (hasHeadlamps ? side : 0)
                    + new Vector3(0, hasHeadlamps ? 0.64f : 0.34f, 0), 0.6f,
                    new(1, 0.06f, 0.03f, 0.6f * brightness), _carMovementSinceLastFrame);
        }
        if (hasHeadlamps)
            _litRoadPatches.Add(position - back * 8 + new Vector3(0, 0.04f, 0),
                10, new(1, 0.82f, 0.55f, 0.22f * brightness), _carMovementSinceLastFrame);
    }

    /// <summary>
    /// Returns how much tyre smoke a car makes, from 0 to 1. The harder the
    /// car brakes, the more smoke there is. It fades away a moment later.
    /// </summary>
    private float UpdateSmokeAmount(Transform place, Vector3 position, float speed)
    {
        const float minBrakingForSmoke = 2.3f, smokeShareKeptPerFrame = 0.86f, speedSmoothing = 0.3f;
        var elapsedFramesAt30Fps = Clock.CappedDelta * 30;
        var (previousSpeed, smokeAmount, from) = _previousCarStates.GetValueOrDefault(place, (speed, 0, position));
        // A car that has moved by more than 30 m since the previous frame
        // didn't drive there, but was put there. So it didn't brake either.
        if (Vector3.DistanceSquared(from, position) >= 900)
        {
            previousSpeed = speed;
            smokeAmount = 0;
            from = position;
        }
        _carMovementSinceLastFrame = position - from;
        // Smooth the speed, because frames of uneven length make it jump, which would look like braking.
        speed = float.Lerp(previousSpeed, speed, 1 - MathF.Pow(1 - speedSmoothing, elapsedFramesAt30Fps));
        smokeAmount = Math.Max(smokeAmount * MathF.Pow(smokeShareKeptPerFrame, elapsedFramesAt30Fps),
            speed > 14
                ? Math.Clamp(
                    ((previousSpeed - speed) / elapsedFramesAt30Fps - minBrakingForSmoke) / minBrakingForSmoke, 0,
                    1)
                : 0);
        _previousCarStates[place] = (speed, smokeAmount, position);
        return smokeAmount;
    }

    private void AddTrail(Vector3 from, Vector3 back, int puffCount, Vector4 colour, float size,
        float rearLightBrightness = 0)
    {
        for (var i = 0; i < puffCount; i++)
        {
            var puffDistanceFromCar = 2.6f + i * (17.4f / puffCount);
            var sidewaysOffset = MathF.Sin((float)(Clock.Time % 1000) * 7 + i * 2.1f + from.X) * 0.25f;
            // The rear lamp colours the nearest puffs of spray red.
            var puffRedness = rearLightBrightness < 0.5f ? 0 : rearLightBrightness * Math.Max(0, 1 - i * 0.4f);
            var puffColour = new Vector4(colour.X + 1.5f * puffRedness, colour.Y * (1 - 0.55f * puffRedness),
                colour.Z * (1 - 0.6f * puffRedness), colour.W * (1 - i / (float)puffCount * 0.75f));
            _spray.Add(from + back * puffDistanceFromCar + new Vector3(sidewaysOffset, 0.35f + i * 0.22f * size, 0),
                (2 + i * (6f / puffCount)) * size, puffColour, _carMovementSinceLastFrame);
        }
    }
}

/*
 * Simulates and draws a short burst of glowing particles beneath a moving car. TryActivate only
 * stores the car and starts the timer; OnFrame then adds sparks while the timer runs and the car's
 * model is visible, moves them, and refills the renderer from scratch. The entry stays active
 * until emission has ended and the last spark has died, and only then takes another car.
 */
using System.Numerics;

/// <summary>One shower of sparks, which flies from under one car at a time.</summary>
public sealed class SparksEffectEntry : Component
{
    private const float emissionSeconds = 0.4f;
    private const int sparksPerFrame = 9;

    private struct Spark
    {
        public Vector3 Position, Speed;
        public float SecondsLeft;
    }

    private readonly List<Spark> particleSystems = [];
    private SoftParticleRenderer mSparkRenderer = null!;
    private VisualVehicle? mCar;
    private float mEmissionSecondsLeft, mSpeed;
    private bool mActive;

    public bool IsActive => mActive;

    protected override void OnCreate()
    {
        mSparkRenderer = new Node("Glow", Node).Add<SoftParticleRenderer>();
        mSparkRenderer.IsGlowing = true;
        mSparkRenderer.NearCameraFadeDistance = 2;
    }

    /// <summary>Starts a shower of sparks under a car, unless the previous shower is still flying.</summary>
    public bool TryActivate(Vehicle inVehicle, float inSpeed)
    {
        if (mActive || inVehicle.visualVehicle is not { } car) return true;
        mCar = car;
        mSpeed = inSpeed;
        mEmissionSecondsLeft = emissionSeconds;
        mActive = true;
        return true;
    }

    protected override void OnFrame()
    {
        if (!mActive) return;
        var delta = Clock.CappedDelta * mSpeed;
        // A hidden model ends the emission for good, since the car is forgotten, but sparks
        // already in the air fly on.
        if (mCar is { IsModelVisible: true } car && (mEmissionSecondsLeft -= delta) > 0)
            EmitSparks(car);
        else
            mCar = null;
        mSparkRenderer.Clear();
        // Runs backwards because RemoveAt shifts the later sparks, which have been handled by
        // then. Spark is a struct, so the changed copy must be written back.
        for (var i = particleSystems.Count - 1; i >= 0; i--)
        {
            var spark = particleSystems[i];
            spark.SecondsLeft -= delta;
            spark.Speed = spark.Speed * (1 - 1.2f * delta) - new Vector3(0, 9.8f * delta, 0);
            spark.Position += spark.Speed * delta;
            // A bounce keeps 40% of the vertical speed: a spark that falls at 5 m/s rises again at
            // 2.
            if (spark.Position.Y < 0.03f) (spark.Position.Y, spark.Speed.Y) = (0.03f, -spark.Speed.Y * 0.4f);
            if (spark.SecondsLeft <= 0)
                particleSystems.RemoveAt(i);
            else
            {
                particleSystems[i] = spark;
                mSparkRenderer.Add(spark.Position, 0.16f, new(1, 0.62f, 0.2f, Math.Min(1, spark.SecondsLeft * 3)));
            }
        }
        mActive = mCar != null || particleSystems.Count > 0;
    }

    /// <summary>Sparks are slower than the car, so they stay behind it and spread.</summary>
    private void EmitSparks(VisualVehicle car)
    {
        // Starting points are spread back over the distance driven in this frame, so that a fast
        // car leaves a trail instead of clumps: one metre at 60 m/s and 60 frames a second.
        var velocity = car.Node.Transform.Forward * car.shownSpeed;
        for (var i = 0; i < sparksPerFrame; i++)
            particleSystems.Add(new()
            {
                Position = car.sparksHolder + velocity * (Clock.CappedDelta * -Chance())
                    + new Vector3(GetRandomOffset(0.5f), 0.05f, GetRandomOffset(0.5f)),
                SecondsLeft = 0.3f + Chance() * 0.45f,
                Speed = velocity * (0.72f + Chance() * 0.22f)
                    + new Vector3(GetRandomOffset(2.4f), 0.8f + Chance() * 3, GetRandomOffset(2.4f)),
            });

        static float Chance() => RandomUtility.GetRandom01();
        static float GetRandomOffset(float range) => (Chance() * 2 - 1) * range;
    }
}

using System.Numerics;

/// <summary>One shower of sparks, which flies from under one car at a time.</summary>
public sealed class SparksEffectEntry : Component
{
    private const float emits = 0.4f;
    private const int everyFrame = 9;

    private struct Spark
    {
        public Vector3 Place, Speed;
        public float Life;
    }

    private readonly List<Spark> particleSystems = [];
    private SpotRenderer mGlows = null!;
    private VisualVehicle? mCar;
    private float mEmission, mSpeed;
    private bool mActive;

    public bool IsActive => mActive;

    protected override void OnCreate()
    {
        mGlows = new Node("Glow", Node).Add<SpotRenderer>();
        (mGlows.Glows, mGlows.FadeNear) = (true, 2);
    }

    /// <summary>Does nothing while the last shower still flies.</summary>
    public bool TryActivate(Vehicle inVehicle, float inSpeed)
    {
        if (mActive || inVehicle.visualVehicle is not { } car) return true;
        (mCar, mSpeed, mEmission, mActive) = (car, inSpeed, emits, true);
        return true;
    }

    protected override void OnFrame()
    {
        if (!mActive) return;
        var delta = Clock.SmoothDelta * mSpeed;
        if (mCar is { IsSeen: true } car && (mEmission -= delta) > 0) Emit(car);
        else mCar = null;
        mGlows.Clear();
        for (var i = particleSystems.Count - 1; i >= 0; i--)
        {
            var spark = particleSystems[i];
            spark.Life -= delta;
            spark.Speed = spark.Speed * (1 - 1.2f * delta) - new Vector3(0, 9.8f * delta, 0);
            spark.Place += spark.Speed * delta;
            if (spark.Place.Y < 0.03f) (spark.Place.Y, spark.Speed.Y) = (0.03f, -spark.Speed.Y * 0.4f);
            if (spark.Life <= 0) particleSystems.RemoveAt(i);
            else
            {
                particleSystems[i] = spark;
                mGlows.Add(spark.Place, 0.16f, new(1, 0.62f, 0.2f, Math.Min(1, spark.Life * 3)));
            }
        }
        mActive = mCar != null || particleSystems.Count > 0;
    }

    /// <summary>Sparks are slower than the car, so they stay behind it and spread.</summary>
    private void Emit(VisualVehicle car)
    {
        var velocity = car.Node.Transform.Forward * car.shownSpeed;
        for (var i = 0; i < everyFrame; i++)
            particleSystems.Add(new()
            {
                Place = car.sparksHolder + velocity * (Clock.SmoothDelta * -Chance()) + new Vector3(Spread(0.5f), 0.05f, Spread(0.5f)), Life = 0.3f + Chance() * 0.45f,
                Speed = velocity * (0.72f + Chance() * 0.22f) + new Vector3(Spread(2.4f), 0.8f + Chance() * 3, Spread(2.4f)),
            });

        static float Chance() => RandomUtility.GetRandom01();
        static float Spread(float range) => (Chance() * 2 - 1) * range;
    }
}

/*
 * Runs a timed show of a waving flag, fireworks and confetti at the finish line. Create builds the
 * nodes and works out the positions, after which the show rests until Play sets the clock to zero.
 * While the clock is below the duration, OnFrame swings the flag and at random intervals launches
 * one firework and one batch of confetti. Both kinds of particle live in one capped list, which
 * UpdateParticles moves, thins out and copies into the two renderers. That step does not depend on
 * the clock, so the last particles live out their time after the show has ended.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The show at the end of a race: the flag is waved at the line, fireworks
/// rise over the stands, and confetti falls on the cars that finish.
/// </summary>
public sealed class FinishCelebration : Component
{
    /// <summary>
    /// Shared by sparks and confetti. At the shortest gap of 0.35 seconds, 16 batches of 26 papers
    /// and 6 bursts of 70 sparks can overlap, 836 in all, so larger batches or longer lives may
    /// reach the limit and be cut short.
    /// </summary>
    private const int maxParticles = 900;
    private const float duration = 16;

    /// <summary>
    /// A value type: whoever changes a particle taken from the list must write it back.
    /// </summary>
    private struct FinishParticle
    {
        public Vector3 Position, Speed, Colour;
        public float SecondsLeft, Size;
        public bool IsConfetti;
    }

    private static readonly Vector3[] Colours =
        [new(1, .25f, .12f), new(1, .8f, .25f), new(.3f, .7f, 1), new(.4f, 1, .45f), new(1, .4f, .8f), new(1, 1, 1)];

    private readonly List<FinishParticle> mParticles = [];
    private SoftParticleRenderer mFireworks = null!, mConfetti = null!;
    private Node mFlag = null!;
    private Vector3 mFinishLine, mTrackDirection, mGrandstandPosition;
    /// <summary>
    /// The clock starts at its largest value, which counts as a finished show, so nothing happens
    /// before the first Play.
    /// </summary>
    private float mElapsedSeconds = float.MaxValue, mSecondsToNextFirework, mFlagSwingPhase;

    /// <param name="inPitSideSign">1 if the pits are to the right of the road, -1 if to the left.</param>
    public static FinishCelebration Create(Node parent, Vector3 inFinishLine, Vector3 inTrackDirection,
        float inPitSideSign)
    {
        var celebration = new Node("FinishShow", parent).Add<FinishCelebration>();
        // Build has to come first, because it creates the flag that is placed below.
        celebration.Build();
        // The direction turned a quarter within the ground plane: (0, 0, 1) gives (1, 0, 0).
        var right = new Vector3(inTrackDirection.Z, 0, -inTrackDirection.X);
        celebration.mFinishLine = inFinishLine;
        celebration.mTrackDirection = inTrackDirection;
        // The minus puts the fireworks across the road from the pits, while the flag stands on the
        // pit side.
        celebration.mGrandstandPosition = inFinishLine - right * (inPitSideSign * 45);
        celebration.mFlag.Transform.Position = inFinishLine + right * (inPitSideSign * 9) + inTrackDirection * 2
            + new Vector3(0, 2.5f, 0);
        celebration.mFlag.Transform.Rotation = Angles.GetLookRotation(-inTrackDirection);
        return celebration;
    }

    private void Build()
    {
        mFireworks = new Node("Fireworks", Node).Add<SoftParticleRenderer>();
        mFireworks.IsGlowing = true;
        mFireworks.NearCameraFadeDistance = 0;
        mConfetti = new Node("Papers", Node).Add<SoftParticleRenderer>();
        mConfetti.NearCameraFadeDistance = 1;

        mFlag = new Node("Flag", Node, active: false);
        var flagBuilder = new MeshBuilder { Color = new SKColor(180, 184, 190) };
        flagBuilder.AddBox(new(0, 0.9f, 0), new(0.07f, 3.4f, 0.07f));
        // Six by four squares of 0.42, starting right beside the pole. Neighbours differ in x + y
        // by one, so the colours alternate, and the sine shifts each column in depth so that the
        // cloth looks rippled.
        for (var x = 0; x < 6; x++)
        for (var y = 0; y < 4; y++)
        {
            flagBuilder.Color = (x + y) % 2 == 0 ? new SKColor(246, 246, 242) : new SKColor(18, 20, 26);
            flagBuilder.AddBox(new(0.05f + (x + 0.5f) * 0.42f, 0.98f + (y + 0.5f) * 0.42f, 0.05f * MathF.Sin(x * 1.4f)),
                new(0.42f, 0.42f, 0.03f));
        }
        var flag = mFlag.Add<MeshRenderer>();
        flag.Mesh = flagBuilder.Build("chequered flag");
        flag.Material = new Material("Surface") { Order = 3 };
    }

    public void Play()
    {
        // A call during a running show is ignored; one after its end starts it again.
        if (mElapsedSeconds < duration) return;
        mElapsedSeconds = 0;
        // Zero lets the first firework go up in the next frame.
        mSecondsToNextFirework = 0;
        mFlag.SetActive(true);
    }

    protected override void OnFrame()
    {
        if (mElapsedSeconds < duration)
        {
            mElapsedSeconds += Clock.Delta;
            mFlagSwingPhase += Clock.Delta * 5.5f;
            // The swing is applied first, about the flag's own z axis, and then the turn against
            // the track direction. It reaches 0.65 radians, about 37 degrees, to either side, and
            // takes 2π / 5.5, about 1.14 seconds, to and fro.
            mFlag.Transform.LocalRotation = Angles.GetLookRotation(-mTrackDirection)
                * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, 0.65f * MathF.Sin(mFlagSwingPhase));
            if ((mSecondsToNextFirework -= Clock.Delta) <= 0)
            {
                // The wait is set anew rather than added to, so even a long frame launches only
                // one firework.
                mSecondsToNextFirework = 0.35f + Chance() * 0.6f;
                LaunchFirework(mGrandstandPosition + mTrackDirection * (Chance() * 170 - 60)
                    + new Vector3(0, 34 + Chance() * 30, 0));
                DropConfetti();
            }
        }
        if (mParticles.Count > 0 || mFireworks.Count > 0) UpdateParticles();
    }

    private static float Chance() => RandomUtility.GetRandom01();

    private void LaunchFirework(Vector3 position)
    {
        // The remainder keeps the index in range should Chance return exactly 1: 6 % 6 is 0.
        var colour = Colours[(int)(Chance() * Colours.Length) % Colours.Length];
        for (var i = 0; i < 70 && mParticles.Count < maxParticles; i++)
        {
            var (x, z) = MathF.SinCos(i * 2.4f);
            // Spreads the sparks evenly over a sphere: height falls in equal steps from 0.986 to
            // -0.986 while the angle advances by 2.4 radians. The width makes each direction one
            // unit long; for the first spark, up is 0.986 and width 0.168.
            var up = 1 - 2 * (i + 0.5f) / 70;
            var width = MathF.Sqrt(1 - up * up);
            mParticles.Add(new()
            {
                Position = position, Speed = new Vector3(x * width, up, z * width) * (15 + Chance() * 3),
                Colour = colour, SecondsLeft = 1.3f + Chance() * 0.5f, Size = 1.5f
            });
        }
    }

    private void DropConfetti()
    {
        for (var i = 0; i < 26 && mParticles.Count < maxParticles; i++)
            mParticles.Add(new()
            {
                Position = mFinishLine + mTrackDirection * (6 + Chance() * 26)
                    + new Vector3(mTrackDirection.Z, 0, -mTrackDirection.X) * (Chance() * 18 - 9)
                    + new Vector3(0, 9 + Chance() * 3, 0),
                Speed = new(Chance() * 2 - 1, -1.3f, Chance() * 2 - 1),
                Colour = Colours[(int)(Chance() * Colours.Length) % Colours.Length] * 0.8f, SecondsLeft = 5.5f,
                Size = 0.3f, IsConfetti = true,
            });
    }

    private void UpdateParticles()
    {
        mFireworks.Clear();
        mConfetti.Clear();
        var delta = Clock.Delta;
        // Runs backwards because a dead particle is overwritten by the last one, which has already
        // been moved in this pass and so is neither skipped nor moved twice.
        for (var i = mParticles.Count - 1; i >= 0; i--)
        {
            var particle = mParticles[i];
            particle.SecondsLeft -= delta;
            if (particle.SecondsLeft <= 0)
            {
                mParticles[i] = mParticles[^1];
                mParticles.RemoveAt(mParticles.Count - 1);
                continue;
            }
            // Confetti keeps its steady speed; sparks are slowed by drag and pulled down.
            particle.Speed = particle.IsConfetti
                ? particle.Speed
                : particle.Speed * (1 - 1.5f * delta) + new Vector3(0, -6 * delta, 0);
            particle.Position += particle.Speed * delta;
            if (particle.Position.Y < 0.05f)
            {
                particle.Position.Y = 0.05f;
                particle.Speed = default;
            }
            mParticles[i] = particle;
            (particle.IsConfetti ? mConfetti : mFireworks).Add(particle.Position, particle.Size,
                new(particle.Colour, Math.Min(1, particle.SecondsLeft)));
        }
    }
}

/*
 * Plays the end-of-race show from one clock and one list of sparks, in which a flag tells paper
 * from firework. Create must run Build before it places the flag, and Play then starts the clock.
 * OnFrame advances the clock, swings the flag and, whenever the wait is over, calls Burst and
 * Papers to add to the list. Move ages the sparks and refills both renderers from them, also after
 * the clock has run out, until the list is empty.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The show at the end of a race: the flag is waved at the line, fireworks
/// rise over the stands, and confetti falls on the cars that finish.
/// </summary>
public sealed class FinishShow : Component
{
    /// <summary>
    /// Burst and Papers both stop adding at this number. Burst is called first, so when room is
    /// short the papers are the ones left out.
    /// </summary>
    private const int maxSparks = 900;
    private const float duration = 16;

    private struct Spark
    {
        public Vector3 Place, Speed, Colour;
        public float Life, Size;
        /// <summary>
        /// Decides both how the spark moves and which renderer draws it.
        /// </summary>
        public bool Paper;
    }

    private static readonly Vector3[] Colours = [new(1, .25f, .12f), new(1, .8f, .25f), new(.3f, .7f, 1), new(.4f, 1, .45f), new(1, .4f, .8f), new(1, 1, 1)];

    private readonly List<Spark> mSparks = [];
    private SpotRenderer mGlows = null!, mConfetti = null!;
    private Node mFlag = null!;
    private Vector3 mLine, mAhead, mStands;
    /// <summary>
    /// mElapsed begins beyond the duration so that the show is idle until Play. mSwing is not reset
    /// there, so a second show takes up the swing where the first left it.
    /// </summary>
    private float mElapsed = float.MaxValue, mNextBurst, mSwing;

    /// <param name="inPitSide">1 if the pits are to the right of the road, -1 if to the left.</param>
    public static FinishShow Create(Node parent, Vector3 inLine, Vector3 inAhead, float inPitSide)
    {
        var show = new Node("FinishShow", parent).Add<FinishShow>();
        show.Build();
        // Level and at right angles to the way ahead. With inPitSide 1 the flag stands 9 to the
        // right of the line and the fireworks rise 45 to its left.
        var right = new Vector3(inAhead.Z, 0, -inAhead.X);
        (show.mLine, show.mAhead, show.mStands) = (inLine, inAhead, inLine - right * (inPitSide * 45));
        show.mFlag.Transform.Position = inLine + right * (inPitSide * 9) + inAhead * 2 + new Vector3(0, 2.5f, 0);
        show.mFlag.Transform.Rotation = Angles.Look(-inAhead);
        return show;
    }

    private void Build()
    {
        mGlows = new Node("Fireworks", Node).Add<SpotRenderer>();
        (mGlows.Glows, mGlows.FadeNear) = (true, 0);
        mConfetti = new Node("Papers", Node).Add<SpotRenderer>();
        mConfetti.FadeNear = 1;

        // Stays inactive until Play, so the flag is not seen during the race.
        mFlag = new Node("Flag", Node, active: false);
        var cloth = new MeshBuilder { Color = new SKColor(180, 184, 190) };
        cloth.Box(new(0, 0.9f, 0), new(0.07f, 3.4f, 0.07f));
        for (var x = 0; x < 6; x++)
            for (var y = 0; y < 4; y++)
            {
                cloth.Color = (x + y) % 2 == 0 ? new SKColor(246, 246, 242) : new SKColor(18, 20, 26);
                // The half step centres each box in its cell: the first column spans 0.05 to 0.47
                // and the next begins at 0.47, leaving no gaps.
                cloth.Box(new(0.05f + (x + 0.5f) * 0.42f, 0.98f + (y + 0.5f) * 0.42f, 0.05f * MathF.Sin(x * 1.4f)), new(0.42f, 0.42f, 0.03f));
            }
        var flag = mFlag.Add<MeshRenderer>();
        (flag.Mesh, flag.Material) = (cloth.Build("chequered flag"), new Material("Surface") { Order = 3 });
    }

    public void Play()
    {
        // Keeps a repeated call from restarting a show that is under way.
        if (mElapsed < duration) return;
        (mElapsed, mNextBurst) = (0, 0);
        mFlag.SetActive(true);
    }

    protected override void OnFrame()
    {
        if (mElapsed < duration)
        {
            mElapsed += Clock.Delta;
            mSwing += Clock.Delta * 5.5f;
            mFlag.Transform.LocalRotation = Angles.Look(-mAhead) * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, 0.65f * MathF.Sin(mSwing));
            if ((mNextBurst -= Clock.Delta) <= 0)
            {
                // Gives waits from 0.35 to 0.95 seconds.
                mNextBurst = 0.35f + Chance() * 0.6f;
                // Spreads the bursts from 60 before the line to 110 beyond it, at 34 to 64 above
                // it.
                Burst(mStands + mAhead * (Chance() * 170 - 60) + new Vector3(0, 34 + Chance() * 30, 0));
                Papers();
            }
        }
        // Stands outside the clock check because papers dropped at the very end still have 5.5
        // seconds to live.
        if (mSparks.Count > 0 || mGlows.Count > 0) Move();
    }

    private static float Chance() => RandomUtility.GetRandom01();

    private void Burst(Vector3 at)
    {
        // Picked once per burst, so its sparks share a colour, whereas each paper picks its own.
        var colour = Colours[(int)(Chance() * Colours.Length) % Colours.Length];
        for (var i = 0; i < 70 && mSparks.Count < maxSparks; i++)
        {
            var (x, z) = MathF.SinCos(i * 2.4f);
            var up = 1 - 2 * (i + 0.5f) / 70;
            // With this width, sideways and upward parts together have length one, so the random
            // factor alone sets the speed, from 15 to 18.
            var width = MathF.Sqrt(1 - up * up);
            mSparks.Add(new() { Place = at, Speed = new Vector3(x * width, up, z * width) * (15 + Chance() * 3), Colour = colour, Life = 1.3f + Chance() * 0.5f, Size = 1.5f });
        }
    }

    private void Papers()
    {
        // Papers start 6 to 32 past the line, up to 9 to either side of the middle. They sink at a
        // constant 1.3, about 7 in their lifetime.
        for (var i = 0; i < 26 && mSparks.Count < maxSparks; i++)
            mSparks.Add(new()
            {
                Place = mLine + mAhead * (6 + Chance() * 26) + new Vector3(mAhead.Z, 0, -mAhead.X) * (Chance() * 18 - 9) + new Vector3(0, 9 + Chance() * 3, 0),
                Speed = new(Chance() * 2 - 1, -1.3f, Chance() * 2 - 1), Colour = Colours[(int)(Chance() * Colours.Length) % Colours.Length] * 0.8f, Life = 5.5f, Size = 0.3f, Paper = true,
            });
    }

    private void Move()
    {
        // The renderers hold only this frame's picture, so they are emptied before the living
        // sparks are added again.
        mGlows.Clear();
        mConfetti.Clear();
        var delta = Clock.Delta;
        for (var i = mSparks.Count - 1; i >= 0; i--)
        {
            var spark = mSparks[i];
            spark.Life -= delta;
            if (spark.Life <= 0)
            {
                // Filling the gap with the last spark avoids shifting the rest of the list. The
                // order changes, but nothing here relies on it.
                mSparks[i] = mSparks[^1];
                mSparks.RemoveAt(mSparks.Count - 1);
                continue;
            }
            spark.Speed = spark.Paper ? spark.Speed : spark.Speed * (1 - 1.5f * delta) + new Vector3(0, -6 * delta, 0);
            spark.Place += spark.Speed * delta;
            // Stops a spark just above height zero. A firework spark gains downward speed again in
            // the next frame and is held here once more.
            if (spark.Place.Y < 0.05f) (spark.Place.Y, spark.Speed) = (0.05f, default);
            // The spark is a copy, so its new state would be lost without this. Its opacity is the
            // remaining life capped at 1: it fades during the last second, and at 0.4 seconds left
            // it is 0.4.
            mSparks[i] = spark;
            (spark.Paper ? mConfetti : mGlows).Add(spark.Place, spark.Size, new(spark.Colour, Math.Min(1, spark.Life)));
        }
    }
}

using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Shows icons that fly from this node to a target when the player gets a reward. The amount of money
/// on screen only changes when the first icon arrives. Its arrival is therefore always reported, at
/// the latest when the node is switched off. After the flight, the node switches itself off.
/// </summary>
public sealed class CanvasParticles : Graphic
{
    private struct Particle
    {
        public float DelaySeconds, Seconds;
        public Vector2 OffsetFromStraightPath;
        public float IconSize;
    }

    private Particle[] _particles = [];
    private float _elapsedFlightSeconds;
    private bool _isTargetReached = true;

    public CanvasParticles() => CatchesTouches = false;

    public Sprite? Sprite { get; set; }
    public Node? Target { get; set; }

    /// <summary>Where the icons start, relative to the node's pivot, in canvas units, y up.</summary>
    public Vector2 StartOffset { get; set; }
    public int Tag { get; set; }
    public int Count { get; set; } = 14;
    public float IconSize { get; set; } = 28;
    public float Seconds { get; set; } = 0.8f;
    public bool ShouldRaiseArrivalEvent { get; set; } = true;

    /// <summary>
    /// Raised when the first flying icon has reached the target. Receives
    /// the <see cref="Tag"/> of the component that shows this icon.
    /// </summary>
    public static SubscribableEvent<int> FlyingIconArrived => World.Current.Canvases.FlyingIconArrived;

    /// <summary>Lets the icons fly. Their number is always <see cref="Count"/>, however large the reward is.</summary>
    protected internal override void OnActivate()
    {
        var random = World.Current.Random;
        _elapsedFlightSeconds = 0;
        _isTargetReached = false;
        _particles = new Particle[Math.Max(1, Count)];
        for (var i = 0; i < _particles.Length; i++)
            _particles[i] = new()
            {
                DelaySeconds = i * 0.035f,
                Seconds = Seconds * (0.85f + 0.3f * random.NextSingle()),
                OffsetFromStraightPath = new(random.NextSingle() * 240 - 120, random.NextSingle() * 160 - 110),
                IconSize = IconSize * (0.8f + 0.4f * random.NextSingle()),
            };
    }

    protected internal override void OnDeactivate() => Report();

    protected internal override void OnFrame()
    {
        _elapsedFlightSeconds += Clock.CappedDelta;
        Repaint();
        var left = false;
        foreach (var particle in _particles)
            if (_elapsedFlightSeconds >= particle.DelaySeconds + particle.Seconds)
                Report();
            else
                left = true;
        if (!left) Node.SetActive(false);
    }

    private void Report()
    {
        if (_isTargetReached) return;
        _isTargetReached = true;
        if (ShouldRaiseArrivalEvent) FlyingIconArrived.Raise(Tag);
    }

    /// <summary>
    /// How far the icons may fly beyond the node's rectangle, in canvas units: across the whole screen.
    /// </summary>
    protected internal override float DrawMargin => 4000;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Sprite == null) return;
        var pivot = Node.Rect.Pivot;
        var from = new Vector2(rect.Width * pivot.X + StartOffset.X, rect.Height * (1 - pivot.Y) - StartOffset.Y);
        var to = Target.IsAlive() ? Node.Rect.ToLocal(Target.Rect.Middle) : from - new Vector2(0, 200);
        foreach (var particle in _particles)
        {
            var t = (_elapsedFlightSeconds - particle.DelaySeconds) / particle.Seconds;
            if (t is < 0 or >= 1) continue;

            // The icons first fly out in all directions, then towards the target.
            var progress = Ease.InQuad(t);
            var position = Vector2.Lerp(from, to, progress)
                + particle.OffsetFromStraightPath * MathF.Sin(t * MathF.PI) * (1 - progress);
            var size = particle.IconSize * Math.Min(1, t * 6) * (1 - 0.3f * progress);
            Sprite.Draw(canvas, SKRect.Create(position.X - size / 2, position.Y - size / 2, size, size), Color);
        }
    }
}

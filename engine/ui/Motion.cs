namespace Engine;

/// <summary>Easing curves: each maps the progress of an animation, from 0 to 1, to that of the movement.</summary>
public static class Ease
{
    public static float Linear(float t) => t;
    public static float InQuad(float t) => t * t;
    public static float OutCubic(float t) => 1 - MathF.Pow(1 - t, 3);
    public static float InOutQuad(float t) => t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
    public static float InOutCubic(float t) => t < 0.5f ? 4 * t * t * t : 1 - MathF.Pow(2 - 2 * t, 3) / 2;

    /// <summary>Overshoots the target by 4 % and comes back.</summary>
    public static float OutBack(float t)
    {
        const float overshoot = 0.98f;
        var u = t - 1;
        return 1 + u * u * ((overshoot + 1) * u + overshoot);
    }
}

/// <summary>An animation: its length, and a function that sets the look of a node for a progress from 0 to 1.</summary>
public sealed class Motion(float seconds, Action<Node, float> applyPose, bool isLooping = false)
{
    public float Seconds { get; } = seconds;
    public Action<Node, float> ApplyPose { get; } = applyPose;
    public bool IsLooping { get; } = isLooping;

    /// <summary>Creates an animation with its length in logic frames of 1/30 s.</summary>
    public static Motion FromFrames(int frameCount, Func<float, float> easing, Action<Node, float> applyPose) =>
        new(frameCount / 30f, (node, t) => applyPose(node, easing(t)));
}

/// <summary>
/// Animations that all nodes can use. An animator plays them if it has no state of its own with the requested name.
/// </summary>
public static class CommonNodeAnimations
{
    public static readonly Motion Hold = new(0, static (_, _) => { });

    public static readonly Motion SlideIn = Motion.FromFrames(7, Ease.OutCubic, static (node, t) =>
    {
        node.Rect.Opacity = t;
        node.Rect.Shift = new(0, -16 * (1 - t));
    });

    public static readonly Motion SlideOut = Motion.FromFrames(4, Ease.InQuad, static (node, t) =>
    {
        node.Rect.Opacity = 1 - t;
        node.Rect.Shift = new(0, -16 * t);
    });

    /// <summary>Fades a dialog in while it slides up and grows a little.</summary>
    public static readonly Motion SlideInGrowing = Motion.FromFrames(7, Ease.OutCubic, static (node, t) =>
    {
        node.Rect.Opacity = t;
        node.Rect.Shift = new(0, -16 * (1 - t));
        node.Rect.Scale = new(0.96f + 0.04f * t);
    });

    public static readonly Motion Pop = Motion.FromFrames(8, Ease.OutBack, static (node, t) =>
    {
        node.Rect.Opacity = Math.Min(1, t * 2);
        node.Rect.Scale = new(0.8f + 0.2f * t);
    });

    /// <summary>Enlarges a node for a moment, to draw attention to it.</summary>
    public static readonly Motion Bulge = new(8 / 30f,
        static (node, t) => node.Rect.Scale = new(1 + 0.08f * MathF.Sin(t * MathF.PI)));

    public static readonly Motion Pulse = new(1, static (node, t) =>
        node.Rect.Opacity = 0.775f + 0.225f * MathF.Cos(t * MathF.Tau), isLooping: true);

    public static readonly Dictionary<string, Motion> MotionsByStateName = new(StringComparer.Ordinal)
    {
        ["Reveal"] = SlideIn, ["Show"] = SlideIn, ["Play"] = SlideIn, ["Enter"] = SlideIn, ["TurnOn"] = SlideIn,
        ["LiveryReveal"] = SlideIn, ["OnActivated"] = SlideIn, ["Active"] = Hold, ["ToAhead"] = SlideIn,
        ["ToBehind"] = SlideIn, ["Exit"] = SlideOut, ["Close"] = SlideOut, ["closeDialogBox"] = SlideOut,
        ["TurnOff"] = SlideOut, ["Hide"] = SlideOut, ["bulge"] = Bulge, ["CostBalanceBluge"] = Bulge,
        ["CostPerRaceBluge"] = Bulge, ["ResearchPointsNaimation"] = Bulge, ["Upgrade"] = Bulge, ["OnSelected"] = Bulge,
        ["Bar Full Animation"] = Bulge, ["Highlight"] = Pulse, ["ChargeRate1"] = Pulse, ["Idle"] = Hold,
        ["Default"] = Hold, ["Off"] = Hold, ["Disabled"] = Hold, ["OnToggleOn"] = Hold, ["OnToggleOff"] = Hold,
        ["Hybrid"] = Hold, ["Power"] = Hold, ["SingleSeater"] = Hold, ["GT"] = Hold, ["Endurance"] = Hold,
        ["Concept"] = Hold,
    };
}

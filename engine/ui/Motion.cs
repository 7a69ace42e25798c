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
        const float over = 0.98f;
        var u = t - 1;
        return 1 + u * u * ((over + 1) * u + over);
    }
}

/// <summary>An animation: its length, and a function that sets the look of a node for a progress from 0 to 1.</summary>
public sealed class Motion(float seconds, Action<Node, float> pose, bool loops = false)
{
    public float Seconds { get; } = seconds;
    public Action<Node, float> Pose { get; } = pose;
    public bool Loops { get; } = loops;

    /// <summary>Creates an animation with its length in logic frames of 1/30 s.</summary>
    public static Motion Frames(int frames, Func<float, float> ease, Action<Node, float> pose) =>
        new(frames / 30f, (node, t) => pose(node, ease(t)));
}

/// <summary>Animations that all nodes can use. An animator plays them if it has no state of its own with the requested name.</summary>
public static class Motions
{
    public static readonly Motion Hold = new(0, static (_, _) => { });

    public static readonly Motion Enter = Motion.Frames(7, Ease.OutCubic, static (node, t) =>
    {
        node.Rect.Fade = t;
        node.Rect.Shift = new(0, -16 * (1 - t));
    });

    public static readonly Motion Leave = Motion.Frames(4, Ease.InQuad, static (node, t) =>
    {
        node.Rect.Fade = 1 - t;
        node.Rect.Shift = new(0, -16 * t);
    });

    /// <summary>Fades a dialog in while it grows a little.</summary>
    public static readonly Motion EnterGrowing = Motion.Frames(7, Ease.OutCubic, static (node, t) =>
    {
        node.Rect.Fade = t;
        node.Rect.Shift = new(0, -16 * (1 - t));
        node.Rect.Scale = new(0.96f + 0.04f * t);
    });

    public static readonly Motion Pop = Motion.Frames(8, Ease.OutBack, static (node, t) =>
    {
        node.Rect.Fade = Math.Min(1, t * 2);
        node.Rect.Scale = new(0.8f + 0.2f * t);
    });

    /// <summary>Enlarges a node for a moment, to draw attention to it.</summary>
    public static readonly Motion Bulge = new(8 / 30f, static (node, t) => node.Rect.Scale = new(1 + 0.08f * MathF.Sin(t * MathF.PI)));

    public static readonly Motion Pulse = new(1, static (node, t) =>
        node.Rect.Fade = 0.775f + 0.225f * MathF.Cos(t * MathF.Tau), loops: true);

    public static readonly Dictionary<string, Motion> Named = new(StringComparer.Ordinal)
    {
        ["Reveal"] = Enter, ["Show"] = Enter, ["Play"] = Enter, ["Enter"] = Enter, ["TurnOn"] = Enter, ["LiveryReveal"] = Enter,
        ["OnActivated"] = Enter, ["Active"] = Hold, ["ToAhead"] = Enter, ["ToBehind"] = Enter,
        ["Exit"] = Leave, ["Close"] = Leave, ["closeDialogBox"] = Leave, ["TurnOff"] = Leave, ["Hide"] = Leave,
        ["bulge"] = Bulge, ["CostBalanceBluge"] = Bulge, ["CostPerRaceBluge"] = Bulge, ["ResearchPointsNaimation"] = Bulge,
        ["Upgrade"] = Bulge, ["OnSelected"] = Bulge, ["Bar Full Animation"] = Bulge,
        ["Highlight"] = Pulse, ["ChargeRate1"] = Pulse,
        ["Idle"] = Hold, ["Default"] = Hold, ["Off"] = Hold, ["Disabled"] = Hold, ["OnToggleOn"] = Hold, ["OnToggleOff"] = Hold,
        ["Hybrid"] = Hold, ["Power"] = Hold, ["SingleSeater"] = Hold, ["GT"] = Hold, ["Endurance"] = Hold, ["Concept"] = Hold,
    };
}

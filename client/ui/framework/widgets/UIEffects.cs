using System.Numerics;
using SkiaSharp;

/// <summary>What an effect on a picture is drawn from: its shader's name and values.</summary>
public sealed class UIMaterial(string shader) : MaterialValues
{
    public string Shader { get; } = shader;
    public string Name { get; init; } = "";
}

/// <summary>Lies over a picture and draws the effect of its material.</summary>
public sealed class EffectLook : Graphic
{
    public EffectLook() => CatchesTouches = false;

    public UIMaterial? Material { get; set { if (field != value) { field = value; Repaint(); } } }

    /// <summary>The overlay of a picture, made when it is first asked for.</summary>
    public static EffectLook On(Node picture)
    {
        var node = picture.Children.FirstOrDefault(child => child.Name == "Effect") ?? new Node("Effect", picture);
        node.Rect.Fill();
        return node.GetOrAdd<EffectLook>();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Material is not { } values) return;
        var time = (float)(Clock.Time % 3600);
        canvas.ClipRect(rect);
        switch (values.Shader)
        {
            case "UI/Flag":
                for (var i = -1; i < 4; i++)
                {
                    var x = rect.Left + rect.Width * ((i + time * .35f % 1) / 3);
                    var fold = new SKRect(x, rect.Top, x + rect.Width / 3, rect.Bottom);
                    canvas.Fill(fold, Shapes.Across(fold, [SKColors.White.Alpha(0), SKColors.White.Alpha(.16f), SKColors.Black.Alpha(.16f), SKColors.Black.Alpha(0)]));
                }
                break;
            case "UI/Glow":
                var light = .22f + .12f * MathF.Sin(time * 3);
                canvas.Fill(rect, SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), Math.Min(rect.Width, rect.Height) * .5f,
                    [Theme.SunCore.Alpha(light), Theme.SunCore.Alpha(0)], null, SKShaderTileMode.Clamp));
                break;
            case "UI/Pulse": Pulse(canvas, rect, values); break;
            case "UI/Holographic":
                // The sheen depends on where on the screen the card stands, so it runs while the card moves.
                var at = values.GetVector("_CardScaleOffset");
                var shift = (at.X + at.Y) / 600 % 1 * rect.Width;
                using (var paint = new SKPaint { BlendMode = SKBlendMode.Screen })
                {
                    paint.Shader = SKShader.CreateLinearGradient(new(rect.Left - shift, rect.Top), new(rect.Right - shift, rect.Bottom),
                        [Theme.Qualities[3].Light.Alpha(.18f), Theme.Qualities[1].Light.Alpha(.05f), Theme.SunCore.Alpha(.2f), Theme.Qualities[4].Light.Alpha(.05f)], null, SKShaderTileMode.Mirror);
                    canvas.DrawRect(rect, paint);
                }
                break;
            case "UI/Greyscale":
                using (var grey = new SKPaint { BlendMode = SKBlendMode.Saturation, Color = SKColors.Gray.Alpha(values.GetFloat("_SliderValue")) }) canvas.DrawRect(rect, grey);
                break;
            case "UI/Digit":
                Lettering.Centre(canvas, $"{(int)values.GetFloat("_FrameNumber")}", rect.MidX, rect.MidY, 900, rect.Height, Colour(values));
                break;
            case "UI/Separator": Lettering.Centre(canvas, ":", rect.MidX, rect.MidY, 900, rect.Height, Colour(values)); break;
        }
    }

    private static SKColor Colour(UIMaterial values) => values.GetVector("_Color") is { W: > 0 } c
        ? new((byte)(MathF.Sqrt(c.X) * 255), (byte)(MathF.Sqrt(c.Y) * 255), (byte)(MathF.Sqrt(c.Z) * 255), (byte)(c.W * 255)) : Theme.Bone;

    private static void Pulse(SKCanvas canvas, SKRect rect, UIMaterial values)
    {
        var length = values.GetFloat("_AnimationLength");
        var front = length <= 0 ? 0 : values.GetFloat("_PulseTime") / length;
        var tail = Math.Max(.01f, values.GetFloat("_TailLength"));
        SKColor[] colours = [SKColors.White.Alpha(0), SKColors.White.Alpha(.45f), SKColors.White.Alpha(0)];
        float[] at = [Math.Max(0, front - tail), front, Math.Min(1, front + .02f)];
        using var shader = (int)values.GetFloat("_Direction") switch
        {
            1 => SKShader.CreateLinearGradient(new(0, rect.Top), new(0, rect.Bottom), colours, at, SKShaderTileMode.Clamp),
            2 => SKShader.CreateLinearGradient(new(rect.Left, 0), new(rect.Right, 0), colours, at, SKShaderTileMode.Clamp),
            _ => SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), Math.Max(rect.Width, rect.Height) * .71f, colours, at, SKShaderTileMode.Clamp),
        };
        canvas.Fill(rect, shader);
    }
}

/// <summary>Waves, glows or pulses over a picture.</summary>
public class UIEffects : Component
{
    public enum EffectType { None, Flag, Glow, Pulse }
    public enum PulseDirection { Radial, Vertical, Horizontal }

    private static readonly string[] Shaders = ["", "UI/Flag", "UI/Glow", "UI/Pulse"];

    public UIMaterial? mCurrentMaterial;
    public Func<float, float>? pulseTimeCurve;
    public float pulseLifeTime, pulseTailLength = .2f, timeScale = 1;
    public PulseDirection pulseDirection;
    public EffectType selectedEffect;
    public Graphic? mImage;
    private float mEffectTime;

    public UIMaterial? currentMaterial => mCurrentMaterial;

    protected override void OnCreate()
    {
        SetupMaterial();
        pulseTimeCurve ??= static _ => 0;
    }

    public void SetupMaterial()
    {
        mImage ??= Get<Graphic>();
        if (mCurrentMaterial != null) EffectLook.On(Node).Material = mCurrentMaterial;
        ApplyEffect(selectedEffect, true);
    }

    public void ApplyEffect(EffectType effect, bool force = false)
    {
        if (effect == selectedEffect && !force) return;
        selectedEffect = effect;
        if (effect == EffectType.None || mCurrentMaterial?.Shader == Shaders[(int)effect]) return;
        mCurrentMaterial = new UIMaterial(Shaders[(int)effect]);
        if (effect == EffectType.Pulse)
        {
            mCurrentMaterial.Set("_Direction", (float)pulseDirection);
            mCurrentMaterial.Set("_TailLength", pulseTailLength);
            mCurrentMaterial.Set("_TimeScale", timeScale);
        }
        EffectLook.On(Node).Material = mCurrentMaterial;
    }

    protected override void OnFrame()
    {
        if (mCurrentMaterial == null || selectedEffect == EffectType.None) return;
        if (selectedEffect == EffectType.Pulse)
        {
            mEffectTime += Clock.Delta * (pulseTimeCurve != null && pulseLifeTime > 0 ? pulseTimeCurve(mEffectTime / pulseLifeTime) : 1);
            if (mEffectTime >= pulseLifeTime) mEffectTime = 0;
            mCurrentMaterial.Set("_PulseTime", mEffectTime);
            mCurrentMaterial.Set("_AnimationLength", pulseLifeTime);
        }
        EffectLook.On(Node).Repaint();
    }
}

/// <summary>The shine of rare cards.</summary>
public class CardVisualEffects : Component
{
    public enum EffectMaterialType { None, Holographic, Count }

    public UIMaterial?[] effectMaterials = [null, new UIMaterial("UI/Holographic")];
    public Graphic[] holographicElements = [];
    private readonly Vector2[] _corners = new Vector2[4];

    public EffectMaterialType Effect { get; private set; }

    protected override void OnBegin() => SetEffect(EffectMaterialType.Holographic);

    public void SetEffect(EffectMaterialType effect)
    {
        Effect = effect;
        if (effect != EffectMaterialType.Holographic || effectMaterials.Length <= (int)effect) return;
        foreach (var element in holographicElements) EffectLook.On(element.Node).Material = effectMaterials[(int)effect];
    }

    protected override void OnFrame()
    {
        if (effectMaterials.ElementAtOrDefault((int)Effect) is not { } material) return;
        Node.Rect.GetCorners(_corners);
        var (low, high) = (Vector2.Min(_corners[0], _corners[2]), Vector2.Max(_corners[0], _corners[2]));
        var place = new Vector4(low, high.X - low.X, high.Y - low.Y);
        if (material.GetVector("_CardScaleOffset") == place) return;
        material.Set("_CardScaleOffset", place);
        foreach (var element in holographicElements) EffectLook.On(element.Node).Repaint();
    }
}

/// <summary>Takes the colour out of a locked thing, and of what stands on it.</summary>
public class GreyscaleElement : Component
{
    public float value = 1;
    public bool affectChildren;
    private readonly UIMaterial _material = new("UI/Greyscale");
    private float _written = float.NaN;
    private bool? _children;

    protected override void OnCreate() => EffectLook.On(Node).Material = _material;

    protected override void OnFrame()
    {
        var look = EffectLook.On(Node);
        if (_written != value)
        {
            _written = value;
            _material.Set("_SliderValue", value);
            look.Repaint();
        }
        if (_children == affectChildren) return;
        _children = affectChildren;
        if (affectChildren) look.Node.MoveToFront();
        else look.Node.MoveToBack();
    }
}

/// <summary>Seconds and hundredths until a crate opens.</summary>
public class CrateTimerEffect : UIElement
{
    public UIMaterial[] digitMaterials = [new("UI/Digit"), new("UI/Digit"), new("UI/Digit"), new("UI/Digit")];
    public UIMaterial seperatorMaterial = new("UI/Separator");
    public SKColor fontColor = Theme.Bone;
    public bool isRunning;
    private double mTimer;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        for (var i = 0; i < 5; i++)
        {
            row.Put<EffectLook>("Digit", out var look).Size(i == 2 ? 12 : 24, 40);
            look.Material = i == 2 ? seperatorMaterial : digitMaterials[i < 2 ? i : i - 1];
        }
    }, 2).Fill();

    protected override void OnBegin() => StartTimer(10);

    public void StartTimer(float seconds) => (isRunning, mTimer) = (true, Clock.Time + seconds);

    public void Clear()
    {
        isRunning = false;
        Show(0);
    }

    protected override void OnFrame()
    {
        if (!isRunning) return;
        var left = (float)(mTimer - Clock.Time);
        if (left < 0) Clear();
        else Show(left);
    }

    public void Show(float time)
    {
        var tens = MathF.Floor(time / 10);
        float[] digits = [tens, MathF.Floor(time - tens * 10), MathF.Floor(time % 1 * 10), MathF.Floor(time % .1f * 100)];
        for (var i = 0; i < digitMaterials.Length; i++)
        {
            // The strip of figures has no 9 before the last place.
            if (digitMaterials.Length > 2 && i < 4) digitMaterials[i].Set("_FrameNumber", i < 3 && digits[i] == 9 ? 0 : digits[i]);
            digitMaterials[i].Set("_Color", fontColor);
        }
        seperatorMaterial.Set("_Color", fontColor);
        foreach (var look in Node.Below<EffectLook>()) look.Repaint();
    }
}

/// <summary>Sways between two angles; things at different places sway out of step.</summary>
public class CardTilt : Component
{
    public bool runInEditor, offsetTilt;
    public Vector3 start, end;
    public float speed = 1;

    protected override void OnFrame()
    {
        var phase = offsetTilt ? Node.Rect.ScreenPosition.Length() / 100 : 0;
        var angles = Vector3.Lerp(start, end, Math.Clamp((MathF.Sin(phase + (float)Clock.Time * speed) + 1) * .5f, 0, 1));
        Node.Transform.LocalEulerAngles = angles;

        // On the flat interface a turned card looks narrower.
        Node.Rect.Rotation = angles.Z;
        Node.Rect.Scale = new(MathF.Cos(angles.Y * MathF.PI / 180), MathF.Cos(angles.X * MathF.PI / 180));
    }
}

/// <summary>Gives a picture a glow of its own.</summary>
public class ApplyGlow : Component
{
    public Graphic? image;
    private UIMaterial? _glow;

    protected override void OnBegin()
    {
        image ??= Get<Graphic>();
        if (image != null) EffectLook.On(image.Node).Material = _glow ??= new UIMaterial("UI/Glow") { Name = "Glow Instance" };
    }
}

/// <summary>Paints all corners of a shape in one colour.</summary>
public class SetVertexColour : Component
{
    public Vector4 MeshColour = Vector4.One;

    protected override void OnBegin()
    {
        if (Get<MeshRenderer>()?.Mesh is not { } mesh) return;
        var vertices = mesh.Vertices.ToArray();
        var bytes = Vector4.Clamp(MeshColour, Vector4.Zero, Vector4.One) * 255;
        var colour = (uint)bytes.X | (uint)bytes.Y << 8 | (uint)bytes.Z << 16 | (uint)bytes.W << 24;
        foreach (ref var vertex in vertices.AsSpan()) vertex.Color = colour;
        mesh.Update(vertices);
    }
}

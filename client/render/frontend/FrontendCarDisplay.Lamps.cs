using System.Numerics;
using SkiaSharp;

/// <summary>
/// This part of the studio lights the car: with three lamps above it, and with reflections of large lamps in its paint.
/// </summary>
public sealed partial class FrontendCarDisplay
{
    private static readonly (Vector3 At, Vector3 Colour, float Strength)[] StudioLamps =
    [
        (new(3.6f, 5.2f, -3.2f), new(1, .95f, .86f), 1.1f), (new(-4.6f, 3.4f, 2.4f), new(.62f, .78f, 1), .8f),
        (new(0, 4.2f, 6.4f), new(1, .72f, .5f), .7f)
    ];

    private CVNLocallyLitObject _litCar = null!;
    private Node _studioLampsNode = null!;
    private string? _bodyTypeAtLightingSetup;

    private void CreateStudioLamps()
    {
        _studioLampsNode = new Node("Lamps", customizedCar.Node);
        foreach (var (position, colour, strength) in StudioLamps)
        {
            var node = new Node("Lamp", _studioLampsNode);
            node.Transform.LocalPosition = position;
            node.Transform.LookAt(Vector3.Zero);
            var lamp = node.Add<Light>();
            lamp.IsOnlyForAssignedObjects = true;
            lamp.Color = colour;
            lamp.Range = 14;
            node.Add<SpotlightFix>().intensity = strength;
            node.Add<CVNLight>();
        }
        _litCar = customizedCar.Node.Add<CVNLocallyLitObject>();
        Node.Add<CVNLightmanager>().environmentLighting = new()
            { Radiance = World.Current.HasWindow ? PaintStudioLampReflections() : null };

        // There is no sun in the studio, so use the first lamp as the sun. The floor then reflects this lamp.
        Node.Add<SimpleEnvironmentManager>().sunlight = _studioLampsNode.Children[0].Get<Light>();
    }

    /// <summary>
    /// Paints the reflections of soft boxes, the large lamps of a photo studio: long ones above the car,
    /// narrow ones at its sides. The texture covers all directions from straight up to straight down.
    /// </summary>
    private static Texture PaintStudioLampReflections() => Texture.CreateByDrawing(512, 256, static canvas =>
    {
        canvas.Clear(SKColors.Black);

        // Draw the lamps' reflections as wide strips that fade upward. Their sharp lower edge makes the paint look wet.
        foreach (var (from, to) in new[] { (26f, 128f), (140f, 226f), (282f, 372f), (384f, 480f) })
        {
            var reflectionStrip = new SKRect(from, 46, to, 117);
            using var shader = SKShader.CreateLinearGradient(new(0, reflectionStrip.Top),
                new(0, reflectionStrip.Bottom), [new(0, 0, 0), new(132, 138, 150)], SKShaderTileMode.Clamp);
            using var reflectionPaint = new SKPaint { IsAntialias = true, Shader = shader };
            canvas.DrawRect(reflectionStrip, reflectionPaint);
        }
        using var light = new SKPaint
            { IsAntialias = true, MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 3) };
        foreach (var (x, y, width, height, brightness) in new[]
            {
                (40f, 34f, 176f, 13f, 235), (296, 34, 176, 13, 235),
                (88, 62, 80, 6, 150), (344, 62, 80, 6, 150), (0, 84, 18, 26, 120), (494, 84, 18, 26, 120),
                (244, 84, 24, 26, 120)
            })
        {
            light.Color = new SKColor((byte)brightness, (byte)brightness, (byte)brightness);
            canvas.DrawRoundRect(x, y, width, height, 4, 4, light);
        }
    });

    /// <summary>Switches the lamps on while the car is shown live; pictures on cards have their own light.</summary>
    private void UpdateStudioLamps()
    {
        var on = mIsSceneShown && mSelectedBackground != BackgroundType.Hidden;
        if (_studioLampsNode.IsSelfActive != on) _studioLampsNode.SetActive(on);
        _litCar.Enabled = on;
        if (!on || customizedCar.body == _bodyTypeAtLightingSetup) return;
        _bodyTypeAtLightingSetup = customizedCar.body;
        _litCar.Setup();
    }
}

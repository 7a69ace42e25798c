using System.Numerics;
using SkiaSharp;

/// <summary>
/// Builds the mesh of a car, whose nose points to -z. Parts that
/// the livery paints get positions in the livery's texture.
/// </summary>
internal sealed partial class CarMeshBuilder(int level)
{
    public readonly MeshBuilder Builder = new();
    public readonly int LevelOfDetail = level;
    private bool _isCurrentPartLiveryPainted = true;
    private int _liveryColourIndex = -1;

    private static readonly SKColor CarbonColour = new(24, 25, 30, 0);

    public CarMeshBuilder UseLiveryPaint(float gloss = 0.86f)
    {
        _isCurrentPartLiveryPainted = true;
        _liveryColourIndex = -1;
        Builder.Color = SKColors.White;
        Builder.Surface = SurfaceKind.Plain;
        Builder.Gloss = gloss;
        return this;
    }

    /// <summary>Paints the parts that are added next in one of the livery's plain colours.</summary>
    public CarMeshBuilder Colour(int liveryColourIndex, float gloss = 0.8f)
    {
        UseLiveryPaint(gloss);
        _liveryColourIndex = liveryColourIndex;
        return this;
    }

    public CarMeshBuilder UseFixedColour(SKColor colour, SurfaceKind kind = SurfaceKind.Plain, float gloss = 0.5f)
    {
        _isCurrentPartLiveryPainted = false;
        _liveryColourIndex = -1;
        Builder.Color = colour.WithAlpha(0);
        Builder.Surface = kind;
        Builder.Gloss = gloss;
        return this;
    }

    public CarMeshBuilder UseCarbon() => UseFixedColour(CarbonColour, gloss: 0.34f);
    public CarMeshBuilder UseGlass() => UseFixedColour(new(16, 19, 26), SurfaceKind.Glass, 0.97f);
    public CarMeshBuilder UseMetal() => UseFixedColour(new(176, 180, 188), SurfaceKind.Metal, 0.8f);
    public CarMeshBuilder UseLampLight(SKColor colour) => UseFixedColour(colour, SurfaceKind.Lamp);

    private int Point(Vector3 position, float side = 0)
    {
        var uv = !_isCurrentPartLiveryPainted ? default
            : _liveryColourIndex >= 0 ? LiveryTexturePainter.GetSolidColourPosition(_liveryColourIndex)
            : LiveryTexturePainter.GetTextureCoordinates(position, side);
        return Builder.Point(position, uv);
    }

    /// <summary>
    /// Finishes the mesh. Mirrors the car, so that its nose points to +z instead
    /// of -z, and darkens corners, because little light reaches them.
    /// </summary>
    public Mesh Build(string name)
    {
        var mirroredCarBuilder = new MeshBuilder();
        mirroredCarBuilder.Add(Builder, Matrix4x4.CreateScale(1, 1, -1));
        mirroredCarBuilder.SmoothShading(42);
        mirroredCarBuilder.BakeAmbientOcclusion(rayCount: LevelOfDetail == 0 ? 40 : 24);
        return mirroredCarBuilder.Build(name);
    }
}

using SkiaSharp;

/// <summary>The area of an image in an atlas, as shares of the atlas's size from 0 to 1.</summary>
public readonly record struct AtlasRect(double width, double height, double x, double y)
{
    public (double U, double V) TransformUV(double u, double v) => (x + width * u, y + height * v);
}

/// <summary>An image that is to be packed into the atlas.</summary>
public sealed class PackableRectangle(double width, double height, int index)
{
    public double width { get; } = width;
    public double height { get; } = height;
    public int index { get; } = index;
    public double area => width * height;
    public AtlasRect atlasRect { get; internal set; }
}

/// <summary>
/// Packs several images into one atlas. Each node is a free area, which is split in two until an image fits exactly.
/// </summary>
public sealed class BiTexturePackerNode(AtlasRect rect)
{
    public BiTexturePackerNode[] children { get; private set; } = [];
    public AtlasRect rect { get; } = rect;

    /// <summary>The index of the image in this area; -1 if there is none.</summary>
    public int imageIndex { get; private set; } = -1;
    public bool isLeaf => children.Length == 0;

    public static BiTexturePackerNode CreateTextureNode(double width, double height) => new(new(width, height, 0, 0));

    /// <returns>The node that holds the image; null if it doesn't fit.</returns>
    public BiTexturePackerNode? Insert(PackableRectangle uvRect)
    {
        if (!isLeaf) return children[0].Insert(uvRect) ?? children[1].Insert(uvRect);
        var remainingWidth = rect.width - uvRect.width;
        var remainingHeight = rect.height - uvRect.height;
        if (imageIndex != -1 || remainingWidth < 0 || remainingHeight < 0) return null;
        if (remainingWidth == 0 && remainingHeight == 0)
        {
            imageIndex = uvRect.index;
            uvRect.atlasRect = rect;
            return this;
        }
        children = remainingWidth > remainingHeight
            ?
            [
                new(rect with { width = uvRect.width }),
                new(rect with { x = rect.x + uvRect.width, width = remainingWidth })
            ]
            :
            [
                new(rect with { height = uvRect.height }),
                new(rect with { y = rect.y + uvRect.height, height = remainingHeight })
            ];
        return children[0].Insert(uvRect);
    }
}

/// <summary>Shows a hundred rectangles of random sizes packed into one area, with dark lines between them.</summary>
public sealed class TexturePackerTest : Graphic
{
    private readonly List<PackableRectangle> _packedRectangles = [];

    protected override void OnCreate()
    {
        var root = BiTexturePackerNode.CreateTextureNode(1, 1);
        var rectangles = Enumerable.Range(0, 100).Select(i =>
            new PackableRectangle(RandomUtility.GetRandom01() * .25, RandomUtility.GetRandom01() * .25, i));
        _packedRectangles.AddRange(rectangles.OrderByDescending(picture => picture.area)
            .Where(picture => root.Insert(picture) != null));
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        canvas.Fill(rect, Theme.NeutralBackgroundColour);
        foreach (var (width, height, x, y) in _packedRectangles.Select(picture => picture.atlasRect))
            canvas.Fill(ShapeUtility.At(rect.Left + (float)x * rect.Width, rect.Top + (float)y * rect.Height,
                (float)width * rect.Width - 1, (float)height * rect.Height - 1), Theme.Bad);
    }
}

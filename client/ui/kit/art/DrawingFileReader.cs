using System.Globalization;
using SkiaSharp;

/// <summary>Reads the drawing recipes in <c>content/ui</c>. Each line has a name and the shapes to draw.</summary>
public static class DrawingFileReader
{
    public static Dictionary<string, string> Read(string file, int wordsPerDrawingName = 1)
    {
        var shapesByDrawingName = new Dictionary<string, string>();
        foreach (var line in File.ReadLines(ContentFolder.Path("ui", file)))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var end = -1;
            for (var wordIndex = 0; wordIndex < wordsPerDrawingName; wordIndex++) end = line.IndexOf(' ', end + 1);
            shapesByDrawingName.Add(line[..end], line[(end + 1)..]);
        }
        return shapesByDrawingName;
    }

    public static float Number(string word) => float.Parse(word, CultureInfo.InvariantCulture);

    public static SKPath Path(string data)
    {
        var path = SKPath.ParseSvgPathData(data) ?? throw new FormatException($"No path: {data}");
        path.FillType = SKPathFillType.EvenOdd;
        return path;
    }
}

/// <summary>Draws the icons of the interface, which have one colour and a grid of 24 by 24.</summary>
public static class IconArt
{
    private static readonly Lazy<Dictionary<string, SKPath>> Icons = new(() =>
        DrawingFileReader.Read("icons.txt").ToDictionary(r => r.Key, r => DrawingFileReader.Path(r.Value)));

    public static IEnumerable<string> IconNames => Icons.Value.Keys;

    public static bool HasIcon(string name) => Icons.Value.ContainsKey(name);

    /// <summary>
    /// Draws an icon in the middle of a box, as large as fits. If
    /// there is no icon with this name, draws a small hollow square.
    /// </summary>
    public static void Draw(SKCanvas canvas, string name, SKRect box, SKColor colour)
    {
        var size = Math.Min(box.Width, box.Height);
        if (!Icons.Value.TryGetValue(name, out var path))
        {
            canvas.Outline(ShapeUtility.At(box.MidX - size / 2, box.MidY - size / 2, size, size), colour, 1.5f, 2);
            return;
        }
        canvas.Save();
        canvas.Translate(box.MidX - size / 2, box.MidY - size / 2);
        canvas.Scale(size / 24);
        canvas.Fill(path, colour);
        canvas.Restore();
    }
}

using SkiaSharp;

namespace Engine;

/// <summary>
/// Loads the game's files by name: resources by path, assets by bundle and name, sprites by atlas.
/// Names are looked up in a table of the existing files and never joined into paths. A missing file
/// is logged once: a missing sprite is replaced by a visible placeholder, anything else is null.
/// </summary>
public static class Content
{
    private static ContentLoader Loader => World.Current.Content;

    /// <summary>A packaged resource: text, bytes, a picture or a sprite.</summary>
    public static T? LoadResource<T>(string path) where T : class =>
        Loader.Find<T>($"resources/{path}", shouldWarn: true);

    public static bool HasResource(string path) => Loader.HasFile($"resources/{path}");

    public static T? Asset<T>(string name, string bundle) where T : class =>
        Loader.Find<T>($"bundles/{bundle}/{name}", shouldWarn: true);

    /// <summary>A sprite of an atlas. Never null: a missing one is shown as a crossed-out red box.</summary>
    public static Sprite Sprite(string atlas, string name) => Loader.Sprite(atlas, name);

    public static bool HasSprite(string atlas, string name) => Loader.FindSprite(atlas, name) != null;

    /// <summary>
    /// Adds an atlas whose sprites are drawn by code. The function makes a
    /// sprite from its name, or returns null if it doesn't know the name.
    /// </summary>
    public static void AddSprites(string atlas, Func<string, Sprite?> createSprite) =>
        Loader.SpriteFactories[atlas] = createSprite;

    /// <summary>
    /// The function that finds the sprite for a "sprite" tag in a label's text, by the sprite's name.
    /// </summary>
    public static Func<string, Sprite?>? InlineTextSpriteFinder
    {
        get => Loader.InlineTextSpriteFinder;
        set => Loader.InlineTextSpriteFinder = value;
    }

    internal static Sprite GetInlineTextSprite(string name) => Loader.GetInlineTextSprite(name);

    /// <summary>
    /// Forgets the loaded files whose names start with this prefix,
    /// so that their memory is freed once nothing uses them.
    /// </summary>
    public static void Unload(string prefix = "") => Loader.Unload(prefix);
}

internal sealed class ContentLoader
{
    private readonly Dictionary<string, string> _filePaths = new(StringComparer.Ordinal);
    private readonly Dictionary<(string Name, Type Type), object> _loadedFiles = [];
    private readonly Dictionary<string, Sprite> _inlineTextSprites = [];

    public readonly Dictionary<(string Atlas, string Name), Sprite> CachedSprites = [];
    public readonly Dictionary<string, Func<string, Sprite?>> SpriteFactories = new(StringComparer.Ordinal);
    public Func<string, Sprite?>? InlineTextSpriteFinder;

    public ContentLoader(string? root)
    {
        if (root == null) return;
        foreach (var topFolder in new[] { "resources", "bundles" })
        {
            var folder = Path.Combine(root, topFolder);
            if (!Directory.Exists(folder)) continue;
            foreach (var file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories))
            {
                var name = Path.GetRelativePath(root, file).Replace('\\', '/');
                _filePaths[name] = file;
                _filePaths.TryAdd(name[..^Path.GetExtension(name).Length], file);
            }
        }
    }

    public bool HasFile(string name) => _filePaths.ContainsKey(name);

    public T? Find<T>(string name, bool shouldWarn) where T : class
    {
        if (_loadedFiles.TryGetValue((name, typeof(T)), out var cachedFile)) return (T)cachedFile;
        object? loadedFile = null;
        if (_filePaths.TryGetValue(name, out var file)) loadedFile = Load(typeof(T), file);
        if (loadedFile is T result)
        {
            _loadedFiles[(name, typeof(T))] = result;
            return result;
        }
        if (shouldWarn) Log.WarningOnce($"There is no {typeof(T).Name} {name}.");
        return null;
    }

    private static object? Load(Type type, string file)
    {
        if (type == typeof(string)) return File.ReadAllText(file);
        if (type == typeof(byte[])) return File.ReadAllBytes(file);
        if (type == typeof(SKImage)) return SKImage.FromEncodedData(file);
        if (type == typeof(Sprite))
            return SKImage.FromEncodedData(file) is { } picture ? new ImageSprite(picture) : null;
        return null;
    }

    public Sprite? FindSprite(string atlas, string name)
    {
        if (CachedSprites.TryGetValue((atlas, name), out var cachedSprite)) return cachedSprite;
        var createdSprite = SpriteFactories.GetValueOrDefault(atlas)?.Invoke(name)
            ?? Find<Sprite>($"resources/Atlases/{atlas}/{name}", shouldWarn: false);
        if (createdSprite != null) CachedSprites[(atlas, name)] = createdSprite;
        return createdSprite;
    }

    public Sprite Sprite(string atlas, string name)
    {
        if (FindSprite(atlas, name) is { } existingSprite) return existingSprite;
        Log.WarningOnce($"There is no sprite {name} in {atlas}.");
        return CachedSprites[(atlas, name)] = MissingSprite;
    }

    public Sprite GetInlineTextSprite(string name)
    {
        if (_inlineTextSprites.TryGetValue(name, out var cachedSprite)) return cachedSprite;
        var createdSprite = InlineTextSpriteFinder?.Invoke(name);
        if (createdSprite == null) Log.WarningOnce($"There is no inline sprite {name}.");
        return _inlineTextSprites[name] = createdSprite ?? MissingSprite;
    }

    public void Unload(string prefix)
    {
        foreach (var key in _loadedFiles.Keys.Where(key => key.Name.StartsWith(prefix, StringComparison.Ordinal))
            .ToList())
            _loadedFiles.Remove(key);
    }

    private static readonly Sprite MissingSprite = new DrawnSprite(32, 32, static (canvas, rect, _) =>
    {
        using var paint = new SKPaint { IsAntialias = true, Color = new(0xFFF45353) };
        canvas.DrawRect(rect, paint);
        paint.Color = new(0xFF11131E);
        paint.StrokeWidth = Math.Max(1, rect.Width / 8);
        canvas.DrawLine(rect.Left, rect.Top, rect.Right, rect.Bottom, paint);
        canvas.DrawLine(rect.Right, rect.Top, rect.Left, rect.Bottom, paint);
    });
}

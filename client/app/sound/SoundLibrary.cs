/// <summary>
/// The rendered sounds by name. They are created from recipes when
/// the game is first started; until a sound is ready, it is silent.
/// </summary>
public sealed class SoundLibrary
{
    /// <summary>
    /// The pieces of music. The second one is played first when the game starts, the others in random order.
    /// </summary>
    public static readonly string[] Music =
    [
        "sodium-lamps", "last-light", "long-way-round", "sodium-lamps-quiet", "last-light-quiet", "long-way-round-quiet"
    ];

    private readonly Dictionary<string, SoundRecipe> _recipes =
        SoundRecipe.Read(ContentFolder.Path("sounds", "sounds.txt")).ToDictionary(recipe => recipe.Name);
    private readonly Dictionary<string, SoundClip> _clips = [];
    private IReadOnlyDictionary<string, EngineSound>? _engineSounds;

    /// <summary>
    /// The folder of the rendered sounds: in the build's output
    /// folder, or the one in the environment variable UNDERCUT_SOUNDS.
    /// </summary>
    public string Folder { get; init; } =
        Environment.GetEnvironmentVariable("UNDERCUT_SOUNDS")
        ?? Path.Combine(ContentFolder.Root, "..", "artifacts", "sounds");

    /// <summary>
    /// The class of the race's cars: <c>gp</c>, <c>endurance</c>,
    /// <c>electric</c>, <c>gt</c>, <c>concept</c>, <c>stock</c> or <c>retro</c>.
    /// </summary>
    public string CarClass { get; set; } = "gp";

    public EngineSound Engine =>
        (_engineSounds ??= EngineSound.Read(ContentFolder.Path("sounds", "engines.txt"))).GetValueOrDefault(CarClass,
            _engineSounds["gp"]);

    public SoundRecipe? GetRecipe(string name) => _recipes.GetValueOrDefault(name);

    public IEnumerable<string> SoundNames => _recipes.Keys.Append("music");

    public int GetVariantCount(string name) => name == "music" ? Music.Length : GetRecipe(name)?.VariantCount ?? 0;

    public SoundClip? GetClip(string name, int variantIndex)
    {
        if (name == "music") return Open(Music[variantIndex]);
        if (GetRecipe(name) is not { } soundRecipe) return null;
        var carClass = SoundFileRenderer.GetCarClasses(name).Contains(CarClass) ? CarClass : "gp";
        return Open(SoundFileRenderer.GetFileName(soundRecipe, carClass, variantIndex));
    }

    private SoundClip? Open(string file)
    {
        if (_clips.TryGetValue(file, out var clip)) return clip;
        var path = Path.Combine(Folder, file + ".sound");
        if (!File.Exists(path)) return null;
        try
        {
            return _clips[file] = SoundClip.Open(path);
        }
        catch (Exception error) when (error is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"The sound {file} cannot be played: {error.Message}");
            return null;
        }
    }
}

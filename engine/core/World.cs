using SkiaSharp;

namespace Engine;

public sealed class WorldOptions
{
    public int Width { get; init; } = 1280;
    public int Height { get; init; } = 720;

    /// <summary>Where preferences are kept; null keeps them in memory only.</summary>
    public string? DataFolder { get; init; }

    /// <summary>The folder with "resources" and "bundles".</summary>
    public string? ContentFolder { get; init; }

    public int Seed { get; init; } = 1;
}

/// <summary>
/// Everything that belongs to one run of the game: scenes, clock, input, content, preferences, log
/// and sound. The engine's static classes use the world of the current thread, so that several can
/// run side by side. A world needs no window: frames, layout, clicks and pictures work in memory.
/// </summary>
public sealed partial class World : IDisposable
{
    [ThreadStatic] private static World? _current;

    // Worker threads inherit it, so that they can log and hand their results to the game's thread.
    private static readonly AsyncLocal<World?> Inherited = new();

    internal readonly LogSink Log = new();
    internal readonly Dispatcher Dispatcher = new();
    internal readonly FrameClock Clock = new();
    internal readonly SceneTable Scenes = new();
    internal readonly FrameLoop Loop = new();
    internal readonly ContentTable Content;
    internal readonly PreferenceStore Preferences;
    internal readonly InputState Input;
    internal readonly CanvasTable Canvases = new();
    internal readonly SoundState Sound = new();
    internal readonly Random Random;
    internal long NextId;

    public World(WorldOptions? options = null)
    {
        Options = options ?? new();
        Width = Options.Width;
        Height = Options.Height;
        Random = new Random(Options.Seed);
        _current = this;
        Inherited.Value = this;
        Content = new ContentTable(Options.ContentFolder);
        Preferences = new PreferenceStore(Options.DataFolder);
        Input = new InputState(this);
    }

    public static World Current
    {
        get => _current ?? Inherited.Value ?? throw new InvalidOperationException("No world runs on this thread.");
        set
        {
            _current = value;
            Inherited.Value = value;
        }
    }

    public static bool Exists => (_current ?? Inherited.Value) != null;

    public WorldOptions Options { get; }

    /// <summary>The picture's size in pixels.</summary>
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>No window draws this world.</summary>
    public bool Headless { get; internal set; } = true;

    /// <summary>Set by <see cref="Quit"/>; the window closes after the frame.</summary>
    public bool Quitting { get; private set; }

    /// <summary>False while the player works with another window.</summary>
    public bool IsInFront { get; internal set; } = true;

    /// <summary>Raised once when the run is about to end: by the close button, a signal, or the game itself.</summary>
    public event Action? Closing;

    /// <summary>The window was minimised or the machine slept (true), and came back (false).</summary>
    public event Action<bool>? Paused;

    private bool _paused;
    private Node? _shelf;

    /// <summary>An inactive place to build things in before they are shown.</summary>
    internal Node Shelf => _shelf.IsAlive() ? _shelf : _shelf = Scenes.Loaded[0].Add("Shelf", active: false);

    public void Resize(int width, int height)
    {
        if (width <= 0 || height <= 0 || (width == Width && height == Height)) return;
        Width = width;
        Height = height;
        Canvases.Touch();
    }

    public void Quit()
    {
        if (Quitting) return;
        Quitting = true;
        Closing?.Invoke();
    }

    /// <summary>What the game was doing, by topic, for the report of a crash on any thread.</summary>
    public SortedDictionary<string, string> CrashNotes { get; } = new(StringComparer.Ordinal);

    /// <summary>Work that a closing run still waits for, two seconds at most: each answers true when it has ended.</summary>
    public List<Func<bool>> ClosingWork { get; } = [];

    internal bool MayClose => ClosingWork.TrueForAll(static ended => ended());

    internal int QualityLevel = 1;
    internal bool DrawsInFull;
    internal readonly RenderQualityGovernor QualityGovernor = new();
    internal readonly ResolutionScaler ResolutionScaler = new();

    /// <summary>How much is stored on the graphics card.</summary>
    public readonly GpuMemoryUse GpuMemory = new();
    internal ISceneRenderer? Renderer;

    /// <summary>Whether 3D scenes are shown. If not, nothing needs to be built that is only there to be looked at.</summary>
    public bool HasWindow => Renderer != null;
    internal GRContext? Graphics;

    /// <summary>Frees pictures on the graphics card that were only needed for pages and scenes the player has left.</summary>
    internal void ForgetPictures()
    {
        Renderer?.Forget();
        Graphics?.PurgeUnlockedResources(scratchResourcesOnly: false);
    }

    internal readonly Stage Stage = new();
    internal readonly MaterialValues MaterialGlobals = new();
    internal readonly SortedSet<string> GlobalKeywords = new(StringComparer.Ordinal);

    /// <summary>Reports the beginning or the end of a pause; an end is only reported after a beginning.</summary>
    public void Pause(bool on)
    {
        if (_paused == on) return;
        _paused = on;
        Paused?.Invoke(on);
    }

    /// <summary>
    /// While <see cref="Paused"/> reports that the machine has slept: how long ago
    /// that began, because a sleep is only noticed afterwards. Otherwise zero.
    /// </summary>
    public TimeSpan Slept { get; private set; }

    public void Wake(TimeSpan slept)
    {
        if (_paused) return;
        Slept = slept;
        Pause(true);
        Slept = default;
        Pause(false);
    }

    /// <summary>Raised at the end of each logic frame, when everything is in its place.</summary>
    public event Action? FrameEnded;

    /// <summary>
    /// Called before each frame with its planned length in seconds; returns the real
    /// one. Films in which other games play along use it to keep pace with them.
    /// </summary>
    public Func<float, float>? Pace { get; set; }

    /// <summary>
    /// One logic frame: what came from outside, components, routines, animators, layout, late frame, layout
    /// of what that has moved, end of frame, and the first frame of components that have just been shown.
    /// </summary>
    public void Frame(float seconds = 1 / 30f)
    {
        Current = this;
        Clock.Advance(Pace?.Invoke(seconds) ?? seconds);
        Log.Deliver();
        Dispatcher.Drain();
        Scenes.Advance();
        Input.BeginFrame();
        Loop.Run();
        Canvases.Layout();
        Loop.EndFrame();
        Input.EndFrame();
        // Components may show others in their first frame.
        for (var round = 0; round < 4 && Loop.Introduce(); round++) Canvases.Layout();
        Sound.Advance(Math.Min(Clock.RealDelta, 1));
        Preferences.SaveSoon(Clock.RealTime);
        if (Headless) Canvases.AdvanceLooks(Clock.RealDelta);
        FrameEnded?.Invoke();
    }

    public void RunFrames(int count, float seconds = 1 / 30f)
    {
        for (var i = 0; i < count; i++)
        {
            Frame(seconds);

            // The window doesn't draw between these frames, so the transitions of controls are advanced here.
            if (!Headless) Canvases.AdvanceLooks(seconds);
        }
    }

    /// <summary>Lets frames pass until something holds.</summary>
    /// <returns>Whether it held before the frames ran out.</returns>
    public bool RunUntil(Func<bool> condition, int atMost = 900)
    {
        for (var i = 0; i < atMost; i++)
        {
            if (condition()) return true;
            Frame();
        }
        return condition();
    }

    /// <summary>Draws every canvas, in sorting order.</summary>
    public void Draw(SKCanvas canvas)
    {
        Current = this;
        Canvases.Layout();
        Canvases.Draw(this, canvas);
    }

    private const float Timeout = .5f;
    private double _heldSince = -Timeout;

    /// <summary>
    /// Whether the window goes on showing its last picture, for half a second at most, because the new page
    /// isn't complete yet. 3D scenes stand still, too: they would leave out what the new page's panels hide.
    /// </summary>
    public bool IsPictureHeld => HeldFor < Timeout;

    public double HeldFor => Clock.RealTime - _heldSince;
    public void HoldPicture() => _heldSince = Clock.RealTime;
    public void ShowPicture() => _heldSince = -Timeout;

    /// <summary>Updates a picture of the interface. It has to hold all earlier updates, because only what has changed since is drawn.</summary>
    /// <returns>Whether anything was drawn.</returns>
    internal bool Update(SKCanvas layer, Damage damage)
    {
        Current = this;
        if (IsPictureHeld && damage.HasPicture) return false;
        Canvases.Layout();
        var parts = damage.Find(this);
        foreach (var part in parts)
        {
            layer.Save();
            layer.ClipRect(part);
            layer.Clear(SKColors.Transparent);
            Canvases.Draw(this, layer, part);
            layer.Restore();
        }
        return parts.Count > 0;
    }

    /// <summary>The interface as it stands, over black.</summary>
    public SKImage Picture()
    {
        using var surface = SKSurface.Create(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        surface.Canvas.Clear(SKColors.Black);
        Draw(surface.Canvas);
        return surface.Snapshot();
    }

    public void SavePng(string path)
    {
        using var picture = Picture();
        using var data = picture.Encode(SKEncodedImageFormat.Png, 100);
        using var file = File.Create(path);
        data.SaveTo(file);
    }

    public void Dispose()
    {
        Scenes.Clear();
        Loop.EndFrame();
        Preferences.Save();
        Sound.Dispose();
        if (_current == this) _current = null;
        if (Inherited.Value == this) Inherited.Value = null;
    }
}

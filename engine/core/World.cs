using SkiaSharp;

namespace Engine;

public sealed class WorldOptions
{
    public int Width { get; init; } = 1280;
    public int Height { get; init; } = 720;

    /// <summary>The folder in which preferences are saved; null keeps them in memory only.</summary>
    public string? SaveDataFolder { get; init; }

    /// <summary>The folder with the game's files, in the subfolders "resources" and "bundles".</summary>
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

    // The world that worker threads inherit from the thread that started
    // them, so that they can log and pass results to the game's thread.
    private static readonly AsyncLocal<World?> WorldForWorkerThreads = new();

    internal readonly LogSink Log = new();
    internal readonly Dispatcher Dispatcher = new();
    internal readonly FrameClock Clock = new();
    internal readonly SceneTable Scenes = new();
    internal readonly FrameLoop Loop = new();
    internal readonly ContentLoader Content;
    internal readonly PreferenceStore Preferences;
    internal readonly InputState Input;
    internal readonly CanvasManager Canvases = new();
    internal readonly SoundOutput Sound = new();
    internal readonly Random Random;
    internal long NextComponentId;

    public World(WorldOptions? options = null)
    {
        Options = options ?? new();
        Width = Options.Width;
        Height = Options.Height;
        Random = new Random(Options.Seed);
        _current = this;
        WorldForWorkerThreads.Value = this;
        Content = new ContentLoader(Options.ContentFolder);
        Preferences = new PreferenceStore(Options.SaveDataFolder);
        Input = new InputState(this);
    }

    public static World Current
    {
        get => _current ?? WorldForWorkerThreads.Value
            ?? throw new InvalidOperationException("No world runs on this thread.");
        set
        {
            _current = value;
            WorldForWorkerThreads.Value = value;
        }
    }

    public static bool Exists => (_current ?? WorldForWorkerThreads.Value) != null;

    public WorldOptions Options { get; }

    /// <summary>The width of the window in pixels, or of the images that are drawn without one.</summary>
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>Whether this world runs without a window.</summary>
    public bool IsHeadless { get; internal set; } = true;

    /// <summary>Whether <see cref="Quit"/> was called: the window closes after this frame.</summary>
    public bool Quitting { get; private set; }

    /// <summary>Whether the game's window has the focus. False while the player uses another window.</summary>
    public bool HasWindowFocus { get; internal set; } = true;

    /// <summary>Raised once when the run is about to end: by the close button, a signal, or the game itself.</summary>
    public event Action? Closing;

    /// <summary>
    /// Raised with true when the window was minimised or the machine has slept, and with false when the game goes on.
    /// </summary>
    public event Action<bool>? Paused;

    private bool _isPaused;
    private Node? _inactiveParentForNewNodes;

    /// <summary>
    /// An inactive node below which other nodes are built, so that their callbacks don't run before everything is set.
    /// </summary>
    internal Node InactiveParentForNewNodes =>
        _inactiveParentForNewNodes.IsAlive()
            ? _inactiveParentForNewNodes
            : _inactiveParentForNewNodes = Scenes.LoadedScenes[0].Add("Shelf", active: false);

    public void Resize(int width, int height)
    {
        if (width <= 0 || height <= 0 || (width == Width && height == Height)) return;
        Width = width;
        Height = height;
        Canvases.MarkLayoutChanged();
    }

    public void Quit()
    {
        if (Quitting) return;
        Quitting = true;
        Closing?.Invoke();
    }

    /// <summary>Notes on what the game is doing, by topic. They are added to crash reports.</summary>
    public SortedDictionary<string, string> CrashReportNotes { get; } = new(StringComparer.Ordinal);

    /// <summary>
    /// Before the game closes, it waits until each of these functions returns true, for two seconds
    /// at most. Add one for work that must not be cut off, such as sending the last requests.
    /// </summary>
    public List<Func<bool>> ReadyToQuitChecks { get; } = [];

    internal bool CanClose => ReadyToQuitChecks.TrueForAll(static hasEnded => hasEnded());

    internal int QualityLevel = 1;
    internal bool IsFullDetailForced;
    internal readonly RenderQualityGovernor QualityGovernor = new();
    internal readonly ResolutionScaler ResolutionScaler = new();

    /// <summary>Counts the meshes and textures on the graphics card, and their memory.</summary>
    public readonly GpuMemoryUse GpuMemory = new();
    internal ISceneRenderer? Renderer;

    /// <summary>Whether a window shows 3D scenes. Without one, purely decorative objects needn't be built.</summary>
    public bool HasWindow => Renderer != null;
    internal GRContext? SkiaContext;

    /// <summary>Frees graphics memory that was only needed for pages and scenes the player has left.</summary>
    internal void FreeUnusedGraphicsMemory()
    {
        Renderer?.FreeUnusedTextures();
        SkiaContext?.PurgeUnlockedResources(scratchResourcesOnly: false);
    }

    internal readonly SceneComponentRegistry ActiveSceneComponents = new();
    internal readonly ShaderParameters GlobalShaderParameters = new();
    internal readonly SortedSet<string> GlobalShaderKeywords = new(StringComparer.Ordinal);

    /// <summary>
    /// Raises <see cref="Paused"/> when a pause begins or ends. An end without a beginning is ignored.
    /// </summary>
    public void Pause(bool on)
    {
        if (_isPaused == on) return;
        _isPaused = on;
        Paused?.Invoke(on);
    }

    /// <summary>
    /// How long the machine was asleep. Read it when <see cref="Paused"/>
    /// is raised with true; at other times it is zero.
    /// </summary>
    public TimeSpan JustEndedComputerSleepDuration { get; private set; }

    /// <summary>
    /// How often the machine has been in sleep mode since the game was started. After each time,
    /// textures may have to be drawn again: see <see cref="RenderTexture.MayHaveLostContent"/>.
    /// </summary>
    public int SystemSuspendCount { get; internal set; }

    public void ResumeAfterSleep(TimeSpan sleepDuration)
    {
        if (_isPaused) return;
        JustEndedComputerSleepDuration = sleepDuration;
        Pause(true);
        JustEndedComputerSleepDuration = default;
        Pause(false);
    }

    /// <summary>Raised at the end of each logic frame, after the layout.</summary>
    public event Action? FrameEnded;

    /// <summary>
    /// Called before each frame with its planned length in seconds; returns the length to use.
    /// When several games play a test script together, this function keeps their clocks equal.
    /// </summary>
    public Func<float, float>? FrameLengthAdjuster { get; set; }

    /// <summary>
    /// Runs one logic frame, in this order: results of other threads, input,
    /// <c>OnFrame</c> of the components, routines, animators, <c>OnLateFrame</c> of
    /// the components, layout, end of frame, and the first frame of new components.
    /// </summary>
    public void RunFrame(float seconds = 1 / 30f)
    {
        Current = this;
        Clock.Advance(FrameLengthAdjuster?.Invoke(seconds) ?? seconds);
        Log.DeliverWaitingLines();
        Dispatcher.RunWaitingActions();
        Scenes.Advance();
        Input.BeginFrame();
        Loop.Run();
        Canvases.Layout();
        Loop.EndFrame();
        Input.EndFrame();
        // Repeat this, because a component may activate others in
        // its first frame. Their first frame also has to run now.
        for (var iteration = 0; iteration < 4 && Loop.StartNewComponents(); iteration++) Canvases.Layout();
        Sound.Advance(Math.Min(Clock.RealDelta, 1));
        Preferences.SaveIfDue(Clock.RealTime);
        if (IsHeadless) Canvases.AdvanceVisualStateTransitions(Clock.RealDelta);
        FrameEnded?.Invoke();
    }

    public void RunFrames(int count, float seconds = 1 / 30f)
    {
        for (var i = 0; i < count; i++)
        {
            RunFrame(seconds);

            // Advance the transitions of controls here. Otherwise, that only
            // happens when the window is drawn, which it isn't while this loop runs.
            if (!IsHeadless) Canvases.AdvanceVisualStateTransitions(seconds);
        }
    }

    /// <summary>Runs frames until a condition is true.</summary>
    /// <returns>Whether the condition became true within the given number of frames.</returns>
    public bool RunUntil(Func<bool> condition, int maxFrames = 900)
    {
        for (var i = 0; i < maxFrames; i++)
        {
            if (condition()) return true;
            RunFrame();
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

    private const float MaxSecondsToFreezeDisplay = .5f;
    private double _displayFreezeStartTime = -MaxSecondsToFreezeDisplay;

    /// <summary>
    /// Whether the window keeps showing its last frame because the new page isn't
    /// complete yet, for half a second at most. Meanwhile, the 3D scene isn't redrawn
    /// either: it would have holes where the panels of the new page will cover it.
    /// </summary>
    public bool IsDisplayFrozen => SecondsSinceDisplayFroze < MaxSecondsToFreezeDisplay;

    public double SecondsSinceDisplayFroze => Clock.RealTime - _displayFreezeStartTime;

    public void FreezeDisplay()
    {
        _displayFreezeStartTime = Clock.RealTime;
        Input.OnPageChanged();
    }

    public void UnfreezeDisplay() => _displayFreezeStartTime = -MaxSecondsToFreezeDisplay;

    /// <summary>
    /// Redraws the parts of the interface that have changed. The
    /// canvas must still contain what the last call has drawn.
    /// </summary>
    /// <returns>Whether anything was drawn.</returns>
    internal bool Update(SKCanvas canvas, ChangedAreaFinder changedAreaFinder)
    {
        Current = this;
        if (IsDisplayFrozen && changedAreaFinder.HasDrawnFrame) return false;
        Canvases.Layout();
        var parts = changedAreaFinder.FindChangedAreas(this);
        foreach (var part in parts)
        {
            canvas.Save();
            canvas.ClipRect(part);
            canvas.Clear(SKColors.Transparent);
            Canvases.Draw(this, canvas, part);
            canvas.Restore();
        }
        return parts.Count > 0;
    }

    /// <summary>Draws the interface as it is now into a new image, on a black background.</summary>
    public SKImage CaptureImage()
    {
        using var surface = SKSurface.Create(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        surface.Canvas.Clear(SKColors.Black);
        Draw(surface.Canvas);
        return surface.Snapshot();
    }

    public void SavePng(string path)
    {
        using var picture = CaptureImage();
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
        if (WorldForWorkerThreads.Value == this) WorldForWorkerThreads.Value = null;
    }
}

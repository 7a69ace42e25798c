using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>Thrown if no window can be opened on this machine. The message tells the player what is missing.</summary>
public sealed class NoDisplayException(string message) : Exception(message);

/// <summary>
/// Shows a world in a window of the desktop and passes the input to it. Runs 30 logic frames a second, and
/// draws as many frames as the display can show. The 3D scene and the interface share one graphics context.
/// </summary>
public sealed unsafe partial class GameWindow : IDisposable, IInputDevice
{
    private const int MaxFrames = 60, MaxBehind = 30, MinWidth = 800, MinHeight = 450;

    private const string HowToGetOne =
        "Start the game from a desktop session, under Wayland with Xwayland. On a machine without a screen, put this in front of the command: xvfb-run -a -s \"-screen 0 1280x720x24\"";

    private readonly World _world;
    private readonly List<PosixSignalRegistration> _signals = [];
    private readonly GRContext _context;
    private readonly Damage _damage = new();
    private SKSurface? _surface, _layer;
    private GRBackendRenderTarget? _target;
    private static readonly TimeSpan ShortestAbsence = TimeSpan.FromMinutes(1), ShortestSleep = TimeSpan.FromSeconds(.5);
    private TimeSpan? _lastAwake, _lastAsleep;
    private long _lastStep = Stopwatch.GetTimestamp();
    private float _beat = 1f / MaxFrames;
    private PicturePace _pace;
    private int _steps;
    private volatile bool _asked;
    private static bool _isHidden;

    /// <summary>How long it took to draw the interface in the last frame, in milliseconds.</summary>
    public double InterfaceTime { get; private set; }
    public double SceneTime { get; private set; }
    public double LogicTime { get; private set; }

    private GameWindow(World world)
    {
        _world = world;
        var glInterface = GRGlInterface.Create() ?? throw new NoDisplayException("The graphics driver doesn't support OpenGL.");

        // Without a graphics card, stencil buffers are slower than the masks that Skia uses instead.
        _context = GRContext.CreateGl(glInterface, new GRContextOptions { AvoidStencilBuffers = true }) ?? throw new NoDisplayException("The graphics driver is too old: the game needs OpenGL 3.3.");
        world.Headless = false;
        world.Graphics = _context;
        world.Renderer = new SceneRenderer();
        world.Input.Device = this;
        foreach (var signal in new[] { PosixSignal.SIGTERM, PosixSignal.SIGINT, PosixSignal.SIGHUP })
            _signals.Add(PosixSignalRegistration.Create(signal, context =>
            {
                // Signals arrive on a thread of their own, so they only set a flag, and the next frame ends the run.
                context.Cancel = true;
                _asked = true;
            }));
    }

    /// <exception cref="NoDisplayException">No window can be opened, because display or driver are missing.</exception>
    public static GameWindow Open(World world, string title, bool hidden = false)
    {
        // For Linux, the window library, raylib, is only included for x64 processors.
        // The service and other commands without a window also run on others.
        if (OperatingSystem.IsLinux() && !NativeLibrary.TryLoad("raylib", typeof(Raylib).Assembly, null, out _))
            throw new NoDisplayException("On Linux, the game needs an x64 processor and at least Debian 12 or Ubuntu 22.04.");
        if (OperatingSystem.IsLinux() && string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")))
            throw new NoDisplayException($"No display: DISPLAY isn't set. {HowToGetOne}");

        _isHidden = hidden;
        SystemMemory.KeepLargePiecesApart();
        Raylib.SetTraceLogCallback(&Trace);
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | ConfigFlags.VSyncHint | ConfigFlags.AlwaysRunWindow
            | (hidden ? ConfigFlags.HiddenWindow : 0));
        Raylib.InitWindow(world.Width, world.Height, title);
        // The library keeps the flags of the previous window, which may have been hidden.
        if (!hidden) Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Raylib.SetExitKey(KeyboardKey.Null);
        Raylib.SetWindowMinSize(MinWidth, MinHeight);
        Raylib.SetTargetFPS(MaxFrames);
        ButtonEvents.Watch();
        var window = new GameWindow(world);
        if (!hidden) world.Sound.OpenDevice();
        return window;
    }

    /// <summary>
    /// Receives the log messages of raylib. If it can't open a window, it
    /// would carry on and crash, so this ends the process with an explanation.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Trace(int level, sbyte* format, sbyte* arguments)
    {
        if (level < (int)TraceLogLevel.Warning) return;
        var text = Logging.GetLogMessage((nint)format, (nint)arguments);
        if (text.StartsWith("GLFW: Error") || text.Contains("Failed to initialize"))
        {
            if (Raylib.IsWindowReady()) return;
            // "Failed to load" means that OpenGL isn't installed, 65542 and 65543 that the driver
            // doesn't support it or is too old. The display itself can only be missing on Linux.
            var advice = text.Contains("Failed to load") && OperatingSystem.IsLinux() ? "Install OpenGL, on Debian and Ubuntu with: sudo apt-get install libgl1"
                : !OperatingSystem.IsLinux() || text.Contains("65542") || text.Contains("65543") ? "Install or update the driver of your graphics card: the game needs OpenGL 3.3." : HowToGetOne;
            var problem = $"No window could be opened ({text}). {advice}";
            // Hidden windows are used for saving images, often in scripts: nobody would close a message box.
            if (_isHidden) Console.Error.WriteLine(problem);
            else Platform.Tell(problem);
            Environment.Exit(3);
        }
        if (World.Exists && (level >= (int)TraceLogLevel.Error || text.StartsWith("SHADER"))) Log.Warning(text);
    }

    /// <summary>Resizes the window as if the player had dragged its edge, and waits until the desktop has done so.</summary>
    public void Resize(int width, int height)
    {
        var (before, waited) = ((Raylib.GetRenderWidth(), Raylib.GetRenderHeight()), Stopwatch.StartNew());
        Raylib.SetWindowSize(Math.Max(MinWidth, width), Math.Max(MinHeight, height));
        while ((Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) == before && waited.ElapsedMilliseconds < 500) Raylib.PollInputEvents();
        _world.Resize(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
    }

    /// <summary>
    /// Whether a signal has asked the game to end. <see cref="Run"/> then
    /// ends by itself; code that calls <see cref="Step"/> has to check this.
    /// </summary>
    public bool IsAskedToEnd => _asked;

    /// <summary>Runs until the world quits, by itself, by the close button or by a signal.</summary>
    public void Run()
    {
        while (!_world.Quitting) Step();

        // Keep running for up to two seconds, until the game has sent and saved everything.
        var since = Stopwatch.GetTimestamp();
        while (!_world.MayClose && Stopwatch.GetElapsedTime(since).TotalSeconds < 2) Step();
    }

    /// <summary>
    /// Whether films are drawn at the quality that a player would get on this
    /// machine. Otherwise they are drawn in full quality, however slow that is.
    /// </summary>
    public bool KeepsPace { get; set; }

    /// <summary>Draws one frame, after running a logic frame if one is due.</summary>
    /// <param name="seconds">The fixed length of a frame for films, which run a logic frame for every drawn one; null for real time.</param>
    public void Step(float? seconds = null)
    {
        if (_asked || Raylib.WindowShouldClose()) _world.Quit();
        // Read the input before the window's position: asking for the position already adds newer
        // clicks to the list of button events, but raylib's own state of the button doesn't show them yet.
        ReadInput();
        NotePlacement();
        // Films may run logic frames without drawing, so a long time between two drawn frames doesn't mean that the machine was asleep.
        if (seconds == null) NoticeSleep();
        Watch(isPlayed: seconds == null);

        var now = Stopwatch.GetTimestamp();
        var real = (float)Stopwatch.GetElapsedTime(_lastStep, now).TotalSeconds;
        var passed = seconds ?? real;
        _lastStep = now;
        if ((seconds ?? _pace.Pass(passed)) is { } step)
        {
            var start = Stopwatch.GetTimestamp();
            _world.Frame(step);
            LogicTime = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }
        _world.Clock.Blend = seconds != null ? 1 : _pace.Blend(_world.Clock.RealDelta);
        _world.Canvases.AdvanceLooks(passed);

        var isMinimised = (bool)Raylib.IsWindowMinimized();
        if (isMinimised || _world.IsPictureHeld && FitsWindow || seconds == null && IsStill())
        {
            // There is nothing new to show, so the window keeps its last frame, and the processor can rest.
#pragma warning disable RS0030    // This pause paces the frames, and the library's own would keep a core busy.
            Thread.Sleep(isMinimised ? 16 : 8);
#pragma warning restore RS0030
            Raylib.PollInputEvents();
            return;
        }
        var isWatched = _world.Stage.Cameras.Count > 0 && !_world.DrawsInFull;
        if (seconds == null && isWatched) _world.QualityGovernor.Count(passed, _beat);
        else _world.QualityGovernor.Reset();
        if ((seconds == null || KeepsPace) && isWatched) _world.ResolutionScaler.Count(real, _beat);
        Raylib.BeginDrawing();
        Draw();
        Raylib.EndDrawing();
    }

    private long _shown = -1, _shownIn;
    private int _shownWidth, _shownTimes;

    /// <summary>
    /// Whether the window can keep its last frame, because no camera draws a scene and the interface hasn't changed
    /// for two logic frames. By then smoothed motion has ended, and both buffers of the window have the same content.
    /// </summary>
    private bool IsStill()
    {
        var (picture, frame, width) = (_world.Canvases.Picture, _world.Clock.Frame, _world.Width * 10_000 + _world.Height);
        if (picture != _shown || width != _shownWidth || _world.Stage.Cameras.Count > 0)
        {
            (_shown, _shownIn, _shownWidth, _shownTimes) = (picture, frame, width, 0);
            return false;
        }
        return frame > _shownIn + 2 && ++_shownTimes > 3 && _shownTimes % 120 != 0;
    }

    private void Draw()
    {
        var start = Stopwatch.GetTimestamp();
        _world.Loop.PoseBetween(_world.Clock.Blend);
        _world.Canvases.Layout();
        _world.Renderer!.Draw(_world);
        SceneTime = Stopwatch.GetElapsedTime(start).TotalMilliseconds;

        start = Stopwatch.GetTimestamp();
        _context.ResetContext();
        var surface = Surface();
        _world.Update(_layer!.Canvas, _damage);
        using (var paint = new SKPaint { BlendMode = _world.Stage.Cameras.Count > 0 ? SKBlendMode.SrcOver : SKBlendMode.Src })
            _layer.Draw(surface.Canvas, 0, 0, paint);
        _context.Flush();
        InterfaceTime = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    private bool FitsWindow => _target?.Width == _world.Width && _target.Height == _world.Height;

    private SKSurface Surface()
    {
        if (FitsWindow) return _surface!;
        _surface?.Dispose();
        _target?.Dispose();
        const uint rgba8 = 0x8058;
        _layer?.Dispose();
        _layer = SKSurface.Create(_context, false, new SKImageInfo(_world.Width, _world.Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        _damage.Reset();
        _target = new GRBackendRenderTarget(_world.Width, _world.Height, 0, 8, new GRGlFramebufferInfo(0, rgba8));
        return _surface = SKSurface.Create(_context, _target, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888);
    }

    private void Watch(bool isPlayed)
    {
        var (minimised, isInFront) = ((bool)Raylib.IsWindowMinimized(), (bool)Raylib.IsWindowFocused());
        _world.Pause(minimised);
        if (!minimised) _world.Resize(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        if (FillsScreen) StandAbove(isInFront);
        if (!FillsScreen) _filled = null;
        else if (!minimised && _steps % 20 == 0) KeepFilling();

        // Set the frame rate again now and then, because the window may have been moved to another display.
        // While another window is in front, fewer frames are drawn, to leave the machine to other programs.
        if (_steps++ % 300 == 0 || isInFront != _world.IsInFront) SetPace(isPlayed && !isInFront ? MaxBehind : MaxFrames);
        _world.IsInFront = isInFront;
    }

    /// <summary>
    /// Sets the maximum number of frames a second. For displays that don't report their refresh rate, this limit is used instead.
    /// </summary>
    private void SetPace(int max)
    {
        Raylib.SetTargetFPS(max);
        _beat = 1f / (Raylib.GetMonitorRefreshRate(Raylib.GetCurrentMonitor()) is > 0 and var rate ? Math.Min(rate, max) : max);
    }

    /// <summary>Detects that the machine was asleep: no event reports it, but the usual stopwatches stood still.</summary>
    private void NoticeSleep()
    {
        var now = MonotonicTime.Now;
        var asleep = now - Stopwatch.GetElapsedTime(0);
        if (_lastAwake is { } last && now - last > ShortestAbsence) _world.Wake(now - last);
        if (_lastAsleep is { } before && asleep - before > ShortestSleep)
        {
            // Some graphics drivers lose the contents of video memory while the machine sleeps.
            _world.SleepCount++;
            _damage.Reset();
        }
        (_lastAwake, _lastAsleep) = (now, asleep);
    }

    /// <summary>Saves the window's last frame as a PNG file, with 3D scene and interface.</summary>
    public void SavePng(string path)
    {
        var width = _world.Width;
        var height = _world.Height;
        var pixels = Rlgl.ReadScreenPixels(width, height);
        try
        {
            using var image = SKImage.FromPixelCopy(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Opaque), (nint)pixels);
            using var data = image.Encode(SKEncodedImageFormat.Png, 100);
            using var file = File.Create(path);
            data.SaveTo(file);
        }
        finally
        {
            Raylib.MemFree(pixels);
        }
    }

    public void Dispose()
    {
        foreach (var signal in _signals) signal.Dispose();
        _world.Sound.Dispose();
        _world.Renderer?.Dispose();
        _world.Renderer = null;
        _world.Graphics = null;
        _layer?.Dispose();
        _surface?.Dispose();
        _target?.Dispose();
        _context.Dispose();
        _world.Input.Device = null;
        _world.Headless = true;
        Raylib.CloseWindow();
    }
}

/// <summary>Draws the 3D scenes under the interface.</summary>
internal interface ISceneRenderer : IDisposable
{
    /// <summary>Draws what all cameras see, into the window or into their textures.</summary>
    void Draw(World world);

    /// <summary>Draws what one camera sees into its target texture.</summary>
    void Draw(World world, Camera camera);

    /// <summary>Frees framebuffers and sky textures that haven't been used in the last frames.</summary>
    void Forget();
}

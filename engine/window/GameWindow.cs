using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>Thrown if no window can be opened on this machine. The message tells the player what is missing.</summary>
public sealed class NoDisplayException(string message) : Exception(message);

/// <summary>
/// Shows a world in a window of the desktop and passes the input to it. Runs 30 logic frames
/// a second, and draws up to 60. The 3D scene and the interface share one graphics context.
/// </summary>
public sealed unsafe partial class GameWindow : IDisposable, IInputDevice
{
    private const int MaxFrameRate = 60, MaxBackgroundFrameRate = 30, MinWidth = 800, MinHeight = 450;

    private const string MissingDisplayAdvice =
        "Start the game from a desktop session, under Wayland with Xwayland. On a machine without a screen, put this in front of the command: xvfb-run -a -s \"-screen 0 1280x720x24\"";

    private readonly World _world;
    private readonly List<PosixSignalRegistration> _signalHandlers = [];
    private readonly GRContext _graphicsContext;
    private readonly ChangedAreaFinder _changedAreaFinder = new();
    private SKSurface? _windowSurface, _interfaceSurface;
    private GRBackendRenderTarget? _windowRenderTarget;
    private static readonly TimeSpan MinFrameGapToAssumeSleep = TimeSpan.FromMinutes(1),
        MinDetectableComputerSleep = TimeSpan.FromSeconds(.5);
    private TimeSpan? _lastFrameTime, _totalComputerSleepTime;
    private long _lastStepTimestamp = Stopwatch.GetTimestamp();
    private float _frameSeconds = 1f / MaxFrameRate;
    private LogicFrameScheduler _logicFrameScheduler;
    private int _windowUpdateCount;
    private volatile bool _hasReceivedQuitSignal;
    private static bool _isHidden;

    /// <summary>How many milliseconds it took to draw the interface in the last frame.</summary>
    public double LastInterfaceDrawMilliseconds { get; private set; }
    public double LastSceneDrawMilliseconds { get; private set; }
    public double LastLogicFrameMilliseconds { get; private set; }

    private GameWindow(World world)
    {
        _world = world;
        var glInterface = GRGlInterface.Create()
            ?? throw new NoDisplayException("The graphics driver doesn't support OpenGL.");

        // Let Skia draw with masks instead of stencil buffers, which are slower without a graphics card.
        _graphicsContext = GRContext.CreateGl(glInterface, new GRContextOptions { AvoidStencilBuffers = true })
            ?? throw new NoDisplayException("The graphics driver is too old: the game needs OpenGL 3.3.");
        world.IsHeadless = false;
        world.SkiaContext = _graphicsContext;
        world.Renderer = new SceneRenderer();
        world.Input.Device = this;
        foreach (var signal in new[] { PosixSignal.SIGTERM, PosixSignal.SIGINT, PosixSignal.SIGHUP })
            _signalHandlers.Add(PosixSignalRegistration.Create(signal, signalContext =>
            {
                // Only set a flag, which ends the game in the next frame. Signals
                // arrive on another thread, which must not end it directly.
                signalContext.Cancel = true;
                _hasReceivedQuitSignal = true;
            }));
    }

    /// <exception cref="NoDisplayException">
    /// No window can be opened, because the display or its driver is missing.
    /// </exception>
    public static GameWindow Open(World world, string title, bool hidden = false)
    {
        // Check that raylib, the window library, can be loaded. For Linux, it is only included for x64
        // processors. On other processors, only commands without a window work, such as the service.
        if (OperatingSystem.IsLinux() && !NativeLibrary.TryLoad("raylib", typeof(Raylib).Assembly, null, out _))
            throw new NoDisplayException(
                "On Linux, the game needs an x64 processor and at least Debian 12 or Ubuntu 22.04.");
        if (OperatingSystem.IsLinux() && string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")))
            throw new NoDisplayException($"No display: DISPLAY isn't set. {MissingDisplayAdvice}");

        _isHidden = hidden;
        SystemMemory.ConfigureMemoryReturnToSystem();
        Raylib.SetTraceLogCallback(&HandleRaylibMessage);
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | ConfigFlags.VSyncHint | ConfigFlags.AlwaysRunWindow
            | (hidden ? ConfigFlags.HiddenWindow : 0));
        Raylib.InitWindow(world.Width, world.Height, title);
        // Make sure that the window is visible. If the previous window was hidden, raylib would hide this one, too.
        if (!hidden) Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Raylib.SetExitKey(KeyboardKey.Null);
        Raylib.SetWindowMinSize(MinWidth, MinHeight);
        Raylib.SetTargetFPS(MaxFrameRate);
        MouseButtonEvents.StartRecordingClicks();
        var window = new GameWindow(world);
        if (!hidden) world.Sound.OpenDevice();
        return window;
    }

    /// <summary>Sets the icon of the window and its taskbar entry. On a Mac, windows have no icons.</summary>
    /// <param name="sizes">The icon in several sizes, with colours that aren't premultiplied by their opacity.</param>
    public void SetIcon(SKBitmap[] sizes)
    {
        if (OperatingSystem.IsMacOS()) return;
        var icons = Array.ConvertAll(sizes, icon => new Raylib_cs.Image
        {
            Data = (void*)icon.GetPixels(), Width = icon.Width, Height = icon.Height, Mipmaps = 1,
            Format = PixelFormat.UncompressedR8G8B8A8,
        });
        fixed (Raylib_cs.Image* first = icons) Raylib.SetWindowIcons(first, icons.Length);
        GC.KeepAlive(sizes);
    }

    /// <summary>
    /// Receives the log messages of raylib. If it can't open a window, it
    /// would carry on and crash, so this ends the process with an explanation.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void HandleRaylibMessage(int level, sbyte* format, sbyte* arguments)
    {
        if (level < (int)TraceLogLevel.Warning) return;
        var text = Logging.GetLogMessage((nint)format, (nint)arguments);
        if (text.StartsWith("GLFW: Error") || text.Contains("Failed to initialize"))
        {
            if (Raylib.IsWindowReady()) return;
            // Choose the advice by the error: "Failed to load" means that OpenGL isn't
            // installed, 65542 and 65543 that the driver doesn't support it or is too old. Any
            // other error means on Linux that there is no display, and elsewhere a bad driver.
            var advice = MissingDisplayAdvice;
            if (text.Contains("Failed to load") && OperatingSystem.IsLinux())
                advice = "Install OpenGL, on Debian and Ubuntu with: sudo apt-get install libgl1";
            else if (!OperatingSystem.IsLinux() || text.Contains("65542") || text.Contains("65543"))
                advice = "Install or update the driver of your graphics card: the game needs OpenGL 3.3.";
            var problem = $"No window could be opened ({text}). {advice}";
            // For a hidden window, write the problem to the console: such windows
            // save images, often in scripts, and nobody would close a message box.
            if (_isHidden)
                Console.Error.WriteLine(problem);
            else
                Platform.ShowError(problem);
            Environment.Exit(3);
        }
        if (World.Exists && (level >= (int)TraceLogLevel.Error || text.StartsWith("SHADER"))) Log.Warning(text);
    }

    /// <summary>
    /// Resizes the window as if the player had dragged its edge, and waits until the desktop has done so.
    /// </summary>
    public void Resize(int width, int height)
    {
        var previousSize = (Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        var stopwatch = Stopwatch.StartNew();
        Raylib.SetWindowSize(Math.Max(MinWidth, width), Math.Max(MinHeight, height));
        while ((Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) == previousSize
            && stopwatch.ElapsedMilliseconds < 500)
            Raylib.PollInputEvents();
        _world.Resize(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
    }

    /// <summary>
    /// Whether a signal has asked the game to end. <see cref="Run"/> then
    /// ends by itself; code that calls <see cref="Step"/> has to check this.
    /// </summary>
    public bool HasReceivedQuitSignal => _hasReceivedQuitSignal;

    /// <summary>
    /// Runs the game until it quits by itself, the player closes the window, or the system sends a signal to quit.
    /// </summary>
    public void Run()
    {
        while (!_world.Quitting) Step();

        // Keep running for up to two seconds, until the game has sent and saved everything.
        var quitTimestamp = Stopwatch.GetTimestamp();
        while (!_world.CanClose && Stopwatch.GetElapsedTime(quitTimestamp).TotalSeconds < 2) Step();
    }

    /// <summary>
    /// Whether frames with a fixed length (see <see cref="Step"/>) are drawn at the quality that a player
    /// would get on this machine. Otherwise they are drawn in full quality, however slow that is.
    /// </summary>
    public bool ShouldAdaptQuality { get; set; }

    /// <summary>Draws one frame, after running a logic frame if one is due.</summary>
    /// <param name="seconds">
    /// The fixed length of the frame, for scripts of test steps: every call
    /// then runs a logic frame. Null to use the real time since the last call.
    /// </param>
    public void Step(float? seconds = null)
    {
        if (_hasReceivedQuitSignal || Raylib.WindowShouldClose()) _world.Quit();
        // Read the input before the window's position. Asking for the position already adds new clicks to the
        // list of button events, but raylib reports the button's new state only in the next frame. If the
        // input was read in between, such a click would count twice: once from the list, and once from raylib.
        ReadInput();
        RememberPlacement();
        // Only detect sleep in real time. With frames of a fixed length, much time can pass
        // between two drawn frames without the machine having been asleep.
        if (seconds == null) DetectSleep();
        UpdateWindowState(isGameInRealTime: seconds == null);

        var now = Stopwatch.GetTimestamp();
        var real = (float)Stopwatch.GetElapsedTime(_lastStepTimestamp, now).TotalSeconds;
        var elapsedSeconds = seconds ?? real;
        _lastStepTimestamp = now;
        if ((seconds ?? _logicFrameScheduler.Pass(elapsedSeconds)) is { } step)
        {
            var start = Stopwatch.GetTimestamp();
            _world.RunFrame(step);
            LastLogicFrameMilliseconds = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }
        _world.Clock.InterpolationFactor = seconds != null
            ? 1
            : _logicFrameScheduler.GetProgressBetweenLogicFrames(_world.Clock.RealDelta);
        _world.Canvases.AdvanceVisualStateTransitions(elapsedSeconds);

        var isMinimised = (bool)Raylib.IsWindowMinimized();
        if (isMinimised || (_world.IsDisplayFrozen && IsRenderTargetWindowSized)
            || (seconds == null && CanKeepLastFrame()))
        {
            // There is nothing new to show, so the window keeps its last frame, and the processor can rest.
#pragma warning disable RS0030 // This pause paces the frames, and the library's own would keep a core busy.
            Thread.Sleep(isMinimised ? 16 : 8);
#pragma warning restore RS0030
            Raylib.PollInputEvents();
            return;
        }
        var canAdaptQuality = _world.ActiveSceneComponents.Cameras.Count > 0 && !_world.IsFullDetailForced;
        if (seconds == null && canAdaptQuality)
            _world.QualityGovernor.Count(elapsedSeconds, _frameSeconds);
        else
            _world.QualityGovernor.Reset();
        if ((seconds == null || ShouldAdaptQuality) && canAdaptQuality)
            _world.ResolutionScaler.Count(real, _frameSeconds);
        Raylib.BeginDrawing();
        Draw();
        Raylib.EndDrawing();
    }

    private long _changeCountAtLastDraw = -1, _lastVisibleChangeFrameNumber;
    private int _lastWindowSizeHash, _consecutiveUnchangedFrameCount;

    /// <summary>
    /// Whether the window can keep its last frame, because no camera draws a scene and the interface hasn't changed
    /// for two logic frames. By then smoothed motion has ended, and both buffers of the window have the same content.
    /// </summary>
    private bool CanKeepLastFrame()
    {
        var picture = _world.Canvases.VisibleChangeCount;
        var frame = _world.Clock.FrameNumber;
        var width = _world.Width * 10_000 + _world.Height;
        if (picture != _changeCountAtLastDraw || width != _lastWindowSizeHash
            || _world.ActiveSceneComponents.Cameras.Count > 0)
        {
            _changeCountAtLastDraw = picture;
            _lastVisibleChangeFrameNumber = frame;
            _lastWindowSizeHash = width;
            _consecutiveUnchangedFrameCount = 0;
            return false;
        }
        return frame > _lastVisibleChangeFrameNumber + 2 && ++_consecutiveUnchangedFrameCount > 3
            && _consecutiveUnchangedFrameCount % 120 != 0;
    }

    private void Draw()
    {
        var start = Stopwatch.GetTimestamp();
        _world.Loop.InterpolateAnimations(_world.Clock.InterpolationFactor);
        _world.Canvases.Layout();
        _world.Renderer!.Draw(_world);
        LastSceneDrawMilliseconds = Stopwatch.GetElapsedTime(start).TotalMilliseconds;

        start = Stopwatch.GetTimestamp();
        _graphicsContext.ResetContext();
        var surface = GetWindowSurface();
        _world.Update(_interfaceSurface!.Canvas, _changedAreaFinder);
        using (var paint = new SKPaint
            { BlendMode = _world.ActiveSceneComponents.Cameras.Count > 0 ? SKBlendMode.SrcOver : SKBlendMode.Src })
            _interfaceSurface.Draw(surface.Canvas, 0, 0, paint);
        _graphicsContext.Flush();
        LastInterfaceDrawMilliseconds = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    private bool IsRenderTargetWindowSized =>
        _windowRenderTarget?.Width == _world.Width && _windowRenderTarget.Height == _world.Height;

    private SKSurface GetWindowSurface()
    {
        if (IsRenderTargetWindowSized) return _windowSurface!;
        _windowSurface?.Dispose();
        _windowRenderTarget?.Dispose();
        const uint rgba8Format = 0x8058;
        _interfaceSurface?.Dispose();
        _interfaceSurface = SKSurface.Create(_graphicsContext, false,
            new SKImageInfo(_world.Width, _world.Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        _changedAreaFinder.Reset();
        _windowRenderTarget =
            new GRBackendRenderTarget(_world.Width, _world.Height, 0, 8, new GRGlFramebufferInfo(0, rgba8Format));
        return _windowSurface = SKSurface.Create(_graphicsContext, _windowRenderTarget, GRSurfaceOrigin.BottomLeft,
            SKColorType.Rgba8888);
    }

    private void UpdateWindowState(bool isGameInRealTime)
    {
        var isMinimised = (bool)Raylib.IsWindowMinimized();
        var hasFocus = (bool)Raylib.IsWindowFocused();
        _world.Pause(isMinimised);
        if (!isMinimised) _world.Resize(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        if (IsFullScreen) SetAlwaysOnTop(hasFocus);
        if (IsFullScreen && hasFocus) FullScreenRequest.Begin();
        if (!IsFullScreen)
        {
            _fullScreenArea = null;
            RepeatSizeRequest();
        }
        else if (!isMinimised && _windowUpdateCount % 20 == 0) UpdateFullScreenSize();

        // Set the frame rate again now and then, because the window may have been moved to another display.
        // While another window is in front, fewer frames are drawn, to leave the machine to other programs.
        if (_windowUpdateCount++ % 300 == 0 || hasFocus != _world.HasWindowFocus)
            SetMaxFrameRate(isGameInRealTime && !hasFocus ? MaxBackgroundFrameRate : MaxFrameRate);
        _world.HasWindowFocus = hasFocus;
    }

    /// <summary>
    /// Sets the maximum number of frames a second. The window draws as
    /// often as its display can show frames, but not more often than this.
    /// </summary>
    private void SetMaxFrameRate(int max)
    {
        Raylib.SetTargetFPS(max);
        _frameSeconds = 1f / (Raylib.GetMonitorRefreshRate(Raylib.GetCurrentMonitor()) is > 0 and var refreshRate
            ? Math.Min(refreshRate, max)
            : max);
    }

    /// <summary>
    /// Detects whether the machine was asleep since the last frame. No event reports that, but the usual
    /// stopwatch stands still during sleep, so that it falls behind the <see cref="MonotonicTime"/>.
    /// </summary>
    private void DetectSleep()
    {
        var now = MonotonicTime.Now;
        var totalSleepTime = now - Stopwatch.GetElapsedTime(0);
        if (_lastFrameTime is { } last && now - last > MinFrameGapToAssumeSleep) _world.ResumeAfterSleep(now - last);
        if (_totalComputerSleepTime is { } previousSleepTime
            && totalSleepTime - previousSleepTime > MinDetectableComputerSleep)
        {
            // Some graphics drivers lose the contents of video memory
            // while the machine sleeps, so have everything drawn anew.
            _world.SystemSuspendCount++;
            _changedAreaFinder.Reset();
        }
        _lastFrameTime = now;
        _totalComputerSleepTime = totalSleepTime;
    }

    /// <summary>Saves the window's last frame as a PNG file, with 3D scene and interface.</summary>
    public void SavePng(string path)
    {
        var width = _world.Width;
        var height = _world.Height;
        var pixels = Rlgl.ReadScreenPixels(width, height);
        try
        {
            using var image =
                SKImage.FromPixelCopy(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Opaque),
                    (nint)pixels);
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
        foreach (var signalHandler in _signalHandlers) signalHandler.Dispose();
        _world.Sound.Dispose();
        _world.Renderer?.Dispose();
        _world.Renderer = null;
        _world.SkiaContext = null;
        _interfaceSurface?.Dispose();
        _windowSurface?.Dispose();
        _windowRenderTarget?.Dispose();
        _graphicsContext.Dispose();
        _world.Input.Device = null;
        _world.IsHeadless = true;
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

    /// <summary>Frees the framebuffers and sky textures that haven't been used for a while.</summary>
    void FreeUnusedTextures();
}

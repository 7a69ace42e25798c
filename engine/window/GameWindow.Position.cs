using System.Diagnostics;
using System.Numerics;
using Raylib_cs;

namespace Engine;

// Saves and restores the window's position and size, and handles full screen.
public sealed partial class GameWindow
{
    /// <summary>
    /// The window's position and size. While the window is maximised
    /// or in full screen, the position and size that it had before.
    /// </summary>
    public sealed record WindowPlacement(int X, int Y, int Width, int Height, bool FillsScreen, bool IsMaximised);

    private WindowPlacement? _placement;

    /// <summary>
    /// Restores the window's position and size from the last run. A position that is no
    /// longer on any screen is ignored, and so is a size that is too large for all of them.
    /// </summary>
    public void RestorePlacement(WindowPlacement? placement)
    {
        if (placement == null)
        {
            // At the first start, maximise the window on small screens, because its title bar would be beyond
            // the edge, and on screens with a high resolution, because its content would be too small to read.
            var (corner, width, height) = GetScreenArea(Raylib.GetCurrentMonitor());
            var scale = Raylib.GetWindowScaleDPI().Y;
            if (height >= 800 && scale < 1.5f) return;
            // Let it fit the screen and its scale when the player restores it.
            var size = new Vector2(_world.Width, _world.Height);
            size *= Math.Min(scale, .85f * Math.Min(width / size.X, height / size.Y));
            var position = corner + (new Vector2(width, height) - size) / 2;
            placement = new((int)position.X, (int)position.Y, (int)size.X, (int)size.Y, false, IsMaximised: true);
        }
        var monitors = Enumerable.Range(0, Raylib.GetMonitorCount())
            .Where(monitor => Raylib.GetMonitorWidth(monitor) >= placement.Width
                && Raylib.GetMonitorHeight(monitor) >= placement.Height).ToList();
        if (monitors.Count > 0)
            Raylib.SetWindowSize(Math.Max(MinWidth, placement.Width), Math.Max(MinHeight, placement.Height));
        foreach (var monitor in monitors)
        {
            var corner = Raylib.GetMonitorPosition(monitor);
            if (placement.X < corner.X || placement.Y < corner.Y
                || placement.X > corner.X + Raylib.GetMonitorWidth(monitor) - 100
                || placement.Y > corner.Y + Raylib.GetMonitorHeight(monitor) - 100)
                continue;
            Raylib.SetWindowPosition(placement.X, placement.Y);
            // Wait until the desktop has moved the window: full screen fills the screen that the window is on.
            for (var stopwatch = Stopwatch.StartNew();
                placement.FillsScreen && Raylib.GetCurrentMonitor() != monitor && stopwatch.ElapsedMilliseconds < 500;)
                Raylib.PollInputEvents();
            break;
        }
        _placement = placement;
        if (placement.FillsScreen)
            Raylib.ToggleBorderlessWindowed();
        else if (placement.IsMaximised) Raylib.MaximizeWindow();
    }

    private void ToggleFullScreen()
    {
        if (IsMaximised && _placement is { } placement)
        {
            // Leave the maximised state before going to full screen: otherwise the desktop keeps room
            // for its taskbar. Set the size as well, because the desktop takes a moment to restore it.
            Raylib.RestoreWindow();
            Raylib.SetWindowSize(placement.Width, placement.Height);
            Raylib.SetWindowPosition(placement.X, placement.Y);
        }
        FullScreenRequest.End();
        Raylib.ToggleBorderlessWindowed();
        if (!IsFullScreen && _placement is { } left)
        {
            // If the screen that the window was on has been unplugged since, move the window to the current one.
            var corner = Raylib.GetMonitorPosition(Raylib.GetCurrentMonitor());
            if (!Enumerable.Range(0, Raylib.GetMonitorCount()).Any(monitor => IsVisibleOn(monitor, left)))
                Raylib.SetWindowPosition((int)corner.X + 60, (int)corner.Y + 60);
            if (left.IsMaximised) Raylib.MaximizeWindow();
            if (OperatingSystem.IsLinux()) _sizeRequest = (Stopwatch.GetTimestamp(), left);
        }
    }

    /// <summary>
    /// The size to ask for once more, and when full screen ended, as a timestamp of the stopwatch. Null if none is due.
    /// </summary>
    private (long FullScreenEnd, WindowPlacement Placement)? _sizeRequest;

    /// <summary>
    /// Asks for the window's size once more, half a second after full screen has ended. Sway, a tiling desktop,
    /// answers the library's first request with the size of the screen, so that the lower edge would be cut off.
    /// MATE sometimes misses the request to maximise the window, because it is still adding the frame.
    /// </summary>
    private void RepeatSizeRequest()
    {
        if (_sizeRequest is not { } request
            || Stopwatch.GetElapsedTime(request.FullScreenEnd).TotalSeconds < .5)
            return;
        _sizeRequest = null;
        if (request.Placement.IsMaximised)
        {
            // Sway calls its tiled windows maximised, so ask for the size here, too.
            Raylib.SetWindowSize(Raylib.GetScreenWidth(), Raylib.GetScreenHeight());
            Raylib.MaximizeWindow();
        }
        else
            Raylib.SetWindowSize(request.Placement.Width, request.Placement.Height);
    }

    private static bool IsVisibleOn(int monitor, WindowPlacement placement)
    {
        var (corner, width, height) = GetScreenArea(monitor);
        return placement.X + placement.Width >= corner.X + 100 && placement.X <= corner.X + width - 100
            && placement.Y >= corner.Y && placement.Y <= corner.Y + height - 100;
    }

    private static (Vector2 Corner, int Width, int Height) GetScreenArea(int monitor) =>
        (Raylib.GetMonitorPosition(monitor), Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor));

    private (Vector2, int, int)? _fullScreenArea;

    /// <summary>
    /// Resizes a full-screen window when its screen has changed
    /// its size or was unplugged, because desktops don't do that.
    /// </summary>
    private void UpdateFullScreenSize()
    {
        var screen = GetScreenArea(Raylib.GetCurrentMonitor());
        // While the only monitor is turned off, the library reports a screen with a width of 0. Ignore it.
        if (_fullScreenArea != null && _fullScreenArea != screen && screen.Width > 0)
        {
            Raylib.SetWindowSize(screen.Width, screen.Height);
            Raylib.SetWindowPosition((int)screen.Corner.X, (int)screen.Corner.Y);
        }
        _fullScreenArea = screen;
    }

    private static bool IsFullScreen => Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode);

    /// <summary>
    /// Whether the window is maximised. The library also says so of windows that fill only
    /// one half of the screen, or only its height, so this checks how much they cover.
    /// </summary>
    private static bool IsMaximised
    {
        get
        {
            if (!Raylib.IsWindowMaximized()) return false;
            var (_, width, height) = GetScreenArea(Raylib.GetCurrentMonitor());
            return Raylib.GetScreenWidth() * Raylib.GetScreenHeight() > .7f * width * height;
        }
    }

    /// <summary>
    /// Keeps a full-screen window above the Dock of a Mac while the player uses it. The library would keep it on top
    /// even after he has switched to another window. Other desktops hide their taskbars by themselves.
    /// </summary>
    private static void SetAlwaysOnTop(bool hasFocus)
    {
        if (hasFocus && OperatingSystem.IsMacOS())
            Raylib.SetWindowState(ConfigFlags.TopmostWindow);
        else
            Raylib.ClearWindowState(ConfigFlags.TopmostWindow);
    }

    /// <summary>
    /// The window's current position and size, to be saved for
    /// <see cref="RestorePlacement"/>; null before the first frame.
    /// </summary>
    public WindowPlacement? Left => _placement;

    /// <summary>
    /// The window's position and size in the latest frame, even while it is maximised or in full screen.
    /// </summary>
    private WindowPlacement? _currentPlacement;

    /// <summary>When <see cref="_currentPlacement"/> last changed, as a timestamp of the stopwatch.</summary>
    private long _lastPlacementChange;

    private void RememberPlacement()
    {
        if (Raylib.IsWindowMinimized()) return;
        var position = Raylib.GetWindowPosition();
        var current = new WindowPlacement((int)position.X, (int)position.Y, Raylib.GetScreenWidth(),
            Raylib.GetScreenHeight(), IsFullScreen, IsMaximised);
        if (current != _currentPlacement)
        {
            _currentPlacement = current;
            _lastPlacementChange = Stopwatch.GetTimestamp();
        }
        _placement ??= current;
        if (current.FillsScreen)
            _placement = _placement with { FillsScreen = true };
        else if (current.IsMaximised)
            _placement = _placement with { FillsScreen = false, IsMaximised = true };
        // Remember a position and size only after half a second, because desktops
        // move the window some frames before they call it maximised.
        else if (Stopwatch.GetElapsedTime(_lastPlacementChange).TotalSeconds > .5)
            _placement = current;
    }
}

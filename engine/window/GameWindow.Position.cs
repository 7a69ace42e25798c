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
            var screen = GetScreenArea(Raylib.GetCurrentMonitor());
            var scale = Raylib.GetWindowScaleDPI().Y;
            if (screen.Height >= 800 && scale < 1.5f) return;
            // Let it fit the screen and its scale when the player restores it.
            placement = MoveToMiddle(screen,
                new(0, 0, (int)(_world.Width * scale), (int)(_world.Height * scale), false, IsMaximised: true));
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
        var screen = GetScreenArea(Raylib.GetCurrentMonitor());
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
        // Name the screen to fill: while the desktop restores the window, the library may take another one.
        if (IsFullScreen)
            FillScreen(screen);
        else if (_placement is { } left)
        {
            // The library returns the window to its old place, even if it has been moved to another screen since.
            Raylib.SetWindowSize(left.Width, left.Height);
            Raylib.SetWindowPosition(left.X, left.Y);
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

    /// <summary>
    /// Moves a placement to the middle of an area, and makes it smaller if it would take more than 85 % of it.
    /// </summary>
    private static WindowPlacement MoveToMiddle((Vector2 Corner, int Width, int Height) area, WindowPlacement placement)
    {
        var size = new Vector2(placement.Width, placement.Height);
        size *= Math.Min(1, .85f * Math.Min(area.Width / size.X, area.Height / size.Y));
        var position = area.Corner + (new Vector2(area.Width, area.Height) - size) / 2;
        return placement with { X = (int)position.X, Y = (int)position.Y, Width = (int)size.X, Height = (int)size.Y };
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
        if (_fullScreenArea != null && _fullScreenArea != screen && screen.Width > 0) FillScreen(screen);
        _fullScreenArea = screen;
    }

    private static void FillScreen((Vector2 Corner, int Width, int Height) screen)
    {
        Raylib.SetWindowSize(screen.Width, screen.Height);
        Raylib.SetWindowPosition((int)screen.Corner.X, (int)screen.Corner.Y);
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
        // Remember another place only after half a second, because desktops
        // move the window some frames before they call it maximised.
        if (Stopwatch.GetElapsedTime(_lastPlacementChange).TotalSeconds < .5) return;
        if (!current.FillsScreen && !current.IsMaximised)
            _placement = current;
        // If the window now fills another screen than the one that it was on, let it return to a place there.
        else if (!IsMiddleInside(_placement, current))
            _placement = MoveToMiddle((position, current.Width, current.Height), _placement);
    }

    private static bool IsMiddleInside(WindowPlacement placement, WindowPlacement area)
    {
        var middleX = placement.X + placement.Width / 2 - area.X;
        var middleY = placement.Y + placement.Height / 2 - area.Y;
        return middleX >= 0 && middleX <= area.Width && middleY >= 0 && middleY <= area.Height;
    }
}

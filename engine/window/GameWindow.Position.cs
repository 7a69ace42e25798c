using System.Diagnostics;
using System.Numerics;
using Raylib_cs;

namespace Engine;

// Where the window stands, how large it is, and whether it fills its screen.
public sealed partial class GameWindow
{
    /// <summary>Where the window stands and how large it is, also while it fills the screen.</summary>
    public sealed record WindowPlacement(int X, int Y, int Width, int Height, bool FillsScreen, bool IsMaximised);

    private WindowPlacement? _placement;

    /// <summary>
    /// Puts the window where it was left the last time. A position that is no longer
    /// on any screen is ignored, and so is a size that is too large for all of them.
    /// </summary>
    public void Restore(WindowPlacement? placement)
    {
        if (placement == null)
        {
            // A window of the usual size would have its title bar beyond the edge of
            // a small screen, and be too small to read on one with a high resolution.
            NotePlacement();
            if (Raylib.GetMonitorHeight(Raylib.GetCurrentMonitor()) < 800 || Raylib.GetWindowScaleDPI().Y >= 1.5f) Raylib.MaximizeWindow();
            return;
        }
        var monitors = Enumerable.Range(0, Raylib.GetMonitorCount())
            .Where(monitor => Raylib.GetMonitorWidth(monitor) >= placement.Width && Raylib.GetMonitorHeight(monitor) >= placement.Height).ToList();
        if (monitors.Count > 0) Raylib.SetWindowSize(Math.Max(MinWidth, placement.Width), Math.Max(MinHeight, placement.Height));
        foreach (var monitor in monitors)
        {
            var corner = Raylib.GetMonitorPosition(monitor);
            if (placement.X < corner.X || placement.Y < corner.Y || placement.X > corner.X + Raylib.GetMonitorWidth(monitor) - 100
                || placement.Y > corner.Y + Raylib.GetMonitorHeight(monitor) - 100) continue;
            Raylib.SetWindowPosition(placement.X, placement.Y);
            // The window is going to fill the screen on which it stands, and the desktop takes a moment to move it there.
            for (var waited = Stopwatch.StartNew(); placement.FillsScreen && Raylib.GetCurrentMonitor() != monitor && waited.ElapsedMilliseconds < 500;) Raylib.PollInputEvents();
            break;
        }
        _placement = placement;
        if (placement.FillsScreen) Raylib.ToggleBorderlessWindowed();
        else if (placement.IsMaximised) Raylib.MaximizeWindow();
    }

    private void TurnFillingScreen()
    {
        if (Raylib.IsWindowMaximized() && _placement is { } placement)
        {
            // Restores the maximised window first, because the desktop leaves room for its bars
            // beside it. Its size is set here, because the desktop takes its time to make it smaller.
            Raylib.RestoreWindow();
            Raylib.SetWindowSize(placement.Width, placement.Height);
            Raylib.SetWindowPosition(placement.X, placement.Y);
        }
        Raylib.ToggleBorderlessWindowed();
        if (!FillsScreen && _placement is { } left)
        {
            // The screen on which the window stood may have been unplugged since.
            var corner = Raylib.GetMonitorPosition(Raylib.GetCurrentMonitor());
            if (!Enumerable.Range(0, Raylib.GetMonitorCount()).Any(monitor => IsSeenOn(monitor, left)))
                Raylib.SetWindowPosition((int)corner.X + 60, (int)corner.Y + 60);
            if (left.IsMaximised) Raylib.MaximizeWindow();
        }
    }

    private static bool IsSeenOn(int monitor, WindowPlacement placement)
    {
        var (corner, width, height) = ScreenOf(monitor);
        return placement.X + placement.Width >= corner.X + 100 && placement.X <= corner.X + width - 100 && placement.Y >= corner.Y && placement.Y <= corner.Y + height - 100;
    }

    private static (Vector2 Corner, int Width, int Height) ScreenOf(int monitor) =>
        (Raylib.GetMonitorPosition(monitor), Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor));

    private (Vector2, int, int)? _filled;

    /// <summary>
    /// Fits the window to its screen again when that has got another size or was
    /// unplugged: desktops leave a window that fills the screen as large as it was.
    /// </summary>
    private void KeepFilling()
    {
        var screen = ScreenOf(Raylib.GetCurrentMonitor());
        // There is no screen while the only monitor is turned off.
        if (_filled != null && _filled != screen && screen.Width > 0)
        {
            Raylib.SetWindowSize(screen.Width, screen.Height);
            Raylib.SetWindowPosition((int)screen.Corner.X, (int)screen.Corner.Y);
        }
        _filled = screen;
    }

    private static bool FillsScreen => Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode);

    /// <summary>
    /// Keeps a window that fills the screen above all others while the player uses it, so that the desktop's bar doesn't cover it. The
    /// library would keep it there after he has switched to another window, too. On Windows that isn't needed: its bar hides by itself.
    /// </summary>
    private static void StandAbove(bool isInFront)
    {
        if (isInFront && !OperatingSystem.IsWindows()) Raylib.SetWindowState(ConfigFlags.TopmostWindow);
        else Raylib.ClearWindowState(ConfigFlags.TopmostWindow);
    }

    /// <summary>The window's place now, for <see cref="Restore"/> the next time; null before the first picture.</summary>
    public WindowPlacement? Left => _placement;

    private void NotePlacement()
    {
        if (Raylib.IsWindowMinimized()) return;
        if (_placement != null && (FillsScreen || Raylib.IsWindowMaximized()))
            _placement = _placement with { FillsScreen = FillsScreen, IsMaximised = _placement.IsMaximised || !FillsScreen };
        else
        {
            var at = Raylib.GetWindowPosition();
            _placement = new((int)at.X, (int)at.Y, Raylib.GetScreenWidth(), Raylib.GetScreenHeight(), false, false);
        }
    }
}

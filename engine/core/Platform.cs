using System.ComponentModel;
using System.Diagnostics;

namespace Engine;

/// <summary>What the desktop does for the game.</summary>
public static class Platform
{
    /// <summary>Set in tests and films, which must open nothing.</summary>
    public static Action<string>? PageOpener { get; set; }

    /// <summary>Opens a web page in the person's browser. Other kinds of address are refused.</summary>
    public static bool OpenPage(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var page) || page.Scheme is not ("https" or "http"))
        {
            Log.Warning($"Not a web page: {address}");
            return false;
        }
        if (PageOpener != null || World.Current.Headless)
        {
            PageOpener?.Invoke(page.AbsoluteUri);
            return PageOpener != null;
        }
        try
        {
            using var started = Process.Start(new ProcessStartInfo(page.AbsoluteUri) { UseShellExecute = true });
            return true;
        }
        catch (Exception error) when (error is Win32Exception or InvalidOperationException or FileNotFoundException)
        {
            Log.Warning($"No browser opens {page.AbsoluteUri}: {error.Message}");
            return false;
        }
    }
}

using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Functions of the desktop that the game uses, such as opening a web page.</summary>
public static partial class Platform
{
    /// <summary>
    /// If set, this function is called with a page's address instead of opening a browser, for example in tests.
    /// </summary>
    public static Action<string>? WebPageOpener { get; set; }

    /// <summary>
    /// Opens a web page in the player's browser. Addresses that don't begin with http or https are refused.
    /// </summary>
    public static bool OpenWebPage(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var pageUri) || pageUri.Scheme is not ("https" or "http"))
        {
            Log.Warning($"Not a web page: {address}");
            return false;
        }
        if (WebPageOpener != null || World.Current.IsHeadless)
        {
            WebPageOpener?.Invoke(pageUri.AbsoluteUri);
            return WebPageOpener != null;
        }
        try
        {
            using var started = Process.Start(new ProcessStartInfo(pageUri.AbsoluteUri) { UseShellExecute = true });
            return true;
        }
        catch (Exception error) when (error is Win32Exception or InvalidOperationException or FileNotFoundException)
        {
            Log.Warning($"No browser could open {pageUri.AbsoluteUri}: {error.Message}");
            return false;
        }
    }

    /// <summary>
    /// Tells the player why no window can be opened, or why it was closed. The text
    /// is written to the terminal and shown in a message box, because a game that
    /// was started by its icon has no terminal. On Linux there is no message box.
    /// </summary>
    public static void ShowError(string text)
    {
        LogSink.Print(text);
        if (OperatingSystem.IsWindows())
            _ = MessageBoxW(0, text, "Undercut", ErrorIcon);
        else if (OperatingSystem.IsMacOS())
            Process.Start("osascript",
                ["-e", "on run words", "-e", "display alert (item 1 of words)", "-e", "end run", text]).WaitForExit();
    }

    private const uint ErrorIcon = 0x10;

    [LibraryImport("user32", StringMarshalling = StringMarshalling.Utf16)]
    private static partial int MessageBoxW(nint owner, string text, string title, uint style);
}

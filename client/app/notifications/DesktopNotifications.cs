using System.Net;
using Tmds.DBus.Protocol;

/// <summary>The notification service of the desktop, reached over the session's message bus.</summary>
/// <param name="address">Address of the message bus; null if the machine has no desktop session.</param>
public sealed class DesktopNotifications(string? address)
{
    private const string Name = "org.freedesktop.Notifications", Path = "/org/freedesktop/Notifications";

    /// <summary>How long to wait for the notification service, because it may hang.</summary>
    private static readonly TimeSpan Timeout = TimeSpan.FromSeconds(5);

    /// <summary>
    /// Address of the session's message bus, which every Linux desktop puts into this variable; null if there is none. The
    /// D-Bus library could find it by itself, but would also ask the X server, with another library that may be missing.
    /// </summary>
    public static string? UsualBus => OperatingSystem.IsLinux() ? Environment.GetEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS") : null;

    public string? Bus => address;

    /// <summary>Whether the desktop's notification service answers. If the desktop starts the service on demand, this call starts it.</summary>
    public async Task<bool> Answers() => await OnBus(async bus => (await Capabilities(bus)).Length >= 0);

    /// <returns>The notification, with which it can be closed again; null if it couldn't be shown.</returns>
    public async Task<ShownNotification?> Show(string title, string text) => await OnBus(async bus =>
    {
        // Some desktops read the text as markup and others show it as it stands.
        if ((await Capabilities(bus)).Contains("body-markup")) text = WebUtility.HtmlEncode(text);
        var id = await bus.CallMethodAsync(Message(), static (message, _) => message.GetBodyReader().ReadUInt32());
        return new ShownNotification(await Service(bus), id);

        MessageBuffer Message()
        {
            using var writer = Call(bus, "Notify", "susssasa{sv}i");
            writer.WriteString("Undercut");
            writer.WriteUInt32(0);
            writer.WriteString("");
            writer.WriteString(title);
            writer.WriteString(text);
            writer.WriteArray(Array.Empty<string>());
            writer.WriteDictionary(Array.Empty<KeyValuePair<string, VariantValue>>());
            writer.WriteInt32(-1);
            return writer.CreateMessage();
        }
    });

    public async Task Close(IReadOnlyCollection<ShownNotification> shown) => await OnBus(async bus =>
    {
        // Notification IDs begin anew with every desktop session, so an old ID may now belong to another program's notification.
        var service = await Service(bus);
        foreach (var notification in shown.Where(notification => notification.Service == service)) await bus.CallMethodAsync(Message(notification.Id));
        return true;

        MessageBuffer Message(uint id)
        {
            using var writer = Call(bus, "CloseNotification", "u");
            writer.WriteUInt32(id);
            return writer.CreateMessage();
        }
    });

    private async Task<T?> OnBus<T>(Func<DBusConnection, Task<T>> work)
    {
        if (address == null) return default;
        using var bus = new DBusConnection(address);
        try
        {
            return await Connected().WaitAsync(Timeout).ConfigureAwait(false);
        }
        catch (Exception error) when (error is DBusExceptionBase or TimeoutException or IOException or ArgumentException or ObjectDisposedException)
        {
            return default;
        }

        async Task<T> Connected()
        {
            await bus.ConnectAsync().ConfigureAwait(false);
            return await work(bus).ConfigureAwait(false);
        }
    }

    private static MessageWriter Call(DBusConnection bus, string member, string? signature = null)
    {
        var writer = bus.GetMessageWriter();
        writer.WriteMethodCallHeader(Name, Path, Name, member, signature);
        return writer;
    }

    private static Task<string[]> Capabilities(DBusConnection bus)
    {
        using var writer = Call(bus, "GetCapabilities");
        return bus.CallMethodAsync(writer.CreateMessage(), static (message, _) => message.GetBodyReader().ReadArrayOfString());
    }

    /// <summary>Identifies the running notification service, because its notification IDs begin anew when it restarts.</summary>
    private static async Task<string> Service(DBusConnection bus) => $"{await CallBus(bus, "GetId", null)} {await CallBus(bus, "GetNameOwner", Name)}";

    private static Task<string> CallBus(DBusConnection bus, string member, string? name)
    {
        using var writer = bus.GetMessageWriter();
        writer.WriteMethodCallHeader("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", member, name == null ? null : "s");
        if (name != null) writer.WriteString(name);
        return bus.CallMethodAsync(writer.CreateMessage(), static (message, _) => message.GetBodyReader().ReadString());
    }
}

/// <summary>A notification that was shown on the desktop, so that it can be closed again.</summary>
public sealed record ShownNotification(string Service, uint Id);

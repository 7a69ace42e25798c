using System.Security;
using Tmds.DBus.Protocol;

/// <summary>The notification service of the desktop, reached over the session's message bus.</summary>
/// <param name="address">Address of the message bus; null if the machine has no desktop session.</param>
public sealed class DesktopNotifications(string? address)
{
    private const string Name = "org.freedesktop.Notifications", Path = "/org/freedesktop/Notifications";

    /// <summary>How long to wait for each reply, because the notification service may hang.</summary>
    private static readonly TimeSpan Timeout = TimeSpan.FromSeconds(5);

    /// <summary>
    /// Address of the session's message bus, which every Linux desktop puts into this
    /// variable; null if there is none. The D-Bus library could find it by itself,
    /// but would also ask the X server, with another library that may be missing.
    /// </summary>
    public static string? SessionBusAddress => OperatingSystem.IsLinux()
        ? Environment.GetEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS")
        : null;

    public string? MessageBusAddress => address;

    /// <summary>
    /// The connection to the message bus. It stays open until the game ends, because GNOME
    /// removes the notifications of a program with a window as soon as its connection closes.
    /// </summary>
    private readonly DBusConnection? _connection =
        address == null ? null : new(new DBusConnectionOptions(address) { AutoConnect = true });

    /// <summary>
    /// Whether the desktop's notification service answers. If the
    /// desktop starts the service on demand, this call starts it.
    /// </summary>
    public async Task<bool> CheckAvailability() =>
        await RunOnMessageBus(async connection => (await GetCapabilities(connection)).Length >= 0);

    /// <returns>The notification, with which it can be closed again; null if it couldn't be shown.</returns>
    public async Task<ShownNotification?> Show(string title, string text) => await RunOnMessageBus(async connection =>
    {
        // Escape the text if this desktop reads it as markup. Other desktops show the text as it is. Leave letters such
        // as "ü" alone, because GNOME doesn't understand their numbers.
        if ((await GetCapabilities(connection)).Contains("body-markup")) text = SecurityElement.Escape(text);
        var id = await connection.CallMethodAsync(CreateNotificationMessage(),
            static (message, _) => message.GetBodyReader().ReadUInt32()).WaitAsync(Timeout);
        return new ShownNotification(await GetNotificationServiceID(connection), id);

        MessageBuffer CreateNotificationMessage()
        {
            using var writer = BeginMethodCall(connection, "Notify", "susssasa{sv}i");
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

    public async Task Close(IReadOnlyCollection<ShownNotification> notifications) => await RunOnMessageBus(async
        connection =>
    {
        // Close only notifications of this desktop session. IDs begin anew
        // in each session, so an older ID may now belong to another program.
        var serviceID = await GetNotificationServiceID(connection);
        foreach (var notification in notifications.Where(notification => notification.Service == serviceID))
            await connection.CallMethodAsync(CreateCloseMessage(notification.Id)).WaitAsync(Timeout);
        return true;

        MessageBuffer CreateCloseMessage(uint id)
        {
            using var writer = BeginMethodCall(connection, "CloseNotification", "u");
            writer.WriteUInt32(id);
            return writer.CreateMessage();
        }
    });

    private async Task<T?> RunOnMessageBus<T>(Func<DBusConnection, Task<T>> action)
    {
        if (_connection == null) return default;
        try
        {
            return await action(_connection).ConfigureAwait(false);
        }
        catch (Exception error) when (error is DBusExceptionBase or TimeoutException or IOException or ArgumentException
            or ObjectDisposedException)
        {
            return default;
        }
    }

    private static MessageWriter BeginMethodCall(DBusConnection connection, string methodName, string? signature = null)
    {
        var writer = connection.GetMessageWriter();
        writer.WriteMethodCallHeader(Name, Path, Name, methodName, signature);
        return writer;
    }

    private static Task<string[]> GetCapabilities(DBusConnection connection)
    {
        using var writer = BeginMethodCall(connection, "GetCapabilities");
        return connection.CallMethodAsync(writer.CreateMessage(),
            static (message, _) => message.GetBodyReader().ReadArrayOfString()).WaitAsync(Timeout);
    }

    /// <summary>
    /// Identifies the current run of the notification service. After a restart, the service uses the same
    /// notification IDs again, so an ID from an earlier run may belong to another program's notification.
    /// </summary>
    private static async Task<string> GetNotificationServiceID(DBusConnection connection) =>
        $"{await CallMessageBus(connection, "GetId", null)} {await CallMessageBus(connection, "GetNameOwner", Name)}";

    private static Task<string> CallMessageBus(DBusConnection connection, string methodName, string? name)
    {
        using var writer = connection.GetMessageWriter();
        writer.WriteMethodCallHeader("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
            methodName, name == null ? null : "s");
        if (name != null) writer.WriteString(name);
        return connection.CallMethodAsync(writer.CreateMessage(),
            static (message, _) => message.GetBodyReader().ReadString()).WaitAsync(Timeout);
    }
}

/// <summary>A notification that was shown on the desktop, so that it can be closed again.</summary>
public sealed record ShownNotification(string Service, uint Id);

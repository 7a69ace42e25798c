using System.Collections.Concurrent;
using System.Net;
using Microsoft.AspNetCore.Connections;

namespace Backend;

/// <summary>Counts what somebody does in a span of time. The next span begins with an empty table, so it never grows.</summary>
public sealed class CallPace(TimeSpan span, int most)
{
    private sealed record Window(long Number, ConcurrentDictionary<string, int> Counts);

    private volatile Window _window = new(0, []);

    private ConcurrentDictionary<string, int> Counts
    {
        get
        {
            var number = Environment.TickCount64 / (long)span.TotalMilliseconds;
            if (_window is var window && window.Number != number) _window = window = new(number, []);
            return window.Counts;
        }
    }

    /// <returns>Whether there was one left.</returns>
    public bool Take(string who) => Count(who) <= most;

    /// <returns>How many it has been, this one included.</returns>
    public int Count(string who) => Counts.AddOrUpdate(who, 1, (_, count) => count + 1);

    public bool IsSpent(string who) => Counts.GetValueOrDefault(who) >= most;
}

/// <summary>A household has more of the newer addresses than anybody can count, but they begin alike.</summary>
public static class Household
{
    private const int Shared = 8;

    public static IPAddress Of(IPAddress? address)
    {
        if (address == null) return IPAddress.None;
        if (address.IsIPv4MappedToIPv6) return address.MapToIPv4();
        var bytes = address.GetAddressBytes();
        if (bytes.Length > Shared) bytes.AsSpan(Shared).Clear();
        return new(bytes);
    }
}

/// <summary>Nobody fills the house alone: connections beyond an address's share are closed at once.</summary>
public sealed class ConnectionCount(int most)
{
    private readonly ConcurrentDictionary<IPAddress, int> _open = [];

    public ConnectionDelegate Admit(ConnectionDelegate next) => async connection =>
    {
        var from = Household.Of((connection.RemoteEndPoint as IPEndPoint)?.Address);
        try
        {
            if (_open.AddOrUpdate(from, 1, (_, count) => count + 1) <= most) await next(connection);
            else connection.Abort(new("Too many connections from one address."));
        }
        finally
        {
            if (_open.AddOrUpdate(from, 0, (_, count) => count - 1) <= 0) _open.TryRemove(new(from, 0));
        }
    };
}

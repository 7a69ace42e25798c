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

    /// <returns>How many it has been, this one included.</returns>
    public int Count(string who, int times = 1) => Counts.AddOrUpdate(who, times, (_, count) => count + times);

    public bool IsSpent(string who) => Counts.GetValueOrDefault(who) >= most;
}

/// <summary>
/// How many calls may come from one address in a second. While they don't suffice, half of them are shared equally by all who ask
/// from there: a school plays on beside a machine of its own that floods, and a thousand accounts may ask for no more than one address.
/// </summary>
/// <param name="mostOfOne">However many the others leave him.</param>
public sealed class SharedPace(TimeProvider clock, int most, int mostOfOne)
{
    private sealed class House
    {
        public readonly Dictionary<string, int> Callers = [];
        public int Answered;
    }

    private readonly Lock _turn = new();
    private long _second;
    private Dictionary<string, House> _now = [], _before = [];

    /// <returns>Whether there was one left for him.</returns>
    public bool Take(string address, string who)
    {
        lock (_turn)
        {
            var second = clock.GetTimestamp() / clock.TimestampFrequency;
            if (second != _second) (_before, _now, _second) = (second == _second + 1 ? _now : [], [], second);
            if (!_now.TryGetValue(address, out var house)) _now[address] = house = new();
            var own = house.Callers[who] = house.Callers.GetValueOrDefault(who) + 1;
            // Those of the second before are still about.
            var callers = Math.Max(house.Callers.Count, _before.GetValueOrDefault(address)?.Callers.Count ?? 0);
            if (own > mostOfOne || house.Answered >= most || house.Answered >= most / 2 && own > Math.Max(1, most / 2 / callers)) return false;
            house.Answered++;
            return true;
        }
    }
}

/// <summary>So many calls of each are worked on at once; more wait behind his own, not before everybody else. Whoever has none under way isn't kept.</summary>
public sealed class Turns(int atOnce)
{
    private sealed class Line(int atOnce)
    {
        public readonly SemaphoreSlim Free = new(atOnce);
        public int Calls;
    }

    private readonly Dictionary<string, Line> _lines = [];

    public async Task<T> Take<T>(string who, Func<Task<T>> work, CancellationToken gone)
    {
        Line? line;
        lock (_lines)
        {
            if (!_lines.TryGetValue(who, out line)) _lines[who] = line = new(atOnce);
            line.Calls++;
        }
        try
        {
            await line.Free.WaitAsync(gone);
            try
            {
                return await work();
            }
            finally
            {
                line.Free.Release();
            }
        }
        finally
        {
            lock (_lines)
                if (--line.Calls == 0) _lines.Remove(who);
        }
    }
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

using System.Collections.Concurrent;
using System.Net;
using Microsoft.AspNetCore.Connections;

namespace Backend;

/// <summary>
/// Limits how often each caller may do something in a period of time. Each
/// period starts with an empty table, so the table never grows large.
/// </summary>
public sealed class CallQuota(TimeSpan span, int max)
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

    /// <returns>The caller's count in this period, including this call.</returns>
    public int Count(string who, int times = 1) => Counts.AddOrUpdate(who, times, (_, count) => count + times);

    public bool IsSpent(string who) => Counts.GetValueOrDefault(who) >= max;
}

/// <summary>
/// Limits the calls from one address in a second. Once half of them are used up, each caller
/// there gets no more than an equal share of that half. So one flooding computer doesn't lock
/// out the rest of a school, and a thousand accounts get no more calls than their address.
/// </summary>
/// <param name="maxPerCaller">The limit for one caller, however few calls the others need.</param>
public sealed class AddressRateLimiter(TimeProvider clock, int max, int maxPerCaller)
{
    private sealed class AddressCalls
    {
        public readonly Dictionary<string, int> Callers = [];
        public int Answered;
    }

    private readonly Lock _lock = new();
    private long _currentSecond;
    private Dictionary<string, AddressCalls> _current = [], _previous = [];

    /// <returns>Whether the caller had a call left.</returns>
    public bool Take(string address, string who)
    {
        lock (_lock)
        {
            var second = clock.GetTimestamp() / clock.TimestampFrequency;
            if (second != _currentSecond) (_previous, _current, _currentSecond) = (second == _currentSecond + 1 ? _current : [], [], second);
            if (!_current.TryGetValue(address, out var calls)) _current[address] = calls = new();
            var own = calls.Callers[who] = calls.Callers.GetValueOrDefault(who) + 1;
            // Callers of the previous second will probably call again in this one, so they are counted, too.
            var callers = Math.Max(calls.Callers.Count, _previous.GetValueOrDefault(address)?.Callers.Count ?? 0);
            if (own > maxPerCaller || calls.Answered >= max || calls.Answered >= max / 2 && own > Math.Max(1, max / 2 / callers)) return false;
            calls.Answered++;
            return true;
        }
    }
}

/// <summary>
/// Limits how many calls of each caller are processed at once. His further calls wait,
/// but don't hold up other callers. No memory is kept for callers without calls.
/// </summary>
public sealed class ConcurrencyLimiter(int atOnce)
{
    private sealed class CallerQueue(int atOnce)
    {
        public readonly SemaphoreSlim Free = new(atOnce);
        public int Calls;
    }

    private readonly Dictionary<string, CallerQueue> _queues = [];

    public async Task<T> Take<T>(string who, Func<Task<T>> work, CancellationToken cancellationToken)
    {
        CallerQueue? queue;
        lock (_queues)
        {
            if (!_queues.TryGetValue(who, out queue)) _queues[who] = queue = new(atOnce);
            queue.Calls++;
        }
        try
        {
            await queue.Free.WaitAsync(cancellationToken);
            try
            {
                return await work();
            }
            finally
            {
                queue.Free.Release();
            }
        }
        finally
        {
            lock (_queues)
                if (--queue.Calls == 0) _queues.Remove(who);
        }
    }
}

/// <summary>The part of an IP address that identifies a household. With IPv6, a household has countless addresses, but all begin alike.</summary>
public static class AddressGroup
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

/// <summary>Limits the open connections from one address, so that nobody takes all of them. Further ones are closed at once.</summary>
public sealed class ConnectionLimiter(int max)
{
    private readonly ConcurrentDictionary<IPAddress, int> _open = [];

    public ConnectionDelegate Admit(ConnectionDelegate next) => async connection =>
    {
        var from = AddressGroup.Of((connection.RemoteEndPoint as IPEndPoint)?.Address);
        try
        {
            if (_open.AddOrUpdate(from, 1, (_, count) => count + 1) <= max) await next(connection);
            else connection.Abort(new("Too many connections from one address."));
        }
        finally
        {
            if (_open.AddOrUpdate(from, 0, (_, count) => count - 1) <= 0) _open.TryRemove(new(from, 0));
        }
    };
}

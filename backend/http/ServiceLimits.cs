using System.Collections.Concurrent;
using System.Net;
using Microsoft.AspNetCore.Connections;

namespace Backend;

/// <summary>
/// Limits how often each caller may do something in a period of time. Each
/// period starts with an empty table, so the table never grows large.
/// </summary>
public sealed class CallQuota(TimeSpan period, int max)
{
    private sealed record PeriodCounts(long Number, ConcurrentDictionary<string, int> CountsByCaller);

    private volatile PeriodCounts _currentPeriod = new(0, []);

    private ConcurrentDictionary<string, int> CountsByCaller
    {
        get
        {
            var number = Environment.TickCount64 / (long)period.TotalMilliseconds;
            if (_currentPeriod is var currentPeriod && currentPeriod.Number != number)
                _currentPeriod = currentPeriod = new(number, []);
            return currentPeriod.CountsByCaller;
        }
    }

    /// <returns>The caller's count in this period, including this call.</returns>
    public int Count(string who, int amount = 1) =>
        CountsByCaller.AddOrUpdate(who, amount, (_, count) => count + amount);

    public bool IsUsedUp(string who) => CountsByCaller.GetValueOrDefault(who) >= max;
}

/// <summary>
/// Limits the calls per second from one address, which many players may share, for example in a school. The first
/// half of the allowed calls is open to everybody. After that, a caller is refused if he has already used up his
/// equal share of that half. So one computer that floods the service doesn't lock out the others at its address.
/// </summary>
/// <param name="maxCallsPerSecondPerCaller">
/// The highest number of calls from one caller, even if nobody else at his address calls.
/// </param>
public sealed class AddressRateLimiter(
    TimeProvider clock,
    int maxCallsPerSecondPerAddress,
    int maxCallsPerSecondPerCaller)
{
    private sealed class AddressCallCounts
    {
        public readonly Dictionary<string, int> CallCountsByCaller = [];
        public int AcceptedCallCount;
    }

    private readonly Lock _lock = new();
    private long _currentSecond;
    private Dictionary<string, AddressCallCounts> _currentCallsByAddress = [], _previousCallsByAddress = [];

    /// <returns>Whether the caller had a call left.</returns>
    public bool TryAcceptCall(string address, string who)
    {
        lock (_lock)
        {
            var second = clock.GetTimestamp() / clock.TimestampFrequency;
            if (second != _currentSecond)
            {
                _previousCallsByAddress = second == _currentSecond + 1 ? _currentCallsByAddress : [];
                _currentCallsByAddress = [];
                _currentSecond = second;
            }
            if (!_currentCallsByAddress.TryGetValue(address, out var addressCalls))
                _currentCallsByAddress[address] = addressCalls = new();
            var own = addressCalls.CallCountsByCaller[who] = addressCalls.CallCountsByCaller.GetValueOrDefault(who) + 1;
            // Expect at least as many callers as in the previous second, because most of them will call again.
            var callerCount = Math.Max(addressCalls.CallCountsByCaller.Count,
                _previousCallsByAddress.GetValueOrDefault(address)?.CallCountsByCaller.Count ?? 0);
            if (own > maxCallsPerSecondPerCaller || addressCalls.AcceptedCallCount >= maxCallsPerSecondPerAddress
                || (addressCalls.AcceptedCallCount >= maxCallsPerSecondPerAddress / 2
                    && own > Math.Max(1, maxCallsPerSecondPerAddress / 2 / callerCount)))
                return false;
            addressCalls.AcceptedCallCount++;
            return true;
        }
    }
}

/// <summary>
/// Limits how many calls of one caller are processed at once. His other calls wait their turn,
/// but don't hold up other callers. Callers without unfinished calls take no memory.
/// </summary>
public sealed class ConcurrencyLimiter(int maxConcurrentCalls)
{
    private sealed class CallQueue(int maxConcurrentCalls)
    {
        public readonly SemaphoreSlim Free = new(maxConcurrentCalls);
        public int CallCount;
    }

    private readonly Dictionary<string, CallQueue> _queuesByCaller = [];

    public async Task<T> RunWithinLimit<T>(string who, Func<Task<T>> work, CancellationToken cancellationToken)
    {
        CallQueue? queue;
        lock (_queuesByCaller)
        {
            if (!_queuesByCaller.TryGetValue(who, out queue)) _queuesByCaller[who] = queue = new(maxConcurrentCalls);
            queue.CallCount++;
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
            lock (_queuesByCaller)
                if (--queue.CallCount == 0)
                    _queuesByCaller.Remove(who);
        }
    }
}

/// <summary>
/// The part of an IP address that identifies a household. With IPv6, a
/// household has countless addresses, which all begin with the same bytes.
/// </summary>
public static class IPAddressUtility
{
    private const int IPv6HouseholdPrefixBytes = 8;

    public static IPAddress GetHouseholdPrefix(IPAddress? address)
    {
        if (address == null) return IPAddress.None;
        if (address.IsIPv4MappedToIPv6) return address.MapToIPv4();
        var bytes = address.GetAddressBytes();
        if (bytes.Length > IPv6HouseholdPrefixBytes) bytes.AsSpan(IPv6HouseholdPrefixBytes).Clear();
        return new(bytes);
    }
}

/// <summary>
/// Limits the open connections from one address, so that nobody takes all of them. Further ones are closed at once.
/// </summary>
public sealed class ConnectionLimiter(int max)
{
    private readonly ConcurrentDictionary<IPAddress, int> _openConnectionCounts = [];

    public ConnectionDelegate CreateMiddleware(ConnectionDelegate next) => async connection =>
    {
        var from = IPAddressUtility.GetHouseholdPrefix((connection.RemoteEndPoint as IPEndPoint)?.Address);
        try
        {
            if (_openConnectionCounts.AddOrUpdate(from, 1, (_, count) => count + 1) <= max)
                await next(connection);
            else
                connection.Abort(new("Too many connections from one address."));
        }
        finally
        {
            if (_openConnectionCounts.AddOrUpdate(from, 0, (_, count) => count - 1) <= 0)
                _openConnectionCounts.TryRemove(new(from, 0));
        }
    };
}

using System.Net;
using System.Security.Cryptography;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// Logs players in. Decrypting a login request is expensive, so it happens on other threads, and
/// only a limited number may wait for it. While many wait, an address that has sent worthless
/// requests is heard only twice a second. If the server is full, players wait in a queue.
/// </summary>
internal sealed class Logins(Hub hub, MatchServer server, MatchServerOptions options, DatagramSocket socket, ServerKey key)
{
    private const int MaxAtOnce = 1000, MaxSuspects = 10_000, Many = 50;
    private const double WaiterForgottenAfter = 30;

    /// <summary>
    /// A login request, and the signature that proves to the player that this is the true server; null if the sender isn't a player.
    /// </summary>
    private sealed record Guest(ORDAuthRequest Request, byte[]? Signature);

    private sealed class Waiter(long ticket, Guest guest, IPEndPoint address, double heard)
    {
        public long Ticket => ticket;
        public Guest Guest => guest;
        public IPEndPoint Address => address;
        public double Heard = heard;
    }

    private readonly Dictionary<IPAddress, TokenBucket> _suspects = [];
    private readonly List<Waiter> _waiters = [];

    /// <summary>
    /// The senders of requests that are being decrypted. A game repeats its
    /// request until it is answered; meanwhile the repeats are ignored.
    /// </summary>
    private readonly HashSet<IPEndPoint> _opening = [];

    private readonly UsedRequests _used = new(options.Folder, server.Log);

    public void Receive(byte[] request, IPEndPoint from)
    {
        if (request.Length < 16 || _opening.Count >= MaxAtOnce || _opening.Contains(from)
            || _opening.Count > Many && _suspects.TryGetValue(from.Address, out var bucket) && !bucket.Take(server.Now)) return;
        var mark = UsedRequests.MarkOf(request);
        if (_used.Contains(mark)) return;
        _opening.Add(from);
        server.RunForLogin(() => Open(request, mark), (guest, failure) =>
        {
            _opening.Remove(from);
            if (failure != null) Refuse(from, RSPAuthErrorStatus.InternalServerError);
            else if (guest == null) Suspect(from);
            else if (guest.Signature == null)
            {
                Suspect(from);
                Refuse(from, RSPAuthErrorStatus.InvalidSessionID);
            }
            else if (_used.Add(mark)) LetIn(guest, from);
        });
    }

    /// <returns>The login request; null if it isn't valid for this server. It has no signature if the sender isn't a player.</returns>
    private Guest? Open(byte[] bytes, UInt128 mark)
    {
        if (key.Decrypt(bytes) is not { } plain) return null;
        try
        {
            var request = Serializer.Deserialize(new ORDAuthRequest(), plain)!;
            if (request.authCode is not { Length: 16 } || !request.isValid() || request.playfabID is not { Length: > 0 }) return null;
            if (!options.Backend.IsPlayer(request.playfabID, request.playfabSessionID)) return new(request, null);
            _used.Keep(mark);
            return new(request, key.Sign(request.authCode));
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException or ArgumentException)
        {
            return null;
        }
    }

    private void Suspect(IPEndPoint from)
    {
        if (_suspects.Count >= MaxSuspects) _suspects.Clear();
        _suspects.TryAdd(from.Address, new(2, 2));
    }

    private void Refuse(IPEndPoint from, RSPAuthErrorStatus reason) =>
        hub.AnswerStranger(from, MessageType.AUTH_response_Error, NetworkMessage.Of(new RSPAuthRequestError { response = reason }));

    private void LetIn(Guest guest, IPEndPoint from)
    {
        var player = guest.Request.playfabID;
        if (hub.MatchOf(player) is not { IsRun: false } match) Admit(guest, from);
        else
            server.RunForLogin(() => options.Backend.IsIn(match.Plan, player), (isIn, failure) =>
            {
                // The player gave up the race while he was disconnected, so he may join another one or a room.
                if (!isIn && failure == null) match.Release(player);
                Admit(guest, from);
            });
    }

    private void Admit(Guest guest, IPEndPoint from)
    {
        var request = guest.Request;
        // Players who are known here keep their place even if the server is full, above all in a race.
        if (hub.PlayerCount < options.Capacity || hub.Find(request.playfabID) != null || hub.MatchOf(request.playfabID) != null)
        {
            Welcome(guest, from);
            return;
        }
        _waiters.RemoveAll(waiter => waiter.Guest.Request.playfabID == request.playfabID);
        var place = new Waiter(NewId(), guest, from, server.Now);
        _waiters.Add(place);
        hub.Say(from, MessageType.AUTH_response_LoginQueue, NetworkMessage.Of(new RSPAuthRequestQueue
        {
            verificationCode = guest.Signature!, queuePosition = _waiters.Count, sessionTicket = place.Ticket,
        }));
    }

    private void Welcome(Guest guest, IPEndPoint from)
    {
        var request = guest.Request;
        // If the same request comes again, its answer was lost, and the session stays as it is.
        var session = hub.Find(request.playfabID);
        if (session == null || !session.Address.Equals(from) || !session.HasKey(request.authCode))
            hub.Add(session = new(NewId(), request.playfabID, request.authCode, from, socket));
        var status = hub.MatchOf(request.playfabID) is { IsOver: false } ? RSPAuthSuccessStatus.MatchInProgress
            : hub.IsInQueue(request.playfabID) ? RSPAuthSuccessStatus.AlreadyInQueue : RSPAuthSuccessStatus.Successfull;
        hub.Say(from, MessageType.AUTH_response_Success, NetworkMessage.Of(new RSPAuthRequestSuccess
        {
            verificationCode = guest.Signature!, response = status, playerSessionID = session.Id,
        }));
    }

    /// <summary>A random id that nobody can guess.</summary>
    private static long NewId() => BitConverter.ToInt64(RandomNumberGenerator.GetBytes(8)) & long.MaxValue;

    // ---- The login queue ----

    /// <summary>Answers the ping of a player in the login queue with his place there.</summary>
    public void Ping(byte[] bytes, IPEndPoint from)
    {
        if (bytes.Length < 8) return;
        var ticket = BitConverter.ToInt64(bytes);
        var place = _waiters.FindIndex(waiter => waiter.Ticket == ticket && waiter.Address.Equals(from));
        if (place < 0) return;
        _waiters[place].Heard = server.Now;
        var waiter = _waiters[place];
        new PlayerSession(ticket, waiter.Guest.Request.playfabID, waiter.Guest.Request.authCode, from, socket)
            .Send(MessageType.HUB_response_LoginQueue, NetworkMessage.Of(new RSPLoginQueue { queuePosition = place + 1 }));
    }

    public void Update(double now)
    {
        if (_waiters.Count == 0) return;
        _waiters.RemoveAll(waiter => now - waiter.Heard > WaiterForgottenAfter);
        while (_waiters.Count > 0 && hub.PlayerCount < options.Capacity)
        {
            var next = _waiters[0];
            _waiters.RemoveAt(0);
            Welcome(next.Guest, next.Address);
        }
    }
}

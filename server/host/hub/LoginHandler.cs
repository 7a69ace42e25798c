using System.Net;
using System.Security.Cryptography;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// Logs players in. Decrypting a login request is expensive, so it happens on other threads, and
/// only a limited number may wait for it. While many wait, an address that has sent invalid
/// requests may only send two a second. If the server is full, players wait in a queue.
/// </summary>
internal sealed class LoginHandler(
    MessageRouter router,
    MatchServer server,
    MatchServerOptions options,
    DatagramSocket socket,
    ServerKeyPair key)
{
    private const int MaxPendingRequests = 1000,
        MaxRateLimitedAddresses = 10_000,
        PendingRequestsBeforeRateLimiting = 50;
    private const double LoginQueuePingTimeoutSeconds = 30;

    /// <summary>
    /// A login request, and the signature that proves to the player that this is the true server.
    /// The signature is null if the request must be refused, because its ticket from the backend isn't the player's.
    /// </summary>
    private sealed record DecryptedLoginRequest(ORDAuthRequest Request, byte[]? ServerSignatureOfAuthCode);

    private sealed class WaitingPlayer(
        long ticket,
        DecryptedLoginRequest checkedRequest,
        IPEndPoint address,
        double lastPingTime)
    {
        public long QueueEntryId => ticket;
        public DecryptedLoginRequest Login => checkedRequest;
        public IPEndPoint Address => address;
        public double LastPingTime = lastPingTime;
    }

    private readonly Dictionary<IPAddress, TokenBucket> _rateLimitsByAddress = [];
    private readonly List<WaitingPlayer> _waitingPlayers = [];

    /// <summary>
    /// The players who have just been let in from the queue. If the message that tells a player
    /// so was lost, his game goes on asking for his place in the queue, and gets the message again.
    /// </summary>
    private readonly List<WaitingPlayer> _admittedPlayers = [];

    /// <summary>
    /// The senders of requests that are being decrypted. A game repeats its
    /// request until it is answered; meanwhile the repeats are ignored.
    /// </summary>
    private readonly HashSet<IPEndPoint> _sendersBeingChecked = [];

    private readonly UsedLoginRequests _usedLoginRequests = new(options.KeyFolder, server.Log);

    public void Receive(byte[] request, IPEndPoint from)
    {
        if (request.Length < 16 || _sendersBeingChecked.Count >= MaxPendingRequests
            || _sendersBeingChecked.Contains(from)
            || (_sendersBeingChecked.Count > PendingRequestsBeforeRateLimiting
                && _rateLimitsByAddress.TryGetValue(from.Address, out var requestLimit)
                && !requestLimit.TryTakeToken(server.Now)))
            return;
        var fingerprint = UsedLoginRequests.GetFingerprint(request);
        if (_usedLoginRequests.Contains(fingerprint)) return;
        _sendersBeingChecked.Add(from);
        server.RunLoginInBackground(() => Open(request, fingerprint), (checkedRequest, failure) =>
        {
            _sendersBeingChecked.Remove(from);
            if (failure != null)
                SendRefusal(from, RSPAuthErrorStatus.InternalServerError);
            else if (checkedRequest == null)
                LimitRequestsFromAddress(from);
            else if (checkedRequest.ServerSignatureOfAuthCode == null)
            {
                LimitRequestsFromAddress(from);
                SendRefusal(from, RSPAuthErrorStatus.InvalidSessionID);
            }
            else if (_usedLoginRequests.Add(fingerprint)) CheckUnfinishedRaceAndAdmit(checkedRequest, from);
        });
    }

    /// <returns>
    /// The login request with the server's signature; null if the request can't be read or is incomplete. The
    /// signature is null if the login must be refused, because the ticket from the backend isn't the player's.
    /// </returns>
    private DecryptedLoginRequest? Open(byte[] bytes, UInt128 fingerprint)
    {
        if (key.Decrypt(bytes) is not { } decryptedBytes) return null;
        try
        {
            var request = Serializer.Deserialize(new ORDAuthRequest(), decryptedBytes)!;
            if (request.authCode is not { Length: 16 } || !request.isValid()
                || request.playfabID is not { Length: > 0 })
                return null;
            if (!options.Backend.IsLoginTicketOfPlayer(request.playfabID, request.playfabSessionID))
                return new(request, null);
            _usedLoginRequests.StoreFingerprint(fingerprint);
            return new(request, key.Sign(request.authCode));
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException or ArgumentException)
        {
            return null;
        }
    }

    private void LimitRequestsFromAddress(IPEndPoint from)
    {
        if (_rateLimitsByAddress.Count >= MaxRateLimitedAddresses) _rateLimitsByAddress.Clear();
        _rateLimitsByAddress.TryAdd(from.Address, new(2, 2));
    }

    private void SendRefusal(IPEndPoint from, RSPAuthErrorStatus reason) =>
        router.ReplyToUnauthenticatedSender(from, MessageType.AUTH_response_Error,
            NetworkMessage.FromBody(new RSPAuthRequestError { response = reason }));

    private void CheckUnfinishedRaceAndAdmit(DecryptedLoginRequest checkedRequest, IPEndPoint from)
    {
        var player = checkedRequest.Request.playfabID;
        if (router.FindMatch(player) is not { IsRaceFinished: false } match)
            AdmitOrQueue(checkedRequest, from);
        else
            server.RunLoginInBackground(() => options.Backend.IsPlayerInMatch(match.RaceSettingsAndTeams, player),
                (isInMatch, failure) =>
                {
                    // The player gave up the race while he was disconnected, so he may join another one or a room.
                    if (!isInMatch && failure == null) match.Release(player);
                    AdmitOrQueue(checkedRequest, from);
                });
    }

    private void AdmitOrQueue(DecryptedLoginRequest checkedRequest, IPEndPoint from)
    {
        var request = checkedRequest.Request;
        // A player who is still logged in or has a match here needn't queue, even if the server is full.
        if ((router.PlayerCount < options.MaxPlayers && _waitingPlayers.Count == 0)
            || router.FindSession(request.playfabID) != null || router.FindMatch(request.playfabID) != null)
        {
            StartSession(checkedRequest, from);
            return;
        }
        if (server.IsClosedToNewRaces)
        {
            SendRefusal(from, RSPAuthErrorStatus.ServiceUnavailable);
            return;
        }
        // A game repeats its request if the answer is lost or late. The player then keeps his place. He also
        // keeps his ticket, because the two answers can overtake each other, and his game uses the one that comes last.
        var place = _waitingPlayers.FindIndex(other => other.Login.Request.playfabID == request.playfabID);
        var ticket = place >= 0 && _waitingPlayers[place].Address.Equals(from)
            ? _waitingPlayers[place].QueueEntryId
            : CreateRandomId();
        var waitingPlayer = new WaitingPlayer(ticket, checkedRequest, from, server.Now);
        if (place >= 0)
            _waitingPlayers[place] = waitingPlayer;
        else
        {
            place = _waitingPlayers.Count;
            _waitingPlayers.Add(waitingPlayer);
        }
        router.SendUnencrypted(from, MessageType.AUTH_response_LoginQueue, NetworkMessage.FromBody(
            new RSPAuthRequestQueue
            {
                verificationCode = checkedRequest.ServerSignatureOfAuthCode!,
                queuePosition = place + 1,
                sessionTicket = waitingPlayer.QueueEntryId,
            }));
    }

    private void StartSession(DecryptedLoginRequest checkedRequest, IPEndPoint from)
    {
        var request = checkedRequest.Request;
        // A repeated request means that the answer was lost. The player then keeps the session that he already has.
        var session = router.FindSession(request.playfabID);
        if (session == null || !session.Address.Equals(from) || !session.HasKey(request.authCode))
            router.Add(session = new(CreateRandomId(), request.playfabID, request.authCode, from, socket));
        var status = router.FindMatch(request.playfabID) is { IsOver: false } ? RSPAuthSuccessStatus.MatchInProgress
            : router.IsInQueue(request.playfabID) ? RSPAuthSuccessStatus.AlreadyInQueue
            : RSPAuthSuccessStatus.Successfull;
        router.SendUnencrypted(from, MessageType.AUTH_response_Success, NetworkMessage.FromBody(
            new RSPAuthRequestSuccess
            {
                verificationCode = checkedRequest.ServerSignatureOfAuthCode!,
                response = status,
                playerSessionID = session.Id,
            }));
    }

    /// <summary>A random id that nobody can guess.</summary>
    private static long CreateRandomId() => BitConverter.ToInt64(RandomNumberGenerator.GetBytes(8)) & long.MaxValue;

    // ---- The login queue ----

    /// <summary>Answers the ping of a player in the login queue with his place there.</summary>
    public void Ping(byte[] bytes, IPEndPoint from)
    {
        if (bytes.Length < 8) return;
        var ticket = BitConverter.ToInt64(bytes);
        var place = _waitingPlayers.FindIndex(waitingPlayer =>
            waitingPlayer.QueueEntryId == ticket && waitingPlayer.Address.Equals(from));
        if (place < 0)
        {
            RepeatAdmission(ticket, from);
            return;
        }
        _waitingPlayers[place].LastPingTime = server.Now;
        // The server is about to stop, so it will never be this player's turn. He
        // keeps his place, because the refusal may get lost, and then he asks again.
        if (server.IsClosedToNewRaces)
        {
            SendRefusal(from, RSPAuthErrorStatus.ServiceUnavailable);
            return;
        }
        var waitingPlayer = _waitingPlayers[place];
        new PlayerSession(ticket, waitingPlayer.Login.Request.playfabID, waitingPlayer.Login.Request.authCode, from,
                socket)
            .Send(MessageType.HUB_response_LoginQueue,
                NetworkMessage.FromBody(new RSPLoginQueue { queuePosition = place + 1 }));
    }

    private void RepeatAdmission(long ticket, IPEndPoint from)
    {
        var admittedPlayer =
            _admittedPlayers.Find(player => player.QueueEntryId == ticket && player.Address.Equals(from));
        // If the player has logged in again since then, the old login must not replace his new session.
        if (admittedPlayer?.Login is { Request: var request } login
            && router.FindSession(request.playfabID)?.HasKey(request.authCode) == true)
            StartSession(login, from);
    }

    public void Update(double now)
    {
        _admittedPlayers.RemoveAll(player => now - player.LastPingTime > LoginQueuePingTimeoutSeconds);
        if (_waitingPlayers.Count == 0 || server.IsClosedToNewRaces) return;
        _waitingPlayers.RemoveAll(waitingPlayer => now - waitingPlayer.LastPingTime > LoginQueuePingTimeoutSeconds);
        while (_waitingPlayers.Count > 0 && router.PlayerCount < options.MaxPlayers)
        {
            var next = _waitingPlayers[0];
            _waitingPlayers.RemoveAt(0);
            next.LastPingTime = now;
            _admittedPlayers.Add(next);
            StartSession(next.Login, next.Address);
        }
    }
}

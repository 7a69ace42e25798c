/*
 * Sends usage events to the backend as a client would and then reads the storage to see what was
 * kept. An installation first asks for a signing key, which also records the player's consent;
 * each package then carries a checksum made with that key. Forgetting the installation deletes its
 * events and ends the consent. Game log entries take another way in, through Analytics_Log, but
 * land in the same store and need the same consent. The test career and the installation ID are
 * shared by the helpers of each test.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>How the backend collects and deletes usage events.</summary>
public sealed class UsageEventStorageTests : IDisposable
{
    private readonly TestCareer _career = new();
    private readonly string _installationId = $"{Guid.NewGuid()}";

    public void Dispose() => _career.Dispose();

    /// <summary>
    /// Builds a package with two events, of which only the first has a field of its own. The times
    /// and ages aren't part of the stored body, so the second event is stored as an empty object.
    /// </summary>
    private string Body(string userId) => "{\"global_parameters\":{\"timestamp\":9,\"user_id\":\"" + userId
        + "\",\"session_id\":\"s\"},\"events\":"
        + "{\"session\":[{\"timestamp\":63900000000000,\"event_age\":1,\"session_length\":42},{\"timestamp\":63900000000001,\"event_age\":0}]}}";

    /// <summary>
    /// Runs a new transaction at each access, so it shows the state at that moment.
    /// </summary>
    private List<StoredUsageEvent> StoredEvents => _career.Server.Storage.Transaction(UsageEventCollector.GetEvents);

    [Fact]
    public void Usage_events_are_stored_once_and_deleted_on_request()
    {
        var key = _career.SendRequest(new StartEventsRequest(_installationId)).Key;
        // A second start must return the same key, or packages signed with the first one would
        // become invalid.
        Assert.Equal(key, _career.SendRequest(new StartEventsRequest(_installationId)).Key);
        // Sends the identical package twice, as a client does when it missed the reply. The two
        // events must not become four.
        for (var i = 0; i < 2; i++)
            _career.SendRequest(new EventPackageRequest(_installationId,
                UsageEventCollector.ComputeChecksum(Body(_installationId), key), Body(_installationId)));
        Assert.Equal(["{\"session_length\":42}", "{}"], StoredEvents.Select(entry => entry.Body));

        _career.SendRequest(new ForgetEventsRequest(_installationId));
        Assert.Empty(StoredEvents);
        // The old key no longer helps after the deletion: until the installation starts again, its
        // packages are refused.
        Assert.Throws<RequestFailedException>(() => _career.SendRequest(new EventPackageRequest(_installationId,
            UsageEventCollector.ComputeChecksum(Body(_installationId), key), Body(_installationId))));
    }

    /// <summary>
    /// A player's events may arrive while his earlier ones are being deleted,
    /// because a shared database carries out both requests at the same time.
    /// </summary>
    [Fact]
    public void Events_that_arrive_during_their_senders_deletion_are_deleted_too()
    {
        // The outcome depends on timing, so the race is repeated. Even rounds delete the events of
        // the installation, odd rounds the whole player.
        for (var i = 0; i < 50; i++)
        {
            string? ticket = null, source = $"{Guid.NewGuid()}";
            // The login must come first: it fills the ticket that the later requests of this round
            // use.
            var player = ((LoginReply)SendRequest(new LoginRequest($"device-{source}"))!).PlayerId;
            var checksum = UsageEventCollector.ComputeChecksum(Body(source),
                ((UsageEventSigningKeyReply)SendRequest(new StartEventsRequest(source))!).Key);
            // Either side may finish first. The package's reply isn't checked, because only the
            // empty store at the end matters.
            Parallel.Invoke(() => SendRequest(new EventPackageRequest(source, checksum, Body(source))), () =>
                _career.Server.Storage.Transaction(session =>
                {
                    if (i % 2 == 0)
                        UsageEventCollector.DeleteEvents(session, new(source));
                    else
                        PlayerRecord.Delete(session, player);
                    return true;
                }));

            object? SendRequest(object request) => _career.Server.HandleRequest(request, ref ticket).Reply;
        }
        Assert.Empty(StoredEvents);
    }

    [Fact]
    public void Usage_events_with_a_wrong_checksum_sender_or_format_are_refused()
    {
        var key = _career.SendRequest(new StartEventsRequest(_installationId)).Key;
        // The first body is signed with a wrong key and the second names another sender. The other
        // three are signed correctly but malformed: an array at the top, a number instead of the
        // events, and a number inside the list of events.
        foreach (var (body, with) in new[]
            {
                (Body(_installationId), "another"), (Body("somebody"), key), ("[]", key),
                ("{\"events\":7}", key), (Body(_installationId).Replace("_age\":0", "_age\":0}, 3, {\"a\":1"), key)
            })
            Assert.Equal(BackendErrorCode.InvalidRequest, Assert.Throws<RequestFailedException>(() =>
                _career.SendRequest(new EventPackageRequest(_installationId,
                    UsageEventCollector.ComputeChecksum(body, with), body))).Error.Code);
        // The last package also contains well-formed events. It must be refused as a whole, so
        // even those aren't stored.
        Assert.Empty(StoredEvents);
    }

    [Fact]
    public void The_stored_events_of_one_player_have_a_size_limit()
    {
        // Without this consent nothing would be stored, and the limit would never be reached.
        _career.SendRequest(new StartEventsRequest(_installationId));
        var logs = new RequestLogAnalytics
        {
            source = _installationId,
            logs = [.. Enumerable.Repeat(new AnalyticsLog { category = "Session", json = new('x', 9_000) }, 100)]
        };
        // Twenty requests with 100 entries of 9,000 characters make 18 million characters, well
        // above the limit. The lower bound below shows that reaching it doesn't empty the store.
        for (var i = 0; i < 20; i++)
        {
            _career.Clock.ShiftTime(TimeSpan.FromSeconds(1));
            _career.Call(server => server.Analytics_Log(logs));
        }
        Assert.InRange(_career.QueryNumber("SELECT sum(length(body)) FROM events"), 5_000_000, 10_000_000);
    }

    [Fact]
    public void Logged_events_are_only_stored_with_the_players_consent()
    {
        var logs = new RequestLogAnalytics
            { source = _installationId, logs = [new() { category = "Session", json = "{}" }] };
        _career.Call(server => server.Analytics_Log(logs));
        // The player has agreed to the collection of usage events, but only on another machine.
        _career.SendRequest(new StartEventsRequest($"{Guid.Empty}"));
        _career.Call(server => server.Analytics_Log(logs));
        Assert.Empty(StoredEvents);
        _career.SendRequest(new StartEventsRequest(_installationId));
        _career.Call(server => server.Analytics_Log(logs));
        // Single also proves that the two earlier attempts weren't kept and added later, once the
        // consent was there.
        Assert.Equal("log Session", StoredEvents.Single().Type);
        _career.SendRequest(new ForgetEventsRequest(_installationId));
        Assert.Empty(StoredEvents);
    }
}

/*
 * Drives a test backend through the life of a sender of usage events: StartEventsRequest yields a
 * key, packages carry a checksum made from their body and that key, and forgetting the sender
 * deletes what was kept. Logs sent to Analytics_Log land in the same store and need the same
 * consent. xUnit creates a new instance for each test, so every test has its own career and random
 * sender. Results are read directly from storage, not from replies.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>How the backend collects and deletes usage events.</summary>
public sealed class EventTests : IDisposable
{
    private readonly TestCareer _career = new();
    private readonly string _source = $"{Guid.NewGuid()}";

    public void Dispose() => _career.Dispose();

    /// <summary>
    /// Stored bodies lack timestamp and event_age, so these two events are kept as
    /// {"session_length":42} and {}. The user_id must equal the source of the request that carries
    /// the body.
    /// </summary>
    private string Body(string user) => "{\"global_parameters\":{\"timestamp\":9,\"user_id\":\"" + user + "\",\"session_id\":\"s\"},\"events\":"
        + "{\"session\":[{\"timestamp\":63900000000000,\"event_age\":1,\"session_length\":42},{\"timestamp\":63900000000001,\"event_age\":0}]}}";

    private List<KeptEvent> StoredEvents => _career.Server.Storage.Transaction(EventCollector.All);

    [Fact]
    public void Each_event_is_kept_once_until_its_sender_wants_to_be_forgotten()
    {
        var key = _career.SendRequest(new StartEventsRequest(_source)).Key;
        Assert.Equal(key, _career.SendRequest(new StartEventsRequest(_source)).Key);
        // The same package goes out twice, yet two events are expected below and not four.
        for (var i = 0; i < 2; i++) _career.SendRequest(new EventPackageRequest(_source, EventCollector.Checksum(Body(_source), key), Body(_source)));
        Assert.Equal(["{\"session_length\":42}", "{}"], StoredEvents.Select(entry => entry.Body));

        _career.SendRequest(new ForgetEventsRequest(_source));
        Assert.Empty(StoredEvents);
        Assert.Throws<RequestFailedException>(() => _career.SendRequest(new EventPackageRequest(_source, EventCollector.Checksum(Body(_source), key), Body(_source))));
    }

    /// <summary>
    /// A player's events may arrive while his earlier ones are being deleted,
    /// because a shared database carries out both requests at the same time.
    /// </summary>
    [Fact]
    public void Whoever_is_forgotten_while_a_package_is_on_its_way_is_forgotten_with_it()
    {
        for (var i = 0; i < 50; i++)
        {
            string? ticket = null, source = $"{Guid.NewGuid()}";
            var player = ((LoginReply)Ask(new LoginRequest($"device-{source}"))!).PlayerId;
            var checksum = EventCollector.Checksum(Body(source), ((EventsKeyReply)Ask(new StartEventsRequest(source))!).Key);
            // Only the first action calls Ask, so the two threads don't share the captured ticket.
            // Its reply is dropped, because the package may come before or after the deletion;
            // what counts is that nothing remains in either case.
            Parallel.Invoke(() => Ask(new EventPackageRequest(source, checksum, Body(source))), () => _career.Server.Storage.Transaction(session =>
            {
                if (i % 2 == 0) EventCollector.Forget(session, new(source));
                else PlayerRecord.Delete(session, player);
                return true;
            }));

            object? Ask(object request) => _career.Server.Handle(request, ref ticket).Reply;
        }
        Assert.Empty(StoredEvents);
    }

    [Fact]
    public void A_package_with_a_wrong_checksum_sender_or_shape_is_refused_whole()
    {
        var key = _career.SendRequest(new StartEventsRequest(_source)).Key;
        // The last body becomes a list of two good events, the number 3 and an event with nothing
        // but "a". Its good events must not be kept either, which the check for an empty store
        // proves.
        foreach (var (body, with) in new[] { (Body(_source), "another"), (Body("somebody"), key), ("[]", key), ("{\"events\":7}", key), (Body(_source).Replace("_age\":0", "_age\":0}, 3, {\"a\":1"), key) })
            Assert.Equal(BackendErrorCode.InvalidRequest, Assert.Throws<RequestFailedException>(() => _career.SendRequest(new EventPackageRequest(_source, EventCollector.Checksum(body, with), body))).Error.Code);
        Assert.Empty(StoredEvents);
    }

    [Fact]
    public void Whoever_sends_without_end_fills_no_disk()
    {
        _career.SendRequest(new StartEventsRequest(_source));
        // One request holds 100 logs of 9,000 characters, so 20 requests bring 18,000,000. The
        // lower bound below shows that logs are kept at all, the upper one that they stop piling
        // up.
        var logs = new RequestLogAnalytics { source = _source, logs = [.. Enumerable.Repeat(new AnalyticsLog { category = "Session", json = new('x', 9_000) }, 100)] };
        for (var i = 0; i < 20; i++)
        {
            _career.Clock.Move(TimeSpan.FromSeconds(1));
            _career.Call(server => server.Analytics_Log(logs));
        }
        Assert.InRange(_career.Query("SELECT sum(length(body)) FROM events"), 5_000_000, 10_000_000);
    }

    [Fact]
    public void The_copy_of_events_needs_the_same_consent()
    {
        var logs = new RequestLogAnalytics { source = _source, logs = [new() { category = "Session", json = "{}" }] };
        _career.Call(server => server.Analytics_Log(logs));
        // The player has only agreed to usage events on another machine.
        _career.SendRequest(new StartEventsRequest($"{Guid.Empty}"));
        _career.Call(server => server.Analytics_Log(logs));
        Assert.Empty(StoredEvents);
        _career.SendRequest(new StartEventsRequest(_source));
        _career.Call(server => server.Analytics_Log(logs));
        // Single also proves that the two logs sent before this sender's consent were dropped and
        // not merely delayed.
        Assert.Equal("log Session", StoredEvents.Single().Type);
        _career.SendRequest(new ForgetEventsRequest(_source));
        Assert.Empty(StoredEvents);
    }
}

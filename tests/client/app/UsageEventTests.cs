/*
 * Checks what the game records about a player's usage, from the consent down to the text of a
 * request. Some tests run the whole game: they change the consent, spend money through Play and
 * read the events back from a backend's storage. Others build the event sender alone, give it a
 * fake HTTP handler and drive it with chosen values for Update, so they need no collecting server.
 * The last ones compare request bodies with exact text.
 */
using Backend;
using Career;
using Engine;
using Harbrook.TallyhornEvents;

namespace Tests;

/// <summary>Tests which usage events are recorded about the player, in the whole game with its backend.</summary>
public sealed class UsageEventTests : IDisposable
{
    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-usage-").FullName;

    public void Dispose() => Directory.Delete(_profileFolder, recursive: true);

    /// <summary>
    /// The cast throws unless the current backend is the embedded one, so a game must be running
    /// with it when this is called.
    /// </summary>
    private static T QueryStorage<T>(Func<IDatabaseSession, T> query) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.Storage.Transaction(query);

    private static List<StoredUsageEvent> StoredEvents => QueryStorage(UsageEventCollector.GetEvents);

    /// <summary>
    /// Whether the event is about the code that sends usage events, not about the player.
    /// The test ignores such events, because the game sends only a random share of them.
    /// </summary>
    private static bool IsMetricAboutEventSending(StoredUsageEvent entry) => entry.Type.StartsWith("hbtallyhorn.");

    /// <summary>Whether this is one of the copies of usage events that the game stores in its backend.</summary>
    private static bool IsLoggedCopyOfEvent(StoredUsageEvent entry) => entry.Type.StartsWith("log ");

    private bool HasEventFile => File.Exists(Path.Combine(_profileFolder, "Tallyhorn.data"));

    /// <summary>
    /// The snapshot has to come before the spending, because the purchase event reports the change
    /// in money, here -100. The frames afterwards give the game time to pass the event on to the
    /// storage.
    /// </summary>
    private static void Play(StartedGame game)
    {
        var finances = Game.instance.financeManager;
        TallyhornManager.SaveCurrencyDataSnapshot();
        finances.SetMoney(finances.money - 100);
        TallyhornManager.OnVirtualCurrencyPurchaseEvent(TallyhornManager.VCPurchaseEvent.CardUpgrade,
            CurrencyType.Money, finances.money, true);
        game.World.RunFrames(600);
    }

    [Fact]
    public void Usage_is_recorded_only_after_consent_and_deleted_when_consent_is_withdrawn()
    {
        // This is not a using declaration, because the game must be closed before the files are
        // searched at the end.
        var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        Play(game);
        game.MinimiseForMinutes(1);
        Assert.Empty(StoredEvents);
        Assert.False(HasEventFile);
        Assert.False(Preferences.Has(PreferenceKeys.UsageEventsInstallationId));

        UsageConsent.SetConsent(true);
        var source = UsageConsent.Source!;
        Play(game);
        World.Current.Pause(true);
        // Pausing leaves unsent events in a file. After the game has resumed and run on, they are
        // in the storage and the file is gone.
        Assert.True(HasEventFile);
        World.Current.Pause(false);
        Play(game);
        Assert.False(HasEventFile);
        // The two purchases come from the two calls of Play since the consent; the one made before
        // it is not among them. The pairs are sorted by type name, so the expected list must be
        // too. The copies checked next match these events one for one: 1 + 1 + 1 + 2 = 5.
        Assert.Equal([("client_init", 1), ("init", 1), ("session", 1), ("virtual_currency_purchase", 2)],
            StoredEvents.Where(entry => !IsMetricAboutEventSending(entry) && !IsLoggedCopyOfEvent(entry))
                .GroupBy(entry => entry.Type).Select(kind => (kind.Key, kind.Count())).Order());
        Assert.Equal(5, StoredEvents.Count(IsLoggedCopyOfEvent));
        Assert.Contains("\"currency_amount\":-100,\"currency_name\":\"Money\"",
            StoredEvents.Find(entry => entry.Type == "virtual_currency_purchase")!.Body);

        UsageConsent.SetConsent(false);
        Play(game);
        Assert.Empty(StoredEvents);
        Assert.Equal(0,
            QueryStorage(session => session.Query("SELECT count(*) FROM event_sources", row => row.GetInt32(0))[0]));
        Assert.False(Preferences.Has(PreferenceKeys.UsageEventsInstallationId)
            || Preferences.Has(PreferenceKeys.UsageDataDeletionRequests) || HasEventFile);

        // No file contains the installation's ID any more, not even a backup or the unused part of a database file.
        game.Dispose();
        // Latin-1 turns every byte into one character, so the ID can also be found inside binary
        // files.
        Assert.DoesNotContain(Directory.GetFiles(_profileFolder, "*", SearchOption.AllDirectories),
            file => File.ReadAllText(file, System.Text.Encoding.Latin1).Contains(source));
    }

    [Fact]
    public void Consent_given_to_one_backend_does_not_hold_for_another()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "friend"));
        using var service = new BackendService(server, 0);
        // Consent given without an address leaves the friend's server empty, even when the same
        // profile visits it next. Events appear there once consent is given at its own address.
        At(null, () => UsageConsent.SetConsent(true));
        At(service.Address, () => { });
        Assert.Empty(server.Storage.Transaction(UsageEventCollector.GetEvents));
        At(service.Address, () => UsageConsent.SetConsent(true));
        Assert.NotEmpty(server.Storage.Transaction(UsageEventCollector.GetEvents));
        At(null, () => UsageConsent.SetConsent(false));
        At(service.Address, () => UsageConsent.SetConsent(false));
        Assert.Empty(server.Storage.Transaction(UsageEventCollector.GetEvents));

        // Each call starts a game on the same profile, so saved settings carry over. The consent
        // changes before Play, so the purchase falls under the new choice, and the game is closed
        // on return, before the caller reads the server's storage.
        void At(string? address, Action changeConsent)
        {
            using var game = new StartedGame(_profileFolder, new() { BackendAddress = address }).WaitForHomeScreen();
            changeConsent();
            Play(game);
        }
    }

    [Fact]
    public void Giving_up_a_race_records_the_end_of_its_match()
    {
        using var run = new RaceTestFixture();
        UsageConsent.SetConsent(true);
        run.Race(new(4, LapCount: 5));
        var menu = ((SessionHUD)UIManager.instance.currentScreen!).optionsMenu;
        menu.Show();
        run.Press(menu.forfeitRaceButton);
        run.Press(menu.confirmForfeitButton);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // The match event may reach the storage after the home screen appears, so the test runs on
        // until it is there.
        run.RunUntil(() => StoredEvents.Exists(entry => entry.Type == "match"));
    }

    /// <summary>
    /// A stand-in for the server that collects usage events. It replies with the status that the test has set, and
    /// stores what it receives.
    /// </summary>
    private sealed class FakeEventCollector : HttpMessageHandler
    {
        public System.Net.HttpStatusCode ReplyStatus;
        public readonly List<string> ReceivedRequestBodies = [];

        protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request,
            CancellationToken cancellationToken)
        {
            // Metrics are sent at random, so they get a plain 200 reply and are not recorded.
            // Otherwise they would upset the count of request bodies.
            if (request.RequestUri!.Host == TallyhornDatadog.Host) return Task.FromResult(new HttpResponseMessage());
            using var body = new StreamReader(request.Content!.ReadAsStream(cancellationToken));
            ReceivedRequestBodies.Add(body.ReadToEnd());
            return Task.FromResult(new HttpResponseMessage(ReplyStatus));
        }
    }

    /// <summary>
    /// Of the 25 queued events, the first package takes 20. After 503 or 429 they stay in the
    /// queue, so 25 wait and nothing is dropped; after 400 that package is dropped and 25 - 20 = 5
    /// wait.
    /// </summary>
    [Theory]
    [InlineData(503, 25, 0)]
    [InlineData(429, 25, 0)]
    [InlineData(400, 5, 1)]
    public void Events_are_sent_again_after_a_temporary_failure_but_dropped_after_a_refusal(int status,
        int waitingEventCount, int droppedPackageCount)
    {
        Services.Current = new Services(new(), 1);
        var collector = new FakeEventCollector { ReplyStatus = (System.Net.HttpStatusCode)status };
        using var eventSender = new Tallyhorn(null, "u", collector) { SessionId = "s" };
        eventSender.Setup(new("key", "secret"));
        eventSender.Start();
        for (var i = 0; i < 25; i++) new Session { SessionLengthSeconds = i }.Queue(eventSender);
        eventSender.Update(0);
        eventSender.Update(1);
        Assert.Equal((waitingEventCount, droppedPackageCount),
            (eventSender.UnsentUsageEventCount, eventSender.DroppedEventPackageCount));

        // After a failure, the game waits before it sends the usage events again. They stay in the same order.
        eventSender.Update(2);
        Assert.Single(collector.ReceivedRequestBodies);
        eventSender.Update(60);
        // The second body shows what was kept: the event with length 0 comes again after a
        // temporary failure, while length 20 is the first one left after a refusal. The doubled
        // brace stands for one closing brace, which marks the end of the number.
        Assert.Contains($"\"session_length\":{(waitingEventCount == 25 ? 0 : 20)}}}",
            collector.ReceivedRequestBodies[1]);
    }

    /// <summary>A stand-in for the server that collects usage events. It always sends the same reply.</summary>
    private sealed class FixedReplyHandler(string reply) : HttpMessageHandler
    {
        protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request,
            CancellationToken cancellationToken) =>
            Task.FromResult(new HttpResponseMessage { Content = new StringContent(reply) });
    }

    /// <summary>
    /// The first reply holds one complete property, one with a number as its name, and an entry of
    /// another type; the last two are passed over without an error. The second reply is not JSON,
    /// so nothing is received or stored and both values stay null.
    /// </summary>
    [Theory]
    [InlineData(
        """{"content":[{"type":"user_property","name":"a","value":"1"},{"type":"user_property","name":3},{"type":"song"}]}""",
        "1", TransmitResponseError.None)]
    [InlineData("a page of a hotel's network", null, TransmitResponseError.FailedToParseResponseFromServer)]
    public void User_properties_in_the_usage_event_servers_reply_are_stored_and_sent_to_subscribers(string reply,
        string? expectedValue, TransmitResponseError error)
    {
        Services.Current = new Services(new(), 1);
        string? receivedValue = null;
        EventDispatcher.GlobalInstance.AddSubscriber(ServerResponse.EventDispatcherEventName,
            userProperty => receivedValue = ((UserProperty)userProperty!).value, this);
        using (var eventSender = new Tallyhorn(_profileFolder, "u", new FixedReplyHandler(reply)) { SessionId = "s" })
        {
            eventSender.Start();
            TransmitResponse? response = null;
            new Session().TransmitWithResponse(eventSender, transmitResponse => response = transmitResponse);
            // Before Setup the sender cannot send, so the callback runs within the call itself and
            // reports an error.
            Assert.Equal(TransmitResponseError.SenderNotReady, response!.error);
            eventSender.Setup(new("key", "secret"));
            new Session().TransmitWithResponse(eventSender, transmitResponse => response = transmitResponse);
            eventSender.Update(0);
            Assert.Equal(error, response.error);
        }
        // The first sender is disposed by now, and this one has been neither set up nor started,
        // so the property it knows comes from the shared folder.
        using var next = new Tallyhorn(_profileFolder, "u", new FixedReplyHandler(reply));
        Assert.Equal((expectedValue, expectedValue),
            (receivedValue, next.ReceivedAnalyticsProperties.GetAnalyticsProperties("u").GetValueOrDefault("a")));
    }

    [Fact]
    public void A_usage_event_is_sent_twice_if_the_settings_contain_a_token_for_it()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        AdjustManager.Start(new("app",
            new() { ["session"] = new("win", "mac", "linux"), ["match"] = new("", "", "") }));
        UsageConsent.SetConsent(true);
        TallyhornManager.OnPlayerLogout();
        Play(game);
        // Assert.Single fails without an attribution event as well as with two, and returns the
        // one it finds so that its body can be checked.
        Assert.Contains("\"app_token\":\"app\",\"environment\":\"sandbox\"",
            Assert.Single(StoredEvents, entry => entry.Type == "attribution").Body);
    }

    [Fact]
    public void Metric_names_get_a_prefix_and_long_metric_tags_are_shortened()
    {
        Services.Current = new Services(new(), 1);
        // The comparison covers the end of the body, from the events onwards. The tag value goes
        // in with 150 characters and comes out with 99.
        Assert.EndsWith(
            ",\"events\":[{\"name\":\"hbtallyhorn.exception\",\"type\":\"counter\",\"instances\":[{\"value\":1,\"sample_rate\":0.25,\"tags\":[{\"tagVal\":\""
            + new string('x', 99) + "\",\"tagName\":\"Transmit\"}]}]}]}",
            TallyhornDatadog.CreateRequestBody("exception", TallyhornDatadog.MetricType.Counter,
                [("Transmit", new string('x', 150))], 1, .25f));
    }

    [Fact]
    public void A_request_groups_its_events_by_type()
    {
        // A tick is 100 nanoseconds, so 10,000 of them make a millisecond. The request below is
        // made at 90,000 ticks, or 9 ms, which gives the session event from 3 ms an age of 9 - 3 =
        // 6.
        static Tallyhorn.Event CreateEvent(string type, string json, long milliseconds) =>
            new("{\"user_id\":\"U\"}", type, json, milliseconds * 10_000);

        // The init group precedes the session group although a session event was passed first,
        // while the two session events keep their order. The user ID that the events share appears
        // once, in the global parameters.
        Assert.Equal(
            "{\"global_parameters\":{\"timestamp\":9,\"user_id\":\"U\"},\"events\":{\"init\":[{\"timestamp\":4,\"event_age\":5}],"
            + "\"session\":[{\"timestamp\":3,\"event_age\":6,\"session_length\":42},{\"timestamp\":5,\"event_age\":4}]}}",
            Tallyhorn.CreateRequestBody(
            [
                CreateEvent("session", "{\"session_length\":42}", 3), CreateEvent("init", "{}", 4),
                CreateEvent("session", "{}", 5)
            ], 90_000));
    }
}

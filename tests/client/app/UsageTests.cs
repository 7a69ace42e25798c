/*
 * Follows usage events from the player's answer about consent to the storage of a backend, and
 * from the event library to the server that collects them. For the first part the tests start a
 * game, answer, let Play spend money and query the storage. For the second they create the library
 * directly with a fake HTTP handler, and its calls to Update decide when something is sent. The
 * final two tests check the exact text of request bodies.
 */
using Backend;
using Career;
using Engine;
using Harbrook.TallyhornEvents;

namespace Tests;

/// <summary>Tests which usage events are recorded about the player, in the whole game with its backend.</summary>
public sealed class UsageTests : IDisposable
{
    /// <summary>
    /// xUnit creates a new instance for each test and each row of test data, so they do not share a
    /// folder. Several games within one test do.
    /// </summary>
    private readonly string _profile = Directory.CreateTempSubdirectory("undercut-usage-").FullName;

    public void Dispose() => Directory.Delete(_profile, recursive: true);

    private static T QueryStorage<T>(Func<ISession, T> question) => ((EmbeddedBackend)Services.Current.Backend!).Server.Storage.Transaction(question);
    /// <summary>
    /// Each access queries the storage again, so the list reflects the moment of the call.
    /// </summary>
    private static List<KeptEvent> StoredEvents => QueryStorage(EventCollector.All);
    /// <summary>
    /// Whether the event is about the event library itself. The library sends only a random share of such events.
    /// </summary>
    private static bool IsMeasurement(KeptEvent entry) => entry.Type.StartsWith("hbtallyhorn.");
    /// <summary>Whether this is one of the copies that the backend gets of all events.</summary>
    private static bool IsCopy(KeptEvent entry) => entry.Type.StartsWith("log ");
    private bool KeepsFile => File.Exists(Path.Combine(_profile, "Tallyhorn.data"));

    /// <summary>
    /// The purchase event reports how the money has changed since the snapshot, so the snapshot
    /// must be taken before SetMoney. Running frames then lets the event travel to the storage.
    /// </summary>
    private static void Play(StartedGame game)
    {
        var wallet = Game.instance.financeManager;
        TallyhornManager.SaveCurrencyDataSnapshot();
        wallet.SetMoney(wallet.money - 100);
        TallyhornManager.OnVirtualCurrencyPurchaseEvent(TallyhornManager.VCPurchaseEvent.CardUpgrade, CurrencyType.Money, wallet.money, true);
        game.World.RunFrames(600);
    }

    [Fact]
    public void Only_a_yes_records_anything_and_a_no_leaves_nothing()
    {
        var game = new StartedGame(_profile).WaitForHome();
        Play(game);
        game.LeaveFor(1);
        Assert.Empty(StoredEvents);
        Assert.False(KeepsFile);
        Assert.False(Preferences.Has(PreferenceKeys.UsageSource));

        UsageConsent.Answer(true);
        // The ID is read now because withdrawing the consent removes it from the preferences, and
        // the search through the files at the end still needs it.
        var source = UsageConsent.Source!;
        Play(game);
        World.Current.Pause(true);
        // The file bridges the pause: it exists while the game is paused and is gone once the game
        // has run on and the events are stored.
        Assert.True(KeepsFile);
        World.Current.Pause(false);
        Play(game);
        Assert.False(KeepsFile);
        // Play ran twice since the yes, hence two purchases. Measurements are left out because
        // their number is random, and copies because they are counted on their own below, one for
        // each of the 1 + 1 + 1 + 2 = 5 events.
        Assert.Equal([("client_init", 1), ("init", 1), ("session", 1), ("virtual_currency_purchase", 2)],
            StoredEvents.Where(entry => !IsMeasurement(entry) && !IsCopy(entry)).GroupBy(entry => entry.Type).Select(kind => (kind.Key, kind.Count())).Order());
        Assert.Equal(5, StoredEvents.Count(IsCopy));
        Assert.Contains("\"currency_amount\":-100,\"currency_name\":\"Money\"", StoredEvents.Find(entry => entry.Type == "virtual_currency_purchase")!.Body);

        UsageConsent.Answer(false);
        Play(game);
        Assert.Empty(StoredEvents);
        Assert.Equal(0, QueryStorage(session => session.Query("SELECT count(*) FROM event_sources", row => row.GetInt32(0))[0]));
        Assert.False(Preferences.Has(PreferenceKeys.UsageSource) || Preferences.Has(PreferenceKeys.UsageForget) || KeepsFile);

        // No file contains the installation's ID any more, not even a backup or the unused part of a database file.
        game.Dispose();
        // Reading as Latin-1 keeps one character for every byte, so the search works in database
        // files too. The game is closed beforehand so that it no longer writes to or holds these
        // files.
        Assert.DoesNotContain(Directory.GetFiles(_profile, "*", SearchOption.AllDirectories), file => File.ReadAllText(file, System.Text.Encoding.Latin1).Contains(source));
    }

    [Fact]
    public void A_friends_service_records_nothing_for_a_yes_that_it_was_not_given()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profile, "friend"));
        using var service = new BackendService(server, 0);
        At(null, () => UsageConsent.Answer(true));
        At(service.Address, () => { });
        Assert.Empty(server.Storage.Transaction(EventCollector.All));
        At(service.Address, () => UsageConsent.Answer(true));
        Assert.NotEmpty(server.Storage.Transaction(EventCollector.All));
        At(null, () => UsageConsent.Answer(false));
        At(service.Address, () => UsageConsent.Answer(false));
        Assert.Empty(server.Storage.Transaction(EventCollector.All));

        // The answer is given before Play, so it governs the purchase. The game is disposed when
        // the method returns, and the profile folder remains, so the next call meets the settings
        // that this one saved.
        void At(string? address, Action answer)
        {
            using var game = new StartedGame(_profile, new() { Backend = address }).WaitForHome();
            answer();
            Play(game);
        }
    }

    [Fact]
    public void A_race_that_is_given_up_ends_its_match()
    {
        using var run = new RaceRun();
        UsageConsent.Answer(true);
        run.Race(new(4, Laps: 5));
        var menu = ((SessionHUD)UIManager.instance.currentScreen!).optionsMenu;
        menu.Show();
        run.Press(menu.forfeitRaceButton);
        run.Press(menu.confirmForfeitButton);
        run.RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // Reaching the home screen does not mean that the event is stored already, so the test
        // keeps the game running until it is.
        run.RunUntil(() => StoredEvents.Exists(entry => entry.Type == "match"));
    }

    /// <summary>
    /// A stand-in for the server that collects usage events. It replies with the status that the test has set, and
    /// stores what it receives.
    /// </summary>
    private sealed class Collector : HttpMessageHandler
    {
        public System.Net.HttpStatusCode Answer;
        public readonly List<string> Bodies = [];

        protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request, CancellationToken cancellationToken)
        {
            // Measurements go to another host at random times. They are answered with the default
            // status 200 and kept out of Bodies, so that the number of bodies counts packages of
            // usage events.
            if (request.RequestUri!.Host == TallyhornDatadog.Host) return Task.FromResult(new HttpResponseMessage());
            using var body = new StreamReader(request.Content!.ReadAsStream(cancellationToken));
            Bodies.Add(body.ReadToEnd());
            return Task.FromResult(new HttpResponseMessage(Answer));
        }
    }

    /// <summary>
    /// A package takes 20 of the 25 events. The statuses 503 and 429 put them back, which leaves 25
    /// waiting; 400 discards the package, which leaves 5 waiting and counts as one dropped.
    /// </summary>
    [Theory]
    [InlineData(503, 25, 0)]
    [InlineData(429, 25, 0)]
    [InlineData(400, 5, 1)]
    public void What_the_collector_cannot_take_now_is_sent_again_and_what_it_refuses_is_not(int status, int waiting, int dropped)
    {
        Services.Current = new Services(new(), 1);
        var collector = new Collector { Answer = (System.Net.HttpStatusCode)status };
        using var library = new Tallyhorn(null, "u", collector) { SessionId = "s" };
        library.Setup(new("key", "secret"));
        library.Start();
        for (var i = 0; i < 25; i++) new Session { SessionLength = i }.Queue(library);
        library.Update(0);
        library.Update(1);
        Assert.Equal((waiting, dropped), (library.Waiting, library.Dropped));

        // The library waits before it sends the events again, and keeps their order.
        library.Update(2);
        Assert.Single(collector.Bodies);
        library.Update(60);
        // The lengths number the events from 0 to 24. A repeated package holds number 0, and the
        // package after a discarded one holds number 20. The closing brace in the expected text
        // keeps 0 from matching only part of a number.
        Assert.Contains($"\"session_length\":{(waiting == 25 ? 0 : 20)}}}", collector.Bodies[1]);
    }

    /// <summary>A stand-in for the server that collects usage events. It always sends the same reply.</summary>
    private sealed class FixedReplyHandler(string answer) : HttpMessageHandler
    {
        protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request, CancellationToken cancellationToken) =>
            Task.FromResult(new HttpResponseMessage { Content = new StringContent(answer) });
    }

    /// <summary>
    /// In the first reply only the first entry is a usable property, and the other two cause no
    /// error. The second reply cannot be parsed, so no subscriber is called and nothing is kept.
    /// </summary>
    [Theory]
    [InlineData("""{"content":[{"type":"user_property","name":"a","value":"1"},{"type":"user_property","name":3},{"type":"song"}]}""", "1", TransmitResponseError.None)]
    [InlineData("a page of a hotel's network", null, TransmitResponseError.FailedToParseResponseFromServer)]
    public void What_the_collector_tells_is_kept_and_passed_on(string answer, string? known, TransmitResponseError error)
    {
        Services.Current = new Services(new(), 1);
        string? heard = null;
        EventDispatcher.GlobalInstance.AddSubscriber(ServerResponse.EventDispatcherEventName, content => heard = ((UserProperty)content!).value, this);
        using (var library = new Tallyhorn(_profile, "u", new FixedReplyHandler(answer)) { SessionId = "s" })
        {
            library.Start();
            TransmitResponse? response = null;
            new Session().TransmitWithResponse(library, early => response = early);
            // Without Setup the event cannot go out, and the callback reports this before
            // TransmitWithResponse returns. The second attempt, after Setup, gets its response
            // during Update.
            Assert.Equal(TransmitResponseError.FailedToTransmitPendingUserId, response!.error);
            library.Setup(new("key", "secret"));
            new Session().TransmitWithResponse(library, late => response = late);
            library.Update(0);
            Assert.Equal(error, response.error);
        }
        // The library above has been disposed, and this one has not been started, so a value found
        // here was read from the profile folder.
        using var next = new Tallyhorn(_profile, "u", new FixedReplyHandler(answer));
        Assert.Equal((known, known), (heard, next.Contents.Of("u").GetValueOrDefault("a")));
    }

    [Fact]
    public void A_marked_event_joins_the_same_queue()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        AdjustManager.Start(new("app", new() { ["session"] = new("win", "mac", "linux"), ["match"] = new("", "", "") }));
        UsageConsent.Answer(true);
        TallyhornManager.OnPlayerLogout();
        Play(game);
        // Only the session is expected to bring an attribution event. Assert.Single fails if there
        // is none or more than one.
        Assert.Contains("\"app_token\":\"app\",\"environment\":\"sandbox\"", Assert.Single(StoredEvents, entry => entry.Type == "attribution").Body);
    }

    [Fact]
    public void A_counter_names_its_library_and_cuts_long_words()
    {
        Services.Current = new Services(new(), 1);
        // The word of 150 letters is cut to 99. The start of the body is not compared.
        Assert.EndsWith(",\"events\":[{\"name\":\"hbtallyhorn.exception\",\"type\":\"counter\",\"instances\":[{\"value\":1,\"sample_rate\":0.25,\"tags\":[{\"tagVal\":\""
            + new string('x', 99) + "\",\"tagName\":\"Transmit\"}]}]}]}", TallyhornDatadog.CreateBody("exception", TallyhornDatadog.MetricType.Counter, [("Transmit", new string('x', 150))], 1, .25f));
    }

    [Fact]
    public void A_package_is_one_line_with_the_events_of_a_kind_together()
    {
        static Tallyhorn.Event Of(string type, string json, long ms) => new("{\"user_id\":\"U\"}", type, json, ms * 10_000);
        // Times are passed in ticks, 10,000 to the millisecond, and written in milliseconds. The
        // package is made at 90,000 ticks, which is 9, so the init event from 4 has an age of 5.
        // Events of one kind keep the order in which they were passed.
        Assert.Equal("{\"global_parameters\":{\"timestamp\":9,\"user_id\":\"U\"},\"events\":{\"init\":[{\"timestamp\":4,\"event_age\":5}],"
            + "\"session\":[{\"timestamp\":3,\"event_age\":6,\"session_length\":42},{\"timestamp\":5,\"event_age\":4}]}}",
            Tallyhorn.CreateBody([Of("session", "{\"session_length\":42}", 3), Of("init", "{}", 4), Of("session", "{}", 5)], 90_000));
    }
}

/*
 * Turns what happens in the game into usage events, but only while a UsageRecorder exists.
 * OnPlayfabStart creates it once consent has given an ID, and End disposes it; it holds the
 * sender, the session tracker, the saved balances and the current tutorial step. Events built here
 * go through QueueTallyhornEvent, which queues, logs and forwards them, and
 * TallyhornBusinessLayerDelegate brings the tracker's reports to the same method. To report a
 * balance difference, SaveCurrencyDataSnapshot has to run before the balance changes.
 */
using Career;
using Harbrook.TallyhornEvents;

/// <summary>
/// Creates the usage events for what happens in the game. Without the player's consent, none are created.
/// </summary>
public static class TallyhornManager
{
    /// <summary>
    /// The member names are sent as text, as both ProductId and ProductFamily, so renaming one
    /// changes the reported data.
    /// </summary>
    public enum VCPurchaseEvent
    {
        TeamChangeName, RaceEntryFee, CardUpgrade, HQUpgrade, EngineColor, EngineUpgrade, DriverContract, DriverRenewal,
        DriverSkipCooldown, DriverRespec, DriverXP, DilemmaOutcome, DevCurrency, CarCosmetic,
    }

    public enum VCEarningEvent
    {
        EventRewards, TournamentRewards, DailyLoginRewards_Free, DailyLoginRewards_Ad, AdRewards, FreeRewards,
        SeasonPassRewards, FacebookLinkRewards,
    }

    /// <summary>
    /// Lives from the first login with consent until End, so a logout and a new login keep the same
    /// sender and tracker.
    /// </summary>
    internal sealed class UsageRecorder(Tallyhorn eventSender)
    {
        public readonly Tallyhorn EventSender = eventSender;
        public readonly TallyhornBusinessLayer PlaySessionTracker =
            new(eventSender, new TallyhornBusinessLayerDelegate());
        /// <summary>
        /// Indexed by the number of the CurrencyType; null until the first snapshot.
        /// </summary>
        public int[]? PreviousCurrencyBalances;
        public int TutorialStep;
    }

    /// <summary>
    /// What the career's own log stores about an advert: where it was shown, and whether it was watched to the end.
    /// </summary>
    private sealed record AdEventInfo(string placementType, bool success);

    private static UsageRecorder? ActiveUsageRecorder => Services.Current.ActiveUsageRecorder;
    private static FinanceManager Finances => Game.instance.financeManager;

    // ---- Start, pause and end ----

    /// <summary>Call when the player has logged in. Starts the event library if he has agreed.</summary>
    public static void OnPlayfabStart()
    {
        // Comes before the consent check, because deletion requests may still be waiting after a
        // refusal, when Source is null.
        UsageConsent.SendDeletionRequests();
        if (UsageConsent.Source is not { } source) return;
        if (ActiveUsageRecorder == null)
        {
            Services.Current.ActiveUsageRecorder = new(new Tallyhorn(World.Current.Options.SaveDataFolder, source,
                new UsageEventBackendForwarder(source)));
            // The recorder must be stored before this call: the tracker's reports go through
            // QueueTallyhornEvent, which drops them while ActiveUsageRecorder is null.
            ActiveUsageRecorder!.PlaySessionTracker.Setup();
            Services.Current.GlobalEventDispatcher.AddSubscriber(Hb.Ads.EventReport.AnalyticsEvent, OnAnalyticsEvent,
                typeof(TallyhornManager));
        }
        PlayFabUtils.Backend.Send(new StartEventsRequest(source), reply =>
        {
            // The player may have changed his mind before the reply. If he agreed under ID A and
            // then withdrew, Source is null instead of A, so the key isn't used and the backend is
            // asked to forget A.
            if (UsageConsent.Source == source && ActiveUsageRecorder is { } state)
                state.EventSender.Setup(new(source, reply.Key));
            else
                UsageConsent.RequestUsageEventDeletion(source);
        }, _ => { });
    }

    public static void Update() => ActiveUsageRecorder?.EventSender.Update(Clock.RealTime);
    public static void OnAppPause(bool isPaused) => ActiveUsageRecorder?.PlaySessionTracker.OnAppPause(isPaused);

    /// <summary>Stops recording and sending usage events. Call when the player has withdrawn his consent.</summary>
    public static void End()
    {
        // UsageConsent.SetConsent deletes the stored events after this method, so the sender has
        // to be disposed by then.
        Services.Current.GlobalEventDispatcher.RemoveSubscriber(typeof(TallyhornManager));
        ActiveUsageRecorder?.EventSender.Dispose();
        Services.Current.ActiveUsageRecorder = null;
    }

    public static void OnPlayerLogout()
    {
        QueueTallyhornEvent(() => new Session());
        if (ActiveUsageRecorder is { } state) state.TutorialStep = 0;
    }

    /// <summary>
    /// Stores the step of the tutorial that has begun. The usage event for it is only sent when the step is finished.
    /// </summary>
    public static void OnTutorialStepStarted(TutorialData step)
    {
        if (ActiveUsageRecorder is { } state) state.TutorialStep = step.stepID;
    }

    public static void OnTutorialStepFinished(TutorialData step)
    {
        if (ActiveUsageRecorder is not { } state) return;
        // If step 7 starts and finishes, StepId 7 is sent and the stored step becomes 0, so
        // finishing 7 again sends nothing.
        if (state.TutorialStep == step.stepID)
            QueueTallyhornEvent(() => new Harbrook.TallyhornEvents.TutorialStep { StepId = step.stepID });
        state.TutorialStep = 0;
    }

    public static void OnMatchStart() => ActiveUsageRecorder?.PlaySessionTracker.OnMatchStart();
    public static void OnMatchEnd() => ActiveUsageRecorder?.PlaySessionTracker.OnMatchEnd();

    /// <summary>
    /// Takes a function instead of an event, so that no game data is read without a recorder and an
    /// exception while building the event is caught here too. The function runs before this method
    /// returns, so it sees the game as it is at the call.
    /// </summary>
    internal static void QueueTallyhornEvent(Func<TallyhornEvent> createEvent)
    {
        if (ActiveUsageRecorder is not { } state) return;
        try
        {
            var entry = createEvent();
            entry.Queue(state.EventSender);
            App.instance.analyticsManager.TryAddLog(entry.GetType().Name, $"{{{entry.Serialize()}}}");
            if (entry is not Attribution) AdjustManager.LogEvent(entry.Type);
        }
        catch (Exception error)
        {
            // Log only a warning, because an error would end the game.
            Debug.LogWarning($"A usage event was dropped: {error}");
        }
    }

    /// <summary>
    /// Writes only to the career's log; no usage event is queued here.
    /// </summary>
    public static void OnAdvertEvent(string placement, bool success)
    {
        if (ActiveUsageRecorder != null)
            App.instance.analyticsManager.TryAddLog(nameof(AdEventInfo),
                Json.Write(new AdEventInfo(placement, success)));
    }

    /// <summary>
    /// Queues usage events from other libraries, like the one for adverts, which don't know this class.
    /// </summary>
    private static void OnAnalyticsEvent(object? eventData)
    {
        // Data of any other shape is ignored without a message. A match goes straight to the
        // sender, without the logging and forwarding of QueueTallyhornEvent.
        if (eventData is IReadOnlyDictionary<string, object> { Count: > 0 } eventFields
            && eventFields.GetValueOrDefault("event_name") is string { Length: > 0 } name
            && eventFields.GetValueOrDefault("payload") is IEnumerable<KeyValuePair<string, object>> payload)
            ActiveUsageRecorder?.EventSender.Queue(name, EventJson.WriteObject(payload));
    }

    // ---- Money ----

    /// <summary>
    /// Stores the current balances. Call before a reply from the backend
    /// changes them, so that a usage event can report the difference.
    /// </summary>
    public static void SaveCurrencyDataSnapshot()
    {
        // Count serves as the number of currencies, so the array covers the values from 0 to Count
        // - 1.
        if (ActiveUsageRecorder is { } state)
            state.PreviousCurrencyBalances =
                [.. Enumerable.Range(0, (int)CurrencyType.Count).Select(type => Finances.Get((CurrencyType)type))];
    }

    /// <summary>
    /// Takes the new balance and returns its signed change: with 500 saved, 350 gives -150. Without
    /// a snapshot the result is 0. The casts to uint turn a negative currency into a huge number,
    /// so one comparison rejects values on both sides of the array.
    /// </summary>
    public static int GetCurrencyDiffFromSnapshot(CurrencyType currency, int amount) =>
        ActiveUsageRecorder?.PreviousCurrencyBalances is { } savedBalances
        && (uint)currency < (uint)savedBalances.Length
            ? amount - savedBalances[(int)currency]
            : 0;

    /// <summary>
    /// With isAmountNewBalance, amount is the balance after the purchase, and the signed difference
    /// to the snapshot is sent; otherwise amount is sent as it is.
    /// </summary>
    public static void OnVirtualCurrencyPurchaseEvent(VCPurchaseEvent kind, CurrencyType currency, int amount = 0,
        bool isAmountNewBalance = false) =>
        QueueTallyhornEvent(() => Fill(new VirtualCurrencyPurchase(), $"{kind}", $"{kind}", currency,
            isAmountNewBalance ? GetCurrencyDiffFromSnapshot(currency, amount) : amount));

    public static void OnVirtualCurrencyEarningEvent(VCEarningEvent kind, CurrencyType currency, int amount) =>
        QueueTallyhornEvent(() => Fill(new VirtualCurrencyEarning(), $"{kind}", $"{kind}", currency, amount));

    /// <summary>Reports currency that the player received by buying an item in the store.</summary>
    public static void OnVirtualCurrencyEarningEvent(StoreItem item, CurrencyType currency, int amount) =>
        QueueTallyhornEvent(() => Fill(new VirtualCurrencyEarning(), item.itemId, $"{item.section}", currency, amount));

    /// <summary>
    /// An item whose price is missing or not above 0 is reported with amount 0 and
    /// CurrencyType.Count in place of a currency.
    /// </summary>
    public static void OnVirtualCurrencyStorePurchase(StoreItem item) =>
        QueueTallyhornEvent(() => item.price is var (currency, price) && price > 0
            ? Fill(new VirtualCurrencyPurchase(), item.itemId, $"{item.section}", currency, price)
            : Fill(new VirtualCurrencyPurchase(), item.itemId, $"{item.section}", CurrencyType.Count, 0));

    /// <summary>Call when a server function has changed a balance, up or down.</summary>
    /// <param name="function">The function's name, with its version.</param>
    public static void OnVirtualCurrencyEvent(string function, CurrencyType currency, int amount,
        bool isAmountNewBalance)
    {
        // The difference is needed before the event is created, because its sign chooses the type.
        // With 500 saved, a new balance of 650 becomes an earning of 150, and 350 a purchase of
        // -150. An unchanged balance gives 0 and counts as a purchase.
        if (isAmountNewBalance) amount = GetCurrencyDiffFromSnapshot(currency, amount);
        // Without the version, a function keeps the same product name when only its version
        // changes.
        var product = string.IsNullOrEmpty(function) ? "NA" : function.Replace(ServerRequestBuilder.Version, "");
        QueueTallyhornEvent(() => Fill(amount >= 1 ? new VirtualCurrencyEarning() : new VirtualCurrencyPurchase(),
            product, product, currency, amount));
    }

    /// <summary>
    /// Both balances are read live, not from the snapshot, so they include a change only if it was
    /// made before this call.
    /// </summary>
    private static VirtualCurrencyEvent Fill(VirtualCurrencyEvent entry, string product, string family,
        CurrencyType currency, int amount)
    {
        entry.ProductId = product;
        entry.ProductFamily = family;
        entry.CurrencyName = $"{currency}";
        entry.CurrencyAmount = amount;
        entry.SoftCurrencyBalance = Finances.money;
        entry.HardCurrencyBalance = Finances.tokens;
        return entry;
    }
}

/// <summary>Creates the events that a <see cref="TallyhornBusinessLayer"/> reports.</summary>
public sealed class TallyhornBusinessLayerDelegate : IPlaySessionReporter
{
    public void ReportInitEvent() => TallyhornManager.QueueTallyhornEvent(() => new Init
    {
        LoginType = UserDataManager.UsesFacebookPicture() ? "Facebook" : "Guest",
        GameVersion = VersionUtility.GetVersion(),
        AbTestName = App.instance.playfabAccountManager.GetExperimentVariants(),
        AbTestVariant = App.instance.playfabAccountManager.GetExperimentVariables(),
    });

    public void ReportClientInitEvent() =>
        TallyhornManager.QueueTallyhornEvent(() => new ClientInit { DeviceId = UsageConsent.Source ?? "" });

    public void ReportSessionEvent(long seconds) =>
        TallyhornManager.QueueTallyhornEvent(() => new Session { SessionLengthSeconds = seconds });

    public void ReportMatchEvent(Guid matchId, long seconds) => TallyhornManager.QueueTallyhornEvent(() =>
    {
        // If one of these objects is null, the exception is caught in QueueTallyhornEvent, and the
        // whole match event is dropped with a warning.
        var game = Game.instance;
        var progress = Game.instance.player.playerChampionshipData;
        var team = Game.instance.player.team;
        var results = game.sessionManager.eventResultsManager;
        // May be null: then the tracker's matchId is used, and the circuit and weather stay unset.
        // An empty matchUuid also falls back to matchId.
        var race = MultiplayerClient.instance.game.circuitDetails;
        var entry = new Match
        {
            MatchId = race is { matchUuid: { Length: > 0 } onlineMatchId } ? onlineMatchId : $"{matchId}",
            DurationSeconds = seconds,
            Gamemode = $"{MultiplayerClient.instance.data.mGameMode}",
            Tier = progress.currentSeriesID,
            ChampionshipId = progress.currentChampionshipID,
            DriverIds = results.GetDriverIds(team),
            StrategyIds = EventResultsManager.GetStrategyIds(team),
            EngineIds = EventResultsManager.GetEngineIds(team),
            CarLiveryIds = EventResultsManager.GetCarLiveries(team),
            OwnCarPerformanceStats = ToObjects(EventResultsManager.GetCarPerformance(team)),
            OwnCarQualifyingPower = ToObjects(EventResultsManager.GetQualifyingPower(team)),
            OwnCarQualifyingPlaces = ToObjects(EventResultsManager.GetQualifyingPositions(team)),
            OwnCarRacePlaces = ToObjects(results.GetRacePositions(team)),
        };
        if (race != null)
        {
            entry.CircuitName = $"{race.GetCircuit()}";
            entry.CircuitLayout = $"{race.GetLayout()}";
            entry.Weather = race.weatherCurve;
        }
        return entry;

        // Each number has to be boxed, because a sequence of int can't be used as a list of
        // object.
        static IReadOnlyList<object> ToObjects(IEnumerable<int> numbers) => [.. numbers];
    });
}

public sealed partial class Services
{
    /// <summary>
    /// Null while nothing is recorded. It belongs to the Services object, so it changes with
    /// Services.Current.
    /// </summary>
    internal TallyhornManager.UsageRecorder? ActiveUsageRecorder { get; set; }
}

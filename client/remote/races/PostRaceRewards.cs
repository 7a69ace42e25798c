using Career;

/// <summary>
/// What a race brings is decided by the backend. Here a race's result goes up, the answer is kept while the pages after
/// the race show it, and taken over when the player leaves them.
/// </summary>
public static class PostRaceRewards
{
    public enum State { None, GettingResultState, ProcessingResults, Finished }

    private const int MostTries = 30, Championship = 1, WithFriends = 3, Event = 4, Tournament = 6;

    /// <summary>A call that has no answer after so many seconds will get none.</summary>
    private const float Patience = 60;

    /// <summary>Belongs to one game: a new one knows nothing of what the last one waited for.</summary>
    internal sealed class Flow(Game game)
    {
        public readonly Game Game = game;
        public State mState;
        public RewardsResult? mPostRaceReward;
        public List<PostRaceDriverResult> mDriverData = [];

        /// <summary>The last run of the game ended before its race had reached the backend.</summary>
        public bool WasCutOff;

        /// <summary>No try brings an answer until the game has logged in again.</summary>
        public bool IsLoggedOut;

        /// <summary>A race that was settled in an earlier run, of which the player hasn't heard.</summary>
        public PostRaceProcessingResult? Unread;
    }

    private static Flow Current => Services.Current.PostRace is { } flow && flow.Game == Game.instance ? flow : Services.Current.PostRace = new(Game.instance);

    public static State mState => Current.mState;
    public static RewardsResult? GetPostRaceRewards() => Current.mPostRaceReward;
    public static List<PostRaceDriverResult> GetPostRaceDriverData() => Current.mDriverData;
    public static PostRaceProcessingResult? Unread => Current.Unread;

    /// <summary>Another driver may have been signed since.</summary>
    public static DriverInventoryItem? WhoDrove(int car) => Game.instance.inventoryManager.GetDriverCard(
        (Current.mDriverData.Count > 0 ? Current.mDriverData : Unread?.DriverResults)?.ElementAtOrDefault(car)?.ID) ?? Game.instance.player.team.GetCar(car).driver;
    public static bool HasMaterialRewards() => Current.mPostRaceReward?.DC is { } materials && Array.Exists(materials.Delta, amount => amount > 0);

    private static bool IsRacing => Game.instance.stateManager?.mCurrentState?.IsSimulation() == true;

    private static void Notify(PopupNotificationQueue.NotificationType type) => Game.instance.popupNotificationQueue.AddNotificationToQueue(type);

    // ---- Up ----

    /// <summary>The result of a race that ran on this machine. It is kept until the backend has it.</summary>
    public static void SendLocalSimRaceResults()
    {
        Preferences.SetText(PreferenceKeys.UnsentRaceResult, PlayFabUtils.ToJSON(Game.instance.localSimManager.localSimulation.BuildRaceResults()));
        Preferences.Save();
        SendUnsentResult();
    }

    private static bool SendUnsentResult()
    {
        if (Preferences.GetText(PreferenceKeys.UnsentRaceResult) is not { Length: > 0 } message) return false;
        BackendCalls.Send(server => server.PostRace_LocalSimPlayerResult(new() { message = message }), _ =>
        {
            Preferences.Delete(PreferenceKeys.UnsentRaceResult);
            Preferences.Save();
        });
        return true;
    }

    /// <summary>Called at the start, before anybody offers the fee back: a race that was driven to its end counts.</summary>
    public static void OnLogin(LoginResponse login)
    {
        Current.Unread = login.UnreadResult;
        if (Current.Unread != null) Notify(PopupNotificationQueue.NotificationType.RaceResults);
        if (Current.WasCutOff = SendUnsentResult()) GetPostRaceResultState();
        else OnGetPostRaceResultStateCallback((RaceResultState)login.State, login.HasImprovedParts);
    }

    public static bool WasCutOff => Current.WasCutOff;

    /// <summary>The guided races count with the places that they brought.</summary>
    public static void SendTutorialSimRaceResults()
    {
        var result = new SinglePlayerResultRequest { SP = 1 };
        var session = Game.instance.sessionManager;
        for (var i = 0; i < session.mStandings.Count; i++)
        {
            var vehicle = session.mStandings[i];
            if (!vehicle.driver.IsPlayersDriver()) continue;
            var second = vehicle.driver.teamDriverID == 1;
            var start = session.eventResultsManager.GetQualifyingPosition(vehicle);
            if (second) (result.D2Pos, result.Q2) = (i + 1, start);
            else (result.D1Pos, result.Q1) = (i + 1, start);
            if (start == 1) result.P = second ? 2 : 1;
            result.Pits += vehicle.vehicleData.stops;
            if (session.GetVehicleWithFastestLap() == vehicle) result.FL = second ? 2 : 1;
        }
        BackendCalls.Send(server => server.PostRace_SinglePlayerResult(result));
    }

    // ---- Down ----

    /// <summary>While one answer is on its way, a second question would bring it twice.</summary>
    public static void TryAndProcessRaceResults()
    {
        if (Current.mState is State.None or State.Finished) GetPostRaceResultState();
    }

    private static void GetPostRaceResultState()
    {
        var flow = Current;
        flow.mState = State.GettingResultState;
        // One try that comes to nothing is no matter: the wait asks again. Of worn parts the start has spoken.
        BackendCalls.Send(server => server.PostRace_GetResultState(), result => OnGetPostRaceResultStateCallback((RaceResultState)result.State, hasImprovedParts: true),
            () => flow.mState = State.None,
            error: error => (flow.mState, flow.IsLoggedOut) = (State.None, error.Code is BackendErrorCode.NotLoggedIn or BackendErrorCode.SessionExpired));
    }

    /// <summary>Also called at the start: a race may have ended after the game was closed.</summary>
    public static void OnGetPostRaceResultStateCallback(RaceResultState state, bool hasImprovedParts)
    {
        // Whoever sets off for the next race asks, too, and what it has brought is booked once.
        if (!Game.IsActive() || Current.mState == State.ProcessingResults) return;
        if (state == RaceResultState.Waiting) Current.mState = State.None;
        else if (state == RaceResultState.HasResult)
        {
            Current.mState = State.ProcessingResults;
            GetPostRaceStatsAndRewards();
        }
        else
        {
            Current.mState = State.Finished;
            if (!IsRacing && !hasImprovedParts) Notify(PopupNotificationQueue.NotificationType.WornParts);
        }
    }

    /// <summary>What the last race has brought is told before the next one: whose result would take its place, and nobody would hear of it.</summary>
    /// <param name="whenNone">There is nothing to tell, or not yet.</param>
    public static void HearOfLastRace(Action whenNone)
    {
        // Whoever was quicker than the notice at home.
        if (Current.mState == State.ProcessingResults || Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceResults)) GoHome();
        // The computer has driven for whoever left a match behind a lost line.
        else BackendCalls.Send(server => server.PostRace_GetResultState(), result =>
        {
            if ((RaceResultState)result.State != RaceResultState.HasResult)
            {
                whenNone();
                return;
            }
            OnGetPostRaceResultStateCallback(RaceResultState.HasResult, result.HasImprovedParts);
            GoHome();
        }, waits: true, priority: PlayFabUtils.Priority.High);

        static void GoHome()
        {
            if (UIManager.instance.currentScreen is not HomeScreen) UIManager.instance.GoToHomeScreen(UIManager.ScreenTransition.Fade, .5f);
        }
    }

    public static void GetPostRaceStatsAndRewards()
    {
        if (!Game.IsActive() || Game.instance.titleDataManager == null) return;
        // A friend's link may have led past the notice of the last one: it counts all the same.
        if (Current.mPostRaceReward is { } unseen) TakeOver(Game.instance, unseen);
        if (Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.SingleCallPostRace)) ProcessAtOnce(Current);
        else ProcessRewardsFirst(Current);
    }

    /// <param name="then">Runs also when the backend had nothing to give.</param>
    private static void Ask<TReply>(Flow flow, Func<IServerFunctions, TReply> function, Action<TReply> done, Action then) => BackendCalls.Send(function, result =>
    {
        done(result);
        then();
    }, then, error: error =>
    {
        flow.mState = State.None;
        PlayFabUtils.OnErrorCallback(error);
    }, priority: PlayFabUtils.Priority.High);

    private static void ProcessAtOnce(Flow flow) => Ask(flow, server => server.PostRace_ProcessResults(), result =>
    {
        Take(flow, result.RewardsResult);
        Take(flow, result.DriverResults);
        ApplyTicks(result.TicksResult);
        if (!IsRacing) Notify(PopupNotificationQueue.NotificationType.RaceResults);
    }, () => flow.mState = State.Finished);

    private static void Take(Flow flow, RewardsResult reward)
    {
        flow.mPostRaceReward = reward;
        flow.Game.player.playerChampionshipData.raceIndex = reward.RaceIndex;
        flow.Game.playerRank.hasFinishedRace = true;
        // Home asks for the counts before the player has looked at his result.
        flow.Game.playerRank.Count(RaceCounts.Of(reward, flow.Game.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true && reward.GM == Championship));
        // Whoever looks at his result later may have earned and spent by then.
        flow.Game.financeManager.ParsePlayerRewardResult(reward.Rewards);
        if (reward.DC != null) flow.Game.userDataManager.SetDevCurrency(reward.DC.DevCurrency);
    }

    private static void Take(Flow flow, List<PostRaceDriverResult> drivers)
    {
        flow.mDriverData = drivers;
        foreach (var result in drivers) flow.Game.inventoryManager.GetDriverCard(result.ID)?.UpdatePostRaceData(result);
        flow.Game.player.team.RefreshTraits();
    }

    // The same in four calls, each after the answer to the last one.

    private static void ProcessRewardsFirst(Flow flow) => Ask(flow, server => server.PostRace_DoPostRaceStatsAndRewards(), rewards => Take(flow, rewards), () => ProcessDrivers(flow));

    private static void ProcessDrivers(Flow flow) =>
        Ask(flow, server => server.PostRace_ProcessDrivers(), drivers => Take(flow, drivers), () => ProcessTicks(flow));

    private static void ProcessTicks(Flow flow) => Ask(flow, server => server.PostRace_DoPostRaceTicks(), ticks =>
    {
        flow.Game.partsManager.Take(new() { carParts = ticks.carParts, MN = ticks.MN, PT = ticks.PT }, nameof(IPostRaceFunctions.PostRace_DoPostRaceTicks));
        ApplyTicks(ticks);
    }, () => Finish(flow));

    private static void Finish(Flow flow)
    {
        flow.mState = State.Finished;
        if (flow.mPostRaceReward is not { } reward) return;
        var notification = PopupNotificationQueue.NotificationType.RaceResults;
        if (reward.DQ)
        {
            // Whoever is disqualified has nothing to look at.
            (flow.mPostRaceReward, notification) = (null, PopupNotificationQueue.NotificationType.WornParts);
        }
        if (!IsRacing) Notify(notification);
    }

    /// <summary>What a race costs everybody: contracts run on, parts wear, people calm down.</summary>
    public static void ApplyTicks(PostRaceTicksResult ticks)
    {
        var game = Game.instance;
        if (ticks.carParts != null) game.partsManager.SetPartsData(ticks.carParts);
        foreach (var entry in ticks.driverContracts) game.inventoryManager.GetDriverCard(entry.ID)?.SetContractRaceCount(entry.contract);
        game.userDataManager.UpdateDriverCooldownList(ticks.DriverContractCooldown);
        if (ticks.DilemmaRaces is { } races) game.userDataManager.dilemmaManager.SetDilemmaRaces(races);
        if (ticks.headquarters != null) game.headquarters.Setup(ticks.headquarters);
        if (ticks.sponsor != null) game.userDataManager.SetSponsorData(ticks.sponsor);
        if (ticks.seasonPass != null) game.seasonPassManager.playerData = ticks.seasonPass;
        Payout.Take(ticks.lastPass, TallyhornManager.VCEarningEvent.SeasonPassRewards);
    }

    /// <summary>Asks again and again until the result is there; after half a minute, or without any answer, it gives up.</summary>
    public static void WaitForRaceResults(Action onRetrieved, Action onFail)
    {
        if (Current.mState == State.Finished) onRetrieved();
        else Game.instance.Await(WaitForResults(Current, onRetrieved, onFail));
    }

    private static IEnumerator<Wait> WaitForResults(Flow flow, Action onRetrieved, Action onFail)
    {
        for (var (totalCalls, silence) = (0, 0f); ;)
        {
            if (flow.mState == State.Finished)
            {
                onRetrieved();
                yield break;
            }
            if (flow.mState != State.None && (silence += Clock.RealDelta) < Patience) yield return Wait.Frame;
            else if (flow is { mState: State.None, IsLoggedOut: false } && totalCalls++ < MostTries)
            {
                silence = 0;
                yield return Wait.Seconds(1);
                TryAndProcessRaceResults();
            }
            else
            {
                onFail();
                yield break;
            }
        }
    }

    // ---- Taking it over ----

    /// <summary>The player has seen what the race has brought.</summary>
    public static void ProcessRewards()
    {
        var (game, reward) = (Game.instance, Current.mPostRaceReward);
        if (reward == null && Current.Unread == null) return;
        BackendCalls.Send(server => server.PostRace_SetResultStateToProcessed(), error: _ => { });
        Current.Unread = null;
        game.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RaceResults);
        if (reward != null) TakeOver(game, reward);
        // He may have been called to a race, and heard of the last one in its place.
        game.raceQueueManager.FollowCall();
    }

    private static void TakeOver(Game game, RewardsResult reward)
    {
        if (reward.GM != WithFriends) Notify(PopupNotificationQueue.NotificationType.WornParts);

        if (reward.Rewards is { } won)
        {
            game.inventoryManager.AddInventoryItems(won.Items);
            game.userDataManager.ParseNewCosmeticItems(won.CosmeticItems, true);
            if (won.CosmeticItems.Count > 0) Notify(PopupNotificationQueue.NotificationType.EventReward);
            game.userDataManager.SetRankDealEndTime(reward.RD, true);
        }

        if (reward.GM == Championship)
        {
            game.player.playerChampionshipData.StoreRaceResult(reward.Pts, reward.TotalPoints);
            game.player.playerChampionshipData.SetPostRacePromotions(reward.Promoted, false);
        }
        else if (reward.GM == Event) game.eventManager.NotePlayed(reward.EventID, reward.EventNumber, reward.EventDay);
        else if (reward.GM == Tournament)
            game.tournamentManager.AddRaceResults(reward.TournamentID, reward.TournamentDayIndex, new() { points = reward.TournamentPts, position = reward.TournamentPos + 1 });

        if (reward.RankPoints is { } points) game.playerRank.SetEndGameRankPoints(points);
        if (reward.Exhibition != null) game.userDataManager.exhibitionData = reward.Exhibition;
        if (reward.ChampID is { } championship) game.player.playerChampionshipData.SetEndgameChampionship(championship);
        (Current.mPostRaceReward, Current.mDriverData) = (null, []);
    }
}

public sealed partial class Services
{
    internal PostRaceRewards.Flow? PostRace { get; set; }
}

using Career;

/// <summary>
/// Sends the result of a race to the backend, which decides on the rewards. Money,
/// materials and the drivers' experience are credited as soon as the reply arrives. The
/// rest is kept for the pages after the race, and credited when the player leaves them.
/// </summary>
public static class PostRaceRewards
{
    public enum State { None, GettingResultState, ProcessingResults, Finished }

    private const int MaxResultRequests = 30;

    /// <summary>How many seconds to wait for a reply before giving up.</summary>
    private const float Timeout = 60;

    /// <summary>
    /// The state of the requests for race rewards in one run of the game. A restart
    /// creates a new object, so that late replies to the old requests change nothing.
    /// </summary>
    internal sealed class RewardRequestState(Game game)
    {
        public readonly Game Game = game;
        public State mState;
        public RewardsResult? mPostRaceReward;
        public List<PostRaceDriverResult> mDriverData = [];

        /// <summary>Whether the game was closed before the backend had the result of its last race.</summary>
        public bool WasGameClosedBeforeResult;

        /// <summary>
        /// Whether the player's session has ended. The game then stops asking for the result until the next login.
        /// </summary>
        public bool IsLoggedOut;

        /// <summary>The result of a race from an earlier run of the game that the player hasn't seen yet.</summary>
        public PostRaceProcessingResult? UnreadResult;
    }

    private static RewardRequestState CurrentRequestState =>
        Services.Current.PostRace is { } requestState && requestState.Game == Game.instance
            ? requestState
            : Services.Current.PostRace = new(Game.instance);

    public static State mState => CurrentRequestState.mState;
    public static RewardsResult? GetPostRaceRewards() => CurrentRequestState.mPostRaceReward;
    public static List<PostRaceDriverResult> GetPostRaceDriverData() => CurrentRequestState.mDriverData;
    public static PostRaceProcessingResult? PendingResult => CurrentRequestState.UnreadResult;

    /// <summary>The driver who drove this car in the last race. The car may have another one since.</summary>
    public static DriverInventoryItem? GetDriverInLastRace(int car) => Game.instance.inventoryManager.GetDriverCard(
            (CurrentRequestState.mDriverData.Count > 0 ? CurrentRequestState.mDriverData : PendingResult?.DriverResults)
            ?.ElementAtOrDefault(car)?.ID)
        ?? Game.instance.player.team.GetCar(car).driver;

    public static bool HasMaterialRewards() => CurrentRequestState.mPostRaceReward?.DC is { } materials
        && Array.Exists(materials.Delta, amount => amount > 0);

    private static bool IsRacing => Game.instance.stateManager?.mCurrentState?.IsSimulation() == true;

    private static void Notify(PopupNotificationQueue.NotificationType type) =>
        Game.instance.popupNotificationQueue.AddNotificationToQueue(type);

    // ---- Sending the result ----

    /// <summary>
    /// Sends the result of a race that ran on this machine. The result is stored until the backend has received it.
    /// </summary>
    public static void SendLocalSimRaceResults()
    {
        Preferences.SetText(PreferenceKeys.UnsentRaceResult,
            PlayFabUtils.ToJSON(Game.instance.localSimManager.localSimulation.BuildRaceResults()));
        Preferences.Save();
        SendUnsentResult();
    }

    private static bool SendUnsentResult()
    {
        if (Preferences.GetText(PreferenceKeys.UnsentRaceResult) is not { Length: > 0 } message) return false;
        BackendClient.Send(server => server.PostRace_LocalSimPlayerResult(new() { message = message }), _ =>
        {
            Preferences.Delete(PreferenceKeys.UnsentRaceResult);
            Preferences.Save();
        });
        return true;
    }

    /// <summary>
    /// Call after the login: gets the result of a race that ended while the game was closed. Call it before the
    /// player is offered a refund of his entry fee, because a race that was driven to its end isn't refunded.
    /// </summary>
    public static void OnLogin(LoginResponse login)
    {
        CurrentRequestState.UnreadResult = login.UnreadResult;
        if (CurrentRequestState.UnreadResult != null) Notify(PopupNotificationQueue.NotificationType.RaceResults);
        if (CurrentRequestState.WasGameClosedBeforeResult = SendUnsentResult())
            GetPostRaceResultState();
        else
            OnGetPostRaceResultStateCallback((RaceResultState)login.State, login.HasImprovedParts);
    }

    public static bool WasGameClosedBeforeResult => CurrentRequestState.WasGameClosedBeforeResult;

    /// <summary>
    /// Sends the places of the player's cars in a tutorial race,
    /// so that the backend pays a reward for this race as well.
    /// </summary>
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
            if (second)
            {
                result.D2Pos = i + 1;
                result.Q2 = start;
            }
            else
            {
                result.D1Pos = i + 1;
                result.Q1 = start;
            }
            if (start == 1) result.P = second ? 2 : 1;
            result.Pits += vehicle.vehicleData.stops;
            if (session.GetVehicleWithFastestLap() == vehicle) result.FL = second ? 2 : 1;
        }
        BackendClient.Send(server => server.PostRace_SinglePlayerResult(result));
    }

    // ---- Getting the rewards ----

    /// <summary>
    /// Asks for the result of the last race, unless a reply is already
    /// on its way: the result would otherwise be credited twice.
    /// </summary>
    public static void TryAndProcessRaceResults()
    {
        if (CurrentRequestState.mState is State.None or State.Finished) GetPostRaceResultState();
    }

    private static void GetPostRaceResultState()
    {
        var requestState = CurrentRequestState;
        requestState.mState = State.GettingResultState;
        // If this request fails, WaitForResults repeats it. Always pass true for hasImprovedParts, because
        // false would notify the player about worn parts, and he was already notified after the login.
        BackendClient.Send(server => server.PostRace_GetResultState(),
            result => OnGetPostRaceResultStateCallback((RaceResultState)result.State, hasImprovedParts: true),
            () => requestState.mState = State.None,
            onError: error =>
            {
                requestState.mState = State.None;
                requestState.IsLoggedOut =
                    error.Code is BackendErrorCode.NotLoggedIn or BackendErrorCode.SessionExpired;
            });
    }

    /// <summary>
    /// Handles the backend's reply on whether the last race has a result. Also called
    /// after the login, because a race may have ended while the game was closed.
    /// </summary>
    public static void OnGetPostRaceResultStateCallback(RaceResultState state, bool hasImprovedParts)
    {
        // Ignore this reply if the rewards are already being credited. The game may have asked for the
        // result twice, because it also does so when the player starts his next race.
        if (!Game.IsActive() || CurrentRequestState.mState == State.ProcessingResults) return;
        if (state == RaceResultState.Waiting)
            CurrentRequestState.mState = State.None;
        else if (state == RaceResultState.HasResult)
        {
            CurrentRequestState.mState = State.ProcessingResults;
            GetPostRaceStatsAndRewards();
        }
        else
        {
            CurrentRequestState.mState = State.Finished;
            if (!IsRacing && !hasImprovedParts) Notify(PopupNotificationQueue.NotificationType.WornParts);
        }
    }

    /// <summary>
    /// Shows the player the result of his last race before he enters the next one, whose result would replace it.
    /// </summary>
    /// <param name="onNoResult">Called if there is no result to show, and none will follow.</param>
    public static void ShowPendingResult(Action onNoResult)
    {
        // Take the player to the home screen if a result is already being loaded, or waits for him there.
        if (CurrentRequestState.mState == State.ProcessingResults
            || Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .RaceResults))
            ShowHomeScreen();
        // Otherwise ask the backend whether there is a result. If the player lost the connection during a
        // match, the computer drove his cars to the end, so there can be a result that this game doesn't know yet.
        else
            BackendClient.Send(server => server.PostRace_GetResultState(), result =>
            {
                if ((RaceResultState)result.State != RaceResultState.HasResult)
                {
                    // If the player is still in a match, offer to take him back to it instead of letting him enter the
                    // next race. The result of this match is still to come, and the result of the next race would
                    // replace it.
                    if (result.IsInMatch)
                        RaceQueueManager.OfferReturnToMatch();
                    else
                        onNoResult();
                    return;
                }
                OnGetPostRaceResultStateCallback(RaceResultState.HasResult, result.HasImprovedParts);
                ShowHomeScreen();
            }, blocksInput: true, priority: PlayFabUtils.Priority.High);

        static void ShowHomeScreen()
        {
            if (UIManager.instance.currentScreen is not HomeScreen)
                UIManager.instance.GoToHomeScreen(UIManager.ScreenTransition.Fade, .5f);
        }
    }

    public static void GetPostRaceStatsAndRewards()
    {
        if (!Game.IsActive() || Game.instance.titleDataManager == null) return;
        // Credit the rewards of the previous race first. The player may not have
        // seen them yet, for example if he followed a friend's link into this race.
        if (CurrentRequestState.mPostRaceReward is { } unseenReward) CreditReward(Game.instance, unseenReward);
        if (Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.SingleCallPostRace))
            ProcessResultInOneCall(CurrentRequestState);
        else
            ProcessResultInThreeCalls(CurrentRequestState);
    }

    /// <param name="then">Called after any reply, even a refusal.</param>
    private static void CallBackend<TReply>(RewardRequestState requestState, Func<IServerFunctions, TReply> function,
        Action<TReply> onDone, Action then) => BackendClient.Send(function, result =>
    {
        onDone(result);
        then();
    }, then, onError: error =>
    {
        requestState.mState = State.None;
        PlayFabUtils.OnErrorCallback(error);
    }, priority: PlayFabUtils.Priority.High);

    private static void ProcessResultInOneCall(RewardRequestState requestState) => CallBackend(requestState,
        server => server.PostRace_ProcessResults(), result =>
        {
            Apply(requestState, result.RewardsResult);
            Apply(requestState, result.DriverResults);
            ApplyContractAndWearUpdates(result.TicksResult);
            if (!IsRacing) Notify(PopupNotificationQueue.NotificationType.RaceResults);
        }, () => requestState.mState = State.Finished);

    private static void Apply(RewardRequestState requestState, RewardsResult reward)
    {
        requestState.mPostRaceReward = reward;
        requestState.Game.player.playerChampionshipData.raceIndex = reward.RaceIndex;
        requestState.Game.playerRank.hasFinishedRace = true;
        // Update the player's statistics at once, because the home
        // screen needs them before he has looked at the result.
        requestState.Game.playerRank.Count(CareerStatisticsCalculator.GetIncreases(reward,
            requestState.Game.player.playerChampionshipData.currentChampionship?.IsTutorialChampionship() == true
            && reward.GM == (int)GameModes.Championship));
        // Credit the money at once, because the player may earn or spend other money before he looks at his result.
        requestState.Game.financeManager.ParsePlayerRewardResult(reward.Rewards);
        if (reward.DC != null) requestState.Game.userDataManager.SetDevCurrency(reward.DC.DevCurrency);
    }

    private static void Apply(RewardRequestState requestState, List<PostRaceDriverResult> drivers)
    {
        requestState.mDriverData = drivers;
        foreach (var result in drivers)
            requestState.Game.inventoryManager.GetDriverCard(result.ID)?.UpdatePostRaceData(result);
        requestState.Game.player.team.RefreshTraits();
    }

    // The methods below process the result in three calls, one after the other. They are
    // used if the configuration has no server function that does everything in one call.

    private static void ProcessResultInThreeCalls(RewardRequestState requestState) => CallBackend(requestState,
        server => server.PostRace_DoPostRaceStatsAndRewards(), rewards => Apply(requestState, rewards),
        () => RequestDriverResults(requestState));

    private static void RequestDriverResults(RewardRequestState requestState) =>
        CallBackend(requestState, server => server.PostRace_ProcessDrivers(), drivers => Apply(requestState, drivers),
            () => ProcessContractsAndPartWear(requestState));

    private static void ProcessContractsAndPartWear(RewardRequestState requestState) => CallBackend(requestState,
        server => server.PostRace_DoPostRaceTicks(), changes =>
        {
            requestState.Game.partsManager.ApplyResult(
                new() { carParts = changes.carParts, MN = changes.MN, PT = changes.PT },
                nameof(IPostRaceFunctions.PostRace_DoPostRaceTicks));
            ApplyContractAndWearUpdates(changes);
        }, () => FinishProcessingResult(requestState));

    private static void FinishProcessingResult(RewardRequestState requestState)
    {
        requestState.mState = State.Finished;
        if (requestState.mPostRaceReward is not { } reward) return;
        var notification = PopupNotificationQueue.NotificationType.RaceResults;
        if (reward.DQ)
        {
            // After a disqualification there is no result to show, so only tell the player about worn parts.
            requestState.mPostRaceReward = null;
            notification = PopupNotificationQueue.NotificationType.WornParts;
        }
        if (!IsRacing) Notify(notification);
    }

    /// <summary>
    /// Applies the changes after every race, whatever its result:
    /// contracts get shorter, parts wear, and drivers' cooldowns run down.
    /// </summary>
    public static void ApplyContractAndWearUpdates(PostRaceTicksResult changes)
    {
        var game = Game.instance;
        if (changes.carParts != null) game.partsManager.SetPartsData(changes.carParts);
        foreach (var entry in changes.driverContracts)
            game.inventoryManager.GetDriverCard(entry.ID)?.SetRemainingContractRaceCount(entry.contract);
        game.userDataManager.UpdateDriverCooldownList(changes.DriverContractCooldown);
        if (changes.DilemmaRaces is { } races) game.userDataManager.dilemmaManager.SetDilemmaRaces(races);
        if (changes.headquarters != null) game.headquarters.Setup(changes.headquarters);
        if (changes.sponsor != null) game.userDataManager.SetSponsorData(changes.sponsor);
        if (changes.seasonPass != null) game.seasonPassManager.playerData = changes.seasonPass;
        Payout.Apply(changes.lastPass, TallyhornManager.VCEarningEvent.SeasonPassRewards);
    }

    /// <summary>
    /// Asks every second until the result is there. Gives up after 30 tries, or when a reply takes more than a minute.
    /// </summary>
    public static void WaitForRaceResults(Action onRetrieved, Action onFail)
    {
        if (CurrentRequestState.mState == State.Finished)
            onRetrieved();
        else
            Game.instance.RunCoroutine(WaitForResults(CurrentRequestState, onRetrieved, onFail));
    }

    private static IEnumerator<Wait> WaitForResults(RewardRequestState requestState, Action onRetrieved, Action onFail)
    {
        for (var (totalCalls, secondsWithoutReply) = (0, 0f);;)
        {
            if (requestState.mState == State.Finished)
            {
                onRetrieved();
                yield break;
            }
            if (requestState.mState != State.None && (secondsWithoutReply += Clock.RealDelta) < Timeout)
                yield return Wait.NextFrame;
            else if (requestState is { mState: State.None, IsLoggedOut: false } && totalCalls++ < MaxResultRequests)
            {
                secondsWithoutReply = 0;
                yield return Wait.Seconds(1);
                // Send the result again, because the backend may have failed to save it, for
                // example because its disk was full. It ignores a result that it already has.
                SendUnsentResult();
                TryAndProcessRaceResults();
            }
            else
            {
                onFail();
                yield break;
            }
        }
    }

    // ---- Crediting the rewards ----

    /// <summary>
    /// Call when the player has seen the result of the race: credits all rewards that he hasn't got yet.
    /// </summary>
    public static void ProcessRewards()
    {
        var game = Game.instance;
        var reward = CurrentRequestState.mPostRaceReward;
        var unreadResult = CurrentRequestState.UnreadResult;
        if (reward == null && unreadResult == null) return;
        BackendClient.Send(server => server.PostRace_SetResultStateToProcessed(), onError: _ => { });
        CurrentRequestState.UnreadResult = null;
        game.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType.RaceResults);
        // After a restart, the items that the race has won are already in the
        // player's collection, but they haven't been shown to him.
        if (unreadResult?.RewardsResult.Rewards is { } earlierRewards)
            AnnounceCosmeticItems(game, earlierRewards.CosmeticItems);
        if (reward != null) CreditReward(game, reward);
        // If the player was called to a tournament race in the meantime,
        // he had to see this result first. Now he enters that race.
        game.raceQueueManager.EnterTournamentRaceIfDue();
    }

    private static void CreditReward(Game game, RewardsResult reward)
    {
        if (reward.GM != (int)GameModes.PlayWithFriends) Notify(PopupNotificationQueue.NotificationType.WornParts);

        if (reward.Rewards is { } wonRewards)
        {
            game.inventoryManager.AddInventoryItems(wonRewards.Items);
            AnnounceCosmeticItems(game, wonRewards.CosmeticItems);
            game.userDataManager.SetRankDealEndTime(reward.RD, true);
        }

        if (reward.GM == (int)GameModes.Championship)
        {
            game.player.playerChampionshipData.StoreRaceResult(reward.Pts, reward.TotalPoints);
            game.player.playerChampionshipData.SetPostRacePromotions(reward.Promoted, false);
        }
        else if (reward.GM == (int)GameModes.Event)
            game.eventManager.MarkEventAsPlayed(reward.EventID, reward.EventNumber, reward.EventDay);
        else if (reward.GM == (int)GameModes.Tournament)
            game.tournamentManager.AddRaceResults(reward.TournamentID, reward.TournamentDayIndex,
                new() { points = reward.TournamentPts, position = reward.TournamentPos + 1 });

        if (reward.RankPoints is { } points) game.playerRank.SetEndGameRankPoints(points);
        if (reward.Exhibition != null) game.userDataManager.exhibitionData = reward.Exhibition;
        if (reward.ChampID is { } championship) game.player.playerChampionshipData.SetEndgameChampionship(championship);
        CurrentRequestState.mPostRaceReward = null;
        CurrentRequestState.mDriverData = [];
    }

    /// <summary>Adds won items to the player's collection, and shows them to him on the home screen.</summary>
    private static void AnnounceCosmeticItems(Game game, List<CosmeticItem> items)
    {
        game.userDataManager.ParseNewCosmeticItems(items, true);
        if (items.Count > 0) Notify(PopupNotificationQueue.NotificationType.EventReward);
    }
}

public sealed partial class Services
{
    internal PostRaceRewards.RewardRequestState? PostRace { get; set; }
}

using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using Career;

/// <summary>
/// Sends the game's requests to the backend. Limits how many go out at a time, repeats
/// them while the backend is busy or out of reach, and handles their errors in one place.
/// </summary>
public static class PlayFabUtils
{
    public enum Priority { High, Normal, Low }

    /// <summary>
    /// A call of a server function. Its ID stays the same when it
    /// is sent again, so that the server executes it only once.
    /// </summary>
    public sealed record CloudScriptCallRequest(
        string function,
        string argument,
        Action<FunctionReply>? callback,
        Action<BackendError>? errorCallback)
    {
        public string Id { get; } = Guid.NewGuid().ToString("N");
        public bool IsFromMenus { get; } = IsInMenus;
    }

    /// <summary>
    /// What <see cref="PlayFabUtils"/> remembers in one run of the
    /// game: above all, the requests that wait to be sent or answered.
    /// </summary>
    public sealed class BackendCallTracker
    {
        public readonly Queue<CloudScriptCallRequest> mRequestQueue = [], mRequestQueueLowPriority = [];
        public readonly Queue<double> mRequestTimeLogs = [];
        public string? mStoredAppVersion, mStoredAppFullVersion;

        /// <summary>
        /// Requests that have to reach the backend in order, because they change the player's data. Each is sent when
        /// the previous one has been answered: on a bad connection, a later one could otherwise arrive first. Logins
        /// wait here as well. Otherwise the changes before a login would be made to the career that the login opens.
        /// This also holds for the login of a restarted game: the changes from before the restart stay here.
        /// </summary>
        public readonly Queue<(bool IsChange, Action Send)> SequentialRequests = [];

        /// <summary>
        /// How many requests from <see cref="SequentialRequests"/> have been sent and not answered yet.
        /// </summary>
        public int Underway;

        /// <summary>
        /// When <see cref="FlushQueuedRequests"/> was last called, in seconds of <see cref="Clock.RealTime"/>.
        /// </summary>
        public double LastForcedSendTime;

        /// <summary>
        /// Increases when the game restarts. If it has changed when
        /// the reply to a request arrives, the reply is dropped.
        /// </summary>
        public int Game;

        /// <summary>
        /// Increases when all requests are cleared, for instance because the player's session
        /// at the backend ends. The earlier requests are then neither repeated nor counted any more.
        /// </summary>
        public int ClearCount;

        /// <summary>How many requests have been sent and not answered yet.</summary>
        public int Open;

        /// <summary>
        /// Whether the reply being handled belongs to a request from the home screens,
        /// and a race has begun since. Such a reply must not open a page over the race.
        /// </summary>
        public bool IsHandlingStaleReply;
    }

    public const string AZURE_VERSION_POSTFIX = ServerRequestBuilder.Version,
        DeviceUID = PreferenceKeys.DeviceID,
        PFIDKC = "pfid";
    public const float RETRY_WAIT = .5f;
    private const double RateLimitPeriodSeconds = 15;
    private const int MaxCallsPerPeriod = 7, MaxCallsPerPeriodDuringBoot = 10;

    private static BackendCallTracker State => Services.Current.BackendCallTracker;

    public static string contentUpdateKey => "ContentUpdateSeen_" + GetClientVersion();

    public static IGameBackend Backend =>
        Services.Current.Backend ?? throw new InvalidOperationException("No backend is connected.");

    // ---- Server functions ----

    /// <param name="function_parameter">The function's arguments; null for a function without any.</param>
    /// <param name="skip_queue">
    /// Whether to send the request at once, despite the limit on requests and without waiting for earlier replies.
    /// </param>
    public static void ExecuteCloudScript(string function_name, RequestBase? function_parameter,
        Action<FunctionReply>? callback, Action<BackendError>? error_callback = null,
        Priority priority = Priority.Normal, bool skip_queue = false)
    {
        // The player has just opened another career. What the old
        // game still changes until it closes doesn't belong to that one.
        if (App.IsActive() && App.instance.playfabAccountManager is { IsGameOfEarlierLogin: true }) return;
        var request = new CloudScriptCallRequest(function_name, Json.Write<object>(function_parameter ?? new()),
            callback, error_callback);
        CrashReport.AddNote("LastFunction", function_name);
        Debug.Log($"[AF] {function_name}");

        if (skip_queue || priority == Priority.High || (Game.IsActive()
            && Game.instance.titleDataManager?.IsFeatureActive(FeatureToggle.TurnOffCloudScriptQueue) == true))
        {
            SendCloudScriptRequestToServer(request, !skip_queue);
            return;
        }
        (priority == Priority.Low ? State.mRequestQueueLowPriority : State.mRequestQueue).Enqueue(request);
        if (!App.IsActive() || App.instance.processPlayfabQueue) ProcessQueuedCloudScriptRequests();
    }

    /// <summary>
    /// Sends a request to the backend that isn't a call of a server function.
    /// Errors go to <see cref="OnErrorCallback"/>, unless the caller handles them.
    /// </summary>
    /// <param name="blocksInput">Whether all input is blocked until the reply arrives.</param>
    public static void SendRequest<TReply>(BackendRequest<TReply> request, Action<TReply> onReply,
        Action<BackendError>? onError = null, bool blocksInput = false)
        where TReply : class
    {
        TalkingToPlayfabDialogBox.ShowWhile(() => blocksInput);
        var isChange = request is ChangeRequest<TReply>;
        // If the connection fails, repeat each change, because only the reply tells whether the backend has carried it
        // out. Purchases have an ID, so that the player pays only once; for the others, a repetition changes nothing.
        // Requests whose caller doesn't handle errors are repeated, too, because the player would otherwise see an
        // error message at once.
        var shouldRetry = isChange || onError == null;
        SendToBackend(request, IsInMenus, reply =>
        {
            blocksInput = false;
            onReply(reply);
        }, error =>
        {
            blocksInput = false;
            (onError ?? OnErrorCallback)(error);
        }, shouldRetry, isChange);
    }

    /// <summary>Whether the request needn't be sent any more once the game that made it has restarted.</summary>
    private static bool IsUselessWithoutReply(object request) => request is LoginRequest or MakeRecoveryKeyRequest;

    private static void SendCloudScriptRequestToServer(CloudScriptCallRequest request, bool isChange = true)
    {
        State.mRequestTimeLogs.Enqueue(Clock.RealTime);
        SendToBackend(new ExecuteFunctionRequest(request.function, request.argument, request.Id), request.IsFromMenus,
            reply => request.callback?.Invoke(reply), error => request.errorCallback?.Invoke(error),
            shouldRetry: !App.IsActive() || App.instance.clientVersionManager?.versionData is not
                { PlayfabRetries: false }, isChange);
    }

    /// <param name="shouldRetry">Whether to repeat the request while the backend is busy or can't be reached.</param>
    /// <param name="isChange">
    /// Whether the request changes something at the backend. It is then sent after the reply
    /// to the previous change, and before the next login, even if the game restarts meanwhile.
    /// </param>
    private static void SendToBackend<TReply>(BackendRequest<TReply> request, bool isFromMenus,
        Action<TReply> onReply, Action<BackendError> onError, bool shouldRetry, bool isChange)
        where TReply : class
    {
        var game = State.Game;
        var clearCount = State.ClearCount;
        var mustKeepOrder = isChange || IsUselessWithoutReply(request);
        if (mustKeepOrder)
        {
            State.SequentialRequests.Enqueue((isChange, Start));
            SendDueSequentialRequests();
        }
        else
            Start();

        void Start()
        {
            State.Open++;
            Send();
        }

        void Send()
        {
            Backend.Send(request, reply =>
            {
                if (request is LoginRequest) DropChangesToPreviousCareer();
                HandleReply(() => onReply(reply));
            }, error =>
            {
                if (!shouldRetry || !BackendErrorCode.IsTransient(error.Code) || !App.IsActive())
                    HandleReply(() =>
                    {
                        if (isChange) DisplayedBalance.UndoRefusedPayment();
                        onError(error);
                    });
                // While the game closes, there is no time to repeat a
                // request, but each one that still waits is sent once.
                else if (World.Current.Quitting || IsGivenUp())
                    HandleReply(static () => { });
                else
                    App.instance.Run(SendAgain());
            });
        }

        IEnumerator<Wait> SendAgain()
        {
            yield return Wait.Seconds(RETRY_WAIT);
            if (IsGivenUp())
            {
                HandleReply(static () => { });
                yield break;
            }
            Debug.Log($"Retrying request: {(request as ExecuteFunctionRequest)?.Function ?? request.GetType().Name}");
            // Only changes count towards the limit on requests: no change has to wait because something
            // else is repeated. After a restart, those of the previous game don't count, either.
            if (request is ExecuteFunctionRequest && isChange && game == State.Game)
                State.mRequestTimeLogs.Enqueue(Clock.RealTime);
            // Before a game has been loaded, nothing else tells the player that the connection is lost.
            if (!Game.IsActive()) NoInternetConnectionDialogBox.ShowIfOffline();
            Send();
        }

        // After a restart, only changes are repeated.
        bool IsGivenUp() => clearCount != State.ClearCount || (game != State.Game && !isChange);

        void HandleReply(Action callback)
        {
            if (clearCount != State.ClearCount) return;
            State.Open--;
            if (mustKeepOrder)
            {
                State.Underway--;
                SendDueSequentialRequests();
            }
            if (game != State.Game || App.IsUnloadingGameBeforeLogin) return;
            State.IsHandlingStaleReply = isFromMenus && !IsInMenus;
            try
            {
                callback();
            }
            finally
            {
                State.IsHandlingStaleReply = false;
            }
        }
    }

    /// <summary>
    /// Sends the next of the requests that have to reach the backend in order, once the previous
    /// one has been answered. Doesn't wait for replies if the backend keeps the order itself.
    /// </summary>
    private static void SendDueSequentialRequests()
    {
        while (State.Underway == 0 || Backend.HasReliableOrderedDelivery)
            if (!SendNextSequentialRequest())
                return;
    }

    /// <returns>False if no request is waiting.</returns>
    private static bool SendNextSequentialRequest()
    {
        if (!State.SequentialRequests.TryDequeue(out var next)) return false;
        State.Underway++;
        next.Send();
        return true;
    }

    private static bool IsInMenus =>
        Game.IsActive() && Game.instance.stateManager?.IsInState(EGameState.Frontend) == true;

    private static bool IsStarting => App.IsActive() && App.instance.stateManager?.currentState is BootAppState;

    /// <summary>
    /// Sends as many waiting calls as the limit for the last 15 seconds allows. Called in every frame.
    /// </summary>
    public static void ProcessQueuedCloudScriptRequests()
    {
        var state = State;
        while (state.mRequestTimeLogs.TryPeek(out var oldestTime)
            && Clock.RealTime - oldestTime > RateLimitPeriodSeconds)
            state.mRequestTimeLogs.Dequeue();
        var limit = IsStarting ? MaxCallsPerPeriodDuringBoot : MaxCallsPerPeriod;
        var waitingCount = state.mRequestQueue.Count + state.mRequestQueueLowPriority.Count;
        for (var i = 0; i < waitingCount; i++)
        {
            if (state.mRequestTimeLogs.Count < limit)
            {
                if (state.mRequestQueue.TryDequeue(out var next) || state.mRequestQueueLowPriority.TryDequeue(out next))
                    SendCloudScriptRequestToServer(next);
            }
            else
                Log.WarningOnce(
                    $"PlayFab Limit Hit: {waitingCount + state.mRequestTimeLogs.Count} in the last 15 seconds");
        }
    }

    /// <summary>
    /// Sends all waiting calls one after the other, despite the limit on requests, for
    /// instance because the game is closing. Calls of low priority are dropped.
    /// </summary>
    public static void FlushQueuedRequests()
    {
        State.LastForcedSendTime = Clock.RealTime;
        State.mRequestQueueLowPriority.Clear();
        while (State.mRequestQueue.TryDequeue(out var request)) SendCloudScriptRequestToServer(request);
        State.mRequestTimeLogs.Clear();
    }

    /// <summary>
    /// Sends the remaining requests when the game closes. Call in every frame until it returns true. After a second,
    /// there is no time left to wait for replies. One request is then sent in each frame: sent all at once, a later
    /// change could overtake an earlier one.
    /// </summary>
    /// <returns>Whether all replies have arrived.</returns>
    public static bool SendRemainingRequests()
    {
        if (Clock.RealTime - State.LastForcedSendTime > 1) SendNextSequentialRequest();
        return State.Open <= 0;
    }

    /// <summary>
    /// Call when the game restarts. The player's changes are still sent, before the new
    /// login, but their replies are dropped. An earlier login that still waits is dropped.
    /// </summary>
    public static void DetachRequestsFromGame()
    {
        FlushQueuedRequests();
        State.Game++;
        // Once a starting game has logged in, only its own requests are left. The next start repeats them.
        if (IsStarting && Game.IsActive())
            ClearRequests();
        else
            DropWaitingRequests(shouldDropChanges: false);
    }

    /// <summary>
    /// Call when a login has succeeded. The changes that wait behind it were meant for the career that was open before.
    /// </summary>
    private static void DropChangesToPreviousCareer()
    {
        State.mRequestQueue.Clear();
        State.mRequestQueueLowPriority.Clear();
        DropWaitingRequests(shouldDropChanges: true);
    }

    /// <param name="shouldDropChanges">Whether to drop the changes, or all other requests.</param>
    private static void DropWaitingRequests(bool shouldDropChanges)
    {
        for (var count = State.SequentialRequests.Count; count > 0; count--)
            if (State.SequentialRequests.Dequeue() is var next && next.IsChange != shouldDropChanges)
                State.SequentialRequests.Enqueue(next);
    }

    /// <summary>
    /// Ends the player's session at the backend. Requests that are still waiting for a reply are dropped.
    /// </summary>
    public static void EndBackendSession()
    {
        ClearRequests();
        Backend.EndLoginSession();
    }

    private static void ClearRequests()
    {
        State.ClearCount++;
        State.Open = 0;
        State.Underway = 0;
        State.SequentialRequests.Clear();
        State.mRequestQueue.Clear();
        State.mRequestQueueLowPriority.Clear();
        State.mRequestTimeLogs.Clear();
    }

    // ---- Results ----

    /// <summary>
    /// Reads the function's result; false if there is none. If the
    /// function refused or failed, that has been reported by then.
    /// </summary>
    public static bool TryDeserializeCloudScriptResult<T>(FunctionReply response, [NotNullWhen(true)] out T? outObject)
    {
        outObject = default;
        if (CheckForError(response) || response.FunctionResult is null or "null") return false;
        outObject = Json.Read<T>(response.FunctionResult!);
        return outObject != null;
    }

    public static bool CheckForError(FunctionReply response)
    {
        var message = GetErrorMessage(response);
        if (string.IsNullOrEmpty(message)) return false;
        DisplayedBalance.UndoRefusedPayment();
        if (response.FunctionResult == null || !ShowRefusal(response.FunctionName, message))
            OnErrorCallback(new() { Message = message, Endpoint = response.FunctionName });
        return true;
    }

    /// <summary>
    /// Outside races, tells the player that what he wanted isn't possible
    /// any more, and refreshes the page so that it shows the current state.
    /// </summary>
    /// <returns>False if no page is open yet; the refusal is then handled like an error.</returns>
    private static bool ShowRefusal(string function, string reason)
    {
        if (!UIManager.InstanceExists || !Game.IsActive() || UIManager.instance is not
            { dialogBoxManager.isReady: true, currentScreen: not null } ui)
            return false;
        Debug.LogWarning($"{function} refused: {reason}");
        if (Game.instance.stateManager?.mCurrentState?.IsSimulation() == true) return true;
        var (text, title) = function.Contains("_Purchase")
            ? (Texts.OfferChanged, Texts.OfferChangedTitle)
            : (Texts.NotPossibleNow, Texts.NotPossibleNowTitle);
        GenericConfirmationDialogBox.ShowMessage(title, text, Texts.Ok, ui.RefreshCurrentPage);
        return true;
    }

    /// <summary>Why the function refused or failed; null if it succeeded.</summary>
    public static string? GetErrorMessage(FunctionReply response)
    {
        if (response.FunctionResult != null) return response.GetRefusalReason();
        return response.Error?.StackTrace is { Length: > 0 } trace ? trace : "No Function Result";
    }

    // ---- Failures ----

    public static void OnErrorCallback(BackendError error)
    {
        var text = LogPlayFabError(error);
        if (error.Code == BackendErrorCode.ReceiptAlreadyUsed) return;
        if (UIManager.InstanceExists && UIManager.instance.dialogBoxManager is { isReady: true } dialogManager)
        {
            if (!NoInternetConnectionDialogBox.IsOnline)
                dialogManager.GetDialog<NoInternetConnectionDialogBox>()?.Show();
            else if (!Game.IsActive() || Game.instance.stateManager?.mCurrentState?.IsSimulation() != true)
            {
                if (Game.IsActive())
                    dialogManager.GetDialog<PlayfabErrorDialogBox>()
                        ?.Show(StorageProblemTexts.GetProblemText(error.Code) ?? text, true, null, "");
            }
            Debug.LogWarning($"Playfab Error:\n{text}");
        }
        else if (App.IsActive()) App.instance.RestartGame(false, true);
    }

    public static string LogPlayFabError(BackendError error)
    {
        var text = $"Error Code {error.Code}: {error.Endpoint} {error.Message}";
        if (error.Details is { Count: > 0 } details)
            text += " -" + string.Concat(details.Select((entry, i) =>
                $" Detail {i + 1}  {entry.Key} : {string.Join(", ", entry.Value)}"));
        Debug.LogWarning(text);
        return text;
    }

    // ---- Version and device ----

    public static string GetClientFullVersion() => State.mStoredAppFullVersion ??= VersionUtility.GetFullVersion();

    /// <summary>
    /// The first two parts of the version and a 0, as in 2024.1.0.
    /// Used in requests and in most keys of the configuration.
    /// </summary>
    public static string GetClientVersion() => State.mStoredAppVersion ??=
        GetClientFullVersion().Split('.') is { Length: > 2 } parts
            ? $"{parts[0]}.{parts[1]}.0"
            : GetClientFullVersion();

    public static void SplitVersionNumber(string version_string, out int year, out float version)
    {
        year = 0;
        if (float.TryParse(version_string, NumberStyles.Float, CultureInfo.InvariantCulture, out version)) return;
        year = int.Parse(version_string.AsSpan(0, 4), CultureInfo.InvariantCulture);
        var versionParts = version_string[5..].Split('.');
        version = float.Parse(string.Join('.', versionParts.Take(2)), CultureInfo.InvariantCulture);
    }

    public static bool IsVersionYounger(string inVersion) => CompareToClientVersion(inVersion) > 0;
    public static bool IsVersionOlder(string inVersion) => CompareToClientVersion(inVersion) < 0;

    private static int CompareToClientVersion(string other)
    {
        SplitVersionNumber(other, out var year, out var version);
        SplitVersionNumber(GetClientVersion(), out var clientReleaseYear, out var clientReleaseNumber);
        return (year, version).CompareTo((clientReleaseYear, clientReleaseNumber));
    }

    public static string SanitizeTitleDataKey(string inKey) => $"{inKey}_{GetClientVersion()}";

    public static List<string> SanitizeTitleDataKeys(IEnumerable<string> inKeys) =>
        [.. inKeys.Select(SanitizeTitleDataKey)];

    /// <summary>
    /// The key that opens this machine's career at each backend. It never
    /// changes. It is as good as a password, so it must never appear in the log.
    /// </summary>
    public static string GetUniqueDeviceID()
    {
        // The login refuses keys with fewer than 8 characters, so a shorter one means that the settings are damaged.
        if (Preferences.GetText(DeviceUID) is { Length: >= 8 } savedDeviceId) return savedDeviceId;
        var id = AccountKeyFile.Read() ?? AccountKeyFile.CreateKey();
        AccountKeyFile.SaveToFile(id);
        Preferences.SetText(DeviceUID, id);
        Preferences.Save();
        return id;
    }

    public static string ToJSON<T>(T inObject) => Json.Write(inObject);
}

/// <summary>
/// The key of this machine's account. It has a file of its own, so that
/// lost or damaged settings don't lock the player out of his career.
/// </summary>
internal static class AccountKeyFile
{
    private static string? FilePath =>
        World.Current.Options.SaveDataFolder is { } folder ? Path.Combine(folder, "account.key") : null;

    public static string? Read() =>
        FilePath is { } file && System.IO.File.Exists(file)
        && System.IO.File.ReadAllText(file).Trim() is { Length: 32 } key
            ? key
            : null;

    public static string CreateKey() =>
        Convert.ToHexString(System.Security.Cryptography.RandomNumberGenerator.GetBytes(16));

    /// <summary>Stores the key of this machine's account in a file. Call before the account is created.</summary>
    public static void SaveToFile(string key)
    {
        if (FilePath is { } file && Read() != key) OwnerOnlyFile.Write(file, System.Text.Encoding.ASCII.GetBytes(key));
    }
}

public sealed partial class Services
{
    /// <summary>The connection to the backend; set before the game starts.</summary>
    public IGameBackend? Backend { get; set; }

    public PlayFabUtils.BackendCallTracker BackendCallTracker { get; } = new();
}

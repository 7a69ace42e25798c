/*
 * Loads the data about bans with requests that may overlap. FetchData marks a type as loading and
 * starts its requests; their replies lead to FetchComplete, in some cases through Done or
 * OnProfileRequestDone, which wait for the last of several replies. Failed requests go through
 * Retry, except those for profiles, which simply count as finished. Other notifications stay
 * paused from the first FetchData, except one for vote counts, until IsFetchingData is false
 * again.
 */
using Career;

/// <summary>
/// Manages the strategies that the governing body (GMA) bans for a week at a time. This file loads the
/// schedule of the bans, the votes, and the profiles of the players who have chosen a ban.
/// </summary>
public sealed partial class GmaManager
{
    public static readonly string[] OPTION_STRAT_NAMES = ["GMAOptionA", "GMAOptionB"];

    private const int MaxRetries = 5;
    private const float RetryDelaySeconds = 1;

    /// <summary>
    /// The first array is indexed by FetchType, the other two by voting option, 0 or 1.
    /// </summary>
    private readonly bool[] mFetching = new bool[(int)FetchType.Count],
        mFetchingVoteCounts = new bool[2],
        mFetchingPlayerVote = new bool[2];
    /// <summary>
    /// Counted per type, so the requests for both voting options share the same five retries.
    /// </summary>
    private readonly int[] mFetchRetryCount = new int[(int)FetchType.Count];
    private int mProfilesToLoad;
    /// <summary>
    /// Not null while this class holds notifications back. It is kept until the last load ends, so
    /// that overlapping loads pause the queue just once.
    /// </summary>
    private Action? mResumeNotifications;

    /// <summary>
    /// Whether data about strategy bans is being loaded: their schedule, the player's own vote, or the
    /// profiles of the players who have chosen the bans. Loading the numbers of votes doesn't count.
    /// </summary>
    public bool IsFetchingData => mFetching[(int)FetchType.TitleData] || mFetching[(int)FetchType.PlayerVote]
        || mFetching[(int)FetchType.T7Profiles];

    public void FetchData(FetchType type)
    {
        if (mFetching[(int)type]) return;
        // Hold other notifications back until the bans are loaded,
        // so that a new ban is announced before the daily reward.
        if (type != FetchType.VoteCounts)
            mResumeNotifications ??= Game.instance.popupNotificationQueue?.PauseAndGetResumeAction();
        // Must be set before the requests start: FetchPlayerProfiles calls FetchComplete at once
        // if no profile is missing, and that call clears the flag.
        mFetching[(int)type] = true;
        switch (type)
        {
            case FetchType.TitleData:
                FetchTitleData();
                break;
            case FetchType.PlayerVote:
                GetPlayerVotes();
                break;
            case FetchType.VoteCounts:
                GetVoteCounts();
                break;
            case FetchType.T7Profiles:
                FetchPlayerProfiles();
                break;
        }
        if (CurrentVotingPage != null) TalkingToPlayfabDialogBox.ShowWhile(() => IsFetchingData);
    }

    private void FetchTitleData() => PlayFabUtils.SendRequest(
        new GetTitleDataRequest([TitleDataManager.GMA_DATA, TitleDataManager.GMA_VOTES_LIST]), reply =>
        {
            // The options must be in place before RefreshBans, which looks up those of the current
            // week.
            if (reply.Data.TryGetValue(TitleDataManager.GMA_VOTES_LIST, out var votes))
                SetupVotesList(Json.Read<GMAVoteOptionData[]>(votes));
            if (reply.Data.TryGetValue(TitleDataManager.GMA_DATA, out var text) && Json.Read<GMAData>(text) is { } data)
            {
                SetupGmaData(data);
                // TitleData still counts as loading here. If RefreshBans starts to load profiles,
                // IsFetchingData therefore stays true without a gap, and the announcement waits
                // for them.
                RefreshBans(false);
            }
            FetchComplete(FetchType.TitleData);
        }, error => Retry(FetchType.TitleData, error, FetchTitleData, () => FetchComplete(FetchType.TitleData)));

    public void GetPlayerVotes()
    {
        for (var option = 0; option < 2; option++) CheckIfPlayerVotedFor(option);
    }

    private void CheckIfPlayerVotedFor(int option)
    {
        mFetchingPlayerVote[option] = true;
        PlayFabUtils.SendRequest(
            new GetLeaderboardAroundPlayerRequest(OPTION_STRAT_NAMES[option],
                Version: mCurrentPublicBanEvent?.StatVersion), reply =>
            {
                // A value above 0 in the first entry means that the player voted for this option.
                // Otherwise mVoteCasted stays as it is, because the other option's reply may have
                // set it.
                if (reply.Leaderboard is [{ StatValue: > 0 }, ..]) mVoteCasted = option;
                Done(mFetchingPlayerVote, option, FetchType.PlayerVote);
            },
            error => Retry(FetchType.PlayerVote, error, () => CheckIfPlayerVotedFor(option),
                () => Done(mFetchingPlayerVote, option, FetchType.PlayerVote)));
    }

    public void GetVoteCounts()
    {
        for (var option = 0; option < 2; option++) FetchVoteCount(option);
    }

    /// <summary>
    /// Gets the number of votes for an option: the length of its leaderboard, which lists everybody who voted for it.
    /// </summary>
    private void FetchVoteCount(int option)
    {
        mFetchingVoteCounts[option] = true;
        PlayFabUtils.SendRequest(
            new GetLeaderboardAroundPlayerRequest(OPTION_STRAT_NAMES[option],
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID,
                Version: mCurrentPublicBanEvent?.StatVersion), reply =>
            {
                // Positions count from 0, so a reserved entry at position 12 has 12 voters ahead
                // of it.
                if (reply.Leaderboard is [var last, ..]) mPublicVoteCounts[option] = last.Position;
                Done(mFetchingVoteCounts, option, FetchType.VoteCounts);
            },
            error => Retry(FetchType.VoteCounts, error, () => FetchVoteCount(option),
                () => Done(mFetchingVoteCounts, option, FetchType.VoteCounts)));
    }

    private void Done(bool[] options, int option, FetchType type)
    {
        options[option] = false;
        // Whichever option finishes first stops here; the second one completes the type.
        if (options[0] || options[1]) return;
        if (type == FetchType.VoteCounts)
            PublicVoteCountsUpdated?.Invoke(mPublicVoteCounts[0], mPublicVoteCounts[1], false);
        FetchComplete(type);
    }

    private void FetchPlayerProfiles()
    {
        var bansWithoutPlayerProfile = Array.FindAll(mCurrentT7BanEvent?.BannedT7Strats ?? [], IsPlayerProfileMissing);
        mProfilesToLoad = bansWithoutPlayerProfile.Length;
        // Without a request there is no reply that could complete the load, so it is completed
        // here.
        if (bansWithoutPlayerProfile.Length == 0) FetchComplete(FetchType.T7Profiles);
        foreach (var strategyBan in bansWithoutPlayerProfile)
            PlayFabUtils.SendRequest(new GetPlayerProfileRequest(strategyBan.PlayerId), profile =>
            {
                // Stored in the ban itself, so the next check no longer finds it missing. After a
                // failure it stays null, and a later RefreshT7Vote asks again.
                strategyBan.PlayerProfile = profile;
                OnProfileRequestDone();
            }, _ => OnProfileRequestDone());
    }

    private void OnProfileRequestDone()
    {
        if (--mProfilesToLoad < 1) FetchComplete(FetchType.T7Profiles);
    }

    public void FetchComplete(FetchType type)
    {
        mFetchRetryCount[(int)type] = 0;
        mFetching[(int)type] = false;
        // The order below matters: the new ban has to be in the queue before the other
        // notifications resume.
        if (type == FetchType.VoteCounts || IsFetchingData) return;
        AttemptToShowNewBanNotification();
        mResumeNotifications?.Invoke();
        mResumeNotifications = null;
    }

    private void Retry(FetchType type, BackendError error, Action again, Action onGiveUp)
    {
        global::Debug.LogWarning($"Error Fetching GMA data: {type}{error.Message}");
        // The count is compared before it goes up: failures 1 to 5 are retried, and the sixth
        // gives up. If the app isn't active, the first failure gives up.
        if (!App.IsActive() || mFetchRetryCount[(int)type]++ >= MaxRetries)
        {
            // Giving up also completes the load. Otherwise the type would stay marked as loading,
            // and notifications would stay paused.
            onGiveUp();
            return;
        }
        Game.instance.RunCoroutine(RetryLater());

        IEnumerator<Wait> RetryLater()
        {
            yield return Wait.Seconds(RetryDelaySeconds);
            again();
        }
    }
}

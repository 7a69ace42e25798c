using Career;
using ClaimResponse = Career.SeasonPassClaimResult.ClaimResponse;

public enum SeasonPassClaimPath { Free, Premium }

public enum SeasonPassRewardState { None, ReadyToClaim, Claimed, Locked }

/// <summary>
/// The current season pass and the player's progress in it. The backend counts the races and hands out
/// the rewards; this class keeps a copy of the player's progress, so that pages can show it immediately.
/// </summary>
public sealed class SeasonPassManager
{
    public SeasonPassData? mSeasonPassData { get; private set; }
    public PlayerSeasonPassData? playerData { get; set; }
    public bool updatingSeasonPassData { get; private set; }

    // ---- Data from the backend ----

    public void TryParseSeasonPassData()
    {
        mSeasonPassData =
            Game.instance.titleDataManager.GetDataOrDefault<SeasonPassData>(TitleDataManager.SEASON_PASS_DATA, null!);
        ValidateData();
    }

    public void ProcessPlayerTitleData()
    {
        playerData =
            Game.instance.userDataManager.GetDataOrDefault(PlayerDataKeys.SEASON_PASS_DATA);
        ValidateData();
    }

    /// <summary>Resets the player's progress if it belongs to another season pass.</summary>
    public void ValidateData()
    {
        if (mSeasonPassData is { data: var seasonPass } && playerData != null
            && playerData.seasonPassID != seasonPass.id)
            playerData = new() { seasonPassID = seasonPass.id };
    }

    public void OnTitleDataLoaded() => playerData ??= new() { seasonPassID = mSeasonPassData?.data.id ?? 0 };

    /// <summary>
    /// Requests the current season pass, because the last one may have ended while the game was open.
    /// </summary>
    public void TryUpdateSeasonPassData(bool force, Action? then = null)
    {
        if (!force || updatingSeasonPassData || !Game.IsActive()) return;
        updatingSeasonPassData = true;
        PlayFabUtils.SendRequest(new GetTitleDataRequest([TitleDataManager.SEASON_PASS_DATA]), reply =>
        {
            updatingSeasonPassData = false;
            Game.instance.titleDataManager.LoadTitleData(reply.Data);
            TryParseSeasonPassData();
            then?.Invoke();
        }, error =>
        {
            updatingSeasonPassData = false;
            Debug.LogWarning($"{error}");
        });
    }

    // ---- Start and end ----

    public bool HasEnded => mSeasonPassData is { state: SeasonPassData.State.Running }
        && GetSeasonPassEndTimeSpan() <= TimeSpan.Zero;

    public DateTime GetSeasonPassStartTime() =>
        mSeasonPassData is { state: not SeasonPassData.State.Running, data: var seasonPass }
            ? ServerTime.GetCorrectedLocalTimeOffset(seasonPass.startDateUTCMS)
            : DateTime.MinValue;

    public DateTime GetSeasonPassEndTime() =>
        mSeasonPassData is { state: not SeasonPassData.State.Finished, data: var seasonPass }
            ? ServerTime.GetCorrectedLocalTimeOffset(seasonPass.endDateUTCMS)
            : DateTime.MinValue;

    public TimeSpan GetSeasonPassStartTimeSpan() => DateTimeUtility.GetTimeUntil(GetSeasonPassStartTime());
    public TimeSpan GetSeasonPassEndTimeSpan() => DateTimeUtility.GetTimeUntil(GetSeasonPassEndTime());

    // ---- Levels and rewards ----

    public bool IsOpen => mSeasonPassData is { state: SeasonPassData.State.Running or SeasonPassData.State.Finished };

    public (int Reached, int Progress, int Need) LevelProgress =>
        SeasonPassRules.GetLevelProgress(mSeasonPassData!.data, playerData!.totalValue);

    /// <summary>The level that the player is working on, counted from 0; the last one when all are reached.</summary>
    public int Level => Math.Min(LevelProgress.Reached, mSeasonPassData!.data.levels - 1);

    /// <summary>Whether all levels are reached, so that further races don't count until the next pass.</summary>
    public bool IsComplete =>
        playerData != null && LevelProgress is var (_, done, neededPoints) && done >= neededPoints;

    /// <summary>
    /// The player's reward for a level; null when there is nothing for him. The passes
    /// take turns, so he may already have what a level gives. He then gets tokens.
    /// </summary>
    public SeasonPassReward? GetReward(int level, SeasonPassClaimPath path)
    {
        var progress = Game.instance.player.playerChampionshipData;
        var rewards = path == SeasonPassClaimPath.Free
            ? mSeasonPassData!.data.freeRewards
            : mSeasonPassData!.data.premiumRewards;
        var reward = SeasonPassRules.FindReward(rewards[level], progress.currentSeriesID,
            (int)(progress.currentChampionship?.Class ?? 0));
        return reward == null || IsClaimed(level, path) || Payout.IsUseful(reward.reward)
            ? reward
            : new() { reward = reward.reward.CreateReplacement() };
    }

    private List<PlayerSeasonPassClaim> GetClaims(SeasonPassClaimPath path) =>
        path == SeasonPassClaimPath.Free ? playerData!.freeClaims : playerData!.premiumClaims;

    private bool IsClaimed(int level, SeasonPassClaimPath path) =>
        GetClaims(path).Exists(claim => claim.level == level);

    public SeasonPassRewardState GetRewardState(int level, SeasonPassClaimPath path)
    {
        if (IsClaimed(level, path)) return SeasonPassRewardState.Claimed;
        if (path == SeasonPassClaimPath.Premium && !Game.instance.vipManager.HasVIPToken())
            return SeasonPassRewardState.Locked;
        return SeasonPassRules.IsLevelReached(mSeasonPassData!.data, playerData!.totalValue, level)
            ? SeasonPassRewardState.ReadyToClaim
            : SeasonPassRewardState.None;
    }

    public bool HasUnclaimedReward => mSeasonPassData is { state: SeasonPassData.State.Running } && playerData != null
        && Enumerable.Range(0, mSeasonPassData!.data.levels).Any(level =>
            GetRewardState(level, SeasonPassClaimPath.Free) == SeasonPassRewardState.ReadyToClaim
            || GetRewardState(level, SeasonPassClaimPath.Premium) == SeasonPassRewardState.ReadyToClaim);

    /// <summary>
    /// Claims a reward of a season pass. If that pass has ended, the backend pays all
    /// its rewards that the player had earned, unless it has already done so.
    /// </summary>
    /// <param name="onDone">Called once, with the result and everything that the player has received.</param>
    /// <param name="seasonPassID">The season pass that the reward belongs to; null for the current one.</param>
    public void ClaimRewards(int level, SeasonPassClaimPath path, Action<SeasonPassClaimResult, Payout> onDone,
        int? seasonPassID = null)
    {
        var id = seasonPassID ?? mSeasonPassData!.data.id;
        BackendClient.Send(
            server => server.SeasonPass_Claim(new()
                { seasonPassID = id, level = level, path = (int)path }), result =>
            {
                var lastPassPayout =
                    Payout.Apply(result.lastPass, TallyhornManager.VCEarningEvent.SeasonPassRewards);
                if (result.response != ClaimResponse.Success)
                {
                    onDone(result, lastPassPayout);
                    return;
                }
                GetClaims((SeasonPassClaimPath)result.path).Add(new()
                {
                    level = result.level,
                    timeUTCMS = new DateTimeOffset(Services.Current.Clock.UtcNow).ToUnixTimeMilliseconds()
                });
                onDone(result, Payout.Apply(result.rewardsClaimed, TallyhornManager.VCEarningEvent.SeasonPassRewards));
            },
            () => onDone(
                new()
                {
                    response = ClaimResponse.Failed_InternalError, seasonPassID = id, level = level, path = (int)path
                }, new()), blocksInput: true);
    }
}

using Career;

/// <summary>One of a room's ten slots for players.</summary>
public sealed class PWFGroupSlot(bool inIsHost)
{
    public string playfabID { get; private set; } = "";
    public GroupSlotStatus status { get; private set; }
    public bool isReady { get; private set; }
    public bool isHost => inIsHost;
    public bool isPlayer => status != GroupSlotStatus.Bot;

    /// <summary>The player's public data; null until it is loaded.</summary>
    public UserPlayfabData? playerData { get; private set; }
    public VIPStatus vipStatus { get; private set; }
    public Dictionary<string, string> Cosmetics { get; private set; } = [];

    public void Update(RSPGroupDataSlot slot)
    {
        playfabID = slot.playfabID ?? "";
        status = slot.status;
        isReady = slot.isReady;
        playerData = null;
    }

    public void SetPlayerData(PWFUserDataEntry entry)
    {
        playerData = entry.playerData;
        vipStatus = entry.vipStatus;
        Cosmetics = entry.Cosmetics;
    }

    public void SetReady(bool ready) => isReady = ready;

    public void Reset()
    {
        playfabID = "";
        status = GroupSlotStatus.Bot;
        isReady = false;
        playerData = null;
    }

    public PWFGroupSlot Clone() => (PWFGroupSlot)MemberwiseClone();
    public bool IsValid() => !isPlayer || (playfabID.Length > 0 && playerData != null);
}

/// <summary>A member's name and cosmetics, as last loaded from the backend.</summary>
/// <param name="Cosmetics">
/// The cosmetics that the member has chosen for his team; empty until they are loaded, or if he never chose any.
/// </param>
public sealed record PWFUserDataEntry(
    UserPlayfabData playerData,
    VIPStatus vipStatus,
    Dictionary<string, string> Cosmetics,
    double lastUpdateTimeSec)
{
    public const float maxAliveTimeSec = 3600;

    public bool HasExpired => Clock.RealTime - lastUpdateTimeSec >= maxAliveTimeSec;
}

/// <summary>Manages the players in the room and their slots, and reports who joins or leaves.</summary>
public sealed class PlayWithFriends_GroupManager
{
    public const int maxPlayers = 10, minPlayersStartRace = 2;

    private readonly PlayWithFriends_LobbyManager mManager;
    private readonly PlayWithFriends_GroupDataCache mDataCache;
    private readonly PWFGroupSlot[] mSlots =
        [.. Enumerable.Range(0, maxPlayers).Select(place => new PWFGroupSlot(place == 0))];

    /// <summary>The players whom the host has just removed; the server may not know of it yet.</summary>
    private readonly List<string> mKickedPlayers = [];
    private List<PWFGroupSlot> mCachedSlots = [];

    /// <summary>
    /// <c>mForceClientReady</c>: whether the player has changed his ready state, and the server hasn't confirmed the
    /// change yet. <c>mIsClientReadyOverride</c>: his new state, which the room already shows to him.
    /// </summary>
    private bool mForceClientReady, mIsClientReadyOverride;

    public PlayWithFriends_GroupManager(PlayWithFriends_LobbyManager inManager) =>
        (mManager, mDataCache) = (inManager, new(this));

    private static string OwnPlayerId => MultiplayerClient.instance.data.mPlayfabPlayerID;

    public void Reset()
    {
        foreach (var slot in mSlots) slot.Reset();
        mCachedSlots = [];
        RevertToServerState();
    }

    /// <summary>
    /// Discards the player's own changes that the server hasn't confirmed: whether he is ready,
    /// and which members he has removed. After that, the room is shown as the server has it.
    /// </summary>
    public void RevertToServerState()
    {
        mForceClientReady = false;
        mKickedPlayers.Clear();
    }

    /// <summary>
    /// Forgets which names were requested, because a game that has been restarted gets no replies to earlier requests.
    /// </summary>
    public void CancelMemberNameRequests() => mDataCache.CancelPendingRequests();

    /// <param name="callback">Called once all members' names are known.</param>
    public void SyncPlayers(RSPGroupData groupData, Action? callback)
    {
        for (var i = 0; i < Math.Min(maxPlayers, groupData.slots?.Length ?? 0); i++)
            if (groupData.slots![i] != null)
                mSlots[i].Update(groupData.slots[i]);
        mDataCache.SyncData(() =>
        {
            ResetKickedSlots();
            TryForceSetClientReady();
            PlayWithFriends.instance.invitesManager.TryRemoveInvitedFriends();
            CheckEvents();
            callback?.Invoke();
        });
    }

    private void ResetKickedSlots()
    {
        for (var i = mKickedPlayers.Count - 1; i >= 0; i--)
            if (GetSlot(mKickedPlayers[i]) is { } slot)
                slot.Reset();
            else
                mKickedPlayers.RemoveAt(i);
    }

    private void CheckEvents()
    {
        if (mManager.listener is { } listener)
        {
            foreach (var departedPlayerSlot in mCachedSlots.Where(slot => !IsPlayerInGroup(slot.playfabID)))
                listener.OnPlayerLeft(departedPlayerSlot.playfabID == OwnPlayerId, departedPlayerSlot);
            foreach (var slot in mSlots.Where(slot =>
                    slot.isPlayer && !mCachedSlots.Exists(cachedSlot => cachedSlot.playfabID == slot.playfabID))
                .ToArray())
                listener.OnPlayerJoin(slot.playfabID == OwnPlayerId, slot);
        }
        mCachedSlots = [.. mSlots.Where(slot => slot.isPlayer).Select(slot => slot.Clone())];
    }

    public PWFGroupSlot? GetSlot(string id) => id.Length == 0 ? null : Array.Find(mSlots, slot => slot.playfabID == id);
    public PWFGroupSlot? GetPlayerSlot() => GetSlot(OwnPlayerId);
    public bool IsPlayerInGroup(string id) => GetSlot(id) != null;
    public bool IsPlayerHost() => OwnPlayerId.Length > 0 && mSlots[0].playfabID == OwnPlayerId;
    public int GetPlayersCount() => mSlots.Count(slot => slot.isPlayer);

    /// <summary>Call when the server has removed a player whom the host sent out.</summary>
    public void OnKickConfirmed(string id) => mKickedPlayers.Remove(id);

    /// <summary>
    /// Whether there are enough players for a race. Those who have lost their connection don't count.
    /// </summary>
    public bool HasEnoughPlayersToStartRace() =>
        mSlots.Count(slot => slot.status == GroupSlotStatus.Player) >= minPlayersStartRace;

    public bool AreAllPlayersReady() => mSlots.All(slot => slot.status != GroupSlotStatus.Player || slot.isReady);
    public bool AreAnyPlayersReserved() => mSlots.Any(slot => slot.status == GroupSlotStatus.PlayerReserved);

    public int GetPlayersReadyCount() =>
        mSlots.Count(slot => slot is { status: GroupSlotStatus.Player, isReady: true });

    public void KickPlayer(string id)
    {
        mKickedPlayers.Add(id);
        ResetKickedSlots();
    }

    public void SetForceClientReady(bool force, bool ready)
    {
        mForceClientReady = force;
        mIsClientReadyOverride = ready;
        TryForceSetClientReady();
    }

    /// <summary>
    /// Marks all players except the host as not ready, because they have to confirm again for the next race.
    /// </summary>
    public void ResetReadiness()
    {
        foreach (var slot in mSlots) slot.SetReady(slot.isHost);
    }

    public void TryForceSetClientReady()
    {
        if (mForceClientReady) GetPlayerSlot()?.SetReady(mIsClientReadyOverride);
    }

    public PWFGroupSlot[] GetSlots_Real() => mSlots;
    public PWFGroupSlot[] GetSlots_Cloned() => Array.ConvertAll(mSlots, slot => slot.Clone());
}

/// <summary>A cache of the members' names and cosmetics, which are requested again after an hour.</summary>
public sealed class PlayWithFriends_GroupDataCache(PlayWithFriends_GroupManager manager)
{
    private readonly Dictionary<string, PWFUserDataEntry> mCache = [];
    private readonly HashSet<string> mMissingPlayfabIdsList = [];
    private Action? mOnSyncComplete;

    public PWFUserDataEntry? GetPlayerData(string id) => mCache.GetValueOrDefault(id);

    public void CancelPendingRequests()
    {
        mMissingPlayfabIdsList.Clear();
        mOnSyncComplete = null;
    }

    public void SyncData(Action callback)
    {
        // Show the known names at once, without waiting for the name of a new member.
        FillSlotsFromCache();
        foreach (var (id, _) in mCache.Where(entry => entry.Value.HasExpired).ToArray()) mCache.Remove(id);
        mOnSyncComplete += callback;
        string[] missingIds =
        [
            .. manager.GetSlots_Real().Where(slot => slot.isPlayer && !mCache.ContainsKey(slot.playfabID))
                .Select(slot => slot.playfabID)
        ];
        foreach (var id in missingIds)
            if (mMissingPlayfabIdsList.Add(id))
                FetchMember(id);
        if (missingIds.Length == 0) FinishSyncingMembers();
    }

    private void FetchMember(string id)
    {
        // Request the cosmetics before the name, so that the member appears with his own badge.
        Dictionary<string, string> cosmetics = [];
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([PlayerDataKeys.COSMETICS_SELECTION.Name], id), reply =>
        {
            if (!reply.Data.TryGetValue(PlayerDataKeys.COSMETICS_SELECTION.Name, out var cosmeticsText)) return;
            foreach (var (type, cosmeticID) in Json.Read<Dictionary<string, string>>(cosmeticsText))
                cosmetics[type] = cosmeticID;
        }, _ => { });
        PlayFabUtils.SendRequest(new GetPlayerProfileRequest(id), profile =>
                Store(id, new(
                    new() { PlayFabId = id, DisplayName = profile.DisplayName, AvatarUrl = profile.AvatarUrl },
                    VIPManager.GetVIPStatusFromTags(profile.Tags), cosmetics, Clock.RealTime)),
            // If the name can't be loaded, store the member without one, because the room
            // would otherwise wait for ever. The name is requested again after half a minute.
            _ => Store(id,
                new(new() { PlayFabId = id }, VIPStatus.NotVIP, cosmetics,
                    Clock.RealTime - PWFUserDataEntry.maxAliveTimeSec + 30)));
    }

    private void Store(string id, PWFUserDataEntry entry)
    {
        entry.playerData.DisplayName = GameUtility.TeamName(entry.playerData.DisplayName);
        mCache[id] = entry;
        mMissingPlayfabIdsList.Remove(id);
        if (mMissingPlayfabIdsList.Count == 0) FinishSyncingMembers();
    }

    private void FillSlotsFromCache()
    {
        foreach (var slot in manager.GetSlots_Real())
            if (slot.isPlayer && mCache.TryGetValue(slot.playfabID, out var entry))
                slot.SetPlayerData(entry);
    }

    private void FinishSyncingMembers()
    {
        FillSlotsFromCache();
        var onDone = mOnSyncComplete;
        mOnSyncComplete = null;
        onDone?.Invoke();
    }
}

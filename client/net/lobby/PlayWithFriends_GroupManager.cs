using Career;

/// <summary>One of the room's ten places.</summary>
public sealed class PWFGroupSlot(bool inIsHost)
{
    public string playfabID { get; private set; } = "";
    public GroupSlotStatus status { get; private set; }
    public bool isReady { get; private set; }
    public bool isHost => inIsHost;
    public bool isPlayer => status != GroupSlotStatus.Bot;

    /// <summary>None until his name is known.</summary>
    public UserPlayfabData? playerData { get; private set; }
    public VIPStatus membership { get; private set; }
    public Dictionary<string, string> Cosmetics { get; private set; } = [];

    public void Update(RSPGroupDataSlot slot) => (playfabID, status, isReady, playerData) = (slot.playfabID ?? "", slot.status, slot.isReady, null);
    public void SetPlayerData(PWFUserDataEntry entry) => (playerData, membership, Cosmetics) = (entry.playerData, entry.membership, entry.Cosmetics);
    public void SetReady(bool ready) => isReady = ready;
    public void Reset() => (playfabID, status, isReady, playerData) = ("", GroupSlotStatus.Bot, false, null);
    public PWFGroupSlot Clone() => (PWFGroupSlot)MemberwiseClone();
    public bool IsValid() => !isPlayer || playfabID.Length > 0 && playerData != null;
}

/// <summary>A member's name, as it was read a while ago.</summary>
/// <param name="Cosmetics">How he has dressed his team; empty until it is known, and where he never chose.</param>
public sealed record PWFUserDataEntry(UserPlayfabData playerData, VIPStatus membership, Dictionary<string, string> Cosmetics, double lastUpdateTimeSec)
{
    public const float maxAliveTimeSec = 3600;

    public bool HasExpired => Clock.RealTime - lastUpdateTimeSec >= maxAliveTimeSec;
}

/// <summary>Who sits where, and who comes and goes.</summary>
public sealed class PlayWithFriends_GroupManager
{
    public const int maxPlayers = 10, minPlayersStartRace = 2;

    private readonly PlayWithFriends_LobbyManager mManager;
    private readonly PlayWithFriends_GroupDataCache mDataCache;
    private readonly PWFGroupSlot[] mSlots = [.. Enumerable.Range(0, maxPlayers).Select(place => new PWFGroupSlot(place == 0))];

    /// <summary>Those the host has just sent out; the server may not have heard of it yet.</summary>
    private readonly List<string> mKickedPlayers = [];
    private List<PWFGroupSlot> mCachedSlots = [];

    /// <summary>While the server is being told, the player's own place shows what he wants.</summary>
    private bool mForceClientReady, mIsClientReadyOverride;

    public PlayWithFriends_GroupManager(PlayWithFriends_LobbyManager inManager) => (mManager, mDataCache) = (inManager, new(this));

    private static string OwnId => MultiplayerClient.instance.data.mPlayfabPlayerID;

    public void Reset()
    {
        foreach (var slot in mSlots) slot.Reset();
        mCachedSlots = [];
        ForgetWishes();
    }

    /// <summary>Nobody tells the server any more who is ready and who was sent out: it counts as the server has it.</summary>
    public void ForgetWishes()
    {
        mForceClientReady = false;
        mKickedPlayers.Clear();
    }

    /// <summary>A game that has started again hears nothing of what the last one asked for.</summary>
    public void AskAnew() => mDataCache.Forget();

    /// <param name="callback">Told once everybody's name is known.</param>
    public void SyncPlayers(RSPGroupData room, Action? callback)
    {
        for (var i = 0; i < Math.Min(maxPlayers, room.slots?.Length ?? 0); i++)
            if (room.slots![i] != null) mSlots[i].Update(room.slots[i]);
        mDataCache.SyncData(() =>
        {
            FilterKicked();
            TryForceSetClientReady();
            PlayWithFriends.instance.invitesManager.TryRemoveInvitedFriends();
            CheckEvents();
            callback?.Invoke();
        });
    }

    private void FilterKicked()
    {
        for (var i = mKickedPlayers.Count - 1; i >= 0; i--)
            if (GetSlot(mKickedPlayers[i]) is { } slot) slot.Reset();
            else mKickedPlayers.RemoveAt(i);
    }

    private void CheckEvents()
    {
        if (mManager.listener is { } listener)
        {
            foreach (var gone in mCachedSlots.Where(slot => !IsPlayerInGroup(slot.playfabID))) listener.OnPlayerLeft(gone.playfabID == OwnId, gone);
            foreach (var slot in mSlots.Where(slot => slot.isPlayer && !mCachedSlots.Exists(known => known.playfabID == slot.playfabID)).ToArray())
                listener.OnPlayerJoin(slot.playfabID == OwnId, slot);
        }
        mCachedSlots = [.. mSlots.Where(slot => slot.isPlayer).Select(slot => slot.Clone())];
    }

    public PWFGroupSlot? GetSlot(string id) => id.Length == 0 ? null : Array.Find(mSlots, slot => slot.playfabID == id);
    public PWFGroupSlot? GetPlayerSlot() => GetSlot(OwnId);
    public bool IsPlayerInGroup(string id) => GetSlot(id) != null;
    public bool IsPlayerHost() => OwnId.Length > 0 && mSlots[0].playfabID == OwnId;
    public int GetPlayersCount() => mSlots.Count(slot => slot.isPlayer);

    /// <summary>Nobody races against somebody whose line is lost.</summary>
    public bool HasEnoughPlayersToStartRace() => mSlots.Count(slot => slot.status == GroupSlotStatus.Player) >= minPlayersStartRace;
    public bool AreAllPlayersReady() => mSlots.All(slot => slot.status != GroupSlotStatus.Player || slot.isReady);
    public bool AreAnyPlayersReserved() => mSlots.Any(slot => slot.status == GroupSlotStatus.PlayerReserved);
    public int GetPlayersReadyCount() => mSlots.Count(slot => slot is { status: GroupSlotStatus.Player, isReady: true });

    public void KickPlayer(string id)
    {
        mKickedPlayers.Add(id);
        FilterKicked();
    }

    public void SetForceClientReady(bool force, bool ready)
    {
        (mForceClientReady, mIsClientReadyOverride) = (force, ready);
        TryForceSetClientReady();
    }

    /// <summary>For the next race everybody says so anew, but for the host: he starts it.</summary>
    public void ForgetReadiness()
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

/// <summary>The members' names. Each is asked for once an hour.</summary>
public sealed class PlayWithFriends_GroupDataCache(PlayWithFriends_GroupManager manager)
{
    private readonly Dictionary<string, PWFUserDataEntry> mCache = [];
    private readonly HashSet<string> mMissingPlayfabIdsList = [];
    private Action? mOnSyncComplete;

    public PWFUserDataEntry? GetPlayerData(string id) => mCache.GetValueOrDefault(id);

    public void Forget()
    {
        mMissingPlayfabIdsList.Clear();
        mOnSyncComplete = null;
    }

    public void SyncData(Action callback)
    {
        // Whoever is known keeps his name while a newcomer's is still asked for.
        Name();
        foreach (var (id, _) in mCache.Where(entry => entry.Value.HasExpired).ToArray()) mCache.Remove(id);
        mOnSyncComplete += callback;
        string[] missing = [.. manager.GetSlots_Real().Where(slot => slot.isPlayer && !mCache.ContainsKey(slot.playfabID)).Select(slot => slot.playfabID)];
        foreach (var id in missing)
            if (mMissingPlayfabIdsList.Add(id)) Fetch(id);
        if (missing.Length == 0) Assign();
    }

    private void Fetch(string id)
    {
        // Asked for first: he comes in with his own badge.
        Dictionary<string, string> cosmetics = [];
        PlayFabUtils.Ask(new GetReadOnlyDataRequest([UserDataManager.COSMETICS_SELECTION], id), reply =>
        {
            if (!reply.Data.TryGetValue(UserDataManager.COSMETICS_SELECTION, out var chosen)) return;
            foreach (var (type, look) in Json.Read<Dictionary<string, string>>(chosen)) cosmetics[type] = look;
        }, _ => { });
        PlayFabUtils.Ask(new GetPlayerProfileRequest(id), profile =>
            Take(id, new(new() { PlayFabId = id, DisplayName = profile.DisplayName, AvatarUrl = profile.AvatarUrl }, VIPManager.GetVIPStatusFromTags(profile.Tags), cosmetics, Clock.RealTime)),
            // A room must not stand still because one name does not read. It is asked for again before long.
            _ => Take(id, new(new() { PlayFabId = id }, VIPStatus.NotVIP, cosmetics, Clock.RealTime - PWFUserDataEntry.maxAliveTimeSec + 30)));
    }

    private void Take(string id, PWFUserDataEntry entry)
    {
        entry.playerData.DisplayName = GameUtility.TeamName(entry.playerData.DisplayName);
        mCache[id] = entry;
        mMissingPlayfabIdsList.Remove(id);
        if (mMissingPlayfabIdsList.Count == 0) Assign();
    }

    private void Name()
    {
        foreach (var slot in manager.GetSlots_Real())
            if (slot.isPlayer && mCache.TryGetValue(slot.playfabID, out var entry)) slot.SetPlayerData(entry);
    }

    private void Assign()
    {
        Name();
        var done = mOnSyncComplete;
        mOnSyncComplete = null;
        done?.Invoke();
    }
}

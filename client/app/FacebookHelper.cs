using Career;
using SkiaSharp;

/// <summary>
/// Loads other players' pictures from the backend, one after the other, and
/// caches them. How long a picture is kept depends on where it was shown. Despite the
/// name, Facebook isn't involved: a player's picture is that of his desktop account.
/// </summary>
public sealed class FacebookHelper
{
    /// <summary>How long a profile picture stays in the cache. Pictures with a higher priority stay longer.</summary>
    public enum Priority { DoNotSave, Race, LeaderBoard, Friend }

    private sealed class ProfileCache
    {
        /// <summary>
        /// Null if the player has no picture, or if it couldn't be loaded.
        /// That is cached, too, so that it isn't requested again and again.
        /// </summary>
        public Sprite? sprite;
        public Priority priorityLvl;
    }

    private sealed record PictureRequest(
        string playfabID,
        Action<string, Sprite?>? OnRequestComplete,
        Priority priorityLvl);

    private const string SpriteName = "FacebookSprite";
    private const int MaxCachedPictures = 200;

    private readonly Dictionary<string, ProfileCache> profilePictures = [];
    private readonly Queue<PictureRequest> mPictureRequests = [];
    private bool mWaitingForRequest;
    private double mNextRequestTime;

    private static string OwnPlayerID => MultiplayerClient.instance.data.mPlayfabPlayerID;
    private static bool AreProfilePicturesDisabled =>
        Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.FBPhotosOff);

    /// <summary>
    /// Finds a player's picture. If it has to be loaded first, <paramref name="onReply"/> is called twice: immediately
    /// with null, and later with the picture. Before the game has started, it is only called with null.
    /// </summary>
    public static void GetUserProfileImage(string id, string address, Action<string, Sprite?> onReply)
    {
        if (App.IsActive() && Game.IsActive())
            App.instance.facebookHelper.FindPicture(id, address, onReply);
        else
            onReply(id, null);
    }

    private void FindPicture(string id, string address, Action<string, Sprite?> onReply)
    {
        if (id.Length == 0)
        {
            onReply(id, null);
            return;
        }
        if (Game.instance.teamManager?.GetTeamByPlayfabID(id) is OpponentTeam { isBot: true } bot)
        {
            onReply(id, bot.facebookImage);
            return;
        }
        if (id == OwnPlayerID)
        {
            onReply(id, UserDataManager.UsesFacebookPicture() ? Game.instance.player.GetFacebookPicture() : null);
            return;
        }
        if (profilePictures.TryGetValue(id, out var cachedPicture))
        {
            cachedPicture.priorityLvl =
                (Priority)Math.Max((int)cachedPicture.priorityLvl, (int)AssignPriorityLevel(id));
            if (!IsPictureFromBackend(address) || AreProfilePicturesDisabled)
            {
                profilePictures.Remove(id);
                onReply(id, null);
            }
            else
                onReply(id, cachedPicture.sprite);
            return;
        }
        onReply(id, null);
        if (IsPictureFromBackend(address) && !AreProfilePicturesDisabled)
            mPictureRequests.Enqueue(new(id, onReply, AssignPriorityLevel(id)));
    }

    /// <summary>
    /// Whether a picture's address belongs to the backend. Pictures are never requested from other
    /// addresses, because their owners would learn that this player has opened the page.
    /// </summary>
    private static bool IsPictureFromBackend(string? address) =>
        address?.StartsWith(ProfilePictures.AddressPrefix, StringComparison.Ordinal) == true;

    /// <summary>Call in each frame. Requests the next picture: one at a time, and at most one a second.</summary>
    public void OnLateUpdate()
    {
        if (mWaitingForRequest || mPictureRequests.Count == 0 || Clock.RealTime < mNextRequestTime) return;
        var request = mPictureRequests.Dequeue();
        if (profilePictures.TryGetValue(request.playfabID, out var cachedPicture))
        {
            request.OnRequestComplete?.Invoke(request.playfabID, cachedPicture.sprite);
            return;
        }
        mWaitingForRequest = true;
        PlayFabUtils.SendRequest(new GetPictureRequest(request.playfabID),
            reply => FinishPictureRequest(Read(reply.Picture)), _ => FinishPictureRequest(null));

        void FinishPictureRequest(Sprite? sprite)
        {
            CachePlayerProfilePicture(request.playfabID, sprite, request.priorityLvl);
            mWaitingForRequest = false;
            mNextRequestTime = Clock.RealTime + 1;
            request.OnRequestComplete?.Invoke(request.playfabID, sprite);
        }
    }

    /// <summary>
    /// Decodes a picture; null if it hasn't the right size. The backend
    /// checks that, too, but the backend itself may have been modified.
    /// </summary>
    public static Sprite? Read(string? picture)
    {
        if (picture is not { Length: > 0 and <= ProfilePictures.MaxBase64Length }) return null;
        var bytes = new byte[picture.Length];
        if (!Convert.TryFromBase64String(picture, bytes, out var length)) return null;
        using var data = SKData.CreateCopy(bytes.AsSpan(0, length));
        using var codec = SKCodec.Create(data);
        if (codec is not { Info: { Width: ProfilePictures.SideLength, Height: ProfilePictures.SideLength } })
            return null;
        using var bitmap = SKBitmap.Decode(codec);
        return bitmap == null ? null : new ImageSprite(SKImage.FromBitmap(bitmap)) { Name = SpriteName };
    }

    public void CachePlayerProfilePicture(string playfabID, Sprite? sprite, Priority priority)
    {
        if (priority != Priority.DoNotSave)
            profilePictures.TryAdd(playfabID, new() { sprite = sprite, priorityLvl = priority });
    }

    private static Priority AssignPriorityLevel(string playfabID)
    {
        var pageName = UIManager.InstanceExists ? UIManager.instance.currentScreenName : "";
        if (Game.instance.stateManager?.currentState is MultiplayerJoinLobbyState
            || pageName is nameof(UIScreenType.LobbyScreen) or nameof(UIScreenType.CreateLobbyScreen))
            return Game.instance.facebookFriendsManager.Friends.Exists(friend => friend.PlayfabID == playfabID)
                ? Priority.Friend
                : Priority.Race;
        return pageName is nameof(UIScreenType.LeaderboardScreen) or nameof(UIScreenType.HomeScreen)
            or nameof(UIScreenType.MastersLeaderboardScreen) or nameof(UIScreenType.GMAOverviewScreen)
            // Cache pictures during a race, because teams change places
            // all the time, and their pictures are needed again.
            or nameof(UIScreenType.SessionHUD)
            ? Priority.LeaderBoard
            : Priority.DoNotSave;
    }

    /// <summary>
    /// Call when the player is back at the home screen. If there are too many pictures, drops all but those of friends.
    /// </summary>
    public void ClearCachedImages()
    {
        if (profilePictures.Count > MaxCachedPictures) Remove(Priority.LeaderBoard);
    }

    /// <summary>
    /// Call when the player has left a lobby. Removes the profile pictures of the lobby's players from the cache.
    /// </summary>
    public void RemoveRaceImages()
    {
        foreach (var (id, picture) in profilePictures)
            if (picture.priorityLvl == Priority.Race)
                profilePictures.Remove(id);
    }

    private void Remove(Priority max)
    {
        foreach (var (id, picture) in profilePictures)
            if (picture.priorityLvl <= max)
                profilePictures.Remove(id);
    }

    public void OnLowMemory() => profilePictures.Clear();
}

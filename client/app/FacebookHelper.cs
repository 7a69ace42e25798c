using Career;
using SkiaSharp;

/// <summary>
/// Gets the pictures that players show each other: one after the other from the backend, and each only once. How long one is
/// kept depends on where it was wanted.
/// </summary>
public sealed class FacebookHelper
{
    /// <summary>The higher, the more clean-ups a picture survives.</summary>
    public enum Priority { DoNotSave, Race, LeaderBoard, Friend }

    private sealed class ProfileCache
    {
        public Sprite? sprite;
        public Priority priorityLvl;
    }

    private sealed record PictureRequest(string playfabID, Action<string, Sprite?>? OnRequestComplete, Priority priorityLvl);

    private const string SpriteName = "FacebookSprite";
    private const int MostPictures = 200;

    private readonly Dictionary<string, ProfileCache> profilePictures = [];
    private readonly Queue<PictureRequest> mPictureRequests = [];
    private bool mWaitingForRequest;
    private double mNextRequestTime;

    private static string OwnID => MultiplayerClient.instance.data.mPlayfabPlayerID;
    private static bool ArePhotosOff => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.FBPhotosOff);

    /// <summary>From anywhere; before the game has started there is nobody to ask.</summary>
    public static void GetUserProfileImage(string id, string address, Action<string, Sprite?> answer)
    {
        if (App.IsActive() && Game.IsActive()) App.instance.facebookHelper.Find(id, address, answer);
        else answer(id, null);
    }

    private void Find(string id, string address, Action<string, Sprite?> answer)
    {
        if (id.Length == 0)
        {
            answer(id, null);
            return;
        }
        if (Game.instance.teamManager?.GetTeamByPlayfabID(id) is OpponentTeam { isBot: true } bot)
        {
            answer(id, bot.facebookImage);
            return;
        }
        if (id == OwnID)
        {
            answer(id, UserDataManager.UsesFacebookPicture() ? Game.instance.player.GetFacebookPicture() : null);
            return;
        }
        if (profilePictures.TryGetValue(id, out var known))
        {
            known.priorityLvl = (Priority)Math.Max((int)known.priorityLvl, (int)AssignPriorityLevel(id));
            if (!IsPicture(address) || ArePhotosOff)
            {
                profilePictures.Remove(id);
                answer(id, null);
            }
            else answer(id, known.sprite);
            return;
        }
        answer(id, null);
        if (IsPicture(address) && !ArePhotosOff) mPictureRequests.Enqueue(new(id, answer, AssignPriorityLevel(id)));
    }

    /// <summary>No other address is ever asked: it would learn who looks.</summary>
    private static bool IsPicture(string? address) => address?.StartsWith(ProfilePictures.Scheme, StringComparison.Ordinal) == true;

    /// <summary>One at a time, and never two in a second.</summary>
    public void OnLateUpdate()
    {
        if (mWaitingForRequest || mPictureRequests.Count == 0 || Clock.RealTime < mNextRequestTime) return;
        var request = mPictureRequests.Dequeue();
        if (profilePictures.TryGetValue(request.playfabID, out var known))
        {
            request.OnRequestComplete?.Invoke(request.playfabID, known.sprite);
            return;
        }
        mWaitingForRequest = true;
        PlayFabUtils.Ask(new GetPictureRequest(request.playfabID), reply => Finish(Read(reply.Picture)), _ => Finish(null));

        void Finish(Sprite? sprite)
        {
            CachePlayerProfilePicture(request.playfabID, sprite, request.priorityLvl);
            (mWaitingForRequest, mNextRequestTime) = (false, Clock.RealTime + 1);
            request.OnRequestComplete?.Invoke(request.playfabID, sprite);
        }
    }

    /// <summary>The backend has checked how large it is; a changed one is checked again.</summary>
    public static Sprite? Read(string? picture)
    {
        if (picture is not { Length: > 0 and <= ProfilePictures.LargestText }) return null;
        var bytes = new byte[picture.Length];
        if (!Convert.TryFromBase64String(picture, bytes, out var length)) return null;
        using var data = SKData.CreateCopy(bytes.AsSpan(0, length));
        using var codec = SKCodec.Create(data);
        if (codec is not { Info: { Width: ProfilePictures.Side, Height: ProfilePictures.Side } }) return null;
        using var bitmap = SKBitmap.Decode(codec);
        return bitmap == null ? null : new PictureSprite(SKImage.FromBitmap(bitmap)) { Name = SpriteName };
    }

    public void CachePlayerProfilePicture(string playfabID, Sprite? sprite, Priority priority)
    {
        if (priority != Priority.DoNotSave) profilePictures.TryAdd(playfabID, new() { sprite = sprite, priorityLvl = priority });
    }

    private static Priority AssignPriorityLevel(string playfabID)
    {
        var page = UIManager.InstanceExists ? UIManager.instance.currentScreenName : "";
        if (Game.instance.stateManager?.currentState is MultiplayerJoinLobbyState || page is nameof(UIScreenType.LobbyScreen) or nameof(UIScreenType.CreateLobbyScreen))
            return Game.instance.facebookFriendsManager.Friends.Exists(friend => friend.PlayfabID == playfabID) ? Priority.Friend : Priority.Race;
        return page is nameof(UIScreenType.LeaderboardScreen) or nameof(UIScreenType.HomeScreen) or nameof(UIScreenType.MastersLeaderboardScreen) or nameof(UIScreenType.GMAOverviewScreen)
            // There teams change places all the time.
            or nameof(UIScreenType.SessionHUD)
            ? Priority.LeaderBoard : Priority.DoNotSave;
    }

    /// <summary>Back at the front, where boards have filled it.</summary>
    public void ClearCachedImages()
    {
        if (profilePictures.Count > MostPictures) Remove(Priority.LeaderBoard);
    }

    /// <summary>The room with the others has been left.</summary>
    public void RemoveRaceImages()
    {
        foreach (var (id, picture) in profilePictures)
            if (picture.priorityLvl == Priority.Race) profilePictures.Remove(id);
    }

    private void Remove(Priority most)
    {
        foreach (var (id, picture) in profilePictures)
            if (picture.priorityLvl <= most) profilePictures.Remove(id);
    }

    public void OnLowMemory() => profilePictures.Clear();
}

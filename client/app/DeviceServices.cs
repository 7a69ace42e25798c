using Career;

// What phones do for a game, and desktops do not yet.

/// <summary>
/// Invitations from friends. There is no push service between two desktops, so the game asks for them while the player could
/// follow one; what came while it was closed it finds at its next start.
/// </summary>
public sealed class AppPushNotifications
{
    public const string PushNotifications_GetGroupInvitations = "PushNotifications_GetGroupInvitations_2024.1.0";
    private const float AsksEvery = 5;

    /// <summary>Each is told once.</summary>
    private readonly HashSet<(string Sender, string Code)> _told = [];
    private float _time = AsksEvery;
    private bool _isAsking;

    /// <summary>With the invitation as text.</summary>
    public static event Action<string>? OnGroupInvitationReceived
    {
        add => Services.Current.GroupInvitation += value;
        remove => Services.Current.GroupInvitation -= value;
    }

    public void Initialize() => _time = AsksEvery;

    /// <summary>Being reminded of things is one question for all of them.</summary>
    public void AskForPermission() => App.instance.notifications.AskForPermission();

    public void Update()
    {
        if (_isAsking || (_time += Clock.RealDelta) < AsksEvery || !IsWanted()) return;
        (_time, _isAsking) = (0, true);
        PlayFabUtils.ExecuteCloudScript<RequestBase>(PushNotifications_GetGroupInvitations, null, reply =>
        {
            _isAsking = false;
            if (PlayFabUtils.TryDeserializeCloudScriptResult<List<PWFInviteData>>(reply, out var open)) open.ForEach(Receive);
        }, _ => _isAsking = false, playstream_event: false);
    }

    private static bool IsWanted() => Game.IsActive() && Game.instance.player?.playerChampionshipData?.currentSeriesID > 0
        && UIManager.InstanceExists && UIManager.instance.currentScreen is HomeScreen or CreateLobbyScreen or LobbyScreen;

    private void Receive(PWFInviteData invitation)
    {
        if (_told.Add((invitation.SenderPlayfabID, invitation.GroupUniqueCode))) Services.Current.GroupInvitation?.Invoke(Json.Write(invitation));
    }
}

/// <summary>The way to a review, for pages that a player reaches in a good mood. It leads to a question of our own.</summary>
public sealed class ReviewManager
{
    private const string Question = "question";

    public Task<string> RequestReviewFlow() => UsageConsent.IsGiven ? Task.FromResult(Question)
        : Task.FromException<string>(new NotSupportedException("Nobody is asked who keeps his answers to himself."));

    public void LaunchReviewFlow(string review) => UIManager.instance.dialogBoxManager.GetDialog<RateUsDialogBox>()?.Show();
}

public sealed partial class Services
{
    internal Action<string>? GroupInvitation { get; set; }
}

using Career;

/// <summary>Whether other players see the player's profile picture or his team's badge.</summary>
public static class DisplayFacebookProfilePicture
{
    public static bool ShowFBProfilePic() => !Game.IsActive() || Game.instance.userDataManager is { displayFacebookProfilePicture: true };

    public static void SetDisplayFacebookProfilePicture(bool display)
    {
        Game.instance.userDataManager.displayFacebookProfilePicture = display;
        BackendCalls.Send(server => server.FB_UpdateDisplayFacebookPic(new() { Display = display }));
        if (!UserDataManager.UsesFacebookPicture()) return;
        // Other players get the profile picture from the backend, so it has to be uploaded or removed there.
        PlayFabUtils.SendRequest(new LinkProfileRequest(true, display ? DesktopPicture.Read() : null), _ => { });
        if (display) Game.instance.player.FetchProfileImage();
        else Game.instance.player.OnFacebookDisconnected();
    }
}

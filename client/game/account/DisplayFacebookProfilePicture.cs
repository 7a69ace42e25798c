using Career;

/// <summary>Whether other players see the player's profile picture or his team's badge.</summary>
public static class DisplayFacebookProfilePicture
{
    public static bool ShowFBProfilePic() => !Game.IsActive() || Game.instance.userDataManager is
        { displayFacebookProfilePicture: true };

    public static void SetDisplayFacebookProfilePicture(bool shouldDisplay)
    {
        Game.instance.userDataManager.displayFacebookProfilePicture = shouldDisplay;
        BackendClient.Send(server => server.FB_UpdateDisplayFacebookPic(new() { Display = shouldDisplay }));
        if (!UserDataManager.UsesFacebookPicture()) return;
        // Other players get the profile picture from the backend, so it has to be uploaded or removed there.
        PlayFabUtils.SendRequest(new LinkProfileRequest(true, shouldDisplay ? OsUserPictureReader.Read() : null),
            _ => { });
        if (shouldDisplay)
            Game.instance.player.FetchProfileImage();
        else
            Game.instance.player.OnFacebookDisconnected();
    }
}

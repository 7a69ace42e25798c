using Career;

/// <summary>Whether others see the player's picture or his team's badge.</summary>
public static class DisplayFacebookProfilePicture
{
    private const string FB_UpdateDisplayFacebookPic = "FB_UpdateDisplayFacebookPic_2024.1.0";

    public static bool ShowFBProfilePic() => !Game.IsActive() || Game.instance.userDataManager is { displayFacebookProfilePicture: true };

    public static void SetDisplayFacebookProfilePicture(bool display)
    {
        Game.instance.userDataManager.displayFacebookProfilePicture = display;
        PlayFabUtils.ExecuteCloudScript(FB_UpdateDisplayFacebookPic, new RequestUpdateDisplayFBPic { Display = display }, null, PlayFabUtils.OnErrorCallback);
        if (!UserDataManager.UsesFacebookPicture()) return;
        // What others get lies at the backend: it goes or comes with the choice.
        PlayFabUtils.Ask(new LinkProfileRequest(true, display ? DesktopPicture.Read() : null), _ => { });
        if (display) Game.instance.player.FetchProfileImage();
        else Game.instance.player.OnFacebookDisconnected();
    }
}

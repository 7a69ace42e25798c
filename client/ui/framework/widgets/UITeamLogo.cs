using Career;
using SkiaSharp;

/// <summary>
/// A small picture of a team: the profile picture of its player, or the team's badge if he has none.
/// If the player has a VIP membership, there is a frame round the picture. Profile
/// pictures are downloaded; one that arrives after the team has changed is ignored.
/// </summary>
public class UITeamLogo : UIElement
{
    private const string ProfilePictureSpriteName = "FacebookSprite";

    public Image faceBookImage, botImage;
    public List<Node> defaultObjects;
    public LogoGraphic badge;
    public Node vip;
    public Graphic vipOutline;

    private string mPlayfabID = "";
    private ColourGradient mFrameGradient;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Badge", out badge).Fill().GetNode(out var own);
        ui.Put("Photo", out faceBookImage).Fill().Hidden();
        ui.Put("Bot", out botImage).Fill().Hidden();
        defaultObjects = [own];
        ui.Put("Frame", out vipOutline).Fill(-2, -2, -2, -2).Hidden().GetNode(out vip);
        vipOutline.CatchesTouches = false;
        vipOutline.Painter = (canvas, rect) =>
        {
            using var framePaint = new SKPaint
            {
                IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 2,
                Shader = ShapeUtility.Down(rect, mFrameGradient.From, mFrameGradient.To)
            };
            canvas.DrawRoundRect(rect, Theme.CornerRadius + 2, Theme.CornerRadius + 2, framePaint);
        };
    }

    /// <summary>
    /// Shows the profile picture or the badge of a team. Computer teams have a profile
    /// picture only in races with friends, where it is the same for all of them.
    /// </summary>
    public void Setup(Team team)
    {
        badge.Look = TeamBadgesAndColours.LogoOf(team);
        faceBookImage.Color = botImage.Color = TeamBadgesAndColours.GetTeamColours(team).primaryColor;
        Setup(team is OpponentTeam { isBot: true } && !IsRaceWithFriends ? "" : team.GetPlayfabID(), team.avatarURL,
            team.vipStatus);
    }

    private static bool IsRaceWithFriends => MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends;

    public void Setup(ICarView car)
    {
        if (TeamBadgesAndColours.TeamOf(car) is { } team)
            Setup(team);
        else
            badge.Look = TeamBadgesAndColours.LogoOf(car);
    }

    public void Setup(TeamProfileCard card)
    {
        badge.Look = card.Logo;
        Setup(card.Id, card.ProfilePictureUrl, card.Membership);
    }

    public void Setup(string id, string address, VIPStatus status)
    {
        mPlayfabID = id;
        if (id.Length > 0 && id == MultiplayerClient.instance.data.mPlayfabPlayerID)
            status = Game.instance.vipManager.GetVIPStatus();
        vip.SetActive(status is VIPStatus.GoldVIP or VIPStatus.SilverVIP);
        mFrameGradient = status == VIPStatus.SilverVIP
            ? UIColors.instance.vipSilverGradient
            : UIColors.instance.vipGoldGradient;
        vipOutline.Repaint();
        OnFacebookProfileRetrieved(id, null);

        if (IsRaceWithFriends && Game.instance.teamManager.GetTeamByPlayfabID(id) is OpponentTeam { isBot: true })
            OnFacebookProfileRetrieved(id,
                App.instance.atlasManager.GetSprite(AtlasManager.Atlas.Cosmetics, ProfilePictureArt.Bot));
        else
            FacebookHelper.GetUserProfileImage(id, address, OnFacebookProfileRetrieved);
    }

    public void OnFacebookProfileRetrieved(string id, Sprite? sprite)
    {
        var name = sprite != null && id == mPlayfabID ? sprite.Name : "";
        var photo = name == ProfilePictureSpriteName;
        var isBotPicture = name == ProfilePictureArt.Bot;
        if (photo)
        {
            faceBookImage.Sprite = sprite;
            faceBookImage.Color = SKColors.White;
        }
        if (isBotPicture) botImage.Sprite = sprite;
        faceBookImage.SetActive(photo);
        botImage.SetActive(isBotPicture);
        foreach (var picture in defaultObjects) picture.SetActive(!photo && !isBotPicture);
    }
}

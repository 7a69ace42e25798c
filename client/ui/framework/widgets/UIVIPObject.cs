/// <summary>Shows its objects only while the player has the paid membership (VIP).</summary>
public class UIVIPObject : Component
{
    public Node[] showWithVIP = [];

    protected override void OnActivate() => OnFrame();

    protected override void OnFrame() =>
        GameUtility.SetActive(showWithVIP, Game.IsActive() && Game.instance.vipManager.HasVIPToken());
}

/// <summary>Shown to members only, as long as they are.</summary>
public class UIVIPObject : Component
{
    public Node[] showWithVIP = [];

    protected override void OnActivate() => OnFrame();
    protected override void OnFrame() => GameUtility.SetActive(showWithVIP, UIGame.Current.HasVIP);
}

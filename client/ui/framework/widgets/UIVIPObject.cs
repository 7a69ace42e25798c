/// <summary>Shown to members only, as of the moment it appears.</summary>
public class UIVIPObject : Component
{
    public Node[] showWithVIP = [];

    protected override void OnActivate()
    {
        if (UIGame.Current.IsComplete) GameUtility.SetActive(showWithVIP, UIGame.Current.HasVIP);
    }
}

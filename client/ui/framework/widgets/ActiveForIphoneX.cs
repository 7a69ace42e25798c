/// <summary>
/// Hides the iphoneX nodes and shows the other ones at each activation.
/// </summary>
public class ActiveForIphoneX : Component
{
    public Node[] iphoneX = [], other = [];

    protected override void OnActivate()
    {
        GameUtility.SetActive(iphoneX, false);
        GameUtility.SetActive(other, true);
    }
}

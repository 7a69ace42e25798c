/// <summary>
/// Shows one node group and hides the other on each activation, depending on whether IphoneDetector
/// reports an iPhone X.
/// </summary>
public class ActiveForIphoneX : Component
{
    public Node[] iphoneX = [], other = [];

    protected override void OnActivate()
    {
        GameUtility.SetActive(iphoneX, IphoneDetector.IsIphoneX());
        GameUtility.SetActive(other, !IphoneDetector.IsIphoneX());
    }
}

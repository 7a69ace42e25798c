/// <summary>Hides the badges of mobile platforms.</summary>
public class UIPlatformIcon : Component
{
    public Node? gameCenterIcon, googlePlayIcon, amazonIcon;

    protected override void OnBegin()
    {
        // A new badge has to be added to this array as well as to the fields.
        foreach (var icon in new[] { gameCenterIcon, googlePlayIcon, amazonIcon }) GameUtility.SetActive(icon, false);
    }
}

/// <summary>Groups of flying icons that an animation starts.</summary>
public class UICanvasParticlesAminEventHandler : Component
{
    public CanvasParticles[] GroupOne = [], GroupTwo = [], GroupThree = [], GroupFour = [], GroupFive = [];

    /// <summary>
    /// Hides the groups at the start, so that icons which were left active wait for their Play
    /// method.
    /// </summary>
    protected override void OnCreate()
    {
        foreach (var group in new[] { GroupOne, GroupTwo, GroupThree, GroupFour, GroupFive })
            GameUtility.SetActive(group, false);
    }

    /// <summary>
    /// Playing a group means activating its members. This class doesn't hide them again, so a group
    /// stays active until something else turns it off.
    /// </summary>
    public void PlayGroupOne() => GameUtility.SetActive(GroupOne, true);
    public void PlayGroupTwo() => GameUtility.SetActive(GroupTwo, true);
    public void PlayGroupThree() => GameUtility.SetActive(GroupThree, true);
    public void PlayGroupFour() => GameUtility.SetActive(GroupFour, true);
    public void PlayGroupFive() => GameUtility.SetActive(GroupFive, true);
}

/// <summary>Keeps the left and right edges of very wide screens free.</summary>
public class iPhoneXSpacerController : Component
{
    private const float MinWideAspectRatio = 1.9f;

    public List<Node> spacerObjects = [];

    protected override void OnBegin()
    {
        // The cast keeps the fraction of the ratio. A screen of 2400 by 1080 gives 2.22 and shows
        // the spacers; 1920 by 1080 gives 1.78 and hides them.
        foreach (var spacer in spacerObjects)
            GameUtility.SetActive(spacer, (float)World.Current.Width / World.Current.Height > MinWideAspectRatio);
    }

    public void AddSpacers(IReadOnlyCollection<Node?>? spacers)
    {
        if (spacers == null) return;
        // Checked before anything is added, so a collection with a null leaves the list unchanged.
        if (spacers.Contains(null)) throw new ArgumentException("iPhoneXSpacerController - AddSpacers -> Null Spacer");
        spacerObjects.AddRange(spacers!);
    }

    public void RemoveSpacers(IEnumerable<Node?>? spacers)
    {
        // Unlike AddSpacers, this skips null entries.
        foreach (var spacer in spacers ?? [])
            if (spacer != null)
                spacerObjects.Remove(spacer);
    }
}

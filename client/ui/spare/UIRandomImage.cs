/// <summary>Shows one of its pictures, chosen at random each time.</summary>
public class UIRandomImage : Component
{
    public Node[] availableImages = [];

    protected override void OnActivate()
    {
        if (availableImages.Length > 0)
            GameUtility.SetActive(availableImages, true, Services.Current.Random.Next(availableImages.Length));
    }
}

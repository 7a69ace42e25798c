/// <summary>
/// Shows by how much a value changes, such as "+5" for the performance of a new part. If
/// the value doesn't change, shows nothing, unless <see cref="setZeroToDash"/> is set.
/// </summary>
public class UILeadership : UIElement
{
    public UILeadershipSlot positive, negative;
    public bool setZeroToDash;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out positive).Fill();
        ui.Add(out negative).Fill();
    }

    public void Setup(int value)
    {
        positive.SetActive(value > 0);
        negative.SetActive(value < 0 || (value == 0 && setZeroToDash));
        (value > 0 ? positive : negative).Setup(value);
    }
}

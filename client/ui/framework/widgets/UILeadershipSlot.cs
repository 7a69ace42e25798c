/// <summary>
/// Writes a signed whole number, coloured by its sign unless changeTextColor is off. Zero gets no
/// plus sign.
/// </summary>
public class UILeadershipSlot : UIElement
{
    public Label text;
    public bool changeTextColor = true;

    protected override void Layout(UIBuilder ui) => ui.Value(out text).Fill();

    public void Setup(int value)
    {
        text.Text = value > 0 ? $"+{value}" : $"{value}";
        if (changeTextColor) text.Color = value < 0 ? Theme.Bad : value > 0 ? Theme.Good : Theme.Bone;
    }
}

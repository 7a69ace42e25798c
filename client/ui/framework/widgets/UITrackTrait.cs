/// <summary>
/// Lays out an icon beside a title with a smaller description below, and Setup fills them from two
/// localisation keys and an icon name.
/// </summary>
public class UITrackTrait : UIElement
{
    public Label title, description;
    public Icon icon;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Icon(out icon, "info", 24);
        row.Column(textColumn =>
        {
            textColumn.Name(out title);
            textColumn.Small(out description);
        }, 0).Grow();
    }, 16).Fill();

    public void Setup(string? nameKey, string? descriptionKey, string iconName)
    {
        // A null name key leaves the earlier content untouched.
        if (nameKey == null) return;
        title.SetLocalisedText(nameKey);
        description.SetLocalisedText(descriptionKey ?? "");
        icon.Name = iconName;
    }
}

/// <summary>
/// Holds references to the labels and icons of a calendar button, without any logic.
/// </summary>
public sealed class UINavBarCalendarButton : Component
{
    public Label? trackName, rainChance;
    public UITyreIcon? tyreIcon1, tyreIcon2, tyreIcon3;
    public Image? traitIcon;
}

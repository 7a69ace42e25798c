/// <summary>Shows some objects while a toggle is on, and others while it is off.</summary>
public class UIToggleActivateObjects : Component
{
    public Node[] selectedObjects = [], unselectedObjects = [];

    protected override void OnCreate() => Get<Toggle>()?.Changed.AddPermanent(OnToggle);

    public void OnToggle(bool on)
    {
        GameUtility.SetActive(selectedObjects, on);
        GameUtility.SetActive(unselectedObjects, !on);
    }
}

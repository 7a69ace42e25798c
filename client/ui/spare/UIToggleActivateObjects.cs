/// <summary>Shows some things for a toggle that is on and others for one that is off.</summary>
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

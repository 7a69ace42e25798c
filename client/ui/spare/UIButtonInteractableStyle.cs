/// <summary>
/// Shows a list of extra nodes while the control is interactable, on top of what the base style
/// does.
/// </summary>
public class UIButtonInteractableStyle : UISelectableInteractableStyle
{
    public Node[] objectsToShow = [];

    public override void UpdateObjects(bool interactable)
    {
        base.UpdateObjects(interactable);
        GameUtility.SetActive(objectsToShow, interactable);
    }
}

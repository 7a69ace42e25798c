/// <summary>A screen with a button that opens an editor for what the screen shows.</summary>
public abstract class UIScreenWithGameEditor : UIScreen
{
    public Button editButton;

    public override void OnStart()
    {
        base.OnStart();
        editButton.Clicked.Remove(MoveToEditor);
        editButton.Clicked.Add(MoveToEditor);
    }

    private void MoveToEditor() => OnEditButton();
    protected abstract void OnEditButton();
    public void ForceEditButtonActive(bool inEnable) => GameUtility.SetActive(editButton, inEnable);
}

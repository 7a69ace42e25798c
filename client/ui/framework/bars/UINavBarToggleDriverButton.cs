/// <summary>Follows the player's other car.</summary>
public sealed class UINavBarToggleDriverButton : UIElement
{
    public Button button;
    public Node[] activeDriverIcon;

    /// <summary>Which of the player's cars the camera looks at, and how to look at another.</summary>
    public static Func<int> Followed { get => Services.Source(field); set => Services.Replace(value); } = () => 0;
    public static Action<int> Follow { get => Services.Source(field); set => Services.Replace(value); } = _ => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out button, "swap").Fill();
        activeDriverIcon = new Node[2];
        for (var i = 0; i < 2; i++) ui.Text(out _, $"{i + 1}", Cut.NameS, align: Align.End).Right(5, 3, 12, 14).As(out activeDriverIcon[i]);
    }

    protected override void OnCreate() => button.Clicked.Wire(OnButton);
    protected override void OnActivate() => UpdateIcons();

    private void UpdateIcons() => GameUtility.SetActive(activeDriverIcon, true, Followed() == 0 ? 0 : 1);

    public void OnButton()
    {
        Follow(Followed() == 0 ? 1 : 0);
        UpdateIcons();
    }
}

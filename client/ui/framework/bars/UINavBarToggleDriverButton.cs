/// <summary>
/// The button that makes the camera follow the player's other car. Shows which one is being followed.
/// </summary>
public sealed class UINavBarToggleDriverButton : UIElement
{
    public Button button;
    public Node[] activeDriverIcon;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out button, "swap").Fill();
        button.IsSwitch = true;
        activeDriverIcon = new Node[2];
        for (var i = 0; i < 2; i++)
            ui.Text(out _, $"{i + 1}", TextStyles.NameSmall, alignment: Align.End).Right(5, 3, 12, 14)
                .GetNode(out activeDriverIcon[i]);
    }

    protected override void OnCreate() => button.Clicked.AddPermanent(OnButton);

    /// <summary>
    /// Shows the number of the followed car, or no number while the camera follows another team's car.
    /// </summary>
    protected override void OnFrame()
    {
        var followedCarIndex =
            RaceHudUtility.Race == null ? 0 : Array.FindIndex(OwnCars, car => car.IsFollowedByCamera);
        for (var i = 0; i < activeDriverIcon.Length; i++) activeDriverIcon[i].SetActive(i == followedCarIndex);
    }

    private static ICarView[] OwnCars => RaceHudUtility.Race?.GetPlayersCars().ToArray() ?? [];

    public void OnButton()
    {
        if (OwnCars is not { Length: > 0 } own) return;
        own[(Array.FindIndex(own, car => car.IsFollowedByCamera) + 1) % own.Length].FollowWithCamera();
        AudioManager.instance.cameraTransition.Play();
    }
}

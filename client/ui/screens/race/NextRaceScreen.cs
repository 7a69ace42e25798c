/// <summary>A map that travels to the next circuit.</summary>
public class NextRaceScreen : UIScreen
{
    public UIHomeScreenCircuitDetails circuitDetails;
    [NotBuilt("There is no map of the world.")] public UIMapController? mapController;
    [NotBuilt("There is no map of the world.")] public Node[]? mapIcons;
    public Node replayKit;
    public Button replayKitButton;

    protected override void Layout(Ui ui) => ui.Loading(page =>
    {
        circuitDetails = page.Ui.Node.Add<UIHomeScreenCircuitDetails>();
        page.Ui.Title(out circuitDetails.trackName).At(24, 24, 700, 40);
        page.Place(place => place.Put("Circuit", out circuitDetails.trackOutline).Fill(60, 40, 60, 20));
        page.Ui.Button(out replayKitButton, Texts.Continue).FootRight(24, 16, 200, 48).As(out replayKit);
        replayKitButton.Clicked.Wire(OnReplayKitButton);
    });

    public override void OnEnter()
    {
        if (Game.IsActive() && Game.IsActiveAndComplete() && circuitDetails.circuit is { } circuit)
        {
            for (var i = 0; i < (mapIcons?.Length ?? 0); i++) mapIcons![i].SetActive(i == circuit.CircuitEnum);
            if (mapIcons?.ElementAtOrDefault(circuit.CircuitEnum) is { } icon) mapController?.CenterOnNode(icon, true);
            AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.NextLocation_Animation);
        }
        replayKit.SetActive(false);
        base.OnEnter();
    }

    public static void OnReplayKitButton() { }
}

/// <summary>A map that travels to the next circuit.</summary>
public class NextRaceScreen : UIScreen
{
    public UIHomeScreenCircuitDetails circuitDetails;
    public UIMapController mapController;
    public Node[] mapIcons;
    public Node replayKit;
    public Button replayKitButton;

    protected override void Layout(Ui ui) => ui.Loading(page =>
    {
        screenName = Texts.NextRace;
        LayOutMap(page.Ui);
        circuitDetails = page.Ui.Node.Add<UIHomeScreenCircuitDetails>();
        page.Ui.Title(out circuitDetails.trackName).At(24, 84, 700, 40);
        page.Ui.Put("Circuit", out circuitDetails.trackOutline).Foot(24, 24, 260, 180);
        page.Ui.Button(out replayKitButton, Texts.Continue).FootRight(24, 16, 200, 48).As(out replayKit);
        replayKitButton.Clicked.Wire(OnReplayKitButton);
    });

    /// <summary>
    /// The world and the places of the flags are both scaled by this size, so they stay aligned if
    /// it changes.
    /// </summary>
    private const float MapWidth = 2600, MapHeight = 975;

    private void LayOutMap(Ui ui)
    {
        ui.Put("Scroll", out ScrollView view).Fill();
        view.Horizontal = true;
        view.Content.Rect.Size = new(MapWidth, MapHeight);
        var map = new Ui(view.Content);
        map.Put("World", out WorldMap _).At(0, 0, MapWidth, MapHeight);
        // The index is the value of ECircuit. OnEnter relies on this when it looks up the flag by
        // CircuitEnum.
        mapIcons = new Node[(int)ECircuit.Count];
        for (var i = 0; i < mapIcons.Length; i++)
        {
            // The place is a share of the map's size. A circuit at (.5, .4) lies at (1300, 390)
            // and its icon at (1292, 350), so the point 8 from the icon's left and 40 from its top
            // marks the circuit.
            var at = WorldMap.PlaceOf((ECircuit)i) * new System.Numerics.Vector2(MapWidth, MapHeight);
            map.Icon("flag", 44).At(at.X - 8, at.Y - 40, 44, 44).As(out mapIcons[i]).Hidden();
        }
        // A tiny box in the middle of the screen, which the map controller gets as the target for
        // centring.
        ui.Box().Middle(1, 1).As(out var middle);

        // The map asks its view as soon as it wakes.
        view.Node.SetActive(false);
        mapController = view.Node.Add<UIMapController>();
        (mapController.scrollRect, mapController.scrollTransform, mapController.contentRect, mapController.centeringTarget) = (view, view.Node, view.Content, middle);
        mapController.canvasGroup = view.Content.GetOrAdd<CanvasGroup>();
        // Activated only now that the controller has all its references, including the canvas
        // group.
        view.Node.SetActive(true);
    }

    public override void OnEnter()
    {
        // A circuit that is already set is kept; otherwise the player's current race supplies it.
        if (Game.IsActive() && circuitDetails.circuit == null) circuitDetails.Setup(Game.instance.player.playerChampionshipData.GetCurrentRace());
        if (Game.IsActive() && Game.IsActiveAndComplete() && circuitDetails.circuit is { } circuit)
        {
            // Shows the flag of this circuit and hides those left from an earlier visit.
            for (var i = 0; i < mapIcons.Length; i++) mapIcons[i].SetActive(i == circuit.CircuitEnum);
            mapController.CenterOnNode(mapIcons[circuit.CircuitEnum], true);
            AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.NextLocation_Animation);
        }
        replayKit.SetActive(false);
        base.OnEnter();
    }

    public static void OnReplayKitButton() { }
}

/// <summary>Shows a map of the world, which moves to the next circuit.</summary>
public class NextRaceScreen : UIScreen
{
    public UIHomeScreenCircuitDetails circuitDetails;
    public CircuitsMap map;
    public Node replayKit;
    public Button replayKitButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        screenName = Texts.NextRace;
        page.Ui.Add(out map).Fill();
        // This component sits on the page's own node, and its label and outline are assigned here
        // by hand, so they must exist before OnEnter calls its Setup.
        circuitDetails = page.Ui.Node.Add<UIHomeScreenCircuitDetails>();
        page.Ui.Title(out circuitDetails.trackName).At(24, 84, 700, 40);
        page.Ui.Put("Circuit", out circuitDetails.trackOutline).BottomLeft(24, 24, 260, 180);
        page.Ui.Button(out replayKitButton, Texts.Continue).BottomRight(24, 16, 200, 48).GetNode(out replayKit);
        replayKitButton.Clicked.AddPermanent(OnReplayKitButton);
    });

    public override void OnEnter()
    {
        // Takes the current race of the championship only while no circuit is held; one that is
        // already there is kept.
        if (Game.IsActive() && circuitDetails.circuit == null)
            circuitDetails.Setup(Game.instance.player.playerChampionshipData.GetCurrentRace());
        // Tested again because the circuit can still be missing here. In that case the map doesn't
        // move and its sound isn't played.
        if (Game.IsLoaded && circuitDetails.circuit is { } circuit)
        {
            map.Show(circuit.CircuitEnum, true);
            AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.NextLocation_Animation);
        }
        replayKit.SetActive(false);
        base.OnEnter();
    }

    public static void OnReplayKitButton() { }
}

/*
 * Keeps the circuit given to SetCircuitIcon so that UpdateIcon can look up its outline again,
 * until deactivation clears it and UpdateIcon does nothing before the next SetCircuitIcon.
 */
using Career;

/// <summary>The outline of a circuit.</summary>
public class UITrackLayout : UIElement
{
    public CircuitOutlineGraphic mImage;
    private CircuitEntry? mCircuit;

    protected override void Layout(UIBuilder ui) => ui.Put("Outline", out mImage).Fill();

    public void SetCircuitIcon(CircuitEntry circuit)
    {
        mCircuit = circuit;
        UpdateIcon();
    }

    public void UpdateIcon()
    {
        if (mCircuit != null) mImage.Outline = CircuitDetailsLookup.GetOutline(mCircuit);
    }

    public void CleanUp() => mCircuit = null;
    protected override void OnDeactivate() => CleanUp();
}

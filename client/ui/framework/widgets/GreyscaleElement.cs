/// <summary>Shows a locked element without its colours; with <see cref="affectChildren"/>, its children, too.</summary>
public class GreyscaleElement : Component
{
    public float value = 1;
    public bool affectChildren;
    private readonly UIMaterial _material = new("UI/Greyscale");
    private float _shownValue = float.NaN;
    private bool? _areChildrenAffected;

    protected override void OnCreate() => EffectOverlay.On(Node).Material = _material;

    protected override void OnFrame()
    {
        var overlay = EffectOverlay.On(Node);
        if (_shownValue != value)
        {
            _shownValue = value;
            _material.Set("_SliderValue", value);
            overlay.Repaint();
        }
        if (_areChildrenAffected == affectChildren) return;
        _areChildrenAffected = affectChildren;
        if (affectChildren) overlay.Node.MoveToFront();
        else overlay.Node.MoveToBack();
    }
}

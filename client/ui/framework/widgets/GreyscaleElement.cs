/// <summary>Shows a locked element without its colours; with <see cref="affectChildren"/>, its children, too.</summary>
public class GreyscaleElement : Component
{
    public float value = 1;
    public bool affectChildren;
    private readonly UIShaderMaterial _greyscaleMaterial = new("UI/Greyscale");
    /// <summary>
    /// NaN is unequal to every number, so the first frame passes the value on, whatever it is.
    /// </summary>
    private float _shownGreyscale = float.NaN;
    /// <summary>
    /// Null differs from both true and false, so the first frame also sets the order.
    /// </summary>
    private bool? _areChildrenAffected;

    protected override void OnCreate() => ShaderOverlay.On(Node).Material = _greyscaleMaterial;

    protected override void OnFrame()
    {
        var overlay = ShaderOverlay.On(Node);
        if (_shownGreyscale != value)
        {
            _shownGreyscale = value;
            _greyscaleMaterial.Set("_SliderValue", value);
            overlay.Repaint();
        }
        if (_areChildrenAffected == affectChildren) return;
        _areChildrenAffected = affectChildren;
        // The overlay is itself a child of this node. In front, it takes the colours from its
        // siblings, too; at the back, they are drawn over it and keep theirs.
        if (affectChildren)
            overlay.Node.MoveToFront();
        else
            overlay.Node.MoveToBack();
    }
}

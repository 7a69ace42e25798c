/// <summary>Shows a locked element without its colours; with <see cref="affectChildren"/>, its children, too.</summary>
public class GreyscaleElement : Component
{
    public float value = 1;
    public bool affectChildren;
    private readonly UIMaterial _material = new("UI/Greyscale");
    private float _written = float.NaN;
    private bool? _children;

    protected override void OnCreate() => EffectLook.On(Node).Material = _material;

    protected override void OnFrame()
    {
        var look = EffectLook.On(Node);
        if (_written != value)
        {
            _written = value;
            _material.Set("_SliderValue", value);
            look.Repaint();
        }
        if (_children == affectChildren) return;
        _children = affectChildren;
        if (affectChildren) look.Node.MoveToFront();
        else look.Node.MoveToBack();
    }
}

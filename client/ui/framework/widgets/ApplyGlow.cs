/// <summary>Makes a picture glow.</summary>
public class ApplyGlow : Component
{
    public Graphic? image;
    private UIShaderMaterial? _glowMaterial;

    protected override void OnBegin()
    {
        // Falls back to the component's own graphic. Without one nothing glows; the material is
        // created once and then reused.
        image ??= Get<Graphic>();
        if (image != null)
            ShaderOverlay.On(image.Node).Material =
                _glowMaterial ??= new UIShaderMaterial("UI/Glow") { Name = "Glow Instance" };
    }
}

/// <summary>Makes a picture glow.</summary>
public class ApplyGlow : Component
{
    public Graphic? image;
    private UIMaterial? _glowMaterial;

    protected override void OnBegin()
    {
        image ??= Get<Graphic>();
        if (image != null) ShaderOverlay.On(image.Node).Material = _glowMaterial ??= new UIMaterial("UI/Glow") { Name = "Glow Instance" };
    }
}

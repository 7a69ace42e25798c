/// <summary>Gives a picture a glow of its own.</summary>
public class ApplyGlow : Component
{
    public Graphic? image;
    private UIMaterial? _glow;

    protected override void OnBegin()
    {
        image ??= Get<Graphic>();
        if (image != null) EffectLook.On(image.Node).Material = _glow ??= new UIMaterial("UI/Glow") { Name = "Glow Instance" };
    }
}

/*
 * Puts the holographic material on the overlays of the listed elements and keeps it informed of
 * where the card is on the screen. SetEffect assigns the material through ShaderOverlay.On when
 * the component begins. From then on, OnFrame compares the card's rectangle with the one stored in
 * the material, and only a difference leads to an update and a repaint.
 */
using System.Numerics;

/// <summary>Adds a shine to rare cards.</summary>
public class CardVisualEffects : Component
{
    public enum EffectMaterialType { None, Holographic, Count }

    public UIShaderMaterial?[] effectMaterials = [null, new UIShaderMaterial("UI/Holographic")];
    public Graphic[] holographicElements = [];
    private readonly Vector2[] _corners = new Vector2[4];

    public EffectMaterialType Effect { get; private set; }

    protected override void OnBegin() => SetEffect(EffectMaterialType.Holographic);

    public void SetEffect(EffectMaterialType effect)
    {
        Effect = effect;
        if (effect != EffectMaterialType.Holographic || effectMaterials.Length <= (int)effect) return;
        foreach (var element in holographicElements)
            ShaderOverlay.On(element.Node).Material = effectMaterials[(int)effect];
    }

    protected override void OnFrame()
    {
        // With the default array, None finds the null entry and Count an index past the end, so
        // both stop here.
        if (effectMaterials.ElementAtOrDefault((int)Effect) is not { } material) return;
        Node.Rect.GetCorners(_corners);
        var low = Vector2.Min(_corners[0], _corners[2]);
        var high = Vector2.Max(_corners[0], _corners[2]);
        var place = new Vector4(low, high.X - low.X, high.Y - low.Y);
        if (material.GetVector("_CardScaleOffset") == place) return;
        material.Set("_CardScaleOffset", place);
        foreach (var element in holographicElements) ShaderOverlay.On(element.Node).Repaint();
    }
}

/// <summary>Draws an animated effect over a picture: waves, a glow or a pulse.</summary>
public class UIEffects : Component
{
    public enum EffectType { None, Flag, Glow, Pulse }

    public enum PulseDirection { Radial, Vertical, Horizontal }

    /// <summary>
    /// Indexed by the number of an EffectType, so both must keep the same order: Glow is 2 and
    /// finds "UI/Glow".
    /// </summary>
    private static readonly string[] ShaderNames = ["", "UI/Flag", "UI/Glow", "UI/Pulse"];

    public UIShaderMaterial? mCurrentMaterial;
    public Func<float, float>? pulseTimeCurve;
    public float pulseLifeTime, pulseTailLength = .2f, timeScale = 1;
    public PulseDirection pulseDirection;
    public EffectType selectedEffect;
    public Graphic? mImage;
    private float mEffectTime;

    public UIShaderMaterial? currentMaterial => mCurrentMaterial;

    protected override void OnCreate()
    {
        SetupMaterial();
        pulseTimeCurve ??= static _ => 0;
    }

    /// <summary>
    /// A material assigned beforehand is put on the overlay here. The forced call then gets past
    /// the check for an unchanged effect, so an effect selected before creation still gets its
    /// material.
    /// </summary>
    public void SetupMaterial()
    {
        mImage ??= Get<Graphic>();
        if (mCurrentMaterial != null) ShaderOverlay.On(Node).Material = mCurrentMaterial;
        ApplyEffect(selectedEffect, true);
    }

    public void ApplyEffect(EffectType effect, bool force = false)
    {
        if (effect == selectedEffect && !force) return;
        selectedEffect = effect;
        // None keeps the material, and OnFrame stops updating it. A material that already has the
        // right shader is kept with its values, so the pulse settings below are read just when a
        // new material is made.
        if (effect == EffectType.None || mCurrentMaterial?.ShaderName == ShaderNames[(int)effect]) return;
        mCurrentMaterial = new UIShaderMaterial(ShaderNames[(int)effect]);
        if (effect == EffectType.Pulse)
        {
            mCurrentMaterial.Set("_Direction", (float)pulseDirection);
            mCurrentMaterial.Set("_TailLength", pulseTailLength);
            mCurrentMaterial.Set("_TimeScale", timeScale);
        }
        ShaderOverlay.On(Node).Material = mCurrentMaterial;
    }

    protected override void OnFrame()
    {
        if (mCurrentMaterial == null || selectedEffect == EffectType.None) return;
        if (selectedEffect == EffectType.Pulse)
        {
            // The curve gets the progress from 0 to 1 and returns the speed of time: 2 runs the
            // pulse twice as fast, and 0 holds it. Without a curve or a positive lifetime, the
            // speed is 1.
            mEffectTime += Clock.Delta * (pulseTimeCurve != null && pulseLifeTime > 0
                ? pulseTimeCurve(mEffectTime / pulseLifeTime)
                : 1);
            if (mEffectTime >= pulseLifeTime) mEffectTime = 0;
            mCurrentMaterial.Set("_PulseTime", mEffectTime);
            mCurrentMaterial.Set("_AnimationLength", pulseLifeTime);
        }
        ShaderOverlay.On(Node).Repaint();
    }
}

/*
 * Counts down to zero and shows the time left as two digits, a separator and two more digits.
 * Layout builds the five slots and gives each one a shared shader material, so Show only has to
 * write the new digits into the materials and repaint the overlays. OnBegin starts a run of ten
 * seconds, StartTimer can start another at any time, and OnFrame shows the remaining time until
 * Clear stops it.
 */
using SkiaSharp;

/// <summary>Seconds and hundredths until a crate opens.</summary>
public class CrateTimerEffect : UIElement
{
    public UIShaderMaterial[] digitMaterials = [new("UI/Digit"), new("UI/Digit"), new("UI/Digit"), new("UI/Digit")];
    public UIShaderMaterial seperatorMaterial = new("UI/Separator");
    public SKColor fontColor = Theme.Bone;
    public bool isRunning;
    /// <summary>
    /// The moment on Clock.Time at which the countdown ends, not the seconds that are left.
    /// </summary>
    private double mTimer;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        for (var i = 0; i < 5; i++)
        {
            // Slot 2 is the narrow separator, so later slots are one ahead of their digit: slot 3
            // uses digitMaterials[2].
            row.Put<ShaderOverlay>("Digit", out var digitOverlay).Size(i == 2 ? 12 : 24, 40);
            digitOverlay.Material = i switch
            {
                < 2 => digitMaterials[i], 2 => seperatorMaterial, _ => digitMaterials[i - 1]
            };
        }
    }, 2).Fill();

    protected override void OnBegin() => StartTimer(10);

    public void StartTimer(float seconds)
    {
        isRunning = true;
        mTimer = Clock.Time + seconds;
    }

    public void Clear()
    {
        isRunning = false;
        Show(0);
    }

    protected override void OnFrame()
    {
        if (!isRunning) return;
        // Subtracts as double and narrows afterwards, so a large clock value costs the small
        // difference no precision.
        var left = (float)(mTimer - Clock.Time);
        if (left < 0)
            Clear();
        else
            Show(left);
    }

    public void Show(float time)
    {
        // The tens have one slot, so the time must stay below 100. At 12.34 seconds the first
        // three digits are 1, 2 and 3.
        var tens = MathF.Floor(time / 10);
        float[] digits =
            [tens, MathF.Floor(time - tens * 10), MathF.Floor(time % 1 * 10), MathF.Floor(time % .1f * 100)];
        for (var i = 0; i < digitMaterials.Length; i++)
        {
            // Shows each 9 as a 0, except in the last digit: 19.95 seconds appear as 10:05.
            if (digitMaterials.Length > 2 && i < 4)
                digitMaterials[i].Set("_FrameNumber", i < 3 && digits[i] == 9 ? 0 : digits[i]);
            digitMaterials[i].Set("_Color", fontColor);
        }
        seperatorMaterial.Set("_Color", fontColor);
        foreach (var digitOverlay in Node.GetAllBelow<ShaderOverlay>()) digitOverlay.Repaint();
    }
}

/// <summary>A compound, with its letter; large ones show the whole wheel.</summary>
public class UITyreIcon : UIElement
{
    public bool useLargeIcons;
    public TyreSign tyreIcon;
    private int mCompound = 10;

    protected override void Layout(Ui ui) => ui.Put("Tyre", out tyreIcon).Fill();

    /// <param name="compound">A value of the race's compounds, 0 to 9.</param>
    public void SetTyre(int compound)
    {
        if (compound == mCompound) return;
        mCompound = compound;
        SetTyreIcon();
    }

    public void SetTyre(Enum compound) => SetTyre(Convert.ToInt32(compound));

    public void SetTyreIcon()
    {
        if (mCompound is < 0 or > 9) return;
        tyreIcon.Wheel = useLargeIcons;
        tyreIcon.Compound = mCompound;
    }
}

/// <summary>A compound and how much of the tyre is left.</summary>
public class UITyreWearIcon : UIElement
{
    public enum Mode { IconAndColor, IconOnly }

    public TyreSign tyreIcon;
    private int mCompound = -1;

    public int compound => mCompound;

    protected override void Layout(Ui ui) => ui.Put("Tyre", out tyreIcon).Fill();

    /// <param name="condition">1 is new.</param>
    public void SetTyre(Mode mode, int compound, float condition)
    {
        if (compound != mCompound)
        {
            mCompound = compound;
            SetTyreIcon(mode, compound, tyreIcon);
        }
        UpdateCondition(condition);
    }

    public void UpdateCondition(float condition)
    {
        if (MathF.Abs(tyreIcon.Left - condition) > 1 / 360f) tyreIcon.Left = condition;
    }

    public static void SetTyreIcon(Mode mode, int compound, TyreSign image)
    {
        if (compound is < 0 or > 9) return;
        image.Small = mode == Mode.IconOnly;
        image.Compound = compound;
    }
}

/// <summary>Colours something by compound.</summary>
public class UITyreCompoundColour : Component
{
    public Graphic tyre = null!;
    private int mCompound = 10;

    public void SetTyre(int compound)
    {
        if (compound == mCompound) return;
        mCompound = compound;
        tyre.Color = Theme.Tyres[compound];
    }
}

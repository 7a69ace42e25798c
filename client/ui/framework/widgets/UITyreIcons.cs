/// <summary>The icon of a tyre compound. Small icons have a larger letter, which can be read in narrow rows.</summary>
public class UITyreIcon : UIElement
{
    public bool useLargeIcons;
    public TyreIcon tyreIcon;
    private int mCompound = 10;

    protected override void Layout(UIBuilder ui) => ui.Put("Tyre", out tyreIcon).Fill();

    /// <param name="compound">The number of the compound, 0 to 9.</param>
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
        tyreIcon.Small = !useLargeIcons;
        tyreIcon.Compound = mCompound;
    }
}

/// <summary>The icon of a tyre compound that also shows the tyre's wear.</summary>
public class UITyreWearIcon : UIElement
{
    public enum Mode { IconAndColor, IconOnly }

    public TyreIcon tyreIcon;
    private int mCompound = -1;

    public int compound => mCompound;

    protected override void Layout(UIBuilder ui) => ui.Put("Tyre", out tyreIcon).Fill();

    /// <param name="condition">The condition of the tyre, from 0 (worn out) to 1 (new).</param>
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

    public static void SetTyreIcon(Mode mode, int compound, TyreIcon image)
    {
        if (compound is < 0 or > 9) return;
        image.Small = mode == Mode.IconOnly;
        image.Compound = compound;
    }
}

/// <summary>Gives a graphic the colour of a tyre compound.</summary>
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

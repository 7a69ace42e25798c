/*
 * Describes a generated logo by numbers alone: an icon, a background and, for each of them, an
 * index into a palette. The palettes are copied from TeamColours when UILogoColorsAsset.instance
 * is created, and the random constructor draws its indices by their lengths. The getters look the
 * colours up on demand, so stored indices keep their meaning only while the palettes keep their
 * order.
 */
using SkiaSharp;

/// <summary>The colours of generated team logos.</summary>
public sealed class UILogoColorsAsset
{
    public static readonly UILogoColorsAsset instance = new();

    /// <summary>
    /// The four palettes run parallel: entry 2 of each comes from teamColours[2]. Icons take the
    /// secondary colour and backgrounds the primary one, while both kinds of gradient end in the
    /// tertiary colour.
    /// </summary>
    public readonly SKColor[] logoColors = [.. TeamColours.instance.teamColours.Select(team => team.secondaryColor)];
    public readonly SKColor[] backgroundColors =
        [.. TeamColours.instance.teamColours.Select(team => team.primaryColor)];
    public readonly (SKColor Top, SKColor Bottom)[] logoGradients =
        [.. TeamColours.instance.teamColours.Select(team => (team.secondaryColor, team.tertiaryColor))];
    public readonly (SKColor Top, SKColor Bottom)[] backgroundGradients =
        [.. TeamColours.instance.teamColours.Select(team => (team.primaryColor, team.tertiaryColor))];
}

/// <summary>A generated team logo: an icon on a background, each in one colour or a gradient.</summary>
public sealed class TeamLogo
{
    public const int INVALID_INDEX = -1;
    private const int Icons = 16, BackgroundCount = 5;
    public static readonly SKColor defaultColor = SKColors.White;

    /// <summary>
    /// The random constructor sets only one index of each pair, so the other must start as
    /// INVALID_INDEX; a default of 0 would count as a gradient.
    /// </summary>
    private readonly int mLogoColorIndex = INVALID_INDEX, mLogoGradientIndex = INVALID_INDEX;
    private readonly int mBackgroundColorIndex = INVALID_INDEX, mBackgroundGradientIndex = INVALID_INDEX;

    private static UILogoColorsAsset Colours => UILogoColorsAsset.instance;

    public TeamLogo()
    {
        logoIconIndex = RandomUtility.GetRandomInc(1, Icons);
        backgroundIconIndex = RandomUtility.GetRandomInc(1, BackgroundCount);
        if (RandomUtility.GetCoinFlip())
            mBackgroundColorIndex = RandomUtility.GetRandom(0, Colours.backgroundColors.Length);
        else
            mBackgroundGradientIndex = RandomUtility.GetRandom(0, Colours.backgroundGradients.Length);
        if (RandomUtility.GetCoinFlip())
            mLogoColorIndex = RandomUtility.GetRandom(0, Colours.logoColors.Length);
        else
            mLogoGradientIndex = RandomUtility.GetRandom(0, Colours.logoGradients.Length);
    }

    /// <summary>
    /// Creates a logo. The icon and the background each have either a colour
    /// or a gradient; the index of the other is <see cref="INVALID_INDEX"/>.
    /// </summary>
    public TeamLogo(int logoIconIndex, int backgroundIconIndex, int logoColorIndex, int logoGradientIndex,
        int backgroundColorIndex, int backgroundGradientIndex)
    {
        this.logoIconIndex = logoIconIndex;
        this.backgroundIconIndex = backgroundIconIndex;
        // The indices are stored unchecked. If both of a pair are given, the gradient wins; if
        // both are INVALID_INDEX, the colour getter indexes its palette with -1 and throws.
        mLogoColorIndex = logoColorIndex;
        mLogoGradientIndex = logoGradientIndex;
        mBackgroundColorIndex = backgroundColorIndex;
        mBackgroundGradientIndex = backgroundGradientIndex;
    }

    public int logoIconIndex { get; }
    public int backgroundIconIndex { get; }

    public bool HasLogoGradient() => mLogoGradientIndex != INVALID_INDEX;
    public bool HasBagroundGradient() => mBackgroundGradientIndex != INVALID_INDEX;
    /// <summary>
    /// White stands in when there is a gradient, so callers must ask for the gradient separately.
    /// </summary>
    public SKColor GetLogoColor() => HasLogoGradient() ? defaultColor : Colours.logoColors[mLogoColorIndex];

    public SKColor GetBackgroundColor() =>
        HasBagroundGradient() ? defaultColor : Colours.backgroundColors[mBackgroundColorIndex];

    /// <returns>The two colours of the icon's gradient; null if it has a single colour.</returns>
    public (SKColor Top, SKColor Bottom)? GetLogoGradient() =>
        HasLogoGradient() ? Colours.logoGradients[mLogoGradientIndex] : null;

    public (SKColor Top, SKColor Bottom)? GetBackgroundGradient() =>
        HasBagroundGradient() ? Colours.backgroundGradients[mBackgroundGradientIndex] : null;
}

using SkiaSharp;

/// <summary>
/// A coloured area with a text. When the area's colour changes, the text
/// becomes dark on a light colour and light on a dark one.
/// </summary>
public class UIImageWithText : Image
{
    public Graphic? textToChange;
    public SKColor textDarkColour = Theme.TextOnLight, textLightColour = Theme.Bone;

    public SKColor color
    {
        get => Color;
        set
        {
            Color = value;
            if (textToChange != null)
                textToChange.Color = GameUtility.SetColorAccordingToTheLuma(value, textLightColour, textDarkColour);
            else
                Debug.LogWarning("No Text Component Assigned on UIBackgroundWithTextDynamicColour");
        }
    }
}

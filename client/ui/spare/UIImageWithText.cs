using SkiaSharp;

/// <summary>A coloured area whose icon stays visible: dark on light colours, light on dark ones.</summary>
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
            if (textToChange != null) textToChange.Color = GameUtility.SetColorAccordingToTheLuma(value, textLightColour, textDarkColour);
            else Debug.LogWarning("No Text Component Assigned on UIBackgroundWithTextDynamicColour");
        }
    }
}

/*
 * Pins down which colour the interface picks for a number, mostly at the limits, and how labels
 * follow the language. The second test changes the language once and compares three labels that
 * differ only in what happened to them before.
 */
using Engine;
using SkiaSharp;

namespace Tests;

public class ColourTests : GameTestContext
{
    [Fact]
    public void The_colours_of_ratings_money_and_part_conditions_depend_on_their_values()
    {
        var colours = UIColors.instance;
        // The list runs from the best rating to the worst: 24 of 100 gets its last entry, 100 of
        // 100 its first.
        Assert.Equal(colours.statLevelColors[^1].colour, GameUtility.GetFrontEndStatColor(24, 100));
        Assert.Equal(colours.statLevelColors[0].colour, GameUtility.GetFrontEndStatColor(100, 100));
        Assert.Equal(UIConstants.whiteColor, GameUtility.GetCurrencyColor(0.7f));
        Assert.Equal(UIConstants.financeBackingNegativeColor, GameUtility.GetCurrencyBackingColor(0));
        Assert.Equal(SKColors.Black,
            GameUtility.SetColorAccordingToTheLuma(SKColors.White, SKColors.White, SKColors.Black));
        // Pure green still counts as dark, so the second argument is returned; white above got the
        // third.
        Assert.Equal(SKColors.White,
            GameUtility.SetColorAccordingToTheLuma(new(0, 255, 0), SKColors.White, SKColors.Black));
        Assert.Equal(("FF8000", new SKColor(255, 128, 0)),
            (GameUtility.ColorToHex(new(255, 128, 0)), GameUtility.HexToColor("ff8000")));
        // A limit belongs to the better condition: 0.5 still gets the third colour.
        Assert.Equal((UIConstants.conditionColor3, UIConstants.conditionColor4),
            (colours.GetConditionColor(0.5f), colours.GetConditionColor(0.4999f)));
        // Values outside 0 to 1 get the colours at the ends.
        Assert.Equal((UIConstants.conditionColor6, UIConstants.conditionColor1),
            (colours.GetConditionColor(-1), colours.GetConditionColor(2)));
        Assert.Equal(colours.chemistryLineColors[^1], colours.GetChemistryColor(1));
        Assert.Equal(colours.partLevelColours[2], colours.GetPartLevelColour(12));
    }

    [Fact]
    public void A_visible_label_is_translated_until_the_game_sets_its_text()
    {
        var screen = new Node("Screen");

        Label AddLabel(string name)
        {
            var label = new Node(name, screen).Add<Label>();
            label.SetLocalisedText(Texts.Cancel);
            return label;
        }

        var visibleLabel = AddLabel("Seen");
        var labelWithOwnText = AddLabel("Written");
        var hidden = AddLabel("Hidden");
        labelWithOwnText.Text = "Box now";
        hidden.Node.SetActive(false);

        Localisation.SetCurrentLanguage(DeviceLanguage.Italian, load: true);
        Assert.Equal(("Annulla", "Box now", "Cancel"), (visibleLabel.Text, labelWithOwnText.Text, hidden.Text));
        // A hidden label misses the language change and catches up when it is shown.
        hidden.Node.SetActive(true);
        Assert.Equal("Annulla", hidden.Text);
    }
}

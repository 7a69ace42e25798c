/*
 * Holds one shared palette for races, cars, people and the career, and picks colours from it by
 * game value. Its arrays are filled once from Theme, from other constants or from strings of hex
 * codes, and a colour's position in an array is what gives it meaning. The enum lookups cast the
 * value straight to an index, while those for condition and chemistry scale a fraction and clamp
 * it. Level and Series derive the matching text shade and gradient from a single colour.
 * Reordering or removing entries therefore changes what the lookups return.
 */
using SkiaSharp;

/// <summary>
/// Where this class builds it through Level, useLightText is true for colours that aren't light.
/// </summary>
public readonly record struct ColourWithText(SKColor colour, bool useLightText);

/// <summary>A gradient between two colours, in the order in which they are drawn.</summary>
public readonly record struct ColourGradient(SKColor From, SKColor To);

public readonly record struct SeriesColour(SKColor colour, ColourGradient gradient);

/// <summary>
/// The colours that have a meaning in the game: tyres, modes, levels, series. All others come from the theme.
/// </summary>
public sealed class UIColors
{
    public static readonly UIColors instance = new();

    // Colours in races
    public readonly SKColor[] engineModeColors =
        [.. EngineModeLook.InButtonOrder.OrderBy(look => look.Mode).Select(look => Theme.FromHex(look.Colour))];
    /// <summary>
    /// GetDrivingStyleColor uses the style's number as index, so the order must follow the
    /// DrivingStyle enum.
    /// </summary>
    public readonly SKColor[] drivingStyleColors = ParseColours("FF4950 FDDD56 1AD480 C83FD4 49E5E2");
    public readonly SKColor[] tyreCompoundColors = Theme.Tyres;
    public readonly SKColor tyreStatBoostColor = Theme.Good;
    /// <summary>
    /// The last two entries are equal, so these two conditions look the same. The array for the
    /// player's rows repeats its last colour in the same way.
    /// </summary>
    public readonly SKColor[] tyreConditionColors = ParseColours("F6EFE3 FFB86B F45353 F45353");

    /// <summary>The colours of tyre conditions in rows with the colour of the player's team as background.</summary>
    public readonly SKColor[] playerTyreConditionColors = ParseColours("F6EFE3 FFE08A FFD0C8 FFD0C8");
    public readonly SKColor[] bodyWorkDamageColors = ParseColours("83D457 E5CF4E F0913C F45353 BA1414");
    public readonly SKColor sessionHUDPositiveColor = Theme.Good, sessionHUDNegativeColor = Theme.Bad;
    /// <summary>
    /// The three forecast colours are read from the tyre colours by compound, so a forecast matches
    /// the tyre that it calls for.
    /// </summary>
    public readonly SKColor forecastSlickTreadColor = Theme.Tyres[(int)TyreSet.Compound.Medium];
    public readonly SKColor forecastInterTreadColor = Theme.Tyres[(int)TyreSet.Compound.Intermediate];
    public readonly SKColor forecastWetTreadColor = Theme.Tyres[(int)TyreSet.Compound.Wet];

    /// <summary>
    /// A separate set from drivingStyleColors, with other shades. GetDrivingStyleColor doesn't read
    /// it.
    /// </summary>
    public readonly SKColor[] drivingStyleButtonColors = ParseColours("FF6A5A FFC95A 6FC7A0 FF3F6E 4F8DF0");
    public readonly SKColor tyreTempHighColor = Theme.Bad, tyreTempLowColor = Theme.FromHex("6CB6FF");
    public readonly SKColor weatherScreenGrey = Theme.FaintTextColour, weatherScreenGreen = Theme.Good;
    public readonly SKColor defaultTextDarkColorGridScreen = Theme.TextOnLight, standingsPositiveColor = Theme.Good;
    public readonly SKColor topBarPositiveColor = Theme.Good, topBarNegativeColor = Theme.Bad;
    public readonly SKColor tutorialInfoHighlightColor = Theme.Amber;

    // Colours that show how good a value, a level or a condition is
    public readonly ColourWithText[] statLevelColors = ParseBackgroundColours("5FC368 95C55E CCC95C D8A44C");
    /// <summary>
    /// Has the same codes as statLevelColors but is an array of its own, so a change to one must be
    /// repeated in the other to keep them alike.
    /// </summary>
    public readonly ColourWithText[] carStatLevelColors = ParseBackgroundColours("5FC368 95C55E CCC95C D8A44C");
    public readonly ColourWithText[] comparisonLevelColours = ParseBackgroundColours("83D457 E5CF4E F0913C F45353");
    public readonly ColourWithText[] HQLevelColours =
        [.. Theme.ColoursByRarity.Select(quality => Level(quality.Light))];
    /// <summary>
    /// One entry for each rarity step. GetPartLevelColour moves on by one entry every five levels.
    /// </summary>
    public readonly ColourWithText[] partLevelColours =
        [.. Theme.ColoursByRarity.Select(quality => Level(quality.Light))];
    /// <summary>
    /// Runs from worst to best, so conditionColor6 comes first. GetConditionColor takes the whole
    /// part of condition * 6 as index: 0.5 gives 3, which is conditionColor3, and 1 gives 6, which
    /// is clamped to 5, conditionColor1. With another number of entries, the 6 and the 5 in that
    /// method must change too.
    /// </summary>
    public readonly SKColor[] partConditionColors =
    [
        UIConstants.conditionColor6, UIConstants.conditionColor5, UIConstants.conditionColor4,
        UIConstants.conditionColor3, UIConstants.conditionColor2, UIConstants.conditionColor1,
    ];
    /// <summary>
    /// Ordered from the lowest chemistry to the highest, as GetChemistryColor expects.
    /// </summary>
    public readonly SKColor[] chemistryLineColors = ParseColours("F45353 F0913C E5CF4E 83D457");

    // Colours for people and their traits
    public readonly SKColor relationshipPositiveColor = Theme.Good, relationshipNegativeColor = Theme.Bad;
    public readonly SKColor traitPositiveColor = Theme.Good, traitNegativeColor = Theme.Bad;

    /// <summary>
    /// The skin tones of people in portraits: three for each group of head types, see <see cref="GetSkinTones"/>.
    /// </summary>
    public readonly SKColor[] characterSkinToneColors =
        ParseColours("F3CDB2 D49A6E 8E5A3B E8B48F B57A50 65402D F3CDB2 D49A6E 8E5A3B");
    public readonly SKColor[] characterHairColors = ParseColours("1E1A20 3B2620 6B4228 D9B06A B5482A 8C8A90");

    public readonly SKColor[] pitCrewStaminaColor = ParseColours("83D457"),
        staminaLevelColors = ParseColours("83D457 E5CF4E F0913C F45353");
    public readonly SKColor portraitStaffDefaultBottomColor = Theme.DarkerNavy;
    public readonly SKColor[] playerPortraitColors = Theme.Series;

    // Colours for car set-ups, votes and parts
    public readonly SKColor[] setupCardsColor = Theme.ChampionshipClassColours,
        setupQualityBracketColors = ParseColours("F45353 F0913C E5CF4E 83D457");
    public readonly SKColor[] setupQualityColors = ParseColours("F45353 F0913C E5CF4E 83D457");
    public readonly SKColor[] voteOptionColors = ParseColours("5B9FFF FFC65E 83D457"),
        partPatchColors = ParseColours("83D457 E5CF4E F45353");
    public readonly SKColor mechanicSpannerOff = Theme.FaintTextColour, mechanicSpannerOn = Theme.Amber;
    public readonly SKColor[] mechanicBonusBacking = [Theme.DarkerNavy, Theme.Good];

    // Colours for money and people at the headquarters
    public readonly SKColor financeDialogPositiveColor = Theme.Good,
        financeDialogNeutralColor = Theme.Bone,
        financeDialogNegativeColor = Theme.Bad;
    public readonly SKColor hqHiredEngineerColor = Theme.Good,
        hqAvalibleToHireColor = Theme.Amber,
        hqCannotHireColor = Theme.FaintTextColour;
    public readonly SKColor[] HQgradientColor1 = [.. Theme.ColoursByRarity.Select(quality => quality.Light)];
    /// <summary>
    /// Entry i belongs with entry i of HQgradientColor1: the same rarity colour, mixed with navy as
    /// in Series.
    /// </summary>
    public readonly SKColor[] HQgradientColor2 =
        [.. Theme.ColoursByRarity.Select(quality => Theme.Mix(Theme.DarkerNavy, quality.Light, 0.45f))];
    /// <summary>
    /// Dark text for the first three conditions, light text for the last two.
    /// </summary>
    public readonly SKColor[] conditionTextColor =
        [Theme.TextOnLight, Theme.TextOnLight, Theme.TextOnLight, Theme.Bone, Theme.Bone];

    // Colours for championships and other parts of the career
    public readonly SKColor[] championshipClassColours = Theme.ChampionshipClassColours;
    public readonly SeriesColour[] seriesColours = [.. Theme.Series.Select(Series)];
    public readonly SKColor[] leaderboardTierColours = [Theme.Bronze, Theme.Silver, Theme.Gold, Theme.Platinum];
    public readonly SKColor[] leaderboardTypeColours = ParseColours("5B9FFF 83D457");
    public readonly SKColor[] currencyColour = ParseColours("8FD66B FF8F6B FFC65E B48CFF 7FE0D2");
    public readonly SKColor[] engineStatusColor = ParseColours("83D457 E5CF4E F45353");
    /// <summary>
    /// Each code makes a gradient of its own, so the ten codes give ten gradients and not five
    /// pairs.
    /// </summary>
    public readonly ColourGradient[] rankBadgeGradients =
        ParseGradients("A86A3C C98A54 B9C0CC DDE3EC D9962B FFC65E 6CB6FF 9BD3FF B48CFF F2D16B");
    public readonly SeriesColour[] endGameRankColours =
        [.. ParseColours("B8733F C98A54 B9C0CC FFC65E 9BD3FF B48CFF").Select(Series)];
    public readonly SKColor[] leaderboardRewardEntryTextColours = [Theme.Bone, Theme.SoftTextColour];
    public readonly ColourGradient vipGoldGradient = new(Theme.FromHex("FFE39A"), Theme.FromHex("D9962B"));
    public readonly ColourGradient vipSilverGradient = new(Theme.FromHex("EEF1F7"), Theme.FromHex("98A2B8"));

    public readonly SKColor lightText = Theme.Bone, darkText = Theme.TextOnLight;

    /// <summary>The colour for a part's condition, from 0 (worn out) to 1 (like new).</summary>
    public SKColor GetConditionColor(float condition) =>
        partConditionColors[Math.Clamp((int)MathF.Floor(condition * 6), 0, 5)];

    public SKColor GetTyreSetColor(TyreSet.Compound compound) => tyreCompoundColors[(int)compound];
    /// <summary>
    /// Works because engineModeColors is sorted by mode and not by button order. The modes must be
    /// numbered from 0 without gaps.
    /// </summary>
    public SKColor GetEngineModeColor(EngineMode mode) => engineModeColors[(int)mode];
    public SKColor GetDrivingStyleColor(DrivingStyle style) => drivingStyleColors[(int)style];
    public SKColor GetRelationshipPositiveColor() => relationshipPositiveColor;
    public SKColor GetRelationshipNegativeColor() => relationshipNegativeColor;

    /// <summary>
    /// Splits the range from 0 to 1 into equal bands, one per colour. With four colours, 0.6 gives
    /// 2.4 and so index 2, while 1 gives 4, which is clamped to 3. The method adapts if colours are
    /// added.
    /// </summary>
    public SKColor GetChemistryColor(float chemistryFraction) =>
        chemistryLineColors[
            Math.Clamp((int)MathF.Floor(chemistryLineColors.Length * chemistryFraction), 0,
                chemistryLineColors.Length - 1)];

    /// <summary>
    /// Levels 0 to 4 get the first colour, 5 to 9 the second, and so on. The remainder starts again
    /// after the last colour: with six colours, level 30 gives 6 % 6 = 0. A level of -5 or less can
    /// give a negative index, which throws.
    /// </summary>
    public ColourWithText GetPartLevelColour(int level) => partLevelColours[level / 5 % partLevelColours.Length];

    /// <summary>
    /// Writes the three skin tones of a head into the list. If the head is unknown, the list stays as it is.
    /// </summary>
    public void GetSkinTones(IList<SKColor> skinTones, byte headId)
    {
        // The start of the head's three tones in characterSkinToneColors. Heads 47 to 49 share
        // those of 4 to 6: head 48 gives 3, so entries 3 to 5 are used. -1 marks an unknown head.
        var first = headId switch
        {
            >= 1 and <= 3 => 0, >= 4 and <= 6 or >= 47 and <= 49 => 3, >= 7 and <= 9 => 6, _ => -1
        };
        // Entries are assigned and not added, so the list must already hold at least three. With
        // -1 the loop doesn't start.
        for (var i = 0; i < 3 && first >= 0; i++) skinTones[i] = characterSkinToneColors[first + i];
    }

    /// <summary>
    /// Codes must be separated by exactly one space, as Split would otherwise pass empty text to
    /// FromHex. The order of the codes becomes the index.
    /// </summary>
    private static SKColor[] ParseColours(string colours) => [.. colours.Split(' ').Select(Theme.FromHex)];
    private static ColourWithText[] ParseBackgroundColours(string colours) => [.. ParseColours(colours).Select(Level)];
    /// <summary>
    /// Chooses light text for any background that IsLight doesn't count as light.
    /// </summary>
    private static ColourWithText Level(SKColor colour) => new(colour, !colour.IsLight());

    private static ColourGradient[] ParseGradients(string colours) =>
        [.. ParseColours(colours).Select(colour => Series(colour).gradient)];

    /// <summary>
    /// The gradient starts at the colour mixed with dark navy and ends at the pure colour.
    /// </summary>
    private static SeriesColour Series(SKColor colour) =>
        new(colour, new(Theme.Mix(Theme.DarkerNavy, colour, 0.45f), colour));
}

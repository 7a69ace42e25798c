/*
 * Holds the icon tags and colours that texts and widgets share, and turns an icon's name into a
 * picture. The tags and InlineIcons are tied together by the name between the quotes: Get takes
 * that bare name, while GetDrawingName takes a whole tag and cuts the name out. The colour methods
 * map a level, rating or share to one of the named colours, so a change to such a colour shows
 * wherever its method is used.
 */
using Career;
using SkiaSharp;

/// <summary>Icons, tags and colours for texts.</summary>
public static class UIConstants
{
    public const string MINUS = "-", PLUS = "+", PERCENT = "%", SPACE = " ", FORWARD_SLASH = "/";
    /// <summary>
    /// The name between the quotes must be a key of InlineIcons, with the same capitals. For an
    /// unknown name, Get returns null and GetDrawingName throws. For example, the tag with PassIcon
    /// leads to the drawing "token".
    /// </summary>
    public const string TOKEN_ICON = "<sprite name=\"PassIcon\">", CARD_PACK_ICON = "<sprite name=\"PackIcon\">";
    public const string CASH_ICON = "<sprite name=\"CashIcon\">", STAFF_ICON = "<sprite name=\"StaffIcon\">";
    public const string STAFF_BUSY_ICON = "<sprite name=\"StaffBusyIcon\">",
        BRONZE_PACK_ICON = "<sprite name=\"PackBronzeIcon\">";
    public const string SILVER_PACK_ICON = "<sprite name=\"PackSilverIcon\">",
        GOLD_PACK_ICON = "<sprite name=\"PackGoldIcon\">";
    public const string PLATINUM_PACK_ICON = "<sprite name=\"PackPlatinumIcon\">",
        DAILY_CURRENCY_ICON = "<sprite name=\"ticketIcon\">";
    public const string BLUEPRINT_ICON = "<sprite name=\"BlueprintIcon\">",
        LIVERY_ICON = "<sprite name=\"LiverypaintIcon\">";
    public const string EVENT_CURRENCY_ICON = "<sprite name=\"EventIcon01\">",
        RESEARCH_POINTS_ICON = "<sprite name=\"ResearchIcon\">";
    /// <summary>
    /// Easily mixed up: the sprite called EventCurrency belongs to tournament tokens, while the
    /// event currency itself uses EventIcon01.
    /// </summary>
    public const string TOURNAMENT_TOKEN_ICON = "<sprite name=\"EventCurrency\">",
        INSTANT_RESEARCH_TOKEN_ICON = "<sprite name=\"InstantIcon\">";

    /// <summary>
    /// Multiply an amount of money by this before showing it, because amounts are stored in thousands.
    /// </summary>
    public const int MONEY_MULTIPLIER = 1000;

    /// <summary>
    /// The icon tags of the currencies, indexed by <see cref="CurrencyType"/>.
    /// Empty for <c>Count</c>, which isn't a currency.
    /// </summary>
    public static readonly string[] CURRENCY_ICON_ARRAY =
    [
        .. Enumerable.Range(0, (int)CurrencyType.ResearchPoints).Select(static currency => (CurrencyType)currency switch
        {
            CurrencyType.Money => CASH_ICON,
            CurrencyType.Tokens => TOKEN_ICON,
            CurrencyType.EventCurrency => EVENT_CURRENCY_ICON,
            CurrencyType.TournamentTokens => TOURNAMENT_TOKEN_ICON,
            CurrencyType.InstantResearchTokens => INSTANT_RESEARCH_TOKEN_ICON,
            CurrencyType.CardShards => BLUEPRINT_ICON,
            CurrencyType.Staff => STAFF_ICON,
            CurrencyType.Count or CurrencyType.ResearchPoints or CurrencyType.TotalCount => "",
        })
    ];

    public static readonly SKColor whiteColor = new(240, 240, 240), bootUpColor = new(43, 51, 60);
    public static readonly SKColor positiveColor = new(131, 212, 87), negativeColor = new(244, 83, 83);
    /// <summary>
    /// The positive colour here also serves GetLevelColor for level 2, between the negative colour
    /// of 0 and 1 and the brighter positive one of 3 and 4.
    /// </summary>
    public static readonly SKColor positiveColorOnWhite = new(56, 135, 59),
        negativeColorOnWhite = new(186, 20, 20),
        neutralColorOnWhite = new(27, 31, 42);
    public static readonly SKColor financeBackingPositiveColor = new(102, 206, 45, 190),
        financeBackingNegativeColor = new(206, 45, 45, 190);
    public static readonly SKColor batteryChargeLow = new(236, 83, 102),
        batteryChargeNormal = new(81, 214, 236),
        batteryChargeHigh = new(116, 209, 129);
    public static readonly SKColor conditionColor1 = new(88, 165, 72),
        conditionColor2 = new(49, 108, 53),
        conditionColor3 = new(206, 181, 44);
    public static readonly SKColor conditionColor4 = new(210, 106, 41),
        conditionColor5 = new(212, 69, 39),
        conditionColor6 = new(186, 32, 38);
    /// <summary>
    /// These colours serve both GetOpinionColor and GetHappinessColor. The one for no opinion has
    /// an alpha of 20 out of 255, so it is only a faint white.
    /// </summary>
    public static readonly SKColor colorSetupOpinionNone = new(255, 255, 255, 20),
        colorSetupOpinionVeryPoor = new(227, 61, 65),
        colorSetupOpinionPoor = new(212, 133, 16);
    /// <summary>
    /// All three are equal, so ratings 3, 4 and 5 look the same until one of these values is
    /// changed.
    /// </summary>
    public static readonly SKColor colorSetupOpinionOK = new(116, 186, 56),
        colorSetupOpinionGood = new(116, 186, 56),
        colorSetupOpinionGreat = new(116, 186, 56);
    public static readonly SKColor colorQualityBandAWithBonusSlots = new(255, 117, 117),
        colorQualityBandA = new(255, 117, 71),
        colorQualityBandB = new(113, 59, 174);
    public static readonly SKColor colorQualityBandC = new(64, 101, 174),
        colorQualityBandD = new(66, 162, 174),
        colorQualityBandE = new(79, 198, 116);
    public static readonly SKColor colorQualityBandF = new(146, 146, 146), colorQualityBandG = new(24, 24, 24);
    public static readonly SKColor teamStatBest = new(95, 195, 104),
        teamStatMediumHigh = new(149, 197, 94),
        teamStatMediumLow = new(204, 201, 92),
        teamStatLow = new(216, 164, 76);
    /// <summary>
    /// The index is the level, so the order counts and the length sets the highest level that
    /// GetYoungDriverLevelColour accepts.
    /// </summary>
    public static readonly SKColor[] youngDriverLevelColors =
        [new(223, 48, 28), new(223, 97, 28), new(223, 145, 28), new(238, 200, 40), new(255, 239, 109)];

    /// <param name="carSetupRating">The opinion: 0 for none, then from 1 (very poor) to 6 (perfect).</param>
    public static SKColor GetOpinionColor(int carSetupRating) => carSetupRating switch
    {
        1 => colorSetupOpinionVeryPoor,
        2 => colorSetupOpinionPoor,
        3 => colorSetupOpinionOK,
        4 => colorSetupOpinionGood,
        5 => colorSetupOpinionGreat,
        _ => colorSetupOpinionNone,
    };

    /// <param name="happiness">The mood: 0 jealous, 1 angry, 2 unhappy, 3 content, 4 happy, 5 delighted.</param>
    public static SKColor GetHappinessColor(int happiness) => happiness switch
    {
        0 or 1 => colorSetupOpinionVeryPoor,
        2 => colorSetupOpinionPoor,
        3 => colorSetupOpinionOK,
        4 => colorSetupOpinionGood,
        5 => colorSetupOpinionGreat,
        _ => colorSetupOpinionNone,
    };

    /// <summary>
    /// Bands run backwards through the alphabet as the level rises: -1 is G, 0 is F, 2 is D and 5
    /// is A. Level 6 reaches the last case, the colour for bonus slots.
    /// </summary>
    public static SKColor GetPartLevelColor(int level) => level switch
    {
        -1 => colorQualityBandG,
        0 => colorQualityBandF,
        1 => colorQualityBandE,
        2 => colorQualityBandD,
        3 => colorQualityBandC,
        4 => colorQualityBandB,
        5 => colorQualityBandA,
        _ => colorQualityBandAWithBonusSlots,
    };

    /// <summary>
    /// Splits the range from 0 to 1 into quarters. The cases are tried from the top and each limit
    /// belongs to the next quarter: .24 is low, .25 is already medium low, and .75 and above is
    /// best.
    /// </summary>
    public static SKColor GetBarColor(float value) => value switch
    {
        < .25f => teamStatLow,
        < .5f => teamStatMediumLow,
        < .75f => teamStatMediumHigh,
        _ => teamStatBest,
    };

    /// <summary>
    /// The level must be from 0 to 4; anything else throws, as there is no fallback colour here.
    /// </summary>
    public static SKColor GetYoungDriverLevelColour(int level) => youngDriverLevelColors[level];

    /// <param name="level">The level, from 0 (very low) to 4 (very high).</param>
    public static SKColor GetLevelColor(int level) => level switch
    {
        0 or 1 => negativeColor,
        2 => positiveColorOnWhite,
        3 or 4 => positiveColor,
        _ => whiteColor,
    };

    /// <summary>
    /// The names are matched with their capitals. Null and unknown names get the general pack icon.
    /// </summary>
    public static string GetCardPackIcon(string? packName) => packName switch
    {
        "Bronze" => BRONZE_PACK_ICON,
        "Silver" => SILVER_PACK_ICON,
        "Gold" => GOLD_PACK_ICON,
        "Platinum" => PLATINUM_PACK_ICON,
        _ => CARD_PACK_ICON,
    };
}

/// <summary>The icons that can be used inside texts, by name.</summary>
public static class InlineIcons
{
    /// <summary>
    /// Each entry gives the drawing's name in IconArt, its own colour in hex and its opacity.
    /// Several names can share a drawing: StaffBusyIcon is StaffIcon at .45 opacity, and
    /// PackPlatinumIcon is PackIcon in another colour. A key written twice would silently replace
    /// the earlier entry.
    /// </summary>
    private static readonly Dictionary<string, (string Icon, string Colour, float Alpha)> IconsByName = new()
    {
        ["CashIcon"] = ("cash", "8FD66B", 1),
        ["PassIcon"] = ("token", "FF8F6B", 1),
        ["StaffIcon"] = ("staff", "B9C6FF", 1),
        ["StaffBusyIcon"] = ("staff", "B9C6FF", .45f),
        ["ticketIcon"] = ("ticket", "FFC65E", 1),
        ["EventIcon01"] = ("star", "FFC65E", 1),
        ["EventCurrency"] = ("tournament", "B48CFF", 1),
        ["InstantIcon"] = ("instant", "7FE0D2", 1),
        ["ResearchIcon"] = ("research", "9FD0FF", 1),
        ["BlueprintIcon"] = ("blueprint", "6CB6FF", 1),
        ["LiverypaintIcon"] = ("paint", "7FE0D2", 1),
        ["PackIcon"] = ("pack", "FFC65E", 1),
        ["PackBronzeIcon"] = ("pack1", "C9853F", 1),
        ["PackSilverIcon"] = ("pack2", "AEB6C8", 1),
        ["PackGoldIcon"] = ("pack3", "F2C14E", 1),
        ["PackPlatinumIcon"] = ("pack", "BFE3EA", 1),
        ["TitaniumIcon"] = ("titanium", "AEB6C8", 1),
        ["SiliconeIcon"] = ("silicone", "6CB6FF", 1),
        ["SheetMetalIcon"] = ("sheet", "AEB6C8", 1),
        ["MicroChipIcon"] = ("chip", "8FD66B", 1),
        ["GoldFoilIcon"] = ("foil", "F2C14E", 1),
        ["CogIcon"] = ("cog", "C9853F", 1),
        ["CircuitIcon"] = ("circuit", "7FE0D2", 1),
        ["CarbonFibreIcon"] = ("carbon", "B9C6FF", 1),
        ["AluminumIcon"] = ("aluminium", "BFE3EA", 1),
    };

    /// <summary>
    /// Finds an icon for use inside a text; null if there is none with this name.
    /// The icon has its own colour, unless the text around it sets another one.
    /// </summary>
    public static Sprite? Get(string name)
    {
        if (!IconsByName.TryGetValue(name, out var entry)) return null;
        var own = Theme.FromHex(entry.Colour).Alpha(entry.Alpha);
        // The tint is judged at drawing time, so one sprite suits texts of different colours.
        // White with any alpha means that no colour was set: the icon keeps its own colour and
        // fades with the text, so an own alpha of 115 under a tint alpha of 128 gives 115 * 128 /
        // 255 = 57. Any other tint replaces the colour and the opacity from the table.
        return new DrawnSprite(24, 24, (canvas, rect, tint) =>
                IconArt.Draw(canvas, entry.Icon, rect,
                    tint.WithAlpha(255) == SKColors.White ? own.WithAlpha((byte)(own.Alpha * tint.Alpha / 255)) : tint))
            { Name = name };
    }

    /// <summary>The drawing in <see cref="IconArt"/> for a tag such as <see cref="UIConstants.CASH_ICON"/>.</summary>
    public static string GetDrawingName(string tag) => IconsByName[tag.Split('"')[1]].Icon;
}

using Career;
using SkiaSharp;

/// <summary>
/// What an engine looks like: the colours of its covers and details, the number of its shape, and its quality.
/// </summary>
public readonly record struct EngineLook(SKColor First, SKColor Second, int ShapeNumber, int Quality);

/// <summary>
/// The look and the card of each engine. The team's own engine has the colours that the player has chosen.
/// </summary>
public static class EngineLooks
{
    private const int CustomEngineShapeNumber = 7, CustomEngineRarity = 5;

    public static EngineLook GetLook(EngineBalanceData engine)
    {
        if (engine.IsCustom)
            return GetLook(Game.IsActive() ? Game.instance.userDataManager.customEngine ?? new() : new());
        var colours = UIEngineColoursAsset.instance.GetColorsForEngine(engine.EngineID)
            ?? new(Theme.FaintTextColour, Theme.Bone);
        // The ID tells the quality: 0 is the weakest engine. Then each maker
        // has two of equal quality: 1 and 2, 3 and 4, 5 and 6.
        return new(colours.indicatorColour, colours.trimColour, engine.EngineID,
            Math.Clamp((engine.EngineID + 1) / 2 + 1, 1, 5));
    }

    public static EngineLook GetLook(EngineInventoryItem engine) => GetLook(engine.data);

    public static EngineLook GetLook(CustomEngine engine) =>
        new(CustomEngineManager.GetColour(engine.Colour1), CustomEngineManager.GetColour(engine.Colour2),
            CustomEngineShapeNumber, CustomEngineRarity);

    /// <summary>
    /// The stats, traits and modes of an engine. Those of the team's own
    /// engine depend on its research, so they aren't in its balance data.
    /// </summary>
    public static EngineBalanceData GetEngineDataWithResearch(EngineBalanceData engine) =>
        engine.IsCustom ? Game.instance.customEngineManager.CopyWithCustomEngineStats(engine) : engine;

    /// <summary>
    /// An engine's reliability and fuel efficiency for its card, each with the highest value that it can reach.
    /// </summary>
    public static CardStatLine[]
        CreateCardFacts(int reliability, int maxReliability, int fuel, int maxFuelEfficiency) =>
    [
        new("spanner", Texts.Reliability, $"{reliability}/{maxReliability}%",
            RatingColours.GetLevelColour(reliability / 100f)),
        new("fuel", Texts.FuelEfficiency, $"{fuel}/{maxFuelEfficiency}%", RatingColours.GetLevelColour(fuel / 100f))
    ];

    /// <summary>
    /// All modes of an engine, and whether they are unlocked. They are ordered by slot. In each slot,
    /// the first mode is the one that the engine comes with, and the others can replace it.
    /// </summary>
    public static (EngineMode Mode, bool IsOpen)[] GetModesWithUnlockState(EngineBalanceData engine,
        EngineInventoryItem? owned) =>
    [
        .. GetEngineDataWithResearch(engine).EngineModes.SelectMany((slot, place) =>
            slot.Ids.Select((mode, modeIndex) => ((EngineMode)mode,
                modeIndex == 0 || owned?.IsEngineModeSlotUnlocked(place, modeIndex) == true))),
    ];

    /// <summary>All traits of an engine, and which of them the team still has to unlock.</summary>
    public static (string Icon, SKColor Colour, bool IsLocked)[] GetTraits(EngineBalanceData engine,
        EngineInventoryItem? owned) =>
    [
        .. GetEngineDataWithResearch(engine).Traits.Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>()
            .Select(trait =>
            {
                var state = engine.IsCustom
                    ? UIEngineTrait.LockedState.Fitted
                    : UIEngineTrait.GetState(trait, owned?.IsTraitUpgraded(trait) == true);
                return (trait.iconName, UIEngineTrait.GetColour(state),
                    owned != null && state == UIEngineTrait.LockedState.Locked);
            })
    ];

    /// <summary>The logo of an engine's maker; for the team's own engine, the team's logo.</summary>
    public static LogoLook GetMakerLogo(EngineBalanceData engine) => engine.IsCustom
        ? UICharacterPortraitBody.GetPlayersLogo()
        : new("hex", MakerEmblems[engine.Logo % MakerEmblems.Length], "", Theme.DarkerNavy,
            Theme.NeutralBackgroundColour, Theme.Bone);

    private static readonly string[] MakerEmblems = ["chev", "sun", "sun", "wave", "wave", "bolt", "bolt", "cog"];

    /// <summary>How many research tokens the player has, and how many he can have, such as "2/5".</summary>
    public static string ResearchTokensText =>
        $"{Game.instance.financeManager.instantResearchTokens}/{Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens}";

    /// <summary>
    /// Sets up the button that opens an engine's upgrades. Until the player's tier
    /// allows upgrades, the button is disabled and names the tier that he needs.
    /// </summary>
    public static void SetupUpgradeButton(Button button, EngineInventoryItem owned)
    {
        button.Interactable = CarPartInfo.AreEngineUpgradesUnlocked;
        var buttonText = !button.Interactable ? Texts.EngineOpensInTier
            : owned.CanBeDeveloped() ? Texts.LevelUp
            : Texts.DriverDetails;
        button.Label.SetLocalisedText(buttonText, CarPartInfo.EngineUpgradesUnlockTier + 1);
    }

    /// <param name="own">
    /// The data of an engine that the player's team has built itself; null for a bought engine, and
    /// until the player has an engine of his own. For his own engine, the card shows the modes that his two cars use.
    /// </param>
    /// <param name="modes">For a bought engine, the modes to show; null for all its modes.</param>
    public static void Show(this UIEngineInfoWidget card, EngineBalanceData engine, EngineInventoryItem? owned,
        CustomEngine? own = null, (EngineMode Mode, bool IsOpen)[]? modes = null)
    {
        var engineStats = GetEngineDataWithResearch(engine);
        // Take a mode of each car in turn, because the card has two
        // columns: the left one for car 1, the right one for car 2.
        if (own != null)
            modes =
            [
                .. CustomEngineRules.GetCarEngineModes(own.Data, 0)
                    .Zip(CustomEngineRules.GetCarEngineModes(own.Data, 1))
                    .SelectMany(static modePair => new[]
                        { ((EngineMode)modePair.First, true), ((EngineMode)modePair.Second, true) })
            ];
        card.Setup(owned == null ? Localisation.Localise(engine.Name) : GetName(owned),
            $"{(Nationality.Country)engine.NC}",
            owned?.performance ?? engineStats.TopSpeedBase, engineStats.TopSpeedMax, GetLook(engine),
            CreateCardFacts(owned?.reliability ?? engineStats.ReliabilityBase, engineStats.ReliabilityMax,
                owned?.fuelEfficiency ?? engineStats.FuelEfficiencyBase, engineStats.FuelEfficiencyMax),
            GetTraits(engine, owned), modes ?? GetModesWithUnlockState(engine, owned),
            owned is { isCustomEngine: false, isAtMaxLevel: true },
            GetMakerLogo(engine), engine.IsCustom ? Localisation.Format(Texts.EngineMark, own?.Mark ?? 1) : "");
        foreach (var (place, slot) in card.engineModeSlots.Index())
            slot.car.Text = own == null ? "" : $"{place % Team.CAR_COUNT + 1}";
    }

    public static string GetName(EngineInventoryItem engine) =>
        engine.isCustomEngine && Game.instance.userDataManager.customEngine is { } own
            ? own.Name
            : Localisation.Localise(engine.name);
}

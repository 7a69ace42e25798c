using Career;
using SkiaSharp;

/// <summary>What an engine looks like: the colours of its covers and details, the number of its shape, and its quality.</summary>
public readonly record struct EngineLook(SKColor First, SKColor Second, int Look, int Quality);

/// <summary>The look and the card of each engine. The team's own engine has the colours that the player has chosen.</summary>
public static class EngineLooks
{
    private const int OwnShape = 7, OwnQuality = 5;

    public static EngineLook Of(EngineBalanceData engine)
    {
        if (engine.IsCustom) return Of(Game.IsActive() ? Game.instance.userDataManager.customEngine ?? new() : new());
        var paint = UIEngineColoursAsset.instance.GetColorsForEngine(engine.EngineID) ?? new(Theme.Bone3, Theme.Bone);
        return new(paint.indicatorColour, paint.detailColour, engine.EngineID, Math.Clamp((engine.EngineID + 1) / 2 + 1, 1, 5));
    }

    public static EngineLook Of(EngineInventoryItem engine) => Of(engine.data);
    public static EngineLook Of(CustomEngine engine) => new(CustomEngineManager.GetColour(engine.Colour1), CustomEngineManager.GetColour(engine.Colour2), OwnShape, OwnQuality);

    /// <summary>
    /// The stats, traits and modes of an engine. Those of the team's own
    /// engine depend on its research, so they aren't in its balance data.
    /// </summary>
    public static EngineBalanceData FiguresOf(EngineBalanceData engine) => engine.IsCustom ? Game.instance.customEngineManager.AsCard(engine) : engine;

    /// <summary>An engine's reliability and fuel efficiency for its card, each with the highest value that it can reach.</summary>
    public static CardFact[] FactsOf(int reliability, int maxReliability, int fuel, int maxFuel) =>
        [new("spanner", Texts.Reliability, $"{reliability}/{maxReliability}%", LevelColours.Of(reliability / 100f)), new("fuel", Texts.FuelEfficiency, $"{fuel}/{maxFuel}%", LevelColours.Of(fuel / 100f))];

    /// <summary>
    /// All modes of an engine, and whether they are unlocked. Slot by slot: first
    /// the mode that the engine comes with, then those that can replace it.
    /// </summary>
    public static (EngineMode Mode, bool IsOpen)[] ModesOf(EngineBalanceData engine, EngineInventoryItem? owned) =>
    [
        .. FiguresOf(engine).EngineModes.SelectMany((slot, place) => slot.Ids.Select((mode, choice) => ((EngineMode)mode, choice == 0 || owned?.IsEngineModeSlotUnlocked(place, choice) == true))),
    ];

    /// <summary>All traits of an engine, and which of them the team still has to unlock.</summary>
    public static (string Icon, SKColor Colour, bool IsLocked)[] TraitsOf(EngineBalanceData engine, EngineInventoryItem? owned) =>
        [.. FiguresOf(engine).Traits.Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>().Select(trait =>
        {
            var state = engine.IsCustom ? UIEngineTrait.LockedState.Fitted : UIEngineTrait.StateOf(trait, owned?.IsTraitUpgraded(trait) == true);
            return (trait.iconName, UIEngineTrait.ColourOf(state), owned != null && state == UIEngineTrait.LockedState.Locked);
        })];

    /// <summary>The logo of an engine's maker; for the team's own engine, the team's logo.</summary>
    public static LogoLook MakerOf(EngineBalanceData engine) => engine.IsCustom ? UICharacterPortraitBody.PlayersLogo()
        : new("hex", Makers[engine.Logo % Makers.Length], "", Theme.Dark1, Theme.Dark4, Theme.Bone);

    private static readonly string[] Makers = ["chev", "sun", "sun", "wave", "wave", "bolt", "bolt", "cog"];

    /// <summary>How many research tokens the player has, and how many he can have, such as "2/5".</summary>
    public static string ResearchTokens => $"{Game.instance.financeManager.instantResearchTokens}/{Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens}";

    /// <summary>
    /// Sets up the button to an engine's upgrades. Until the player's tier allows them, it is disabled and names the tier that does.
    /// </summary>
    public static void ShowDevelopment(Button button, EngineInventoryItem owned)
    {
        button.Interactable = Workshop.DevelopsEngines;
        button.Label.SetLocalisedText(!button.Interactable ? Texts.EngineOpensInTier : owned.DevelopsOn() ? Texts.LevelUp : Texts.DriverDetails, Workshop.EnginesOpenAt + 1);
    }

    /// <param name="own">Null unless this is the card of the team's own engine, which only shows the modes that the two cars use, side by side.</param>
    /// <param name="modes">The modes that the engine raced with; null to show all that it has.</param>
    public static void Show(this UIEngineInfoWidget card, EngineBalanceData engine, EngineInventoryItem? owned, CustomEngine? own = null, (EngineMode Mode, bool IsOpen)[]? modes = null)
    {
        var figures = FiguresOf(engine);
        if (own != null) modes = [.. CustomEngineRules.ModesOf(own.Data, 0).Zip(CustomEngineRules.ModesOf(own.Data, 1)).SelectMany(static both => new[] { ((EngineMode)both.First, true), ((EngineMode)both.Second, true) })];
        card.Setup(owned == null ? Localisation.Localise(engine.Name) : NameOf(owned), $"{(Nationality.Country)engine.NC}", owned?.performance ?? figures.TopSpeedBase, figures.TopSpeedMax, Of(engine),
            FactsOf(owned?.reliability ?? figures.ReliabilityBase, figures.ReliabilityMax, owned?.fuelEfficiency ?? figures.FuelEfficiencyBase, figures.FuelEfficiencyMax),
            TraitsOf(engine, owned), modes ?? ModesOf(engine, owned), owned is { isCustomEngine: false, isAtMaxLevel: true }, MakerOf(engine), engine.IsCustom ? Localisation.Format(Texts.EngineMark, own?.Mark ?? 1) : "");
        foreach (var (place, slot) in card.modes.Index()) slot.car.Text = own == null ? "" : $"{place % Team.CAR_COUNT + 1}";
    }

    public static string NameOf(EngineInventoryItem engine) =>
        engine.isCustomEngine && Game.instance.userDataManager.customEngine is { } own ? own.Name : Localisation.Localise(engine.name);
}

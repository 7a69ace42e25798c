using Career;
using SkiaSharp;

/// <summary>The colours of an engine's covers and lines, which of its shapes it has, and how good it is.</summary>
public readonly record struct EngineLook(SKColor First, SKColor Second, int Look, int Quality);

/// <summary>How each engine looks; the team's own one wears what the player has chosen.</summary>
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

    /// <summary>What it can do and what it brings along; the own engine's record knows nothing of that.</summary>
    public static EngineBalanceData FiguresOf(EngineBalanceData engine) => engine.IsCustom ? Game.instance.customEngineManager.AsCard(engine) : engine;

    /// <summary>Beside its speed, each with the most that it can become.</summary>
    public static CardFact[] FactsOf(int reliability, int mostReliability, int fuel, int mostFuel) =>
        [new("spanner", Texts.Reliability, $"{reliability}/{mostReliability}%", LevelColours.Of(reliability / 100f)), new("fuel", Texts.FuelEfficiency, $"{fuel}/{mostFuel}%", LevelColours.Of(fuel / 100f))];

    /// <summary>All its modes and whether they can be used: each that it comes with, and after it what can take its place.</summary>
    public static (EngineMode Mode, bool IsOpen)[] ModesOf(EngineBalanceData engine, EngineInventoryItem? owned) =>
    [
        .. FiguresOf(engine).EngineModes.SelectMany((slot, place) => slot.Ids.Select((mode, choice) => ((EngineMode)mode, choice == 0 || owned?.IsEngineModeSlotUnlocked(place, choice) == true))),
    ];

    /// <summary>All its traits, and which of them the team still has to unlock.</summary>
    public static (string Icon, SKColor Colour, bool IsLocked)[] TraitsOf(EngineBalanceData engine, EngineInventoryItem? owned) =>
        [.. FiguresOf(engine).Traits.Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>().Select(trait =>
        {
            var state = engine.IsCustom ? UIEngineTrait.LockedState.Fitted : UIEngineTrait.StateOf(trait, owned?.IsTraitUpgraded(trait) == true);
            return (trait.iconName, UIEngineTrait.ColourOf(state), owned != null && state == UIEngineTrait.LockedState.Locked);
        })];

    /// <summary>The sign of its maker; what a team has built itself wears its own badge.</summary>
    public static LogoLook MakerOf(EngineBalanceData engine) => engine.IsCustom ? UICharacterPortraitBody.PlayersLogo()
        : new("hex", Makers[engine.Logo % Makers.Length], "", Theme.Ink1, Theme.Ink4, Theme.Bone);

    private static readonly string[] Makers = ["chev", "sun", "sun", "wave", "wave", "bolt", "bolt", "cog"];

    /// <summary>Those that are held, of as many as can be.</summary>
    public static string ResearchTokens => $"{Game.instance.financeManager.instantResearchTokens}/{Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens}";

    /// <summary>Engines are developed from some tier on; until then the button says from which.</summary>
    public static void ShowDevelopment(Button button, EngineInventoryItem owned)
    {
        button.Interactable = Workshop.DevelopsEngines;
        button.Label.Say(!button.Interactable ? Texts.EngineOpensInTier : owned.DevelopsOn() ? Texts.LevelUp : Texts.DriverDetails, Workshop.EnginesOpenAt + 1);
    }

    /// <param name="own">Its card tells which modes each car runs, side by side, not what else has been found.</param>
    /// <param name="modes">Those that it raced with; otherwise all that it has.</param>
    public static void Show(this UIEngineInfoWidget card, EngineBalanceData engine, EngineInventoryItem? owned, CustomEngine? own = null, (EngineMode Mode, bool IsOpen)[]? modes = null)
    {
        var figures = FiguresOf(engine);
        if (own != null) modes = [.. CustomEngineRules.ModesOf(own.Data, 0).Zip(CustomEngineRules.ModesOf(own.Data, 1)).SelectMany(static both => new[] { ((EngineMode)both.First, true), ((EngineMode)both.Second, true) })];
        card.Setup(owned == null ? Localisation.Localise(engine.Name) : NameOf(owned), $"{(Nationality.Country)engine.NC}", owned?.performance ?? figures.TopSpeedBase, figures.TopSpeedMax, Of(engine),
            FactsOf(owned?.reliability ?? figures.ReliabilityBase, figures.ReliabilityMax, owned?.fuelEfficiency ?? figures.FuelEfficiencyBase, figures.FuelEfficiencyMax),
            TraitsOf(engine, owned), modes ?? ModesOf(engine, owned), owned is { isCustomEngine: false, isAtMaxLevel: true }, MakerOf(engine), engine.IsCustom ? Localisation.With(Texts.EngineMark, own?.Mark ?? 1) : "");
        foreach (var (place, slot) in card.modes.Index()) slot.car.Text = own == null ? "" : $"{place % Team.CAR_COUNT + 1}";
    }

    public static string NameOf(EngineInventoryItem engine) =>
        engine.isCustomEngine && Game.instance.userDataManager.customEngine is { } own ? own.Name : Localisation.Localise(engine.name);
}

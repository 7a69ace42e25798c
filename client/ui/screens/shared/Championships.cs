using Career;

/// <summary>
/// Everything that can be said about a championship. Whoever shows one places the parts he wants and hangs them in here.
/// </summary>
public class UIChampionship : Component
{
    private const float refreshRateT7TimerSec = 1;

    public Label championshipName, championshipDescription, numberOfRaces, carCategory, difficulty, pointsDistribution, promotionBonus, promotionBonusTokens, raceFee,
        raceFeeTokens, firstPlaceReward, refueling, safetyCar, qualifying, tyreCompounds, pointsLabel, currentPoints, targetPoints, requiredPoints, promotionLabel,
        rotationTimeLabel, classLetter, pointsDistributionDescription;
    public Label[] requiredPointsNumberOnly = [];
    public ClassBadge classBackground;
    public MachinePicture championshipLogo;
    public Icon carCategoryImage;
    public Icon[] classMedal = [];
    public UIEndGameWidget endGameWidget;
    public Node promotionBonusTokensObject, raceFeeTokensObject, rotationContainer, newObject, inProgressObject, completedObject, randomQualifyingState;
    public Node[] careerProgressionObject = [], endGameObjects = [];
    public Bar pointsSlider, points2Slider;
    public Animator unlockedAnimator;
    private float mT7TimerSec;

    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    public void Setup(ChampionshipData? championship)
    {
        if (championship == null) return;
        var game = Game.instance;
        championshipName?.Say(championship.Name);
        championshipDescription?.Say(championship.Description);
        numberOfRaces?.Say(Texts.Races, championship.Races.Count);
        if (classBackground != null) classBackground.Class = (int)championship.Class;
        GameUtility.SetOptionalText(classLetter, ChampionshipLooks.Letter(championship.Class));
        foreach (var medal in classMedal) medal.Color = Medals.Colour(championship.Class);
        if (championshipLogo != null)
        {
            var colour = Theme.Classes[(int)championship.Class];
            (championshipLogo.Kind, championshipLogo.Glow, championshipLogo.Covers) = (Machine.Trophy, colour.Alpha(.6f), Theme.Mix(colour, SkiaSharp.SKColors.White, .3f));
        }
        carCategory?.Say(ChampionshipLooks.GetCarTypeLocID(championship));
        if (carCategoryImage != null) carCategoryImage.Name = ChampionshipLooks.Filter(championship) is { vehiclesIDs.Length: > 0 } ? "car" : "garage";
        difficulty?.Say(ChampionshipLooks.Difficulty(championship.Difficulty));
        GameUtility.SetOptionalText(promotionBonus, ChampionshipLooks.Money(championship.PromotionBonus, true));
        GameUtility.SetActive(promotionBonusTokensObject, championship.PromotionBonusTokens >= 1);
        GameUtility.SetOptionalTextIntValueWithSign(promotionBonusTokens, championship.PromotionBonusTokens, UIConstants.TOKEN_ICON);
        if (game.seriesManager.GetPointsDistribution(championship.PointsDist) is { } points)
        {
            pointsDistribution?.Say(Texts.PointsForPlaces, points.Points.Count(value => value > 0));
            GameUtility.SetOptionalText(pointsDistributionDescription, string.Join("-", points.Points.Where(value => value > 0)));
        }
        GameUtility.SetOptionalText(raceFee, ChampionshipLooks.Money(championship.RaceEntryFee));
        GameUtility.SetActive(raceFeeTokensObject, championship.RaceEntryFeeTokens >= 1);
        GameUtility.SetOptionalTextIntValue(raceFeeTokens, championship.RaceEntryFeeTokens, UIConstants.TOKEN_ICON);
        GameUtility.SetOptionalText(firstPlaceReward, ChampionshipLooks.Money(ChampionshipLooks.FirstPrize(championship), true));

        var endGame = game.playerRank.IsInEndGame();
        GameUtility.SetActive(careerProgressionObject, !endGame);
        GameUtility.SetActive(endGameObjects, endGame);
        if (endGame) endGameWidget?.SetupCurrentRank();
        else ShowProgress(championship);
        UpdateTier7RefreshTimer();
        if (game.titleDataManager.GetRules(championship.Ruleset) is { } rules) ShowRules(rules);
    }

    private void ShowProgress(ChampionshipData championship)
    {
        var points = Place.GetTotalChampionshipPoints(championship);
        var (fresh, done) = (points == 0 && !Place.IsCurrentChampionship(championship.ID), points >= championship.PointsForPromotion);
        GameUtility.SetActive(newObject, fresh);
        GameUtility.SetActive(inProgressObject, !fresh && !done);
        GameUtility.SetActive(completedObject, !fresh && done);
        SetupPoints(points, championship);
    }

    /// <summary>How far the player is from promotion.</summary>
    public void SetupPoints(int points, ChampionshipData championship)
    {
        var target = championship.PointsForPromotion;
        if (pointsLabel != null) pointsLabel.Text = $"{points:N0}<size=80%><color=#BFBAC6> / {target:N0} {Localisation.Localise(Texts.PointsShort)}</color></size>";
        GameUtility.SetOptionalTextIntValue(currentPoints, points);
        GameUtility.SetOptionalTextIntValue(targetPoints, target);
        requiredPoints?.Say(Texts.PointsToPromotion, Math.Max(0, target - points));
        GameUtility.SetOptionalTextIntValue(requiredPointsNumberOnly, Math.Max(0, target - points));
        foreach (var slider in new[] { pointsSlider, points2Slider })
            if (slider != null) slider.Value = target <= 0 ? 1 : Math.Min(1, points / (float)target);
        // The trial ends when its races are over.
        if (championship.IsTutorialChampionship() && pointsLabel != null) pointsLabel.Text = "";
        if (championship.Class == 0) promotionLabel?.Say(Texts.PromotionNextTier);
        else promotionLabel?.Say(Texts.PromotionToClass, 0, ChampionshipLooks.Letter(championship.Class - 1));
    }

    private void ShowRules(ChampionshipRulesetData rules)
    {
        refueling?.Say(rules.refueling ? Texts.Refuelling : Texts.NoRefuelling);
        safetyCar?.Say((RuleType)rules.safetyCar switch
        {
            RuleType.SafetyCar_Virtual => Texts.VirtualSafetyCar, RuleType.SafetyCar_Real => Texts.SafetyCar, RuleType.SafetyCar_RealAndVirtual => Texts.BothSafetyCars,
            _ => Texts.NoSafetyCar,
        });
        GameUtility.SetActive(randomQualifyingState, (RuleType)rules.qualifying == RuleType.Qualifying_Random);
        qualifying?.Say((RuleType)rules.qualifying switch
        {
            RuleType.Qualifying_Random => Texts.Random, RuleType.Qualifying_Reverse => Texts.ReverseQualifying, _ => Texts.StandardQualifying,
        });
        tyreCompounds?.Say(Texts.TyreChoice, rules.DryCompounds());
    }

    /// <summary>The top tier races a new calendar every day.</summary>
    public void UpdateTier7RefreshTimer()
    {
        if (rotationContainer == null) return;
        var left = Game.IsActive() && Game.instance.playerRank.IsInEndGame() ? Game.instance.titleDataManager.GetNextTier7RefreshTimeSpan() : TimeSpan.MinValue;
        rotationContainer.SetActive(left != TimeSpan.MinValue);
        if (left != TimeSpan.MinValue) GameUtility.FormatTimeSpan(left, rotationTimeLabel);
    }

    public void PlayRevealAnimation() => unlockedAnimator?.Play("SeriesItemReveal");

    protected override void OnFrame()
    {
        mT7TimerSec += Clock.Delta;
        if (mT7TimerSec < refreshRateT7TimerSec) return;
        mT7TimerSec = 0;
        UpdateTier7RefreshTimer();
    }
}

/// <summary>The words and figures of championships that several pages need.</summary>
public static class ChampionshipLooks
{
    private static readonly string[] Difficulties = [Texts.DifficultyVeryEasy, Texts.DifficultyEasy, Texts.DifficultyMedium, Texts.DifficultyHard, Texts.DifficultyVeryHard];

    public static string Letter(ChampionshipData.ChampionshipClass place) => ChampionshipData.ChampionshipClassLetter[Math.Clamp((int)place, 0, 9)];
    public static string Difficulty(GameEnums.Difficulty difficulty) => Difficulties[Math.Clamp((int)difficulty, 0, 4)];

    /// <summary>What may be driven there.</summary>
    public static string GetCarTypeLocID(ChampionshipData championship) => Filter(championship)?.cvnID ?? "";
    public static VehicleFilter? Filter(ChampionshipData championship) =>
        Game.instance.titleDataManager.career.Vehicles.championshipFilters.Find(filter => filter.name == championship.CarType);

    /// <summary>Amounts that one decides by are written out.</summary>
    public static string Money(long thousands, bool won = false) => $"{UIConstants.CASH_ICON} {(won && thousands >= 0 ? "+" : "")}{thousands * 1000:N0}";

    public static int FirstPrize(ChampionshipData championship) => Game.instance.seriesManager.GetPerRacePayments(championship) is [var first, ..] ? first : 0;

    /// <summary>What the winner of the next race of that kind gets; a tournament pays for its whole board instead.</summary>
    public static string FirstPrize(GameModes mode) => mode switch
    {
        GameModes.Championship when Game.instance.player.playerChampionshipData.currentChampionship is { } championship => Money(FirstPrize(championship), true),
        GameModes.Exhibition => ExhibitionRaceScreen.FirstPrize(),
        GameModes.Event => Money(Game.instance.eventManager.GetPayments().FirstOrDefault(), true),
        _ => "",
    };

    /// <summary>"2 drivers · 1 strategy"; empty when there is nothing new.</summary>
    public static string Unlocks(int drivers, int strategies)
    {
        var parts = new List<string>(2);
        if (drivers > 0) parts.Add(Localisation.With(drivers == 1 ? Texts.OneDriverUnlocked : Texts.DriversUnlocked, drivers));
        if (strategies > 0) parts.Add(Localisation.With(strategies == 1 ? Texts.OneStrategyUnlocked : Texts.StrategiesUnlocked, strategies));
        return string.Join(" · ", parts);
    }
}

/// <summary>Where the player stands in a championship, in one line: class, name, cars, and the way to promotion.</summary>
public class ChampionshipStanding : UIElement
{
    public UIChampionship championship;
    public UISeries series;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 64;
        series = ui.Node.Add<UISeries>();
        championship = ui.Node.Add<UIChampionship>();
        ui.Put("Class", out championship.classBackground).At(0, 8, 64, 48);
        ui.Heading(out championship.championshipName).At(74, 8, 240, 26);
        ui.Row(kind =>
        {
            kind.Words(out series.seriesName);
            kind.Words("·", Ink.Faint);
            kind.Words(out championship.carCategory).Grow();
        }, 6).At(74, 33, 240, 23);
        ui.Box(progress =>
        {
            progress.Row(row =>
            {
                row.Words(out championship.promotionLabel).Grow();
                row.Name(out championship.pointsLabel);
            }).Along(24, 12);
            progress.Bar(out championship.pointsSlider, 8).Along(8, 44);
        }).At(326, 0, 420, 64).As(out var career);
        ui.Box(rank =>
        {
            rank.Add(out championship.endGameWidget).Fill(0, 0, 110, 0);
            rank.Row(row =>
            {
                row.Icon("clock", 16, Ink.Soft);
                row.Name(out championship.rotationTimeLabel);
            }, 6, Align.End).Right(0, 13, 100, 22).As(out championship.rotationContainer);
        }).At(326, 8, 460, 48).As(out var ranked);
        (championship.careerProgressionObject, championship.endGameObjects) = ([career], [ranked]);
    }

    public void Setup(ChampionshipData? data) => championship.Setup(data);
}

/// <summary>A series of championships, called a tier on screen: its number, its trophy, and what it opens.</summary>
public class UISeries : Component
{
    public Label seriesName, seriesDescription, seriesNumber, numberOfClasses, driversUnlocked, strategiesUnlocked;
    public MachinePicture trophy, seriesLogo;
    public FieldLook gradient;
    public Node[] otherUnlocks = [];
    public Label[] otherUnlocksText = [];
    public Node[] lockedObjects = [], completedTurnOnObjects = [], completedTurnOffObjects = [];

    public void Setup(SeriesData? series)
    {
        if (series == null) return;
        var current = Game.instance.player.playerChampionshipData.currentSeriesID;
        seriesName?.Say(Texts.Tier, series.ID + 1);
        numberOfClasses?.Say((int)series.LowestClass == 0 ? Texts.OneClass : Texts.ClassCount, (int)series.LowestClass + 1);
        GameUtility.SetOptionalText(seriesNumber, $"{series.ID + 1:00}");
        var colour = Theme.Series[Math.Clamp(series.ID, 0, Theme.Series.Length - 1)];
        foreach (var picture in new[] { trophy, seriesLogo })
        {
            if (picture == null) continue;
            (picture.Kind, picture.Top, picture.Foot) = (Machine.Trophy, Theme.Mix(Theme.Ink1, colour, .3f), Theme.Mix(Theme.Ink1, colour, .75f));
            (picture.Glow, picture.Covers) = (colour.Alpha(.5f), Theme.Mix(colour, SkiaSharp.SKColors.White, .45f));
        }
        if (gradient != null) gradient.Color = colour;
        seriesDescription?.Say(series.Description);

        var locked = current < series.ID;
        GameUtility.SetActive(lockedObjects, locked);
        GameUtility.SetActive(completedTurnOnObjects, !locked && series.ID < current);
        GameUtility.SetActive(completedTurnOffObjects, !locked && series.ID >= current);
        if (!locked) return;
        var awards = Game.instance.seriesManager.GetSeriesAwards(series.ID);
        GameUtility.SetOptionalTextIntValue(driversUnlocked, awards?.NumDrivers ?? 0);
        GameUtility.SetOptionalTextIntValue(strategiesUnlocked, awards?.NumStrategies ?? 0);
        for (var i = 0; i < otherUnlocks.Length; i++)
        {
            otherUnlocks[i].SetActive(i < series.AdditionalUnlockStrings.Length);
            if (i < series.AdditionalUnlockStrings.Length && i < otherUnlocksText.Length) otherUnlocksText[i].Say(series.AdditionalUnlockStrings[i]);
        }
    }
}

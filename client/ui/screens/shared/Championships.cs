/*
 * Fills the controls of championship pages from game data. UIChampionship and UISeries are
 * components whose Setup methods write into the controls that a page has assigned, and the null
 * checks let a page leave out most of them. UIChampionship.Setup picks one of two kinds of
 * progress, points towards promotion or, in the top tier, points towards the next rank, and both
 * end in ShowPoints. ChampionshipTexts turns championship data into texts without keeping any
 * state of its own. ChampionshipStanding only builds the controls for one line; its texts appear
 * once Setup is called on both its championship and its series.
 */
using Career;

/// <summary>
/// Shows everything about a championship. A page lays out only
/// the controls that it wants, and assigns them to these fields.
/// </summary>
public class UIChampionship : Component
{
    private const float refreshRateT7TimerSec = 1;

    public Label championshipName,
        numberOfRaces,
        carCategory,
        difficulty,
        pointsDistribution,
        pointsDistributionDescription,
        promotionBonus,
        raceFee,
        firstPlaceReward,
        refueling,
        safetyCar,
        qualifying,
        tyreCompounds,
        pointsLabel,
        requiredPoints,
        promotionLabel,
        rotationTimeLabel;
    public ChampionshipClassBadge classBackground;
    public Image championshipLogo;
    public UIEndGameWidget endGameWidget;
    public Node rotationContainer;
    /// <summary>
    /// Setup shows at most one of these groups: the first below the top tier, the second within it.
    /// In the tutorial's championship below the top tier, both are hidden. They start out empty, so
    /// that a page without such panels needs to assign nothing.
    /// </summary>
    public Node[] careerProgressionObject = [], rankProgressNodes = [];
    public ValueBar pointsSlider;
    public Animator unlockedAnimator;
    /// <summary>
    /// Seconds that have passed since OnFrame last updated the countdown.
    /// </summary>
    private float mT7TimerSec;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    /// <summary>
    /// Does nothing for null, so the controls then keep whatever they showed before.
    /// </summary>
    public void Setup(ChampionshipData? championship)
    {
        if (championship == null) return;
        var game = Game.instance;
        championshipName?.SetLocalisedText(championship.Name);
        if (championshipLogo != null) championshipLogo.Sprite = championship.GetLogoSprite();
        numberOfRaces?.SetLocalisedText(Texts.Races, championship.Races.Count);
        if (classBackground != null) classBackground.Class = (int)championship.Class;
        carCategory?.SetLocalisedText(ChampionshipTexts.GetCarTypeLocID(championship));
        difficulty?.SetLocalisedText(ChampionshipTexts.Difficulty(championship.Difficulty));
        GameUtility.SetOptionalText(promotionBonus,
            ChampionshipTexts.Amount(championship.PromotionBonus, championship.PromotionBonusTokens, true));
        // If the points distribution isn't found, both labels keep their earlier text.
        if (game.seriesManager.GetPointsDistribution(championship.PointsDist) is { } points)
        {
            pointsDistribution?.SetLocalisedText(points.Name, points.Points.Count);
            pointsDistributionDescription?.SetLocalisedText(points.Description, points.GetPoints(1));
        }
        GameUtility.SetOptionalText(raceFee,
            ChampionshipTexts.Amount(championship.RaceEntryFee, championship.RaceEntryFeeTokens));
        GameUtility.SetOptionalText(firstPlaceReward,
            GameUtility.Cash(ChampionshipTexts.GetRaceWinnerPrize(championship), true));

        // Decides both which panels are visible and which method below fills the progress
        // controls. ShowRank and SetupPoints write to the same labels and slider, so only one of
        // them may run.
        var isInTopTier = game.playerRank.IsInEndGame();
        // Hides the progress towards promotion in the tutorial's championship,
        // because that ends after its races, not at a number of points.
        GameUtility.SetActive(careerProgressionObject, !isInTopTier && !championship.IsTutorialChampionship());
        GameUtility.SetActive(rankProgressNodes, isInTopTier);
        if (isInTopTier)
            ShowRank(game.playerRank);
        else
            SetupPoints(ChampionshipProgress.GetTotalChampionshipPoints(championship), championship);
        // Updates the countdown at once; otherwise it could be out of date until OnFrame's next
        // turn, up to a second later.
        UpdateTier7RefreshTimer();
        if (game.titleDataManager.GetRules(championship.Ruleset) is { } rules)
            ChampionshipTexts.ShowRules(rules, refueling, safetyCar, qualifying, tyreCompounds);
    }

    /// <summary>Shows how many points the player has, and how many he needs for promotion.</summary>
    public void SetupPoints(int points, ChampionshipData championship)
    {
        // With a target of 500 and 420 points, the label shows 420 / 500, 80 points are still
        // required, and the slider stands at .84. With 600 points, the required number stops at 0
        // and the slider at 1.
        var target = championship.PointsForPromotion;
        ShowPoints(points, $"/ {target:N0} ");
        requiredPoints?.SetLocalisedText(Texts.PointsToPromotion, Math.Max(0, target - points));
        // A target of 0 or less counts as reached, which also avoids a division by zero. The cast
        // to float matters, because dividing whole numbers would give 0 until the target is
        // reached.
        if (pointsSlider != null) pointsSlider.Value = target <= 0 ? 1 : Math.Min(1, points / (float)target);
        // Shows no points in the tutorial's championship, because it ends after its races, whatever the points.
        if (championship.IsTutorialChampionship() && pointsLabel != null) pointsLabel.Text = "";
        // Classes count down towards 0, the highest. From class 3, promotion leads to class 2, but
        // above class 0 there is only the next tier.
        if (championship.Class == 0)
            promotionLabel?.SetLocalisedText(Texts.PromotionNextTier);
        else
            promotionLabel?.Text = Localisation.Format(Texts.PromotionToClass,
                ChampionshipTexts.GetClassLetter(championship.Class - 1));
    }

    /// <summary>
    /// Shows the points for the next rank instead of those for
    /// promotion, because no player is promoted from the top tier.
    /// </summary>
    private void ShowRank(PlayerRank player)
    {
        endGameWidget?.SetupCurrentRank();
        // Without a current rank, the points, slider and labels below stay as they were.
        if (player.GetCurrentEndGameRank() is not { } rank) return;
        var next = player.GetNextEndGameRank();
        // At the last rank there is no next one, so the points stand without a target, and the
        // line on the points still required is hidden below.
        ShowPoints(player.endGameRankPoints, next == null ? "" : $"/ {next.Start():N0} ");
        if (pointsSlider != null) pointsSlider.Value = player.ProgressToNextRank;
        if (promotionLabel != null) promotionLabel.Text = PlayerRankFormatter.Name(rank);
        requiredPoints?.SetActive(next != null);
        if (player.PointsToNextRank is { } pointsLeft)
            requiredPoints?.SetLocalisedText(Texts.PointsToPromotion, pointsLeft);
    }

    /// <summary>
    /// The target must bring its own slash and a space at its end, because the unit follows it
    /// directly. An empty target leaves just the points and the unit.
    /// </summary>
    private void ShowPoints(int points, string target)
    {
        if (pointsLabel != null)
            pointsLabel.Text =
                $"{points:N0}<size=80%><color=#BFBAC6> {target}{Localisation.Localise(Texts.PointsShort)}</color></size>";
    }

    /// <summary>Shows the time until the top tier gets its next race calendar, which changes every day.</summary>
    public void UpdateTier7RefreshTimer()
    {
        if (rotationContainer == null) return;
        // TimeSpan.MinValue stands for "no countdown". Game.IsActive comes first, so that the
        // player's rank is only read while a game is active.
        var left = Game.IsActive() && Game.instance.playerRank.IsInEndGame()
            ? Game.instance.titleDataManager.GetNextTier7RefreshTimeSpan()
            : TimeSpan.MinValue;
        // Hides the whole container, with whatever the page put around the time, instead of
        // showing a meaningless time.
        rotationContainer.SetActive(left != TimeSpan.MinValue);
        if (left != TimeSpan.MinValue) GameUtility.FormatTimeSpan(left, rotationTimeLabel);
    }

    public void PlayRevealAnimation() => unlockedAnimator?.Play("SeriesItemReveal");

    protected override void OnFrame()
    {
        mT7TimerSec += Clock.Delta;
        if (mT7TimerSec < refreshRateT7TimerSec) return;
        // Drops the part of the frame beyond the full second. This doesn't make the countdown
        // drift, because each update asks for the time left anew.
        mT7TimerSec = 0;
        UpdateTier7RefreshTimer();
    }
}

public sealed partial class UIBuilder
{
    /// <summary>Adds a championship's logo, centred and in its own proportions.</summary>
    public PlacedElement ChampionshipLogo(out Image logo)
    {
        // Sets neither place nor size; the caller does so on the returned element, as
        // ChampionshipStanding does with 60 by 60.
        var placedLogo = Put("ChampionshipLogo", out logo);
        logo.KeepsProportions = true;
        logo.CatchesTouches = false;
        return placedLogo;
    }
}

/// <summary>Texts and numbers about championships that several pages use.</summary>
public static class ChampionshipTexts
{
    /// <summary>
    /// Indexed by the number of GameEnums.Difficulty, so the order here must follow that enum.
    /// </summary>
    private static readonly string[] DifficultyTexts =
    [
        Texts.DifficultyVeryEasy, Texts.DifficultyEasy, Texts.DifficultyMedium, Texts.DifficultyHard,
        Texts.DifficultyVeryHard
    ];

    /// <summary>
    /// Clamps to the ten places from 0 to 9, so a class of 12 gets the same letter as class 9
    /// instead of throwing an exception.
    /// </summary>
    public static string GetClassLetter(ChampionshipData.ChampionshipClass place) =>
        ChampionshipData.ChampionshipClassLetter[Math.Clamp((int)place, 0, 9)];

    public static string Difficulty(GameEnums.Difficulty difficulty) =>
        DifficultyTexts[Math.Clamp((int)difficulty, 0, 4)];

    /// <summary>The text key for the kind of car that a championship allows; empty if it isn't known.</summary>
    public static string GetCarTypeLocID(ChampionshipData championship) => Filter(championship)?.cvnID ?? "";

    /// <summary>
    /// Returns the first filter whose name equals the championship's car type, or null if none
    /// does.
    /// </summary>
    public static VehicleFilter? Filter(ChampionshipData championship) =>
        Game.instance.titleDataManager.careerBalancingTables.Vehicles.championshipFilters.Find(filter =>
            filter.name == championship.CarType);

    /// <summary>Returns an amount of money and, if there are any, tokens as one text.</summary>
    public static string Amount(long moneyInThousands, int tokens, bool isGain = false)
    {
        // Passes isGain on to the money as well, so that both halves of the text are marked as a
        // gain in the same way. With 5 tokens, a gain ends in the token icon and +5, a fee in the
        // icon and 5; with 0 tokens, only the money remains.
        var money = GameUtility.Cash(moneyInThousands, isGain);
        var sign = isGain ? "+" : "";
        return tokens < 1 ? money : $"{money}  {UIConstants.TOKEN_ICON} {sign}{tokens:N0}";
    }

    /// <summary>
    /// The first payment in the list is the winner's. An empty list gives 0.
    /// </summary>
    public static int GetRaceWinnerPrize(ChampionshipData championship) =>
        Game.instance.seriesManager.GetPerRacePayments(championship) is [var first, ..] ? first : 0;

    /// <summary>
    /// The prize for winning the next race of this game mode, as text. Empty
    /// for a tournament, which has prizes for its leaderboard instead.
    /// </summary>
    public static string GetRaceWinnerPrize(GameModes mode) => mode switch
    {
        GameModes.Championship when Game.instance.player.playerChampionshipData.currentChampionship is { } championship
            => GameUtility.Cash(GetRaceWinnerPrize(championship), true),
        GameModes.Exhibition => ExhibitionRaceScreen.GetFirstPrizeText(),
        GameModes.Event => GameUtility.Cash(Game.instance.eventManager.GetPrizeMoney().FirstOrDefault(), true),
        _ => "",
    };

    /// <summary>
    /// Each label is optional. The rules hold plain numbers, which are cast to RuleType here; a
    /// number without a case of its own is shown as no safety car or as standard qualifying.
    /// </summary>
    public static void ShowRules(ChampionshipRulesetData rules, Label? refuelling, Label? safetyCar, Label? qualifying,
        Label? tyres)
    {
        refuelling?.SetLocalisedText(rules.refueling ? Texts.Refuelling : Texts.NoRefuelling);
        safetyCar?.SetLocalisedText((RuleType)rules.safetyCar switch
        {
            RuleType.SafetyCar_Virtual => Texts.VirtualSafetyCar,
            RuleType.SafetyCar_Real => Texts.SafetyCar,
            RuleType.SafetyCar_RealAndVirtual => Texts.BothSafetyCars,
            _ => Texts.NoSafetyCar,
        });
        qualifying?.SetLocalisedText((RuleType)rules.qualifying switch
        {
            RuleType.Qualifying_Random => Texts.Random,
            RuleType.Qualifying_Reverse => Texts.ReverseQualifying,
            _ => Texts.StandardQualifying,
        });
        tyres?.SetLocalisedText(Texts.TyreChoice, rules.GetDryCompoundCount());
    }

    /// <summary>
    /// A text on how many drivers and strategies are unlocked,
    /// such as "2 drivers · 1 strategy"; empty if there are none.
    /// </summary>
    public static string Unlocks(int drivers, int strategies)
    {
        var parts = new List<string>(2);
        // Leaves out a kind with a count of 0, so the separator only appears between two texts: 0
        // drivers and 3 strategies give the strategies alone.
        if (drivers > 0)
            parts.Add(Localisation.Format(drivers == 1 ? Texts.OneDriverUnlocked : Texts.DriversUnlocked, drivers));
        if (strategies > 0)
            parts.Add(Localisation.Format(strategies == 1 ? Texts.OneStrategyUnlocked : Texts.StrategiesUnlocked,
                strategies));
        return string.Join(" · ", parts);
    }
}

/// <summary>
/// Shows the player's championship in one line: its class, name and type of car, and his progress towards promotion.
/// </summary>
public class ChampionshipStanding : UIElement
{
    public UIChampionship championship;
    public UISeries series;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 64;
        // Both components must exist before the controls are laid out, because the calls below
        // store the controls in their fields.
        series = ui.Node.Add<UISeries>();
        championship = ui.Node.Add<UIChampionship>();
        ui.ChampionshipLogo(out championship.championshipLogo).At(0, 2, 60, 60);
        ui.Row(name =>
        {
            name.Put("Class", out championship.classBackground).Size(30, 20);
            name.Heading(out championship.championshipName).Grow();
        }).At(74, 8, 240, 26);
        // This row mixes both components: the series fills the tier's name, the championship the
        // type of car.
        ui.Row(kind =>
        {
            kind.TextLine(out series.seriesName);
            kind.TextLine("·", TextColour.Faint);
            kind.TextLine(out championship.carCategory).Grow();
        }, 6).At(74, 33, 240, 23);
        ui.Box(progress =>
        {
            progress.Row(row =>
            {
                row.TextLine(out championship.promotionLabel).Grow();
                row.Name(out championship.pointsLabel);
            }).AlongTop(24, 12);
            progress.Bar(out championship.pointsSlider, 8).AlongTop(8, 44);
        }).At(326, 0, 420, 64).GetNode(out var careerProgressPanel);
        // Starts at the same x-position as the progress box above. The two don't overlap on
        // screen, because UIChampionship.Setup shows only one of them.
        ui.Box(rank =>
        {
            rank.Add(out championship.endGameWidget).Fill(0, 0, 110, 0);
            rank.Row(row =>
            {
                row.Icon("clock", 16, TextColour.Soft);
                row.Name(out championship.rotationTimeLabel);
            }, 6, Align.End).Right(0, 13, 100, 22).GetNode(out championship.rotationContainer);
        }).At(326, 8, 460, 48).GetNode(out var rankProgressPanel);
        championship.careerProgressionObject = [careerProgressPanel];
        championship.rankProgressNodes = [rankProgressPanel];
    }
}

/// <summary>
/// Shows a series of championships, which players know as a tier: its number, its trophy, and what it unlocks.
/// </summary>
public class UISeries : Component
{
    public Label seriesName, seriesDescription, seriesNumber, numberOfClasses, otherUnlocksText;
    public PartOrTrophyPicture trophy;
    /// <summary>
    /// A tier above the player's shows the first group, a tier below it the second, and his current
    /// tier neither.
    /// </summary>
    public Node[] lockedObjects = [], completedTurnOnObjects = [];

    public void Setup(SeriesData? series)
    {
        if (series == null) return;
        var current = Game.instance.player.playerChampionshipData.currentSeriesID;
        // IDs start at 0 but players count from 1, so ID 2 is shown as tier 3, and as 03 in
        // seriesNumber.
        seriesName?.SetLocalisedText(Texts.Tier, series.ID + 1);
        // The lowest class has the highest number, and counting starts at 0, so a lowest class of
        // 3 means four classes.
        numberOfClasses?.SetLocalisedText((int)series.LowestClass == 0 ? Texts.OneClass : Texts.ClassCount,
            (int)series.LowestClass + 1);
        GameUtility.SetOptionalText(seriesNumber, $"{series.ID + 1:00}");
        if (trophy != null)
        {
            // A tier beyond the end of the theme's list takes the last colour. The trophy's
            // background, glow and main colour all derive from this one.
            var colour = Theme.Series[Math.Clamp(series.ID, 0, Theme.Series.Length - 1)];
            trophy.Kind = PartOrTrophy.Trophy;
            trophy.Top = Theme.Mix(Theme.DarkerNavy, colour, .3f);
            trophy.BackgroundBottomColour = Theme.Mix(Theme.DarkerNavy, colour, .75f);
            trophy.Glow = colour.Alpha(.5f);
            trophy.MainColour = Theme.Mix(colour, SkiaSharp.SKColors.White, .45f);
        }
        seriesDescription?.SetLocalisedText(series.Description);
        // Hides the description of tiers that the player has already completed.
        seriesDescription?.SetActive(series.ID >= current);

        GameUtility.SetActive(lockedObjects, current < series.ID);
        GameUtility.SetActive(completedTurnOnObjects, series.ID < current);
        // Lists the extra unlocks only while the tier is still ahead of the player.
        GameUtility.SetOptionalText(otherUnlocksText,
            current < series.ID
                ? string.Join(" · ", series.AdditionalUnlockStrings.Select(static text => Localisation.Localise(text)))
                : "");
    }
}

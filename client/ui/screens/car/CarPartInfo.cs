using Career;

/// <summary>Names and icons of parts, and what the player can fit, build or upgrade now.</summary>
public static class CarPartInfo
{
    public static string NameOf(PartType part) => part switch
    {
        PartType.Brakes => Texts.Brakes, PartType.Gearbox => Texts.Gearbox, _ => Texts.Suspension
    };

    public static PartOrTrophy ToPartOrTrophy(PartType part) =>
        part switch
        {
            PartType.Brakes => PartOrTrophy.Brakes, PartType.Gearbox => PartOrTrophy.Gearbox,
            _ => PartOrTrophy.Suspension
        };

    public static string IconOf(PartType part) =>
        part switch { PartType.Brakes => "brakes", PartType.Gearbox => "gearbox", _ => "suspension" };

    public static bool IsOpen(PartType part) =>
        PartsRules.IsOpen(Game.instance.titleDataManager.careerBalancingTables, part,
            Game.instance.player.playerChampionshipData.currentSeriesID);

    /// <summary>
    /// Whether a part is the standard one, which all cars have until its department opens. It doesn't wear.
    /// </summary>
    public static bool IsIdenticalForAllTeams(Part part) => part.isSpecPart || !IsOpen(part.partType);

    public static bool IsUnlocked(PartBalanceData level)
    {
        var progress = Game.instance.player.playerChampionshipData;
        return Unlocks.IsItemUnlocked(level.UnlockSeries, (int)level.UnlockClass, progress.currentSeriesID,
            (int)progress.highestClass);
    }

    /// <summary>Shows which tier and class unlock a level that is still locked.</summary>
    public static void ShowUnlockRequirement(this Label label, PartBalanceData locked, int level)
    {
        var (series, place) = UIDriver.GetNextCareerClass(locked.UnlockSeries, (int)locked.UnlockClass);
        label.SetLocalisedText(Texts.OpensInTierClass, new StringVariableParser
        {
            intValue1 = series + 1,
            intValue2 = level + 1,
            stringValue1 = ChampionshipTexts.GetClassLetter((ChampionshipData.ChampionshipClass)place),
        });
    }

    /// <summary>Whether a finished part can be fitted, or a department levelled up.</summary>
    public static bool CanImproveParts() => FirstFinishedPart != PartType.Count
        || Game.instance.partsManager.CanPlayerAffordAnyPartUpgrade();

    /// <summary>The first part that is finished but not fitted yet; <c>Count</c> if there is none.</summary>
    public static PartType FirstFinishedPart => IsFinished(PartType.Brakes) ? PartType.Brakes
        : IsFinished(PartType.Gearbox) ? PartType.Gearbox
        : IsFinished(PartType.Suspension) ? PartType.Suspension
        : PartType.Count;

    /// <summary>Whether a part is finished but not fitted yet.</summary>
    public static bool IsFinished(PartType part) =>
        Game.instance.partsManager.GetBuildingPart(part) is { } partBeingBuilt
        && PartsManager.GetBuildTimeRemaining(partBeingBuilt) <= TimeSpan.Zero;

    /// <summary>The index of the car that would benefit most from a new part.</summary>
    public static int FindWeakerCar(PartType part) =>
        Enumerable.Range(0, Team.CAR_COUNT).MinBy(car =>
            Game.instance.partsManager.carParts.GetPart(car, part) is { } fittedPart
                ? (fittedPart.performance, fittedPart.reliability)
                : default);

    /// <summary>The first tier in which the player can upgrade engines.</summary>
    public static int EngineUpgradesUnlockTier => Game.instance.titleDataManager.balanceDataTable.engineDevUnlockRank;
    public static bool AreEngineUpgradesUnlocked =>
        Game.instance.player.playerChampionshipData.currentSeriesID >= EngineUpgradesUnlockTier;

    /// <summary>Whether the player has the materials to upgrade one of the engines in his cars.</summary>
    public static bool CanUpgradeEngine() => AreEngineUpgradesUnlocked
        && Enumerable.Range(0, Team.CAR_COUNT).Select(car => Game.instance.player.team.GetCar(car).engine)
            .OfType<EngineInventoryItem>().Any(engine =>
                (!engine.isAtMaxPerformanceLevel && HasMaterialsFor(engine.CalculatePerformanceUpgradeCost()))
                || (!engine.isAtMaxReliability && HasMaterialsFor(engine.CalculateReliabilityUpgradeCost()))
                || (!engine.isAtMaxFuelEfficiency && HasMaterialsFor(engine.CalculateFuelEfficiencyUpgradeCost())));

    private static bool HasMaterialsFor(int[]? cost) => cost != null && !cost.Index().Any(item =>
        Game.instance.userDataManager.GetAmountOfDevelopmentItem(item.Index) < item.Item);

    /// <summary>The colour of a stat, which depends on how much it has worn.</summary>
    /// <param name="valueWhenNew">The same stat of a new part; null if it isn't known.</param>
    public static SkiaSharp.SKColor GetPartStatColour(int now, int? valueWhenNew)
    {
        var table = Game.instance.titleDataManager.balanceDataTable;
        var left = valueWhenNew is > 0 ? now / (float)valueWhenNew : 1;
        if (left <= table.highWearPercentage) return Theme.Bad;
        return left <= table.midWearPercentage ? Theme.Yellow : Theme.Bone;
    }

    /// <summary>
    /// The performance of a new part that has the average level of
    /// the other teams' parts; 0 if the player is in no championship.
    /// </summary>
    public static int GetAverageRivalPerformance(PartType part)
    {
        if (Game.instance.player.playerChampionshipData.currentChampionship is not { } championship) return 0;
        return Game.instance.partsManager.balanceData
            ?.GetPartBalanceData(part, championship.GetAverageRivalDepartmentLevel(part))?.Perf ?? 0;
    }

    /// <summary>
    /// The names of the rival teams whose better car is at least as fast as
    /// <paramref name="minSpeed"/> and slower than <paramref name="maxSpeed"/>. The fastest team comes first.
    /// </summary>
    public static string[] FindRivalsBetweenSpeeds(int minSpeed, int maxSpeed)
    {
        if (maxSpeed <= minSpeed || Game.instance.player.playerChampionshipData is not
            { currentChampionship: { } championship } progress)
            return [];
        var field = new ComputerTeams(Game.instance.titleDataManager.careerBalancingTables);
        var week = DayAndWeekCalculator.WeekIndex(ServerTime.GetCurrentServerTime());
        return
        [
            .. Enumerable.Range(1, ComputerTeams.Count)
                .Select(rival => (BuiltInTeams.All[rival].Name,
                    Speed: Speed(field.Build(championship, progress.currentSeriesID, rival, week))))
                .Where(rival => rival.Speed >= minSpeed && rival.Speed < maxSpeed)
                .OrderByDescending(rival => rival.Speed).Select(rival => rival.Name)
        ];

        static int Speed(RaceTeam team) => Math.Max(team.GetPerformance(0), team.GetPerformance(1));
    }

    /// <summary>
    /// The place that a car of this speed would give the player's team among all teams; 1 if no other team is faster.
    /// </summary>
    public static int GetTeamPlaceByCarSpeed(int speed) => FindRivalsBetweenSpeeds(speed + 1, int.MaxValue).Length + 1;

    public static int GetBestCarPerformance() => Math.Max(Game.instance.player.team.GetStat(CarStat.Performance, 0),
        Game.instance.player.team.GetStat(CarStat.Performance, 1));

    /// <summary>A text on the teams that the player has overtaken by an improvement; empty if there are none.</summary>
    public static string GetOutpacedTeamsText(int previousSpeed, int now) =>
        FindRivalsBetweenSpeeds(previousSpeed, now) switch
        {
            [] => "",
            [var one] => Localisation.Format(Texts.NowAheadOf, one),
            [var first, .. var otherRivals] => Localisation.Format(Texts.NowAheadOfMore, otherRivals.Length, first),
        };

    /// <summary>
    /// Shows the materials from a recycled part. While the tutorial
    /// still locks controls, goes to the home screen instead.
    /// </summary>
    public static void ShowRecycledMaterials(RecycledDevItem material, bool newPart)
    {
        if (Game.instance.tutorialManager.isRingFenceMode)
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        else if (UIManager.InstanceExists)
            UIManager.instance.dialogBoxManager.GetDialog<RecyclePartsDialogBox>()?.Show(material, !newPart);
    }
}

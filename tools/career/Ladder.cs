using Career;
using CircuitBuilder = VLTShared.CircuitBuilder;
using static CareerTool.PriceAndPrizeFormulas;
using static VLTShared.Circuit;
using static VLTShared.Circuit.ECircuit;

namespace CareerTool;

/// <summary>Generates the series, championships, prizes and points of the career.</summary>
public static class Ladder
{
    private static readonly string[] SeriesNames =
    [
        "Lantern Cup", "Millrace Trophy", "Halvern Series", "Corrinde Series", "Vesperal Series", "Aurelon Series",
        "Crownline"
    ];

    /// <summary>The names of the rank groups, which are also the names of their texts.</summary>
    private static readonly string[] RankGroupNames = ["Copper", "Bronze", "Silver", "Gold", "Platinum", "Master"];

    /// <summary>The ID of the championship of the first rank group. The other groups have the next IDs.</summary>
    private const int FirstRankChampionshipId = 64;

    private static readonly GameEnums.PointsDistribution[] RankPoints =
    [
        GameEnums.PointsDistribution.RankPointsCopper,
        GameEnums.PointsDistribution.RankPoints,
        GameEnums.PointsDistribution.RankPointsSilver,
        GameEnums.PointsDistribution.RankPointsGold,
        GameEnums.PointsDistribution.RankPointsPlatinum,
        GameEnums.PointsDistribution.RankPointsMasters,
    ];

    /// <summary>
    /// The performance of the computer teams' cars in each championship before the last series: the middle of their
    /// range, and half of its width. These numbers suit a player who improves his team after every second race. His
    /// cars are slightly slower than the middle, but his drivers are better, so his better car finishes around place 6.
    /// </summary>
    private static readonly (int Middle, int Half)[] OpponentPerformanceRangesByChampionship =
    [
        (195, 3), (199, 3), (204, 4), (209, 4), (213, 4), (220, 7), (233, 7), (239, 7), (246, 7), (266, 15), (291, 15),
        (306, 15), (317, 15), (331, 8), (343, 8), (352, 8), (361, 8), (378, 10), (394, 10), (405, 10), (415, 10),
    ];

    /// <summary>
    /// For each series: the performance of its weakest car, the performance of the strongest car that can be built
    /// in it, and how many seconds the strongest car gains on the weakest in each lap. Performance outside this
    /// range has no effect. In the last series, parts can be improved without end, so the range is very wide. There,
    /// the strongest car gains two seconds instead of one, because otherwise each new part would gain too little.
    /// </summary>
    private static readonly (int Weakest, int Strongest, int Seconds)[] CarPerformanceRangesBySeries =
        [(190, 210, 1), (202, 225, 1), (209, 258, 1), (244, 339, 1), (319, 380, 1), (362, 441, 1), (400, 613, 2)];

    private static readonly double[] PrizeSharesByPlace =
    [
        1, 0.82, 0.70, 0.62, 0.56, 0.51, 0.46, 0.42, 0.38, 0.35, 0.32, 0.30, 0.28, 0.26, 0.24, 0.22, 0.21, 0.20, 0.19,
        0.18
    ];

    private static readonly double[] ExhibitionPrizeFactorsByPlace = [2.2, 1.5, 1, 0.8, 0.6, 0.5, 0.4, 0.3, 0.2];

    /// <summary>
    /// For each series, how the place that a sponsor expects is calculated. All cars of a race are
    /// ranked by qualifying power. The number is added to the rank of the player's weaker car: with -5,
    /// rank 12 becomes place 7. With these numbers, simulated players reached the expected place in
    /// three of four races.
    /// </summary>
    private static readonly int[] SponsorTargetMinusQualifyingPlace = [-5, -4, -5, -4, -4, -3, -3];

    public const int TutorialRulesetId = 1,
        ThreeCompoundsRulesetId = 3,
        ThreeCompoundsReverseGridRulesetId = 4,
        TournamentRulesetId = 5,
        EliminationRulesetId = 6,
        ElectricRulesetId = 7,
        EarlyCareerRulesetId = 8;

    public static SeriesAndChampionshipDataAsset Build(string dataFolder, BalanceDataAsset cards,
        TranslationSheetBuilder texts)
    {
        var asset = new SeriesAndChampionshipDataAsset { PointsDistribution = CreatePointsTables() };
        var races = ReadCalendar(Path.Combine(dataFolder, "calendar.txt"));
        for (var series = 0; series <= EndGameSeriesId; series++)
        {
            asset.Series.Add(Series(series, texts));
            asset.PerRacePayments.Add(new() { Id = $"Exhibition{series}", Pay = GetExhibitionPrizesByPlace(series) });
            asset.SeriesAwards.Add(GetSeriesAwards(series, cards));
        }

        asset.Championships.Add(Tutorial(texts));
        for (var step = 0; step < ChampionshipsBeforeEndGame; step++) Add(Class(step, texts));
        for (var group = 0; group < RankGroupNames.Length; group++) Add(Rank(group, texts));
        asset.PerRacePayments.Add(new() { Id = "Tutorial", Pay = GetPrizesByPlace(GetRaceWinPrizeInChampionship(0)) });
        for (var step = 0; step < ChampionshipsBeforeEndGame; step++)
            asset.PerRacePayments.Add(new()
                { Id = $"Step{step}", Pay = GetPrizesByPlace(GetRaceWinPrizeInChampionship(step)) });
        for (var group = 0; group < RankGroupNames.Length; group++)
            asset.PerRacePayments.Add(new()
                { Id = $"Rank{group}", Pay = GetPrizesByPlace(GetWinPrizeInRankGroup(group)) });
        return asset;

        void Add(ChampionshipData championship)
        {
            var series = GetSeriesOfChampionship(Math.Min(championship.ID, ChampionshipsBeforeEndGame));
            championship.Races = races[championship.ID];
            asset.Championships.Add(championship);
            asset.Series[series].Championships.Add(championship.ID);
        }
    }

    /// <summary>The races of each championship, by its ID.</summary>
    private static Dictionary<int, List<ChampionshipData.CircuitAndLayout>> ReadCalendar(string path)
    {
        var championships = Enumerable.Range(0, ChampionshipsBeforeEndGame)
            .Concat(Enumerable.Range(FirstRankChampionshipId, RankGroupNames.Length)).ToList();
        var racesByChampionship = new Dictionary<int, List<ChampionshipData.CircuitAndLayout>>();
        AuthoredFile.ReadLines(path, line =>
        {
            if (line.Split(": ") is not [var idText, var raceTexts])
                throw new InvalidDataException("A championship must be written as ID: CIRCUIT LAYOUT, CIRCUIT LAYOUT.");
            var id = AuthoredFile.ReadNumber(idText);
            if (!championships.Contains(id)) throw new InvalidDataException($"There is no championship {id}.");
            if (!racesByChampionship.TryAdd(id, [.. raceTexts.Split(", ").Select(ReadRace)]))
                throw new InvalidDataException($"Championship {id} already has races.");
        });
        if (championships.Except(racesByChampionship.Keys).ToArray() is [var missingId, ..])
            throw new InvalidDataException($"{Path.GetFileName(path)}: championship {missingId} has no races.");
        return racesByChampionship;
    }

    private static ChampionshipData.CircuitAndLayout ReadRace(string text)
    {
        if (text.Split(' ') is not [var circuitName, var layoutText])
            throw new InvalidDataException($"\"{text}\" must be a circuit and the number of its layout.");
        var circuit = AuthoredFile.FindName(circuitName, Enum.GetNames<ECircuit>()[..(int)ECircuit.Count]);
        var layout = AuthoredFile.ReadNumber(layoutText);
        if (layout < 0 || layout >= CircuitBuilder.GetVenue((ECircuit)circuit).Layouts.Length)
            throw new InvalidDataException($"{circuitName} has no layout {layout}.");
        return new() { circuit = circuit, layout = layout };
    }

    public static PerformanceBalanceData[] CreateCarPerformanceRanges() =>
    [
        .. CarPerformanceRangesBySeries.Select(range => new PerformanceBalanceData
            { PerformanceRange = [range.Weakest, range.Strongest], FieldSpreadInSeconds = range.Seconds })
    ];

    public static List<ChampionshipRulesetData> Rulesets() =>
    [
        CreateTutorialRuleset(),
        CreateRuleset(ThreeCompoundsRulesetId, true, false),
        CreateRuleset(ThreeCompoundsReverseGridRulesetId, true, true),
        CreateRuleset(TournamentRulesetId, true, false),
        Elimination(),
        CreateElectricRuleset(),
        CreateRuleset(EarlyCareerRulesetId, false, false),
    ];

    /// <summary>
    /// The rules of the first races, which must equal the rule set "TwoCompounds". There are only
    /// two kinds of dry tyres, a fast and a durable one, so that new players have less to learn.
    /// </summary>
    private static ChampionshipRulesetData CreateTutorialRuleset()
    {
        var rules = CreateRuleset(TutorialRulesetId, false, false);
        rules.compoundSet = 0;
        rules.pitlaneSpeed = 15;
        return rules;
    }

    /// <summary>The rules of knockout races, which must equal the simulation's rule set "Elimination".</summary>
    private static ChampionshipRulesetData Elimination()
    {
        var rules = CreateRuleset(EliminationRulesetId, true, false);
        rules.elminationRaces = true;
        rules.safetyCar = -1;
        rules.designDataXML = "EliminationRuleSet";
        return rules;
    }

    /// <summary>The rules of electric races, which must equal the simulation's rule set "Electric".</summary>
    private static ChampionshipRulesetData CreateElectricRuleset()
    {
        var rules = CreateRuleset(ElectricRulesetId, true, false);
        rules.pitting = false;
        rules.pitlaneSpeed = 14;
        rules.compoundSet = 0;
        rules.designDataXML = "ElectricRuleSet";
        rules.specialType = ChampionshipRulesetData.SpecialTypes.FormulaE;
        return rules;
    }

    /// <summary>
    /// Creates the rules of ordinary races. Without reversed grids, they
    /// must equal the simulation's rule sets "Early" and "Standard".
    /// </summary>
    private static ChampionshipRulesetData CreateRuleset(int id, bool hasSafetyCar, bool hasReverseGrid) => new()
    {
        id = id, pitting = true, hqBonuses = true, safetyCar = hasSafetyCar ? 7 : -1,
        qualifying = hasReverseGrid ? 11 : 10, pitlaneSpeed = 16, fuelTankSize = 5, compoundSet = 1,
    };

    private static SeriesData Series(int s, TranslationSheetBuilder texts) => new()
    {
        ID = s,
        Description = texts.Name(SeriesNames[s]),
        TrophyID = $"Trophies-Trophy_{s + 1}",
        AdditionalUnlockStrings =
            [.. TitleData.GetUnlockedFeatures(s).Select(TranslationSheetBuilder.FindTextKeyByConstantName)],
        PromotionChampionship = s < EndGameSeriesId - 1 ? GetFirstChampionshipOfSeries(s + 1) : FirstRankChampionshipId,
        LowestClass =
            (ChampionshipData.ChampionshipClass)(s < EndGameSeriesId ? ChampionshipClassCountsBySeries[s] - 1 : 0),
        ExCost = GetTypicalWinPrize(s) / 2,
        ExPerRacePayment = $"Exhibition{s}",
        Liveries = CarAndLiveryGenerator.GetTeamLiveriesOfSeries(s),
        Banners = Cosmetics.GetSeriesRewards(s, CosmeticType.banner),
        Logos = Cosmetics.GetSeriesRewards(s, CosmeticType.logo),
        LogoBackgrounds = Cosmetics.GetSeriesRewards(s, CosmeticType.logobackground),
        Mottos = Cosmetics.GetSeriesRewards(s, CosmeticType.motto),
        WaitTime = 60,
        Ruleset = s < 2 ? EarlyCareerRulesetId : ThreeCompoundsRulesetId,
        FreeMoney = GetTypicalWinPrize(s) / 2,
        FreeTokens = 1,
        SponsorBonus = RoundToTwoSignificantDigits(0.2 * GetTypicalWinPrize(s)),
        EndGame = s == EndGameSeriesId,
    };

    private static ChampionshipData Class(int step, TranslationSheetBuilder texts)
    {
        var (series, c) = GetSeriesAndClassOfChampionship(step);
        var name = $"{SeriesNames[series]} {ChampionshipData.ChampionshipClassLetter[c]}";
        return Championship(step, step, name, (ChampionshipData.ChampionshipClass)c,
            OpponentPerformanceRangesByChampionship[step], texts, data =>
            {
                data.PromotionBonus = 2 * GetRaceWinPrizeInChampionship(step);
                data.PromotionBonusTokens = 5 + step / 2;
                // The first series is short, because the factory, staff and events only open after it.
                data.PointsForPromotion = 10 * (int)Math.Round((series == 0 ? 12 : 18.5) * Math.Pow(1.068, step));
                // Only events have reversed grids. In a championship, a team that improves
                // its cars would start further back, and score less than before.
                data.Ruleset = series < 2 ? EarlyCareerRulesetId : ThreeCompoundsRulesetId;
                data.AvgBrakesLevel = step;
                data.AvgGearboxLevel = step < 5 ? 0 : step < 9 ? 2 * (step - 4) : step;
                data.AvgSuspensionLevel = step < 9 ? 0 : step < 13 ? 3 * (step - 8) : step;
            });
    }

    private static ChampionshipData Rank(int group, TranslationSheetBuilder texts) =>
        Championship(FirstRankChampionshipId + group, ChampionshipsBeforeEndGame,
            $"{SeriesNames[EndGameSeriesId]} {RankGroupNames[group]}",
            ChampionshipData.ChampionshipClass.A, (446 + 14 * group, 20), texts, data =>
            {
                data.PerRacePaymentID = $"Rank{group}";
                data.RaceEntryFee = RoundToTwoSignificantDigits(0.2 * GetWinPrizeInRankGroup(group));
                data.PointsDist = RankPoints[group];
                if (group < RankGroupNames.Length - 1) data.PromotionBonus = 2 * GetWinPrizeInRankGroup(group);
                data.Ruleset = ThreeCompoundsRulesetId;
                data.AvgBrakesLevel = data.AvgGearboxLevel = data.AvgSuspensionLevel = 20 + (int)(0.8 * group);
                data.DriverOVRMin += 2 * group;
                data.DriverOVRMax += 2 * group;
                data.EngineerMin = 80;
                data.EngineerMax = 90;
                // Nobody can be promoted to a higher series, because this is the last one.
                data.PointsForPromotion = int.MaxValue;
            });

    private static ChampionshipData Championship(int id, int step, string name, ChampionshipData.ChampionshipClass c,
        (int Middle, int Half) field, TranslationSheetBuilder texts, Action<ChampionshipData> addDetails)
    {
        var series = GetSeriesOfChampionship(step);
        var rating = GetTypicalDriverRatingInChampionship(step);
        var data = new ChampionshipData
        {
            IDString = $"C{id}", ID = id, Name = texts.Name(name), Description = texts.Name(SeriesNames[series]),
            Logo = $"Logos-Series_{series + 1}", Class = c,
            Difficulty = series switch
            {
                0 => GameEnums.Difficulty.VeryEasy,
                1 => GameEnums.Difficulty.Easy,
                2 or 3 => GameEnums.Difficulty.Medium,
                4 => GameEnums.Difficulty.Hard,
                _ => GameEnums.Difficulty.VeryHard,
            },
            RaceEntryFee = RoundToTwoSignificantDigits(0.08 * GetRaceWinPrizeInChampionship(step)),
            PerRacePaymentID = $"Step{step}",
            PerformanceMin = field.Middle - 2 * field.Half, PerformanceMax = field.Middle + 2 * field.Half,
            DriverOVRMin = rating - 5, DriverOVRMax = rating + 5,
            EngineerMin = (int)Math.Round(43 + 1.8 * step - 4), EngineerMax = (int)Math.Round(43 + 1.8 * step + 4),
            StaffMin = 10 * (1 + step / 2), StaffMax = 10 * (1 + step / 2) + 20,
            RaceLength = series < 2 ? 0 : series < 5 ? 1 : 2,
            WaitTime = 15,
            SponsorObjectiveOffset = SponsorTargetMinusQualifyingPlace[series],
        };
        addDetails(data);
        return data;
    }

    private static ChampionshipData Tutorial(TranslationSheetBuilder texts) => new()
    {
        IDString = "Tutorial",
        ID = ChampionshipData.TutorialChampionshipID,
        Name = texts.Name("Lantern Cup Trial"),
        Description = texts.Name(SeriesNames[0]),
        Logo = "Logos-Series_1",
        Class = ChampionshipData.ChampionshipClass.B,
        Difficulty = GameEnums.Difficulty.VeryEasy,
        RaceEntryFee = 0,
        PerRacePaymentID = "Tutorial",
        PointsForPromotion = int.MaxValue,
        PerformanceMin = 190,
        PerformanceMax = 202,
        DriverOVRMin = 41,
        DriverOVRMax = 51,
        EngineerMin = 39,
        EngineerMax = 47,
        StaffMin = 10,
        StaffMax = 30,
        RaceLength = 3,
        WaitTime = 30,
        Ruleset = TutorialRulesetId,
        showInSeriesSelect = false,
        SponsorObjectiveOffset = -5,
        Races =
            [new() { circuit = (int)Ardennes }, new() { circuit = (int)CapeTown }, new() { circuit = (int)Tondela }],
    };

    private static List<int> GetPrizesByPlace(int winnerPrize) =>
    [
        .. PrizeSharesByPlace.Select(share => RoundToTwoSignificantDigits(winnerPrize * share))
    ];

    private static List<int> GetExhibitionPrizesByPlace(int series) =>
    [
        .. Enumerable.Range(0, 20).Select(place => RoundToTwoSignificantDigits(GetTypicalWinPrize(series)
            * (place < ExhibitionPrizeFactorsByPlace.Length ? ExhibitionPrizeFactorsByPlace[place] : 0.1)))
    ];

    private static SeriesAwards GetSeriesAwards(int series, BalanceDataAsset cards) => new()
    {
        Id = series,
        // Leaves out the first engine, because every player has it from the start.
        Items = [.. cards.Engines.Where(e => e.UnlockSeries == series && e.ID != "EC0").Select(e => e.ID)],
        NumDrivers = cards.Drivers.Count(d => !d.Removed && d.UnlockSeries == series && d.UnlockClass < 9),
        NumStrategies = cards.Strategies.Count(s => s.UnlockSeries == series && s.UnlockClass < 9),
    };

    private static List<PointsDistribution> CreatePointsTables()
    {
        int[] pointsForAllPlaces = [25, 22, 20, 18, .. Enumerable.Range(2, 16).Reverse()];
        int[] bronzeGroupPointsByPlace = [15, 12, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0, 0, -1, -1, -2, -2, -3, -3];
        int[] copperGroupPointsByPlace = [.. bronzeGroupPointsByPlace.Select(points => Math.Max(points, 0))];
        // In higher rank groups, more of the places at the back lose points. A team that finishes
        // in the middle of the field hardly gains or loses any points, so it stays in its group.
        int[] silverGroupPointsByPlace = [15, 12, 10, 8, 7, 6, 5, 4, 3, 2, 1, 0, -1, -1, -2, -2, -3, -3, -4, -4];
        int[] goldGroupPointsByPlace = [15, 12, 10, 8, 6, 5, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -5, -6, -6, -7];
        int[] platinumGroupPointsByPlace = [15, 12, 9, 7, 5, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -6, -7, -8, -9, -10];
        int[] masterGroupPointsByPlace = [15, 11, 8, 6, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -6, -7, -8, -9, -10, -11];
        return
        [
            CreateTable(GameEnums.PointsDistribution.FirstOnly, pointsForAllPlaces[..1]),
            CreateTable(GameEnums.PointsDistribution.Top3, pointsForAllPlaces[..3]),
            CreateTable(GameEnums.PointsDistribution.Top5, pointsForAllPlaces[..5]),
            CreateTable(GameEnums.PointsDistribution.Top6, pointsForAllPlaces[..6]),
            CreateTable(GameEnums.PointsDistribution.Top8, pointsForAllPlaces[..8]),
            CreateTable(GameEnums.PointsDistribution.Top10, pointsForAllPlaces[..10]),
            CreateTable(GameEnums.PointsDistribution.Top15, pointsForAllPlaces[..15]),
            CreateTable(GameEnums.PointsDistribution.All, pointsForAllPlaces),
            CreateTable(GameEnums.PointsDistribution.RankPoints, bronzeGroupPointsByPlace),
            CreateTable(GameEnums.PointsDistribution.RankPointsCopper, copperGroupPointsByPlace),
            CreateTable(GameEnums.PointsDistribution.RankPointsSilver, silverGroupPointsByPlace),
            CreateTable(GameEnums.PointsDistribution.RankPointsGold, goldGroupPointsByPlace),
            CreateTable(GameEnums.PointsDistribution.RankPointsPlatinum, platinumGroupPointsByPlace),
            CreateTable(GameEnums.PointsDistribution.RankPointsMasters, masterGroupPointsByPlace),
        ];

        static PointsDistribution CreateTable(GameEnums.PointsDistribution type, int[] points) => new()
        {
            DistributionType = type, Points = [.. points],
            Name = TranslationSheetBuilder.FindTextKeyByConstantName(type switch
            {
                GameEnums.PointsDistribution.FirstOnly => "PointsForWinner",
                < GameEnums.PointsDistribution.All => "PointsForPlaces",
                GameEnums.PointsDistribution.All => "PointsForAll",
                _ => "PointsForRank",
            }),
            Description =
                TranslationSheetBuilder.FindTextKeyByConstantName(points[^1] < 0 ? "PointsAreLost" : "PointsOfWin"),
        };
    }

    public static List<RankData> CreateRanks(TranslationSheetBuilder texts)
    {
        int[][] starts =
            [[0], [600, 800, 1020], [1250, 1480, 1710], [1950, 2200, 2450], [2700, 2960, 3230], [3500, 3800, 4100]];
        var ranks = new List<RankData>();
        for (var group = 0; group < starts.Length; group++)
        for (var index = 0; index < starts[group].Length; index++)
            ranks.Add(new()
            {
                // The steps of a group are called III, II and I. Copper has only the last of them, "Copper I".
                ID = ranks.Count, Threshold = starts[group][index] - 1, Index = index + 3 - starts[group].Length,
                Group = (GameEnums.RankGroup)group,
                Name = texts.Add(RankGroupNames[group]),
            });
        return ranks;
    }
}

using Career;
using static CareerTool.Economy;
using static VLTShared.Circuit;
using static VLTShared.Circuit.ECircuit;

namespace CareerTool;

/// <summary>Generates the series, championships, prizes and points of the career.</summary>
public static class Ladder
{
    private static readonly string[] SeriesNames =
        ["Lantern Cup", "Millrace Trophy", "Halvern Series", "Corrinde Series", "Vesperal Series", "Aurelon Series", "Crownline"];

    private static readonly string[] RankNames = ["Copper", "Bronze", "Silver", "Gold", "Platinum", "Master"];

    private static readonly GameEnums.PointsDistribution[] RankPoints =
    [
        GameEnums.PointsDistribution.RankPointsCopper, GameEnums.PointsDistribution.RankPoints, GameEnums.PointsDistribution.RankPointsSilver,
        GameEnums.PointsDistribution.RankPointsGold, GameEnums.PointsDistribution.RankPointsPlatinum, GameEnums.PointsDistribution.RankPointsMasters,
    ];

    /// <summary>
    /// The performance of the computer teams' cars at each ladder step: the middle of their range, and
    /// half of its width. The middle is slightly above the car of a player who looks after his team
    /// after every other race. His drivers are better, so his better car finishes around place 6.
    /// </summary>
    private static readonly (int Middle, int Half)[] Fields =
    [
        (195, 3), (202, 3), (207, 4), (209, 4), (213, 4), (220, 7), (233, 7), (239, 7), (246, 7), (266, 15), (291, 15),
        (306, 15), (317, 15), (331, 8), (343, 8), (352, 8), (361, 8), (378, 10), (394, 10), (405, 10), (415, 10),
    ];

    /// <summary>
    /// For each series: the performance of its weakest car and of the strongest car that can
    /// be built there, and how many seconds a lap lie between them. Performance beyond these
    /// limits has no effect. In the last series, parts can be improved without end. Its range
    /// is wide, so it is worth twice the seconds; otherwise each part would bring too little.
    /// </summary>
    private static readonly (int Weakest, int Strongest, int Seconds)[] PerformanceRanges =
        [(190, 210, 1), (202, 225, 1), (209, 258, 1), (244, 339, 1), (319, 380, 1), (362, 441, 1), (400, 613, 2)];

    private static readonly double[] PrizeShares =
        [1, 0.82, 0.70, 0.62, 0.56, 0.51, 0.46, 0.42, 0.38, 0.35, 0.32, 0.30, 0.28, 0.26, 0.24, 0.22, 0.21, 0.20, 0.19, 0.18];

    private static readonly double[] ExhibitionShares = [2.2, 1.5, 1, 0.8, 0.6, 0.5, 0.4, 0.3, 0.2];

    /// <summary>
    /// The difference between the sponsor's target place and the rank of the player's weaker car by
    /// qualifying power, for each series. It was measured in simulated careers, so that the target is
    /// reached in three races of four. On a reversed grid, strong cars have to overtake all the others.
    /// </summary>
    private static readonly (int Usual, int Reversed)[] SponsorOffsets = [(-5, 0), (-4, -8), (-5, -3), (-4, 5), (-4, 4), (-3, 5), (-3, 0)];

    public const int TrialRules = 1, EarlyReverse = 2, ThreeCompounds = 3, ThreeCompoundsReverse = 4, TournamentRules = 5, EliminationRules = 6, ElectricRules = 7, EarlyRules = 8;

    public static SeriesAndChampionshipDataAsset Build(string folder, BalanceDataAsset cards, TextSheet texts)
    {
        var asset = new SeriesAndChampionshipDataAsset { PointsDistribution = PointsTables() };
        var calendars = File.ReadLines(Path.Combine(folder, "calendar.txt")).Where(line => line != "" && line[0] != '#')
            .Select(line => line.Split(": ")).ToDictionary(line => int.Parse(line[0]), line => line[1].Split(", "));
        for (var series = 0; series <= EndGameSeries; series++)
        {
            asset.Series.Add(Series(series, texts));
            asset.PerRacePayments.Add(new() { Id = $"Exhibition{series}", Pay = ExhibitionPay(series) });
            asset.SeriesAwards.Add(Awards(series, cards));
        }

        asset.Championships.Add(Tutorial(texts));
        for (var step = 0; step < EndGameStep; step++) Add(Class(step, texts));
        for (var group = 0; group < RankNames.Length; group++) Add(Rank(group, texts));
        asset.PerRacePayments.Add(new() { Id = "Tutorial", Pay = Prizes(Win(0)) });
        for (var step = 0; step < EndGameStep; step++) asset.PerRacePayments.Add(new() { Id = $"Step{step}", Pay = Prizes(Win(step)) });
        for (var group = 0; group < RankNames.Length; group++) asset.PerRacePayments.Add(new() { Id = $"Rank{group}", Pay = Prizes(RankWin(group)) });
        return asset;

        void Add(ChampionshipData championship)
        {
            var series = SeriesOf(Math.Min(championship.ID, EndGameStep));
            championship.Races = [.. calendars[championship.ID].Select(race => race.Split(' '))
                .Select(race => new ChampionshipData.CircuitAndLayout { circuit = (int)Enum.Parse<ECircuit>(race[0]), layout = int.Parse(race[1]) })];
            asset.Championships.Add(championship);
            asset.Series[series].Championships.Add(championship.ID);
        }
    }

    public static PerformanceBalanceData[] PerformanceBalance() =>
        [.. PerformanceRanges.Select(range => new PerformanceBalanceData { PerformanceRange = [range.Weakest, range.Strongest], FieldSpreadInSeconds = range.Seconds })];

    public static List<ChampionshipRulesetData> Rulesets() =>
    [
        Trial(), Rules(EarlyReverse, false, true), Rules(ThreeCompounds, true, false), Rules(ThreeCompoundsReverse, true, true),
        Rules(TournamentRules, true, false), Elimination(), Electric(), Rules(EarlyRules, false, false),
    ];

    /// <summary>
    /// The rules of the first races, which must equal the rule set "TwoCompounds". There are only
    /// two kinds of dry tyres, fast ones and lasting ones, so that new players have less to learn.
    /// </summary>
    private static ChampionshipRulesetData Trial()
    {
        var rules = Rules(TrialRules, false, false);
        (rules.compoundSet, rules.pitlaneSpeed) = (0, 15);
        return rules;
    }

    /// <summary>The rules of knockout races, which must equal the simulation's rule set "Elimination".</summary>
    private static ChampionshipRulesetData Elimination()
    {
        var rules = Rules(EliminationRules, true, false);
        (rules.elminationRaces, rules.safetyCar, rules.designDataXML) = (true, -1, "EliminationRuleSet");
        return rules;
    }

    /// <summary>The rules of electric races, which must equal the simulation's rule set "Electric".</summary>
    private static ChampionshipRulesetData Electric()
    {
        var rules = Rules(ElectricRules, true, false);
        (rules.pitting, rules.pitlaneSpeed, rules.compoundSet) = (false, 14, 0);
        (rules.designDataXML, rules.specialType) = ("ElectricRuleSet", ChampionshipRulesetData.SpecialTypes.FormulaE);
        return rules;
    }

    /// <summary>
    /// Creates the rules of ordinary races. Without reversed grids, they
    /// must equal the simulation's rule sets "Early" and "Standard".
    /// </summary>
    private static ChampionshipRulesetData Rules(int id, bool grown, bool reverse) => new()
    {
        id = id, pitting = true, hqBonuses = true, safetyCar = grown ? 7 : -1, qualifying = reverse ? 11 : 10,
        pitlaneSpeed = 16, fuelTankSize = 5, compoundSet = 1,
    };

    private static SeriesData Series(int s, TextSheet texts) => new()
    {
        ID = s,
        Description = texts.Name(SeriesNames[s]),
        TrophyID = $"Trophies-Trophy_{s + 1}",
        AdditionalUnlockStrings = [.. TitleData.OpenedBy(s).Select(TextSheet.KeyOf)],
        PromotionChampionship = s < EndGameSeries - 1 ? FirstStep(s + 1) : 64,
        LowestClass = (ChampionshipData.ChampionshipClass)(s < EndGameSeries ? ClassesPerSeries[s] - 1 : 0),
        ExCost = Middle(s) / 2,
        ExPerRacePayment = $"Exhibition{s}",
        Liveries = Vehicles.SeriesLiveries(s),
        Banners = Cosmetics.OfSeries(s, CosmeticType.banner),
        Logos = Cosmetics.OfSeries(s, CosmeticType.logo),
        LogoBackgrounds = Cosmetics.OfSeries(s, CosmeticType.logobackground),
        Mottos = Cosmetics.OfSeries(s, CosmeticType.motto),
        WaitTime = 60,
        Ruleset = s < 2 ? EarlyRules : ThreeCompounds,
        FreeMoney = Middle(s) / 2, FreeTokens = 1,
        SponsorBonus = Round2(0.2 * Middle(s)),
        EndGame = s == EndGameSeries,
    };

    private static ChampionshipData Class(int step, TextSheet texts)
    {
        var (series, c) = Place(step);
        var name = $"{SeriesNames[series]} {ChampionshipData.ChampionshipClassLetter[c]}";
        return Championship(step, step, name, (ChampionshipData.ChampionshipClass)c, Fields[step], texts, data =>
        {
            data.PromotionBonus = 2 * Win(step);
            data.PromotionBonusTokens = 5 + step / 2;
            data.PointsForPromotion = 10 * (int)Math.Round(18.5 * Math.Pow(1.068, step));
            // The second-lowest class of a series has reversed grids, except in the first series, where players still learn to race.
            var reverse = series > 0 && c == ClassesPerSeries[series] - 2;
            data.Ruleset = series < 2 ? reverse ? EarlyReverse : EarlyRules : reverse ? ThreeCompoundsReverse : ThreeCompounds;
            if (reverse) data.SponsorObjectiveOffset = SponsorOffsets[series].Reversed;
            data.AvgBrakesLevel = step;
            data.AvgGearboxLevel = step < 5 ? 0 : step < 9 ? 2 * (step - 4) : step;
            data.AvgSuspensionLevel = step < 9 ? 0 : step < 13 ? 3 * (step - 8) : step;
        });
    }

    private static ChampionshipData Rank(int group, TextSheet texts) =>
        Championship(64 + group, EndGameStep, $"{SeriesNames[EndGameSeries]} {RankNames[group]}",
            ChampionshipData.ChampionshipClass.A, (446 + 14 * group, 20), texts, data =>
            {
                (data.PerRacePaymentID, data.RaceEntryFee) = ($"Rank{group}", Round2(0.2 * RankWin(group)));
                data.PointsDist = RankPoints[group];
                if (group < RankNames.Length - 1) data.PromotionBonus = 2 * RankWin(group);
                data.Ruleset = ThreeCompounds;
                data.AvgBrakesLevel = data.AvgGearboxLevel = data.AvgSuspensionLevel = 20 + (int)(0.8 * group);
                data.DriverOVRMin += 2 * group;
                data.DriverOVRMax += 2 * group;
                data.EngineerMin = 80;
                data.EngineerMax = 90;
                // Nobody is promoted out of the end game.
                data.PointsForPromotion = int.MaxValue;
            });

    private static ChampionshipData Championship(int id, int step, string name, ChampionshipData.ChampionshipClass c,
        (int Middle, int Half) field, TextSheet texts, Action<ChampionshipData> more)
    {
        var series = SeriesOf(step);
        var rating = DriverRating(step);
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
            RaceEntryFee = Round2(0.08 * Win(step)),
            PerRacePaymentID = $"Step{step}",
            PerformanceMin = field.Middle - 2 * field.Half, PerformanceMax = field.Middle + 2 * field.Half,
            DriverOVRMin = rating - 5, DriverOVRMax = rating + 5,
            EngineerMin = (int)Math.Round(43 + 1.8 * step - 4), EngineerMax = (int)Math.Round(43 + 1.8 * step + 4),
            StaffMin = 10 * (1 + step / 2), StaffMax = 10 * (1 + step / 2) + 20,
            RaceLength = series < 2 ? 0 : series < 5 ? 1 : 2,
            WaitTime = 15,
            SponsorObjectiveOffset = SponsorOffsets[series].Usual,
        };
        more(data);
        return data;
    }

    private static ChampionshipData Tutorial(TextSheet texts) => new()
    {
        IDString = "Tutorial", ID = ChampionshipData.TutorialChampionship, Name = texts.Name("Lantern Cup Trial"),
        Description = texts.Name(SeriesNames[0]), Logo = "Logos-Series_1", Class = ChampionshipData.ChampionshipClass.B,
        Difficulty = GameEnums.Difficulty.VeryEasy, RaceEntryFee = 0, PerRacePaymentID = "Tutorial",
        PointsForPromotion = int.MaxValue, PerformanceMin = 190, PerformanceMax = 202, DriverOVRMin = 41, DriverOVRMax = 51,
        EngineerMin = 39, EngineerMax = 47, StaffMin = 10, StaffMax = 30, RaceLength = 3, WaitTime = 30,
        Ruleset = TrialRules, showInSeriesSelect = false, SponsorObjectiveOffset = -5,
        Races = [new() { circuit = (int)Ardennes }, new() { circuit = (int)CapeTown }, new() { circuit = (int)Tondela }],
    };

    private static List<int> Prizes(int win) => [.. PrizeShares.Select(share => Round2(win * share))];

    private static List<int> ExhibitionPay(int series) =>
        [.. Enumerable.Range(0, 20).Select(place => Round2(Middle(series) * (place < ExhibitionShares.Length ? ExhibitionShares[place] : 0.1)))];

    private static SeriesAwards Awards(int series, BalanceDataAsset cards) => new()
    {
        Id = series,
        // Without the first engine, which every player has from the start.
        Items = [.. cards.Engines.Where(e => e.UnlockSeries == series && e.ID != "EC0").Select(e => e.ID)],
        NumDrivers = cards.Drivers.Count(d => !d.Removed && d.UnlockSeries == series && d.UnlockClass < 9),
        NumStrategies = cards.Strategies.Count(s => s.UnlockSeries == series && s.UnlockClass < 9),
    };

    private static List<PointsDistribution> PointsTables()
    {
        int[] all = [25, 22, 20, 18, .. Enumerable.Range(2, 16).Reverse()];
        int[] ranked = [15, 12, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0, 0, -1, -1, -2, -2, -3, -3];
        int[] kind = [.. ranked.Select(points => Math.Max(points, 0))];
        // The higher the group, the more places cost points, so that a team stays in
        // the group where it finishes in the middle of the field, not at its back.
        int[] silver = [15, 12, 10, 8, 7, 6, 5, 4, 3, 2, 1, 0, -1, -1, -2, -2, -3, -3, -4, -4];
        int[] gold = [15, 12, 10, 8, 6, 5, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -5, -6, -6, -7];
        int[] platinum = [15, 12, 9, 7, 5, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -6, -7, -8, -9, -10];
        int[] masters = [15, 11, 8, 6, 4, 3, 2, 1, 0, -1, -2, -3, -4, -5, -6, -7, -8, -9, -10, -11];
        return
        [
            Table(GameEnums.PointsDistribution.FirstOnly, all[..1]), Table(GameEnums.PointsDistribution.Top3, all[..3]),
            Table(GameEnums.PointsDistribution.Top5, all[..5]), Table(GameEnums.PointsDistribution.Top6, all[..6]),
            Table(GameEnums.PointsDistribution.Top8, all[..8]), Table(GameEnums.PointsDistribution.Top10, all[..10]),
            Table(GameEnums.PointsDistribution.Top15, all[..15]), Table(GameEnums.PointsDistribution.All, all),
            Table(GameEnums.PointsDistribution.RankPoints, ranked), Table(GameEnums.PointsDistribution.RankPointsCopper, kind),
            Table(GameEnums.PointsDistribution.RankPointsSilver, silver), Table(GameEnums.PointsDistribution.RankPointsGold, gold),
            Table(GameEnums.PointsDistribution.RankPointsPlatinum, platinum), Table(GameEnums.PointsDistribution.RankPointsMasters, masters),
        ];

        static PointsDistribution Table(GameEnums.PointsDistribution type, int[] points) => new()
        {
            DistributionType = type, Points = [.. points],
            Name = TextSheet.KeyOf(type switch
            {
                GameEnums.PointsDistribution.FirstOnly => "PointsForWinner",
                < GameEnums.PointsDistribution.All => "PointsForPlaces",
                GameEnums.PointsDistribution.All => "PointsForAll",
                _ => "PointsForRank",
            }),
            Description = TextSheet.KeyOf(points[^1] < 0 ? "PointsAreLost" : "PointsOfWin"),
        };
    }

    public static List<RankData> Ranks(TextSheet texts)
    {
        int[][] starts = [[0], [600, 800, 1020], [1250, 1480, 1710], [1950, 2200, 2450], [2700, 2960, 3230], [3500, 3800, 4100]];
        var ranks = new List<RankData>();
        for (var group = 0; group < starts.Length; group++)
            for (var index = 0; index < starts[group].Length; index++)
                ranks.Add(new()
                {
                    // The steps of a group are called III, II and I. Copper has only the last of them, "Copper I".
                    ID = ranks.Count, Threshold = starts[group][index] - 1, Index = index + 3 - starts[group].Length, Group = (GameEnums.RankGroup)group,
                    Name = texts.Add(RankTexts[group]),
                });
        return ranks;
    }

    private static readonly string[] RankTexts =
    [
        "Copper|Cuivre|Rame|Kupfer|Cobre|Cobre|Медь", "Bronze|Bronze|Bronzo|Bronze|Bronce|Bronze|Бронза",
        "Silver|Argent|Argento|Silber|Plata|Prata|Серебро", "Gold|Or|Oro|Gold|Oro|Ouro|Золото",
        "Platinum|Platine|Platino|Platin|Platino|Platina|Платина", "Master|Maître|Maestro|Meister|Maestro|Mestre|Мастер",
    ];
}

/*
 * Builds the lists of improvements whose worth is measured in races. Each one carries a function
 * that changes a team's stats in place, so callers have to pass a copy that belongs to one run.
 * Most of them do nothing when asked for the state without the improvement; reliability and
 * strategies set both states, so that a team's own values do not blur the comparison. The sizes of
 * parts and engine gains come from the game's content and depend on the series.
 */
using Career;
using VLTShared;

namespace SimTool;

/// <summary>Something that makes a team better, whose effect on its results can be measured.</summary>
/// <param name="Name">A short name for the header of a table.</param>
/// <param name="Apply">Gives a team the stats that it has with the improvement, or with <c>false</c> without it.</param>
public sealed record TeamImprovement(string Name, string Description, Action<TeamRaceStats, bool> Apply)
{
    /// <summary>
    /// Trait IDs from this number on are strategies; smaller ones are other traits, which stay on
    /// the car.
    /// </summary>
    private const int FirstStrategyTraitId = 300000;

    public static List<TeamImprovement> GetCarAndDriverImprovements(GameContent content, int series)
    {
        // Of the engines unlocked by this series, the one with the highest top speed supplies the
        // numbers for both "engine" and "fuel". At least one engine that is not custom has to be
        // unlocked.
        var engine = content.Cards.Engines.Where(engine => !engine.IsCustom && engine.UnlockSeries <= series)
            .MaxBy(engine => engine.TopSpeedMax)!;
        var openParts = Enumerable.Range(0, (int)PartType.Count).Select(type => (PartType)type)
            .Where(type => PartsRules.IsOpen(content, type, series));
        // Adds up what the step from level 0 to level 1 brings for each part that is open in the
        // series. Closed parts add nothing.
        var performanceOfPartLevels = openParts.Sum(type =>
            content.Parts.GetPartBalanceData(type, 1)!.Perf - content.Parts.GetPartBalanceData(type, 0)!.Perf);
        return
        [
            ForBothCars("parts", "one level more on each part", car => car.PERF += performanceOfPartLevels),
            ForBothCars("engine", "all levels of an engine's top speed",
                car => car.PERF += engine.TopSpeedMax - engine.TopSpeedBase),
            ForBothCars("fuel", "all levels of an engine's fuel efficiency",
                car => car.FE += engine.FuelEfficiencyPerLevel * engine.MaxFuelEfficiencyLevel),
            new("reliab", "75 instead of 60 points of reliability", (team, isImproved) =>
                team.Car1Stats.REL = team.Car2Stats.REL = isImproved ? 75 : 60),
            ForBothCars("crew", "tyre changes that are a second faster", car => car.PIT -= 1),
            ForBothDrivers("drivers", "10 points more of each skill", driver =>
            {
                // All six skills rise by 10, so their mean, the overall rating, rises by 10 too.
                driver.OR += 10;
                driver.OV += 10;
                driver.DF += 10;
                driver.SM += 10;
                driver.SP += 10;
                driver.RS += 10;
                driver.QL += 10;
            }),
            ForOneSkill("attack", "overtaking", driver => driver.OV += 30),
            ForOneSkill("defend", "defending", driver => driver.DF += 30),
            ForOneSkill("smooth", "smoothness", driver => driver.SM += 30),
            ForOneSkill("pace", "race pace", driver => driver.SP += 30),
            ForOneSkill("starts", "starts", driver => driver.RS += 30),
            ForOneSkill("qualify", "qualifying", driver => driver.QL += 30),
        ];
    }

    /// <summary>
    /// Wraps a change that is applied to each car in turn. It fits only improvements that are
    /// relative to the team's own stats, since the state without them is left untouched.
    /// </summary>
    private static TeamImprovement ForBothCars(string name, string description,
        Action<TeamRaceStats.CarRaceStats> improve) => new(name, description, (team, isImproved) =>
    {
        if (!isImproved) return;
        improve(team.Car1Stats);
        improve(team.Car2Stats);
    });

    private static TeamImprovement ForBothDrivers(string name, string description,
        Action<TeamRaceStats.DriverRaceStats> improve) => new(name, description, (team, isImproved) =>
    {
        if (!isImproved) return;
        improve(team.Driver1Stats!);
        improve(team.Driver2Stats!);
    });

    /// <summary>
    /// Builds on ForBothDrivers, so both drivers get the skill and the matching rise of the overall
    /// rating.
    /// </summary>
    private static TeamImprovement ForOneSkill(string name, string skill,
        Action<TeamRaceStats.DriverRaceStats> improve) => ForBothDrivers(name, $"30 points more of the skill {skill}",
        driver =>
        {
            improve(driver);
            driver.OR += 30 / 6; // the overall rating is the mean of the six skills
        });

    /// <summary>The best card of each strategy that players can have in this kind of race, on both cars.</summary>
    public static List<TeamImprovement> GetStrategies(GameContent content, RaceKind kind)
    {
        // Kinds of race without a championship of their own are treated as class A when cards are
        // checked for being unlocked. Of the cards that share a strategy number, the one with the
        // highest trait ID is taken: 300107 and 300207 would both be number 7, and 300207 would be
        // used.
        var championshipClass = content.Championship(kind.Championship)?.Class ?? ChampionshipData.ChampionshipClass.A;
        return
        [
            .. content.Cards.Strategies
                .Where(card => Unlocks.IsItemUnlocked(card, kind.Series, (int)championshipClass))
                .GroupBy(card => GetStrategyNumber(card.TraitID)).OrderBy(cards => cards.Key)
                .Select(cards => (Number: cards.Key, Trait: cards.Max(card => card.TraitID)))
                .Select(strategy => new TeamImprovement($"M{strategy.Number}",
                    DescribeEffect(content.RaceTraitsById[strategy.Trait]), (team, hasStrategy) =>
                    {
                        // A strategy that the car already has is removed in both cases. The
                        // comparison is therefore between this card and no strategy at all, not
                        // between this card and the team's own.
                        team.Car1Traits = ReplaceStrategy(team.Car1Traits, hasStrategy ? strategy.Trait : null);
                        team.Car2Traits = ReplaceStrategy(team.Car2Traits, hasStrategy ? strategy.Trait : null);
                    }))
        ];
    }

    /// <summary>The number that a strategy's cards of all three rarities have in common.</summary>
    private static int GetStrategyNumber(int traitId) => traitId % 100;

    /// <summary>
    /// Lists the names of the bonuses, then the conditions, each after "if". A trait without
    /// conditions shows only its bonuses.
    /// </summary>
    private static string DescribeEffect(RaceTraitSharedLocal trait) =>
        string.Join(", ",
            [.. trait.BonusesVals!.Keys, .. trait.ConditionsBools?.Keys.Select(name => $"if {name}") ?? []]);

    private static int[] ReplaceStrategy(int[] traits, int? strategy)
    {
        var others = traits.Where(trait => trait < FirstStrategyTraitId);
        // Returns a new array in both cases and leaves the given one as it is. The new strategy
        // goes to the end.
        return strategy is { } newTrait ? [.. others, newTrait] : [.. others];
    }
}

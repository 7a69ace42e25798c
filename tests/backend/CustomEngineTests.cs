using Backend;
using Career;

namespace Tests;

/// <summary>The engine that a team of the top series develops anew every week.</summary>
public class CustomEngineTests
{
    private static TestCareer OnDay(int day, int week = 0)
    {
        var career = new TestCareer();
        var now = Calendar.DayIndex(TestCareer.Start.UtcDateTime);
        career.Clock.Hold(Calendar.DayStart(now - now % TournamentClock.TotalDays + TournamentClock.TotalDays * (1 + week) + day).AddHours(1));
        career.Restart();
        career.ChangeRecord(call =>
        {
            var progress = call.CareerProgress;
            (progress.Series, progress.Championship) = (6, 64);
            call.Player[CurrencyType.Money] = 1_000_000;
            call.Player[CurrencyType.InstantResearchTokens] = 9;
            Array.Fill(call.Materials.DevItems, 9_999);
            (call.Headquarters.HQLevel, call.Headquarters.StaffLevel) = (10, 20);
            call.Headquarters.Engineer!.contractRaces = 8;
        });
        return career;
    }

    private static void Build(TestCareer career, int column, int index)
    {
        career.Call(server => server.CustomEngine_ResearchUpgrade(new() { column = column, index = index }));
        career.Call(server => server.CustomEngine_Rush());
        career.Call(server => server.CustomEngine_TryFinishBuild());
    }

    [Theory]
    [InlineData(0, 3)]
    [InlineData(1, 4)]
    [InlineData(6, 9)]
    public void Three_columns_are_open_on_the_first_day_and_one_more_each_day(int day, int open)
    {
        using var career = OnDay(day);
        for (var column = 0; column < Math.Min(open, 5); column++) Build(career, column, 0);
        var engine = career.Call(server => server.CustomEngine_TryFinishBuild()).Engine!.Data;
        Assert.Equal(Math.Min(open, 5), engine.Completed.Count);
        if (open < 5) career.CallRefused(server => server.CustomEngine_ResearchUpgrade(new() { column = open }));
        Assert.Equal(open, CustomEngineRules.OpenColumns(new() { Cols = new CustomEngineTechTree.UpgradeSlot[12][] }, TournamentClock.At(career.Clock.GetUtcNow().UtcDateTime).GlobalIndex));
    }

    [Fact]
    public void Only_modes_that_save_fuel_go_to_the_first_place()
    {
        using var career = OnDay(0);
        var engine = career.Call(server => server.CustomEngine_MarkAsSeen()).Engine!.Data;
        Assert.True(CustomEngineRules.IsSavingMode(engine.Modes[0]));
        var other = engine.Modes.First(mode => !CustomEngineRules.IsSavingMode(mode));
        career.CallRefused(server => server.CustomEngine_SetMode(new() { index = 0, mode = other }));

        // The first slot only takes fuel-saving modes. Swapping the modes of two slots can't put another one there, either.
        career.CallRefused(server => server.CustomEngine_SetMode(new() { index = 1, mode = engine.Modes[0] }));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void A_mode_goes_to_the_car_that_it_was_chosen_for(int car)
    {
        using var career = OnDay(0);
        var before = Modes(career.Call(server => server.CustomEngine_MarkAsSeen()));
        var after = Modes(career.Call(server => server.CustomEngine_SetMode(new() { CarId = car, index = 1, mode = before[car][2] })));
        Assert.Equal([before[car][0], before[car][2], before[car][1]], after[car]);
        Assert.Equal(before[1 - car], after[1 - car]);

        static List<int>[] Modes(CustomEngineResponse reply) => [CustomEngineRules.ModesOf(reply.Engine!.Data, 0), CustomEngineRules.ModesOf(reply.Engine.Data, 1)];
    }

    [Fact]
    public void Each_week_brings_a_new_engine_from_another_tree_that_is_worth_as_much()
    {
        var trees = new List<(int Id, int Perf, int Rel, int FE)>();
        for (var week = 0; week < TournamentClock.Rosters; week++)
        {
            using var career = OnDay(6, week);
            var engine = career.Call(server => server.CustomEngine_Reset()).Engine!.Data;
            var tree = career.Server.TitleData.Authored<CustomEngineTechTree[]>("CustomEngineTechTree").Single(tree => tree.ID == engine.EngineID);
            var steps = career.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses").Where(step => tree.Cols.SelectMany(column => column).Any(slot => slot.ID == step.ID)).ToArray();
            trees.Add((tree.ID, tree.Perf + steps.Sum(step => step.Perf ?? 0), tree.Rel + steps.Sum(step => step.Rel ?? 0), tree.FE + steps.Sum(step => step.FE ?? 0)));
        }
        Assert.Equal(TournamentClock.Rosters, trees.Select(tree => tree.Id).Distinct().Count());
        Assert.Single(trees.Select(tree => (tree.Perf, tree.Rel, tree.FE)).Distinct());
    }

    [Fact]
    public void A_research_costs_what_it_says_once_and_a_lack_of_anything_refuses_it()
    {
        using var career = OnDay(0);
        var bonus = career.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses")[0];
        career.Call(server => server.CustomEngine_Reset());
        career.ChangeRecord(call => call.Player[CurrencyType.Money] = bonus.MN!.Value - 1);
        career.CallRefused(server => server.CustomEngine_ResearchUpgrade(new()));
        var free = 0;
        career.ChangeRecord(call => (call.Player[CurrencyType.Money], free) = (bonus.MN!.Value + 5, FactoryFunctions.FreeStaff(call)));
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        Assert.Equal(5, career.Money);
        career.ChangeRecord(call => Assert.Equal(free - bonus.Staff, FactoryFunctions.FreeStaff(call)));
    }

    [Fact]
    public void Each_step_brings_what_it_says_and_is_finished_at_once_for_one_token()
    {
        using var career = OnDay(6);
        career.ChangeRecord(call =>
        {
            var (functions, engine) = (new CustomEngineFunctions(call), CustomEngineFunctions.Current(call).Data);
            var steps = call.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses").ToDictionary(step => step.ID);
            var tree = call.Server.TitleData.Authored<CustomEngineTechTree[]>("CustomEngineTechTree").Single(tree => tree.ID == engine.EngineID);
            foreach (var (column, slots) in tree.Cols.Index())
                foreach (var (index, slot) in slots.Index())
                {
                    (call.Player[CurrencyType.Money], call.Player[CurrencyType.Tokens], call.Player[CurrencyType.InstantResearchTokens]) = (1_000_000, 1_000, 9);
                    var (step, before) = (steps[slot.ID], (engine.Perf, engine.Rel, engine.FE));
                    functions.CustomEngine_ResearchUpgrade(new() { column = column, index = index });
                    Assert.Single(tree.Cols.Index().SelectMany(other => other.Item.Index().Select(place => CustomEngineRules.StateOf(engine, tree, other.Index, place.Index, 6))), Project.State.InProgress);
                    for (var press = 0; press < 2; press++) functions.CustomEngine_Rush();
                    functions.CustomEngine_TryFinishBuild();
                    Assert.Equal((before.Perf + (step.Perf ?? 0), before.Rel + (step.Rel ?? 0), before.FE + (step.FE ?? 0), 8),
                        (engine.Perf, engine.Rel, engine.FE, call.Player[CurrencyType.InstantResearchTokens]));
                    Assert.True((step.Mode is not { } mode || engine.Modes.Contains(mode)) && (step.Trait is not { } trait || engine.Traits.Contains(trait)));
                }

            call.Deck.Engines[1].ItemId = call.Content.Cards.Engines.Find(card => card.IsCustom)!.ID;
            var driven = Teams.OfPlayer(call, call.Player).Cars[1].Engine;
            Assert.Equal((engine.Perf, engine.Rel, engine.FE), (driven.TopSpeedBase, driven.ReliabilityBase, driven.FuelEfficiencyBase));
        });
    }

    [Fact]
    public void Research_that_the_week_leaves_no_time_for_is_sold_only_to_who_can_finish_it_at_once()
    {
        using var career = OnDay(6);
        var step = career.Server.TitleData.Authored<CustomEngineBonus[]>("CustomEngineBonuses")[0];
        career.Clock.Move(Calendar.DayStart(Calendar.DayIndex(career.Clock.UtcNow) + 1).AddMinutes(-step.Time) - career.Clock.UtcNow);
        career.ChangeRecord(call => call.Player[CurrencyType.InstantResearchTokens] = 0);
        Assert.Contains("week ends", career.CallRefused(server => server.CustomEngine_ResearchUpgrade(new())));
        career.ChangeRecord(call => call.Player[CurrencyType.InstantResearchTokens] = 1);
        Build(career, 0, 0);
    }

    [Theory]
    [InlineData(true, 18, 50)]
    [InlineData(false, 15, 54)]
    public void The_engineer_puts_one_worn_part_right_after_a_race(bool isPerformance, int performance, int reliability)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            var part = call.Parts.CarParts.Car2[0];
            (part.maxPerformance, part.performance, part.reliability) = (20, 15, 50);
            (call.Headquarters.Engineer!.performance, call.Headquarters.Engineer.reliability) = (3, 4);
        });
        for (var press = 0; press < 2; press++)
        {
            var part = career.Call(server => server.Parts_EngineerImprovePart(new() { CarIndex = 1, IsPerformance = isPerformance })).carParts!.CarParts.Car2[0];
            Assert.Equal((performance, reliability), (part.performance, part.reliability));
        }
    }
}

/*
 * Checks the rules of the weekly custom engine through requests to a server in a temporary career:
 * research, rushing, modes, the name that opponents see and what a race uses. Tests of the engine
 * begin with CreateTopSeriesCareer, which holds the clock on a chosen day of the tournament cycle
 * and gives the account plenty to spend. Build then takes one upgrade through its three requests.
 * Expected refusals go through CallAndGetRefusal, and EditAccount reads or changes the account
 * directly between requests. The last test needs no custom engine: it covers the engineer's repair
 * of a part after a race.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The engine that a team of the top series develops anew every week.</summary>
public class CustomEngineTests
{
    /// <summary>
    /// Subtracting the remainder goes back to the first day of the cycle that contains the start
    /// date. Adding at least one whole cycle then puts the result after the start date for any day
    /// from 0 up. If a cycle had 7 days and the start were day 100, the cycle would begin on day
    /// 98, and day 6 of week 1 would be 98 + 14 + 6 = 118.
    /// </summary>
    private static TestCareer CreateTopSeriesCareer(int day, int week = 0)
    {
        var career = new TestCareer();
        var now = DayAndWeekCalculator.DayIndex(TestCareer.Start.UtcDateTime);
        career.Clock.Hold(DayAndWeekCalculator
            .GetDayStart(now - now % TournamentSchedule.TotalDays + TournamentSchedule.TotalDays * (1 + week) + day)
            .AddHours(1));
        // The restart comes after the clock is held and before the account is edited, so the
        // server that receives the edits has started on the chosen date.
        career.RestartServer();
        career.EditAccount(account =>
        {
            var progress = account.CareerProgress;
            progress.Series = 6;
            progress.Championship = 64;
            // These amounts keep money, materials and staff from being the reason for a refusal.
            // Tests that are about a shortage lower the amount themselves afterwards.
            account.Player[CurrencyType.Money] = 1_000_000;
            account.Player[CurrencyType.InstantResearchTokens] = 9;
            Array.Fill(account.Materials.DevItems, 9_999);
            (account.Headquarters.HQLevel, account.Headquarters.StaffLevel) = (10, 20);
            account.Headquarters.Engineer!.contractRaces = 8;
        });
        return career;
    }

    /// <summary>
    /// Takes an upgrade from order to completion without moving the clock. The order matters: the
    /// rush acts on the research just started and spends one instant research token, and only then
    /// is there something for the last request to finish. The nine tokens of a new career therefore
    /// limit how often this can be called.
    /// </summary>
    private static void Build(TestCareer career, int column, int index)
    {
        career.Call(server => server.CustomEngine_ResearchUpgrade(new() { column = column, index = index }));
        career.Call(server => server.CustomEngine_Rush());
        career.Call(server => server.CustomEngine_TryFinishBuild());
    }

    /// <summary>
    /// The open count is the day plus three: 3 on day 0, 4 on day 1 and 9 on day 6. At most five
    /// columns are built here, so day 6 builds five although the rule counts nine.
    /// </summary>
    [Theory]
    [InlineData(0, 3)]
    [InlineData(1, 4)]
    [InlineData(6, 9)]
    public void Three_columns_of_upgrades_are_available_on_the_first_day_and_one_more_each_day(int day, int open)
    {
        using var career = CreateTopSeriesCareer(day);
        for (var column = 0; column < Math.Min(open, 5); column++) Build(career, column, 0);
        var engine = career.Call(server => server.CustomEngine_TryFinishBuild()).Engine!.Data;
        Assert.Equal(Math.Min(open, 5), engine.Completed.Count);
        // Columns count from zero, so the number of open columns is also the index of the first
        // closed one. On day 0, columns 0 to 2 are built and column 3 must be refused.
        if (open < 5) career.CallAndGetRefusal(server => server.CustomEngine_ResearchUpgrade(new() { column = open }));
        // Twelve columns are more than the nine expected on day 6, so the length of the tree
        // doesn't cap the count. The columns themselves stay null, which works only while the rule
        // doesn't read their slots.
        Assert.Equal(open,
            CustomEngineRules.GetOpenColumnCount(new() { Cols = new CustomEngineTechTree.UpgradeSlot[12][] },
                TournamentSchedule.At(career.Clock.GetUtcNow().UtcDateTime).GlobalIndex));
    }

    [Fact]
    public void Only_fuel_saving_modes_fit_the_first_slot()
    {
        using var career = CreateTopSeriesCareer(0);
        var engine = career.Call(server => server.CustomEngine_MarkAsSeen()).Engine!.Data;
        Assert.True(CustomEngineRules.IsFuelSavingMode(engine.Modes[0]));
        var other = engine.Modes.First(mode => !CustomEngineRules.IsFuelSavingMode(mode));
        career.CallAndGetRefusal(server => server.CustomEngine_SetMode(new() { index = 0, mode = other }));

        // Choosing a mode that another slot already has swaps the modes of both slots. This is refused
        // here, because the first slot would get a mode that doesn't save fuel.
        career.CallAndGetRefusal(server => server.CustomEngine_SetMode(new() { index = 1, mode = engine.Modes[0] }));
    }

    /// <summary>
    /// A hidden team has no engine in the reply at all, which gives a null name. A reported name is
    /// replaced by a neutral one, while the rest of the engine is still sent.
    /// </summary>
    [Theory]
    [InlineData(false, false, "Howler")]
    [InlineData(false, true, "Own Make")]
    [InlineData(true, false, null)]
    public void Opponents_see_the_engine_unless_its_team_hides_its_cards(bool isHidden, bool isNameReported,
        string? name)
    {
        using var career = CreateTopSeriesCareer(0);
        career.Call(server => server.CustomEngine_SetName(new() { Name = "Howler" }));
        career.Call(server => server.Team_SetHideTeamInfo(new() { Display = isHidden }));
        career.EditAccount(account => account.Player.Tag("SANITISE_NAME", isNameReported));
        string? ticket = null;
        // Logging in from another device makes a second player. The login fills in the ticket, and
        // the next request passes it on, so the first player's data is read through an opponent's
        // eyes.
        career.Server.HandleRequest(new LoginRequest("another-device"), ref ticket);
        var reply = (ConfigOrPlayerDataReply)career.Server.HandleRequest(
            new GetReadOnlyDataRequest([PlayerDataKeys.CUSTOM_ENGINE.Name], career.Login.PlayerId), ref ticket).Reply!;
        Assert.Equal(name, reply.Data.Values.Select(Json.Read<CustomEngine>).SingleOrDefault()?.Name);
        // Hiding or replacing the name affects only what others get: the owner still sees the name
        // as it was entered.
        Assert.Equal("Howler", career.Call(server => server.CustomEngine_MarkAsSeen()).Engine!.Name);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void An_engine_mode_changes_only_on_the_car_it_was_chosen_for(int car)
    {
        using var career = CreateTopSeriesCareer(0);
        var previousModes = Modes(career.Call(server => server.CustomEngine_MarkAsSeen()));
        // The chosen mode is already in slot 2 of the same car, so slots 1 and 2 swap. Modes [a,
        // b, c] become [a, c, b], and the other car, at index 1 - car, must keep its order.
        var currentModes = Modes(career.Call(server =>
            server.CustomEngine_SetMode(new() { CarId = car, index = 1, mode = previousModes[car][2] })));
        Assert.Equal([previousModes[car][0], previousModes[car][2], previousModes[car][1]], currentModes[car]);
        Assert.Equal(previousModes[1 - car], currentModes[1 - car]);

        static List<int>[] Modes(CustomEngineResponse reply) =>
        [
            CustomEngineRules.GetCarEngineModes(reply.Engine!.Data, 0),
            CustomEngineRules.GetCarEngineModes(reply.Engine.Data, 1)
        ];
    }

    [Fact]
    public void Each_week_has_a_different_upgrade_tree_with_the_same_total_value()
    {
        var trees = new List<(int Id, int Perf, int Rel, int FE)>();
        for (var week = 0; week < TournamentSchedule.RotatingTournamentCount; week++)
        {
            using var career = CreateTopSeriesCareer(6, week);
            var engine = career.Call(server => server.CustomEngine_Reset()).Engine!.Data;
            var tree = career.Server.TitleData.GetData<CustomEngineTechTree[]>("CustomEngineTechTree")
                .Single(tree => tree.ID == engine.EngineID);
            // A bonus counts once if its ID occurs anywhere in the tree. The total of a week is
            // the tree's own base values plus these bonuses, where a missing value adds zero.
            var steps = career.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses")
                .Where(step => tree.Cols.SelectMany(column => column).Any(slot => slot.ID == step.ID)).ToArray();
            trees.Add((tree.ID, tree.Perf + steps.Sum(step => step.Perf ?? 0),
                tree.Rel + steps.Sum(step => step.Rel ?? 0), tree.FE + steps.Sum(step => step.FE ?? 0)));
        }
        // The IDs must all differ, but the three totals must be the same in every week, so no
        // week's engine can end up stronger than another's.
        Assert.Equal(TournamentSchedule.RotatingTournamentCount, trees.Select(tree => tree.Id).Distinct().Count());
        Assert.Single(trees.Select(tree => (tree.Perf, tree.Rel, tree.FE)).Distinct());
    }

    [Fact]
    public void Research_costs_its_price_once_and_is_refused_without_enough_money()
    {
        using var career = CreateTopSeriesCareer(0);
        var bonus = career.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses")[0];
        career.Call(server => server.CustomEngine_Reset());
        // One unit below the price must be refused. Later the account gets the price plus 5, so
        // exactly 5 must be left even though the same research is requested twice.
        career.EditAccount(account => account.Player[CurrencyType.Money] = bonus.MN!.Value - 1);
        career.CallAndGetRefusal(server => server.CustomEngine_ResearchUpgrade(new()));
        var free = 0;
        career.EditAccount(account =>
        {
            account.Player[CurrencyType.Money] = bonus.MN!.Value + 5;
            free = FactoryRules.GetUnassignedStaffCount(account);
        });
        // An empty request means column 0, index 0. The test relies on that slot costing the money
        // and staff of the first bonus in the list.
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        Assert.Equal(5, career.Money);
        // The staff are compared with the count taken before the research, so a second request
        // that assigned them again would be noticed too.
        career.EditAccount(account =>
            Assert.Equal(free - bonus.Staff, FactoryRules.GetUnassignedStaffCount(account)));
    }

    [Fact]
    public void An_upgrade_of_last_weeks_engine_is_refused_instead_of_paid_for_the_new_one()
    {
        // Day 6 is the last day of the cycle, so moving the clock by one day brings a new engine.
        // Both requests name the same position, and only the upgrade ID tells the old tree from
        // the new one.
        using var career = CreateTopSeriesCareer(6);
        var shown = 0;
        career.EditAccount(account => shown = CustomBuiltEngines.GetTechTree(account).Tree.Cols[0][0].ID);
        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        career.CallAndGetRefusal(server => server.CustomEngine_ResearchUpgrade(new() { upgrade = shown }));
        career.EditAccount(account => shown = CustomBuiltEngines.GetTechTree(account).Tree.Cols[0][0].ID);
        career.Call(server => server.CustomEngine_ResearchUpgrade(new() { upgrade = shown }));
    }

    [Fact]
    public void Each_upgrade_has_its_stated_effect_and_can_be_finished_at_once_for_one_research_token()
    {
        using var career = CreateTopSeriesCareer(6);
        // The whole tree is researched within one edit, calling the engine's functions directly on
        // the account. The engine object is fetched once, so the checks rely on research changing
        // that same object.
        career.EditAccount(account =>
        {
            var engineFunctions = new CustomBuiltEngineFunctions(account);
            var engine = CustomBuiltEngines.GetCurrentEngine(account).Data;
            var steps = account.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses")
                .ToDictionary(step => step.ID);
            var tree = account.Server.TitleData.GetData<CustomEngineTechTree[]>("CustomEngineTechTree")
                .Single(tree => tree.ID == engine.EngineID);
            foreach (var (column, slots) in tree.Cols.Index())
            foreach (var (index, slot) in slots.Index())
            {
                // Currencies are refilled before each upgrade, so the token count afterwards is
                // comparable: 9 before, 8 after. Materials aren't refilled, and the initial 9,999
                // of each must last for the whole tree.
                account.Player[CurrencyType.Money] = 1_000_000;
                account.Player[CurrencyType.Tokens] = 1_000;
                account.Player[CurrencyType.InstantResearchTokens] = 9;
                var step = steps[slot.ID];
                var previousValues = (engine.Perf, engine.Rel, engine.FE);
                // The copy is needed because the comparison below subtracts the amounts after the
                // research from those before it.
                var previousMaterials = account.Materials.DevItems.ToArray();
                engineFunctions.CustomEngine_ResearchUpgrade(new() { column = column, index = index });
                Assert.Equal(step.DevItems,
                    previousMaterials.Zip(account.Materials.DevItems, (before, after) => before - after));
                // Looks at the state of every slot in the tree: exactly one may be in progress,
                // whatever states the others have.
                Assert.Single(tree.Cols.Index().SelectMany(other =>
                        other.Item.Index().Select(place =>
                            CustomEngineRules.GetResearchStepState(engine, tree, other.Index, place.Index, 6))),
                    Project.State.InProgress);
                // The second press finds the research already rushed and must not spend another
                // token, which the expected count of 8 below confirms.
                for (var press = 0; press < 2; press++) engineFunctions.CustomEngine_Rush();
                engineFunctions.CustomEngine_TryFinishBuild();
                Assert.Equal(
                    (previousValues.Perf + (step.Perf ?? 0), previousValues.Rel + (step.Rel ?? 0),
                        previousValues.FE + (step.FE ?? 0), 8),
                    (engine.Perf, engine.Rel, engine.FE, account.Player[CurrencyType.InstantResearchTokens]));
                // Many-sided check in one condition: a step without a mode or trait passes, and a
                // step that has one must have added it to the engine.
                Assert.True((step.Mode is not { } mode || engine.Modes.Contains(mode))
                    && (step.Trait is not { } trait || engine.Traits.Contains(trait)));
            }

            // Fits the custom engine's card to the second car and builds the team as for a race,
            // to show that the researched values reach the car unchanged.
            account.CurrentTeam.Engines[1].ItemId = account.Content.Cards.Engines.Find(card => card.IsCustom)!.ID;
            var raceEngine = RaceTeamBuilder.BuildPlayerTeam(account, account.Player).Cars[1].Engine;
            Assert.Equal((engine.Perf, engine.Rel, engine.FE),
                (raceEngine.TopSpeedBase, raceEngine.ReliabilityBase, raceEngine.FuelEfficiencyBase));
        });
    }

    [Fact]
    public void Research_that_would_not_end_this_week_is_only_allowed_with_a_token_to_finish_it_at_once()
    {
        using var career = CreateTopSeriesCareer(6);
        var step = career.Server.TitleData.GetData<CustomEngineBonus[]>("CustomEngineBonuses")[0];
        // Moves the clock to where the research would end exactly at midnight, when the week ends.
        // A step of 60 minutes would start at 23:00. Even this exact fit must be refused without a
        // token.
        career.Clock.ShiftTime(DayAndWeekCalculator.GetDayStart(DayAndWeekCalculator.DayIndex(career.Clock.UtcNow) + 1)
            .AddMinutes(-step.Time) - career.Clock.UtcNow);
        career.EditAccount(account => account.Player[CurrencyType.InstantResearchTokens] = 0);
        Assert.Contains("week ends", career.CallAndGetRefusal(server => server.CustomEngine_ResearchUpgrade(new())));
        career.EditAccount(account => account.Player[CurrencyType.InstantResearchTokens] = 1);
        Build(career, 0, 0);
    }

    /// <summary>
    /// The engineer adds 3 to performance or 4 to reliability, so 15 becomes 18 or 50 becomes 54,
    /// and the other value stays. The second press must return the same values.
    /// </summary>
    [Theory]
    [InlineData(true, 18, 50)]
    [InlineData(false, 15, 54)]
    public void The_engineer_can_repair_only_one_part_after_a_race(bool isPerformanceRepair, int performance,
        int reliability)
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            var part = account.Parts.CarParts.Car2[0];
            // The maximum of 20 leaves room for the full gain of 3, so the limit doesn't affect
            // the result.
            part.maxPerformance = 20;
            part.performance = 15;
            part.reliability = 50;
            (account.Headquarters.Engineer!.performance, account.Headquarters.Engineer.reliability) = (3, 4);
        });
        for (var press = 0; press < 2; press++)
        {
            var part = career.Call(server =>
                    server.Parts_EngineerImprovePart(new() { CarIndex = 1, IsPerformance = isPerformanceRepair }))
                .carParts!
                .CarParts.Car2[0];
            Assert.Equal((performance, reliability), (part.performance, part.reliability));
        }
        // The improvement is remembered until the next race, which clears it.
        Assert.True(career.Call(server => server.PostRace_GetResultState()).HasImprovedParts);
        career.Race(1, 2);
        Assert.False(career.Call(server => server.PostRace_GetResultState()).HasImprovedParts);
    }
}

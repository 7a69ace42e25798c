/*
 * Runs whole races under the elimination, electric and two-team rule sets, and with the modes for
 * stored energy, and checks the outcome. A test builds a TestRace, which enters the race's
 * simulation context on the current thread until it is disposed. It then advances the race with
 * RunUntil, which fails if the race ends before the condition is met, or with RunToEnd, whose
 * callback looks at the cars while they race. Laps in car.timer.lap count from zero.
 */
using VLTShared;

namespace Tests;

public class SpecialRaceModeTests
{
    private static RaceDefinition CreateSetup(string ruleSet, int laps = 10) =>
        new(Circuit.ECircuit.Tondela) { RuleSet = ruleSet, Laps = laps };

    /// <summary>
    /// The index in the array is the lap, and the value is how many cars may go on after it, with
    /// -1 for a lap that eliminates nobody. The first and the last lap are always -1, so a race of
    /// two laps eliminates no one, while one of three laps goes from 20 cars to 5 in its middle
    /// lap.
    /// </summary>
    [Theory]
    [InlineData(20, 10, new short[] { -1, 19, 18, 17, 16, 15, 14, 13, 5, -1 })]
    [InlineData(20, 5, new short[] { -1, 18, 16, 5, -1 })]
    [InlineData(20, 3, new short[] { -1, 5, -1 })]
    [InlineData(20, 2, new short[] { -1, -1 })]
    public void Only_a_quarter_of_the_cars_finish_an_elimination_race(int carCount, int laps,
        short[] expectedRemainingCarCounts) =>
        Assert.Equal(expectedRemainingCarCounts, EliminationModeDirector.GetRemainingCarCountsByLap(carCount, laps));

    [Theory]
    [InlineData(1)]
    [InlineData(49)]
    public void Each_lap_of_an_elimination_race_eliminates_the_right_number_of_cars(int seed)
    {
        using var race = new TestRace(CreateSetup("Elimination"), seed: seed);
        var left = race.Session.raceDirector.eliminationModeDirector.eliminationLapThreshold!;
        var brokenDownCars = new HashSet<int>();
        race.Race.RunToEnd(() =>
        {
            var racing = 0;
            var eliminatedCount = 0;
            var first = 0;
            var last = int.MaxValue;
            foreach (var car in race.Cars)
            {
                // Elimination is tested first because eliminated cars also count as out of the
                // race. In the other order they would end up among the cars that broke down.
                if (car.behaviourManager.isEliminated)
                    eliminatedCount++;
                else if (car.behaviourManager.isOutOfRace)
                    brokenDownCars.Add(car.id);
                else
                {
                    racing++;
                    first = Math.Max(first, car.timer.lap);
                    last = Math.Min(last, car.timer.lap);
                }
            }
            // The limit of a lap is checked once even the last racing car has completed it. If
            // that car has completed 2 laps of 10, left[1] allows 19 cars. When no car is racing,
            // last is still int.MaxValue, the lookup gives 0 and the check is skipped.
            if (last > 0 && left.ElementAtOrDefault(last - 1) is > 0 and var max)
                Assert.True(racing <= max, $"{racing} cars go on after lap {last}.");
            // Nobody may be eliminated ahead of the leader's lap. With 3 laps completed, the last
            // positive value of -1, 19, 18 is 18, so at most 2 cars are out. After one lap there
            // is only -1, and the default of 20 allows none.
            var carCountAfterElimination = left.Take(first).LastOrDefault(count => count > 0, (short)20);
            Assert.True(eliminatedCount <= 20 - carCountAfterElimination,
                $"{eliminatedCount} cars are out in lap {first}.");
        });
        // A car that has broken down stays a breakdown and must not be marked as eliminated later
        // on.
        Assert.All(brokenDownCars, id => Assert.False(race.Car(id).behaviourManager.isEliminated));
        var standings = race.Session.standings;
        Assert.Equal(20, standings.Count);
        // The last elimination leaves 5 cars, and one of these may still break down before the
        // finish.
        Assert.InRange(standings.Count(car => !car.behaviourManager.isOutOfRace), 4, 5);
        Assert.All(standings.TakeLast(15), car => Assert.True(car.behaviourManager.isOutOfRace));
    }

    [Fact]
    public void Of_two_cars_close_together_the_one_behind_is_eliminated()
    {
        using var race = new TestRace(CreateSetup("Elimination"));
        // RunUntil tests its condition once per frame. With a single step in each frame, it sees
        // the gap between the cars before every step.
        race.Race.UseOneStepPerFrame();
        var eliminationDirector = race.Session.raceDirector.eliminationModeDirector;
        var standings = race.Session.standings;
        var left = eliminationDirector.eliminationLapThreshold!.ToArray();
        var lap = -1;
        race.RunUntil(() =>
        {
            // The places have to match the current positions, because the search below picks cars
            // by their index in the standings.
            StandingsUpdater.UpdateStandings();
            // For 19 remaining cars, standings[18] is the last to stay and standings[19] the first
            // to go. FindIndex gives -1 while no lap has such a pair, so the race goes on until
            // the result is positive.
            return (lap = Array.FindIndex(left,
                    carCount => carCount > 0
                        && IsPassedWithinSimulationStep(standings[carCount - 1], standings[carCount])))
                > 0;
        });
        var carAhead = standings[left[lap] - 1];
        var carBehind = standings[left[lap]];

        // Cars move one after the other within a simulation step. In the middle of this step, the car behind has
        // already moved past the car ahead, which hasn't moved yet. Even so, the car behind must be eliminated.
        foreach (var car in race.Cars)
        {
            if (car == carAhead) eliminationDirector.TryEliminateVehicles(left[lap] - 1, lap);
            car.SimulationUpdate();
        }
        // This completes the step that the loop above has run by hand, so that the eliminations
        // are checked after a full update of cars and session.
        race.Session.SimulationUpdate();
        Assert.Equal((false, true), (carAhead.behaviourManager.isEliminated, carBehind.behaviourManager.isEliminated));

        // Cars are updated in order of their id, so the car behind needs the lower one to move
        // first. The car ahead must be faster, so that it is in front again once both have moved.
        static bool IsPassedWithinSimulationStep(RacingVehicle carAhead, RacingVehicle carBehind) =>
            carAhead.id > carBehind.id && carAhead.speed > carBehind.speed && carBehind.speed > 60
            && GetTrackDistance(carAhead) - GetTrackDistance(carBehind) is > 2 and < 3;

        static float GetTrackDistance(RacingVehicle car) =>
            car.pathController.GetDistanceAlongPath(PathController.PathType.Track);
    }

    [Fact]
    public void Electric_cars_collect_their_boost_and_are_faster_with_it()
    {
        using var race = new TestRace(CreateSetup("Electric"));
        var carsBoostedByAttackMode = new HashSet<int>();
        var simulationStepsWithTimeGain = 0;
        var carsBoostedByFans = new HashSet<int>();
        var carPositionsAcrossRoad = new List<float>();
        race.Race.RunToEnd(() =>
        {
            foreach (var car in race.Cars)
            {
                if (car.fanBoostController.isActive) carsBoostedByFans.Add(car.id);
                // Positions are collected only while a car is arming its boost, which is when it
                // heads for the zone. Their average would otherwise be that of normal driving.
                if (car.attackModeController.mode == AttackModeController.Mode.Arming)
                    carPositionsAcrossRoad.Add(car.pathController.GetCurrentPath().pathSpace);
                if (car.attackModeController.mode != AttackModeController.Mode.Active) continue;
                carsBoostedByAttackMode.Add(car.id);
                // A negative time cost is a gain. The impact is read only while the mode is
                // active, because of the continue above.
                if (car.performance.GetPerformanceImpact(SessionPerformance.Impacts.AttackModePerformance)!.timeCost
                    < 0)
                    simulationStepsWithTimeGain++;
            }
        });
        Assert.InRange(carsBoostedByAttackMode.Count, 18, 20);
        Assert.InRange(carsBoostedByFans.Count, 18, 20);
        Assert.True(simulationStepsWithTimeGain > 0);
        // To get the boost, cars must drive through a zone on the left of this circuit's road.
        Assert.InRange(carPositionsAcrossRoad.Average(), -1, -0.5f);
        Assert.All(race.Session.standings, car => Assert.Equal(0, car.timer.stops));
    }

    /// <summary>
    /// Both measurements use seeds 1 to 5 and a car that drives alone, so the attack mode is the
    /// only difference between them. The car belongs to a player and thus waits for the test's
    /// order.
    /// </summary>
    [Theory]
    [InlineData(Circuit.ECircuit.Monaco)]
    [InlineData(Circuit.ECircuit.Paris)]
    public void Attack_mode_gains_more_time_than_the_detour_through_its_zone_costs(Circuit.ECircuit circuit)
    {
        Assert.True(MeasureRaceTime(true) < MeasureRaceTime(false));

        // Adds up the times of five races, because chance could make as much difference in a single one.
        float MeasureRaceTime(bool hasAttackMode) => Enumerable.Range(1, 5).Sum(seed =>
        {
            using var race = new TestRace(new(circuit) { RuleSet = "Electric", Laps = 4 }, players: 1, seed: seed);
            var car = race.Car(0);
            race.Race.LetOnlyThisCarDrive(car);
            race.RunUntil(() => race.Session.lap == 2);
            if (hasAttackMode) car.attackModeController.SetMode(AttackModeController.Mode.ArmOnNextAttackZone);
            // Laps count from zero, so at 4 all laps of the race are complete and lapData holds
            // their times.
            race.RunUntil(() => car.timer.lap == 4);
            return car.timer.lapData.Sum(lap => lap.time);
        });
    }

    [Fact]
    public void A_vote_boosts_one_of_the_voters_own_cars_for_a_lap()
    {
        using var race = new TestRace(CreateSetup("TwoTeams"), players: 10);
        var twoTeamModeDirector = race.Session.raceDirector.teamModeDirector;
        // Two teams vote for each of the laps 3, 5 and 7.
        Assert.Equal([3, 3, 5, 5, 7, 7], twoTeamModeDirector.votes.Select(vote => (int)vote.boostLap));
        Assert.All(twoTeamModeDirector.GetTeams(TeamType.Red), team => Assert.Equal(1, team.teamID % 2));

        var vote = twoTeamModeDirector.votes[0];
        // A vote by someone other than the voter, or for an option that isn't offered, is ignored,
        // and the value stays at -1, which means not voted.
        twoTeamModeDirector.Vote(vote.voteID, "a stranger", vote.voteOptions[0]);
        twoTeamModeDirector.Vote(vote.voteID, vote.voter, 99);
        Assert.Equal(-1, vote.vote);
        // The first valid vote is final. The second one, for another option, changes nothing.
        twoTeamModeDirector.Vote(vote.voteID, vote.voter, vote.voteOptions[1]);
        twoTeamModeDirector.Vote(vote.voteID, vote.voter, vote.voteOptions[0]);
        Assert.Equal(vote.voteOptions[1], vote.vote);

        var voter = race.Race.Race.gameData.GetTeamByPlayFabId(vote.voter)!;
        // The carID of a vote is an index into the voter's own cars, not the id of a car in the
        // race.
        var car = race.Race.Race.vehicleManager.GetVehiclesByTeam(voter)[vote.carID];
        race.RunUntil(() => car.teamModeBoostController.isActive);
        Assert.Equal(vote.boostLap, car.timer.lap);
        race.RunUntil(() => car.teamModeBoostController.mode == TeamModeBoostController.Mode.Used);
    }

    [Fact]
    public void Even_in_a_long_race_each_team_votes_only_once_on_which_car_gets_a_boost()
    {
        using var race = new TestRace(CreateSetup("TwoTeams", 25));
        // Twenty cars make ten teams, so ten votes are one for each team, although 25 laps would
        // have room for more.
        Assert.Equal(10, race.Session.raceDirector.teamModeDirector.votes.Count);
    }

    [Theory]
    [InlineData("POWER_MODE", ERSController.Mode.Power, "pace")]
    [InlineData("HYBRID_MODE", ERSController.Mode.Hybrid, "fuel")]
    [InlineData("PUSH_TO_PASS", ERSController.Mode.PushToPass, "pace attack")]
    [InlineData("DEFENCE_MODE", ERSController.Mode.Defence, "defence")]
    public void Stored_energy_is_used_up_and_gives_the_advantages_of_its_mode(string bonus, ERSController.Mode mode,
        string improvedStatNames)
    {
        // The JSON leaves trait 1 as the only one in the race, and the first car of each team gets
        // it. TestRace has emptied the traits of both cars before editTeam is called.
        using var race = new TestRace(
            players: 1, traits: $$"""[{ "ID": 1, "BonusesBools": { "{{bonus}}": true } }]""",
            editTeam: (_, team) => team.Car1Traits = [1]);
        // A safety car would stop cars from using their energy.
        race.Session.raceDirector.safetyCarDirector.SetState(SafetyCarDirector.State.InActive);
        var car = race.Car(0);
        var energyController = car.ERSController;
        energyController.SetERSMode(mode);
        Assert.True(energyController.IsInDefaultMode(), "On the first lap the energy stays where it is.");

        race.RunUntil(() => car.timer.lap == 1);
        var carStatsBefore = GetCarStats();
        // The mode has to be ordered again, because the order on the first lap had no effect. The
        // stats are read just before, so that the comparison shows what the mode changes.
        energyController.SetERSMode(mode);
        race.RunUntil(() => energyController.GetCharge01() < 0.5f);
        var carStatsAfter = GetCarStats();
        // The sequences are compared in order, so several names must be listed as GetCarStats adds
        // them, such as pace before attack. A stat that improves without being listed also fails
        // the test.
        Assert.Equal(improvedStatNames.Split(' '),
            carStatsBefore.Keys.Where(statName => carStatsAfter[statName] > carStatsBefore[statName]));

        // Nobody switches the mode off here. The controller must return to its default by itself
        // once the charge is nearly used up.
        race.RunUntil(() => energyController.IsInDefaultMode());
        Assert.InRange(energyController.GetCharge01(), 0, 0.1f);

        // Time cost and fuel burn are negated, so that a higher value is better for all four
        // stats.
        Dictionary<string, float> GetCarStats() => new()
        {
            ["pace"] = -car.performance.GetPerformanceImpact(SessionPerformance.Impacts.ERSPerformance)!.timeCost,
            ["fuel"] = -car.performance.fuel.GetFuelBurnRate(),
            ["attack"] = car.driver.stats.overtaking,
            ["defence"] = car.driver.stats.defending,
        };
    }
}

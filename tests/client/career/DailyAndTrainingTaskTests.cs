/*
 * Checks a fresh ObjectiveManager in each test: how dealt daily tasks are kept and counted, and
 * how training is priced.
 */
using Career;
using Tests.Interface;

namespace Tests;

/// <summary>Daily tasks and training tasks.</summary>
public sealed class DailyAndTrainingTaskTests : InterfaceTest
{
    private static ItemInstance Card(string itemClass) => new() { ItemClass = itemClass };

    [Fact]
    public void Daily_tasks_count_new_cards_of_the_required_rarity_up_to_the_goal()
    {
        var objectiveManager = new ObjectiveManager();
        objectiveManager.OnRollDailyObjectives(
            [new(1, 0, 2, 3, false), new(99, 0, 0, 1, false), new(2, 0, 0, 2, false)]);
        // The task with ID 99 is dropped, and the other two keep their order.
        Assert.Equal([1, 2], objectiveManager.currentDailyObjectives.Select(task => task.id));
        objectiveManager.currentDailyObjectives[0].type = ObjectiveManager.ObjectiveTypeID.EarnCard;
        objectiveManager.currentDailyObjectives[1].type = ObjectiveManager.ObjectiveTypeID.EarnEpic;

        // All three cards count for EarnCard but just one for EarnEpic, so the values are 3 and 1
        // and the first task alone is complete.
        objectiveManager.IncrementCardObjectives([Card("DE"), Card("EL"), Card("LE")]);
        Assert.Equal([3, 1], objectiveManager.currentDailyObjectives.Select(task => task.value));
        Assert.Equal(1, objectiveManager.GetCompletedDailyObjectiveCount());
    }

    [Fact]
    public void Training_costs_more_with_each_level_until_there_is_no_higher_one()
    {
        var objectiveManager = new ObjectiveManager();
        // Collects costs up to the first level without a positive one, so costs.Length + 1 is the
        // next level and must give -1. Comparing with the sorted list lets neighbouring levels
        // cost the same.
        var costs = Enumerable.Range(1, 20)
            .Select(level => objectiveManager.GetTrainingUpgradeCost(level, TrainingFacilityType.Driver))
            .TakeWhile(cost => cost > 0).ToArray();
        Assert.NotEmpty(costs);
        Assert.Equal(costs.Order(), costs);
        Assert.Equal(-1, objectiveManager.GetTrainingUpgradeCost(costs.Length + 1, TrainingFacilityType.Driver));
        var (lightTraining, standardTraining, intenseTraining) = objectiveManager.GetTrainingObjectiveDifficulties();
        Assert.True(lightTraining!.GetCost(0) < standardTraining!.GetCost(0)
            && standardTraining.GetCost(0) < intenseTraining!.GetCost(0) && lightTraining.GetCost(9) == 0);
    }
}

/*
 * Saves how far a player has got in the tutorial and hands out the rewards of the checkpoint he
 * reaches. Progress is the position of the stored step in the title data's list, so the order of
 * that list decides which steps count as passed. Seen tooltips are stored separately.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the tutorial of a new career.</summary>
public sealed class TutorialFunctions(ServerFunctionCall call) : ITutorialFunctions
{
    /// <summary>
    /// Stores that the player has reached a step of the tutorial, and
    /// pays its rewards. Steps that he has already passed are ignored.
    /// </summary>
    public TutorialSeenResponse Tutorials_OnTutorialSeen(RequestOnTutorialSeen request)
    {
        var steps = call.Server.TitleData.GetData<VersionedTutorialData>("TutorialData").Data;
        var index = steps.FindIndex(step => step.Id == request.tutorialID);
        if (index < 0 || !steps[index].isCheckpoint) throw new RefusedException("This tutorial step can't be saved.");
        // This is -1 for a player without a checkpoint, and also if his stored step is missing
        // from the list. Any checkpoint then counts as new.
        var previousStepIndex = call.Player.Has(PlayerDataKeys.CHECKPOINT_DATA_KEY)
            ? steps.FindIndex(step => step.Id == call.Player.Get(PlayerDataKeys.CHECKPOINT_DATA_KEY))
            : -1;
        var result = new TutorialSeenResponse { Success = true };
        if (index <= previousStepIndex) return result;

        call.Player.Set(PlayerDataKeys.CHECKPOINT_DATA_KEY, request.tutorialID);
        // If the last active step has index 7, checkpoint 7 or 8 finishes the tutorial, but 6
        // doesn't.
        if (steps.FindLastIndex(step => step.isActive) <= index)
            call.Player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, true);
        var chosenItemIds = steps[index].optionData.Find(option => option.optionId == request.itemChoiceId)?.itemIds
            ?? [];
        result.UserItemResponse.AddRange((steps[index].itemIds ?? []).Concat(chosenItemIds)
            .Select(call.GiveInventoryItem).OfType<ItemInstance>());
        // Money and tokens are reported as new totals, so they skip the reward list at the loop's
        // end. The ID "DI3" adds to development item 3.
        foreach (var reward in steps[index].rewardData)
        {
            if (reward.RewardID is "D1XP" or "D2XP")
                call.Driver(call.CurrentTeam.Drivers[reward.RewardID == "D1XP" ? 0 : 1].ItemId).State.XP +=
                    reward.Amount;
            else if (reward.RewardID is ['D', 'I', >= '0' and <= '8'])
                call.Materials.DevItems[reward.RewardID[2] - '0'] += reward.Amount;
            else if (reward.RewardID == "MN")
            {
                call.Player.Earn(CurrencyType.Money, reward.Amount);
                result.MoneyData.MN = call.Player.Money;
                continue;
            }
            else if (reward.RewardID == "PT")
            {
                call.Player.Earn(CurrencyType.Tokens, reward.Amount);
                result.MoneyData.PT = call.Player.Tokens;
                continue;
            }
            result.Rewards.Add(reward);
        }
        return result;
    }

    /// <summary>
    /// Replaces the stored list, keeping the first 500 different tooltips.
    /// </summary>
    public void Tutorials_OnTooltipSeen(RequestOnTooltipSeen request) =>
        call.Player.Set(PlayerDataKeys.TOOLTIPS, request.tooltips.Distinct().Take(500).ToList());
}

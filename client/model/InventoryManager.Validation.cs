/// <summary>
/// The player's cards and other items. This file checks the cards at every start of the
/// game: it replaces engines and strategies in the team's cars that an update of the
/// game has locked again, removes duplicate cards, and merges two copies of an engine.
/// </summary>
public sealed partial class InventoryManager
{
    public bool hasBeenValidated { get; private set; }
    public bool mHasBeenValidated => hasBeenValidated;

    public void ValidatePlayerCards()
    {
        hasBeenValidated = false;
        BackendClient.Send(server => server.Validate_PlayerCards(), result =>
        {
            if (!isReady) return;
            AddInventoryItems(result.Items);
            if (result.HasBeenUpdated) ReplaceLockedEnginesAndStrategies();
            if (result.SponsorData != null) Game.instance.userDataManager.SetSponsorData(result.SponsorData);
            FindAndRemoveDuplicateCards();
        }, () =>
        {
            if (isReady) FindAndRemoveDuplicateCards();
        }, onError: PlayFabUtils.OnErrorCallback);
    }

    private void ReplaceLockedEnginesAndStrategies()
    {
        var team = Game.instance.player.team;
        if (Game.instance.titleDataManager.validationDefaultCards is not { } defaultCards) return;
        var (car1, car2) = (team.GetCar(0), team.GetCar(1));
        if (car1 is not { engine: not null, strategy: not null }
            || car2 is not { engine: not null, strategy: not null })
            return;

        var haveEnginesChanged = ReplaceEngineIfLocked(car1, defaultCards.Car1_Engine)
            | ReplaceEngineIfLocked(car2, defaultCards.Car2_Engine);
        var haveStrategiesChanged =
            ReplaceStrategyIfLocked(car1, car2, defaultCards.Car1_Strategy, defaultCards.Car2_Strategy)
            | ReplaceStrategyIfLocked(car2, car1, defaultCards.Car2_Strategy, defaultCards.Car1_Strategy);
        if (!haveEnginesChanged && !haveStrategiesChanged) return;

        team.RefreshTraits();
        team.SubmitTeamToPlayfab(false);
        Game.instance.popupNotificationQueue.AddNotificationToQueue(haveEnginesChanged
            ? PopupNotificationQueue.NotificationType.UpdateEngineAndStrategyReset
            : PopupNotificationQueue.NotificationType.UpdateStrategyReset);
    }

    /// <summary>
    /// Replaces an engine that isn't unlocked any more. The default engine is used
    /// even if the player doesn't own it, so that no car is left without one.
    /// </summary>
    private bool ReplaceEngineIfLocked(Car car, string defaultEngineId)
    {
        if (IsUnlocked(car.engine!.data) || GetEngineOrDefaultCard(defaultEngineId) is not { } engine) return false;
        car.engine = engine;
        return true;
    }

    private bool ReplaceStrategyIfLocked(Car car, Car other, string defaultStrategyId, string alternativeStrategyId)
    {
        if (car.strategy!.data is { } data && IsUnlocked(data)) return false;
        car.SetStrategy(GetStrategyCard(other.strategy!.itemId == defaultStrategyId
            ? alternativeStrategyId
            : defaultStrategyId));
        return true;
    }

    private void FindAndRemoveDuplicateCards()
    {
        var removed = new List<string>();
        foreach (var duplicateCards in mDrivers.GroupBy(card => card.itemId).Where(group => group.Count() > 1)
            .Select(group => group.ToList()).ToList())
        {
            // The player may have several copies of a driver's card. If he is negotiating a contract
            // with the driver, keep the copy that contains the state of these contract talks.
            var left = duplicateCards.Count;
            foreach (var copy in duplicateCards)
            {
                if (left == 1) break;
                if (!copy.CanBeSafelyRemoved()) continue;
                removed.Add(copy.itemInstanceId);
                mDrivers.Remove(copy);
                left--;
            }
        }
        foreach (var duplicateCards in mStrategies.GroupBy(card => card.itemId).Where(group => group.Count() > 1)
            .Select(group => group.SkipLast(1).ToList()).ToList())
        {
            removed.AddRange(duplicateCards.Select(copy => copy.itemInstanceId));
            mStrategies.RemoveAll(duplicateCards.Contains);
        }

        if (removed.Count == 0)
            FindAndMergeDuplicateEngines();
        else
            BackendClient.Send(server => server.Validate_RemoveDuplicates(new() { duplicates = removed }),
                _ => FindAndMergeDuplicateEngines());
    }

    private void FindAndMergeDuplicateEngines()
    {
        var duplicateIds = mEngines.GroupBy(card => card.itemId).Where(group => group.Count() > 1)
            .Select(group => group.Key).ToList();
        if (duplicateIds.Count == 0)
        {
            hasBeenValidated = true;
            return;
        }
        BackendClient.Send(server => server.Engines_MergeDuplicates(new() { duplicates = duplicateIds }), merged =>
        {
            foreach (var engine in merged)
            {
                mEngines.RemoveAll(card => card.itemId == engine.ItemId);
                mEngines.Add(new(engine));
            }
            hasBeenValidated = true;
        }, () => hasBeenValidated = true, onError: PlayFabUtils.OnErrorCallback);
    }
}

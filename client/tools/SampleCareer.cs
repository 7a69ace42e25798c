/*
 * Writes a career in progress into the running game, and opens pages and dialogs that need one.
 * Fill comes first: it sets the championship, fills the inventory and seats two drivers. Prepare
 * then finds unhired drivers to open a page about, and Show finds a current championship and a
 * first driver for its dialogs. All of them change Game.instance itself, so what one call sets is
 * still there for the next.
 */
using Career;

/// <summary>Puts the sample game's player where there is something to see: third tier, class C, half-way to promotion.</summary>
public static class SampleCareer
{
    public static void Fill()
    {
        var (game, place) = (Game.instance, Game.instance.player.playerChampionshipData.data);
        // The series counts from 0, so 2 is the third tier. This must be set before the drivers
        // are chosen below, since IsUnlocked is asked of this same place.
        var championship = game.titleDataManager.career.Championship(6)!;
        (place.Series, place.Championship, place.HasJoinedSeries, place.Promoted) = (2, championship.ID, true, false);
        place.ChampionshipPoints[championship.IDString] = 212;
        place.Results[championship.IDString] = [38, 44, 27];
        place.Results["C5"] = [40, 35, 41, 38];
        game.player.playerChampionshipData.raceIndex = 0;

        // A team that belongs there, and somebody left to talk to.
        var cards = game.titleDataManager.career.Cards;
        var drivers = cards.Drivers.Where(driver => driver is { InventoryDriver: true, Removed: false } && place.IsUnlocked(game.titleDataManager.career, driver)).ToList();
        // The instance has the same ID as the card, so each driver is there once. Levels go round
        // from 2 to 5 and experience from 0 to 520: driver 6 gets level 4 and 130.
        game.inventoryManager.AddInventoryItems([.. drivers.Select((driver, i) => new ItemInstance
        {
            ItemId = driver.ID, ItemInstanceId = driver.ID, ItemClass = "DC",
            CustomData = new() { [DriverCardState.LEVEL_KEY] = $"{2 + i % 4}", [DriverCardState.XP_KEY] = $"{i % 5 * 130}", [DriverCardState.PATIENCE_KEY] = $"{2 + i % 4}" },
        })]);
        var best = drivers.OrderByDescending(driver => driver.GetOverallStat()).ToList();
        for (var car = 0; car < 2; car++)
        {
            // Takes the second and the fourth best, which leaves the best one unhired for Prepare
            // to open its pages with. There must be at least four unlocked drivers.
            var driver = game.inventoryManager.GetDriverCard(best[1 + car * 2].ID)!;
            // The two contracts differ: car 0 has quality 1, staff 3 and a race count of 6, car 1
            // has 2, 2 and 5.
            driver.UpdateContractData(new() { Contract = new() { CarQuality = 1 + car, Cost = 52, Staff = 3 - car, Length = 8 }, ContractRaceCount = 6 - car, DealPoint = 58, DealOffer = [47, 1, 2, 1, 2] });
            game.player.team.GetCar(car).SetDriver(driver);
        }
    }

    /// <summary>Some pages only make sense about somebody.</summary>
    public static void Prepare(UIScreenType type)
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        var place = Game.instance.player.playerChampionshipData.data;
        // Also cleared for every other page, so that an earlier promotion page leaves nothing
        // behind.
        place.Promoted = type is UIScreenType.ChampionshipPromotionScreen;
        // Best first; drivers[0] below relies on this order and on the list not being empty.
        drivers.Sort((x, y) => y.GetOverallStat().CompareTo(x.GetOverallStat()));
        if (type == UIScreenType.ContractNegotiationScreen) ContractNegotiationScreen.OpenWithDriver(drivers[0]);
        else if (type == UIScreenType.ReplaceStaffScreen)
        {
            DriverContracts.SetContractOptions(1, 2, 1, 2);
            ReplaceStaffScreen.OpenWithDriver(drivers[0]);
        }
        else UIManager.instance.ChangeScreen(type);
    }

    /// <returns>Whether it was a dialog of the career.</returns>
    public static bool Show(UIDialogBox dialog)
    {
        // False means that nothing was shown and the caller has to open the dialog in another way.
        var game = Game.instance;
        var championship = game.player.playerChampionshipData.currentChampionship!;
        switch (dialog)
        {
            case TrackInfoDialogBox track: track.Show(game.circuitManager.circuits[0]); return true;
            case ConfirmChampionshipDialogBox join: join.Show(championship, true); return true;
            case WelcomeToEndgameDialogBox top: top.Show(championship); return true;
            case RaceStartDialogBox start: start.Show(); return true;
            case ContractNegotiationDialogBox answer:
                answer.Show(game.player.team.driver1!, () => { });
                // Goes straight on to the answer, as if the offer had been accepted; the callback
                // given above does nothing.
                answer.AcceptedOffer();
                return true;
            case StaffWarningDialogBox staff: staff.Show(game.player.team.driver1!, 6, 1, 2, 5, () => { }); return true;
            case RenewContractDialogBox renew:
                // A count of 0 makes the contract one to renew. It stays at 0 after the dialog.
                game.player.team.driver1!.SetContractRaceCount(0);
                renew.Show(null);
                return true;
            case DriverCompensationDialogBox pay:
                // Names the driver who sits in the first car as removed, and sets the amount, both
                // before the dialog is shown.
                game.titleDataManager.removedDrivers = [new() { GroupId = 99, DriverIds = [game.player.team.driver1!.itemId] }];
                RemovedDrivers.CompensationAmount = 120;
                pay.Show();
                return true;
            default: return false;
        }
    }
}

using Career;

/// <summary>Puts the sample game's player where there is something to see: third tier, class C, half-way to promotion.</summary>
public static class SampleCareer
{
    public static void Fill()
    {
        var (game, place) = (Game.instance, Game.instance.player.playerChampionshipData.data);
        var championship = game.titleDataManager.career.Championship(6)!;
        (place.Series, place.Championship, place.HasJoinedSeries, place.Promoted) = (2, championship.ID, true, false);
        place.ChampionshipPoints[championship.IDString] = 212;
        place.Results[championship.IDString] = [38, 44, 27];
        place.Results["C5"] = [40, 35, 41, 38];
        game.player.playerChampionshipData.raceIndex = 0;
    }

    /// <summary>Some pages only make sense about somebody.</summary>
    public static void Prepare(UIScreenType type)
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        if (drivers.Count == 0) return;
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
                answer.AcceptedOffer();
                return true;
            case StaffWarningDialogBox staff: staff.Show(game.player.team.driver1!, 6, 1, 2, 5, () => { }); return true;
            default: return false;
        }
    }
}

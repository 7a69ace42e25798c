using Type = UIScreenType;

/// <summary>A sample race that is about to start, for the pages before it.</summary>
public static class SampleStartingGrid
{
    private static readonly Type[] PreRacePages =
    [
        Type.SessionLoadingScreen, Type.CircuitOverviewScreen, Type.TyreSelectScreen, Type.QualifyingScreen,
        Type.GridScreen
    ];

    private const short SponsorTargetPlace = 7;

    /// <summary>
    /// Sets up a race over twelve laps with ten teams and their
    /// qualifying, if the page needs one and there is none yet.
    /// </summary>
    public static void Prepare(World world, Type page)
    {
        var game = Game.instance;
        if (!PreRacePages.Contains(page) || game.sessionManager.mEventDetails?.circuit != null) return;
        var host = game.localSimManager;
        host.nextQuickRace = new QuickRace(4, LapCount: 12, Weather: QuickRaceWeather.Dry);
        game.championship.PrepareSimTeams();
        host.CreateLocalSim();
        host.PrepareTeams();
        host.GetCircuit(out var circuit, out var layout, out var length, out var rulesetId);
        MultiplayerGame.instance.SetCircuitDetails(new()
        {
            name = (short)circuit, layout = (short)layout, raceLength = (short)length, rulesetID = (short)rulesetId,
            weatherCurve = host.weatherCurve,
        });
        game.sessionManager.SetChampionship(game.championship);
        if (!world.RunUntil(() => host.areTeamsPrepared, 600)) return;
        // Show what a sponsor promises, as in a race of the career.
        game.player.team.GetPlayerData()!.sponsorObjective = SponsorTargetPlace;
        game.sessionManager.SetSponsorObjective();
        host.FetchTeamRaceStats();
        host.GenerateQualifyingData();
        world.RunUntil(() => host.dataReadyForSim, 600);
        (game.teamManager.GetTeamByIndex(1) as OpponentTeam)?.SetRival();
    }
}

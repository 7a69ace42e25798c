/*
 * Brings the sample game past the flag, so that the pages after a race have results and rewards to
 * show. Prepare ignores other pages; for its own it calls Drive, which prepares the grid,
 * simulates the race and fills in the results, and then ShowRewards, which replaces the game's
 * post-race state. The rewards are reckoned from invented finishing places, not from the race just
 * driven, so the two may disagree.
 */
using Career;
using Type = UIScreenType;

/// <summary>A race that has just ended, with what it brought, for the pages after the flag.</summary>
public static class SampleFinish
{
    private static readonly Type[] Pages = [Type.RacePodiumScreen, Type.PostRaceRewardsScreen, Type.PostRaceMaterialsScreen, Type.PostRaceSessionScreen];
    /// <summary>
    /// In simulation steps. Ends the loop in Race even if the session never does.
    /// </summary>
    private const int Longest = 60_000;

    public static void Prepare(World world, Type page)
    {
        if (!Pages.Contains(page)) return;
        Drive(world);
        ShowRewards(Game.instance);
    }

    /// <summary>To the flag, and to its results.</summary>
    public static void Drive(World world)
    {
        var game = Game.instance;
        SampleGrid.Prepare(world, Type.GridScreen);
        // A session that has already ended isn't driven again, and results that are already there
        // are kept.
        if (!game.sessionManager.hasSessionEnded) Race(game);
        var results = game.sessionManager.eventResultsManager;
        if (results.driverResults.Count == 0) results.SetResults(game.sessionManager.standings);
    }

    /// <summary>Drives the whole race at once, through the same steps as the game.</summary>
    private static void Race(Game game)
    {
        var (session, host) = (game.sessionManager, game.localSimManager);
        var circuit = new Node("Circuit", null, active: false).Add<CircuitScene>();
        circuit.Open(host.circuit, host.layout);
        session.SetCircuit(circuit, null);
        session.PrepareForSession();
        session.PrepareTrackPaths();
        // The simulation needs the cars but nobody looks at them, so their visuals are left out.
        // They must exist before the standings are set and the session starts.
        game.vehicleManager.CreateVehiclesForSession(session.championship, VehicleManager.Visuals.DontCreate);
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        session.StartSession();
        game.vehicleManager.OnSessionStart();
        host.StartRaceTutorialSim();
        // Each pass moves the simulation first and the vehicles after it. If the limit is reached,
        // the standings so far are used as the result.
        for (var frame = 0; frame < Longest && !session.hasSessionEnded; frame++)
        {
            host.UpdateTutorialSim(false);
            game.vehicleManager.Update();
        }
        host.GenerateTyreHistory();
        // Last, because Drive takes the results from these standings.
        session.UpdateStandings();
    }

    /// <summary>Better than it went, so that every line of the pages has something to say.</summary>
    private static void ShowRewards(Game game)
    {
        var (team, place) = (game.player.team, game.player.playerChampionshipData);
        // Without payments for this championship the list is empty, and ElementAtOrDefault below
        // gives 0 instead of failing.
        int[] prizes = [.. place.perRacePayment ?? []];
        // Places count from 1, so the prizes are at index 1 and 6, and Pos below, which counts
        // from 0, is 1.
        var (first, second) = (2, 7);
        var money = prizes.ElementAtOrDefault(first - 1) + prizes.ElementAtOrDefault(second - 1) + (place.currentSeries?.SponsorBonus ?? 0);
        var points = place.GetPointsForPosition(first) + place.GetPointsForPosition(second);
        var award = new AwardDevelopmentCurrencyData { Delta = [4, 3, 0, 2, 0, 2, 0, 1, 0], TraitDeltas = [new() { TraitId = 1, Items = [new() { DevItem = 1, Amount = 2 }] }] };
        // Rewards holds the new balance and RewardsDelta only the gain: with 1,000 in hand and 300
        // won, they are 1,300 and 300. The total points likewise include the new ones. The first
        // driver gains 240 experience, the second 180.
        Services.Current.PostRace = new(game)
        {
            mState = PostRaceRewards.State.Finished,
            mPostRaceReward = new()
            {
                D1P = first, D2P = second, Pos = first - 1, GM = (int)VLTShared.GameModes.Championship, Pts = points, RaceIndex = 3,
                TotalPoints = place.GetTotalChampionshipPoints(place.currentChampionship!) + points,
                Rewards = new() { MN = game.financeManager.Get(CurrencyType.Money) + money }, RewardsDelta = new() { MN = money }, DC = award,
            },
            mDriverData = [.. new[] { team.driver1!, team.driver2! }.Select((driver, car) => new PostRaceDriverResult { ID = driver.itemId, XP = driver.XP + 240 - car * 60, Traits = driver.state.TemporaryTraits })],
        };
    }
}

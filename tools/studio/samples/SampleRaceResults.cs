/*
 * Simulates a whole race without drawing it, moves the player's cars to chosen places, and stores
 * a finished set of rewards for the pages that follow a race. Prepare is the way in for pages, and
 * DriveRace can be called alone where the results are enough. The steps hand over their work
 * through the session manager and Services.Current.PostRace, not through return values, so their
 * order matters. The series must be chosen before SetRewards reads its payments and points, and
 * ChangeRaceKind edits the rewards that SetRewards has stored.
 */
using Career;
using Type = UIScreenType;

/// <summary>Sample results and rewards of a finished race, for the pages that follow it.</summary>
public static class SampleRaceResults
{
    private static readonly Type[] PostRacePages =
    [
        Type.TutorialPodiumScreen, Type.RacePodiumScreen, Type.PostRaceRewardsScreen, Type.PostRaceMaterialsScreen,
        Type.PostRaceSessionScreen
    ];
    /// <summary>
    /// Keeps a race that doesn't finish from looping forever. At this limit the code goes on with
    /// the standings reached so far.
    /// </summary>
    private const int MaxFrames = 60_000;

    /// <summary>
    /// Suffixes that can be added to a page's name, to show the page after another kind of race or with another result.
    /// </summary>
    public const string EventPageNameSuffix = ":Event",
        TournamentPageNameSuffix = ":Tournament",
        TopSeriesPageNameSuffix = ":TopTier",
        MidfieldPageNameSuffix = ":Midfield";

    /// <summary>
    /// Gives names such as PostRaceRewardsScreen:Event. The part from the colon onwards, colon
    /// included, is what Prepare compares its kind with.
    /// </summary>
    public static readonly string[] ResultsPageVariantNames =
    [
        .. new[] { EventPageNameSuffix, TournamentPageNameSuffix, TopSeriesPageNameSuffix }.Select(kind =>
            nameof(Type.PostRaceRewardsScreen) + kind),
        nameof(Type.RacePodiumScreen) + MidfieldPageNameSuffix
    ];

    public static void Prepare(World world, Type page, string kind = "")
    {
        if (!PostRacePages.Contains(page)) return;
        DriveRace(world);
        // Race sets the good places too, but DriveRace skips it when the session has already
        // ended. Setting them here makes the podium independent of the places that an earlier page
        // left behind.
        if (page == Type.RacePodiumScreen)
            SetPlacesOfOwnCars(Game.instance.sessionManager,
                kind == MidfieldPageNameSuffix ? FirstCarPlaceInBadRace : FirstCarPlace,
                kind == MidfieldPageNameSuffix ? SecondCarPlaceInBadRace : SecondCarPlace);
        // Moves the player to the first championship of the last series. This has to happen before
        // SetRewards, which reads prize money, sponsor bonus and points from the current
        // championship.
        if (kind == TopSeriesPageNameSuffix)
        {
            var progress = Game.instance.player.playerChampionshipData;
            var topSeries = Game.instance.seriesManager.series[^1];
            progress.data!.Series = topSeries.ID;
            progress.SetEndgameChampionship(topSeries.Championships[0]);
        }
        SetRewards(Game.instance);
        if (kind.Length > 0) ChangeRaceKind(Game.instance, PostRaceRewards.GetPostRaceRewards()!, kind);
    }

    /// <summary>Drives the race to its end, and sets the results.</summary>
    public static void DriveRace(World world)
    {
        var game = Game.instance;
        SampleStartingGrid.Prepare(world, Type.GridScreen);
        if (!game.sessionManager.hasSessionEnded) Race(game);
        var results = game.sessionManager.eventResultsManager;
        // Fills the results only while there are none, so calling this again for another page
        // keeps the existing ones.
        if (results.driverResults.Count == 0) results.SetResults(game.sessionManager.standings);
    }

    /// <summary>Drives the whole race without drawing it, through the same steps as the game.</summary>
    private static void Race(Game game)
    {
        var session = game.sessionManager;
        var host = game.localSimManager;
        // The circuit's node stays inactive, because the race needs the circuit's data but not its
        // picture. It is opened before the session receives it. The vehicles are created before
        // the standings are set, and the end condition is in place before the session starts.
        var circuit = new Node("Circuit", null, active: false).Add<CircuitScene>();
        circuit.Open(host.circuit, host.layout);
        session.SetCircuit(circuit, null);
        session.PrepareForSession();
        session.PrepareTrackPaths();
        game.vehicleManager.CreateVehiclesForSession(session.championship, VehicleManager.Visuals.DontCreate);
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        session.StartSession();
        game.vehicleManager.OnSessionStart();
        host.StartRaceTutorialSim();
        host.LetComputerDrive();
        // Each pass advances the simulation first and then the vehicles, as fast as the loop can
        // run.
        for (var frame = 0; frame < MaxFrames && !session.hasSessionEnded; frame++)
        {
            host.UpdateTutorialSim(false);
            game.vehicleManager.Update();
        }
        host.GenerateTyreHistory();
        session.UpdateStandings();

        // Gives the player's cars better places than they reached,
        // so that every line of the pages has something to show.
        SetPlacesOfOwnCars(session, FirstCarPlace, SecondCarPlace);
    }

    private const int FirstCarPlace = 2, SecondCarPlace = 7, FirstCarPlaceInBadRace = 8, SecondCarPlaceInBadRace = 14;

    /// <summary>
    /// Places count from 1, and first must be lower than second. Both cars are removed before
    /// either is inserted, and the better place goes in first: places 2 and 7 become indexes 1 and
    /// 6. In the opposite order, the second insertion would push the other car to place 8. The
    /// lower car ID gets the first place. Place 14 needs at least twelve other cars, or the
    /// insertion throws.
    /// </summary>
    private static void SetPlacesOfOwnCars(SessionManager session, int first, int second)
    {
        var own = session.standings.FindAll(car => car.driver.IsPlayersDriver()).OrderBy(car => car.carID).ToArray();
        session.standings.RemoveAll(own.Contains);
        session.standings.Insert(first - 1, own[0]);
        session.standings.Insert(second - 1, own[1]);
        // Moved cars bring along gaps that no longer fit their places. All gaps are therefore
        // sorted and dealt out again from the leader down, so they never shrink further back.
        // ToArray copies them before the loop overwrites the timers.
        var gaps = session.standings.Select(car => Math.Abs(car.timer.gapToLeader)).Order().ToArray();
        for (var i = 0; i < gaps.Length; i++)
        {
            session.standings[i].standingsPosition = i + 1;
            session.standings[i].timer.gapToLeader = gaps[i];
        }
    }

    private static void SetRewards(Game game)
    {
        var team = game.player.team;
        var progress = game.player.playerChampionshipData;
        // Missing payments become an empty table, and a place beyond its end pays 0. Place 2 reads
        // index 1.
        int[] prizeMoneyByPlace = [.. progress.perRacePayment ?? []];
        var target = game.sessionManager.target.position;
        var sponsorMoney = progress.currentSeries?.SponsorBonus ?? 0;
        var traits = team.carsAndBonuses.TraitBonus(0, "PRZMNY") + team.carsAndBonuses.TraitBonus(1, "PRZMNY");
        var money = prizeMoneyByPlace.ElementAtOrDefault(FirstCarPlace - 1)
            + prizeMoneyByPlace.ElementAtOrDefault(SecondCarPlace - 1) + sponsorMoney + traits;
        var points = progress.GetPointsForPosition(FirstCarPlace) + progress.GetPointsForPosition(SecondCarPlace);
        var award = new AwardDevelopmentCurrencyData
        {
            Delta = [4, 3, 0, 2, 0, 2, 0, 1, 0],
            TraitDeltas = [new() { TraitId = 1, Items = [new() { DevItem = 1, Amount = 2 }] }]
        };
        // Adds each gain to what the player already holds, with the position in Delta as the kind
        // of item: 10 held and 4 gained gives 14. These are totals for the page to show; the
        // player's own store isn't changed here.
        award.DevCurrency.DevItems =
        [
            .. award.Delta.Select((gainedAmount, kind) =>
                gainedAmount + game.userDataManager.GetAmountOfDevelopmentItem(kind))
        ];
        // Rewards holds the balance after the race and RewardsDelta the gain alone, so the same
        // money goes into both. Pos is one lower than the place in D1P, here 1 for place 2. The
        // first driver gains 240 XP and the second 180.
        Services.Current.PostRace = new(game)
        {
            mState = PostRaceRewards.State.Finished,
            mPostRaceReward = new()
            {
                D1P = FirstCarPlace,
                D2P = SecondCarPlace,
                Pos = FirstCarPlace - 1,
                GM = (int)GameModes.Championship,
                Pts = points,
                RaceIndex = 3,
                TotalPoints = progress.GetTotalChampionshipPoints(progress.currentChampionship!) + points,
                Rewards = new() { MN = game.financeManager.Get(CurrencyType.Money) + money },
                RewardsDelta = new() { MN = money, SponsorMoney = sponsorMoney, TraitMoney = traits },
                SponsorTarget = target,
                DC = award,
            },
            mDriverData =
            [
                .. new[] { team.driver1!, team.driver2! }.Select((driver, car) =>
                    new PostRaceDriverResult
                    {
                        ID = driver.itemId, XP = driver.XP, GainedXP = 240 - car * 60,
                        Traits = driver.state.TemporaryTraits
                    })
            ],
        };
    }

    private static void ChangeRaceKind(Game game, RewardsResult rewards, string kind)
    {
        // Both objects belong to the stored rewards, so the changes below reach the page without
        // storing anything again. The balance includes the gain: 1_260 with 180 gained means 1_080
        // before the race.
        var balance = rewards.Rewards!;
        var gainedAmounts = rewards.RewardsDelta;
        switch (kind)
        {
            case EventPageNameSuffix:
                rewards.GM = (int)GameModes.Event;
                rewards.EventPts = 34;
                balance.EC = 1_260;
                gainedAmounts.EC = 180;
                break;
            case TournamentPageNameSuffix:
                rewards.GM = (int)GameModes.Tournament;
                rewards.TournamentPts = 34;
                rewards.TournamentPos = 1;
                balance.TT = 1_410;
                gainedAmounts.TT = 160;
                // Adds a result only if the day has none, so preparing this page twice doesn't
                // count the race twice.
                if (game.tournamentManager.GetResults(game.tournamentManager.DayIndex).Count == 0)
                    game.tournamentManager.AddRaceResults(game.tournamentManager.TournamentID,
                        game.tournamentManager.DayIndex, new() { points = 22, position = 6 });
                break;
            case TopSeriesPageNameSuffix:
                var ranks = game.playerRank.endGameRankData!;
                // Puts the player just below the second rank, Bronze, which he then reaches with this race's points.
                game.playerRank.SetEndGameRankPoints(ranks.Find(rank => (int)rank.Group == 1)!.Threshold - 20);
                // Starts 20 points below the threshold and adds 38, which ends 18 above it. With a
                // threshold of 100, the player would go from 80 to 118. A gain of less than 20
                // would no longer reach the rank.
                rewards.RankPoints = game.playerRank.endGameRankPoints + 38;
                // Names the series' second championship, the one after the championship that
                // Prepare put the player in.
                rewards.ChampID = game.seriesManager.series[^1].Championships[1];
                break;
        }
    }
}

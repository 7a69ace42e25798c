/*
 * Plays a career against the embedded backend and, after each step, starts a second game from a
 * copy of the saved profile to see whether it would load the same state. The test edits the stored
 * account, restarts the game, then takes one of two routes: sponsors, lost races and promotion, or
 * purchases, upgrades, events and tournaments. CheckDifferencesAfter lets the running game settle
 * and calls FindDifferencesAfterRestart, which walks both object graphs by reflection in Compare.
 * Differences gather in one list that is asserted at the very end, so a single run shows every
 * step that went wrong.
 */
using System.Collections;
using System.Reflection;
using Backend;
using Career;
using Engine;
using GameModes = VLTShared.GameModes;

namespace Tests.CareerPages;

/// <summary>
/// The game keeps copies of the backend's data. Whatever the player
/// does, these copies must equal what the next start would load.
/// </summary>
public class GameAndBackendConsistencyTests
{
    /// <summary>
    /// Read anew at each use, because the instance depends on the calling thread: on the thread of
    /// the second game, the same property returns that second game.
    /// </summary>
    private static Game Game => Game.instance;
    private static UIManager UI => UIManager.instance;
    /// <summary>
    /// A screen change must be over as well. Otherwise, a test would go on while the home screen is
    /// still opening.
    /// </summary>
    private static bool IsOnHomeScreen => UI is { isChangingScreen: false, currentScreen: HomeScreen };

    /// <summary>
    /// Tier 4 takes the branch with sponsors and a promotion, and tier 7 the branch with the
    /// factory, the shop, events and tournaments.
    /// </summary>
    [Theory]
    [InlineData(4)]
    [InlineData(7)]
    public void A_restart_changes_nothing_whatever_the_player_has_done_before(int tier)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        EditAccountInBackend(account =>
        {
            // Series are counted from zero here, so tier 4 is series 3 and tier 7 is series 6.
            NewAccount.StartInSeries(account, tier - 1);
            (account.Player[CurrencyType.Money], account.Player[CurrencyType.Tokens]) = (90_000, 9_000);
            // Gives the upgrade steps below enough of every material.
            Array.Fill(account.Materials.DevItems, 900);
            // The team has completed all tiers of sponsors. After its
            // next race, it can choose a sponsor of the first tier again.
            (account.Sponsor.state, account.Sponsor.tier) = (SponsorState.Locked, 1);
        });
        // The step "a lent team" needs an event in which the player selects a team, so the clock
        // moves there first. The restart then loads the edited account, which until now has
        // changed only in the backend.
        run.AdvanceClock(RaceTestFixture.GetTimeUntilEvent(eventData => eventData.hasTeamSelect));
        run.RestartGame();
        // The first list grows during the whole test. The second holds only what the previous
        // check found, so that a lasting difference is blamed on the step that caused it.
        var newDifferences = new List<string>();
        var knownDifferences = new List<string>();

        run.StartCareerRace();
        run.RunToPodium();
        run.PressContinueUntil(() => IsOnHomeScreen);
        CheckDifferencesAfter("a race");

        // Both routes continue from the state after the first race, and each step builds on those
        // before it.
        if (tier < 7)
        {
            run.Press(Sponsor().signBtn);
            run.Press(UI.dialogBoxManager.GetDialog<SponsorSelectDialogBox>()!.options[0].signBtn);
            CheckDifferencesAfter("a sponsor's signature");

            run.AdvanceClock();
            run.StartCareerRace();
            // The race has to run until giving up is allowed. The confirm button is then clicked
            // directly in the menu, which may still be hidden.
            run.RunUntil(Game.sessionManager.CanPlayerForfeitRace);
            UI.currentScreen!.Node.GetAllBelow<SessionHUDOptionsMenu>(shouldIncludeInactive: true).Single()
                .confirmForfeitButton.Click();
            run.PressContinueUntil(() => IsOnHomeScreen);
            CheckDifferencesAfter("a race that was given up");

            // The player closes the game during the race, and the race is finished without him.
            // After the restart, he collects another reward before he looks at the result.
            run.AdvanceClock();
            run.StartCareerRace();
            // The game closes in mid-race, after the leader has reached lap 1, so the result only
            // reaches the player as a message after the restart.
            run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
            run.CloseAndRestartGame();
            var result = run.WaitForMessage();
            Game.dailyLoginManager.Claim(_ => { });
            result.OnContinueButton();
            run.PressContinueUntil(() => IsOnHomeScreen);
            CheckDifferencesAfter("a race that ended without the player");

            run.AdvanceClock();
            run.Press(Sponsor().collectBtn);
            CheckDifferencesAfter("a sponsor's money");

            // Kept in variables because the points, and later the next class, are derived from the
            // championship in which the player was before the promotion.
            var progress = Game.player.playerChampionshipData;
            var championship = progress.currentChampionship!;
            EditAccountInBackend(account =>
                account.CareerProgress.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion);
            // The running game gets the same points as the backend. Otherwise, this edit would
            // itself show up as a difference. The next race then leads to the promotion.
            progress.data!.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion;
            run.AdvanceClock();
            run.StartCareerRace();
            run.RunToPodium();
            // Stops at the promotion screen instead of the home screen, so that the state before
            // joining the next class is checked too.
            run.PressContinueUntil(() => UI.currentScreen is ChampionshipPromotionScreen);
            CheckDifferencesAfter("a promotion");
            progress.JoinChampionship(Game.seriesManager.GetChampionship(championship.ID + 1), null);
            CheckDifferencesAfter("a new class");
        }
        else
        {
            var team = Game.player.team;
            var parts = Game.partsManager;
            var drivers = new List<DriverInventoryItem>();
            Game.inventoryManager.GetAllValidUnhiredDrivers(drivers);
            // The weakest free driver is the candidate for the steps about talks and a contract.
            var candidate = drivers.MinBy(card => card.GetOverallStat())!;
            var research = Game.titleDataManager.careerBalancingTables.Projects.Projects.First(project =>
                Game.headquarters.projects.GetState(project) == Project.State.Idle);
            // A refused action changes nothing on either side, so the comparison alone would miss
            // it. Refusals in the log therefore count as differences.
            Log.Received += line =>
            {
                if (line.Text.Contains(" refused: ")) newDifferences.Add(line.Text);
            };
            // The order matters: a part is ordered, waited for and then fitted, research starts
            // before it is hurried, and the membership is bought before its reward is claimed. The
            // actions are lambdas, so a lookup such as GetBuildingPart runs only when its step
            // comes.
            foreach (var (step, action) in new (string, Action)[]
                {
                    ("a better department", () => parts.LevelUpPart(PartType.Brakes, 1)),
                    ("an order for a part", () => parts.BuildPart(PartType.Brakes)),
                    ("an hour", () => run.AdvanceClock(TimeSpan.FromHours(1))),
                    ("a new part", () => parts.FitNewPart(parts.GetBuildingPart(PartType.Brakes)!.Part, 0, false)),
                    ("experience", () => DriverXP.PurchaseDriverXP(0, null)),
                    ("training", () => UpgradeCard.Upgrade(team.driver1!, [6, 0, 0, 0, 0, 0])),
                    ("other skills", () => UpgradeCard.RespecDriver(team.driver1!, [0, 6, 0, 0, 0, 0], null)),
                    ("talks", () => DriverContracts.ResetDriverContract(candidate, null)),
                    ("a new driver",
                        () => DriverContracts.OfferDriverContract(candidate, 1, 4, 1, 0,
                            () => DriverContracts.HireDriver(candidate, 0, null), () => { })),
                    ("a faster engine", () => UpgradeEngine.UpgradeTopSpeed(team.GetCar(0).engine!)),
                    ("a larger factory", () => HeadquartersUpgrade.UpgradeHQ(null)),
                    ("more people", () => HeadquartersUpgrade.UpgradeStaff(1, null)),
                    ("research", () => HeadquartersUpgrade.BuildProject(research.id, null)),
                    ("hurried research", () => HeadquartersUpgrade.RushProject(null)),
                    ("an engineer",
                        () => HeadquartersUpgrade.HireEngineer(0,
                            Game.instance.headquarters.engineerManager.GetApplicant(0)!.profileData.Name, null)),
                    ("a vote", () => Game.gmaManager.CastPublicVote(0)),
                    ("a level of the season pass",
                        () => Game.seasonPassManager.ClaimRewards(0, SeasonPassClaimPath.Free, (_, _) => { })),
                    ("a membership",
                        () => Game.storeManager.PurchaseItem(Game.storeManager.GetStoreItem("viptoken_silver")!)),
                    // Also claims the reward for players with a membership.
                    // Otherwise, the season pass would still pay it at its end.
                    ("a member's level",
                        () => Game.seasonPassManager.ClaimRewards(0, SeasonPassClaimPath.Premium, (_, _) => { })),
                    ("a car", () => Game.storeManager.PurchaseItem(Game.storeManager.GetStoreItem("classiccar")!)),
                    ("a lent team",
                        () => Game.eventManager.SelectTeam(Game.eventManager.GetEventTeams()[1], () => { })),
                    ("an entry", () =>
                    {
                        // This direct change can't cause a report, because raceIndex is among the
                        // ignored fields. The race is queued only once the payment has called
                        // back.
                        Game.player.playerChampionshipData.raceIndex = 1;
                        Game.raceQueueManager.PayForRace(GameModes.Championship,
                            () => Game.raceQueueManager.EnterRaceQueue(GameModes.Championship));
                    }),
                    ("a change of mind", () => Game.raceQueueManager.RemoveFromQueue(isQuitting: true)),
                })
            {
                // Checking after every single action ties a difference to the one step that
                // produced it.
                action();
                CheckDifferencesAfter(step);
            }

            run.AdvanceClock();
            // Two laps keep the remaining races short. The options are copied with this one value
            // changed.
            Services.Current.ConfigureMatchServer = options => options with { LapCount = 2 };
            run.StartCareerRace(GameModes.Event);
            run.RunToPodium();
            run.PressContinueUntil(() => IsOnHomeScreen);
            CheckDifferencesAfter("an event");

            var usedLiveryId = CarRenderManager.instance.GetPlayerLiveryData()!.ID;
            // Picks an owned livery that isn't in use, because selecting the current one would
            // test nothing.
            var chosenLiveryId = Game.userDataManager.vehicleOwnership.liveries.First(id => id != usedLiveryId);
            CarRenderManager.instance.EquipLivery(chosenLiveryId, null);
            Game.userDataManager.SetLiveryID(chosenLiveryId);
            CarRenderManager.instance.SetLiverySelection(chosenLiveryId, null);
            CheckDifferencesAfter("a chosen livery");

            run.AdvanceClock(TimeSpan.FromDays(1));
            ReopenHomeScreen();
            CheckDifferencesAfter("a day");
            // AdvanceClock takes a duration, so the current time is subtracted from the target: 36
            // hours after the start of the next week.
            run.AdvanceClock(
                DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(Services.Current.Clock.UtcNow) + 1)
                    .AddDays(1.5) - Services.Current.Clock.UtcNow);
            ReopenHomeScreen();
            CheckDifferencesAfter("a week");

            // The target is five hours into race day 0 of the tournament after the current one.
            run.AdvanceClock(
                TournamentSchedule.GetRaceDayStart(TournamentSchedule.At(Services.Current.Clock.UtcNow).ID + 1, 0)
                    .AddHours(5) - Services.Current.Clock.UtcNow);
            ReopenHomeScreen();
            CheckDifferencesAfter("the first day of a tournament");
            // Waits until the match server has reported again that it is
            // running. The backend only uses match servers with a recent report.
            for (var frame = 0; frame < 300; frame++) run.RunFrame();
            run.StartCareerRace(GameModes.Tournament);
            run.RunToPodium();
            run.PressContinueUntil(() => IsOnHomeScreen);
            CheckDifferencesAfter("a race of the tournament");
        }
        // Joins all findings into the message, so that a failed run names each step and field.
        Assert.True(newDifferences.Count == 0, string.Join("\n", newDifferences));

        void ReopenHomeScreen()
        {
            // Open dialogs are closed first. The detour over the leaderboard makes the home screen
            // open anew, instead of being requested while it is already shown.
            UI.dialogBoxManager.HideAll(true);
            UI.ChangeScreen(UIScreenType.LeaderboardScreen);
            run.CurrentScreen<LeaderboardScreen>();
            UI.ChangeScreen(UIScreenType.HomeScreen);
            run.CurrentScreen<HomeScreen>();
        }

        SponsorObjectiveWidget Sponsor()
        {
            UI.dialogBoxManager.HideAll(true);
            UI.ChangeScreen(UIScreenType.SponsorsScreen);
            // There is one widget per sponsor tier, and the player's current tier selects the one
            // whose buttons can be used.
            return run.CurrentScreen<SponsorsScreen>().widgets[Game.userDataManager.sponsorData.tier];
        }

        void CheckDifferencesAfter(string step)
        {
            // These frames give the running game time to handle replies that are still on their
            // way.
            for (var frame = 0; frame < 60; frame++) run.RunFrame();
            var now = FindDifferencesAfterRestart();
            // Differences are compared as whole texts, including both values. If a field read "5 |
            // 6" before and reads "7 | 6" now, it is reported again. The step's name is added only
            // after the comparison, since it would make every text look new.
            newDifferences.AddRange(now.Except(knownDifferences).Select(difference => $"After {step}: {difference}"));
            // Replaced and not merged, so a difference that disappears and later returns is
            // reported a second time.
            knownDifferences = now;
        }
    }

    /// <summary>
    /// The cast makes these tests depend on a backend that runs inside the game.
    /// </summary>
    private static GameServer Server => ((EmbeddedBackend)Services.Current.Backend!).Server;

    /// <summary>
    /// Changes only the stored account of the current player. The running game keeps its old copies
    /// until it loads them again or the test changes them too.
    /// </summary>
    private static void EditAccountInBackend(Action<ServerFunctionCall> change) =>
        Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, change);

    /// <summary>Fields that may differ, because they aren't part of the career.</summary>
    private static readonly string[] IgnoredFields =
    [
        // These fields may differ, because they only describe the
        // open page, and the race that is running or was entered.
        "stateManager", "sessionManager", "vehicleManager", "localSimManager", "championship", "weatherManager",
        "teamManager", "carRaceTraits",
        "mRivalID", "mPlayerData", "mQualifyingData", "mSimulationTeam", "Q1", "Q2", "raceIndex", "paidFee",
        "isInQueue", "mIsShowingCountdownDialog",
        // These fields may differ, because they hold messages to the player, such as news. The running game
        // has already shown some of them, and the restarted game doesn't show them again.
        "popupNotificationQueue", "newsManager", "tweetManager", "upsellManager", "unannouncedParts", "numSessionRaces",
        "mPreviousPoints",
        // These fields may differ, because pages request their data again
        // whenever they open: leaderboards, shop offers and applicants.
        "leaderboards", "tournamentLeaderboards", "mPlayerLeaderboard", "mLeaderboardPlayerCount",
        "mLeaderboardEntries", "mReplyCount", "numberOfOnlinePlayers",
        "mPublicVoteCounts", "statistics", "Money Spent", "PartsBuilt", "PrizeMoney", "PrizeMoneyBronze", "HoFPoints",
        "Masters",
        "GMAOptionA", "Applicants", "ApplicantRefreshTime",
        // These fields may differ, because they are loaded only at the start, or computed only when they are needed.
        "_texts", "loginData", "playerDeck", "headquartersData", "UpsellPriorities", "mFullName", "mCarParts",
        "mRoutines",
        // These fields may differ, because their values depend on the current time.
        "time", "timeUTCMS", "mLastCheck", "daysUntilEnd", "mScheduledRaceIndex", "mHasEventData", "mNextT7BanEvent",
        "nextEventRaceIndex", "mLastRequestedTournamentID",
    ];

    /// <summary>
    /// Builds the root for Compare from the game of the calling thread. Both roots have the same
    /// anonymous type, so their fields match by name. The liveries are listed separately because
    /// they come from CarRenderManager.
    /// </summary>
    private static object All => new
    {
        Game.instance, Livery = CarRenderManager.instance.GetPlayerLiveryData()?.ID,
        EventLivery = CarRenderManager.instance.GetEventLivery()?.ID
    };

    /// <summary>
    /// Starts a second game from the current career, and lists the fields in which it differs from the running game.
    /// </summary>
    private static List<string> FindDifferencesAfterRestart()
    {
        // Must be read here, on the thread of the running game. Inside the new thread, the same
        // property gives the second game.
        var running = All;
        var profile = World.Current.Options.SaveDataFolder!;
        // The lead of the test's clock over the system clock. The second game gets the same
        // offset, so that both live at the same game time.
        var ahead = Services.Current.Clock.UtcNow - new VLTShared.GameClock().UtcNow;
        var copy = Directory.CreateTempSubdirectory("undercut-next-").FullName;
        // Preferences are written first, so that the copied files contain the latest values.
        // GetFiles lists only the files directly in the folder, so the career's database is copied
        // in a step of its own.
        Preferences.Save();
        foreach (var file in Directory.GetFiles(profile)) File.Copy(file, Path.Combine(copy, Path.GetFileName(file)));
        Directory.CreateDirectory(RunOptions.GetCareerFolder(copy));
        CareerBackups.Copy(Path.Combine(RunOptions.GetCareerFolder(profile), SqliteStorage.FileName),
            Path.Combine(RunOptions.GetCareerFolder(copy), SqliteStorage.FileName));

        // The second game runs on a separate thread, because a game's services belong to its thread.
        var differences = new List<string>();
        var next = new Thread(() =>
        {
            // An exception that left this thread would end the whole test process. Here it becomes
            // one more difference, and so does a failed assertion below.
            try
            {
                using var run = new RunningGame(new()
                    { Profile = copy, RandomSeed = 1, Language = "English", OffsetFromSystemClock = ahead });
                // If the second game doesn't get as far as playing, the message names the screen
                // on which it stopped.
                Assert.True(
                    run.World.RunUntil(
                        () => App.instance.stateManager.currentState is PlayingAppState && !UI.isChangingScreen, 4000),
                    UI.currentScreenName);
                // As many frames as the running game had before the check, so that both have had
                // time to settle.
                run.World.RunFrames(60);
                // Compare yields its results lazily. AddRange reads them all here, while the
                // second game still exists.
                differences.AddRange(Compare(running, All));
            }
            catch (Exception error)
            {
                differences.Add($"The next start fails: {error}");
            }
        });
        next.Start();
        // Blocks the running game's thread, so its objects don't change during the comparison, and
        // the list needs no lock.
        next.Join();
        Directory.Delete(copy, recursive: true);
        return differences;
    }

    /// <summary>
    /// Compares the fields of both games, and of all objects to which they refer. Returns
    /// the differences. Points in time are skipped, because each game has its own clock.
    /// </summary>
    private static IEnumerable<string> Compare(object runningGame, object restartedGame)
    {
        // Remembers which objects of the running game were visited, so that references in a circle
        // come to an end. Identity counts and not equality, because two equal objects in different
        // places must both be compared.
        var comparedObjects = new HashSet<object>(ReferenceEqualityComparer.Instance);
        // A queue instead of recursion avoids deep call stacks, and finds the fields near the root
        // first. The text is the path that appears in the report.
        var left = new Queue<(string, object?, object?)>([("", runningGame, restartedGame)]);
        while (left.TryDequeue(out var nextComparison))
        {
            // The cases below go from values to containers to plain objects. Dictionaries are
            // matched by key, with null for a key that one side lacks. Plain objects are matched
            // by field, going up through the base types one at a time, because reflection leaves
            // out private fields that a base type declares.
            var (path, now, then) = nextComparison;
            // Takes the type from whichever side exists, so a component or delegate that only one
            // game has is skipped too.
            if ((now ?? then) is null or Delegate or Component or Node) continue;
            // A null on one side counts as another type: 5 against null gives "5 | none". Numbers,
            // texts and enums are compared by value, but not dates. Past this case, both sides
            // exist and have the same type.
            if (now?.GetType() != then?.GetType() || (now is IConvertible and not DateTime && !now.Equals(then)))
                yield return $"{path}: {now ?? "none"} | {then ?? "none"}";
            else if (now is IConvertible or DateTimeOffset || !comparedObjects.Add(now!))
                continue;
            else if (now is IDictionary dictionaryInRunningGame && then is IDictionary dictionaryInRestartedGame)
                foreach (var key in dictionaryInRunningGame.Keys.Cast<object>()
                    .Union(dictionaryInRestartedGame.Keys.Cast<object>())
                    .Where(key => !IgnoredFields.Contains($"{key}")))
                    left.Enqueue(($"{path}[{key}]",
                        dictionaryInRunningGame.Contains(key) ? dictionaryInRunningGame[key] : null,
                        dictionaryInRestartedGame.Contains(key) ? dictionaryInRestartedGame[key] : null));
            else if (now is IEnumerable list && then is IEnumerable other)
            {
                // Entries are matched by position, and the shorter list is filled up with nulls.
                // For [a, b] against [a], entry 1 is compared with null. Texts don't get here,
                // because they were handled as values.
                var a = list.Cast<object?>().ToList();
                var b = other.Cast<object?>().ToList();
                for (var i = 0; i < Math.Max(a.Count, b.Count); i++)
                    left.Enqueue(($"{path}[{i}]", a.ElementAtOrDefault(i), b.ElementAtOrDefault(i)));
            }
            else
                for (var type = now!.GetType(); type != null; type = type.BaseType)
                    foreach (var field in type.GetFields(BindingFlags.Instance | BindingFlags.Public
                            | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
                        // The field behind an automatic property is called <name>k__BackingField.
                        if (field.Name.Trim('<').Split('>')[0] is var name && !IgnoredFields.Contains(name))
                            left.Enqueue(($"{path}.{name}", field.GetValue(now), field.GetValue(then)));
        }
    }
}

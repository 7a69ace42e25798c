/*
 * Starts a sample game with a new account for each test and compares the client's view of it with
 * the backend's. Client code only queues its backend calls, and replies arrive when
 * _sampleGame.ProcessBackendCalls runs, so a test has to call that between an order and its check.
 * CallBackend asks a server function directly, while EditAccountInBackend reaches the stored
 * account without the client's knowledge. Tests that need broken or unusual data build their own
 * manager or inventory from it.
 */
using Career;
using DriverStats = Career.DriverBalanceData.DriverStats;

namespace Tests;

/// <summary>
/// Checks how the game reads the player's career data. The data comes from an account that the backend has created.
/// </summary>
public class CareerDataTests : GameTestContext
{
    private readonly SampleGame _sampleGame;

    /// <summary>
    /// xUnit creates the class anew for each test, so a test can change the team or the account
    /// without affecting the others.
    /// </summary>
    public CareerDataTests() => _sampleGame = new();
    private static Game Game => global::Game.instance;

    public override void Dispose()
    {
        // The sample game was created after the base context, so it is also taken down before it.
        _sampleGame.Dispose();
        base.Dispose();
    }

    /// <summary>Calls a server function and returns its reply.</summary>
    private T CallBackend<T>(Func<IServerFunctions, T> function) where T : class
    {
        // Stays null until the reply callback has run. The class constraint on T is what lets null
        // stand for "no reply yet".
        T? result = null;
        BackendClient.Send(function, reply => result = reply);
        // The callback runs in here, not in Send, so the result must not be read any earlier.
        _sampleGame.ProcessBackendCalls();
        // A call that brought no reply leaves the result null. The exception reports this here
        // instead of a null reference later in the test.
        return result ?? throw new InvalidOperationException("There was no answer.");
    }

    [Fact]
    public void A_new_account_has_a_team_of_two_cars_that_can_race()
    {
        var team = Game.player.team;
        Assert.True(team.IsComplete());
        // The ids are compared in the order of the cars, so swapped drivers would fail too.
        Assert.Equal(["DC18", "DC40"], [team.driver1!.itemId, team.driver2!.itemId]);
        Assert.All([0, 1],
            car => Assert.True(team.GetStat(CarStat.Performance, car) > 0
                && team.GetStat(CarStat.Reliability, car) > 0));
        Assert.True(Game.inventoryManager.hasBeenValidated);
        Assert.All([team.driver1, team.driver2], driver => Assert.False(driver!.contractRunOut));
    }

    [Fact]
    public void The_shop_catalogue_may_use_abbreviated_field_names()
    {
        // The end of the sale is in milliseconds since the start of 1970: 86400000 is 24 * 60 * 60
        // * 1000, one day, and gives 2 January.
        var item = JsonHelper.FromJson<StoreItemDetails>("""{"S":9,"SP":2,"SET":86400000,"B":{"I":[{"I":"DC18"}]}}""");
        Assert.Equal(
            (GameEnums.StoreSections.PromotionDeals, GameEnums.StorePlatform.Android, new DateTime(1970, 1, 2)),
            (item.SS, item.Platform, item.SaleEndTime));
        // The same short name has two meanings here: "I" inside "B" is the list of items, and "I"
        // inside an item is its id.
        Assert.Equal("DC18", item.B!.items!.Single().I);
    }

    [Fact]
    public void A_new_team_owns_the_cosmetics_that_it_uses()
    {
        var profileManager = new PlayerProfileManager();
        profileManager.OnStart();
        // Makes sure that the loop below really has cosmetics to check, as an empty dictionary
        // would pass it.
        Assert.Equal(4, Game.userDataManager.playerSelectedCosmetics.Count);
        foreach (var (name, id) in Game.userDataManager.playerSelectedCosmetics)
        {
            // The keys of the dictionary are names of CosmeticType values. Parse throws for an
            // unknown name, which fails the test.
            var type = Enum.Parse<CosmeticType>(name);
            Assert.True(Game.userDataManager.IsCosmeticOwned(type, id));
            Assert.NotEqual("", profileManager.GetDataForItem(type, id));
        }
    }

    [Fact]
    public void A_teams_stats_on_screen_are_the_ones_that_the_backend_uses_in_races()
    {
        var team = Game.player.team;
        var cards = Game.inventoryManager;
        // The fixed seed gives the same eight decks in every run, so a failure can be repeated.
        var random = new Random(3);
        for (var deck = 0; deck < 8; deck++)
        {
            // Sorting by random numbers shuffles the cards, and taking the first two never gives
            // both cars the same card. ToList fixes the draw, because the query would shuffle
            // again each time it is enumerated.
            var drivers = cards.Drivers.OrderBy(_ => random.Next()).Take(2).ToList();
            for (var car = 0; car < 2; car++)
            {
                team.GetCar(car).SetDriver(drivers[car]);
                // Strategies and engines are drawn independently for each car, so both cars may
                // get the same one.
                team.GetCar(car).SetStrategy(cards.Strategies[random.Next(cards.Strategies.Count)]);
                team.GetCar(car).engine = cards.Engines[random.Next(cards.Engines.Count)];
            }
            // The backend lets only drivers with a contract into a team, so the test changes the stored team directly.
            _sampleGame.EditAccountInBackend(account =>
            {
                for (var car = 0; car < 2; car++) account.CurrentTeam.Drivers[car].ItemId = drivers[car].itemId;
            });
            // Sends the client's deck after the stored drivers were changed. The calls have to be
            // processed before the comparison, or the backend would still calculate with the
            // previous deck.
            team.SubmitTeamToPlayfab(false);
            _sampleGame.ProcessBackendCalls();
            AssertStatsMatchBackend(team);
        }
    }

    /// <summary>
    /// Fetches the team's stats through the server function for match players and compares them
    /// with what the client calculates from its own cards. Both sides must hold the same deck when
    /// this is called.
    /// </summary>
    private void AssertStatsMatchBackend(PlayerTeam team)
    {
        var stats = CallBackend(server =>
            server.Servers_GetAllMatchPlayersSimStats(new() { players = [new() { id = team.GetPlayfabID() }] }));
        // Only one player was asked for, so the first entry is this team. Its deck arrives as JSON
        // text and has to be read separately.
        var backend = VLTShared.Json.Read<VLTShared.TeamRaceStats>(stats[0].RaceDeck);
        // The backend has separate fields for the first and second car, while the client counts
        // cars from 0. Each tuple joins the two, so Car2Stats goes with index 1.
        foreach (var (car, driver, index) in new[]
            { (backend.Car1Stats!, backend.Driver1Stats!, 0), (backend.Car2Stats!, backend.Driver2Stats!, 1) })
        {
            var card = team.GetCar(index).driver!;
            Assert.Equal((car.DriverId, car.PERF, car.REL, car.FE),
                (card.itemId, team.GetStat(CarStat.Performance, index), team.GetStat(CarStat.Reliability, index),
                    team.GetStat(CarStat.FuelEfficiency, index)));
            // Race traits are left out on the client's side, as the backend's driver stats are
            // compared without them.
            Assert.Equal((driver.OV, driver.DF, driver.SM, driver.SP, driver.QL, driver.RS),
                (Stat(DriverStats.Overtaking), Stat(DriverStats.Defending), Stat(DriverStats.Smoothness),
                    Stat(DriverStats.Race), Stat(DriverStats.Qualifying), Stat(DriverStats.Starts)));
            Assert.Equal(driver.OR, card.GetOverallStat(true, filterOutRaceTraits: true));

            // Reads the card of the current pass of the loop.
            int Stat(DriverStats stat) => card.GetStat(stat, filterOutRaceTraits: true);
        }
        Assert.Equal((backend.Q1, backend.Q2), (team.GetQualifyingPower(0), team.GetQualifyingPower(1)));
    }

    [Fact]
    public void A_rating_never_exceeds_100()
    {
        var best = Game.player.team.driver1!;
        // UpdateStats receives changes, not new values. Each stat gets just what it lacks, so one
        // of 15 is raised by the maximum minus 15.
        best.UpdateStats([.. best.data.Stats.Select(stat => DriverBalanceData.MAX_DRIVER_STAT_VALUE - stat)]);
        // The stats are already full, so this trait comes on top of them. Both ratings still have
        // to be 100.
        best.UpdateTemporaryTraits([new() { ID = Career.TraitIds.GetTraitIDFromDesignString("DS19") }]);
        Assert.Equal((100, 100), (best.GetOverallStat(), best.GetOverallRatingWithoutTeamBonuses()));
    }

    [Fact]
    public void The_chosen_language_is_stored_with_the_account()
    {
        Localisation.SetCurrentLanguage(DeviceLanguage.German, load: false);
        _sampleGame.ProcessBackendCalls();
        // The account is available only inside this callback, so the check is made there. If no
        // language was stored, the default is compared with "German" and the test fails.
        _sampleGame.EditAccountInBackend(account =>
            Assert.Equal("German", account.Player.Get(Backend.PrivateDataKeys.Language, () => "")));
    }

    [Fact]
    public void A_changed_team_is_loaded_again_after_a_new_login()
    {
        var team = Game.player.team;
        // Swapping the two strategies that the team already has changes the deck without needing
        // other cards.
        var first = team.GetCar(0).strategy!;
        var second = team.GetCar(1).strategy!;
        team.GetCar(0).SetStrategy(second);
        team.GetCar(1).SetStrategy(first);
        team.SubmitTeamToPlayfab(false);
        // The flag is set by the call itself and cleared only when the backend's reply has been
        // processed.
        Assert.True(team.isSubmittingTeam);
        _sampleGame.ProcessBackendCalls();
        Assert.False(team.isSubmittingTeam);
        Assert.True(team.Q1 > 0 && team.Q2 > 0);

        TeamSerialized? storedTeam = null;
        // Reads the deck back from the backend rather than from the client's team, so this shows
        // what was really stored.
        Game.userDataManager.RefreshPlayerDeck(false, deck => storedTeam = deck);
        _sampleGame.ProcessBackendCalls();
        Assert.Equal([second.itemId, first.itemId], storedTeam!.Strategies.Select(card => card.ItemId));
    }

    [Fact]
    public void Every_trait_of_a_card_exists_and_has_texts()
    {
        var manager = Game.traitManager;
        var cards = Game.titleDataManager.careerBalancingTables.Cards;
        // Collects the traits of all three kinds of cards. A strategy has a single trait while
        // drivers and engines have lists, and Distinct checks a shared trait only once.
        foreach (var id in cards.Drivers.SelectMany(driver => driver.TraitIds)
            .Concat(cards.Strategies.Select(card => card.TraitID))
            .Concat(cards.Engines.SelectMany(engine => engine.Traits)).Distinct())
        {
            var trait = manager.GetTrait(id);
            Assert.True(trait != null, $"There is no trait {id}.");
            // A text that still contains KRD_ has remained a key and has no translation.
            Assert.DoesNotContain("KRD_", Localisation.Localise(trait.name) + Localisation.Localise(trait.description));
        }
    }

    /// <summary>The strategy MC4 makes all tyres last longer, and MC12 makes rain tyres faster.</summary>
    [Theory]
    [InlineData("MC4", TyreSet.Compound.Soft, false, true)]
    [InlineData("MC4", TyreSet.Compound.Wet, false, true)]
    [InlineData("MC12", TyreSet.Compound.Soft, false, false)]
    [InlineData("MC12", TyreSet.Compound.Intermediate, true, false)]
    public void A_tyre_is_marked_if_the_cars_strategy_improves_it(string strategy, TyreSet.Compound compound,
        bool isFaster, bool lastsLonger)
    {
        // The boosts are read from the client's own team, so the strategy needn't be submitted.
        // The argument 0 below has to name the same car.
        Game.player.team.GetCar(0).SetStrategy(new(strategy));
        Assert.Equal((isFaster, lastsLonger), UITyreEntryFrontend.GetStrategyCardTyreBoosts(0, compound));
    }

    [Fact]
    public void Computer_teams_keep_their_names_and_are_as_strong_as_their_championship()
    {
        var progress = Game.player.playerChampionshipData;
        // The opponents depend on the player's current series and championship, so their ids come
        // from there.
        var ids = Game.titleDataManager.GetBotIds(progress.currentSeriesID, progress.currentChampionship!.ID)!;
        var opponents = CallBackend(server => server.RaceSetup_FetchAllOpponentData(new() { PlayFabIds = ids }));

        var teams = opponents.Select((data, i) =>
        {
            var record = new VLTShared.RSPPlayerData
                { playerPlayfabID = data.PlayFabId, isBot = true, playerTeamIndex = (short)(i + 1) };
            var team = new OpponentTeam(record, "", null)
                { Car1Perf = data.TeamData.Car1Perf, Car2Perf = data.TeamData.Car2Perf };
            team.SetupTeamFromPlayfab(data.TeamData.Team);
            team.SetupUserDataFromPlayfab(data.UserData);
            // The second team is built from the same record but gets no user data. Equal profiles
            // mean that the backend's data agrees with what the record alone gives.
            Assert.Equal(new OpponentTeam(record, "", null).profileSelectionData, team.profileSelectionData);
            return team;
        }).ToList();
        // Two teams with the same name would reduce the count below nine.
        Assert.Equal(9, teams.Select(team => team.teamName).Distinct().Count());
        Assert.All(teams, team => Assert.True(team.isLoaded && team.IsComplete()));
        var range = progress.currentChampionship;
        // A team may lie up to 20 points outside its championship's range: a range of 200 to 250
        // would allow 180 to 270.
        Assert.All(teams,
            team => Assert.InRange(team.GetStat(CarStat.Performance, 0), range.PerformanceMin - 20,
                range.PerformanceMax + 20));
    }

    /// <summary>
    /// The expected days depend on the time at which the clock starts. Twelve hours contain a reset
    /// at 2 a.m. only if they begin between 2 p.m. and 2 a.m., and 73 hours are three days and one
    /// hour.
    /// </summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(12, 1)] // the daily reset at 2 a.m. has passed
    [InlineData(73, 3)]
    public void A_new_game_day_begins_at_each_daily_reset(int hours, int days)
    {
        var today = Game.titleDataManager.GetDailyIndex();
        Clock.Hold(Clock.GetUtcNow().AddHours(hours));
        Assert.Equal(today + days, Game.titleDataManager.GetDailyIndex());
        // Asks again at the same time, because reading the index must not count the new day twice.
        Assert.Equal(today + days, Game.titleDataManager.GetDailyIndex());
    }

    [Fact]
    public void A_missing_balancing_value_is_named_in_the_error()
    {
        // A separate manager keeps the incomplete table away from the one that the game uses.
        var title = new TitleDataManager();
        var balancingValues =
            VLTShared.Json.Read<Dictionary<string, int>>(
                Game.titleDataManager.GetCachedKey(TitleDataManager.BALANCE_DATA_TABLE));
        balancingValues.Remove("NameChangeCost");
        // The array table is passed on unchanged, so NameChangeCost is the only value missing.
        // Loading accepts the texts, and the error comes from ParseTitleData.
        title.LoadTitleData(new()
        {
            [TitleDataManager.BALANCE_DATA_TABLE] = VLTShared.Json.Write(balancingValues),
            [TitleDataManager.BALANCE_DATA_ARRAY_TABLE] =
                Game.titleDataManager.GetCachedKey(TitleDataManager.BALANCE_DATA_ARRAY_TABLE),
        });
        Assert.EndsWith(": NameChangeCost", Assert.Throws<InvalidDataException>(title.ParseTitleData).Message);
    }

    [Fact]
    public void Of_duplicate_driver_cards_the_one_with_a_running_negotiation_is_kept()
    {
        var cards = Game.inventoryManager;
        // The three copies share an ItemId and differ in their instance id. Only copy "a" has an
        // offer in its custom data, which is how the surviving card can be recognised.
        var duplicateCards = new[] { ("a", "[70,1,2,1,0]"), ("b", "[]"), ("c", "[]") }.Select(copy => new ItemInstance
        {
            ItemId = "DC25",
            ItemInstanceId = copy.Item1,
            ItemClass = "DC",
            CustomData = new() { [DriverCardState.DEAL_OFFER_KEY] = copy.Item2 },
        });
        // The order matters: the raw items are loaded, then turned into cards, and only then can
        // validation compare the cards with each other.
        cards.LoadInventoryData([.. duplicateCards], []);
        cards.ParseInventoryData();
        cards.ValidatePlayerCards();
        _sampleGame.ProcessBackendCalls();
        // Filters by the card's id, since other drivers in the inventory don't matter here.
        Assert.Equal(["a"], cards.Drivers.Where(card => card.itemId == "DC25").Select(card => card.itemInstanceId));
    }
}

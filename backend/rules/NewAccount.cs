using Career;

namespace Backend;

/// <summary>
/// Creates the initial state of a new team. It must be complete, because the game
/// copies it at the first login and wouldn't notice anything that the backend
/// adds later. Only the first engineer's name and looks are made up by the game.
/// </summary>
public static class NewAccount
{
    /// <summary>
    /// The cards of a new team. The first two drivers and both strategies are in its
    /// cars. The other two drivers are among those whom it can sign.
    /// </summary>
    public static readonly string[] Drivers = ["DC18", "DC40", "DC25", "DC41"], Strategies = ["MC4", "MC20"];

    /// <summary>The two cars between which a new player chooses.</summary>
    private static readonly int[] FirstVehicles = [0, 5];

    /// <summary>The livery in which the player sees each of the two first cars.</summary>
    public static readonly int[] FirstVehicleLiveries = [39, 149];

    /// <summary>More liveries for the two first cars, which every player gets with them.</summary>
    private static readonly int[] FurtherFirstLiveries = [86, 14, 159, 167];

    private const int FirstContractRaceCount = 14;

    /// <param name="shouldStartTutorial">
    /// Whether the player starts with the tutorial; see <see cref="TutorialFunctions"/>.
    /// </param>
    public static void Fill(ServerFunctionCall call, bool shouldStartTutorial = false)
    {
        var player = call.Player;
        player[CurrencyType.Money] = 300;
        player[CurrencyType.Tokens] = 25;

        foreach (var driver in Drivers)
            player.Grant(driver, driver[..2], call.Now, CreateDriverCardData(call.Content, driver, contract: true));
        foreach (var strategy in Strategies) player.Grant(strategy, strategy[..2], call.Now);
        player.Grant("EC0", "EC", call.Now, new EngineCardState().ToItemCustomData());

        player.Set(PlayerDataKeys.CHAMPIONSHIP_DATA, CreateFirstChampionship(call));
        player.Set(PlayerDataKeys.DECK_NAME,
            CreateTeam(Drivers[0], Drivers[1], Strategies[0], Strategies[1], "EC0", "EC0"));
        player.Set(PlayerDataKeys.PARTS, PartsRules.CreateBasicParts(call.Content));
        player.Set(PlayerDataKeys.DEVELOPMENT_CURRENCY, CreateStartingMaterials());
        player.Set(PlayerDataKeys.HEADQUARTERS_DATA, CreateStartingHeadquarters(call));
        player.Set(PlayerDataKeys.SPONSOR_DATA,
            new SponsorPlayerData { sponsorID = SponsorPlayerData.SPONSOR_UNASSIGNED });
        player.Set(PlayerDataKeys.PLAYER_VEHICLE_OWNERSHIP,
            new VehicleOwnership { vehicles = [0], liveries = [LiveryPropertiesEntry.DefaultLiveryID] });
        player.Set(PlayerDataKeys.PLAYER_LIVERY_SELECTIONS,
            new LiverySelections
                { selections = [new() { vehicleID = 0, liveryID = LiveryPropertiesEntry.DefaultLiveryID }] });
        player.Set(PlayerDataKeys.PLAYER_LIVERY_ID, LiveryPropertiesEntry.DefaultLiveryID);
        new CosmeticItemFunctions(call).Cosmetics_SetupDefaultCosmetics();
        player.Set(PlayerDataKeys.COSMETIC_REWARDS, new PlayerAchievementLevels());
        player.Set(PlayerDataKeys.DRIVER_CONTRACT_COOLDOWN, new List<DriverCooldownData>());
        player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, !shouldStartTutorial);
        player.Set(PlayerDataKeys.TOOLTIPS, []);
        // Players choose their team's name in the tutorial. Generate a name if the player
        // skips the tutorial and has none yet. Also generate one if he starts a new career
        // with the tutorial. It replaces the old career's name until he chooses another.
        if (shouldStartTutorial == player.Name.Length > 0) GiveInitialName(player);
        // A team that skips the tutorial doesn't get the developers' gift, so store the gift as already received.
        player.Set(PlayerDataKeys.DEVELOPER_GIFTS, shouldStartTutorial ? [] : [DeveloperGift.CurrentGiftId]);
        player.Set(PrivateDataKeys.League, new League());
        player.Set(PrivateDataKeys.Dilemmas, new DilemmaState());
    }

    /// <summary>
    /// Lets a new team start in a later series. Races against other players are open from the second series on.
    /// </summary>
    public static void StartInSeries(ServerFunctionCall call, int series = 1)
    {
        call.Player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, true);
        call.Player[CurrencyType.Money] = 1500;
        var progress = call.CareerProgress;
        progress.Series = series;
        progress.HasJoinedSeries = false;
        new ChampionshipFunctions(call).Championship_JoinChampionship(new()
            { ChampionshipID = call.Content.Series(series)!.Championships[0] });
        // Cancel the press interview about reaching this series, because the team has only just been founded.
        call.Dilemmas.Interview = null;
        progress.ChampInterview = progress.Championship;
    }

    /// <summary>The state of a new driver card.</summary>
    public static Dictionary<string, string> CreateDriverCardData(GameContent content, string id, bool contract = false)
    {
        var data = content.Driver(id)!;
        var card = new DriverCardState
        {
            Version = data.Version,
            Patience = content.BalancingValues.GetContractTermsForOverallRating(data.GetOverallStat())!.BasePatience,
            // Store 0 and not null: if the number is missing, the game assumes a contract of the default length.
            ContractRaceCount = 0,
        };
        if (contract)
        {
            card.Contract = new()
                { CarQuality = GameEnums.CarQuality.Equal, Cost = 85, Length = FirstContractRaceCount };
            // The weaker driver's contract ends five races earlier, so that the contracts don't end together
            // and the first new driver is offered the weaker one's seat. Most teams reach the second tier two
            // races later, where the player has enough other things to learn.
            card.ContractRaceCount = id == Drivers[1] ? FirstContractRaceCount - 5 : FirstContractRaceCount;
        }
        return card.ToItemCustomData();
    }

    public static PlayerChampionshipData CreateFirstChampionship(ServerFunctionCall call)
    {
        var first = call.Content.Championship(call.Content.Series(0)!.Championships[0])!;
        return new()
        {
            // The game asks for a press interview unless ChampInterview is the
            // current championship. There is none about the first one.
            Series = 0, Championship = first.ID, HasJoinedSeries = true, ChampInterview = first.ID,
        };
    }

    public static DevelopmentCurency CreateStartingMaterials()
    {
        var materials = new DevelopmentCurency { LastStorePruchase = [.. Enumerable.Repeat(-1, 9)] };
        (materials.DevItems[0], materials.DevItems[1], materials.DevItems[2]) = (20, 10, 10);
        return materials;
    }

    private static HeadquartersData CreateStartingHeadquarters(ServerFunctionCall call) => new()
    {
        Engineer = new() { ovr = 46, performance = 2, reliability = 2, pitstop = 2, signOnFee = 85, contractRaces = 8 },
        Applicants = new Engineer?[call.Content.Engineers.applicantCount],
        ApplicantRefreshTime = call.NowMs,
    };

    public static TeamSerialized CreateTeam(string driver1, string driver2, string strategy1, string strategy2,
        string engine1, string engine2) => new()
    {
        Drivers = [CreateDriver(driver1), CreateDriver(driver2)],
        Strategies = [new() { ItemId = strategy1 }, new() { ItemId = strategy2 }],
        Engines = [CreateEngine(engine1), CreateEngine(engine2)],
    };

    private static DriverSerialized CreateDriver(string id) => new() { ItemId = id, Upgrades = [0, 0, 0, 0, 0, 0] };

    private static EngineSerialized CreateEngine(string id) =>
        new() { ItemId = id, Upgrades = [0, 0, 0], EngineTraitSlots = [], EngineModeChoices = [0, 0, 0] };

    /// <summary>Gives the team a generated name. Its player can replace this one for free.</summary>
    public static void GiveInitialName(PlayerRecord player)
    {
        if (PlayerChosenNameRules.GenerateInitialTeamName(player.Session, player.Id) is { } name) player.Rename(name);
    }

    /// <summary>Gives the player both first cars, with liveries that no shop sells.</summary>
    public static void GiveFirstCars(ServerFunctionCall call)
    {
        foreach (var livery in FirstVehicleLiveries.Concat(FurtherFirstLiveries)) call.GiveLivery(livery);
        foreach (var vehicle in FirstVehicles) call.GiveVehicle(vehicle);
    }
}

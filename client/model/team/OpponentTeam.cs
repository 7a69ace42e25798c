using Career;

/// <summary>
/// An opponent in a race. The look of a computer team is random, but depends on the match, so
/// that it is always the same in that match. Its name and strength come from the championship.
/// </summary>
public sealed class OpponentTeam : Team
{
    public const string PWF_BOT_BANNER_ID = "195",
        PWF_BOT_LOGO_ID = "36",
        PWF_BOT_LOGO_BG_ID = "0",
        PWF_BOT_MOTTO_ID = "74";
    private const int DefaultLiveryID = 39;

    private readonly CarPartsOpponent mCarParts = new();
    private string mBotName = "", mSanitizedTeamName = "";
    private bool mIsRival, mHasDeckLoaded, mHasAccountInfoLoaded;
    private VIPStatus mVIPStatus = VIPStatus.NotVIP;
    private LiveryPropertiesEntry? mLiveryDataTeam;

    public OpponentTeam(RSPPlayerData record, string idOfTeamsRival, SimulationTeamData? teamSimulationData)
    {
        isBot = record.isBot;
        SetupLiveryFromItemId(DefaultLiveryID);
        if (isBot) SetupBot(record, idOfTeamsRival);
        mPlayerData = record;
        AddSimulationData(teamSimulationData);
    }

    /// <summary>Creates an opponent for a tutorial race from the race's configuration.</summary>
    public OpponentTeam(RSPPlayerData record, TutorialSimTeamData data, string idOfTeamsRival,
        SimulationTeamData? teamSimulationData)
    {
        isBot = true;
        mPlayerData = record;
        var random = new Random(data.car1Perf + data.car2Perf);
        mBotName = data.teamName;
        facebookImage = Game.instance.player.profileManager?.AssignProfileImage(data.avatar);
        ChooseRandomProfileCosmetics(random);
        var computerTeamIndex = Math.Max(0, Array.FindIndex(BuiltInTeams.All, rival => rival.Name == data.teamName));
        var progress = Game.instance.player.playerChampionshipData;
        SetupLiveryFromItemId(new ComputerTeams(Game.instance.titleDataManager.careerBalancingTables)
            .Livery(progress.currentSeries!, progress.currentChampionship!, computerTeamIndex));
        teamSimulationData?.SetTeamColor(TeamColours.instance.teamColours[computerTeamIndex]);
        AddSimulationData(teamSimulationData);
        PaintCarsInTeamColours();
    }

    public bool isBot { get; }
    public bool mHideData { get; set; }
    public int Car1Perf { get; set; }
    public int Car2Perf { get; set; }
    public Sprite? facebookImage { get; private set; }
    public Dictionary<string, string> profileSelectionData { get; private set; } = [];

    public override bool isLoaded => mHasDeckLoaded && mHasAccountInfoLoaded;
    public override bool isRival => mIsRival;
    public override VIPStatus vipStatus => mVIPStatus;
    public override CarParts carParts => mCarParts;
    public override LiveryPropertiesEntry? GetLiveryData() => mLiveryDataTeam;

    /// <summary>
    /// The team's name. If players have reported the name, another
    /// one is shown, which is always the same for this team.
    /// </summary>
    public override string teamName =>
        isBot ? mBotName : mSanitizedTeamName.Length > 0 ? mSanitizedTeamName : displayName;

    /// <summary>
    /// A stat of one of the team's cars. The performance comes
    /// from the backend, because opponents' car parts are secret.
    /// </summary>
    public override int GetStat(CarStat carStat, int carIndex, bool includeTraits = true,
        bool includeStrategy = true)
    {
        var knownPerformance = carIndex == 0 ? Car1Perf : Car2Perf;
        return carStat == CarStat.Performance && knownPerformance > 0
            ? knownPerformance
            : base.GetStat(carStat, carIndex, includeTraits, includeStrategy);
    }

    // ---- Computer teams ----

    /// <summary>
    /// Links the team to its data in the simulation. If it is a computer team, also sets its colours in this data.
    /// </summary>
    public override void AddSimulationData(SimulationTeamData? teamSimulationData)
    {
        base.AddSimulationData(teamSimulationData);
        if (isBot && ComputerTeams.TryParseTeamID(GetPlayfabID(), out _, out var computerTeamIndex))
            teamSimulationData?.SetTeamColor(TeamColours.instance.teamColours[computerTeamIndex]);
    }

    private void SetupBot(RSPPlayerData record, string idOfTeamsRival)
    {
        var random = new Random(unchecked(record.playerTeamIndex + GetStableHash(record.playerPlayfabID)
            + GetStableHash(idOfTeamsRival)));
        var isRaceWithFriends = MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends;
        if (isRaceWithFriends)
            mBotName = RandomNameAsset.GetBotName();
        else
        {
            var name = RandomNameAsset.GetRandomName(random);
            mBotName = ComputerTeams.GetTeamName(record.playerPlayfabID) ?? name;
            facebookImage = Game.instance.player.profileManager?.AssignProfileImage(random);
            if (random.NextDouble() > 0.04)
                mVIPStatus = VIPStatus.NotVIP;
            else
                mVIPStatus = random.NextDouble() > 0.33 ? VIPStatus.SilverVIP : VIPStatus.GoldVIP;
        }
        ChooseRandomProfileCosmetics(random);
        if (isRaceWithFriends)
        {
            profileSelectionData["logo"] = PWF_BOT_LOGO_ID;
            profileSelectionData["logobackground"] = PWF_BOT_LOGO_BG_ID;
            (profileSelectionData["banner"], profileSelectionData["motto"]) = (PWF_BOT_BANNER_ID, PWF_BOT_MOTTO_ID);
        }
    }

    private static int GetStableHash(string text) => unchecked((int)Dice.Hash(text));

    private void ChooseRandomProfileCosmetics(Random random)
    {
        var series = Game.instance.player.playerChampionshipData.currentSeries;
        profileSelectionData = [];
        foreach (var type in UserDataManager.itemTypes)
            profileSelectionData[type] = type switch
            {
                "logo" => PickRandom(series?.Logos),
                "logobackground" => PickRandom(series?.LogoBackgrounds),
                "banner" => PickRandom(series?.Banners),
                "motto" => PickRandom(series?.Mottos),
                _ => "0",
            };

        string PickRandom(string[]? choices) => choices is { Length: > 0 } ? choices[random.Next(choices.Length)] : "0";
    }

    public void SetupLiveryFromItemId(int liveryID)
    {
        mLiveryDataTeam = CarRenderManager.instance.GetLivery(liveryID) ?? CarRenderManager.instance.GetFirstLivery();
        // Start to build the car's 3D model on other threads, so that
        // the first frame of the race doesn't have to wait for it.
        CarRenderManager.instance.AreCarMeshesReady(mLiveryDataTeam);
    }

    /// <summary>Sets up a team that only exists in the scripted first race.</summary>
    public void SetupForScriptedRace(string name, int livery)
    {
        mBotName = name;
        profileSelectionData = [];
        SetupLiveryFromItemId(livery);
        base.AddSimulationData(simTeamData);
        PaintCarsInTeamColours();
    }

    /// <summary>The text from which a badge is drawn for players who never chose one.</summary>
    public string nameForGeneratedBadge { get => field.Length > 0 ? field : teamName; private set; } = "";

    /// <summary>
    /// Sets the colours by which players recognise the team in this race. Its badge and the clothes of
    /// its drivers always get these colours, its cars only if <paramref name="shouldPaintCars"/> is set.
    /// </summary>
    public void ApplyColours(string distinctTeamName, TeamColor colours, bool shouldPaintCars)
    {
        nameForGeneratedBadge = distinctTeamName;
        mSimulationTeam?.SetTeamColor(colours);
        if (shouldPaintCars && !CurrentEventRules.CanSelectTeam)
            mLiveryDataTeam = mLiveryDataTeam?.CopyForVehicle(mLiveryDataTeam.VehicleID, colours);
    }

    private void PaintCarsInTeamColours()
    {
        if (mLiveryDataTeam is { } own && simTeamData is { } team)
            mLiveryDataTeam = own.CopyForVehicle(own.VehicleID, team.GetTeamColor());
    }

    // ---- Data from the backend ----

    public void SetupProfileInfo(UserProfileInfo? info)
    {
        if (info == null) return;
        SetupLiveryFromItemId(info.LiveryID);
        // Paint a computer team's cars in the colours that the standings and garages show for the team.
        if (isBot)
            PaintCarsInTeamColours();
        else
        {
            profileSelectionData = info.ProfileSelectionData;
            LiveryPropertiesEntry? eventLivery = null;
            mLiveryDataTeam = CurrentEventRules.GetOrCreateEventLivery(mLiveryDataTeam, ref eventLivery);
        }
    }

    public void SetupTeamFromPlayfab(TeamSerialized deck)
    {
        if (isBot) ApplyTeamPrescribedByEvent(deck);
        for (var i = 0; i < CAR_COUNT; i++)
        {
            GetCar(i).SetDriver(new(deck.Drivers[i]));
            GetCar(i).SetStrategy(new(deck.Strategies[i]));
            GetCar(i).engine = new(deck.Engines[i], i);
        }
        mHasDeckLoaded = true;
        RefreshTraits();
        PopulateSimulationDataFromTeam();
    }

    /// <summary>Replaces the cards if the event prescribes the same ones for all teams.</summary>
    private static void ApplyTeamPrescribedByEvent(TeamSerialized deck)
    {
        if (CurrentEventRules.EventRules is not { } rules) return;
        for (var i = 0; i < Math.Min(CAR_COUNT, rules.specDrivers.Length); i++)
            deck.Drivers[i] = new() { ItemId = rules.specDrivers[i], Upgrades = [0, 0, 0] };
        for (var i = 0; i < Math.Min(CAR_COUNT, rules.specEngines.Length); i++)
            deck.Engines[i] = new()
            {
                ItemId = rules.specEngines[i], Upgrades = [0, 0, 0], EngineModeChoices = [0, 0, 0],
                EngineTraitSlots = []
            };
        for (var i = 0; i < Math.Min(CAR_COUNT, rules.specStrategies.Length); i++)
            deck.Strategies[i].ItemId = rules.specStrategies[i];
    }

    public void SetupUserDataFromPlayfab(UserPlayfabData data)
    {
        displayName = GameUtility.TeamName(data.DisplayName);
        avatarURL = data.AvatarUrl;
        if (ProfaneUtility.IsProfaneName(displayName, out var sanitisedName)) displayName = sanitisedName;
        mHasAccountInfoLoaded = true;
        if (isBot) return;
        mVIPStatus = VIPStatus.NotVIP;
        var id = GetPlayfabID();
        PlayFabUtils.SendRequest(new GetPlayerProfileRequest(id), profile =>
        {
            if (profile.PlayerId == id) mVIPStatus = VIPManager.GetVIPStatusFromTags(profile.Tags);
        }, error => Debug.Log($"The membership of an opponent is not known: {error.Message}"));
    }

    public void SanitiseTeamName() => mSanitizedTeamName = FallbackTeamNameGenerator.GetReplacementName(GetPlayfabID());

    public void SetRival()
    {
        mIsRival = true;
        mSimulationTeam?.SetAsRival();
    }
}

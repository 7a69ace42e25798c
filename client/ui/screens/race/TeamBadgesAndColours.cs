using Career;

/// <summary>How the teams of a race are told apart: by badge and colour.</summary>
public static class TeamBadgesAndColours
{
    private static readonly string[] BadgeShapes =
            [.. LogoArt.BackgroundNames],
        BadgeSymbols = [.. LogoArt.EmblemNames],
        BadgePatterns = ["lean", "half", "band"];

    public static TeamColor GetTeamColours(Team team) => team.isPlayersTeam
        ? TeamColours.instance.playerColour
        : team.simTeamData?.GetTeamColor()
        ?? TeamColours.instance.teamColours[
            Math.Max(0, (int)(team.GetPlayerData()?.playerTeamIndex ?? 0)) % TeamColours.instance.teamColours.Count];

    public static LogoLook LogoOf(Team team) => team switch
    {
        { isPlayersTeam: true } => UICharacterPortraitBody.GetPlayersLogo(),
        OpponentTeam { isBot: false } other => CosmeticLooks.GetTeamLogo(other.GetPlayfabID(),
            other.nameForGeneratedBadge, other.profileSelectionData, GetTeamColours(team)),
        _ => LogoOf(team.teamName, GetTeamColours(team)),
    };

    public static LogoLook LogoOf(ICarView car)
    {
        if (car.IsPlayerCar) return UICharacterPortraitBody.GetPlayersLogo();
        return TeamOf(car) is { } team ? LogoOf(team) : LogoOf(car.TeamName);
    }

    /// <summary>The team that a car races for; null in a race that is only a demonstration.</summary>
    public static Team? TeamOf(ICarView car) =>
        Game.IsActive() && Game.instance.teamManager.GetTeamByID(car.Team) is { } team && team.teamName == car.TeamName
            ? team
            : null;

    /// <summary>
    /// The badge of the team with this name. If no badge has been designed for the team, creates one from its name, so
    /// that it is always the same.
    /// </summary>
    public static LogoLook LogoOf(string name, TeamColor? colours = null)
    {
        if (TeamLogos.TeamNames.Contains(name)) return TeamLogos.GetLogo(name);
        var number = Number(name);
        var colourIndex = number % TeamColours.instance.teamColours.Count;
        var logo = new TeamLogo(number / 7 % BadgeSymbols.Length, number % BadgeShapes.Length, colourIndex,
            TeamLogo.INVALID_INDEX, colourIndex, TeamLogo.INVALID_INDEX);
        return new(BadgeShapes[logo.backgroundIconIndex], BadgeSymbols[logo.logoIconIndex],
            BadgePatterns[number / 3 % 3], colours?.primaryColor ?? logo.GetBackgroundColor(),
            colours?.secondaryColor ?? logo.GetLogoColor(),
            (colours ?? TeamColours.instance.teamColours[colourIndex]).tertiaryColor);
    }

    private static int Number(string name) => name.Aggregate(17, static (sum, letter) => sum * 31 + letter) & 0xFFFFFF;

    /// <summary>Returns the colours of the team with this name.</summary>
    public static TeamColor GetColoursByTeamName(string name) =>
        TeamColours.instance.teamColours[
            Array.FindIndex(BuiltInTeams.All, team => team.Name == name) is >= 0 and var builtInTeamIndex
                ? builtInTeamIndex
                : Number(name) % TeamColours.instance.teamColours.Count];

    /// <summary>
    /// Chooses colours for the team with this name: the usual ones or, if another team in the
    /// race already has them, unused ones. Adds them to <paramref name="usedColours"/>.
    /// </summary>
    public static TeamColor ChooseColours(string name, List<TeamColor> usedColours)
    {
        var colour = GetColoursByTeamName(name);
        if (usedColours.Contains(colour))
            colour = TeamColours.instance.teamColours.Except(usedColours).FirstOrDefault() ?? colour;
        usedColours.Add(colour);
        return colour;
    }

    /// <summary>
    /// The name by which a team's colours are chosen. If several teams have
    /// the same name, the id is added, so that they get different colours.
    /// </summary>
    public static string GetDistinctTeamName(string id, string name, IEnumerable<(string Id, string Name)> teams) =>
        teams.Any(other => other.Id != id && other.Name == name) ? name + id : name;

    /// <summary>The livery of the team's car; if it isn't known, the team's colours.</summary>
    public static LiveryLook LiveryOf(Team team)
    {
        if (team.GetLiveryData() is { } livery) return CarAppearanceLookup.GetLiveryLook(livery);
        var colour = GetTeamColours(team);
        return new(colour.primaryColor, colour.secondaryColor, colour.tertiaryColor, Theme.DarkerNavy);
    }

    /// <summary>
    /// Whether a car isn't shown. In a race of friends without computer teams, the computer's cars still exist, but are
    /// hidden.
    /// </summary>
    public static bool IsBotExcludedFromRace(Vehicle car) =>
        car is RacingVehicle racing && Game.instance.teamManager.GetTeamByID(racing.car.mTeam.teamID) is { } team
        && IsBotExcludedFromRace(team);

    public static bool IsBotExcludedFromRace(Team team) =>
        team is OpponentTeam { isBot: true } && Game.instance.IsUsingNoPlayWithFriendsBots();

    /// <summary>The rules of the current race; null if it has none of its own.</summary>
    public static ChampionshipRulesetData? CurrentRaceRules =>
        MultiplayerGame.instance.circuitDetails is { } raceDetails
            ? Game.instance.titleDataManager.GetRules(raceDetails.rulesetID)
            : null;

    /// <summary>The text that says how the starting grid is decided.</summary>
    public static string GridRuleText => (RuleType?)CurrentRaceRules?.qualifying switch
    {
        RuleType.Qualifying_Random => Texts.GridByDraw,
        RuleType.Qualifying_Reverse => Texts.GridReversed,
        _ when Game.instance.localSimManager.isTutorialRace => Texts.GridByPowerAlone,
        _ => Texts.GridByQualifying,
    };
}

/// <summary>The faces of the drivers in a race, in their team's colours.</summary>
public static class TeamDriverPortraits
{
    public static void Show(this HeadPortrait head, Team team, DriverInventoryItem? driver)
    {
        head.SetActive(driver != null);
        if (driver != null)
        {
            head.Look = GetPortrait(team, driver);
            head.Team = TeamBadgesAndColours.GetTeamColours(team).primaryColor;
        }
    }

    /// <summary>A driver's face, with overalls in the colours of a team's badge.</summary>
    public static PortraitLook In(this PortraitLook portrait, LogoLook team) =>
        portrait with
        {
            PrimaryClothesColour = team.Primary, SecondaryClothesColour = team.Secondary,
            TertiaryClothesColour = team.Tertiary
        };

    /// <summary>A driver's face, with the overalls of the team that he races for.</summary>
    public static PortraitLook GetPortrait(Team team, DriverInventoryItem driver)
    {
        var colour = TeamBadgesAndColours.GetTeamColours(team);
        return DriverCardFactory.CreateCardData(driver).Portrait with
        {
            PrimaryClothesColour = colour.staffPrimaryColor,
            SecondaryClothesColour = colour.staffSecondaryColor,
            TertiaryClothesColour = colour.tertiaryColor
        };
    }
}

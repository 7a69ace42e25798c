using Career;

/// <summary>How the teams of a race are told apart: by badge and colour.</summary>
public static class TeamSigns
{
    private static readonly string[] Fields = [.. LogoArt.Fields], Charges = [.. LogoArt.Charges], Divisions = ["lean", "half", "band"];

    public static TeamColor ColourOf(Team team) => team.isPlayersTeam ? TeamColours.instance.playerColour
        : team.simTeamData?.GetTeamColor() ?? TeamColours.instance.teamColours[Math.Max(0, (int)(team.GetPlayerData()?.playerTeamIndex ?? 0)) % TeamColours.instance.teamColours.Count];

    public static LogoLook LogoOf(Team team) => team switch
    {
        { isPlayersTeam: true } => UICharacterPortraitBody.PlayersLogo(),
        OpponentTeam { isBot: false } other => CosmeticLooks.LogoOf(other.GetPlayfabID(), other.signedAs, other.profileSelectionData, ColourOf(team)),
        _ => LogoOf(team.teamName, ColourOf(team)),
    };

    public static LogoLook LogoOf(ICarView car) => car.IsPlayers ? UICharacterPortraitBody.PlayersLogo() : TeamOf(car) is { } team ? LogoOf(team) : LogoOf(car.TeamName);

    /// <summary>None for a race that is only shown.</summary>
    public static Team? TeamOf(ICarView car) => Game.IsActive() && Game.instance.teamManager.GetTeamByID(car.Team) is { } team && team.teamName == car.TeamName ? team : null;

    /// <summary>Teams that nobody has drawn a badge for get one by their name, always the same.</summary>
    public static LogoLook LogoOf(string name, TeamColor? colours = null)
    {
        if (TeamLooks.Names.Contains(name)) return TeamLooks.Of(name);
        var number = Number(name);
        var paint = number % TeamColours.instance.teamColours.Count;
        var logo = new TeamLogo(number / 7 % Charges.Length, number % Fields.Length, paint, TeamLogo.INVALID_INDEX, paint, TeamLogo.INVALID_INDEX);
        return new(Fields[logo.backgroundIcon], Charges[logo.logoIcon], Divisions[number / 3 % 3],
            colours?.primaryColor ?? logo.GetBackgroundColor(), colours?.secondaryColor ?? logo.GetLogoColor(), (colours ?? TeamColours.instance.teamColours[paint]).tertiaryColor);
    }

    private static int Number(string name) => name.Aggregate(17, static (sum, letter) => sum * 31 + letter) & 0xFFFFFF;

    /// <summary>Those of the badge that goes with the name.</summary>
    public static TeamColor ColoursOf(string name) => TeamColours.instance.teamColours[Array.FindIndex(Rivals.All, team => team.Name == name) is >= 0 and var known ? known : Number(name) % TeamColours.instance.teamColours.Count];

    /// <summary>Those that go with the name or, where somebody wears these already, free ones. They are worn from then on.</summary>
    public static TeamColor Dress(string name, List<TeamColor> worn)
    {
        var colour = ColoursOf(name);
        if (worn.Contains(colour)) colour = TeamColours.instance.teamColours.Except(worn).FirstOrDefault() ?? colour;
        worn.Add(colour);
        return colour;
    }

    /// <summary>Teams of one name get colours of their own, so that nobody takes one for the other.</summary>
    public static string NameAmong(string id, string name, IEnumerable<(string Id, string Name)> all) => all.Any(other => other.Id != id && other.Name == name) ? name + id : name;

    /// <summary>What its car wears on the track, or at least its colours.</summary>
    public static LiveryLook LiveryOf(Team team)
    {
        if (team.GetLiveryData() is { } worn) return CarLooks.Of(worn);
        var colour = ColourOf(team);
        return new(colour.primaryColor, colour.secondaryColor, colour.tertiaryColor, Theme.Ink1);
    }

    /// <summary>Lobbies may race without the computer's teams; these are then nowhere to be seen.</summary>
    public static bool IsHidden(Vehicle car) => car is RacingVehicle racing && Game.instance.teamManager.GetTeamByID(racing.car.mTeam.teamID) is { } team && IsHidden(team);
    public static bool IsHidden(Team team) => team is OpponentTeam { isBot: true } && Game.instance.IsUsingNoPlayWithFriendsBots();

    /// <summary>The rules of the race in hand; null for a race without rules of its own.</summary>
    public static ChampionshipRulesetData? Rules => MultiplayerGame.instance.circuitDetails is { } match ? Game.instance.titleDataManager.GetRules(match.rulesetID) : null;

    /// <summary>What decides who starts where, in words.</summary>
    public static string GridRule => (RuleType?)Rules?.qualifying switch
    {
        RuleType.Qualifying_Random => Texts.GridByDraw,
        RuleType.Qualifying_Reverse => Texts.GridReversed,
        _ => Texts.GridByQualifying,
    };
}

/// <summary>A driver of a race: his face on the colour of his team.</summary>
public static class RaceFaces
{
    public static void Show(this HeadPicture head, Team team, DriverInventoryItem? driver)
    {
        head.SetActive(driver != null);
        if (driver != null) (head.Look, head.Team) = (Of(team, driver), TeamSigns.ColourOf(team).primaryColor);
    }

    /// <summary>In the overalls that go with a badge.</summary>
    public static PortraitLook In(this PortraitLook face, LogoLook team) => face with { Primary = team.Primary, Secondary = team.Secondary, Tertiary = team.Tertiary };

    /// <summary>In the overalls of the team that he races for.</summary>
    public static PortraitLook Of(Team team, DriverInventoryItem driver)
    {
        var colour = TeamSigns.ColourOf(team);
        return DriverFaces.Of(driver).Portrait with { Primary = colour.staffPrimaryColor, Secondary = colour.staffSecondaryColor, Tertiary = colour.tertiaryColor };
    }
}

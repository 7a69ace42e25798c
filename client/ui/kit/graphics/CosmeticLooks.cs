using Career;

/// <summary>The card of a team: its badge, name and motto, and the banner behind them.</summary>
public sealed record TeamProfileCard(string Name, string Motto, LogoLook Logo, PlayerBannerData Banner)
{
    /// <summary>The player's ID. If he has a profile picture, it is shown in place of the badge.</summary>
    public string Id { get; init; } = "";
    public string ProfilePictureUrl { get; init; } = "";
    public VIPStatus Membership { get; init; }
}

/// <summary>The badges and banners for the IDs of cosmetic items. An ID always gives the same look.</summary>
public static class CosmeticLooks
{
    private const string TeamColoursBannerId = "60";

    private static readonly string[] BackgroundNames =
            [.. LogoArt.BackgroundNames],
        EmblemNames = [.. LogoArt.EmblemNames],
        LogoBackgroundPatterns = ["half", "band", "lean", ""];

    /// <summary>
    /// Creates a team's badge from the IDs of its emblem and its background. There are more IDs than
    /// emblems: for the highest IDs, emblems are used again with the team's first and third colour swapped.
    /// </summary>
    public static LogoLook Logo(string logo, string background, LogoLook colours)
    {
        // Convert the IDs to indices. The IDs begin at 1, so ID 1 is the first emblem or background.
        var charge = Number(logo) + EmblemNames.Length - 1;
        var field = Number(background) + BackgroundNames.Length - 1;
        var look = colours with
        {
            Emblem = EmblemNames[charge % EmblemNames.Length],
            BackgroundShape = BackgroundNames[field % BackgroundNames.Length],
            BackgroundPattern =
            LogoBackgroundPatterns[
                (charge / EmblemNames.Length + field / BackgroundNames.Length) % LogoBackgroundPatterns.Length]
        };
        return charge / EmblemNames.Length <= LogoBackgroundPatterns.Length
            ? look
            : look with { Primary = colours.Tertiary, Tertiary = colours.Primary };
    }

    /// <summary>
    /// The picture of a single cosmetic item: an emblem on the plain background, or a background without an emblem.
    /// </summary>
    public static LogoLook Logo(CosmeticType type, string id)
    {
        // Some emblems swap the first and third colour of the team. Shows a background
        // in the colours of the team's current badge, which may be swapped. Shows an
        // emblem in its own colours, whatever the current badge looks like.
        var look = type == CosmeticType.logo
            ? Logo(id, "1", UICharacterPortraitBody.GetPlayersLogo([]))
            : Logo("1", id, UICharacterPortraitBody.GetPlayersLogo());
        return type == CosmeticType.logo ? look : look with { Emblem = "" };
    }

    /// <summary>
    /// The banner with this ID. For the ID 60 or an empty ID, the banner has the
    /// team's own colours. All other banners have the colours of one of the ten teams.
    /// </summary>
    public static PlayerBannerData Banner(string id, LogoLook team)
    {
        if (id is TeamColoursBannerId or "") return new(team.Primary, team.Secondary, team.Tertiary, 0);
        var number = Number(id);
        var colours = TeamLogos.GetLogo(TeamLogos.TeamNames.ElementAt(number % TeamLogos.TeamNames.Count));
        var pattern = number / TeamLogos.TeamNames.Count % UIPlayerProfileBacking.PatternCount;
        return pattern % 2 == 0
            ? new(colours.Primary, colours.Secondary, colours.Tertiary, pattern)
            : new(colours.Secondary, colours.Tertiary, colours.Primary, pattern);
    }

    public static TeamProfileCard GetPlayersTeamProfileCard()
    {
        var game = Game.instance;
        var userData = Game.instance.userDataManager;
        var logo = UICharacterPortraitBody.GetPlayersLogo();
        var motto = game.player.profileManager?.GetDataForItem(CosmeticType.motto,
            userData.GetCosmeticDataID(CosmeticType.motto)) ?? "";
        return new(game.player.teamName, motto.Length == 0 ? "" : Localisation.Localise(motto), logo,
                Banner(userData.GetCosmeticDataID(CosmeticType.banner), logo))
            { Id = MultiplayerClient.instance.data.mPlayfabPlayerID };
    }

    /// <summary>
    /// Another team's badge. Computer teams, and players who never
    /// chose a badge, get one that depends on the team's name.
    /// </summary>
    /// <param name="colours">The team's colours in the race; null for colours that depend on the team's name.</param>
    public static LogoLook GetTeamLogo(string id, string name, Dictionary<string, string> selection,
        TeamColor? colours = null)
    {
        var defaultLogo = TeamBadgesAndColours.LogoOf(name, colours);
        return id.Contains('-') || !selection.TryGetValue("logo", out var logo)
            ? defaultLogo
            : Logo(logo, selection.GetValueOrDefault("logobackground", "1"), defaultLogo);
    }

    /// <summary>
    /// The card of another team, as its player has designed it.
    /// Computer teams have cards in their own colours, like their cars.
    /// </summary>
    public static TeamProfileCard GetTeamProfileCard(string id, string name, Dictionary<string, string> selection) =>
        GetTeamProfileCard(id, name, selection, GetTeamLogo(id, name, selection), isComputerTeam: id.Contains('-'));

    public static TeamProfileCard GetTeamProfileCard(string id, string name, Dictionary<string, string> selection,
        LogoLook logo, bool isComputerTeam)
    {
        var motto = selection.GetValueOrDefault("motto", "");
        var mottoKey = motto.Length == 0
            ? ""
            : Game.instance.player.profileManager?.GetDataForItem(CosmeticType.motto, motto) ?? "";
        var banner = Banner(selection.GetValueOrDefault("banner", ""), logo);
        if (isComputerTeam) banner = new(logo.Primary, logo.Secondary, logo.Tertiary, banner.TiledTextureData);
        return new(name, mottoKey.Length == 0 ? "" : Localisation.Localise(mottoKey), logo, banner) { Id = id };
    }

    public static TeamProfileCard GetTeamProfileCard(Team team) => team is not OpponentTeam other
        ? GetPlayersTeamProfileCard()
        : GetTeamProfileCard(other.GetPlayfabID(), other.teamName, other.profileSelectionData,
                TeamBadgesAndColours.LogoOf(team), other.isBot)
            with
            {
                ProfilePictureUrl = other.avatarURL, Membership = other.vipStatus
            };

    public static TeamProfileCard GetTeamProfileCard(ICarView car)
    {
        if (TeamBadgesAndColours.TeamOf(car) is { } team) return GetTeamProfileCard(team);
        var logo = TeamBadgesAndColours.LogoOf(car);
        return new(car.TeamName, "", logo, Banner("", logo));
    }

    private static int Number(string id) => int.TryParse(id, out var number) ? Math.Abs(number) : 0;
}

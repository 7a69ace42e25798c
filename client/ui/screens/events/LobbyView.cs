using Career;

public enum LobbySlotState { Bot, Player, Disconnected, Reserved, Invited, Empty }

/// <summary>One of the ten slots of a room, each of which can hold a team.</summary>
public sealed record LobbySlot(
    LobbySlotState State,
    string Name = "",
    LogoLook Logo = default,
    bool Ready = false,
    bool IsHost = false,
    bool IsLocalPlayersSlot = false,
    string Id = "")
{
    /// <summary>The address of the player's profile picture; empty if he has none.</summary>
    public string ProfilePictureUrl { get; init; } = "";
    public VIPStatus Membership { get; init; } = VIPStatus.NotVIP;
}

/// <summary>What a room for races with friends shows to its players.</summary>
/// <param name="Circuit">Null if the host keeps the circuit secret.</param>
public sealed record LobbyView(
    string RoomCode,
    Circuit? Circuit,
    string Layout,
    string Weather,
    string Length,
    string Field,
    bool SafetyCar,
    bool FriendsOnly,
    IReadOnlyList<LobbySlot> Slots)
{
    /// <summary>The chance of rain in per cent; null if it depends on the circuit's climate.</summary>
    public int? RainChance { get; init; }

    /// <summary>Describes the room that the player is in; null if he is in none.</summary>
    public static LobbyView? FromCurrentRoom()
    {
        var playWithFriends = PlayWithFriends.instance;
        if (!playWithFriends.mIsPlayerInLobby) return null;
        var lobbyManager = playWithFriends.lobbyManager;
        var race = playWithFriends.lobbyManager.dataManager.GetRaceDetails();
        var options = playWithFriends.lobbyManager.GetLobbyOptions();
        var circuit = Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.GetCircuit(), race.GetLayout());
        var hidden = race.GetMysteryTrack() || circuit == null;
        return new(playWithFriends.dataManager.GetUniqueCode(), hidden ? null : circuit,
                hidden ? Texts.MysteryInfo : Localisation.Localise(CircuitDetailsLookup.Layout(circuit!)),
                LobbyTexts.Weather(race.GetWeatherSetupType()), LobbyTexts.Length(race.GetRaceSetup()),
                LobbyTexts.DescribeCarPerformance(options, LobbyHostTierFetcher.ChampionshipTierOfHost),
                options.virtualSafetyCarEnabled,
                options.friendsOnly,
                GetSlots(lobbyManager, options.friendsOnly, playWithFriends.invitesManager.GetInvitesSent()))
            { RainChance = LobbyTexts.GetRainChance(race.GetWeatherSetupType()) };
    }

    private static LobbySlot[] GetSlots(PlayWithFriends_LobbyManager lobbyManager, bool friendsOnly,
        List<PWFInviteSentEntry> sentInvitations)
    {
        var own = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var pendingInvitations = new Queue<PWFInviteSentEntry>(sentInvitations);
        var slots = lobbyManager.GetGroupData();
        List<TeamColor> usedColours = [TeamColours.instance.playerColour];
        return
        [
            .. slots.Select(slot =>
            {
                if (!slot.isPlayer)
                    return pendingInvitations.TryDequeue(out var sentInvitation)
                        ? CreateInvitedSlot(sentInvitation.data)
                        : new(friendsOnly ? LobbySlotState.Empty : LobbySlotState.Bot);
                var name = GameUtility.TeamName(slot.playerData?.DisplayName);
                var isPlayersSlot = slot.playfabID == own;
                return new(slot.status switch
                    {
                        GroupSlotStatus.PlayerDisconnected => LobbySlotState.Disconnected,
                        GroupSlotStatus.PlayerReserved => LobbySlotState.Reserved, _ => LobbySlotState.Player,
                    }, name,
                    isPlayersSlot ? UICharacterPortraitBody.GetPlayersLogo() : GetLogo(slot, name, slots, usedColours),
                    slot.isReady && slot.status != GroupSlotStatus.PlayerReserved, slot.isHost, isPlayersSlot,
                    Id: slot.playfabID)
                {
                    ProfilePictureUrl = slot.playerData?.AvatarUrl ?? "", Membership = slot.vipStatus,
                };
            })
        ];

        static LobbySlot CreateInvitedSlot(FriendData friend) =>
            new(LobbySlotState.Invited, friend.DisplayName,
                    CosmeticLooks.GetTeamLogo(friend.PlayfabID, friend.DisplayName, friend.Cosmetics),
                    Id: friend.PlayfabID)
                { ProfilePictureUrl = friend.AvatarUrl };
    }

    private static LogoLook GetLogo(PWFGroupSlot slot, string name, PWFGroupSlot[] slots, List<TeamColor> usedColours)
    {
        var distinctName = TeamBadgesAndColours.GetDistinctTeamName(slot.playfabID, name,
            slots.Select(other => (other.playfabID, other.playerData?.DisplayName ?? "")));
        return CosmeticLooks.GetTeamLogo(slot.playfabID, distinctName, slot.Cosmetics,
            TeamBadgesAndColours.ChooseColours(distinctName, usedColours));
    }
}

/// <summary>Texts for the settings of a race with friends.</summary>
public static class LobbyTexts
{
    public static string Weather(PlayWithFriends_RaceDetails.WeatherSetup weather) => Localisation.Localise(
        weather switch
        {
            PlayWithFriends_RaceDetails.WeatherSetup.Wet => Texts.Wet,
            PlayWithFriends_RaceDetails.WeatherSetup.Dry => Texts.Dry,
            _ => Texts.Random,
        });

    /// <summary>The chance of rain in per cent; null if it depends on the circuit's climate.</summary>
    public static int? GetRainChance(PlayWithFriends_RaceDetails.WeatherSetup weather) => weather switch
    {
        PlayWithFriends_RaceDetails.WeatherSetup.Wet => 100,
        PlayWithFriends_RaceDetails.WeatherSetup.Dry => 0,
        _ => null,
    };

    public static string Length(PlayWithFriends_RaceDetails.RaceLength length) => Localisation.Localise(length switch
    {
        PlayWithFriends_RaceDetails.RaceLength.Short => Texts.RaceShort,
        PlayWithFriends_RaceDetails.RaceLength.Medium => Texts.RaceMedium,
        _ => Texts.RaceLong,
    });

    /// <summary>
    /// Says how fast the cars in a race with friends are: how far apart their
    /// lap times are, if the host has chosen that, or else the host's tier.
    /// </summary>
    /// <param name="tier">The host's tier, counted from 1; 0 while it isn't known. The text is then empty.</param>
    public static string DescribeCarPerformance(PWFLobbyOptions options, int tier)
    {
        if (options.performanceEnabled) return FormatCarPerformanceGap(options.performanceNormalized);
        return tier == 0 ? "" : Localisation.Format(Texts.Tier, tier);
    }

    /// <summary>The gap in lap time between the best and the worst car of the player's tier, in seconds.</summary>
    public static int SecondsLostPerLapBySlowestCar => Game.instance.titleDataManager.performanceBalanceData?
        .ElementAtOrDefault(Game.instance.player.playerChampionshipData.currentSeriesID)?.FieldSpreadInSeconds ?? 1;

    /// <summary>A text that says how large the gap in lap time between the best and the worst car is.</summary>
    public static string FormatCarPerformanceGap(float normalized) =>
        Localisation.Format(Texts.FieldSpread,
            Math.Max(.1f, PWFLobbyOptions.performanceMaxRange * Math.Clamp(normalized, 0, 1))
                .ToString("0.0", Localisation.numberFormatter));
}

/// <summary>The tier of the room's host. It decides how fast the cars in the race are.</summary>
internal static class LobbyHostTierFetcher
{
    private static string HostID => PlayWithFriends.instance.lobbyManager.groupManager.GetSlots_Real()[0].playfabID;

    /// <summary>The host's tier, counted from 1; 0 until it is known.</summary>
    public static int ChampionshipTierOfHost => Services.Current.LobbyHost is var (id, tier) && id == HostID ? tier : 0;

    /// <summary>
    /// Requests the host's tier from the backend whenever the room has a new host. Call this in each frame while the
    /// player is in a room.
    /// </summary>
    public static void Update()
    {
        if (HostID is not { Length: > 0 } host || host == Services.Current.LobbyHost.Id) return;
        Services.Current.LobbyHost = (host, 0);
        BackendClient.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = host }), info =>
        {
            if (Services.Current.LobbyHost.Id != host) return;
            Services.Current.LobbyHost = (host, info.Tier + 1);
            (UIManager.instance.currentScreen as LobbyScreen)?.Refresh();
        });
    }
}

public sealed partial class Services
{
    internal (string Id, int Tier) LobbyHost { get; set; } = ("", 0);
}

using Career;
using SkiaSharp;

public enum LobbyPlaceState { Bot, Player, Disconnected, Reserved, Invited, Empty }

/// <summary>One of the ten places of a room.</summary>
/// <param name="Says">The line of chat that stands over it now.</param>
public sealed record LobbyPlace(LobbyPlaceState State, string Name = "", LogoLook Logo = default, bool Ready = false, bool Host = false, bool Mine = false, string Says = "", string Id = "")
{
    /// <summary>Where his own picture is found, if he shows one.</summary>
    public string Picture { get; init; } = "";
    public VIPStatus Membership { get; init; } = VIPStatus.NotVIP;
}

/// <summary>A room as everybody in it sees it.</summary>
/// <param name="Circuit">None when nobody shall know it.</param>
public sealed record LobbyView(string Code, CircuitEntry? Circuit, string Layout, string Weather, string Length, string Field, bool SafetyCar, bool FriendsOnly, IReadOnlyList<LobbyPlace> Places)
{
    /// <summary>The room that the player is in.</summary>
    public static LobbyView? Now()
    {
        var rooms = PlayWithFriends.instance;
        if (!rooms.mIsPlayerInLobby) return null;
        var (room, race, options) = (rooms.lobbyManager, rooms.lobbyManager.dataManager.GetRaceDetails(), rooms.lobbyManager.GetLobbyOptions());
        var circuit = Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.GetCircuit(), race.GetLayout());
        var hidden = race.GetMysteryTrack() || circuit == null;
        return new(rooms.dataManager.GetUniqueCode(), hidden ? null : circuit, hidden ? Texts.MysteryInfo : Localisation.Localise(CircuitLooks.Layout(circuit!)), LobbyWords.Weather(race.GetWeatherSetupType()),
            LobbyWords.Length(race.GetRaceSetup(), hidden ? null : circuit), LobbyWords.Field(options, LobbyHostTier.Of(room.groupManager.GetSlots_Real()[0].playfabID)), options.virtualSafetyCarEnabled, options.friendsOnly,
            PlacesOf(room, options.friendsOnly, rooms.invitesManager.GetInvitesSent()));
    }

    private static LobbyPlace[] PlacesOf(PlayWithFriends_LobbyManager room, bool friendsOnly, List<PWFInviteSentEntry> invited)
    {
        var own = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var waiting = new Queue<PWFInviteSentEntry>(invited);
        var slots = room.GetGroupData();
        List<TeamColor> worn = [TeamColours.instance.playerColour];
        return [.. slots.Select(slot =>
        {
            if (!slot.isPlayer) return waiting.TryDequeue(out var guest) ? Invited(guest.data) : new(friendsOnly ? LobbyPlaceState.Empty : LobbyPlaceState.Bot);
            var (name, mine) = (slot.playerData?.DisplayName ?? "", slot.playfabID == own);
            return new(slot.status switch
            {
                GroupSlotStatus.PlayerDisconnected => LobbyPlaceState.Disconnected, GroupSlotStatus.PlayerReserved => LobbyPlaceState.Reserved, _ => LobbyPlaceState.Player,
            }, name, mine ? UICharacterPortraitBody.PlayersLogo() : BadgeOf(slot, name, slots, worn), slot.isReady && slot.status == GroupSlotStatus.Player, slot.isHost, mine, Id: slot.playfabID)
            {
                Picture = slot.playerData?.AvatarUrl ?? "", Membership = slot.membership,
            };
        })];

        static LobbyPlace Invited(FriendData friend) =>
            new(LobbyPlaceState.Invited, friend.DisplayName, CosmeticLooks.LogoOf(friend.PlayfabID, friend.DisplayName, friend.Cosmetics), Id: friend.PlayfabID) { Picture = friend.AvatarUrl };
    }

    private static LogoLook BadgeOf(PWFGroupSlot slot, string name, PWFGroupSlot[] slots, List<TeamColor> worn)
    {
        var sign = TeamSigns.NameAmong(slot.playfabID, name, slots.Select(other => (other.playfabID, other.playerData?.DisplayName ?? "")));
        return CosmeticLooks.LogoOf(slot.playfabID, sign, slot.Cosmetics, TeamSigns.Dress(sign, worn));
    }
}

/// <summary>What friends have settled, in words.</summary>
public static class LobbyWords
{
    public static string Weather(PlayWithFriends_RaceDetails.WeatherSetup weather) => Localisation.Localise(weather switch
    {
        PlayWithFriends_RaceDetails.WeatherSetup.Wet => Texts.Wet, PlayWithFriends_RaceDetails.WeatherSetup.Dry => Texts.Dry, _ => Texts.Random,
    });

    /// <summary>How likely it is, in percent; none where the circuit's climate decides.</summary>
    public static int? Rain(PlayWithFriends_RaceDetails.WeatherSetup weather) => weather switch
    {
        PlayWithFriends_RaceDetails.WeatherSetup.Wet => 100, PlayWithFriends_RaceDetails.WeatherSetup.Dry => 0, _ => null,
    };

    /// <summary>In laps where the circuit is known.</summary>
    public static string Length(PlayWithFriends_RaceDetails.RaceLength length, CircuitEntry? circuit) =>
        circuit != null ? Localisation.With(Texts.LapCount, CircuitLooks.Laps(circuit, (int)length)) : Localisation.Localise(LengthName(length));

    public static string LengthName(PlayWithFriends_RaceDetails.RaceLength length) => length switch
    {
        PlayWithFriends_RaceDetails.RaceLength.Short => Texts.RaceShort, PlayWithFriends_RaceDetails.RaceLength.Medium => Texts.RaceMedium, _ => Texts.RaceLong,
    };

    /// <param name="tier">The host's; 0 while nobody knows it.</param>
    public static string Field(PWFLobbyOptions options, int tier)
    {
        if (!options.performanceEnabled && tier == 0) return "";
        StringVariableParser.stringValue1 = Spread(options.performanceNormalized).ToString("0.0", Localisation.numberFormatter);
        StringVariableParser.intValue1 = tier;
        return Localisation.Localise(options.performanceEnabled ? Texts.FieldWithin : Texts.FieldByTier);
    }

    /// <summary>How far the cars of the player's tier lie apart, in seconds.</summary>
    public static int FieldSpreadOfTier => Game.instance.titleDataManager.performanceBalanceData?
        .ElementAtOrDefault(Game.instance.player.playerChampionshipData.currentSeriesID)?.FieldSpreadInSeconds ?? 1;

    /// <summary>Between the best and the worst car on a lap, in seconds.</summary>
    public static float Spread(float normalized) => Math.Max(.1f, PWFLobbyOptions.performanceMaxRange * Math.Clamp(normalized, 0, 1));
}

/// <summary>The tier of the room's host, by which the field is balanced. Asked for once per host.</summary>
internal static class LobbyHostTier
{
    public static int Of(string host)
    {
        var known = Services.Current.LobbyHost;
        if (host.Length == 0 || known.Id == host) return known.Tier;
        Services.Current.LobbyHost = (host, 0);
        BackendCalls.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = host }), info =>
        {
            if (Services.Current.LobbyHost.Id != host) return;
            Services.Current.LobbyHost = (host, info.Tier + 1);
            (UIManager.instance.currentScreen as LobbyScreen)?.UpdateWidgets();
        });
        return 0;
    }
}

public sealed partial class Services
{
    internal (string Id, int Tier) LobbyHost { get; set; } = ("", 0);
}

/// <summary>The paddock before a race among friends: who stands on the grid, who is ready, and what will be raced.</summary>
public class LobbyScreen : UIScreen, IPWFLobbyEvents
{
    public const int Places = PlayWithFriends_GroupManager.maxPlayers;
    private const float Fade = .5f;

    public UILobbyRaceDetails raceDetails;
    public UILobbyMembersDetails members;
    public UILobbyMembersReady membersReady;
    public CodeLook lobbyCode;
    public Button raceButton, chatButton, shareButton;
    public Toggle readyToggle, fillWithBots;
    public Node hostOptions, readyObject;
    private IPWFLobbyManager? mLobbyManager;
    private bool playerWasHost, mStartsRace;

    public static Func<LobbyView?> Lobby { get => Services.Source(field); set => Services.Replace(value); } = LobbyView.Now;

    private static PlayWithFriends Rooms => PlayWithFriends.instance;
    private static UIDialogBoxManager Dialogs => UIManager.instance.dialogBoxManager;

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showMoney = false, showTokens = false, showStoreButton = false };
        page.Standing(row =>
        {
            row.Put("Code", out lobbyCode).Size(420, 56);
            row.Button(out shareButton, Texts.CopyLink, kind: ButtonKind.Quiet).Tall(44);
            row.Space();
            row.Add(out membersReady).Size(220, 64);
        });
        page.Next(panel => panel.Add(out raceDetails).Fill());
        page.Ui.Add(out members).Fill(444, 176, 0, 96);
        page.Ui.Row(foot =>
        {
            foot.Button(out chatButton, Texts.SaySomething, "chat").AtLeast(150);
            foot.Row(option =>
            {
                option.Switch(out fillWithBots);
                option.Words(Texts.ComputerTeamsFillUp, Ink.Bone).Shrinks(13).Grow();
            }, 8).Grow().As(out hostOptions);
        }, 20, name: "Options").AlongFoot(48, 20, 444, 370);
        page.Ui.Main(out raceButton, Texts.StartTheRace, "").FootRight(24, 16, 330, 56);
        page.Ui.Choice(out readyToggle, ChoiceFace.Form.Card, card => card.Text(out _, Texts.IAmReady, Cut.NameL, align: Align.Centre).Fill()).FootRight(24, 16, 330, 56).Hidden().As(out readyObject);
    });

    public override void OnStart()
    {
        base.OnStart();
        raceButton.Clicked.Add(OnRaceButton);
        chatButton.Clicked.Add(() => Dialogs.GetDialog<ChatDialogBox>()?.Show());
        shareButton.Clicked.Add(() => ShareWrapper.ShareCurrentLobbyCode());
        readyToggle.Changed.Add(OnReadyToggle);
        fillWithBots.Changed.Add(OnFillWithBotsToggle);
        raceDetails.changeButton.Clicked.Add(OnEditTrackButton);
        raceDetails.infoButton.Clicked.Add(OnTrackInfoButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Pages with sample data have no room behind them.
        if (App.IsActive() && !Enter()) return;
        UpdateWidgets();
    }

    /// <returns>Whether the player is in a room at all.</returns>
    private bool Enter()
    {
        if (!Rooms.mIsPlayerInLobby)
        {
            Rooms.Reset();
            GoHome();
            return false;
        }
        OwnMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(GameModes.PlayWithFriends);
        MultiplayerClient.instance.StartData();
        mStartsRace = false;
        mLobbyManager = Rooms.lobbyManager.SetupListener(this);
        Rooms.lobbyManager.Start();
        HideCircuitAgain();
        Game.instance.player.playerChampionshipData.GoRacing();
        if (Bars?.GetCancelLobbyButton() is { } leave)
        {
            leave.SetActive(true);
            leave.Clicked.Wire(OnLeaveButton);
        }
        CarRenderManager.instance?.Disable();
        // It may have begun to count down while the player was elsewhere.
        if (mLobbyManager.GetRaceStartTimeRemainingSec() > 0) mLobbyManager.CheckLobbyStatus();
        return true;
    }

    /// <summary>After a race everybody knows where the mystery had been.</summary>
    private static void HideCircuitAgain()
    {
        if (!Rooms.lobbyManager.groupManager.IsPlayerHost() || Rooms.lobbyManager.GetRaceDetails() is not { mysteryTrack: true } race) return;
        var (circuit, layout) = PlayWithFriendsTrackSetupScreen.DrawCircuit();
        Rooms.lobbyManager.SetRaceDetails(new PWFRaceDetails().Setup(true, circuit, layout, race.weatherSetup, race.raceLength));
    }

    public override void OnExit()
    {
        base.OnExit();
        if (mLobbyManager == null) return;
        if (Bars?.GetCancelLobbyButton() is { } leave)
        {
            leave.SetActive(false);
            leave.Clicked.RemoveAll();
        }
        if (Rooms.lobbyManager.listener == this) Rooms.lobbyManager.RemoveListener();
        mLobbyManager = null;
    }

    private static void GoHome() => UIManager.instance.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.Fade, Fade);

    public void UpdateWidgets()
    {
        if (Lobby() is not { } lobby) return;
        lobbyCode.Text = lobby.Code;
        var people = lobby.Places.Where(place => place.State is LobbyPlaceState.Player or LobbyPlaceState.Disconnected or LobbyPlaceState.Reserved).ToArray();
        var host = people.Any(place => place is { Mine: true, Host: true });
        raceDetails.Setup(lobby, host);
        members.Setup(lobby, host);
        membersReady.Setup(people.Count(place => place.Ready), people.Length);

        hostOptions.SetActive(host);
        raceButton.SetActive(host);
        readyObject.SetActive(!host);
        fillWithBots.SetQuietly(!lobby.FriendsOnly);
        readyToggle.SetQuietly(people.Any(place => place is { Mine: true, Ready: true }));
        ShowWhoIsMissing(people);
        if (host && !playerWasHost && mLobbyManager?.GetLobbyOptions() is { performanceEnabled: false } options) SetFieldOfTier(options);
        playerWasHost = host;
    }

    /// <summary>The button says what it still waits for. While that is friends it looks like a notice; a press tells how they get here.</summary>
    private void ShowWhoIsMissing(LobbyPlace[] people)
    {
        var late = people.Where(place => !place.Ready && place.State != LobbyPlaceState.Disconnected).ToArray();
        raceButton.Interactable = late.Length == 0;
        var (label, face) = (raceButton.Node.FirstBelow<Label>()!, raceButton.Node.Get<ButtonFace>()!);
        var alone = people.Length == 1 && late.Length == 0 && mLobbyManager?.CanStartRace() != true;
        face.Kind = alone ? ButtonKind.Bare : ButtonKind.Main;
        face.Writes(label, alone ? Theme.Bone2 : Theme.OnAmber);
        if (late.Length == 1)
        {
            StringVariableParser.stringValue1 = late[0].Name;
            label.Text = Localisation.Localise(Texts.WaitingForTeam);
        }
        else label.Say(late.Length > 0 ? Texts.WaitingForTeams : alone ? Texts.WaitingForFriends : Texts.StartTheRace, late.Length);
    }

    /// <summary>How far the cars of the host's tier lie apart.</summary>
    private void SetFieldOfTier(PWFLobbyOptions options)
    {
        options.performanceNormalized = LobbyWords.FieldSpreadOfTier;
        mLobbyManager!.SetLobbyOptions(options);
    }

    // ---- What the player does ----

    private void OnRaceButton()
    {
        if (mLobbyManager is not { } room) return;
        if (!room.CanStartRace()) Dialogs.GetDialog<FriendsPlayersRequiredDialogBox>()?.Show();
        else
        {
            Dialogs.HideAll(true);
            mStartsRace = true;
            TalkingToPlayfabDialogBox.ShowModal();
            room.StartRace();
        }
    }

    private void OnReadyToggle(bool on)
    {
        if (mLobbyManager is not { } room) return;
        TalkingToPlayfabDialogBox.ShowModal();
        room.SetReady(on);
    }

    private void OnFillWithBotsToggle(bool on)
    {
        if (mLobbyManager is not { } room) return;
        var options = room.GetLobbyOptions();
        options.friendsOnly = !on;
        room.SetLobbyOptions(options);
    }

    private static void OnEditTrackButton()
    {
        if (Rooms.lobbyManager.groupManager.IsPlayerHost()) UIManager.instance.ChangeScreenFull(UIScreenType.PlayWithFriendsTrackSetupScreen, UIManager.ScreenTransition.Fade, Fade);
    }

    private void OnTrackInfoButton()
    {
        if (mLobbyManager?.GetRaceDetails() is { mysteryTrack: false } race && Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuitName, race.circuitLayout) is { } circuit)
            Dialogs.GetDialog<TrackInfoDialogBox>()?.Show(circuit, LobbyWords.Rain((PlayWithFriends_RaceDetails.WeatherSetup)race.weatherSetup));
    }

    private void OnLeaveButton() => Dialogs.GetDialog<GenericConfirmationDialogBox>()?.Show(null, Texts.Cancel, () =>
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Rooms.lobbyManager.LeaveGroup();
    }, Texts.LeaveLobby, Rooms.lobbyManager.groupManager.IsPlayerHost() ? Texts.LeaveLobbyHost : Texts.LeaveLobbyGuest, Texts.LeaveLobbyTitle);

    // ---- What happens in the room ----

    public void OnUIUpdateRequest()
    {
        UpdateWidgets();
        if (Rooms.lobbyManager.dataManager.mState != GroupState.Lobby) return;
        // Called off, or never begun: somebody was not ready after all.
        if (Dialogs.TryGetCachedDialog<RaceStartDialogBox>() is { } countdown && countdown.IsActive()) countdown.Hide();
        if (mStartsRace && !Rooms.lobbyManager.actionManager.startRaceAction.IsRunning)
        {
            mStartsRace = false;
            TalkingToPlayfabDialogBox.HideModal();
        }
    }

    public void OnNewChatMessage(PWFChatEntry line) => members.OnNewChatMessage(line);
    public void OnRaceDetailsUpdate(PWFRaceDetails details) => UpdateWidgets();
    public void OnLobbyOptionsUpdate(PWFLobbyOptions options) => UpdateWidgets();

    public void OnPlayerJoin(bool isClient, PWFGroupSlot slot)
    {
        if (!isClient) Dialogs.GetDialog<FriendsLobbyPlayerStatusDialogBox>()?.Show(slot, FriendsLobbyPlayerStatusDialogBox.EventType.JoinLobby);
    }

    public void OnPlayerLeft(bool isClient, PWFGroupSlot? slot)
    {
        if (isClient)
        {
            TalkingToPlayfabDialogBox.HideModal();
            App.instance.facebookHelper.RemoveRaceImages();
            GoHome();
        }
        else if (slot != null) Dialogs.GetDialog<FriendsLobbyPlayerStatusDialogBox>()?.Show(slot, FriendsLobbyPlayerStatusDialogBox.EventType.LeftLobby);
    }

    /// <summary>Whoever is ready stays here: the race may begin at any moment.</summary>
    public void OnClientReady() => EndReady(true);
    public void OnClientUnready() => EndReady(false);

    private void EndReady(bool ready)
    {
        TalkingToPlayfabDialogBox.HideModal();
        homeButtonInteractable = backButtonInteractable = !ready;
        UpdateWidgets();
    }

    public void OnRaceStart()
    {
        Dialogs.HideAll(true);
        Dialogs.GetDialog<RaceStartDialogBox>()?.Show();
    }

    public void OnRaceStartTimeOut() => TalkingToPlayfabDialogBox.HideModal();

    public void RaceStarted()
    {
        mLobbyManager?.Stop();
        Rooms.lobbyManager.groupManager.ForgetReadiness();
        Dialogs.GetDialog<RaceStartDialogBox>()?.ShowPlayWithFriendsRaceStart();
        Game.instance.teamManager.ClearTeams();
        Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking);
    }
}

/// <summary>The ten places, as cars stand on a grid.</summary>
public class UILobbyMembersDetails : UIElement
{
    public UILobbyMember[] members;

    protected override void Layout(Ui ui) => ui.Box(slots =>
    {
        members = slots.Many<UILobbyMember>(LobbyScreen.Places);
        var places = slots.Node.Add<GridSlots>();
        (places.Width, places.SetBack, places.Gap) = (120, 36, 14);
    }, "Slots").AlongLeft(820);

    public void Setup(LobbyView lobby, bool isHost)
    {
        if (lobby.Places.Count != members.Length) return;
        var places = lobby.Places.ToList();
        var free = places.FindIndex(place => place.State is LobbyPlaceState.Bot or LobbyPlaceState.Empty);
        // Where all free places are promised, one more can still be asked.
        if (free < 0 && places.Exists(place => place.State == LobbyPlaceState.Invited)) free = places.Count - 1;
        for (var i = 0; i < members.Length; i++) members[i].Setup(lobby.Places[i], i, i == free, isHost);
    }

    public void OnNewChatMessage(PWFChatEntry line)
    {
        if ((uint)line.chatOption >= (uint)PlayWithFriends_ChatManager.chatOptions.Length) return;
        foreach (var member in members)
            if (member.playfabID.Length > 0 && member.playfabID == line.authorPlayfabID) member.chat.OnChat(PlayWithFriends_ChatManager.chatOptions[line.chatOption]);
    }
}

/// <summary>How many are ready, of how many.</summary>
public class UILobbyMembersReady : UIElement
{
    public Label count;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Text(out count, "", Cut.Clock);
        row.Words(Texts.TeamsReady, Ink.Bone);
    }, 12, Align.End).Fill();

    public void Setup(int ready, int people) => count.Text = $"{ready}/{people}";
}

/// <summary>Where is raced, for how long, and under which sky; the host can change it.</summary>
public class UILobbyRaceDetails : UIElement
{
    public Label trackName, layout, weather, raceLength, performance, virtualSafetyCar;
    public CircuitSign circuit;
    public Flag flag;
    public Button changeButton, infoButton;
    private Icon _hidden = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put<FieldLook>("Sky", out var sky).Fill(0, 0, 0, 212);
        (sky.Kind, sky.Head, sky.Sinks, sky.SunY) = (Field.Dusk, true, 90, .7f);
        ui.Put("Circuit", out circuit).Fill(36, 28, 36, 268);
        circuit.Next = true;
        ui.Icon(out _hidden, "help", 120, Ink.Faint).Fill(36, 28, 36, 268);
        ui.Column(words =>
        {
            words.Title(out trackName).Shrinks(24);
            words.Row(row =>
            {
                row.Flag(out flag, 24);
                row.Words(out layout);
            });
            words.Space(14);
            words.Fact(out weather, Texts.Weather, "cloud").Tall(29);
            words.Fact(out raceLength, Texts.RaceLength, "lap").Tall(29);
            words.Fact(out performance, Texts.FieldOfTeams, "stopwatch").Tall(29);
            words.Fact(out virtualSafetyCar, Texts.VirtualSafetyCar, "flag").Tall(29);
        }, 0).AlongFoot(196, 20, 24, 24);
        ui.IconButton(out infoButton, "info", kind: ButtonKind.Bare).Right(12, 12, 48, 48);
        ui.IconButton(out changeButton, "edit").FootRight(24, 168, 48, 48);
    }

    /// <param name="isHost">Only he settles it.</param>
    public void Setup(LobbyView lobby, bool isHost)
    {
        var known = lobby.Circuit != null;
        changeButton.SetActive(isHost);
        infoButton.SetActive(known);
        trackName.Say(lobby.Circuit?.Name ?? Texts.MysteryCircuit);
        circuit.SetActive(known);
        _hidden.SetActive(!known);
        flag.SetActive(known);
        if (lobby.Circuit is { } place)
        {
            circuit.Outline = CircuitLooks.OutlineOf(place);
            flag.SetNationality(Countries.ByIndex(place.Country));
        }
        layout.Say(lobby.Layout);
        (weather.Text, raceLength.Text, performance.Text) = (lobby.Weather, lobby.Length, lobby.Field);
        virtualSafetyCar.Say(lobby.SafetyCar ? Texts.On : Texts.Off);
    }
}

/// <summary>A place on the painted grid. Its line turns green when whoever stands there is ready.</summary>
public class UILobbyMember : UIElement
{
    public UITeamLogo teamLogo;
    public Label displayName, state;
    public Icon stateIcon, hostIcon;
    public Button infoButton, kickButton, inviteButton;
    public UILobbyMemberChat chat;
    private Graphic _slot = null!;
    private Label _number = null!;
    private Node _computer = null!;
    private LobbyPlace _place = new(LobbyPlaceState.Empty);

    protected override void Layout(Ui ui)
    {
        ui.Put("Slot", out _slot).Fill();
        _slot.Painter = Paint;
        ui.Text(out _number, "", Cut.LiveL, Ink.Faint).At(16, 12, 40, 26);
        ui.Press(out infoButton, slot =>
        {
            slot.Add(out teamLogo).Fill(8, 34, 2, 70);
            slot.Text(out displayName, "", Cut.NameM, align: Align.Centre).AlongFoot(22, 42, 10, 4).Shrinks(14);
            slot.Row(row =>
            {
                row.Icon(out stateIcon, "", 16);
                row.Small(out state);
            }, 6, Align.Centre).AlongFoot(18, 18, 10, 4);
        }).Fill(6, 0);
        displayName.Plain = true;
        ui.Icon(out hostIcon, "crown", 18, Ink.Soft).At(40, 15, 18, 18);
        ui.IconButton(out kickButton, "close", 32, ButtonKind.Bare).Right(0, 8, 32, 32);
        ui.Icon("helmet", 44, Ink.Faint).Fill(6, 30, 0, 66).As(out _computer);
        ui.Button(out inviteButton, Texts.InviteToPlace).AlongFoot(44, 16, 16, 10);
        ui.Add(out chat).Along(34, -8, -12, -12);
        infoButton.Clicked.Wire(() => LeaderboardPlayerDialogBox.Open(playfabID, _place.Name, false, _place.Picture));
        kickButton.Clicked.Wire(OnKickButton);
        inviteButton.Clicked.Wire(OnInviteButton);
    }

    protected override void OnCreate() => chat.SetActive(false);

    public string playfabID => _place.Id;

    private void OnKickButton()
    {
        if (PlayWithFriends.instance.lobbyManager.groupManager.GetSlot(playfabID) is { } slot) UIManager.instance.dialogBoxManager.GetDialog<KickPlayerDialogBox>()?.Show(slot.Clone());
    }

    /// <summary>Whoever has no friends here yet sends the link.</summary>
    private static void OnInviteButton()
    {
        if (Game.instance.facebookFriendsManager.HasFriends()) UIManager.instance.dialogBoxManager.GetDialog<FriendsInvitePlayersDialogBox>()?.Show();
        else ShareWrapper.ShareCurrentLobbyCode();
    }

    private void Paint(SKCanvas canvas, SKRect rect)
    {
        var taken = _place.State is not (LobbyPlaceState.Empty or LobbyPlaceState.Bot);
        var line = _place.Ready ? Theme.Good : Theme.Bone.Alpha(taken ? .8f : .34f);
        var box = new SKRect(6, 6, rect.Width, rect.Height - 6);
        canvas.Fill(box, Theme.Ink0.Alpha(.3f));
        if (taken)
        {
            var strength = _place.State == LobbyPlaceState.Invited ? .3f : 1;
            var colour = _place.Logo.Primary;
            canvas.Fill(box, Shapes.Down(box, Theme.Mix(colour, Theme.Ink1, .5f).Alpha(strength), Theme.Mix(colour, Theme.Ink1, .86f).Alpha(strength)));
        }
        canvas.GridLine(rect, line);
    }

    /// <param name="invites">Only the first free place asks for somebody.</param>
    public void Setup(LobbyPlace place, int index, bool invites, bool isHost)
    {
        _place = place;
        _slot.Repaint();
        var player = place.State is LobbyPlaceState.Player or LobbyPlaceState.Disconnected or LobbyPlaceState.Reserved;
        _number.Text = $"{index + 1}";
        displayName.Text = place.Name;
        teamLogo.SetActive(place.Name.Length > 0);
        teamLogo.badge.Look = place.Logo;
        teamLogo.badge.Color = SKColors.White.Alpha(player ? 1 : .4f);
        teamLogo.Setup(place.Id, place.Picture, place.Membership);
        displayName.Color = player ? Theme.Bone : Theme.Bone3;
        hostIcon.SetActive(place.Host);
        kickButton.SetActive(isHost && player && !place.Mine);
        inviteButton.SetActive(invites);
        _computer.SetActive(place.State == LobbyPlaceState.Bot);
        (stateIcon.Name, var words) = place switch
        {
            { Ready: true } => ("check", Texts.PlaceReady),
            { State: LobbyPlaceState.Player } => ("clock", Texts.PlaceNotReady),
            { State: LobbyPlaceState.Disconnected } => ("warning", Texts.PlaceLineLost),
            { State: LobbyPlaceState.Reserved } => ("wheel", Texts.PlaceOnTheWay),
            { State: LobbyPlaceState.Invited } => ("forward", Texts.PlaceInvited),
            { State: LobbyPlaceState.Bot } => ("", invites ? "" : Texts.PlaceComputer),
            _ => ("", ""),
        };
        state.Say(words);
        stateIcon.SetActive(stateIcon.Name.Length > 0);
        stateIcon.Color = state.Color = place.Ready ? Theme.Good : player ? Theme.Bone2 : Theme.Bone3;
        if (place.Says.Length > 0) chat.OnChat(place.Says);
    }
}

/// <summary>A line of chat over its speaker, for five seconds.</summary>
public class UILobbyMemberChat : UIElement
{
    public Label text;
    private float mTimer;

    protected override void Layout(Ui ui)
    {
        ui.Put<Graphic>("Bubble", out var bubble).Fill();
        bubble.CatchesTouches = false;
        bubble.Painter = static (canvas, rect) =>
        {
            Shadow.Raised.Draw(canvas, rect);
            using var tail = Shapes.Polygon((34, rect.Bottom - 2, 0), (54, rect.Bottom - 2, 0), (38, rect.Bottom + 12, 1));
            canvas.Fill(tail, Theme.ChosenFoot);
            canvas.Fill(rect, Shapes.Down(rect, Theme.ChosenTop, Theme.ChosenFoot), Theme.PanelCorner);
        };
        ui.Text(out text, "", Cut.NameS, Ink.OnBone, Align.Centre).Fill(6, 0, 6).Shrinks(12);
    }

    public void OnChat(string line)
    {
        mTimer = 0;
        text.Say(line);
        SetActive(true);
    }

    protected override void OnFrame()
    {
        if ((mTimer += Clock.Delta) >= PlayWithFriends_ChatManager.lobbyChatDisplayTimeSec) SetActive(false);
    }
}

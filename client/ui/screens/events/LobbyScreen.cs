using Career;
using SkiaSharp;

public enum LobbyPlaceState { Bot, Player, Disconnected, Reserved, Invited, Empty }

/// <summary>One of the ten places of a room.</summary>
/// <param name="Says">The line of chat that stands over it now.</param>
public sealed record LobbyPlace(LobbyPlaceState State, string Name = "", LogoLook Logo = default, bool Ready = false, bool Host = false, bool Mine = false, string Says = "");

/// <summary>A room as everybody in it sees it.</summary>
public sealed record LobbyView(string Code, CircuitEntry Circuit, string Layout, string Weather, string Length, string Field, bool FriendsOnly, IReadOnlyList<LobbyPlace> Places);

/// <summary>The paddock before a race among friends: who stands on the grid, who is ready, and what will be raced.</summary>
[NotYet("Racing with friends")]
public class LobbyScreen : UIScreen
{
    public const int Places = 10;

    public UILobbyRaceDetails raceDetails;
    public UILobbyMember[] members;
    public CodeLook lobbyCode;
    public Label membersReady;
    public Button raceButton, chatButton, shareButton;
    public Toggle readyToggle, fillWithBots;
    public Node hostOptions, readyObject;

    public static Func<LobbyView?> Lobby { get; set; } = () => null;

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showHomeButton = false, showMoney = false, showTokens = false, showStoreButton = false };
        page.Standing(row =>
        {
            row.Put("Code", out lobbyCode).Size(420, 56);
            row.Button(out shareButton, "Copy link", kind: ButtonKind.Quiet).Tall(44);
            row.Space();
            row.Text(out membersReady, "", Cut.Clock);
            row.Words("ready", Ink.Bone);
        });
        page.Next(panel => panel.Add(out raceDetails).Fill());
        page.Ui.Box(grid =>
        {
            grid.Box(slots =>
            {
                members = slots.Many<UILobbyMember>(Places);
                var places = slots.Node.Add<GridSlots>();
                (places.Width, places.SetBack, places.Gap) = (120, 36, 14);
            }, "Slots").AlongLeft(820);
        }, "Grid").Fill(444, 176, 0, 96);
        page.Ui.Row(foot =>
        {
            foot.Button(out chatButton, "Say something", "chat").Wide(190);
            foot.Row(option =>
            {
                option.Switch(out fillWithBots);
                option.Words("Computer teams fill up", Ink.Bone);
            }, 8).As(out hostOptions);
        }, 20, name: "Options").Foot(444, 20, 480, 48);
        page.Ui.Main(out raceButton, "Start the race", "").FootRight(24, 16, 330, 56);
        page.Ui.Choice(out readyToggle, ChoiceFace.Form.Card, card => card.Text(out _, "I am ready", Cut.NameL, align: Align.Centre).Fill()).FootRight(24, 16, 330, 56).Hidden().As(out readyObject);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        UpdateWidgets();
    }

    public void UpdateWidgets()
    {
        if (Lobby() is not { } lobby) return;
        lobbyCode.Text = lobby.Code;
        raceDetails.Setup(lobby);
        var free = lobby.Places.ToList().FindIndex(place => place.State is LobbyPlaceState.Bot or LobbyPlaceState.Empty);
        for (var i = 0; i < members.Length; i++) members[i].Setup(lobby.Places[i], i, i == free);

        var people = lobby.Places.Where(place => place.State is LobbyPlaceState.Player or LobbyPlaceState.Disconnected or LobbyPlaceState.Reserved).ToArray();
        var late = people.Where(place => !place.Ready).ToArray();
        membersReady.Text = $"{people.Length - late.Length}/{people.Length}";
        var host = people.Any(place => place is { Mine: true, Host: true });
        hostOptions.SetActive(host);
        raceButton.SetActive(host);
        readyObject.SetActive(!host);
        raceButton.Interactable = late.Length == 0;
        raceButton.Node.FirstBelow<Label>()!.Say(late.Length == 0 ? "Start the race" : late.Length == 1 ? $"Waiting for {late[0].Name}" : $"Waiting for {late.Length} teams");
        fillWithBots.SetQuietly(!lobby.FriendsOnly);
    }
}

/// <summary>Where is raced, for how long, and under which sky; the host can change it.</summary>
public class UILobbyRaceDetails : UIElement
{
    public Label trackName, layout, weather, raceLength, performance;
    public CircuitSign circuit;
    public Flag flag;
    public Button changeButton;

    protected override void Layout(Ui ui)
    {
        ui.Put<FieldLook>("Sky", out var sky).Fill(0, 0, 0, 196);
        (sky.Kind, sky.Head, sky.Sinks, sky.SunY) = (Field.Dusk, true, 90, .7f);
        ui.Put("Circuit", out circuit).Fill(36, 28, 36, 252);
        circuit.Next = true;
        ui.Column(words =>
        {
            words.Title(out trackName).Shrinks(24);
            words.Row(row =>
            {
                row.Flag(out flag, 24);
                row.Words(out layout);
            });
            words.Space(14);
            words.Fact(out weather, "Weather", "cloud").Tall(32);
            words.Fact(out raceLength, "Laps", "lap").Tall(32);
            words.Fact(out performance, "Field", "stopwatch").Tall(32);
        }, 0).AlongFoot(176, 24, 24, 24);
        ui.IconButton(out changeButton, "edit").FootRight(24, 152, 48, 48);
    }

    public void Setup(LobbyView lobby)
    {
        trackName.Say(lobby.Circuit.Name);
        circuit.Outline = CircuitLooks.OutlineOf(lobby.Circuit);
        flag.SetNationality(Countries.ByIndex(lobby.Circuit.Country));
        (layout.Text, weather.Text, raceLength.Text, performance.Text) = (lobby.Layout, lobby.Weather, lobby.Length, lobby.Field);
    }
}

/// <summary>A place on the painted grid. Its line turns green when whoever stands there is ready.</summary>
public class UILobbyMember : UIElement
{
    public LogoSign teamLogo;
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
            slot.Put("Logo", out teamLogo).Fill(8, 34, 2, 70);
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
        ui.Button(out inviteButton, "Invite").AlongFoot(44, 16, 16, 10);
        ui.Add(out chat).Along(34, -8, 0, 0);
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
        canvas.Fill(new SKRect(0, 0, 6, rect.Height), line);
        canvas.Fill(new SKRect(6, 0, 40, 6), line);
        canvas.Fill(new SKRect(6, rect.Height - 6, 40, rect.Height), line);
    }

    /// <param name="invites">Only the first free place asks for somebody.</param>
    public void Setup(LobbyPlace place, int index, bool invites)
    {
        _place = place;
        _slot.Repaint();
        var player = place.State is LobbyPlaceState.Player or LobbyPlaceState.Disconnected or LobbyPlaceState.Reserved;
        _number.Text = $"{index + 1}";
        (teamLogo.Look, displayName.Text) = (place.Logo, place.Name);
        teamLogo.Color = SKColors.White.Alpha(player ? 1 : .4f);
        displayName.Color = player ? Theme.Bone : Theme.Bone3;
        hostIcon.SetActive(place.Host);
        kickButton.SetActive(player && !place.Mine);
        inviteButton.SetActive(invites);
        _computer.SetActive(place.State == LobbyPlaceState.Bot);
        (stateIcon.Name, state.Text) = place switch
        {
            { Ready: true } => ("check", "Ready"),
            { State: LobbyPlaceState.Player } => ("clock", "Not ready"),
            { State: LobbyPlaceState.Disconnected } => ("warning", "Line lost"),
            { State: LobbyPlaceState.Reserved } => ("wheel", "On the way"),
            { State: LobbyPlaceState.Invited } => ("forward", "Invited"),
            { State: LobbyPlaceState.Bot } => ("", invites ? "" : "Computer"),
            _ => ("", ""),
        };
        stateIcon.SetActive(stateIcon.Name.Length > 0);
        stateIcon.Color = state.Color = place.Ready ? Theme.Good : player ? Theme.Bone2 : Theme.Bone3;
        if (place.Says.Length > 0) chat.OnChat(place.Says);
        else chat.SetActive(false);
    }
}

/// <summary>A line of chat over its speaker, for five seconds.</summary>
public class UILobbyMemberChat : UIElement
{
    private const float Shown = 5;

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
        if ((mTimer += Clock.Delta) >= Shown) SetActive(false);
    }
}

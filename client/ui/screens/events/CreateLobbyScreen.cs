using Career;
using SkiaSharp;

/// <summary>A friend as the page of rooms lists him.</summary>
/// <param name="Code">Of the room that he invites to; empty without an invitation.</param>
public sealed record FriendRow(string Name, LogoLook Logo, string LastSeen, string Code = "");

/// <summary>Two ways to race with friends: open a room, or enter one by its code. Whoever has an invitation sees it first.</summary>
[NotYet("Racing with friends")]
public class CreateLobbyScreen : UIScreen
{
    public const int CodeLength = 8;

    public Button createLobbyButton, joinLobbyButton, pasteButton, socialInviteButton;
    public TextInput lobbyCode;
    public Label invalidCode, referralText;
    public ScrollView friendsList;
    public CarStage stage;
    private CodeLook _code = null!;
    private Template<LobbyFriendRow> _template = null!;
    private readonly List<LobbyFriendRow> _rows = [];

    public static Func<IReadOnlyList<FriendRow>> Friends { get; set; } = () => [];

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showMoney = false, showTokens = false, showStoreButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<Graphic>("Shade", out var shade).AlongFoot(340);
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) => canvas.Fill(rect, Shapes.Down(rect, Theme.Ink0.Alpha(0), Theme.Ink0.Alpha(.8f)));
        page.Ui.Column(room =>
        {
            room.Title("A grid of your own");
            room.Text(out _, "Up to ten teams. No entry fee, no prizes.", Cut.Large);
            room.Space(8);
            room.Row(row => row.Main(out createLobbyButton, "Open a room").Wide(260)).Tall(56);
        }, 4).Foot(48, 32, 620, 146);
        page.Ui.Box(panel =>
        {
            panel.Heading("Have a code?").At(24, 20, 300, 26);
            panel.Button(out pasteButton, "Paste", kind: ButtonKind.Bare).Right(16, 14, 84, 40);
            panel.Input(out lobbyCode, "", CodeLength).Along(64, 60, 24, 24);
            lobbyCode.Label!.Color = SKColors.Transparent;
            panel.Put("Code", out _code).Along(64, 60, 24, 24);
            panel.Small(out invalidCode, Texts.JoinInvalidCode).Along(18, 128, 24, 24).Hidden();
            panel.Button(out joinLobbyButton, "Join").Along(48, 136, 24, 24);
            panel.Line().Along(1, 204, 24, 24);
            panel.Heading(Texts.BoardFriends).At(24, 220, 200, 26);
            panel.Scroll(out friendsList, _ => { }, 0).Fill(24, 254, 24, 84);
            panel.Button(out socialInviteButton, "Invite friends", "friends", ButtonKind.Quiet).Foot(24, 20, 178, 48);
            panel.Small(out referralText).FootRight(24, 26, 180, 36);
            (referralText.Wrap, referralText.MaxLines, referralText.Horizontal) = (true, 2, Align.End);
        }, "Join").AlongRight(432, 24, 88, 24).On(Surface.Panel);
        _template = ui.Template<LobbyFriendRow>();
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        lobbyCode.Accept = static (_, _, typed) => char.IsLetterOrDigit(typed) && char.ToUpperInvariant(typed) is var letter && "01IO".IndexOf(letter) < 0 ? letter : '\0';
        lobbyCode.Changed.Add(_ => CheckCode());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        stage.Open(Game.instance.player.team.GetLiveryData());
        StringVariableParser.intValue2 = 25;
        referralText.Say(Texts.ReferFriendReward);
        CheckCode();
        var friends = Friends();
        while (_rows.Count < friends.Count) _rows.Add(_template.Make(friendsList.Content));
        for (var i = 0; i < _rows.Count; i++)
        {
            _rows[i].SetActive(i < friends.Count);
            if (i < friends.Count) _rows[i].Setup(friends[i]);
        }
    }

    private void CheckCode()
    {
        _code.Text = lobbyCode.Text;
        joinLobbyButton.Interactable = lobbyCode.Text.Length == CodeLength;
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }
}

/// <summary>Eight places for a code, large enough to type it from a telephone call.</summary>
public sealed class CodeLook : Graphic
{
    public CodeLook() => CatchesTouches = false;

    public string Text { get; set { if (field != value) { field = value; Repaint(); } } } = "";

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        const int count = CreateLobbyScreen.CodeLength, gap = 6, middle = 10;
        canvas.Fill(rect, Theme.Ink2, Theme.Corner);
        var width = (rect.Width - gap * (count - 1) - middle) / count;
        for (var i = 0; i < count; i++)
        {
            var cell = Shapes.At(i * (width + gap) + (i < count / 2 ? 0 : middle), 0, width, rect.Height);
            canvas.Fill(cell, Theme.Ink0.Alpha(.7f), Theme.Corner);
            var next = i == Text.Length;
            canvas.Fill(new SKRect(cell.Left + 8, cell.Bottom - 9, cell.Right - 8, cell.Bottom - 6), next ? Theme.Amber : Theme.Bone.Alpha(i < Text.Length ? .5f : .2f));
            if (i < Text.Length) Lettering.Centre(canvas, Text[i].ToString(), cell.MidX, cell.MidY - 3, 800, 40, Theme.Bone);
        }
    }
}

/// <summary>A friend, and the way into his room where he has opened one.</summary>
public class LobbyFriendRow : UIElement
{
    public LogoSign logo;
    public Label displayName, lastLogin;
    public Button joinButton;
    private Node _invitation = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 66;
        ui.Put<SurfaceLook>("Invitation", out var back).Fill(-12, 3, -12, 3).As(out _invitation);
        back.Kind = Surface.Well;
        ui.Row(row =>
        {
            row.Put("Logo", out logo).Size(44, 44);
            row.Column(words =>
            {
                words.Name(out displayName);
                words.Small(out lastLogin);
            }, -1).Grow();
            row.Button(out joinButton, "Join").Size(92, 44);
        }, 16).Fill();
        displayName.Plain = true;
    }

    public void Setup(FriendRow friend)
    {
        (displayName.Text, logo.Look) = (friend.Name, friend.Logo);
        lastLogin.Text = friend.Code.Length > 0 ? "Invites you to a race" : friend.LastSeen;
        lastLogin.Color = friend.Code.Length > 0 ? Theme.Bone : Theme.Bone2;
        joinButton.SetActive(friend.Code.Length > 0);
        _invitation.SetActive(friend.Code.Length > 0);
    }
}

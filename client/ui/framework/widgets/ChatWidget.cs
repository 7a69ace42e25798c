/// <summary>Quick smileys between the teams of a match, newest first.</summary>
public class ChatWidget : UIElement
{
    public Button chatButton;
    public Node chatSelectionWidget, chatEntryOptionsRoot, playerChatEntryOptionsRoot;
    private ChatEntry[] mChatEntries = [];
    private PlayerChatEntry[] mPlayerChatEntries = [];
    private bool mSetupBotEmotes;
    private float[] mTimers = [];

    /// <summary>The match's teams by index: name, whether a computer runs it. Sending goes through the match.</summary>
    public static Func<IReadOnlyList<(string Name, bool IsBot)>> Teams { get; set; } = () => [];
    public static Action<int> Send { get; set; } = _ => { };
    public static int PlayerTeam { get; set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out chatButton, "chat").Fill();
        ui.Row(row =>
        {
            for (var i = 1; i <= 10; i++) row.Add<ChatEntry>(out var entry).With<ChatEntry>(e => e.Setup(this, entry.chatEntry == 0 ? i : entry.chatEntry));
        }, 4).Pad(8).Right(0, 56, 464, 56).On(Surface.Panel).Hidden().As(out chatSelectionWidget);
        chatEntryOptionsRoot = chatSelectionWidget;
        ui.Column(column => mPlayerChatEntries = column.Many<PlayerChatEntry>(10), 4).Right(0, 120, 220, 400).As(out playerChatEntryOptionsRoot);
    }

    protected override void OnCreate()
    {
        chatButton.Clicked.Wire(OnChatButton);
        mChatEntries = [.. chatEntryOptionsRoot.Below<ChatEntry>()];
    }

    protected override void OnActivate()
    {
        CloseSelection();
        if (mSetupBotEmotes) return;
        mSetupBotEmotes = true;
        var random = Services.Current.Random;
        mTimers = [.. Teams().Select(team => team.IsBot && random.Next(2) == 0 ? .5f + random.NextSingle() + random.NextSingle() * 10 : 0)];
    }

    protected override void OnDeactivate() => CloseSelection();

    protected override void OnFrame()
    {
        for (var i = 0; i < mTimers.Length; i++)
            if (mTimers[i] > 0 && (mTimers[i] -= Clock.RealDelta) <= 0) Row(i)?.SetEntry(Services.Current.Random.Next(1, 4), Teams()[i].Name);
    }

    private PlayerChatEntry? Row(int team) => (uint)team < (uint)mPlayerChatEntries.Length ? mPlayerChatEntries[team] : null;

    public void OnChatButton() => GameUtility.ToggleActive(chatSelectionWidget);
    public void CloseSelection() => chatSelectionWidget.SetActive(false);

    public void OnChatEntrySelected(int entry)
    {
        Send(entry);
        CloseSelection();
        Row(PlayerTeam)?.SetEntry(entry, Teams() is { Count: > 0 } teams ? teams[PlayerTeam].Name : "");
    }

    /// <summary>What the match says each team has sent; the player's own row is kept here.</summary>
    public void OnChatDataUpdate(IEnumerable<(int Team, int Entry)> messages)
    {
        var teams = Teams();
        foreach (var (team, entry) in messages)
            if (team != PlayerTeam && team < teams.Count) Row(team)?.SetEntry(entry, teams[team].Name);
        foreach (var row in mPlayerChatEntries.OrderByDescending(row => row.timeAtLastChange)) row.Node.MoveToFront();
    }
}

/// <summary>One smiley to send.</summary>
public class ChatEntry : UIElement
{
    public Button button;
    public int chatEntry;
    private SmileyLook _look = null!;
    private ChatWidget? mChatWidget;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(40, 40);
        ui.IconButton(out button, "", 40, ButtonKind.Bare).Fill();
        ui.Put("Smiley", out _look).Middle(30, 30);
        button.Clicked.Wire(OnButtonClick);
    }

    public void Setup(ChatWidget widget, int entry = 0)
    {
        mChatWidget = widget;
        if (entry > 0) _look.Entry = chatEntry = entry;
    }

    public void OnButtonClick() => mChatWidget?.OnChatEntrySelected(chatEntry);
}

/// <summary>A team's last smiley.</summary>
public class PlayerChatEntry : UIElement
{
    public Label playerNameLabel;
    public Animator animator;
    private SmileyLook _look = null!;
    private int mChatEntry;

    public float timeAtLastChange { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(220, 36);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Row;
        ui.Put("Smiley", out _look).At(6, 4, 28, 28);
        ui.Text(out playerNameLabel, "", Cut.NameS).Fill(44, 0, 8);

        // Other players choose these names.
        playerNameLabel.Plain = true;
        animator = ui.Node.Add<Animator>();
        animator.Add("Pop", Motions.Pop);
    }

    protected override void OnCreate()
    {
        if (mChatEntry == 0) Node.SetActive(false);
    }

    public bool IsAvailable() => !Node.ActiveSelf || animator.Time >= 1;

    public void SetEntry(int entry, string name)
    {
        _look.Entry = mChatEntry = entry;
        playerNameLabel.Text = name;
        var available = IsAvailable();
        Node.SetActive(true);
        if (!available) return;
        timeAtLastChange = (float)Clock.Time;
        animator.Play("Pop");
    }
}

/// <summary>Ten faces: angry, happy, sad, very happy, annoyed, laughing, cool, cheeky, grinning, at a loss.</summary>
public sealed class SmileyLook : Graphic
{
    private static readonly string[] Mouths =
        ["M8 17Q12 13 16 17", "M7.5 14Q12 19 16.5 14", "M8 17.5Q12 14 16 17.5", "M7 13.5Q12 21 17 13.5Z", "M8 16H16", "M7 13Q12 21 17 13Z", "M8.5 15.5Q12 18 15.5 15", "M8 14.5Q12 18 16 14.5M12.5 16.6V19", "M6.5 14H17.5Q16 19 12 19 8 19 6.5 14Z", "M9 17H15"];

    public SmileyLook() => CatchesTouches = false;

    public int Entry { get; set { field = value; Repaint(); } }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (Entry is < 1 or > 10) return;
        canvas.Scale(rect.Width / 24);
        canvas.Disc(12, 12, 11, Entry is 1 or 5 ? Theme.Hex("F0755A") : Theme.Amber);
        using var mouth = SkiaSharp.SKPath.ParseSvgPathData(Mouths[Entry - 1])!;
        canvas.Stroke(mouth, Theme.OnAmber, 1.6f);
        if (Entry == 7) canvas.Fill(Shapes.At(5, 7.5f, 14, 4), Theme.OnAmber, 2);
        else
        {
            canvas.Disc(8.4f, 9.5f, 1.5f, Theme.OnAmber);
            canvas.Disc(15.6f, 9.5f, 1.5f, Theme.OnAmber);
        }
    }
}

/// <summary>The chat of a match, in which the teams send each other smileys. The newest one is first.</summary>
public class ChatWidget : UIElement
{
    /// <summary>The number of smileys that are shown at the same time.</summary>
    private const int MaxShownSmileys = 3;

    public Button chatButton;
    public Node chatSelectionWidget, chatEntryOptionsRoot, playerChatEntryOptionsRoot;
    private PlayerChatEntry[] mPlayerChatEntries = [];
    private bool mSetupBotEmotes;
    private float[] mTimers = [];

    /// <summary>
    /// The position of the list of received smileys: its distance below the button's upper edge and
    /// to the right of the button. If null, the smileys are in a row beside the button instead.
    /// </summary>
    public (float Top, float Right)? ReceivedSmileysOffset
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            LayoutReceivedSmileys();
        }
    }

    /// <summary>Whether a match is running, so that there is somebody to chat with.</summary>
    public static bool IsOpen => RaceHudUtility.DisplayedRaceOverride != null
        || (Game.IsActive() && Game.instance.stateManager.currentState is MatchPhaseState);

    private static MultiplayerChatManager Chat => MultiplayerClient.instance.managers.chatManager;
    private static IReadOnlyList<Team?> Teams => Game.IsActive() ? Game.instance.teamManager.teams : [];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out chatButton, "chat").Fill();
        chatButton.IsSwitch = true;
        ui.Box(last => mPlayerChatEntries = last.AddMany<PlayerChatEntry>(10), "Last").Fill()
            .GetNode(out playerChatEntryOptionsRoot);
        playerChatEntryOptionsRoot.Add<SlidingRows>();
        ui.Row(panel =>
        {
            for (var smiley = SimChatEntry.SmileyAngry; smiley < SimChatEntry.Count; smiley++)
            {
                panel.Add<ChatEntry>(out var entry);
                entry.Setup(this, (int)smiley);
            }
        }, 0).Pad(8, 5, 8, 5).Right(56, 0, 396, 48).On(Surface.Panel).Hidden().GetNode(out chatSelectionWidget);
        chatEntryOptionsRoot = chatSelectionWidget;
    }

    protected override void OnCreate() => chatButton.Clicked.AddPermanent(OnChatButton);

    protected override void OnActivate()
    {
        SetupBotEmotes();
        CloseSelection();
        Chat.OnChatDataUpdated += OnChatDataUpdate;
    }

    protected override void OnDeactivate()
    {
        CloseSelection();
        Chat.OnChatDataUpdated -= OnChatDataUpdate;
    }

    /// <summary>Chooses at random which computer teams send a smiley, and when. Each of them sends only one.</summary>
    private void SetupBotEmotes()
    {
        if (mSetupBotEmotes) return;
        mSetupBotEmotes = true;
        mTimers =
        [
            .. Teams.Select(team =>
                team is OpponentTeam { isBot: true } && !TeamBadgesAndColours.IsBotExcludedFromRace(team)
                && RandomUtility.GetCoinFlip()
                    ? RandomUtility.GetRandom(.5f, 1.5f) + RandomUtility.GetRandom01() * 10
                    : 0)
        ];
    }

    protected override void OnFrame()
    {
        for (var i = 0; i < mTimers.Length; i++)
            if (mTimers[i] > 0 && (mTimers[i] -= Clock.RealDelta) <= 0)
                Show(i, RandomUtility.GetRandom((int)SimChatEntry.SmileyAngry, (int)SimChatEntry.SmileyVeryHappy));
    }

    public void OnChatButton() => SetSmileySelectionOpen(!chatSelectionWidget.IsSelfActive);
    public void CloseSelection() => SetSmileySelectionOpen(false);

    /// <summary>
    /// Opens or closes the choice of smileys. While it is open, received smileys
    /// beside the button are hidden, because they would stick out from behind it.
    /// </summary>
    private void SetSmileySelectionOpen(bool isSelectionOpen)
    {
        chatSelectionWidget.SetActive(isSelectionOpen);
        playerChatEntryOptionsRoot.GetOrAdd<CanvasGroup>().Alpha =
            isSelectionOpen && ReceivedSmileysOffset == null ? 0 : 1;
        if (isSelectionOpen) return;
        // The received smileys are visible again now. Hide those that
        // have almost faded away, because they would only flash up.
        foreach (var chatEntry in mPlayerChatEntries)
            if (chatEntry.animator.Time > .7f)
                chatEntry.SetActive(false);
    }

    /// <summary>Sends a smiley. The player sees his own at once, without waiting for the match server.</summary>
    public void OnChatEntrySelected(int entry)
    {
        Chat.SetChatEntry(entry);
        CloseSelection();
        Show(TeamManager.PLAYER_TEAM_INDEX, entry);
    }

    /// <summary>Shows what the other teams have sent. The player's own smiley is already shown.</summary>
    public void OnChatDataUpdate(IReadOnlyList<ChatMessage> messages)
    {
        foreach (var message in messages)
            if (message.teamID != TeamManager.PLAYER_TEAM_INDEX && Game.instance.teamManager is var teams
                && teams.GetTeamByID(message.teamID) != null)
                Show(teams.GetTeamIndex(message.teamID), message.chatEntry);
    }

    private void Show(int team, int entry)
    {
        if ((uint)team >= (uint)mPlayerChatEntries.Length || Teams.ElementAtOrDefault(team) is not { } sender) return;
        mPlayerChatEntries[team].SetEntry(entry, sender);
        LayoutReceivedSmileys();
    }

    private void LayoutReceivedSmileys()
    {
        var place = 0;
        foreach (var chatEntry in mPlayerChatEntries.Where(chatEntry => chatEntry.Node.IsSelfActive)
            .OrderByDescending(chatEntry => chatEntry.timeAtLastChange))
        {
            if (place >= MaxShownSmileys)
                chatEntry.SetActive(false);
            else if (ReceivedSmileysOffset is var (top, right))
                chatEntry.Node.Rect.PlaceTopRight(-right, top + place * (PlayerChatEntry.Height + 4),
                    PlayerChatEntry.Width, PlayerChatEntry.Height);
            else
                chatEntry.Node.Rect.PlaceTopRight(56 + place * (PlayerChatEntry.Width + 8), 6, PlayerChatEntry.Width,
                    PlayerChatEntry.Height);
            place++;
        }
    }
}

/// <summary>A button that sends a smiley.</summary>
public class ChatEntry : UIElement
{
    public Button button;
    public int chatEntry;
    private SmileyGraphic mSmiley = null!;
    private ChatWidget? mChatWidget;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(38, 38);
        ui.IconButton(out button, "", 38, ButtonKind.Borderless).Fill();
        ui.Put("Smiley", out mSmiley).Centre(30, 30);
        button.Clicked.AddPermanent(OnButtonClick);
    }

    public void Setup(ChatWidget widget, int entry)
    {
        mChatWidget = widget;
        mSmiley.SmileyIndex = chatEntry = entry;
    }

    public void OnButtonClick() => mChatWidget?.OnChatEntrySelected(chatEntry);
}

/// <summary>Shows the last smiley that a team has sent.</summary>
public class PlayerChatEntry : UIElement
{
    public Label playerNameLabel;
    public Animator animator;
    /// <summary>The animation of a received smiley: it pops up, and fades away after some seconds.</summary>
    private static readonly Motion SmileyAnimation = new(4, static (node, t) =>
    {
        CommonNodeAnimations.Pop.ApplyPose(node, Math.Min(1, t * 15));
        if (t > .9f) node.Rect.Opacity = (1 - t) * 10;
    });

    public const float Width = 160, Height = 36;

    private SmileyGraphic mSmiley = null!;
    private Graphic mRivalBackground = null!;
    private int mChatEntry;

    public float timeAtLastChange { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        // The smiley can appear over the buttons of a car's panel, which must still react.
        ui.Node.Add<CanvasGroup>().CatchesTouches = false;
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        ui.Put("Rival", out mRivalBackground).Fill();
        mRivalBackground.Painter = StandingsRowBackground.PaintRivalBackground;
        ui.Put("Smiley", out mSmiley).At(6, 4, 28, 28);
        ui.Text(out playerNameLabel, "", TextStyles.NameSmall).Fill(42, 0, 8).ShrinkToFit(12);

        // Ignores markup in the names, because other players choose them.
        playerNameLabel.IsPlainText = true;
        animator = ui.Node.Add<Animator>();
        animator.Add("Pop", SmileyAnimation);
    }

    protected override void OnCreate()
    {
        if (mChatEntry == 0) Node.SetActive(false);
    }

    public bool IsAvailable() => !Node.IsSelfActive || animator.Time >= 1;

    /// <summary>Hides a smiley that has faded away, so that another one can take its place.</summary>
    protected override void OnFrame()
    {
        if (IsAvailable()) SetActive(false);
    }

    public void SetEntry(int entry, Team team)
    {
        mSmiley.SmileyIndex = mChatEntry = entry;
        playerNameLabel.Text = team.teamName;
        mRivalBackground.SetActive(team.isRival);
        var available = IsAvailable();
        Node.SetActive(true);
        if (!available) return;
        timeAtLastChange = (float)Clock.Time;
        animator.Play("Pop");
    }
}

/// <summary>Draws a smiley of the chat.</summary>
public sealed class SmileyGraphic : Graphic
{
    private static readonly string[] MouthPaths =
    [
        "M8 17Q12 13 16 17", "M7.5 14Q12 19 16.5 14", "M8 17.5Q12 14 16 17.5", "M7 13.5Q12 21 17 13.5Z", "M8 16H16",
        "M7 13Q12 21 17 13Z",
        "M8.5 15.5Q12 18 15.5 15", "M8 14.5Q12 18 16 14.5M12.5 16.6V19", "M6.5 14H17.5Q16 19 12 19 8 19 6.5 14Z",
        "M9 17H15"
    ];

    public SmileyGraphic() => CatchesTouches = false;

    public int SmileyIndex
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if ((SimChatEntry)SmileyIndex is <= SimChatEntry.None or >= SimChatEntry.Count) return;
        canvas.Scale(rect.Width / 24);
        canvas.DrawDisc(12, 12, 11,
            (SimChatEntry)SmileyIndex is SimChatEntry.SmileyAngry or SimChatEntry.SmileyBorderlineAngry
                ? Theme.FromHex("F0755A")
                : Theme.Amber);
        using var mouth = SkiaSharp.SKPath.ParseSvgPathData(MouthPaths[SmileyIndex - 1])!;
        canvas.Stroke(mouth, Theme.TextOnAmber, 1.6f);
        if ((SimChatEntry)SmileyIndex == SimChatEntry.SmileySunglasses)
            canvas.Fill(ShapeUtility.At(5, 7.5f, 14, 4), Theme.TextOnAmber, 2);
        else
        {
            canvas.DrawDisc(8.4f, 9.5f, 1.5f, Theme.TextOnAmber);
            canvas.DrawDisc(15.6f, 9.5f, 1.5f, Theme.TextOnAmber);
        }
    }
}

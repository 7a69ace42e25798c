using Career;

/// <summary>The league's board, the world's, the friends' and the hall of fame, with what each place earns. From an event's page and its races only the event's.</summary>
public class LeaderboardScreen : UIScreen
{
    public enum State { Normal, Calculating }

    public static readonly string animatorPostRaceParameter = "PostRace";

    public Animator animator;
    public Node[] states, rewardStates, hideOnLeaderboardFetching;
    public LeaderboardPanel leaderboards, hofLeaderboard;
    public LeaderboardRewardsPanel rewards;
    public LeaderboardLastSeasonWinner seasonWinner;
    public Node MainInfo, HofInfo, togglesObject;
    public SeasonRewardsCalculatingPanel calculatingRewardsPanel;
    public Toggle leagueToggle, globalToggle, friendsToggle, hallOfFameToggle;
    public Button infoButton;
    private Label mScore = null!;
    private Node mHeads = null!;
    public Label noFriends;

    /// <summary>What the rows leave to last season's winner and the prizes.</summary>
    private const float Beside = 464;

    private State mState;
    private LeaderboardType mPreviousLeaderboard;

    /// <summary>Fetches the boards; calls back when they are there, or when it did not work.</summary>
    public static Action<Action> Fetch { get => Services.Source(field); set => Services.Replace(value); } = done => Game.instance.leaderboards.GetLeaderboardsAsync(_ => done());
    public static Func<bool> AreResultsCalculating { get => Services.Source(field); set => Services.Replace(value); } = () => Game.instance.endSeasonRewards.results.RewardsToCollect == EndSeasonRewardsStatus.Calculating;

    protected override void Layout(Ui ui) => ui.Table(page =>
    {
        screenName = Texts.Leaderboard;
        navBarSettings = new() { showContinueButton = false };
        page.Tab(out leagueToggle, Texts.League);
        page.Tab(out globalToggle, Texts.BoardGlobal);
        page.Tab(out friendsToggle, Texts.BoardFriends);
        page.Tab(out hallOfFameToggle, Texts.HallOfFame);
        togglesObject = leagueToggle.Node.Parent!;
        page.Ui.Box(heads => LeaderboardEntry.LayHeads(heads, out mScore), "Heads").Along(32, 132, 24, Beside).As(out mHeads);
        page.Rows(out leaderboards).Fill(24, 168, Beside, 24).With(out animator);
        page.Rows(out hofLeaderboard).Fill(24, 168, Beside, 24);
        page.Ui.IconButton(out infoButton, "info", 40).Right(Beside, 84, 40, 40);
        page.Ui.Add(out seasonWinner).AlongRight(408, 24, 88, 418);
        page.Ui.Add(out rewards).FootRight(24, 24, 408, 378);
        page.Ui.Add(out calculatingRewardsPanel).Middle(640, 170).Hidden();
        page.Ui.Text(out noFriends, Texts.NoFriendsYet, Cut.Text, Ink.Soft).Along(60, 232, 40, Beside + 24).Hidden();
        noFriends.Wrap = true;
        MainInfo = rewards.mainInfo;
        HofInfo = rewards.hallInfo;
        states = [leaderboards.Node];
        rewardStates = [rewards.Node];
        hideOnLeaderboardFetching = [leaderboards.Node];
    });

    public override void OnStart()
    {
        base.OnStart();
        animator.Add(animatorPostRaceParameter, Motions.Enter);
        calculatingRewardsPanel.OnSeasonRewardRefreshed = OnSeasonRewardRefreshed;
        infoButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<LeaderboardRulesDialogBox>()?.Show(
            mPreviousLeaderboard == LeaderboardType.League ? LeaderboardRulesDialogBox.Mode.Leagues : LeaderboardRulesDialogBox.Mode.InfoOnly));
    }

    public override void OnEnter()
    {
        var frontend = UIGame.Current.State is EGameState.Frontend or EGameState.None;
        navBarSettings = frontend ? new() { showContinueButton = false, showMenu = false } : PostRace.Bars(title: true);
        base.OnEnter();
        SetState(State.Normal);
        var isOfEvent = frontend ? UIManager.instance.previousScreenName == nameof(EventsScreen) : UIGame.Current.GameMode == UIGame.EventMode;
        var first = isOfEvent ? LeaderboardType.Event : LeaderboardType.League;
        togglesObject.SetActive(!isOfEvent);
        infoButton.SetActive(!isOfEvent);
        if (!frontend) GameUtility.SetActive(hideOnLeaderboardFetching, false);
        TalkingToPlayfabDialogBox.ShowModal();
        if (isOfEvent) Game.instance.eventManager.TryRefreshLeaderboardsAsync(_ => ShowFetched(), !frontend);
        else Fetch(ShowFetched);
        animator.SetBool(animatorPostRaceParameter, !frontend);
        ResetTabs();
        SetupLeague(first);
        if (!isOfEvent && AreResultsCalculating()) SetState(State.Calculating);

        void ShowFetched()
        {
            TalkingToPlayfabDialogBox.HideModal();
            SetupLeague(first);
        }
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // The week may end while somebody looks at its boards.
        if (Game.instance.endSeasonRewards.isOutOfDate) Game.instance.endSeasonRewards.CheckForSeasonResults(_ => OnSeasonRewardRefreshed());
    }

    private void OnSeasonRewardRefreshed()
    {
        if (UIManager.instance.currentScreen == this) OnEnter();
    }

    private void ResetTabs()
    {
        foreach (var toggle in Toggles) toggle.Changed.RemoveAll();
        foreach (var toggle in Toggles) toggle.SetQuietly(toggle == leagueToggle);
        leagueToggle.Changed.Add(on => Switch(on, LeaderboardType.League));
        globalToggle.Changed.Add(on => Switch(on, LeaderboardType.Global));
        hallOfFameToggle.Changed.Add(on => Switch(on, LeaderboardType.HallOfFame));
        friendsToggle.Changed.Add(OnFriends);
    }

    private Toggle[] Toggles => [leagueToggle, globalToggle, friendsToggle, hallOfFameToggle];

    private void Switch(bool on, LeaderboardType type)
    {
        if (on) SetupLeague(type);
    }

    private void OnFriends(bool on)
    {
        if (!on) return;
        SetupLeague(LeaderboardType.Friends);
        if (!noFriends.Node.ActiveSelf) Game.instance.retentionRewards.facebookRewards.OfferToFriends();
    }

    public void SetState(State state)
    {
        mState = state;
        mHeads.SetActive(state == State.Normal);
        calculatingRewardsPanel.SetActive(state == State.Calculating);
        for (var i = 0; i < states.Length; i++)
        {
            states[i].SetActive(i == (int)state);
            rewardStates[i].SetActive(i == (int)state);
        }
    }

    public void SetupLeague(LeaderboardType type)
    {
        var (hall, counting) = (type == LeaderboardType.HallOfFame, mState == State.Calculating);
        leaderboards.SetActive(!hall && !counting);
        noFriends.SetActive(!counting && type == LeaderboardType.Friends && LeaderboardPanel.Rows(type).All(static row => row.IsPlayer));
        hofLeaderboard.SetActive(hall && !counting);
        HofInfo.SetActive(hall);
        mScore.Say(hall || type == LeaderboardType.Event ? Texts.PointsHead : Texts.WonThisWeek);
        MainInfo.SetActive(!hall);
        (hall ? hofLeaderboard : leaderboards).Setup(type);
        rewards.Setup(type);
        rewards.SetActive(mState == State.Normal && type != LeaderboardType.Friends);
        // These have no winner of the week above them.
        if (hall || type == LeaderboardType.Event) new Placed(rewards.Node).Right(24, 88, 408, rewards.Tall);
        else new Placed(rewards.Node).FootRight(24, 402 - rewards.Tall, 408, rewards.Tall);
        seasonWinner.Setup(type);
        mPreviousLeaderboard = type;
    }
}

public enum LeaderboardType { League, Global, Friends, Event, GlobalPos, Masters, MastersFriends, HallOfFame }

/// <summary>While the prizes of the last week are being reckoned: how long that takes. Then the backend is asked again.</summary>
public sealed class SeasonRewardsCalculatingPanel : UIElement
{
    public UITextCountdown countdown;

    public Action OnSeasonRewardRefreshed { get; set; } = () => { };

    protected override void Layout(Ui ui) => ui.Column(calculating =>
    {
        calculating.Icon("clock", 44, Ink.Soft);
        calculating.Text(out _, Texts.SeasonCounted, Cut.Title, align: Align.Centre);
        calculating.Text(out _, Texts.PrizesReadyIn, Cut.Text, Ink.Soft, Align.Centre);
        calculating.Text(out var left, "", Cut.LiveL, align: Align.Centre);
        countdown = left.Node.Add<UITextCountdown>();
        countdown.text = left;
    }, 12).Fill();

    protected override void OnActivate() =>
        countdown.Set(ServerTime.GetCorrectedLocalTimeOffset(Career.Calendar.BoardCounted(Career.Calendar.BoardWeek(ServerTime.GetCurrentServerTime()) - 1)), UITextCountdown.TextUpdateRate.Seconds);

    protected override void OnFrame()
    {
        if (!countdown.isFinished) return;
        countdown.isFinished = false;
        Game.instance.endSeasonRewards.CheckForSeasonResults(_ => OnSeasonRewardRefreshed());
    }
}

/// <summary>A team's place on a board.</summary>
/// <param name="Races">What the team has raced today in the tournament.</param>
public sealed record LeaderboardTableEntry(int Position, string Team, LogoLook Logo, long Value, bool IsPlayer = false, bool IsEqual = false, int Races = 0)
{
    /// <summary>Whose card opens behind the row.</summary>
    public string PlayerId { get; init; } = "";

    /// <summary>How the team shows itself.</summary>
    public PlayerCard Card { get => field ?? new(Team, "", Logo, CosmeticLooks.Banner("", Logo)) { Id = PlayerId }; init; }
}

/// <summary>One board: its rows, and the player's own when it is not among them.</summary>
public class LeaderboardPanel : UIElement
{
    public LeaderboardList entries;
    public LeaderboardEntry player;

    public static Func<LeaderboardType, IReadOnlyList<LeaderboardTableEntry>> Rows { get => Services.Source(field); set => Services.Replace(value); } = type => Game.instance.leaderboards.GetRows(type);

    protected override void Layout(Ui ui)
    {
        ui.Add(out entries).Fill(0, 0, 0, 64);
        ui.Add(out player).AlongFoot(48, 8);
    }

    public void Setup(LeaderboardType type)
    {
        var rows = Rows(type);
        var mine = rows.FirstOrDefault(row => row.IsPlayer);
        entries.Best = player.Best = rows.Count > 0 ? rows[0].Value : 0;
        var below = mine != null && mine.Position >= 9;
        player.SetActive(below);
        if (below) player.Setup(mine!, type);
        entries.Node.Rect.Fill(0, 0, 0, below ? 64 : 0);
        entries.Type = type;
        entries.SetItems(rows);
    }
}

public class LeaderboardList : UIListView<LeaderboardTableEntry, LeaderboardEntry>
{
    public LeaderboardType Type { get; set; }
    public long Best { get; set; }

    protected override float RowHeight => 48;
    protected override float Spacing => 4;

    protected override void Show(LeaderboardEntry row, LeaderboardTableEntry item, int index)
    {
        row.Best = Best;
        row.Setup(item, Type);
    }
}

/// <summary>A team's row; the player's own is light.</summary>
public class LeaderboardEntry : UIElement
{
    public Label teamPosition, teamName, motto, teamScore;
    public UITeamLogo teamLogo;
    public Toggle isPlayerContainer;
    public Button button;

    /// <summary>What a team has raced today, where a tournament runs.</summary>
    public Node races;
    public Node[] races_completed;

    private LeaderboardTableEntry? _row;
    private bool _isTournament;
    private Medal _medal = null!;
    private TeamBand _band = null!;
    private Node _words = null!;

    /// <summary>The leader's score: everybody's band is as long as its share of it.</summary>
    public long Best { get; set; }

    protected override void Layout(Ui ui)
    {
        ui.Press(out button, _ => { }).Fill().As(out var press);
        new Ui(press).Choice(out isPlayerContainer, ChoiceFace.Form.Row, row =>
        {
            row.Put("Band", out _band).Fill();
            row.Text(out teamPosition, "", Cut.LiveL).At(16, 0, 60, 48);
            row.Put("Medal", out _medal).At(54, 14, 20, 20);
            row.Add(out teamLogo).At(82, 7, 34, 34);
            row.Row(team =>
            {
                team.Name(out teamName);
                team.Small(out motto).Grow();
            }, 16).As(out _words);
            row.Value(out teamScore).Right(16, 0, 200, 48);
            row.Row(today =>
            {
                races_completed = new Node[TournamentManager.NUMBER_RACES_PER_DAY];
                for (var i = 0; i < races_completed.Length; i++) today.Icon("check", 14, Ink.Good).As(out races_completed[i]);
            }, 2, Align.End).Right(96, 0, 60, 48).As(out races);
        }).Fill();
        teamName.Plain = motto.Plain = true;
        button.Clicked.Wire(() =>
        {
            if (_row is { } row) LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, _isTournament, row.Card.Picture);
        });
        isPlayerContainer.Interactable = true;
        isPlayerContainer.Node.Get<ChoiceFace>()!.CatchesTouches = false;
        isPlayerContainer.Node.GetOrAdd<CanvasGroup>().CatchesTouches = false;
    }

    /// <summary>What stands in the columns of the rows.</summary>
    public static void LayHeads(Ui heads, out Label score)
    {
        heads.Text(out _, Texts.Place, Cut.NameS, Ink.Soft).At(16, 0, 80, 32);
        heads.Text(out _, Texts.Team, Cut.NameS, Ink.Soft).At(128, 0, 200, 32);
        heads.Text(out score, "", Cut.NameS, Ink.Soft, Align.End).Right(16, 0, 200, 32);
    }

    public void Setup(LeaderboardTableEntry row, LeaderboardType type)
    {
        (_row, _isTournament) = (row, type is LeaderboardType.Masters or LeaderboardType.MastersFriends);
        teamPosition.Text = row.Position < 0 ? "-" : (row.IsEqual ? "=" : "") + (row.Position + 1);
        _medal.Place = row.Position;
        (teamName.Text, motto.Text) = (row.Team, row.Card.Motto);
        teamLogo.Setup(row.Card);
        (_band.Color, _band.Share) = (row.Card.Banner.backgroundGradient, Best > 0 ? row.Value / (float)Best : 0);
        _band.SetActive(!row.IsPlayer);
        var money = type is not (LeaderboardType.Event or LeaderboardType.HallOfFame or LeaderboardType.Masters or LeaderboardType.MastersFriends);
        teamScore.Text = money ? $"{UIConstants.CASH_ICON} {row.Value * 1000:N0}" : $"{row.Value:N0}";
        races.SetActive(type is LeaderboardType.Masters or LeaderboardType.MastersFriends && row.Races > 0);
        for (var i = 0; i < races_completed.Length; i++) races_completed[i].SetActive(i < row.Races);
        _words.Rect.Fill(128, 0, races.ActiveSelf ? 172 : teamScore.PreferredWidth + 32);
        isPlayerContainer.SetQuietly(row.IsPlayer);
        isPlayerContainer.Look.Finish();
    }
}

/// <summary>A team's colour behind its row, as long as what it has won.</summary>
public sealed class TeamBand : Graphic
{
    public TeamBand() => CatchesTouches = false;

    public float Share { get; set { if (field != value) { field = value; Repaint(); } } }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        var (end, lean) = (rect.Width * Math.Clamp(Share, 0, 1), rect.Height * Theme.Lean);
        canvas.Save();
        using (var corners = new SkiaSharp.SKRoundRect(rect, Theme.Corner)) canvas.ClipRoundRect(corners, antialias: true);
        using var band = Shapes.Polygon((0, 0, 0), (end, 0, 0), (end - lean, rect.Height, 0), (0, rect.Height, 0));
        canvas.Fill(band, Shapes.Across(new(0, 0, Math.Max(1, end), 1), [Color.Alpha(.52f), Color.Alpha(.24f), Color.Alpha(.16f)], [0, .4f, 1]));
        canvas.Restore();
    }
}

/// <summary>Who won the season before, with car and prize.</summary>
public class LeaderboardLastSeasonWinner : UIElement
{
    public CarViewImage carRender;
    public UIPlayerProfileCard profileWidget;
    public Label cashAmount, boardName;
    public Button button;
    private LeaderboardTableEntry? _row;

    /// <summary>By board: the winner's row, and his car where it is known; none before the first season has ended.</summary>
    public static Func<LeaderboardType, (LeaderboardTableEntry Row, LiveryPropertiesEntry? Car)?> Winner { get => Services.Source(field); set => Services.Replace(value); } = type => Game.instance.leaderboards.GetLastWinner(type);

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Press(out button, _ => { }).Fill().As(out var press);
        ui = new(press);
        ui.Put<FieldLook>("Sky", out var sky).Fill();
        (sky.Kind, sky.Radius, sky.Sinks, sky.SunX) = (Field.Reward, Theme.PanelCorner, 90, .62f);
        ui.Words(Texts.LastWeeksWinner, Ink.Bone).At(20, 14, 200, 23);
        ui.Small(out boardName).Right(20, 36, 200, 18);
        boardName.Horizontal = Align.End;
        ui.Value(out cashAmount).Right(20, 14, 160, 23);
        ui.Add(out carRender).Fill(56, 16, 56, 80);
        carRender.presetAngle = SideCamera.Angles.RivalB;
        ui.Add(out UIPlayerProfileStrip card).AlongFoot(UIPlayerProfileStrip.Height, 12, 12, 12);
        profileWidget = card;
        button.Clicked.Wire(() =>
        {
            if (_row is { } row) LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, false, row.Card.Picture);
        });
    }

    /// <summary>The league has another winner than the world.</summary>
    public void Setup(LeaderboardType board)
    {
        var winner = Winner(board);
        Node.SetActive(winner != null);
        boardName.Say(Leaderboards.NameOf(board));
        if (winner is not { } last) return;
        _row = last.Row;
        profileWidget.Setup(last.Row.Card);
        cashAmount.Text = $"{UIConstants.CASH_ICON} {last.Row.Value * 1000:N0}";
        carRender.Setup(last.Car);
        if (last.Car != null || last.Row.PlayerId.Length == 0) return;
        BackendCalls.Send(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = last.Row.PlayerId }), info =>
        {
            if (_row?.PlayerId == last.Row.PlayerId)
                carRender.Setup(CarRenderManager.instance.GetLivery(info.LiveryID) ?? CarRenderManager.instance.GetLivery(LiveryPropertiesEntry.DefaultLivery));
        });
    }
}

/// <summary>Gold, silver and bronze for the first three.</summary>
public sealed class Medal : Graphic
{
    public int Place { get; set { if (field != value) { field = value; Repaint(); } } } = -1;

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (Place is >= 0 and < 3) IconArt.Draw(canvas, "medal", rect, Place == 0 ? Theme.Gold : Place == 1 ? Theme.Silver : Theme.Bronze);
    }
}

/// <summary>A part of a board and its prize.</summary>
/// <param name="Way">Up a league (1) or down (-1).</param>
public sealed record BoardBracket(string Name, long Money, bool IsPlayers, int Way, int Tokens = 0)
{
    /// <summary>What it brings for car and card, in words.</summary>
    public string Looks { get; init; } = "";
}

/// <summary>What each part of the board earns at the season's end, and where the player stands.</summary>
public class LeaderboardRewardsPanel : UIElement
{
    public LeaderboardRewardsPanelEntry[] entries;
    public Node promotionLine, demotionLine, mainInfo, hallInfo;
    public Label newSeasonStartsLabel, tierName;
    public Icon tierSign;

    /// <summary>By board: its name, and the metal of the player's league.</summary>
    public static Func<LeaderboardType, (string Name, SkiaSharp.SKColor Metal)> Tier { get => Services.Source(field); set => Services.Replace(value); } = Leaderboards.GetTier;

    public static Func<LeaderboardType, IReadOnlyList<BoardBracket>> Brackets { get => Services.Source(field); set => Services.Replace(value); } = type => Game.instance.leaderboards.GetBrackets(type);
    public static Func<LeaderboardType, TimeSpan> TimeLeft { get => Services.Source(field); set => Services.Replace(value); } = Leaderboards.GetTimeLeft;
    private LeaderboardType _type;
    private int _lastSecond = -1;

    /// <summary>As high as what stands in it.</summary>
    public float Tall { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Column(column =>
        {
            column.Row(head =>
            {
                head.Icon(out tierSign, "trophy", 24);
                head.Heading(out tierName).Grow();
                head.Row(row =>
                {
                    row.Icon("clock", 16, Ink.Soft);
                    row.Name(out newSeasonStartsLabel);
                }).Fit(true, false).As(out mainInfo);
            }).Tall(30);
            column.Column(hall =>
            {
                hall.Body(Texts.HallOfFameInfo);
                hall.Name(Texts.WeekPrizes);
            }, 12).As(out hallInfo);
            column.Space(4);
            entries = column.Many<LeaderboardRewardsPanelEntry>(8);
            promotionLine = Line(column, Texts.MovesUp, Ink.Good);
            demotionLine = Line(column, Texts.MovesDown, Ink.Bad);
        }, 4).Pad(20, 14, 20, 10).Fill();
    }

    private static Node Line(Ui column, string text, Ink ink)
    {
        column.Row(row =>
        {
            row.Icon(ink == Ink.Good ? "up" : "down", 12, ink);
            row.Small(text, ink).Grow();
        }, 6).Tall(18).As(out var line);
        return line;
    }

    public void Setup(LeaderboardType type)
    {
        _type = type;
        var brackets = Brackets(type);
        var tier = Tier(type);
        tierName.Say(tier.Name);
        tierSign.Color = tier.Metal;
        for (var i = 0; i < entries.Length; i++)
        {
            entries[i].SetActive(i < brackets.Count);
            if (i < brackets.Count) entries[i].Setup(brackets[i]);
        }
        var up = brackets.ToList().FindLastIndex(bracket => bracket.Way > 0);
        var down = brackets.ToList().FindIndex(bracket => bracket.Way < 0);
        promotionLine.SetActive(up >= 0);
        demotionLine.SetActive(down >= 0);
        if (down >= 0) demotionLine.MoveTo(demotionLine.Parent, entries[down].Node.Index);
        if (up >= 0) promotionLine.MoveTo(promotionLine.Parent, entries[up].Node.Index + 1);
        Tall = type == LeaderboardType.HallOfFame ? 154 + 33 * brackets.Count : Math.Min(378, 72 + 33 * Math.Min(brackets.Count, entries.Length) + 22 * ((up >= 0 ? 1 : 0) + (down >= 0 ? 1 : 0)));
    }

    protected override void OnFrame()
    {
        var left = TimeLeft(_type);
        if (left.Seconds == _lastSecond) return;
        _lastSecond = left.Seconds;
        GameUtility.FormatTimeSpan(left, newSeasonStartsLabel);
    }
}

public class LeaderboardRewardsPanelEntry : UIElement
{
    public Label nameLabel, rewardLabel;
    public Toggle playerHasRewardObject;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 29;
        ui.Choice(out playerHasRewardObject, ChoiceFace.Form.Option, row =>
        {
            row.Text(out nameLabel, "", Cut.NameS).At(10, 0, 120, 29);
            row.Text(out rewardLabel, "", Cut.NameS, align: Align.End).Right(10, 0, 230, 29).Shrinks(12);
        }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);
    }

    public void Setup(BoardBracket bracket)
    {
        nameLabel.Say(bracket.Name);
        rewardLabel.Text = string.Join("  ", new[]
        {
            bracket.Looks, bracket.Money < 1 ? "" : $"{UIConstants.CASH_ICON} {bracket.Money * 1000:N0}", bracket.Tokens < 1 ? "" : $"{UIConstants.TOKEN_ICON} {bracket.Tokens}",
        }.Where(static part => part.Length > 0));
        playerHasRewardObject.SetQuietly(bracket.IsPlayers);
        playerHasRewardObject.Look.Finish();
    }
}

/// <summary>The data for a team's row on a leaderboard.</summary>
/// <param name="Races">The number of tournament races that the team has driven today.</param>
public sealed record LeaderboardTableEntry(
    int Position,
    string Team,
    LogoLook Logo,
    long Value,
    bool IsOwnTeam = false,
    bool IsEqual = false,
    int Races = 0)
{
    /// <summary>Whether the team is too far down to be listed, so that its row is only shown below the list.</summary>
    public bool IsShownBelowList { get; init; }

    /// <summary>The ID of the player whose card opens when the row is pressed.</summary>
    public string PlayerId { get; init; } = "";

    /// <summary>The team's profile card, as other players see it.</summary>
    public TeamProfileCard Card
    {
        get => field ?? new(Team, "", Logo, CosmeticLooks.Banner("", Logo)) { Id = PlayerId };
        init;
    }
}

/// <summary>One leaderboard: its rows from the leader down, and the player's own row at the bottom.</summary>
public class LeaderboardPanel : UIElement
{
    public LeaderboardList entries;
    public LeaderboardEntry player;

    private bool _isOffline;

    /// <summary>Called when the player is online again, so that the page can repeat requests that failed.</summary>
    public Action OnReconnected { get; set; } = () => { };

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out entries).Fill(0, 0, 0, 64);
        ui.Add(out player).AlongBottom(48, 8);
    }

    protected override void OnFrame()
    {
        var wasOffline = _isOffline;
        _isOffline = !NoInternetConnectionDialogBox.IsOnline;
        if (wasOffline && !_isOffline) OnReconnected();
    }

    public void Setup(LeaderboardType type)
    {
        var rows = Game.instance.leaderboards.GetRows(type);
        // The player's row is repeated below the list, unless he is alone on the board.
        var ownRow = rows is [{ IsShownBelowList: false }] ? null : rows.FirstOrDefault(row => row.IsOwnTeam);
        entries.Best = player.Best = rows.Count > 0 ? rows[0].Value : 0;
        player.SetActive(ownRow != null);
        if (ownRow != null) player.Setup(ownRow, type);
        entries.Node.Rect.Fill(0, 0, 0, ownRow != null ? 64 : 0);
        entries.Type = type;
        entries.SetItems([.. rows.Where(static row => !row.IsShownBelowList)]);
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

/// <summary>A team's row on a leaderboard. The player's own row has a light background.</summary>
public class LeaderboardEntry : UIElement
{
    public Label teamPosition, teamName, motto, teamScore;
    public UITeamLogo teamLogo;
    public Toggle isPlayerContainer;
    public Button button;

    /// <summary>The icons for the races that a team has driven today; only used in a tournament.</summary>
    public Node races;
    public Node[] races_completed;

    private LeaderboardTableEntry? _row;
    private bool _isOnTournamentLeaderboard;
    private Medal _medal = null!;
    private Icon _wreath = null!;
    private TeamColourBand _scoreColourBand = null!;
    protected Node _nameAndMottoRow = null!;

    /// <summary>The leader's score. The band behind each row shows the team's score as a share of it.</summary>
    public long Best { get; set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out button, _ => { }).Fill().GetNode(out var press);
        button.EnterKeyRole = EnterKeyRole.Ignored;
        new UIBuilder(press).SelectableItem(out isPlayerContainer, SelectableItemGraphic.ControlKind.Row, row =>
        {
            row.Put("Band", out _scoreColourBand).Fill();
            row.Text(out teamPosition, "", TextStyles.SlantedNameLarge).At(16, 0, 60, 48).ShrinkToFit(16);
            row.Put("Medal", out _medal).At(54, 14, 20, 20);
            row.Icon(out _wreath, "wreath", 48, TextColour.Amber).At(75, 0, 48, 48);
            row.Add(out teamLogo).At(82, 7, 34, 34);
            row.Row(team =>
            {
                team.Name(out teamName);
                team.Small(out motto).Grow();
            }, 16).GetNode(out _nameAndMottoRow);
            row.Value(out teamScore).Right(16, 0, 200, 48);
            row.Row(today =>
            {
                races_completed = new Node[TournamentManager.NUMBER_RACES_PER_DAY];
                for (var i = 0; i < races_completed.Length; i++)
                    today.Icon("check", 14, TextColour.Good).GetNode(out races_completed[i]);
            }, 2, Align.End).Right(120, 0, 60, 48).GetNode(out races);
        }).Fill();
        teamName.IsPlainText = motto.IsPlainText = motto.ShouldAvoidAbbreviations = true;
        button.Clicked.AddPermanent(() =>
        {
            if (_row is { } row)
                LeaderboardPlayerDialogBox.Open(row.PlayerId, row.Team, _isOnTournamentLeaderboard,
                    row.Card.ProfilePictureUrl);
        });
        isPlayerContainer.Interactable = true;
        isPlayerContainer.Node.Get<SelectableItemGraphic>()!.CatchesTouches = false;
        isPlayerContainer.Node.GetOrAdd<CanvasGroup>().CatchesTouches = false;
    }

    /// <summary>Lays out the headings of the columns.</summary>
    public static void LayoutHeaders(UIBuilder headers, out Label scoreHeader)
    {
        headers.Text(out _, Texts.Place, TextStyles.NameSmall, TextColour.Soft).At(16, 0, 80, 32);
        headers.Text(out _, Texts.Team, TextStyles.NameSmall, TextColour.Soft).At(128, 0, 200, 32);
        headers.Text(out scoreHeader, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(16, 0, 200, 32);
    }

    public virtual void Setup(LeaderboardTableEntry row, LeaderboardType type)
    {
        _row = row;
        _isOnTournamentLeaderboard = type is LeaderboardType.Masters or LeaderboardType.MastersFriends;
        teamPosition.Text =
            row.Position < 0 ? "-" : (row.IsEqual ? "=" : "") + GameUtility.OrdinalString(row.Position + 1);
        _medal.Place = row.Position;
        // For the first three places, makes the text narrower, so
        // that the medal fits next to it even if the text is "=1st".
        teamPosition.Node.Rect.PlaceTopLeft(16, 0,
            row.Position is >= 0 and < 3 && type != LeaderboardType.HallOfFame ? 36 : 60, 48);
        teamName.Text = row.Team;
        motto.Text = row.Card.Motto;
        teamLogo.Setup(row.Card);
        var isHallOfFame = type == LeaderboardType.HallOfFame;
        _medal.SetActive(!isHallOfFame);
        _wreath.SetActive(isHallOfFame);
        _wreath.Color = row.Position switch
        {
            0 => Theme.Gold, 1 => Theme.Silver, 2 => Theme.Bronze,
            _ => row.IsOwnTeam ? Theme.SoftTextOnLight : Theme.SoftTextColour
        };
        new PlacedElement(teamLogo.Node).At(isHallOfFame ? 86 : 82, isHallOfFame ? 11 : 7, isHallOfFame ? 26 : 34,
            isHallOfFame ? 26 : 34);
        _scoreColourBand.Color = row.Card.Banner.backgroundGradient.DarkenForLightText();
        _scoreColourBand.ScoreRelativeToLeader = Best > 0 ? row.Value / (float)Best : 0;
        _scoreColourBand.SetActive(!row.IsOwnTeam);
        if (_isOnTournamentLeaderboard)
            teamScore.Text = GameUtility.FormatPoints((int)row.Value);
        else
            teamScore.Text = type is LeaderboardType.Event or LeaderboardType.HallOfFame
                ? $"{row.Value:N0}"
                : GameUtility.Cash(row.Value);
        races.SetActive(_isOnTournamentLeaderboard && row.Races > 0);
        for (var i = 0; i < races_completed.Length; i++) races_completed[i].SetActive(i < row.Races);
        _nameAndMottoRow.Rect.Fill(128, 0, races.IsSelfActive ? 196 : teamScore.PreferredWidth + 32);
        isPlayerContainer.SetWithoutEvent(row.IsOwnTeam);
        isPlayerContainer.VisualState.FinishTransitions();
    }
}

/// <summary>A team's row on a narrow card, with the score below the name.</summary>
public class NarrowLeaderboardEntry : LeaderboardEntry
{
    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 48;
        base.Layout(ui);
        teamScore.Style = TextStyles.Small;
        teamScore.Horizontal = Align.Start;
        teamScore.Node.Rect.Fill(124, 25, 8, 5);
        new PlacedElement(teamName.Node).ShrinkInNarrowRow();
    }

    public override void Setup(LeaderboardTableEntry row, LeaderboardType type)
    {
        base.Setup(row, type);
        motto.SetActive(false);
        races.SetActive(false);
        _nameAndMottoRow.Rect.Fill(124, 4, 8, 22);
    }
}

/// <summary>A band in a team's colour behind its row. Its length compares the team's score with the leader's.</summary>
public sealed class TeamColourBand : Graphic
{
    public TeamColourBand() => CatchesTouches = false;

    public float ScoreRelativeToLeader { get; set => SetAndRepaint(ref field, value); }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        var end = rect.Width * Math.Clamp(ScoreRelativeToLeader, 0, 1);
        var slantWidth = rect.Height * Theme.SlantPerHeight;
        canvas.Save();
        using (var corners = new SkiaSharp.SKRoundRect(rect, Theme.CornerRadius))
            canvas.ClipRoundRect(corners, antialias: true);
        using var band = ShapeUtility.Polygon((0, 0, 0), (end, 0, 0), (end - slantWidth, rect.Height, 0),
            (0, rect.Height, 0));
        canvas.Fill(band,
            ShapeUtility.HorizontalGradient(new(0, 0, Math.Max(1, end), 1),
                [Color.Alpha(.52f), Color.Alpha(.24f), Color.Alpha(.16f)], [0, .3f, 1]));
        canvas.Restore();
    }
}

/// <summary>A gold, silver or bronze medal for the first three places.</summary>
public sealed class Medal : Graphic
{
    public int Place { get; set => SetAndRepaint(ref field, value); } = -1;

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (Place is >= 0 and < 3)
            IconArt.Draw(canvas, "medal", rect, Place == 0 ? Theme.Gold : Place == 1 ? Theme.Silver : Theme.Bronze);
    }
}

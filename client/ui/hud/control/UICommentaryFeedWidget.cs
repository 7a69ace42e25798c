/// <summary>The commentator's latest line.</summary>
public class UICommentaryFeedWidget : UIElement
{
    private const float displayDuration = 3;

    public Label genericTextLabel;
    public Node genericContainer;
    private Icon _sign = null!;
    private float mDisplayTimer;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Row(line =>
        {
            line.Icon(out _sign, "info", 16, Ink.Soft);
            line.Small(out genericTextLabel, "", Ink.Bone);
        }, 8).Pad(12, 0, 12, 0).Fit(true, false).On(Surface.Row).At(0, 0, 300, 32).As(out genericContainer);
    }

    public void OnStart() => SetActive(false);

    public void OnEnter()
    {
        SetActive(false);
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry += OnNewCommentaryEntry;
    }

    public void OnExit()
    {
        if (RaceDisplay.Shown == null && Game.IsActive()) Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry -= OnNewCommentaryEntry;
    }

    /// <summary>A line during another takes its place and its time.</summary>
    public void OnNewCommentaryEntry(string text, CommentaryManager.Source source)
    {
        genericTextLabel.Text = text;
        _sign.Name = SignOf(source);
        mDisplayTimer = displayDuration;
        UIGame.Current.PlaySound("commentaryFeed");
        SetActive(true);
    }

    private static string SignOf(CommentaryManager.Source source) => source switch
    {
        CommentaryManager.Source.New1stPlaceDriver => "crown",
        CommentaryManager.Source.DriverComesIn or CommentaryManager.Source.DriverLeavesPits or CommentaryManager.Source.DriverExitingPitlane => "pit",
        CommentaryManager.Source.Retirements or CommentaryManager.Source.Crashes => "warning",
        CommentaryManager.Source.DriverOutOfFuel => "fuel",
        CommentaryManager.Source.Overtakes or CommentaryManager.Source.OvertakesSeveralCars => "overtake",
        CommentaryManager.Source.DriverDropsPosition => "down",
        CommentaryManager.Source.BlueFlags => "flag",
        CommentaryManager.Source.DriverSetsPB => "stopwatch",
        CommentaryManager.Source.NewLap => "lap",
        CommentaryManager.Source.SessionEnds => "chequered",
        _ => "info",
    };

    public void OnUpdate()
    {
        if (Node.ActiveSelf && (mDisplayTimer -= Clock.Delta) < 0) SetActive(false);
    }
}

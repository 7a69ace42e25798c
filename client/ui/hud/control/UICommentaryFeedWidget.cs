/// <summary>The commentator's latest comment. Important comments are marked by a colour.</summary>
public class UICommentaryFeedWidget : UIElement
{
    public readonly record struct DataContainer(Node container, Label textLabel, CommentaryManager.Source type);

    private const float displayDuration = 3, FadeSeconds = .3f;

    /// <summary>
    /// How many seconds a comment stays on screen at least before another one replaces it, so that it can be read.
    /// </summary>
    private const float MinShownSeconds = .7f;

    /// <summary>
    /// The lines for important comments, one for each kind, such as retirements. Their icons have
    /// a coloured background. All other comments are shown in <see cref="genericContainer"/>.
    /// </summary>
    public DataContainer[] dataContainer = [];
    public Label genericTextLabel;
    public Node genericContainer;
    private Icon mIcon = null!;
    private float mDisplayTimer;
    private (string Text, CommentaryManager.Source Source)? mNextComment;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        (genericContainer, genericTextLabel) = Line(ui, line => line.Icon(out mIcon, "info", 16, TextColour.Soft));
        dataContainer =
        [
            CreateColouredCommentLine(ui, CommentaryManager.Source.New1stPlaceDriver, Theme.Gold),
            CreateColouredCommentLine(ui, CommentaryManager.Source.Retirements, Theme.Bad),
            CreateColouredCommentLine(ui, CommentaryManager.Source.Crashes, Theme.Bad),
            CreateColouredCommentLine(ui, CommentaryManager.Source.DriverOutOfFuel, Theme.Bad),
            CreateColouredCommentLine(ui, CommentaryManager.Source.DriverSetsPB, Theme.ColoursByRarity[3].Light),
        ];
    }

    private static (Node, Label) Line(UIBuilder ui, Action<UIBuilder> addIcon)
    {
        Label text = null!;
        ui.Row(line =>
        {
            addIcon(line);
            line.Small(out text, "", TextColour.Bone);
        }, 8).Pad(12, 0, 12, 0).FitToContent(true, false).On(Surface.Row).At(0, 0, 300, 32).GetNode(out var container);
        return (container, text);
    }

    /// <summary>Creates the line for one kind of comment, whose icon has a background in this colour.</summary>
    private static DataContainer CreateColouredCommentLine(UIBuilder ui, CommentaryManager.Source source,
        SkiaSharp.SKColor colour)
    {
        var (container, text) = Line(ui, line => line.Box(field =>
        {
            field.Put<Image>("Colour", out var back).Fill(-12, 0, 0, 0);
            back.Color = colour;
            back.CatchesTouches = false;
            field.Icon(out var icon, GetIconName(source), 16).Centre(16, 16, -6);
            icon.Color = Theme.GetTextColourOn(colour);
        }).Size(24, 32));
        return new(container, text, source);
    }

    public void OnStart()
    {
        SetActive(false);
        mNextComment = null;
        foreach (var line in dataContainer) line.container.SetActive(false);
    }

    public void OnEnter()
    {
        SetActive(false);
        if (!RaceHudUtility.IsSampleRace)
            Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry += OnNewCommentaryEntry;
    }

    public void OnExit()
    {
        if (!RaceHudUtility.IsSampleRace)
            Game.instance.sessionManager.commentaryManager.OnNewCommentaryEntry -= OnNewCommentaryEntry;
    }

    /// <summary>
    /// Shows a comment. If the previous one has only just appeared,
    /// the new one waits, so that the player can read both.
    /// </summary>
    public void OnNewCommentaryEntry(string text, CommentaryManager.Source source)
    {
        if (Node.IsSelfActive && mDisplayTimer > displayDuration - MinShownSeconds)
        {
            mNextComment = (text, source);
            return;
        }
        mNextComment = null;
        var isShownInColouredRow = false;
        foreach (var line in dataContainer)
        {
            line.container.SetActive(line.type == source);
            if (line.type != source) continue;
            ShowComment(line.container, line.textLabel, text);
            isShownInColouredRow = true;
        }
        genericContainer.SetActive(!isShownInColouredRow);
        ShowComment(genericContainer, genericTextLabel, text);
        mIcon.Name = GetIconName(source);
        mDisplayTimer = displayDuration;
        Node.Rect.Opacity = 1;
        AudioManager.instance.commentaryFeed.Play();
        SetActive(true);
    }

    /// <summary>
    /// Shows a comment. Wraps a long one, because otherwise its
    /// end would be hidden behind the messages from race control.
    /// </summary>
    private void ShowComment(Node container, Label label, string text)
    {
        const float maxWidth = 208, minHeight = 32;
        label.Text = text;
        label.Wrap = true;
        label.MaxLines = 2;
        var width = Math.Min(maxWidth, label.PreferredWidth);
        var height = label.GetPreferredHeight(width);
        new PlacedElement(label.Node).Size(width, height);
        if (container.IsSelfActive) container.Rect.Height = Node.Rect.Height = Math.Max(minHeight, height + 10);
    }

    private static string GetIconName(CommentaryManager.Source source) => source switch
    {
        CommentaryManager.Source.New1stPlaceDriver => "crown",
        CommentaryManager.Source.DriverComesIn or CommentaryManager.Source.DriverLeavesPits
            or CommentaryManager.Source.DriverExitingPitlane => "pit",
        CommentaryManager.Source.Retirements or CommentaryManager.Source.Crashes => "warning",
        CommentaryManager.Source.DriverOutOfFuel => RaceHudUtility.Race is { HasElectricCars: true }
            ? "battery"
            : "fuel",
        CommentaryManager.Source.Overtakes or CommentaryManager.Source.OvertakesSeveralCars => "overtake",
        CommentaryManager.Source.DriverDropsPosition => "down",
        CommentaryManager.Source.BlueFlags => "flag",
        CommentaryManager.Source.DriverSetsPB => "stopwatch",
        CommentaryManager.Source.NewLap => "lap",
        CommentaryManager.Source.SessionEnds => "chequered",
        _ => "info",
    };

    /// <summary>
    /// Fades the comment out when its time is over. If it disappeared at once, the widget would flicker
    /// whenever the next comment comes one frame later, which is common for comments about the same car.
    /// </summary>
    public void OnUpdate()
    {
        if (!Node.IsSelfActive) return;
        Node.Rect.Opacity = Math.Clamp(1 + (mDisplayTimer -= RaceHudUtility.UnpausedDeltaTime) / FadeSeconds, 0, 1);
        if (Node.Rect.Opacity == 0) SetActive(false);
        if (mNextComment is var (text, source)) OnNewCommentaryEntry(text, source);
    }
}

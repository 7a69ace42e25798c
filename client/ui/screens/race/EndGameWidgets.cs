/*
 * Draws the player's standing among the top-tier ranks as two badges with a progress bar between
 * them. SetupCurrentRank looks up the player's rank and passes it to Setup, which fills the names,
 * points and badges and then lets SetupSliders turn the points into a bar length. Ranks and points
 * come from Game.instance.playerRank at each call, so the widget has to be set up again after they
 * change.
 */
using Career;

/// <summary>A rank of the top tier: its badge, and below it its name where there is room.</summary>
public class UIRankBadge : UIElement
{
    private const float MinHeightForName = 60;

    public RankBadge baseImage;
    public Label numberImage;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Badge", out baseImage).Fill();
        ui.Text(out numberImage, "", TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(18).ShrinkToFit(11);
    }

    public void Setup(RankData? rank)
    {
        if (rank == null) return;
        // The height is read at each Setup, so a badge that is resized later keeps its form until
        // the next call. A badge of height 60 gives 18 to the name and 42 to the image; one of 59
        // shows the image alone.
        var hasSpaceForName = Node.Rect.Height >= MinHeightForName;
        baseImage.Node.Rect.Fill(0, 0, 0, hasSpaceForName ? 18 : 0);
        PlayerRankFormatter.Show(baseImage, rank);
        numberImage.Text = hasSpaceForName ? PlayerRankFormatter.Name(rank) : "";
    }
}

/// <summary>How far the player is from the next rank.</summary>
public class UIEndGameWidget : UIElement
{
    public Label[] currentPoints, pointsThreshold;
    public Label rankName;
    public UIRankBadge currentRankBadge, nextRankBadge;
    public ValueBar[] pointsSliders;
    public Node[] turnOffAtMaxRank;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out currentRankBadge).AlongLeft(44);
        ui.Name(out rankName).At(56, 0, 150, 22);
        ui.Row(points =>
        {
            points.Name(out var now);
            points.TextLine(out var next);
            currentPoints = [now];
            pointsThreshold = [next];
        }, 6, Align.End).AlongTop(22, 0, 160, 56);
        ui.Bar(out var rankProgressBar, 8).AlongBottom(8, 8, 56, 56);
        ui.Add(out nextRankBadge).AlongRight(44);
        pointsSliders = [rankProgressBar];
        turnOffAtMaxRank = [nextRankBadge.Node];
    }

    public void SetupCurrentRank()
    {
        // Without a current rank, the widget is left as it is.
        if (Game.instance.playerRank.GetCurrentEndGameRank() is { } rank) Setup(rank);
    }

    public void Setup(RankData rank)
    {
        var player = Game.instance.playerRank;
        var next = player.GetNextEndGameRank();
        currentRankBadge.Setup(rank);
        rankName.Text = PlayerRankFormatter.Name(rank);
        GameUtility.SetActive(turnOffAtMaxRank, next != null);
        GameUtility.SetOptionalTextIntValue(currentPoints, player.endGameRankPoints);
        GameUtility.SetActive(pointsThreshold, next != null);
        if (next == null)
        {
            // The last rank has no next threshold to aim at, so the bar runs up to the maximum of
            // the balance table instead.
            SetupSliders(rank.Threshold, Game.instance.titleDataManager.balanceDataTable.maxRankPoints, rank.Group);
            return;
        }
        nextRankBadge.Setup(next);
        foreach (var label in pointsThreshold) label.Text = $"/ {next.Start():N0}";
        SetupSliders(rank.Threshold, next.Threshold, rank.Group);
    }

    public void SetupSliders(int minimum, int maximum, GameEnums.RankGroup group)
    {
        var points = Game.instance.playerRank.endGameRankPoints;
        foreach (var slider in pointsSliders)
        {
            // The share of the way from minimum to maximum: with 1000, 1500 and 1200 points it is
            // 200 / 500 = 0.4. The float cast prevents integer division, Math.Max prevents a
            // division by zero when both limits are equal, and the clamp holds points outside the
            // range at an empty or full bar.
            slider.Value = Math.Clamp((points - minimum) / (float)Math.Max(1, maximum - minimum), 0, 1);
            slider.Color = PlayerRankFormatter.GetRankGroupColour(group);
        }
    }
}

using Career;

/// <summary>The badge of a rank: its metal, and a chevron per step within the group.</summary>
public class UIRankBadge : UIElement
{
    public Icon baseImage;
    public Label numberImage;
    public Node[] stars;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(44, 44);
        ui.Icon(out baseImage, "crown", 32).Along(32);
        ui.Text(out numberImage, "", Cut.NameS, align: Align.Centre).AlongFoot(14);
        stars = [numberImage.Node];
    }

    public void Setup(RankData rank)
    {
        baseImage.Color = Ranks.Colour(rank);
        numberImage.Text = Ranks.Step(rank);
    }
}

/// <summary>How far the player is from the next rank.</summary>
public class UIEndGameWidget : UIElement
{
    public Label[] currentPoints, pointsThreshold;
    public Label rankName;
    public UIRankBadge currentRankBadge, nextRankBadge;
    public Bar[] pointsSliders;
    public Node[] turnOffAtMaxRank;

    protected override void Layout(Ui ui)
    {
        ui.Add(out currentRankBadge).AlongLeft(44);
        ui.Name(out rankName).At(56, 0, 150, 22);
        ui.Row(points =>
        {
            points.Name(out var now);
            points.Words(out var next);
            (currentPoints, pointsThreshold) = ([now], [next]);
        }, 6, Align.End).Along(22, 0, 160, 56);
        ui.Bar(out var bar, 8).AlongFoot(8, 8, 56, 56);
        ui.Add(out nextRankBadge).AlongRight(44);
        (pointsSliders, turnOffAtMaxRank) = ([bar], [nextRankBadge.Node]);
    }

    public void SetupCurrentRank()
    {
        if (Game.instance.playerRank.GetCurrentEndGameRank() is { } rank) Setup(rank);
    }

    public void Setup(RankData rank)
    {
        var player = Game.instance.playerRank;
        var next = player.GetEndGameRank(player.currentEndGameRankIndex + 1);
        currentRankBadge.Setup(rank);
        rankName.Text = Ranks.Name(rank);
        GameUtility.SetActive(turnOffAtMaxRank, next != null);
        GameUtility.SetOptionalTextIntValue(currentPoints, player.endGameRankPoints);
        GameUtility.SetActive(pointsThreshold, next != null);
        if (next == null)
        {
            SetupSliders(0, 1, rank.Group);
            return;
        }
        nextRankBadge.Setup(next);
        foreach (var label in pointsThreshold) label.Text = $"/ {next.Threshold:N0}";
        SetupSliders(rank.Threshold, next.Threshold, rank.Group);
    }

    public void SetupSliders(int minimum, int maximum, int group)
    {
        var points = Game.instance.playerRank.endGameRankPoints;
        foreach (var slider in pointsSliders) (slider.Value, slider.Color) = (Math.Clamp((points - minimum) / (float)Math.Max(1, maximum - minimum), 0, 1), Ranks.Metal(group));
    }
}

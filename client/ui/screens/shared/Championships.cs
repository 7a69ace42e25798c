using Career;

/// <summary>A championship: its class, what is driven, and how far the player is from promotion.</summary>
public class UIChampionship : UIElement
{
    public ClassBadge classBackground;
    public Label championshipName, carCategory, requiredPoints, promotionLabel;
    public Bar pointsSlider;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 64;
        ui.Put("Class", out classBackground).At(0, 8, 64, 48);
        ui.Heading(out championshipName).At(74, 8, 240, 26);
        ui.Words(out carCategory).At(74, 33, 240, 23);
        ui.Row(row =>
        {
            row.Words(out promotionLabel).Grow();
            row.Name(out requiredPoints);
        }).At(326, 12, 420, 24);
        ui.Bar(out pointsSlider, 8).At(326, 44, 420, 8);
    }

    public void Setup(ChampionshipData championship)
    {
        classBackground.Class = (int)championship.Class;
        championshipName.Say(championship.Name);
        carCategory.Text = championship.CarType;
        if (championship.Class == 0) promotionLabel.Say(Texts.PromotionNextTier);
        else promotionLabel.Say(Texts.PromotionToClass, 0, $"{(char)('A' + (int)championship.Class - 1)}");
    }

    public void SetupPoints(int points, ChampionshipData championship)
    {
        var target = Math.Max(1, championship.PointsForPromotion);
        pointsSlider.Value = points / (float)target;
        requiredPoints.Text = $"{points}<size=80%><color=#BFBAC6> / {target} {Localisation.Localise(Texts.PointsShort)}</color></size>";
    }
}

/// <summary>A series of championships, called a tier.</summary>
public class UISeries : UIElement
{
    public Label seriesName, seriesNumber;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(200, 64);
        ui.Heading(out seriesName).At(0, 8, 200, 26);
        ui.Words(out seriesNumber).At(0, 33, 200, 23);
    }

    public void Setup(SeriesData series)
    {
        seriesName.Say(Texts.Tier, series.ID + 1);
        seriesNumber.Say(Texts.ChampionshipCount, series.Championships.Count);
    }
}

using Career;

/// <summary>What each place of an event's race pays.</summary>
public class EventPrizesDialogBox : UIDialogBox
{
    private const int Places = 10;

    public PrizeEntry[] prizes;
    public Label maxReward;

    protected override void Layout(Ui ui) => ui.WideDialog(480, 560, dialog =>
    {
        dialog.Title(Texts.TournamentPrizes);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Fact(out maxReward, Texts.BestResult);
        dialog.Content.Column(list => prizes = list.Many<PrizeEntry>(Places), 4).Grow();
    });

    public void Show()
    {
        var series = Game.instance.player.playerChampionshipData.currentSeries;
        var pay = series == null ? [] : Game.instance.seriesManager.GetPerRacePayments(series) ?? [];
        for (var place = 0; place < Places; place++) prizes[place].Setup(place, pay.ElementAtOrDefault(place));
        maxReward.Text = ChampionshipLooks.Money(pay.Take(2).Sum(), true);
        Open();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}

public class PrizeEntry : UIElement
{
    public Label placeLabel, prizeLabel;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 38;
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Name(out placeLabel).Fill(16, 0, 200);
        ui.Value(out prizeLabel).Fill(120, 0, 16);
    }

    /// <param name="place">Counted from 0.</param>
    public void Setup(int place, int prize) => (placeLabel.Text, prizeLabel.Text) = (GameUtility.OrdinalString(place + 1), ChampionshipLooks.Money(prize, true));
}

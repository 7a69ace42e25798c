/// <summary>Has nothing of its own to say: every strategy stands in the list already.</summary>
public class StrategyOverviewScreen : UIScreen
{
    protected override void Layout(Ui ui) => screenName = Texts.Strategies;
}

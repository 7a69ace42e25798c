/// <summary>How much the player has raced this week, in a small line: nothing waits at any number of races.</summary>
public class UIHomeScreenSeasonReward : UIElement
{
    public Label racesCompleted;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Small(out racesCompleted);
    }

    public void Setup()
    {
        var driven = Game.instance.playerRank.numWeeklyRaces;
        SetActive(driven > 0);
        racesCompleted.Say(Texts.WeeklyRaceCount, driven);
    }
}

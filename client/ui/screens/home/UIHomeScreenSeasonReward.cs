/// <summary>How much the player has raced this week, in a small line: nothing waits at any number of races.</summary>
public class UIHomeScreenSeasonReward : UIElement
{
    public Label racesCompleted;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Row(line => line.Text(out racesCompleted, "", Cut.Small, Ink.Soft), 0).Pad(12, 0, 12, 0).Tall(32).On(Surface.Well);
    }

    public void Setup()
    {
        var driven = Game.instance.playerRank.numWeeklyRaces;
        SetActive(driven > 0);
        racesCompleted.Say(Texts.WeeklyRaceCount, driven);
    }
}

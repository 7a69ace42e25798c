/// <summary>How many of the week's races have been driven: a thin line below the door.</summary>
public class UIHomeScreenSeasonReward : UIElement
{
    public Bar races;
    public Label racesCompleted;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(236, 32);
        // Home may be bright behind it.
        ui.Put<Graphic>("Shade", out var shade).Fill();
        shade.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Ink2.Alpha(.86f), 5);
        ui.Bar(out races).Along(3, 0);
        ui.Row(line => line.Text(out racesCompleted, "", Cut.Small, Ink.Soft), 0).Pad(10, 0, 10, 0).Along(27, 4);
    }

    public void Setup()
    {
        var (driven, goal) = (Game.instance.playerRank.numWeeklyRaces, Math.Max(1, Game.instance.titleDataManager.balanceDataTable.numWeeklyRaces));
        races.Value = Math.Min(1, driven / (float)goal);
        StringVariableParser.intValue2 = goal;
        racesCompleted.Say(Texts.WeeklyRaceCount, Math.Min(driven, goal));
    }
}

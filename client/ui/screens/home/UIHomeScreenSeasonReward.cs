/// <summary>How many of the week's races the team has driven, for example 3/5.</summary>
public class UIHomeScreenSeasonReward : UIElement
{
    public SegmentedBar races;
    public Label racesCompleted;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 6;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        ui.Small(Texts.WeeklyRaceCount);
        // The 5 segments only last until Setup, which replaces the count with the configured
        // number of races.
        ui.Segments(out races, 5, pips: true).Height(12);
        ui.Text(out racesCompleted, "", TextStyles.NameSmall, TextColour.Soft);
    }

    public void Setup()
    {
        var completedRaceCount = Game.instance.playerRank.numWeeklyRaces;
        // Sets both the number of segments and the bar's width, at 13 units each, so 5 races make
        // it 65 wide.
        var whole = Game.instance.titleDataManager.balanceDataTable.numWeeklyRaces;
        (races.Count, races.FilledCount, races.Node.Rect.Width) = (whole, completedRaceCount, whole * 13);
        // Extra races don't raise the text above the target: 7 races of 5 read 5/5.
        racesCompleted.Text = $"{Math.Min(whole, completedRaceCount)}/{whole}";
    }
}

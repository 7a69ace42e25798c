using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>Home's one door to the shop. It says the weightiest thing that waits behind it, and counts the races of the week.</summary>
public class UIHomeScreenStore : UIElement
{
    private const float EverySecond = 1;

    public Button button;
    public Label text, racesCompleted;
    public Badge badge;
    public Bar races;

    private StoreScreen.StoreSegment mSegment = StoreScreen.StoreSegment.Count;
    private float mTimer;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(236, 48);
        ui.Press(out button, door => door.Row(row =>
        {
            row.Icon("store", 22);
            row.Column(words =>
            {
                words.Name(Texts.Store);
                words.Small(out text);
            }, -3).Grow();
        }, 12).Pad(16, 0, 12, 0).Fill(), ButtonKind.Normal).Fill();
        ui.Badge(out badge).Right(-6, -6, 20, 20);
        // Home may be bright behind it.
        ui.Put<Graphic>("Shade", out var shade).Along(32, 52);
        shade.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Ink2.Alpha(.86f), 5);
        ui.Bar(out races).Along(3, 52);
        ui.Row(line => line.Text(out racesCompleted, "", Cut.Small, Ink.Soft), 0).Pad(10, 0, 10, 0).Along(27, 56);
        button.Clicked.Wire(() =>
        {
            if (mSegment == StoreScreen.StoreSegment.Count) UIManager.instance.ChangeScreen(UIScreenType.StoreScreen);
            else StoreScreen.OpenWithSegment(mSegment);
        });
    }

    public void Refresh()
    {
        var (waits, what) = (false, Texts.LiveriesAndMore);
        mSegment = StoreScreen.StoreSegment.Count;
        if (Game.instance.vipManager.HasVIPToCollect()) (mSegment, what, waits) = (StoreScreen.StoreSegment.Vip, Texts.TodaysPayWaits, true);
        else if (Game.instance.retentionRewards.freeRewards.GetFreeRewardState() == FreeRewardState.Ready)
            (mSegment, what, waits) = (StoreScreen.StoreSegment.FreeMoney, Texts.FreeRewardWaits, true);
        else if ((First(Sections.Starter1) ?? First(Sections.Starter2)) is { } pack) (mSegment, what) = (StoreScreen.StoreSegment.StarterPacks, pack.CVN_ID);
        else if (First(Sections.HomeScreen) is { } deal) (mSegment, what) = (StoreScreen.StoreSegment.Deals, deal.CVN_ID);
        text.Say(what);
        badge.Waiting = waits;
        badge.SetActive(waits);

        var (driven, goal) = (Game.instance.playerRank.numWeeklyRaces, Math.Max(1, Game.instance.titleDataManager.balanceDataTable.numWeeklyRaces));
        races.Value = Math.Min(1, driven / (float)goal);
        StringVariableParser.intValue2 = goal;
        racesCompleted.Say(Texts.WeeklyRaceCount, Math.Min(driven, goal));
    }

    private static StoreItem? First(Sections section) => StoreShelves.Available(section).FirstOrDefault();

    protected override void OnFrame()
    {
        if (!Game.IsActive() || (mTimer += Clock.RealDelta) < EverySecond) return;
        mTimer = 0;
        Refresh();
    }
}

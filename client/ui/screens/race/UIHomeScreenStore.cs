/*
 * Fills the home page's shop button with one offer, picked by a fixed order of checks, and the
 * weekly race bar beneath it. Layout builds the parts and wires the button to whatever mOpen
 * holds. Refresh then rewrites the words, icon, badge and mOpen together, so a press leads where
 * the text says. OnFrame repeats Refresh about once a second while the game is active.
 */
using Career;
using SkiaSharp;
using Sections = Career.GameEnums.StoreSections;

/// <summary>Home's one door to the shop. It says the weightiest thing that waits behind it, and counts the races of the week.</summary>
public class UIHomeScreenStore : UIElement
{
    private const float EverySecond = 1;

    public Button button;
    public Label text, racesCompleted;
    public Badge badge;
    public NotificationsWidget notifications;
    public Bar races;
    public Icon sign;

    /// <summary>The livery of the day that is spoken of stands beside the words.</summary>
    public CarPicture car;

    private static readonly SKColor Plain = Theme.Bone;

    private Action mOpen = OpenShop;
    private float mTimer;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(236, 48);
        ui.Press(out button, door => door.Row(row =>
        {
            row.Icon(out sign, "store", 22);
            row.Column(words =>
            {
                words.Name(Texts.Store);
                words.Small(out text);
            }, -3).Grow();
            row.Put("Car", out car).Size(64, 24);
        }, 12).Pad(16, 0, 12, 0).Fill(), ButtonKind.Normal).Fill();
        ui.Badge(out badge).Right(-6, -6, 20, 20);
        ui.Add(out notifications).Right(-8, -8, 24, 24);
        // Home may be bright behind it.
        ui.Put<Graphic>("Shade", out var shade).Along(32, 52);
        shade.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Ink2.Alpha(.86f), 5);
        ui.Bar(out races).Along(3, 52);
        ui.Row(line => line.Text(out racesCompleted, "", Cut.Small, Ink.Soft), 0).Pad(10, 0, 10, 0).Along(27, 56);
        // The lambda reads mOpen at the moment of the click, so Refresh can change the target
        // without wiring the button again.
        button.Clicked.Wire(() => mOpen());
    }

    /// <summary>
    /// The first check that holds wins, so the order of the branches is the order of importance.
    /// VIP pay and a ready free reward set waits, which the badge needs; the later cases leave it
    /// false.
    /// </summary>
    public void Refresh()
    {
        var (waits, what, icon, colour) = (false, Texts.LiveriesAndMore, "store", Plain);
        LiveryPropertiesEntry? livery = null;
        // Without this reset, the button would keep the target of an offer that has since gone.
        mOpen = OpenShop;
        if (Game.instance.vipManager.HasVIPToCollect())
        {
            (waits, what, icon, colour) = (true, Texts.TodaysPayWaits, "crown", Theme.Gold);
            mOpen = () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
        }
        else if (Game.instance.retentionRewards.freeRewards.GetFreeRewardState() == FreeRewardState.Ready)
        {
            (waits, what, icon, colour) = (true, Texts.FreeRewardWaits, "cash", Theme.Good);
            mOpen = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
        }
        else if (Game.instance.retentionRewards.adRewards.CanWatchAdvert())
        {
            (what, icon, colour) = (Texts.WatchSponsor, "cash", Theme.Good);
            mOpen = () => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
        }
        else if ((First(Sections.Starter1) ?? First(Sections.Starter2)) is { } pack)
        {
            what = pack.CVN_ID;
            mOpen = () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.StarterPacks);
        }
        else if (First(Sections.HomeScreen) is { } deal)
        {
            what = deal.CVN_ID;
            mOpen = () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Deals);
        }
        else if ((livery = StoreShelves.LiveriesOfDay().Find(each => InventoryManager.IsVehicleOwned(each.VehicleID) && !InventoryManager.IsLiveryOwned(each.ID))) != null)
        {
            what = livery.NameCVNID;
            mOpen = () => UIManager.instance.ChangeScreen(UIScreenType.LiveryStoreScreen);
        }
        (sign.Name, sign.Color) = (icon, colour);
        // The last check is the one that assigns livery, so it is null, and the car hidden,
        // whenever an earlier offer wins.
        car.SetActive(livery != null);
        if (livery != null) (car.Livery, car.Series) = (CarLooks.Of(livery), CarLooks.Shape(livery));
        text.Say(what);
        // This must come before the badge is set: both sit in the same corner, and the badge gives
        // way if the notifications are showing.
        notifications.Refresh();
        badge.Waiting = waits;
        badge.SetActive(waits && !notifications.Node.ActiveSelf);

        var (driven, goal) = (Game.instance.playerRank.numWeeklyRaces, Math.Max(1, Game.instance.titleDataManager.balanceDataTable.numWeeklyRaces));
        // The goal is at least 1, so this can't divide by zero. With 7 races driven of 5, the bar
        // stops at 1 and the label counts 5.
        races.Value = Math.Min(1, driven / (float)goal);
        StringVariableParser.intValue2 = goal;
        racesCompleted.Say(Texts.WeeklyRaceCount, Math.Min(driven, goal));
    }

    private static void OpenShop() => UIManager.instance.ChangeScreen(UIScreenType.StoreScreen);
    private static StoreItem? First(Sections section) => StoreShelves.Available(section).FirstOrDefault();

    protected override void OnFrame()
    {
        // An inactive game returns before the timer is advanced, so its time doesn't count towards
        // the next refresh.
        if (!Game.IsActive() || (mTimer += Clock.RealDelta) < EverySecond) return;
        mTimer = 0;
        Refresh();
    }
}

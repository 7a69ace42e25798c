using SkiaSharp;

/// <summary>
/// Home's one door to the shop. Whatever waits behind it takes turns on the door, the weightiest first: a member's pay, the free
/// reward, the pack for beginners, today's offer.
/// </summary>
public class UIHomeScreenStore : UIElement
{
    private const float refreshRateSec = 1;

    public Button button;
    public Badge badge;
    public NotificationsWidget notifications;
    public ShopDoorSign vipReward, noFreeMoney;
    public UIHomeScreenCashButton freeMoney;
    public UIHomeScreenStarterPackWidget starterPack;
    public UIHomeScreenDynamicBanner banner;

    private ShopDoorSign mShown;
    private float mTimer;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(236, 48);
        ui.Press(out button, door =>
        {
            door.Add(out vipReward).Fill();
            door.Add(out freeMoney).Fill();
            door.Add(out starterPack).Fill();
            door.Add(out banner).Fill();
            door.Add(out noFreeMoney).Fill();
        }, ButtonKind.Normal).Fill();
        mShown = noFreeMoney;
        ui.Badge(out badge).Right(-8, -8, 24, 24);
        ui.Add(out notifications).Right(-8, -8, 24, 24);
        button.Clicked.Wire(() => mShown.Open());
    }

    /// <summary>Whenever home is entered.</summary>
    public void Setup()
    {
        vipReward.Say("crown", Theme.Gold, Localisation.Localise(Texts.TodaysPayWaits), () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip));
        noFreeMoney.Say("store", Theme.Bone, Localisation.Localise(Texts.LiveriesAndMore), () => UIManager.instance.ChangeScreen(UIScreenType.StoreScreen));
        banner.Setup();
        UpdateState();
    }

    private void UpdateState()
    {
        mShown = Game.instance.vipManager.HasVIPToCollect() ? vipReward : freeMoney.UpdateState() ? freeMoney : starterPack.UpdateState() ? starterPack
            : banner.UpdateState() ? banner : noFreeMoney;
        foreach (var sign in new[] { vipReward, freeMoney, starterPack, banner, noFreeMoney }) sign.SetActive(sign == mShown);
        notifications.Refresh();
        badge.Waiting = mShown == vipReward;
        badge.Count = badge.Waiting ? 0 : Game.instance.storeManager.dailyDeals.GetNewDealsCount();
        badge.SetActive((badge.Waiting || badge.Count > 0) && !notifications.Node.ActiveSelf);
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive() || (mTimer += Clock.RealDelta) < refreshRateSec) return;
        mTimer = 0;
        UpdateState();
    }
}

/// <summary>Something that the door to the shop can say, and where it leads then.</summary>
public class ShopDoorSign : UIElement
{
    public Icon sign;
    public Label label;

    /// <summary>The car that is spoken of stands beside the words.</summary>
    public CarPicture car;

    private Action mOpen = static () => { };

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out sign, "store", 22);
        row.Column(words =>
        {
            words.Name(Texts.Store);
            words.Small(out label).Shrinks(12);
        }, -3).Grow();
        row.Put("Car", out car).Size(64, 24).Hidden();
    }, 12).Pad(16, 0, 12, 0).Fill();

    public void Say(string icon, SKColor colour, string text, Action open)
    {
        (sign.Name, sign.Color, label.Text, mOpen) = (icon, colour, text, open);
    }

    public void Open() => mOpen();
}

/*
 * Builds the shop's entries on the home screen: one large button that reacts to what can be
 * collected, and a column of small buttons for current offers. HomeScreenShopOffers.OnUpdate adds
 * up real time and, about once a second, calls UpdateState, which lets each offer check itself and
 * hides it if it returns false. HomeScreenShopButton is the base for such an offer: a subclass
 * hands icon, colour, name and action to ShowOffer, and a click runs the action handed over last.
 */
using SkiaSharp;

/// <summary>
/// The button to the shop. It says if the player can collect his membership's daily payment or a free reward.
/// </summary>
public class UIHomeScreenStore : UIElement
{
    public Button button;
    public Icon shopIcon;
    public Label label;
    public NotificationBadge badge;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(192, 48);
        ui.ClickableBox(out button, content => content.Row(row =>
        {
            row.Icon(out shopIcon, "store", 22);
            row.Column(texts =>
            {
                texts.Name(Texts.Store);
                texts.Small(out label).ShrinkToFit(11);
            }, -3).Grow();
        }, 12).Pad(16, 0, 12, 0).Fill(), ButtonKind.Normal).Fill();
        ui.Badge(out badge).Right(-8, -8, 24, 24);
        button.Clicked.AddPermanent(OnButton);
    }

    private static bool CanCollectDailyPayment => Game.instance.vipManager.HasVIPToCollect();

    public void Setup()
    {
        (shopIcon.Name, shopIcon.Color) = CanCollectDailyPayment ? ("crown", Theme.Gold) : ("store", Theme.Bone);
        // The daily payment comes before a free reward, and that before the general text. OnButton
        // tests the same conditions in the same order, so change both together, or a click opens
        // something other than the label promises.
        if (CanCollectDailyPayment)
            label.SetLocalisedText(Texts.TodaysPayWaits);
        else if (UIHomeScreenCashButton.HasFreeReward)
            label.Text = UIHomeScreenCashButton.GetRewardText();
        else
            label.SetLocalisedText(Texts.LiveriesAndMore);
        badge.Waiting = CanCollectDailyPayment;
        badge.Count = CanCollectDailyPayment ? 0 : Game.instance.storeManager.dailyDeals.GetNewDealsCount();
    }

    private static void OnButton()
    {
        if (CanCollectDailyPayment)
            StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
        else if (UIHomeScreenCashButton.HasFreeReward)
            StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.FreeMoney);
        else
            UIManager.instance.ChangeScreen(UIScreenType.StoreScreen);
    }
}

/// <summary>
/// Small buttons on the home screen for what the shop offers today, such as free money and the starter pack.
/// </summary>
public class HomeScreenShopOffers : UIElement
{
    private const float refreshRateSec = 1;

    public UIHomeScreenCashButton cash;
    public UIHomeScreenStarterPackWidget starterPack;
    public NotificationsWidget notifications;
    private float mTimer;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<VerticalGroup>().Spacing = 8;
        ui.Add(out cash);
        ui.Add(out starterPack);
        // The notifications are built on the cash button's node, not in the column, so they sit on
        // its corner and take no row of their own.
        new UIBuilder(cash.Node).Add(out notifications).Right(-10, -10, 20, 20).IgnoreLayout();
    }

    public void UpdateState()
    {
        // Restarting the timer here also covers direct calls, so the next automatic check comes a
        // full second after the latest one.
        mTimer = 0;
        cash.SetActive(cash.UpdateState());
        notifications.Refresh();
        starterPack.SetActive(starterPack.UpdateState());
    }

    /// <returns>True once a second, when all offers have been checked again.</returns>
    public bool OnUpdate()
    {
        // The time is added even on frames that return false. At 0.016 seconds a frame, the 63rd
        // frame reaches the limit.
        if ((mTimer += Clock.RealDelta) < refreshRateSec) return false;
        UpdateState();
        return true;
    }
}

/// <summary>One of the shop's small buttons: an icon and a name.</summary>
public class HomeScreenShopButton : UIElement
{
    public Button button;
    public Icon shopIcon;
    public Label label;

    /// <summary>
    /// Starts as an empty action, so a click before the first ShowOffer does nothing.
    /// </summary>
    private Action mOnOpen = static () => { };

    protected override void Layout(UIBuilder ui)
    {
        button = ui.Node.Add<Button>();
        ui.Node.Add<ButtonGraphic>().Kind = ButtonKind.Normal;
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 10;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        new PlacedElement(ui.Node).Pad(12, 0, 14, 0).Height(32);
        ui.Icon(out shopIcon, "store", 18);
        ui.Small(out label, "", TextColour.Bone);
        // Registered once. The lambda reads mOnOpen at the time of the click, so ShowOffer can
        // swap the action without adding another handler.
        button.Clicked.AddPermanent(() => mOnOpen());
    }

    protected void ShowOffer(string icon, SKColor colour, string name, Action open)
    {
        shopIcon.Name = icon;
        shopIcon.Color = colour;
        mOnOpen = open;
        label.SetLocalisedText(name);
    }
}

using Career;

/// <summary>A livery in a shop: its car, its name, and its price or, if the player can't buy it, the reason.</summary>
public class LiveryStoreWidget : UIElement
{
    public enum State { Available, VehicleNotOwned, Purchased, Refreshing }

    public Toggle toggle;
    public CarViewImage carRender;
    public Label titleText, carNameText, price;
    public Icon availabilityIcon;
    public UIPurchaseButton purchaseButton;
    public Button useButton;

    private Action<LiveryStoreWidget>? mOnSelect;
    private Action? mOnBought;
    private Node mCard = null!;
    private PanelGradientBackground mGradientBackground = null!;

    public LiveryPropertiesEntry livery { get; private set; } = new();
    public State state { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(156, 132);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Picture, choiceBox => choiceBox.Box(card =>
        {
            card.Put("Sky", out mGradientBackground).Fill(2, 2, 2, 0).Hidden();
            mGradientBackground.Kind = PanelGradientKind.Dusk;
            mGradientBackground.Head = true;
            mGradientBackground.SunY = .6f;
            mGradientBackground.FadeHeight = 110;
            card.Add(out carRender).Fill(8, 26, 8, 50);
            card.Row(cost =>
            {
                cost.Icon(out availabilityIcon, "lock", 14, TextColour.Soft);
                cost.Text(out price, "", TextStyles.NameSmall);
            }, 6).At(12, 10, 136, 18);
            card.Name(out titleText).AlongBottom(22, 26, 12, 8);
            card.Small(out carNameText).AlongBottom(18, 9, 12, 8);
        }).Fill().GetNode(out mCard)).Fill();
        ui.Add(out purchaseButton).AlongBottom(44, 10, 10, 10).Hidden();
        ui.Button(out useButton, Texts.Use, "check").AlongBottom(44, 10, 10, 10).Hidden();
        useButton.Clicked.AddPermanent(() => LiveryScreen.OpenWithLivery(livery));
        toggle.Changed.AddPermanent(on =>
        {
            if (on) mOnSelect?.Invoke(this);
        });
    }

    /// <summary>Offers the livery for money or, if it has no price in money, for tokens.</summary>
    public void Setup(LiveryPropertiesEntry inLivery, bool isSelected, Action<LiveryStoreWidget> inSelect)
    {
        mOnSelect = inSelect;
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        Fill(inLivery, isSelected);
    }

    /// <summary>
    /// Offers the livery for tournament tokens. In the tournament's shop, each livery has a button of its own.
    /// </summary>
    /// <param name="onBought">
    /// Runs after the purchase, so that the page can update the other
    /// offers: the player may have too few tokens for them now.
    /// </param>
    public void SetupForTournamentShop(LiveryPropertiesEntry inLivery, Action onBought)
    {
        mOnBought = onBought;
        toggle.Interactable = false;
        mGradientBackground.SetActive(true);
        Fill(inLivery, false);
        purchaseButton.Setup(new Transaction
        {
            title = Texts.BuyLivery, itemName = inLivery.NameCVNID, tournamentTokens = inLivery.TournamentTokens
        }, () => Buy(inLivery, CurrencyType.TournamentTokens, () =>
        {
            if (livery == inLivery) SetState(State.Purchased);
            RefreshInteractiveState();
            onBought();
        }), false);
        purchaseButton.title.SetActive(false);
        RefreshInteractiveState();
    }

    private void Fill(LiveryPropertiesEntry inLivery, bool isSelected)
    {
        livery = inLivery;
        carRender.Setup(inLivery);
        titleText.SetLocalisedText(inLivery.NameCVNID);
        carNameText.SetLocalisedText(CarRenderManager.instance.GetVehicle(inLivery.VehicleID)?.nameCVNID ?? "");
        toggle.SetWithoutEvent(isSelected);
        toggle.VisualState.FinishTransitions();
        SetState(!InventoryManager.IsVehicleOwned(inLivery.VehicleID) ? State.VehicleNotOwned
            : InventoryManager.IsLiveryOwned(inLivery.ID) ? State.Purchased
            : State.Available);
    }

    public void SetState(State inState)
    {
        state = inState;
        availabilityIcon.SetActive(inState != State.Available);
        (availabilityIcon.Name, availabilityIcon.Color) = inState switch
        {
            State.Purchased => ("check", Theme.Good),
            State.Refreshing => ("clock", Theme.SoftTextColour),
            _ => ("lock", Theme.SoftTextColour)
        };
        price.Color = inState == State.Available ? Theme.Bone : Theme.SoftTextColour;
        if (inState == State.Purchased)
            price.SetLocalisedText(Texts.OwnedAlready);
        else if (inState == State.Refreshing)
            price.SetLocalisedText(Texts.ShelvesBeingFilled);
        else if (mOnBought != null)
            price.SetLocalisedText(inState == State.VehicleNotOwned ? Texts.YouNeedTheCar : "");
        else
            price.Text = GetPriceText(livery);
    }

    /// <summary>The price of a livery: in money or, if it has no price in money, in tokens.</summary>
    public static string GetPriceText(LiveryPropertiesEntry livery) =>
        livery.CostMoney > 0 ? GameUtility.Cash(livery.CostMoney) : $"{UIConstants.TOKEN_ICON} {livery.PaddockTokens}";

    /// <summary>
    /// Shows a notice instead of the offer, because the offer has ended and the next one hasn't arrived yet.
    /// </summary>
    public void SetRefreshingState()
    {
        SetState(State.Refreshing);
        GameUtility.SetActive([purchaseButton.Node, useButton.Node], false);
        new PlacedElement(mCard).Fill();
    }

    public void RefreshInteractiveState()
    {
        if (state == State.Refreshing) return;
        purchaseButton.SetActive(state != State.Purchased);
        useButton.SetActive(state == State.Purchased);
        new PlacedElement(mCard).Fill(bottom: 56);
        purchaseButton.SetInteractable(state == State.Available && !Game.instance.raceQueueManager.isInQueue
            && Game.instance.financeManager.tournamentTokens >= livery.TournamentTokens);
    }

    public static Transaction CreateTransaction(LiveryPropertiesEntry livery) =>
        new()
        {
            title = Texts.BuyLivery, itemName = livery.NameCVNID, money = livery.CostMoney,
            tokens = livery.CostMoney > 0 ? 0 : livery.PaddockTokens
        };

    /// <summary>
    /// Creates the offer for a single livery of the day. After
    /// the purchase, the page with all liveries of the day opens.
    /// </summary>
    public static StoreOffer CreateOffer(LiveryPropertiesEntry livery) => new()
    {
        Title = Localisation.Localise(livery.NameCVNID),
        Text = Localisation.Localise(CarRenderManager.instance.GetVehicle(livery.VehicleID)?.nameCVNID ?? ""),
        Car = livery,
        EndTime = TitleDataManager.GetNextDailyTickTime(),
        Price = CreateTransaction(livery),
        OnPreview = () => LiveryStoreScreen.OpenWithLivery(livery),
        OnPress = () => Buy(livery, CurrencyType.Money, () => LiveryStoreScreen.OpenWithLivery(livery)),
    };

    /// <summary>
    /// Buys exactly this livery, although the shop may show another one by the time that the
    /// player has confirmed the price. Calls <paramref name="onBought"/> after the purchase.
    /// </summary>
    public static void Buy(LiveryPropertiesEntry livery, CurrencyType currency, Action onBought)
    {
        var purchaseRequest = new RequestPurchaseLivery { liveryID = livery.ID };
        BackendClient.Send(server => currency == CurrencyType.TournamentTokens
            ? server.Liveries_PurchaseTournamentLivery(purchaseRequest)
            : server.Liveries_PurchaseLivery(purchaseRequest), result =>
        {
            Payout.Apply(new GlobalPlayerResult
                { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = result.LiveryId });
            Payout.Apply(result);
            Game.instance.storeManager.RefreshStoreScreen();
            onBought();
        }, blocksInput: true);
    }
}

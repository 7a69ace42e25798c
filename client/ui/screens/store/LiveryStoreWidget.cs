using Career;

/// <summary>A livery for sale: its car, its name, and its price or why it has none.</summary>
public class LiveryStoreWidget : UIElement
{
    public enum State { Available, VehicleNotOwned, Purchased, Refreshing }

    public const string Liveries_PurchaseLivery = "Liveries_PurchaseLivery_2024.1.0",
        Liveries_PurchaseTournamentLivery = "Liveries_PurchaseTournamentLivery_2024.1.0";

    public Toggle toggle;
    public CarViewImage carRender;
    public Label titleText, carText, price;
    public Icon sign;

    private Action<LiveryStoreWidget>? mOnSelect;
    private CurrencyType mCurrency;

    public LiveryPropertiesEntry livery { get; private set; } = new();
    public State state { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(156, 132);
        ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
        {
            card.Add(out carRender).Fill(8, 26, 8, 50);
            card.Row(cost =>
            {
                cost.Icon(out sign, "lock", 14, Ink.Soft);
                cost.Text(out price, "", Cut.NameS);
            }, 6).At(12, 10, 136, 18);
            card.Name(out titleText).AlongFoot(22, 26, 12, 8);
            card.Small(out carText).AlongFoot(18, 9, 12, 8);
        }).Fill();
        toggle.Changed.Wire(on =>
        {
            if (on) mOnSelect?.Invoke(this);
        });
    }

    /// <summary>For its first price: money before tokens.</summary>
    public void Setup(LiveryPropertiesEntry inLivery, bool chosen, Action<LiveryStoreWidget> inSelect) =>
        Setup(inLivery, chosen, inSelect, inLivery.CostMoney > 0 ? CurrencyType.Money : CurrencyType.Tokens);

    /// <param name="currency">The shop of the tournament takes its own tokens.</param>
    public void Setup(LiveryPropertiesEntry inLivery, bool chosen, Action<LiveryStoreWidget>? inSelect, CurrencyType currency)
    {
        (livery, mOnSelect, mCurrency) = (inLivery, inSelect, currency);
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        carRender.Setup(inLivery);
        titleText.Say(inLivery.NameCVNID);
        carText.Say(CarRenderManager.instance.GetVehicle(inLivery.VehicleID)?.nameCVNID ?? "");
        toggle.SetQuietly(chosen);
        toggle.Look.Finish();
        SetState(!InventoryManager.IsVehicleOwned(inLivery.VehicleID) ? State.VehicleNotOwned : InventoryManager.IsLiveryOwned(inLivery.ID) ? State.Purchased : State.Available);
    }

    public void SetState(State inState)
    {
        state = inState;
        sign.SetActive(inState != State.Available);
        (sign.Name, sign.Color) = inState switch { State.Purchased => ("check", Theme.Good), State.Refreshing => ("clock", Theme.Bone2), _ => ("lock", Theme.Bone2) };
        price.Color = inState == State.Available ? Theme.Bone : Theme.Bone2;
        if (inState == State.Purchased) price.Say(Texts.OwnedAlready);
        else if (inState == State.Refreshing) price.Say(Texts.NewOnesIn);
        else price.Text = mCurrency switch
        {
            CurrencyType.Money => ChampionshipLooks.Money(livery.CostMoney),
            CurrencyType.TournamentTokens => $"{UIConstants.TOURNAMENT_TOKEN_ICON} {livery.TournamentTokens}",
            _ => $"{UIConstants.TOKEN_ICON} {livery.PaddockTokens}",
        };
    }

    /// <summary>Buys it once the player can pay; it is shown as his when the backend has said so.</summary>
    public void Buy(Action<LiveryStoreWidget> bought)
    {
        var function = mCurrency == CurrencyType.TournamentTokens ? Liveries_PurchaseTournamentLivery : Liveries_PurchaseLivery;
        BackendCalls.Send<LiveryPurchaseResult>(function, new RequestPurchaseLivery { liveryID = livery.ID }, result =>
        {
            var payout = Payout.Take(new GlobalPlayerResult { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = result.LiveryId });
            Payout.Take(result);
            Game.instance.storeManager.Announce();
            SetState(State.Purchased);
            UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()?.Show(payout, livery.NameCVNID);
            bought(this);
        }, waits: true);
    }
}

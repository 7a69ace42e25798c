using Career;

/// <summary>A pack of one currency for another.</summary>
public class StoreScreenCurrencyItem : UIElement
{
    public PrizePicture picture;
    public Label value, title;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(160, 208);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Picture", out picture).Along(96);
        ui.Text(out value, "", Cut.NameM, align: Align.Centre).Along(22, 104, 8, 8);
        ui.Text(out title, "", Cut.Small, Ink.Soft, Align.Centre).Along(18, 128, 8, 8);
        ui.Add(out purchaseButton).AlongFoot(44, 8, 8, 8);
        purchaseButton.showFinanceDialogBox = false;
    }

    public void Setup(StoreItem item, int size, Action buy)
    {
        var money = item.bundle?.MN is > 0;
        (picture.Icon, picture.Colour, picture.Amount) = (money ? "cash" : "token", CurrencyColours.Of(money ? CurrencyType.Money : CurrencyType.Tokens), size + 1);
        value.Text = money ? $"{UIConstants.CASH_ICON} {(item.bundle!.MN ?? 0) * 1000L:N0}" : $"{UIConstants.TOKEN_ICON} {item.bundle?.PT}";
        title.Say(item.CVN_ID);
        purchaseButton.Setup(item, buy);
        purchaseButton.title.SetActive(false);
    }
}

/// <summary>
/// How much there is of a currency, or is missing, and packs of it to buy. Whoever came here because something was too dear
/// goes on with that as soon as there is enough.
/// </summary>
public abstract class CurrencyDialog : UIDialogBox
{
    private const int Packs = 3;

    public Label title, balanceLabel, requiredMoneyLabel;
    public Node bankBalance, requiredMoney;
    protected StoreScreenCurrencyItem[] Offers = [];
    private Action? mThen;
    private int mWanted;

    protected abstract CurrencyType Currency { get; }
    protected abstract GameEnums.StoreSections Section { get; }
    protected int Missing => Math.Max(0, mWanted - Game.instance.financeManager.Get(Currency));

    protected void Layout(Ui ui, string sign, Ink ink) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        sortOrder = 40;
        dialog.Content.Row(head =>
        {
            head.Icon(sign, 40, ink);
            head.Title(out title).Grow();
        }, 16).Tall(44);
        dialog.Body(out balanceLabel).As(out bankBalance);
        dialog.Body(out requiredMoneyLabel).As(out requiredMoney);
        dialog.Content.Row(row => Offers = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <param name="missing">What is lacking for the wish; none when the player only looks.</param>
    /// <param name="then">The wish.</param>
    protected void Open(int missing, Action? then)
    {
        (mWanted, mThen) = (missing > 0 ? Game.instance.financeManager.Get(Currency) + missing : 0, then);
        var dialogs = UIManager.instance.dialogBoxManager;
        Open();
        Fill();
        if (Game.instance.raceQueueManager.isInQueue) dialogs.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill()
    {
        bankBalance.SetActive(Missing == 0);
        requiredMoney.SetActive(Missing > 0);
        Say(Missing > 0);
        var offers = Game.instance.storeManager.GetPacks(Section).Take(Offers.Length).ToList();
        for (var i = 0; i < Offers.Length; i++)
        {
            Offers[i].SetActive(i < offers.Count);
            if (i >= offers.Count) continue;
            var offer = offers[i];
            Offers[i].Setup(offer, i, () => Buy(offer));
        }
    }

    protected abstract void Say(bool missing);

    private void Buy(StoreItem offer)
    {
        var waiting = UIManager.instance.dialogBoxManager.GetDialog<TalkingToPlayfabDialogBox>();
        waiting?.Show();
        Game.instance.storeManager.PurchaseItem(offer, () =>
        {
            waiting?.Hide();
            AudioManager.instance.rewardingJingle.Play();
            if (mThen is not { } wish || Missing > 0)
            {
                Fill();
                return;
            }
            Hide();
            wish();
        }, () => waiting?.Hide());
    }

    public override void OnBackButton() => Hide();

    public override void Hide()
    {
        mThen = null;
        base.Hide();
    }
}

public class MoneyDialogBox : CurrencyDialog
{
    public enum Mode { Overview, InsufficientFunds }

    protected override CurrencyType Currency => CurrencyType.Money;
    protected override GameEnums.StoreSections Section => GameEnums.StoreSections.Money;

    public StoreScreenCurrencyItem[] money;

    protected override void Layout(Ui ui)
    {
        Layout(ui, "cash", Ink.Good);
        money = Offers;
    }

    public void Show(Mode mode, int requiredMoney, Action? then = null) => Open(mode == Mode.InsufficientFunds ? requiredMoney : 0, then);

    protected override void Say(bool missing)
    {
        title.Say(missing ? Texts.MoneyShortTitle : Texts.Money);
        balanceLabel.Say(Texts.MoneyInfo, 0, ChampionshipLooks.Money(Game.instance.financeManager.money));
        requiredMoneyLabel.Say(Texts.MoneyMissing, 0, ChampionshipLooks.Money(Missing));
    }
}

/// <summary>The same for tokens.</summary>
public class TokensDialogBox : CurrencyDialog
{
    protected override CurrencyType Currency => CurrencyType.Tokens;
    protected override GameEnums.StoreSections Section => GameEnums.StoreSections.Tokens;

    public StoreScreenCurrencyItem[] tokens;

    protected override void Layout(Ui ui)
    {
        Layout(ui, "token", Ink.Amber);
        tokens = Offers;
    }

    public void Show(int requiredTokens = 0, Action? then = null) => Open(requiredTokens, then);

    protected override void Say(bool missing)
    {
        title.Say(missing ? Texts.TokensShortTitle : Texts.Tokens);
        balanceLabel.Say(Texts.TokensInfo, 0, $"{UIConstants.TOKEN_ICON} {Game.instance.financeManager.tokens:N0}");
        requiredMoneyLabel.Say(Texts.TokensMissing, 0, $"{UIConstants.TOKEN_ICON} {Missing:N0}");
    }
}

/// <summary>Missing materials can be had for tokens.</summary>
public class DevItemsShortfallDialogBox : UIDialogBox
{
    public Label descriptionText, tokens;
    public Node[] devItemObjects;
    public Label[] devItems;
    public UIMainPurchaseButton purchaseButton;
    private Action? mAction;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("cog", Ink.Bad);
        dialog.Title(Texts.NotEnoughTitle);
        dialog.Content.Row(row =>
        {
            (devItems, devItemObjects) = (new Label[TransactionColumns.Kinds], new Node[TransactionColumns.Kinds]);
            for (var i = 0; i < devItems.Length; i++) row.Heading(out devItems[i]).As(out devItemObjects[i]);
            row.Space();
            row.Heading(out tokens);
        }, Theme.Space).Pad(16, 0, 16, 0).Tall(56).On(Surface.Well);
        dialog.Body(out descriptionText);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Content.Add(out purchaseButton);
    });

    /// <param name="cost">The whole price; what is there of the materials is taken, the rest is bought.</param>
    public void Show(int[] needed, Transaction cost, Action? action)
    {
        Open();
        mAction = action;
        var (held, price, next) = ((int[])needed.Clone(), 0f, 0);
        for (var kind = 0; kind < needed.Length; kind++)
        {
            var lacking = needed[kind] - Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind);
            if (lacking <= 0) continue;
            held[kind] -= lacking;
            price += Game.instance.titleDataManager.GetDevelopmentItemTokenCost(kind) * lacking;
            devItems[next++].Text = $"{DevelopmentItem.DevIcon[kind]} {lacking}";
        }
        for (var i = 0; i < devItemObjects.Length; i++) devItemObjects[i].SetActive(i < next);
        var toPay = (int)MathF.Round(price, MidpointRounding.ToEven);
        tokens.Text = $"{UIConstants.TOKEN_ICON} {toPay}";
        descriptionText.Say(Texts.BuyMissingMaterials, toPay);
        var whole = new Transaction(cost, false) { developmentItems = held };
        whole.tokens += toPay;
        purchaseButton.showDevItemsOutOf = false;
        purchaseButton.Setup(whole, OnPurchase, true);
    }

    private void OnPurchase()
    {
        var action = mAction;
        Hide();
        action?.Invoke();
    }

    protected override void OnDeactivate() => mAction = null;
    public override void OnBackButton() => Hide();
}

/// <summary>All nine materials with what the player has of each.</summary>
public class PartMaterialsDialogBox : UIDialogBox
{
    public UIDevItem[] devItems;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.Materials);
        dialog.Content.Grid(grid => devItems = grid.Many<UIDevItem>(TransactionColumns.Kinds), 160, 72, 3, 12, true).Tall(240);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show()
    {
        Open();
        for (var kind = 0; kind < devItems.Length; kind++) devItems[kind].SetupUsingInventory(kind);
    }

    public override void OnBackButton() => Hide();
}

/// <summary>Nothing is sold to somebody who waits for a race.</summary>
public class PurchasesDisabledDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 45;
        dialog.Sign("lock", Ink.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show() => Open();
    public override void OnBackButton() => Hide();
}

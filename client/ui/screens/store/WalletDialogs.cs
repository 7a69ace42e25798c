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
public abstract class CurrencyDialog(CurrencyType currency, string sign, Ink ink, string name, string shortName, string info, string lacking) : UIDialogBox
{
    private const int Packs = 3;

    public Label title, balanceLabel, requiredMoneyLabel;
    public Node bankBalance, requiredMoney;
    public StoreScreenCurrencyItem[] offers;
    private Action? mThen;
    private int mWanted;

    private int Balance => Game.instance.financeManager.Get(currency);
    private int Missing => Math.Max(0, mWanted - Balance);
    private string Write(int amount) => currency == CurrencyType.Money ? ChampionshipLooks.Money(amount) : $"{UIConstants.TOKEN_ICON} {amount:N0}";

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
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
        dialog.Content.Row(row => offers = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <param name="missing">What is lacking for the wish; none when the player only looks.</param>
    /// <param name="then">The wish.</param>
    protected void Open(int missing, Action? then)
    {
        (mWanted, mThen) = (missing > 0 ? Balance + missing : 0, then);
        var dialogs = UIManager.instance.dialogBoxManager;
        Open();
        Fill();
        if (Game.instance.raceQueueManager.isInQueue) dialogs.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill()
    {
        bankBalance.SetActive(Missing == 0);
        requiredMoney.SetActive(Missing > 0);
        title.Say(Missing > 0 ? shortName : name);
        balanceLabel.Say(info, 0, Write(Balance));
        requiredMoneyLabel.Say(lacking, 0, Write(Missing));
        var packs = Game.instance.storeManager.GetPacks(currency == CurrencyType.Money ? GameEnums.StoreSections.Money : GameEnums.StoreSections.Tokens)
            .Take(offers.Length).ToList();
        for (var i = 0; i < offers.Length; i++)
        {
            offers[i].SetActive(i < packs.Count);
            if (i >= packs.Count) continue;
            var pack = packs[i];
            offers[i].Setup(pack, i, () => Buy(pack));
        }
    }

    private void Buy(StoreItem offer)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        Game.instance.storeManager.PurchaseItem(offer, _ =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            AudioManager.instance.rewardingJingle.Play();
            if (mThen is not { } wish || Missing > 0)
            {
                Fill();
                return;
            }
            Hide();
            wish();
        }, TalkingToPlayfabDialogBox.HideModal);
    }

    public override void OnBackButton() => Hide();

    public override void Hide()
    {
        mThen = null;
        base.Hide();
    }
}

public class MoneyDialogBox() : CurrencyDialog(CurrencyType.Money, "cash", Ink.Good, Texts.Money, Texts.MoneyShortTitle, Texts.MoneyInfo, Texts.MoneyMissing)
{
    public enum Mode { Overview, InsufficientFunds }

    public void Show(Mode mode, int requiredMoney, Action? then = null) => Open(mode == Mode.InsufficientFunds ? requiredMoney : 0, then);
}

public class TokensDialogBox() : CurrencyDialog(CurrencyType.Tokens, "token", Ink.Amber, Texts.Tokens, Texts.TokensShortTitle, Texts.TokensInfo, Texts.TokensMissing)
{
    public void Show(int requiredTokens = 0, Action? then = null) => Open(requiredTokens, then);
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
        var whole = new Transaction(cost, false) { developmentItems = held, title = Texts.Buy };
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

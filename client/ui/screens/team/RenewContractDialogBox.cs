/// <summary>Whose contract has run out, and what it costs to go on with him.</summary>
public class RenewContractDialogBox : UIDialogBox
{
    private const float SecondsAfterLast = 2;

    public UIRenewDriverEntry[] driverEntries;
    public Label numberOfDriversAvailableToRace, driverContractDescriptionText;
    private Action? mOnConfirm;
    private float mCloseTime;
    private int mIgnoreBackButton;

    protected override void Layout(Ui ui) => ui.WideDialog(640, 0, dialog =>
    {
        dialog.Sign("contract", Ink.Bad);
        dialog.Title(Texts.ContractsOver);
        dialog.Body(out driverContractDescriptionText);
        dialog.Rows(rows => driverEntries = rows.Many<UIRenewDriverEntry>(2));
        dialog.Content.Name(out numberOfDriversAvailableToRace, "", Ink.Soft);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Close).Button()]);
    });

    /// <returns>Whether there is anything to renew.</returns>
    public bool Show(Action? on_confirm)
    {
        (mOnConfirm, mIgnoreBackButton, mCloseTime) = (on_confirm, 0, SecondsAfterLast);
        var team = Game.instance.player.team;
        var any = team.driver1 is { contractRunOut: true } || team.driver2 is { contractRunOut: true };
        if (!any)
        {
            mOnConfirm = null;
            on_confirm?.Invoke();
            return false;
        }
        Open();
        for (var car = 0; car < driverEntries.Length; car++)
        {
            var driver = team.GetCar(car).driver;
            driverEntries[car].SetActive(driver is { contractRunOut: true });
            if (driver is { contractRunOut: true }) driverEntries[car].Setup(driver, this);
        }
        driverContractDescriptionText.Say(Texts.NewContractLength, Game.instance.titleDataManager.balanceDataTable.GetDefaultDriverContractLength());
        var ready = Game.instance.inventoryManager.GetNumberOfDriversWithRacesLeft();
        numberOfDriversAvailableToRace.Say(ready switch { 0 => Texts.NoDriverReady, 1 => Texts.OneDriverReady, _ => Texts.DriversReady }, ready);
        return true;
    }

    public void IncrementIgnoreBackButton() => mIgnoreBackButton++;
    public void DecrementIgnoreBackButton() => mIgnoreBackButton--;

    /// <summary>While one contract is being paid, the money for it is no longer there for the other.</summary>
    public void UpdateInteractibility(int remaining) => Array.ForEach(driverEntries, entry => entry.UpdateButtonInteractabilityForMoney(remaining));

    protected override void OnFrame()
    {
        base.OnFrame();
        if (!Array.TrueForAll(driverEntries, entry => !entry.Node.ActiveSelf || entry.IsRenewed) || (mCloseTime -= Clock.Delta) > 0) return;
        var done = mOnConfirm;
        Hide();
        done?.Invoke();
    }

    public override void OnBackButton()
    {
        if (mIgnoreBackButton < 1) Hide();
    }

    public override void Hide()
    {
        base.Hide();
        mOnConfirm = null;
    }
}

/// <summary>One driver without a contract.</summary>
public class UIRenewDriverEntry : UIElement
{
    public UIDriver driver;
    public Node contractRenewdContainer;
    public UIPurchaseButton renewButton;
    public Button swapButton;
    private bool mIsPaying;
    private RenewContractDialogBox? mDialog;
    private DriverInventoryItem? mDriver;

    public bool IsRenewed => contractRenewdContainer.ActiveSelf;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 84;
        driver = ui.Node.Add<UIDriver>();
        ui.Row(row =>
        {
            row.Put("Head", out driver.head).Size(72, 66);
            row.Name(out driver.fullName).Grow().Shrinks(14);
            driver.fullName.Plain = true;
            row.Name(Texts.Renewed, Ink.Good).As(out contractRenewdContainer);
            row.IconButton(out swapButton, "swap");
            row.Add(out renewButton).Size(296, 48);
        }, 12).Fill();
    }

    protected override void OnCreate() => swapButton.Clicked.Wire(OnSwapButton);

    /// <summary>Somebody else can drive instead.</summary>
    private void OnSwapButton()
    {
        mDialog?.Hide();
        UIManager.instance.ChangeScreen(UIScreenType.CarScreen);
    }

    public void UpdateButtonInteractabilityForMoney(int money)
    {
        if (mDriver is { } card && Node.ActiveSelf) renewButton.SetInteractable(!mIsPaying && money >= card.contractSignCost);
    }

    public void Setup(DriverInventoryItem card, RenewContractDialogBox dialog)
    {
        (mDriver, mDialog) = (card, dialog);
        driver.Setup(card);
        contractRenewdContainer.SetActive(false);
        mIsPaying = false;
        GameUtility.SetActive([renewButton, swapButton], true);
        renewButton.SetInteractable(true);
        renewButton.showFinanceDialogBox = false;
        renewButton.Setup(card.renewal, ShowConfirmContract, true);
    }

    private void ShowConfirmContract()
    {
        if (mDriver is { } card) UIManager.instance.dialogBoxManager.GetDialog<ConfirmContractPopup>()?.Show(card, OnCanAffordRenew);
    }

    private void OnCanAffordRenew()
    {
        if (mDriver is not { } card) return;
        mIsPaying = true;
        mDialog?.IncrementIgnoreBackButton();
        mDialog?.UpdateInteractibility(Game.instance.financeManager.money - card.contractSignCost);
        DriverContracts.RenewDriverContract(card, () => OnAnswer(true), () => OnAnswer(false));
    }

    private void OnAnswer(bool renewed)
    {
        mDialog?.DecrementIgnoreBackButton();
        mIsPaying = false;
        contractRenewdContainer.SetActive(renewed);
        GameUtility.SetActive([renewButton, swapButton], !renewed);

        // Whoever is short of money now is led to it by the press.
        mDialog?.UpdateInteractibility(int.MaxValue);
    }
}

/// <summary>Asks once more before a driver's new contract is paid.</summary>
public class ConfirmContractPopup : UIDialogBox
{
    public Label driverName;
    public UIMainPurchaseButton purchaseButton;
    private Action? mOnConfirmAction;

    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("contract");
        dialog.Title(out driverName);
        dialog.Content.Add(out purchaseButton).Tall(56);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Cancel).Button()]);
        purchaseButton.showFinanceDialogBox = false;
        driverName.Plain = true;
    });

    public void Show(DriverInventoryItem driver, Action on_confirm)
    {
        Open();
        mOnConfirmAction = on_confirm;
        driverName.Text = driver.name;
        purchaseButton.Setup(driver.renewal, OnPurchaseButton, true);
    }

    private void OnPurchaseButton()
    {
        var confirmed = mOnConfirmAction;
        Hide();
        confirmed?.Invoke();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }

    protected override void OnDeactivate() => mOnConfirmAction = null;
}

/// <summary>Tells which drivers have ended their careers, and pays back what was put into them.</summary>
public class DriverCompensationDialogBox : UIDialogBox
{
    /// <summary>Coins take no longer to the wallet.</summary>
    private const float MostSeconds = 8;

    public Label driverNames;
    public UICurrencyPopWidget popWidget;
    private float _closing;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("helmet");
        dialog.Title(Texts.DriversRetiredTitle);
        dialog.Body(Texts.DriversRetiredInfo);
        dialog.Content.Body(out driverNames, "", Ink.Bone);
        dialog.Content.Add(out popWidget).Tall(48);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Collect).Button());
    });

    /// <returns>Whether anybody has left.</returns>
    public bool Show()
    {
        var game = Game.instance;
        if (game.titleDataManager.removedDrivers is not { Count: > 0 } groups || RemovedDrivers.CompensationAmount == 0) return false;
        Open();
        _closing = 0;
        driverNames.Text = string.Join("\n", groups.Where(group => group.GroupId > game.userDataManager.removedDriversVersion)
            .SelectMany(group => group.DriverIds).Select(game.balanceDataManager.GetDriverBalanceData).OfType<Career.DriverBalanceData>().Select(driver => driver.FullName));
        popWidget.Setup(Career.CurrencyType.Tokens, RemovedDrivers.CompensationAmount);
        continueButtonInteractable = true;
        return true;
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        _closing = MostSeconds;
        RemovedDrivers.CollectCompensation(() => popWidget.PopParticles(OnParticlesFinished));
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (_closing > 0 && (_closing -= Clock.Delta) <= 0) OnParticlesFinished();
    }

    private void OnParticlesFinished()
    {
        _closing = 0;
        Hide();
        TeamNews.About(Career.SourceEnum.Source.DriverRemoved, null, () =>
        {
            if (UIManager.instance.currentScreen?.screenType == UIScreenType.HomeScreen) Game.instance.popupNotificationQueue.ShowNextNotification();
        });
    }
}

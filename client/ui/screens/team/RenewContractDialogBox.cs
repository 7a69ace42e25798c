/// <summary>Lists the drivers whose contracts have run out, and what it costs to renew them.</summary>
public class RenewContractDialogBox : UIDialogBox
{
    private const float SecondsUntilClose = 2;

    public UIRenewDriverEntry[] driverEntries;
    public Label numberOfDriversAvailableToRace, driverContractDescriptionText;
    /// <summary>
    /// Seconds left until the dialog closes by itself. They run down only while every visible entry
    /// is shown as renewed.
    /// </summary>
    private float mCloseTime;
    /// <summary>
    /// The number of renewals still waiting for a reply. It is a count and not a flag, because both
    /// drivers may be renewed at once: after the first of two replies it is 1, and the dialog still
    /// can't be closed with the back button.
    /// </summary>
    private int mIgnoreBackButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(640, 0, dialog =>
    {
        dialog.Sign("contract", TextColour.Bad);
        dialog.Title(Texts.ContractsOver);
        dialog.Body(out driverContractDescriptionText);
        dialog.RowsWithoutGaps(rows => driverEntries = rows.AddMany<UIRenewDriverEntry>(2));
        dialog.Content.Name(out numberOfDriversAvailableToRace, "", TextColour.Soft);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Close).GetFirstButton()]);
    });

    /// <returns>Whether there is anything to renew.</returns>
    public bool Show()
    {
        mIgnoreBackButton = 0;
        mCloseTime = SecondsUntilClose;
        var team = Game.instance.player.team;
        // The patterns also match a missing driver, so an empty seat counts as nothing to renew.
        if (team.driver1 is not { contractRunOut: true } && team.driver2 is not { contractRunOut: true }) return false;
        Open();
        backButtonInteractable = true;
        var contractLengths = new HashSet<int>();
        for (var car = 0; car < driverEntries.Length; car++)
        {
            var driver = team.GetCar(car).driver;
            // Hidden entries count as done in OnFrame, so a driver whose contract still runs
            // doesn't keep the dialog open.
            driverEntries[car].SetActive(driver is { contractRunOut: true });
            if (driver is not { contractRunOut: true }) continue;
            driverEntries[car].Setup(driver, this);
            // Setup has to run first, because it decides whether the renew button is visible.
            // Drivers who refuse or demand new terms add no length. Lengths of 5 and 5 leave one
            // value in the set, so the text appears; 5 and 8 leave two, so it doesn't.
            if (driverEntries[car].renewButton.Node.IsSelfActive) contractLengths.Add(driver.contractLengthInRaces);
        }
        // Shows the length of the new contracts only if it is the same for
        // both drivers. Each contract is renewed for its previous length.
        driverContractDescriptionText.SetActive(contractLengths.Count == 1);
        // If no driver can simply renew, the set is empty and this gives 0, but the text is hidden
        // then.
        driverContractDescriptionText.SetLocalisedText(Texts.NewContractLength, contractLengths.FirstOrDefault());
        ShowRaceReadyDriverCount();
        return true;
    }

    private void ShowRaceReadyDriverCount()
    {
        var readyDriverCount = Game.instance.inventoryManager.GetNumberOfDriversWithRacesLeft();
        numberOfDriversAvailableToRace.SetLocalisedText(
            readyDriverCount switch { 0 => Texts.NoDriverReady, 1 => Texts.OneDriverReady, _ => Texts.DriversReady },
            readyDriverCount);
    }

    /// <summary>
    /// Compares the count after the change. The first payment raises it from 0 to 1 and disables
    /// the button, and the last reply lowers it to 0 and enables it again.
    /// </summary>
    public void IncrementIgnoreBackButton() => backButtonInteractable = ++mIgnoreBackButton < 1;
    public void DecrementIgnoreBackButton() => backButtonInteractable = --mIgnoreBackButton < 1;

    /// <summary>
    /// After the player has paid for one contract, disables the buttons for contracts that he can no longer afford.
    /// </summary>
    public void UpdateInteractibility(int remaining)
    {
        // Also redraws the options of each open entry, so a change of its mIsPaying becomes
        // visible through this call.
        Array.ForEach(driverEntries, entry => entry.UpdateButtonInteractabilityForMoney(remaining));
        ShowRaceReadyDriverCount();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        // The time is subtracted only if the first condition holds. With frames of half a second,
        // the dialog closes on the fourth one after the last renewal.
        if (Array.TrueForAll(driverEntries, entry => !entry.Node.IsSelfActive || entry.IsShownAsRenewed)
            && (mCloseTime -= Clock.Delta) <= 0)
            Hide();
    }

    public override void OnBackButton()
    {
        if (mIgnoreBackButton < 1) Hide();
    }
}

/// <summary>A driver whose contract has run out, with buttons to renew it, to negotiate or to replace him.</summary>
public class UIRenewDriverEntry : UIElement
{
    public UIDriver driver;
    public Node contractRenewdContainer, loadingContainer;
    public UIPurchaseButton renewButton;
    public Button renegotiateContractButton, swapButton;
    public Label length;
    private bool mIsPaying;
    private RenewContractDialogBox? mDialog;
    private DriverInventoryItem? mDriver;

    /// <summary>
    /// The visible label is itself the record of a finished renewal, so Setup has to hide it before
    /// the entry is used for another driver.
    /// </summary>
    public bool IsShownAsRenewed => contractRenewdContainer.IsSelfActive;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 84;
        driver = ui.Node.Add<UIDriver>();
        ui.Row(row =>
        {
            row.Put("Head", out driver.head).Size(72, 66);
            row.Column(texts =>
            {
                texts.Name(out driver.fullName).ShrinkToFit(14);
                texts.Small(out length).ShrinkToFit(11);
                texts.TextLine(out driver.wontSignDetailsText, "", TextColour.Bad).ShrinkToFit(12)
                    .GetNode(out driver.wontSignObject);
            }, 4).Grow();
            driver.fullName.IsPlainText = true;
            row.Name(Texts.Renewed, TextColour.Good).GetNode(out contractRenewdContainer);
            row.TextLine(Texts.Waiting).GetNode(out loadingContainer);
            row.IconButton(out swapButton, "swap");
            row.Add(out renewButton).Size(296, 48);
            row.Button(out renegotiateContractButton, Texts.NewTerms).Size(296, 48);
        }, 12).Fill();
    }

    protected override void OnCreate()
    {
        swapButton.Clicked.AddPermanent(OnSwapButton);
        renegotiateContractButton.Clicked.AddPermanent(OnNewTermsButton);
    }

    private void OnNewTermsButton()
    {
        driver.OnRenegotiate();
        mDialog?.Hide();
    }

    /// <summary>Opens the list of drivers who could be signed instead.</summary>
    private void OnSwapButton()
    {
        mDialog?.Hide();
        UIManager.instance.ChangeScreen(UIScreenType.ScoutingScreen);
    }

    public void UpdateButtonInteractabilityForMoney(int money)
    {
        // Skips renewed entries, because ShowRenewalOptions would bring back their buttons beside
        // the label that says the contract is renewed.
        if (mDriver is not { } card || !Node.IsSelfActive || IsShownAsRenewed) return;
        ShowRenewalOptions(card);
        // Having exactly the price is enough. The options are redrawn first, because the amount of
        // money can change what the driver accepts.
        renewButton.SetInteractable(money >= card.renewalPurchase.money);
    }

    /// <summary>
    /// Shows the button to renew the contract or, if the driver demands new terms, the button to negotiate.
    /// If the player can't afford the full price, every driver accepts a cheaper renewal.
    /// </summary>
    private void ShowRenewalOptions(DriverInventoryItem card)
    {
        driver.Setup(card);
        // Relies on driver.Setup having just updated the refusal. A driver who refuses gets
        // neither of the contract buttons, only the one to replace him, and a payment under way
        // hides all three.
        var canNegotiate = !driver.wontSignObject.IsSelfActive;
        var acceptsRenewal = card.willRenewContract;
        length.SetActive(canNegotiate && acceptsRenewal);
        renewButton.SetActive(canNegotiate && acceptsRenewal && !mIsPaying);
        renegotiateContractButton.SetActive(canNegotiate && !acceptsRenewal && !mIsPaying);
        swapButton.SetActive(!mIsPaying);
        loadingContainer.SetActive(mIsPaying);
    }

    public void Setup(DriverInventoryItem card, RenewContractDialogBox dialog)
    {
        mDriver = card;
        mDialog = dialog;
        length.SetLocalisedText(Texts.DealOfferLength, card.contractLengthInRaces);
        contractRenewdContainer.SetActive(false);
        // Has to be reset before ShowRenewalOptions, which would otherwise show the waiting text
        // instead of the buttons.
        mIsPaying = false;
        ShowRenewalOptions(card);
        // An earlier payment may have disabled this button for lack of money, and the entry is
        // reused.
        renewButton.SetInteractable(true);
        renewButton.showFinanceDialogBox = false;
        renewButton.Setup(card.renewalPurchase, ShowConfirmContract, true);
    }

    private void ShowConfirmContract()
    {
        if (mDriver is { } card)
            UIManager.instance.dialogBoxManager.GetDialog<ConfirmContractPopup>()?.Show(card, OnCanAffordRenew);
    }

    private void OnCanAffordRenew()
    {
        if (mDriver is not { } card) return;
        // Set before UpdateInteractibility, which then swaps this entry's buttons for the waiting
        // text.
        mIsPaying = true;
        mDialog?.IncrementIgnoreBackButton();
        // Counts the price as spent before the reply arrives, so that the other contract can't be
        // bought with the same money. With 100 and a price of 60, the other driver's button stays
        // enabled only up to a price of 40.
        mDialog?.UpdateInteractibility(Game.instance.financeManager.money - card.renewalPurchase.money);
        DriverContracts.RenewDriverContract(card, () => OnRenewalReply(true), () => OnRenewalReply(false));
    }

    /// <summary>
    /// Ends what OnCanAffordRenew began, for success and failure alike. Each payment needs exactly
    /// one reply, or the count that blocks the back button no longer returns to 0.
    /// </summary>
    private void OnRenewalReply(bool isRenewed)
    {
        UIManager.instance.dialogBoxManager.TryGetCachedDialog<ConfirmContractPopup>()?.Hide();
        mDialog?.DecrementIgnoreBackButton();
        mIsPaying = false;
        contractRenewdContainer.SetActive(isRenewed);
        loadingContainer.SetActive(false);
        GameUtility.SetActive([renewButton, length, swapButton], !isRenewed);

        // Comes last, because it reads mIsPaying and the label for a renewed contract. It now uses
        // the real amount of money, so after a failure the buttons follow what the player actually
        // has. A renewed entry is left as it is.
        mDialog?.UpdateInteractibility(Game.instance.financeManager.money);
    }
}

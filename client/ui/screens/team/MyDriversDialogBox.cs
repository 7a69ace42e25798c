/// <summary>Shows both drivers' contracts and, if one has run out, that the team can't race.</summary>
public class MyDriversDialogBox : UIDialogBox
{
    public UIDriver[] drivers;
    public Label outOfContractText;
    public Node[] outOfContractObjects;
    public Button viewDriversButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        closesWithPage = true;
        dialog.Title(Texts.YourDrivers);
        dialog.Body(out outOfContractText, Texts.DriversWithoutContract).GetNode(out var reason);
        outOfContractObjects = [reason];
        // Each slot belongs to the car with the same index, because ShowDrivers fills drivers[i]
        // from GetCar(i).
        drivers = new UIDriver[2];
        dialog.RowsWithoutGaps(rows =>
        {
            for (var i = 0; i < 2; i++)
            {
                if (i > 0) rows.Line();
                // These two locals are declared outside the row callback, because that callback
                // assigns them and the lines after the row still use them. The callback also
                // captures the loop variable i, so it has to run before i moves on.
                UIDriver driver = null!;
                Node outOfContractLabel = null!;
                rows.Row(row =>
                {
                    driver = drivers[i] = row.Node.Add<UIDriver>();
                    row.Put("Head", out driver.head).Size(72, 66);
                    row.Column(namesColumn =>
                    {
                        namesColumn.Name(out driver.fullName);
                        driver.fullName.IsPlainText = true;
                        namesColumn.Segments(out driver.contractSlider, 8);
                        namesColumn.Small(out driver.contractRacesRemaining).GetNode(out driver.contractObject);
                        namesColumn.Text(out _, Texts.OutOfContract, TextStyles.NameSmall, TextColour.Bad).Height(18)
                            .GetNode(out outOfContractLabel);
                        // The same text a second time. The label above shares an array with the
                        // renewal row, so the two are switched together, while this one can be
                        // shown for a driver who refuses, without any buttons beside it.
                        namesColumn.Text(out _, Texts.OutOfContract, TextStyles.NameSmall, TextColour.Bad).Height(18)
                            .GetNode(out driver.wontSignExpiredObject);
                    }, 5).Grow();
                    row.Title(out driver.overall);
                }, 16).Height(84);
                rows.Add<UIDriverContractLine>(out var termsWidget).Height(52);
                driver.driverContractDetails = termsWidget;
                rows.TextLine(out driver.wontSignDetailsText, "", TextColour.Bad).Height(40)
                    .GetNode(out driver.wontSignObject);
                rows.Row(row =>
                {
                    row.Add<UIPrimaryPurchaseButton>(out var renew).Size(324, 48).GetNode(out var renewalButtonNode);
                    driver.renewButton = renew;
                    row.Button(out var newTermsButton, Texts.NewTerms).Size(172, 48);
                    driver.renewObjects = [renewalButtonNode];
                    driver.renegotiateButton = [newTermsButton];
                }, 16).Height(64).GetNode(out var renewalRow);
                // The row with both buttons can only be added here, after it has been laid out,
                // although the label was created further up.
                driver.outOfContractObjects = [outOfContractLabel, renewalRow];
            }
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            viewDriversButton = buttons.Second(Texts.Drivers).GetFirstButton();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        viewDriversButton.Clicked.AddPermanent(OnViewDrivers);
        foreach (var driver in drivers)
        {
            driver.ConnectButtons();
            // Talks about new terms take the player elsewhere, so this dialog closes. No such
            // handler is added to renewButton here.
            foreach (var button in driver.renegotiateButton) button.Clicked.Add(Hide);
        }
    }

    public void Show() => Show(false);
    public void ShowDriversOutOfContract() => Show(true);

    private void Show(bool outOfContract)
    {
        // Sets the warning on every opening, so that one left over from ShowDriversOutOfContract
        // doesn't appear after a plain Show. OnFrame can only hide the warning, so this is the one
        // place that switches it on.
        GameUtility.SetActive(outOfContractObjects, outOfContract);
        Open();
        ShowDrivers();
    }

    private void ShowDrivers()
    {
        // Looks up the drivers again on each call instead of keeping them, so a driver who has
        // moved to another car or been replaced shows up at the next update.
        for (var i = 0; i < drivers.Length; i++) drivers[i].Setup(Game.instance.player.team.GetCar(i).driver);
    }

    /// <summary>
    /// Updates the drivers whenever the player's money changes, because the price of a new contract can change,
    /// too: a driver whose contract has run out accepts less if the player can't afford the full price.
    /// </summary>
    protected override void OnActivate()
    {
        base.OnActivate();
        // Has to be paired with the removal in OnDeactivate. Without that, each reopening would
        // add another handler, and ShowDrivers would run several times for one change of money.
        if (Game.IsActive()) Game.instance.financeManager.OnFinanceManagerUpdated += ShowDrivers;
    }

    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        if (Game.IsActive()) Game.instance.financeManager.OnFinanceManagerUpdated -= ShowDrivers;
    }

    /// <summary>Hides the warning as soon as no driver is out of contract.</summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if (!UIHomeScreenDrivers.State().OutOfContract) GameUtility.SetActive(outOfContractObjects, false);
    }

    private void OnViewDrivers()
    {
        UIManager.instance.ChangeScreen(UIScreenType.DriverScreen);
        Hide();
    }
}

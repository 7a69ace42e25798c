/*
 * Presses purchase buttons and confirms purchase dialogs in a running game, then compares what the
 * game shows with what the backend's account holds. Two theories run over one table of paid
 * actions, and OpenPageAndFindButton turns a name from it into an open page and its button.
 * SetMoney writes a balance to both sides and GetStoredMoney reads the backend's, so a test can
 * tell a real charge from one the game merely believes in. The other tests work with the dialogs
 * themselves. RunSeconds and RunUntil let payments, animations and replies proceed between the
 * steps.
 */
using Career;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Every paid action costs what its button says, and is paid only once.</summary>
public class PaidActionTests : InterfaceTest
{
    /// <summary>
    /// The key names the test case; the value holds the page to open and a function that finds the
    /// button on it. The function must run only after that page is open, because it casts the
    /// current page to the matching type and reads its widgets.
    /// </summary>
    private static readonly Dictionary<string, (UIScreenType Page, Func<UIScreen, UIPurchaseButton> Button)>
        PaidActions = new()
        {
            ["more people"] = (UIScreenType.HQScreen, page => ((HQScreen)page).staffWidget.upgradeStaffButton),
            ["a bigger factory"] = (UIScreenType.HQScreen, page => ((HQScreen)page).levelWidget.upgradeHqButton),
            ["a project"] = (UIScreenType.HQProjectsScreen, page =>
            {
                ((HQProjectsScreen)page).tree.nodes[0].toggle.On = true;
                // The button is taken from the summary only after the first node of the tree has
                // been switched on, so that there is a project to pay for.
                return ((HQProjectsScreen)page).projectSummary.buildProjectButton;
            }),
            ["a lead engineer"] = (UIScreenType.EngineerApplicationsScreen,
                page => ((EngineerApplicationsScreen)page).applicants[0].hireEngineerButton),
            ["a part"] = (UIScreenType.PartDesignSelectionScreen,
                page => ((PartDesignSelectionScreen)page).partToBuild.buildButton),
            ["a training"] = (UIScreenType.HomeScreen, _ =>
            {
                // The page isn't needed here, because a training is bought in a dialog box that
                // can be shown over the home screen.
                var trainingDialog = UIManager.instance.dialogBoxManager.GetDialog<DriverLevelUpDialogBox>()!;
                trainingDialog.Show(Game.instance.player.team.driver1!, null, DriverLevelUpDialogBox.Mode.Upgrade);
                // Calls UpgradeStat for 0 to 5 before the button is handed out, since the theory
                // reads the price from it and demands more than zero.
                for (var point = 0; point < 6; point++) trainingDialog.UpgradeStat(point);
                return trainingDialog.upgradeButton;
            }),
        };

    /// <summary>
    /// Hands out the names alone, which xUnit can list as separate cases; the page and the function
    /// are looked up again by name.
    /// </summary>
    public static TheoryData<string> ActionNames => [.. PaidActions.Keys];

    /// <summary>
    /// Works with any price. If the button shows 100, a balance of 99 must stay 99, and a balance
    /// of 200 must be 100 after two presses.
    /// </summary>
    [Theory, MemberData(nameof(ActionNames))]
    public void A_purchase_costs_the_shown_price_once_and_fails_without_enough_money(string action)
    {
        var button = OpenPageAndFindButton(action);
        // The expected amounts come from what the button displays, so a label that differs from
        // the real charge makes the test fail.
        var price = AfterRaceTests.Amount(button.currency);
        Assert.True(price > 0);

        // One less than the price is the smallest shortage, which also catches a comparison that
        // is off by one.
        SetMoney(price - 1);
        button.OnButton();
        RunSeconds(1);
        Assert.Equal(price - 1, GetStoredMoney());
        Dialogs.GetDialog<MoneyDialogBox>()!.Hide();

        // Twice the price makes a second payment affordable. With less money, the second press
        // could fail for want of money and would prove nothing.
        SetMoney(2 * price);
        button.OnButton();
        // Pressed again before any time has passed, while the first payment is still under way.
        button.OnButton();
        RunSeconds(1);
        Assert.Equal(price, GetStoredMoney());
        Assert.Equal(price, Game.instance.financeManager.money);
    }

    /// <summary>The money was already spent on another machine, and this game doesn't know that.</summary>
    [Theory, MemberData(nameof(ActionNames))]
    public void After_a_refused_payment_no_waiting_dialog_stays_open(string action)
    {
        var button = OpenPageAndFindButton(action);
        // Both sides get 90,000 first, then only the backend's balance drops to 0. The game
        // therefore lets the press through, and the refusal has to come from the backend.
        SetMoney(90_000);
        Run.SampleAccount.EditAccountInBackend(account => account.Player[CurrencyType.Money] = 0);
        button.OnButton();
        // LastOrDefault gives null while no dialog is open, so the check is simply false until the
        // message about the refusal is the last one opened.
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        Dialogs.openDialogs[^1].OnContinueButton();
        // All dialogs must close, except for a social media post that may have opened in the meantime.
        Assert.True(RunUntil(() => Dialogs.openDialogs.All(dialog => dialog is TweetDialogBox)));
    }

    /// <summary>
    /// A cost equal to everything the player owns must be payable, and one more of any single kind
    /// must not be. With 500 money, 500 is paid and 501 is refused.
    /// </summary>
    [Fact]
    public void A_price_can_be_paid_only_if_the_player_has_enough_of_everything()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var finances = Game.instance.financeManager;
        var button = AddToEmptyPage<UIPurchaseButton>();
        // Without the confirmation dialog, OnButton alone decides whether the payment goes
        // through.
        button.showFinanceDialogBox = false;
        // The unchanged cost has to succeed first, otherwise the refusals below could have any
        // other cause.
        Assert.True(CanPay(_ => { }));
        // Each action raises a single field by one. Index 8 is the last of the nine development
        // items that CanPay fills in.
        Assert.All<Action<Transaction>>([
            cost => cost.money++, cost => cost.tokens++, cost => cost.tournamentTokens++,
            cost => cost.instantResearchTokens++,
            cost => cost.eventCurrency++, cost => cost.staff++, cost => cost.developmentItems![8]++
        ], raiseCost => Assert.False(CanPay(raiseCost)));

        bool CanPay(Action<Transaction> change)
        {
            // Set by the callback that Setup receives, so it stays false if the purchase is
            // refused.
            var paid = false;
            // Built anew on each call, so that the raise of one case doesn't carry over to the
            // next.
            var cost = new Transaction
            {
                money = finances.money,
                tokens = finances.tokens,
                tournamentTokens = finances.tournamentTokens,
                instantResearchTokens = finances.instantResearchTokens,
                eventCurrency = finances.eventCurrency,
                staff = Game.instance.headquarters.GetAvalibleStaff(),
                developmentItems =
                    [.. Enumerable.Range(0, 9).Select(Game.instance.userDataManager.GetAmountOfDevelopmentItem)],
            };
            change(cost);
            button.Setup(cost, () => paid = true, false);
            button.OnButton();
            RunSeconds(.5f);
            return paid;
        }
    }

    /// <summary>
    /// After the player has confirmed a price, his balance counts down on screen, and only then is the purchase made.
    /// If he opens another purchase dialog meanwhile, that purchase mustn't be paid without his confirmation.
    /// </summary>
    [Fact]
    public void Confirming_one_price_does_not_pay_for_the_next_purchase()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.HomeScreen);
        var financeDialog = Dialogs.GetDialog<FinanceDialogBox>()!;
        // Collects the names of the purchases in the order in which they are made.
        var paid = "";
        financeDialog.Show(new() { title = Texts.BuildPart, money = 95 }, () => paid += "part");
        financeDialog.OnContinueButton();
        // The same dialog box is shown again while the first payment is still counting down, so
        // the earlier confirmation must not count for the new price.
        financeDialog.Show(new() { title = Texts.Money, money = 5 }, () => paid += "other");
        RunSeconds(5);
        Assert.DoesNotContain("other", paid);
        financeDialog.OnContinueButton();
        // EndsWith accepts "partother" as well as "other", so the test doesn't depend on whether
        // the first purchase was completed.
        Assert.True(RunUntil(() => paid.EndsWith("other")));
    }

    [Fact]
    public void The_purchase_dialog_closes_when_the_player_leaves_to_get_missing_staff_or_materials()
    {
        SetMoney(90_000);
        OpenPurchaseDialog();
        // Opened on top of the purchase dialog; its continue button leads to the page for hiring
        // staff, and both dialogs must be gone on arrival.
        Dialogs.GetDialog<StaffDialogBox>()!.Show(StaffDialogBox.State.Overview);
        Dialogs.openDialogs[^1].OnContinueButton();
        // While the page loads, a dialog keeps the player from pressing anything.
        Assert.IsType<TalkingToPlayfabDialogBox>(Dialogs.openDialogs.Single());
        Assert.True(RunUntil(() => Manager.currentScreen is HireStaffScreen));
        Assert.Empty(Dialogs.openDialogs);

        // The first half ended on another page, so the purchase dialog has to be opened again from
        // the start.
        OpenPurchaseDialog();
        Dialogs.GetDialog<PartMaterialsDialogBox>()!.Show();
        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is StoreScreen));
        Assert.Empty(Dialogs.openDialogs);

        // Leaves the button's confirmation switched on, unlike OpenPageAndFindButton. Single
        // throws unless exactly one dialog is open.
        void OpenPurchaseDialog()
        {
            OpenScreen(UIScreenType.PartDesignSelectionScreen);
            RunSeconds(1);
            ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.buildButton.OnButton();
            Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single());
        }
    }

    [Fact]
    public void Purchase_dialogs_close_when_a_reply_opens_another_page()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        // The applicants may arrive after the page has opened, and there is nobody to hire before
        // that.
        Assert.True(RunUntil(() => Game.instance.headquarters.engineerManager.GetApplicant(0) != null));
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();
        ConfirmPayment();
        // Opened after the payment was confirmed and before the reply, so the change of page has
        // to close this dialog too.
        Dialogs.GetDialog<MoneyDialogBox>()!.Show(MoneyDialogBox.Mode.Overview, 0);
        Assert.True(RunUntil(() => Manager.currentScreen is LeadEngineerDetailsScreen));
        Assert.Empty(Dialogs.openDialogs);
    }

    [Fact]
    public void A_confirmed_payment_is_always_completed_and_an_unconfirmed_one_never()
    {
        var financeDialog = Dialogs.GetDialog<FinanceDialogBox>()!;
        var paid = new List<string>();
        AskForPayment("while a reward comes in");
        financeDialog.OnContinueButton();
        // After .3 seconds the balance is still counting down, so the gain below starts a second
        // animation in the middle of the payment.
        RunSeconds(.3f);
        DisplayedBalance.OfCurrency(CurrencyType.Money)
            .AnimateGain(5, UINavigationParticleEffects.ParticleType.Money, financeDialog.Node);
        RunSeconds(4);
        Assert.Equal(["while a reward comes in"], paid);

        // The countdown to a race closes all dialogs.
        AskForPayment("when the race began");
        financeDialog.OnContinueButton();
        // Closes the dialog before the confirmed payment has run its course, and that purchase
        // must not be made later.
        Dialogs.HideAll(true);
        RunSeconds(1);
        // Asked but not confirmed. A leftover of the cancelled countdown must not pay for it, so
        // the list keeps its single entry from the first part.
        AskForPayment("after the race");
        RunSeconds(4);
        Assert.Single(paid);

        void AskForPayment(string reason) => financeDialog.Show(new() { money = 5 }, () => paid.Add(reason));
    }

    [Fact]
    public void The_chosen_applicant_is_hired_even_if_the_list_changes_during_the_payment()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        var staff = Game.instance.headquarters.engineerManager;
        Assert.True(RunUntil(() => staff.GetApplicant(0) != null));
        // Remembered by name, because position 0 may belong to somebody else once the list has
        // changed.
        var chosenName = staff.GetApplicant(0)!.profileData.FullName();
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();

        // Two hours bring new applicants while the purchase dialog is open and still unconfirmed.
        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(2));
        RunSeconds(5);
        // Late replies keep the waiting dialog open long enough for the check below to see it.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 4);
        ConfirmPayment();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Any(dialog => dialog is TalkingToPlayfabDialogBox)));
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => staff.engineer!.profileData.FullName() == chosenName));
    }

    [Fact]
    public void Nobody_is_hired_if_the_chosen_applicant_has_already_left()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        var staff = Game.instance.headquarters.engineerManager;
        Assert.True(RunUntil(() => staff.GetApplicant(0) != null));
        // May be null if the team has no lead engineer; the comparison at the end holds for that
        // case too.
        var previousEngineer = staff.engineer?.profileData.FullName();
        var chosenName = staff.GetApplicant(0)!.profileData.FullName();

        // The delay begins before the clock moves, so the old applicant is still listed when the
        // button is pressed.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 4);
        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(2));
        RunSeconds(1);
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();
        // The payment is confirmed only after the list has changed, so that it concerns an
        // applicant who is already gone.
        Assert.True(RunUntil(() => staff.GetApplicant(0)!.profileData.FullName() != chosenName));
        FaultyBackend.Repair();
        ConfirmPayment();
        RunSeconds(5);
        // Neither the engineer nor the balance on either side may have changed.
        Assert.Equal((previousEngineer, 90_000, 90_000),
            (staff.engineer?.profileData.FullName(), GetStoredMoney(), Game.instance.financeManager.money));
        Assert.IsType<EngineerApplicationsScreen>(Manager.currentScreen);
    }

    [Fact]
    public void Late_replies_about_the_factory_do_not_cause_endless_requests()
    {
        OpenScreen(UIScreenType.HQScreen);
        RunSeconds(1);
        var requestCount = 0;
        // Subscribed after the page has loaded, so the requests for opening it aren't counted.
        FaultyBackend.Current.RequestSent += _ => requestCount++;
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 4);
        for (var i = 0; i < 3; i++)
        {
            Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(4));
            HeadquartersUpgrade.OnTimerExpired();
        }
        RunSeconds(30);
        // Three expiries must lead to at least three requests, and two more are tolerated. Replies
        // that each caused another request would exceed this within 30 seconds.
        Assert.InRange(requestCount, 3, 5);
    }

    [Fact]
    public void A_contract_keeps_its_lower_price_after_the_drivers_good_mood_has_ended()
    {
        var driver = Game.instance.player.team.driver1!;
        driver.SetRemainingContractRaceCount(0);
        driver.state.IsWillingToRenewContract = true;
        driver.state.Contract!.Cost = 100;
        // The mood's end is stored as whole seconds since the Unix epoch, five minutes from now.
        var moodExpiryTime = Services.Current.Clock.UtcNow.AddMinutes(5) - DateTime.UnixEpoch;
        driver.state.TemporaryTraits =
            [new() { ID = TraitIds.GetTraitIDFromDesignString("DS27"), ET = (long)moodExpiryTime.TotalSeconds }];
        var dialog = Dialogs.GetDialog<MyDriversDialogBox>()!;
        dialog.ShowDriversOutOfContract();
        // The mood lowers the cost of 100 to 80, and this price must survive the mood.
        Assert.Equal(80, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
        var financeDialog = Dialogs.GetDialog<FinanceDialogBox>()!;
        financeDialog.Show(driver.renewalPurchase, null);

        // One minute more than the mood lasts.
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(6));
        RunSeconds(2);
        Assert.Equal(80, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
        Assert.Equal(80, AfterRaceTests.Amount(financeDialog.transactionEntry.money));

        // If the player can't afford the new terms that a driver wants, he can
        // renew the present contract instead, for all the money he has left.
        driver.state.IsWillingToRenewContract = false;
        Game.instance.financeManager.SetTokens(0, false);
        Assert.False(dialog.drivers[0].renewButton!.Node.Active);
        // 60 is less than the 80 asked before, so the button appears and asks for just those 60.
        Game.instance.financeManager.SetMoney(60, false);
        Assert.True(dialog.drivers[0].renewButton!.Node.Active);
        Assert.Equal(60, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
    }

    [Fact]
    public void The_chosen_number_of_new_staff_stays_the_same_when_the_applicants_change()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
            (account.Headquarters.HQLevel, account.Headquarters.StaffLevel) = (5, 1));
        // The levels were changed in the backend only; this makes the game ask for them.
        HeadquartersUpgrade.OnTimerExpired();
        OpenScreen(UIScreenType.HireStaffScreen);
        var staff = ((HireStaffScreen)Manager.currentScreen!).staffWidget;
        staff.ModifyStaffMultiplier(1);
        var staffButtonText = staff.upgradeStaffButton.title.Text;
        var teamHeadquarters = Game.instance.headquarters;
        // Shows that the raised number has arrived on the button, so the later comparison is about
        // a choice and not the default.
        Assert.StartsWith("+20", staffButtonText);

        Services.Current.Clock.ShiftTime(TimeSpan.FromHours(2));
        HeadquartersUpgrade.CheckRefreshTimers();
        // A positive time until the next refresh means that the new applicants have arrived.
        Assert.True(RunUntil(() => teamHeadquarters.engineerManager.GetApplicantRefreshTimespan() > TimeSpan.Zero));
        Assert.Equal(staffButtonText, staff.upgradeStaffButton.title.Text);
    }

    /// <summary>
    /// Adds available staff before the case "a project" opens its page. It spends money, so callers
    /// must set their own balance afterwards.
    /// </summary>
    private void HireStaff()
    {
        SetMoney(90_000);
        var previousStaffCount = Game.instance.headquarters.GetAvalibleStaff();
        OpenScreen(UIScreenType.HQScreen);
        var button = ((HQScreen)Manager.currentScreen!).staffWidget.upgradeStaffButton;
        button.showFinanceDialogBox = false;
        button.OnButton();
        Assert.True(RunUntil(() => Game.instance.headquarters.GetAvalibleStaff() > previousStaffCount));
    }

    /// <summary>
    /// Returns a button that pays at once when pressed, because the confirmation is switched off.
    /// The page must have finished changing before its widgets are searched.
    /// </summary>
    private UIPurchaseButton OpenPageAndFindButton(string action)
    {
        if (action == "a project") HireStaff();
        var (pageType, findButton) = PaidActions[action];
        OpenScreen(pageType);
        Assert.True(RunUntil(() => Manager.currentScreen?.screenType == pageType && !Manager.isChangingScreen));
        RunSeconds(.5f);
        var button = findButton(Manager.currentScreen!);
        button.showFinanceDialogBox = false;
        return button;
    }

    /// <summary>
    /// Sets the backend's balance and the game's own copy together; setting just one would make
    /// them disagree, which only the test of a refused payment wants.
    /// </summary>
    private void SetMoney(int money)
    {
        Run.SampleAccount.EditAccountInBackend(account => account.Player[CurrencyType.Money] = money);
        Game.instance.financeManager.SetMoney(money, false);
    }

    /// <summary>
    /// Changes nothing in the account: the callback copies the balance out, and has to run before
    /// EditAccountInBackend returns.
    /// </summary>
    private int GetStoredMoney()
    {
        var money = 0;
        Run.SampleAccount.EditAccountInBackend(account => money = account.Player.Money);
        return money;
    }
}

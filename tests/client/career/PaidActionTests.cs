using Career;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Every paid action costs what its button says, and is paid only once.</summary>
public class PaidActionTests : InterfaceTest
{
    private static readonly Dictionary<string, (UIScreenType Page, Func<UIScreen, UIPurchaseButton> Button)> Actions = new()
    {
        ["more people"] = (UIScreenType.HQScreen, page => ((HQScreen)page).staffWidget.upgradeStaffButton),
        ["a bigger factory"] = (UIScreenType.HQScreen, page => ((HQScreen)page).levelWidget.upgradeHqButton),
        ["a project"] = (UIScreenType.HQProjectsScreen, page =>
        {
            ((HQProjectsScreen)page).tree.nodes[0].toggle.On = true;
            return ((HQProjectsScreen)page).projectSummary.buildProjectButton;
        }),
        ["a lead engineer"] = (UIScreenType.EngineerApplicationsScreen, page => ((EngineerApplicationsScreen)page).applicants[0].hireEngineerButton),
        ["a part"] = (UIScreenType.PartDesignSelectionScreen, page => ((PartDesignSelectionScreen)page).partToBuild.buildButton),
        ["a training"] = (UIScreenType.HomeScreen, _ =>
        {
            var training = UIManager.instance.dialogBoxManager.GetDialog<DriverLevelUpDialogBox>()!;
            training.Show(Game.instance.player.team.driver1!, null, DriverLevelUpDialogBox.Mode.Upgrade);
            for (var point = 0; point < 6; point++) training.UpgradeStat(point);
            return training.upgradeButton;
        }),
    };

    public static TheoryData<string> Names => [.. Actions.Keys];

    [Theory, MemberData(nameof(Names))]
    public void The_price_shown_is_taken_once_and_nobody_pays_with_less(string action)
    {
        var button = GoTo(action);
        var price = AfterRaceTests.Amount(button.currency);
        Assert.True(price > 0);

        SetMoney(price - 1);
        button.OnButton();
        RunSeconds(1);
        Assert.Equal(price - 1, Stored());
        Dialogs.GetDialog<MoneyDialogBox>()!.Hide();

        SetMoney(2 * price);
        button.OnButton();
        button.OnButton();
        RunSeconds(1);
        Assert.Equal(price, Stored());
        Assert.Equal(price, Game.instance.financeManager.money);
    }

    /// <summary>The money was already spent on another machine, and this game doesn't know that.</summary>
    [Theory, MemberData(nameof(Names))]
    public void Nobody_waits_for_what_was_refused(string action)
    {
        var button = GoTo(action);
        SetMoney(90_000);
        Run.Account.Arrange(call => call.Player[CurrencyType.Money] = 0);
        button.OnButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is GenericConfirmationDialogBox));
        Dialogs.openDialogs[^1].OnContinueButton();
        // A post about the new staff may be on screen meanwhile.
        Assert.True(RunUntil(() => Dialogs.openDialogs.All(dialog => dialog is TweetDialogBox)));
    }

    [Fact]
    public void Who_has_just_enough_of_everything_can_pay_and_who_lacks_one_of_anything_cannot()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var (wallet, button) = (Game.instance.financeManager, Put<UIPurchaseButton>());
        button.showFinanceDialogBox = false;
        Assert.True(Pays(_ => { }));
        Assert.All<Action<Transaction>>([cost => cost.money++, cost => cost.tokens++, cost => cost.tournamentTokens++, cost => cost.instantResearchTokens++,
            cost => cost.eventCurrency++, cost => cost.staff++, cost => cost.developmentItems![8]++], lack => Assert.False(Pays(lack)));

        bool Pays(Action<Transaction> change)
        {
            var (paid, cost) = (false, new Transaction
            {
                money = wallet.money, tokens = wallet.tokens, tournamentTokens = wallet.tournamentTokens, instantResearchTokens = wallet.instantResearchTokens,
                eventCurrency = wallet.eventCurrency, staff = Game.instance.headquarters.GetAvalibleStaff(),
                developmentItems = [.. Enumerable.Range(0, 9).Select(Game.instance.userDataManager.GetAmountOfDevelopmentItem)],
            });
            change(cost);
            button.Setup(cost, () => paid = true, false);
            button.OnButton();
            RunSeconds(.5f);
            return paid;
        }
    }

    /// <summary>
    /// After the player has confirmed a price, the wallet counts down first.
    /// Meanwhile he can open another purchase, which mustn't be paid as well.
    /// </summary>
    [Fact]
    public void A_yes_to_one_price_pays_for_nothing_that_is_asked_after_it()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.HomeScreen);
        var (question, paid) = (Dialogs.GetDialog<FinanceDialogBox>()!, "");
        question.Show(new() { title = Texts.BuildPart, money = 95 }, () => paid += "part");
        question.OnContinueButton();
        question.Show(new() { title = Texts.Money, money = 5 }, () => paid += "other");
        RunSeconds(5);
        Assert.DoesNotContain("other", paid);
        question.OnContinueButton();
        Assert.True(RunUntil(() => paid.EndsWith("other")));
    }

    [Fact]
    public void Whoever_goes_for_people_or_materials_leaves_the_question_behind_for_which_they_were_missing()
    {
        SetMoney(90_000);
        Ask();
        Dialogs.GetDialog<StaffDialogBox>()!.Show(StaffDialogBox.State.Overview);
        Dialogs.openDialogs[^1].OnContinueButton();
        // While the page loads, a dialog keeps the player from pressing anything.
        Assert.IsType<TalkingToPlayfabDialogBox>(Dialogs.openDialogs.Single());
        Assert.True(RunUntil(() => Manager.currentScreen is HireStaffScreen));
        Assert.Empty(Dialogs.openDialogs);

        Ask();
        Dialogs.GetDialog<PartMaterialsDialogBox>()!.Show();
        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is StoreScreen));
        Assert.Empty(Dialogs.openDialogs);

        void Ask()
        {
            OpenScreen(UIScreenType.PartDesignSelectionScreen);
            RunSeconds(1);
            ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.buildButton.OnButton();
            Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single());
        }
    }

    [Fact]
    public void What_is_sold_on_a_page_stays_behind_when_an_answer_leads_on()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        Assert.True(RunUntil(() => Game.instance.headquarters.engineerManager.GetApplicant(0) != null));
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();
        ConfirmPrice();
        Dialogs.GetDialog<MoneyDialogBox>()!.Show(MoneyDialogBox.Mode.Overview, 0);
        Assert.True(RunUntil(() => Manager.currentScreen is LeadEngineerDetailsScreen));
        Assert.Empty(Dialogs.openDialogs);
    }

    [Fact]
    public void Nothing_keeps_a_payment_from_its_end_and_nothing_is_paid_unasked()
    {
        var (question, paid) = (Dialogs.GetDialog<FinanceDialogBox>()!, new List<string>());
        Ask("while a reward comes in");
        question.OnContinueButton();
        RunSeconds(.3f);
        WalletFigure.Of(CurrencyType.Money).Gain(5, UINavigationParticleEffects.ParticleType.Money, question.Node);
        RunSeconds(4);
        Assert.Equal(["while a reward comes in"], paid);

        // The countdown to a race closes all dialogs.
        Ask("when the race began");
        question.OnContinueButton();
        Dialogs.HideAll(true);
        RunSeconds(1);
        Ask("after the race");
        RunSeconds(4);
        Assert.Single(paid);

        void Ask(string what) => question.Show(new() { money = 5 }, () => paid.Add(what));
    }

    [Fact]
    public void Nobody_else_takes_the_place_of_the_applicant_who_is_being_paid()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        var staff = Game.instance.headquarters.engineerManager;
        Assert.True(RunUntil(() => staff.GetApplicant(0) != null));
        var chosen = staff.GetApplicant(0)!.profileData.FullName();
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();

        Services.Current.Clock.Move(TimeSpan.FromHours(2));
        RunSeconds(5);
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 4);
        ConfirmPrice();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Any(dialog => dialog is TalkingToPlayfabDialogBox)));
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => staff.engineer!.profileData.FullName() == chosen));
    }

    [Fact]
    public void Nobody_is_hired_for_an_applicant_who_was_gone_before_the_game_heard_of_it()
    {
        SetMoney(90_000);
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        var staff = Game.instance.headquarters.engineerManager;
        Assert.True(RunUntil(() => staff.GetApplicant(0) != null));
        var (before, chosen) = (staff.engineer?.profileData.FullName(), staff.GetApplicant(0)!.profileData.FullName());

        FaultyBackend.Break(FaultyBackend.Trouble.Late, 4);
        Services.Current.Clock.Move(TimeSpan.FromHours(2));
        RunSeconds(1);
        ((EngineerApplicationsScreen)Manager.currentScreen!).applicants[0].hireEngineerButton.OnButton();
        Assert.True(RunUntil(() => staff.GetApplicant(0)!.profileData.FullName() != chosen));
        FaultyBackend.Repair();
        ConfirmPrice();
        RunSeconds(5);
        Assert.Equal((before, 90_000, 90_000), (staff.engineer?.profileData.FullName(), Stored(), Game.instance.financeManager.money));
        Assert.IsType<EngineerApplicationsScreen>(Manager.currentScreen);
    }

    [Fact]
    public void Late_answers_about_the_factory_dont_ask_again_for_ever()
    {
        OpenScreen(UIScreenType.HQScreen);
        RunSeconds(1);
        var asked = 0;
        FaultyBackend.Current.Asked += _ => asked++;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 4);
        for (var i = 0; i < 3; i++)
        {
            Services.Current.Clock.Move(TimeSpan.FromSeconds(4));
            HeadquartersUpgrade.OnTimerExpired();
        }
        RunSeconds(30);
        Assert.InRange(asked, 3, 5);
    }

    [Fact]
    public void A_contract_stays_cheaper_when_the_mood_is_over_that_made_it_so()
    {
        var driver = Game.instance.player.team.driver1!;
        driver.SetContractRaceCount(0);
        (driver.state.Renew, driver.state.Contract!.Cost) = (true, 100);
        var ends = Services.Current.Clock.UtcNow.AddMinutes(5) - DateTime.UnixEpoch;
        driver.state.TemporaryTraits = [new() { ID = TraitIds.GetTraitIDFromDesignString("DS27"), ET = (long)ends.TotalSeconds }];
        var dialog = Dialogs.GetDialog<MyDriversDialogBox>()!;
        dialog.ShowDriversOutOfContract();
        Assert.Equal(80, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
        var question = Dialogs.GetDialog<FinanceDialogBox>()!;
        question.Show(driver.renewal, null);

        Services.Current.Clock.Move(TimeSpan.FromMinutes(6));
        RunSeconds(2);
        Assert.Equal(80, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
        Assert.Equal(80, AfterRaceTests.Amount(question.transactionEntry.money));

        // A team that can't afford a new contract can renew it for the money that it has left, even if the driver wants new terms.
        driver.state.Renew = false;
        Game.instance.financeManager.SetTokens(0, false);
        Assert.False(dialog.drivers[0].renewButton!.Node.Active);
        Game.instance.financeManager.SetMoney(60, false);
        Assert.True(dialog.drivers[0].renewButton!.Node.Active);
        Assert.Equal(60, AfterRaceTests.Amount(dialog.drivers[0].renewButton!.currency));
    }

    [Fact]
    public void Who_has_chosen_how_many_to_hire_keeps_his_choice_when_other_applicants_come()
    {
        Run.Account.Arrange(call => (call.Headquarters.HQLevel, call.Headquarters.StaffLevel) = (5, 1));
        HeadquartersUpgrade.OnTimerExpired();
        OpenScreen(UIScreenType.HireStaffScreen);
        var staff = ((HireStaffScreen)Manager.currentScreen!).staffWidget;
        staff.ModifyStaffMultiplier(1);
        var (chosen, factory) = (staff.upgradeStaffButton.title.Text, Game.instance.headquarters);
        Assert.StartsWith("+20", chosen);

        Services.Current.Clock.Move(TimeSpan.FromHours(2));
        HeadquartersUpgrade.CheckRefreshTimers();
        Assert.True(RunUntil(() => factory.engineerManager.GetApplicantRefreshTimespan() > TimeSpan.Zero));
        Assert.Equal(chosen, staff.upgradeStaffButton.title.Text);
    }

    private void HirePeopleForIt()
    {
        SetMoney(90_000);
        var before = Game.instance.headquarters.GetAvalibleStaff();
        OpenScreen(UIScreenType.HQScreen);
        var button = ((HQScreen)Manager.currentScreen!).staffWidget.upgradeStaffButton;
        button.showFinanceDialogBox = false;
        button.OnButton();
        Assert.True(RunUntil(() => Game.instance.headquarters.GetAvalibleStaff() > before));
    }

    private UIPurchaseButton GoTo(string action)
    {
        if (action == "a project") HirePeopleForIt();
        var (page, find) = Actions[action];
        OpenScreen(page);
        Assert.True(RunUntil(() => Manager.currentScreen?.screenType == page && !Manager.isChangingScreen));
        RunSeconds(.5f);
        var button = find(Manager.currentScreen!);
        button.showFinanceDialogBox = false;
        return button;
    }

    private void SetMoney(int money)
    {
        Run.Account.Arrange(call => call.Player[CurrencyType.Money] = money);
        Game.instance.financeManager.SetMoney(money, false);
    }

    private int Stored()
    {
        var money = 0;
        Run.Account.Arrange(call => money = call.Player.Money);
        return money;
    }
}

using Career;
using Engine;

namespace Tests.Interface;

public class WidgetTests : InterfaceTest
{
    private static UITopBar Bar => Manager.navigationBars.GetTopBar(Manager.navigationBars.GetActiveTopBar())!;
    private static WalletFigure Tokens => WalletFigure.Of(CurrencyType.Tokens);
    private static int ShownOnPage => Shown(Bar.GetFinanceWidget(CurrencyType.Tokens)!);
    private static int ShownOverDialogs => Shown(Dialogs.topBar.widgets[(int)CurrencyType.Tokens]!);

    private static int Shown(UINavBarFinanceWidget widget) => int.Parse(widget.amount.VisibleText, System.Globalization.NumberStyles.AllowThousands);

    /// <summary>Adds tokens to the wallet, with an animation whose first icon reaches the wallet's bar at once.</summary>
    private static void Win(int tokens)
    {
        UIGame.Current.Wallet[CurrencyType.Tokens] += tokens;
        Collect(tokens);
    }

    /// <summary>Confirms a payment that the backend doesn't reply to during the test.</summary>
    private static void Pay(Transaction price)
    {
        Dialogs.GetDialog<FinanceDialogBox>()!.Show(price, static () => TalkingToPlayfabDialogBox.ShowWhile(static () => true));
        ConfirmPrice();
    }

    private List<int> Sums(int frames) => [.. Enumerable.Range(0, frames).Select(_ =>
    {
        Run.World.RunFrames(1);
        return Tokens.Shown;
    })];

    private static void Send(int tokens) => Tokens.Gain(tokens, UINavigationParticleEffects.ParticleType.Tokens, Manager.currentScreen!.Node);

    private static void Collect(int tokens)
    {
        Send(tokens);
        WalletFigure.OnFirstParticleDeath((int)UINavigationParticleEffects.ParticleType.Tokens);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_reward_runs_out_while_the_wallet_counts_up_and_whoever_waits_hears_of_it_then(bool hasCell)
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Dialogs.topBar.Show(hideBackground: false);
        var (before, shownAtEnd) = (Tokens.Shown, 0);
        UIGame.Current.Wallet[CurrencyType.Tokens] += 500;
        Label amount;
        if (hasCell)
        {
            var cell = Put<RewardCell>();
            cell.Setup(RewardFaces.Currency(CurrencyType.Tokens, 500), RewardState.Ahead);
            amount = cell.value;
            Payout.Apply(new GlobalPlayerResult { rewardType = GlobalPlayerReward.RewardType.PaddockTokens, rewardValue = 500 }).Fly(cell.Node, OnPaid);
        }
        else
        {
            var pop = Put<UICurrencyPopWidget>();
            pop.Setup(CurrencyType.Tokens, 500);
            amount = pop.currencyAmount;
            pop.PopParticles(OnPaid);
        }
        Assert.True(RunUntil(() => Tokens.Shown > before + 100));
        Assert.InRange(int.Parse(amount.VisibleText.Trim(' ', '+')), 1, 450);
        Assert.True(RunUntil(() => shownAtEnd > 0));
        Assert.Equal((before + 500, before + 500), (shownAtEnd, ShownOverDialogs));

        void OnPaid() => shownAtEnd = ShownOnPage;
    }

    [Fact]
    public void The_bar_shows_what_the_wallet_holds_however_it_came_there()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        UIGame.Current.Wallet[CurrencyType.Tokens] += 70;
        Assert.True(RunUntil(IsRight));

        // An animation for tokens that the wallet's bar already shows doesn't add them a second time.
        Collect(70);
        RunSeconds(1);
        Assert.True(ShownOnPage < UIGame.Current.Balance(CurrencyType.Tokens));
        Assert.True(RunUntil(() => !Tokens.IsCounting));
        Assert.True(IsRight());

        static bool IsRight() => ShownOnPage == UIGame.Current.Balance(CurrencyType.Tokens);
    }

    [Fact]
    public void What_stands_beside_a_longer_sum_slides_aside_and_is_there_already_when_the_wallet_opens()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var dialog = Dialogs.GetDialog<TokensDialogBox>()!;
        dialog.Show();
        RunSeconds(1);
        UIGame.Current.Wallet[CurrencyType.Tokens] += 12_000;
        var way = Places(20);
        Assert.Equal(way.OrderDescending(), way);
        Assert.NotEqual(way[0], way[^1]);

        dialog.Hide();
        UIGame.Current.Wallet[CurrencyType.Tokens] += 12_000_000;
        RunSeconds(1);
        dialog.Show();
        Assert.Single(Places(20).Distinct());

        float[] Places(int frames) => [.. Enumerable.Range(0, frames).Select(_ =>
        {
            Run.World.RunFrames(1);
            return Dialogs.topBar.moneyObject.Rect.ScreenPosition.X;
        })];
    }

    [Fact]
    public void Whoever_is_put_to_work_is_counted_off_from_the_free_staff()
    {
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var bar = Dialogs.topBar;
        var (free, busy) = (UIGame.Current.AvailableStaff, UIGame.Current.BusyStaff);
        Pay(new() { staff = 5 });
        RunSeconds(1.2f);
        Assert.InRange(int.Parse(bar.staffWidget.amountText.VisibleText), free - 5, free - 1);
        Assert.InRange(int.Parse(bar.staffWidget.busyText.VisibleText), busy + 1, busy + 5);
    }

    [Fact]
    public void The_bar_shows_who_is_free_also_when_work_ends_on_the_open_page()
    {
        OpenScreen(UIScreenType.HQProjectsScreen);
        (UIGame.Current.AvailableStaff, UIGame.Current.BusyStaff) = (31, 9);
        Assert.True(RunUntil(() => (Bar.staffWidget.amountText.VisibleText, Bar.staffWidget.busyText.VisibleText) == ("31", "9")));
    }

    [Fact]
    public void A_countdown_by_minutes_counts_the_seconds_that_it_tells()
    {
        var label = Put<UIEditDeckDriverStatBar>().changeLabel;
        label.Node.Add<UITextCountdown>().Set(Services.Current.Clock.UtcNow.AddMinutes(9.5), UITextCountdown.TextUpdateRate.Minutes);
        RunSeconds(1);
        var before = label.Text;
        RunSeconds(2);
        Assert.NotEqual(before, label.Text);
    }

    [Fact]
    public void A_skill_that_traits_lift_above_its_bar_is_told_as_it_is()
    {
        var skill = Put<UIEditDeckDriverStatBar>();
        skill.SetupDriverStat(104, DriverBalanceData.DriverStats.Race);
        RunSeconds(1);
        Assert.Equal(("104", 1f), (skill.statValue.VisibleText, skill.slider.Value));
    }

    /// <summary>The label's text has a placeholder. Its value must still be known when the label becomes visible.</summary>
    [Fact]
    public void A_label_that_comes_into_view_says_what_it_was_given()
    {
        var page = new Node("Test");
        page.Add<Canvas>();
        new Ui(page).Name(out var water);
        page.SetActive(false);
        water.SetLocalisedText(Texts.WaterOf, new StringVariableParser { stringValue1 = "3%" });
        page.SetActive(true);
        Assert.Equal("Water 3%", water.Text);
    }

    [Fact]
    public void New_engines_come_one_after_the_other_and_the_last_leads_to_all()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var news = Dialogs.GetDialog<EngineUnlockedDialogBox>()!;
        Assert.True(news.Show(3));
        var first = news.upgradeEngineWidget.Data;
        Assert.False(news.gotoEngineScreenButton.Node.ActiveSelf);
        news.OnContinueButton();
        RunSeconds(.5f);
        Assert.True(news.IsActive() && news.gotoEngineScreenButton.Node.ActiveSelf && Dialogs.openDialogs.Contains(news));
        Assert.NotEqual(first, news.upgradeEngineWidget.Data);
        news.OnContinueButton();
        Assert.False(news.IsActive());
    }

    [Fact]
    public void What_is_still_to_be_collected_stands_in_no_wallet_before()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        var before = UIGame.Current.Balance(CurrencyType.Tokens);
        TalkingToPlayfabDialogBox.ShowWhile(() => !Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.IsActive());
        UIGame.Current.Wallet[CurrencyType.Tokens] += 70;
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(new());
        RunSeconds(1);
        Assert.Equal(before, ShownOverDialogs);
    }

    [Fact]
    public void A_dialog_that_opens_while_the_wallet_counts_lets_it_go_on()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var before = ShownOnPage;
        Win(500);
        RunSeconds(.3f);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        Run.World.RunFrames(1);
        Assert.InRange(ShownOverDialogs, before, before + 400);
        RunSeconds(2);
        Assert.Equal(before + 500, ShownOverDialogs);
    }

    [Fact]
    public void What_a_dialog_pays_while_the_wallet_still_counts_is_counted_on_top()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var before = ShownOnPage;
        Win(500);
        RunSeconds(1);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        Win(100);
        var sums = Sums(60);
        Assert.Equal(sums.Order(), sums);
        Assert.Equal((before + 600, before + 600), (sums[^1], ShownOverDialogs));
    }

    [Fact]
    public void A_price_is_counted_off_beside_what_still_comes_in()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var before = Tokens.Shown;
        Win(500);
        RunSeconds(.9f);
        Pay(new() { tokens = 30 });
        var sums = Sums(90);
        Assert.InRange(sums.Max(), before + 471, before + 500);
        Assert.Equal(before + 470, sums[^1]);

        // The backend still hasn't answered the payment when the player wins more tokens.
        Win(200);
        sums = Sums(90);
        Assert.Equal(sums.Order(), sums);
        Assert.Equal((before + 470, before + 670), (sums[0], sums[^1]));
    }

    [Fact]
    public void One_payout_does_not_hold_up_the_other()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Win(500);
        RunSeconds(.9f);
        var before = Tokens.Shown;
        UIGame.Current.Wallet[CurrencyType.Tokens] += 100;
        Send(100);
        Assert.InRange(Sums(30)[^1], before + 100, UIGame.Current.Balance(CurrencyType.Tokens) - 100);
    }

    [Fact]
    public void A_payout_calls_back_when_nothing_flies_or_its_dialog_closes()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var (pop, calls) = (Put<UICurrencyPopWidget>(), 0);
        pop.Setup(CurrencyType.ResearchPoints, 3);
        pop.PopParticles(() => calls++);
        Assert.True(RunUntil(() => calls == 1));
        pop.Setup(CurrencyType.Money, 40);
        pop.PopParticles(() => calls++);
        pop.Node.SetActive(false);
        Assert.Equal(2, calls);
    }

    [Fact]
    public void What_somebody_says_in_a_room_moves_up_with_him_when_another_one_leaves()
    {
        var room = Put<UILobbyMembersDetails>();
        Fill("Corvane", "Tin Hare", "Late Apex", "Lantern Row");
        room.OnNewChatMessage(new() { authorPlayfabID = "Tin Hare", chatOption = 5 });
        room.OnNewChatMessage(new() { authorPlayfabID = "Late Apex", chatOption = 1 });
        Fill("Corvane", "Late Apex", "Lantern Row");
        var speaker = Assert.Single(room.members, member => member.chat.Node.Active);
        Assert.Equal(("Late Apex", Localisation.Localise(Texts.Chat2)), (speaker.playfabID, speaker.chat.text.VisibleText));

        void Fill(params string[] people)
        {
            var places = people.Select(name => new LobbyPlace(LobbyPlaceState.Player, name, Id: name)).Concat(Enumerable.Repeat(new LobbyPlace(LobbyPlaceState.Bot), LobbyScreen.Places - people.Length));
            room.Setup(new("K7PXQ9MA", null, "", "", "", "", true, false, [.. places]), isHost: false);
        }
    }

    private sealed class NarrowButton : UIElement
    {
        public Button button = null!;

        protected override void Layout(Ui ui) => ui.Row(row => row.Button(out button, "Waiting for Second Breakfast").Wide(200)).Fill();
    }

    [Fact]
    public void Words_that_are_too_long_for_a_button_shrink_no_further_than_they_must()
    {
        var words = Put<NarrowButton>().button.Label;
        RunSeconds(1);
        Assert.InRange(words.Style.Size, 12, TextStyles.Button.Size - 2);
        Assert.False(words.Truncated);
        words.Style = words.Style with { Size = words.Style.Size + 2 };
        Assert.True(words.Truncated);
    }

    [Theory]
    [InlineData(200, false)]
    [InlineData(201, true)]
    public void Other_players_count_once_they_are_many(int online, bool shown)
    {
        UIGame.Current.PlayersOnline = online;
        Bar.Setup(new NavigationBarSettings { showPlayersOnline = true });
        Assert.Equal(shown, Bar.playersOnlineObject.ActiveSelf);
    }

    [Fact]
    public void The_countdown_to_a_race_shows_minutes_and_seconds()
    {
        UIGame.Current.TimeToRace = new TimeSpan(1, 5, 3);
        Bar.ShowRaceCountdown();
        Assert.Equal("05:03", Bar.raceCountdown.Text);
    }

    [Theory]
    [InlineData(0, "100")]
    [InlineData(UIFrontendStatBar.Performance, "120")]
    public void Only_performance_may_pass_the_end_of_its_bar(int stat, string text)
    {
        var bar = Put<UIFrontendStatBar>();
        bar.Setup(120, 0, 100, false, stat);
        RunSeconds(1.5f);
        Assert.Equal(text, bar.statValue.Text);
    }

    [Fact]
    public void A_choice_stops_at_its_ends_or_goes_round()
    {
        var choice = Put<UIArrowSelection>();
        var changes = 0;
        choice.Setup([1, 2, 3], () => changes++, ["one", "two", "three"]);
        Assert.False(choice.decrementButton.Interactable);
        choice.IncrementValue();
        choice.IncrementValue();
        Assert.Equal((3, 2, false), (choice.GetValue<int>(), changes, choice.incrementButton.Interactable));

        choice.isListCyclic = true;
        choice.Setup([1, 2, 3], () => changes++, ["one", "two", "three"]);
        choice.DecrementValue();
        Assert.Equal("three", choice.displayText[0].Text);
    }

    [Fact]
    public void A_portrait_code_keeps_its_person_and_unknown_colours_change_nothing()
    {
        foreach (var look in Samples.Faces) Assert.Equal(look, PortraitCode.Read(PortraitCode.Write(look, 3)));

        var body = Put<UICharacterPortraitBody>();
        var code = PortraitCode.Write(Samples.Faces[0], 3);
        body.SetDriverPortrait(PortraitData.Generate(code));
        var before = body.driverBody.bodyBase.color;
        code[(int)PortraitData.PortraitCodeIndex.TeamColour] = 250;
        body.SetDriverPortrait(PortraitData.Generate(code));
        Assert.Equal(before, body.driverBody.bodyBase.color);
    }

    [Fact]
    public void Names_of_other_players_are_never_read_as_markup()
    {
        LeaderboardPanel.Rows = _ => [new LeaderboardTableEntry(0, "<size=99>", default, 10, false)];
        OpenScreen(UIScreenType.LeaderboardScreen);
        Assert.Contains("<size=99>", Manager.currentScreen!.Node.Below<Label>().Select(label => label.VisibleText));

        var engine = Put<UIEngineInfoWidget>();
        engine.Setup("<size=99>", "", 0, 0, default, [], [], []);
        Assert.Equal("<size=99>", engine.title.VisibleText);
    }

    [Fact]
    public void A_long_list_keeps_few_rows_and_rests()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var screen = (ScoutingScreen)Manager.currentScreen!;
        screen.allToggle.On = true;
        RunSeconds(1);
        Assert.InRange(screen.Node.Below<UIDriverSearchEntry>().Count, 7, 20);

        var before = GC.GetAllocatedBytesForCurrentThread();
        Run.World.RunFrames(100);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 20_000);
    }

    [Fact]
    public void A_crate_counts_in_hundredths_without_a_9_before_the_last_place()
    {
        var timer = Put<CrateTimerEffect>();
        timer.Show(19.95f);
        Assert.Equal([1, 0, 0, 5], timer.digitMaterials.Select(digit => digit.GetFloat("_FrameNumber")));
    }

    /// <summary>The benchmark ignores the first frames of each graphics quality, because they would make a slow machine look fast.</summary>
    [Theory]
    [InlineData(30, VLTShared.GameEnums.Level.High)]
    [InlineData(22, VLTShared.GameEnums.Level.Low)]
    public void A_benchmark_stops_at_the_first_quality_that_runs_well(int framesPerSecond, VLTShared.GameEnums.Level found)
    {
        var benchmark = new GraphicsBenchmarker();
        benchmark.Start();
        while (benchmark.IsRunning)
        {
            Run.World.Frame(1f / framesPerSecond);
            benchmark.Update();
        }
        Assert.True(benchmark.GetResult(out var level));
        Assert.Equal(found, level);
    }
}

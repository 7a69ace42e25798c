/*
 * Checks single controls, and above all the token balance in the top bar while rewards, payments
 * and dialogs overlap. The real balance in the finance manager and the shown amount are separate:
 * ModifyCurrency changes the first, and the helpers Send and Collect animate the second. Two bars
 * show the amount, one on the page and one over the dialogs, and tests read their visible texts.
 * Expected amounts are relative to what was shown at the start, so they don't depend on the sample
 * balance. Most other controls are created on an empty page, set up and run for some frames before
 * they are read.
 */
using Career;
using Engine;

namespace Tests.Interface;

public class WidgetTests : InterfaceTest
{
    /// <summary>
    /// Looked up on each access, since another page can have another active top bar.
    /// </summary>
    private static UITopBar TopBar => Manager.navigationBars.GetTopBar(Manager.navigationBars.GetActiveTopBar())!;
    private static DisplayedBalance Tokens => DisplayedBalance.OfCurrency(CurrencyType.Tokens);
    private static int TokensShownOnPage => ReadAmount(TopBar.GetFinanceWidget(CurrencyType.Tokens)!);
    private static int TokensShownOverDialogs => ReadAmount(Dialogs.topBar.widgets[(int)CurrencyType.Tokens]!);

    /// <summary>
    /// Accepts digits and thousands separators, so "12,000" becomes 12000. A sign, a space or an
    /// empty text makes Parse throw, which fails the test.
    /// </summary>
    private static int ReadAmount(UINavBarFinanceWidget widget) => int.Parse(widget.amount.VisibleText,
        System.Globalization.NumberStyles.AllowThousands);

    /// <summary>
    /// Adds tokens to the player's balance. The top bar counts
    /// them up at once, without waiting for the first flying icon.
    /// </summary>
    private static void WinTokens(int tokens)
    {
        // Collect only animates the shown amount, so the real balance has to be changed
        // separately.
        Game.instance.financeManager.ModifyCurrency(tokens, CurrencyType.Tokens);
        Collect(tokens);
    }

    /// <summary>
    /// Opens the payment dialog and confirms the payment. The backend's
    /// reply never arrives, so the game keeps waiting for it.
    /// </summary>
    private static void Pay(Transaction price)
    {
        Dialogs.GetDialog<FinanceDialogBox>()!.Show(price,
            static () => TalkingToPlayfabDialogBox.ShowWhile(static () => true));
        // ConfirmPayment does nothing unless the last open dialog is a FinanceDialogBox, so the
        // dialog must be shown first.
        ConfirmPayment();
    }

    /// <summary>
    /// The collection expression runs the query at once, one frame per entry. The first entry is
    /// the amount after one frame, and 30 entries cover a second.
    /// </summary>
    private List<int> RecordShownTokenBalances(int frameCount) =>
    [
        .. Enumerable.Range(0, frameCount).Select(_ =>
        {
            Run.World.RunFrames(1);
            return Tokens.ShownAmount;
        })
    ];

    /// <summary>
    /// Starts the flying icons without changing the real balance. The tokens count as on their way
    /// until the first icon arrives.
    /// </summary>
    private static void Send(int tokens) => Tokens.AnimateGain(tokens, UINavigationParticleEffects.ParticleType.Tokens,
        Manager.currentScreen!.Node);

    /// <summary>
    /// Reports the arrival of the first icon by hand right after the start, so the counting doesn't
    /// depend on the icon's flight time.
    /// </summary>
    private static void Collect(int tokens)
    {
        Send(tokens);
        DisplayedBalance.OnFirstParticleDeath((int)UINavigationParticleEffects.ParticleType.Tokens);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void While_a_reward_is_paid_its_shown_amount_falls_as_the_balance_rises(bool isShownInRewardCell)
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Dialogs.topBar.Show(shouldHideBackground: false);
        var previousTokens = Tokens.ShownAmount;
        // Zero means that the callback hasn't come yet. This relies on the balance not being zero
        // after the payout.
        var tokensShownAtEnd = 0;
        Label amount;
        if (isShownInRewardCell)
        {
            var cell = AddToEmptyPage<RewardCell>();
            cell.Setup(RewardLooks.Currency(CurrencyType.Tokens, 500), RewardState.NotReached);
            amount = cell.value;
            // Payout.Apply is given the reward itself, and the test changes no balance on this
            // path. On the other path the widget only animates, so the test adds the 500 tokens
            // first.
            Payout.Apply(new GlobalPlayerResult
                    { rewardType = GlobalPlayerReward.RewardType.PaddockTokens, rewardValue = 500 })
                .FlyToWallet(cell.Node, OnPaid);
        }
        else
        {
            Game.instance.financeManager.ModifyCurrency(500, CurrencyType.Tokens);
            var rewardWidget = AddToEmptyPage<UICurrencyPopWidget>();
            rewardWidget.Setup(CurrencyType.Tokens, 500);
            amount = rewardWidget.currencyAmount;
            rewardWidget.PopParticles(OnPaid);
        }
        // Stops in the middle of the payout, when more than 100 of the 500 tokens have reached the
        // balance. By then the reward's own amount must have fallen noticeably but not to zero.
        // The limit of 450 leaves some tolerance, as 500 - 100 would be 400.
        Assert.True(RunUntil(() => Tokens.ShownAmount > previousTokens + 100));
        Assert.InRange(int.Parse(amount.VisibleText.Trim(' ', '+')), 1, 450);
        Assert.True(RunUntil(() => tokensShownAtEnd > 0));
        Assert.Equal((previousTokens + 500, previousTokens + 500), (tokensShownAtEnd, TokensShownOverDialogs));

        // Reads the top bar at the moment of the callback. If the callback came before the
        // counting had ended, the amount would be too small.
        void OnPaid() => tokensShownAtEnd = TokensShownOnPage;
    }

    [Fact]
    public void The_number_of_tokens_in_the_top_bar_always_ends_at_the_real_balance()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Game.instance.financeManager.ModifyCurrency(70, CurrencyType.Tokens);
        // The balance was changed without an animation, and the top bar must follow it by itself.
        Assert.True(RunUntil(IsBalanceShown));

        // The top bar already includes these 70 tokens, so their animation must not add them a second time.
        Collect(70);
        RunSeconds(1);
        // The shown number first falls below the balance and then climbs to it again. With a
        // balance of 570 it must end at 570, not at 640.
        Assert.True(TokensShownOnPage < Game.instance.financeManager.Get(CurrencyType.Tokens));
        Assert.True(RunUntil(() => !Tokens.IsAnimating));
        Assert.True(IsBalanceShown());

        static bool IsBalanceShown() => TokensShownOnPage == Game.instance.financeManager.Get(CurrencyType.Tokens);
    }

    [Fact]
    public void When_an_amount_in_the_top_bar_becomes_longer_the_amount_beside_it_moves_aside_smoothly()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var dialog = Dialogs.GetDialog<TokensDialogBox>()!;
        dialog.Show();
        RunSeconds(1);
        Game.instance.financeManager.ModifyCurrency(12_000, CurrencyType.Tokens);
        var positions = RecordPositions(20);
        // Sorting changes nothing if no position is to the right of the one before, so the money
        // moves to the left without jumping back.
        Assert.Equal(positions.OrderDescending(), positions);
        // If the money had jumped to its place in the first frame, all the positions would be
        // equal.
        Assert.NotEqual(positions[0], positions[^1]);

        dialog.Hide();
        // The amount grows while the dialog is hidden. When the dialog opens again, the money must
        // stand in its final place from the first frame on, without sliding there.
        Game.instance.financeManager.ModifyCurrency(12_000_000, CurrencyType.Tokens);
        RunSeconds(1);
        dialog.Show();
        Assert.Single(RecordPositions(20).Distinct());

        float[] RecordPositions(int frameCount) =>
        [
            .. Enumerable.Range(0, frameCount).Select(_ =>
            {
                Run.World.RunFrames(1);
                return Dialogs.topBar.moneyObject.Rect.ScreenPosition.X;
            })
        ];
    }

    [Fact]
    public void Staff_who_start_a_task_are_no_longer_counted_as_available()
    {
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var topBar = Dialogs.topBar;
        var free = Game.instance.headquarters.GetAvalibleStaff();
        var busy = Game.instance.headquarters.GetAssignedStaff();
        Pay(new() { staff = 5 });
        RunSeconds(1.2f);
        // The number may still be counting after 1.2 seconds, so any progress is accepted. With 20
        // free staff, 15 to 19 would pass. The lower limit catches staff who are subtracted twice.
        Assert.InRange(int.Parse(topBar.staffWidget.amountText.VisibleText), free - 5, free - 1);
        Assert.InRange(int.Parse(topBar.staffWidget.busyText.VisibleText), busy + 1, busy + 5);
    }

    [Fact]
    public void The_top_bar_updates_the_available_staff_when_work_ends_while_the_page_is_open()
    {
        OpenScreen(UIScreenType.HQProjectsScreen);
        var headquarters = Game.instance.headquarters;
        var free = headquarters.GetAvalibleStaff();
        // The contract's staff is set directly, without a call that could tell the top bar. The
        // bar has to notice the change by itself.
        Game.instance.player.team.driver1!.state.Contract!.Staff = 0;
        // Makes sure that the sample contract really had staff. Otherwise nothing would change,
        // and the wait below would prove nothing.
        Assert.True(headquarters.GetAvalibleStaff() > free);
        Assert.True(RunUntil(() => (TopBar.staffWidget.amountText.VisibleText, TopBar.staffWidget.busyText.VisibleText)
            == ($"{headquarters.GetAvalibleStaff()}", $"{headquarters.GetAssignedStaff()}")));
    }

    [Fact]
    public void A_countdown_that_shows_seconds_counts_every_second_even_if_it_is_set_to_update_once_a_minute()
    {
        var label = AddToEmptyPage<UIEditDeckDriverStatBar>().changeLabel;
        // With 9.5 minutes left the text includes seconds, which must take precedence over the
        // update rate of one minute.
        label.Node.Add<UITextCountdown>().Set(Services.Current.Clock.UtcNow.AddMinutes(9.5),
            UITextCountdown.TextUpdateRate.Minutes);
        RunSeconds(1);
        var previousText = label.Text;
        RunSeconds(2);
        Assert.NotEqual(previousText, label.Text);
    }

    [Fact]
    public void A_skill_above_the_maximum_of_its_bar_is_shown_with_its_real_value()
    {
        var skill = AddToEmptyPage<UIEditDeckDriverStatBar>();
        skill.SetupDriverStat(104, DriverBalanceData.DriverStats.Race);
        RunSeconds(1);
        // The text shows the real value, while the slider stops at 1, which is a full bar.
        Assert.Equal(("104", 1f), (skill.statValue.VisibleText, skill.slider.Value));
    }

    /// <summary>
    /// The label's text has a placeholder. Its value must still be known when the label becomes visible.
    /// </summary>
    [Fact]
    public void A_value_inserted_into_a_hidden_labels_text_is_still_there_when_the_label_appears()
    {
        var page = new Node("Test");
        page.Add<Canvas>();
        new UIBuilder(page).Name(out var water);
        // The order matters: the page is hidden before the text is set, so the label has to keep
        // the value 3% until it becomes active.
        page.SetActive(false);
        water.SetLocalisedText(Texts.WaterOf, new StringVariableParser { stringValue1 = "3%" });
        page.SetActive(true);
        Assert.Equal("Water 3%", water.Text);
    }

    [Fact]
    public void New_engines_are_announced_one_after_the_other_and_the_last_one_leads_to_the_engine_page()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var engineDialog = Dialogs.GetDialog<EngineUnlockedDialogBox>()!;
        Assert.True(engineDialog.Show(3));
        var first = engineDialog.upgradeEngineWidget.Data;
        // Another engine follows, so the button that leads to the engine page must stay hidden for
        // now.
        Assert.False(engineDialog.gotoEngineScreenButton.Node.IsSelfActive);
        engineDialog.OnContinueButton();
        RunSeconds(.5f);
        // The dialog stays open between two announcements. It must also still be listed in
        // openDialogs, and not just be visible.
        Assert.True(engineDialog.IsActive() && engineDialog.gotoEngineScreenButton.Node.IsSelfActive
            && Dialogs.openDialogs.Contains(engineDialog));
        Assert.NotEqual(first, engineDialog.upgradeEngineWidget.Data);
        engineDialog.OnContinueButton();
        Assert.False(engineDialog.IsActive());
    }

    [Fact]
    public void A_reward_that_is_still_to_be_collected_is_not_yet_included_in_the_shown_balance()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        var previousBalance = Game.instance.financeManager.Get(CurrencyType.Tokens);
        // The waiting dialog stays until the purchase dialog is active. It thus covers the moment
        // at which the tokens are added, and the purchase dialog takes over from it without a gap
        // in which the balance could be updated.
        TalkingToPlayfabDialogBox.ShowWhile(() => !Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.IsActive());
        Game.instance.financeManager.ModifyCurrency(70, CurrencyType.Tokens);
        Dialogs.GetDialog<PurchaseCompleteDialogBox>()!.Show(new());
        RunSeconds(1);
        Assert.Equal(previousBalance, TokensShownOverDialogs);
    }

    [Fact]
    public void A_dialog_that_opens_while_the_balance_counts_up_lets_it_continue()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var previousTokens = TokensShownOnPage;
        WinTokens(500);
        RunSeconds(.3f);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        Run.World.RunFrames(1);
        // The bar over the dialogs must join the running count. If it started at the real balance,
        // it would already show 500 more here.
        Assert.InRange(TokensShownOverDialogs, previousTokens, previousTokens + 400);
        RunSeconds(2);
        Assert.Equal(previousTokens + 500, TokensShownOverDialogs);
    }

    [Fact]
    public void A_reward_that_comes_while_the_balance_still_counts_up_is_added_to_the_count()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var previousTokens = TokensShownOnPage;
        WinTokens(500);
        RunSeconds(1);
        Dialogs.GetDialog<TokensDialogBox>()!.Show();
        // One second into the first count, the second reward raises its target from 500 to 600
        // above the start.
        WinTokens(100);
        var shownAmounts = RecordShownTokenBalances(60);
        // The list equals its sorted copy, so the shown amount didn't fall in any of the 60
        // frames.
        Assert.Equal(shownAmounts.Order(), shownAmounts);
        Assert.Equal((previousTokens + 600, previousTokens + 600), (shownAmounts[^1], TokensShownOverDialogs));
    }

    [Fact]
    public void A_payment_is_counted_down_even_while_a_reward_is_still_counted_up()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var previousTokens = Tokens.ShownAmount;
        WinTokens(500);
        RunSeconds(.9f);
        Pay(new() { tokens = 30 });
        var shownAmounts = RecordShownTokenBalances(90);
        // The count must first climb above its final value of 470 and then fall, so that the
        // player sees the payment. If the game merely lowered the target of the running count, the
        // maximum would be 470. More than 500 would mean that tokens were counted twice.
        Assert.InRange(shownAmounts.Max(), previousTokens + 471, previousTokens + 500);
        Assert.Equal(previousTokens + 470, shownAmounts[^1]);

        // The player wins more tokens before the backend has confirmed the payment.
        WinTokens(200);
        shownAmounts = RecordShownTokenBalances(90);
        Assert.Equal(shownAmounts.Order(), shownAmounts);
        Assert.Equal((previousTokens + 470, previousTokens + 670), (shownAmounts[0], shownAmounts[^1]));
    }

    [Fact]
    public void The_shown_balance_keeps_counting_up_while_another_reward_arrives()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        WinTokens(500);
        RunSeconds(.9f);
        var previousTokens = Tokens.ShownAmount;
        Game.instance.financeManager.ModifyCurrency(100, CurrencyType.Tokens);
        // Send is used instead of Collect, so the first icon of the second reward is still flying
        // while the first reward is being counted.
        Send(100);
        // In one second the first reward must add at least 100 more. The second must stay out
        // until its icons arrive: if the player started with 1000 tokens, the balance is now 1600
        // and at most 1500 may be shown.
        Assert.InRange(RecordShownTokenBalances(30)[^1], previousTokens + 100,
            Game.instance.financeManager.Get(CurrencyType.Tokens) - 100);
    }

    [Fact]
    public void The_currency_widget_calls_back_after_a_payout_even_if_it_shows_no_animation()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var payoutWidget = AddToEmptyPage<UICurrencyPopWidget>();
        var callCount = 0;
        payoutWidget.Setup(CurrencyType.ResearchPoints, 3);
        payoutWidget.PopParticles(() => callCount++);
        Assert.True(RunUntil(() => callCount == 1));
        payoutWidget.Setup(CurrencyType.Money, 40);
        payoutWidget.PopParticles(() => callCount++);
        // The widget is hidden before its animation gets a single frame. As no frame runs before
        // the assertion either, the callback must come from hiding it or earlier.
        payoutWidget.Node.SetActive(false);
        Assert.Equal(2, callCount);
    }

    [Fact]
    public void A_chat_message_moves_with_its_author_when_another_player_leaves_the_lobby()
    {
        var lobbyWidget = AddToEmptyPage<UILobbyMembersDetails>();
        Fill("Corvane", "Tin Hare", "Late Apex", "Lantern Row");
        lobbyWidget.OnNewChatMessage(new() { authorPlayfabID = "Tin Hare", chatOption = 5 });
        lobbyWidget.OnNewChatMessage(new() { authorPlayfabID = "Late Apex", chatOption = 1 });
        // "Late Apex" moves up from the third place to the second, where the message of "Tin Hare"
        // was shown. Messages that were tied to places would now appear beside the wrong player.
        Fill("Corvane", "Late Apex", "Lantern Row");
        var speakingMember = Assert.Single(lobbyWidget.members, member => member.chat.Node.Active);
        // Options are counted from zero, so option 1 is the text Chat2.
        Assert.Equal(("Late Apex", Localisation.Localise(Texts.Chat2)),
            (speakingMember.playfabID, speakingMember.chat.text.VisibleText));

        // Uses the names as player IDs too and fills the remaining places with bots. More names
        // than LobbyScreen.MaxPlayers would make Repeat throw, as the count would be negative.
        void Fill(params string[] playerNames)
        {
            var places = playerNames.Select(name => new LobbySlot(LobbySlotState.Player, name, Id: name))
                .Concat(Enumerable.Repeat(new LobbySlot(LobbySlotState.Bot),
                    LobbyScreen.MaxPlayers - playerNames.Length));
            lobbyWidget.Setup(new("K7PXQ9MA", null, "", "", "", "", true, false, [.. places]), isHost: false);
        }
    }

    /// <summary>
    /// A button whose text doesn't fit into its width of 200 at the normal size, so that the label
    /// has to shrink.
    /// </summary>
    private sealed class NarrowButton : UIElement
    {
        public Button button = null!;

        protected override void Layout(UIBuilder ui) =>
            ui.Row(row => row.Button(out button, "Waiting for Second Breakfast").Width(200)).Fill();
    }

    [Fact]
    public void A_text_that_is_too_long_for_a_button_shrinks_only_as_much_as_necessary()
    {
        var label = AddToEmptyPage<NarrowButton>().button.Label;
        RunSeconds(1);
        // The text must have shrunk by at least 2, so the larger size that is tried below is still
        // no larger than the normal one.
        Assert.InRange(label.Style.Size, 12, TextStyles.Button.Size - 2);
        Assert.False(label.IsTruncated);
        // If the text no longer fits when it is 2 larger, the size chosen before was less than 2
        // below the largest possible one.
        label.Style = label.Style with { Size = label.Style.Size + 2 };
        Assert.True(label.IsTruncated);
    }

    /// <summary>
    /// The two cases lie on either side of the limit: exactly 200 players are still hidden.
    /// </summary>
    [Theory]
    [InlineData(200, false)]
    [InlineData(201, true)]
    public void The_number_of_players_online_is_shown_only_if_it_is_above_200(int onlinePlayerCount, bool isShown)
    {
        Game.instance.titleDataManager.numberOfOnlinePlayers = onlinePlayerCount;
        TopBar.Setup(new NavigationBarSettings { showPlayersOnline = true });
        Assert.Equal(isShown, TopBar.playersOnlineObject.IsSelfActive);
    }

    [Fact]
    public void The_countdown_to_a_race_shows_minutes_and_seconds()
    {
        TopBar.ShowRaceCountdown();
        // The format keeps minutes and seconds and drops the hours, so 1:05:00 would appear as
        // 05:00. In a TimeSpan format the colon has to be escaped.
        Assert.Equal($@"{Game.instance.raceQueueManager.GetTimeToRace():mm\:ss}", TopBar.raceCountdown.Text);
    }

    [Theory]
    [InlineData(0, "100")]
    [InlineData(UIFrontendStatBar.Performance, "120")]
    public void Only_the_performance_stat_may_exceed_the_maximum_of_its_bar(int stat, string text)
    {
        var statBar = AddToEmptyPage<UIFrontendStatBar>();
        // The value 120 is above the maximum of 100. An ordinary stat is cut to 100, while the
        // performance keeps its 120.
        statBar.Setup(120, 0, 100, false, stat);
        RunSeconds(1.5f);
        Assert.Equal(text, statBar.statValue.Text);
    }

    [Fact]
    public void A_selection_with_arrow_buttons_stops_at_both_ends_unless_it_is_cyclic()
    {
        var selection = AddToEmptyPage<UIArrowSelection>();
        var changeCount = 0;
        selection.Setup([1, 2, 3], () => changeCount++, ["one", "two", "three"]);
        Assert.False(selection.decrementButton.Interactable);
        selection.IncrementValue();
        selection.IncrementValue();
        // Two steps lead from 1 to 3 with two callbacks, so Setup itself must not have called
        // back.
        Assert.Equal((3, 2, false), (selection.GetValue<int>(), changeCount, selection.incrementButton.Interactable));

        selection.isListCyclic = true;
        // Setup returns the selection to the first entry. From there one step back wraps around to
        // "three", while from the old position it would lead to "two".
        selection.Setup([1, 2, 3], () => changeCount++, ["one", "two", "three"]);
        selection.DecrementValue();
        Assert.Equal("three", selection.displayText[0].Text);
    }

    [Fact]
    public void A_face_survives_encoding_and_decoding_and_unknown_team_colours_are_ignored()
    {
        foreach (var face in SampleGameData.SamplePortraits)
            Assert.Equal(face, PortraitLookCodec.Decode(PortraitLookCodec.Encode(face, 3)));

        var body = AddToEmptyPage<UICharacterPortraitBody>();
        var code = PortraitLookCodec.Encode(SampleGameData.SamplePortraits[0], 3);
        // The body first gets a known colour, so that there is one to keep when the code with the
        // unknown colour follows.
        body.SetDriverPortrait(PortraitData.Generate(code));
        var previousColour = body.driverBody.bodyBase.color;
        code[(int)PortraitData.PortraitCodeIndex.TeamColour] = 250;
        body.SetDriverPortrait(PortraitData.Generate(code));
        Assert.Equal(previousColour, body.driverBody.bodyBase.color);
    }

    [Fact]
    public void Names_of_other_players_are_never_read_as_markup()
    {
        OpenScreen(UIScreenType.LeaderboardScreen);
        var leaderboards = Game.instance.leaderboards;
        // Waits for the running request, whose reply could otherwise replace the row that is
        // changed below.
        Assert.True(RunUntil(() => !leaderboards.isRunning));
        leaderboards.tables[LeaderboardType.League].Rows[0].DisplayName = "<size=99>";
        Manager.currentScreen!.Refresh();
        // VisibleText is what remains after markup has been read. If the name were taken for a
        // tag, it would be missing there.
        Assert.Contains("<size=99>",
            Manager.currentScreen!.Node.GetAllBelow<Label>().Select(label => label.VisibleText));

        var engine = AddToEmptyPage<UIEngineInfoWidget>();
        engine.Setup("<size=99>", "", 0, 0, default, [], [], []);
        Assert.Equal("<size=99>", engine.title.VisibleText);
    }

    /// <summary>The operator of a server can publish more prizes than the game's own.</summary>
    [Fact]
    public void The_leaderboard_shows_any_number_of_prizes()
    {
        // Twelve ranges of 8 percent each: 0 to 8, 8 to 16, and so on up to 88 to 96. The entries
        // with index 10 and 11 demote the player.
        var prizes = Enumerable.Range(0, 12).Select(range => new LeaderboardRewardEntry
        {
            positionPercStart = 8 * range, positionPercEnd = 8 * range + 8,
            action = range < 10 ? LeaderboardRewardAction.None : LeaderboardRewardAction.Demote,
        }).ToList();
        Game.instance.titleDataManager.LoadTitleData(new()
        {
            [TitleDataManager.LEADERBOARD_REWARDS_TABLE] =
                VLTShared.Json.Write(new Dictionary<string, List<LeaderboardRewardEntry>> { ["Bronze"] = prizes }),
        });
        OpenScreen(UIScreenType.LeaderboardScreen);
        var panel = ((LeaderboardScreen)Manager.currentScreen!).rewards;
        // Only active entries count, because the panel may contain inactive ones as well.
        Assert.Equal(12, panel.entries.Count(entry => entry.Node.IsSelfActive));
        // The line belongs directly before the first entry that demotes, which is the one with
        // index 10.
        Assert.Equal(panel.entries[10].Node.Index - 1, panel.demotionLine.Index);

        var scrollView = panel.Node.GetAllBelow<ScrollView>().Single();
        // Scrolled down by hand, so that the panel has an offset to reset when it shows another
        // leaderboard.
        scrollView.Offset = new(0, 100);
        panel.Setup(LeaderboardType.Global);
        Assert.True(scrollView.Offset.Y == 0, "Another leaderboard's prizes must be shown from the first one.");
    }

    [Fact]
    public void A_long_list_creates_few_rows_and_hardly_allocates_memory()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var screen = (ScoutingScreen)Manager.currentScreen!;
        screen.allToggle.On = true;
        RunSeconds(1);
        // The list creates rows for its visible part and not for every driver. Fewer than 7 would
        // leave gaps, and more than 20 would mean that rows aren't reused.
        Assert.InRange(screen.Node.GetAllBelow<UIDriverSearchEntry>().Count, 7, 20);

        // Tests have no sound files, and the game would look for them in every frame.
        AudioManager.instance.Node.SetActive(false);
        // The counter covers this thread alone, and the lists have already been built, so it
        // measures frames in which nothing changes. The limit of 20,000 bytes for 100 frames
        // allows 200 bytes per frame on average.
        var allocatedBytesBefore = GC.GetAllocatedBytesForCurrentThread();
        Run.World.RunFrames(100);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocatedBytesBefore, 0, 20_000);
    }

    [Fact]
    public void A_click_in_scouting_opens_the_driver_whose_name_is_in_the_row()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var screen = (ScoutingScreen)Manager.currentScreen!;
        screen.interestedToggle.On = true;
        RunSeconds(1);
        // Scrolling and then changing the filter makes the rows change their drivers. A row that
        // updated its driver but not its name, or the reverse, would show up in the comparison.
        screen.osaList.scrollView.Offset = new(0, 400);
        RunSeconds(1);
        screen.allToggle.On = true;
        RunSeconds(1);
        // No click is made here. The test compares the name in each active row with the driver
        // that the row holds.
        Assert.All(screen.Node.GetAllBelow<UIDriverSearchEntry>(shouldIncludeInactive: false),
            row => Assert.Equal(row.lastName.Text, row.Driver!.LastName));
    }

    /// <summary>
    /// Seconds are not rounded up to a minute: 99 seconds are one full minute and 39 seconds. From
    /// one hour on, the hours are added without a leading zero.
    /// </summary>
    [Theory]
    [InlineData(53, "00:53")]
    [InlineData(99, "01:39")]
    [InlineData(3600, "1:00:00")]
    public void The_countdown_to_a_race_counts_full_minutes(int seconds, string text) =>
        Assert.Equal(text, RaceCountdownTexts.Text(TimeSpan.FromSeconds(seconds)));

    [Fact]
    public void A_crate_timer_deliberately_shows_0_instead_of_9_in_its_first_three_digits()
    {
        var timer = AddToEmptyPage<CrateTimerEffect>();
        timer.Show(19.95f);
        // The digits of 19.95 are 1, 9, 9 and 5. The nines in the second and third place become 0,
        // and the last digit stays as it is.
        Assert.Equal([1, 0, 0, 5], timer.digitMaterials.Select(digit => digit.GetFloat("_FrameNumber")));
    }

    /// <summary>
    /// After each change of quality, the benchmark waits two seconds before it measures
    /// the frame rate. It mustn't count the frames in this time. Otherwise it would
    /// divide too many frames by too little time, and a slow machine would seem fast.
    /// </summary>
    [Theory]
    [InlineData(30, VLTShared.GameEnums.Level.High)]
    [InlineData(22, VLTShared.GameEnums.Level.Low)]
    public void The_graphics_benchmark_chooses_the_first_quality_that_runs_well(int framesPerSecond,
        VLTShared.GameEnums.Level expectedLevel)
    {
        var benchmark = new GraphicsBenchmarker();
        benchmark.Start();
        // Every simulated frame takes the same time whatever quality is set. At 30 frames per
        // second the first quality is good enough. At 22 no change helps, so the benchmark goes
        // down until it ends at Low.
        while (benchmark.IsRunning)
        {
            Run.World.RunFrame(1f / framesPerSecond);
            benchmark.Update();
        }
        Assert.True(benchmark.GetResult(out var level));
        Assert.Equal(expectedLevel, level);
    }

    /// <summary>A hint that was closed counts as read, and isn't shown again.</summary>
    [Fact]
    public void A_double_click_opens_a_hint_and_does_not_close_it_again()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        var hint = AddToEmptyPage<TutorialTooltip>();
        // Places the hint's canvas on the tutorial layer, above the page, so that the click
        // reaches its button.
        hint.Node.Parent!.Get<Canvas>()!.SortingOrder = UIScenes.TutorialLayer;
        hint.Setup(new() { Control = "ScoutingScreen.interestedToggle", Text = nameof(Texts.HintScouting) });
        hint.Setup();
        hint.OnUpdate();
        Assert.True(Run.World.Click(hint.openButton));
        RunSeconds(.3f);
        // The opened hint may now cover its button, so the second click of the double click is
        // sent to the button directly.
        Run.World.ClickEvenIfCovered(hint.openButton.Node);
        Assert.True(hint.IsVisible);
        // A later ordinary click must still close the hint, so the button may ignore the second
        // click but not stop working.
        Assert.True(Run.World.Click(hint.openButton));
        Assert.False(hint.IsVisible);
    }
}

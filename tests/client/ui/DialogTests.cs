namespace Tests.Interface;

public class DialogTests : InterfaceTest
{
    private static GenericConfirmationDialogBox Question => Dialogs.GetDialog<GenericConfirmationDialogBox>()!;

    [Fact]
    public void A_question_may_ask_the_next_one()
    {
        var answers = new List<string>();
        Question.Show(null, "No", () =>
        {
            answers.Add("first");
            Question.Show(null, "No", () => answers.Add("second"), "Yes", "Really?", "Sure?");
        }, "Yes", "Sell the car?", "Sell?");
        Dialogs.OnContinueButton();
        Assert.True(Question.IsActive());
        Dialogs.OnContinueButton();
        Assert.Equal(["first", "second"], answers);
        Assert.False(Question.IsActive());
    }

    /// <summary>The countdown to a race closes all dialogs, even while the wallet still counts up a payment. No news may open after that.</summary>
    [Fact]
    public void Whoever_is_called_to_his_race_while_he_is_paid_reads_no_news_there()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var paid = Dialogs.GetDialog<DriverCompensationDialogBox>()!;
        SampleCareer.Show(paid);
        paid.OnContinueButton();
        Assert.True(RunUntil(() => WalletFigure.Of(Career.CurrencyType.Tokens).IsCounting));
        Dialogs.HideAll(false);
        RunSeconds(1);
        Assert.Empty(Dialogs.openDialogs);
    }

    [Fact]
    public void A_room_that_is_gone_takes_only_its_own_question_along()
    {
        var rooms = PlayWithFriends.instance;
        rooms.lobbyManager.AskToLeave();
        rooms.Reset();
        Assert.False(Question.IsActive());

        rooms.lobbyManager.AskToLeave();
        Question.Show(null, "", () => { }, "Yes", "The race was abandoned.", "Called off");
        rooms.Reset();
        Assert.True(Question.IsActive());
    }

    [Theory]
    [InlineData("", true)]
    [InlineData("No", false)]
    public void The_back_key_leaves_a_question_and_answers_no_notice(string cancel, bool stays)
    {
        var answers = 0;
        Question.Show(null, cancel, () => answers++, "Yes", "The race is over.", "Over");
        Dialogs.OnAndroidBackButton();
        Assert.Equal((stays, 0), (Question.IsActive(), answers));
    }

    [Fact]
    public void What_a_page_refuses_is_not_read_on_the_next_one()
    {
        GmaManager.ShowBannedStratEquippedPopup();
        Assert.True(Question.IsActive());
        OpenScreen(UIScreenType.ScoutingScreen);
        Assert.False(Question.IsActive());
        GenericConfirmationDialogBox.ShowMessage("Race cancelled", "You have your fee back.", "OK");
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(Question.IsActive());
    }

    [Fact]
    public void Words_of_the_last_question_do_not_stay()
    {
        Question.Show(null, "No", () => { }, "Yes", "It is expensive.", "Buy?");
        Question.Show(null, "No", () => { }, "Yes", "", null);
        Assert.Equal(("", ""), (Question.title.Text, Question.text.Text));
    }

    [Fact]
    public void What_opened_last_stays_in_front_when_another_dialog_is_made()
    {
        var (below, above) = (Dialogs.GetDialog<PartMaterialsDialogBox>()!, Dialogs.GetDialog<FinanceDialogBox>()!);
        below.Show();
        above.Show(new() { title = Texts.BuildPart, money = 95 }, null);
        Assert.False(Dialogs.GetDialog<StaffDialogBox>()!.IsActive());
        Assert.True(above.Node.Index > below.Node.Index);
    }

    [Fact]
    public void A_list_begins_at_its_top_when_its_dialog_opens_again()
    {
        var unlocks = Dialogs.GetDialog<UnlocksDialogBox>()!;
        unlocks.Show(1, 0, true);
        var list = unlocks.Node.FirstBelow<Engine.ScrollView>()!;
        list.Offset = new(0, 300);
        unlocks.Hide();
        unlocks.Show(2, 0, true);
        Assert.Equal(default, list.Offset);
    }

    [Fact]
    public void Whoever_waits_for_an_answer_is_not_let_go_by_that_of_another_question()
    {
        var waiting = Dialogs.GetDialog<TalkingToPlayfabDialogBox>()!;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 2);
        BackendCalls.Send(server => server.CustomEngine_MarkAsSeen(), _ => { }, blocksInput: true);
        var isAsking = true;
        TalkingToPlayfabDialogBox.ShowWhile(() => isAsking);
        isAsking = false;
        PlayFabUtils.OnErrorCallback(new() { Message = "Full.", Endpoint = "Another" });
        RunSeconds(.1f);
        Assert.True(waiting.IsActive());
        FaultyBackend.Repair();
        Assert.True(RunUntil(() => !waiting.IsActive()));
    }

    /// <summary>
    /// The dialog that blocks input during a request is closed before the reply is handled.
    /// Otherwise a tutorial step, for example, wouldn't open, because a dialog covers the page.
    /// </summary>
    [Fact]
    public void Whoever_hears_that_something_is_done_finds_no_dialog_in_his_way()
    {
        var isHeld = new List<bool>();
        PlayFabUtils.SendRequest(new Career.GetInventoryRequest(), _ => isHeld.Add(Dialogs.IsDialogOpen()), blocksInput: true);
        Assert.True(Dialogs.IsDialogOpen());
        Assert.True(RunUntil(() => isHeld.Count == 1));
        Manager.ChangeScreen(UIScreenType.HireStaffScreen, () => isHeld.Add(Dialogs.IsDialogOpen()));
        Assert.True(Dialogs.IsDialogOpen());
        Assert.True(RunUntil(() => isHeld.Count == 2));
        Assert.DoesNotContain(true, isHeld);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_page_below_is_not_seen_between_a_question_and_the_next_one_that_its_answer_brings(bool waits)
    {
        var wasSeen = false;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, .06f);
        Question.Show(null, "No", () =>
        {
            PlayFabUtils.SendRequest(new Career.GetInventoryRequest(), _ => Question.Show(null, "No", null, "Yes", "It has become dearer.", "Still?"), blocksInput: waits);
        }, "Yes", "Sell the car?", "Sell?");
        Dialogs.OnContinueButton();
        Assert.True(RunUntil(() =>
        {
            wasSeen |= !Question.IsActive() && !Run.World.IsPictureHeld;
            return Question.IsActive();
        }));
        Assert.False(wasSeen);
    }

    /// <summary>An offer may end while the machine sleeps. Its dialog then closes in the very long frame after that.</summary>
    [Fact]
    public void What_lies_behind_a_dialog_is_seen_a_frame_later_however_long_the_last_one_took()
    {
        Question.Show(null, "", null, "OK", "The race is over.", "Over");
        Run.World.Frame(600);
        Dialogs.OnContinueButton();
        Run.World.Frame();
        Assert.False(Run.World.IsPictureHeld);
    }

    [Fact]
    public void The_screen_stays_hidden_until_the_last_dialog_closes()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        static bool Seen() => Manager.currentScreen!.canvases.All(canvas => canvas.Enabled);
        var unlocks = Dialogs.GetDialog<UnlocksDialogBox>()!;
        (unlocks.hideScreenCanvases, Question.hideScreenCanvases) = (true, true);
        SampleDialogs.Show(typeof(UnlocksDialogBox));
        Question.Show(null, "No", () => { }, "Yes", "", "Sure?");
        Question.Show(null, "No", () => { }, "Yes", "", "Quite sure?");
        Assert.Equal(2, Dialogs.openDialogs.Count);
        Assert.False(Seen());

        Dialogs.OnBackButton();
        Assert.Same(unlocks, Assert.Single(Dialogs.openDialogs));
        Assert.False(Seen());
        unlocks.Hide();
        Assert.True(Seen());
        Assert.Empty(Dialogs.openDialogs);
    }

    [Fact]
    public void Every_dialog_with_a_way_back_takes_it() => Assert.All(UIScenes.DialogClasses.Values.Where(type => Dialogs.GetDialog(type)!.backButtons.Length > 0),
        type => Assert.NotEqual(typeof(UIDialogBox), type.GetMethod(nameof(UIDialogBox.OnBackButton))!.DeclaringType));
}

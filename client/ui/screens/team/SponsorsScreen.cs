using Career;

/// <summary>The sponsors, one after the other: sign, race, collect.</summary>
public class SponsorsScreen : UIScreen
{
    private const int FirstTiers = 4, MostTiers = 6;

    public SponsorObjectiveWidget[] widgets;
    public Label sponsorComplete;

    protected override void Layout(Ui ui) => ui.Shop(page =>
    {
        screenName = Texts.Sponsors;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Row(row => widgets = row.Many<SponsorObjectiveWidget>(MostTiers), 16, stretch: true).Fill(24, 88, 24, 72);
        foreach (var widget in widgets) new Placed(widget.Node).Grow();
        page.Ui.Name(out sponsorComplete, Texts.SponsorsAllPaid, Ink.Good).AlongFoot(24, 24, 24, 24);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        Refresh(Game.instance.userDataManager.sponsorData);
    }

    public void Refresh(SponsorPlayerData sponsorData)
    {
        var bonuses = Game.instance.headquarters.bonuses;
        var tiers = FirstTiers + (bonuses?.GetBonus(FrontendBonuses.Type.Sponsor_Slot_5) ?? 0) + (bonuses?.GetBonus(FrontendBonuses.Type.Sponsor_Slot_6) ?? 0);
        for (var i = 0; i < widgets.Length; i++)
        {
            widgets[i].SetActive(i < tiers);
            if (i < tiers) widgets[i].Setup(i, sponsorData);
        }
        sponsorComplete.SetActive(sponsorData.state == SponsorState.Locked);
    }

    /// <summary>What came back replaces what was known.</summary>
    public static void Keep(SponsorPlayerData sponsorData)
    {
        Game.instance.userDataManager.SetSponsorData(sponsorData);
        if (UIManager.instance.currentScreen is SponsorsScreen screen) screen.Refresh(sponsorData);
    }
}

/// <summary>Sponsors are the companies whose boards stand along the circuits.</summary>
public static class SponsorLogos
{
    private static readonly string[] Colours =
        ["F0735F", "F4D03A", "7FA8FF", "5FD0B5", "F2B32A", "F9A15E", "8CA6FF", "F2EFE8", "C39BF0", "7FE0D2", "BFBAC6", "83D457"];

    public static void SetLogoByID(Label logo, int id)
    {
        if (id < 0 || id >= Colours.Length) return;
        (logo.Text, logo.Color) = (TrackSigns.Sponsor(id), Theme.Hex(Colours[id]));
    }
}

/// <summary>What a sponsor pays, with all that the factory adds to it.</summary>
public static class SponsorPay
{
    public static int Money(SponsorSeriesData reward) => reward.money + (Game.instance.headquarters.bonuses?.GetSponsorMoneyBonus() ?? 0);
    public static int Tokens(SponsorSeriesData reward) => reward.tokens + (Game.instance.headquarters.bonuses?.GetSponsorPaddockBonus() ?? 0);
}

/// <summary>One sponsor of the row, from the first offer to the money.</summary>
public class SponsorObjectiveWidget : UIElement
{
    public enum State { NotReady, Ready, WaitRaceToCollect, ReadyToCollect, Collected, Loading, InProgress }

    public Label title, logoImages, about;
    public UICurrencyPopWidget collectCashReward, collectPaddockReward;
    public Node rewards;
    public UITextCountdown inProgressCountdown;
    public Button signBtn, collectBtn;
    private Label _countdown = null!;
    private Icon _sign = null!;
    private SponsorPlayerData mSponsorData = new();
    private SponsorSeriesData? mReward;
    private State mState;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Column(column =>
        {
            column.Small(out title);
            column.Heading(out logoImages).Shrinks(15);
            column.Space(8);
            column.Body(out about);
            column.Clock(out _countdown);
            column.Space();
            column.Icon(out _sign, "contract", 88);
            column.Space();
            column.Column(pay =>
            {
                pay.Add(out collectCashReward).Tall(32);
                pay.Add(out collectPaddockReward).Tall(32);
                collectCashReward.currencyAmount.Horizontal = collectPaddockReward.currencyAmount.Horizontal = Align.Start;
            }, 4).Fit().As(out rewards);
            column.Space(8);
            column.Button(out signBtn, Texts.SeeOffers).Tall(48);
            column.Main(out collectBtn, Texts.Collect, "").Tall(48);
        }, 8).Pad(20, 20, 20, 20).Fill();
        inProgressCountdown = _countdown.Node.Add<UITextCountdown>();
        inProgressCountdown.text = _countdown;
    }

    protected override void OnCreate()
    {
        signBtn.Clicked.Wire(OnSign);
        collectBtn.Clicked.Wire(OnCollect);
    }

    public void Setup(int index, SponsorPlayerData inSponsorData)
    {
        mSponsorData = inSponsorData;
        title.Say(Texts.SponsorNumber, index + 1);
        var mine = index == inSponsorData.tier;
        var objective = mine ? Game.instance.sponsorManager.GetSponsorByID(inSponsorData.sponsorID) : null;
        mReward = objective?.seriesData.ElementAtOrDefault(Game.instance.player.playerChampionshipData.currentSeriesID);
        if (SponsorManager.HasObjectiveExpired(inSponsorData)) inSponsorData.state = SponsorState.Complete;
        logoImages.Text = "";
        if (objective != null) SponsorLogos.SetLogoByID(logoImages, objective.logoID);

        if (inSponsorData.state == SponsorState.Locked || index < inSponsorData.tier) SetState(State.Collected);
        else if (!mine) SetState(State.NotReady);
        else
            SetState(inSponsorData.state switch
            {
                SponsorState.Complete => AfterTheEnd, SponsorState.InProgress => State.InProgress, SponsorState.Choosing => State.Ready, _ => mState,
            });
    }

    private State AfterTheEnd => mSponsorData.raceComplete ? State.ReadyToCollect : State.WaitRaceToCollect;

    private void SetState(State inState)
    {
        mState = inState;
        about.Say(inState switch
        {
            State.NotReady => Texts.SponsorComesLater, State.Ready => Texts.SponsorTwoOffers, State.WaitRaceToCollect => Texts.SponsorWantsRace,
            State.InProgress => Texts.SponsorPaysIn, State.Collected => Texts.SponsorPaid, _ => "",
        });
        (_sign.Name, _sign.Color) = inState switch
        {
            State.NotReady => ("lock", Theme.Bone), State.Collected => ("check", Theme.Good), State.Ready => ("contract", Theme.Amber),
            State.ReadyToCollect => ("cash", Theme.Good), State.WaitRaceToCollect => ("flag", Theme.Bone), _ => ("clock", Theme.Bone),
        };
        signBtn.SetActive(inState == State.Ready);
        collectBtn.SetActive(inState == State.ReadyToCollect);
        collectBtn.Interactable = true;
        _countdown.SetActive(inState == State.InProgress);
        Node.Pale(inState == State.NotReady ? .62f : 1);
        if (inState == State.InProgress) inProgressCountdown.Set(ServerTime.GetCorrectedLocalTimeOffset(mSponsorData.endTime), UITextCountdown.TextUpdateRate.Seconds);
        var pays = mReward != null && inState is State.InProgress or State.WaitRaceToCollect or State.ReadyToCollect;
        rewards.SetActive(pays);
        if (!pays) return;
        collectCashReward.SetActive(mReward!.money > 0);
        collectCashReward.Setup(CurrencyType.Money, SponsorPay.Money(mReward));
        collectPaddockReward.SetActive(mReward.tokens > 0);
        collectPaddockReward.Setup(CurrencyType.Tokens, SponsorPay.Tokens(mReward));
    }

    protected override void OnFrame()
    {
        if (mState == State.InProgress && SponsorManager.HasObjectiveExpired(mSponsorData)) SetState(AfterTheEnd);
    }

    private void OnSign() => BackendCalls.Send<SponsorOptionResponse>("Sponsor_GetOptions_2024.1.0", new RequestBase(),
        offers => UIManager.instance.dialogBoxManager.GetDialog<SponsorSelectDialogBox>()?.Show(offers), waits: true);

    private void OnCollect() => BackendCalls.Send<SponsorCollectionResponse>("Sponsor_Collect_2024.1.0", new RequestRushProject(), result =>
    {
        Game.instance.userDataManager.SetSponsorData(result.playerData);
        Game.instance.financeManager.ParsePlayerRewardResult(result.reward);
        collectBtn.Interactable = false;
        // The next sponsor comes once the money has arrived.
        void Next() => SponsorsScreen.Keep(result.playerData);
        if (collectPaddockReward.Node.ActiveSelf) collectPaddockReward.PopParticles(collectCashReward.Node.ActiveSelf ? null : Next);
        if (collectCashReward.Node.ActiveSelf) collectCashReward.PopParticles(Next);
    }, waits: true);
}

/// <summary>Two companies offer themselves; one pays money, the other tokens.</summary>
public class SponsorSelectDialogBox : UIDialogBox
{
    public SponsorSelectOption[] options;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.ChooseSponsor);
        dialog.Content.Row(row => options = row.Many<SponsorSelectOption>(2), 16, stretch: true).Tall(230);
        foreach (var option in options) new Placed(option.Node).Grow();
        dialog.Close(out var close);
        backButtons = [close];
    });

    public void Show(SponsorOptionResponse response)
    {
        Open();
        options[0].Setup(this, response.A, 0);
        options[1].Setup(this, response.B, 1);
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}

/// <summary>One of the two offers.</summary>
public class SponsorSelectOption : UIElement
{
    public Label logo, cashReward, paddockReward, hoursText;
    public Button signBtn;
    private SponsorSelectDialogBox? mDialog;
    private int mObjectiveIndex;

    protected override void Layout(Ui ui) => ui.Column(column =>
    {
        column.Heading(out logo).Shrinks(15);
        column.Name(out cashReward);
        column.Name(out paddockReward);
        column.Space();
        column.Fact(out hoursText, Texts.SponsorStays, "clock");
        column.Main(out signBtn, Texts.Sign, "").Tall(48);
    }, 8).Pad(16, 16, 16, 16).On(Surface.Well).Fill();

    protected override void OnCreate() => signBtn.Clicked.Wire(OnSign);

    public void Setup(SponsorSelectDialogBox inDialog, SponsorObjective inObjective, int inObjectiveIndex)
    {
        (mDialog, mObjectiveIndex) = (inDialog, inObjectiveIndex);
        var (series, tier) = (Game.instance.player.playerChampionshipData.currentSeriesID, Game.instance.userDataManager.sponsorData.tier);
        SponsorLogos.SetLogoByID(logo, inObjective.logoID);
        var reward = inObjective.seriesData[series];
        cashReward.SetActive(reward.money > 0);
        cashReward.Text = ChampionshipLooks.Money(SponsorPay.Money(reward), true);
        paddockReward.SetActive(reward.tokens > 0);
        paddockReward.Text = $"{UIConstants.TOKEN_ICON} +{SponsorPay.Tokens(reward)}";
        hoursText.Text = GameUtility.FormatTimeSpan(Game.instance.sponsorManager.GetSponsorLength(tier, series));
    }

    private void OnSign()
    {
        mDialog?.Hide();
        BackendCalls.Send<SponsorPlayerData>("Sponsor_SelectOption_2024.1.0", new RequestSponsorSelectOption { optionIndex = mObjectiveIndex }, SponsorsScreen.Keep, waits: true);
    }
}

/// <summary>Tells a team that has come far enough that companies would pay for a place on its cars.</summary>
public class SponsorsUnlockedDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Sign("contract", Ink.Good);
        dialog.Title(Texts.SponsorsOpen);
        dialog.Body(Texts.SponsorsOpenInfo);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
    });

    public void Show() => Open();

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        Hide();
        Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}

/// <summary>The sponsors on the home screen: what the current one waits for.</summary>
public class UIHomeScreenSponsors : Component
{
    public Tile tile = null!;
    private float _next;

    public void Refresh()
    {
        _next = 0;
        OnFrame();
    }

    /// <summary>Once a second, for the clock.</summary>
    protected override void OnFrame()
    {
        if ((_next -= Clock.RealDelta) > 0 || !Game.IsActiveAndComplete()) return;
        _next = 1;
        var opens = Game.instance.titleDataManager.balanceDataTable.sponsorsUnlockTier;
        var data = Game.instance.userDataManager.sponsorData;
        var open = Game.instance.player.playerChampionshipData.currentSeriesID >= opens;
        var over = data.state == SponsorState.Complete || SponsorManager.HasObjectiveExpired(data);
        var text = !open ? Words(Texts.HomeOpensInTier, opens + 1)
            : over ? Words(data.raceComplete ? Texts.HomeSponsorPays : Texts.HomeSponsorRace)
            : data.state == SponsorState.Choosing ? Words(Texts.HomeSponsorOffers)
            : data.state == SponsorState.Locked ? Words(Texts.SponsorPaid)
            : $"{Words(Texts.SponsorPaysIn)} {RaceClock.Text(ServerTime.GetCorrectedLocalTimeOffset(data.endTime) - Services.Current.Clock.UtcNow)}";
        tile.Setup("contract", Theme.Hex("8FD66B"), Texts.Sponsors, text, open && (over && data.raceComplete || data.state == SponsorState.Choosing) ? 1 : 0);
        tile.button.Interactable = open;
    }

    private static string Words(string text, int number = 0)
    {
        StringVariableParser.intValue1 = number;
        return Localisation.Localise(text);
    }
}

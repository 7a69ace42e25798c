using Career;
using SkiaSharp;

/// <summary>
/// Shows the sponsors, who come one after another: the player signs one, races, and
/// collects the payment. Icons show which ones have paid and which are still to come.
/// </summary>
public class SponsorsScreen : UIScreen
{
    private const int MaxTiers = 6;

    public CarStage stage;
    public SponsorObjectiveWidget[] widgets;
    public Node sponsorComplete;
    private Label mTurn = null!;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Sponsors;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Add(out stage).Fill();
        Icon[] icons = [];
        page.Ui.Column(tiers =>
        {
            tiers.Row(steps =>
            {
                steps.TextLine(out mTurn, "", TextColour.Bone);
                steps.Space();
                icons = new Icon[MaxTiers];
                for (var i = 0; i < MaxTiers; i++) steps.Icon(out icons[i], "lock", 20);
            }, 16).Pad(24, 0, 24, 0).Tall(44).On(Surface.Panel);
            tiers.Box(place =>
            {
                widgets = place.Many<SponsorObjectiveWidget>(MaxTiers);
                for (var i = 0; i < MaxTiers; i++)
                {
                    widgets[i].Node.Rect.Fill();
                    widgets[i].Step = icons[i];
                }
                place.Column(done =>
                {
                    done.Space();
                    done.Row(sign => sign.Icon("check", 44, TextColour.Good), along: Align.Centre);
                    done.Body(out var text, Texts.SponsorsAllPaid, TextColour.Bone);
                    (text.Style, text.Horizontal) = (TextStyles.NameL, Align.Centre);
                    done.Space();
                }, 16).Pad(24).Fill().On(Surface.Panel).As(out sponsorComplete);
            }).Grow();
        }, 12, name: "Tiers").BottomRight(24, 24, 420, 312);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        stage.Open(CarRenderManager.instance.GetPlayerLiveryData());
    }

    public override void OnExit()
    {
        stage.Close();
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        // The next sponsor is only shown once the payment of the last one has been collected.
        if (Array.Exists(widgets, widget => widget.isCollecting)) return;
        var sponsorData = Game.instance.userDataManager.sponsorData;
        var tiers = Game.instance.headquarters.bonuses.GetSponsorTiers();
        for (var i = 0; i < widgets.Length; i++)
        {
            widgets[i].Step.SetActive(i < tiers);
            widgets[i].SetActive(i < tiers);
            if (i < tiers) widgets[i].Setup(i, sponsorData);
        }
        var isOver = sponsorData.state == SponsorState.Locked;
        sponsorComplete.SetActive(isOver);
        mTurn.SetLocalisedText(Texts.SponsorNumber, Math.Min(sponsorData.tier + 1, tiers), tiers);
    }

    /// <summary>Stores the sponsors' new state from the backend's reply, and updates the page.</summary>
    public static void Keep(SponsorPlayerData sponsorData)
    {
        Game.instance.userDataManager.SetSponsorData(sponsorData);
        if (UIManager.instance.currentScreen is not SponsorsScreen screen) return;
        screen.Refresh();
        // The car on the page shows the new sponsor's name at once, and no longer that of one who has paid.
        screen.stage.Open(CarRenderManager.instance.GetPlayerLiveryData());
    }
}

/// <summary>What a sponsor pays this team.</summary>
public static class SponsorPay
{
    public static int Money(SponsorSeriesData reward) => reward.GetMoney(Game.instance.headquarters.bonuses);
    public static int Tokens(SponsorSeriesData reward) => reward.GetTokens(Game.instance.headquarters.bonuses);

    /// <summary>The colour of the case that stands for a sponsor's payment. It is open once the payment is due.</summary>
    public static SKColor CaseColour(int tier) => Theme.Series[Math.Min(tier, Theme.Series.Length - 1)];
}

/// <summary>One sponsor, from his offers to his payment. Only the current sponsor is shown.</summary>
public class SponsorObjectiveWidget : UIElement
{
    public enum State { NotReady, Ready, WaitRaceToCollect, ReadyToCollect, Collected, Loading, InProgress }

    public Label about;
    public UICurrencyPopWidget collectCashReward, collectPaddockReward;
    public Node rewards;
    public UITextCountdown inProgressCountdown;
    public Button signBtn, collectBtn;
    private Node mWaits = null!;
    private Icon mSign = null!;
    private SponsorBoard mBoard = null!;
    private SponsorPlayerData mSponsorData = new();
    private SponsorSeriesData? mReward;
    private State mState;

    public bool isCollecting { get; private set; }

    /// <summary>The sponsor's icon in the row of all sponsors.</summary>
    public Icon Step { get; set; } = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.Put("Board", out mBoard).AlongTop(76, 0);
        ui.Icon(out mSign, "contract", 44).AlongTop(44, 26);
        ui.Text(out about, "", TextStyles.NameM, align: Align.Centre).AlongBottom(22, 40, 8, 8);
        ui.Column(column =>
        {
            column.Row(pay =>
            {
                pay.Add(out collectCashReward).Tall(44).Grow(2.2f);
                pay.Add(out collectPaddockReward).Tall(44).Grow();
                collectCashReward.currencyAmount.Horizontal = Align.Start;
                collectPaddockReward.currencyAmount.Horizontal = Align.End;
                collectCashReward.currencyAmount.Style = TextStyles.Title with { Size = 36 };

                // The text can shrink, because sponsors pay millions in the higher tiers.
                new Placed(collectCashReward.currencyAmount.Node).ShrinkToFit(20);
                collectPaddockReward.currencyAmount.Style = TextStyles.NameL;
            }, 8).Tall(48).As(out rewards);
            column.Row(wait =>
            {
                wait.TextLine(Texts.SponsorPaysIn).Grow();
                wait.Clock(out _).With(out inProgressCountdown);
            }).Tall(44).As(out mWaits);
            column.Space();
            column.Main(out signBtn, Texts.SeeOffers, "").Tall(56);
            column.Main(out collectBtn, Texts.Collect, "").Tall(56);
        }, 8).Fill(24, 92, 24, 24);
    }

    protected override void OnCreate()
    {
        signBtn.Clicked.AddPermanent(OnSign);
        collectBtn.Clicked.AddPermanent(OnCollect);
    }

    public void Setup(int index, SponsorPlayerData inSponsorData)
    {
        mSponsorData = inSponsorData;
        var mine = index == inSponsorData.tier;
        var objective = mine ? Game.instance.sponsorManager.GetSponsorByID(inSponsorData.sponsorID) : null;
        mReward = objective?.GetSeriesReward(Game.instance.player.playerChampionshipData.currentSeriesID);
        if (SponsorManager.HasObjectiveExpired(inSponsorData)) inSponsorData.state = SponsorState.Complete;
        mBoard.Sponsor = objective?.logoID ?? -1;

        if (inSponsorData.state == SponsorState.Locked || index < inSponsorData.tier) SetState(State.Collected);
        else if (!mine) SetState(State.NotReady);
        else
            SetState(inSponsorData.state switch
            {
                SponsorState.Complete => AfterTheEnd,
                SponsorState.InProgress => State.InProgress,
                SponsorState.Choosing => State.Ready,
                _ => mState,
            });
    }

    private State AfterTheEnd => mSponsorData.raceComplete ? State.ReadyToCollect : State.WaitRaceToCollect;

    private void SetState(State inState)
    {
        mState = inState;
        SetActive(inState is not (State.NotReady or State.Collected));
        (Step.Name, Step.Color) = inState switch
        {
            State.Collected => ("check", Theme.Good),
            State.NotReady => ("lock", Theme.Bone3),
            State.Ready => ("contract", Theme.Bone),
            State.ReadyToCollect => ("cash", Theme.Amber),
            State.WaitRaceToCollect => ("flag", Theme.Bone),
            _ => ("clock", Theme.Bone),
        };
        about.SetLocalisedText(inState switch { State.Ready => Texts.SponsorTwoOffers, State.WaitRaceToCollect => Texts.SponsorWantsRace, _ => "" });
        signBtn.SetActive(inState == State.Ready);
        collectBtn.SetActive(inState == State.ReadyToCollect);
        collectBtn.Interactable = true;
        mWaits.SetActive(inState == State.InProgress);

        // As long as no sponsor has been chosen, shows a text instead of his board.
        var asks = inState == State.Ready;
        mBoard.SetActive(!asks);
        mSign.SetActive(asks);
        (about.Style, about.Wrap, about.MaxLines) = (asks ? TextStyles.NameL : TextStyles.NameM, asks, asks ? 2 : 1);
        if (asks) new Placed(about.Node).AlongTop(60, 86, 24, 24);
        else new Placed(about.Node).AlongBottom(22, 32, 24, 24);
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

    private void OnSign() => BackendCalls.Send(server => server.Sponsor_GetOptions(),
        offers => UIManager.instance.dialogBoxManager.GetDialog<SponsorSelectDialogBox>()?.Show(offers), blocksInput: true);

    /// <summary>Whether the player can watch an advert to get twice the payment. Always false, because there are no adverts for this.</summary>
    public static bool CanWatchAd => false;

    private void OnCollect()
    {
        if (CanWatchAd && mReward != null) UIManager.instance.dialogBoxManager.GetDialog<DoubleSponsorDialogBox>()?.Show(mReward);
        else
        {
            (isCollecting, collectBtn.Interactable) = (true, false);
            Collect(collectCashReward, collectPaddockReward, () => isCollecting = false, () => (isCollecting, collectBtn.Interactable) = (false, true));
        }
    }

    public static void Collect(UICurrencyPopWidget cash, UICurrencyPopWidget tokens, Action? onDone, Action onFailed) =>
        BackendCalls.Send(server => server.Sponsor_Collect(new()), result =>
        {
            Game.instance.userDataManager.SetSponsorData(result.playerData);
            Game.instance.financeManager.ParsePlayerRewardResult(result.reward);
            var paid = false;
            if (tokens.Node.ActiveSelf) tokens.PopParticles(Next);
            if (cash.Node.ActiveSelf) cash.PopParticles(Next);
            if (!tokens.Node.ActiveSelf && !cash.Node.ActiveSelf) Next();

            // Runs once, when the first of the two animations has ended. The other one is only a few frames behind.
            void Next()
            {
                if (paid) return;
                paid = true;
                onDone?.Invoke();
                SponsorsScreen.Keep(result.playerData);
            }
        }, onFailed, blocksInput: true);
}

/// <summary>A sponsor's advertising board, as it is seen along the circuits.</summary>
public sealed class SponsorBoard : CachedGraphic
{
    /// <summary>The sponsor's number; -1 if there is no sponsor yet.</summary>
    public int Sponsor { get; set { if (field != value) { field = value; Invalidate(); } } } = -1;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Sponsor < 0) return;
        var (name, ground, colour) = TrackSigns.LookOf(Sponsor);
        using var shape = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCorner);
        canvas.Save();
        canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(box, Shapes.Down(box, Theme.Mix(ground, SKColors.White, .08f), Theme.Mix(ground, Theme.Dark0, .16f)));
        TrackSigns.Write(canvas, name, colour, box.Inset(box.Width * .1f, box.Height * .27f));
        canvas.Restore();
        SurfaceGraphic.LastLight(canvas, box);
    }
}

/// <summary>One of the two sponsors between which the player can choose.</summary>
public class SponsorSelectOption : UIElement
{
    public Label cashReward, paddockReward, hoursText;
    public SponsorBoard logo;
    public Icon caseImage;
    public Button signBtn;
    private SponsorSelectDialogBox? mDialog;
    private int mObjectiveIndex;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.Put("Logo", out logo).AlongTop(84);
        ui.Column(column =>
        {
            column.Title(out cashReward).ShrinkToFit(26);
            column.Row(more =>
            {
                more.Heading(out paddockReward).Grow();
                more.Icon(out caseImage, "case", 44);
            }, 8, Align.End).Tall(44);
            column.Space();
            column.Fact(out hoursText, Texts.SponsorStays, "clock");
            column.Button(out signBtn, Texts.Sign).Tall(48);
        }, 8).Fill(20, 100, 20, 20);
    }

    protected override void OnCreate() => signBtn.Clicked.AddPermanent(OnSign);

    public void Setup(SponsorSelectDialogBox inDialog, SponsorObjective inObjective, int inObjectiveIndex)
    {
        (mDialog, mObjectiveIndex) = (inDialog, inObjectiveIndex);
        var (series, tier) = (Game.instance.player.playerChampionshipData.currentSeriesID, Game.instance.userDataManager.sponsorData.tier);
        logo.Sponsor = inObjective.logoID;
        caseImage.Color = SponsorPay.CaseColour(tier);
        var reward = inObjective.GetSeriesReward(series);
        cashReward.SetActive(reward.money > 0);
        cashReward.Text = GameUtility.Cash(SponsorPay.Money(reward), true);
        paddockReward.SetActive(reward.tokens > 0);
        paddockReward.Text = $"{UIConstants.TOKEN_ICON} +{SponsorPay.Tokens(reward)}";
        hoursText.Text = GameUtility.FormatTimeSpan(Game.instance.sponsorManager.GetSponsorLength(tier, series));
    }

    private void OnSign()
    {
        mDialog?.Hide();
        BackendCalls.Send(server => server.Sponsor_SelectOption(new() { optionIndex = mObjectiveIndex }), signed =>
        {
            SponsorsScreen.Keep(signed);
            TeamNews.OfferReminder();
        }, blocksInput: true);
    }
}

/// <summary>The tile for sponsors on the home screen. It says when the current sponsor pays, or what the player has to do first.</summary>
public class UIHomeScreenSponsors : Component
{
    public Tile tile = null!;
    private float _next;

    public void Refresh()
    {
        _next = 0;
        OnFrame();
    }

    /// <summary>Updates the tile once a second, because it shows a countdown.</summary>
    protected override void OnFrame()
    {
        if ((_next -= Clock.RealDelta) > 0 || !Game.IsActiveAndComplete()) return;
        _next = 1;
        var opens = Game.instance.titleDataManager.balanceDataTable.sponsorsUnlockTier;
        var data = Game.instance.userDataManager.sponsorData;
        var open = Game.instance.player.playerChampionshipData.currentSeriesID >= opens;
        var over = data.state == SponsorState.Complete || SponsorManager.HasObjectiveExpired(data);
        var text = !open ? Localisation.Format(Texts.HomeOpensInTier, opens + 1)
            : over ? Localisation.Localise(data.raceComplete ? Texts.HomeSponsorPays : Texts.HomeSponsorRace)
            : data.state == SponsorState.Choosing ? Localisation.Localise(Texts.HomeSponsorOffers)
            : data.state == SponsorState.Locked ? Localisation.Localise(Texts.SponsorPaid)
            : $"{Localisation.Localise(Texts.SponsorPaysIn)} {GameUtility.FormatTimeSpan(ServerTime.GetCorrectedLocalTimeOffset(data.endTime) - Services.Current.Clock.UtcNow)}";
        tile.Setup(over ? "case-open" : "case", SponsorPay.CaseColour(data.tier), Texts.Sponsors, text, open && (over && data.raceComplete || data.state == SponsorState.Choosing) ? 1 : 0);
        tile.button.Interactable = open;
    }
}

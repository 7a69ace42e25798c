/*
 * Takes the player through one sponsor after another: two offers, a contract that runs for a time,
 * a race, and the payment. SponsorsScreen gives the stored SponsorPlayerData to one widget per
 * slot, and each widget derives its state from it. Signing and collecting send a request to the
 * backend, and both replies go through ApplySponsorUpdate, which stores the new data before it
 * refreshes the page. While a payment is being collected, a flag in the widget holds Refresh back,
 * so it has to be cleared before that update. The home screen's tile reads the same stored data by
 * itself.
 */
using Career;
using SkiaSharp;

/// <summary>
/// Shows the team's sponsors. They come one after another: the player signs a sponsor, races,
/// and collects the payment. Icons show which sponsors have paid and which are still to come.
/// </summary>
public class SponsorsScreen : UIScreen
{
    /// <summary>
    /// So many widgets and icons are built in advance. Refresh shows as many as the headquarters
    /// allow: with 4 slots, numbers 0 to 3 are set up, and 4 and 5 are hidden.
    /// </summary>
    private const int MaxSponsors = 6;

    public CarShowcase stage;
    public SponsorObjectiveWidget[] widgets;
    public Node sponsorComplete;
    private Label mSponsorCounterLabel = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Sponsors;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Add(out stage).Fill();
        // Filled while the row of steps is built and read when the widgets are, so the row has to
        // be built first.
        Icon[] icons = [];
        page.Ui.Column(sponsorsColumn =>
        {
            sponsorsColumn.Row(steps =>
            {
                steps.TextLine(out mSponsorCounterLabel, "", TextColour.Bone);
                steps.Space();
                icons = new Icon[MaxSponsors];
                for (var i = 0; i < MaxSponsors; i++) steps.Icon(out icons[i], "lock", 20);
            }, 16).Pad(24, 0, 24, 0).Height(44).On(Surface.Panel);
            sponsorsColumn.Box(place =>
            {
                // The widgets lie on top of each other in one place. This works because SetState
                // hides those whose sponsor has paid or is still to come.
                widgets = place.AddMany<SponsorObjectiveWidget>(MaxSponsors);
                for (var i = 0; i < MaxSponsors; i++)
                {
                    widgets[i].Node.Rect.Fill();
                    widgets[i].ProgressIcon = icons[i];
                }
                place.Column(done =>
                {
                    done.Space();
                    done.Row(checkMarkRow => checkMarkRow.Icon("check", 44, TextColour.Good), alignment: Align.Centre);
                    done.Body(out var text, Texts.SponsorsAllPaid, TextColour.Bone);
                    text.Style = TextStyles.NameLarge;
                    text.Horizontal = Align.Centre;
                    done.Space();
                }, 16).Pad(24).Fill().On(Surface.Panel).GetNode(out sponsorComplete);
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
        // Opened at each visit and closed in OnExit; Prepare runs once, in OnStart.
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
        // Keeps showing the last sponsor until his payment has been collected.
        if (Array.Exists(widgets, widget => widget.isCollectingReward)) return;
        var sponsorData = Game.instance.userDataManager.sponsorData;
        var sponsorSlotCount = Game.instance.headquarters.bonuses.GetSponsorSlotCount();
        for (var i = 0; i < widgets.Length; i++)
        {
            // The icon lies outside the widget, so hiding the widget doesn't hide it.
            widgets[i].ProgressIcon.SetActive(i < sponsorSlotCount);
            widgets[i].SetActive(i < sponsorSlotCount);
            // Has to come after SetActive, because Setup hides the widget again unless its sponsor
            // is the current one.
            if (i < sponsorSlotCount) widgets[i].Setup(i, sponsorData);
        }
        // In this state each widget's Setup chooses Collected and hides it, which leaves the place
        // free for this message.
        var haveAllSponsorsPaid = sponsorData.state == SponsorState.Locked;
        sponsorComplete.SetActive(haveAllSponsorsPaid);
        // Tiers count from 0, so tier 1 of 4 slots reads as 2 of 4. The minimum keeps a tier of 4,
        // past the last slot, from reading as 5 of 4.
        mSponsorCounterLabel.SetLocalisedText(Texts.SponsorNumber, Math.Min(sponsorData.tier + 1, sponsorSlotCount),
            sponsorSlotCount);
    }

    /// <summary>Stores the sponsors' new state from the backend's reply, and updates the page.</summary>
    public static void ApplySponsorUpdate(SponsorPlayerData sponsorData)
    {
        // Stored even if another screen is open by now. It has to come first, because Refresh
        // reads the data from userDataManager and not from this parameter.
        Game.instance.userDataManager.SetSponsorData(sponsorData);
        if (UIManager.instance.currentScreen is not SponsorsScreen screen) return;
        screen.Refresh();
        // Shows the car again, so that it has the new sponsor's name instead of the previous one's.
        screen.stage.Open(CarRenderManager.instance.GetPlayerLiveryData());
    }
}

/// <summary>Calculates how much money and how many tokens a sponsor pays the player's team.</summary>
public static class SponsorPaymentCalculator
{
    /// <summary>
    /// Hands the headquarters' bonuses to the calculation, so anything that shows a payment should
    /// use this number and not reward.money.
    /// </summary>
    public static int GetMoney(SponsorSeriesData reward) =>
        reward.GetMoneyAtContractEnd(Game.instance.headquarters.bonuses);

    public static int GetTokens(SponsorSeriesData reward) =>
        reward.GetTokensAtContractEnd(Game.instance.headquarters.bonuses);

    /// <summary>
    /// The colour of the money case that is shown for a sponsor's payment. Each sponsor has a colour of his own.
    /// </summary>
    public static SKColor GetMoneyBriefcaseColour(int tier) => Theme.Series[Math.Min(tier, Theme.Series.Length - 1)];
}

/// <summary>
/// Shows one sponsor, from the choice between two offers to his
/// payment. Only the widget of the current sponsor is visible.
/// </summary>
public class SponsorObjectiveWidget : UIElement
{
    /// <summary>
    /// What the widget shows, derived from the stored data and not saved itself. The current
    /// sponsor goes from Ready through InProgress to ReadyToCollect, with WaitRaceToCollect in
    /// between if the time is up before the race is complete. Earlier sponsors are Collected, later
    /// ones NotReady.
    /// </summary>
    public enum State { NotReady, Ready, WaitRaceToCollect, ReadyToCollect, Collected, Loading, InProgress }

    public Label statusLabel;
    public UICurrencyPopWidget collectCashReward, collectPaddockReward;
    public Node rewards;
    public UITextCountdown inProgressCountdown;
    public Button signBtn, collectBtn;
    private Node mCountdownRow = null!;
    private Icon mContractIcon = null!;
    private AdvertisingBoard mAdvertisingBoard = null!;
    private SponsorPlayerData mSponsorData = new();
    /// <summary>
    /// Null for a sponsor who isn't the current one, and then SetState shows no payment.
    /// </summary>
    private SponsorSeriesData? mReward;
    private State mState;

    /// <summary>
    /// True from the click on the button until the first animation has ended or the request has
    /// failed. SponsorsScreen.Refresh changes nothing during that time.
    /// </summary>
    public bool isCollectingReward { get; private set; }

    /// <summary>The sponsor's icon in the row of all sponsors.</summary>
    public Icon ProgressIcon { get; set; } = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Put("Board", out mAdvertisingBoard).AlongTop(76, 0);
        ui.Icon(out mContractIcon, "contract", 44).AlongTop(44, 26);
        ui.Text(out statusLabel, "", TextStyles.NameMedium, alignment: Align.Centre).AlongBottom(22, 40, 8, 8);
        ui.Column(column =>
        {
            column.Row(pay =>
            {
                pay.Add(out collectCashReward).Height(44).Grow(2.2f);
                pay.Add(out collectPaddockReward).Height(44).Grow();
                collectCashReward.currencyAmount.Horizontal = Align.Start;
                collectPaddockReward.currencyAmount.Horizontal = Align.End;
                collectCashReward.currencyAmount.Style = TextStyles.Title with { Size = 36 };

                // The text can shrink, because sponsors pay millions in the higher tiers.
                new PlacedElement(collectCashReward.currencyAmount.Node).ShrinkToFit(20);
                collectPaddockReward.currencyAmount.Style = TextStyles.NameLarge;
            }, 8).Height(48).GetNode(out rewards);
            column.Row(countdownRow =>
            {
                countdownRow.TextLine(Texts.SponsorPaysIn).Grow();
                countdownRow.Countdown(out _).With(out inProgressCountdown);
            }).Height(44).GetNode(out mCountdownRow);
            column.Space();
            column.MainButton(out signBtn, Texts.SeeOffers, "").Height(56);
            column.MainButton(out collectBtn, Texts.Collect, "").Height(56);
        }, 8).Fill(24, 92, 24, 24);
    }

    protected override void OnCreate()
    {
        signBtn.Clicked.AddPermanent(OnSign);
        collectBtn.Clicked.AddPermanent(OnCollect);
    }

    /// <summary>
    /// ProgressIcon must have been assigned before, because SetState writes to it even if the
    /// widget itself gets hidden.
    /// </summary>
    public void Setup(int index, SponsorPlayerData inSponsorData)
    {
        mSponsorData = inSponsorData;
        var isCurrentTier = index == inSponsorData.tier;
        // The stored sponsorID belongs to the current tier. Other widgets get no objective, and so
        // neither a payment nor a board.
        var objective = isCurrentTier ? Game.instance.sponsorManager.GetSponsorByID(inSponsorData.sponsorID) : null;
        mReward = objective?.GetSeriesReward(Game.instance.player.playerChampionshipData.currentSeriesID);
        // Comes before the state is chosen, so that a contract whose time has run out is treated
        // as complete and not as still in progress.
        if (SponsorManager.HasObjectiveExpired(inSponsorData)) inSponsorData.state = SponsorState.Complete;
        mAdvertisingBoard.SponsorIndex = objective?.logoID ?? -1;

        // With tier 2 of 4 slots, sponsors 0 and 1 have been collected, number 2 follows the
        // stored state, and number 3 isn't ready. Locked is checked first because it makes all of
        // them collected, whatever the tier.
        if (inSponsorData.state == SponsorState.Locked || index < inSponsorData.tier)
            SetState(State.Collected);
        else if (!isCurrentTier)
            SetState(State.NotReady);
        else
            SetState(inSponsorData.state switch
            {
                SponsorState.Complete => StateAfterCountdown,
                SponsorState.InProgress => State.InProgress,
                SponsorState.Choosing => State.Ready,
                _ => mState,
            });
    }

    /// <summary>
    /// The end of the countdown isn't enough for a payment: the player also has to complete a race.
    /// </summary>
    private State StateAfterCountdown => mSponsorData.raceComplete ? State.ReadyToCollect : State.WaitRaceToCollect;

    private void SetState(State inState)
    {
        mState = inState;
        // Hiding the widget doesn't end the method, because the icon in the row of steps still has
        // to change.
        SetActive(inState is not (State.NotReady or State.Collected));
        (ProgressIcon.Name, ProgressIcon.Color) = inState switch
        {
            State.Collected => ("check", Theme.Good),
            State.NotReady => ("lock", Theme.FaintTextColour),
            State.Ready => ("contract", Theme.Bone),
            State.ReadyToCollect => ("cash", Theme.Amber),
            State.WaitRaceToCollect => ("flag", Theme.Bone),
            _ => ("clock", Theme.Bone),
        };
        statusLabel.SetLocalisedText(inState switch
        {
            State.Ready => Texts.SponsorTwoOffers, State.WaitRaceToCollect => Texts.SponsorWantsRace, _ => ""
        });
        signBtn.SetActive(inState == State.Ready);
        collectBtn.SetActive(inState == State.ReadyToCollect);
        // OnCollect switches the button off, so it is made usable again for the next time it
        // appears.
        collectBtn.Interactable = true;
        mCountdownRow.SetActive(inState == State.InProgress);

        // Shows a text instead of a sponsor's board until the player has chosen a sponsor.
        var hasNoSponsor = inState == State.Ready;
        mAdvertisingBoard.SetActive(!hasNoSponsor);
        mContractIcon.SetActive(hasNoSponsor);
        // One label does two jobs: a large text of up to two lines in place of the board, or a
        // single line near the bottom. Style, wrapping and position are set in both cases, because
        // the widget can change from one to the other.
        statusLabel.Style = hasNoSponsor ? TextStyles.NameLarge : TextStyles.NameMedium;
        statusLabel.Wrap = hasNoSponsor;
        statusLabel.MaxLines = hasNoSponsor ? 2 : 1;
        if (hasNoSponsor)
            new PlacedElement(statusLabel.Node).AlongTop(60, 86, 24, 24);
        else
            new PlacedElement(statusLabel.Node).AlongBottom(22, 32, 24, 24);
        // The end time is the server's, so it is corrected for the local clock before the
        // countdown uses it.
        if (inState == State.InProgress)
            inProgressCountdown.Set(ServerTime.GetCorrectedLocalTimeOffset(mSponsorData.endTime),
                UITextCountdown.TextUpdateRate.Seconds);
        // The alternatives after "is" form one pattern, so the check for null applies to all three
        // states. The code below relies on this when it reads mReward.
        var shouldShowRewards = mReward != null
            && inState is State.InProgress or State.WaitRaceToCollect or State.ReadyToCollect;
        rewards.SetActive(shouldShowRewards);
        if (!shouldShowRewards) return;
        // An amount of 0 hides its half. Collect later reads these active states to decide which
        // animations to play.
        collectCashReward.SetActive(mReward!.money > 0);
        collectCashReward.Setup(CurrencyType.Money, SponsorPaymentCalculator.GetMoney(mReward));
        collectPaddockReward.SetActive(mReward.tokens > 0);
        collectPaddockReward.Setup(CurrencyType.Tokens, SponsorPaymentCalculator.GetTokens(mReward));
    }

    protected override void OnFrame()
    {
        // Handles a countdown that ends while the page is open, without waiting for a Refresh.
        // SetState leaves InProgress, so this happens once per contract.
        if (mState == State.InProgress && SponsorManager.HasObjectiveExpired(mSponsorData))
            SetState(StateAfterCountdown);
    }

    /// <summary>
    /// Asking for the offers changes no stored data. The contract begins when an option in the
    /// dialog is signed.
    /// </summary>
    private void OnSign() => BackendClient.Send(server => server.Sponsor_GetOptions(),
        offers => UIManager.instance.dialogBoxManager.GetDialog<SponsorSelectDialogBox>()?.Show(offers),
        blocksInput: true);

    /// <summary>
    /// Whether the player can watch an advert to get twice the
    /// payment. Always false, because there are no adverts for this.
    /// </summary>
    public static bool CanWatchAd => false;

    private void OnCollect()
    {
        if (CanWatchAd && mReward != null)
            UIManager.instance.dialogBoxManager.GetDialog<DoubleSponsorDialogBox>()?.Show(mReward);
        else
        {
            // Set before the request is sent, so that a Refresh in the meantime can't replace the
            // widget's content. The first callback clears it after a payment; the second one also
            // makes the button usable again, so that the player can retry after a failure.
            isCollectingReward = true;
            collectBtn.Interactable = false;
            Collect(collectCashReward, collectPaddockReward, () => isCollectingReward = false, () =>
            {
                isCollectingReward = false;
                collectBtn.Interactable = true;
            });
        }
    }

    /// <summary>
    /// Depends on the two widgets being set up, because their visibility tells which currencies are
    /// paid. onCollected runs before the page is updated, onFailed if the request fails.
    /// </summary>
    public static void Collect(UICurrencyPopWidget cash, UICurrencyPopWidget tokens, Action? onCollected,
        Action onFailed) =>
        BackendClient.Send(server => server.Sponsor_Collect(new()), result =>
        {
            // The new data and the payment are booked as soon as the reply arrives. The animations
            // only delay the update of the page.
            Game.instance.userDataManager.SetSponsorData(result.playerData);
            Game.instance.financeManager.ParsePlayerRewardResult(result.reward);
            // With money and tokens, both animations call FinishCollecting, and this flag lets the
            // first call through.
            var hasFinishedCollecting = false;
            if (tokens.Node.IsSelfActive) tokens.PopParticles(FinishCollecting);
            if (cash.Node.IsSelfActive) cash.PopParticles(FinishCollecting);
            // With neither amount on view no animation would report its end, and the widget would
            // stay in its collecting state.
            if (!tokens.Node.IsSelfActive && !cash.Node.IsSelfActive) FinishCollecting();

            // Runs when the first animation (of money or of tokens) has ended, and ignores the end of the second one.
            void FinishCollecting()
            {
                if (hasFinishedCollecting) return;
                hasFinishedCollecting = true;
                // Has to come before the update below. SponsorsWidget callers clear
                // isCollectingReward here, and Refresh would return early if it were still set.
                onCollected?.Invoke();
                SponsorsScreen.ApplySponsorUpdate(result.playerData);
            }
        }, onFailed, blocksInput: true);
}

/// <summary>Draws a sponsor's advertising board, like those along the circuits.</summary>
public sealed class AdvertisingBoard : CachedGraphic
{
    /// <summary>The sponsor's number; -1 if there is no sponsor yet.</summary>
    public int SponsorIndex { get; set => SetAndInvalidate(ref field, value); } = -1;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // Paints nothing for -1, the number that SponsorObjectiveWidget passes when there is no
        // objective.
        if (SponsorIndex < 0) return;
        var (name, background, colour) = CircuitTexturePainter.GetAdvertisingBoard(SponsorIndex);
        // The shape reaches 8 below the box, which moves its lower rounded corners out of view.
        // The top corners are rounded, while the bottom edge stays straight for a corner radius of
        // up to 8.
        using var clipShape = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCornerRadius);
        canvas.Save();
        canvas.ClipRoundRect(clipShape, antialias: true);
        canvas.Fill(box,
            ShapeUtility.Down(box, Theme.Mix(background, SKColors.White, .08f),
                Theme.Mix(background, Theme.DarkestNavy, .16f)));
        // Leaves a margin on each side: on a board of 400 by 100, the name has to fit into 320 by
        // 46.
        CircuitTexturePainter.DrawFittedText(canvas, name, colour, box.Inset(box.Width * .1f, box.Height * .27f));
        // Ends the clipping, so that the light along the edge is drawn without it.
        canvas.Restore();
        UIElementBackground.DrawEdgeLight(canvas, box);
    }
}

/// <summary>One of the two sponsors between which the player can choose.</summary>
public class SponsorSelectOption : UIElement
{
    public Label cashReward, paddockReward, hoursText;
    public AdvertisingBoard logo;
    public Icon caseImage;
    public Button signBtn;
    private SponsorSelectDialogBox? mDialog;
    /// <summary>
    /// Sent to the backend to name the chosen offer: 0 for the response's A, 1 for its B. The
    /// dialog passes them in this order.
    /// </summary>
    private int mObjectiveIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Put("Logo", out logo).AlongTop(84);
        ui.Column(column =>
        {
            column.Title(out cashReward).ShrinkToFit(26);
            column.Row(tokensRow =>
            {
                tokensRow.Heading(out paddockReward).Grow();
                tokensRow.Icon(out caseImage, "case", 44);
            }, 8, Align.End).Height(44);
            column.Space();
            column.ValueRow(out hoursText, Texts.SponsorStays, "clock");
            column.Button(out signBtn, Texts.Sign).Height(48);
        }, 8).Fill(20, 100, 20, 20);
    }

    protected override void OnCreate() => signBtn.Clicked.AddPermanent(OnSign);

    public void Setup(SponsorSelectDialogBox inDialog, SponsorObjective inObjective, int inObjectiveIndex)
    {
        mDialog = inDialog;
        mObjectiveIndex = inObjectiveIndex;
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        // The offers are for the stored tier, so the colour and the length of the contract come
        // from it and not from the objective.
        var tier = Game.instance.userDataManager.sponsorData.tier;
        logo.SponsorIndex = inObjective.logoID;
        caseImage.Color = SponsorPaymentCalculator.GetMoneyBriefcaseColour(tier);
        var reward = inObjective.GetSeriesReward(series);
        // As in the widget, a currency that the sponsor doesn't pay is hidden.
        cashReward.SetActive(reward.money > 0);
        cashReward.Text = GameUtility.Cash(SponsorPaymentCalculator.GetMoney(reward), true);
        paddockReward.SetActive(reward.tokens > 0);
        paddockReward.Text = $"{UIConstants.TOKEN_ICON} +{SponsorPaymentCalculator.GetTokens(reward)}";
        // The length depends on tier and series alone, so both offers show the same time.
        hoursText.Text = GameUtility.FormatTimeSpan(Game.instance.sponsorManager.GetSponsorLength(tier, series));
    }

    private void OnSign()
    {
        // The dialog closes before the reply arrives. Stored data and page stay as they are until
        // then, so without a successful reply the sponsor is still to be chosen.
        mDialog?.Hide();
        BackendClient.Send(server => server.Sponsor_SelectOption(new() { optionIndex = mObjectiveIndex }),
            sponsorData =>
            {
                SponsorsScreen.ApplySponsorUpdate(sponsorData);
                TweetsAboutPlayerTeam.AskToAllowNotifications();
            }, blocksInput: true);
    }
}

/// <summary>
/// The tile for sponsors on the home screen. It says when the current sponsor pays, or what the player has to do first.
/// </summary>
public class UIHomeScreenSponsors : Component
{
    public Tile tile = null!;
    /// <summary>
    /// Starts at 0, so the first frame already fills the tile if the game is ready.
    /// </summary>
    private float mSecondsUntilTileUpdate;

    public void Refresh()
    {
        // With 0 the subtraction in OnFrame can't give a positive number, so the tile is updated
        // at once instead of up to a second later.
        mSecondsUntilTileUpdate = 0;
        OnFrame();
    }

    /// <summary>Updates the tile once a second, because it shows a countdown.</summary>
    protected override void OnFrame()
    {
        // Until the game is ready, the time left stays at or below 0, so the check is repeated in
        // each frame. The next second begins after a frame has passed both conditions.
        if ((mSecondsUntilTileUpdate -= Clock.RealDelta) > 0 || !Game.IsActiveAndComplete()) return;
        mSecondsUntilTileUpdate = 1;
        var unlockTier = Game.instance.titleDataManager.balanceDataTable.sponsorsUnlockTier;
        var data = Game.instance.userDataManager.sponsorData;
        var isUnlocked = Game.instance.player.playerChampionshipData.currentSeriesID >= unlockTier;
        // Also checks the time itself, because the stored state can still be InProgress after the
        // contract has ended.
        var isSponsorObjectiveOver = data.state == SponsorState.Complete || SponsorManager.HasObjectiveExpired(data);
        // The player has something to do here when there are offers to choose from or a payment to
        // collect. A finished contract that still lacks a race doesn't count.
        var isPlayerNeeded = data.state == SponsorState.Choosing || (isSponsorObjectiveOver && data.raceComplete);
        // The last argument is 1 when the player is needed, and stays 0 while sponsors are locked,
        // whatever the stored state says.
        tile.Setup(isSponsorObjectiveOver ? "case-open" : "case",
            SponsorPaymentCalculator.GetMoneyBriefcaseColour(data.tier), Texts.Sponsors, GetStateText(),
            isUnlocked && isPlayerNeeded ? 1 : 0);
        tile.button.Interactable = isUnlocked;

        string GetStateText()
        {
            // Series count from 0 but are shown from 1: an unlockTier of 2 reads as 3, and the
            // tile opens as soon as the current series reaches 2.
            if (!isUnlocked) return Localisation.Format(Texts.HomeOpensInTier, unlockTier + 1);
            // Checked before the stored state, so that a contract whose time is up doesn't reach
            // the countdown below with no time left.
            if (isSponsorObjectiveOver)
                return Localisation.Localise(data.raceComplete ? Texts.HomeSponsorPays : Texts.HomeSponsorRace);
            if (data.state == SponsorState.Choosing) return Localisation.Localise(Texts.HomeSponsorOffers);
            if (data.state == SponsorState.Locked) return Localisation.Localise(Texts.SponsorPaid);
            // Reached when none of the cases above applies. The corrected end minus the present
            // gives the time left: an end at 15:00 seen at 13:30 gives an hour and a half.
            var timeLeft = ServerTime.GetCorrectedLocalTimeOffset(data.endTime) - Services.Current.Clock.UtcNow;
            return $"{Localisation.Localise(Texts.SponsorPaysIn)} {GameUtility.FormatTimeSpan(timeLeft)}";
        }
    }
}

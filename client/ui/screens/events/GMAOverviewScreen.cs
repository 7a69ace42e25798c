/*
 * Shows two pages that share one screen: the public vote with its ring chart, and the strategies
 * now banned. GmaManager holds the data; OnEnter subscribes to its events and requests the vote
 * counts, and OnExit unsubscribes. Refresh picks the page from mCurrentPage and fills it once no
 * request is running, while OnUpdate moves the chart and the countdowns in each frame. A vote by
 * the player is added to the chart at once, and mHadPlayerVotedBeforeFetch then keeps counts
 * requested before that vote from overwriting it.
 */
using SkiaSharp;
using BanType = GmaManager.BanType;
using VoteState = GmaManager.VoteState;

/// <summary>The governing body's page: this week's vote, and the strategies that are banned.</summary>
public class GMAOverviewScreen : UIScreen
{
    public enum Page { PublicVote, Tier7 }

    /// <summary>
    /// The number of rows made in the layout for the top tier's bans.
    /// </summary>
    public const int MaxStrategiesBannedByTeams = 10;
    /// <summary>
    /// A player whose series ID is below this sees the locked note on the bans page.
    /// </summary>
    private const int TopChampionshipTier = 6;

    /// <summary>The colours of the two options in the vote.</summary>
    public static readonly SKColor[] VoteOptionColours = [Theme.FromHex("6CB6FF"), Theme.FromHex("F2C14E")];

    public UIGMAVoteOptionWidget[] voteOptions;
    /// <summary>
    /// The ring of the second option, drawn over a full ring of the first. Its fill amount is the
    /// second option's share, and the uncovered part shows the first option's.
    /// </summary>
    public Image optionBRadial;
    public Label[] voteAmountText;
    public Node voteCountedObject, hideOnVoteCountedObject, voteCountedPopupObject;
    public Label countdownVoteHeaderText, countdownVoteCloseText;
    public UIStrategyBanCard publicBannedStrat;
    public Label publicBannedStratPercent, T7CountdownVoteCloseText, CountdownBanEndText;
    public UITier7BannedStrategy[] tier7BannedStrats;
    public Node tier7TimerObject, tier7LockedObject, currentPublicBanObject, currentTier7BanObject;
    public Node publicVotePageObject, Tier7PageObject, pageToggleObject;
    public Toggle publicVotePageToggle, tier7PageToggle;
    public StrategyBanVoteIntroduction GMAIntroductionTutorial;

    private Label mStrategyToBanLabel = null!;
    private Node mStrategyToBanRow = null!;
    /// <summary>
    /// Holds the second option's share. OnUpdate copies it to the chart in every frame on the vote
    /// page, so a fill amount set only on the chart would be overwritten.
    /// </summary>
    private readonly AnimatedFloat mRadialFillLerp = new();
    private GmaManager mGmaManager = null!;
    private Page mCurrentPage;
    /// <summary>
    /// Tells whether the player's vote was already cast when the latest request for counts was
    /// made. ShowVoteCounts uses it to recognise replies that can't include his vote.
    /// </summary>
    private bool mHadPlayerVotedBeforeFetch;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.RulesVote;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Tab(out publicVotePageToggle, Texts.VoteTab);
        page.Tab(out tier7PageToggle, Texts.BansTab);
        // Both tabs have the same parent, so hiding this node hides the whole tab bar.
        pageToggleObject = publicVotePageToggle.Node.Parent!;
        page.Ui.Box(LayoutVote, "Vote").Fill(24, 140, 24, 24).GetNode(out publicVotePageObject);
        page.Ui.Box(LayoutBannedStrategies, "Bans").Fill(24, 140, 24, 24).GetNode(out Tier7PageObject);
        page.Ui.Add(out GMAIntroductionTutorial).Fill().Hidden();
    });

    private void LayoutVote(UIBuilder vote)
    {
        const float MiddleColumnWidth = 340;
        vote.Add<UIGMAVoteOptionWidget>(out var first).Anchor(0, 0, .5f, 1, paddingRight: MiddleColumnWidth / 2);
        vote.Add<UIGMAVoteOptionWidget>(out var second).Anchor(.5f, 0, 1, 1, paddingLeft: MiddleColumnWidth / 2);
        voteOptions = [first, second];
        vote.Column(middleColumn =>
        {
            middleColumn.Text(out countdownVoteHeaderText, "", TextStyles.NameLarge, alignment: Align.Centre);
            middleColumn.Text(out countdownVoteCloseText, "", TextStyles.SlantedNameLarge, alignment: Align.Centre);
            middleColumn.Space(12);
            middleColumn.Box(voteChartBox =>
            {
                voteChartBox.Put<Image>("All", out var voteRingBackground).Centre(196, 196);
                voteChartBox.Put("OptionB", out optionBRadial).Centre(196, 196);
                voteRingBackground.Sprite = CreateVoteShareRing(0);
                optionBRadial.Sprite = CreateVoteShareRing(1);
                optionBRadial.Fill = Fill.Clockwise;
                voteChartBox.Text(out var a, "", TextStyles.Title, alignment: Align.End)
                    .Anchor(0, .5f, .5f, .5f, 40, 0, 0, 8);
                voteChartBox.Text(out var b, "", TextStyles.Title).Anchor(.5f, .5f, 1, .5f, 40, 0, 8);
                a.Color = VoteOptionColours[0];
                b.Color = VoteOptionColours[1];
                voteAmountText = [a, b];
            }).Height(196);
            middleColumn.Space(12);
            // This note and the next one take turns: ShowVoteResultDate shows exactly one of them.
            middleColumn.Text(out var oneVoteInfo, Texts.OneVoteAWeek, TextStyles.Text, TextColour.Soft, Align.Centre)
                .Height(72).GetNode(out hideOnVoteCountedObject);
            middleColumn
                .Text(out var voteCountedInfo, Texts.VoteIsCounted, TextStyles.Text, TextColour.Soft, Align.Centre)
                .Height(72).GetNode(out voteCountedObject);
            oneVoteInfo.Wrap = voteCountedInfo.Wrap = true;
            middleColumn.Row(thanksRow =>
            {
                thanksRow.Icon("check", 20, TextColour.Good);
                thanksRow.Text(out _, Texts.ThanksForVote, TextStyles.NameMedium, TextColour.Good);
            }, 8, Align.Centre).Height(28).GetNode(out voteCountedPopupObject);
        }, 4, Align.Centre).Anchor(.5f, 0, .5f, 1).Width(MiddleColumnWidth - 56);
    }

    /// <summary>
    /// The stroke is centred on the oval's edge. With a box of 196 the radius is 98 - 10 = 88, and
    /// half the stroke adds 9, so the ring ends at 97 and isn't cut off by the box.
    /// </summary>
    private static DrawnSprite CreateVoteShareRing(int option) => new(196, 196, (canvas, box, _) =>
    {
        using var paint = new SKPaint
            { Color = VoteOptionColours[option], IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 18 };
        canvas.DrawOval(box.MidX, box.MidY, box.Width / 2 - 10, box.Height / 2 - 10, paint);
    });

    private void LayoutBannedStrategies(UIBuilder bansPage)
    {
        bansPage.Box(left =>
        {
            left.Heading(Texts.BannedByVote).At(0, 0, 380, 26);
            left.Row(countdown =>
            {
                countdown.Icon("clock", 16, TextColour.Soft);
                countdown.Text(out CountdownBanEndText, "", TextStyles.SlantedNameMedium);
                countdown.Space();
                countdown.Text(out publicBannedStratPercent, "", TextStyles.NameLarge, alignment: Align.End);
                countdown.TextLine(Texts.OfTheVotes);
            }, 8).AlongTop(28, 30);
            left.Add(out publicBannedStrat).Fill(0, 70);
        }, "Public").AlongLeft(420).GetNode(out currentPublicBanObject);
        bansPage.Box(right =>
        {
            right.Heading(Texts.BannedByTopTier).AlongTop(26);
            right.Row(countdown =>
            {
                countdown.Icon("clock", 16, TextColour.Soft);
                countdown.Text(out T7CountdownVoteCloseText, "", TextStyles.SlantedNameMedium);
            }, 8).AlongTop(28, 30).GetNode(out tier7TimerObject);
            right.Row(locked =>
            {
                locked.Icon("lock", 18, TextColour.Faint);
                locked.Body(out _, Texts.TopTierBansInfo).Grow();
            }, 10).AlongTop(48, 62).GetNode(out tier7LockedObject);
            right.Row(own =>
            {
                own.Icon("check", 18, TextColour.Good);
                own.Text(out mStrategyToBanLabel, "", TextStyles.NameMedium, TextColour.Good).Grow();
            }, 10).AlongTop(48, 62).GetNode(out mStrategyToBanRow);
            right.ScrollableColumn(out _,
                    list => tier7BannedStrats = list.AddMany<UITier7BannedStrategy>(MaxStrategiesBannedByTeams), 8)
                .Fill(0, 118, 16).GetNode(out currentTier7BanObject);
        }, "Tier7").Fill(452);
    }

    public override void OnStart()
    {
        base.OnStart();
        mGmaManager = Game.instance.gmaManager;
        // Gives the chart and its animation a starting share from the counts known so far, before
        // any reply arrives.
        ShowVoteCounts(mGmaManager.GetPublicVoteCount(0), mGmaManager.GetPublicVoteCount(1), true);
        // The toggles belong to this screen, so they are connected once here, unlike the manager's
        // events, which are connected at each visit.
        publicVotePageToggle.Changed.Add(on => Switch(on, Page.PublicVote));
        tier7PageToggle.Changed.Add(on => Switch(on, Page.Tier7));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mGmaManager = Game.instance.gmaManager;
        GMAIntroductionTutorial.ShowIfUnread();
        // Subscribes before the request at the end, so that its reply finds the handlers in place.
        mGmaManager.PublicVoteStateChanged += OnVoteStateChanged;
        mGmaManager.PlayerCastPublicVote += OnVoteCast;
        mGmaManager.PublicVoteCountsUpdated += ShowVoteCounts;
        voteCountedPopupObject.SetActive(false);
        TalkingToPlayfabDialogBox.ShowWhile(() => mGmaManager.IsFetchingData);
        FetchVoteCounts();
    }

    private void FetchVoteCounts()
    {
        // Must be read before the request starts. If the player votes while it is running, the
        // value stays false and the outdated reply is ignored.
        mHadPlayerVotedBeforeFetch = mGmaManager.CurrentStratVoted != null;
        mGmaManager.FetchData(GmaManager.FetchType.VoteCounts);
    }

    public override void OnExit()
    {
        base.OnExit();
        // Removes the same three handlers that OnEnter adds. Otherwise each visit would add
        // another set, and a page that has been left would still react.
        mGmaManager.PublicVoteStateChanged -= OnVoteStateChanged;
        mGmaManager.PlayerCastPublicVote -= OnVoteCast;
        mGmaManager.PublicVoteCountsUpdated -= ShowVoteCounts;
    }

    private void Switch(bool on, Page page)
    {
        // A change of tab can also report the toggle that goes off, and only the one that goes on
        // selects a page. Choosing the current page again does nothing.
        if (!on || mCurrentPage == page) return;
        mCurrentPage = page;
        voteCountedPopupObject.SetActive(false);
        // Only the vote page needs new counts. While they load, the Refresh below returns early,
        // and the page is filled when the reply is in.
        if (page == Page.PublicVote) FetchVoteCounts();
        Refresh();
    }

    public override void Refresh()
    {
        base.Refresh();
        // Waits until all replies of the backend have arrived. GmaManager then refreshes this page.
        if (mGmaManager.IsFetchingData) return;
        var hasBans = mGmaManager.AreStratagiesBanned();
        pageToggleObject.SetActive(hasBans);
        // The tab bar is hidden without bans, so the player couldn't leave the bans page by
        // himself.
        if (!hasBans) mCurrentPage = Page.PublicVote;
        // Sets both toggles without their events, which would otherwise call Switch, and through
        // it Refresh, again.
        publicVotePageToggle.SetWithoutEvent(mCurrentPage == Page.PublicVote);
        tier7PageToggle.SetWithoutEvent(mCurrentPage == Page.Tier7);
        publicVotePageObject.SetActive(mCurrentPage == Page.PublicVote);
        Tier7PageObject.SetActive(mCurrentPage == Page.Tier7);
        if (mCurrentPage == Page.PublicVote)
            ShowStrategyBanVote();
        else
            ShowBannedStrategies();
    }

    private void ShowStrategyBanVote()
    {
        for (var i = 0; i < voteOptions.Length; i++) voteOptions[i].Setup(i);
        // Comes before ShowVoteState, which may still turn the result note on: after voting closes
        // it is shown even to players who didn't vote.
        ShowVoteResultDate(mGmaManager.CurrentStratVoted != null);
        // If the player hasn't voted this week, hides the message that his vote has been counted.
        if (mGmaManager.CurrentStratVoted == null) voteCountedPopupObject.SetActive(false);
        ShowVoteState(mGmaManager.GetCurrentVoteState(BanType.Public));
    }

    private void ShowVoteResultDate(bool shouldShowResultDate)
    {
        voteCountedObject.SetActive(shouldShowResultDate);
        hideOnVoteCountedObject.SetActive(!shouldShowResultDate);
    }

    /// <summary>Requests the vote counts again, because a new week has a new vote.</summary>
    private void OnVoteStateChanged(VoteState state)
    {
        // Shows the new state straight away, without waiting for the counts.
        ShowVoteState(state);
        FetchVoteCounts();
    }

    private void ShowVoteState(VoteState state)
    {
        // Only ever turns the note on. In other states it stays as ShowStrategyBanVote or
        // OnVoteCast has set it.
        if (state == VoteState.PostVoting) ShowVoteResultDate(true);
        // A state without a header text gives null, which fails the pattern and leaves the old
        // header in place.
        if (state switch
            {
                VoteState.PostVoting => Texts.VoteCounted, VoteState.InVoting => Texts.VoteOpen,
                VoteState.PreVoting => Texts.VoteSoon, _ => null
            } is { } header)
            countdownVoteHeaderText.SetLocalisedText(header);
        foreach (var option in voteOptions) option.Refresh();
    }

    /// <summary>
    /// Expects counts that don't include the new vote yet. With 30 and 20 votes, a vote for option
    /// 1 shows 30 and 21, which is 59% and 41%.
    /// </summary>
    private void OnVoteCast(int option)
    {
        foreach (var widget in voteOptions) widget.Refresh();
        var a = mGmaManager.GetPublicVoteCount(0);
        var b = mGmaManager.GetPublicVoteCount(1);
        // Adds the player's vote to the chart at once if the other votes
        // are known. Otherwise, the chart would show 100% for his option.
        if (a + b > 0) ShowVoteCounts(a + (option == 0 ? 1 : 0), b + (option == 1 ? 1 : 0), true);
        voteCountedPopupObject.SetActive(true);
        ShowVoteResultDate(true);
        // Loads the vote counts again, because other players have voted, too.
        mHadPlayerVotedBeforeFetch = true;
        // The flag is set before this request, so that ShowVoteCounts accepts the reply, although
        // the player has voted.
        mGmaManager.FetchData(GmaManager.FetchType.VoteCounts);
    }

    private void ShowVoteCounts(int a, int b, bool instant)
    {
        // Ignores counts from before the player's own vote, because the page already includes his vote.
        if (!instant && !mHadPlayerVotedBeforeFetch && mGmaManager.CurrentStratVoted != null) return;
        // Without votes the ring is split in half, which also avoids dividing by zero. The cast is
        // needed because whole-number division would give 0 for almost every share.
        var share = a + b == 0 ? .5f : b / (float)(a + b);
        if (instant)
        {
            mRadialFillLerp.SetValue(share, AnimatedFloat.Animation.DontAnimate, 0, 0, EasingUtility.Easing.Linear);
            // Also sets the chart itself, because the animation only does so in the next frame. If new vote
            // counts arrive before that, the chart has to move on from this share, and not from the old one.
            optionBRadial.FillAmount = share;
        }
        else
            mRadialFillLerp.SetValue(optionBRadial.FillAmount, share, AnimatedFloat.Animation.Animate, .5f, 2,
                EasingUtility.Easing.InOutSin);
        // Rounds only one share and takes the other as the rest, so that both always add up to
        // 100. Votes of 2 and 1 give a share of 0.333, shown as 67% and 33%.
        var percentageForB = (int)MathF.Round(share * 100);
        SetPercentage(voteAmountText[0], 100 - percentageForB);
        SetPercentage(voteAmountText[1], percentageForB);
    }

    private static void SetPercentage(Label label, int percentage) => label.SetLocalisedText(Texts.Percent, percentage);

    private void ShowBannedStrategies()
    {
        var hasPublicVoteBan = mGmaManager.IsCurrentBanValid(BanType.Public);
        var hasTopTierBans = mGmaManager.IsCurrentBanValid(BanType.T7);
        if (hasPublicVoteBan
            && Game.instance.balanceDataManager.GetStrategyBalanceData(mGmaManager.PublicBannedStrat) is { } strategy)
        {
            publicBannedStrat.Setup(strategy, false);
            SetPercentage(publicBannedStratPercent, mGmaManager.PublicBannedStratPercent);
        }
        // An empty list replaces the bans that are no longer valid, so that old ones aren't shown.
        UITier7BannedStrategy.Show(tier7BannedStrats, hasTopTierBans ? mGmaManager.Tier7BannedStrats : []);
        // The player's own choice for the next ban. It is null if he has made none or if the
        // balance data doesn't know the id, and the row is then hidden.
        var next = mGmaManager.StrategyBannedByPlayer is { Length: > 0 } id
            ? Game.instance.balanceDataManager.GetStrategyBalanceData(id)?.trait
            : null;
        mStrategyToBanRow.SetActive(next != null);
        mStrategyToBanLabel.SetLocalisedText(Texts.YourNextBan,
            new StringVariableParser { stringValue1 = next?.name ?? "" });
        tier7TimerObject.SetActive(hasTopTierBans);
        tier7LockedObject.SetActive(Game.instance.player.playerChampionshipData.currentSeriesID < TopChampionshipTier);
        // Reads the locked note's state, so it has to follow the line that sets it. The list
        // starts at 118 to leave room for the note or the player's own choice, and at 70 if
        // neither is shown.
        new PlacedElement(currentTier7BanObject).Fill(0, next != null || tier7LockedObject.IsSelfActive ? 118 : 70, 16);
        currentPublicBanObject.SetActive(hasPublicVoteBan);
        currentTier7BanObject.SetActive(hasTopTierBans);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        GMAIntroductionTutorial.OnUpdate();
        // The countdowns below need the running game, so nothing more is updated without it.
        if (!Game.IsActive()) return;
        if (mCurrentPage == Page.PublicVote)
        {
            // Advances only on the vote page, so an animation interrupted by a change of tab goes
            // on when the player returns.
            mRadialFillLerp.Update();
            optionBRadial.FillAmount = mRadialFillLerp.value;
        }
        // On the vote page the state decides what is counted down to: the opening before voting,
        // the close during it, and the next tick afterwards. Any other state gives zero.
        var left = mCurrentPage == Page.Tier7
            ? mGmaManager.GetVoteTickCountdown(BanType.T7)
            : mGmaManager.GetCurrentVoteState(BanType.Public) switch
            {
                VoteState.PostVoting => mGmaManager.GetVoteTickCountdown(BanType.Public),
                VoteState.InVoting => mGmaManager.GetVoteCloseCountdown(BanType.Public),
                VoteState.PreVoting => mGmaManager.GetVoteOpenCountdown(BanType.Public),
                _ => TimeSpan.Zero,
            };
        GameUtility.FormatTimeSpan(left,
            mCurrentPage == Page.Tier7 ? T7CountdownVoteCloseText : countdownVoteCloseText);
        // The bans page has two countdowns. The one above belongs to the top tier's bans, and this
        // one to the strategy banned by the public vote.
        if (mCurrentPage == Page.Tier7)
            GameUtility.FormatTimeSpan(mGmaManager.GetVoteTickCountdown(BanType.Public), CountdownBanEndText);
    }
}

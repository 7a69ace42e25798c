/*
 * Shows the row of daily presents and, if there are any, the rewards for adverts below it. The
 * dialog keeps no progress of its own: Show reads all states from the DailyLoginManager and sets
 * up each day again. A click on a day's button leads through OnClaimButton to the manager, then to
 * the animation of the payout, and at last to Refresh, which calls Show again. Adverts take the
 * same path through OnWatchAdvertButton. DailyLoginDayEntry switches between a small cell and a
 * large panel, whose picture DailyRewardGraphic paints.
 */
using SkiaSharp;

/// <summary>
/// Shows a row of seven presents, one for each day on which the player opens the game. Today's
/// present is larger. If the player misses a day, he doesn't lose his position in the row.
/// </summary>
public class DailyLoginDialogBox : UIDialogBox
{
    public const int Days = 7;
    private const float Height = 424, AdsHeight = 124;

    public DailyLoginDayEntry[] days;
    public UITextCountdown next;
    public Node nextRewardCountdownRow, adsContainer;
    public RewardCell[] adRewards;
    private Node _panel = null!, _dayRow = null!;

    private static DailyLoginManager DailyRewardsManager => Game.instance.dailyLoginManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(1088, Height, dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        _panel = dialog.Panel.Node;
        dialog.Title(Texts.GoodToSeeYou);
        dialog.Content.TextLine(Texts.PlaceInRowWaits);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Panel.Row(row =>
        {
            row.Icon("clock", 18, TextColour.Soft);
            row.TextLine(Texts.NextPresentIn);
            row.Text(out _, "", TextStyles.SlantedNameMedium).With(out next);
        }, 8, Align.End).Right(72, 22, 500, 23).IgnoreLayout().GetNode(out nextRewardCountdownRow);
        // The row ignores the layout of the content because ShowAdRewards sets its edges itself,
        // depending on whether adverts need room below.
        dialog.Content.Row(row => days = row.AddMany<DailyLoginDayEntry>(Days), 8, Align.Centre).IgnoreLayout()
            .GetNode(out _dayRow);
        _dayRow.Add<SlidingRows>();
        dialog.Content.Box(adsPanel =>
        {
            adsPanel.TextLine(Texts.WatchSponsor).AlongTop(23, 8);
            adsPanel.Row(row => adRewards = row.AddMany<RewardCell>(Days), 8, Align.Centre).Fill(0, 36);
        }).IgnoreLayout().AlongBottom(AdsHeight, 24, 24, 24).GetNode(out adsContainer);
    });

    public void Show()
    {
        // Must come before the loop, which reads the states of the rewards from the manager.
        DailyRewardsManager.ValidateData();
        for (var i = 0; i < days.Length; i++)
        {
            // A day without a reward is hidden, but the others keep their index and so their day
            // number.
            var reward = DailyLoginManager.GetReward(i);
            days[i].SetActive(reward != null);
            if (reward != null)
                days[i].Setup(i, RewardLooks.GetLook(reward), ToRewardState(DailyRewardsManager.GetFreeRewardState(i)),
                    DailyRewardsManager.isReadyToClaim, DailyRewardsManager.IsTodaysReward(i), OnClaimButton);
        }
        // The countdown appears only when nothing is ready to collect, since until then the player
        // has no reason to wait.
        nextRewardCountdownRow.SetActive(!DailyRewardsManager.isReadyToClaim);
        next.Set(TitleDataManager.GetNextDailyTickTime(), UITextCountdown.TextUpdateRate.Seconds);
        ShowAdRewards();
        Open();
    }

    /// <summary>Shows below each day what the player gets for watching an advert.</summary>
    private void ShowAdRewards()
    {
        var hasAdRewards = DailyLoginManager.HasAdRewards;
        adsContainer.SetActive(hasAdRewards);
        // The panel and the lower margin of the row grow by the same 124, so the days keep their
        // room: 424 - 128 - 24 and 548 - 128 - 148 both give 272, which is TodayHeight.
        _panel.Rect.Height = Height + (hasAdRewards ? AdsHeight : 0);
        _dayRow.Rect.Fill(24, 128, 24, hasAdRewards ? 24 + AdsHeight : 24);
        // Without advert rewards the loop doesn't run at all; the cells keep their old content
        // inside the hidden container.
        for (var i = 0; hasAdRewards && i < adRewards.Length; i++)
        {
            var cell = adRewards[i];
            var reward = DailyLoginManager.GetReward(i, Career.DailyLoginPathType.Ad);
            var state = DailyRewardsManager.GetAdRewardState(i);
            cell.SetActive(reward != null);
            if (reward == null) continue;
            // Each cell is as wide as the day above it, so Show must set up the days before it
            // calls this method. The height is 124 less the 36 that Layout reserves for the line
            // of text, which leaves 88.
            cell.Node.Rect.Size = new(days[i].Node.Rect.Width, AdsHeight - 36);
            // Only an active reward gets a click handler; the other states pass null. A state that
            // isn't listed counts as not reached.
            cell.Setup(RewardLooks.GetLook(reward), state switch
            {
                DailyLoginAdRewardState.Active => RewardState.Ready,
                DailyLoginAdRewardState.Complete => RewardState.Claimed,
                DailyLoginAdRewardState.Locked => RewardState.Locked,
                _ => RewardState.NotReached,
            }, state == DailyLoginAdRewardState.Active ? () => OnWatchAdvertButton(cell) : null);
        }
    }

    private static RewardState ToRewardState(DailyLoginFreeRewardState state) => state switch
    {
        DailyLoginFreeRewardState.Active => RewardState.Ready,
        DailyLoginFreeRewardState.Complete => RewardState.Claimed,
        DailyLoginFreeRewardState.Locked => RewardState.Locked,
        _ => RewardState.NotReached,
    };

    private void OnWatchAdvertButton(RewardCell cell)
    {
        // Prevents a second click from starting another advert while the first request is still
        // running.
        cell.button.Interactable = false;
        DailyRewardsManager.WatchAdvertAndClaimReward(payout =>
        {
            // Without a payout there is nothing to animate, so the dialog reads the states again
            // at once. Otherwise it waits until the animation calls Refresh.
            if (payout == null)
                Refresh();
            else
                payout.FlyToWallet(cell.Node, Refresh);
        });
    }

    /// <summary>
    /// Collects today's present. The button stays disabled until
    /// the animation has added the present to the player's balance.
    /// </summary>
    private void OnClaimButton(DailyLoginDayEntry day)
    {
        day.button.Interactable = false;
        DailyRewardsManager.Claim(payout =>
        {
            // A null payout also ends in Refresh, because DailyLoginDayEntry.Setup is what enables
            // the button again.
            if (payout == null)
                Refresh();
            else
                payout.FlyToWallet(day.Node, Refresh, day.amount);
        });
    }

    private void Refresh()
    {
        // The callbacks can arrive after the player has closed the dialog. Show ends with Open, so
        // without this check it would appear again.
        if (IsActive()) Show();
    }
}

/// <summary>
/// One day in the row of presents. While today's present can be collected, today
/// takes more space than the other days, and has the button to collect the present.
/// </summary>
public class DailyLoginDayEntry : UIElement
{
    /// <summary>
    /// The widths belong together: with the six gaps of 8, both states of the row fill 1040, which
    /// is the dialog's 1088 less 24 at each side. Before collecting that is 296 + 5 * 110 + 146 +
    /// 48, and afterwards 6 * 141 + 146 + 48. When the last day is today's, the row is narrower,
    /// 296 + 6 * 110 + 48 = 1004.
    /// </summary>
    private const float WidthBeforeCollecting = 110,
        WidthAfterCollecting = 141,
        LastDayWidth = 146,
        TodayWidth = 296,
        OtherDayHeight = 184,
        LastDayHeight = 224,
        TodayHeight = 272;

    public Label dayLabel, todayLabel;
    public RewardCell reward;
    public Node today;
    public DailyRewardGraphic picture;
    public Label amount;
    public Button button;

    protected override void Layout(UIBuilder ui)
    {
        ui.Text(out dayLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.Centre).AlongTop(18);
        ui.Add(out reward).Fill(0, 26);
        ui.Box(todayPanel =>
        {
            todayPanel.Put("Picture", out picture).Fill();
            todayPanel.Name(out todayLabel).At(20, 16, 200, 22);
            todayPanel.Text(out amount, "", TextStyles.Title).At(20, 40, 256, 40);
            todayPanel.MainButton(out button, Texts.Collect, "").AlongBottom(56, 16, 16, 8);
        }, "Today").Fill().GetNode(out today);
    }

    public void Setup(int day, RewardLook rewardLook, RewardState state, bool isTodaysRewardReady, bool isToday,
        Action<DailyLoginDayEntry> onClaim)
    {
        // The ready state, not isToday, selects the large panel. After collecting, today becomes a
        // small cell again but keeps its highlighted label.
        var now = state == RewardState.Ready;
        var otherDayWidth = isTodaysRewardReady ? WidthBeforeCollecting : WidthAfterCollecting;
        // Readiness is checked before the position, so the seventh day also gets the large panel
        // when its present can be collected.
        Node.Rect.Size = now ? new(TodayWidth, TodayHeight)
            : day == DailyLoginDialogBox.Days - 1 ? new(LastDayWidth, LastDayHeight)
            : new(otherDayWidth, OtherDayHeight);
        dayLabel.SetLocalisedText(Texts.DayNumber, day + 1);
        todayLabel.Text = dayLabel.Text;
        (dayLabel.Color, dayLabel.Style) =
            isToday ? (Theme.Bone, TextStyles.NameMedium) : (Theme.SoftTextColour, TextStyles.NameSmall);
        // The large panel repeats the day number in todayLabel, so the label above it is hidden
        // along with the small cell.
        dayLabel.SetActive(!now);
        reward.SetActive(!now);
        today.SetActive(now);
        reward.Setup(rewardLook, state);
        picture.Reward = rewardLook;
        amount.Text = rewardLook.Value;
        // Setup runs again on every refresh. If the earlier listener stayed, one click would claim
        // several times.
        button.Clicked.RemoveTemporaryListeners();
        button.Clicked.Add(() => onClaim(this));
        button.Interactable = true;
    }
}

/// <summary>An image of today's present in front of the rays of the sun.</summary>
public sealed class DailyRewardGraphic : CachedGraphic
{
    public RewardLook Reward
    {
        get;
        set
        {
            // The painted image is cached, so a new reward must invalidate it or the previous
            // present would stay visible.
            field = value;
            Invalidate();
        }
    } = new("", Theme.Bone, "");

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        using (var corners = new SKRoundRect(box, Theme.PanelCornerRadius))
            canvas.ClipRoundRect(corners, antialias: true);
        SkyArt.DrawSkyInPanel(canvas, box, .95f, .5f, .66f);
        SkyArt.DrawRays(canvas, box, new(box.MidX, box.Height * .66f), Theme.Bone.Alpha(.12f), 21);
        // Moves the origin to the point, about two thirds down, where the rays also start; the
        // floor and the prize are then drawn relative to it.
        canvas.Translate(box.MidX, box.Height * .665f);
        canvas.Scale(1.15f);
        PrizeArt.Floor(canvas, 76);
        if (Reward.Sign == "cash")
            PrizeArt.DrawBanknotes(canvas, 3);
        else
            PrizeArt.DrawPrizeIcons(canvas, Reward.Sign, Reward.Colour, Reward.Amount);
        // Undoes the clipping, the shift and the scale together, so that the edge light is drawn
        // in the coordinates of the whole box.
        canvas.Restore();
        UIElementBackground.DrawEdgeLight(canvas, box);
    }
}

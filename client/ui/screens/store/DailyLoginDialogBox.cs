using SkiaSharp;

/// <summary>
/// A row of seven presents, one for each day on which the player opens the game.
/// Today's is larger. If the player misses a day, he keeps his position in the row.
/// </summary>
public class DailyLoginDialogBox : UIDialogBox
{
    public const int Days = 7;
    private const float Height = 424, AdsHeight = 124;

    public DailyLoginDayEntry[] days;
    public UITextCountdown next;
    public Node nextObject, adsContainer;
    public RewardCell[] adRewards;
    private Node mBox = null!, mDays = null!;

    private static DailyLoginManager Presents => Game.instance.dailyLoginManager;

    protected override void Layout(Ui ui) => ui.WideDialog(1088, Height, dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        mBox = dialog.Panel.Node;
        dialog.Title(Texts.GoodToSeeYou);
        dialog.Content.TextLine(Texts.PlaceInRowWaits);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Panel.Row(row =>
        {
            row.Icon("clock", 18, TextColour.Soft);
            row.TextLine(Texts.NextPresentIn);
            row.Text(out _, "", TextStyles.LiveM).With(out next);
        }, 8, Align.End).Right(72, 22, 500, 23).IgnoreLayout().As(out nextObject);
        dialog.Content.Row(row => days = row.Many<DailyLoginDayEntry>(Days), 8, Align.Centre).IgnoreLayout().As(out mDays);
        mDays.Add<SlidingLines>();
        dialog.Content.Box(ads =>
        {
            ads.TextLine(Texts.WatchSponsor).AlongTop(23, 8);
            ads.Row(row => adRewards = row.Many<RewardCell>(Days), 8, Align.Centre).Fill(0, 36);
        }).IgnoreLayout().AlongBottom(AdsHeight, 24, 24, 24).As(out adsContainer);
    });

    public void Show()
    {
        Presents.ValidateData();
        for (var i = 0; i < days.Length; i++)
        {
            var reward = DailyLoginManager.GetReward(i);
            days[i].SetActive(reward != null);
            if (reward != null) days[i].Setup(i, RewardFaces.Of(reward), StateOf(Presents.GetFreeRewardState(i)), Presents.isReadyToClaim, Presents.IsToday(i), OnClaim);
        }
        nextObject.SetActive(!Presents.isReadyToClaim);
        next.Set(TitleDataManager.GetNextDailyTickTime(), UITextCountdown.TextUpdateRate.Seconds);
        ShowAds();
        Open();
    }

    /// <summary>Shows below each day what the player gets for watching an advert.</summary>
    private void ShowAds()
    {
        var any = DailyLoginManager.HasAdRewards;
        adsContainer.SetActive(any);
        mBox.Rect.Height = Height + (any ? AdsHeight : 0);
        mDays.Rect.Fill(24, 128, 24, any ? 24 + AdsHeight : 24);
        for (var i = 0; any && i < adRewards.Length; i++)
        {
            var (cell, reward, state) = (adRewards[i], DailyLoginManager.GetReward(i, Career.DailyLoginPathType.Ad), Presents.GetAdRewardState(i));
            cell.SetActive(reward != null);
            if (reward == null) continue;
            cell.Node.Rect.Size = new(days[i].Node.Rect.Width, AdsHeight - 36);
            cell.Setup(RewardFaces.Of(reward), state switch
            {
                DailyLoginAdRewardState.Active => RewardState.Ready,
                DailyLoginAdRewardState.Complete => RewardState.Claimed,
                DailyLoginAdRewardState.Locked => RewardState.Locked,
                _ => RewardState.Ahead,
            }, state == DailyLoginAdRewardState.Active ? () => OnWatch(cell) : null);
        }
    }

    private static RewardState StateOf(DailyLoginFreeRewardState state) => state switch
    {
        DailyLoginFreeRewardState.Active => RewardState.Ready,
        DailyLoginFreeRewardState.Complete => RewardState.Claimed,
        DailyLoginFreeRewardState.Locked => RewardState.Locked,
        _ => RewardState.Ahead,
    };

    private void OnWatch(RewardCell cell)
    {
        cell.button.Interactable = false;
        Presents.WatchAndClaim(payout =>
        {
            if (payout == null) Refresh();
            else payout.Fly(cell.Node, Refresh);
        });
    }

    /// <summary>Collects today's present. The button stays, disabled, until the present has arrived in the wallet.</summary>
    private void OnClaim(DailyLoginDayEntry day)
    {
        day.button.Interactable = false;
        Presents.Claim(payout =>
        {
            if (payout == null) Refresh();
            else payout.Fly(day.Node, Refresh, day.amount);
        });
    }

    private void Refresh()
    {
        if (IsActive()) Show();
    }

    public override void OnBackButton() => Hide();
}

/// <summary>
/// One day of the row: its name above its present. Today's is wide and has the button; once its
/// present is collected, the other days share the space. The last day is larger than the others.
/// </summary>
public class DailyLoginDayEntry : UIElement
{
    private const float Narrow = 110, WithoutToday = 141, Last = 146, Wide = 296, Low = 184, Middle = 224, High = 272;

    public Label dayLabel, todayLabel;
    public RewardCell reward;
    public Node today;
    public DayPicture picture;
    public Label amount;
    public Button button;

    protected override void Layout(Ui ui)
    {
        ui.Text(out dayLabel, "", TextStyles.NameS, TextColour.Soft, Align.Centre).AlongTop(18);
        ui.Add(out reward).Fill(0, 26);
        ui.Box(big =>
        {
            big.Put("Picture", out picture).Fill();
            big.Name(out todayLabel).At(20, 16, 200, 22);
            big.Text(out amount, "", TextStyles.Title).At(20, 40, 256, 40);
            big.Main(out button, Texts.Collect, "").AlongBottom(56, 16, 16, 8);
        }, "Today").Fill().As(out today);
    }

    public void Setup(int day, RewardFace face, RewardState state, bool hasToday, bool isToday, Action<DailyLoginDayEntry> onClaim)
    {
        var now = state == RewardState.Ready;
        Node.Rect.Size = now ? new(Wide, High) : day == DailyLoginDialogBox.Days - 1 ? new(Last, Middle) : new(hasToday ? Narrow : WithoutToday, Low);
        dayLabel.SetLocalisedText(Texts.DayNumber, day + 1);
        todayLabel.Text = dayLabel.Text;
        (dayLabel.Color, dayLabel.Style) = isToday ? (Theme.Bone, TextStyles.NameM) : (Theme.Bone2, TextStyles.NameS);
        dayLabel.SetActive(!now);
        reward.SetActive(!now);
        today.SetActive(now);
        reward.Setup(face, state);
        picture.Face = face;
        amount.Text = face.Value;
        button.Clicked.RemoveAll();
        button.Clicked.Add(() => onClaim(this));
        button.Interactable = true;
    }
}

/// <summary>An image of today's present in front of the rays of the sun.</summary>
public sealed class DayPicture : CachedGraphic
{
    public RewardFace Face { get; set { field = value; Invalidate(); } } = new("", Theme.Bone, "");

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        using (var shape = new SKRoundRect(box, Theme.PanelCorner)) canvas.ClipRoundRect(shape, antialias: true);
        SkyArt.Dusk(canvas, box, .95f, .5f, .66f);
        SkyArt.Rays(canvas, box, new(box.MidX, box.Height * .66f), Theme.Bone.Alpha(.12f), 21);
        canvas.Translate(box.MidX, box.Height * .665f);
        canvas.Scale(1.15f);
        PictureArt.Floor(canvas, 76);
        if (Face.Sign == "cash") PictureArt.Notes(canvas, 3);
        else PictureArt.Tokens(canvas, Face.Sign, Face.Colour, Face.Amount);
        canvas.Restore();
        SurfaceGraphic.LastLight(canvas, box);
    }
}

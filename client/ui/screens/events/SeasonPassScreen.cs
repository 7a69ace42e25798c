using Career;
using SkiaSharp;

/// <summary>
/// Four weeks of races lead along a road of thirty levels to one car, which stands before the sun. Members collect on both
/// sides of the road.
/// </summary>
public class SeasonPassScreen : UIScreen
{
    public Label title, description, value, level, prize, timerLabel;
    public Bar progress;
    public Node timer, vip;
    public Button vipButton;
    public CarViewImage car;
    public ScrollView levels;
    public List<SeasonPassLevelEntry> rewards;
    private Template<SeasonPassLevelEntry> _template = null!;

    private static SeasonPassManager Pass => Game.instance.seasonPassManager;

    protected override void Layout(Ui ui) => ui.Hub(page =>
    {
        screenName = Texts.SeasonPassTitle;
        evening = new(.34f, .95f, .72f);
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Put<SunStage>("Sun", out _).Fill();
        page.Ui.Add(out car).FootRight(24, 318, 720, 360);
        car.presetAngle = SideCamera.Angles.RivalA;

        page.Ui.Numeral(out title).At(24, 84, 560, 84).Shrinks(48);
        page.Ui.Words(out description, "", Ink.Bone).At(26, 170, 520, 23);
        page.Ui.Row(left =>
        {
            left.Icon("clock", 16, Ink.Soft);
            left.Name(out timerLabel);
        }, 8).At(26, 202, 300, 24).As(out timer);
        page.Ui.Row(now =>
        {
            now.Heading(out level).Grow();
            now.Name(out value);
        }).Foot(26, 398, 420, 26);
        page.Ui.Bar(out progress, 16).Foot(26, 374, 420, 16);
        page.Ui.Plate(out prize).Fit(true, false).Right(24, 96, 300, 26);

        page.Ui.Box(side =>
        {
            side.Icon("crown", 28).At(0, 30, 28, 28).Icon(out var crown);
            crown.Color = Theme.Gold;
            side.Name(Texts.PassMembers).At(0, 62, 130, 22);
            side.Button(out vipButton, Texts.Join).At(0, 90, 96, 40).As(out vip);
            side.Icon("helmet", 28, Ink.Bone).At(0, 206, 28, 28);
            side.Name(Texts.PassEverybody).At(0, 238, 130, 22);
        }, "Sides").Foot(24, 16, 130, 304);
        page.Ui.ScrollRow(out levels, _ => { }, 8).AlongFoot(304, 16, 152, 0);
        _template = ui.Template<SeasonPassLevelEntry>();
        rewards = [_template.Make(levels.Content)];
    });

    public override void OnStart()
    {
        base.OnStart();
        vipButton.Clicked.Add(VIPDialogBox.ShowOffers);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (!Pass.IsOpen) UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        else Refresh();
    }

    public void Refresh()
    {
        if (!Pass.IsOpen || Pass.playerData == null) return;
        var pass = Pass.mSeasonPassData!.data;
        var ((reached, done, need), left) = (Pass.Progress, Pass.GetSeasonPassEndTimeSpan());
        timer.SetActive(left > TimeSpan.Zero);
        if (left > TimeSpan.Zero) GameUtility.FormatTimeSpan(left, timerLabel);
        title.Say(pass.nameID);
        description.Say(pass.descriptionID);
        level.Say(Texts.Level, reached);
        value.Text = $"{done} <color=#BFBAC6>/ {need}</color>";
        progress.Value = need < 1 ? 0 : Math.Clamp(done / (float)need, 0, 1);
        vip.SetActive(!Game.instance.vipManager.HasVIPToken());
        ShowPrize(pass);

        while (rewards.Count < pass.levels) rewards.Add(_template.Make(levels.Content));
        for (var i = 0; i < rewards.Count; i++)
        {
            rewards[i].SetActive(i < pass.levels);
            if (i < pass.levels) rewards[i].Setup(i, reached, progress.Value);
        }
        Run(ScrollToLevel(reached));
    }

    /// <summary>The last livery on the road stands before the sun.</summary>
    private void ShowPrize(SeasonPassDataEntry pass)
    {
        var at = pass.premiumRewards.FindLastIndex(rewards => rewards is [{ reward.rewardType: GlobalPlayerReward.RewardType.Livery }, ..]);
        var livery = at < 0 ? null : CarRenderManager.instance.GetLivery(pass.premiumRewards[at][0].reward.rewardValue);
        car.Setup(livery);
        prize.SetActive(livery != null);
        if (livery == null) return;
        StringVariableParser.intValue1 = at + 1;
        prize.Text = $"{Localisation.Localise(Texts.Level)}: {Localisation.Localise(livery.NameCVNID)}";
    }

    /// <summary>What was collected last still shows at the left.</summary>
    private IEnumerator<Wait> ScrollToLevel(int reached)
    {
        yield return Wait.Frame;
        yield return Wait.Frame;
        var room = levels.Content.Rect.Width - levels.Node.Rect.Width;
        if (room > 0) levels.NormalizedX = Math.Clamp((reached - 4) * (SeasonPassLevelEntry.Width + 8) / room, 0, 1);
    }
}

/// <summary>A level on the road, with the members' reward above it and everybody's below.</summary>
public class SeasonPassLevelEntry : UIElement
{
    public const float Width = 112;

    public RewardCell premiumReward, freeReward;
    private PassRoad _road = null!;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(Width, 296);
        ui.Put("Road", out _road).Along(44, 126, -4, -4);
        ui.Add(out premiumReward).Along(124, 4);
        ui.Add(out freeReward).Along(124, 168);
    }

    /// <param name="level">Counted from 0; players read it from 1.</param>
    public void Setup(int level, int reached, float progress)
    {
        (_road.Level, _road.Filled) = (level + 1, level < reached ? 1 : level == reached ? progress : 0);
        Show(premiumReward, level, SeasonPassClaimPath.Premium);
        Show(freeReward, level, SeasonPassClaimPath.Free);
    }

    private static void Show(RewardCell cell, int level, SeasonPassClaimPath path)
    {
        var pass = Game.instance.seasonPassManager;
        var reward = pass.RewardOf(level, path);
        cell.SetActive(reward != null);
        if (reward == null) return;
        var look = pass.GetRewardState(level, path) switch
        {
            SeasonPassRewardState.ReadyToClaim => RewardLook.Ready, SeasonPassRewardState.Claimed => RewardLook.Claimed,
            SeasonPassRewardState.Locked => RewardLook.Locked, _ => RewardLook.Ahead,
        };
        cell.Setup(RewardFaces.Of(reward), look, look == RewardLook.Ready ? () => UIManager.instance.dialogBoxManager.GetDialog<SeasonPassClaimDialogBox>()?.Show(level, path, reward) : null);
    }
}

/// <summary>A piece of the road between two rows of rewards, driven as far as it is light, with the level's plate on it.</summary>
public sealed class PassRoad : Graphic
{
    public PassRoad() => CatchesTouches = false;

    public int Level { get; set { if (field != value) { field = value; Repaint(); } } }
    public float Filled { get; set { if (field != value) { field = value; Repaint(); } } }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        canvas.Fill(new SKRect(rect.Left, rect.MidY - 5, rect.Right, rect.MidY + 5), Theme.Groove);
        canvas.Fill(new SKRect(rect.Left, rect.MidY - 2, rect.Left + rect.Width * Filled, rect.MidY + 2), Theme.Bone);
        var reached = Filled >= 1;
        var box = Shapes.At(rect.MidX - 20, rect.MidY - 13, 40, 26);
        using var plate = Shapes.LeanBox(box);
        canvas.Fill(plate, reached ? Theme.Bone : Theme.Ink4);
        Lettering.Centre(canvas, Level.ToString(), box.MidX, box.MidY, 800, 18, reached ? Theme.OnBone : Theme.Bone2);
    }
}

/// <summary>The low sun behind whatever is to be won, its rays over the whole sky, and the floor that it stands on.</summary>
public sealed class SunStage : StillPicture
{
    /// <summary>Where the sun sets, in shares of the page.</summary>
    public float X { get; set; } = .71f;
    public float Y { get; set; } = .34f;
    public float Radius { get; set; } = 172;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var (x, y) = (box.Width * X, box.Height * Y);
        canvas.Save();
        canvas.ClipRect(box with { Bottom = y });
        SkyArt.Rays(canvas, box with { Bottom = y }, new(x, y), Theme.SunCore.Alpha(.1f), 30);
        var sun = Shapes.At(x - Radius, y - Radius * .98f, Radius * 2, Radius * 2);
        canvas.Fill(sun, Shapes.Down(sun with { Bottom = y }, Theme.Mix(Theme.SunCore, Theme.Sky[4], .35f), Theme.Sky[3]), Radius);
        canvas.Restore();
        using var shadow = new SKPaint { Color = Theme.Ink0.Alpha(.5f), IsAntialias = true, MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 8) };
        canvas.RotateDegrees(-18, x - 40, y + 86);
        canvas.DrawOval(x - 40, y + 86, 250, 34, shadow);
    }
}

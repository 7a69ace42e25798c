using Career;
using SkiaSharp;

/// <summary>
/// The season pass: thirty levels in four weeks, drawn as a road. All players collect the rewards below the road, and
/// members also those above it. The car with the pass's last livery is shown in front of the sun.
/// </summary>
public class SeasonPassScreen : UIScreen
{
    public Label title, description, value, level, prize, timerLabel;
    public ValueBar progress;
    public Node timer, vip;
    public Button vipButton, previewButton;
    public CarViewImage car;
    public ScrollView levels;
    public List<UISeasonPassLevelEntry> rewards;
    private ComponentFactory<UISeasonPassLevelEntry> _levelTemplate = null!;
    private SunBackground _sunBackground = null!;
    private LiveryPropertiesEntry? _prizeLivery;
    private int _shownCountdownSecond;

    private static SeasonPassManager Pass => Game.instance.seasonPassManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutMenuPage(page =>
    {
        screenName = Texts.SeasonPassTitle;
        eveningSky = new(.34f, .95f, .72f);
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Put("Sun", out _sunBackground).Fill();
        page.Ui.Add(out car).BottomRight(24, 318, 720, 360);
        car.presetAngle = SideCamera.Angles.RivalA;

        page.Ui.LargeText(out title).At(24, 84, 560, 84).ShrinkToFit(48);
        page.Ui.TextLine(out description, "", TextColour.Bone).At(26, 176, 520, 23);
        page.Ui.Row(left =>
        {
            left.Icon("clock", 16, TextColour.Soft);
            left.Name(out timerLabel);
        }, 8).At(26, 202, 300, 24).GetNode(out timer);
        page.Ui.Row(now =>
        {
            now.Heading(out level).Grow();
            now.Icon("chequered", 18, TextColour.Soft);
            now.Name(out value);
        }).BottomLeft(26, 398, 420, 26);
        page.Ui.Bar(out progress, 16).BottomLeft(26, 374, 420, 16);
        page.Ui.OutlinedButton(out previewButton, Texts.Level, "paint").FitToContent(true, false)
            .Right(24, 88, 300, 40);
        prize = previewButton.Node.GetAllBelow<Label>().First();

        page.Ui.Box(side =>
        {
            side.Icon("crown", 28).At(0, 30, 28, 28).GetIcon(out var crown);
            crown.Color = Theme.Gold;
            side.Name(Texts.PassMembers).At(0, 62, 130, 22);
            side.Button(out vipButton, Texts.Join).At(0, 90, 96, 40).GetNode(out vip);
            side.Icon("helmet", 28, TextColour.Bone).At(0, 206, 28, 28);
            side.Name(Texts.PassEverybody).At(0, 238, 130, 22);
        }, "Sides").BottomLeft(24, 16, 130, 304);
        page.Ui.ScrollableRow(out levels, _ => { }, 8).AlongBottom(304, 16, 152, 0);
        _levelTemplate = ui.Template<UISeasonPassLevelEntry>();
        rewards = [_levelTemplate.Create(levels.Content)];
    });

    public override void OnStart()
    {
        base.OnStart();
        vipButton.Clicked.Add(VIPDialogBox.ShowOffers);
        previewButton.Clicked.Add(() => Preview(_prizeLivery));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        _shownCountdownSecond = int.MinValue;
        if (!Pass.IsOpen)
        {
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
            return;
        }
        Run(ScrollToLevel(Pass.LevelProgress.Reached));
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        var left = Pass.GetSeasonPassEndTimeSpan();
        if (!left.HasSecondChanged(ref _shownCountdownSecond)) return;
        // Refreshes the page if the player's membership has begun or ended while it was open.
        if (vip.IsSelfActive == Game.instance.vipManager.HasVIPToken()) Refresh();
        timer.SetActive(left > TimeSpan.Zero);
        if (left > TimeSpan.Zero)
            GameUtility.FormatTimeSpan(left, timerLabel);
        // If the pass has ended while the page was open, requests the next pass every five seconds, because the
        // backend's clock may be behind.
        else if (Pass.HasEnded && left.Seconds % 5 == 0)
            Pass.TryUpdateSeasonPassData(true, UIManager.instance.RefreshCurrentPage);
    }

    public override void Refresh()
    {
        base.Refresh();
        if (!Pass.IsOpen || Pass.playerData == null) return;
        var seasonPass = Pass.mSeasonPassData!.data;
        var (reachedLevel, done, requiredPoints) = Pass.LevelProgress;
        _sunBackground.Background = UISeasonPassData.GetBackground(seasonPass.id);
        title.SetLocalisedText(seasonPass.nameID);
        description.SetLocalisedText(seasonPass.descriptionID);
        level.SetLocalisedText(Texts.Level, Pass.Level);
        if (Pass.IsComplete)
            value.SetLocalisedText(Texts.AllReached);
        else
            value.Text = $"{done}/{requiredPoints}";
        progress.Value = requiredPoints < 1 ? 0 : Math.Clamp(done / (float)requiredPoints, 0, 1);
        vip.SetActive(!Game.instance.vipManager.HasVIPToken());
        ShowPrize(seasonPass);

        while (rewards.Count < seasonPass.levels) rewards.Add(_levelTemplate.Create(levels.Content));
        for (var i = 0; i < rewards.Count; i++)
        {
            rewards[i].SetActive(i < seasonPass.levels);
            if (i < seasonPass.levels) rewards[i].Setup(i, reachedLevel, progress.Value);
        }
    }

    /// <summary>Shows the season pass's main prize: a car with the last livery that the player can win.</summary>
    private void ShowPrize(SeasonPassDataEntry currentSeasonPass)
    {
        var prizeLevel = currentSeasonPass.premiumRewards.FindLastIndex(rewards =>
            rewards is [{ reward.rewardType: GlobalPlayerReward.RewardType.Livery }, ..]);
        var livery = prizeLevel < 0
            ? null
            : CarRenderManager.instance.GetLivery(currentSeasonPass.premiumRewards[prizeLevel][0].reward.rewardValue);
        _prizeLivery = livery;
        previewButton.SetActive(livery != null);
        car.Setup(livery);
        if (livery == null) return;
        prize.Text = Localisation.Pair(
            InventoryManager.IsLiveryOwned(livery.ID)
                ? Localisation.Localise(Texts.Yours)
                : Localisation.Format(Texts.Level, prizeLevel), Localisation.Localise(livery.NameCVNID));
    }

    /// <summary>Opens a preview that shows a livery from all sides, before the player has won it.</summary>
    public static void Preview(LiveryPropertiesEntry? livery)
    {
        if (livery != null && CarRenderManager.instance.GetVehicle(livery.VehicleID) is { } vehicle)
            LiveryScreen.OpenWithVehicleDataAndPreviewLiveries(vehicle, [livery.ID], LiveryScreen.Mode.Preview);
    }

    /// <summary>
    /// Sets up the preview button of a reward. It is only shown for
    /// liveries, because only these can be looked at from all sides.
    /// </summary>
    public static void SetupPreviewButton(Button button, SeasonPassReward? reward)
    {
        button.SetActive(reward is { reward.rewardType: GlobalPlayerReward.RewardType.Livery });
        button.Clicked.RemoveTemporaryListeners();
        if (reward != null)
            button.Clicked.Add(() => Preview(CarRenderManager.instance.GetLivery(reward.reward.rewardValue)));
    }

    /// <summary>
    /// Scrolls to the level that the player has reached, with the rewards before it still visible on the left.
    /// </summary>
    private IEnumerator<Wait> ScrollToLevel(int reachedLevel)
    {
        yield return Wait.EndOfFrame;
        var scrollRange = levels.Content.Rect.Width - levels.Node.Rect.Width;
        if (scrollRange > 0)
            levels.NormalizedX =
                Math.Clamp((reachedLevel - 4) * (UISeasonPassLevelEntry.Width + 8) / scrollRange, 0, 1);
    }
}

/// <summary>
/// A level of the season pass, with a reward for players with a membership at the top and one for all players below.
/// </summary>
public class UISeasonPassLevelEntry : UIElement
{
    public const float Width = 112;

    public RewardCell premiumReward, freeReward;
    public Button previewPremiumRewardButton, previewFreeRewardButton;
    private SeasonPassProgressSegment _progressSegment = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(Width, 296);
        ui.Put("Road", out _progressSegment).AlongTop(44, 126, -4, -4);
        ui.Add(out premiumReward).AlongTop(124, 4);
        ui.Add(out freeReward).AlongTop(124, 168);
        ui.IconButton(out previewPremiumRewardButton, "paint", 32, ButtonKind.Borderless).At(2, 6, 32, 32);
        ui.IconButton(out previewFreeRewardButton, "paint", 32, ButtonKind.Borderless).At(2, 170, 32, 32);
    }

    /// <param name="level">
    /// The level of the season pass. The player gets the rewards of level 0 without any progress.
    /// </param>
    public void Setup(int level, int reachedLevel, float progress)
    {
        _progressSegment.Level = level;
        _progressSegment.FilledShare = level < reachedLevel ? 1 : level == reachedLevel ? progress : 0;
        _progressSegment.IsHighestReachedLevel = level == reachedLevel - 1;
        Show(premiumReward, previewPremiumRewardButton, level, SeasonPassClaimPath.Premium);
        Show(freeReward, previewFreeRewardButton, level, SeasonPassClaimPath.Free);
    }

    private static void Show(RewardCell cell, Button preview, int level, SeasonPassClaimPath path)
    {
        var seasonPassManager = Game.instance.seasonPassManager;
        var reward = seasonPassManager.GetReward(level, path);
        cell.SetActive(reward != null);
        SeasonPassScreen.SetupPreviewButton(preview, reward);
        if (reward == null) return;
        var state = seasonPassManager.GetRewardState(level, path) switch
        {
            SeasonPassRewardState.ReadyToClaim => RewardState.Ready,
            SeasonPassRewardState.Claimed => RewardState.Claimed,
            SeasonPassRewardState.Locked => RewardState.Locked,
            _ => RewardState.NotReached,
        };
        Action? onPress = null;
        if (state == RewardState.Ready)
            onPress = () =>
                UIManager.instance.dialogBoxManager.GetDialog<SeasonPassClaimDialogBox>()?.Show(level, path, reward);
        else if (preview.Node.IsSelfActive) onPress = preview.Clicked.Raise;
        cell.Setup(RewardLooks.GetLook(reward), state, onPress);
    }
}

/// <summary>
/// The season pass is drawn as a road between two rows of rewards. This is the piece of the road for one level,
/// with the level's number, or with a flag for the first level. The road is light as far as the player has come.
/// </summary>
public sealed class SeasonPassProgressSegment : Graphic
{
    public SeasonPassProgressSegment() => CatchesTouches = false;

    public int Level { get; set => SetAndRepaint(ref field, value); }
    public float FilledShare { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Whether this is the highest level that the player has reached. That level has a frame.</summary>
    public bool IsHighestReachedLevel { get; set => SetAndRepaint(ref field, value); }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        canvas.Fill(new SKRect(rect.Left, rect.MidY - 5, rect.Right, rect.MidY + 5), Theme.BarGroove);
        canvas.Fill(new SKRect(rect.Left, rect.MidY - 2, rect.Left + rect.Width * FilledShare, rect.MidY + 2),
            Theme.Bone);
        var isLevelReached = FilledShare >= 1;
        var numberBox = ShapeUtility.At(rect.MidX - 20, rect.MidY - 13, 40, 26);
        using var numberBackground = ShapeUtility.SlantedBox(numberBox);
        canvas.Fill(numberBackground, isLevelReached ? Theme.Bone : Theme.NeutralBackgroundColour);
        if (IsHighestReachedLevel)
        {
            using var frame = ShapeUtility.SlantedBox(SKRect.Inflate(numberBox, 5, 5));
            canvas.Stroke(frame, Theme.Bone, 2);
        }
        var colour = isLevelReached ? Theme.TextOnLight : Theme.SoftTextColour;
        if (Level == 0)
            IconArt.Draw(canvas, "chequered", ShapeUtility.At(numberBox.MidX - 9, numberBox.MidY - 9, 18, 18), colour);
        else
            Lettering.DrawCentred(canvas, Level.ToString(), numberBox.MidX, numberBox.MidY, 800, 18, colour);
    }
}

/// <summary>The colours of the sky behind a season pass, and what drifts through the air.</summary>
/// <param name="SkyColours">The colours of the sky, from the top down to the horizon.</param>
/// <param name="Core">The colour at the top of the sun, and of its rays.</param>
/// <param name="SunBottomColour">The colour at the bottom of the sun.</param>
public sealed record SeasonPassBackground(
    SKColor[] SkyColours,
    SKColor Core,
    SKColor SunBottomColour,
    SeasonPassBackground.Particles AirParticles)
{
    public enum Particles { Clear, Stars, Leaves, Snow }
}

/// <summary>
/// The backgrounds of the season passes. Each new pass has the next one. After the last one, the first follows again.
/// </summary>
public static class UISeasonPassData
{
    private static readonly SeasonPassBackground[] Backgrounds =
    [
        CreateBackground("0C1230 1B2C5A 3F6A9A", "F3F0E2 9DB4D8", SeasonPassBackground.Particles.Stars),
        CreateBackground("131733 6B3F5C E58A4E", "FFD08A C8654E", SeasonPassBackground.Particles.Clear),
        CreateBackground("2A1626 7A2F2E D9803A", "FFC46A D2502E", SeasonPassBackground.Particles.Leaves),
        CreateBackground("10243C 3B6C92 B9DCE6", "FFFFFF 9CCBE0", SeasonPassBackground.Particles.Snow),
    ];

    public static SeasonPassBackground GetBackground(int seasonPassID) =>
        Backgrounds[seasonPassID % Backgrounds.Length];

    private static SeasonPassBackground CreateBackground(string skyColours, string sunColours,
        SeasonPassBackground.Particles particles) =>
        new([.. skyColours.Split(' ').Select(Theme.FromHex)], Theme.FromHex(sunColours.Split(' ')[0]),
            Theme.FromHex(sunColours.Split(' ')[1]), particles);
}

/// <summary>Draws a low sun with rays over the whole sky, and a floor below it, as the background of a prize.</summary>
public sealed class SunBackground : CachedGraphic
{
    public SeasonPassBackground Background { get; set => SetAndInvalidate(ref field, value); } =
        UISeasonPassData.GetBackground(1);

    /// <summary>How far the sun's centre is from the left edge, as a fraction of the page's width.</summary>
    public float X { get; set; } = .71f;
    /// <summary>How far the sun's centre is from the top edge, as a fraction of the page's height.</summary>
    public float Y { get; set; } = .34f;
    public float SunRadius { get; set; } = 172;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var (x, y) = (box.Width * X, box.Height * Y);
        canvas.Save();
        canvas.ClipRect(box with { Bottom = y });
        // The sky is slightly transparent, so that the hills behind it can be seen.
        canvas.Fill(box with { Bottom = y },
            SKShader.CreateLinearGradient(new(0, 0), new(0, y),
            [
                Background.SkyColours[0].Alpha(.9f), Background.SkyColours[1].Alpha(.8f),
                Background.SkyColours[2].Alpha(.6f)
            ], [0, .55f, 1], SKShaderTileMode.Clamp));
        SkyArt.DrawRays(canvas, box with { Bottom = y }, new(x, y), Background.Core.Alpha(.1f), 30);
        var sun = ShapeUtility.At(x - SunRadius, y - SunRadius * .98f, SunRadius * 2, SunRadius * 2);
        canvas.Fill(sun, ShapeUtility.Down(sun with { Bottom = y }, Background.Core, Background.SunBottomColour),
            SunRadius);
        canvas.Restore();
        var floor = box with { Top = y };
        canvas.Fill(floor,
            ShapeUtility.Down(floor, Background.SkyColours[1].Alpha(.5f), Background.SkyColours[0].Alpha(0)));
        DrawParticles(canvas, box, y);
        // Darkens the left side, because the name of the pass has to be readable there, even on a light horizon.
        canvas.Fill(box with { Right = x }, ShapeUtility.HorizontalGradient(box with { Right = x },
            [Theme.DarkestNavy.Alpha(.45f), Theme.DarkestNavy.Alpha(.35f), Theme.DarkestNavy.Alpha(0)], [0, .3f, 1]));
        using var shadow = new SKPaint
        {
            Color = Theme.DarkestNavy.Alpha(.5f), IsAntialias = true,
            MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 8)
        };
        // Draws the car's shadow. The car is always in the lower right corner, whatever size the window has.
        var (shadowX, shadowY) = (box.Width - 411, box.Height - 389);
        canvas.RotateDegrees(-18, shadowX, shadowY);
        canvas.DrawOval(shadowX, shadowY, 250, 34, shadow);
    }

    private void DrawParticles(SKCanvas canvas, SKRect box, float horizonY)
    {
        if (Background.AirParticles == SeasonPassBackground.Particles.Clear) return;
        var dice = new Dice("air", Background.AirParticles);
        float Next() => (float)dice.Next();
        using var leafPaint = new SKPaint { IsAntialias = true };
        for (var i = 0; i < 70; i++)
        {
            var x = Next() * box.Width;
            var y = Next();
            var sizeFactor = Next();
            switch (Background.AirParticles)
            {
                case SeasonPassBackground.Particles.Stars:
                    canvas.DrawDisc(x, y * horizonY * .8f, .7f + sizeFactor * 1.1f,
                        Background.Core.Alpha(.25f + .5f * Next()));
                    break;
                case SeasonPassBackground.Particles.Snow:
                    canvas.DrawDisc(x, y * box.Height * .62f, 1.2f + sizeFactor * sizeFactor * 4,
                        Background.Core.Alpha(.2f + .4f * Next()));
                    break;
                case SeasonPassBackground.Particles.Leaves when i % 2 == 0:
                    leafPaint.Color = Theme.Mix(Background.Core, Background.SunBottomColour, Next())
                        .Alpha(.35f + .5f * sizeFactor);
                    canvas.Save();
                    canvas.Translate(x, y * box.Height * .6f);
                    canvas.RotateDegrees(Next() * 360);
                    canvas.DrawOval(0, 0, 4 + sizeFactor * 6, 1.6f + sizeFactor * 2.6f, leafPaint);
                    canvas.Restore();
                    break;
            }
        }
    }
}

using SkiaSharp;

/// <summary>How a team shows itself: badge, name, a sentence, and the banner behind them.</summary>
public sealed record PlayerCard(string Name, string Motto, LogoLook Logo, BannerLook Banner);

/// <summary>A banner's colours and the way it is divided.</summary>
public readonly record struct BannerLook(SKColor Ground, SKColor Stripe, SKColor Accent, int Pattern);

/// <summary>One of the career's counts on its way to the next level, and what that level gives.</summary>
public sealed record CareerCount(string Name, string Sign, string Value, int Level, int Progress, int Target, string Reward, bool Ready, bool Completed = false);

/// <summary>Who the player is for others: the team's card before its garage, and below it what the team has done.</summary>
public class PlayerScreen : UIScreen
{
    public UIPlayerProfileCard profileWidget;
    public UIPlayerRewardStat[] rewardStatWidgets;
    public Node accountSecuredContainer, accountNotSecuredContainer;
    public Button manageAccountButton, editBanner;
    public Label averageFinshingText;
    public Badge editBannerNotification;
    public CarStage stage;

    public static Func<(PlayerCard Card, IReadOnlyList<CareerCount> Stats, float AverageFinish, bool IsSecured)?> Current { get; set; } = () => null;
    public static Action ManageAccount { get; set; } = () => { };

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = "Your team";
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<StageShade>("Shade", out _).Fill();
        page.Ui.Add(out profileWidget).AlongLeft(584, 24, 88, 396);
        page.Ui.Row(below =>
        {
            below.Row(average =>
            {
                average.Text(out averageFinshingText, "", Cut.NameL);
                average.Words("average finish");
            }, 8, name: "Average").Pad(16, 0, 16, 0).Fit(true, false).Tall(48).On(Surface.Row);
            below.Button(out editBanner, "Edit card", "edit");
            below.Button(out manageAccountButton, "Account secured", "check").As(out accountSecuredContainer);
            below.Button(out _, Texts.SecureAccount, "warning").Hidden().As(out accountNotSecuredContainer);
        }, 8).Foot(24, 332, 600, 48);
        new Ui(editBanner.Node).Badge(out editBannerNotification).Loose().Right(-8, -8, 20, 20);
        page.Ui.Box(career =>
        {
            career.Grid(grid => rewardStatWidgets = grid.Many<UIPlayerRewardStat>(8), 308, 128, 4, 0, stretch: true).Fill(0, 6, 0, 6);
            career.Line().Share(0, .5f, 1, .5f, 1, padLeft: 16, padRight: 16);
        }, "Career").AlongFoot(268, 16, 24, 24).On(Surface.Panel);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        editBanner.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EditProfileScreen));
        manageAccountButton.Clicked.Add(() => ManageAccount());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        stage.Open(CarRenderManager.instance.GetLivery(GarageScreen.PlayerLivery));
        stage.ShowSigns(UICharacterPortraitBody.PlayersLogo());
        if (Current() is not { } player) return;
        profileWidget.Setup(player.Card);
        averageFinshingText.Text = $"{player.AverageFinish:0.0}";
        accountSecuredContainer.SetActive(player.IsSecured);
        accountNotSecuredContainer.SetActive(!player.IsSecured);
        editBannerNotification.Waiting = player.Stats.Any(stat => stat.Ready);
        for (var i = 0; i < rewardStatWidgets.Length; i++) rewardStatWidgets[i].Setup(player.Stats[i]);
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }
}

/// <summary>A team's card, wherever one team meets another.</summary>
public class UIPlayerProfileCard : UIElement
{
    public BannerPicture profileBacking;
    public LogoSign teamLogo;
    public Label userName, motto;

    protected override void Layout(Ui ui)
    {
        ui.Put("Banner", out profileBacking).Fill();
        ui.Put("Logo", out teamLogo).Share(0, .5f, 1, .5f, 144, 0, 24, 416);
        ui.Numeral(out userName).Share(0, .5f, 1, .5f, 84, 12, 188, 70);
        ui.Text(out motto, "", Cut.Large).Share(0, .5f, 1, .5f, 26, -45, 190, 70);
        new Placed(userName.Node).Shrinks(40);
        userName.Plain = motto.Plain = true;
    }

    public void Setup(PlayerCard card)
    {
        (profileBacking.Look, teamLogo.Look) = (card.Banner, card.Logo);
        (userName.Text, motto.Text) = (card.Name, card.Motto);
        userName.Color = Theme.TextOn(card.Banner.Ground);
        motto.Color = userName.Color.Alpha(.85f);
    }
}

/// <summary>A banner in a team's colours, with the low sun at its right.</summary>
public sealed class BannerPicture : StillPicture
{
    public BannerLook Look { get; set { if (field != value) { field = value; Changed(); } } }

    protected override float Reach => 40;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        Shadow.Panel.Draw(canvas, box);
        canvas.Save();
        using (var shape = new SKRoundRect(box, Theme.PanelCorner)) canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(box, Shapes.Across(box, [Theme.Mix(Look.Ground, Theme.Ink0, .45f), Look.Ground]));
        var lean = box.Height * Theme.Lean / 2;
        void Stripe(float at, float width, SKColor colour)
        {
            using var stripe = Shapes.Polygon((at + lean, 0, 0), (at + width + lean, 0, 0), (at + width - lean, box.Height, 0), (at - lean, box.Height, 0));
            canvas.Fill(stripe, colour);
        }
        Stripe(box.Width - 44, 200, Look.Accent);
        Stripe(box.Width - 64, 10, Look.Stripe);
        for (var i = 0; i < 4; i++) Stripe(box.Width - 88 - i * 22, 10 - i * 2, Look.Stripe.Alpha(.2f - i * .04f));
        canvas.Fill(box, SKShader.CreateRadialGradient(new(box.Right, box.Bottom), box.Width * .8f, [Theme.SunCore.Alpha(.4f), Theme.SunRim.Alpha(0)], null, SKShaderTileMode.Clamp));
        canvas.Restore();
        SurfaceLook.LastLight(canvas, box);
    }
}

/// <summary>One count of the career: how much, how far to the next level, and what waits there.</summary>
public class UIPlayerRewardStat : UIElement
{
    public Label titleLabel, levelLabel, progressValueLabel, progressCountLabel, rewardValueLabel;
    public Icon sign;
    public Bar progressSlider;
    public Button collectRewardButton;

    protected override void Layout(Ui ui)
    {
        ui.Press(out collectRewardButton, tile =>
        {
            tile.Icon(out sign, "", 26, Ink.Soft).At(16, 18, 26, 26);
            tile.Text(out progressValueLabel, "", Cut.Title).At(54, 10, 170, 40).Shrinks(24);
            tile.Text(out levelLabel, "", Cut.NameS, Ink.Soft, Align.End).Right(16, 20, 90, 18);
            tile.Words(out titleLabel).At(54, 50, 200, 23);
            tile.Bar(out progressSlider, 8).Along(8, 84, 16, 16);
            tile.Small(out progressCountLabel).At(16, 98, 130, 18);
            tile.Text(out rewardValueLabel, "", Cut.Small, Ink.Soft, Align.End).Right(16, 98, 130, 18);
        }).Fill();
    }

    public void Setup(CareerCount stat)
    {
        sign.Name = stat.Sign;
        titleLabel.Say(stat.Name);
        progressValueLabel.Text = stat.Value;
        levelLabel.Say(Texts.Level, stat.Level);
        progressSlider.Value = stat.Completed ? 1 : stat.Progress / (float)stat.Target;
        progressSlider.Color = stat.Ready ? Theme.Amber : Theme.Bone;
        progressCountLabel.Text = $"{stat.Progress:N0} / {stat.Target:N0}";
        rewardValueLabel.Say(stat.Ready ? Texts.Collect : stat.Reward);
        rewardValueLabel.Color = stat.Ready ? Theme.Amber : Theme.Bone2;
        collectRewardButton.Interactable = stat.Ready;
    }
}

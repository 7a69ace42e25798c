using Career;
using SkiaSharp;

/// <summary>One level of a pass: what everybody gets there, and what members get on top.</summary>
public sealed record SeasonPassStep(RewardFace Free, RewardLook FreeLook, RewardFace Premium, RewardLook PremiumLook);

/// <summary>A pass as it stands: its name, the time that is left, the player's level and the way to the next one.</summary>
public sealed record SeasonPassView(string Title, string Description, TimeSpan? Left, int Level, int Value, int Needed, bool IsMember, LiveryPropertiesEntry? Prize, IReadOnlyList<SeasonPassStep> Levels);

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

    public static Func<SeasonPassView?> Current { get; set; } = () => null;
    public static Action<int, bool> Claim { get; set; } = (_, _) => { };
    public static Action ShowMemberships { get; set; } = () => { };

    protected override void Layout(Ui ui) => ui.Hub(page =>
    {
        screenName = "Season pass";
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
            side.Name("Members").At(0, 62, 130, 22);
            side.Button(out vipButton, "Join").At(0, 90, 96, 40).As(out vip);
            side.Icon("helmet", 28, Ink.Bone).At(0, 206, 28, 28);
            side.Name("Everybody").At(0, 238, 130, 22);
        }, "Sides").Foot(24, 16, 130, 304);
        page.Ui.ScrollRow(out levels, _ => { }, 8).AlongFoot(304, 16, 152, 0);
        _template = ui.Template<SeasonPassLevelEntry>();
        rewards = [_template.Make(levels.Content)];
    });

    public override void OnStart()
    {
        base.OnStart();
        vipButton.Clicked.Add(() => ShowMemberships());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (Current() == null) UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        else Refresh();
    }

    public void Refresh()
    {
        if (Current() is not { } pass) return;
        timer.SetActive(pass.Left != null);
        GameUtility.FormatTimeSpan(pass.Left ?? default, timerLabel);
        title.Say(pass.Title);
        description.Say(pass.Description);
        level.Say(Texts.Level, pass.Level);
        value.Text = $"{pass.Value} <color=#BFBAC6>/ {pass.Needed}</color>";
        progress.Value = pass.Needed < 1 ? 0 : pass.Value / (float)pass.Needed;
        vip.SetActive(!pass.IsMember);
        car.Setup(pass.Prize);
        StringVariableParser.intValue1 = pass.Levels.Count;
        prize.Text = $"{Localisation.Localise(Texts.Level)}: {Localisation.Localise(pass.Prize?.NameCVNID ?? "")}";

        while (rewards.Count < pass.Levels.Count) rewards.Add(_template.Make(levels.Content));
        for (var i = 0; i < rewards.Count; i++)
        {
            rewards[i].SetActive(i < pass.Levels.Count);
            if (i < pass.Levels.Count) rewards[i].Setup(i + 1, pass.Level, progress.Value, pass.Levels[i]);
        }
        Run(ScrollToLevel(pass));
    }

    /// <summary>What was collected last still shows at the left.</summary>
    private IEnumerator<Wait> ScrollToLevel(SeasonPassView pass)
    {
        yield return Wait.Frame;
        yield return Wait.Frame;
        var room = levels.Content.Rect.Width - levels.Node.Rect.Width;
        if (room > 0) levels.NormalizedX = Math.Clamp((pass.Level - 4) * (SeasonPassLevelEntry.Width + 8) / room, 0, 1);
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

    public void Setup(int level, int current, float progress, SeasonPassStep step)
    {
        (_road.Level, _road.Filled) = (level, level <= current ? 1 : level == current + 1 ? progress : 0);
        premiumReward.Setup(step.Premium, step.PremiumLook, step.PremiumLook == RewardLook.Ready ? () => SeasonPassScreen.Claim(level, true) : null);
        freeReward.Setup(step.Free, step.FreeLook, step.FreeLook == RewardLook.Ready ? () => SeasonPassScreen.Claim(level, false) : null);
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

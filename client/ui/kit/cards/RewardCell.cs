/*
 * Shows one reward as a cell that can be pressed, and dims or highlights it by its state.
 * RewardCell.Setup passes the look and state to RewardBackground, which paints the backdrop and,
 * if the look has a Sign, the icon. A logo, livery or banner is shown instead by a control of its
 * own on top of that background, switched on only if the look contains one. Setup sets each of
 * these controls every time, so a cell can be given another reward later.
 */
using Career;
using SkiaSharp;

public enum RewardState { NotReached, Ready, Claimed, Locked }

/// <summary>
/// What a reward looks like: an icon for money, tokens or materials; the item itself for a badge, banner or livery.
/// </summary>
public sealed record RewardLook(
    string Sign,
    SKColor Colour,
    string Value,
    int Amount = 1,
    LogoLook Logo = default,
    LiveryPropertiesEntry? Livery = null,
    PlayerBannerData Banner = default)
{
    public static RewardLook Money(int moneyInThousands, int amount = 1) => new("cash", Theme.Good,
        GameUtility.Money(moneyInThousands, isGain: true), amount);
}

/// <summary>A reward and its state: not reached yet, ready to be collected, collected, or locked.</summary>
public sealed class RewardCell : UIElement
{
    public Button button;
    public Label value;
    public LogoGraphic logo;
    public CarViewImage car;
    public UIPlayerProfileBacking banner;
    public Icon stateIcon;
    public NotificationBadge readyBadge;
    private RewardBackground _background = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(112, 124);
        ui.ClickableBox(out button, cell =>
        {
            cell.Put("Ground", out _background).Fill();
            cell.Put("Logo", out logo).Fill(0, 20, 0, 44).Hidden();
            cell.Add(out car).Fill(4, 16, 4, 36).Hidden();
            cell.Put("Banner", out banner).Fill(12, 30, 12, 44).Hidden();
            cell.Text(out value, "", TextStyles.NameSmall, alignment: Align.Centre).AlongBottom(36, 9, 4, 4)
                .ShrinkToFit(13);
            // Allow two lines, because a motto can be long.
            value.Wrap = true;
            value.MaxLines = 2;
            value.Vertical = Align.End;
            cell.Icon(out stateIcon, "", 16).Right(8, 8, 16, 16);
        }).Fill();
        // The badge is placed outside the button's box because it hangs over the cell's corner by
        // 6 units.
        ui.Badge(out readyBadge).Right(-6, -6, 20, 20);
    }

    public void Setup(RewardLook reward, RewardState state, Action? onPress = null)
    {
        _background.Show(reward, state);
        value.SetLocalisedText(reward.Value);
        value.Color = state is RewardState.Ready or RewardState.NotReached ? Theme.Bone : Theme.SoftTextColour;
        // The pattern is also false for null, so a look without a logo hides the control.
        logo.SetActive(reward.Logo.BackgroundShape is { Length: > 0 });
        logo.Look = reward.Logo;
        logo.Color = SKColors.White.Alpha(state == RewardState.Claimed ? .35f : 1);
        car.SetActive(reward.Livery != null);
        car.Setup(reward.Livery);
        banner.SetActive(reward.Banner != default);
        banner.Banner = reward.Banner;
        banner.Color = SKColors.White.Alpha(state == RewardState.Claimed ? .35f : 1);
        car.Color = SKColors.White.Alpha(state == RewardState.Claimed ? .35f : 1);
        (stateIcon.Name, stateIcon.Color) =
            state switch
            {
                RewardState.Claimed => ("check", Theme.Good), RewardState.Locked => ("lock", Theme.SoftTextColour),
                _ => ("", Theme.Bone)
            };
        readyBadge.Waiting = state == RewardState.Ready;
        readyBadge.SetActive(readyBadge.Waiting);
        // Without an action the cell is only a display and can't be pressed.
        button.Interactable = onPress != null;
        // Drops the action of an earlier Setup first. Otherwise one press would run the old action
        // as well as the new one.
        button.Clicked.RemoveTemporaryListeners();
        if (onPress != null) button.Clicked.Add(onPress);
    }
}

/// <summary>The background of a reward, and the reward itself if it is shown as an icon.</summary>
public sealed class RewardBackground : CachedGraphic
{
    private RewardLook _reward = new("", Theme.Bone, "");
    private RewardState _rewardState;

    public void Show(RewardLook reward, RewardState state)
    {
        _reward = reward;
        _rewardState = state;
        // The painted picture is cached, so a new look or state appears only after this call.
        Invalidate();
    }

    protected override float OuterMargin => 3;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // Scales how much of the reward's colour gets into the background. A ready reward mixes in
        // .1 and .34 of it, a claimed one only about .02 and .06.
        var colourStrength = _rewardState switch
        {
            RewardState.Ready => 1f, RewardState.NotReached => .62f, RewardState.Locked => .5f, _ => .18f
        };
        canvas.Save();
        using (var shape = new SKRoundRect(box, Theme.PanelCornerRadius)) canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(box, Theme.DarkNavy);
        PrizeArt.DrawBackground(canvas, box, Theme.Mix(Theme.DarkNavy, _reward.Colour, .1f * colourStrength),
            Theme.Mix(Theme.DarkNavy, _reward.Colour, .34f * colourStrength), _reward.Colour.Alpha(colourStrength));
        if (_rewardState == RewardState.Ready)
            SkyArt.DrawRays(canvas, box, new(box.MidX, box.Height * .56f), Theme.Bone.Alpha(.08f), 17);
        var bottomArea = box with { Top = box.Bottom - 48 };
        canvas.Fill(bottomArea, ShapeUtility.Down(bottomArea, Theme.DarkerNavy.Alpha(0), Theme.DarkerNavy.Alpha(.6f)));
        if (_reward.Sign.Length > 0)
        {
            // The layer fades the finished drawing as a whole. Fading each shape by itself would
            // let overlapping banknotes show through each other.
            using var fade = new SKPaint
                { Color = SKColors.White.Alpha(_rewardState == RewardState.Claimed ? .35f : 1) };
            canvas.SaveLayer(fade);
            canvas.Translate(box.MidX, box.Bottom - 44);
            // The origin is now 44 above the bottom centre, which leaves room for the text. The
            // art is scaled to fit 140 by 96: a cell of 112 by 124 gives min(.8, .83) = .8.
            canvas.Scale(Math.Min(box.Width / 140, (box.Height - 44) / 96));
            // The floor grows with the pile of banknotes: 46 for an amount of 1, 70 for 3.
            PrizeArt.Floor(canvas, _reward.Sign == "cash" ? 34 + _reward.Amount * 12 : 40);
            if (_reward.Sign == "cash")
                PrizeArt.DrawBanknotes(canvas, _reward.Amount);
            else
                PrizeArt.DrawPrizeIcons(canvas, _reward.Sign, _reward.Colour, _reward.Amount);
            canvas.Restore();
        }
        canvas.Restore();
        // The edge is drawn after the clip has been undone, so that the rounded clip doesn't cut
        // into the outline.
        if (_rewardState == RewardState.Ready)
            canvas.Outline(box, Theme.Amber, 2, Theme.PanelCornerRadius);
        else
            UIElementBackground.DrawEdgeLight(canvas, box);
    }
}

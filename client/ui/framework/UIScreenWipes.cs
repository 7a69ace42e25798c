using SkiaSharp;

/// <summary>A wipe: a short animation that covers everything while the page changes below it.</summary>
public abstract class UIScreenWipeBase : UIElement
{
    private UIScreenType mTargetScreenType = UIScreenType.None;
    private Action? mOnScreenChange;
    private bool mIsActive;
    protected Animator mAnimator = null!;

    public bool isActive => mIsActive;

    /// <summary>The progress of the wipe, from 0 to 1. At 0.5, the screen is completely covered.</summary>
    protected float Progress { get; private set; }

    protected virtual float Seconds => .8f;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Put<Graphic>("Cover", out var screenCover).Fill();
        screenCover.Painter = (canvas, rect) => Draw(canvas, rect, Progress);
        mAnimator = ui.Node.Add<Animator>();
        mAnimator.Add("Sweep", new Motion(Seconds, (_, t) =>
        {
            Progress = t;
            screenCover.Repaint();
        }));
        mAnimator.DefaultState = "Sweep";

        // The event is always raised, because the page must change even if the wipe is switched off halfway.
        mAnimator.At("Sweep", .5f, DoScreenChange, isCalledWhenInterrupted: true);
    }

    protected abstract void Draw(SKCanvas canvas, SKRect rect, float progress);

    public void Play(UIScreenType inTargetScreenType, Action? inOnScreenChanging)
    {
        // A wipe changes the page halfway, when it covers the whole screen. If it is
        // already past that point, start it again, because the page would never change.
        if (mIsActive && mAnimator.Time >= .5f) Node.SetActive(false);
        mTargetScreenType = inTargetScreenType;
        mOnScreenChange = inOnScreenChanging;
        mIsActive = true;
        Node.SetActive(true);
    }

    protected override void OnActivate()
    {
        if (mIsActive) Run(HideAtEnd());
    }

    private IEnumerator<Wait> HideAtEnd()
    {
        yield return Wait.EndOfFrame;
        while (mAnimator.Time < 1) yield return Wait.NextFrame;
        Reset();
        Node.SetActive(false);
    }

    protected override void OnDeactivate()
    {
        // Forget the target page only if it has been opened already.
        // Otherwise, the animator still opens it right after this call.
        if (mAnimator.Time >= .5f) Reset();
        mIsActive = false;
    }

    public void DoScreenChange()
    {
        if (mTargetScreenType == UIScreenType.None) return;
        var target = mTargetScreenType;
        var onScreenChange = mOnScreenChange;
        mTargetScreenType = UIScreenType.None;
        mOnScreenChange = null;
        UIManager.instance.ChangeScreenFull(target, inScreenChangingAction: onScreenChange);
    }

    public void Reset()
    {
        mTargetScreenType = UIScreenType.None;
        mOnScreenChange = null;
        mIsActive = false;
    }

    /// <summary>Draws a slanted band that comes in from the left and leaves to the right.</summary>
    protected static void DrawSweepingBand(SKCanvas canvas, SKRect rect, float progress, SKColor colour, float delay)
    {
        var slant = rect.Height * Theme.SlantPerHeight;
        var width = rect.Width + slant * 2;
        var front = Ease.InOutCubic(Math.Clamp(progress * 2.2f - delay, 0, 1)) * width;
        var back = Ease.InOutCubic(Math.Clamp(progress * 2.2f - 1.2f + delay, 0, 1)) * width;
        if (front - back < 1) return;
        using var bandPath = ShapeUtility.Polygon((back - slant, 0, 0), (front - slant + slant, 0, 0),
            (front - slant, rect.Height, 0), (back - slant * 2, rect.Height, 0));
        canvas.Fill(bandPath, colour);
    }
}

/// <summary>A wipe for any change of page. Each time, one of these is chosen at random.</summary>
public abstract class UIScreenWipe : UIScreenWipeBase
{
    protected override void OnActivate()
    {
        base.OnActivate();
        if (Game.IsActive()) AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Screen_TransitionWipe);
    }
}

/// <summary>A wipe of dark blue bands with an amber edge.</summary>
public sealed class SlantWipe : UIScreenWipe
{
    protected override void Draw(SKCanvas canvas, SKRect rect, float progress)
    {
        DrawSweepingBand(canvas, rect, progress, Theme.Amber, 0);
        DrawSweepingBand(canvas, rect, progress, Theme.DarkControlTopColour, .04f);
        DrawSweepingBand(canvas, rect, progress, Theme.DarkerNavy, .09f);
    }
}

/// <summary>A wipe that looks like the lamps of a tunnel rushing past.</summary>
public sealed class TunnelLampWipe : UIScreenWipe
{
    protected override void Draw(SKCanvas canvas, SKRect rect, float progress)
    {
        DrawSweepingBand(canvas, rect, progress, Theme.SkyColours[3], 0);
        DrawSweepingBand(canvas, rect, progress, Theme.SkyColours[1], .05f);
        DrawSweepingBand(canvas, rect, progress, Theme.DarkestNavy, .1f);
    }
}

/// <summary>The wipe from one race of the tutorial to the next.</summary>
public sealed class UITutorialScreenWipe : UIScreenWipeBase
{
    /// <summary>The pictures of the wipe, one for each race of the tutorial.</summary>
    public Node[] raceData;

    protected override float Seconds => 2.4f;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        raceData = new Node[3];
        for (var i = 0; i < raceData.Length; i++)
        {
            var race = i + 1;
            ui.Column(column =>
            {
                column.Text(out var title, "", TextStyles.Title, alignment: Align.Centre);
                title.SetLocalisedText(Texts.RaceNumber, race);
                column.Segments(out var steps, 3).Height(8);
                steps.FilledCount = race;
            }, 16).Centre(280, 70).GetNode(out raceData[i]);
        }
    }

    protected override void OnActivate()
    {
        base.OnActivate();
        if (!Game.IsActive()) return;
        GameUtility.SetActive(raceData, true,
            Game.instance.tutorialManager is { tutorialsActive: true } tutorial ? tutorial.sessionTutorialId : -1);
        AudioManager.instance.rewardingJingle.Play();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect, float progress)
    {
        DrawSweepingBand(canvas, rect, progress, Theme.Amber, 0);
        DrawSweepingBand(canvas, rect, progress, Theme.DarkerNavy, .05f);
        foreach (var node in raceData) node.Rect.Opacity = Math.Clamp(8 * (.36f - MathF.Abs(progress - .5f)), 0, 1);
    }
}

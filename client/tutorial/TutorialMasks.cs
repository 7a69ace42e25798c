using SkiaSharp;

/// <summary>Marks a control that a step of the tutorial highlights.</summary>
public class TutorialMaskTarget : Component
{
    public int tutorialId;
    public Node targetTransform = null!;
    public UIStagedScroll? scrollToMove;
    public Node? alternateScrollTarget;
}

/// <summary>
/// Marks a control that the player has to press in a step. If the control
/// has no button or toggle, a press only runs the step's actions.
/// </summary>
public class TutorialButtonMaskTarget : TutorialMaskTarget
{
    public Button? buttonToPress;
    public Toggle? toggleToPress;
    public Node? hitArea;

    /// <summary>Raised when a step begins to point at the control, and when it stops.</summary>
    public event Action? OnMaskEnabled, OnMaskDisabled;

    public void OnTutorialEnabled(bool isEnabled) => (isEnabled ? OnMaskEnabled : OnMaskDisabled)?.Invoke();

    /// <summary>
    /// Finds the area in which the control can be touched, if that is larger than the control's picture.
    /// </summary>
    public void GetHitArea()
    {
        if (buttonToPress != null || toggleToPress != null) hitArea = Node.Find("HitArea") ?? hitArea;
    }
}

/// <summary>Darkens everything except the control that a step highlights.</summary>
public class TutorialMask : UIElement
{
    public enum MaskSource { CurrentScreen, NavBars, DialogBoxes }

    /// <summary>
    /// The frame is wider and taller than the highlighted control by these
    /// values minus 5: with a padding of 17, it is 12 wider and 12 taller.
    /// </summary>
    public float widthPadding = 17, heightPadding = 17;

    public Node[] highlightTransforms;
    public TutorialHighlight highlightImage;
    private TutorialMaskTarget? mTarget;
    private Node? mHighlightedNode;

    public Node? Source => mTarget?.targetTransform ?? mHighlightedNode;
    protected TutorialMaskTarget? Target => mTarget;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Put("Highlight", out highlightImage).Fill();
        ui.Box(name: "Frame").GetNode(out var frame);
        highlightTransforms = [frame];
        highlightImage.Target = frame;
    }

    /// <summary>
    /// Returns the components that mark controls for the tutorial:
    /// on the current page, on the navigation bars, or on dialogs.
    /// </summary>
    public static IReadOnlyList<TutorialMaskTarget> GetMaskTargets(MaskSource inSource)
    {
        var ui = UIManager.instance;
        return inSource switch
        {
            MaskSource.CurrentScreen => ui.currentScreen?.TutorialMasks ?? [],
            MaskSource.NavBars => ui.navigationBars?.TutorialMasks ?? [],
            _ => ui.dialogBoxManager?.tutorialMasks ?? [],
        };
    }

    protected virtual bool CanHighlightTarget(TutorialMaskTarget target) =>
        target.GetType() == typeof(TutorialMaskTarget);

    /// <returns>Whether a control for the step was found on the page, in the navigation bars or in a dialog.</returns>
    public bool TrySetupTarget(int inID)
    {
        foreach (var source in Enum.GetValues<MaskSource>())
        foreach (var maskTarget in GetMaskTargets(source))
        {
            if (maskTarget.tutorialId != inID || !maskTarget.IsAlive() || !maskTarget.Node.Active
                || !CanHighlightTarget(maskTarget))
                continue;
            mTarget = maskTarget;
            return true;
        }
        return false;
    }

    /// <summary>Highlights this node. Unlike other targets, it needs no <see cref="TutorialMaskTarget"/>.</summary>
    public void PointAtNode(Node source)
    {
        SetActive(true);
        mHighlightedNode = source;
        MoveHighlightToTarget();
    }

    public virtual void Show()
    {
        SetActive(true);
        // Lays out the target first, because its page may have only just opened.
        if (Source.IsAlive()) Source.Rect.UpdateLayout();
        if (mTarget is { scrollToMove: { } scroll })
            scroll.SetTarget(mTarget.alternateScrollTarget ?? mTarget.targetTransform);
        MoveHighlightToTarget();
        highlightImage.SetActive(true);
    }

    public void Hide() => SetActive(false);

    protected override void OnLateFrame() => MoveHighlightToTarget();

    protected virtual void MoveHighlightToTarget()
    {
        if (Source.IsAlive())
            foreach (var frame in highlightTransforms)
                LayoutFrameOver(frame, Source, widthPadding - 5, heightPadding - 5);
    }

    /// <summary>Places a frame over another node, whatever the position and scale of that node.</summary>
    protected static void LayoutFrameOver(Node frame, Node source, float extraWidth, float extraHeight)
    {
        var bounds = frame.Parent!.Rect.ConvertToLocalArea(source.Rect);
        frame.Rect.PlaceTopLeft(bounds.Left - extraWidth / 2, bounds.Top - extraHeight / 2, bounds.Width + extraWidth,
            bounds.Height + extraHeight);
    }

    protected override void OnDeactivate()
    {
        mTarget = null;
        mHighlightedNode = null;
    }
}

/// <summary>
/// Darkens everything except one control, which the player has to press. An invisible button over
/// the control receives the press, so that the step's actions can run before those of the control.
/// </summary>
public class TutorialButtonMask : TutorialMask
{
    private const float PulseSeconds = .75f, PauseSeconds = 3;

    public Button fakeButton;

    /// <summary>Called when the player has pressed the control.</summary>
    public Action OnPressed { get; set; } = () => { };

    private TutorialButtonMaskTarget? ButtonTarget => Target as TutorialButtonMaskTarget;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.ClickableBox(out fakeButton, _ => { });
        fakeButton.Clicked.AddPermanent(() => OnPressed());
    }

    protected override bool CanHighlightTarget(TutorialMaskTarget target) =>
        target.GetType() == typeof(TutorialButtonMaskTarget);

    public bool IsTargetAvailable() => ButtonTarget is
        { Node.Active: true, buttonToPress: null or { Interactable: true } };

    public override void Show()
    {
        base.Show();
        // Enter presses the control, because there is no other one to choose, but not if it costs something.
        fakeButton.EnterKeyRole = ButtonTarget?.buttonToPress is { EnterKeyRole: EnterKeyRole.Ignored }
            ? EnterKeyRole.Ignored
            : EnterKeyRole.Main;
        Run(PlayAnimation());
        ButtonTarget?.OnTutorialEnabled(true);
    }

    protected override void MoveHighlightToTarget()
    {
        base.MoveHighlightToTarget();
        if (Source.IsAlive()) LayoutFrameOver(fakeButton.Node, ButtonTarget?.hitArea ?? Source, -5, -5);
    }

    /// <summary>Makes the frame shrink onto its target repeatedly, to draw attention to it.</summary>
    private IEnumerator<Wait> PlayAnimation()
    {
        while (true)
        {
            AudioManager.instance.screenTransition.Play();
            for (var time = 0f; time < PulseSeconds;)
            {
                time += Clock.Delta;
                highlightImage.Scale = EasingUtility.EaseByType(EasingUtility.Easing.InOutBack, 1.2f, 1,
                    Math.Clamp(time / PulseSeconds, 0, 1));
                yield return Wait.NextFrame;
            }
            yield return Wait.Seconds(PauseSeconds);
        }
    }

    /// <summary>Presses the button or toggle under the mask.</summary>
    public void InvokeScreenButtons()
    {
        var target = ButtonTarget;
        target?.buttonToPress?.Clicked.Raise();
        if (target?.toggleToPress is { } toggle) toggle.On = !toggle.On;
    }

    protected override void OnDeactivate()
    {
        var target = ButtonTarget;
        base.OnDeactivate();
        target?.OnTutorialEnabled(false);
    }
}

/// <summary>Darkens everything except its target, and draws a pulsing frame round that.</summary>
public sealed class TutorialHighlight : Graphic
{
    private float mElapsedPulsingSeconds, mScale = 1;

    /// <summary>The node that isn't darkened. If null, everything is darkened.</summary>
    public Node? Target { get; set; }

    /// <summary>
    /// Whether the rest of the page is darkened. False for a second
    /// highlight, because the first one has already darkened the page.
    /// </summary>
    public bool ShouldDarkenPage { get; set; } = true;

    public float Scale
    {
        get => mScale;
        set
        {
            mScale = value;
            Repaint();
        }
    }

    public SKRect GetTargetBounds() => Target == null ? default : Node.Rect.ConvertToLocalArea(Target.Rect);

    protected override void OnFrame()
    {
        mElapsedPulsingSeconds += Clock.RealDelta;
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var bounds = GetTargetBounds();
        bounds.Inflate(bounds.Width * (mScale - 1) / 2, bounds.Height * (mScale - 1) / 2);
        canvas.Save();
        using (var targetArea = new SKRoundRect(bounds, Theme.PanelCornerRadius))
            canvas.ClipRoundRect(targetArea, SKClipOperation.Difference, true);
        if (ShouldDarkenPage) canvas.Fill(rect, Theme.DarkestNavy.Alpha(.56f));
        var colour = UIColors.instance.tutorialInfoHighlightColor;
        var pulseStrength = .5f + .5f * MathF.Cos(mElapsedPulsingSeconds * MathF.Tau);
        using (var glowPaint = new SKPaint
            {
                IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 10,
                Color = colour.Alpha(.2f + .25f * pulseStrength)
            })
            canvas.DrawRoundRect(bounds, Theme.PanelCornerRadius, Theme.PanelCornerRadius, glowPaint);
        canvas.Restore();
        canvas.Outline(bounds, colour, 3, Theme.PanelCornerRadius);
    }
}

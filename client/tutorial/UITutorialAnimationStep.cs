using Career;

/// <summary>
/// A step that only celebrates something with a short text. The
/// text moves across the page, and then the next step begins.
/// </summary>
public sealed class UITutorialAnimationStep : TutorialStep
{
    private const string Play = "Play";
    private const float Seconds = 2.2f, High = 120, MoveDistance = 60;

    private Animator mAnimator = null!;
    private Label mTextLabel = null!;
    private string mText = "";
    private bool mIsAnimationOver;

    public void Setup(TutorialStepData row)
    {
        mID = row.Id;
        DEBUG_LABEL = row.Label;
        mText = UITutorialStep.GetTextKeyByConstantName(row.Header);
        mustWaitToCloseDialogBox = row.WaitForDialogs;
        optionalOnCompleteActions = [.. row.Actions];
    }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        // Block the page during the animation. Otherwise the player could start the next race
        // now, and would only see the remaining steps after that race, which is too late.
        ui.Put<Graphic>("Blocker", out var blocker).Fill();
        blocker.Painter = static (_, _) => { };
        ui.Box(textBandContent =>
        {
            textBandContent.Put<Graphic>("Band", out var field).Fill();
            field.CatchesTouches = false;
            field.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DarkestNavy.Alpha(.72f));
            textBandContent.Text(out mTextLabel, "", TextStyles.Banner, alignment: Align.Centre).Fill();
            mTextLabel.CatchesTouches = false;
        }).AlongTop(220, High).GetNode(out var textBand);
        mAnimator = ui.Node.Add<Animator>();
        mAnimator.Add(Play, new Motion(Seconds, (_, t) =>
        {
            textBand.Rect.Opacity = Math.Clamp(MathF.Min(t * 8, (1 - t) * 5), 0, 1);
            mTextLabel.Node.Rect.Shift = new(float.Lerp(MoveDistance, -MoveDistance, t), 0);
        }));
    }

    public override void Show(TutorialData inData)
    {
        base.Show(inData);
        mIsAnimationOver = false;
        mTextLabel.SetLocalisedText(mText);
        mAnimator.Play(Play);
        AudioManager.instance.rewardingJingle.Play();
    }

    protected override void OnFrame()
    {
        if (!isOn || mIsAnimationOver || !mAnimator.Done || !IsOnline) return;
        mIsAnimationOver = true;
        OnTutorialComplete();
    }

    public override void Hide()
    {
        base.Hide();
        Manager.ProcessCommand(TutorialScreen.TutorialCommand.RefreshScreen);
        AudioManager.instance.tutorialClick.Play();
    }

    /// <summary>
    /// If the page under the step is closed, the step is shown again when the page opens the next time.
    /// </summary>
    protected override void OnDeactivate() => OnHidden();
}

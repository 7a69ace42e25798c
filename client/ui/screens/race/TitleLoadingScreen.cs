/// <summary>Shown between the main parts of the game, while pages are loaded and unloaded.</summary>
public class TitleLoadingScreen : UIScreen
{
    public Node normalPanel;
    public ValueBar progressBar;
    public Label progressLabel;

    private float mCurrentProgress, mTargetProgress, mStartTargetProgress;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false, showBackButton = false, showContinueButton = false };
        page.Ui.Put<GameTitleGraphic>("Title", out _).Fill().GetNode(out normalPanel);
        page.ProgressBar(out progressBar);
        page.PercentLabel(out progressLabel);
    });

    /// <summary>This page opens without a sound.</summary>
    public override void PlayScreenTransition() { }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        normalPanel.SetActive(true);
        mCurrentProgress = 0;
        mTargetProgress = mStartTargetProgress = .25f + .25f * RandomUtility.GetRandom01();
        SetProgress(true);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        SetProgress(false);
    }

    /// <summary>
    /// Moves the bar on to the progress of loading: never back, and no faster than from 0 to 100% in a second.
    /// </summary>
    public void SetProgress(bool force)
    {
        if (App.IsActive() && App.instance.stateManager.currentState is LoadingAssetsState loadingState)
            mTargetProgress = mStartTargetProgress
                + (1 - mStartTargetProgress) * loadingState.GetLoadingProgressNormalised01();
        if (!force && mCurrentProgress >= mTargetProgress) return;
        mCurrentProgress = Math.Clamp(Math.Min(mTargetProgress, mCurrentProgress + Clock.RealDelta), 0, 1);
        progressLabel.Text = $"{MathF.Round(mCurrentProgress * 100)}%";
        progressBar.Value = mCurrentProgress;
    }
}

/// <summary>Stands between the big phases of the game while pages go and come.</summary>
public class TitleLoadingScreen : UIScreen
{
    public Bar progressBar;
    public Label progressLabel;

    private float mCurrentProgress, mTargetProgress;

    protected override void Layout(Ui ui) => ui.Loading(page =>
    {
        navBarSettings = new() { showTopBar = false, showBackButton = false, showContinueButton = false };
        page.Ui.Add<GameName>().Middle(900, 110, 0, -60);
        page.Progress(out progressLabel, out progressBar);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        (mCurrentProgress, mTargetProgress) = (0, .1f);
        progressLabel.Say(RandomUtility.GetRandom(0, 2) == 0 ? Texts.Loading1 : Texts.Loading2);
        SetProgress();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        SetProgress();
    }

    /// <summary>Never back, and never quite still.</summary>
    private void SetProgress()
    {
        var loading = App.IsActive() ? App.instance.stateManager.GetState<LoadingAssetsState>()?.GetLoadingProgressNormalised01() ?? 0 : 0;
        mTargetProgress = Math.Max(mTargetProgress, .1f + loading * .9f);
        mCurrentProgress += (mTargetProgress - mCurrentProgress) * Math.Min(1, Clock.SmoothDelta * 8);
        progressBar.Value = mCurrentProgress;
    }
}

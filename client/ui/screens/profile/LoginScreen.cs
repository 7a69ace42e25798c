/// <summary>Shows how far the game has come on its way up.</summary>
public class LoginScreen : UIScreen
{
    private const float barTimerUpdateIntervalSec = .25f, loadingTextChangeIntervalSec = 2;

    private static readonly string[] loadingTextIds =
        [Texts.Loading1, Texts.Loading2, Texts.Loading3, Texts.Loading4, Texts.Loading5, Texts.Loading6, Texts.Loading7, Texts.Loading8];

    public Label titleText, progressLabel;
    public Bar progressBar;

    private readonly AnimatedFloat progressFloat = new();
    private readonly List<string> mAvailableTextIDS = [];
    private BootAppState? mBootState;
    private float mUpdateBarTimer, mChangeLoadingTextTimer, mLastProgressValue;

    protected override void Layout(Ui ui) => ui.Loading(page =>
    {
        navBarSettings = new() { showTopBar = false, showBackButton = false, showContinueButton = false };
        page.Ui.Add<GameName>().Middle(900, 110, 0, -60);
        page.Progress(out titleText, out progressBar);
        page.Ui.Value(out progressLabel).FootRight(24, 96, 120, 23);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        mBootState = App.IsActive() ? App.instance.stateManager.GetState<BootAppState>() : null;
        mAvailableTextIDS.Clear();
        (mUpdateBarTimer, mChangeLoadingTextTimer, mLastProgressValue) = (0, 0, 0);
        progressFloat.SetValue(0, AnimatedFloat.Animation.DontAnimate);
        TrySetRandomLoadingText();
        ShowProgress();
    }

    public override void OnExit()
    {
        base.OnExit();
        mBootState = null;
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mBootState == null) return;
        mChangeLoadingTextTimer += Clock.Delta;
        if (ShowDownload()) return;
        if (mChangeLoadingTextTimer >= loadingTextChangeIntervalSec) TrySetRandomLoadingText();
        ShowProgress();
    }

    /// <summary>The bar runs a little ahead, so that it never seems to stand, and fills only at the end.</summary>
    private void ShowProgress()
    {
        if (mBootState == null) return;
        mUpdateBarTimer -= Clock.Delta;
        if (mUpdateBarTimer <= 0 || mLastProgressValue >= .8f)
        {
            mUpdateBarTimer = barTimerUpdateIntervalSec;
            var done = mBootState.loadingProgress01;
            mLastProgressValue = Math.Max(mLastProgressValue, done < .8f ? Math.Min(done + .1f, .9f) : done);
            progressFloat.SetValue(mLastProgressValue, AnimatedFloat.Animation.Animate, 0, barTimerUpdateIntervalSec, EasingUtility.Easing.InOutQuad);
        }
        progressFloat.Update();
        progressBar.Value = progressFloat.value;
        progressLabel.Text = $"{(int)(progressFloat.value * 100)}%";
    }

    /// <summary>While newer content comes in, the bar tells how much of it is there.</summary>
    private bool ShowDownload()
    {
        if (mBootState!.assetBundlesState != BootAppState.AssetBundlesState.Downloading) return false;
        AssetBundleManager.instance.GetDownloadProgress(out var total, out var done);
        if (total == 0) return false;
        titleText.Text = string.Create(System.Globalization.CultureInfo.InvariantCulture, $"{Localisation.Localise(Texts.Downloading)} {total / 1e6:0.##} MB");
        progressBar.Value = done;
        progressLabel.Text = $"{(int)(done * 100)}%";
        return true;
    }

    /// <summary>None comes again before all have been shown.</summary>
    private void TrySetRandomLoadingText()
    {
        mChangeLoadingTextTimer = 0;
        if (mAvailableTextIDS.Count == 0)
        {
            mAvailableTextIDS.AddRange(loadingTextIds);
            RandomUtility.Shuffle(mAvailableTextIDS);
        }
        titleText.Say(mAvailableTextIDS[^1]);
        mAvailableTextIDS.RemoveAt(mAvailableTextIDS.Count - 1);
    }
}

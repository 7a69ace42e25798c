/// <summary>
/// Measures which picture quality this machine can show, and then shows the result in front of the player's car.
/// </summary>
public class BenchmarkScreen : UIScreen
{
    public Button cancelButton;
    public Label selectedQualityLevelText, cancelText;
    public ValueBar progress;

    private GraphicsBenchmarker mBenchmarker = null!;
    private FPSDisplay mFrameTimeDisplay = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        screenName = Texts.PictureQuality;
        backgroundType = UIBackground.Type.Scene;
        navBarSettings = new()
            { showMoney = false, showTokens = false, showCalendarButton = false, showContinueButton = false };
        // Darkens the bottom of the page, because the floor below the car is bright there.
        page.Ui.Put<CarImageDarkeningOverlay>("Shade", out _).Fill();
        page.ProgressBar(out selectedQualityLevelText, out progress);
        selectedQualityLevelText.Color = Theme.Bone;
        page.Second(out cancelButton).GetLabel(out cancelText);
    });

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancel);
        mBenchmarker = new();
        mFrameTimeDisplay = Node.GetOrAdd<FPSDisplay>();
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mBenchmarker.Start();
        // Restores the player's previous quality if he closes the game during
        // the test, because the test stores each quality that it measures.
        World.Current.Closing += mBenchmarker.Stop;
        selectedQualityLevelText.SetLocalisedText(Texts.Measuring);
        cancelText.SetLocalisedText(Texts.Cancel);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        mBenchmarker.Update();
        if (mBenchmarker.GetResult(out var level))
            ShowResult(level);
        else if (mBenchmarker.IsRunning && MathF.Abs(progress.Value - mBenchmarker.progress) > .001f)
        {
            progress.Value = mBenchmarker.progress;
            selectedQualityLevelText.Text = $"{Localisation.Localise(Texts.Measuring)}  {mFrameTimeDisplay.Text}";
            Debug.Log($"Benchmark progress: {progress.Value}");
        }
    }

    private void ShowResult(QualityLevel level)
    {
        progress.Value = 1;
        selectedQualityLevelText.SetLocalisedText(level switch
        {
            QualityLevel.High => Texts.High,
            QualityLevel.Medium => Texts.Medium,
            _ => Texts.Low,
        });
        cancelText.SetLocalisedText(Texts.QualityApply);
        var carRenderManager = CarRenderManager.instance;
        var livery = carRenderManager.GetPlayerLiveryData();
        if (livery != null) carRenderManager.LoadLiveryTextures(livery);
        carRenderManager.Enable();
        carRenderManager.carDisplay?.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true, livery);
    }

    public override void OnExit()
    {
        base.OnExit();
        World.Current.Closing -= mBenchmarker.Stop;
        mBenchmarker.Stop();
        CarRenderManager.instance.Disable();
    }

    private void OnCancel() => UIManager.instance.OnBackButton();
}

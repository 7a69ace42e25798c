/// <summary>The quality of the 3D graphics that the player has chosen.</summary>
public static class GraphicsQualitySettings
{
    public const string qualityPreference = PreferenceKeys.GraphicsQuality;
    public const int mediumResolution = 1080, lowResolution = 720;
    public static readonly QualityLevel[] qualityLevels =
        [QualityLevel.Low, QualityLevel.Medium, QualityLevel.High, QualityLevel.VeryHigh];

    /// <summary>
    /// Gives 0, which means Low, as long as nothing is saved. Start saves Medium in that case, so
    /// run it before reading the setting.
    /// </summary>
    public static int GetCurrentSettingIdx() => Preferences.GetInt(qualityPreference, 0);
    public static QualityLevel GetCurrentSetting() => GetQualitySettingLevel(GetCurrentSettingIdx());

    /// <summary>
    /// Saves the level and applies it at once, so a trial level also replaces the player's saved
    /// choice until someone sets that again.
    /// </summary>
    public static void SetCurrentSetting(QualityLevel inLevel)
    {
        var index = GetQualitySettingInt(inLevel);
        Preferences.SetInt(qualityPreference, index);
        Preferences.Save();
        Quality.Level = index;
    }

    public static void Start()
    {
        if (Preferences.Has(qualityPreference))
            Quality.Level = GetCurrentSettingIdx();
        else
            SetDefaultQualitySetting();
    }

    public static void SetDefaultQualitySetting() => SetCurrentSetting(QualityLevel.Medium);
    /// <summary>
    /// The comparison relies on the enum's values rising with quality.
    /// </summary>
    public static bool ShouldLimitResolution() => GetCurrentSetting() < QualityLevel.High;

    public static void GetScreenResolutionLimited(int inMaxResolutionHeight, int inMaxResolutionWidth,
        out int outHeight, out int outWidth)
    {
        outHeight = inMaxResolutionHeight;
        outWidth = inMaxResolutionWidth;
        // High and VeryHigh get int.MaxValue, so the early return below leaves their size
        // unchanged.
        var maxHeight = GetCurrentSetting() switch
        {
            QualityLevel.Medium => mediumResolution, QualityLevel.Low => lowResolution, _ => int.MaxValue
        };
        if (maxHeight >= inMaxResolutionHeight) return;
        outHeight = maxHeight;
        // The width follows the shape of World.Current, not of the maximum passed in. With a 1920
        // x 1080 world and a maximum height of 1440, Low gives 720 and 1920 / 1080 * 720 = 1280.
        // The cast prevents integer division.
        outWidth = (int)MathF.Round((float)World.Current.Width / World.Current.Height * maxHeight);
    }

    /// <summary>
    /// Must stay the inverse of GetQualitySettingLevel, because the saved number is this index and
    /// not the enum's value, which is one higher. Low and unknown levels become 0.
    /// </summary>
    public static int GetQualitySettingInt(QualityLevel inLevel) =>
        inLevel is QualityLevel.Medium or QualityLevel.High or QualityLevel.VeryHigh ? (int)inLevel - 1 : 0;

    public static QualityLevel GetQualitySettingLevel(int inIndex) =>
        inIndex is 1 or 2 or 3 ? (QualityLevel)(inIndex + 1) : QualityLevel.Low;
}

/// <summary>Tells whether frames have been slow for a while, as measured by the engine.</summary>
public sealed class FramerateManager
{
    public enum Sensibility { Instant, High, Medium, Low }

    /// <summary>
    /// The more sensitive, the shorter the slow spell that counts: after 0.2 seconds, Instant and
    /// High say yes, Medium and Low no. Medium is handled by the default case.
    /// </summary>
    public bool IsFramerateLow(Sensibility sensitivity) => sensitivity switch
    {
        Sensibility.Instant => Quality.SecondsWithOnlySlowFrames > 0,
        Sensibility.High => Quality.SecondsWithOnlySlowFrames >= 0.1f,
        Sensibility.Low => Quality.SecondsWithOnlySlowFrames >= 0.75f,
        _ => Quality.SecondsWithOnlySlowFrames >= 0.3f,
    };
}

/// <summary>
/// Finds the best picture quality at which the game runs smoothly. Shows a car at high, medium
/// and low quality, one after the other, and stops at the first that reaches 28 frames per second.
/// </summary>
public sealed class GraphicsBenchmarker
{
    public struct BenchmarkerPhase
    {
        public float startTime, endTime, totalFrames;
        public QualityLevel level;
    }

    private const float settlingSeconds = 2, minFrameRate = 28;
    private const int testLiveryID = 39;

    /// <summary>
    /// Ordered from best to worst, because the test ends at the first phase that is fast enough.
    /// </summary>
    private readonly BenchmarkerPhase[] mPhases =
    [
        new() { level = QualityLevel.High }, new() { level = QualityLevel.Medium }, new() { level = QualityLevel.Low }
    ];
    private int mCurrentPhaseIndex;
    private float mStartTime;
    private bool mIsTestRunning, mIsResultWaiting;
    private QualityLevel mResultLevel, mOriginalLevel;

    private static float CurrentTime => (float)Clock.Time;
    public bool IsRunning => mIsTestRunning;
    /// <summary>
    /// Measured against the end of the last phase, so it jumps to 1 if an earlier one passes. If
    /// High passes after 7 of 17 seconds, it leaps from about 0.41.
    /// </summary>
    public float progress =>
        mIsTestRunning ? Math.Clamp((CurrentTime - mStartTime) / (mPhases[^1].endTime - mStartTime), 0, 1)
        : mIsResultWaiting ? 1
        : 0;

    public void Start()
    {
        // Must be read before StartTestPhase overwrites the saved setting, as Stop restores it
        // from here.
        mOriginalLevel = GraphicsQualitySettings.GetCurrentSetting();
        mStartTime = CurrentTime;
        for (var i = 0; i < mPhases.Length; i++)
        {
            // The phases end 7, 12 and 17 seconds after the start. Less the settling time, High is
            // measured for 5 seconds, the others for about 3.
            mPhases[i].endTime = CurrentTime + settlingSeconds + 5 * (i + 1);
            mPhases[i].totalFrames = 0;
        }
        var manager = CarRenderManager.instance;
        var livery = manager.GetLiveryProperties(testLiveryID);
        manager.LoadLiveryTextures(livery);
        manager.Enable();
        manager.carDisplay?.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true, livery);
        mIsTestRunning = true;
        mIsResultWaiting = false;
        Quality.IsFullDetailForced = true;
        StartTestPhase(0);
    }

    private void StartTestPhase(int index)
    {
        mCurrentPhaseIndex = index;
        mPhases[index].startTime = CurrentTime + settlingSeconds;
        GraphicsQualitySettings.SetCurrentSetting(mPhases[index].level);
        CarRenderManager.instance.carDisplay?.RefreshCameraSettings();
    }

    /// <summary>
    /// Call once per frame while the test runs, because each call counts as one frame.
    /// </summary>
    public void Update()
    {
        if (!mIsTestRunning) return;
        // A reference, because counting in a copy of the struct would be lost.
        ref var phase = ref mPhases[mCurrentPhaseIndex];
        // Don't count the frames in the first seconds after a change of quality, because the game has to settle first.
        if (CurrentTime >= phase.startTime) phase.totalFrames++;
        if (CurrentTime < phase.endTime) return;
        var elapsed = phase.endTime - phase.startTime;
        var average = phase.totalFrames / elapsed;
        Debug.Log(
            $"Benchmarked Quality: {phase.level} - {phase.totalFrames} Frames over {elapsed} seconds with average FPS {average}");
        // 100 frames in 5 seconds are 20 per second, so Medium is tried next. The last phase is
        // accepted however slow it is, as nothing lower is left.
        if (average < minFrameRate && mCurrentPhaseIndex + 1 < mPhases.Length)
        {
            StartTestPhase(mCurrentPhaseIndex + 1);
            return;
        }
        // The setting isn't put back here: the level just tested stays saved and active.
        mResultLevel = phase.level;
        mIsTestRunning = false;
        mIsResultWaiting = true;
        Quality.IsFullDetailForced = false;
        CarRenderManager.instance.Disable();
    }

    /// <summary>
    /// Hands out a result only once: the next call returns false and Medium, and progress falls
    /// back to 0.
    /// </summary>
    public bool GetResult(out QualityLevel outLevel)
    {
        outLevel = mIsResultWaiting ? mResultLevel : QualityLevel.Medium;
        var wasResultReady = mIsResultWaiting;
        mIsResultWaiting = false;
        return wasResultReady;
    }

    /// <summary>
    /// Cancels a running test and restores the player's level. Does nothing after the test has
    /// ended, so the result is kept.
    /// </summary>
    public void Stop()
    {
        if (!mIsTestRunning) return;
        GraphicsQualitySettings.SetCurrentSetting(mOriginalLevel);
        mIsTestRunning = false;
        mIsResultWaiting = false;
        Quality.IsFullDetailForced = false;
        CarRenderManager.instance.Disable();
    }
}

/// <summary>The smoothed frame time, which the player sees while the picture quality is measured.</summary>
public sealed class FPSDisplay : Component
{
    public float deltaTime;

    /// <summary>
    /// The lower limit avoids dividing by zero before the first frame.
    /// </summary>
    public string Text => $"{deltaTime * 1000:0.0} ms ({1 / Math.Max(deltaTime, 1e-4f):0.} fps)";

    /// <summary>
    /// Moves a tenth of the way to the newest frame time, so a single slow frame hardly shows.
    /// Starting from 0, it takes about ten frames to reach 65% of a steady value.
    /// </summary>
    protected override void OnFrame() => deltaTime += (Clock.RealDelta - deltaTime) * 0.1f;
}

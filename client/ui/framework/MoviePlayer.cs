using SkiaSharp;

/// <summary>
/// Fills the window with a video. The game has no videos: a title card replaces each
/// of them for two seconds, after which the caller is told that the video has ended.
/// </summary>
public sealed class MoviePlayer : Component
{
    private const float Length = 2;
    private static MoviePlayer? sInstance
    {
        get => Services.Current.MoviePlayer;
        set => Services.Current.MoviePlayer = value;
    }

    private Action? mOnVideoFinished;
    private Label mTitle = null!;
    private float mTime;
    private bool mIsLooping, mIsPlaying;

    public static bool HasInstance => sInstance != null;

    /// <summary>
    /// The player of videos. It is created when it is first needed, and destroyed when its video ends.
    /// </summary>
    public static MoviePlayer instance
    {
        get
        {
            EnsureInstanceExists();
            return sInstance!;
        }
    }

    public static void EnsureInstanceExists()
    {
        if (HasInstance) return;
        var root = UIScenes.CreateCanvas("MoviePlayer", null, UIScenes.TutorialLayer + 1);
        var player = sInstance = root.Add<MoviePlayer>();
        var ui = new UIBuilder(root);
        ui.Put<Graphic>("Dark", out var darkBackground).Fill();
        darkBackground.Painter = static (canvas, rect) => canvas.Fill(rect, SKColors.Black);
        ui.Text(out player.mTitle, "", TextStyles.Title, alignment: Align.Centre).Fill();
        root.SetActive(true);
    }

    /// <param name="inOnVideoFinished">
    /// Called once, when the video ends for the first time, even if it is repeated.
    /// </param>
    public void Play(string? inMovieName, Action? inOnVideoFinished = null, bool inLoop = false)
    {
        if (string.IsNullOrEmpty(inMovieName)) return;
        mOnVideoFinished = inOnVideoFinished;
        mIsLooping = inLoop;
        mTime = 0;
        mIsPlaying = true;
        mTitle.Text = inMovieName;
    }

    public void Pause() => mIsPlaying = false;
    public void UnPause() => mIsPlaying = true;
    public bool IsPlaying() => mIsPlaying;

    public void Stop()
    {
        Pause();
        DestroyInstance();
    }

    protected override void OnFrame()
    {
        if (!mIsPlaying || (mTime += Clock.RealDelta) < Length) return;
        mTime = 0;
        var onFinished = mOnVideoFinished;
        mOnVideoFinished = null;
        if (!mIsLooping) DestroyInstance();
        onFinished?.Invoke();
    }

    public static void DestroyInstance()
    {
        if (sInstance is not { } player) return;
        player.mOnVideoFinished = null;
        player.mIsPlaying = false;
        sInstance = null;
        player.Node.Destroy();
    }
}

public sealed partial class Services
{
    public MoviePlayer? MoviePlayer { get; set; }
}

/// <summary>A button that spends tokens to halve the time that work still takes, or to finish it in its last half minute.</summary>
public sealed class UIRushButton : UIPurchaseButton
{
    public enum RushButtonMode { HalveTime, FinishBuild }

    private const int FinishSeconds = 30;
    private const float BlockedFor = 1.2f;

    /// <summary>The time that was saved, shown for a moment over the button.</summary>
    public Label halved;

    /// <summary>
    /// If the work takes fewer seconds than this, the button is disabled, because the work would be finished before the backend
    /// replies.
    /// </summary>
    public int TooLateSeconds { get; set; } = 5;
    public RushButtonMode Mode { get; private set; }

    /// <summary>Whether the saved time is still being shown.</summary>
    public bool IsHalving => _blocked > 0 && _plate.ActiveSelf;

    private Node _plate = null!;
    private string _work = "";
    private Func<TimeSpan>? _left;
    private Func<int> _tokens = static () => 0;
    private Action _onRush = static () => { };
    private int _lastSeconds = -1;
    private float _blocked;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        showFinanceDialogBox = false;
        // The text has a background of its own, because the page has other text right above the button.
        ui.Plate(out halved, "", Theme.Good, true).Fit(true, false).IgnoreLayout().Centre(100, 26, 0, -20).Hidden().As(out _plate);
    }

    /// <param name="work">The name of the work, for the list of what is about to be paid.</param>
    /// <param name="left">Returns how much time the work still takes.</param>
    /// <param name="tokens">Returns the current price of rushing.</param>
    public void Setup(string work, Func<TimeSpan> left, Func<int> tokens, Action rush)
    {
        (_work, _left, _tokens, _onRush, _lastSeconds) = (work, left, tokens, rush, -1);
        Tick();
    }

    private void Tick()
    {
        if (_left?.Invoke() is not { } left || !left.IsNewSecond(ref _lastSeconds)) return;
        Mode = left.TotalSeconds <= FinishSeconds ? RushButtonMode.FinishBuild : RushButtonMode.HalveTime;
        Setup(new() { title = _work, tokens = _tokens() }, Rush, true);
        title.SetLocalisedText(Mode == RushButtonMode.FinishBuild ? Texts.FinishNow : Texts.HalveTime);
        if (!UIGame.Current.InRingFence) SetInteractable(_blocked <= 0 && left.TotalSeconds > TooLateSeconds);
    }

    /// <summary>Rushes the work. Does nothing while the time saved by the last press is still shown.</summary>
    private void Rush()
    {
        if (_blocked > 0 || _left?.Invoke() is not { } left) return;
        _blocked = BlockedFor;
        SetInteractable(false);
        _plate.SetActive(Mode == RushButtonMode.HalveTime);
        halved.Text = $"-{GameUtility.FormatTimeSpan(left / 2)}";
        _onRush();
    }

    protected override void OnFrame()
    {
        if (_blocked > 0)
        {
            _blocked -= Clock.RealDelta;
            (_plate.Rect.Fade, _plate.Rect.Shift) = (Math.Clamp(_blocked * 2, 0, 1), new(0, 6 * (1 - _blocked / BlockedFor)));
            if (_blocked <= 0) EndAnimation();
        }
        if (Game.IsActive()) Tick();
    }

    private void EndAnimation()
    {
        (_blocked, _lastSeconds) = (0, -1);
        _plate.SetActive(false);
    }

    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        _left = null;
        EndAnimation();
    }
}

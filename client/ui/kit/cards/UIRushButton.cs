/// <summary>
/// A button that spends tokens to halve the time that work still takes, or to finish it in its last half minute.
/// </summary>
public sealed class UIRushButton : UIPurchaseButton
{
    public enum RushButtonMode { HalveTime, FinishBuild }

    private const int MaxSecondsLeftForInstantFinish = 30;
    private const float SecondsBlockedAfterPress = 1.2f;

    /// <summary>The time that was saved, shown for a moment over the button.</summary>
    public Label timeReductionText;

    /// <summary>
    /// If the work takes fewer seconds than this, the button is disabled,
    /// because the work would be finished before the backend replies.
    /// </summary>
    public int MinRushableSeconds { get; set; } = 5;
    public RushButtonMode Mode { get; private set; }

    /// <summary>Whether the saved time is still being shown.</summary>
    public bool IsShowingTimeReduction => _blockedSecondsLeft > 0 && _timeReductionNode.IsSelfActive;

    private Node _timeReductionNode = null!;
    private string _workName = "";
    private Func<TimeSpan>? _getTimeLeft;
    private Func<int> _getPrice = static () => 0;
    private Action _speedUpWork = static () => { };
    private int _lastShownSecond = -1;
    private float _blockedSecondsLeft;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        showFinanceDialogBox = false;
        // Give the text with the saved time a background, because it can be in front of other text of the page.
        ui.Tag(out timeReductionText, "", Theme.Good, true).FitToContent(true, false).IgnoreLayout()
            .Centre(100, 26, 0, -20).Hidden().GetNode(out _timeReductionNode);
    }

    /// <param name="workName">The name of the work that the tokens pay for.</param>
    /// <param name="left">Returns how much time the work still takes.</param>
    /// <param name="tokens">Returns the current price of rushing.</param>
    public void Setup(string workName, Func<TimeSpan> left, Func<int> tokens, Action onRush)
    {
        _workName = workName;
        _getTimeLeft = left;
        _getPrice = tokens;
        _speedUpWork = onRush;
        _lastShownSecond = -1;
        Tick();
    }

    private void Tick()
    {
        if (_getTimeLeft?.Invoke() is not { } left || !left.HasSecondChanged(ref _lastShownSecond)) return;
        Mode = left.TotalSeconds <= MaxSecondsLeftForInstantFinish
            ? RushButtonMode.FinishBuild
            : RushButtonMode.HalveTime;
        Setup(new() { title = _workName, tokens = _getPrice() }, Rush, true);
        title.SetLocalisedText(Mode == RushButtonMode.FinishBuild ? Texts.FinishNow : Texts.HalveTime);
        if (!Game.instance.tutorialManager.isRingFenceMode)
            SetInteractable(_blockedSecondsLeft <= 0 && left.TotalSeconds > MinRushableSeconds);
    }

    /// <summary>Rushes the work. Does nothing while the time saved by the last press is still shown.</summary>
    private void Rush()
    {
        if (_blockedSecondsLeft > 0 || _getTimeLeft?.Invoke() is not { } left) return;
        _blockedSecondsLeft = SecondsBlockedAfterPress;
        SetInteractable(false);
        _timeReductionNode.SetActive(Mode == RushButtonMode.HalveTime);
        timeReductionText.Text = $"-{GameUtility.FormatTimeSpan(left / 2)}";
        _speedUpWork();
    }

    protected override void OnFrame()
    {
        if (_blockedSecondsLeft > 0)
        {
            _blockedSecondsLeft -= Clock.RealDelta;
            _timeReductionNode.Rect.Opacity = Math.Clamp(_blockedSecondsLeft * 2, 0, 1);
            _timeReductionNode.Rect.Shift = new(0, 6 * (1 - _blockedSecondsLeft / SecondsBlockedAfterPress));
            if (_blockedSecondsLeft <= 0) HideTimeReduction();
        }
        if (Game.IsActive()) Tick();
    }

    private void HideTimeReduction()
    {
        _blockedSecondsLeft = 0;
        _lastShownSecond = -1;
        _timeReductionNode.SetActive(false);
    }

    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        _getTimeLeft = null;
        HideTimeReduction();
    }
}

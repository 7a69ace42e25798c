/// <summary>Tokens against time: halves what some work still takes, and ends it in its last half minute.</summary>
public sealed class UIRushButton : UIPurchaseButton
{
    public enum RushButtonMode { HalveTime, FinishBuild }

    private const int FinishSeconds = 30;
    private const float BlockedFor = 1.2f;

    /// <summary>What fell away, for a moment over the button.</summary>
    public Label halved;

    /// <summary>Below this the work is over sooner than the answer is there.</summary>
    public int TooLateSeconds { get; set; } = 5;
    public RushButtonMode Mode { get; private set; }

    /// <summary>What fell away is still on its way.</summary>
    public bool IsHalving => _blocked > 0 && _plate.ActiveSelf;

    private Node _plate = null!;
    private string _work = "";
    private Func<TimeSpan>? _left;
    private Func<int> _tokens = static () => 0;
    private Action _rush = static () => { };
    private int _lastSeconds = -1;
    private float _blocked;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        showFinanceDialogBox = false;
        // On a ground of its own: what the page says of the work stands right above the button.
        ui.Plate(out halved, "", Theme.Good, true).Fit(true, false).Loose().Middle(100, 26, 0, -20).Hidden().As(out _plate);
    }

    /// <param name="work">What is rushed, as the wallet's list names it.</param>
    /// <param name="left">How long it still takes.</param>
    /// <param name="tokens">What rushing costs at this moment.</param>
    public void Setup(string work, Func<TimeSpan> left, Func<int> tokens, Action rush)
    {
        (_work, _left, _tokens, _rush, _lastSeconds) = (work, left, tokens, rush, -1);
        Tick();
    }

    private void Tick()
    {
        if (_left?.Invoke() is not { } left || !left.IsNewSecond(ref _lastSeconds)) return;
        Mode = left.TotalSeconds <= FinishSeconds ? RushButtonMode.FinishBuild : RushButtonMode.HalveTime;
        Setup(new() { title = _work, tokens = _tokens() }, Rush, true);
        title.Say(Mode == RushButtonMode.FinishBuild ? Texts.FinishNow : Texts.HalveTime);
        if (!UIGame.Current.InRingFence) SetInteractable(_blocked <= 0 && left.TotalSeconds > TooLateSeconds);
    }

    /// <summary>A second press while the first one shows does nothing.</summary>
    private void Rush()
    {
        if (_blocked > 0 || _left?.Invoke() is not { } left) return;
        _blocked = BlockedFor;
        SetInteractable(false);
        _plate.SetActive(Mode == RushButtonMode.HalveTime);
        halved.Text = $"-{GameUtility.FormatTimeSpan(left / 2)}";
        _rush();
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

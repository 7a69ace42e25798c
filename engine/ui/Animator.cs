using System.Numerics;

namespace Engine;

/// <summary>
/// Plays named animations, called states, on its node. Pages wait for the end of animations, so an
/// unknown name isn't an error: it counts as finished at once, and still raises its events.
/// </summary>
public sealed class Animator : Component
{
    private sealed record TimedEvent(string State, float Time, Action Callback, bool IsRaisedWhenInterrupted);

    private readonly Dictionary<string, Motion> _motionsByState = [];
    private readonly Dictionary<string, bool> _boolParameters = [];
    private readonly List<string> _pendingTriggers = [];
    private readonly List<TimedEvent> _timedEvents = [];
    private Motion? _currentAnimation;
    private float _progress = 1;
    private bool _hasBegun;

    /// <summary>The state that is played whenever the node is switched on.</summary>
    public string? DefaultState { get; set; }

    /// <summary>
    /// Whether the state is kept while the node is switched off. An
    /// animation that was still playing then counts as finished.
    /// </summary>
    public bool ShouldKeepStateWhileOff { get; set; }

    /// <summary>The playback speed; 0 pauses the animation.</summary>
    public float Speed { get; set; } = 1;

    public string State { get; private set; } = "";

    /// <summary>The progress of the current state, from 0 to 1. It goes on beyond 1 after the end.</summary>
    public float Time => _progress;

    public bool Done => _progress >= 1 && _currentAnimation is not { IsLooping: true };

    public Animator Add(string state, Motion motion)
    {
        _motionsByState[state] = motion;
        return this;
    }

    /// <summary>Adds an event that is raised at a certain time of a state, from 0 to 1.</summary>
    /// <param name="isCalledWhenInterrupted">
    /// Whether the event is raised even if the state ends early,
    /// because another state is played or the node is switched off.
    /// </param>
    public Animator At(string state, float time, Action callback, bool isCalledWhenInterrupted = false)
    {
        _timedEvents.Add(new(state, time, callback, isCalledWhenInterrupted));
        return this;
    }

    public bool HasState(string state) => _motionsByState.ContainsKey(state)
        || CommonNodeAnimations.MotionsByStateName.ContainsKey(state);

    public bool CanTrigger(string name) => HasState(name);

    /// <param name="from">
    /// The progress at which to start, from 0 to 1. With 1, the end
    /// of the animation is shown at once, and no events are raised.
    /// </param>
    public void Play(string state, float from = 0)
    {
        InterruptMotion();
        State = state;
        _progress = from;
        _hasBegun = from > 0;
        _currentAnimation = FindMotion(state);
        if (_currentAnimation == null)
        {
            Log.WarningOnce($"{Node.Path} has no animation \"{state}\".");
            _progress = Math.Max(1, from);
        }
        ApplyPose(_progress);
    }

    private Motion? FindMotion(string state) =>
        _motionsByState.TryGetValue(state, out var own)
            ? own
            : CommonNodeAnimations.MotionsByStateName.GetValueOrDefault(state);

    /// <summary>
    /// Plays the state with this name in the next frame. If several states are triggered, one is played in each frame.
    /// </summary>
    public void SetTrigger(string name)
    {
        if (!_pendingTriggers.Contains(name)) _pendingTriggers.Add(name);
    }

    public void ResetTrigger(string name) => _pendingTriggers.Remove(name);

    public bool GetBool(string name) => _boolParameters.GetValueOrDefault(name);

    public void SetBool(string name, bool on)
    {
        if (GetBool(name) == on) return;
        _boolParameters[name] = on;
        if (on)
            Play(name);
        else if (DefaultState != null)
            Play(DefaultState);
        else
            Reset();
    }

    /// <summary>Stops the animation and restores the node's normal look.</summary>
    public void Reset()
    {
        InterruptMotion();
        State = "";
        _currentAnimation = null;
        _progress = 1;
        Neutral();
    }

    protected internal override void OnActivate()
    {
        if (ShouldKeepStateWhileOff && State != "")
        {
            ApplyPose(_progress);
            return;
        }
        if (DefaultState != null)
            Play(DefaultState);
        else if (State != "") Reset();
    }

    protected internal override void OnDeactivate()
    {
        InterruptMotion();
        if (!ShouldKeepStateWhileOff) _pendingTriggers.Clear();
    }

    internal void Advance()
    {
        if (_pendingTriggers.Count > 0)
        {
            var trigger = _pendingTriggers[0];
            _pendingTriggers.RemoveAt(0);
            Play(trigger);
        }
        if (State == "" || Speed == 0) return;

        var from = _hasBegun ? _progress : -1;
        _hasBegun = true;
        var seconds = _currentAnimation?.Seconds ?? 0;
        var hasEnded = _progress >= 1;
        var now = _progress + (seconds > 0 ? Clock.CappedDelta * Speed / seconds : 1);
        if (!(hasEnded && _currentAnimation is not { IsLooping: true })) ApplyPose(now);
        _progress = now;
        RaiseEvents(from, now);
    }

    private void RaiseEvents(float startTime, float endTime)
    {
        var state = State;
        for (var i = 0; i < _timedEvents.Count && State == state; i++)
        {
            var timedEvent = _timedEvents[i];
            if (timedEvent.State == state && timedEvent.Time > startTime && timedEvent.Time <= endTime)
                ExceptionGuard.Run(timedEvent.Callback);
        }
    }

    private void InterruptMotion()
    {
        if (State == "" || _progress >= 1) return;
        var state = State;
        var time = _hasBegun ? _progress : -1;
        _progress = 1;
        foreach (var timedEvent in _timedEvents.ToArray())
            if (timedEvent.IsRaisedWhenInterrupted && timedEvent.State == state && timedEvent.Time > time)
                ExceptionGuard.Run(timedEvent.Callback);
    }

    private void ApplyPose(float time)
    {
        if (_currentAnimation == null)
        {
            Neutral();
            return;
        }
        var rect = Node.Rect;
        var previousLook = (rect.Opacity, rect.Shift, rect.Scale);
        if (_lastAppliedAnimation != _currentAnimation && previousLook != (1, Vector2.Zero, Vector2.One)) Neutral();
        _lastAppliedAnimation = _currentAnimation;
        _currentAnimation.ApplyPose(Node, _currentAnimation.IsLooping ? time % 1 : Math.Clamp(time, 0, 1));
    }

    private Motion? _lastAppliedAnimation;

    private void Neutral()
    {
        _lastAppliedAnimation = null;
        var rect = Node.Rect;
        rect.Opacity = 1;
        rect.Shift = default;
        rect.Scale = Vector2.One;
    }

    /// <summary>
    /// Shows the animation at a point between the last two logic frames (0 to 1), so that it looks smooth.
    /// </summary>
    internal void InterpolateBetweenLogicFrames(float blend)
    {
        if (_currentAnimation is not { Seconds: > 0 } || Speed == 0) return;
        var step = Clock.CappedDelta * Speed / _currentAnimation.Seconds;
        if (_progress - 2 * step >= 1 && !_currentAnimation.IsLooping) return;
        ApplyPose(Math.Max(0, _progress - step * (1 - blend)));
    }
}

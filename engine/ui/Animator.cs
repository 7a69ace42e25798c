using System.Numerics;

namespace Engine;

/// <summary>
/// Plays named animations, called states, on its node. Pages wait for the end of animations, so an
/// unknown name isn't an error: it counts as finished at once, and still raises its events.
/// </summary>
public sealed class Animator : Component
{
    private sealed record TimedEvent(string State, float Time, Action Happens, bool Always);

    private readonly Dictionary<string, Motion> _states = [];
    private readonly Dictionary<string, bool> _bools = [];
    private readonly List<string> _set = [];
    private readonly List<TimedEvent> _timedEvents = [];
    private Motion? _motion;
    private float _time = 1;
    private bool _begun;

    /// <summary>The state that is played whenever the node is switched on.</summary>
    public string? DefaultState { get; set; }

    /// <summary>Whether the state is kept while the node is switched off. An animation that was still playing then counts as finished.</summary>
    public bool KeepStateWhileOff { get; set; }

    /// <summary>The playback speed; 0 pauses the animation.</summary>
    public float Speed { get; set; } = 1;

    public string State { get; private set; } = "";

    /// <summary>The progress of the current state, from 0 to 1. It goes on beyond 1 after the end.</summary>
    public float Time => _time;

    public bool Done => _time >= 1 && _motion is not { Loops: true };

    public Animator Add(string state, Motion motion)
    {
        _states[state] = motion;
        return this;
    }

    /// <summary>Adds an event that is raised at a certain time of a state, from 0 to 1.</summary>
    /// <param name="always">Whether the event is also raised if the state is cut short, by another one or because the node is switched off.</param>
    public Animator At(string state, float time, Action happens, bool always = false)
    {
        _timedEvents.Add(new(state, time, happens, always));
        return this;
    }

    public bool HasState(string state) => _states.ContainsKey(state) || Motions.Named.ContainsKey(state);

    public bool HasParameter(string name) => HasState(name);

    /// <param name="from">The time at which to start. 1 shows the final pose at once and raises no events.</param>
    public void Play(string state, float from = 0)
    {
        CutShort();
        State = state;
        _time = from;
        _begun = from > 0;
        _motion = Find(state);
        if (_motion == null)
        {
            Log.WarningOnce($"{Node.Path} has no animation \"{state}\".");
            _time = Math.Max(1, from);
        }
        Pose(_time);
    }

    private Motion? Find(string state) =>
        _states.TryGetValue(state, out var own) ? own : Motions.Named.GetValueOrDefault(state);

    /// <summary>Sets a trigger. It stays set until the next frame uses it.</summary>
    public void SetTrigger(string name)
    {
        if (!_set.Contains(name)) _set.Add(name);
    }

    public void ResetTrigger(string name) => _set.Remove(name);

    public bool GetBool(string name) => _bools.GetValueOrDefault(name);

    public void SetBool(string name, bool on)
    {
        if (GetBool(name) == on) return;
        _bools[name] = on;
        if (on) Play(name);
        else if (DefaultState != null) Play(DefaultState);
        else Reset();
    }

    /// <summary>Stops the animation and restores the node's normal look.</summary>
    public void Reset()
    {
        CutShort();
        State = "";
        _motion = null;
        _time = 1;
        Neutral();
    }

    protected internal override void OnActivate()
    {
        if (KeepStateWhileOff && State != "")
        {
            Pose(_time);
            return;
        }
        if (DefaultState != null) Play(DefaultState);
        else if (State != "") Reset();
    }

    protected internal override void OnDeactivate()
    {
        CutShort();
        if (!KeepStateWhileOff) _set.Clear();
    }

    internal void Advance()
    {
        if (_set.Count > 0)
        {
            var trigger = _set[0];
            _set.RemoveAt(0);
            Play(trigger);
        }
        if (State == "" || Speed == 0) return;

        var from = _begun ? _time : -1;
        _begun = true;
        var seconds = _motion?.Seconds ?? 0;
        var ended = _time >= 1;
        var now = _time + (seconds > 0 ? Clock.SmoothDelta * Speed / seconds : 1);
        if (!(ended && _motion is not { Loops: true })) Pose(now);
        _time = now;
        Raise(from, now);
    }

    private void Raise(float after, float until)
    {
        var state = State;
        for (var i = 0; i < _timedEvents.Count && State == state; i++)
        {
            var moment = _timedEvents[i];
            if (moment.State == state && moment.Time > after && moment.Time <= until) Guard.Run(moment.Happens);
        }
    }

    private void CutShort()
    {
        if (State == "" || _time >= 1) return;
        var state = State;
        var time = _begun ? _time : -1;
        _time = 1;
        foreach (var moment in _timedEvents.ToArray())
            if (moment.Always && moment.State == state && moment.Time > time) Guard.Run(moment.Happens);
    }

    private void Pose(float time)
    {
        if (_motion == null)
        {
            Neutral();
            return;
        }
        var rect = Node.Rect;
        var before = (rect.Fade, rect.Shift, rect.Scale);
        if (_posed != _motion && before != (1, Vector2.Zero, Vector2.One)) Neutral();
        _posed = _motion;
        _motion.Pose(Node, _motion.Loops ? time % 1 : Math.Clamp(time, 0, 1));
    }

    private Motion? _posed;

    private void Neutral()
    {
        _posed = null;
        var rect = Node.Rect;
        rect.Fade = 1;
        rect.Shift = default;
        rect.Scale = Vector2.One;
    }

    /// <summary>Shows the pose between the last two logic frames, for smooth motion.</summary>
    internal void PoseBetween(float blend)
    {
        if (_motion is not { Seconds: > 0 } || Speed == 0) return;
        var step = Clock.SmoothDelta * Speed / _motion.Seconds;
        if (_time - 2 * step >= 1 && !_motion.Loops) return;
        Pose(Math.Max(0, _time - step * (1 - blend)));
    }
}

using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>
/// The base class for behaviour on a node. <c>OnCreate</c> runs once, when the node first becomes
/// active: for a dialog, that is when it is first shown. <c>OnBegin</c> runs before the first frame.
/// </summary>
public abstract class Component
{
    private bool _isEnabled = true, _isCreated, _isRunning;
    internal bool HasBegun, IsInFrameLoop, IsJustActivated;
    internal long Id;
    internal Callbacks OverriddenCallbacks;

    /// <summary>
    /// The node that the component belongs to. Set before any
    /// callback runs; null until the component is added to a node.
    /// </summary>
    public Node Node { get; private set; } = null!;

    /// <summary>
    /// Whether this component itself is switched on, even if its node isn't. Its routines go on while it is off.
    /// </summary>
    public bool Enabled
    {
        get => _isEnabled;
        set
        {
            if (_isEnabled == value) return;
            _isEnabled = value;
            if (Node == null) return;
            World.Current.Canvases.MarkLayoutChanged();
            if (value)
                Start();
            else
                Stop();
        }
    }

    /// <summary>Whether the component is enabled and its node is active.</summary>
    public bool Running => _isRunning;

    /// <summary>
    /// Components with a lower order run earlier in a frame; equal ones run in the order in which they were added.
    /// </summary>
    public virtual int FrameCallbackOrder => 0;

    protected internal virtual void OnCreate() { }
    protected internal virtual void OnActivate() { }
    protected internal virtual void OnBegin() { }
    protected internal virtual void OnFrame() { }
    protected internal virtual void OnLateFrame() { }
    protected internal virtual void OnDeactivate() { }
    protected internal virtual void OnRemove() { }

    /// <summary>
    /// Starts a routine, which spreads its steps over several frames. The first
    /// step runs at once. It ends early if this component's node is switched off.
    /// </summary>
    public Coroutine Run(IEnumerator<Wait> steps) => World.Current.Loop.Start(this, steps);

    public void StopCoroutines() => World.Current.Loop.StopCoroutines(this);

    /// <summary>Calls this component's <c>OnFrame</c> immediately, in addition to the call in each frame.</summary>
    public void RunFrameNow()
    {
        if (!_isRunning) return;
        Begin();
        if (_isRunning) InvokeCallback(Callbacks.Frame);
    }

    public T? Get<T>() where T : class => Node.Get<T>();

    public void SetActive(bool on) => Node.SetActive(on);

    internal void AttachTo(Node node)
    {
        if (Node != null) throw new InvalidOperationException($"{GetType().Name} is already on {Node.Name}.");
        Node = node;
        Id = World.Current.NextComponentId++;
        OverriddenCallbacks = FindOverriddenCallbacks(GetType());
    }

    internal void OnNodeActivated()
    {
        if (!_isCreated)
        {
            _isCreated = true;
            InvokeCallback(Callbacks.Create);
        }
        Start();
    }

    private void Start()
    {
        if (_isRunning || !_isEnabled || !Node.Active || !_isCreated) return;
        _isRunning = true;
        World.Current.Loop.Add(this);
        InvokeCallback(Callbacks.Activate);
    }

    private void Stop()
    {
        if (!_isRunning) return;
        _isRunning = false;
        InvokeCallback(Callbacks.Deactivate);
    }

    internal void OnNodeDeactivated()
    {
        Stop();
        World.Current.Loop.StopCoroutines(this);
    }

    internal void Removed()
    {
        if (_isCreated) InvokeCallback(Callbacks.Remove);
    }

    internal void Begin()
    {
        if (HasBegun) return;
        HasBegun = true;
        InvokeCallback(Callbacks.Begin);
    }

    /// <summary>
    /// Calls a callback of this component. An exception is logged, so that other components still run.
    /// </summary>
    internal void InvokeCallback(Callbacks callback)
    {
        if ((OverriddenCallbacks & callback) == 0) return;
        try
        {
            switch (callback)
            {
                case Callbacks.Create:
                    OnCreate();
                    break;
                case Callbacks.Activate:
                    OnActivate();
                    break;
                case Callbacks.Begin:
                    OnBegin();
                    break;
                case Callbacks.Frame:
                    OnFrame();
                    break;
                case Callbacks.LateFrame:
                    OnLateFrame();
                    break;
                case Callbacks.Deactivate:
                    OnDeactivate();
                    break;
                case Callbacks.Remove:
                    OnRemove();
                    break;
            }
        }
        catch (Exception error)
        {
            Log.Exception(error);
        }
    }

    [Flags]
    internal enum Callbacks
    {
        Create = 1, Activate = 2, Begin = 4, Frame = 8, LateFrame = 16, Deactivate = 32, Remove = 64
    }

    private static readonly ConcurrentDictionary<Type, Callbacks> CallbacksByType = new();

    /// <summary>
    /// Which callbacks a type overrides. Only those are called,
    /// because thousands of labels and images do nothing in a frame.
    /// </summary>
    private static Callbacks FindOverriddenCallbacks(Type type) => CallbacksByType.GetOrAdd(type, static type =>
    {
        Callbacks overriddenCallbacks = 0;
        foreach (var callback in Enum.GetValues<Callbacks>())
        {
            var method = type.GetMethod($"On{callback}",
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, []);
            if (method?.DeclaringType != typeof(Component)) overriddenCallbacks |= callback;
        }
        return overriddenCallbacks;
    });
}

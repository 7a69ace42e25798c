using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>
/// The base class for behaviour on a node. <c>OnCreate</c> runs once, when the node first becomes
/// active: for a dialog, that is when it is first shown. <c>OnBegin</c> runs before the first frame.
/// </summary>
public abstract class Component
{
    private bool _enabled = true, _created, _running;
    internal bool Begun, Listed, IsNew;
    internal long Id;
    internal Callbacks Wants;

    /// <summary>The node that the component belongs to. Set before any callback runs; null until the component is added to a node.</summary>
    public Node Node { get; private set; } = null!;

    /// <summary>Whether this component itself is switched on, even if its node isn't. Its routines go on while it is off.</summary>
    public bool Enabled
    {
        get => _enabled;
        set
        {
            if (_enabled == value) return;
            _enabled = value;
            if (Node == null) return;
            World.Current.Canvases.Touch();
            if (value) Start();
            else Stop();
        }
    }

    /// <summary>Whether the component is enabled and its node is active.</summary>
    public bool Running => _running;

    /// <summary>Components with a lower order run earlier in a frame; equal ones run in the order in which they were added.</summary>
    public virtual int FrameOrder => 0;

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
    public Routine Run(IEnumerator<Wait> steps) => World.Current.Loop.Start(this, steps);

    public void StopRoutines() => World.Current.Loop.StopRoutines(this);

    /// <summary>Runs this component's frame once more, right now.</summary>
    public void FrameNow()
    {
        if (!_running) return;
        Begin();
        if (_running) Call(Callbacks.Frame);
    }

    public T? Get<T>() where T : class => Node.Get<T>();

    public void SetActive(bool on) => Node.SetActive(on);

    internal void Attach(Node node)
    {
        if (Node != null) throw new InvalidOperationException($"{GetType().Name} is already on {Node.Name}.");
        Node = node;
        Id = World.Current.NextId++;
        Wants = CallbacksOf(GetType());
    }

    internal void NodeActivated()
    {
        if (!_created)
        {
            _created = true;
            Call(Callbacks.Create);
        }
        Start();
    }

    private void Start()
    {
        if (_running || !_enabled || !Node.Active || !_created) return;
        _running = true;
        World.Current.Loop.Add(this);
        Call(Callbacks.Activate);
    }

    private void Stop()
    {
        if (!_running) return;
        _running = false;
        Call(Callbacks.Deactivate);
    }

    internal void NodeDeactivated()
    {
        Stop();
        World.Current.Loop.StopRoutines(this);
    }

    internal void Removed()
    {
        if (_created) Call(Callbacks.Remove);
    }

    internal void Begin()
    {
        if (Begun) return;
        Begun = true;
        Call(Callbacks.Begin);
    }

    /// <summary>Calls a callback of this component. An exception is logged, so that other components still run.</summary>
    internal void Call(Callbacks which)
    {
        if ((Wants & which) == 0) return;
        try
        {
            switch (which)
            {
                case Callbacks.Create: OnCreate(); break;
                case Callbacks.Activate: OnActivate(); break;
                case Callbacks.Begin: OnBegin(); break;
                case Callbacks.Frame: OnFrame(); break;
                case Callbacks.LateFrame: OnLateFrame(); break;
                case Callbacks.Deactivate: OnDeactivate(); break;
                case Callbacks.Remove: OnRemove(); break;
            }
        }
        catch (Exception error)
        {
            Log.Exception(error);
        }
    }

    [Flags]
    internal enum Callbacks { Create = 1, Activate = 2, Begin = 4, Frame = 8, LateFrame = 16, Deactivate = 32, Remove = 64 }

    private static readonly ConcurrentDictionary<Type, Callbacks> Overridden = new();

    /// <summary>Which callbacks a type overrides. Only those are called, because thousands of labels and images do nothing in a frame.</summary>
    private static Callbacks CallbacksOf(Type type) => Overridden.GetOrAdd(type, static type =>
    {
        Callbacks found = 0;
        foreach (var which in Enum.GetValues<Callbacks>())
        {
            var method = type.GetMethod($"On{which}", BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, []);
            if (method?.DeclaringType != typeof(Component)) found |= which;
        }
        return found;
    });
}

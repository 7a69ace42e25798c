namespace Engine;

/// <summary>Runs the components, routines and animators in each frame.</summary>
internal sealed class FrameLoop
{
    private const Component.Callbacks PerFrame = Component.Callbacks.Begin | Component.Callbacks.Frame | Component.Callbacks.LateFrame;

    private readonly List<Component> _running = [], _new = [];
    private readonly List<Routine> _routines = [];
    private readonly List<Node> _destroyed = [];
    private bool _unsorted;

    public void Add(Component component)
    {
        var hasFrames = (component.Wants & PerFrame) != 0;
        if (hasFrames && !component.IsNew)
        {
            component.IsNew = true;
            _new.Add(component);
        }
        if (component.Listed || (!hasFrames && component is not Animator)) return;
        component.Listed = true;
        _running.Add(component);
        _unsorted = true;
    }

    public void Run()
    {
        Tidy();

        var count = _running.Count;
        for (var i = 0; i < count; i++)
            if (_running[i] is { Running: true, IsNew: false }) _running[i].Call(Component.Callbacks.Frame);
        Resume(endOfFrame: false);
        for (var i = 0; i < count; i++)
            if (_running[i] is Animator { Running: true } animator) animator.Advance();
        RunLateFrames(_running, count);
    }

    /// <summary>
    /// Runs the late frames. The layout is updated before each new <see cref="Component.FrameOrder"/>,
    /// because earlier components may have changed it, and later ones depend on it.
    /// </summary>
    private static void RunLateFrames(IReadOnlyList<Component> components, int count)
    {
        for (var i = 0; i < count; i++)
        {
            if (i == 0 || components[i].FrameOrder != components[i - 1].FrameOrder) World.Current.Canvases.Layout();
            if (components[i] is { Running: true, IsNew: false }) components[i].Call(Component.Callbacks.LateFrame);
        }
    }

    /// <summary>Runs the first frame of components that have just been activated: after their layout, and before they are drawn.</summary>
    /// <returns>Whether there were any such components.</returns>
    public bool Introduce()
    {
        if (_new.Count == 0) return false;
        Component[] came = [.. _new.Where(static component => component.Running).OrderBy(static component => component.FrameOrder).ThenBy(static component => component.Id)];
        foreach (var component in _new) component.IsNew = false;
        _new.Clear();
        foreach (var component in came)
            if (component.Running) component.Begin();
        foreach (var component in came)
            if (component.Running) component.Call(Component.Callbacks.Frame);
        RunLateFrames(came, came.Length);
        return true;
    }

    public void PoseBetween(float blend)
    {
        for (var i = 0; i < _running.Count; i++)
            if (_running[i] is Animator { Running: true } animator) animator.PoseBetween(blend);
    }

    public void EndFrame()
    {
        Resume(endOfFrame: true);
        for (var i = 0; i < _destroyed.Count; i++) _destroyed[i].Removed();
        _destroyed.Clear();
    }

    public void Bury(Node node) => _destroyed.Add(node);

    public Routine Start(Component owner, IEnumerator<Wait> steps)
    {
        var routine = new Routine(owner, steps);
        if (!owner.Node.Active)
        {
            Log.Warning($"{owner.GetType().Name} on {owner.Node.Path} is inactive, so its routine wasn't started.");
            routine.Stop();
            return routine;
        }
        _routines.Add(routine);
        routine.Step();
        return routine;
    }

    public void StopRoutines(Component owner)
    {
        for (var i = 0; i < _routines.Count; i++)
            if (_routines[i].Owner == owner) _routines[i].Stop();
    }

    private void Resume(bool endOfFrame)
    {
        var count = _routines.Count;
        for (var i = 0; i < count; i++)
            if (!_routines[i].Done && _routines[i].Ready(endOfFrame)) _routines[i].Step();
        if (endOfFrame) _routines.RemoveAll(static routine => routine.Done);
    }

    private void Tidy()
    {
        var kept = 0;
        for (var i = 0; i < _running.Count; i++)
        {
            var component = _running[i];
            if (component.Running) _running[kept++] = component;
            else component.Listed = false;
        }
        _running.RemoveRange(kept, _running.Count - kept);
        if (!_unsorted) return;
        _unsorted = false;
        _running.Sort(static (a, b) =>
            a.FrameOrder != b.FrameOrder ? a.FrameOrder.CompareTo(b.FrameOrder) : a.Id.CompareTo(b.Id));
    }
}

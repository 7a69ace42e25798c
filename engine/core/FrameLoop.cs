namespace Engine;

/// <summary>Drives components, routines and animators in their order.</summary>
internal sealed class FrameLoop
{
    private readonly List<Component> _running = [];
    private readonly List<Routine> _routines = [];
    private readonly List<Node> _graves = [];
    private bool _unsorted;

    public void Add(Component component)
    {
        const Component.Callbacks perFrame =
            Component.Callbacks.Begin | Component.Callbacks.Frame | Component.Callbacks.LateFrame;
        if (component.Listed || ((component.Wants & perFrame) == 0 && component is not Animator)) return;
        component.Listed = true;
        _running.Add(component);
        _unsorted = true;
    }

    public void Run()
    {
        Tidy();

        // What is activated during this frame begins with the next one.
        var count = _running.Count;
        for (var i = 0; i < count; i++)
            if (_running[i].Running) _running[i].Begin();
        for (var i = 0; i < count; i++)
            if (_running[i].Running) _running[i].Call(Component.Callbacks.Frame);
        Resume(endOfFrame: false);
        for (var i = 0; i < count; i++)
            if (_running[i] is Animator { Running: true } animator) animator.Advance();
        for (var i = 0; i < count; i++)
            if (_running[i] is { Running: true, Begun: true }) _running[i].Call(Component.Callbacks.LateFrame);
    }

    public void PoseBetween(float blend)
    {
        for (var i = 0; i < _running.Count; i++)
            if (_running[i] is Animator { Running: true } animator) animator.PoseBetween(blend);
    }

    public void EndFrame()
    {
        Resume(endOfFrame: true);
        for (var i = 0; i < _graves.Count; i++) _graves[i].Removed();
        _graves.Clear();
    }

    public void Bury(Node node) => _graves.Add(node);

    public Routine Start(Component owner, IEnumerator<Wait> steps)
    {
        var routine = new Routine(owner, steps);
        if (!owner.Node.Active)
        {
            Log.Warning($"{owner.GetType().Name} on {owner.Node.Path} is inactive and runs no routine.");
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

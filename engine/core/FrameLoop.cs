/*
 * Calls everything that takes part in a frame, in a fixed order. Run calls the frame callbacks,
 * then resumes routines, advances animators and calls the late callbacks. Newly activated
 * components are queued separately, and IsJustActivated keeps their callbacks out of Run until
 * StartNewComponents has begun them. EndFrame resumes the routines that wait for the end of the
 * frame, then finishes the destroyed nodes. Callbacks may add to the lists while these are being
 * walked, so the loops use indexes, and entries are removed only at fixed points.
 */
namespace Engine;

/// <summary>Runs the components, routines and animators in each frame.</summary>
internal sealed class FrameLoop
{
    private const Component.Callbacks FrameCallbacks =
        Component.Callbacks.Begin | Component.Callbacks.Frame | Component.Callbacks.LateFrame;

    private readonly List<Component> _runningComponents = [], _newComponents = [];
    private readonly List<Coroutine> _coroutines = [];
    private readonly List<Node> _destroyedNodes = [];
    private bool _shouldSortComponents;

    /// <summary>
    /// The two flags prevent duplicates. A component that is switched off and on again before the
    /// next Run is still in the running list, so it is only queued as new. One without frame
    /// callbacks is ignored unless it is an animator.
    /// </summary>
    public void Add(Component component)
    {
        var hasFrameCallbacks = (component.OverriddenCallbacks & FrameCallbacks) != 0;
        if (hasFrameCallbacks && !component.IsJustActivated)
        {
            component.IsJustActivated = true;
            _newComponents.Add(component);
        }
        if (component.IsInFrameLoop || (!hasFrameCallbacks && component is not Animator)) return;
        component.IsInFrameLoop = true;
        _runningComponents.Add(component);
        _shouldSortComponents = true;
    }

    public void Run()
    {
        RemoveStoppedComponents();

        // Components added by a callback land behind this count and wait for the next Run, which
        // also sorts them in.
        var count = _runningComponents.Count;
        for (var i = 0; i < count; i++)
            if (_runningComponents[i] is { Running: true, IsJustActivated: false })
                _runningComponents[i].InvokeCallback(Component.Callbacks.Frame);
        ResumeCoroutines(isEndOfFrame: false);
        for (var i = 0; i < count; i++)
            if (_runningComponents[i] is Animator { Running: true } animator)
                animator.Advance();
        RunLateFrameCallbacks(_runningComponents, count);
    }

    /// <summary>
    /// Calls <c>OnLateFrame</c> on components, which are sorted by
    /// <see cref="Component.FrameCallbackOrder"/>. All components with the same order form a group.
    /// The layout is updated before each group, because the previous group may have changed it.
    /// </summary>
    private static void RunLateFrameCallbacks(IReadOnlyList<Component> components, int count)
    {
        // The list must be sorted, because only neighbours are compared. Orders 0, 0, 5 give two
        // layouts, before the first and the third component.
        for (var i = 0; i < count; i++)
        {
            if (i == 0 || components[i].FrameCallbackOrder != components[i - 1].FrameCallbackOrder)
                World.Current.Canvases.Layout();
            if (components[i] is { Running: true, IsJustActivated: false })
                components[i].InvokeCallback(Component.Callbacks.LateFrame);
        }
    }

    /// <summary>
    /// Runs the first frame of components that have just been activated: after their layout, and before they are drawn.
    /// </summary>
    /// <returns>Whether there were any such components.</returns>
    public bool StartNewComponents()
    {
        if (_newComponents.Count == 0) return false;
        // The copy lets callbacks activate more components: these enter the emptied queue and wait
        // for the next call.
        Component[] activeComponents =
        [
            .. _newComponents.Where(static component => component.Running)
                .OrderBy(static component => component.FrameCallbackOrder).ThenBy(static component => component.Id)
        ];
        // Stopped components are reset too, otherwise Add would not queue them when they are
        // activated again.
        foreach (var component in _newComponents) component.IsJustActivated = false;
        _newComponents.Clear();
        // Every Begin runs before the first Frame, so a Frame callback can rely on what the others
        // set up. Running is checked again because an earlier callback may have switched a
        // component off.
        foreach (var component in activeComponents)
            if (component.Running)
                component.Begin();
        foreach (var component in activeComponents)
            if (component.Running)
                component.InvokeCallback(Component.Callbacks.Frame);
        RunLateFrameCallbacks(activeComponents, activeComponents.Length);
        return true;
    }

    public void InterpolateAnimations(float blend)
    {
        for (var i = 0; i < _runningComponents.Count; i++)
            if (_runningComponents[i] is Animator { Running: true } animator)
                animator.InterpolateBetweenLogicFrames(blend);
    }

    public void EndFrame()
    {
        // Routines go first, so that nodes they destroy are still removed in this frame. The loop
        // below reads Count each time and thus includes nodes destroyed during a removal.
        ResumeCoroutines(isEndOfFrame: true);
        for (var i = 0; i < _destroyedNodes.Count; i++) _destroyedNodes[i].Removed();
        _destroyedNodes.Clear();
    }

    public void AddDestroyedNode(Node node) => _destroyedNodes.Add(node);

    public Coroutine Start(Component owner, IEnumerator<Wait> steps)
    {
        var coroutine = new Coroutine(owner, steps);
        if (!owner.Node.Active)
        {
            Log.Warning($"{owner.GetType().Name} on {owner.Node.Path} is inactive, so its routine wasn't started.");
            // The caller gets a routine that is already done, so waiting for it doesn't block.
            coroutine.Stop();
            return coroutine;
        }
        // The first step runs inside this call. The routine is listed before it, so that
        // StopCoroutines finds it even when called from that step.
        _coroutines.Add(coroutine);
        coroutine.Step();
        return coroutine;
    }

    /// <summary>
    /// Stopped routines stay in the list until the end of the frame, so a pass that is under way
    /// keeps its indexes.
    /// </summary>
    public void StopCoroutines(Component owner)
    {
        for (var i = 0; i < _coroutines.Count; i++)
            if (_coroutines[i].Owner == owner)
                _coroutines[i].Stop();
    }

    private void ResumeCoroutines(bool isEndOfFrame)
    {
        // Routines started during this pass have had their first step already and are left out.
        // Order matters for waits: if A starts B and waits for it, B stands behind A, so A resumes
        // one frame after B ends.
        var count = _coroutines.Count;
        for (var i = 0; i < count; i++)
            if (!_coroutines[i].Done && _coroutines[i].Ready(isEndOfFrame))
                _coroutines[i].Step();
        if (isEndOfFrame) _coroutines.RemoveAll(static routine => routine.Done);
    }

    private void RemoveStoppedComponents()
    {
        // Moves the kept components forward in place: from A, B, C with B stopped, C moves to
        // index 1 and the last entry is cut off. Their order is preserved, so sorting is needed
        // only after an addition.
        var keptCount = 0;
        for (var i = 0; i < _runningComponents.Count; i++)
        {
            var component = _runningComponents[i];
            if (component.Running)
                _runningComponents[keptCount++] = component;
            else
                component.IsInFrameLoop = false;
        }
        _runningComponents.RemoveRange(keptCount, _runningComponents.Count - keptCount);
        if (!_shouldSortComponents) return;
        _shouldSortComponents = false;
        // Sort isn't stable, so the Id settles ties and keeps the call order the same from frame
        // to frame.
        _runningComponents.Sort(static (a, b) =>
            a.FrameCallbackOrder != b.FrameCallbackOrder
                ? a.FrameCallbackOrder.CompareTo(b.FrameCallbackOrder)
                : a.Id.CompareTo(b.Id));
    }
}

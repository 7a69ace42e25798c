using System.Diagnostics.CodeAnalysis;
using SkiaSharp;

namespace Engine;

/// <summary>
/// A named object in a scene. It has a parent, ordered children and components, a 3D transform
/// and, in an interface, a rectangle. It is active if it and all its ancestors are switched on.
/// </summary>
public sealed class Node
{
    private readonly List<Node> _children = [];
    private readonly List<Component> _components = [];
    private Rect? _rect;
    private Transform? _transform;

    /// <summary>A node without a parent becomes a root of the active scene.</summary>
    public Node(string name, Node? parent = null, bool active = true)
    {
        Name = name;
        IsSelfActive = active;
        Scene = parent?.Scene ?? World.Current.Scenes.Active;
        Layer = parent?.Layer ?? 0;
        Parent = parent;
        (parent?._children ?? Scene.RootNodeList).Add(this);
        if (active && (parent?.Active ?? true)) Active = true;
        World.Current.Canvases.MarkLayoutChanged();
    }

    public string Name { get; set; }
    public Node? Parent { get; private set; }
    public Scene Scene { get; private set; }
    public IReadOnlyList<Node> Children => _children;
    public IReadOnlyList<Component> Components => _components;

    /// <summary>
    /// Whether the node still exists: false as soon as it is destroyed.
    /// See also <see cref="NodeExtensions.IsAlive(Node?)"/>.
    /// </summary>
    public bool Exists { get; private set; } = true;

    /// <summary>Whether the node itself is switched on, even if one above it isn't.</summary>
    public bool IsSelfActive { get; private set; }

    /// <summary>Whether the node and all nodes above it are switched on.</summary>
    public bool Active { get; private set; }

    /// <summary>The layer, 0 to 31. Each camera draws only the nodes on certain layers.</summary>
    public int Layer { get; set; }

    public int Index => Siblings.IndexOf(this);

    private List<Node> Siblings => Parent?._children ?? Scene.RootNodeList;

    /// <summary>The node's rectangle in the interface, created on first use.</summary>
    public Rect Rect => _rect ??= new Rect(this);

    /// <summary>The node's position, rotation and scale in 3D space, created on first use.</summary>
    public Transform Transform => _transform ??= new Transform(this);

    internal Transform? ExistingTransform => _transform;
    internal List<Node> ChildList => _children;
    internal List<Component> ComponentList => _components;

    /// <summary>
    /// The canvas on this node, if there is one. It is also in the list of components, but
    /// is stored here, too, so that it needn't be searched for whenever the node is drawn.
    /// </summary>
    internal Canvas? Canvas;
    internal CanvasGroup? Group;
    internal LayoutGroup? Layout;
    internal LayoutElement? Element;
    internal ClippingArea? ClipArea;
    internal Graphic? FirstGraphic;

    /// <summary>
    /// The area that this node and all below it covered when the interface was last drawn, in pixels.
    /// </summary>
    internal SKRect LastDrawnArea;

    /// <summary>
    /// Switches the node on or off. The callbacks of its components run inside this call, parents first.
    /// </summary>
    public void SetActive(bool on)
    {
        if (!Exists || IsSelfActive == on) return;
        IsSelfActive = on;
        World.Current.Canvases.MarkLayoutChanged();
        Rect.MarkLayoutGroupsChanged(Parent);
        if (!on)
            Deactivate();
        else if (Parent?.Active ?? true) Activate();
    }

    private void Activate()
    {
        if (Active || !IsSelfActive) return;
        Active = true;

        // If a callback switches the node off again, the remaining callbacks don't run.
        for (var i = 0; i < _components.Count && Active; i++) _components[i].OnNodeActivated();
        for (var i = 0; i < _children.Count && Active; i++) _children[i].Activate();
    }

    private void Deactivate()
    {
        if (!Active) return;
        Active = false;
        for (var i = 0; i < _components.Count && !Active; i++) _components[i].OnNodeDeactivated();
        for (var i = 0; i < _children.Count && !Active; i++) _children[i].Deactivate();
    }

    /// <summary>
    /// Adds a component. If the node is active, the component's
    /// <c>OnCreate</c> and <c>OnActivate</c> run inside this call.
    /// </summary>
    public T Add<T>() where T : Component, new() => Add(new T());

    public T Add<T>(T component) where T : Component
    {
        component.AttachTo(this);
        _components.Add(component);
        switch (component)
        {
            case Canvas canvas:
                Canvas = canvas;
                break;
            case CanvasGroup group:
                Group = group;
                break;
            case LayoutGroup layout:
                Layout = layout;
                break;
            case LayoutElement element:
                Element = element;
                break;
            case ClippingArea clip:
                ClipArea = clip;
                break;
            case Graphic graphic:
                FirstGraphic ??= graphic;
                break;
        }
        World.Current.Canvases.MarkLayoutChanged();
        if (Active) component.OnNodeActivated();
        return component;
    }

    public T? Get<T>() where T : class
    {
        foreach (var component in _components)
            if (component is T match)
                return match;
        return null;
    }

    public T GetOrAdd<T>() where T : Component, new() => Get<T>() ?? Add<T>();

    /// <summary>The nearest component of a type, on this node or above it; null if there is none.</summary>
    public T? FindInSelfOrAncestors<T>() where T : class
    {
        for (var node = this; node != null; node = node.Parent)
            if (node.Get<T>() is { } match)
                return match;
        return null;
    }

    /// <summary>All components of a type on this node and below it, parents first, siblings in order.</summary>
    public List<T> GetAllBelow<T>(bool shouldIncludeInactive = true) where T : class
    {
        var matches = new List<T>();
        GetAllBelow(matches, shouldIncludeInactive);
        return matches;
    }

    public void GetAllBelow<T>(List<T> matches, bool shouldIncludeInactive = true) where T : class
    {
        if (!shouldIncludeInactive && !Active) return;
        foreach (var component in _components)
            if (component is T match)
                matches.Add(match);
        foreach (var child in _children) child.GetAllBelow(matches, shouldIncludeInactive);
    }

    /// <summary>
    /// The first component of a type on this node or below it, including inactive ones; null if there is none.
    /// </summary>
    public T? GetFirstBelow<T>() where T : class
    {
        if (Get<T>() is { } own) return own;
        foreach (var child in _children)
            if (child.GetFirstBelow<T>() is { } match)
                return match;
        return null;
    }

    /// <summary>
    /// The first node with this name below this one, at any depth, including inactive ones; null if there is none.
    /// </summary>
    public Node? Find(string name)
    {
        foreach (var child in _children)
        {
            if (child.Name == name) return child;
            if (child.Find(name) is { } descendant) return descendant;
        }
        return null;
    }

    public bool IsAtOrBelow(Node other)
    {
        for (var node = this; node != null; node = node.Parent)
            if (node == other)
                return true;
        return false;
    }

    /// <summary>Moves the node to another parent, or to another index among its siblings; −1 is the end.</summary>
    public void MoveTo(Node? parent, int index = -1)
    {
        if (parent != null && parent.IsAtOrBelow(this))
            throw new InvalidOperationException($"{Name} cannot move below itself.");
        var from = Parent;
        Siblings.Remove(this);
        if (parent != null && parent.Scene != Scene) SetScene(parent.Scene);
        Parent = parent;
        var siblings = Siblings;
        siblings.Insert(index < 0 || index > siblings.Count ? siblings.Count : index, this);
        World.Current.Canvases.MarkLayoutChanged();
        if (parent?.Layout == null) _rect?.LeaveGroup();
        Rect.MarkLayoutGroupsChanged(from);
        Rect.MarkLayoutGroupsChanged(parent);
        if (from == parent) return;
        Transform.MarkChanged(this);
        if (parent?.Active ?? true)
            Activate();
        else
            Deactivate();
    }

    public void MoveToFront() => MoveTo(Parent);

    public void MoveToBack() => MoveTo(Parent, 0);

    private void SetScene(Scene scene)
    {
        Scene = scene;
        foreach (var child in _children) child.SetScene(scene);
    }

    /// <summary>
    /// Destroys the node. It is switched off and removed from its
    /// parent at once; <c>OnRemove</c> runs at the end of the frame.
    /// </summary>
    public void Destroy()
    {
        if (!Exists) return;
        SetActive(false);
        Deactivate();
        Siblings.Remove(this);
        Rect.MarkLayoutGroupsChanged(Parent);
        MarkDestroyed();
        World.Current.Canvases.MarkLayoutChanged();
        World.Current.Loop.AddDestroyedNode(this);
    }

    private void MarkDestroyed()
    {
        Exists = false;
        foreach (var child in _children) child.MarkDestroyed();
    }

    internal void Removed()
    {
        foreach (var component in _components) component.Removed();
        foreach (var child in _children) child.Removed();
    }

    /// <summary>The names of the node and all its ancestors, joined by slashes, for messages.</summary>
    public string Path => Parent == null ? Name : $"{Parent.Path}/{Name}";

    public override string ToString() => Name;
}

public static class NodeExtensions
{
    /// <summary>Whether a node exists: false for null and for a destroyed node.</summary>
    public static bool IsAlive([NotNullWhen(true)] this Node? node) => node is { Exists: true };

    public static bool IsAlive([NotNullWhen(true)] this Component? component) => component is { Node.Exists: true };
}

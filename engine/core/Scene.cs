namespace Engine;

/// <summary>A named set of root nodes that are loaded and unloaded together.</summary>
public sealed class Scene
{
    internal readonly List<Node> RootNodeList = [];

    internal Scene(string name) => Name = name;

    public string Name { get; }
    public IReadOnlyList<Node> Roots => RootNodeList;

    /// <summary>The sun, sky and weather of this scene, used while it is the active one.</summary>
    public Atmosphere Atmosphere { get; set; } = Atmosphere.Day;

    public Node Add(string name, bool active = true)
    {
        var previousScene = SceneLoader.Active;
        SceneLoader.Active = this;
        try
        {
            return new Node(name, null, active);
        }
        finally
        {
            SceneLoader.Active = previousScene;
        }
    }

    public T? First<T>() where T : class
    {
        foreach (var root in RootNodeList)
            if (root.GetFirstBelow<T>() is { } component)
                return component;
        return null;
    }
}

/// <summary>
/// Shows how far the loading or unloading of a scene has progressed. No event is
/// raised at the end, so the caller has to check <see cref="Done"/> in each frame.
/// </summary>
public sealed class SceneLoadUnloadOperation
{
    public float Progress { get; internal set; }
    public bool Done => Progress >= 1;
}

/// <summary>
/// Loads and unloads scenes. Several can be loaded at the same time. They are built
/// one after another in later frames, never inside the call that requests them.
/// </summary>
public static class SceneLoader
{
    /// <summary>
    /// Registers the function that builds a scene. Nodes that the
    /// function creates without a parent become the scene's roots.
    /// </summary>
    public static void Register(string name, Action<Scene> build) =>
        World.Current.Scenes.SceneBuildersByName[name] = build;

    public static bool IsRegistered(string name) => World.Current.Scenes.SceneBuildersByName.ContainsKey(name);

    public static SceneLoadUnloadOperation Load(string name) => World.Current.Scenes.Load(name);

    /// <returns>Null if no such scene is loaded.</returns>
    public static SceneLoadUnloadOperation? Unload(string name) => World.Current.Scenes.Unload(name);

    public static bool IsLoaded(string name) => World.Current.Scenes.Find(name) != null;

    public static Scene? Find(string name) => World.Current.Scenes.Find(name);

    public static IReadOnlyList<Scene> LoadedScenes => World.Current.Scenes.LoadedScenes;

    /// <summary>
    /// The active scene: it determines the light and the sky, and new nodes without a parent are added to it.
    /// </summary>
    public static Scene Active
    {
        get => World.Current.Scenes.Active;
        set => World.Current.Scenes.Active = value;
    }

    /// <summary>The first node with this name in any loaded scene; null if there is none.</summary>
    public static Node? FindNode(string name)
    {
        foreach (var scene in LoadedScenes)
        foreach (var root in scene.Roots)
            if ((root.Name == name ? root : root.Find(name)) is { } node)
                return node;
        return null;
    }

    /// <summary>
    /// The first component of a type in any loaded scene, including inactive ones; null if there is none.
    /// </summary>
    public static T? First<T>() where T : class
    {
        foreach (var scene in LoadedScenes)
            if (scene.First<T>() is { } component)
                return component;
        return null;
    }
}

internal sealed class SceneTable
{
    private readonly List<(string Name, SceneLoadUnloadOperation Operation, bool Unloads)> _waitingOperations = [];

    public readonly Dictionary<string, Action<Scene>> SceneBuildersByName = [];
    public readonly List<Scene> LoadedScenes = [new Scene("Main")];

    public SceneTable() => Active = LoadedScenes[0];

    public Scene Active { get; set; }

    public Scene? Find(string name) => LoadedScenes.Find(scene => scene.Name == name);

    public SceneLoadUnloadOperation Load(string name)
    {
        var operation = new SceneLoadUnloadOperation();
        _waitingOperations.Add((name, operation, false));
        return operation;
    }

    public SceneLoadUnloadOperation? Unload(string name)
    {
        if (Find(name) == null) return null;
        var operation = new SceneLoadUnloadOperation();
        _waitingOperations.Add((name, operation, true));
        return operation;
    }

    /// <summary>
    /// Advances the loading of scenes by one step. Called once per frame, so that a loading bar moves.
    /// </summary>
    public void Advance()
    {
        if (_waitingOperations.Count == 0) return;
        var (name, operation, isUnloading) = _waitingOperations[0];
        if (operation.Progress == 0)
        {
            operation.Progress = 0.5f;
            return;
        }
        _waitingOperations.RemoveAt(0);
        if (isUnloading)
            Remove(name);
        else
            Build(name);
        operation.Progress = 1;
    }

    private void Build(string name)
    {
        if (!SceneBuildersByName.TryGetValue(name, out var build))
        {
            Log.Warning($"There is no scene {name}.");
            return;
        }
        if (Find(name) != null) return;
        var scene = new Scene(name);
        LoadedScenes.Add(scene);
        var previousScene = Active;
        Active = scene;
        ExceptionGuard.Run(() => build(scene));
        if (Active == scene) Active = previousScene;
    }

    private void Remove(string name)
    {
        if (Find(name) is not { } scene) return;
        while (scene.RootNodeList.Count > 0) scene.RootNodeList[^1].Destroy();
        LoadedScenes.Remove(scene);
        if (Active == scene) Active = LoadedScenes[0];
    }

    public void Clear()
    {
        foreach (var scene in LoadedScenes)
            while (scene.RootNodeList.Count > 0)
                scene.RootNodeList[^1].Destroy();
    }
}

using System.Reflection;

/// <summary>
/// Builds the scenes of the interface: one for each screen, one for the dialogs, and one for the bars.
/// </summary>
public static class UIScenes
{
    public const string DialogBoxes = "DialogBoxes", NavigationMenu = "NavigationMenu";

    // The order in which the layers are drawn: higher ones are in front.
    public const int BackgroundLayer = -10,
        ScreenLayer = 0,
        HudLayer = 6,
        BarLayer = 10,
        DialogLayer = 20,
        PayoutLayer = 25,
        TutorialLayer = 30,
        FadeLayer = 40,
        InputBlockerLayer = 50;

    private static readonly Dictionary<string, Type> ScreenClassesByName = FindSubclassesByName(typeof(UIScreen));

    /// <summary>The type of each dialog, by the name of its class.</summary>
    public static readonly Dictionary<string, Type> DialogClassesByName = FindSubclassesByName(typeof(UIDialogBox));

    private static Dictionary<string, Type> FindSubclassesByName(Type type) => typeof(UIScenes).Assembly.GetTypes()
        .Where(t => t.IsSubclassOf(type) && !t.IsAbstract).ToDictionary(t => t.Name);

    /// <summary>
    /// All screens that are pages. The screens of the tutorial
    /// aren't pages, because they are shown in front of the pages.
    /// </summary>
    public static IEnumerable<UIScreenType> PageTypes => Enum.GetValues<UIScreenType>()
        .Where(type => type != UIScreenType.None && !UIManager.IsTutorialScreen(type));

    public static void RegisterScenes()
    {
        foreach (var type in PageTypes)
        {
            var name = type.ToString();
            if (!ScreenClassesByName.TryGetValue(name, out var screen))
                throw new InvalidOperationException($"UIScreenType names {name}, but no page is called so.");
            SceneLoader.Register(name, _ => BuildScreen(name, screen));
        }
        FactoryScene.RegisterScene();
        TutorialSceneBuilder.RegisterScenes();
        SceneLoader.Register(DialogBoxes, _ =>
        {
            var root = CreateCanvas(DialogBoxes, null, DialogLayer);
            Build<UIDialogBoxManager>(root);
            root.SetActive(true);
        });
        SceneLoader.Register(NavigationMenu, _ =>
        {
            var root = CreateCanvas(NavigationMenu, null, BarLayer);
            Build<UINavigationBars>(root);
            root.SetActive(true);
        });
    }

    /// <summary>Pages that have no <see cref="UIScreenType"/>.</summary>
    public static IEnumerable<string> ScreenNamesWithoutEnumValue => ScreenClassesByName.Keys
        .Where(name => IsScreenWithoutEnumValue(name)
            && !ScreenClassesByName.Values.Any(other => other.BaseType == ScreenClassesByName[name]))
        .Order(StringComparer.Ordinal);

    public static bool IsScreenWithoutEnumValue(string name) =>
        !Enum.TryParse<UIScreenType>(name, out _) && ScreenClassesByName.ContainsKey(name);

    public static UIScreen BuildScreenByClassName(string name)
    {
        var screen = BuildScreen(name, ScreenClassesByName[name]);
        screen.Node.SetActive(true);
        return screen;
    }

    private static UIScreen BuildScreen(string name, Type type)
    {
        var root = CreateCanvas(name, null, name == nameof(UIScreenType.SessionHUD) ? HudLayer : ScreenLayer);
        var screen = (UIScreen)Activator.CreateInstance(type)!;
        root.Add(screen);
        if (screen.screenName.Length == 0) screen.screenName = name;
        screen.RunLayout(new UIBuilder(root));
        return screen;
    }

    private static void Build<T>(Node root) where T : UIElement, new() =>
        root.Add(new T()).RunLayout(new UIBuilder(root));

    public static Node CreateCanvas(string name, Node? parent, int order)
    {
        var root = new Node(name, parent, active: false);
        var canvas = root.Add<Canvas>();
        canvas.SortingOrder = order;
        return root;
    }

    /// <summary>
    /// Finds widget fields that an element's layout has left null,
    /// although they have no <see cref="IntentionallyNullAttribute"/>.
    /// </summary>
    public static IEnumerable<string> FindNullWidgetFields(UIElement element)
    {
        for (var type = element.GetType();
            type != null && type != typeof(UIElement) && type != typeof(Component);
            type = type.BaseType)
            foreach (var field in type.GetFields(
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly))
            {
                if (!IsWidgetType(field.FieldType) || field.GetCustomAttribute<IntentionallyNullAttribute>() != null)
                    continue;
                var value = field.GetValue(element);
                if (value == null || (value is Array array && array.Cast<object?>().Any(item => item == null)))
                    yield return $"{type.Name}.{field.Name}";
            }
    }

    private static bool IsWidgetType(Type type)
    {
        if (type.IsArray) type = type.GetElementType()!;
        return type == typeof(Node) || typeof(Component).IsAssignableFrom(type);
    }
}

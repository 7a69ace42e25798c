/// <summary>
/// Buttons for developers' commands, in groups with a title. The game has no such commands, so the console is empty.
/// </summary>
public class UIButtonConsole : UIElement
{
    public enum BottomBarMode { Output, Playfab, Network, Weather, Build, Latency }

    public enum AnalyticsDebug { Ignore, Hide, Show }

    public delegate (bool Success, string Message) Command(string[] arguments);

    public sealed record ButtonInfo(Node button, int gameState, int analyticsGroup);

    public Key toggleKey = Key.KeypadMultiply;
    public Node consoleArea, table;
    public Button hideUIButton;
    public Label toggleOuput;
    public Toggle outputToggle, playfabToggle, networkToggle, weatherToggle, buildToggle, latencyToggle;
    private readonly List<ButtonInfo> mButtons = [];
    private Node? mCurrentButtonGroup;
    private string mOutput = "";

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Column(area =>
        {
            area.Tabs(tabs =>
            {
                tabs.Tab(out outputToggle, "Output");
                tabs.Tab(out playfabToggle, "Backend");
                tabs.Tab(out networkToggle, "Network");
                tabs.Tab(out weatherToggle, "Weather");
                tabs.Tab(out buildToggle, "Build");
                tabs.Tab(out latencyToggle, "Latency");
            }).Height(40);
            area.ScrollableColumn(out var view, _ => { }).Grow();
            table = view.Content;
            area.TextLine(out toggleOuput);
            area.Button(out hideUIButton, "Show interface").Hidden();
        }, 12).Pad(24).AlongRight(620, 0).On(Surface.Panel).Hidden().GetNode(out consoleArea);
    }

    protected override void OnCreate() => buildToggle.Changed.AddPermanent(on =>
        toggleOuput.Text = on ? $"{VersionUtility.GetVersion()}\n{GetShippingFlags()}" : mOutput);

    protected override void OnFrame()
    {
        // Without commands, it would only cover half of the page.
        if (mButtons.Count > 0 && Input.WasPressed(toggleKey)) Toggle();
    }

    public void Toggle() => consoleArea.SetActive(!consoleArea.IsSelfActive);

    public void StartGroup(string title, int gameState, int analyticsGroup)
    {
        // Every group of buttons has a heading with its title, except the first group if its title is empty.
        var isWithoutHeading = mButtons.Count == 0 && title.Length == 0;
        new UIBuilder(table).Add(out UIConsoleButtonGroup group);
        group.Setup(title, !isWithoutHeading);
        mCurrentButtonGroup = group.Node;
        mButtons.Add(new(group.Node, gameState, analyticsGroup));
    }

    public void AddButton(string text, int gameState, Command command, params string[] arguments) =>
        AddButton(text, gameState, command, UIButtonColor.ColorMode.Regular, arguments);

    public void AddButton(string text, int gameState, Command command, UIButtonColor.ColorMode colour,
        params string[] arguments) =>
        Add<UIConsoleCommandButton>(text, gameState, command, colour, arguments);

    public void AddToggle(string text, int gameState, Command command, Func<bool> evaluator,
        params string[] arguments) =>
        AddToggle(text, gameState, command, evaluator, UIButtonColor.ColorMode.Regular, arguments);

    public void AddToggle(string text, int gameState, Command command, Func<bool> evaluator,
        UIButtonColor.ColorMode colour, params string[] arguments) =>
        Add<UIConsoleCommandToggle>(text, gameState, command, colour, arguments)?.SetEvaluator(evaluator);

    private T? Add<T>(string text, int gameState, Command command, UIButtonColor.ColorMode colour, string[] arguments)
        where T : UIConsoleCommandButton, new()
    {
        if (mCurrentButtonGroup == null) return null;
        new UIBuilder(mCurrentButtonGroup).Add(out T commandButton);
        commandButton.Setup(text, command, SetConsoleOutput, colour, arguments);
        mButtons.Add(new(commandButton.Node, gameState, 0));
        return commandButton;
    }

    public void SetConsoleOutput(string text) => toggleOuput.Text = mOutput = text;

    public BottomBarMode GetBottomBarMode()
    {
        Toggle[] modeToggles = [playfabToggle, networkToggle, weatherToggle, buildToggle, latencyToggle];
        return (BottomBarMode)(Array.FindIndex(modeToggles, toggle => toggle.On) + 1);
    }

    /// <summary>The flags with which the game was built.</summary>
    public static string GetShippingFlags() =>
        $"SHIPPING:{(Development ? 0 : 1)} STAGING:0 INCLUDE_SIM_LIB:1 ENABLE_PLAYFABADMIN_API:0";

#if DEBUG
    private const bool Development = true;
#else
    private const bool Development = false;
#endif
}

/// <summary>The heading of a group of commands. Their buttons are below it.</summary>
public sealed class UIConsoleButtonGroup : UIElement
{
    public Node Header, Spacing;
    public Label HeaderText;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = Theme.Gap;
        column.ShouldStretchChildren = true;
        ui.Box().Height(8).GetNode(out Spacing);
        ui.Heading(out HeaderText).GetNode(out Header);
    }

    public void Setup(string title, bool isTitleVisible)
    {
        HeaderText.Text = title;
        GameUtility.SetActive([Header, Spacing], isTitleVisible);
    }
}

/// <summary>The button that opens and closes the console with the developers' commands.</summary>
public sealed class UIConsoleButton : Component
{
    public UIButtonConsole buttonConsole = null!;

    protected override void OnBegin() => Get<Button>()?.Clicked.Add(buttonConsole.Toggle);
}

public class UIConsoleCommandButton : UIElement
{
    public Button button;
    public Label buttonText;
    private UIButtonConsole.Command? mCallback;
    private Action<string>? mResultCallback;
    private string[] mArgs = [];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 48;
        ui.Button(out button).Fill().GetLabel(out buttonText);
        button.Clicked.AddPermanent(OnClick);
    }

    public void Setup(string text, UIButtonConsole.Command? callback, Action<string>? resultCallback,
        UIButtonColor.ColorMode colour, string[] arguments)
    {
        buttonText.Text = text;
        button.Node.GetOrAdd<UIButtonColor>().SetMode(colour);
        mCallback = callback;
        mResultCallback = resultCallback;
        mArgs = arguments;
    }

    private void OnClick()
    {
        if (mCallback == null) return;
        var (success, message) = mCallback(mArgs);
        PostButton();
        mResultCallback?.Invoke(
            $"{buttonText.Text}: {(success ? "Done" : "Failed")}{(message.Length > 0 ? $" ({message})" : "")}");
    }

    protected virtual void PostButton() { }
}

public class UIConsoleCommandToggle : UIConsoleCommandButton
{
    public Node Tick;
    private Func<bool>? mEvaluationFunction;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.Icon("check", 20, TextColour.Good).Right(16, 14, 20, 20).GetNode(out Tick);
    }

    public void SetEvaluator(Func<bool> evaluator)
    {
        mEvaluationFunction = evaluator;
        PostButton();
    }

    protected override void PostButton()
    {
        if (mEvaluationFunction != null) Tick.SetActive(mEvaluationFunction());
    }
}

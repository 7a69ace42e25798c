/// <summary>Buttons for developers' commands. Nothing registers any, so it opens empty.</summary>
public class UIButtonConsole : UIElement
{
    public enum BottomBarMode { Output, Playfab, Network, Weather, Build, Latency }
    public enum AnalyticsDebug { Ignore, Hide, Show }
    public delegate (bool Success, string Message) Command(string[] arguments);
    public sealed record ButtonInfo(Node button, int gameState, int analyticsGroup);

    public Key toggleKey = Key.F12;
    public Node consoleArea, table;
    public Button hideUIButton;
    public Label toggleOuput;
    public Toggle outputToggle, playfabToggle, networkToggle, weatherToggle, buildToggle, latencyToggle;
    private readonly List<ButtonInfo> mButtons = [];
    private Node? mCurrentButtonGroup;
    private string mOutput = "";

    public IReadOnlyList<ButtonInfo> buttons => mButtons;
    public string output => mOutput;

    protected override void Layout(Ui ui)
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
            }).Tall(40);
            area.Scroll(out _, _ => { }).Grow().Part<ScrollView>(out var view);
            table = view.Content;
            area.Words(out toggleOuput);
            area.Button(out hideUIButton, "Show interface").Hidden();
        }, 12).Pad(24).AlongRight(620, 0).On(Surface.Panel).Hidden().As(out consoleArea);
    }

    protected override void OnFrame()
    {
        if (Input.WasPressed(toggleKey)) Toggle();
    }

    public void Toggle() => consoleArea.SetActive(!consoleArea.ActiveSelf);

    public void StartGroup(string title, int gameState, int analyticsGroup)
    {
        var first = mButtons.Count == 0 && title.Length == 0;
        new Ui(table).Column(group =>
        {
            if (!first) group.Heading(title);
        }).As(out mCurrentButtonGroup);
        mButtons.Add(new(mCurrentButtonGroup, gameState, analyticsGroup));
    }

    public UIConsoleCommandButton? AddButton(string text, int gameState, Command command, params string[] arguments) =>
        Add<UIConsoleCommandButton>(text, gameState, command, arguments);

    public void AddToggle(string text, int gameState, Command command, Func<bool> evaluator, params string[] arguments) =>
        Add<UIConsoleCommandToggle>(text, gameState, command, arguments)?.SetEvaluator(evaluator);

    private T? Add<T>(string text, int gameState, Command command, string[] arguments) where T : UIConsoleCommandButton, new()
    {
        if (mCurrentButtonGroup == null) return null;
        new Ui(mCurrentButtonGroup).Add(out T made);
        made.Setup(text, command, SetConsoleOutput, arguments);
        mButtons.Add(new(made.Node, gameState, 0));
        return made;
    }

    public void SetConsoleOutput(string text) => toggleOuput.Text = mOutput = text;

    public BottomBarMode GetBottomBarMode()
    {
        Toggle[] modes = [playfabToggle, networkToggle, weatherToggle, buildToggle, latencyToggle];
        return (BottomBarMode)(Array.FindIndex(modes, toggle => toggle.On) + 1);
    }

    public void HideUI() { }
}

public class UIConsoleCommandButton : UIElement
{
    public Button button;
    public Label buttonText;
    private UIButtonConsole.Command? mCallback;
    private Action<string>? mResultCallback;
    private string[] mArgs = [];

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 48;
        ui.Button(out button).Fill().Label(out buttonText);
        button.Clicked.Wire(OnClick);
    }

    public virtual void Setup(string text, UIButtonConsole.Command? callback, Action<string>? resultCallback, string[] arguments)
    {
        buttonText.Text = text;
        (mCallback, mResultCallback, mArgs) = (callback, resultCallback, arguments);
    }

    private void OnClick()
    {
        if (mCallback == null) return;
        var (success, message) = mCallback(mArgs);
        PostButton();
        mResultCallback?.Invoke($"{buttonText.Text}: {(success ? "Done" : "Failed")}{(message.Length > 0 ? $" ({message})" : "")}");
    }

    protected virtual void PostButton() { }
}

public class UIConsoleCommandToggle : UIConsoleCommandButton
{
    public Node Tick;
    private Func<bool>? mEvaluationFunction;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        ui.Icon("check", 20, Ink.Good).Right(16, 14, 20, 20).As(out Tick);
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

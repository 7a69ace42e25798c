/// <summary>Continue is refused as long as a text that must be filled is empty.</summary>
public class UIScreenGatedFlow : UIScreen
{
    public sealed class SpecificGameStateTogglesToGate { public int togglesToGate; }

    public List<SpecificGameStateTogglesToGate> togglesToGate = [];
    public TextInput[] blockingInputFields = [];
    private readonly List<Toggle> mGatedToggles = [];
    private bool[] mGatedTogglesSeen = [];
    protected bool mCanContinue, mFinishedGatedToggles;

    public override void OnStart()
    {
        base.OnStart();
        // Added here and not in OnEnter, which runs at each opening and would add one more handler
        // every time.
        foreach (var input in blockingInputFields) input.Changed.Add(_ => OnInputFieldChanged());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mFinishedGatedToggles = false;
        ClearGatedToggles();
        // Texts may still be there from an earlier visit, and no Changed event announces them, so
        // the state is worked out afresh on entry.
        CheckInputFields();
        SetupProgressErrorMessage();
    }

    public override void OnExit()
    {
        ClearGatedToggles();
        base.OnExit();
    }

    private void OnInputFieldChanged()
    {
        CheckInputFields();
        SetupProgressErrorMessage();
    }

    /// <summary>
    /// One empty field is enough to make this false. Only the length counts, so a single space
    /// passes as filled, and a page without blocking fields gets true.
    /// </summary>
    protected virtual void CheckInputFields() => mCanContinue = Array.TrueForAll(blockingInputFields, input => input.Text.Length > 0);

    /// <summary>
    /// Reads mCanContinue, so CheckInputFields has to run first.
    /// </summary>
    protected virtual void SetupProgressErrorMessage()
    {
        if (mCanContinue) Bars?.HideProgressError();
        else Bars?.ShowProgressErrorMessage(null);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        TryActivateNextGatedItem();
        return NavigationButtonEvent.LetGameStateHandle;
    }

    /// <summary>
    /// False from ActivateNextGatedItem means that nothing was left to switch on, and only then is
    /// the flow finished.
    /// </summary>
    protected virtual void TryActivateNextGatedItem() => mFinishedGatedToggles = !ActivateNextGatedItem();

    protected virtual bool ActivateNextGatedItem()
    {
        // Gives -1 when no unseen toggle is left, which includes an empty array.
        var next = Array.IndexOf(mGatedTogglesSeen, false);
        if (next < 0) return false;
        mGatedToggles[next].On = true;
        return true;
    }

    protected void AddGatedTogglesListeners() => mGatedToggles.ForEach(toggle => toggle.Changed.Add(OnToggle));
    public bool AboutToFinishGatedToggles() => Array.IndexOf(mGatedTogglesSeen, false) < 0;
    public void HideItems() => mGatedToggles.ForEach(toggle => toggle.On = false);

    private void OnToggle(bool inValue)
    {
        for (var i = 0; inValue && i < mGatedToggles.Count; i++) mGatedTogglesSeen[i] |= mGatedToggles[i].On;
    }

    private void ClearGatedToggles()
    {
        // The handlers must go before the list is cleared, since afterwards nothing here knows
        // which toggles still call OnToggle.
        mGatedToggles.ForEach(toggle => toggle.Changed.Remove(OnToggle));
        mGatedToggles.Clear();
        mGatedTogglesSeen = [];
    }
}

/// <summary>Shows the figures of one of the two cars.</summary>
public class UIScreenLHSToggleableCarStats : UIScreen
{
    public Toggle car1Toggle, car2Toggle;

    [NotBuilt("Screens show one or both of these.")] public ICarStats? carStatsWidget, carAndDriverStats;
    private int mCarIndex;

    public override void OnStart()
    {
        base.OnStart();
        car1Toggle.Changed.Add(OnCar1);
        car2Toggle.Changed.Add(OnCar2);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Switching the toggle on leads to Setup through Changed and Choose. If it is already on,
        // there is no change to rely on, so Setup is called directly. With mCarIndex 1 and car 1's
        // toggle on, for example, car2Toggle is switched on and OnCar2 fills the widgets.
        var toggle = mCarIndex == 0 ? car1Toggle : car2Toggle;
        if (toggle.On) Setup();
        else toggle.On = true;
    }

    private void OnCar1(bool val) => Choose(val, 0);
    private void OnCar2(bool val) => Choose(val, 1);

    private void Choose(bool val, int car)
    {
        // Choosing the other car can also switch this toggle off; that event must not set the
        // index back.
        if (!val) return;
        mCarIndex = car;
        Setup();
    }

    protected virtual void Setup()
    {
        carStatsWidget?.Setup(mCarIndex);
        carAndDriverStats?.Setup(mCarIndex);
    }

    /// <summary>
    /// Shows nothing by itself: call it before the page is opened, so that OnEnter picks the
    /// matching toggle.
    /// </summary>
    public void SetCarIndex(int car_index) => mCarIndex = car_index;
    public int GetCarIndex() => mCarIndex;
}

/// <summary>Something that can show the figures of car 0 or 1.</summary>
public interface ICarStats
{
    void Setup(int carIndex);
}

/// <summary>A screen with a button that leads to its editor.</summary>
public abstract class UIScreenWithGameEditor : UIScreen
{
    public Button editButton;

    public override void OnStart()
    {
        base.OnStart();
        // Removed before it is added, so that a repeated OnStart doesn't make one click open the
        // editor twice.
        editButton.Clicked.Remove(MoveToEditor);
        editButton.Clicked.Add(MoveToEditor);
    }

    private void MoveToEditor() => OnEditButton();
    protected abstract void OnEditButton();
    public void ForceEditButtonActive(bool inEnable) => GameUtility.SetActive(editButton, inEnable);
}

/// <summary>Stands in for a place that the player cannot enter yet, with a way back.</summary>
public sealed class NotOpenYetScreen : UIScreen
{
    protected override void Layout(Ui ui)
    {
        // Replaces the raw name that UIScenes.BuildScreen puts in before it runs the layout. A
        // node called CarDetailsScreen gets the title "Car details".
        screenName = Words(Node.Name.Replace("Screen", ""));
        navBarSettings = new() { showContinueButton = false };
        ui.Column(column =>
        {
            column.Icon("lock", 44, Ink.Soft);
            column.Text(out _, Texts.NotOpenYetTitle, Cut.Title, align: Align.Centre);
            column.Text(out _, Texts.NotOpenYetInfo, Cut.Text, Ink.Soft, Align.Centre);
        }, 12).Middle(640, 130);
        // Other pages end here with the icon and the two texts; only the home page goes on to the
        // grid of buttons.
        if (Node.Name != nameof(UIScreenType.HomeScreen)) return;

        // Until home is open, from here one still gets to all that is.
        ui.Grid(ways =>
        {
            foreach (var screen in Enum.GetNames<UIScreenType>().Where(name => UIScenes.HasClass(Enum.Parse<UIScreenType>(name))))
                ways.Button(out _, Words(screen.Replace("Screen", ""))).With<UIOpenScreenButton>(open => open.goToScreen = screen);
        }, 200, 44, 6, 8).AlongFoot(200, 24, 24, 24);
    }

    /// <summary>
    /// Puts a space before a capital and lowers it, unless it comes first or follows another
    /// capital. "PartLevelUp" becomes "Part level up", while "HQProjects" stays as it is, because
    /// its P follows the capital Q.
    /// </summary>
    private static string Words(string name) => string.Concat(name.Select((c, i) =>
        i > 0 && char.IsUpper(c) && !char.IsUpper(name[i - 1]) ? " " + char.ToLowerInvariant(c) : c.ToString()));
}

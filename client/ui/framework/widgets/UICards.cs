/*
 * Counts down to the next tournament race and draws circuits, their traits and signed numbers. The
 * timer polls the race queue on each frame and touches its nodes only when the state or the whole
 * second differs from what it last showed. The other widgets wait until their owner hands them
 * data through SetCircuitIcon or Setup. UILeadership picks a slot by the sign and leaves text and
 * colour to that slot.
 */
using Career;

/// <summary>The countdown to the next race of a tournament, and the way in once it is open.</summary>
public class UITournamentTimer : UIElement
{
    /// <summary>
    /// Queue casts the manager's notifyState to this type, so the numeric values must agree with
    /// it. NotSet has to stay 0, because Queue returns default while there is no active game or no
    /// queue.
    /// </summary>
    public enum NotifyState { NotSet, Set, Notifying }

    public Node tournamentNotifyObject, tournamentNotifyNotReadyObject;
    public Node[] hideOnShowObjects = [];
    public Button tournamentNotifyReadyButton;
    public Label tournamentNotifyText;
    private int mLastTournamentSecond = -1;
    /// <summary>
    /// Minus one is no NotifyState, so the first frame counts as a change and sets the visibility
    /// even for NotSet.
    /// </summary>
    private NotifyState _shown = (NotifyState)(-1);

    /// <summary>Whether the team enters the next race by itself, and the time left.</summary>
    private static (NotifyState State, TimeSpan Left) Queue => !Game.IsActive() || Game.instance.raceQueueManager is not { } queue ? default
        : ((NotifyState)queue.notifyState, queue.GetMastersTournamentCountdownSeconds());

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Row(row =>
        {
            row.Icon("tournament", 18).Part<Icon>(out var sign);
            sign.Color = CurrencyColours.Of(CurrencyType.TournamentTokens);
            row.Row(wait => wait.Text(out tournamentNotifyText, "", Cut.LiveM)).As(out tournamentNotifyNotReadyObject);
            row.Button(out tournamentNotifyReadyButton, Texts.Tournament).Tall(40);
        }).Pad(12, 0, 12, 0).Tall(40).On(Surface.Well).Hidden().As(out tournamentNotifyObject);
        // The team can't start as it is: there the player reads why.
        tournamentNotifyReadyButton.Clicked.Wire(() => UIManager.instance.ChangeScreen(UIScreenType.MastersEventScreen));
    }

    protected override void OnFrame()
    {
        var (state, left) = Queue;
        if (state != _shown)
        {
            _shown = state;
            // Forgets the last second, so that a countdown which has just begun gets its text in
            // this same frame.
            mLastTournamentSecond = -1;
            tournamentNotifyObject.SetActive(state != NotifyState.NotSet);
            tournamentNotifyNotReadyObject.SetActive(state == NotifyState.Set);
            tournamentNotifyReadyButton.SetActive(state == NotifyState.Notifying);
            GameUtility.SetActive(hideOnShowObjects, state == NotifyState.NotSet);
        }
        // The time is cut to whole seconds, so the text is formatted once for each: 90.7 and 90.2
        // both give 90, and 89.9 brings the next update.
        if (state != NotifyState.Set || (int)left.TotalSeconds == mLastTournamentSecond) return;
        mLastTournamentSecond = (int)left.TotalSeconds;
        GameUtility.FormatTimeSpan(left, tournamentNotifyText);
    }
}

/// <summary>A circuit by its line.</summary>
public class UITrackLayout : UIElement
{
    public CircuitSign mImage;
    private CircuitEntry? mCircuit;

    protected override void Layout(Ui ui) => ui.Put("Outline", out mImage).Fill();

    public void SetCircuitIcon(CircuitEntry circuit)
    {
        mCircuit = circuit;
        UpdateIcon();
    }

    public void UpdateIcon()
    {
        // After CleanUp, which also runs on deactivation, there is no circuit, and the old outline
        // stays until SetCircuitIcon is called again.
        if (mCircuit != null) mImage.Outline = CircuitLooks.OutlineOf(mCircuit);
    }

    public void CleanUp() => mCircuit = null;
    protected override void OnDeactivate() => CleanUp();
}

/// <summary>The same where the circuit is the subject.</summary>
public class UICircuitImage : UITrackLayout;

public class UITrackTrait : UIElement
{
    public Label title, description;
    public Icon icon;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out icon, "info", 24);
        row.Column(words =>
        {
            words.Name(out title);
            words.Small(out description);
        }, 0).Grow();
    }, 16).Fill();

    public void Setup(string? nameKey, string? descriptionKey, string iconName)
    {
        if (nameKey == null) return;
        title.Say(nameKey);
        description.Say(descriptionKey ?? "");
        icon.Name = iconName;
    }
}

/// <summary>A signed value; zero shows nothing, or a dash.</summary>
public class UILeadership : UIElement
{
    public UILeadershipSlot positive, negative;
    public bool setZeroToDash;

    protected override void Layout(Ui ui)
    {
        ui.Add(out positive).Fill();
        ui.Add(out negative).Fill();
    }

    /// <summary>
    /// A value of 3 goes to the positive slot and -2 to the negative one. Zero also goes to the
    /// negative slot, which is then visible only with setZeroToDash.
    /// </summary>
    public void Setup(int value)
    {
        positive.SetActive(value > 0);
        negative.SetActive(value < 0 || (value == 0 && setZeroToDash));
        (value > 0 ? positive : negative).Setup(value);
    }
}

public class UILeadershipSlot : UIElement
{
    public Label text;
    public bool changeTextColor = true;

    protected override void Layout(Ui ui) => ui.Value(out text).Fill();

    public void Setup(int value)
    {
        text.Text = value > 0 ? $"+{value}" : $"{value}";
        if (changeTextColor) text.Color = value < 0 ? Theme.Bad : value > 0 ? Theme.Good : Theme.Bone;
    }
}

using System.Text.Json;
using System.Text.Json.Serialization;
using Career;

/// <summary>The conditions under which a step is skipped, because it is no longer useful.</summary>
public enum TutorialSkipCondition
{
    None,

    /// <summary>Skips the step if the player is already on the page of a later step.</summary>
    MomentGone,

    /// <summary>Skips the step if the team has joined a championship other than the tutorial's.</summary>
    Joined,

    /// <summary>
    /// Skips the step if the workshop is building a part, or has built one since the team was founded.
    /// </summary>
    PartOrdered,

    /// <summary>
    /// Skips the step if a part has been ordered, or if the player is already on the page of a later step.
    /// </summary>
    Built,

    /// <summary>
    /// For the step that teaches the player to level up a department. Skips it if a department has been levelled up,
    /// or if the player has gone on without that: he has ordered a part, or is already on the page of a later step.
    /// </summary>
    DepartmentLevelled,

    /// <summary>Skips the step if the team has signed a driver who wasn't with it from the start.</summary>
    Signed,

    /// <summary>
    /// For steps that teach the player to level up his first driver. Skips them if this isn't possible
    /// at the moment, because the driver is at his highest level or has too little experience.
    /// </summary>
    Levelled,

    /// <summary>Skips the step if the player is on the home page.</summary>
    AtHome,
}

/// <summary>
/// A row of <c>content/tutorial/Steps.json</c>: a step's configuration, and what its panel shows and does.
/// </summary>
public sealed class TutorialStepData : TutorialData
{
    public string Label = "", Screen = "";

    /// <summary>
    /// The heading and the text on the step's panel, by the names of their constants in
    /// <see cref="Texts"/>. Without a text, the step has no panel and only runs its actions.
    /// </summary>
    public string Header = "", Body = "";

    /// <summary>The name of the text on the button, if it isn't "Got it".</summary>
    public string Confirm = "";

    /// <summary>
    /// The control that the player has to press, and the one that is
    /// only highlighted; see <see cref="TutorialControlFinder"/>.
    /// </summary>
    public string Control = "", Highlight = "";

    /// <summary>A second control that the panel shouldn't cover, such as the choice that the button confirms.</summary>
    public string Beside = "";

    /// <summary>Whether pressing the control also does what it normally does, after the step's actions.</summary>
    public bool Presses = true;

    /// <summary>Whether the page stays usable under the panel.</summary>
    public bool Free;

    /// <summary>Whether the step has no panel, and only shows its heading for a moment.</summary>
    public bool Celebrates;

    /// <summary>The condition under which the step is skipped, even if it was never shown.</summary>
    public TutorialSkipCondition Until;

    /// <summary>
    /// The vertical position of the step's panel, from 0 (top of the
    /// page) to 1 (bottom). Only used if the step points at no control.
    /// </summary>
    public float Height = .72f;

    /// <summary>
    /// Whether the step's panel is on the right instead of in the middle. Only used if the step points at no control.
    /// </summary>
    public bool Aside;

    /// <summary>
    /// How many races the player has to complete before the step is shown; tutorial races don't count.
    /// </summary>
    public int AfterRaces;

    /// <summary>Whether the step also shows the principal of the rival team.</summary>
    public bool Rival;

    public bool SubjectDriver, HaveFinishedRace, WaitForDialogs;
    public OnCompleteAction[] Actions = [];
    public string ChangeTo = "";
    public string[] OptionTexts = [];

    /// <summary>
    /// For each answer that the player can choose, the tyres that the tutorial then recommends for the next race.
    /// </summary>
    public TyreSet.Compound[] OptionTyres = [];
    public int AnimationStage;
    public TutorialManager.TutorialSessionEventTriggered SessionEvent;
    public SandboxStateCompletionRequirement Sandbox;
    public UITutorialStep.CompletionMethod Completion;
    public float Delay;

    private static readonly JsonSerializerOptions JsonOptions = new(Json.Options)
        { Converters = { new JsonStringEnumConverter() } };

    private sealed class StepTable
    {
        public List<TutorialStepData> Data = [];
    }

    public static List<TutorialStepData> ReadAll(string contentFolder) =>
        JsonSerializer.Deserialize<StepTable>(File.ReadAllText(Path.Combine(contentFolder, "tutorial", "Steps.json")),
            JsonOptions)!.Data;
}

using System.Text.Json;
using System.Text.Json.Serialization;
using Career;

/// <summary>When a step that nobody has finished is over all the same.</summary>
public enum TutorialEnd
{
    None,

    /// <summary>The race has gone on: the player stands on a page of a later step.</summary>
    MomentGone,

    /// <summary>The team races in a championship of its own.</summary>
    Joined,

    /// <summary>The workshop builds a part, or has built one since the team was founded.</summary>
    PartOrdered,

    /// <summary>The same, or the moment for it is gone.</summary>
    Built,

    /// <summary>A department has been levelled up, or the moment for it is gone.</summary>
    DepartmentLevelled,

    /// <summary>Somebody drives for the team who didn't from the start.</summary>
    Signed,

    /// <summary>The first driver has no level to take.</summary>
    Levelled,

    /// <summary>The player has found his way home.</summary>
    AtHome,
}

/// <summary>
/// A row of <c>content/tutorial/Steps.json</c>: what the configuration tells of a step, and what its panel shows and does.
/// </summary>
public sealed class AuthoredTutorialStep : TutorialData
{
    public string Label = "", Screen = "";

    /// <summary>Names of texts. Without a body the step has no panel, and its actions run at once.</summary>
    public string Header = "", Body = "";

    /// <summary>What stands on the button, where "Got it" doesn't say what follows.</summary>
    public string Confirm = "";

    /// <summary>What the player presses to go on, and what is only pointed at; see <see cref="TutorialControls"/>.</summary>
    public string Control = "", Highlight = "";

    /// <summary>What the panel leaves free, as far as there is room: the choice that the button confirms.</summary>
    public string Beside = "";

    /// <summary>The control does its own work too, after the step's actions.</summary>
    public bool Presses = true;

    /// <summary>The page stays usable under the panel.</summary>
    public bool Free;

    /// <summary>Only its header is seen, for a moment.</summary>
    public bool Celebrates;

    /// <summary>What makes it pointless: then it is passed over, also unseen.</summary>
    public TutorialEnd Until;

    /// <summary>Where a panel stands that points at nothing: 0 at the top of the page, 1 at its foot.</summary>
    public float Height = .72f;

    /// <summary>It stands at the right instead of in the middle.</summary>
    public bool Aside;

    /// <summary>Waits for so many races of the career; the guided ones don't count.</summary>
    public int AfterRaces;

    /// <summary>Shows who leads the rival's team.</summary>
    public bool Rival;

    public bool SubjectDriver, HaveFinishedRace, WaitForDialogs;
    public OnCompleteAction[] Actions = [];
    public string ChangeTo = "";
    public string[] OptionTexts = [];

    /// <summary>The tyres that each answer means for the race that follows.</summary>
    public TyreSet.Compound[] OptionTyres = [];
    public int AnimationStage;
    public TutorialManager.TutorialSessionEventTriggered SessionEvent;
    public SandboxStateCompletionRequirement Sandbox;
    public UITutorialStep.CompletionMethod Completion;
    public float Delay;

    private static readonly JsonSerializerOptions Readable = new(Json.Options) { Converters = { new JsonStringEnumConverter() } };

    private sealed class Table { public List<AuthoredTutorialStep> Data = []; }

    public static List<AuthoredTutorialStep> ReadAll(string contentFolder) =>
        JsonSerializer.Deserialize<Table>(File.ReadAllText(Path.Combine(contentFolder, "tutorial", "Steps.json")), Readable)!.Data;
}

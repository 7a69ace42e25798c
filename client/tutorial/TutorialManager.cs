using Career;

/// <summary>Leads new players by the hand. It counts as finished until it stands.</summary>
[NotYet("The tutorial")]
public sealed class TutorialManager
{
    public const int TUTORIAL_INTRO = 0, RACE_1 = 1, RACE_2 = 2, SANDBOX_STATE = 3, SANDBOX_STATE_END = 4;

    public bool tutorialsActive => false;
    public int sessionTutorialId => int.MaxValue;
    public TutorialScreenHolder? screenHolder => null;
    public bool hasBuiltHQ => true;
    public bool isInSandbox => false;
    public bool isInFirstCoreLoop => false;
    public bool isRingFenceMode => false;

    public void OnPreBoot() { }
    public bool TryResumeTutorial() => false;
    public void PostTutorialRaceChampiosnhipSetup() { }
    public void UploadTooltipData() { }
    public void Destroy() { }

    /// <summary>Builds the scripted first race before its screens load.</summary>
    public static void PreLoadSession() { }
}

[NotYet("The tutorial")]
public sealed class TutorialScreenHolder
{
    public void ResetTutorialIsOn() { }
}

using Career;

/// <summary>Questions that come up between races. The backend raises none until they can be asked.</summary>
[NotYet("Dilemmas")]
public sealed class DilemmaManager
{
    public int racesUntilDilemma { get; private set; }

    public void OnTitleDataLoaded() { }
    public bool ShouldShowDilemma() => false;
    public void ShowDilemma(Action? onComplete = null) => onComplete?.Invoke();
    public bool ShowInterview(DilemmaToRun interview, Action onDone) => false;
    public void SetRacesUntilDilemma(int races) => racesUntilDilemma = races;
}

[NotYet("What people write about the team")]
public sealed class TweetManager
{
    public void Destroy() { }
}

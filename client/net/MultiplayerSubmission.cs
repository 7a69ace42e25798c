/// <summary>
/// Submits the player's team to the backend before a race,
/// because the race is run with the team that the backend knows.
/// </summary>
public sealed class MultiplayerSubmission
{
    public enum State { None, PlayerLiveryQuery, DeckSubmission }

    private State mState;
    private Action? mAction;

    public bool isRunning => mState != State.None;

    public bool Run(State inState, Action? inOnSubmissionComplete)
    {
        if (mState != State.None) return false;
        mAction = inOnSubmissionComplete;
        SetState(inState);
        return true;
    }

    /// <summary>Stops waiting for the submission of the team. The callback isn't called.</summary>
    public void Stop()
    {
        mState = State.None;
        mAction = null;
    }

    private void SetState(State inState)
    {
        mState = inState;
        if (inState == State.DeckSubmission) Game.instance.player.team.SubmitTeamToPlayfab(true);
    }

    public void OnUpdate()
    {
        if (mState == State.None || !Game.IsActive()) return;
        // Wait until the team has been submitted. A player who returns to a match doesn't
        // submit his team, because the match keeps the team with which he started.
        if (mState == State.DeckSubmission && Game.instance.player.team.isBeingSentToBackend) return;
        var onDone = mAction;
        mState = State.None;
        mAction = null;
        onDone?.Invoke();
    }
}

/// <summary>Makes sure that the team a player races with is the one the backend knows.</summary>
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

    /// <summary>Whoever waited for the team has given up.</summary>
    public void Stop() => (mState, mAction) = (State.None, null);

    private void SetState(State inState)
    {
        mState = inState;
        if (inState == State.DeckSubmission) Game.instance.player.team.SubmitTeamToPlayfab(true);
    }

    public void OnUpdate()
    {
        if (mState == State.None || !Game.IsActive()) return;
        // The livery came with the login, and the match keeps the team it started with.
        if (mState == State.DeckSubmission && Game.instance.player.team.isSubmitting) return;
        var done = mAction;
        (mState, mAction) = (State.None, null);
        done?.Invoke();
    }
}

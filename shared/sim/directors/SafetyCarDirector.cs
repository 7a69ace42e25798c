/*
 * Runs a state machine that decides when debris appears and which flag the session shows for it.
 * OnSessionStarting must come first: it fetches the session and the design data, and draws how
 * many times debris may appear. SimulationUpdate then counts down the current state's time and
 * picks the next state, while SetState does the work of entering one, such as drawing its duration
 * and requesting a flag. Each round leads from waiting through debris to a virtual safety car or
 * none, and back to waiting.
 */
namespace VLTShared;

/// <summary>
/// Puts debris on the track on random laps, and starts the virtual safety car for it at most once per race.
/// </summary>
public class SafetyCarDirector
{
    public enum State
    {
        InActive = 0, WaitingOnCorrectLapToTrigger = 1, WaitingOnTriggeredDelay = 2, DebrisOnTrack = 3,
        NoSafetyCarRequired = 4, VirtualSafetyCar_Active = 5, VirtualSafetyCar_Ending = 6,
    }

    private State mState = State.InActive;
    private float mStateCountdown;
    private float mStateDuration;
    private int mLapToTrigger;
    /// <summary>
    /// How many times debris may appear: 0, 1 or 2. mCurrentTriggerCount goes up towards it as soon
    /// as a chosen lap is reached.
    /// </summary>
    private int mTargetTriggerCount;
    private int mCurrentTriggerCount;
    /// <summary>
    /// Keeps the safety car from starting again. It is also set in advance if the only debris is
    /// meant to pass without one.
    /// </summary>
    private bool mHasTriggeredSafetyCar;

    private SessionManager mSession = null!;
    private VSCDesignData mBalancingValues = null!;

    public State state => mState;

    /// <summary>How much of the current state's duration has passed, 0 to 1. Only for display.</summary>
    public float stateDuration01 => mStateDuration > 0 ? 1 - SimMathf.Clamp01(mStateCountdown / mStateDuration) : 0;

    public void OnSessionStarting()
    {
        mSession = RaceManager.instance.sessionManager;
        mBalancingValues = DesignData.instance.vscDesignData;

        // In a race with friends, the room's settings decide about
        // the safety car, even in a series whose races have none.
        var game = RaceManager.instance.gameData;
        var rules = mSession.raceRules;
        if (game.IsPlayWithFriendsRace()
            ? game.IsPWFVirtualSafteyCarDisabled()
            : !rules.IsRuleActive(RaceRules.RuleType.SafetyCar_Virtual) &&
            !rules.IsRuleActive(RaceRules.RuleType.SafetyCar_RealAndVirtual))
            return;

        // One draw is compared with both chances, so oneVSCTriggerChance includes the chance of
        // two. With 0.1 and 0.4, a draw of 0.25 gives one appearance, whose real chance is thus
        // 0.3.
        var randomNumber = SimRandomUtility.GetRandom01();
        if (randomNumber < mBalancingValues.twoVSCTriggerChance)
            mTargetTriggerCount = 2;
        else if (randomNumber < mBalancingValues.oneVSCTriggerChance)
            mTargetTriggerCount = 1;
        else if (SimRandomUtility.GetRandom01() < mBalancingValues.noActionRequiredChance)
        {
            // Put debris on the track once, but don't start the safety car for it: it is cleared under a yellow flag.
            mTargetTriggerCount = 1;
            mHasTriggeredSafetyCar = true;
        }
        else
            mTargetTriggerCount = 0;

        // Entered even with a target of 0; the count check in SimulationUpdate then keeps the
        // director waiting.
        SetState(State.WaitingOnCorrectLapToTrigger);
    }

    public void SimulationUpdate()
    {
        if (mState == State.InActive) return;
        mStateCountdown = Math.Max(0, mStateCountdown - GameTimer.baseSimulationDeltaTime);
        if (!SimMathf.ApproximatelyZero(mStateCountdown)) return;

        switch (mState)
        {
            case State.WaitingOnCorrectLapToTrigger:
                if (mCurrentTriggerCount >= mTargetTriggerCount || mSession.lap != mLapToTrigger) break;
                mCurrentTriggerCount++;
                SetState(State.WaitingOnTriggeredDelay);
                break;
            case State.WaitingOnTriggeredDelay:
                SetState(State.DebrisOnTrack);
                break;
            case State.DebrisOnTrack:
                // The coin is flipped only if the first two conditions are false and the target is
                // 2, so another order would change how many random numbers are drawn. With a
                // target of 2, both appearances can pass without a safety car.
                var shouldSkipSafetyCar = mHasTriggeredSafetyCar || mSession.IsSessionEnding() ||
                    (mTargetTriggerCount == 2 && !SimRandomUtility.GetCoinFlip());
                SetState(shouldSkipSafetyCar ? State.NoSafetyCarRequired : State.VirtualSafetyCar_Active);
                break;
            case State.NoSafetyCarRequired:
                SetState(State.WaitingOnCorrectLapToTrigger);
                break;
            case State.VirtualSafetyCar_Active:
                SetState(State.VirtualSafetyCar_Ending);
                break;
            case State.VirtualSafetyCar_Ending:
                // SetState requests no flag for the waiting state, so green is requested here.
                // NoSafetyCarRequired has already done so on entry.
                mSession.SetDesiredFlag(SessionManager.Flag.Green);
                SetState(State.WaitingOnCorrectLapToTrigger);
                break;
        }
    }

    public void SetState(State inState)
    {
        mState = inState;
        mStateCountdown = 0;
        switch (inState)
        {
            case State.WaitingOnCorrectLapToTrigger:
                CalculateNextLapToTriggerOn();
                break;
            case State.WaitingOnTriggeredDelay:
                mStateCountdown = SimRandomUtility.GetRandom(0f, 60f);
                break;
            case State.DebrisOnTrack:
                mStateCountdown = SimRandomUtility.GetRandom(
                    mBalancingValues.minDebrisOnTrackDuration, mBalancingValues.maxDebrisOnTrackDuration);
                mSession.yellowFlagSector = SimRandomUtility.GetRandomInc(1, 3);
                mSession.SetDesiredFlag(SessionManager.Flag.Yellow);
                break;
            case State.NoSafetyCarRequired:
                mStateCountdown = mBalancingValues.noActionRequiredDuration;
                mSession.SetDesiredFlag(SessionManager.Flag.Green);
                break;
            case State.VirtualSafetyCar_Active:
                mHasTriggeredSafetyCar = true;
                mStateCountdown = SimRandomUtility.GetRandom(mBalancingValues.minVSCActiveDuration,
                    mBalancingValues.maxVSCActiveDuration);
                mSession.SetDesiredFlag(SessionManager.Flag.VirtualSafetyCar);
                break;
            case State.VirtualSafetyCar_Ending:
                mSession.SetDesiredFlag(SessionManager.Flag.SafetyCarEnding);
                mStateCountdown = mBalancingValues.vscEndingDuration;
                break;
        }
        mStateDuration = mStateCountdown;
    }

    public void CalculateNextLapToTriggerOn()
    {
        // The earliest choice is the next lap, and never lap 1. The upper limit itself isn't
        // drawn: with 40 laps and a trigger point of 0.75, a call on lap 10 chooses from 11 to 29.
        // Late in the race, last falls below first, and the range shrinks to first instead of
        // being reversed.
        var first = Math.Max(2, mSession.lap + 1);
        var last = SimMathf.FloorToInt(mBalancingValues.maxRaceDistanceTriggerPoint * mSession.lapCount);
        mLapToTrigger = SimRandomUtility.GetRandom(first, Math.Max(first, last));
    }
}

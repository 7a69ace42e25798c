namespace VLTShared;

/// <summary>Calculates how much a car has to steer from its distance to the target line, as a PID controller.</summary>
public class PIDController
{
    private const float kProportionalGain = 20f;
    private const float kIntegralGain = 20f;

    // If this gain were higher, cars would change their direction in every step, dodge each other and leave the track.
    private const float kDerivativeGain = 2f;

    private const float kMaxIntegralTerm = 90f;

    internal float mPreviousError;
    internal float mIntegralTerm;

    public float ProcessController(float error)
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        mIntegralTerm = SimMathf.Clamp(mIntegralTerm + kIntegralGain * error * step, -kMaxIntegralTerm,
            kMaxIntegralTerm);
        var output = kProportionalGain * error + mIntegralTerm + kDerivativeGain * (error - mPreviousError) / step;
        mPreviousError = error;
        return output;
    }

    public void Reset()
    {
        mPreviousError = 0f;
        mIntegralTerm = 0f;
    }
}

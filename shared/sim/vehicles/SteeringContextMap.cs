namespace VLTShared;

/// <summary>
/// Five slots across the road, each with a value: how much a car wants to be there, or how dangerous it is.
/// </summary>
public class SteeringContextMap
{
    public const int slotCount = 5;
    public const int slotHeight = 4;
    public static readonly float[] slotPositionPathSpace = [-0.9f, -0.5f, 0f, 0.5f, 0.9f];
    public static readonly float[] smoothingKernal = [0.0544887f, 0.2442013f, 0.4026199f, 0.2442013f, 0.0544887f];

    private const float kLateralSlotSpacing = 2f / (slotCount - 1);

    /// <summary>The positions of the slots, from 0 at the left edge of the road to 1 at the right edge.</summary>
    private static readonly float[] kNormalizedPositionsAcrossRoad =
        Array.ConvertAll(slotPositionPathSpace, position => (position + 1f) / 2f);

    private static readonly float[] kRacingLineSteeringWeights = CreateRacingLineSteeringWeights();

    private readonly float[] mSlot = new float[slotCount];
    private readonly float[] mSmoothingCache = new float[slotCount];

    /// <summary>Whether nothing has been written since the last <see cref="Clear"/>.</summary>
    internal bool isEmpty { get; private set; } = true;

    /// <summary>
    /// Whether the car only wants to be on the racing line. The values of the slots
    /// are then only filled in when something reads them, which is rare.
    /// </summary>
    internal bool shouldFollowOnlyRacingLine { get; private set; }

    internal float[] slots
    {
        get
        {
            if (shouldFollowOnlyRacingLine) kRacingLineSteeringWeights.CopyTo(mSlot, 0);
            shouldFollowOnlyRacingLine = false;
            return mSlot;
        }
    }

    public void Clear()
    {
        if (!isEmpty && !shouldFollowOnlyRacingLine) mSlot.AsSpan().Clear();
        isEmpty = true;
        shouldFollowOnlyRacingLine = false;
    }

    /// <summary>Replaces all values, so that the car only wants to be on the racing line.</summary>
    internal void SetToFollowOnlyRacingLine()
    {
        Clear();
        isEmpty = false;
        shouldFollowOnlyRacingLine = true;
    }

    private static float[] CreateRacingLineSteeringWeights()
    {
        var map = new SteeringContextMap();
        map.WritePathWideSlots(0f, SteeringConstants.racingLineSlotValue);
        return map.slots;
    }

    public float GetSlotValue(int slot) => (uint)slot < slotCount ? slots[slot] : 0f;

    public float GetSlotValueUnsafe(int slot) => slots[slot];

    public void SetSlotValue(int slot, float value)
    {
        isEmpty = false;
        slots[slot] = value;
    }

    public static float GetSlotPositionPathSpace(int slot) => slotPositionPathSpace[slot];

    public static int GetSlotIDFromPathSpacePosition(float position) =>
        Math.Clamp(SimMathf.RoundToInt((position + 1f) * 0.5f * (slotCount - 1)), 0, slotCount - 1);

    /// <summary>
    /// Overwrites all slots with values that are highest at a position and fall off linearly to both sides.
    /// </summary>
    public void WritePathWideSlots(float position, float peak)
    {
        isEmpty = shouldFollowOnlyRacingLine = false;
        var normalizedPosition = (position + 1f) / 2f;
        var slots = mSlot;
        var slotPositions = kNormalizedPositionsAcrossRoad;
        for (var i = 0; i < slots.Length && i < slotPositions.Length; i++)
        {
            var slot = slotPositions[i];
            if (normalizedPosition > slot)
            {
                slots[i] = SimMathf.Clamp01(slot / normalizedPosition) * peak;
            }
            else
            {
                var fraction = normalizedPosition >= 1f
                    ? 0f
                    : SimMathf.Clamp01((slot - normalizedPosition) / (1f - normalizedPosition));
                slots[i] = (1f - fraction) * peak;
            }
        }
    }

    /// <summary>Raises the values of the slots around a position.</summary>
    public void WriteToSlots(float position, float value, float radius, float falloff)
    {
        var normalizedPosition = (position + 1f) / 2f;
        for (var i = 0; i < slotCount; i++)
        {
            var distance = Math.Abs(kNormalizedPositionsAcrossRoad[i] - normalizedPosition);
            if (distance <= radius)
                WriteToSlot(i, value);
            else if (distance <= radius + falloff) WriteToSlot(i, value * (1f - (distance - radius) / falloff));
        }
    }

    public void WriteToSlot(int slot, float value)
    {
        if (value > slots[slot]) SetSlotValue(slot, value);
    }

    public void CopySlotValues(SteeringContextMap other)
    {
        isEmpty = shouldFollowOnlyRacingLine = false;
        other.slots.CopyTo(mSlot, 0);
    }

    public void BlendSlotValues(SteeringContextMap other, float t)
    {
        isEmpty = false;
        for (var i = 0; i < slotCount; i++)
        {
            var value = SimMathf.Lerp(other.slots[i], slots[i], t);
            mSlot[i] = value < 0.001f ? 0f : value;
        }
    }

    public void SmoothSlotValues()
    {
        isEmpty = false;
        for (var i = 0; i < slotCount; i++)
        {
            var sum = 0f;
            for (var k = 0; k < smoothingKernal.Length; k++)
                sum += smoothingKernal[k] * slots[Math.Clamp(i + k - 2, 0, slotCount - 1)];
            mSmoothingCache[i] = sum;
        }
        mSmoothingCache.CopyTo(mSlot, 0);
    }

    /// <summary>
    /// How far beside the racing line a car should drive if it has chosen this slot, in path
    /// widths; negative to the left. This is the position of the slot, shifted towards the
    /// neighbouring slot with the higher value. For the outermost slots, it is always -1 or 1.
    /// </summary>
    public float GetWeightedAveragePathSpaceForSlot(int slot)
    {
        if (slot <= 0) return -1f;
        if (slot >= slotCount - 1) return 1f;

        float left = slots[slot - 1], own = slots[slot], right = slots[slot + 1];
        var meanValue = (left + own + right) / 3f;
        if (meanValue < 0.01f) return own; // hardly any interest in these slots: stay close to the racing line
        return slotPositionPathSpace[slot]
            + Math.Clamp((right - left) * 0.5f / meanValue, -kLateralSlotSpacing, kLateralSlotSpacing);
    }

    /// <summary>
    /// Estimates at which position near a slot the values have their peak. Draws a line
    /// through the values on each side of the slot, and returns the position at which both lines meet.
    /// </summary>
    public float GetSmoothedPathSpaceForSlot(int slot)
    {
        var left = new SimVector2(slotPositionPathSpace[Math.Max(slot - 1, 0)], GetSlotValue(slot - 1));
        var right = new SimVector2(slotPositionPathSpace[Math.Min(slot + 1, slotCount - 1)], GetSlotValue(slot + 1));
        var leftValueSlope = GetMeanSlotValueChange(slot - 1, slot) / kLateralSlotSpacing;
        var rightValueSlope = GetMeanSlotValueChange(slot + 1, slot + 2) / kLateralSlotSpacing;
        if (SimMathf.ApproximatelyZero(leftValueSlope - rightValueSlope)) return slotPositionPathSpace[slot];

        var lineIntersectionX = (right.y - left.y + leftValueSlope * left.x - rightValueSlope * right.x)
            / (leftValueSlope - rightValueSlope);
        return Math.Clamp(lineIntersectionX, -1f, 1f);
    }

    private float GetMeanSlotValueChange(int from, int to)
    {
        var sum = 0f;
        var count = 0;
        for (var i = from - 1; i <= to && count < 3; i++)
        {
            if (i < 0 || i + 1 >= slotCount) continue;
            sum += slots[i + 1] - slots[i];
            count++;
        }
        return count == 0 ? 0f : sum / count;
    }
}

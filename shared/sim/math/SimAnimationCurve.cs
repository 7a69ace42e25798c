namespace VLTShared;

public enum WeightedMode
{
    None = 0,
    In = 1,
    Out = 2,
    Both = 3,
}

public enum WrapMode
{
    Default = 0,
    Once = 1,
    Clamp = 1,
    Loop = 2,
    PingPong = 4,
    ClampForever = 8,
}

/// <summary>A key of a curve: time, value, and the slope before and after it.</summary>
public struct SimKeyframe
{
    public float m_Time, m_Value, m_InTangent, m_OutTangent;
    public int m_TangentMode;
    public WeightedMode m_WeightedMode;
    public float m_InWeight, m_OutWeight;

    public SimKeyframe(float time, float value) : this(time, value, 0, 0)
    {
    }

    public SimKeyframe(float time, float value, float inTangent, float outTangent) =>
        (m_Time, m_Value, m_InTangent, m_OutTangent) = (time, value, inTangent, outTangent);

    public SimKeyframe(float time, float value, float inTangent, float outTangent, float inWeight, float outWeight)
        : this(time, value, inTangent, outTangent) =>
        (m_InWeight, m_OutWeight, m_WeightedMode) = (inWeight, outWeight, WeightedMode.Both);

    public float time { readonly get => m_Time; set => m_Time = value; }
    public float value { readonly get => m_Value; set => m_Value = value; }
    public float inTangent { readonly get => m_InTangent; set => m_InTangent = value; }
    public float outTangent { readonly get => m_OutTangent; set => m_OutTangent = value; }
    public float inWeight { readonly get => m_InWeight; set => m_InWeight = value; }
    public float outWeight { readonly get => m_OutWeight; set => m_OutWeight = value; }
    public WeightedMode weightedMode { readonly get => m_WeightedMode; set => m_WeightedMode = value; }
    public int tangentMode { readonly get => m_TangentMode; set => m_TangentMode = value; }
    public int tangentModeInternal { readonly get => m_TangentMode; set => m_TangentMode = value; }
}

/// <summary>
/// A curve of a value over time. It is smooth between its keys, and constant before the first and after the last.
/// </summary>
public class SimAnimationCurve(params SimKeyframe[] keys)
{
    /// <summary>The keys, sorted by time.</summary>
    private SimKeyframe[] mFrames = keys;

    public SimAnimationCurve() : this([])
    {
    }

    public SimKeyframe[] keys
    {
        get => mFrames;
        set => mFrames = value;
    }

    public int length => mFrames.Length;

    public SimKeyframe this[int index] => mFrames[index];

    public WrapMode preWrapMode { get; set; }

    public WrapMode postWrapMode { get; set; }

    public static SimAnimationCurve Constant(float timeStart, float timeEnd, float value) =>
        Linear(timeStart, value, timeEnd, value);

    public static SimAnimationCurve Linear(float timeStart, float valueStart, float timeEnd, float valueEnd)
    {
        var slope = (valueEnd - valueStart) / (timeEnd - timeStart);
        return new(new SimKeyframe(timeStart, valueStart, 0, slope), new SimKeyframe(timeEnd, valueEnd, slope, 0));
    }

    public static SimAnimationCurve EaseInOut(float timeStart, float valueStart, float timeEnd, float valueEnd) =>
        new(new SimKeyframe(timeStart, valueStart), new SimKeyframe(timeEnd, valueEnd));

    /// <returns>The index of the new key; -1 if there already is one at that time.</returns>
    public int AddKey(SimKeyframe key)
    {
        var index = Array.FindIndex(mFrames, existingKey => existingKey.m_Time >= key.m_Time);
        if (index < 0)
            index = mFrames.Length;
        else if (mFrames[index].m_Time == key.m_Time) return -1;
        mFrames = [.. mFrames[..index], key, .. mFrames[index..]];
        return index;
    }

    public int AddKey(float time, float value) => AddKey(new SimKeyframe(time, value));

    public void RemoveKey(int index) => mFrames = [.. mFrames[..index], .. mFrames[(index + 1)..]];

    /// <summary>Replaces a key with another one, which may have a different time.</summary>
    /// <returns>The index of the new key; -1 if there already is one at that time.</returns>
    public int MoveKey(int index, SimKeyframe key)
    {
        RemoveKey(index);
        return AddKey(key);
    }

    /// <summary>Sets a key's slope to that of the lines to its neighbours.</summary>
    /// <param name="weight">
    /// Which neighbour counts more: from -1 for only the previous key to 1 for only the next one.
    /// </param>
    public void SmoothTangents(int index, float weight)
    {
        ref var key = ref mFrames[index];
        var slopeBefore = index > 0 ? GetSlope(index - 1) : GetSlope(index);
        var slopeAfter = index < mFrames.Length - 1 ? GetSlope(index) : slopeBefore;
        key.m_InTangent = key.m_OutTangent = SimMathf.Lerp(slopeBefore, slopeAfter, (weight + 1) / 2);

        float GetSlope(int from) => from + 1 >= mFrames.Length
            ? 0
            : (mFrames[from + 1].m_Value - mFrames[from].m_Value) / (mFrames[from + 1].m_Time - mFrames[from].m_Time);
    }

    public float Evaluate(float time)
    {
        if (mFrames.Length == 0) mFrames = [new SimKeyframe(0, 0), new SimKeyframe(1, 1)];

        var last = mFrames.Length - 1;
        var keyIndexBeforeTime = time <= mFrames[0].m_Time ? 0 : last;
        while (keyIndexBeforeTime > 0 && mFrames[keyIndexBeforeTime].m_Time > time) keyIndexBeforeTime--;
        var keyIndexAfterTime = time >= mFrames[last].m_Time ? last : 0;
        while (keyIndexAfterTime < last && mFrames[keyIndexAfterTime].m_Time < time) keyIndexAfterTime++;

        ref readonly var from = ref mFrames[keyIndexBeforeTime];
        ref readonly var to = ref mFrames[keyIndexAfterTime];
        var t = SimMathf.InverseLerp(from.m_Time, to.m_Time, time);
        var duration = to.m_Time - from.m_Time;
        var t2 = t * t;
        var t3 = t2 * t;
        return from.m_Value * (2 * t3 - 3 * t2 + 1)
            + from.m_OutTangent * duration * (t3 - 2 * t2 + t)
            + to.m_InTangent * duration * (t3 - t2)
            + to.m_Value * (3 * t2 - 2 * t3);
    }

    internal void SetKeys(SimKeyframe[] keys) => mFrames = keys;

    internal SimKeyframe[] GetKeys() => mFrames;

    internal SimKeyframe GetKey(int index) => mFrames[index];
}

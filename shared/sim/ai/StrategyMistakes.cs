/*
 * Keeps the list of mistakes that a car is due to make. OnStart fills it, ActivateMistake starts
 * one, and OnNewLap counts the active ones down and removes them when their laps run out. Entries
 * that are never activated stay in the list.
 */
using System.Runtime.InteropServices;

namespace VLTShared;

/// <summary>
/// The strategy mistakes of a computer team's car, chosen at random
/// before the start. They are only reported, and don't affect the race.
/// </summary>
public class StrategyMistakes
{
    public enum MistakeType { RandomCompound, DelayPittingForRightTread, IgnorePitStop, WrongWeatherTread, Count }

    public struct MistakeData
    {
        public MistakeType mistake;
        /// <summary>
        /// Laps left once active. An entry that starts at 0 ends at the first new lap after its
        /// activation.
        /// </summary>
        public int lapDuration;
        public bool isActive;
    }

    internal readonly List<MistakeData> mMistakes = [];

    public List<MistakeData> GetMistakes() => mMistakes;

    public void OnStart(Team.StrategyType strategyType)
    {
        var count = strategyType switch
        {
            Team.StrategyType.LotsOfMistakes => SimRandomUtility.GetRandomInc(2, 5),
            Team.StrategyType.SomeMistakes => SimRandomUtility.GetRandomInc(1, 3),
            _ => 0,
        };
        for (var i = 0; i < count; i++) AddRandomMistake();
    }

    public void AddRandomMistake()
    {
        // The cast cuts off the fraction: 0.5 gives 1.5, and so DelayPittingForRightTread.
        var type = (MistakeType)(int)(3f * SimRandomUtility.GetRandom01());
        var hasDuration = type is MistakeType.DelayPittingForRightTread or MistakeType.IgnorePitStop;
        mMistakes.Add(new MistakeData
            { mistake = type, lapDuration = hasDuration ? SimRandomUtility.GetRandomInc(1, 3) : 0 });
    }

    public void OnNewLap()
    {
        for (var i = 0; i < mMistakes.Count;)
        {
            // A reference into the list's own storage, as the countdown would otherwise change a
            // copy. It mustn't be used after the list changes.
            ref var entry = ref CollectionsMarshal.AsSpan(mMistakes)[i];
            if (entry.isActive && --entry.lapDuration <= 0)
                ExecuteMistake(entry.mistake); // this removes the entry, and the next one moves to its index
            else
                i++;
        }
    }

    public void ExecuteMistake(MistakeType type)
    {
        var index = mMistakes.FindIndex(m => m.isActive && m.mistake == type);
        if (index >= 0) mMistakes.RemoveAt(index);
    }

    public bool HasMistake(MistakeType type) => mMistakes.Exists(m => m.mistake == type);

    public void ActivateMistake(MistakeType type)
    {
        // Picks the first entry of the type, so a duplicate has to wait until that one is removed.
        var index = mMistakes.FindIndex(m => m.mistake == type);
        if (index >= 0) CollectionsMarshal.AsSpan(mMistakes)[index].isActive = true;
    }
}

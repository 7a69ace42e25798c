using VLTShared;

namespace Career;

/// <summary>
/// Calculates an event's state from the time. An event without a start date keeps the state that it was published with.
/// </summary>
public static class EventSchedule
{
    /// <summary>
    /// The first series in which players can enter races outside
    /// the championship, such as events and races with friends.
    /// </summary>
    public const int FirstSeriesWithEvents = 1;

    private const int DaysPerWeek = 7;

    /// <param name="raceCount">The number of races in the event's daily rotation.</param>
    public static EventData At(EventData publishedEvent, int raceCount, DateTime now)
    {
        var entry = publishedEvent.data;
        if (!entry.enabled || entry.startDateUTCMS < 0 || entry.durationDays < 1) return publishedEvent;
        var today = DayAndWeekCalculator.DayIndex(now);
        var first = DayAndWeekCalculator.DayIndex(entry.StartTime);
        var next = first;
        if (entry.repeatable && today >= first)
        {
            // Day 0 was a Monday, so the day index gives the day of the week.
            var latestStartDay = today - (today - GetDaysSinceMonday(entry.repeatDayOfWeek)) % DaysPerWeek;
            first = Math.Max(first, latestStartDay);
            next = latestStartDay + DaysPerWeek;
        }
        if (today > first + entry.durationDays && next > today) first = next;
        var currentEvent = Json.Read<EventData>(Json.Write(publishedEvent));
        currentEvent.data.StartTime = DayAndWeekCalculator.GetDayStart(first);
        currentEvent.daysUntilStart = Math.Max(0, first - today);
        currentEvent.daysUntilEnd = Math.Max(0, first + entry.durationDays - today);
        currentEvent.raceIndex = Math.Max(0, today - first) % Math.Max(1, raceCount);
        if (today < first)
            currentEvent.state = entry.announce ? EventData.State.Announcement : EventData.State.None;
        else if (today < first + entry.durationDays)
            currentEvent.state = EventData.State.Running;
        else
            currentEvent.state = EventData.State.Finished;
        return currentEvent;
    }

    /// <summary>
    /// The scheduled event of the week. Repeating events take turns,
    /// one each week, and each begins on its own day of the week.
    /// </summary>
    public static EventData GetEventOfWeek(EventDataEntry[] events, DateTime now)
    {
        EventDataEntry[] repeatingEvents =
        [
            .. events.Where(entry => entry is { enabled: true, repeatable: true }).OrderBy(entry => entry.repeatOrder)
        ];
        if (repeatingEvents.Length == 0) return new();
        var week = DayAndWeekCalculator.WeekIndex(now);
        var eventData = Json.Read<EventDataEntry>(Json.Write(repeatingEvents[week % repeatingEvents.Length]));
        // Mark the copied event as not repeating, otherwise the same event would be held again next week.
        eventData.repeatable = false;
        eventData.StartTime = DayAndWeekCalculator.GetWeekStart(week)
            .AddDays(GetDaysSinceMonday(eventData.repeatDayOfWeek));
        return new() { data = eventData };
    }

    /// <summary>
    /// Whether an event can be held this week: always if it repeats or has no end
    /// date, otherwise only from the week of its start to the week of its end.
    /// </summary>
    public static bool CanBeHeldThisWeek(EventDataEntry entry, DateTime now) => entry.repeatable
        || entry.EndTime is not { } end
        || (DayAndWeekCalculator.WeekIndex(now) is var week && week >= DayAndWeekCalculator.WeekIndex(entry.StartTime)
            && week <= DayAndWeekCalculator.WeekIndex(end.AddMilliseconds(-1)));

    private static int GetDaysSinceMonday(DayOfWeek day) => ((int)day + 6) % DaysPerWeek;

    /// <summary>
    /// Whether a player who enters the event now still gets a race today. Races start at the next time slot.
    /// If that is after the daily tick, the event has already changed to another race or is over.
    /// </summary>
    /// <param name="entryDeadlineSecondsBeforeRace">
    /// How many seconds before the start of a race players can no longer enter it.
    /// </param>
    /// <param name="maxRaceSeconds">The longest possible duration of a race. A race has
    /// to end before the daily tick, because prizes are paid after the tick.</param>
    public static bool HasRaceLeft(EventData eventData, int secondsBetweenRaceStarts,
        int entryDeadlineSecondsBeforeRace, int maxRaceSeconds, DateTime now) =>
        eventData.state == EventData.State.Running
        && DayAndWeekCalculator.GetNextTimeSlot(now.AddSeconds(entryDeadlineSecondsBeforeRace),
            Math.Max(1, secondsBetweenRaceStarts)).Start
        <= DayAndWeekCalculator.GetNextDailyTickTime(now).AddSeconds(-maxRaceSeconds);

    /// <summary>Whether the event is still running tomorrow.</summary>
    public static bool IsRunningTomorrow(EventData eventData, DateTime now) =>
        eventData.state == EventData.State.Running
        && (eventData.data.EndTime is not { } end || end > DayAndWeekCalculator.GetNextDailyTickTime(now));

    /// <summary>Higher than any day index, so that one number can hold both the event's ID and its first day.</summary>
    private const int DayIndexLimit = 100_000;

    /// <summary>
    /// A unique number for each time that an event is held. A published event gets another number
    /// than the scheduled one that it replaces, so that it doesn't inherit that event's points.
    /// </summary>
    public static int GetOccurrenceNumber(EventData eventData)
    {
        var data = eventData.data;
        if (data.startDateUTCMS < 0) return data.id;
        var startDay = DayAndWeekCalculator.DayIndex(data.StartTime);
        return eventData.isInstead ? startDay + DayIndexLimit * data.id : startDay;
    }

    public static int DecodeStartDayIndex(int eventIDAndStartDay) => eventIDAndStartDay % DayIndexLimit;
}

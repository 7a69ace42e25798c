using Career;

namespace Backend;

/// <summary>
/// A player's dilemmas: the number of races until the next one, the open ones, and those that were asked before.
/// </summary>
public sealed class DilemmaState
{
    public int Races = DilemmaBuilder.RacesBetweenDilemmas;
    public DilemmaToRun? Open, Interview;
    public bool HadFirst;
    /// <summary>The number of pit stops in the player's last race.</summary>
    public int Stops;
    /// <summary>
    /// The IDs of dilemmas that were asked before, the latest last. When all that fit the team have
    /// been asked, the oldest are removed from this list, so that they can be asked again.
    /// </summary>
    public List<int> Asked = [];
    /// <summary>The championships about which the press has already interviewed the player.</summary>
    public List<int> Interviewed = [];
}

/// <summary>Creates the dilemmas and press interviews that a player is asked, from those in the content.</summary>
public static class DilemmaBuilder
{
    public const int RacesBetweenDilemmas = 5;

    /// <summary>The lowest ID of the dilemmas that are press interviews.</summary>
    public const int LowestInterviewDilemmaId = 1000;

    /// <summary>
    /// The press interview about the championship that the player has
    /// reached; null if there is none, or if it took place before.
    /// </summary>
    public static DilemmaToRun? StartInterview(ServerFunctionCall call)
    {
        var state = call.Dilemmas;
        var place = call.CareerProgress.Championship;
        var championships =
            call.Content.Ladder.Championships.FindAll(championship => !championship.IsTutorialChampionship());
        var interview = LowestInterviewDilemmaId + championships.FindIndex(championship => championship.ID == place);
        // If the player hasn't answered this interview yet, return it again. Otherwise, the code
        // below would return null, because each championship has only one interview. This happens
        // in the top tier, where he can leave a championship and come back to it before he answers.
        if (state.Interview?.Dilemma.ID == interview) return state.Interview;
        if (state.Interviewed.Contains(place)
            || call.Content.Dilemmas.FirstOrDefault(dilemma => dilemma.ID == interview) is not { } template)
            return null;
        state.Interviewed.Add(place);
        return state.Interview = CreateDilemmaToRun(call, template);
    }

    /// <summary>
    /// Reads the player's open dilemmas from the content again, because an
    /// update may have changed them. One that no longer exists is dropped.
    /// </summary>
    public static void ReloadOpenDilemmas(ServerFunctionCall call)
    {
        var state = call.Dilemmas;
        (state.Open, state.Interview) = (Reload(state.Open), Reload(state.Interview));

        DilemmaToRun? Reload(DilemmaToRun? open) =>
            call.Content.Dilemmas.Find(dilemma => dilemma.ID == open?.Dilemma.ID) is { } template
                ? CreateDilemmaToRun(call, template)
                : null;
    }

    public static DilemmaToRun CreateDilemmaToRun(ServerFunctionCall call, Dilemma template)
    {
        var winPrize = call.Content.GetWinPrize(call.CareerProgress);
        var driversByRating = call.CurrentTeam.Drivers
            .OrderBy(driver => call.FindDriver(driver.ItemId)?.OverallRating ?? 0).ToArray();
        var subjectDriver = template.sender switch
        {
            Dilemma.Sender.BestDriver => driversByRating[^1], Dilemma.Sender.WorstDriver => driversByRating[0],
            _ => null
        };
        return new()
        {
            Subject = subjectDriver?.ItemId ?? "",
            Dilemma = new()
            {
                ID = template.ID, sender = template.sender, subject = template.subject, text = template.text,
                criteria = template.criteria,
                options =
                [
                    .. template.options.Select(option =>
                        new DilemmaOption
                            { ID = option.ID, tweet = option.tweet, outcome = ScaleOutcome(option.outcome, winPrize) })
                ],
            },
        };
    }

    /// <summary>
    /// Converts an outcome's money from a percentage of the prize for a win
    /// into an amount, so that dilemmas stay worthwhile throughout the career.
    /// </summary>
    private static DilemmaOutcome ScaleOutcome(DilemmaOutcome outcome, int winPrize)
    {
        var scaledOutcome = VLTShared.Json.Read<DilemmaOutcome>(VLTShared.Json.Write(outcome));
        if (outcome.MN is { } share)
            scaledOutcome.MN = Math.Sign(share) * Rounding.Two(Math.Abs(share) * winPrize / 100.0);
        return scaledOutcome;
    }
}

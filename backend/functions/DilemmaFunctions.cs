using Career;

namespace Backend;

/// <summary>Dilemmas: questions from staff, press and fans. Each has an answer that costs nothing.</summary>
public sealed class DilemmaFunctions(ServerFunctionCall call) : IDilemmaFunctions
{
    /// <summary>
    /// Returns the open dilemma, or a new one if the player has driven
    /// enough races since the last. Otherwise the call is refused.
    /// </summary>
    public DilemmaToRun Dilemmas_GetDilemma()
    {
        var state = call.Dilemmas;
        if (state.Open == null && state.Races > 0)
            throw new RefusedException("There is no question to answer at the moment.");
        return state.Open ??= DilemmaBuilder.CreateDilemmaToRun(call, ChooseNextDilemma(state));
    }

    /// <summary>The tutorial's dilemma; null if the player has answered it before.</summary>
    public DilemmaToRun? Dilemmas_GetTutorialDilemma()
    {
        var state = call.Dilemmas;
        if (state.Open != null) return state.Open;
        if (!call.Player.IsInTutorial) throw new RefusedException("There is no question to answer at the moment.");
        // The player has answered the dilemma before, but closed the game
        // before the tutorial step was stored. He isn't asked again.
        if (state.HadFirst) return null;
        state.HadFirst = true;
        return state.Open = DilemmaBuilder.CreateDilemmaToRun(call, call.Content.Dilemmas[0]);
    }

    /// <summary>The next dilemma that fits the team. None is repeated before all that fit have been asked.</summary>
    private Dilemma ChooseNextDilemma(DilemmaState state)
    {
        var suitableDilemmas = call.Content.Dilemmas
            .Where(dilemma => dilemma.ID < DilemmaBuilder.LowestInterviewDilemmaId && IsSuitableDilemma(state, dilemma))
            .ToList();
        var unaskedDilemmas = suitableDilemmas.Where(dilemma => !state.Asked.Contains(dilemma.ID)).ToArray();
        if (unaskedDilemmas.Length == 0)
        {
            // All dilemmas that fit have been asked, so they may be repeated, except the latest ones.
            state.Asked.RemoveRange(0, Math.Max(1, state.Asked.Count - suitableDilemmas.Count / 2));
            unaskedDilemmas = [.. suitableDilemmas.Where(dilemma => !state.Asked.Contains(dilemma.ID))];
        }
        var next = call.Random.Pick(unaskedDilemmas);
        state.Asked.Add(next.ID);
        return next;
    }

    /// <summary>The values of the team that a dilemma's conditions can compare with a number.</summary>
    public static readonly string[] ConditionNames = ["Stops", "StopTenths", "ContractRaces"];

    private bool IsSuitableDilemma(DilemmaState state, Dilemma dilemma) =>
        (dilemma.sender != Dilemma.Sender.Engineer || call.Headquarters.Engineer != null)
        && dilemma.criteria.TrueForAll(criteria => IsCriterionMet(criteria, criteria.criteria switch
        {
            "Stops" => state.Stops,
            "StopTenths" => (int)(10
                * call.Content.Engineers.GetPitStopTime(call.Headquarters.Engineer, call.HeadquartersBonuses)),
            "ContractRaces" => GetDrivers().Min(driver => driver.State.ContractRaceCount ?? 0),
            _ => throw new InvalidDataException($"Nobody knows {criteria.criteria}."),
        }))
        && !dilemma.options.Exists(option => HasNoEffect(option.outcome));

    /// <summary>Whether an answer would improve an engineer or drivers who can't get any better.</summary>
    private bool HasNoEffect(DilemmaOutcome outcome) => (call.Headquarters.Engineer is { } engineer
            && ((outcome.EngineerPerf > 0 && engineer.performance >= Engineer.MAX_STAT)
                || (outcome.EngineerRel > 0 && engineer.reliability >= Engineer.MAX_STAT)
                || (outcome.EngineerPit > 0 && engineer.pitstop >= Engineer.MAX_STAT)))
        || (outcome.XPBoth > 0 && !GetDrivers().Any(driver => driver.IsMoreExperienceUseful));

    /// <summary>
    /// Whether a value meets a dilemma's condition. The condition's comparison is a number:
    /// 0 for at least, 1 for more than, 2 for equal, 3 for not equal, 4 for at most, 5 for less than.
    /// </summary>
    private static bool IsCriterionMet(DilemmaCriteria criteria, int value) => criteria.comparison switch
    {
        0 => value >= criteria.iValue,
        1 => value > criteria.iValue,
        2 => value == criteria.iValue,
        3 => value != criteria.iValue,
        4 => value <= criteria.iValue,
        _ => value < criteria.iValue,
    };

    public SelectOutcomeData Dilemmas_SelectOutcome(RequestDilemmaOutcome request)
    {
        var state = call.Dilemmas;
        if (state.Open is not { } open) return new() { Races = state.Races, HasDilemma = false };
        var reply = Apply(open, request.outcome);
        state.Open = null;
        state.Races = DilemmaBuilder.RacesBetweenDilemmas;
        reply.Races = state.Races;
        reply.HasDilemma = false;
        return reply;
    }

    public SelectOutcomeData Dilemmas_InterviewOutcome(RequestDilemmaOutcome request)
    {
        var state = call.Dilemmas;
        var reply = state.Interview is { } open ? Apply(open, request.outcome) : new();
        state.Interview = null;
        call.CareerProgress.ChampInterview = call.CareerProgress.Championship;
        return reply;
    }

    private SelectOutcomeData Apply(DilemmaToRun open, int option)
    {
        if (option < 0 || option >= open.Dilemma.options.Count)
            throw new RefusedException("This isn't one of the possible answers.");
        var outcome = open.Dilemma.options[option].outcome;
        var reply = new SelectOutcomeData();
        if (outcome.MN is { } money)
        {
            // A player can choose every answer: if it costs more than he has, he pays what he has.
            if (money < 0)
                call.Player.Pay(CurrencyType.Money, Math.Min(-money, call.Player.Money));
            else
                call.Player.Earn(CurrencyType.Money, money);
            reply.MN = call.Player.Money;
        }
        if (outcome.PT is { } tokens)
        {
            if (tokens < 0)
                call.Player.Pay(CurrencyType.Tokens, Math.Min(-tokens, call.Player.Tokens));
            else
                call.Player.Earn(CurrencyType.Tokens, tokens);
            reply.PT = call.Player.Tokens;
        }
        if (outcome.Materials is { } materials)
        {
            for (var type = 0; type < materials.Count; type++)
                call.Materials.DevItems[type] = Math.Max(0, call.Materials.DevItems[type] + materials[type]);
            reply.DC = call.Materials;
        }
        if (call.Headquarters.Engineer is { } engineer
            && (outcome.EngineerPerf ?? outcome.EngineerRel ?? outcome.EngineerPit) != null)
        {
            engineer.performance =
                Math.Clamp(engineer.performance + (outcome.EngineerPerf ?? 0), 0, (int)Engineer.MAX_STAT);
            engineer.reliability =
                Math.Clamp(engineer.reliability + (outcome.EngineerRel ?? 0), 0, (int)Engineer.MAX_STAT);
            engineer.pitstop = Math.Clamp(engineer.pitstop + (outcome.EngineerPit ?? 0), 0, (int)Engineer.MAX_STAT);
            engineer.ovr = Engineer.MinRating + engineer.performance + engineer.reliability + engineer.pitstop;
            reply.HQ = call.Headquarters;
        }
        if (outcome.XPBoth is { } experience)
            reply.DriverXP =
                GetDrivers().ToDictionary(driver => driver.ID, driver => driver.State.XP += experience);
        if (outcome.TempTrait is { } traitId && open.Subject != "")
            reply.Traits = GiveTraits([call.Driver(open.Subject)], traitId);
        if (outcome.BothTempTrait is { } shared) reply.Traits = GiveTraits(GetDrivers(), shared);
        return reply;

        // An outcome may name the trait by its number or by its whole ID, such as 19 or 120019.
        Dictionary<string, List<TemporaryTrait>> GiveTraits(IEnumerable<CareerDriver> drivers, int trait) =>
            drivers.ToDictionary(driver => call.Player.Driver(driver.ID)!.Item.ItemInstanceId,
                driver => TemporaryTraits.Give(call, driver.ID, trait % 1000));
    }

    private IEnumerable<CareerDriver> GetDrivers() =>
        call.CurrentTeam.Drivers.Select(driver => call.Driver(driver.ItemId));
}

using Career;
using VLTShared;

namespace Backend;

public sealed class TeamFunctions(ServerFunctionCall call) : ITeamFunctions
{
    /// <summary>
    /// Assigns drivers, strategies and engines to the player's two cars. The request
    /// only names the cards. Their levels are read from the player's record.
    /// </summary>
    public void Team_SubmitTeam(RequestSubmitTeam request)
    {
        if (request.Drivers.Count != 2 || request.Strategies.Count != 2 || request.Engines.Count != 2)
            throw new RefusedException("Each car needs a driver, a strategy and an engine.");
        if (request.Drivers[0] == request.Drivers[1]) throw new RefusedException("One driver can't drive both cars.");
        foreach (var id in request.Drivers.Concat(request.Strategies).Concat(request.Engines))
        {
            if (call.Content.Card(id) is not { } card || !call.Player.HasItem(id))
                throw new RefusedException("That card isn't yours.");
            // Cards that are already assigned may stay, even if they
            // couldn't be chosen now. They are checked again before a race.
            if (CarAssignments.IsCardAssignedToCar(call.CurrentTeam, id)) continue;
            // A new driver gets a car only by signing a contract.
            if (card is DriverBalanceData) throw new RefusedException("This driver has no contract with you.");
            if (!call.CareerProgress.IsItemUnlocked(call.Content, card))
                throw new RefusedException("You haven't unlocked this card yet.");
            // Refuse a banned strategy if the player has already paid for a race.
            // Before that, he may choose it, because the strategies are checked again
            // when he pays. Races of friends cost nothing and allow all strategies.
            if (card is StrategyBalanceData && RaceEntries.HasPaidFee(call)
                && call.GetBannedStrategies(call.CareerProgress.Series).Contains(id))
                throw new RefusedException("That strategy is banned this week.");
        }
        if (request.Strategies.Exists(id => call.Content.Strategy(id) == null))
            throw new RefusedException("That isn't a strategy.");
        CarAssignments.Store(call, request.Drivers, request.Strategies, request.Engines);
    }

    public RaceStatsSerialized Team_SetRaceTeam()
    {
        // If the next race belongs to an event that lends teams, use the lent team instead of the player's own.
        var eventTeam = call.Player.Has(PrivateDataKeys.RaceTicket)
            && call.Player.Get(PrivateDataKeys.RaceTicket).Mode == GameModes.Event
                ? WeeklyEvents.FindLentTeam(call.Player)
                : null;
        var team = RaceTeamBuilder.BuildPlayerTeam(call, call.Player, eventTeam);
        return new()
        {
            RaceStats = new()
            {
                Q1 = team.GetQualifyingPower(0, call.CareerProgress.Series),
                Q2 = team.GetQualifyingPower(1, call.CareerProgress.Series)
            }
        };
    }

    public void Team_SetHideTeamInfo(RequestUpdateDisplayFBPic request) =>
        call.Player.Set(PlayerDataKeys.HIDE_TEAM_INFO, request.Display);
}

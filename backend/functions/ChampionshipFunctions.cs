using Career;

namespace Backend;

/// <summary>The server functions for the player's progress through series and championships.</summary>
public sealed class ChampionshipFunctions(ServerFunctionCall call) : IChampionshipFunctions
{
    /// <summary>
    /// The reply to all these functions. It contains the car parts, because the game replaces its own with them.
    /// </summary>
    private PlayfabPlayerChampionshipResult CreateReply() =>
        new() { Data = call.CareerProgress, CarParts = call.Parts };

    public PlayfabPlayerChampionshipResult Championship_JoinInitialSeries()
    {
        if (!call.Player.Has(PlayerDataKeys.CHAMPIONSHIP_DATA))
            call.Player.Set(PlayerDataKeys.CHAMPIONSHIP_DATA, NewAccount.CreateFirstChampionship(call));
        return CreateReply();
    }

    public PlayfabPlayerChampionshipResult Championship_JoinChampionship(RequestJoinChampionship request)
    {
        var championship = call.Content.Championship(request.ChampionshipID)
            ?? throw new RefusedException("There is no such championship.");
        var progress = call.CareerProgress;
        // In the end game, the player's rank points decide which championship he joins.
        if (call.Series.EndGame) championship = call.Content.Championship(EndGame.GetChampionshipId(call))!;
        if (championship.ID == progress.Championship && progress is { HasJoinedSeries: true, Promoted: false })
            return CreateReply();
        // The trial races are free, so they can be joined only during the tutorial.
        if (championship.IsTutorialChampionship()
            ? !call.Player.IsInTutorial
            : !progress.CanJoin(call.Content, championship))
            throw new RefusedException("You can't join this championship.");

        var reply = new PlayfabPlayerChampionshipResult();
        if (!championship.IsTutorialChampionship() && !progress.HasJoinedSeries) GiveSeriesRewards(reply);

        progress.Championship = championship.ID;
        progress.HasJoinedSeries = true;
        progress.Promoted = false;
        progress.RaceIndex = 0;
        progress.Results[championship.IDString] = [];
        progress.ChampionshipPoints[championship.IDString] = 0;
        if (!championship.IsTutorialChampionship()) reply.Interview = DilemmaBuilder.StartInterview(call);
        if (reply.Interview == null) progress.ChampInterview = championship.ID;
        call.Player.Set(PrivateDataKeys.DrivenChampionshipRaceCount, 0);

        (reply.Data, reply.CarParts) = (progress, call.Parts);
        return reply;
    }

    /// <summary>
    /// Gives the player the rewards for reaching a new series: its engines,
    /// and in the end game a membership and an engine that he builds himself.
    /// </summary>
    private void GiveSeriesRewards(PlayfabPlayerChampionshipResult reply)
    {
        if (call.Content.Ladder.SeriesAwards.Find(awards => awards.Id == call.CareerProgress.Series) is { } awards)
            reply.Items.AddRange(awards.Items.Select(call.GiveInventoryItem).OfType<ItemInstance>());
        if (!call.Series.EndGame) return;

        if (!call.Player.HasItem("viptoken_infinite"))
            reply.Items.Add(VipMemberships.GiveVipMembership(call, "viptoken_infinite", "ZC", null));
        reply.CustomEngine = CustomBuiltEngines.GetCurrentEngine(call);
        reply.IR = call.Player[CurrencyType.InstantResearchTokens];
        reply.RankPoints = call.Player.Get(PlayerDataKeys.RANK_POINTS);
    }

    public PlayfabPlayerChampionshipResult Championship_GetJoinChampionshipInterview()
    {
        var reply = CreateReply();
        reply.Interview = call.Dilemmas.Interview;
        if (reply.Interview == null) call.CareerProgress.ChampInterview = call.CareerProgress.Championship;
        return reply;
    }

    /// <summary>Ends the trial races of the tutorial. The player can then join the first series.</summary>
    public PlayfabPlayerChampionshipResult Championship_JoinPostTutorialChampionship()
    {
        var progress = call.CareerProgress;
        if (progress.Championship != ChampionshipData.TutorialChampionshipID) return CreateReply();
        call.Player[CurrencyType.Money] -= Math.Min(call.Player.Money,
            call.Content.Championship(ChampionshipData.TutorialChampionshipID)!.RaceEntryFee);
        progress.Series = 0;
        progress.Championship = PlayerChampionshipData.NoChampionship;
        progress.HasJoinedSeries = false;
        progress.ChampInterview = PlayerChampionshipData.NoChampionship;
        var reply = CreateReply();
        reply.MN = call.Player.Money;
        return reply;
    }
}

/// <summary>The top series, where rank points decide which championship a team races in.</summary>
public static class EndGame
{
    private const int First = 64;

    /// <summary>The ID of the championship for the player's current rank points.</summary>
    public static int GetChampionshipId(ServerFunctionCall call)
    {
        var ranks = call.Content.BalancingValues.RankData;
        return First
            + (int)ranks[Math.Max(0, PlayerRankRules.FindRankIndex(ranks, call.Player.Get(PlayerDataKeys.RANK_POINTS)))]
                .Group;
    }
}

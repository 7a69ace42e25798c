/*
 * Plays careers through the server, as the game would, and checks what is stored, paid and
 * refused. Each test creates its own TestCareer, whose Login is ready from the start, and works on
 * it with Call for server methods, SendRequest for account requests and Race for a complete race.
 * Progress stays in the career, so the calls within a test build on one another and their order
 * matters. RestartServer logs in to the same career again and replaces career.Login, which shows
 * what was saved.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

public class CareerFlowTests
{
    /// <summary>What the first series pays when a team's cars finish first and third.</summary>
    private const int PrizeForFirst = 100, PrizeForThird = 70, PointsForFirst = 25, PointsForThird = 20;

    [Fact]
    public void The_first_login_creates_a_complete_team()
    {
        using var career = new TestCareer();
        var payload = career.Login.Payload;

        Assert.True(career.Login.NewlyCreated);
        Assert.Equal((TestCareer.StartMoney, TestCareer.StartTokens),
            (payload.VirtualCurrency["MN"], payload.VirtualCurrency["PT"]));
        // The order of the cards counts, because Assert.Equal compares sequences item by item.
        Assert.Equal(["DC18", "DC40", "DC25", "DC41", "MC4", "MC20", "EC0"],
            payload.Inventory.Select(item => item.ItemId));
        // Team and ChampionshipData are JSON texts inside ReadOnlyData, so they must be parsed
        // before their contents can be checked.
        Assert.True(Json.Read<TeamSerialized>(payload.ReadOnlyData["Team"]).IsComplete());
        Assert.Empty(Json.Read<PlayerChampionshipData>(payload.ReadOnlyData["ChampionshipData"]).Results);
        string[] requiredKeys =
        [
            "Parts", "Headquarters", "DevelopmentCurrency", "CosmeticLogos", "CosmeticSelection",
            "LiveriesOwned", "LiveryID", "PlayerSponsorData"
        ];
        // Except leaves only the required keys that are missing, so a failure names them, while
        // additional keys are allowed.
        Assert.Empty(requiredKeys.Except(payload.ReadOnlyData.Keys));
        Assert.DoesNotContain(payload.ReadOnlyData.Keys, key => key[0] == '$');
    }

    /// <summary>Tested with both cars that a new player can choose from, and their liveries.</summary>
    [Theory]
    [InlineData(0, 39)]
    [InlineData(1, 149)]
    public void A_new_team_gets_the_car_that_its_player_chose(int option, int livery)
    {
        using var career = new TestCareer();
        // A player who has skipped the tutorial gets the cars of the tutorial at the next start,
        // even in an older career, because the shop doesn't sell them.
        career.EditAccount(account => account.Player.Set(PlayerDataKeys.PLAYER_VEHICLE_OWNERSHIP,
            new VehicleOwnership { vehicles = [0], liveries = [LiveryPropertiesEntry.DefaultLiveryID] }));
        career.RestartServer();
        // The restart has added the tutorial's cars by now. This state is the expected value for
        // the career that is reset and goes through the livery choice below.
        var vehiclesOwnedAfterStart = career.Data(PlayerDataKeys.PLAYER_VEHICLE_OWNERSHIP);
        career.Call(server => server.ResetProgress());
        career.Call(server => server.Liveries_TutorialLiveryPick(new() { optionIndex = option }));
        // Equivalent ignores the order of vehicles and liveries, and strict makes it fail on
        // additional ones. Either option must lead to the same possessions; only the selected
        // livery differs.
        Assert.Equivalent(career.Data(PlayerDataKeys.PLAYER_VEHICLE_OWNERSHIP), vehiclesOwnedAfterStart, strict: true);
        Assert.Equal(livery, career.Data(PlayerDataKeys.PLAYER_LIVERY_ID));
        // Each car keeps the livery that was last chosen for it.
        var liverySelections = career.Data(PlayerDataKeys.PLAYER_LIVERY_SELECTIONS).selections;
        // The car is looked up from the livery. Single also fails if that car has no selection or
        // more than one.
        Assert.Equal(livery,
            liverySelections.Single(car => car.vehicleID == career.Server.Content.Livery(livery)!.VehicleID).liveryID);
    }

    [Fact]
    public void An_identity_is_linked_to_only_one_career_and_a_careers_last_identity_cannot_be_unlinked()
    {
        using var career = new TestCareer();
        // Both clients share one server, so each sees the identities that the other has linked.
        // Variables declared with using are disposed in reverse order, so this client goes before
        // the career whose server it uses.
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.SendRequest(other, new LoginRequest("other-device"));
        career.SendRequest(new LinkIdentityRequest("friends-token"));
        Assert.Equal(BackendErrorCode.IdentityLinkedElsewhere,
            GetRefusalCode(() => TestCareer.SendRequest(other, new LinkIdentityRequest("friends-token"))));

        // The career has two identities here, so the first can be removed. The second is then the
        // last one, and unlinking it is refused.
        career.SendRequest(new UnlinkIdentityRequest("test-device"));
        Assert.Equal(BackendErrorCode.InvalidRequest,
            GetRefusalCode(() => career.SendRequest(new UnlinkIdentityRequest("friends-token"))));
        // The refused request must have left the link intact: the token still leads to the first
        // career, even from the other client.
        Assert.Equal(career.Login.PlayerId,
            TestCareer.SendRequest(other, new LoginRequest("friends-token", CreateAccount: false)).PlayerId);

        // Assert.Throws accepts only this exact exception type, so any other error fails the test
        // instead of passing as a refusal.
        static int GetRefusalCode(Action sendRequest) => Assert.Throws<RequestFailedException>(sendRequest).Error.Code;
    }

    [Fact]
    public void A_restart_changes_nothing_in_the_career()
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        // The ID must be read before the restart, because career.Login is a different login
        // afterwards.
        var id = career.Login.PlayerId;
        var money = career.Money;
        var data = career.SendRequest(new GetReadOnlyDataRequest()).Data;

        career.RestartServer();

        Assert.False(career.Login.NewlyCreated);
        Assert.Equal((id, money), (career.Login.PlayerId, career.Login.Payload.VirtualCurrency["MN"]));
        // All entries are compared, so a restart that adds, drops or rewrites a single value fails
        // here.
        Assert.Equal(data, career.Login.Payload.ReadOnlyData);
    }

    [Fact]
    public void The_prizes_of_a_race_are_paid_only_once()
    {
        using var career = new TestCareer();
        // A player with a membership wins extra materials, which the result lists separately.
        career.EditAccount(account => VipMemberships.GiveVipMembership(account, "viptoken_infinite", "ZC", null));
        var materials = career.Data(PlayerDataKeys.DEVELOPMENT_CURRENCY).DevItems;
        var result = career.Race(1, 3);
        var wonDevelopmentMaterials = result.RewardsResult.DC!;
        // Without this check, the sum below could also hold for a player who won no extra
        // materials.
        Assert.True(wonDevelopmentMaterials.Amount > 0);
        // The growth of the stock must equal the sum of the three lists in the result: ordinary
        // winnings, the extra amount and what traits added.
        Assert.Equal(wonDevelopmentMaterials.DevCurrency.DevItems.Sum() - materials.Sum(),
            wonDevelopmentMaterials.Delta.Sum() + wonDevelopmentMaterials.Amount
            + wonDevelopmentMaterials.TraitDeltas.SelectMany(trait => trait.Items).Sum(item => item.Amount));

        // There is no bonus from the sponsor, because no target was set.
        const int prizes = PrizeForFirst + PrizeForThird;
        const int moneyAfterRace = TestCareer.StartMoney - TestCareer.EntryFee + prizes;
        Assert.Equal(prizes, result.RewardsResult.RewardsDelta.MN);
        Assert.Equal(moneyAfterRace, result.RewardsResult.Rewards!.MN);
        Assert.Equal(PointsForFirst + PointsForThird, result.RewardsResult.Pts);
        // Processing the same race again must return the first result, without paying or counting
        // it a second time.
        var again = career.Call(server => server.PostRace_ProcessResults());
        Assert.Equal(Json.Write(result), Json.Write(again));
        Assert.Equal(moneyAfterRace, career.Money);
        var publicProfile = career.Call(server =>
            server.Leaderboards_GetPlayerInfo(new() { playfabID = career.Login.PlayerId }));
        // Podiums are counted per car and races per team: places 1 and 3 make one race, one win
        // and two podiums.
        Assert.Equal((1, 1, 2, "DC18", "DC40"),
            (publicProfile.Races, publicProfile.Wins, publicProfile.Podiums, publicProfile.Driver1,
                publicProfile.Driver2));
    }

    [Fact]
    public void Each_race_of_a_championship_keeps_its_best_result()
    {
        using var career = new TestCareer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        // RaceIndex counts from 0, so this asks for the second race while the first has no result
        // yet.
        Assert.Contains("haven't reached", career.CallAndGetRefusal(server =>
            server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = 1 })));
        career.Race(19, 20);
        career.Race(1, 3, race: 1);
        career.Race(19, 20, race: 1);
        // Places 19 and 20 bring 5 points together, places 1 and 3 bring 25 + 20 = 45. The second
        // race was repeated with only 5 points, and its 45 must remain.
        Assert.Equal([5, 45], career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA).Results["C0"]);
    }

    [Fact]
    public void Prizes_that_were_not_collected_are_paid_after_the_next_race()
    {
        using var career = new TestCareer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        // The result is reported but not processed before the restart, so this race's prizes are
        // still outstanding when the next race begins.
        career.Call(server =>
            server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 3)) }));
        career.RestartServer();

        career.Race(1, 3);

        const int gainPerRace = PrizeForFirst + PrizeForThird - TestCareer.EntryFee;
        Assert.Equal(TestCareer.StartMoney + 2 * gainPerRace, career.Money);
        // Both runs were of race 0, yet their points add up to 2 * 45 = 90. Only Results keeps
        // just the best run.
        Assert.Equal(2 * (PointsForFirst + PointsForThird),
            career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA).ChampionshipPoints["C0"]);
    }

    [Fact]
    public void Requests_that_would_make_a_team_invalid_are_refused()
    {
        using var career = new TestCareer();
        career.CallAndGetRefusal(server => server.Team_SubmitTeam(new()
            { Drivers = ["DC18", "DC40"], Strategies = ["DC25", "MC4"], Engines = ["EC0", "EC0"] }));
        // With the largest int, any multiplication by more than 1 overflows int arithmetic, so the
        // request must be refused before such a product is relied on.
        career.CallAndGetRefusal(server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = int.MaxValue }));
    }
}

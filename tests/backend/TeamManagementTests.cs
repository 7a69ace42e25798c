/*
 * Exercises the server's rules for promotion, race fees, parts, drivers, staff and contracts, with
 * each test running in a new TestCareer of its own. A test may first bring the account into a rare
 * state with EditAccount, then sends requests through Call, or through CallAndGetRefusal where the
 * server must say no, and finally compares money, tokens or stored data with exact numbers. Time
 * passes only where a test shifts the career's clock, and RestartServer shows what survives in
 * storage. A race follows a fixed order: pay the fee, go racing, then send the result. The tests
 * share two static helpers and no data, so they can run in any order.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// What a player does for his team between races, tested through the server functions that the game calls.
/// </summary>
public class TeamManagementTests
{
    private static RequestDriverContract CreateContractRequest(string driver) => new() { DriverID = driver };

    /// <summary>Repeats the worst offer until the driver is offended.</summary>
    private static void OffendDriver(TestCareer career, string driver)
    {
        // Option1 and Option2 keep their default values. The same terms are refused in the test
        // about signing a driver, so repeating them uses up a driver's patience.
        var offer = new RequestOfferDriverContract { DriverID = driver, Option0 = 1, Option3 = 4 };
        // The loop needs no body, because the call in its condition makes the next offer. It ends
        // once the reply lists a cooldown for this driver, so use it only for a driver who can
        // still be offended, and expect a reply that contains a cooldown list.
        while (!career.Call(server => server.Driver_OfferContract(offer)).driverContract.DriverCooldown!
            .Exists(cooldown => cooldown.DriverID == driver)) { }
    }

    /// <summary>
    /// Two wins with first and second place give 94 points, which is below 120, and the third makes
    /// 141. The loop therefore stops after exactly three races, and a change to the points or the
    /// limit shows up in the total.
    /// </summary>
    [Fact]
    public void Enough_points_lead_to_promotion_with_a_bonus_and_new_cards()
    {
        using var career = new TestCareer();
        RewardsResult last;
        do
            last = career.Race(1, 2).RewardsResult;
        while (!last.Promoted);

        // A promotion needs 120 points, so it comes after the third race.
        Assert.Equal(3 * TestCareer.PointsForFirstAndSecond, last.TotalPoints);
        // Counts the items whose class starts with D, so other rewards in the same list don't
        // disturb the number.
        Assert.Equal(6, last.Rewards!.Items.Count(item => item.ItemClass[0] == 'D'));
        // This bad result comes after the promotion on purpose. It must neither replace the 47
        // points, nor be added as a second entry, which would make Single throw, nor take the
        // promotion back.
        career.Race(19, 20);
        var progress = career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA);
        // Only the best result in the class is kept.
        Assert.Equal((0, true, 47), (progress.Series, progress.Promoted, progress.Results["C0"].Single()));

        // Joining uses up the promotion: the flag is cleared, and the new class starts with an
        // entry that exists but holds no results.
        var joinResult = career.Call(server => server.Championship_JoinChampionship(new() { ChampionshipID = 1 }));
        Assert.Equal((1, false, 0),
            (joinResult.Data!.Championship, joinResult.Data.Promoted, joinResult.Data.Results["C1"].Count));
        Assert.NotNull(joinResult.CarParts);
        // The player is now in championship 1, so a request for championship 4 must be turned
        // down. Checking the text makes sure that this rule, and not some other error, caused the
        // refusal.
        Assert.Contains("can't join",
            career.CallAndGetRefusal(server => server.Championship_JoinChampionship(new() { ChampionshipID = 4 })));
    }

    [Fact]
    public void A_promotion_from_the_highest_class_leads_to_the_next_series()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Searches only the championships of the player's own series, because the class alone
            // needn't identify one championship.
            var highestClass = account.Content.Ladder.Championships.Find(championship =>
                account.Series.Championships.Contains(championship.ID)
                && championship.Class == ChampionshipData.ChampionshipClass.A)!;
            account.CareerProgress.Championship = highestClass.ID;
            // Leaves the player exactly one victory short. First and second place bring 47 points,
            // so he lands precisely on the limit, which shows that reaching it is enough and that
            // he needn't exceed it.
            account.CareerProgress.ChampionshipPoints[highestClass.IDString] = highestClass.PointsForPromotion - 47;
        });
        Assert.True(career.Race(1, 2).RewardsResult.Promoted);
        var progress = career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA);
        // The series number already rises with the promotion, but the player still has to join the
        // new series himself.
        Assert.Equal((1, false), (progress.Series, progress.HasJoinedSeries));
    }

    [Fact]
    public void The_special_offer_for_a_new_series_is_still_available_after_a_restart_and_the_next_race()
    {
        using var career = new TestCareer();
        var end = 0L;
        // The end time is calculated inside the edit because it depends on the account, and is
        // stored in the account and in the local variable together, so that both hold the
        // identical value.
        career.EditAccount(account => end = account.Player.Store.RankEndTime = account.FromNow(TimeSpan.FromHours(48)));
        // After the restart, the server can know the end time only from what it has stored. The
        // race that follows must then report the same time instead of starting a new period of 48
        // hours.
        career.RestartServer();
        Assert.Equal(end, career.Race(15, 16).RewardsResult.RD);
    }

    [Fact]
    public void A_drivers_scheduled_trait_is_active_in_races_from_its_first_day()
    {
        using var career = new TestCareer();
        const int trait = 1;
        // The trait starts one day from now, in Unix milliseconds. DateTimeOffset takes its offset
        // from the kind of the DateTime, so the clock has to supply a time marked as UTC, or the
        // local time zone would shift the start.
        var from = new DateTimeOffset(career.Clock.UtcNow.AddDays(1)).ToUnixTimeMilliseconds();
        var configOverridesFolder = Path.Combine(career.CareerFolder, "published");
        Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata"));
        // With two dollar signs, single braces belong to the JSON text and only double braces
        // insert a value. The trait is assigned to the first driver of a new account, who is
        // expected to sit in the team's first car below.
        File.WriteAllText(Path.Combine(configOverridesFolder, "titledata", "RealWorldTraits_2024.1.0.json"),
            $$"""{ "{{NewAccount.Drivers[0]}}": [{ "ID": {{trait}}, "ST": {{from}} }] }""");
        career.Publish(configOverridesFolder);

        // Without this check, the test would also pass if the driver had the trait from the
        // beginning or if the start time were ignored.
        career.EditAccount(account => Assert.DoesNotContain(trait,
            RaceTeamBuilder.BuildPlayerTeam(account, account.Player).Cars[0].DriverTraitIds));
        // The clock moves by the same day that lies before the start, so the trait must count from
        // its very first moment.
        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        career.EditAccount(account =>
            Assert.Contains(trait, RaceTeamBuilder.BuildPlayerTeam(account, account.Player).Cars[0].DriverTraitIds));
    }

    /// <summary>
    /// After a promotion, the player's opponents must come from the new tier. Cars from the old tier are weaker than
    /// the new tier's minimum. The game would raise them all to this minimum, so they would all be equally fast.
    /// </summary>
    [Fact]
    public void After_a_promotion_opponents_are_from_the_new_series_and_the_player_must_join_it_first()
    {
        // The account is set to the state just after a promotion: it still names championship 8,
        // but the new series hasn't been joined. Opponents must therefore come from championship
        // 9, the one ahead, and not from the stored one.
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            account.CareerProgress.Series = 3;
            account.CareerProgress.Championship = 8;
            account.CareerProgress.HasJoinedSeries = false;
            account.CareerProgress.Promoted = true;
        });
        Assert.Contains("Join",
            career.CallAndGetRefusal(server =>
                server.Championship_PayForRace(new() { GameMode = (int)GameModes.Championship })));

        var player = career.Login.PlayerId;
        var matchBackend = career.Server.Matches;
        // An exhibition race is open to a player who hasn't joined yet, unlike the championship
        // race refused above. Paying and going racing come first, so that the player has a race
        // for which match criteria can be requested.
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var match = matchBackend.Open("server", "match", matchBackend.GetMatchCriteria(player, GameModes.Exhibition)!,
            [player]);
        // Rivals must be mutual. If team 0 has team 3 as its rival, team 3 must name team 0. The
        // rival's index is used to look up the team in the list, so the indexes must also agree
        // with the order of the list.
        Assert.All(match.Teams,
            team => Assert.Equal(team.playerTeamIndex, match.Teams[team.rivalTeamIndex].rivalTeamIndex));
        // The player's own team is left out because his ID isn't that of a computer team. For the
        // others, the championship is read back from the team ID.
        Assert.All(match.Teams.Where(team => team.isBot),
            team => Assert.True(ComputerTeams.TryParseTeamID(team.playerPlayfabID, out var championship, out _)
                && championship == 9));
    }

    /// <summary>
    /// The fee is 8, so the money falls from 300 to 292. The race is paid for but never begun, and
    /// the restart proves that the open fee is remembered in storage and reported at login.
    /// </summary>
    [Fact]
    public void The_entry_fee_of_a_race_that_did_not_start_is_refunded_once()
    {
        using var career = new TestCareer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        Assert.Equal(292, career.Money);
        career.RestartServer();
        Assert.True(career.Call(server => server.Player_LoggedIn(new())).HasRaceFees);

        // The first refund brings the money back to 300. If the second one also paid, the player
        // would have 308, so the fee must be forgotten as soon as it is returned.
        career.Call(server => server.Championship_RefundRaceFees());
        career.Call(server => server.Championship_RefundRaceFees());
        Assert.Equal((300, false), (career.Money, career.Call(server => server.Championship_HasRaceFeesToRefund())));
    }

    [Fact]
    public void Impossible_race_results_are_refused()
    {
        using var career = new TestCareer();
        // An earlier race leaves a finished result behind, which the last check of this test
        // needs.
        career.Race(3, 4);
        career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        // The fee was paid for game mode 1 and doesn't count for mode 2.
        Assert.Contains("fee",
            career.CallAndGetRefusal(server => server.Championship_GoRacing(new() { GameMode = 2 })));
        Assert.Contains("haven't reached",
            career.CallAndGetRefusal(server => server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = 2 })));
        // The two refused requests must not have used up the fee, or this valid start would fail
        // as well.
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));

        var result = career.Result(1, 2);
        // Puts a car of another team in first place, which the player's first car already holds.
        // Two cars can't share a place, so the whole result is refused.
        result.Results[3].D1Pos = 1;
        Assert.Contains("isn't a valid race result",
            career.CallAndGetRefusal(server =>
                server.PostRace_LocalSimPlayerResult(new() { message = VLTShared.Json.Write(result) })));
        // The result of the previous race isn't used for this race, whose result is still missing.
        Assert.Equal((int)RaceResultState.Waiting, career.Call(server => server.PostRace_GetResultState()).State);
    }

    [Fact]
    public void Qualifying_gives_each_car_a_different_starting_place_that_does_not_change()
    {
        using var career = new TestCareer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        // The player's ID comes first because the checks below find his cars by position. Together
        // with the computer teams there are ten teams, hence 20 cars.
        string[] ids = [career.Login.PlayerId, .. ComputerTeams.Ids(0)];
        var qualifyingRatings = career.Call(server =>
            server.Servers_GetAllMatchPlayerQualifyingStats(new() { players = [.. ids] }));
        // All 20 ratings must differ, so no two cars can tie for a starting place.
        Assert.Equal(20,
            qualifyingRatings.SelectMany(team => new[] { team.Car1QPower, team.Car2QPower }).Distinct().Count());
        const int car1Power = 75, car2Power = 71;
        Assert.Equal((car1Power, car2Power), (qualifyingRatings[0].Car1QPower, qualifyingRatings[0].Car2QPower));

        var request = new PlayfabQualifyingRequest
            { players = [.. ids.Select(id => new PlayfabQualifyingPlayerData { playfabID = id })] };
        var grid = career.Call(server => server.Qualifying_GetQualifyingResults(request));
        // Sorting the places and comparing them with 1 to 20 finds gaps and duplicates at once,
        // whatever the order of the cars in the reply.
        Assert.Equal(Enumerable.Range(1, 20), grid.Select(car => (int)car.gridPos).Order());
        // The same request is sent again. The grid must be identical, so a player can't ask
        // repeatedly until he gets a better place.
        Assert.Equal(grid.Select(car => car.gridPos),
            career.Call(server => server.Qualifying_GetQualifyingResults(request))
                .Select(car => car.gridPos));

        // In qualifying, soft tyres add more power than medium ones, but only to the car that has them.
        const int softTyreBoost = 12, mediumTyreBoost = 6;
        request.players[0].tyreA = 1;
        request.players[0].tyreB = 2;
        // The reply follows the order of the teams in the request, not that of the grid, so the
        // first two entries are the player's cars: 75 + 12 = 87 and 71 + 6 = 77.
        Assert.Equal([car1Power + softTyreBoost, car2Power + mediumTyreBoost],
            career.Call(server => server.Qualifying_GetQualifyingResults(request)).Take(2)
                .Select(car => (int)car.QPower));

        // If rain tyres suit the first laps, only they add qualifying power to a car, and soft tyres add none.
        const int rainTyreBoost = 12;
        // The first car keeps its soft tyres from above, so it falls back to 75, while the second
        // one on rain tyres reaches 71 + 12 = 83.
        request.players[0].tyreB = 10;
        request.tread = TyreSet.Tread.LightTread;
        Assert.Equal([car1Power, car2Power + rainTyreBoost],
            career.Call(server => server.Qualifying_GetQualifyingResults(request)).Take(2)
                .Select(car => (int)car.QPower));
    }

    [Fact]
    public void A_part_is_paid_for_built_and_fitted_and_can_be_finished_early()
    {
        using var career = new TestCareer();
        // Raising the level takes 11 of the 20 materials and leaves 9.
        career.Call(server => server.Parts_LevelUpPart(new() { PartId = 0, NumberOfLevels = 1 }));
        const int startMaterials = 20, levelCost = 11;
        Assert.Equal(startMaterials - levelCost, career.Data(PlayerDataKeys.DEVELOPMENT_CURRENCY).DevItems[0]);

        career.Call(server => server.Parts_BuildPart(new() { PartId = 0 }));
        var again = career.Call(server => server.Parts_BuildPart(new() { PartId = 0 }));
        // The second request finds the slot taken, so the player only pays once.
        const int buildingCost = 95;
        // One payment leaves 300 - 95 = 205. A second one would have left only 110.
        Assert.Equal(TestCareer.StartMoney - buildingCost, again.MN);
        var part = again.carParts!.Building[0]!.Part;
        Assert.Contains("isn't finished",
            career.CallAndGetRefusal(server => server.Parts_FitPart(new() { Part = part })));

        Assert.Contains("no adverts",
            career.CallAndGetRefusal(server => server.Parts_RushPart(new() { WatchAd = true })));
        var rushResult = career.Call(server => server.Parts_RushPart(new()));
        // Hurrying costs tokens, of which 23 are left, and brings the end forward to one and a
        // half minutes after the start of the career. The part isn't finished at once, so the
        // clock still has to move past that time.
        Assert.Equal((23, TestCareer.Start.AddMinutes(1.5).ToUnixTimeMilliseconds()),
            (rushResult.PT!.Value, rushResult.carParts!.Building[0]!.EndTime));

        career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
        // The part is finished, so the player pays nothing to hurry it.
        Assert.Equal(23, career.Call(server => server.Parts_RushPart(new())).PT);
        part.performance = 500; // the server ignores the part's values in the request
        var fitResult = career.Call(server => server.Parts_FitPart(new() { Part = part, CarIndex = 1 }));
        // Index 1 means the second car. Its new part has the server's value of 5 instead of the
        // 500 from the request, and the first car keeps its old part with 2.
        Assert.Equal((5, 2),
            (fitResult.carParts!.CarParts.Car2[0].performance, fitResult.carParts.CarParts.Car1[0].performance));
        // The part that was replaced is recycled automatically. Its yield is checked as a range
        // that includes 2 and 4.
        Assert.InRange(fitResult.recycled!.Amount, 2, 4);
        // Fitting has emptied the building slot, so the same part can't be turned into materials
        // as well.
        Assert.Contains("isn't finished",
            career.CallAndGetRefusal(server => server.Parts_RecycleNewPart(new() { Part = part })));
    }

    /// <summary>
    /// The part is half worn, with 50 of 100. Its maximum becomes 14, the current value for its
    /// level, and the same half of that is 7. The absolute number 50 must not survive, as it would
    /// exceed the new maximum.
    /// </summary>
    [Fact]
    public void Parts_from_an_older_version_get_current_values_but_keep_their_wear()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            account.Parts.Version = 0;
            account.Parts.CarParts.Car1[0].level = 4;
            account.Parts.CarParts.Car1[0].maxPerformance = 100;
            account.Parts.CarParts.Car1[0].performance = 50;
        });
        var parts = career.Call(server => server.Parts_MigrateParts()).carParts!;
        Assert.Equal((1, 14, 7),
            (parts.Version, parts.CarParts.Car1[0].maxPerformance, parts.CarParts.Car1[0].performance));
        // Once the version is 1, another migration must leave the part as it is.
        career.Call(server => server.Parts_MigrateParts());
        Assert.Equal(7, career.Data(PlayerDataKeys.PARTS).CarParts.Car1[0].performance);
    }

    [Fact]
    public void Parts_wear_only_if_the_player_can_build_new_ones()
    {
        using var career = new TestCareer();
        // This part is from an earlier version of the game, in which parts could wear out further.
        career.EditAccount(account => account.Parts.CarParts.Car1[2].reliability = 12);
        // The old part must end up at a reliability of 70 again. Restarting before the loop lets
        // the server deal with it before the sums are compared.
        career.RestartServer();
        for (var race = 0; race < 20; race++)
        {
            // The sum is taken before the race, over all parts of both cars. Adding the reported
            // damage to the later sum must give it back, so damage that is shown but not applied,
            // or applied but not shown, fails the test.
            var previousCondition = Cars().SelectMany(car => car).Sum(part => part.reliability + part.performance);
            career.Race(1, 2);
            // The damage that the player is shown after the race is exactly
            // what his parts have lost in performance and reliability.
            Assert.Equal(previousCondition,
                Cars().SelectMany(car => car).Sum(part =>
                    part.reliability + part.reliabilityDamage + part.performance + part.performanceDamage));
        }
        // In each car, only the first of the three parts may have worn after 20 races. The other
        // two must still have a reliability of 70 and their full performance.
        foreach (var car in Cars())
            Assert.Equal([false, true, true],
                car.Select(part => (part.reliability, part.performance) == (70, part.maxPerformance)));

        // Reads the stored parts anew at each call. A list kept from before the race could hide
        // what the race has changed.
        List<Part>[] Cars()
        {
            var parts = career.Data(PlayerDataKeys.PARTS).CarParts;
            return [parts.Car1, parts.Car2];
        }
    }

    [Fact]
    public void A_driver_signs_after_a_good_offer_and_is_paid_only_once()
    {
        using var career = new TestCareer();
        career.Call(server => server.Driver_ResetContract(CreateContractRequest("DC25")));
        var offer = new RequestOfferDriverContract { DriverID = "DC25", Option0 = 1, Option1 = 0, Option3 = 4 };
        var refused = career.Call(server => server.Driver_OfferContract(offer));
        // A refusal costs patience but doesn't end the talks, so the same offer object can be
        // improved and sent again.
        Assert.Equal((false, 4), (refused.driverContract.Success, refused.driverContract.Patience!.Value));

        offer.Option1 = 4;
        offer.Option2 = 3; // a crew of three
        offer.Option3 = 0;
        Assert.True(career.Call(server => server.Driver_OfferContract(offer)).driverContract.Success);
        Assert.True(career.Driver("DC25").IsHiringPending);

        // After the driver has refused worse terms, his agreement to the better offer is no longer valid.
        career.Call(server =>
            server.Driver_OfferContract(new() { DriverID = "DC25", Option0 = 1, Option1 = 0, Option3 = 4 }));
        Assert.False(career.Driver("DC25").IsHiringPending);
        // The better offer has to be accepted again, because the hiring below depends on a pending
        // agreement.
        career.Call(server => server.Driver_OfferContract(offer));

        // No staff are free, except the crew of the driver who is replaced. They are exactly enough for the new one.
        career.EditAccount(account =>
        {
            // The order matters: the crew of three is assigned first, so that the count for the
            // other driver covers only the staff who are left. Reversed, the three would be
            // counted as free and assigned twice.
            account.Driver("DC40").State.Contract!.Staff = 3;
            account.Driver("DC18").State.Contract!.Staff = FactoryRules.GetUnassignedStaffCount(account);
        });
        var hire = new RequestHireDriver { DriverID = "DC25", DriverToReplaceID = "DC40" };
        var signed = career.Call(server => server.Driver_HireDriver(hire));
        Assert.Equal((110, 8), (signed.MN!.Value, signed.driverContract.ContractRaceCount!.Value));
        // Repeating the request, as after a lost reply, must not charge the player again. His
        // money stays at 110.
        career.Call(server => server.Driver_HireDriver(hire));
        Assert.Equal(110, career.Money);
        // The new driver takes the seat of the one he replaces, and the other keeps his place.
        Assert.Equal(["DC18", "DC25"], career.Data(PlayerDataKeys.DECK_NAME).Drivers.Select(driver => driver.ItemId));
    }

    [Fact]
    public void A_driver_who_breaks_off_contract_talks_still_rates_the_last_offer()
    {
        using var career = new TestCareer();
        var offer = new RequestOfferDriverContract { DriverID = "DC25", Option0 = 1, Option3 = 4 };
        DriverContractResult result;
        // Repeats the poor offer until the reply contains a cooldown, which means that this very
        // offer ended the talks.
        do
            result = career.Call(server => server.Driver_OfferContract(offer)).driverContract;
        while (result.DriverCooldown!.Count == 0);
        // The rating is real, at least 1, but lies below the number of points at which the driver
        // would agree. The stored negotiation is already cleared at that time, so the game can get
        // the last rating only from this reply.
        Assert.InRange(result.DealOffer![0], 1, result.DealPoint!.Value - 1);
        Assert.Equal((0, 0), (career.Driver("DC25").DealPoint, career.Driver("DC25").DealOffer.Count));
    }

    [Fact]
    public void An_offended_driver_negotiates_again_after_some_races_or_for_tokens()
    {
        using var career = new TestCareer();
        // A driver who hasn't accepted an offer isn't offended when the talks end.
        career.Call(server => server.Driver_PissOffDriver(CreateContractRequest("DC25")));
        // This call succeeds only if the driver isn't offended, so it proves the comment above.
        career.Call(server => server.Driver_ResetContract(CreateContractRequest("DC25")));
        // An agreement is set directly, without negotiating. Ending the talks now breaks a
        // promise, and the driver is offended.
        career.EditAccount(account => account.Driver("DC25").State.IsHiringPending = true);
        career.Call(server => server.Driver_PissOffDriver(CreateContractRequest("DC25")));
        Assert.Contains("won't negotiate",
            career.CallAndGetRefusal(server => server.Driver_ResetContract(CreateContractRequest("DC25"))));

        // The request claims a price of 0, but the server charges its own price of 4. The second
        // call finds no cooldown left and costs nothing.
        var skip = new RequestSkipCooldown { DriverID = "DC25", SkipCost = 0 };
        career.Call(server => server.Driver_SkipCooldown(skip));
        career.Call(server => server.Driver_SkipCooldown(skip));
        const int serverPrice = 4;
        Assert.Equal(TestCareer.StartTokens - serverPrice, career.Tokens);
        career.Call(server => server.Driver_ResetContract(CreateContractRequest("DC25")));

        // After five races, an offended driver negotiates again even if the player pays no tokens.
        OffendDriver(career, "DC25");
        // The refusal is checked before each of the five races, so the ban must last through the
        // fourth and end exactly with the fifth.
        for (var race = 0; race < 5; race++)
        {
            career.CallAndGetRefusal(server => server.Driver_ResetContract(CreateContractRequest("DC25")));
            career.Race(5, 6);
        }
        career.Call(server => server.Driver_ResetContract(CreateContractRequest("DC25")));
    }

    [Fact]
    public void A_driver_upgrade_costs_experience_and_money_and_gives_six_skill_points()
    {
        using var career = new TestCareer();
        const int startExperience = 300, experienceCost = 232, moneyCost = 41;
        career.EditAccount(account => account.Player.Driver("DC18")!.State.XP = startExperience);
        var card = career.SendRequest(new GetInventoryRequest()).Inventory.Find(item => item.ItemId == "DC18")!
            .ItemInstanceId;
        var upgrade = new RequestUpgradeDriver { cardID = card };
        // The first set has 7 points. The second would slip through a sum in 32 bits that wraps
        // around: twice the largest int gives -2, and adding 8 gives exactly the 6 points that are
        // allowed.
        foreach (var stats in new int[][] { [3, 3, 1, 0, 0, 0], [int.MaxValue, int.MaxValue, 8, 0, 0, 0] })
        {
            upgrade.stats = stats;
            Assert.Contains("6 points", career.CallAndGetRefusal(server => server.Driver_UpgradeDriver(upgrade)));
        }

        upgrade.stats = [3, 3, 0, 0, 0, 0];
        // Brings the first skill to 2 below its maximum, counting the driver's basic value. The
        // upgrade has the right total of 6 but adds 3 to this skill, so it must be refused because
        // of the maximum alone.
        career.EditAccount(account => account.Driver("DC18").State.Stats[0] =
            DriverBalanceData.MAX_DRIVER_STAT_VALUE - account.Content.Driver("DC18")!.Stats[0] - 2);
        Assert.Contains("No skill", career.CallAndGetRefusal(server => server.Driver_UpgradeDriver(upgrade)));
        career.EditAccount(account => account.Driver("DC18").State.Stats = new int[6]);
        var level = career.Call(server => server.Driver_UpgradeDriver(upgrade));
        // After paying, 300 - 232 = 68 experience and 300 - 41 = 259 money remain. As 68 isn't
        // enough for another level, the next request is refused.
        Assert.Equal((startExperience - experienceCost, TestCareer.StartMoney - moneyCost, 1),
            (level.XP, level.Money, level.Level));
        Assert.Contains("experience", career.CallAndGetRefusal(server => server.Driver_UpgradeDriver(upgrade)));
        Assert.Equal([3, 3, 0, 0, 0, 0], career.Data(PlayerDataKeys.DECK_NAME).Drivers[0].Upgrades);
    }

    /// <summary>
    /// From level 10 on, a driver's trait may improve when he levels up: the
    /// first improvement has a chance of 50 per cent, the second one of 25.
    /// </summary>
    [Fact]
    public void A_drivers_trait_improves_at_most_twice()
    {
        using var career = new TestCareer();
        for (var level = 0; level < 20; level++)
        {
            // Setting the level back to 9 makes each upgrade lead to level 10, where the trait may
            // improve. Money, experience and skills are restored too, so that no upgrade fails for
            // another reason. The trait level is left alone, so that improvements add up.
            career.EditAccount(account =>
            {
                account.Player[CurrencyType.Money] = 100_000;
                account.Driver("DC18").State.XP = 100_000;
                account.Driver("DC18").State.Level = 9;
                account.Driver("DC18").State.Stats = new int[6];
            });
            career.Call(server => server.Driver_UpgradeDriver(new() { cardID = "DC18", stats = [1, 1, 1, 1, 1, 1] }));
        }
        // On average, the first improvement takes two upgrades and the second one four more.
        // Twenty upgrades therefore leave plenty of chances for a third, which must not come.
        Assert.Equal(2, career.Driver("DC18").TraitLevel);
    }

    [Fact]
    public void Projects_and_parts_share_the_factorys_staff()
    {
        using var career = new TestCareer();
        career.EditAccount(account => NewAccount.StartInSeries(account));
        career.EditAccount(account => account.Player.Earn(CurrencyType.Money, 5000));
        // The factory has a staff of ten. Two of them are a driver's crew, and a
        // project needs the other eight, so none are left for a part that needs three.
        SetCrewSize(2);
        career.Call(server => server.Projects_StartProject(new() { ProjectID = 10 }));
        Assert.Contains("enough free staff", career.CallAndGetRefusal(server => server.Parts_BuildPart(new())));
        // No staff are free either, so the text matters here: it shows that the limit of one
        // project is what refuses the request.
        Assert.Contains("One project",
            career.CallAndGetRefusal(server => server.Projects_StartProject(new() { ProjectID = 11 })));

        career.Clock.ShiftTime(TimeSpan.FromMinutes(10));
        // The finished project is recorded, and its bonus granted, when the headquarters are
        // checked after the ten minutes. This also releases its staff of eight, without whom the
        // part below couldn't be built.
        var headquarters = career.Call(server => server.HQ_CheckForHQUpdate(new())).HQData!;
        Assert.Equal([10], headquarters.CompletedProjects);
        Assert.Equal(2, headquarters.FrontendBonuses[(int)FrontendBonuses.Type.Faster_Pitstop]);
        // Now three are free, exactly as many as the part needs.
        SetCrewSize(7);
        career.Call(server => server.Parts_BuildPart(new()));

        void SetCrewSize(int staff) =>
            career.EditAccount(account => account.Driver("DC18").State.Contract!.Staff = staff);
    }

    [Fact]
    public void A_new_applicant_slot_can_be_used_as_soon_as_its_project_is_finished()
    {
        using var career = new TestCareer(series: 1);
        // Supplies three engineers, one for each slot that exists at the start.
        career.Call(server => server.HQ_CheckForHQUpdate(new()
            { EngineerCreationData = VLTShared.Json.Write(Enumerable.Repeat(new EngineerCreationData(), 3)) }));
        career.EditAccount(account =>
        {
            // The project is entered as completed directly, without waiting for it. The bonuses
            // are derived from this list, so they must be recalculated after it has changed.
            account.Headquarters.CompletedProjects = [20];
            FactoryRules.RecalculateHeadquartersBonuses(account);
        });
        // Slots are counted from 0, so 3 is the fourth and new one. Slot 4 is refused below, as
        // the project adds only one.
        career.Call(server => server.Engineer_FillApplicantSlot(new()
            { ApplicantSlot = 3, EngineerCreationData = VLTShared.Json.Write(new EngineerCreationData()) }));
        Assert.DoesNotContain(null, career.Data(PlayerDataKeys.HEADQUARTERS_DATA).Applicants);
        career.CallAndGetRefusal(server => server.Engineer_FillApplicantSlot(new() { ApplicantSlot = 4 }));
    }

    [Fact]
    public void A_player_without_money_can_still_race()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // No money and an expired contract together would block the player from racing, and
            // the restart is where the server helps him out.
            account.Player[CurrencyType.Money] = 0;
            account.Player.Driver("DC18")!.State.ContractRaceCount = 0;
        });
        career.RestartServer();
        // The player gets enough money for the next entry fee and for renewing the contract that has run out.
        Assert.Equal(TestCareer.EntryFee + TestCareer.RenewalCost, career.Money);

        // With too little money, the race isn't free as long as the player can buy money with his tokens.
        career.EditAccount(account => account.Player[CurrencyType.Money] = 3);
        career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        career.EditAccount(account =>
        {
            // Nine tokens are too few to buy money, so the help that was refused above is now due.
            account.Player[CurrencyType.Tokens] = 9;
            account.Driver("DC18").State.IsWillingToRenewContract = false;
            account.Driver("DC40").State.ContractRaceCount = 1;
        });
        // A contract that still runs costs its full price. One that has run out is
        // renewed for the money that the player has, even if the driver is unwilling.
        career.CallAndGetRefusal(server => server.Driver_RenewContract(CreateContractRequest("DC40")));
        career.Call(server => server.Driver_RenewContract(CreateContractRequest("DC18")));
        // The renewal has taken the last 3, and with nothing left to pay or exchange, the entry is
        // free.
        Assert.True(career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).Fee!.IsFree());
        Assert.Equal(0, career.Money);
        Assert.Equal(14, career.Driver("DC18").ContractRaceCount);
    }

    [Fact]
    public void After_a_race_a_player_without_money_gets_enough_to_renew_an_expired_contract()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            (account.Player[CurrencyType.Money], account.Player[CurrencyType.Tokens]) = (0, 0);
            // The contract covers just one more race, so it runs out during the race below and not
            // before it.
            account.Player.Driver("DC18")!.State.ContractRaceCount = 1;
            account.Player.Driver("DC18")!.State.IsWillingToRenewContract = false;
        });
        var result = career.Race(19, 20);
        // The reward covers the next entry fee and the renewal. The driver must also become
        // willing again, or the money would be of no use.
        Assert.Equal(TestCareer.EntryFee + TestCareer.RenewalCost, result.RewardsResult.Rewards!.MN);
        Assert.True(result.DriverResults.Find(driver => driver.ID == "DC18")!.WillRenew);
    }

    [Fact]
    public void The_teams_own_driver_negotiates_again_if_all_drivers_are_offended()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            account.Player.Driver("DC18")!.State.ContractRaceCount = 0;
            account.Player.Driver("DC18")!.State.IsWillingToRenewContract = false;
        });
        // One driver whom the player could hire is still not offended, so his own driver has no
        // need to give in, and the renewal is refused.
        foreach (var driver in new[] { "DC18", "DC25" }) OffendDriver(career, driver);
        Assert.Contains("wants to negotiate",
            career.CallAndGetRefusal(server => server.Driver_RenewContract(CreateContractRequest("DC18"))));

        // Now nobody else is left to negotiate with. The team's own driver agrees despite being
        // offended and unwilling, but for the normal price, since the player can afford it.
        OffendDriver(career, "DC41");
        career.Call(server => server.Driver_RenewContract(CreateContractRequest("DC18")));
        Assert.Equal(TestCareer.StartMoney - TestCareer.RenewalCost, career.Money);
    }
}

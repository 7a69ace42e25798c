/*
 * Plays a career against the backend the way a game client would, but with calls that are
 * repeated, late, out of order or not allowed, and checks what the server refuses, counts or pays.
 * Each test creates its own TestCareer, so no account, clock or server state passes from one test
 * to another. Call expects the server function to succeed, CallAndGetRefusal expects a refusal and
 * returns its message, and EditAccount writes to the account directly to reach a state that would
 * take long to play. Races follow a fixed order: PayForRace, GoRacing, a PostRace result or a
 * forfeit, then ProcessResults. Time passes only when a test shifts the career's clock or restarts
 * the server after a shift, as far as the tests control it.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// Requests that only a tampered game would send. The backend refuses them, or they bring no advantage.
/// </summary>
public class TamperedClientTests
{
    /// <summary>
    /// The client names its own version, so the server has to compare it with what it has stored.
    /// The first claim, made without an update, leaves the balance at 25. After the stored version
    /// is lowered, three equal claims raise it to 35 in total, so just one of them pays 10 tokens.
    /// </summary>
    [Fact]
    public void The_reward_for_updating_the_game_is_paid_once_and_only_after_an_update()
    {
        using var career = new TestCareer();

        void Claim(string version) =>
            career.Call(server =>
                server.Version_UpdateUserVersionDataAndCheckForReward(new()
                    { userVersionData = new() { userClientVersion = version } }));

        career.Call(server => server.Version_SetSoftUpdateRewardData());
        Claim("2099.1.0");
        Assert.Equal(25, career.Tokens);

        // Lowering the stored version makes the next claim of 2024.1.0 count as an update. Without
        // this line, the loop would only repeat the refused case above.
        career.EditAccount(account => account.Player.Set(PrivateDataKeys.NewestPlayedGameVersion, "2023.9.0"));
        for (var i = 0; i < 3; i++)
        {
            career.Call(server => server.Version_SetSoftUpdateRewardData());
            Claim("2024.1.0");
        }
        Assert.Equal(35, career.Tokens);
    }

    /// <summary>
    /// A question is due only after RacesBetweenDilemmas races. Answering one starts the count
    /// again, which the last refusal proves: the same call that succeeded two steps earlier fails
    /// without another race in between.
    /// </summary>
    [Fact]
    public void Press_questions_are_only_asked_after_enough_races()
    {
        using var career = new TestCareer();
        career.CallAndGetRefusal(server => server.Dilemmas_GetDilemma());
        career.CallAndGetRefusal(server => server.Dilemmas_GetTutorialDilemma());
        for (var race = 0; race < DilemmaBuilder.RacesBetweenDilemmas; race++) career.Race(5, 6);
        career.Call(server => server.Dilemmas_GetDilemma());
        career.Call(server => server.Dilemmas_SelectOutcome(new()));
        career.CallAndGetRefusal(server => server.Dilemmas_GetDilemma());
    }

    /// <summary>
    /// Press questions must fit the race: none about a slow pit stop that never happened, or an upgrade
    /// of a part that is already perfect. No question is repeated before all others were asked.
    /// </summary>
    [Fact]
    public void Press_questions_fit_the_race_and_are_not_repeated_too_soon()
    {
        using var career = new TestCareer();
        var askedQuestions = new List<int>();
        // Twice as many rounds as there are questions in the content makes sure that the fitting
        // questions run out and repeats begin, however few of them fit this account.
        for (var i = 0; i < 2 * career.Server.Content.Dilemmas.Count; i++)
        {
            career.EditAccount(account =>
            {
                // Zero races left makes a question due without racing, and zero stops leaves
                // nothing for a pit stop question to refer to. Both are set again in each round,
                // because answering a question starts a new wait.
                account.Dilemmas.Races = 0;
                account.Dilemmas.Stops = 0;
                // With the engineer at 20 and both drivers at level 10, a reward of engineer
                // performance or driver experience would be worthless, so options that offer
                // either must not appear.
                account.Headquarters.Engineer!.performance = 20;
                foreach (var driverInCar in account.CurrentTeam.Drivers)
                    account.Driver(driverInCar.ItemId).State.Level = 10;
            });
            var question = career.Call(server => server.Dilemmas_GetDilemma()).Dilemma;
            Assert.DoesNotContain(question.criteria, criteria => criteria.criteria == "Stops");
            Assert.DoesNotContain(question.options,
                option => option.outcome.EngineerPerf > 0 || option.outcome.XPBoth > 0);
            askedQuestions.Add(question.ID);
            career.Call(server => server.Dilemmas_SelectOutcome(new()));
        }
        // If n different questions were asked in all, the first n must all differ. With 5 fitting
        // questions, for example, a repeat among the first five would leave fewer than 5 distinct
        // ones there and fail the test.
        var questionCount = askedQuestions.Distinct().Count();
        Assert.Equal(questionCount, askedQuestions.Take(questionCount).Distinct().Count());
        // Neighbours are compared as well because the check above doesn't cover the seam between
        // two rounds, where the last question of one round could be the first of the next.
        Assert.All(askedQuestions.Zip(askedQuestions.Skip(1)), pair => Assert.NotEqual(pair.First, pair.Second));
    }

    /// <summary>
    /// The tutorial race is refused at first, and becomes possible only when the series is set to 0
    /// and the flag for the finished tutorial is cleared. Repeated starts and repeated results must
    /// then bring one payment in total.
    /// </summary>
    [Fact]
    public void Tutorial_races_pay_only_once_and_are_only_possible_during_the_tutorial()
    {
        using var career = new TestCareer();
        var tutorialRequest = new RequestJoinChampionship { ChampionshipID = ChampionshipData.TutorialChampionshipID };
        career.CallAndGetRefusal(server => server.Championship_JoinChampionship(tutorialRequest));

        // The membership is bought in series 2 before the account is put back into the tutorial,
        // so the checks of money and materials also cover a player who is a member.
        career.EditAccount(account => (account.Player[CurrencyType.Tokens], account.CareerProgress.Series) = (260, 2));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        career.EditAccount(account =>
        {
            account.CareerProgress.Series = 0;
            account.Player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, false);
        });
        career.Call(server => server.Championship_JoinChampionship(tutorialRequest));
        career.CallAndGetRefusal(server =>
            server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        // The list begins with the balance before the race. One payment therefore gives two
        // distinct values, such as a, b, b, b, b, and a second payment would add a third.
        var money = new List<int> { career.Money };
        // Unlike the money, materials are recorded only after the first result. A single distinct
        // value means that the three later results added none.
        var materials = new List<int>();
        for (var i = 0; i < 4; i++)
        {
            // The race is run twice, and each result is sent twice.
            if (i % 2 == 0)
                career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
            career.Call(server => server.PostRace_SinglePlayerResult(new() { D1Pos = 1, D2Pos = 2 }));
            career.Call(server => server.PostRace_ProcessResults());
            money.Add(career.Money);
            career.EditAccount(account => materials.Add(account.Materials.DevItems.Sum()));
        }
        Assert.Equal(2, money.Distinct().Count());
        Assert.Single(materials.Distinct());
        // PrizeMoney is requested although it is missing from the expected list: zero entries are
        // filtered out, so the comparison fails if the tutorial adds to that statistic. Podiums is
        // 2 for one race because both drivers finish on the podium.
        var raceStatistics = career
            .SendRequest(new GetStatisticsRequest(["Races", "WeeklyRaces", "Wins", "Podiums", "PrizeMoney"])).Statistics
            .Where(entry => entry.Value != 0);
        Assert.Equal([("Podiums", 2), ("Races", 1), ("WeeklyRaces", 1), ("Wins", 1)],
            raceStatistics.Select(entry => (entry.StatisticName, entry.Value)).Order());
        // Although the race was run twice, it counts only once for the season pass and the drivers' contracts.
        Assert.Equal((1, 13),
            (career.Data(PlayerDataKeys.SEASON_PASS_DATA).totalValue, career.Driver("DC18").ContractRaceCount));
    }

    [Fact]
    public void The_next_race_can_only_be_entered_when_the_previous_one_is_over()
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        // RaceStillOn is 0 when the next race can be entered. Any other value means that the
        // server took no fee because the previous race isn't over yet.
        PayForRaceResult Pay() => career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));

        // A player who closed his game during the race gets its result at the next start, and can enter another race.
        Assert.Equal(0, Pay().RaceStillOn);
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        career.Call(server =>
            server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }));
        career.Call(server => server.PostRace_ProcessResults());
        // The balance is read after the result was paid, so a fee taken by the following attempt
        // would show up as a difference.
        var money = career.Money;
        Assert.Equal(80, Pay().RaceStillOn);
        Assert.Equal(money, career.Money);
        career.CallAndGetRefusal(server => server.Championship_GoRacing(new() { GameMode = 1 }));

        // Neither a clock that was set back nor a race that was given up keeps the player from entering the next race.
        career.Clock.ShiftTime(TimeSpan.FromDays(-1));
        // The first round follows the clock change and the second follows the forfeit at the end
        // of the first, so one loop checks both cases.
        for (var i = 0; i < 2; i++)
        {
            Assert.Equal(0, Pay().RaceStillOn);
            career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
            career.Call(server => server.PostRace_ForfeitRace());
        }
    }

    /// <summary>
    /// The stored fee belongs to one mode and one class, and a later payment takes the place of the
    /// earlier one. Series 1 is needed because exhibition races are still locked in a new career.
    /// </summary>
    [Fact]
    public void An_entry_fee_is_valid_only_for_its_own_race()
    {
        using var career = new TestCareer(series: 1);
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Championship }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
        // Paying for an exhibition race while the championship race is running makes the
        // championship fee invalid. The result of that race is then refused, and no match criteria
        // are found for its mode.
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        Assert.Contains("fee",
            career.CallAndGetRefusal(server =>
                server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) })));
        Assert.Null(career.Server.Matches.GetMatchCriteria(career.Login.PlayerId, GameModes.Championship));
        // If the player pays for another race while he waits for a match, the match can't begin.
        foreach (var mode in new[] { GameModes.Championship, GameModes.Exhibition })
            Assert.Throws<NoEligiblePlayersException>(() =>
                career.Server.Matches.Open("server", "match", new(mode, 1, -1, -1), [career.Login.PlayerId]));

        // Moving the account to the next championship changes the class after the exhibition fee
        // was paid, so this fee no longer admits the player, although its mode is right.
        career.EditAccount(account => account.CareerProgress.Championship++);
        Assert.Contains("another class",
            career.CallAndGetRefusal(server =>
                server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition })));
    }

    /// <summary>
    /// The text of the refusal is checked too, so a call that fails for some unrelated reason
    /// doesn't pass as a refusal of the test function.
    /// </summary>
    [Fact]
    public void Functions_for_test_servers_are_refused()
    {
        using var career = new TestCareer();
        foreach (var function in new Action<IServerFunctions>[]
            { server => server.Debug_DailyLogin_NextDay(), server => server.GMA_TICK() })
            Assert.Contains("test server", career.CallAndGetRefusal(function));
    }

    [Fact]
    public void Features_of_later_series_are_refused_until_they_are_unlocked()
    {
        using var career = new TestCareer();
        // An applicant is placed in slot 0, so that hiring is refused because of the lock and not
        // because the slot is empty.
        career.EditAccount(account => account.Headquarters.Applicants =
            [EngineerApplicants.CreateApplicant(account, new())]);
        Action<IServerFunctions>[] lockedActions =
        [
            server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }),
            server => server.Projects_StartProject(new() { ProjectID = 10 }),
            server => server.Engineer_HireEngineer(new() { ApplicantSlot = 0 }),
            server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = "EC0" }),
        ];
        foreach (var action in lockedActions) Assert.Contains("haven't unlocked", career.CallAndGetRefusal(action));
        foreach (var mode in new[] { GameModes.Exhibition, GameModes.Event, GameModes.Tournament })
            Assert.Contains("haven't unlocked",
                career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = (int)mode })));
    }

    /// <summary>
    /// The fee is paid and the race begun in the old class, and only then does the player join the
    /// new one. The order matters: joining first would make this an ordinary race of the new class.
    /// </summary>
    [Fact]
    public void A_race_entered_before_a_promotion_does_not_count_in_the_new_class()
    {
        using var career = new TestCareer();
        // Winning with both cars is repeated until a result reports the promotion, so the test
        // doesn't depend on how many wins the class demands.
        while (!career.Race(1, 2).RewardsResult.Promoted) { }
        career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        career.Call(server => server.Championship_JoinChampionship(new() { ChampionshipID = 1 }));
        career.Call(server =>
            server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }));
        Assert.False(career.Call(server => server.PostRace_ProcessResults()).RewardsResult.Promoted);
    }

    /// <summary>
    /// A race that is given up at once doesn't count, because players could otherwise
    /// leave races just to get the next press question, which brings a reward.
    /// </summary>
    [Theory]
    [InlineData(GameModes.PlayWithFriends, 120, 0)]
    [InlineData(GameModes.Tournament, 120, 0)]
    [InlineData(GameModes.Championship, 5, 0)]
    [InlineData(GameModes.Championship, 120, 0, false)]
    [InlineData(GameModes.Championship, 120, 1)]
    public void A_race_that_was_given_up_counts_only_if_it_was_paid_for_and_lasted_long_enough(GameModes mode,
        int seconds, int expectedRaceCount, bool hasBegun = true)
    {
        // The rows differ from the last one, which counts, in one respect each: another mode, only
        // 5 seconds on the track, or a race that was paid for but never begun.
        using var career = new TestCareer();
        career.EditAccount(account => NewAccount.StartInSeries(account, 4));
        // The clock is held three hours into the first race day of the next tournament, so a
        // tournament race can be entered no matter when the test runs.
        career.Clock.Hold(TournamentSchedule.GetRaceDayStart(TournamentSchedule.At(career.Clock.UtcNow).ID + 1, 0)
            .AddHours(3));
        if (mode != GameModes.PlayWithFriends)
            career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)mode }));
        if (hasBegun) career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)mode }));
        career.Clock.ShiftTime(TimeSpan.FromSeconds(seconds));
        var forfeitReply = career.Call(server => server.PostRace_ForfeitRace());
        // Both counters run down by one for a race that counts. In the last row, the contract
        // falls from 14 to 13 and the wait for a press question is one race shorter; in the other
        // rows both stay as they were.
        Assert.Equal((DilemmaBuilder.RacesBetweenDilemmas - expectedRaceCount, 14 - expectedRaceCount),
            (forfeitReply.DilemmaRaces, career.Driver("DC18").ContractRaceCount));
    }

    /// <summary>The player's game and the match server both report that he has left, in any order.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Leaving_a_match_is_counted_once_whether_the_game_or_the_server_reports_it_first(bool isServerFirst)
    {
        using var career = new TestCareer(series: 1);
        var mode = GameModes.Exhibition;
        var player = career.Login.PlayerId;
        var contract = career.Driver("DC18").ContractRaceCount;
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)mode }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)mode }));
        // The match can be opened only now, because its criteria come from the fee that the player
        // has paid.
        var match = career.Server.Matches.Open("server", "match", career.Server.Matches.GetMatchCriteria(player, mode)!,
            [player]);
        // Two minutes are long enough for an abandoned race to count. If it didn't count at all,
        // the test couldn't tell one report from two.
        career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
        if (isServerFirst) career.Server.Matches.RemovePlayer(match, player);
        var forfeitReply = career.Call(server => server.PostRace_ForfeitRace());
        if (!isServerFirst) career.Server.Matches.RemovePlayer(match, player);
        // The stored contract and the one in the reply must both be one race shorter. When the
        // server reports first, the forfeit changes nothing more, but its reply still has to carry
        // the reduced number.
        Assert.Equal((contract - 1, contract - 1),
            (career.Driver("DC18").ContractRaceCount,
                forfeitReply.driverContracts.Find(driver => driver.ID == "DC18")!.contract));
    }

    /// <summary>On a poor connection, a call can arrive after the player has begun his next race.</summary>
    [Fact]
    public void Late_calls_about_a_race_do_not_affect_the_next_one()
    {
        using var career = new TestCareer();
        // The number of the first fee is kept, because the late calls below use it to say which
        // race they are about.
        var last = EnterRace();
        Assert.Equal(1, FinishRace(1, 2).D1P);
        // The second race has to be running when the late calls arrive; otherwise there would be
        // nothing for them to disturb.
        EnterRace();
        foreach (var function in new Action<IServerFunctions>[]
            {
                server => server.PostRace_ForfeitRace(),
                server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }),
                server => server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = 1 }),
                server => server.Championship_HasRaceFeesToRefund(),
                server => server.Championship_RefundRaceFees(),
            })
        {
            var lateCall = ServerRequestBuilder.FromCall(function);
            // Each request carries the number of the finished race, which lets the server tell it
            // from a call about the current one.
            lateCall.Request.race = last;
            Assert.NotEqual("true", career.SendRequest(lateCall.ToRequest()).FunctionResult);
        }
        var result = FinishRace(3, 4);
        // Position 3 shows that the late result of 1 and 2 wasn't taken for this race, and index 0
        // shows that the late start with index 1 didn't replace its data.
        Assert.Equal((3, 0), (result.D1P, result.RaceIndex));

        long? EnterRace()
        {
            // Right after a finished race, PayForRace only answers that the race is still on. The
            // two minutes let this wait run out, so the reply contains a fee.
            career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
            var fee = career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).Fee!;
            career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
            return fee.Number;
        }

        RewardsResult FinishRace(int first, int second)
        {
            career.Call(server =>
                server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(first, second)) }));
            return career.Call(server => server.PostRace_ProcessResults()).RewardsResult;
        }
    }

    /// <summary>
    /// Three cases are kept apart: a driver who was never signed can't join the team, one who
    /// hasn't accepted an offer can't be hired, and one whose contract has run out may stay in the
    /// team but blocks the entry fee until he renews.
    /// </summary>
    [Fact]
    public void Drivers_without_a_contract_cannot_race()
    {
        using var career = new TestCareer();
        var race = new RequestPayForRace { GameMode = 1 };
        var deck = new RequestSubmitTeam
            { Drivers = ["DC18", "DC41"], Strategies = ["MC4", "MC20"], Engines = ["EC0", "EC0"] };
        Assert.Contains("no contract with you", career.CallAndGetRefusal(server => server.Team_SubmitTeam(deck)));
        Assert.Contains("accepted",
            career.CallAndGetRefusal(server =>
                server.Driver_HireDriver(new() { DriverID = "DC41", DriverToReplaceID = "DC40" })));

        career.EditAccount(account => account.Driver("DC40").State.ContractRaceCount = 0);
        deck.Drivers[1] = "DC40";
        // Without a contract, a driver may be in the team, but not race.
        career.Call(server => server.Team_SubmitTeam(deck));
        Assert.Contains("contract", career.CallAndGetRefusal(server => server.Championship_PayForRace(race)));
        career.Call(server => server.Driver_RenewContract(new() { DriverID = "DC40" }));
        career.Call(server => server.Championship_PayForRace(race));
    }

    [Fact]
    public void A_player_cannot_switch_to_a_banned_strategy_after_paying_the_entry_fee()
    {
        using var career = new TestCareer();
        var bannedStrategy = "";
        career.EditAccount(account =>
        {
            NewAccount.StartInSeries(account, 2);
            // The banned strategy is looked up instead of written down, because the bans change
            // from week to week. It is then given to the player, so that a refusal can't be due to
            // a card he doesn't own.
            bannedStrategy = WeeklyStrategyBans.GetBannedStrategies(account, 2).First();
            account.GiveInventoryItem(bannedStrategy);
        });
        var deck = new RequestSubmitTeam
            { Drivers = ["DC18", "DC40"], Strategies = [bannedStrategy, "MC20"], Engines = ["EC0", "EC0"] };
        // For a race with friends, the server stores an entry fee of 0. This fee mustn't keep the player
        // from choosing a banned strategy, because races with friends allow all strategies.
        career.EditAccount(account => account.Player.Set(PrivateDataKeys.EntryFee,
            new PaidFee { Mode = VLTShared.GameModes.PlayWithFriends }));
        career.Call(server => server.Team_SubmitTeam(deck));
        // The banned strategy is on the car, so the payment is answered with UsingBannedStrats.
        // The player can still change his team afterwards, as the next call does.
        Assert.True(career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).UsingBannedStrats);
        career.Call(server => server.Team_SubmitTeam(new()
            { Drivers = deck.Drivers, Strategies = ["MC4", "MC20"], Engines = deck.Engines }));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        // The deck that was accepted above is refused now, because a championship fee has been
        // paid with a permitted team.
        Assert.Contains("banned", career.CallAndGetRefusal(server => server.Team_SubmitTeam(deck)));

        // A strategy that was fitted before its ban may stay on the car until the player pays for the next race.
        career.EditAccount(account => account.CurrentTeam.Strategies[0].ItemId = bannedStrategy);
        // The same deck is accepted again despite the paid fee, since the banned strategy is
        // already on the car and the call doesn't bring in a new one. The next payment still
        // reports it.
        career.Call(server => server.Team_SubmitTeam(deck));
        Assert.True(career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).UsingBannedStrats);
    }

    /// <summary>
    /// Help is given when the server restarts and the player can neither pay a fee nor renew a
    /// contract. Three restarts without a race give help, 0 and 0; after one more race, the help is
    /// paid again.
    /// </summary>
    [Fact]
    public void A_player_without_money_gets_help_only_once_for_each_race()
    {
        using var career = new TestCareer();

        void SpendEverything() => career.EditAccount(account =>
        {
            account.Player[CurrencyType.Money] = 0;
            account.Driver("DC18").State.ContractRaceCount = account.Driver("DC40").State.ContractRaceCount = 0;
        });

        var moneyAfterRestarts = new int[3];
        for (var start = 0; start < moneyAfterRestarts.Length; start++)
        {
            SpendEverything();
            career.RestartServer();
            moneyAfterRestarts[start] = career.Money;
        }
        // The help is enough for an entry fee and for one of the two contracts.
        const int help = TestCareer.EntryFee + TestCareer.RenewalCost;
        Assert.Equal([help, 0, 0], moneyAfterRestarts);

        // Two contract races and exactly one entry fee are enough to run the race that makes the
        // player eligible for help again.
        career.EditAccount(account =>
            account.Driver("DC18").State.ContractRaceCount = account.Driver("DC40").State.ContractRaceCount = 2);
        career.EditAccount(account => account.Player[CurrencyType.Money] = TestCareer.EntryFee);
        career.Race(1, 2);
        SpendEverything();
        career.RestartServer();
        Assert.Equal(help, career.Money);
    }

    /// <summary>
    /// The tutorial ends with the first championship race, even if the game never reports the last step.
    /// </summary>
    [Fact]
    public void The_advantages_of_the_tutorial_end_with_the_first_championship_race()
    {
        using var career = new TestCareer();
        var worstOffer = new RequestOfferDriverContract { Option0 = 1, Option3 = 4 };
        // The account is put back to the step before 26, with the tutorial unfinished, so the next
        // report of step 26 is its first.
        career.EditAccount(account =>
        {
            account.Player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, false);
            account.Player.Set(PlayerDataKeys.CHECKPOINT_DATA_KEY, 25);
            account.Driver("DC18").State.XP = 5000;
        });
        // Step 26 gives the first driver experience, but only once.
        for (var i = 0; i < 2; i++) career.Call(server => server.Tutorials_OnTutorialSeen(new() { tutorialID = 26 }));
        // One gift of 250 takes the experience from 5000 to 5250. If the repeated report counted,
        // it would be 5500.
        Assert.Equal(5250, career.Driver("DC18").XP);
        var level = new RequestUpgradeDriver { cardID = "DC18", stats = [1, 1, 1, 1, 1, 1] };
        career.Call(server => server.Driver_UpgradeDriver(level));
        Assert.Equal(300, career.Money);

        var money = career.Race(1, 2).RewardsResult.Rewards!.MN;
        career.Call(server => server.Driver_UpgradeDriver(level));
        // The balance can be below the prize only if the upgrade was charged: a free one would
        // leave at least the whole prize.
        Assert.True(career.Money < money);
        career.CallAndGetRefusal(server =>
            server.Championship_JoinChampionship(new() { ChampionshipID = ChampionshipData.TutorialChampionshipID }));

        // In the tutorial, drivers accept any offer until the first new driver has
        // signed. Drivers of the team who renew their contracts don't count as new.
        foreach (var (hiredDriver, replacedDriver) in new[] { ("DC18", "DC18"), ("DC41", "DC40"), ("DC25", "") })
        {
            worstOffer.DriverID = hiredDriver;
            // An empty replacedDriver marks the offer that must fail. DC18 only renews and DC41 is
            // the first new driver, so both accept; DC25 would be the second new one and refuses.
            Assert.Equal(replacedDriver != "",
                career.Call(server => server.Tutorials_OfferContract(worstOffer)).driverContract.Success);
            if (replacedDriver != "")
                career.Call(server =>
                    server.Driver_HireDriver(new() { DriverID = hiredDriver, DriverToReplaceID = replacedDriver }));
        }

        // After the player has taken back the driver he had replaced, the game announces this once more.
        career.EditAccount(account => account.CurrentTeam.Drivers[1].ItemId = "DC40");
        // The offer still names DC25, the last driver of the loop. He refused it a moment ago and
        // accepts it now, because the team consists of its first two drivers again.
        Assert.True(career.Call(server => server.Tutorials_OfferContract(worstOffer)).driverContract.Success);
    }

    [Fact]
    public void A_driver_cannot_be_hired_for_both_cars()
    {
        using var career = new TestCareer();
        career.Call(server => server.Driver_ResetContract(new() { DriverID = "DC18" }));
        career.Call(server =>
            server.Driver_OfferContract(new()
                { DriverID = "DC18", Option0 = 1, Option1 = 4, Option2 = 0, Option3 = 0 }));
        // The deal is set by hand, so the hiring below depends only on the car. DC18 is refused
        // for the car of DC40 but accepted for his own, which shows that the contract itself was
        // valid.
        career.EditAccount(account => account.Driver("DC18").State.DealPoint = 1);
        career.CallAndGetRefusal(server =>
            server.Driver_HireDriver(new() { DriverID = "DC18", DriverToReplaceID = "DC40" }));
        career.Call(server => server.Driver_HireDriver(new() { DriverID = "DC18", DriverToReplaceID = "DC18" }));
        Assert.Equal(["DC18", "DC40"], career.Data(PlayerDataKeys.DECK_NAME).Drivers.Select(driver => driver.ItemId));
    }

    /// <summary>
    /// The patience left after a poor offer must be the same in the reply to the reset. Otherwise a
    /// player could make offers and start again without limit.
    /// </summary>
    [Fact]
    public void Restarting_contract_talks_does_not_restore_a_drivers_patience()
    {
        using var career = new TestCareer();
        var worstOffer = new RequestOfferDriverContract { DriverID = "DC25", Option0 = 1, Option3 = 4 };
        var left = career.Call(server => server.Driver_OfferContract(worstOffer)).driverContract.Patience;
        Assert.Equal(left,
            career.Call(server => server.Driver_ResetContract(new() { DriverID = "DC25" })).driverContract.Patience);
    }

    /// <summary>
    /// The values lie on both sides of the valid range. The largest integer also covers code that
    /// adds to the slot before comparing it, since the sum could wrap around to a negative number.
    /// </summary>
    [Theory]
    [InlineData(-1)]
    [InlineData(int.MaxValue)]
    public void An_engine_mode_can_only_be_chosen_for_an_existing_slot(int slot)
    {
        using var career = new TestCareer();
        career.CallAndGetRefusal(server =>
            server.Engines_ChooseEngineMode(new() { ItemId = "EC0", EngineModeSlot = slot }));
    }

    [Theory]
    [InlineData("Night\u200BShift")] // an invisible character
    [InlineData("\u202Etfihs")] // reverses the direction of the text
    [InlineData("Shift\u3164")]
    [InlineData("a\u0301\u0301\u0301\u0301bc")]
    [InlineData("n\u00EFght SHIFT")] // differs from a taken name only in case and accent
    [InlineData("\uFF2E\uFF49ght Shift")] // differs from a taken name only in width
    [InlineData("N\u0456ght Shift")] // a Cyrillic letter
    [InlineData("Team Nazi")]
    public void Misleading_and_insulting_names_are_refused(string name)
    {
        using var career = new TestCareer();
        // The second client uses the same server, so both players share one set of names. It has
        // to take "Night Shift" first, because several of the rows are refused only for their
        // likeness to that name.
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.SendRequest(other, new LoginRequest("other-device"));
        TestCareer.SendRequest(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Throws<RequestFailedException>(() => career.SendRequest(new UpdateDisplayNameRequest(name)));
        // These names are valid, although some contain the letters of an insult.
        foreach (var validName in new[] { "Équipe Ñandú", "Super Apex", "Drapeau", "Команда GT", "Red\u00A0Wolf" })
            career.SendRequest(new UpdateDisplayNameRequest(validName));
    }

    /// <summary>
    /// While the clock shows a wrong date, the progress of the current day and week is kept,
    /// and rewards that were already collected can't be collected again.
    /// </summary>
    [Theory]
    [InlineData(-60)]
    [InlineData(60)]
    public void A_wrong_clock_neither_loses_progress_nor_pays_rewards_twice(int days)
    {
        using var career = new TestCareer();
        // Each kind of progress gets a value that is easy to recognise: 13 for the season pass,
        // one completed engine and 47 tournament points. A reset would be visible in any of them.
        career.EditAccount(account =>
        {
            SeasonPasses.GetCurrentProgress(account).totalValue = 13;
            (account.CareerProgress.Series, account.CareerProgress.Championship) = (6, 64);
            CustomBuiltEngines.GetCurrentEngine(account).Data.Completed.Add(new());
            Tournaments.AddResult(account,
                new() { Tournament = TournamentSchedule.At(account.Now).ID, Points = 47 }, 1);
        });
        string[] progressKeys = ["SeasonPassData", "CustomEngine", "TournamentData"];
        var previousProgress = career.SendRequest(new GetReadOnlyDataRequest(progressKeys)).Data;
        var tokens = new List<int>();
        // Each round moves the clock away, restarts, tries to collect, moves it back and restarts
        // again. Tokens are noted only at the end of a round, so a reward may be paid in the first
        // one, but a repeat in the second or third would change the balance.
        for (var i = 0; i < 3; i++)
        {
            career.Clock.ShiftTime(TimeSpan.FromDays(days));
            career.RestartServer();
            career.Call(server => server.CustomEngine_MarkAsSeen());
            career.Call(server => server.Tournament_GetResults());
            career.Clock.ShiftTime(TimeSpan.FromDays(-days));
            career.RestartServer();
            career.Call(server => server.CustomEngine_TryFinishBuild());
            tokens.Add(career.Tokens);
        }
        Assert.Single(tokens.Distinct());
        var currentProgress = career.SendRequest(new GetReadOnlyDataRequest(progressKeys)).Data;
        // Tournament data must be the same text as before, while for the engine and the season
        // pass only the completed build and the total are compared.
        Assert.Equal(previousProgress["TournamentData"], currentProgress["TournamentData"]);
        Assert.Single(Json.Read<CustomEngine>(currentProgress["CustomEngine"]).Data.Completed);
        Assert.Equal(13, Json.Read<PlayerSeasonPassData>(currentProgress["SeasonPassData"]).totalValue);
    }

    [Fact]
    public void Daily_deals_and_drivers_moods_do_not_last_longer_after_the_clock_was_set_back()
    {
        using var career = new TestCareer();
        // The deal is bought and the mood given while the clock is 20 days ahead. Once it is set
        // back, end times that were left unchanged would lie about 20 days in the future.
        career.Clock.ShiftTime(TimeSpan.FromDays(20));
        var dailyDeal = career.Call(server => server.Store_GetDailyDeals())[0];
        // A free deal has no prices, and FirstOrDefault then returns a pair with a null key and
        // the value 0. The purchase below turns this into a price of 0 PT.
        var price = career.SendRequest(new GetStoreItemsRequest(dailyDeal.StoreID)).Store
            .Find(item => item.ItemId == dailyDeal.ItemID)!.VirtualCurrencyPrices.FirstOrDefault();
        career.SendRequest(new PurchaseItemRequest(dailyDeal.ItemID, price.Key ?? "PT", (int)price.Value,
            dailyDeal.StoreID));
        career.EditAccount(account => TemporaryTraits.Give(account, "DC18", 20));
        career.Clock.ShiftTime(TimeSpan.FromDays(-20));
        career.RestartServer();
        Assert.Empty(career.Data(PlayerDataKeys.STORE_DATA).DealEndTimes);
        Assert.True(career.Driver("DC18").TemporaryTraits.Single().GetTimeLeft(career.Clock.UtcNow)
            <= TimeSpan.FromHours(1));
    }

    [Fact]
    public void A_membership_pays_once_a_day_even_if_it_is_extended_or_replaced()
    {
        using var career = new TestCareer();
        // The 1000 tokens cover both purchases of 260. Series 5 lies just below the top tier,
        // which the account reaches later in the test.
        career.EditAccount(account => (account.Player[CurrencyType.Tokens], account.CareerProgress.Series) = (1000, 5));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        Assert.True(Collect());
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        Assert.False(Collect());
        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        Assert.True(Collect());

        // A player who reaches the top tier gets a lifetime membership. If he has
        // already collected today's membership reward, he gets no second one.
        career.EditAccount(account =>
            (account.CareerProgress.Series, account.CareerProgress.HasJoinedSeries) = (6, false));
        career.Call(server => server.Championship_JoinChampionship(new() { ChampionshipID = 64 }));
        Assert.False(Collect());
        // Nothing is bought during these 90 days, so daily payments to the end show that the
        // membership doesn't run out. The second attempt on each day must fail.
        for (var day = 0; day < 90; day++)
        {
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
            Assert.True(Collect());
            Assert.False(Collect());
        }
        // Counted from the last paid day, the clock goes to day 30, back to day 1 and again to day
        // 30. The first two are unpaid and pay, but the third was paid already. Remembering only
        // the latest payment, on day 1, would pay day 30 twice.
        foreach (var (days, isPaymentDue) in new[] { (30, true), (-29, true), (29, false) })
        {
            career.Clock.ShiftTime(TimeSpan.FromDays(days));
            Assert.Equal(isPaymentDue, Collect());
        }

        bool Collect() => career.Call(server => server.VIP_CollectReward()).Success;
    }

    /// <summary>
    /// With the clock 400 days ahead, the membership is over and disappears from the inventory and
    /// from the profile. It must return once the date is right again, so an expired membership may
    /// be hidden but not deleted for good.
    /// </summary>
    [Fact]
    public void A_paid_membership_is_not_lost_when_the_server_clock_is_wrong_for_a_while()
    {
        using var career = new TestCareer();
        career.EditAccount(account => (account.Player[CurrencyType.Tokens], account.CareerProgress.Series) = (260, 2));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        career.Clock.ShiftTime(TimeSpan.FromDays(400));
        career.RestartServer();
        Assert.DoesNotContain(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.Equal(VIPStatus.NotVIP, GetMembershipStatusShownToOthers());
        career.Clock.ShiftTime(TimeSpan.FromDays(-400));
        career.RestartServer();
        Assert.Contains(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.Equal(VIPStatus.GoldVIP, GetMembershipStatusShownToOthers());

        // Other players see the status through the profile's tags, which are read with the
        // career's clock, so the same purchase can give a different status at another date.
        VIPStatus GetMembershipStatusShownToOthers() => VipTagSerializer.Read(career.Login.Payload.Profile.Tags,
            career.Clock.UtcNow);
    }
}

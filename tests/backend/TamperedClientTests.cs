using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Requests that only a tampered game would send. The backend refuses them, or they bring no advantage.</summary>
public class TamperedClientTests
{
    [Fact]
    public void An_update_pays_once_and_only_when_there_was_one()
    {
        using var career = new TestCareer();
        void Claim(string version) => career.Call(server => server.Version_UpdateUserVersionDataAndCheckForReward(new() { userVersionData = new() { userClientVersion = version } }));
        career.Call(server => server.Version_SetSoftUpdateRewardData());
        Claim("2099.1.0");
        Assert.Equal(25, career.Tokens);

        career.ChangeRecord(call => call.Player.Set("$newestVersion", "2023.9.0"));
        for (var i = 0; i < 3; i++)
        {
            career.Call(server => server.Version_SetSoftUpdateRewardData());
            Claim("2024.1.0");
        }
        Assert.Equal(35, career.Tokens);
    }

    [Fact]
    public void A_question_comes_after_so_many_races()
    {
        using var career = new TestCareer();
        career.CallRefused(server => server.Dilemmas_GetDilemma());
        career.CallRefused(server => server.Dilemmas_GetTutorialDilemma());
        for (var race = 0; race < DilemmaFunctions.RacesBetween; race++) career.Race(5, 6);
        career.Call(server => server.Dilemmas_GetDilemma());
        career.Call(server => server.Dilemmas_SelectOutcome(new()));
        career.CallRefused(server => server.Dilemmas_GetDilemma());
    }

    /// <summary>
    /// Press questions must fit the race: none about a slow pit stop that never happened, or an upgrade
    /// of a part that is already perfect. No question is repeated before all others were asked.
    /// </summary>
    [Fact]
    public void Questions_are_true_and_take_turns()
    {
        using var career = new TestCareer();
        var asked = new List<int>();
        for (var i = 0; i < 2 * career.Server.Content.Dilemmas.Count; i++)
        {
            career.ChangeRecord(call =>
            {
                (call.Dilemmas.Races, call.Dilemmas.Stops, call.Headquarters.Engineer!.performance) = (0, 0, 20);
                foreach (var seat in call.Deck.Drivers) call.Driver(seat.ItemId).State.Level = 10;
            });
            var question = career.Call(server => server.Dilemmas_GetDilemma()).Dilemma;
            Assert.DoesNotContain(question.criteria, criteria => criteria.criteria == "Stops");
            Assert.DoesNotContain(question.options, option => option.outcome.EngineerPerf > 0 || option.outcome.XPBoth > 0);
            asked.Add(question.ID);
            career.Call(server => server.Dilemmas_SelectOutcome(new()));
        }
        var kinds = asked.Distinct().Count();
        Assert.Equal(kinds, asked.Take(kinds).Distinct().Count());
        Assert.All(asked.Zip(asked.Skip(1)), pair => Assert.NotEqual(pair.First, pair.Second));
    }

    [Fact]
    public void Trial_races_end_with_the_first_steps_and_pay_once_each()
    {
        using var career = new TestCareer();
        var trial = new RequestJoinChampionship { ChampionshipID = ChampionshipData.TutorialChampionship };
        career.CallRefused(server => server.Championship_JoinChampionship(trial));

        career.ChangeRecord(call => (call.Player[CurrencyType.Tokens], call.CareerProgress.Series) = (260, 2));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        career.ChangeRecord(call =>
        {
            call.CareerProgress.Series = 0;
            call.Player.Set("TutorialsFinished", false);
        });
        career.Call(server => server.Championship_JoinChampionship(trial));
        career.CallRefused(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var (money, materials) = (new List<int> { career.Money }, new List<int>());
        for (var i = 0; i < 4; i++)
        {
            // The race is run twice, and each result is sent twice.
            if (i % 2 == 0) career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
            career.Call(server => server.PostRace_SinglePlayerResult(new() { D1Pos = 1, D2Pos = 2 }));
            career.Call(server => server.PostRace_ProcessResults());
            money.Add(career.Money);
            career.ChangeRecord(call => materials.Add(call.Materials.DevItems.Sum()));
        }
        Assert.Equal(2, money.Distinct().Count());
        Assert.Single(materials.Distinct());
        var counted = career.SendRequest(new GetStatisticsRequest(["Races", "WeeklyRaces", "Wins", "Podiums", "PrizeMoney"])).Statistics.Where(entry => entry.Value != 0);
        Assert.Equal([("Podiums", 2), ("Races", 1), ("WeeklyRaces", 1), ("Wins", 1)], counted.Select(entry => (entry.StatisticName, entry.Value)).Order());
        // The second run counts neither for the season pass nor for the drivers' contracts.
        Assert.Equal((1, 13), (career.Data<PlayerSeasonPassData>("SeasonPassData").totalValue, career.Driver("DC18").ContractRaceCount));
    }

    [Fact]
    public void Nobody_drives_three_races_in_the_time_of_two()
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        PayForRaceResult Pay() => career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));

        // A player who closed his game during the race gets its result at the next start, and can enter another race.
        Assert.Equal(0, Pay().RaceStillOn);
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        career.Call(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }));
        career.Call(server => server.PostRace_ProcessResults());
        var money = career.Money;
        Assert.Equal(80, Pay().RaceStillOn);
        Assert.Equal(money, career.Money);
        career.CallRefused(server => server.Championship_GoRacing(new() { GameMode = 1 }));

        // Neither a clock that was set back nor a race that was given up keeps the player from entering the next race.
        career.Clock.Move(TimeSpan.FromDays(-1));
        for (var i = 0; i < 2; i++)
        {
            Assert.Equal(0, Pay().RaceStillOn);
            career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
            career.Call(server => server.PostRace_ForfeitRace());
        }
    }

    [Fact]
    public void Nobody_races_on_the_fee_of_another_race()
    {
        using var career = new TestCareer(series: 1);
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Championship }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        Assert.Contains("fee", career.CallRefused(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) })));
        Assert.Null(career.Server.Matches.GetCriteria(career.Login.PlayerId, GameModes.Championship));
        // A match can't begin, either, if the player has paid for another race while he waited.
        foreach (var mode in new[] { GameModes.Championship, GameModes.Exhibition })
            Assert.Throws<InvalidOperationException>(() => career.Server.Matches.Open("server", "match", new(mode, 1, -1, -1), [career.Login.PlayerId]));

        career.ChangeRecord(call => call.CareerProgress.Championship++);
        Assert.Contains("another class", career.CallRefused(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition })));
    }

    [Fact]
    public void What_a_later_series_opens_stays_closed_until_then()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => call.Headquarters.Applicants = [StaffFunctions.Applicant(call, new())]);
        Action<IServerFunctions>[] wishes =
        [
            server => server.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }), server => server.Projects_StartProject(new() { ProjectID = 10 }),
            server => server.Engineer_HireEngineer(new() { ApplicantSlot = 0 }), server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = "EC0" }),
        ];
        foreach (var action in wishes) Assert.Contains("haven't unlocked", career.CallRefused(action));
        foreach (var mode in new[] { GameModes.Exhibition, GameModes.Event, GameModes.Tournament })
            Assert.Contains("haven't unlocked", career.CallRefused(server => server.Championship_PayForRace(new() { GameMode = (int)mode })));
    }

    [Fact]
    public void A_race_of_the_class_before_leads_past_no_other_class()
    {
        using var career = new TestCareer();
        while (!career.Race(1, 2).RewardsResult.Promoted) { }
        career.Clock.Move(TimeSpan.FromMinutes(2));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
        career.Call(server => server.Championship_JoinChampionship(new() { ChampionshipID = 1 }));
        career.Call(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }));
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
    public void Given_up_a_race_counts_when_it_was_paid_for_and_lasted_as_long_as_one(GameModes mode, int seconds, int counted, bool begins = true)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => NewAccount.Season(call, 4));
        career.Clock.Hold(TournamentClock.RaceDay(TournamentClock.At(career.Clock.UtcNow).ID + 1, 0).AddHours(3));
        if (mode != GameModes.PlayWithFriends) career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)mode }));
        if (begins) career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)mode }));
        career.Clock.Move(TimeSpan.FromSeconds(seconds));
        var ticks = career.Call(server => server.PostRace_ForfeitRace());
        Assert.Equal((DilemmaFunctions.RacesBetween - counted, 14 - counted), (ticks.DilemmaRaces, career.Driver("DC18").ContractRaceCount));
    }

    /// <summary>The player's game and the match server both report that he has left, in any order.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_match_that_is_left_counts_once_whoever_says_so_first(bool serverFirst)
    {
        using var career = new TestCareer(series: 1);
        var (mode, player, contract) = (GameModes.Exhibition, career.Login.PlayerId, career.Driver("DC18").ContractRaceCount);
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)mode }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)mode }));
        var match = career.Server.Matches.Open("server", "match", career.Server.Matches.GetCriteria(player, mode)!, [player]);
        career.Clock.Move(TimeSpan.FromMinutes(2));
        if (serverFirst) career.Server.Matches.Leave(match, player);
        var ticks = career.Call(server => server.PostRace_ForfeitRace());
        if (!serverFirst) career.Server.Matches.Leave(match, player);
        Assert.Equal((contract - 1, contract - 1), (career.Driver("DC18").ContractRaceCount, ticks.driverContracts.Find(driver => driver.ID == "DC18")!.contract));
    }

    /// <summary>On a poor connection, a call can arrive after the player has begun his next race.</summary>
    [Fact]
    public void What_comes_late_about_a_race_is_not_taken_for_the_next_one()
    {
        using var career = new TestCareer();
        var last = Enter();
        Assert.Equal(1, Drive(1, 2).D1P);
        Enter();
        foreach (var word in new Action<IServerFunctions>[]
        {
            server => server.PostRace_ForfeitRace(), server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(1, 2)) }),
            server => server.Championship_GoRacing(new() { GameMode = 1, RaceIndex = 1 }), server => server.Championship_HasRaceFeesToRefund(), server => server.Championship_RefundRaceFees(),
        })
        {
            var late = FunctionCall.Of(word);
            late.Request.race = last;
            Assert.NotEqual("true", career.SendRequest(late.AsRequest()).FunctionResult);
        }
        var result = Drive(3, 4);
        Assert.Equal((3, 0), (result.D1P, result.RaceIndex));

        long? Enter()
        {
            career.Clock.Move(TimeSpan.FromMinutes(2));
            var fee = career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).Fee!;
            career.Call(server => server.Championship_GoRacing(new() { GameMode = 1 }));
            return fee.Number;
        }

        RewardsResult Drive(int first, int second)
        {
            career.Call(server => server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(career.Result(first, second)) }));
            return career.Call(server => server.PostRace_ProcessResults()).RewardsResult;
        }
    }

    [Fact]
    public void Nobody_races_for_a_team_that_he_has_no_contract_with()
    {
        using var career = new TestCareer();
        var race = new RequestPayForRace { GameMode = 1 };
        var deck = new RequestSubmitTeam { Drivers = ["DC18", "DC41"], Strategies = ["MC4", "MC20"], Engines = ["EC0", "EC0"] };
        Assert.Contains("no contract with you", career.CallRefused(server => server.Team_SubmitTeam(deck)));
        Assert.Contains("accepted", career.CallRefused(server => server.Driver_HireDriver(new() { DriverID = "DC41", DriverToReplaceID = "DC40" })));

        career.ChangeRecord(call => call.Driver("DC40").State.ContractRaceCount = 0);
        deck.Drivers[1] = "DC40";
        career.Call(server => server.Team_SubmitTeam(deck));    // without a contract, a driver may be in the team, but not race
        Assert.Contains("contract", career.CallRefused(server => server.Championship_PayForRace(race)));
        career.Call(server => server.Driver_RenewContract(new() { DriverID = "DC40" }));
        career.Call(server => server.Championship_PayForRace(race));
    }

    [Fact]
    public void A_banned_strategy_gets_onto_no_car_once_the_fee_is_paid()
    {
        using var career = new TestCareer();
        var banned = "";
        career.ChangeRecord(call =>
        {
            NewAccount.Season(call, 2);
            banned = GoverningBody.Banned(call, 2).First();
            call.GiveCard(banned);
        });
        var deck = new RequestSubmitTeam { Drivers = ["DC18", "DC40"], Strategies = [banned, "MC20"], Engines = ["EC0", "EC0"] };
        // Banned strategies are allowed in races with friends. A cancelled race leaves an empty fee record, which makes no difference here.
        career.ChangeRecord(call => call.Player.Set(RaceEntryFunctions.FeeKey, new PaidFee { Mode = VLTShared.GameModes.PlayWithFriends }));
        career.Call(server => server.Team_SubmitTeam(deck));
        Assert.True(career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).UsingBannedStrats);
        career.Call(server => server.Team_SubmitTeam(new() { Drivers = deck.Drivers, Strategies = ["MC4", "MC20"], Engines = deck.Engines }));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        Assert.Contains("banned", career.CallRefused(server => server.Team_SubmitTeam(deck)));

        // A strategy that was fitted before its ban may stay on the car until the player pays for the next race.
        career.ChangeRecord(call => call.Deck.Strategies[0].ItemId = banned);
        career.Call(server => server.Team_SubmitTeam(deck));
        Assert.True(career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 })).UsingBannedStrats);
    }

    [Fact]
    public void Who_spends_everything_is_rescued_once_for_each_race()
    {
        using var career = new TestCareer();
        void Spend() => career.ChangeRecord(call =>
        {
            call.Player[CurrencyType.Money] = 0;
            call.Driver("DC18").State.ContractRaceCount = call.Driver("DC40").State.ContractRaceCount = 0;
        });
        var given = new int[3];
        for (var start = 0; start < given.Length; start++)
        {
            Spend();
            career.Restart();
            given[start] = career.Money;
        }
        Assert.Equal([8 + 85, 0, 0], given);    // the money for an entry fee and for one of the two contracts

        career.ChangeRecord(call => call.Driver("DC18").State.ContractRaceCount = call.Driver("DC40").State.ContractRaceCount = 2);
        career.ChangeRecord(call => call.Player[CurrencyType.Money] = 8);
        career.Race(1, 2);
        Spend();
        career.Restart();
        Assert.Equal(8 + 85, career.Money);
    }

    /// <summary>The tutorial ends with the first championship race, even if the game never reports the last step.</summary>
    [Fact]
    public void What_the_first_steps_give_ends_with_them()
    {
        using var career = new TestCareer();
        var worst = new RequestOfferDriverContract { Option0 = 1, Option3 = 4 };
        career.ChangeRecord(call =>
        {
            call.Player.Set("TutorialsFinished", false);
            call.Player.Set("CurrentTutorialStep", 26);
            call.Driver("DC18").State.XP = 5000;
        });
        var level = new RequestUpgradeDriver { cardID = "DC18", stats = [1, 1, 1, 1, 1, 1] };
        career.Call(server => server.Driver_UpgradeDriver(level));
        Assert.Equal(300, career.Money);

        var money = career.Race(1, 2).RewardsResult.Rewards!.MN;
        career.Call(server => server.Driver_UpgradeDriver(level));
        Assert.True(career.Money < money);
        career.CallRefused(server => server.Championship_JoinChampionship(new() { ChampionshipID = ChampionshipData.TutorialChampionship }));

        // During the tutorial, only the first new driver accepts any offer. Renewing the contracts of the team's own drivers doesn't use this up.
        foreach (var (asked, leaves) in new[] { ("DC18", "DC18"), ("DC41", "DC40"), ("DC25", "") })
        {
            worst.DriverID = asked;
            Assert.Equal(leaves != "", career.Call(server => server.Tutorials_OfferContract(worst)).driverContract.Success);
            if (leaves != "") career.Call(server => server.Driver_HireDriver(new() { DriverID = asked, DriverToReplaceID = leaves }));
        }
    }

    [Fact]
    public void One_driver_signs_for_one_car()
    {
        using var career = new TestCareer();
        career.Call(server => server.Driver_ResetContract(new() { DriverID = "DC18" }));
        career.Call(server => server.Driver_OfferContract(new() { DriverID = "DC18", Option0 = 1, Option1 = 4, Option2 = 0, Option3 = 0 }));
        career.ChangeRecord(call => call.Driver("DC18").State.DealPoint = 1);
        career.CallRefused(server => server.Driver_HireDriver(new() { DriverID = "DC18", DriverToReplaceID = "DC40" }));
        career.Call(server => server.Driver_HireDriver(new() { DriverID = "DC18", DriverToReplaceID = "DC18" }));
        Assert.Equal(["DC18", "DC40"], career.Data<TeamSerialized>("Team").Drivers.Select(driver => driver.ItemId));
    }

    [Fact]
    public void Opening_the_talks_again_gives_no_patience_back()
    {
        using var career = new TestCareer();
        var worst = new RequestOfferDriverContract { DriverID = "DC25", Option0 = 1, Option3 = 4 };
        var left = career.Call(server => server.Driver_OfferContract(worst)).driverContract.Patience;
        Assert.Equal(left, career.Call(server => server.Driver_ResetContract(new() { DriverID = "DC25" })).driverContract.Patience);
    }

    [Theory]
    [InlineData(-1)]
    [InlineData(int.MaxValue)]
    public void An_engine_has_no_other_places_for_modes_than_its_own(int slot)
    {
        using var career = new TestCareer();
        career.CallRefused(server => server.Engines_ChooseEngineMode(new() { ItemId = "EC0", EngineModeSlot = slot }));
    }

    [Theory]
    [InlineData("Night\u200BShift")]    // an invisible character
    [InlineData("\u202Etfihs")]    // reverses the direction of the text
    [InlineData("Shift\u3164")]
    [InlineData("a\u0301\u0301\u0301\u0301bc")]
    [InlineData("n\u00EFght SHIFT")]    // differs from a taken name only in case and accent
    [InlineData("\uFF2E\uFF49ght Shift")]    // differs from a taken name only in width
    [InlineData("N\u0456ght Shift")]    // a Cyrillic letter
    [InlineData("Team Nazi")]
    public void Names_that_deceive_or_insult_are_refused(string name)
    {
        using var career = new TestCareer();
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.SendRequest(other, new LoginRequest("other-device"));
        TestCareer.SendRequest(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Throws<RequestFailedException>(() => career.SendRequest(new UpdateDisplayNameRequest(name)));
        // These names are valid, although some contain the letters of an insult.
        foreach (var fine in new[] { "Équipe Ñandú", "Super Apex", "Drapeau", "Команда GT" }) career.SendRequest(new UpdateDisplayNameRequest(fine));
    }

    /// <summary>
    /// Records of a day or week are kept while the clock shows another date,
    /// and rewards that were already collected can't be collected again.
    /// </summary>
    [Theory]
    [InlineData(-60)]
    [InlineData(60)]
    public void A_wrong_clock_costs_no_progress_and_pays_nothing_twice(int days)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            SeasonPassFunctions.Current(call).totalValue = 13;
            (call.CareerProgress.Series, call.CareerProgress.Championship) = (6, 64);
            CustomEngineFunctions.Current(call).Data.Completed.Add(new());
            TournamentFunctions.Note(call, new() { Tournament = TournamentClock.At(call.Now).ID, Points = 47 }, 1);
        });
        string[] kept = ["SeasonPassData", "CustomEngine", "TournamentData"];
        var before = career.SendRequest(new GetReadOnlyDataRequest(kept)).Data;
        var tokens = new List<int>();
        for (var i = 0; i < 3; i++)
        {
            career.Clock.Move(TimeSpan.FromDays(days));
            career.Restart();
            career.Call(server => server.CustomEngine_MarkAsSeen());
            career.Call(server => server.Tournament_GetResults());
            career.Clock.Move(TimeSpan.FromDays(-days));
            career.Restart();
            career.Call(server => server.CustomEngine_TryFinishBuild());
            tokens.Add(career.Tokens);
        }
        Assert.Single(tokens.Distinct());
        var after = career.SendRequest(new GetReadOnlyDataRequest(kept)).Data;
        Assert.Equal(before["TournamentData"], after["TournamentData"]);
        Assert.Single(Json.Read<CustomEngine>(after["CustomEngine"]).Data.Completed);
        Assert.Equal(13, Json.Read<PlayerSeasonPassData>(after["SeasonPassData"]).totalValue);
    }

    [Fact]
    public void What_began_under_a_clock_that_ran_ahead_ends_as_soon_as_if_it_began_now()
    {
        using var career = new TestCareer();
        career.Clock.Move(TimeSpan.FromDays(20));
        var daily = career.Call(server => server.Store_GetDailyDeals())[0];
        var price = career.SendRequest(new GetStoreItemsRequest(daily.StoreID)).Store.Find(item => item.ItemId == daily.ItemID)!.VirtualCurrencyPrices.FirstOrDefault();
        career.SendRequest(new PurchaseItemRequest(daily.ItemID, price.Key ?? "PT", (int)price.Value, daily.StoreID));
        career.ChangeRecord(call => call.GiveTrait("DC18", 20));
        career.Clock.Move(TimeSpan.FromDays(-20));
        career.Restart();
        Assert.Empty(career.Data<StoreData>("StoreData").DealEndTimes);
        Assert.True(career.Driver("DC18").TemporaryTraits.Single().GetTimeLeft(career.Clock.UtcNow) <= TimeSpan.FromHours(1));
    }

    [Fact]
    public void A_membership_pays_each_of_its_days_once_whatever_comes_after_it()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => (call.Player[CurrencyType.Tokens], call.CareerProgress.Series) = (1000, 5));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        Assert.True(Collect());
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        Assert.False(Collect());
        career.Clock.Move(TimeSpan.FromDays(1));
        Assert.True(Collect());

        // The top tier gives a lifetime membership, which doesn't pay a second reward on its first day.
        career.ChangeRecord(call => (call.CareerProgress.Series, call.CareerProgress.HasJoinedSeries) = (6, false));
        career.Call(server => server.Championship_JoinChampionship(new() { ChampionshipID = 64 }));
        Assert.False(Collect());
        for (var day = 0; day < 90; day++)
        {
            career.Clock.Move(TimeSpan.FromDays(1));
            Assert.True(Collect());
            Assert.False(Collect());
        }
        foreach (var (days, due) in new[] { (30, true), (-29, true), (29, false) })
        {
            career.Clock.Move(TimeSpan.FromDays(days));
            Assert.Equal(due, Collect());
        }

        bool Collect() => career.Call(server => server.VIP_CollectReward()).Success;
    }

    [Fact]
    public void A_membership_outlasts_a_clock_that_ran_ahead()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => (call.Player[CurrencyType.Tokens], call.CareerProgress.Series) = (260, 2));
        career.SendRequest(new PurchaseItemRequest("viptoken", "PT", 260));
        career.Clock.Move(TimeSpan.FromDays(400));
        career.Restart();
        Assert.DoesNotContain(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.Equal(VIPStatus.NotVIP, SeenByOthers());
        career.Clock.Move(TimeSpan.FromDays(-400));
        career.Restart();
        Assert.Contains(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.Equal(VIPStatus.GoldVIP, SeenByOthers());

        VIPStatus SeenByOthers() => MembershipTags.Read(career.Login.Payload.Profile.Tags, Calendar.Milliseconds(career.Clock.UtcNow));
    }
}

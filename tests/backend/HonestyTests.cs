/*
 * Checks that the backend judges by its own records, whatever a request claims, when it hands out
 * rewards, questions, races, contracts, names and memberships. Each test opens its own TestCareer,
 * brings stored state or the clock into position with Arrange or Clock, then sends requests and
 * expects either an answer or, through Refused or AskFailed, a refusal. Order matters within a
 * test, because a request meets the state that the ones before it left behind.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>What a changed game might ask for, and doesn't get.</summary>
public class HonestyTests
{
    [Fact]
    public void An_update_pays_once_and_only_when_there_was_one()
    {
        using var career = new TestCareer();
        void Claim(string version) => career.Call("Version_UpdateUserVersionDataAndCheckForReward",
            new RequestUserVersionDataUpdate { userVersionData = new() { userClientVersion = version } });
        career.Call("Version_SetSoftUpdateRewardData");
        Claim("2099.1.0");
        Assert.Equal(25, career.Tokens);

        // With an older version on record, 2024.1.0 counts as an update. Three rounds then add 10
        // tokens in all (25 to 35), so the second and third pay nothing.
        career.Arrange(call => call.Player.Set("$newestVersion", "2023.9.0"));
        for (var i = 0; i < 3; i++)
        {
            career.Call("Version_SetSoftUpdateRewardData");
            Claim("2024.1.0");
        }
        Assert.Equal(35, career.Tokens);
    }

    [Fact]
    public void A_question_comes_after_so_many_races()
    {
        using var career = new TestCareer();
        career.Refused("Dilemmas_GetDilemma");
        career.Refused("Dilemmas_GetTutorialDilemma");
        for (var race = 0; race < Dilemmas.RacesBetween; race++) career.Race(5, 6);
        career.Call<DilemmaToRun>("Dilemmas_GetDilemma");
        // Answering starts the wait anew, so the next request is refused until more races have
        // been driven.
        career.Call<SelectOutcomeData>("Dilemmas_SelectOutcome", new RequestDilemmaOutcome());
        career.Refused("Dilemmas_GetDilemma");
    }

    /// <summary>Nobody asks about a slow stop that never was, and nothing comes back before the rest had its turn.</summary>
    [Fact]
    public void Questions_are_true_and_take_turns()
    {
        using var career = new TestCareer();
        var asked = new List<int>();
        // Twice as many rounds as there are dilemmas, so that the questions must begin to repeat
        // and their order can be judged.
        for (var i = 0; i < 2 * career.Server.Content.Dilemmas.Count; i++)
        {
            // With both numbers at 0 a question is due without a race, and one that depends on
            // Stops would be untrue.
            career.Arrange(call => (call.Player.Get<DilemmaState>("$dilemma").Races, call.Player.Get<DilemmaState>("$dilemma").Stops) = (0, 0));
            var question = career.Call<DilemmaToRun>("Dilemmas_GetDilemma").Dilemma;
            Assert.DoesNotContain(question.criteria, criteria => criteria.criteria == "Stops");
            asked.Add(question.ID);
            career.Call<SelectOutcomeData>("Dilemmas_SelectOutcome", new RequestDilemmaOutcome());
        }
        // Counted from what was asked, since dilemmas whose criteria don't hold never come up.
        // With three kinds, 1, 2, 3 passes, while 1, 2, 1 fails because a kind came back before
        // the third had its turn.
        var kinds = asked.Distinct().Count();
        Assert.Equal(kinds, asked.Take(kinds).Distinct().Count());
        // Pairs each question with the next, which also catches a repeat where one turn meets
        // another, as in 1, 2, 3, 3.
        Assert.All(asked.Zip(asked.Skip(1)), pair => Assert.NotEqual(pair.First, pair.Second));
    }

    [Fact]
    public void Trial_races_end_with_the_first_steps_and_pay_once_each()
    {
        using var career = new TestCareer();
        var trial = new RequestJoinChampionship { ChampionshipID = ChampionshipData.TutorialChampionship };
        career.Refused("Championship_JoinChampionship", trial);

        // The trial championship was refused above and opens only while the tutorials are
        // unfinished.
        career.Arrange(call => call.Player.Set("TutorialsFinished", false));
        career.Call("Championship_JoinChampionship", trial);
        career.Refused("Championship_GoRacing", new RequestGoRacing { GameMode = (int)GameModes.Exhibition });
        var money = new List<int> { career.Money };
        // Rounds 0 and 2 start the race, and rounds 1 and 3 send the result again without a start.
        for (var i = 0; i < 4; i++)
        {
            // The same race twice, started anew in between.
            if (i % 2 == 0) career.Call("Championship_GoRacing", new RequestGoRacing { GameMode = (int)GameModes.Championship });
            career.Call("PostRace_SinglePlayerResult", new SinglePlayerResultRequest { D1Pos = 1, D2Pos = 2 });
            career.Call("PostRace_ProcessResults");
            money.Add(career.Money);
        }
        // Of five readings, the first was taken before any race. One payment gives two different
        // amounts, a second payment would give three, and none at all would give one.
        Assert.Equal(2, money.Distinct().Count());
        Assert.DoesNotContain(career.Ask(new GetStatisticsRequest(["Races", "Wins", "PrizeMoney"])).Statistics, entry => entry.Value != 0);
    }

    [Fact]
    public void Nobody_drives_two_races_in_the_time_of_one()
    {
        using var career = new TestCareer();
        var money = career.Race(1, 2).RewardsResult.Rewards!.MN;
        PayForRaceResult Pay() => career.Call<PayForRaceResult>("Championship_PayForRace", new RequestPayForRace { GameMode = 1 });

        // While the last race is still on, paying takes no money and GoRacing is refused.
        Assert.Equal(40, Pay().RaceStillOn);
        Assert.Equal(money, career.Money);
        career.Refused("Championship_GoRacing", new RequestGoRacing { GameMode = 1 });

        // A clock that was set back holds nobody up, nor does a race that was given up.
        career.Clock.Move(TimeSpan.FromDays(-1));
        // The first round meets the race driven before the clock went back, the second meets the
        // one forfeited in the first.
        for (var i = 0; i < 2; i++)
        {
            Assert.Equal(0, Pay().RaceStillOn);
            career.Call("Championship_GoRacing", new RequestGoRacing { GameMode = 1 });
            career.Call("PostRace_ForfeitRace");
        }
    }

    [Fact]
    public void One_driver_signs_for_one_car()
    {
        using var career = new TestCareer();
        career.Call("Driver_ResetContract", new RequestDriverContract { DriverID = "DC18" });
        career.Call("Driver_OfferContract", new RequestOfferDriverContract { DriverID = "DC18", Option0 = 1, Option1 = 4, Option2 = 0, Option3 = 0 });
        career.Arrange(call => call.Driver("DC18").State.DealPoint = 1);
        // DC18 already drives for the team, so taking DC40's place would put him in both cars.
        // Naming himself as the one to replace renews his contract and leaves both drivers where
        // they were.
        career.Refused("Driver_HireDriver", new RequestHireDriver { DriverID = "DC18", DriverToReplaceID = "DC40" });
        career.Call("Driver_HireDriver", new RequestHireDriver { DriverID = "DC18", DriverToReplaceID = "DC18" });
        Assert.Equal(["DC18", "DC40"], career.Data<TeamSerialized>("Team").Drivers.Select(driver => driver.ItemId));
    }

    [Theory]
    [InlineData("Night\u200BShift")]    // unseen
    [InlineData("\u202Etfihs")]         // turns the text around it
    [InlineData("Shift\u3164")]
    [InlineData("a\u0301\u0301\u0301\u0301bc")]
    [InlineData("n\u00EFght SHIFT")]    // taken: other case, accent
    [InlineData("\uFF2E\uFF49ght Shift")]    // and width
    public void Names_that_deceive_are_refused(string name)
    {
        using var career = new TestCareer();
        // A second player on the same server takes "Night Shift" first, so that the last two names
        // collide with it once case, accents and character width are ignored.
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.Ask(other, new LoginRequest("other-device"));
        TestCareer.Ask(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Throws<AskFailed>(() => career.Ask(new UpdateDisplayNameRequest(name)));
        // Ordinary accented letters must still be accepted, so a rule that allowed only plain
        // ASCII would fail here.
        career.Ask(new UpdateDisplayNameRequest("Équipe Ñandú"));
    }

    [Fact]
    public void A_membership_outlasts_a_clock_that_ran_ahead()
    {
        using var career = new TestCareer();
        career.Arrange(call => (call.Player[CurrencyType.Tokens], call.Place.Series) = (260, 2));
        career.Ask(new PurchaseItemRequest("viptoken", "PT", 260));
        career.Clock.Move(TimeSpan.FromDays(400));
        career.Restart();
        Assert.DoesNotContain(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.DoesNotContain("VIP_GOLD", career.Login.Payload.Profile.Tags);
        // Expiry may only hide the membership. If the login 400 days ahead had deleted the
        // purchase, it would be missing here after the clock has returned.
        career.Clock.Move(TimeSpan.FromDays(-400));
        career.Restart();
        Assert.Contains(career.Login.Payload.Inventory, item => item.ItemId == "viptoken");
        Assert.Contains("VIP_GOLD", career.Login.Payload.Profile.Tags);
    }
}

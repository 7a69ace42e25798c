using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Checks that data which earlier versions of the game have stored still works.</summary>
public class CareerBackwardCompatibilityTests
{
    [Fact]
    public void An_entry_fee_that_was_stored_without_its_championship_is_still_valid()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.CareerProgress.Championship = 1);
        InsertPlayerData(career, "$fee", """{"Mode":1,"MN":15,"PT":0,"EC":0}""");
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
    }

    [Fact]
    public void A_stored_event_race_result_without_a_date_counts_for_today()
    {
        using var career = new TestCareer();
        InsertPlayerData(career, "$outcome",
            """{"Mode":4,"Championship":0,"Series":0,"D1Pos":3,"D2Pos":4,"Event":1,"EventNumber":99}""");
        InsertPlayerData(career, "$resultState", "1");
        career.EditAccount(account => Assert.True(WeeklyEventFunctions.HasRacedToday(account)));
        career.Call(server => server.PostRace_ProcessResults());
        career.EditAccount(account => Assert.True(WeeklyEventFunctions.HasRacedToday(account)));
    }

    [Theory]
    [InlineData("2024.1.0.7", false)]
    [InlineData("2024.1.0", true)]
    public void A_player_leaves_his_friends_room_if_it_was_opened_in_another_version(string version, bool isStillInRoom)
    {
        using var career = new TestCareer();
        InsertPlayerData(career, "GroupData",
            $"{{\"groupCode\":\"ABCDEFGH\",\"gameVersion\":\"{version}\"}}");
        career.RestartServer();
        career.EditAccount(account =>
            Assert.Equal(isStillInRoom ? "ABCDEFGH" : "", MatchBackend.GetRoomCode(account.Player)));
    }

    [Fact]
    public void A_strategy_that_a_player_banned_in_an_earlier_game_version_stays_banned()
    {
        using var career = new TestCareer(series: 6);
        InsertPlayerData(career, "GMAData", Json.Write(new GMAPlayerData
        {
            LastSubmittedT7BanEnd = DayAndWeekCalculator.ToMilliseconds(
                DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 2)),
            LastSubmittedT7Strat = "MC7"
        }));
        career.RestartServer();
        career.Clock.ShiftTime(TimeSpan.FromDays(7));
        career.EditAccount(account => Assert.Contains("MC7", WeeklyStrategyBans.GetBannedStrategies(account, 6)));
    }

    private static void InsertPlayerData(TestCareer career, string key, string value) =>
        career.Server.Storage.Transaction(session =>
        {
            session.Execute("INSERT INTO data VALUES ($1, $2, $3)", career.Login.PlayerId, key, value);
            return true;
        });
}

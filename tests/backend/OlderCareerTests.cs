/*
 * Writes stored values in older shapes straight into the player's data and checks that today's
 * code still reads them correctly. Most tests go through Write, then send a request, restart or
 * move the clock, and look at the outcome through ChangeRecord.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Records that earlier versions of the game have written still work in this one.</summary>
public class OlderCareerTests
{
    [Fact]
    public void A_fee_that_was_paid_before_its_class_was_noted_opens_the_race()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => call.CareerProgress.Championship = 1);
        // The fee names no class, yet it must still open the race of the championship set above.
        Write(career, RaceEntryFunctions.FeeKey, """{"Mode":1,"MN":15,"PT":0,"EC":0}""");
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
    }

    [Fact]
    public void The_free_race_of_an_event_is_driven_once_a_day_also_when_its_result_waits_without_a_day()
    {
        using var career = new TestCareer();
        // This waiting result carries no day. The event must count as driven today both while it
        // waits and after ProcessResults has settled it.
        Write(career, RaceSettlement.OutcomeKey, """{"Mode":4,"Championship":0,"Series":0,"D1Pos":3,"D2Pos":4,"Event":1,"EventNumber":99}""");
        Write(career, "$resultState", "1");
        career.ChangeRecord(call => Assert.True(EventFunctions.HasRacedToday(call)));
        career.Call(server => server.PostRace_ProcessResults());
        career.ChangeRecord(call => Assert.True(EventFunctions.HasRacedToday(call)));
    }

    [Theory]
    [InlineData("2024.1.0.7", false)]
    [InlineData("2024.1.0", true)]
    public void A_room_with_friends_is_left_with_the_version_that_it_was_opened_in(string version, bool stays)
    {
        using var career = new TestCareer();
        Write(career, MatchBackend.GroupKey, $"{{\"groupCode\":\"ABCDEFGH\",\"gameVersion\":\"{version}\"}}");
        career.Restart();
        career.ChangeRecord(call => Assert.Equal(stays ? "ABCDEFGH" : "", MatchBackend.RoomOf(call.Player)));
    }

    [Fact]
    public void What_a_team_of_the_top_series_had_banned_stays_so()
    {
        using var career = new TestCareer(series: 6);
        // The ban ends as the week after next begins. Seven days on, the clock stands in the week
        // before that, so MC7 must still be banned.
        Write(career, "GMAData", Json.Write(new GMAPlayerData { LastSubmittedT7BanEnd = Calendar.Milliseconds(Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 2)), LastSubmittedT7Strat = "MC7" }));
        career.Restart();
        career.Clock.Move(TimeSpan.FromDays(7));
        career.ChangeRecord(call => Assert.Contains("MC7", GoverningBody.Banned(call, 6)));
    }

    /// <summary>
    /// Inserts the text exactly as given, so that a test can store shapes which today's types would
    /// no longer write.
    /// </summary>
    private static void Write(TestCareer career, string key, string value) => career.Server.Storage.Transaction(session =>
    {
        session.Execute("INSERT INTO data VALUES ($1, $2, $3)", career.Login.PlayerId, key, value);
        return true;
    });
}

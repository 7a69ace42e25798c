/*
 * Steps the clock through three weeks and checks that the client's ban list contains each strategy
 * that the server reports as banned.
 */
using Backend;

namespace Tests;

/// <summary>The governing body's bans, as a game learns of them that stays open.</summary>
public class BanTests : TestRun
{
    [Fact]
    public void A_ban_is_known_as_soon_as_it_begins()
    {
        using var sample = new SampleGame(call => NewAccount.Season(call, 2));
        var bans = Game.instance.gmaManager;
        for (var week = 0; week < 3; week++)
        {
            foreach (var banned in sample.Backend.Server.Change(sample.Login.PlayerId, call => GoverningBody.Banned(call, 2))) Assert.True(bans.IsStratagyBanned(banned));
            Clock.Move(TimeSpan.FromDays(7));
            // Updates and answers alternate, so that a request sent by one can be answered before
            // the next check.
            for (var step = 0; step < 4; step++)
            {
                bans.Update();
                sample.Answer();
            }
        }
    }
}

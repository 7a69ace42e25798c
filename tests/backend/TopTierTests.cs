/*
 * Walks a career through the seven days of a calendar week and collects the circuit and layout
 * pairs that the stored race key yields each day, then checks that there are as many different
 * pairs as lobby circuits.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

public class TopTierTests
{
    [Fact]
    public void A_week_in_the_top_tier_leads_past_every_layout()
    {
        using var career = new TestCareer();
        // Starts at the beginning of the next week, so that the seven daily steps stay inside one
        // week.
        career.Clock.Hold(Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 1));
        var key = career.Server.TitleData.StoredKey("ChampionshipsT7Races");
        var seen = new HashSet<(int, int)>();
        for (var day = 0; day < 7; day++, career.Clock.Move(TimeSpan.FromDays(1)))
        {
            var races = Json.Read<ChampionshipData.Tier7ChampionshipData[]>(career.Ask(new GetTitleDataRequest([key])).Data[key])[0].races;
            Assert.Distinct(races.Select(race => race.circuit));
            seen.UnionWith(races.Select(race => (race.circuit, race.layout)));
        }
        Assert.Equal(career.Server.Matches.LobbyCircuits.Count, seen.Count);
    }
}

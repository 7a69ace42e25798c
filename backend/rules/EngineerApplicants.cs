/*
 * Builds a job applicant out of a profile and values that the server works out. The player's game
 * supplies only the profile, while rating, stats, bonus and fee come from the content, the career
 * and random draws. CorrectProfile changes the profile in place and CreateApplicant stores it as
 * it gets it, so correct it first.
 */
using Career;

namespace Backend;

/// <summary>Creates the applicants for the race engineer's job.</summary>
public static class EngineerApplicants
{
    public const int ApplicantRefreshMinutes = 60;

    /// <summary>
    /// Corrects invalid values in an engineer's profile, which the player's game has sent. Also removes
    /// angle brackets from the engineer's name, so that the name can't contain formatting tags.
    /// </summary>
    public static EngineerCreationData CorrectProfile(EngineerCreationData profile)
    {
        profile.FirstName = RemoveMarkup(profile.FirstName);
        profile.LastName = RemoveMarkup(profile.LastName);
        profile.Age = Math.Clamp(profile.Age, 18, 90);
        if (profile.PortraitData.Length > 256) profile.PortraitData = [];
        if (profile.TweetHandle.Length > 60) profile.TweetHandle = "";
        return profile;

        // Letters are filtered before the cut, so removed ones don't use up the 30 places.
        static string RemoveMarkup(string name) => new([
            .. name
                .Where(letter => letter is not ('<' or '>') && !char.IsControl(letter)).Take(30)
        ]);
    }

    public static Engineer CreateApplicant(ServerFunctionCall call, EngineerCreationData profile)
    {
        var championship = call.Content.Championship(call.CareerProgress.Championship)
            ?? call.Content.Championship(call.Series.Championships[0])!;
        var ratingBonus = call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Engineer_Hire_Level);
        var rating = Math.Clamp(
            call.Random.NextBetween(championship.EngineerMin, championship.EngineerMax) + ratingBonus,
            Engineer.MinRating, 100);
        var stats = new int[3];
        // Each point goes to a random stat, or to the next one with room if that is full. Together
        // the stats need room for 100 - MinRating points, or the inner loop never ends.
        for (var points = rating - Engineer.MinRating; points > 0; points--)
        {
            var stat = call.Random.Next(3);
            while (stats[stat] >= Engineer.MAX_STAT) stat = (stat + 1) % 3;
            stats[stat]++;
        }
        var bonus = call.Content.Engineers.bonuses[call.Random.PickWeightedIndex([
            .. call.Content.Engineers.bonuses
                .Select(entry => entry.weight ?? 1)
        ])];
        var averageRating = (championship.EngineerMin + championship.EngineerMax) / 2.0;
        // With a win prize of 1000, an average of 60, a rating of 70 and 10% extra cost, this is
        // 0.8 * 1000 * 1.5 * 1.1 = 1320. At 20 below average it reaches 0, so a minimum applies
        // below.
        var fee = 0.8 * call.Content.GetWinPrize(call.CareerProgress) * (1 + (rating - averageRating) / 20)
            * (1 + bonus.extraCost / 100.0);
        return new()
        {
            profileData = profile,
            ovr = rating,
            performance = stats[0],
            reliability = stats[1],
            pitstop = stats[2],
            bonusID = bonus.id,
            signOnFee = Rounding.Two(Math.Max(fee, 10)),
            contractRaces = call.HeadquartersBonuses.GetEngineerContractRaceCount(),
        };
    }
}

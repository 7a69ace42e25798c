namespace SimTool;

public enum PlayerType { Good, Average, Weak, Buyer, Purist }

/// <summary>How a simulated player plays.</summary>
/// <param name="RaceDecisionSkill">
/// How much faster the player's decisions during races make his cars; negative for bad decisions.
/// It is added to the cars' performance, which goes from 0 for the worst car to 1 for the best.
/// </param>
/// <param name="ChanceToManageTeamAfterRace">
/// The chance that the player looks after his team after a race. If he has saved a lot of money, he always does.
/// </param>
/// <param name="WisePurchaseShare">The share of useful purchases that the player actually makes.</param>
/// <param name="IsCollectingRewards">
/// Whether the player collects free rewards, prizes and the season pass, and races in tournaments and events.
/// </param>
/// <param name="IsUsingShop">Whether the player uses the shop.</param>
public sealed record PlayerHabits(
    float RaceDecisionSkill,
    double ChanceToManageTeamAfterRace,
    double WisePurchaseShare,
    bool IsCollectingRewards = true,
    bool IsUsingShop = false)
{
    public static PlayerHabits ForPlayerType(PlayerType type) => type switch
    {
        PlayerType.Good => new(0.08f, 0.95, 1),
        PlayerType.Weak => new(-0.1f, 0.22, 0.5),
        PlayerType.Buyer => new(0, 0.5, 0.8, IsUsingShop: true),
        PlayerType.Purist => new(0, 0.5, 0.8, IsCollectingRewards: false),
        _ => new(0, 0.5, 0.8),
    };
}

/// <summary>
/// Measurements of a simulated career. They show whether prices and prizes suit the player's progress.
/// </summary>
public sealed class SimulatedCareerStatistics
{
    public int RacesUntilFirstPromotion,
        LowestMoney = int.MaxValue,
        FewestIdleStaff = int.MaxValue,
        OutOfMoneyCount,
        MetSponsorTargetCount;

    /// <summary>
    /// For how many races in a row the team had too much money, and for how many it couldn't afford a useful
    /// purchase soon. These are the longest such periods of the career. Races before tier 4 don't count.
    /// </summary>
    public int LongestRaceStreakWithTooMuchMoney, LongestRaceStreakWithoutAffordablePurchase;

    /// <summary>
    /// How many wins the team's money is worth after each race: the money, divided by the prize for a win.
    /// </summary>
    public readonly List<double> UnspentWinPrizesAfterEachRace = [];

    /// <summary>The number of races after which each series was reached; 0 if it wasn't.</summary>
    public readonly int[] RacesBeforeReachingSeries = new int[7];

    /// <summary>The finishing places of the team's better car in the first twenty races.</summary>
    public readonly List<int> PlacesInFirstRaces = [];

    /// <summary>
    /// The final place in each tournament, as a percentage of the number of teams: 10 means 10th of 100 teams.
    /// </summary>
    public readonly List<int> TournamentPlacePercentiles = [];

    /// <summary>
    /// The points won in each event. The number distinguishes events of the same name, because events are repeated.
    /// </summary>
    public readonly Dictionary<(int Number, string Name), int> PointsWonByEvent = [];
}

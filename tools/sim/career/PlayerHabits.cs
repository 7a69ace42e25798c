namespace SimTool;

public enum PlayerType { Good, Average, Weak, Buyer, Purist }

/// <summary>How somebody plays.</summary>
/// <param name="Craft">What his calls from the pit wall are worth, as a share of the range from the worst car to the best.</param>
/// <param name="Care">After which share of the races he looks after the team.</param>
/// <param name="Wisdom">Which share of the things that he should buy he does buy.</param>
/// <param name="Collects">Takes presents, prizes and the season pass, and races in tournaments and events.</param>
/// <param name="Shops">Buys what the shop offers; the others never enter it.</param>
public sealed record PlayerHabits(float Craft, double Care, double Wisdom, bool Collects = true, bool Shops = false)
{
    public static PlayerHabits Of(PlayerType type) => type switch
    {
        PlayerType.Good => new(0.08f, 0.95, 1),
        PlayerType.Weak => new(-0.1f, 0.22, 0.5),
        PlayerType.Buyer => new(0, 0.5, 0.8, Shops: true),
        PlayerType.Purist => new(0, 0.5, 0.8, Collects: false),
        _ => new(0, 0.5, 0.8),
    };
}

/// <summary>What a career came to: the figures that the economy is tuned towards.</summary>
public sealed class CareerPace
{
    public int FirstPromotion, LowestMoney = int.MaxValue, FewestFreeStaff = int.MaxValue, TimesBroke, TargetsMet;

    /// <summary>From tier 4 on: for how many races on end the team held too much, and for how many no purchase was in reach.</summary>
    public int LongestRich, LongestAimless;

    /// <summary>How many wins' worth of money the team had after each race.</summary>
    public readonly List<double> Wins = [];

    /// <summary>After how many races each series was reached; 0 for those that weren't.</summary>
    public readonly int[] Arrivals = new int[7];

    /// <summary>Places of the better car in the first twenty races.</summary>
    public readonly List<int> FirstPlaces = [];

    /// <summary>The final place in each tournament, in percent of its board.</summary>
    public readonly List<int> Tournaments = [];

    /// <summary>The points won in each event. An event that is held again has another number.</summary>
    public readonly Dictionary<(int Number, string Name), int> Events = [];
}

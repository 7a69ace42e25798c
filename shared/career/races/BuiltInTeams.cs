namespace Career;

/// <summary>
/// One of the ten built-in teams. The first stands for the player's own team;
/// the other nine race in every championship and have different strengths.
/// </summary>
public sealed record Rival(
    string Name,
    string PrimaryColour,
    string SecondaryColour,
    string TertiaryColour,
    RivalStatModifiers StatModifiers);

/// <summary>A computer team's character: small changes to the values that follow from its strength.</summary>
public readonly record struct RivalStatModifiers(
    int Performance,
    int Reliability,
    float ExtraPitStopSeconds,
    int Qualifying,
    int Race,
    int Starts,
    int Smoothness);

public static class BuiltInTeams
{
    public static readonly Rival[] All =
    [
        new("Corvane", "#138A84", "#F2EDE2", "#FF7A33", default),
        // This team is fast in qualifying, but wears its tyres out quickly.
        new("Kestrel Nord", "#D0303A", "#F4EFE6", "#16181F", new(1, -3, 0, 4, 0, 1, -4)),
        // This team's cars are very reliable, but otherwise average.
        new("Vesterholm", "#2F62EA", "#0C1A44", "#FFD33D", new(0, 6, -0.2f, 0, 0, -2, 1)),
        // This team starts very well, but is slow in qualifying.
        new("Solmare", "#F2B32A", "#22242E", "#E8452C", new(0, 0, 0.1f, -3, 0, 6, -1)),
        new("Arrowden", "#DCD9D2", "#2B2F3D", "#D7263D", new(1, -1, -0.3f, 1, 1, 0, -2)),
        // This team's tyres last long.
        new("Pelagos", "#8A5AC4", "#E6DFF2", "#38E0C8", new(-1, 2, 0, -2, 0, -1, 6)),
        new("Greywick", "#8FC63F", "#1D2A24", "#F2EDE2", new(-1, 4, 0.2f, -1, 2, 0, 2)),
        // This team has fast pit stops, but unreliable cars.
        new("Thistlow", "#EF6FA6", "#F7E9EE", "#2A1F36", new(1, -6, -0.4f, 1, 1, 1, 0)),
        new("Tarnhollow", "#4CC3E6", "#123246", "#FFFFFF", new(0, 1, 0, 2, -1, 1, 1)),
        // This team is slow in qualifying, but fast in the race.
        new("Ostrand", "#B9743A", "#231A18", "#F0D9B4", new(0, 2, 0.1f, -5, 5, 0, 1)),
    ];
}

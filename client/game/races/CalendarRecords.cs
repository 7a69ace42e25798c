using SkiaSharp;

/// <summary>A team's row in the standings: name, colour and points.</summary>
public sealed class TeamData(string inName, SKColor inColor) : IComparable<TeamData>
{
    public string name => inName;
    public SKColor color => inColor;
    public int points { get; private set; }

    /// <summary>Sets the points, in spite of its name: they aren't added to the old ones.</summary>
    public void AddPoints(int newPoints) => points = newPoints;

    public static int Compare(TeamData a, TeamData b) => a.points.CompareTo(b.points);
    public int CompareTo(TeamData? other) => other == null ? 1 : Compare(this, other);
}

public sealed class CircuitSceneData
{
    public string circuitName { get; set; } = "";
    public string sceneName { get; set; } = "";
}

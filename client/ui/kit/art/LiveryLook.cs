using SkiaSharp;

/// <summary>How a car is drawn from the side: its four colours and its body.</summary>
public readonly record struct LiveryLook(SKColor Primary, SKColor Secondary, SKColor Tertiary, SKColor Trim)
{
    public static readonly LiveryLook Default = new(Theme.FromHex("138A84"), Theme.FromHex("F2EDE2"),
        Theme.FromHex("FF7A33"), Theme.FromHex("16181F"));

    /// <summary>
    /// The body of the car, one of <see cref="CarMeshes.CarBodyTypes"/>; null for a modern single-seater.
    /// </summary>
    public string? Body { get; init; }
}

using Engine;
using VLTShared;

namespace Tests;

/// <summary>
/// A separate run of the game for each test: world, clock, random numbers and English texts, without a window.
/// </summary>
public class GameTestContext : IDisposable
{
    protected readonly World World = new(new() { ContentFolder = ContentFolder.Root });
    protected readonly GameClock Clock = new();
    protected readonly List<LogLine> LogLines = [];

    public GameTestContext()
    {
        Clock.Hold(new DateTimeOffset(2026, 3, 5, 14, 7, 0, TimeSpan.Zero));
        Services.Current = new Services(Clock, seed: 7);
        Log.Received += LogLines.Add;
        Localisation.LoadData();
    }

    protected static Label CreateLabel() => new Node("Label").Add<Label>();

    public virtual void Dispose()
    {
        World.Dispose();
        GC.SuppressFinalize(this);
    }
}

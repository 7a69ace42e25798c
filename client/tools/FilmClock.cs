/// <summary>Lets the game's clock pass with the frames, so that a film waits for a race without anybody waiting for the film.</summary>
public sealed class FilmClock : Component
{
    public static void Start()
    {
        var clock = Services.Current.Clock;
        clock.Hold(clock.GetUtcNow());
        new Node("Film clock").Add<FilmClock>();
    }

    protected override void OnFrame() => Services.Current.Clock.Move(TimeSpan.FromSeconds(Clock.RealDelta));
}

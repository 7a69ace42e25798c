namespace MatchServer;

/// <summary>How long the stages of a match last, in seconds.</summary>
public sealed record MatchStageDurations
{
    /// <summary>The maximum time in seconds that the match waits for players who are still loading.</summary>
    public double Loading { get; init; } = 60;

    /// <summary>
    /// How long the match waits at most for the remaining players once half of
    /// them have loaded. Late players can still join while tyres are being chosen.
    /// </summary>
    public double MaxWaitForLastPlayersSeconds { get; init; } = 20;
    public double Setup { get; init; } = 30;

    /// <summary>
    /// How long the match waits for tyre choices that were sent at the last moment and are still on their way.
    /// </summary>
    public double MaxWaitForLateTyreChoicesSeconds { get; init; } = 2;

    /// <summary>
    /// For how many more seconds the cars are shown on their qualifying laps after the last player has chosen tyres.
    /// </summary>
    public double Qualifying { get; init; } = 6;
    public double Grid { get; init; } = 11;

    /// <summary>
    /// The duration of the grid screen's fade-out. The start lights
    /// only begin after it, because players can't see the track before.
    /// </summary>
    public double GridFadeOutSeconds { get; init; } = 0.7;

    /// <summary>
    /// The duration of the start lights in seconds, from the moment when the first one lights up until all go out.
    /// </summary>
    public double Lights { get; init; } = 5.5;

    /// <summary>How long the match still answers its players after the race.</summary>
    public double KeepOpenAfterRaceSeconds { get; init; } = 60;

    /// <summary>How long a player may send no message before the computer takes over his cars.</summary>
    public double MaxPlayerSilenceSeconds { get; init; } = 15;
}

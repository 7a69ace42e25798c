/// <summary>Starts the game in its window.</summary>
public sealed class PlayCommand : ICommand
{
    public string Help => """
        ./play                              starts the game
        ./play --join                       starts a second game on this machine, to race against the first one
        ./play --race "Porto Vale" --laps 5 --weather rain      starts a race on this circuit (name or number); weather: dry, rain or any
        ./play "LINK"                       joins a friend's room, with the link that the room copies
        """;

    public int? Run(Options options)
    {
        if (options.Arguments is not ([] or [_]) || !options.Arguments.TrueForAll(word => word.StartsWith(DeeplinkListener.LinkPrefix, StringComparison.Ordinal))) return null;
        // If a player starts a single race before he has a career, use a temporary one, so that his own still begins with the introduction.
        if (options.Race != null && !RunOptions.HasCareer) options.LeaveCareerAlone();
        return InWindow(options, () => options.StartGame(hasWindow: true), run => run.World, run =>
        {
            foreach (var link in options.Arguments) DeeplinkListener.instance?.OnDeeplink(link);
            if (options.Race is { } race) run.RaceAtOnce(race);
        });
    }

    /// <summary>Shows a run in a window until the player closes it. Returns the exit code.</summary>
    public static int InWindow<TRun>(Options options, Func<TRun> start, Func<TRun, World> world, Action<TRun> begin) where TRun : IDisposable
    {
        try
        {
            using var run = start();
            using var window = GameWindow.Open(world(run), "Undercut");
            if (!options.IsSized) window.Restore(WindowMemory.Read());
            begin(run);
            window.Run();
            WindowMemory.Keep(window.Left);
            return 0;
        }
        catch (Exception problem) when (problem is Backend.StorageException or InvalidDataException or IOException or UnauthorizedAccessException)
        {
            // A player who started the game by its icon has no terminal, so show the problem in a window, too.
            ServiceLog.Write(Console.Error, problem.Message);
            ProblemRun.Show(problem);
            return 3;
        }
        catch (NoDisplayException known)
        {
            Platform.Tell(known.Message);
            return 3;
        }
    }
}

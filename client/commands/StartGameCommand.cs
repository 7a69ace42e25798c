/// <summary>Starts the game in its window.</summary>
public sealed class StartGameCommand : ICommand
{
    public string Help => """
        ./play                              starts the game
        ./play "LINK"                       joins a friend's room, with the link that the room copies
        ./play --join                       starts a second game on this machine, to race against the first one
        ./play --race "Porto Vale"          starts a race on this circuit; you can add --laps 5 and --weather rain or dry
        """;

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ([] or [_]) || !options.Arguments.TrueForAll(DeeplinkListener.IsLink)) return null;
        if (options.Arguments.Find(link => DeeplinkListener.ExtractRoomCode(link).Length == 0) is { } incompleteLink)
            throw new InvalidDataException($"{incompleteLink} contains no room code. Copy the link again.");
        // If a player starts a single race before he has a career, use a
        // temporary career, so that his own still begins with the introduction.
        if (options.Race != null && !RunOptions.HasCareer) options.UseTemporaryCareer();
        return RunInWindow(options, () => options.StartGame(hasWindow: true), run => run.World, run =>
        {
            foreach (var link in options.Arguments) DeeplinkListener.instance?.OnDeeplink(link);
            if (options.Race is { } race) run.StartRaceAtOnce(race);
        });
    }

    /// <summary>Runs the game or the gallery in a window until the player closes it. Returns the exit code.</summary>
    public static int RunInWindow<TRun>(CommandLineOptions options, Func<TRun> start, Func<TRun, World> getWorld,
        Action<TRun> onWindowOpened) where TRun : IDisposable
    {
        try
        {
            using var run = start();
            using var window = GameWindow.Open(getWorld(run), "Undercut");
            window.SetIcon(GameIconArt.DrawAllSizes());
            if (!options.HasWindowSize) window.RestorePlacement(StoredWindowPlacement.Read());
            onWindowOpened(run);
            window.Run();
            StoredWindowPlacement.Save(window.Left);
            return 0;
        }
        catch (Backend.StorageException error) when (error.Code == Career.BackendErrorCode.ServiceUnavailable
            && options.Arguments.Find(DeeplinkListener.IsLink) is { } link
            && LinkHandover.TryHandOver(link, options.ProfileFolder))
        {
            Console.WriteLine("The game is already open, and follows the link there.");
            return 0;
        }
        catch (Exception error) when (error is Backend.StorageException or InvalidDataException or IOException
            or UnauthorizedAccessException)
        {
            // Also show the error in a window, because a player who started the game by its icon sees no terminal.
            DedicatedServerLog.TryWrite(Console.Error, error.Message);
            StartErrorWindow.Show(error);
            return 3;
        }
        catch (NoDisplayException displayError)
        {
            Platform.ShowError(displayError.Message);
            return 3;
        }
    }
}

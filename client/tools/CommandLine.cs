/// <summary>What the game can be asked to do when it starts.</summary>
public static class CommandLine
{
    /// <summary>
    /// Printed alone to the error stream when no command matches; --help prints it to standard
    /// output, followed by the help of RacePictures.
    /// </summary>
    private const string Help = """
        ./play                              the game
        ./play --gallery                    every component in every state, live
        ./play --shot NAME FILE.png         one screen or dialog with sample data
        ./play --contact-sheet FILE.png     every screen and dialog
        ./play --film SCRIPT DIR            clicks, waits and expectations; a picture per step

        --size 1280x720   --language German   --seed 1   --profile DIR
        """;

    /// <summary>
    /// Returns the exit code: 0 if all went well, 1 if a contact sheet has complaints or a film has
    /// failures, 2 if the command isn't understood, 3 if there is no display. The options may stand
    /// anywhere between the other words, because they are taken out before the command is matched.
    /// </summary>
    public static int Run(string[] args)
    {
        var (width, height, language, seed, profile) = (1280, 720, (string?)null, 1, (string?)null);
        var command = new List<string>();
        for (var i = 0; i < args.Length; i++)
        {
            // An option takes its value with ++i, so that the loop doesn't come upon the value
            // again as a word of the command. Whatever is no option is kept in order for the
            // switch below.
            switch (args[i])
            {
                // 1280x720 splits into 1280 and 720. A value without exactly two parts fails the
                // pattern when i has already moved, so the value itself lands in the command and
                // usually ends in the help text and code 2.
                case "--size" when args[++i].Split('x') is [var w, var h]: (width, height) = (int.Parse(w), int.Parse(h)); break;
                case "--language": language = args[++i]; break;
                case "--seed": seed = int.Parse(args[++i]); break;
                case "--profile": profile = args[++i]; break;
                default: command.Add(args[i]); break;
            }
        }
        // A function, so that a run is only built by the commands that need one, and with the
        // options already read. The live run is built separately.
        InterfaceRun Start() => new(width, height, language, seed, profile);

        switch (command)
        {
            case [] or ["--gallery"]:
                try
                {
                    using var run = new InterfaceRun(width, height, language, seed, profile, live: true);
                    // The window shows the world of the run, and is disposed before it, as it is
                    // declared later.
                    using var window = GameWindow.Open(run.World, "Undercut");
                    if (command.Count == 0) run.Open(nameof(UIScreenType.HomeScreen));
                    else Gallery.Open(tabs: true);
                    window.Run();
                    return 0;
                }
                catch (NoDisplayException missing)
                {
                    Console.Error.WriteLine(missing.Message);
                    return 3;
                }
            case ["--bench-race"]:
                return RacePictures.Bench();
            // Has to stand before the general case, which would otherwise take these names too and
            // try to open them as screens.
            case ["--shot", var name, var file] when RacePictures.IsPicture(name):
                RacePictures.Save(name, file, width, height);
                return 0;
            case ["--shot", var name, var file]:
                using (var run = Start())
                {
                    run.Open(name);
                    run.World.SavePng(file);
                }
                return 0;
            case ["--contact-sheet", var file]:
                using (var run = Start())
                {
                    var pages = ContactSheet.Open(run);
                    // Saved before the complaints are told, so the picture is there to look at
                    // even when the result is 1.
                    ContactSheet.Save(file, pages);
                    foreach (var complaint in pages.SelectMany(page => page.Complaints)) Console.WriteLine(complaint);
                    return pages.Any(page => page.Complaints.Count > 0) ? 1 : 0;
                }
            case ["--film", var script, var folder]:
                using (var run = Start())
                {
                    var failures = new Film(run, folder).Play(script);
                    failures.ForEach(Console.Error.WriteLine);
                    return failures.Count == 0 ? 0 : 1;
                }
            case ["--help"]:
                Console.WriteLine($"{Help}\n{RacePictures.Help}");
                return 0;
            default:
                Console.Error.WriteLine(Help);
                return 2;
        }
    }
}

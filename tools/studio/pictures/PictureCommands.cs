/// <summary>Opens a gallery of all components of the interface, to try them out.</summary>
public sealed class OpenWidgetGalleryCommand : IStudioCommand
{
    public string Usage => "gallery";
    public string Summary => "Opens a gallery of all widgets in all states.";

    /// <summary>
    /// Returns null instead of an exit code if there are any arguments, as the other commands do
    /// when theirs don't match their usage.
    /// </summary>
    public int? Run(StudioOptions options) => options.Arguments is not []
        ? null
        : StartGameCommand.RunInWindow(options, () => options.StartInterface(isRealTime: true), run => run.World,
            _ => ComponentGallery.OpenAllPages());
}

/// <summary>Saves a picture of one page, or of a race.</summary>
public sealed class ScreenshotCommand : IStudioCommand
{
    public string Usage => "shot NAME FILE.png";
    public string Summary => "Saves a picture of a screen or dialog with sample data, or of a race.";

    public string Details => """
        ScoutingScreen             a screen or dialog, by the name of its class
        race:4                     a race on circuit 4. Add corner, grid, stands, start, pits, above or tour, and rain, day, dusk,
                                   night or layout2, as in race:4:corner:rain
        circuits                   all circuits, from the stands, at the car and from above
        cars                       all classes of cars, from the front and the back, and their flat drawings
        livery:41                  a car in this livery on a transparent background, and its shadow in FILE_shadow.png
        icon                       the game's icon for the Windows program, as FILE.ico
        """;

    public int? Run(StudioOptions options)
    {
        if (options.Arguments is not [var name, var file]) return null;
        // Icons and races are handled before the interface starts, because they don't need it.
        // Whatever is left is taken as the name of a page.
        if (name == "icon")
        {
            GameIconArt.SaveIco(file);
            return 0;
        }
        if (RacePictureSaver.IsPictureName(name))
        {
            RacePictureSaver.SavePicture(name, file, options.Width, options.Height);
            return 0;
        }
        // Set before the interface starts, so that it already holds while the page is built. It is
        // static and stays set for the rest of the process.
        SampleHeadquarters.HasWorkingStaff = true;
        using var run = options.StartInterface();
        run.Open(name);
        StandaloneUserInterface.SaveImage(run.World.CaptureImage(), file);
        // Pages of the component gallery are only pictured, not checked.
        if (ComponentGallery.PageNames.Contains(name)) return 0;
        // Runs fewer checks than the contact sheet: overlapping, covered or overhanging texts
        // aren't reported here. Faults are printed but leave the exit code at 0.
        foreach (var fault in PageThumbnailSheet.FindCurrentPageFaults(name)
            .Concat(PageThumbnailSheet.FindUnreadableTexts(name)))
            Console.WriteLine(fault);
        return 0;
    }
}

/// <summary>Saves all pages in one picture, and reports faults in their layout.</summary>
public sealed class ScreenshotAllPagesCommand : IStudioCommand
{
    public string Usage => "contact-sheet FILE.png";
    public string Summary => "Saves all screens and dialogs in one picture, or as separate ones if you name a folder.";

    public int? Run(StudioOptions options)
    {
        if (options.Arguments is not [var file]) return null;
        SampleHeadquarters.HasWorkingStaff = true;
        using var run = options.StartInterface();
        // All pages are opened and held in memory before the first file is written.
        var pages = PageThumbnailSheet.Open(run);
        // The ending decides, in any case: "all.PNG" becomes one sheet, anything else is taken as
        // a folder with a file per page. Colons in page names become hyphens there, because
        // Windows doesn't allow them in file names.
        if (file.EndsWith(".png", StringComparison.OrdinalIgnoreCase))
            PageThumbnailSheet.Save(file, pages);
        else
            foreach (var page in pages)
                StandaloneUserInterface.SaveImage(page.Image, Path.Combine(file, $"{page.Name.Replace(':', '-')}.png"));
        foreach (var fault in pages.SelectMany(page => page.Faults)) Console.WriteLine(fault);
        // Faults give exit code 1, so that a script can notice them. The pictures are saved by
        // then, with or without faults.
        return pages.Exists(page => page.Faults.Count > 0) ? 1 : 0;
    }
}

/// <summary>
/// Saves a picture of the team that won the last tournament, or of all winners
/// if several had the same score. Prints the folder with the pictures.
/// </summary>
public sealed class SaveTournamentWinnerImagesCommand : IStudioCommand
{
    public string Usage => "winners";
    public string Summary => "Saves pictures of the teams that won the last tournament.";

    public int? Run(StudioOptions options)
    {
        if (options.Arguments is not []) return null;
        // Remembered before the game starts, because StartGame can put a temporary folder in its
        // place. The comparison below detects that and stops before any picture is made.
        var careerFolder = options.ProfileFolder;
        using var run = options.StartGame();
        // The pictures are saved with the career, and a temporary career is deleted at the end.
        if (options.ProfileFolder != careerFolder)
            throw new InvalidDataException("There is no career yet. Name a folder for one with --profile.");
        // The scene is opened only once the home screen is reached; if that doesn't happen, the
        // command ends with exit code 1.
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) return 1;
        var scene = TournamentWinnerScene.Open();
        // Keeps the world running until the scene has closed, because the game is disposed when
        // this method returns. The number limits the wait.
        run.World.RunUntil(() => scene.isClosed, 3_000);
        Console.WriteLine(TournamentWinnerScene.ImageFolder);
        return 0;
    }
}

/// <summary>Opens a gallery of all components of the interface, to try them out.</summary>
public sealed class OpenWidgetGalleryCommand : ICommand
{
    public string Help => "./play --gallery                    opens a gallery of all widgets in all states";

    public int? Run(CommandLineOptions options) => options.Arguments is not ["--gallery"]
        ? null
        : StartGameCommand.RunInWindow(options, () => options.StartInterface(isRealTime: true), run => run.World,
            _ => ComponentGallery.OpenAllPages());
}

/// <summary>Saves a picture of one page, or of a race.</summary>
public sealed class ScreenshotCommand : ICommand
{
    public string Help => "./play --shot NAME FILE.png         saves a picture of a screen or dialog with sample data";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--shot", var name, var file]) return null;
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
        SampleHeadquarters.HasWorkingStaff = true;
        using var run = options.StartInterface();
        run.Open(name);
        StandaloneUserInterface.SaveImage(run.World.CaptureImage(), file);
        if (ComponentGallery.PageNames.Contains(name)) return 0;
        foreach (var fault in PageThumbnailSheet.FindCurrentPageFaults(name)
            .Concat(PageThumbnailSheet.FindUnreadableTexts(name)))
            Console.WriteLine(fault);
        return 0;
    }
}

/// <summary>Saves all pages in one picture, and reports faults in their layout.</summary>
public sealed class ScreenshotAllPagesCommand : ICommand
{
    public string Help =>
        "./play --contact-sheet FILE.png     saves all screens and dialogs in one picture, or as separate pictures if you name a folder";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--contact-sheet", var file]) return null;
        SampleHeadquarters.HasWorkingStaff = true;
        using var run = options.StartInterface();
        var pages = PageThumbnailSheet.Open(run);
        if (file.EndsWith(".png", StringComparison.OrdinalIgnoreCase))
            PageThumbnailSheet.Save(file, pages);
        else
            foreach (var page in pages)
                StandaloneUserInterface.SaveImage(page.Image, Path.Combine(file, $"{page.Name.Replace(':', '-')}.png"));
        foreach (var fault in pages.SelectMany(page => page.Faults)) Console.WriteLine(fault);
        return pages.Exists(page => page.Faults.Count > 0) ? 1 : 0;
    }
}

/// <summary>
/// Saves a picture of the team that won the last tournament, or of all winners
/// if several had the same score. Prints the folder with the pictures.
/// </summary>
public sealed class SaveTournamentWinnerImagesCommand : ICommand
{
    public string Help =>
        "./play --winners                    saves pictures of the teams that won the last tournament";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--winners"]) return null;
        using var run = options.StartGame();
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) return 1;
        var scene = TournamentWinnerScene.Open();
        run.World.RunUntil(() => scene.isClosed, 3_000);
        Console.WriteLine(TournamentWinnerScene.ImageFolder);
        return 0;
    }
}

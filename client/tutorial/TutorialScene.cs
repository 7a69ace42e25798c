/*
 * Registers one builder for each of the tutorial's two layers. The step builder groups the table
 * rows by page, gives each group a node named after its page, and adds a TutorialScreen that later
 * collects the steps below it. Pages without rows get no node. The tooltip builder only puts a
 * holder on its canvas.
 */
using Career;

/// <summary>Builds the tutorial's two layers from their tables: a part for each page that has something to teach.</summary>
public static class TutorialScene
{
    public static void Register()
    {
        Scenes.Register(nameof(UIScreenType.Tutorials), _ => BuildSteps());
        Scenes.Register(nameof(UIScreenType.TutorialTooltips), _ => BuildTooltips());
    }

    private static void BuildSteps()
    {
        var root = UIScenes.NewCanvas(nameof(UIScreenType.Tutorials), null, UIScenes.Tutorial);
        var holder = new TutorialScreenHolder { canvas = root.Get<Canvas>() };
        foreach (var page in AuthoredTutorialStep.ReadAll(World.Current.Options.ContentFolder!).GroupBy(row => row.Screen))
        {
            var screen = new Node(page.Key, root);
            screen.Rect.Fill();
            foreach (var row in page)
            {
                var step = new Node($"{row.Id} {row.Label}", screen, active: false).Add(new UITutorialStep());
                step.Node.Rect.Fill();
                step.Setup(row);
            }
            screen.Add<TutorialScreen>();
        }
        // Must be set before the holder starts, because its OnBegin calls loadingScreen.Hide()
        // without a null check.
        holder.loadingScreen = Ui.Make<TutorialLoadingScreen>(root);
        root.Add(holder);
        root.SetActive(true);
    }

    private static void BuildTooltips()
    {
        var root = UIScenes.NewCanvas(nameof(UIScreenType.TutorialTooltips), null, UIScenes.Tutorial);
        root.Add<TutorialTooltipHolder>();
        root.SetActive(true);
    }
}

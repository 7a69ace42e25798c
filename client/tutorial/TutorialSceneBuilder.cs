/// <summary>
/// Builds the tutorial's two layers, one with steps and one with hints,
/// from their tables. Each layer has a part for each page that needs one.
/// </summary>
public static class TutorialSceneBuilder
{
    public static void RegisterScenes()
    {
        SceneLoader.Register(nameof(UIScreenType.Tutorials), _ => BuildTutorialStepLayer());
        SceneLoader.Register(nameof(UIScreenType.TutorialTooltips), _ => BuildTooltipLayer());
    }

    private static void BuildTutorialStepLayer()
    {
        var root = UIScenes.CreateCanvas(nameof(UIScreenType.Tutorials), null, UIScenes.TutorialLayer);
        var holder = new TutorialScreenHolder { canvas = root.Get<Canvas>() };
        var contentFolder = World.Current.Options.ContentFolder!;
        var steps = TutorialStepData.ReadAll(contentFolder);
        var tips = TutorialTipData.ReadAll(contentFolder);
        // Union drops repeated names: steps on pages A, A and B with tips on B and C give A, B, C.
        // HQProjectsScreen is appended because its introduction, built below, comes from no table
        // row.
        foreach (var pageName in steps.Select(row => row.Screen).Union(tips.Select(tip => tip.Screen))
            .Append(nameof(UIScreenType.HQProjectsScreen)))
        {
            // The name matters: TutorialScreen compares it with the current screen's name to
            // decide whether its page is showing.
            var screen = new Node(pageName, root);
            screen.Rect.Fill();
            foreach (var row in steps.Where(row => row.Screen == pageName))
            {
                if (row.Celebrates)
                {
                    UIBuilder.Make<UITutorialAnimationStep>(screen).Setup(row);
                    continue;
                }
                var step = new Node($"{row.Id} {row.Label}", screen, active: false).Add(new UITutorialStep());
                step.Node.Rect.Fill();
                step.Setup(row);
            }
            // Find takes the first tip of the page, and TutorialScreen also keeps just one.
            if (tips.Find(tip => tip.Screen == pageName) is { } tipRow)
                UIBuilder.Make<TutorialEngineerTip>(screen).Setup(tipRow);
            if (pageName == nameof(UIScreenType.HQProjectsScreen))
                UIBuilder.Make<ProjectsIntroduction>(screen).Node.Rect.Fill();
            // Makes one question for each kind from Driver2TyresLow up to, but not including,
            // Count, so the order of the enum matters. TutorialScreen finds a question by its
            // dilemmaType and shows nothing if that kind was not built.
            if (pageName == nameof(UIScreenType.SessionHUD))
                for (var kind = TutorialDilemma.SessionDilemma.Driver2TyresLow;
                    kind < TutorialDilemma.SessionDilemma.Count;
                    kind++)
                    UIBuilder.Make<TutorialDilemma>(screen).dilemmaType = kind;
            screen.Add<TutorialScreen>();
        }
        // The holder goes on the root after the pages and the loading screen, because it searches
        // the nodes below it for TutorialScreens when it registers with the manager, and hides the
        // loading screen in OnBegin.
        holder.loadingScreen = UIBuilder.Make<TutorialLoadingScreen>(root);
        root.Add(holder);
        root.SetActive(true);
    }

    private static void BuildTooltipLayer()
    {
        var root = UIScenes.CreateCanvas(nameof(UIScreenType.TutorialTooltips), null, UIScenes.TutorialLayer);
        // Grouping by page gives one node per page however its rows are ordered, and none to a
        // page without tooltips.
        foreach (var tooltipsOfPage in TutorialTooltipData.ReadAll(World.Current.Options.ContentFolder!)
            .GroupBy(row => row.Screen))
        {
            var screen = new Node(tooltipsOfPage.Key, root);
            screen.Rect.Fill();
            foreach (var row in tooltipsOfPage) UIBuilder.Make<TutorialTooltip>(screen).Setup(row);
            screen.Add<TutorialTooltipScreen>();
        }
        root.Add(new TutorialTooltipHolder { canvas = root.Get<Canvas>() });
        root.SetActive(true);
    }
}

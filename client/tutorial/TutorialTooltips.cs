/// <summary>The layer of small hints over all pages.</summary>
public sealed class TutorialTooltipHolder : Component
{
    private readonly List<TutorialTooltipScreen> mTutorialScreens = [];

    protected override void OnCreate()
    {
        if (!Game.IsActive()) return;
        Game.instance.tutorialManager.RegisterTooltipHolder(this);
        CacheTutorialScreens();
    }

    public void CacheTutorialScreens()
    {
        mTutorialScreens.Clear();
        Node.Below(mTutorialScreens);
    }

    public TutorialTooltipScreen? GetCurrentScreen() => mTutorialScreens.Find(screen => screen.IsActiveScreen());
}

/// <summary>The hints of one page; it bears the page's name.</summary>
public sealed class TutorialTooltipScreen : Component
{
    public bool IsActiveScreen() => Node.Name == UIManager.instance.currentScreenName;
    public void HideAllTooltips() { }
}

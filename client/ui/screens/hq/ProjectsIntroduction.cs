/// <summary>Explains the factory's projects when the player first visits their page.</summary>
public sealed class ProjectsIntroduction : PageIntroduction
{
    public const int Number = 1_611_401;

    protected override void Layout(UIBuilder ui) => LayoutIntroduction(ui, Number,
        static iconArea => iconArea.Icon("building", 40), Texts.Projects, ("gift", Texts.ProjectsForGood),
        ("clock", Texts.ProjectsOneByOne), ("staff", Texts.ProjectsTakePeople), ("forward", Texts.ProjectsInRows),
        ("upgrade", Texts.ProjectsByLevel), ("token", Texts.ProjectsRushed));
}
